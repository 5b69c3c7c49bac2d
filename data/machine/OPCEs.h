// OPCE of a machine: its OEE times its OCE.
#pragma once
#include <QString>

namespace OPCEs {

int MachineGetColor(const QString &machine, const QString &product, int period, QString &label);

}
