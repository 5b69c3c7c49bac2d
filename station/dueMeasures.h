// Measures that fall due while machines produce: an alert asks for each until somebody has taken it.
#pragma once
#include "data/machine/Mach.h"

namespace dueMeasures {

// Asks for what is due now, and forgets what was taken without the alert. What is late has to be justified.
void renew(const QList<Mach> &machines);

} // namespace dueMeasures
