/*
 * Judges figures against a good and a warning limit and turns the result into a colour, for the
 * OEE kind with a label as well. Those limits are multiplied together from the targets of the
 * single factors, while failures are held against limits of the machine itself. What meets the
 * good limits is green, what meets only the warning limits is yellow, the rest is red.
 */
#include "data/machine/indicators.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "data/machine/Mach.h"
#include "data/machine/Mapr.h"

using namespace Qt::StringLiterals;

namespace {

struct Limits {
    float warning = 0;
    float good = 0;
};

// In percent, like the figures.
Limits limitsOf(int indicator, const Targets &t) {
    switch (indicator) {
    case modMain::OEE:
        // Three percentages multiplied must be divided by 100 twice to be a percentage again: 90,
        // 95 and 98 give 837900 / 10000 = 83.79.
        return {t.Y0 * t.y1 * t.y2 / 10000, t.G0 * t.G1 * t.G2 / 10000};
    case modMain::OperativeOEE:
        return {t.Y3 * t.y1 * t.y2 / 10000, t.G3 * t.G1 * t.G2 / 10000};
    case modMain::OCE:
        return {t.Y7, t.G7};
    default:
        return {t.Y3 * t.y1 * t.y2 * t.Y7 / 1000000, t.G3 * t.G1 * t.G2 * t.G7 / 1000000};
    }
}

QString percent(double value, int decimals = 0) {
    return Regional::SafeFormatNumber(value, decimals, {.groupDigits = true}) + u'%';
}

} // namespace

bool modMain::GetMachineTargets(const QString &machine, const QString &product, Targets &targets) {
    return Mapr::GetTargets(machine, product, targets) || Mach::GetTargets(machine, targets);
}

QString modMain::ComparedPercents(double value, QChar sign, double limit) {
    constexpr int most = 2;
    const auto isHidden = [&](int decimals) { return percent(value, decimals) == percent(limit, decimals); };
    int decimals = 0;
    // Decimals are added only if two of them would show a difference. 78.96 against 79 looks alike
    // with none and with one, so it gets two; 78.999 looks alike even then, so both stay whole
    // numbers.
    while (isHidden(decimals) && !isHidden(most))
        ++decimals;
    return percent(value, decimals) + sign + percent(limit, decimals);
}

int modMain::ShowOEELabel(const Targets &targets, float value, float timeBase, int indicator,
                          QString &label) {
    const Limits limits = limitsOf(indicator, targets);
    if (timeBase == 0 && (indicator == OEE || indicator == OperativeOEE)) {
        label = u"N/A<"_s + percent(limits.good);
        return modCommon::PresentColor(modCommon::GREY_MID);
    }
    // A value equal to the limit is good, so its label has the sign '>' between two equal numbers.
    const bool good = value >= limits.good;
    label = ComparedPercents(value, good ? u'>' : u'<', limits.good);
    return modCommon::PresentColor(good                      ? modCommon::GREEN
                                   : value >= limits.warning ? modCommon::YELLOW
                                                             : modCommon::RED);
}

int modMain::GetThresholdColor(const Mach &machine, int mtbf, int mttr, int failures) {
    // A figure of 0 says nothing.
    const auto within = [&](float mostFailures, float leastMtbf, float mostMttr) {
        return failures <= mostFailures && (mtbf == 0 || mtbf >= leastMtbf) &&
               (mttr == 0 || mttr <= mostMttr);
    };
    // The good limits are tried first, so the yellow ones matter only when those are missed. With
    // an mttr of 0, failures and mtbf decide alone.
    if (failures == 0 || within(machine.G4, machine.G5, machine.G6))
        return modCommon::PresentColor(modCommon::GREEN);
    return modCommon::PresentColor(within(machine.Y4, machine.Y5, machine.Y6) ? modCommon::YELLOW
                                                                              : modCommon::RED);
}
