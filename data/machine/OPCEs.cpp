#include "data/machine/OPCEs.h"

#include "data/machine/indicators.h"

int OPCEs::MachineGetColor(const Oees &oee, const Oces &oce, const Targets &targets, int period,
                           QString &label) {
    float timeBase = 0;
    // Both are percentages.
    const float opce = oee.GetPercent(period, Oees::OEE, timeBase) * oce.MachineGetOCE(period) / 100;
    return modMain::ShowOEELabel(targets, opce, timeBase, modMain::OPCE, label);
}
