/*
 * Finds the days on which all the given machines are closed. readClosedTimes fetches the closed
 * times from the database, one list per machine in the order of the names. freeDays joins the
 * times of each machine, counts for each day how many machines are closed throughout, and sorts
 * the days with a full count into week days and single dates. It relies on each list being ordered
 * by start.
 */
#include "scheduling/freeDays.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/requireAnswer.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "data/machine/timeUsageClass.h"
#include "data/record/Tstu.h"

#include <QMap>

using namespace Qt::StringLiterals;

namespace {

// A day that ends at 23:59:59 is a whole one, too.
constexpr int gap = 1;

// A day counts only if closed from midnight on: a start at 00:00:00 plus 86399 seconds stays on
// its day, one at 00:00:01 falls on the next. An end at 23:59:59 plus the gap makes the next day
// the first one not counted.
void countWholeDays(const ClosedTime &closed, QMap<QDate, int> &machinesOff) {
    const QDate first = closed.start.addSecs(86400 - 1).date();
    const QDate behind = closed.end.addSecs(gap).date();
    for (QDate day = first; day < behind; day = day.addDays(1))
        ++machinesOff[day];
}

} // namespace

QList<ClosedTimes> readClosedTimes(const QStringList &machines, const QDateTime &from, const QDateTime &to) {
    using namespace VarnekUtiCommon;
    const QString first = DateToStamp(from), last = DateToStamp(to);
    const QString earliest = DateToStamp(from.addDays(-program().options->RealTimeDays)); // may still run
    QHash<QString, ClosedTimes> known;
    QSet<QString> withOpenEnd;
    for (EdbRows rows({.table = u"TSTF"_s,
                 .fields = u"MachDate,EndTime"_s,
                 .where = u"RIGHT(MachDate,14)>="_s + sqlText(earliest) + u" AND RIGHT(MachDate,14)<="_s +
                          sqlText(last) +
                          u" AND (SELECT %1 FROM z9tius WHERE z9tius.Id=z9tstf.Id_TU) IN (15,16)"_s.arg(
                              QLatin1StringView(timeUsageClass)),
                 .orderBy = u"MachDate"_s});
         rows; rows.next()) {
        const QString machine = WithoutStamp(rows.text("MachDate")).toUpper(), end = rows.text("EndTime");
        if (end.isEmpty())
            withOpenEnd.insert(machine);
        else if (end > first)
            known[machine].append({StampToDate(StampOf(rows.text("MachDate"))), StampToDate(end)});
    }
    requireAnswer(); // else a failed question would leave the calendar without free days for good
    QList<ClosedTimes> result;
    // One list for each machine, even an empty one: freeDays compares its counts with the number
    // of lists.
    for (const QString &machine : machines) {
        if (!withOpenEnd.contains(machine.toUpper())) {
            result << known.value(machine.toUpper());
            continue;
        }
        ClosedTimes times; // the next planned state tells where such a one ends
        for (const Tstu::Interval &interval :
             Tstu::MachGetStatusIntervals(u"TSTF"_s, machine, first, last, Tstu::ClosedTimes))
            times.append(
                {StampToDate(interval.start), interval.finish.isEmpty() ? to : StampToDate(interval.finish)});
        result << times;
    }
    return result;
}

FreeDays freeDays(const QList<ClosedTimes> &machines) {
    QMap<QDate, int> machinesOff;
    QDate first, last;
    for (const ClosedTimes &times : machines) {
        if (times.isEmpty())
            continue;
        first = first.isValid() ? std::min(first, times.first().start.date()) : times.first().start.date();
        // Overlapping or touching times are joined first, so that a day closed in two pieces
        // counts as whole, and once per machine.
        ClosedTime running = times.first();
        for (const ClosedTime &next : times) {
            last = last.isValid() ? std::max(last, next.end.date()) : next.end.date();
            if (next.start > running.end.addSecs(gap)) {
                countWholeDays(running, machinesOff);
                running = next;
            }
            running.end = std::max(running.end, next.end);
        }
        countWholeDays(running, machinesOff);
    }
    FreeDays result;
    // A week day is free when it was so more than once, and never otherwise.
    int seen[7] = {}, worked[7] = {};
    // A single machine without closed times keeps the count below the number, so no day is free.
    const auto isFree = [&](const QDate &day) { return machinesOff.value(day) == machines.size(); };
    for (QDate day = first; day.isValid() && day <= last; day = day.addDays(1)) {
        ++seen[day.dayOfWeek() % 7];
        worked[day.dayOfWeek() % 7] += isFree(day) ? 0 : 1;
    }
    // Seen twice and free twice sets the bit; a free day seen once goes into dates instead.
    for (int day = 0; day < 7; ++day)
        result.weekDays |= seen[day] > 1 && worked[day] == 0 ? 1 << day : 0;
    for (QDate day = first; day.isValid() && day <= last; day = day.addDays(1)) {
        if (isFree(day) && !(result.weekDays >> (day.dayOfWeek() % 7) & 1))
            result.dates.insert(day);
    }
    return result;
}
