/*
 * Finds where a machine's time usage reaches its maximum duration and what takes over there.
 * GetMachineMaxTimeAndNext cuts the period; from its start and the seconds cut,
 * GetTimeUsageAfterMax names the actual time usage that follows, going back through
 * GetPreviousTimeUsage when the setup says to return.
 */
#include "data/record/maxTime.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/common/unjustified.h"
#include "core/localstore/VarnecPDB.h"
#include "data/machine/Mach.h"
#include "data/machine/Tius.h"
#include "data/record/timeUsageAt.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::SecondsBetween;
using VarnekUtiCommon::StampAfter;

namespace {

const QString returnToPrevious = u"PR<"_s;

} // namespace

modMain::LimitedPeriod modMain::GetMachineMaxTimeAndNext(const QString &machine, const QString &timeUsage,
                                                         const QString &start, const QString &end) {
    LimitedPeriod period{end, SecondsBetween(start, end.isEmpty() ? VarnekUtiCommon::GetNowStamp() : end)};
    // Times 60 to compare with seconds: a maximum of 10 and a period of 750 seconds give an end
    // 600 seconds after the start and a cut of 150. Zero or less sets no limit.
    const qint32 most = 60 * Mach::GetMaxTimeAndNext(machine, timeUsage, period.next);
    if (most <= 0 || period.secs <= most)
        return period;
    return {StampAfter(start, most), most, period.secs - most, period.next};
}

QString modMain::GetTimeUsageAfterMax(const QString &machine, const QString &start, const QString &timeUsage,
                                      qint32 secondsCut) {
    QString next = Tius::GetNext(machine, timeUsage);
    if (next == returnToPrevious)
        next = GetPreviousTimeUsage(machine, start);
    if (!next.isEmpty())
        return next;
    const auto setting = [&](const QString &column) {
        return VarnecPDB::LookupFieldValue(u"Mach"_s, u"Id="_s + machine, column);
    };
    // What is over the maximum is no stop of its own.
    const QString shortStop = secondsCut < setting(u"StShort"_s).toInt() ? setting(u"Id_StTU"_s) : QString();
    return shortStop.isEmpty() ? unjustified : shortStop;
}

QString modMain::GetPreviousTimeUsage(const QString &machine, const QString &stamp) {
    QString found;
    QString start = stamp;
    while (true) {
        // One second before the start lies in the earlier period. The lookup has to move start
        // back to where that one began, or the loop would stay in place.
        const QString timeUsage = GetMachineTimeUsageAt(machine, StampAfter(start, -1), AnyTimeUsage, &start);
        if (timeUsage.isEmpty())
            return found;
        found = timeUsage;
        if (Tius::GetNext(machine, timeUsage) != returnToPrevious)
            return found;
    }
}
