// Which columns of a work order two planners, or a planner and the shop floor, have changed.
#pragma once
#include "data/order/sche.h"

namespace orderChanges {

void copy(const QByteArrayList &columns, const sche &from, sche &to);
// Of those that planners change.
QByteArrayList columns(const sche &before, const sche &after, bool withQuantity);
// What planners have decided of the order, to be compared another day.
QString planOf(const sche &order);
// Their order with what the planner has changed. Where both have changed what its end follows from, that is
// estimated anew.
sche merge(const sche &shown, const sche &mine, const sche &theirs, bool withQuantity);
// Spreadsheets leave the seconds out: a stamp of a file that differs by them alone is the stored one.
QString withSeconds(const QString &imported, const QString &stored);
// What a file says about an order that exists; what it doesn't tell stays.
sche inPlaceOf(const sche &former, const sche &imported);
// What is made, where and when, its status and its end become those that the shop floor has given it, in what
// the planner saw and wants. What belongs to another machine or product that the planner chose goes with it.
void leaveToTheMachine(const sche &theirs, sche &shown, sche &mine);
// The same for what was done so far: status, start and end.
void leaveProgress(const sche &theirs, sche &shown, sche &mine);
// Would a change undo or contradict one that somebody else has made? Machine, times and status belong
// together.
bool contradict(const sche &shown, const sche &mine, const sche &theirs, bool withQuantity);

// Terminals that show the machine at that moment hear that its orders are others.
void tellStation(const QString &machDate);

} // namespace orderChanges
