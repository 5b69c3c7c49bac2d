/*
 * Works out from stored time-usage periods when machines were, or are planned to be, in which
 * state, and cuts the result to the time asked for. The periods come in two parts: the one already
 * running at the start, and those that begin later. The calendar query does this for many machines
 * at once; closed intervals are laid from two such calendars, and the productive moment is counted
 * over a closed list. Stamps are text that sorts by time, so they are compared as strings.
 */
#include "core/common/Regional.h"
#include "core/db/keyRange.h"
#include "data/machine/Tius.h"
#include "data/machine/timeUsageClass.h"
#include "data/realTime.h"
#include "data/record/Tstu.h"
#include "data/record/timeUsageAt.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::SecondsBetween;
using VarnekUtiCommon::StampAfter;

namespace {

// A condition on a column of the time usage of each row. Looked up row by row: a join would begin with the
// time usages and read more periods than needed.
QString kindIs(const QString &dbTable, const char *column, const QString &condition) {
    // The text starts with AND, so it has to follow another condition. A row whose time usage is
    // not in z9tius gets NULL from the subquery and passes neither IN nor NOT IN.
    return u" AND (SELECT %1 FROM z9tius WHERE z9tius.Id=%2.Id_TU) %3"_s.arg(QLatin1StringView(column),
                                                                             sqlTable(dbTable), condition);
}

// Planned maintenance, breaks, holidays, time outside the shifts and without a schedule are not productive.
QString isProductive(const QString &dbTable) {
    return kindIs(dbTable, timeUsageClass, u"NOT IN (19,10,14,15,16)"_s);
}

QString passes(const QString &dbTable, int filter) {
    switch (filter) {
    case Tstu::Productive:
        return isProductive(dbTable);
    case Tstu::NotProductive:
        return kindIs(dbTable, timeUsageClass, u"IN (19,10,14,15,16)"_s);
    case Tstu::ClosedTimes:
        return kindIs(dbTable, timeUsageClass, u"IN (15,16)"_s);
    default:
        return kindIs(dbTable, "TUType", u"IS NOT NULL"_s);
    }
}

// The last period of a machine that began in the real-time days before a moment.
QString lastBefore(const QString &dbTable, const QString &machine, const QString &moment,
                   const QString &condition) {
    // The condition is applied before LIMIT 1, so the last period of the wanted kind is found. It
    // may have ended before the moment, which is why the callers compare its end. Of two with the
    // same MachDate the higher Id wins.
    return u"SELECT * FROM "_s + sqlTable(dbTable) + u" WHERE "_s +
           machineRange(machine, realTime::before(moment), moment) + condition +
           u" ORDER BY MachDate DESC,Id DESC LIMIT 1"_s;
}

QList<Tstu> begunIn(const QString &dbTable, const QString &machine, const QString &from, const QString &to,
                    const QString &condition) {
    return record::load<Tstu>({.table = dbTable, .where = machineRange(machine, from, to) + condition});
}

} // namespace

static EdbQuery productionStarts(const QString &machine, const QString &from, const QString &to) {
    return {.table = u"TSTU"_s,
            .fields = u"MachDate"_s,
            .where = machineRange(machine, from, to) + kindIs(u"TSTU"_s, "TUType", u"=0"_s)};
}

// Empty when no production begins within the days that realTime::after covers.
QString Tstu::DateTimeToProduction(const QString &machine, const QString &dateTime) {
    EdbQuery query = productionStarts(machine, dateTime, realTime::after(dateTime));
    query.limit = 1;
    const EdbRows rows(query);
    return rows ? VarnekUtiCommon::StampOf(rows.text("MachDate")) : QString();
}

QStringList Tstu::ProductionStarts(const QString &machine, const QString &from, const QString &to) {
    QStringList starts;
    for (EdbRows rows(productionStarts(machine, from, to)); rows; rows.next())
        starts << VarnekUtiCommon::StampOf(rows.text("MachDate"));
    return starts;
}

QList<Tstu::Interval> Tstu::MachGetStatusIntervals(const QString &dbTable, const QString &machine,
                                                   const QString &since, const QString &to, int filter) {
    const QString condition = passes(dbTable, filter);
    // An open period ends where the following record begins, which is asked for without the
    // filter; with none it ends at "to".
    const auto endOf = [&](const Tstu &period) {
        if (!period.EndTime.isEmpty())
            return period.EndTime;
        const QString next = modMain::GetFollowingRecord(dbTable, machine, period.StartTime());
        return next.isEmpty() ? to : next;
    };
    QList<Interval> intervals;
    for (const Tstu &running : record::loadFrom<Tstu>(lastBefore(dbTable, machine, since, condition))) {
        const QString end = endOf(running);
        // An empty end means that the period is still open. With since at 08:00, a period from
        // 05:00 to 07:00 is dropped and one from 05:00 to 09:00 gives 08:00 to 09:00.
        if (end.isEmpty() || end > since)
            intervals.append({since, end, running.Id_TU});
    }
    if (to.isEmpty())
        return intervals;
    // The range reaches one second past "to", so a period that begins exactly then is included.
    for (const Tstu &period : begunIn(dbTable, machine, since, StampAfter(to, 1), condition))
        intervals.append({period.StartTime(), endOf(period), period.Id_TU});
    return intervals;
}

