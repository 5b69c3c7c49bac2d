// The work orders of simulated machines, so that a plant that nobody attends to never runs out of work.
#pragma once
#include "data/machine/Mach.h"

namespace simulatedOrders {

// When the machine's order has its quantity, it ends and the next planned one begins; one more is planned
// behind the others. What people have planned is worked on like that too.
void goOn(const Mach &machine, const QDateTime &now);
// Begins the next planned order on a machine that has none.
void findWork(const Mach &machine, const QDateTime &now);
// Plans one more, like the last one of the machine. False for a machine that never had any.
bool plan(const QString &machine, const QDateTime &now);

} // namespace simulatedOrders
