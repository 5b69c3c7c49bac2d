// The planned states of a machine change, and with them the time in which orders are made.
#pragma once
#include "data/record/Tstu.h"

#include <functional>

struct sche;

namespace modScheOperations {

// When the machine is closed from now on.
QList<Tstu::Interval> calendarOf(const QString &machine);

// An order that is to come or runs takes as long as before, without the time in which its machine is closed
// now; so it is due later, too, when that is calculated. False: nothing changes.
bool followCalendar(sche &order, const QList<Tstu::Interval> &before, const QList<Tstu::Interval> &now);

// How many seconds an order needs its machine when the planner moves it as a whole: as many as before, also
// when somebody has drawn it longer or shorter. What has begun, or should have, as many as what is left to
// make.
int WorkWhenMoved(const sche &order);
QString EndWhenMoved(const sche &order, const QString &start);

// All orders of the machine follow, and their crews leave when they end. Within a transaction. False:
// something was refused.
bool changeCalendar(const QString &machine, const std::function<bool()> &change, QString *error = nullptr);

} // namespace modScheOperations
