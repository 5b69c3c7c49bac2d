/*
 * Reads the appointments of a week, joins those that machines have in common into one state, and
 * cuts states into the parts seen on each day. Times are stamps with the year first and fixed
 * widths, so comparing them as text puts them in order of time; each min and max here relies on
 * that.
 */
#include "scheduling/weekOfStates.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/requireAnswer.h"
#include "data/machine/Tius.h"
#include "data/record/Tstu.h"

using namespace Qt::StringLiterals;

namespace weekOfStates {

constexpr int daysOfWeek = 7;

// Hour 7 ends in 070000; hour 24 becomes 000000 of the next day.
static QString stampOf(const QDate &date, int hour) {
    return hour >= 24
               ? stampOf(date.addDays(1), 0)
               : date.toString(u"yyyyMMdd"_s) + QString::number(hour).rightJustified(2, u'0') + u"0000"_s;
}

QList<State> read(const QString &table, const QStringList &machines, const QDate &firstDay) {
    const QString from = stampOf(firstDay, 0);
    const QString to = VarnekUtiCommon::StampAfter(stampOf(firstDay.addDays(daysOfWeek), 0), -1);
    QList<State> states;
    QHash<QString, qsizetype> places; // of the states with those times
    const bool isRecorded = table == QLatin1StringView(Tstu::Recorded);
    const auto appointments = Tstu::CalendarAppointmentsDataGet(table, machines, from, to);
    // Must come before the list is used: a failed query could pass for a week without states.
    requireAnswer();
    for (Tstu::Appointment one : appointments) {
        if (isRecorded) // the present state lasts until now
            one.finish = std::min(one.finish, VarnekUtiCommon::GetNowStamp());
        const QString key = one.start + one.finish + one.timeUsage;
        const auto known = places.constFind(key);
        // A machine is listed once per state. If A, A and B have the same key, the second A opens
        // a new state and B joins that one.
        if (known != places.constEnd() && !states[*known].machines.contains(one.machine)) {
            states[*known].machines << one.machine;
            states[*known].ids << one.id;
            continue;
        }
        State state{.start = one.start, .end = one.finish, .timeUsage = one.timeUsage};
        constexpr quint8 unknown = 3;
        if (!Tius::GetTypeAndDescription(one.timeUsage, state.type, state.description)) {
            state.type = unknown;
            state.description.clear();
        }
        state.machines << one.machine;
        state.ids << one.id;
        // The size before appending is the index that the new state will get.
        places.insert(key, states.size());
        states << state;
    }
    return states;
}

QDate firstDay(const QDate &day, int firstDayOfWeek) {
    // Qt counts Monday as 1 and Sunday as 7. For Monday with weeks from Saturday, (1 - 6 + 7) % 7
    // = 2 days back.
    return day.addDays(-((day.dayOfWeek() - firstDayOfWeek + daysOfWeek) % daysOfWeek));
}

// Where state and hours don't meet, start isn't before end; visibleParts drops such parts.
Part partOn(const QDate &day, const State &state, const Hours &hours) {
    return {std::max(state.start, stampOf(day, hours.from)), std::min(state.end, stampOf(day, hours.to))};
}

QList<Part> visibleParts(const State &state, const QDate &firstDay, const Hours &hours) {
    QList<Part> parts;
    for (int day = 0; day < daysOfWeek; ++day) {
        const Part part = partOn(firstDay.addDays(day), state, hours);
        if (part.start < part.end)
            parts << part;
    }
    return parts;
}

} // namespace weekOfStates
