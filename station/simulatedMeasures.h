// Samples of what simulated machines make, so that their charts go on.
#pragma once
#include "data/machine/Mach.h"

namespace simulatedMeasures {

// Takes those that are due. Only what is measured from time to time.
void take(const Mach &machine, const QDateTime &now);

} // namespace simulatedMeasures
