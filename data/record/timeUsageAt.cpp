/*
 * Answers what a machine was doing at a moment, when its next record begins, and how many seconds
 * it spent in each type of time usage. Searches in the records are limited to the days around the
 * moment that realTime allows. For older states the lookup falls back on what the Macs table keeps
 * for the machine. The sums are built in a helper that may throw, and the public function turns
 * that into a message and a false answer.
 */
#include "data/record/timeUsageAt.h"

#include "core/common/Regional.h"
#include "core/common/unjustified.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "data/machine/Macs.h"
#include "data/machine/Tius.h"
#include "data/realTime.h"
#include "data/record/Tstu.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::SecondsBetween;

// start is written only when a time usage is found, so callers should give it a value beforehand.
QString modMain::GetMachineTimeUsageAt(const QString &machine, const QString &dateTime, int type,
                                       QString *start) {
    const auto found = [&](const QString &timeUsage, const QString &since) {
        if (start)
            *start = since;
        return timeUsage;
    };
    Tstu period;
    // A period that began before the live range is passed over here, even if the search finds it.
    if (period.GetStatusByTime(machine, dateTime, type == AnyTimeUsage ? Tstu::AnyType : type) &&
        period.StartTime() > realTime::before(dateTime))
        return found(period.Id_TU, period.StartTime());
    const bool production = type == Tius::Production;
    // Macs is asked only for the latest production and the latest usage of any type, so other
    // types end here.
    if (!production && type != AnyTimeUsage)
        return {};
    // It has gone to history by now; the central station remembers it.
    const Macs now = record::load<Macs>({.table = u"Macs"_s,
                                         .fields = u"Id_TU,Id_TUSince,Id_TU_Prod,Id_TU_ProdSince"_s,
                                         .where = u"Id="_s + sqlText(machine),
                                         .limit = 1})
                         .value(0);
    const QString &since = production ? now.Id_TU_ProdSince : now.Id_TUSince;
    // The remembered state helps only if it had begun by then: asked about 8:00 with a state since
    // 10:00, the answer is empty. No row in Macs gives an empty since and the same result.
    return since.isEmpty() || dateTime < since ? QString()
                                               : found(production ? now.Id_TU_Prod : now.Id_TU, since);
}

// Expects a record at start itself: that is the first row, which is skipped, and the second is the
// answer. With fewer than two rows the stamp is empty and id stays untouched.
QString modMain::GetFollowingRecord(const QString &table, const QString &machine, const QString &start,
                                    QString *id) {
    EdbRows rows({.table = table,
                  .fields = u"MachDate,Id"_s,
                  .where = machineRange(machine, start, realTime::after(start)),
                  .limit = 2});
    if (rows.count() < 2)
        return {};
    rows.next();
    if (id)
        *id = rows.text("Id");
    return VarnekUtiCommon::StampOf(rows.text("MachDate"));
}

namespace {

// These ids have fixed types and need no lookup. A type that is out of range is dropped later by
// the check against sums.size().
size_t typeOf(const QString &timeUsage) {
    static const QHash<QString, size_t> fixed{{unjustified, 3}, {u"DEP"_s, 2}, {u"IDL"_s, 1}};
    const auto known = fixed.constFind(timeUsage);
    return known != fixed.cend() ? *known : Tius::GetType(timeUsage);
}

modMain::TypeSeconds sumUp(const QString &machine, const QString &to, const modMain::TimeUsageSum &options) {
    const QString oldest = realTime::before(to);
    const QString from = options.from.isEmpty() ? oldest : options.from;
    const auto load = [&](const QString &first, const QString &last, int limit) {
        const QList<Tstu> periods =
            record::load<Tstu>({.table = u"TSTU"_s,
                                .fields = u"MachDate,Id_TU,EndTime,Secs"_s,
                                .where = machineRange(machine, first, last) + Tstu::HoldsTime(),
                                .orderBy = u"MachDate DESC,Id DESC"_s,
                                .limit = limit});
        // Checked before the list is used, so that a failed query isn't taken for a time without
        // periods.
        requireAnswer();
        return periods;
    };
    // Of those that began earlier only the last one can reach into the period.
    const QList<Tstu> periods = load(std::max(from, oldest), to, 0) + load(oldest, from, 1);
    modMain::TypeSeconds sums{};
    // Without a period that holds at the beginning nothing is known of the whole.
    if (periods.isEmpty() || periods.last().StartTime() > from)
        return sums;
    // End for a period that is still open with none after it: the given end, or the present
    // moment.
    const QString openEnd = options.fixedEnd ? to : VarnekUtiCommon::GetNowStamp();
    QString next;
    for (const Tstu &period : periods) {
        const QString start = period.StartTime();
        if (options.timeUsage.isEmpty() ||
            period.Id_TU.compare(options.timeUsage, Qt::CaseInsensitive) == 0) {
            const bool holdsAtFrom = start < from;
            qint32 seconds = period.Secs;
            if (holdsAtFrom) {
                // The stored seconds would include time before from. With from 8:00 and to 12:00,
                // a period from 6:00 to 9:30 counts 5400 seconds, not 12600. Without an end of its
                // own it lasts until the next period begins.
                const QString end = !period.EndTime.isEmpty() ? std::min(period.EndTime, to)
                                    : !next.isEmpty()         ? next
                                                              : openEnd;
                seconds = SecondsBetween(from, end);
            } else if (period.EndTime.isEmpty()) {
                seconds = SecondsBetween(start, next.isEmpty() ? openEnd : next);
            }
            const size_t type = typeOf(period.Id_TU);
            if (seconds > 0 && type < sums.size())
                sums[type] += seconds;
            // Nothing older can matter once a period reaches over from. The limit looks at type 0
            // alone: with 30 minutes, 1860 seconds end the search, and the sums then cover only
            // the latest part.
            if (holdsAtFrom || (options.limitMinutes > 0 && sums[0] / 60 > options.limitMinutes))
                return sums;
        }
        // Set for periods of other time usages too, since they also end the one before them.
        next = start;
    }
    return sums;
}

} // namespace

// On failure sums keeps what the caller had in it, because the assignment is never reached.
bool modMain::SumTimeUsageSecs(const QString &machine, const QString &to, const TimeUsageSum &options,
                               TypeSeconds &sums) {
    try {
        sums = sumUp(machine, to, options);
        return true;
    } catch (const RunTimeError &failure) {
        VarnekLan::ShowMessage(u"79"_s, QString::fromUtf8(failure.what()));
        return false;
    }
}
