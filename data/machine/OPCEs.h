// OPCE of a machine: its OEE times its OCE.
#pragma once
#include "data/machine/Oces.h"
#include "data/machine/Oees.h"

namespace OPCEs {

int MachineGetColor(const Oees &oee, const Oces &oce, const Targets &targets, int period, QString &label);

}
