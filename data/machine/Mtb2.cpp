/*
 * Turns a machine's failure figures for one period into a label and a threshold colour.
 */
#include "data/machine/Mtb2.h"

#include "core/common/modCommon.h"
#include "data/machine/indicators.h"

using namespace Qt::StringLiterals;

int Mtb2::GetMTBFColor(const Mach &machine, int period, QString &label) const {
    // The three arrays run in step: period 2 picks MTBF2, MTTR2 and MTBFQ2.
    constexpr qint32 Mtb2::*between[] = {&Mtb2::MTBF0, &Mtb2::MTBF1, &Mtb2::MTBF2,
                                         &Mtb2::MTBF3, &Mtb2::MTBF4, &Mtb2::MTBF5};
    constexpr qint32 Mtb2::*toRepair[] = {&Mtb2::MTTR0, &Mtb2::MTTR1, &Mtb2::MTTR2,
                                          &Mtb2::MTTR3, &Mtb2::MTTR4, &Mtb2::MTTR5};
    constexpr qint32 Mtb2::*failures[] = {&Mtb2::MTBFQ0, &Mtb2::MTBFQ1, &Mtb2::MTBFQ2,
                                          &Mtb2::MTBFQ3, &Mtb2::MTBFQ4, &Mtb2::MTBFQ5};
    // A record that was not loaded, or a period outside 0 to 5, gives white.
    if (Id.isEmpty() || period < 0 || period >= int(std::size(between)))
        return modCommon::PresentColor(modCommon::WHITE);
    const qint32 minutes = this->*between[period], times = this->*failures[period];
    // Without minutes the count stands alone, as in "1×".
    label = minutes == 0 ? u"%1×"_s.arg(times) : u"%1 min (%2×)"_s.arg(minutes).arg(times);
    return modMain::GetThresholdColor(machine, minutes, this->*toRepair[period], times);
}
