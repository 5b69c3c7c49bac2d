/*
 * Computes for one machine after another which state is planned when, and stores it as rows of
 * TSTF. A plan starts as one closed period; shifts, then fixed times, then the plans of persons
 * are laid over it, so that whatever comes later wins. The result is compared with the rows that
 * CENTRAL wrote before, and only the differences go to the database. Machines wait in a queue that
 * ask() fills, by request or through askWhenDue(), and that tick() empties in short portions.
 */
#include "station/PlannedCalendar.h"

#include "core/common/Regional.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/system/ScopeGuard.h"
#include "data/machine/Mtp1.h"
#include "data/machine/Tius.h"
#include "data/order/calendarChange.h"
#include "data/people/Shif.h"
#include "data/record/Tstu.h"
#include "data/record/modExceptions.h"
#include "data/recordsById.h"
#include "station/Settings.h"
#include "station/database.h"
#include "station/machineStates.h"

#include <QElapsedTimer>

using namespace Qt::StringLiterals;
using VarnekUtiCommon::DateToStamp;

namespace {

const QString closed = u"UNS"_s;
// Marks time in the plan that persons have filled. build() writes no rows for it, so their own
// rows stand alone there.
const QString byPersons; // stays as it is

// The start belongs to the period, the end does not. In a plan the periods are sorted and each
// begins where the one before ends; put() relies on that and keeps it so.
struct Period {
    QDateTime start;
    QDateTime end;
    QString state;
};

// In place of whatever was planned then.
void put(QList<Period> &plan, Period period) {
    // Cut to the range of the plan, which must not be empty. What lies wholly outside ends up with
    // its start at or behind its end and is dropped below.
    period.start = std::max(period.start, plan.first().start);
    period.end = std::min(period.end, plan.last().end);
    if (period.start >= period.end)
        return;
    // The periods touch each other.
    const auto first = std::partition_point(plan.cbegin(), plan.cend(),
                                            [&](const Period &one) { return one.end <= period.start; });
    // From first up to behind are the periods that overlap the new one. There is at least one,
    // since the new period has a length and lies within a plan without gaps; so first and behind -
    // 1 can be read.
    const auto behind =
        std::partition_point(first, plan.cend(), [&](const Period &one) { return one.start < period.end; });
    // Collected before anything is erased, because erasing invalidates both iterators. A closed
    // day from 0 to 24 h with production put from 6 to 14 h becomes closed 0 to 6, production 6 to
    // 14, closed 14 to 24.
    QList<Period> changed;
    if (first->start < period.start)
        changed << Period{first->start, period.start, first->state};
    changed << period;
    if (const Period &last = *(behind - 1); last.end > period.end)
        changed << Period{period.end, last.end, last.state};
    auto place = plan.erase(first, behind);
    for (const Period &one : std::as_const(changed))
        place = plan.insert(place, one) + 1;
}

bool contains(const Period &period, const QDateTime &moment) {
    return period.start <= moment && moment < period.end;
}

// Programs look ahead so far; what is not planned there counts as closed.
int daysAhead() {
    // At least one day, so that the plan in build() has a length.
    return std::max(1, settings().number(u"RealTimeDays"_s));
}

using DateRules = QHash<QString, QList<modExceptions::DateRule>>; // by upper-case id
DateRules dateRules(const QString &table, const QString &column) {
    const QStringList ids =
        database::query(u"SELECT DISTINCT %1 FROM %2"_s.arg(column, sqlTable(table)))->texts(0);
    return modExceptions::LoadRules(table, column, ids).value_or(DateRules());
}

QDateTime at(const QDate &day, const QTime &time) {
    return {day, time, Qt::UTC}; // as all stamps
}

// Returns the shifts that don't count on their dates.
QList<Period> putShifts(QList<Period> &plan, const QString &machine, const QDate &today) {
    const QString production = machineStates::production(machine);
    const DateRules rules = dateRules(u"Shie"_s, u"Id_Shift"_s);
    QList<Period> free;
    for (const Shif &shift : record::load<Shif>({.table = u"Shif"_s})) {
        const QTime from = QTime::fromString(shift.TimeStart, u"HH:mm"_s);
        const QTime to = QTime::fromString(shift.TimeEnd, u"HH:mm"_s);
        if (!from.isValid() || !to.isValid())
            continue;
        for (int day = -1; day <= daysAhead(); ++day) { // one may have begun yesterday
            const QDateTime start = at(today.addDays(day), from);
            // A shift whose end is not later than its start runs into the next day: 22:00 to 06:00
            // lasts 8 hours, 06:00 to 06:00 lasts 24.
            const QDateTime end = at(today.addDays(to <= from ? day + 1 : day), to);
            // The exceptions are checked at the start of the shift and hold for all of it. A shift
            // that doesn't count leaves the plan as it is, so another shift at the same time still
            // holds.
            if (modExceptions::AllowMoment(rules.value(shift.Id.toUpper()), {machine, start, production}))
                put(plan, {start, end, production});
            else
                free << Period{start, end, closed};
        }
    }
    return free;
}

// Breaks, cleaning and the like; the machine's own time goes before that of the state. A free shift has none.
void putFixedTimes(QList<Period> &plan, const QList<Period> &free, const QString &machine,
                   const QDate &today) {
    const DateRules rules = dateRules(u"TiEx"_s, u"Id_TU"_s);
    // A copy, because put() changes the plan below. Each fixed time is judged by the state that
    // the shifts gave, not by a fixed time that was put before it.
    const QList<Period> shifts = plan;
    const auto counts = [&](const QString &id, const QDateTime &start) {
        const auto during =
            std::ranges::find_if(shifts, [&](const Period &one) { return contains(one, start); });
        const QString state = during == shifts.end() ? QString() : during->state;
        // Time outside all shifts is closed, too, but not free: there only the exceptions decide.
        // Where another shift covers a free one, the state is not closed and the fixed time
        // counts.
        const bool isFree = state == closed && std::ranges::any_of(free, [&](const Period &shift) {
                                return contains(shift, start);
                            });
        return !isFree && modExceptions::AllowMoment(rules.value(id.toUpper()), {machine, start, state});
    };
    QStringList ids = Mtp1::OfferedIds(machine);
    ids.sort(); // of two at the same time, the last one holds
    QStringList keys;
    for (const QString &id : ids)
        keys << machine + u'-' + id;
    const auto owns = record::loadByIds<Mtp1>(keys);
    const auto states = record::loadByIds<Tius>(ids);
    for (const QString &id : ids) {
        const Mtp1 own = owns.value((machine + u'-' + id).toUpper());
        const Tius state = states.value(id.toUpper());
        // The machine's own time brings its own week days along. Its duration is taken only if it
        // is above 0: own 0 and 45 for the state gives 45 minutes. Without an own time, the
        // machine's other values are ignored.
        const bool isOwn = !own.ScheTime.isEmpty();
        const QTime time = QTime::fromString(isOwn ? own.ScheTime : state.ScheTime, u"HHmm"_s);
        const int weekDays = isOwn ? own.WDays : state.WDays;
        const int minutes = isOwn && own.MaxTime > 0 ? own.MaxTime : state.MaxTime;
        for (int day = 0; time.isValid() && minutes > 0 && day <= daysAhead(); ++day) {
            const QDate date = today.addDays(day);
            constexpr int week = 7; // Sunday is the first day
            if (VarnekUtiCommon::IsBitSet(weekDays, date.dayOfWeek() % week) && counts(id, at(date, time)))
                put(plan, {at(date, time), at(date, time).addSecs(60 * minutes), id});
        }
    }
}

// Also one that has begun.
QList<Tstu> plannedBy(const QString &machine, const QString &authors, const QString &from) {
    // The condition on the author goes into the statement as it is, operator and quoted value, so
    // pass only fixed text. A row that ends exactly at the stamp is left out.
    return record::load<Tstu>({.table = u"TSTF"_s,
                               .where = machineRange(machine) + u" AND Id_Author"_s + authors +
                                        u" AND EndTime>"_s + sqlText(from)});
}

// The first day is planned as a whole: orders that were to begin earlier on it had their machine, too.
QDateTime startOfPlan(const QString &machine, const QString &from) {
    const QDateTime start = VarnekUtiCommon::StampToDate(from);
    const QDateTime midnight = at(start.date(), {0, 0});
    // A row of CENTRAL that reaches into this day and began before the stamp shows that the day
    // has been planned; then only the rest is planned anew. Asked at 14:30 for a machine without
    // such a row, the plan begins at 00:00.
    const bool isPlanned = std::ranges::any_of(plannedBy(machine, u"='CENTRAL'"_s, DateToStamp(midnight)),
                                               [&](const Tstu &one) { return one.StartTime() < from; });
    return isPlanned ? start : midnight;
}

void putPersonsPlans(QList<Period> &plan, const QString &machine, const QString &from) {
    for (const Tstu &planned : plannedBy(machine, u"<>'CENTRAL'"_s, from))
        put(plan, {VarnekUtiCommon::StampToDate(planned.StartTime()),
                   VarnekUtiCommon::StampToDate(planned.EndTime), byPersons});
}

// The former plan, as far as it goes. A period that has begun before ends there, unless the machine stays in
// that state.
QList<Tstu> takeFormer(QList<Period> &plan, const QString &machine, const QString &from) {
    QList<Tstu> replaced;
    for (const Tstu &former : plannedBy(machine, u"='CENTRAL'"_s, from)) {
        const QDateTime start = VarnekUtiCommon::StampToDate(former.StartTime());
        // The row that is running now is cut off at the stamp and not returned, so replace()
        // leaves it as a record of what was planned.
        if (former.StartTime() < from && former.Id_TU != plan.first().state) {
            database::write(ChangeRecord::update(u"TSTF"_s)
                                .set(u"EndTime"_s, from)
                                .set(u"Secs"_s, VarnekUtiCommon::SecondsBetween(former.StartTime(), from))
                                .where(u"Id"_s, former.Id));
            continue;
        }
        // The running period gets its old start back. With production stored from 06:00 to 22:00
        // and a plan from 14:30 that begins with production until 22:00, both are equal again and
        // nothing is written.
        plan.first().start = std::min(plan.first().start, start);
        replaced << former;
    }
    return replaced;
}

// What differs: most days were planned so before.
void replace(const QList<Tstu> &former, QList<Tstu> rows) {
    // Machine with start, end and state decide whether two rows are the same. The time of creation
    // is left out, or every row would differ at each run.
    const auto essence = [](const Tstu &row) { return row.MachDate + u'|' + row.EndTime + u'|' + row.Id_TU; };
    QSet<QString> present;
    for (const Tstu &row : former)
        present.insert(essence(row));
    QSet<QString> kept;
    rows.removeIf([&](const Tstu &row) {
        const bool isThere = present.contains(essence(row));
        if (isThere)
            kept.insert(essence(row));
        return isThere;
    });
    for (const Tstu &row : former) {
        // remove() succeeds once for each kept entry. Of two equal stored rows the first one stays
        // and the second is deleted.
        if (!kept.remove(essence(row))) // one of each is enough
            database::write(ChangeRecord::remove(u"TSTF"_s).where(u"Id"_s, row.Id));
    }
    for (Tstu &row : rows) {
        row.Id = database::newId();
        ChangeRecord change = ChangeRecord::insert(u"TSTF"_s);
        record::addValues(change, row);
        database::write(change);
    }
}

void build(const QString &machine, const QString &from) {
    const Answers answers;
    const QString now = VarnekUtiCommon::GetNowStamp();
    const QDateTime start = startOfPlan(machine, from);
    QList<Period> plan{{start, start.addDays(daysAhead()), closed}};
    const QList<Period> free = putShifts(plan, machine, start.date());
    putFixedTimes(plan, free, machine, start.date());
    putPersonsPlans(plan, machine, DateToStamp(start));
    answers.require();

    const auto write = [&] {
        const QList<Tstu> former = takeFormer(plan, machine, from);
        QList<Tstu> rows;
        for (qsizetype i = 0; i < plan.size(); ++i) {
            Period period = plan[i];
            // Neighbours in the same state become one row: shifts from 6 to 14 h and 14 to 22 h
            // give production from 6 to 22 h. The index moves along, so none is visited twice.
            while (i + 1 < plan.size() && plan[i + 1].state == period.state)
                period.end = plan[++i].end;
            if (period.state == byPersons)
                continue;
            Tstu row;
            row.MachDate = machine + DateToStamp(period.start);
            row.Id_TU = period.state;
            row.EndTime = DateToStamp(period.end);
            row.Secs = qint32(period.start.secsTo(period.end));
            row.Id_Author = u"CENTRAL"_s;
            row.Created = now;
            rows << row;
        }
        replace(former, rows);
        return true;
    };
    const database::WritesOfData writes;
    DbTransaction transaction;
    // Taken before write() reads the former rows, so that the comparison and the changes rest on
    // the same state of the table.
    Tstu::HoldTimeLine(machine); // another program may be planning, too
    if (modScheOperations::changeCalendar(machine, write))
        transaction.commit();
}

} // namespace

