/*
 * Brings the records of a machine back into agreement after a transaction has inserted, moved or
 * deleted some of them. Touched::note collects the places concerned before each change, as stamps
 * per machine, table and filter, along with the arrivals of persons; mend works through them
 * afterwards. Crew tables go to joinCrews, which corrects lists of persons, the others to
 * meetAround, which derives ends and seconds from neighbouring starts. Arrivals go to leaveOthers,
 * which writes departures elsewhere and has joinCrews correct the machines left. closeOpen works
 * without Touched and shares setEnd with it.
 */
#include "station/timeLine.h"

#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "data/people/Tspe.h"
#include "data/realTime.h"
#include "data/record/Tstu.h"
#include "station/TerminalQueue.h"
#include "station/database.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::StampAfter;
using VarnekUtiCommon::StampOf;
using VarnekUtiCommon::WithoutStamp;

namespace timeLine {
namespace {

struct Period {
    QString id;
    QString start;
    QString end;
    int secs = 0;

    int secondsUntil(const QString &other) const {
        return other.isEmpty() ? 0 : VarnekUtiCommon::SecondsBetween(start, other);
    }
};

// Secs is derived from the same end that is written, so the two columns agree; an empty end gives
// 0. With isRight nothing is written, and the change is only kept for the copy holders.
void setEnd(const QString &table, const Period &period, const QString &end, bool isRight) {
    const ChangeRecord change = ChangeRecord::update(table)
                                    .set(u"EndTime"_s, end)
                                    .set(u"Secs"_s, period.secondsUntil(end))
                                    .where(u"Id"_s, period.id);
    if (!isRight)
        database::write(change);
    else if (database::copyHolders().keep)
        database::copyHolders().keep(change.text());
}

// `filter` chooses those that belong together.
void meetAround(const QString &table, const QString &filter, const QString &machine, const QString &stamp,
                bool haveCopies) {
    constexpr int few = 4;
    // The half before the stamp is read backwards, as LIMIT would otherwise take the oldest
    // periods instead of the nearest. The parentheses give each half of the UNION its own order
    // and limit.
    const QString selection = u"(SELECT Id,RIGHT(MachDate,14),EndTime,Secs FROM "_s + sqlTable(table) +
                              u" WHERE %1"_s + Tstu::HoldsTime() + u"%4 ORDER BY MachDate%2,Id%2 LIMIT %3)"_s;
    const auto rows = database::query(
        selection.arg(machineRange(machine, {}, stamp), u" DESC"_s, QString::number(few), filter) +
        u" UNION ALL "_s +
        selection.arg(machineRange(machine, stamp), QString(), QString::number(few), filter));
    QList<Period> periods;
    for (int row = 0; row < rows->rowCount(); ++row)
        periods.append(
            {rows->text(row, 0), rows->text(row, 1), rows->text(row, 2), rows->text(row, 3).toInt()});
    const auto following =
        std::ranges::count_if(periods, [&](const Period &one) { return one.start >= stamp; });
    // With four from the stamp on, more may follow: the last one read then has an unknown
    // successor and is left as it is.
    const bool isLastKnown = following < few;
    // UNION ALL promises no order. Of two periods with the same start, the one with the lower Id
    // comes first and ends where it starts, with 0 seconds.
    std::ranges::sort(periods, {}, [](const Period &one) { return std::pair(one.start, one.id); });
    const bool mayLeaveGaps = table != u"TSTU"; // where somebody has deleted "No issue"
    for (qsizetype i = 0; i < periods.size(); ++i) {
        const Period &period = periods[i];
        const bool isLast = i + 1 == periods.size();
        if (isLast && (!isLastKnown || mayLeaveGaps))
            return;
        const QString next = isLast ? QString() : periods[i + 1].start;
        // Stamps of fourteen digits compare as text in order of time. Where gaps may be, an end is
        // only brought forward: before a start at 10:20, 10:30 becomes 10:20 and 10:10 stays. An
        // empty end would be the smallest, hence the test.
        const QString end = mayLeaveGaps && !period.end.isEmpty() ? std::min(period.end, next) : next;
        // A terminal that has moved the start has counted until the end that it knew.
        const bool isRight = period.end == end && period.secs == period.secondsUntil(end);
        const bool isTouched = period.start == stamp || end == stamp;
        if (!isRight || (haveCopies && isTouched))
            setEnd(table, period, end, isRight);
    }
}

bool isCrew(const QString &table) {
    return table == u"TsPe" || table == u"TsPF";
}

// The lists of persons from the stamp's second on. Nobody is held up for them: whoever clocks in meanwhile
// tells so in turn.
void joinCrews(const QString &table, const QString &machine, const QString &stamp) {
    Tspe sheet;
    sheet.Plan = table == u"TsPF";
    // The crew of the second before the stamp is the basis for checking the lists after it.
    // Fourteen nines lie above any stamp, so the check has no end in time.
    const QString before = StampAfter(stamp, -1);
    const QString present = sheet.ProcessActPersons(machine, before);
    requireAnswer();
    for (const Tspe &record : sheet.WrongLists(machine, before, QString(14, u'9'), present))
        database::write(
            ChangeRecord::update(table).setKey(u"OperNames"_s, record.OperNames).where(u"Id"_s, record.Id));
}

// Where the terminal has left the person, who may work in an area: it has put them there, or knew of it.
QStringList otherPlaces(const QString &person, const QString &stamp, const QString &terminal) {
    const QStringList news = TerminalQueue::insertedSince(terminal, u"TsPe"_s, stamp);
    const QList<Tspe> records = record::load<Tspe>({.table = u"TsPe"_s,
                                                    .where = u"Id_Pers=%1 AND RIGHT(MachDate,14)>%2"_s.arg(
                                                        sqlText(person), sqlText(realTime::before(stamp))),
                                                    .orderBy = u"RIGHT(MachDate,14),Id"_s});
    requireAnswer();
    QStringList places;
    for (const Tspe &record : records) {
        const QString place = WithoutStamp(record.MachDate);
        const bool isLater = StampOf(record.MachDate) > stamp;
        // What the terminal made counts as known whatever its time; records of others count only
        // up to the stamp and when they aren't among the news.
        const bool isKnown =
            database::makerOf(record.Id) == terminal || (!isLater && !news.contains(record.Id));
        if (isLater && record.InOut == 0)
            continue;
        // The last record of a machine decides, except for later departures, skipped above. In at
        // M1, in at M2, then out of M1 before the stamp leaves only M2.
        places.removeAll(place);
        if (isKnown && record.InOut != 0)
            places << place;
    }
    return places;
}

void leaveOthers(const QString &person, const QString &machine, const QString &stamp, bool isOwn,
                 const QString &terminal) {
    const Tspe clock;
    const QStringList present = clock.ProcessActPersons(machine, stamp).split(u',');
    requireAnswer();
    if (!present.contains(person)) // the database has refused it
        return;
    // Who was there already only gets another share.
    const bool comes = !clock.ProcessActPersons(machine, StampAfter(stamp, -1)).split(u',').contains(person);
    requireAnswer();
    const QStringList together = otherPlaces(person, stamp, terminal);
    // Each departure changes the crew of the machine left, so the lists there are corrected from
    // that moment on.
    for (const auto &[left, when] : clock.DeparturesOf(person, machine, stamp, isOwn && comes, together)) {
        database::write(record::insertion(Tspe{.Id = database::newId(),
                                               .MachDate = left + when,
                                               .Id_Pers = person,
                                               .Id_Author = u"CENTRAL"_s,
                                               .Created = VarnekUtiCommon::GetNowStamp()}));
        joinCrews(u"TsPe"_s, left, when);
    }
}

} // namespace

void Touched::note(const Change &change, bool writes, const QString &terminal) {
    static const QStringList tables{u"TSTU"_s, u"TsTc"_s, u"TsPe"_s, u"TsPF"_s};
    static const QStringList decisive{u"MachDate"_s, u"EndTime"_s, u"Id_Pers"_s, u"InOut"_s, u"OperNames"_s};
    // Messages may differ in upper and lower case. The spelling of the list is used from here on,
    // because later comparisons and the keys of m_places are case-sensitive.
    const auto known = std::ranges::find_if(
        tables, [&](const QString &code) { return code.compare(change.table, Qt::CaseInsensitive) == 0; });
    if (known == tables.end())
        return;
    const QString &table = *known;
    if (table == u"TsTc" && !writes)
        return; // who sees the others' issues leaves them as they are
    const bool isIssue = table == u"TsTc";
    QStringList places;
    QString type; // of consumption
    if (change.isInsertion()) {
        const QStringList values = change.values.split(u'|');
        places << values.value(1);
        type = values.value(2);
        // A fourth field other than 0 proves that the list is long enough for [1] and [2]; value()
        // gives an empty text for what is absent. The arrival is their own when the sixth field
        // repeats the person.
        if (writes && table == u"TsPe" && values.value(3).toDouble() != 0)
            m_arrivals.push_back({values[2], values[1], values.value(5) == values[2], terminal});
    } else {
        if (change.isUpdate() && std::ranges::none_of(change.assignedColumns(), [](const QString &column) {
                return decisive.contains(column);
            }))
            return;
        const auto present = database::query(u"SELECT MachDate%2 FROM %1 WHERE Id=?"_s.arg(
                                                 sqlTable(table), isIssue ? u",Id_CoTy"_s : QString()),
                                             {change.id()});
        places = present->texts(0);
        if (isIssue)
            type = present->texts(1).value(0);
        // A move concerns the neighbours at both ends, so the old place and the new one are noted.
        if (const QString moved = change.assigned(u"MachDate"_s); !moved.isEmpty())
            places << moved;
    }
    const QString filter = isIssue ? u" AND Id_CoTy="_s + sqlText(type) : QString();
    for (const QString &place : places) {
        if (writes && !isCrew(table))
            Tstu::HoldTimeLine(WithoutStamp(place));
        m_places[{WithoutStamp(place), table, filter}].insert(StampOf(place));
    }
}

void Touched::mend(bool haveCopies) const {
    for (const auto &[place, stamps] : m_places) {
        const auto &[machine, table, filter] = place;
        if (isCrew(table)) {
            // The set is sorted, and joinCrews checks everything from its stamp on: the earliest
            // stamp covers the others.
            joinCrews(table, machine, *stamps.begin());
            continue;
        }
        Tstu::HoldTimeLine(machine);
        for (const QString &stamp : stamps)
            meetAround(table, filter, machine, stamp, haveCopies);
    }
    for (const auto &[person, place, isOwn, terminal] : m_arrivals)
        leaveOthers(person, WithoutStamp(place), StampOf(place), isOwn, terminal);
}

void closeOpen(const QString &machine, const QString &stamp) {
    constexpr int week = 7 * 24 * 3600;
    const QList<Tstu> open = record::load<Tstu>(
        {.table = u"TSTU"_s,
         .where = machineRange(machine, StampAfter(stamp, -week), stamp) + u" AND EndTime=''"_s});
    for (const Tstu &period : open) {
        // The search starts one second after the period's own start, or it would find itself.
        // Without a successor the period stays open.
        const QString next = Tstu::NextStart(machine, StampAfter(period.StartTime(), 1));
        if (!next.isEmpty())
            setEnd(u"TSTU"_s, {period.Id, period.StartTime(), period.EndTime}, next, false);
    }
}

} // namespace timeLine
