// What a machine was doing at a moment, and for how long. Nothing older than the days that live records reach
// back counts.
#pragma once
#include <QString>
#include <array>

namespace modMain {

// The time usage of a machine at a moment; with a type the last one of that type. Empty when nothing is
// known.
constexpr int AnyTimeUsage = 255;
QString GetMachineTimeUsageAt(const QString &machine, const QString &dateTime, int type,
                              QString *start = nullptr);

// When the record behind the one that begins at the stamp, or next after it, begins. Empty without one; then
// the id stays as it is. For every table whose key is machine and stamp.
QString GetFollowingRecord(const QString &table, const QString &machine, const QString &start,
                           QString *id = nullptr);

// Seconds by type of time usage, from production to unscheduled time.
using TypeSeconds = std::array<double, 5>;
struct TimeUsageSum {
    QString from = {};      // empty: as far back as live records reach
    int limitMinutes = 0;   // of production, behind which nobody needs to know more; 0: none
    QString timeUsage = {}; // only this one
    bool fixedEnd = false;  // what is open counts until the end of the period, else until now
};
// False, and the user was told, when it could not be worked out; the sums stay as they are.
bool SumTimeUsageSecs(const QString &machine, const QString &to, const TimeUsageSum &options,
                      TypeSeconds &sums);

} // namespace modMain
