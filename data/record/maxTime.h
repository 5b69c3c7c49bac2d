// Time usages that a machine may not be in for longer than a maximum time: where such a period ends, and what
// follows.
#pragma once
#include <QString>

namespace modMain {

struct LimitedPeriod {
    QString end;     // as given, or where the maximum time is over
    qint32 secs = 0; // from the start to there; an empty end stands for now
    qint32 cut = 0;  // seconds that are cut off
    QString next;    // as it is set up, which GetTimeUsageAfterMax makes a time usage of
    bool isCut() const { return cut > 0; }
};
LimitedPeriod GetMachineMaxTimeAndNext(const QString &machine, const QString &timeUsage, const QString &start,
                                       const QString &end);

// What follows a period that began at that stamp and was cut: the time usage that is set up for it, the one
// before it, or a stop, which is a short one up to the machine's limit.
QString GetTimeUsageAfterMax(const QString &machine, const QString &start, const QString &timeUsage,
                             qint32 secondsCut);
// The time usage before that stamp, whichever doesn't itself return to an earlier one. Empty when there is
// none.
QString GetPreviousTimeUsage(const QString &machine, const QString &stamp);

} // namespace modMain
