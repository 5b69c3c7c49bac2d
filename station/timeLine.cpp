#include "station/timeLine.h"

#include "core/db/keyRange.h"
#include "data/record/Tstu.h"
#include "station/database.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::StampAfter;
using VarnekUtiCommon::StampOf;
using VarnekUtiCommon::WithoutStamp;

namespace timeLine {
namespace {

void setEnd(const Tstu &period, const QString &end, bool isRight) {
    const ChangeRecord change =
        ChangeRecord::update(u"TSTU"_s)
            .set(u"EndTime"_s, end)
            .set(u"Secs"_s, end.isEmpty() ? 0 : VarnekUtiCommon::SecondsBetween(period.StartTime(), end))
            .where(u"Id"_s, period.Id);
    if (!isRight)
        database::write(change);
    else if (database::copyHolders().keep)
        database::copyHolders().keep(change.text());
}

// Of several that begin in one second the one that lasts holds.
bool isBefore(const Tstu &a, const Tstu &b) {
    const auto place = [](const Tstu &one) {
        return std::tuple(one.StartTime(), one.EndTime != one.StartTime(), one.Id);
    };
    return place(a) < place(b);
}

void meetAround(const QString &machine, const QString &stamp, bool haveCopies) {
    constexpr int few = 4;
    const QString rows = u"(SELECT * FROM z9tstu WHERE %1 ORDER BY MachDate%2,Id%2 LIMIT %3)"_s;
    QList<Tstu> periods = record::loadFrom<Tstu>(
        rows.arg(machineRange(machine, {}, stamp), u" DESC"_s, QString::number(few)) + u" UNION ALL "_s +
        rows.arg(machineRange(machine, stamp), QString(), QString::number(few)));
    const auto following = std::count_if(periods.begin(), periods.end(),
                                         [&](const Tstu &one) { return one.StartTime() >= stamp; });
    const bool isLastKnown = following < few;
    std::sort(periods.begin(), periods.end(), isBefore);
    for (qsizetype i = 0; i < periods.size(); ++i) {
        const bool isLast = i + 1 == periods.size();
        if (isLast && !isLastKnown)
            return;
        const QString end = isLast ? QString() : periods[i + 1].StartTime();
        const bool isRight = periods[i].EndTime == end;
        const bool isTouched = periods[i].StartTime() == stamp || end == stamp;
        if (!isRight || (haveCopies && isTouched))
            setEnd(periods[i], end, isRight);
    }
}

} // namespace

void Touched::note(const QString &change, bool writes) {
    const QStringList fields = change.split(u'\t'); // table, operation, values, condition
    if (fields.size() != 4 || fields[0].compare(u"TSTU", Qt::CaseInsensitive) != 0)
        return;
    QStringList places;
    if (fields[1].startsWith(u'I')) {
        places << fields[2].section(u'|', 1, 1);
    } else {
        const QStringList assignments = fields[2].split(u'|');
        const auto moves = [&](const QString &column) {
            return std::any_of(assignments.begin(), assignments.end(),
                               [&](const QString &one) { return one.startsWith(column + u'='); });
        };
        if (fields[1].startsWith(u'U') && !moves(u"MachDate"_s) && !moves(u"EndTime"_s))
            return;
        places = database::query(u"SELECT MachDate FROM z9tstu WHERE Id=?"_s, {fields[3].section(u'=', 1)})
                     ->texts(0);
        for (const QString &one : assignments) {
            if (one.startsWith("MachDate="_L1))
                places << one.section(u'=', 1);
        }
    }
    for (const QString &place : std::as_const(places)) {
        if (writes)
            Tstu::HoldTimeLine(WithoutStamp(place));
        m_places.emplace(WithoutStamp(place), StampOf(place));
    }
}

void Touched::mend(bool haveCopies) const {
    for (const auto &[machine, stamp] : m_places) {
        Tstu::HoldTimeLine(machine);
        meetAround(machine, stamp, haveCopies);
    }
}

void closeOpen(const QString &machine, const QString &stamp) {
    constexpr int week = 7 * 24 * 3600;
    const QList<Tstu> open = record::load<Tstu>(
        {.table = u"TSTU"_s,
         .where = machineRange(machine, StampAfter(stamp, -week), stamp) + u" AND EndTime=''"_s});
    for (const Tstu &period : open) {
        const EdbRows next({.table = u"TSTU"_s,
                            .fields = u"MachDate"_s,
                            .where = machineRange(machine, StampAfter(period.StartTime(), 1)),
                            .limit = 1});
        if (next)
            setEnd(period, StampOf(next.text("MachDate")), false);
    }
}

} // namespace timeLine
