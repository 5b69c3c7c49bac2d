// Tells persons about the stops that they have asked for (table Subs).
#pragma once
#include "data/machine/Mach.h"

namespace subscriptions {

// Writes the messages that are due now; gives the persons whom they are for.
QStringList fulfil(const QList<Mach> &machines);

} // namespace subscriptions