void PlannedCalendar::ask(const QStringList &machines) {
    // A new round of counting begins only when nothing waits. Machines asked for during a round
    // are added to it, so the percentage may fall.
    if (m_waiting.isEmpty())
        m_asked = 0;
    const QStringList wanted =
        machines.isEmpty() ? database::query(u"SELECT Id FROM z9mach ORDER BY Id"_s)->texts(0) : machines;
    for (const QString &machine : wanted) {
        if (m_waiting.contains(machine))
            continue;
        m_waiting << machine;
        ++m_asked;
    }
}

// The last one until now.
static QString dueMoment(const QDateTime &now) {
    const QTime time = QTime::fromString(settings().text(u"AutoCalendarUpdateAt"_s), u"HH:mm"_s);
    const int weekDays = settings().number(u"AutoCalendarUpdateWeekDays"_s);
    constexpr int week = 7;
    // Eight days, today included: if only today's week day is set and the time is still to come,
    // the last moment was exactly a week ago. Without a valid time or a set day the result is
    // empty, and nothing is due.
    for (int day = 0; time.isValid() && day <= week; ++day) {
        const QDateTime moment = at(now.date().addDays(-day), time);
        const int bit = moment.date().dayOfWeek() % week + 1; // Sunday is the first day
        if (moment <= now && VarnekUtiCommon::IsBitSet(weekDays, bit))
            return DateToStamp(moment);
    }
    return {};
}

