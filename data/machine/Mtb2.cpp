#include "data/machine/Mtb2.h"

#include "core/common/modCommon.h"
#include "core/system/ProgramState.h"
#include "data/machine/Mach.h"
#include "data/modMain.h"

bool Mtb2::GetMTBF(const QString &machine, int period, Figures &figures) {
    constexpr qint32 Mtb2::*between[] = {&Mtb2::MTBF0, &Mtb2::MTBF1, &Mtb2::MTBF2,
                                         &Mtb2::MTBF3, &Mtb2::MTBF4, &Mtb2::MTBF5};
    constexpr qint32 Mtb2::*toRepair[] = {&Mtb2::MTTR0, &Mtb2::MTTR1, &Mtb2::MTTR2,
                                          &Mtb2::MTTR3, &Mtb2::MTTR4, &Mtb2::MTTR5};
    constexpr qint32 Mtb2::*failures[] = {&Mtb2::MTBFQ0, &Mtb2::MTBFQ1, &Mtb2::MTBFQ2,
                                          &Mtb2::MTBFQ3, &Mtb2::MTBFQ4, &Mtb2::MTBFQ5};
    Mtb2 row;
    if (period < 0 || period >= int(std::size(between)) || !record::loadById(machine, row))
        return false;
    figures = {row.*between[period], row.*toRepair[period], row.*failures[period], row.MTBFLastUpdate};
    return true;
}

int Mtb2::GetMTBFColor(const QString &machine, int period) {
    Figures figures;
    Mach limits;
    if (GetMTBF(machine, period, figures) && limits.GetRecord(machine))
        return modMain::GetThresholdColor(limits, figures.MTBF, figures.MTTR, figures.MTBFQ);
    return modCommon::GetThemeColor(program().device.Theme, modCommon::WHITE);
}
