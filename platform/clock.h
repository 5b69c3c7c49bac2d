// The computer's clock and the tick count; tests set and step both.
#pragma once
#include <QDateTime>

// A point in time is a QDateTime in Qt::UTC that holds the plant's wall-clock time: day arithmetic then
// knows no missing or doubled hours when the clocks change.
namespace clockwork {

// Local wall-clock time of this computer, to the millisecond.
QDateTime localNow();
// Whether that time is shown for the second time at a moment, since summer time has just ended.
bool isTimeRepeated(const QDateTime &moment = QDateTime::currentDateTimeUtc());
// What has passed from one wall-clock time to another. A night is an hour shorter or longer when the clocks
// change in it.
qint64 secondsBetween(const QDateTime &from, const QDateTime &to);
// Milliseconds since local midnight, by the computer's clock.
int millisecondsToday();
// Milliseconds of a counter that never jumps: for waits, time-outs and idle times.
qint64 tickCount();
// Whole seconds since a tick count.
qint64 secondsSince(qint64 ticks);
// How far the computer's clock is ahead of a counter that never jumps, in milliseconds. It changes when
// somebody sets the clock; summer time and a computer that sleeps don't change it.
qint64 clockLead();
// Everything stands still for so long. A frozen clock is stepped instead.
void sleep(qint64 milliseconds);

// 30 December 1899, 0:00: the date that stands for "none". Its text appears in comparisons.
QDateTime emptyDate();

// For tests: a clock that stands still until it is stepped; clearing returns to the real one.
void freezeAt(const QDateTime &wallClock);
void step(qint64 milliseconds);
void unfreeze();

} // namespace clockwork
