/*
 * Works out how well a machine produced in a time, from its recorded periods and pieces. The
 * constructor of Recorded loads both, with some from before and after the time, builds a
 * ProductionClock from the periods, finds the seconds per piece of the good records and places
 * them on that clock. sums() then cuts out any part, Sums of neighbouring parts can be added, and
 * Figures derives the factors from them. Clock seconds count from the first run loaded, so they
 * compare only within one Recorded. Expected pieces stay 0 unless expect() has filled the records
 * before sums().
 */
#include "station/machineFigures.h"

#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/localstore/VarnecPDB.h"
#include "data/fields/Calcs.h"
#include "data/fields/fieldCalculations.h"
#include "data/machine/Mapr.h"
#include "data/machine/Mtp2.h"
#include "data/machine/Tius.h"
#include "data/machine/modTargetCommon.h"
#include "data/people/Tspe.h"
#include "data/people/clockRecords.h"
#include "data/realTime.h"
#include "platform/clock.h"
#include "station/Settings.h"
#include "station/database.h"

#include <ranges>

using namespace Qt::StringLiterals;

namespace machineFigures {

// Also from history, in the order of their time: some of a day may have gone there before others.
template <typename Load, typename Time>
static auto rowsSince(const QString &from, const QString &table, Time time, const Load &load) {
    const Answers answers;
    decltype(load(table)) rows;
    for (const QString &part : realTime::tablesSince(table, from)) {
        // The merge needs both halves in ascending time, so load must return its rows that way. At
        // equal times the rows of the table read first stay in front.
        const qsizetype old = rows.size();
        rows += load(part);
        std::ranges::inplace_merge(rows, rows.begin() + old, {}, time);
    }
    answers.require();
    return rows;
}

QList<Tstu> periods(const QString &machine, const QString &from, const QString &to) {
    return rowsSince(from, u"TSTU"_s, &Tstu::StartTime,
                     [&](const QString &table) { return Tstu::LoadPeriod(machine, from, to, table); });
}

// In this order of tables: the server would rather begin with each product's records of all machines.
static QList<Record> recordsOf(const QString &table, const QString &range) {
    QList<Record> found;
    // MachDate is the machine's id followed by a stamp of 14 characters, of which RIGHT leaves the
    // stamp.
    const auto rows = database::query(
        u"SELECT STRAIGHT_JOIN RIGHT(r.MachDate,14),r.QT,r.Id_Prod,p.ProdType,r.PN,r.Id FROM %1 r "
        u"JOIN z9prod p FORCE INDEX (PRIMARY) ON "
        "p.Id=r.Id_Prod WHERE %2"_s.arg(sqlTable(table), range));
    // Type 0 counts as good. Orders go to capitals here and in cyclesOf(), or their cycles would
    // not be found.
    for (int row = 0; row < rows->rowCount(); ++row)
        found.append({VarnekUtiCommon::StampToDate(rows->text(row, 0)), rows->text(row, 1).toDouble(),
                      rows->text(row, 2), rows->text(row, 4).toUpper(), rows->text(row, 5),
                      rows->text(row, 3) == u"0"_s});
    return found;
}

QList<Record> records(const QString &machine, const QString &from, const QString &to) {
    constexpr int atOnce = 50; // somebody may enter the papers of a whole day
    const auto load = [&](const QString &since, const QString &until, const QString &which) {
        const QString range = machineRange(machine, since, until, u"r.MachDate"_s) + which;
        return rowsSince(since, u"TSPR"_s, &Record::when,
                         [&](const QString &table) { return recordsOf(table, range); });
    };
    const QList<Record> found = load(from, to, u" ORDER BY r.MachDate,r.Id"_s);
    if (to.isEmpty() || to >= VarnekUtiCommon::GetNowStamp())
        return found;
    // LIMIT holds for each table by itself: live and history may give 50 rows each, so the merged
    // list is cut to its first 50 afterwards.
    const QString nextGood = u" AND p.ProdType=0 ORDER BY r.MachDate,r.Id LIMIT "_s + QString::number(atOnce);
    return found + load(to, {}, nextGood).mid(0, atOnce);
}

// The last good ones before a moment: they tell how fast the machine was.
static QList<Record> recordsBefore(const QString &machine, const QString &moment) {
    constexpr int longestSilence = 31 * 86400; // of a machine whose pieces are still recorded
    constexpr int most = 10;                   // people type several together
    const QString since = VarnekUtiCommon::StampAfter(moment, -longestSilence);
    // Newest first, so that LIMIT keeps the last rows of each table. They are turned round below
    // because the merge needs ascending times, and only the last 10 of the merged rows stay.
    const QString range = machineRange(machine, since, moment, u"r.MachDate"_s) +
                          u" AND p.ProdType=0 ORDER BY r.MachDate DESC,r.Id DESC LIMIT "_s +
                          QString::number(most);
    const QList<Record> found = rowsSince(since, u"TSPR"_s, &Record::when, [&](const QString &table) {
        QList<Record> last = recordsOf(table, range);
        std::ranges::reverse(last);
        return last;
    });
    return found.last(std::min<qsizetype>(most, found.size()));
}

static double cycleOf(const Mach &machine) {
    return modCommon::SafeDivide(machine.CycleT, machine.CycleQ);
}

// The version that was in force then; empty when there is none.
static Mtp2 standardAt(const QString &machine, const Record &record, const QString &state) {
    static VarnecPDB::Kept<QHash<QString, Mtp2>> known({u"MTP2"_s});
    const QString id = Mtp2::GetId(machine, state, record.product, VarnekUtiCommon::DateToStamp(record.when));
    const auto standards = known.now();
    if (const auto kept = standards->constFind(id); kept != standards->constEnd())
        return *kept;
    Mtp2 standard;
    // Only standards that were found are kept. Where there is none, the next record asks the
    // database again, and an empty one is returned, whose Id_Calc and cycle judge() checks before
    // it uses them.
    if (!id.isEmpty() && standard.GetRecordById(id))
        standards->insert(id, standard);
    return standard;
}

// Seconds a piece of the machine's orders that have a cycle of their own.
static QHash<QString, double> cyclesOf(const QString &machine, const QList<Record> &records,
                                       const QString &from) {
    QStringList orders;
    for (const Record &record : records) {
        if (!record.order.isEmpty() && (orders.isEmpty() || orders.last() != record.order))
            orders << record.order;
    }
    // The loop has skipped only neighbours; an order that came back after another one is still in
    // the list twice.
    orders.removeDuplicates();
    QHash<QString, double> cycles;
    // Without orders the IN list below would be empty, which is no valid SQL.
    if (orders.isEmpty())
        return cycles;
    for (const QString &table : realTime::tablesSince(u"Sche"_s, from)) {
        const auto rows = database::query(
            u"SELECT OrderId,CycleT/CycleQ FROM %1 WHERE %2 AND CycleT>0 AND CycleQ>0 AND OrderId IN (%3)"_s
                .arg(sqlTable(table), machineRange(machine), sqlTextList(orders)));
        for (int row = 0; row < rows->rowCount(); ++row)
            cycles.insert(rows->text(row, 0).toUpper(), rows->text(row, 1).toDouble());
    }
    return cycles;
}

// New standards have the machine's calculation of quantities, whose variables are no fields.
static bool mayTellTime(const Calcs &formula, const FieldSet &fields) {
    const QStringList variables = formula.Vars.toUpper().split(u',', Qt::SkipEmptyParts);
    const auto isKnown = [&](const QString &variable) {
        static const QStringList always{u"CYCLET"_s, u"CYCLEQ"_s, u"NUMOPERS"_s, u"CREATED"_s};
        return always.contains(variable) || std::ranges::any_of(fields, [&](const Field &field) {
                   return field.Var.compare(variable, Qt::CaseInsensitive) == 0;
               });
    };
    // One known variable is enough, and a formula without variables counts as well. With
    // "CycleT,abc" the first is in the fixed list, so the formula is used even if no field is
    // called abc.
    return !formula.Alg.isEmpty() && (variables.isEmpty() || std::ranges::any_of(variables, isKnown));
}

// Who was on the machine when.
static QList<Tspe> crews(const QString &machine, const QString &from, const QString &to) {
    const Answers answers;
    const auto records =
        clockRecords::ofPeriod<Tspe>(u"TsPe"_s, machine, from, VarnekUtiCommon::StampAfter(to, 1));
    answers.require();
    return records;
}

// By the formula of the standard: it goes before the order's cycle where the fields of the record have one.
static void calculate(const Mach &machine, const Mtp2 &standard, const QList<Record *> &records,
                      const QHash<QString, double> &cyclesOfOrders) {
    // Runs after judge() has set a first value for these records, and replaces it only where the
    // formula gives a rate. The records must not be empty and must be in the order of time, since
    // first() and last() give the range for history and crews.
    Calcs formula;
    record::loadById(standard.Id_Calc, formula);
    const FieldSet definitions = modFields::ownerFieldDefs(u"ProF"_s, standard.Product(), standard.Id,
                                                           modFields::AllKinds, machine.Id);
    if (!mayTellTime(formula, definitions))
        return;
    QStringList ids;
    for (const Record *record : records)
        ids << record->id;
    const bool mayBeHistory =
        VarnekUtiCommon::DateToStamp(records.first()->when) < realTime::startOfLiveRecords();
    const auto live = modFields::ReadFieldValuesOf(ids, definitions, u"ProF"_s, u"PrFi"_s);
    const auto old =
        modFields::ReadFieldValuesOf(mayBeHistory ? ids : QStringList(), definitions, u"ProF"_s, u"PrFi_h"_s);
    const QList<Tspe> present = crews(machine.Id, VarnekUtiCommon::DateToStamp(records.first()->when),
                                      VarnekUtiCommon::DateToStamp(records.last()->when));
    for (Record *record : records) {
        const QString when = VarnekUtiCommon::DateToStamp(record->when);
        // The keys are the machine's id and a stamp, as in MachDate. The entry before the first
        // later one is the crew at that moment; if even the first is later, nobody is known and
        // the names stay empty.
        const auto later = std::ranges::upper_bound(present, machine.Id + when, {}, &Tspe::MachDate);
        FieldSet fields = live.value(record->id);
        const FieldSet former = old.value(record->id, fields);
        // Live values go before those from history, which only fill the gaps. This relies on both
        // sets having the same fields in the same order, as they are read by the same definitions.
        for (qsizetype i = 0; i < fields.size(); ++i) {
            if (fields[i].ValueTexts.isEmpty())
                fields[i] = former[i];
        }
        modFields::FoundCycle cycle{.cycleTime = standard.CycleT, .cycleQuantity = standard.CycleQ};
        const double rate = modFields::CalculateFieldValues(
            {.machine = machine.Id,
             .dateTime = when,
             .variables = formula.Vars,
             .formula = formula.Alg,
             .persons = later == present.begin() ? QString() : std::prev(later)->OperNames},
            cycle, fields);
        // The rate is in pieces per second: 0.5 gives 2 seconds per piece. A record whose order
        // has a cycle of its own keeps that one, unless the calculation knew both parts of the
        // cycle.
        if (rate > 0 && (cycle.bothKnown || !cyclesOfOrders.contains(record->order)))
            record->secondsPerPiece = 1 / rate;
    }
}

// The state in which the machine produced last before a moment.
static QString productionBefore(const QString &machine, const QString &moment) {
    // History is asked only when the live table has no such period. If neither has one, the empty
    // answer still counts as a state for judge(), which then doesn't ask again.
    for (const QString &table : {u"TSTU"_s, u"TSTU_h"_s}) {
        // Types are looked up row by row from the end: a join would read all records of the machine first.
        const auto last = database::query(
            u"SELECT t.Id_TU FROM %1 t WHERE %2 AND (SELECT TUType FROM z9tius WHERE Id=t.Id_TU)=0 "
            "ORDER BY t.MachDate DESC,t.Id DESC LIMIT 1"_s.arg(
                sqlTable(table),
                Tstu::BegunUntil(machine, VarnekUtiCommon::StampAfter(moment, -1), u"t.MachDate"_s)));
        if (last->rowCount() > 0)
            return last->text(0, 0);
    }
    return {};
}

// Tells how long each good piece may take.
static void judge(const Mach &machine, const QList<Tstu> &periods, const QHash<QString, int> &types,
                  const QString &from, QList<Record> &found) {
    const QHash<QString, double> cycles = cyclesOf(machine.Id, found, from);
    const auto isProduction = [&](const Tstu &period) {
        // A period that is still open has an empty end, which differs from its start, so it holds
        // time. A time usage of unknown type is taken for a failure.
        const bool holdsTime = period.EndTime != period.StartTime();
        return holdsTime && types.value(period.Id_TU, Tius::Failure) == Tius::Production;
    };
    auto period = periods.begin();
    // No value means that nobody has looked yet, unlike an empty text, which means that no
    // production was found. So productionBefore() is called at most once here.
    std::optional<QString> state;
    QHash<QString, std::pair<Mtp2, QList<Record *>>> calculated; // by standard
    for (Record &record : found) {
        const QString when = VarnekUtiCommon::DateToStamp(record.when);
        // Goes through periods and records side by side, so both must be in the order of time. A
        // period that starts in the very second of the record comes too late for it: with A from
        // 8:00 and B from 10:00, a record at 10:00 belongs to A.
        for (; period != periods.end() && period->StartTime() < when;
             ++period) { // with a state its pieces end
            if (isProduction(*period))
                state = period->Id_TU;
        }
        if (!record.isGood)
            continue;
        if (!state)
            state = productionBefore(machine.Id, when);
        const Mtp2 standard = standardAt(machine.Id, record, *state);
        const double seconds = modCommon::SafeDivide(standard.CycleT, standard.CycleQ);
        // The order's cycle goes first, then the standard's, then the machine's. A standard of 30
        // seconds for 2 pieces gives 15, but an order with 12 seconds per piece gives 12.
        record.secondsPerPiece = cycles.value(record.order, seconds > 0 ? seconds : cycleOf(machine));
        if (!standard.Id_Calc.isEmpty()) {
            calculated[standard.Id].first = standard;
            // These point into found, so it must neither grow nor be copied on write until
            // calculate() is through. Grouping by standard lets the field values of all its
            // records be read at once.
            calculated[standard.Id].second << &record;
        }
    }
    for (const auto &[standard, records] : std::as_const(calculated))
        calculate(machine, standard, records, cycles);
}

// Machines that count by themselves do so at least as often.
static double recordEvery() {
    // At least one second: with 0 the second test in place() would hold for each record, and those
    // typed together would never share a time.
    return std::max(1, settings().number(u"MonProd"_s));
}

// A good record stands for the time in production since the one before it, also beyond a stop or the start of
// a shift. What can't have been made since then was typed together with it, and shares its time.
static void place(const ProductionClock &clock, const QDateTime &from, QList<Record> &records) {
    constexpr double fastest = 2; // times its standard; people also round what they count
    std::optional<double> last;
    double since = 0, first = std::numeric_limits<double>::lowest(); // of those that were typed together
    for (Record &record : records) {
        if (!record.hasGoodPieces())
            continue;
        record.done = clock.at(record.when);
        // The first record has nothing before it, so it gets the time of one counting interval,
        // but never from before the clock's start.
        const double before = last.value_or(std::max(0.0, record.done - recordEvery()));
        record.sinceLast = record.done - last.value_or(clock.at(from)); // nobody knows of earlier ones
        const double needed = std::max(0.0, record.quantity * record.secondsPerPiece);
        // For 100 pieces of 3 seconds, needed is 300, so more than 150 seconds since the last
        // record open a new time. If the last was at 1000 and this one at 1400, it gets 1000 to
        // 1400. Another 50 pieces at 1410 need over 75 seconds and have 10, so they share the
        // begin and get 1000 to 1410. The lowest value in first makes the first record open a time
        // in any case.
        if (record.done - before > needed / fastest || record.done - first >= recordEvery()) {
            since = before;
            first = record.done;
        }
        record.begun = since;
        last = record.done;
    }
}

// What the machine makes now. The next record may take as long as the last ones did, and as one piece or a
// whole batch takes; until then the machine goes on as in the same time before.
static QList<Record> presentOf(const Mach &machine, const QList<Record> &records, double &nextWithin) {
    const QDateTime oneDay = Regional::SafeNow().addYears(1);
    const Standard standard(machine);
    // The date a year ahead puts it behind all real records. Its quantity is 0, so it adds nothing
    // to what was made, but gives a standard to the time for which no record has come yet.
    QList<Record> present{{.when = oneDay,
                           .product = machine.State.Id_Prod,
                           .isGood = true,
                           .secondsPerPiece = modCommon::SafeDivide(standard.cycleT, standard.cycleQ)}};
    const auto last = std::find_if(records.rbegin(), records.rend(), std::mem_fn(&Record::hasGoodPieces));
    nextWithin = std::max({recordEvery(), standard.cycleT, present.first().secondsPerPiece});
    if (last == records.rend())
        return present;
    constexpr int some = 3; // whoever counts each hour does so before a stop, too
    for (const Record &one :
         records | std::views::reverse | std::views::filter(&Record::hasGoodPieces) | std::views::take(some))
        nextWithin = std::max(nextWithin, one.done - one.begun);
    // Repeats what was done in the last nextWithin seconds, moved on by as much and cut at the
    // last record. With the last done at 1000 and nextWithin 300, 30 pieces from 600 to 900 move
    // to 900 to 1200; only 1000 to 1200 is left, with 20 pieces.
    for (Record next : records) {
        if (!next.hasGoodPieces() || next.done + nextWithin <= last->done)
            continue;
        const double whole = next.done - next.begun;
        next.when = oneDay;
        next.begun = std::max(last->done, next.begun + nextWithin);
        next.done += nextWithin;
        next.quantity *= modCommon::SafeDivide(next.done - next.begun, whole);
        present << next;
    }
    return present;
}

void expect(const Mach &machine, QList<Record> &records) {
    QHash<QString, double> known; // by product
    for (Record &record : records) {
        auto expected = known.constFind(record.product);
        // Each product's targets are looked up once per call. OEE is in percent, and 85 becomes
        // the factor 0.85.
        if (expected == known.cend())
            expected = known.insert(record.product, targetsOf(machine, record.product).green().OEE / 100);
        record.expected = *expected;
    }
}

bool load(const QString &id, Mach &machine) {
    if (!record::loadById(id, machine)) {
        requireAnswer();
        return false;
    }
    Macs &state = machine.State;
    state.GetRecordById(machine.Id);
    // The state must have been read before this, as it names the product and the time usage to ask
    // for. A rate of 0.25 pieces per second becomes 4 seconds for 1 piece; without a rate the
    // state's own cycle stays.
    const float rate = modTargetCommon::GetTargetRate({.machine = machine.Id,
                                                       .timeUsage = state.Id_TU_Prod,
                                                       .product = state.Id_Prod,
                                                       .dateTime = VarnekUtiCommon::GetNowStamp(),
                                                       .useSchedule = true})
                           .rate;
    if (rate > 0) {
        state.CycleT = 1 / rate;
        state.CycleQ = 1;
    }
    return true;
}

Targets targetsOf(const Mach &machine, const QString &product) {
    Targets ofProduct;
    if (Mapr::GetTargets(machine.Id, product, ofProduct))
        return ofProduct;
    requireAnswer();
    return machine;
}

// What the machine could have made in some seconds, by the standard of what it made then.
static void addPossible(Sums &sums, const Record &record, double seconds) {
    const double pieces = modCommon::SafeDivide(seconds, record.secondsPerPiece);
    sums.possiblePieces += pieces;
    sums.expectedPieces += pieces * record.expected;
}

// While it stood: each moment belongs to the next good record.
static void addPossible(Sums &sums, const QList<Record> &records, QDateTime since, const QDateTime &end) {
    // If the machine stands from 10:00 to 10:30 and good records follow at 10:10 and 11:00, the
    // first 10 minutes count by the standard of the first and the other 20 by that of the second.
    // Scrap is passed over.
    for (auto record = std::ranges::upper_bound(records, since, {}, &Record::when);
         record != records.end() && since < end; ++record) {
        if (!record->isGood)
            continue;
        const QDateTime until = std::min(record->when, end);
        addPossible(sums, *record, double(clockwork::secondsBetween(since, until)));
        since = until;
    }
}

Standard::Standard(const Mach &machine)
    : cycleT(machine.State.CycleT > 0 ? machine.State.CycleT : machine.CycleT),
      cycleQ(machine.State.CycleQ > 0 ? machine.State.CycleQ : machine.CycleQ) {}

// The one that holds at the moment, else the next one. Some last for no time.
static QList<Tstu>::const_iterator periodAt(const QList<Tstu> &periods, const QDateTime &moment) {
    auto period =
        std::ranges::upper_bound(periods, VarnekUtiCommon::DateToStamp(moment), {}, &Tstu::StartTime);
    while (period != periods.begin()) {
        --period;
        if (period->EndTime != period->StartTime())
            break;
    }
    return period;
}

ProductionClock::ProductionClock(const QList<Tstu> &periods, const QHash<QString, int> &types) {
    for (const Tstu &period : periods) {
        if (types.value(period.Id_TU, Tius::Failure) != Tius::Production ||
            period.EndTime == period.StartTime())
            continue;
        const QDateTime begin = VarnekUtiCommon::StampToDate(period.StartTime());
        const QDateTime end =
            period.EndTime.isEmpty() ? QDateTime() : VarnekUtiCommon::StampToDate(period.EndTime);
        // at() sees only the runs appended so far, so it gives the seconds of all earlier ones;
        // the periods must come in the order of time. After a run from 8:00 to 9:00, one that
        // begins at 9:30 gets 3600, and 9:45 is then second 4500.
        m_runs.append({begin, end, at(begin)});
    }
}

double ProductionClock::at(const QDateTime &moment) const {
    const auto next = std::ranges::upper_bound(m_runs, moment, {}, &Run::begin);
    if (next == m_runs.begin())
        return 0;
    const Run &run = *std::prev(next);
    // After the end of its run the clock stands still until the next one begins. An open run
    // counts up to whatever moment is asked for.
    const QDateTime end = run.end.isValid() ? std::min(run.end, moment) : moment;
    return run.before + double(clockwork::secondsBetween(run.begin, end));
}

Sums Recorded::sums(const QDateTime &begin, const QDateTime &end) const {
    Sums sums;
    const Tstu *failure = nullptr; // the last one; an order may have parted it
    const QString last = VarnekUtiCommon::DateToStamp(end);
    for (auto at = periodAt(periods, begin); at != periods.end() && at->StartTime() < last; ++at) {
        const Tstu &period = *at;
        const QDateTime since = std::max(VarnekUtiCommon::StampToDate(period.StartTime()), begin);
        const QDateTime until = period.EndTime.isEmpty() ? end : VarnekUtiCommon::StampToDate(period.EndTime);
        const qint64 part = clockwork::secondsBetween(since, std::min(until, end));
        const int type = types.value(period.Id_TU, Tius::Failure);
        if (part <= 0 || type > Tius::Unscheduled)
            continue;
        sums.seconds[size_t(type)] += double(part);
        // Only for time in which the machine stood though it was scheduled. What was possible
        // during production comes from the records below, by their sinceLast, so it must not be
        // added here as well.
        if (type != Tius::Production && type != Tius::Unscheduled)
            addPossible(sums, records, since, std::min(until, end));
        if (type != Tius::Failure)
            continue;
        // Periods of the same time usage that follow each other without a gap are one failure:
        // 10:00 to 10:15 and 10:15 to 10:30 count once.
        sums.failures += !failure || failure->Id_TU != period.Id_TU || failure->EndTime != period.StartTime();
        failure = &period;
        if (since == begin)
            sums.failureBefore = period.Id_TU;
        if (until >= end)
            sums.failureAfter = period.Id_TU;
    }
    // The first record of a shift may stand for time before it, and the next ones after it for the shift.
    const double from = clock.at(begin), to = clock.at(end);
    for (auto record = std::ranges::lower_bound(records, begin, {}, &Record::when); record != records.end();
         ++record) {
        const bool isOfTime = record->when < end;
        if (record->isGood) {
            // A record after the end still matters while its time began before it. If 60 pieces
            // took the clock from 1000 to 2200 and the end is at 1600, half of that time lies
            // inside and 30 pieces go to made, while pieces counts all 60 where the record lies.
            if (!isOfTime && record->begun >= to)
                break;
            const double seconds = std::min(record->done, to) - std::max(record->begun, from);
            const double pieces = record->quantity *
                                  modCommon::SafeDivide(std::max(0.0, seconds), record->done - record->begun);
            sums.made += pieces;
            sums.secondsNeeded += pieces * record->secondsPerPiece;
        }
        if (!isOfTime)
            continue;
        sums.pieces += record->isGood ? record->quantity : 0;
        // Scrap takes away from pieces recorded as good earlier: 100 good and 5 bad ones leave
        // pieces at 100 and goodPieces at 95.
        sums.goodPieces += record->isGood ? record->quantity : -record->quantity;
        addPossible(sums, *record, record->sinceLast);
    }
    // Production after the second by which the next record was due is possible output, too, though
    // no record stands for it. There is one to find because the constructor puts the present
    // product behind all, as long as until is less than a year ahead.
    if (const double late = to - std::max(from, lateFrom); late > 0)
        addPossible(sums, *std::ranges::lower_bound(records, until, {}, &Record::when), late);
    return sums;
}

Recorded::Recorded(const Mach &machine, const QHash<QString, int> &types, const QDateTime &from,
                   const QDateTime &to)
    : types(types), until(to) {
    const Answers answers;
    const QString first = VarnekUtiCommon::DateToStamp(from), last = VarnekUtiCommon::DateToStamp(to);
    const QList<Record> before = recordsBefore(machine.Id, first);
    records = before + machineFigures::records(machine.Id, first, last);
    QString earliest = first, latest = last;
    if (!before.isEmpty()) // it may have ended a period
        earliest = VarnekUtiCommon::DateToStamp(before.first().when.addSecs(-1));
    if (!records.isEmpty())
        latest = std::max(last, VarnekUtiCommon::DateToStamp(records.last().when));
    periods = machineFigures::periods(machine.Id, earliest, latest);
    clock = {periods, types};
    // The order matters: place() needs the seconds per piece from judge(), and presentOf() needs
    // the times from place().
    judge(machine, periods, types, earliest, records);
    place(clock, from, records);
    answers.require();
    for (const Record &record : std::as_const(records))
        lateFrom = std::max(lateFrom, record.done);
    records += presentOf(machine, records, nextWithin);
    lateFrom += nextWithin;
    // The earlier records have served as predecessors and as a sample for presentOf(), and must
    // not appear in lists. The clock keeps runs of its own, so trimming the periods doesn't change
    // it.
    records.remove(0, before.size());
    periods.removeIf([&](const Tstu &one) {
        return one.StartTime() >= last || (!one.EndTime.isEmpty() && one.EndTime <= first);
    });
}

QList<Record> Recorded::made() const {
    return records.first(std::ranges::lower_bound(records, until, {}, &Record::when) - records.begin());
}

Sums &Sums::operator+=(const Sums &next) {
    for (size_t type = 0; type < seconds.size(); ++type)
        seconds[type] += next.seconds[type];
    // Next must begin where this one ends. A failure that goes on over the border was counted on
    // both sides: 2 and 3 failures make 4.
    const bool goesOn = !failureAfter.isEmpty() && failureAfter == next.failureBefore;
    failures += next.failures - goesOn;
    failureAfter = next.failureAfter;
    made += next.made;
    secondsNeeded += next.secondsNeeded;
    pieces += next.pieces;
    goodPieces += next.goodPieces;
    possiblePieces += next.possiblePieces;
    expectedPieces += next.expectedPieces;
    return *this;
}

Figures::Figures(const Sums &sums)
    : failures(sums.failures), failureSeconds(sums.seconds[Tius::Failure]), pieces(sums.pieces),
      goodPieces(sums.goodPieces), possiblePieces(sums.possiblePieces), expectedPieces(sums.expectedPieces) {
    const double production = sums.seconds[Tius::Production];
    const double lineStop = sums.seconds[Tius::LineStop];
    // Unscheduled time stays out. With 6 hours of production, half an hour each of waiting and
    // line stop, and 1 of failure, the base is 8 and availability 0.75; without the line stop it
    // is 6 of 7.5, or 0.8.
    base = production + sums.seconds[Tius::Waiting] + lineStop + failureSeconds;
    availability = modCommon::SafeDivide(production, base);
    operativeBase = base - lineStop;
    operativeAvailability = modCommon::SafeDivide(production, operativeBase);
    const double fastest =
        settings().isOn(u"AllowRatiosHigherThan100"_s) ? std::numeric_limits<double>::max() : 1;
    performance = std::min(fastest, modCommon::SafeDivide(sums.secondsNeeded, production));
    speed = modCommon::SafeDivide(sums.made * 3600, production);
    // Until the first ones are recorded, scrap is part of what was made meanwhile.
    const double bad = pieces - goodPieces, all = pieces > 0 ? pieces : sums.made;
    // 5 bad ones of 100 give 0.95. More scrap than pieces gives 0, not less, and without scrap
    // quality is 1 even if nothing was made.
    quality = bad > 0 ? std::max(0.0, modCommon::SafeDivide(all - bad, all)) : 1;
}

Figures together(const QList<Figures> &machines) {
    double production = 0, needed = 0, good = 0; // seconds
    Figures all;
    for (const Figures &one : machines) {
        all.base += one.base;
        production += one.production();
        all.operativeBase += one.operativeBase;
        // Weighted by seconds, so that the factors cancel out to good seconds by base. Two
        // machines with a base of 100 and full quality, one with 0.8 and 1, the other with 0.4 and
        // 0.5, give 120 seconds of production and 100 needed: 0.6 times 0.833 is 0.5. Counts,
        // pieces and speed stay 0 in the result.
        needed += one.production() * one.performance;
        good += one.production() * one.performance * one.quality;
    }
    all.availability = modCommon::SafeDivide(production, all.base);
    all.operativeAvailability = modCommon::SafeDivide(production, all.operativeBase);
    all.performance = modCommon::SafeDivide(needed, production);
    all.quality = needed > 0 ? good / needed : 1;
    return all;
}

} // namespace machineFigures