QHash<QString, QList<Tstu::Interval>> Tstu::MachGetClosedIntervals(const QStringList &machines,
                                                                   const QString &since) {
    const auto planned = [&](int filter) {
        QHash<QString, QList<Interval>> states;
        // Upper-case keys let machines match however they are spelled. The appointments come
        // sorted by start, and the sweep below needs that order within each machine.
        for (const Appointment &one : CalendarAppointmentsDataGet(QLatin1String(Planned), machines, since,
                                                                  realTime::after(since), filter))
            states[one.machine.toUpper()] << one;
        return states;
    };
    const auto isProduction = [](const Interval &state) {
        return Tius::GetType(state.timeUsage) == Tius::Production;
    };
    const auto open = planned(Productive), others = planned(NotProductive);
    QHash<QString, QList<Interval>> all;
    for (const QString &machine : machines) {
        // Each machine gets an entry, even an empty one, and a machine named twice is started anew
        // instead of doubled. The reference must not outlive the next insertion into the hash.
        QList<Interval> &closed = all[machine.toUpper()] = {};
        QString known = since;
        const QList<Interval> states = open.value(machine.toUpper());
        // Gaps count as closed only when some production is planned; otherwise the whole time
        // would be closed. With since at 06:00 and states 08:00-12:00 and 13:00-17:00, the gaps
        // are 06:00-08:00 and 12:00-13:00, and known ends at 17:00.
        if (std::ranges::any_of(states, isProduction)) {
            for (const Interval &state : states) {
                if (known < state.start)
                    closed.append({known, state.start, {}});
                known = std::max(known, state.finish);
            }
        }
        // Up to known the gaps already tell what is closed, so only the rest is taken: after 17:00
        // a holiday from 16:00 to 20:00 leaves 17:00-20:00, and a break at noon leaves nothing.
        for (Interval state : others.value(machine.toUpper())) {
            state.start = std::max(state.start, known);
            if (state.start < state.finish)
                closed << state;
        }
    }
    return all;
}

// Each closed interval that is reached pushes the end back by its length. From 08:00 with 7200
// seconds and closed 09:00-10:00 and 10:30-11:00, the end goes from 10:00 to 11:00 to 11:30. The
// list must be in order of start and without overlaps: an interval passed over is not looked at
// again, and shared time would count twice.
QString Tstu::MachGetProductiveDateTime(const QList<Interval> &closed, const QString &since, int secs) {
    QString end = StampAfter(since, secs);
    for (const Interval &one : closed) {
        if (one.finish > since && one.start < end)
            end = StampAfter(end, SecondsBetween(std::max(since, one.start), one.finish));
    }
    return end;
}

QStringList Tstu::MachGetNotProductiveIntervals(const QStringList &machines) {
    const auto all = MachGetClosedIntervals(machines, VarnekUtiCommon::GetNowStamp());
    QStringList entries;
    for (const QString &machine : machines) {
        QStringList closed;
        for (const Interval &one : all.value(machine.toUpper()))
            closed << u'|' + one.start + u'|' + one.finish;
        // A machine with nothing closed is left out. Others give the name, a colon and
        // tab-separated parts of the form |start|finish.
        if (!closed.isEmpty())
            entries << machine + u':' + closed.join(u'\t');
    }
    return entries;
}

QList<Tstu::Appointment> Tstu::CalendarAppointmentsDataGet(const QString &dbTable,
                                                           const QStringList &machines, const QString &since,
                                                           const QString &to, int filter) {
    const QString condition = passes(dbTable, filter);
    // What the machines are in at the start and what begins then, many of them in one question.
    constexpr qsizetype atOnce = 100;
    QList<Tstu> periods;
    for (qsizetype first = 0; first < machines.size(); first += atOnce) {
        QStringList parts;
        // The first select has its own ORDER BY and LIMIT, so it is wrapped as a subquery before
        // it can join the UNION.
        for (const QString &one : machines.mid(first, atOnce))
            parts << u"SELECT * FROM ("_s + lastBefore(dbTable, one, since, condition) + u") running"_s
                  << u"SELECT * FROM "_s + sqlTable(dbTable) + u" WHERE "_s +
                         machineRange(one, since, StampAfter(to, 1)) + condition;
        periods += record::loadFrom<Tstu>(parts.join(u" UNION ALL "_s));
    }
    // Puts the periods of one machine side by side in time, which the look at the next element
    // below relies on.
    std::stable_sort(periods.begin(), periods.end(), [](const Tstu &a, const Tstu &b) {
        return std::pair(a.Id_Process(), a.MachDate) < std::pair(b.Id_Process(), b.MachDate);
    });

    QList<Appointment> appointments;
    for (qsizetype i = 0; i < periods.size(); ++i) {
        const Tstu &period = periods[i];
        QString end = period.EndTime;
        if (end.isEmpty()) {
            const bool isFollowed =
                i + 1 < periods.size() && periods[i + 1].Id_Process() == period.Id_Process();
            end = isFollowed ? periods[i + 1].StartTime() : to;
        }
        const QString start = std::max(period.StartTime(), since);
        // A period that began before since stays only if it reaches beyond it; one that began at
        // since or later stays whatever its end.
        if (period.StartTime() >= since || end > since)
            appointments.append({{start, end, period.Id_TU}, period.Id, period.Id_Process()});
    }
    std::stable_sort(appointments.begin(), appointments.end(), [](const auto &a, const auto &b) {
        return std::tie(a.start, a.timeUsage) < std::tie(b.start, b.timeUsage);
    });
    return appointments;
}