void PlannedCalendar::askWhenDue() {
    constexpr int minute = 60'000;
    if (!m_look.hasPassed(minute) || !settings().isOn(u"AutoCalendarUpdate"_s))
        return;
    const QDateTime now = Regional::SafeNow();
    const QString present = DateToStamp(now), last = settings().text(u"AutoCalendarUpdatedLast"_s);
    const bool isKnown = !last.isEmpty() && last <= present; // else it begins with the next one
    // With 03:00 due daily and the last run on Monday at 03:00:20, nothing happens until Tuesday
    // 03:00, which is later than that stamp. Several missed moments lead to one run.
    if (isKnown && dueMoment(now) <= last)
        return;
    if (isKnown)
        ask({});
    database::execute(
        u"REPLACE INTO z9conf (Id_Devi,Var,Val) VALUES ('CENTRAL','AutoCalendarUpdatedLast',?)"_s, {present});
}

int PlannedCalendar::percentDone() const {
    // Rounded down: 8 asked and 3 waiting gives 62. An empty queue is answered first, which also
    // avoids a division by zero.
    return m_waiting.isEmpty() ? 100 : int(100 * (m_asked - m_waiting.size()) / m_asked);
}

void PlannedCalendar::tick() {
    constexpr int moment = 200; // milliseconds
    QElapsedTimer used;
    used.start();
    // The time is looked at between machines only. One that has begun is finished, however long it
    // takes.
    while (!m_waiting.isEmpty() && used.elapsed() < moment) {
        try {
            build(m_waiting.first(), std::max(m_from, VarnekUtiCommon::GetNowStamp()));
        } catch (const RunTimeError &failure) {
            // A machine that can't succeed leaves the queue, or it would block those behind it.
            // After other failures it stays first and is tried again at the next call. The caller
            // gets the exception in both cases.
            if (database::isHopeless(failure))
                m_waiting.removeFirst();
            throw;
        }
        m_waiting.removeFirst();
    }
}
