// Which columns of a work order two planners, or a planner and the shop floor, have changed.
#pragma once
#include "data/order/sche.h"

namespace orderChanges {

// Of those that planners change.
QByteArrayList columns(const sche &before, const sche &after, bool withQuantity);
// Takes over only those.
void copy(const QByteArrayList &columns, const sche &from, sche &to);
// Where and when it is made, its status and its end become those that the shop floor has given it.
void leaveToTheMachine(const sche &theirs, sche &mine);
// Would a change undo or contradict one that somebody else has made? Machine, times and status belong
// together.
bool contradict(const sche &shown, const sche &mine, const sche &theirs, bool withQuantity);

// Terminals that show the machine at that moment hear that its orders are others.
void tellStation(const QString &machDate);

} // namespace orderChanges
