#include "data/machine/OPCEs.h"

#include "data/machine/Oces.h"
#include "data/machine/Oees.h"
#include "data/modMain.h"

int OPCEs::MachineGetColor(const QString &machine, const QString &product, int period, QString &label) {
    float timeBase = 0;
    QString lastUpdate;
    // Both are percentages.
    const float opce = Oees::MachineGetOEE(machine, period, Oees::OEE, timeBase, lastUpdate) *
                       Oces::MachineGetOCE(machine, period, lastUpdate) / 100;
    return modMain::ShowOEELabel(machine, product, opce, timeBase, modMain::OPCE, label);
}
