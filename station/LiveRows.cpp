/*
 * Derives the live row of each machine from its records, and the signals of areas from those of
 * their machines. For a list of machines, derive first builds a Present and a Signals, whose
 * constructors read what they need for all machines together. Then it goes through the machines,
 * fills a copy of each former row and hands both to be written. The order of the steps on that
 * copy matters, because later ones read fields that earlier ones have set. Fields that no step
 * touches keep their former value.
 */
#include "station/LiveRows.h"

#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "data/area/Lins.h"
#include "data/machine/Mtp2.h"
#include "data/machine/Tius.h"
#include "data/order/orderOfPieces.h"
#include "data/people/ShiftsAt.h"
#include "data/quality/ListedTask.h"
#include "data/record/Tspr.h"
#include "data/record/Tstu.h"
#include "data/record/presentStamp.h"
#include "data/record/tstc.h"
#include "platform/clock.h"
#include "station/Settings.h"
#include "station/areaMachines.h"
#include "station/database.h"
#include "station/machineStates.h"

using namespace Qt::StringLiterals;

namespace {

using Selection = std::function<QString(const Mach &machine)>;

// One row for each machine that has one, in one read. The first column of a selection is the machine.
struct RowsByMachine {
    // Stays null when there are no machines; places is empty then, so that text never reaches it.
    std::shared_ptr<const odbc::ResultSet> rows;
    QHash<QString, int> places;

    // Joins one SELECT per machine with UNION ALL; the brackets keep each ORDER BY and LIMIT 1 to
    // its own machine. A machine without a match has no row, and text gives an empty string for
    // it. All parts need the same number of columns, and since the machine takes column 0, those
    // of the selection count from 1.
    RowsByMachine(const QList<Mach> &machines, const Selection &selection) {
        QStringList parts;
        if (machines.isEmpty())
            return;
        for (const Mach &machine : machines)
            parts << u"(SELECT "_s + sqlText(machine.Id) + u" AS Machine,"_s + selection(machine) +
                         u" LIMIT 1)"_s;
        rows = database::query(parts.join(u" UNION ALL "_s));
        for (int row = 0; row < rows->rowCount(); ++row)
            places.insert(rows->text(row, 0), row);
    }
    bool has(const Mach &machine) const { return places.contains(machine.Id); }
    QString text(const Mach &machine, int column) const {
        return has(machine) ? rows->text(places[machine.Id], column) : QString();
    }
};

const QString key = u"t.MachDate"_s;
// The Id decides between records of the same stamp. This has to end a selection, as LIMIT 1 is put
// right behind it.
const QString latestFirst = u" ORDER BY t.MachDate DESC,t.Id DESC"_s;
const QString ofGoodPieces = u" AND (SELECT ProdType FROM z9prod WHERE Id=t.Id_Prod)=0"_s;

QStringList idsOf(const QList<Mach> &machines) {
    QStringList ids;
    for (const Mach &machine : machines)
        ids << machine.Id;
    return ids;
}

constexpr int aDay = 86400; // seconds
// Negative seconds give a later stamp, which derive and nextPiece make use of.
QString stampBefore(const QDateTime &moment, int seconds) {
    return VarnekUtiCommon::DateToStamp(moment.addSecs(-seconds));
}

int recordEvery() {
    return settings().number(u"MonProd"_s);
}

// Nothing until something is due, then yellow, and red when nobody has patience any more.
quint8 overdueRole(const QString &due, const QDateTime &now, int patience = recordEvery()) {
    if (due.isEmpty())
        return 0;
    const qint64 late = VarnekUtiCommon::StampToDate(due).secsTo(now);
    if (late <= 0)
        return 0;
    // With a patience of 60 and something due at 10:00:00, the role is 0 until then, yellow from
    // 10:00:01 to 10:01:00 and red from 10:01:01 on.
    return late <= patience ? modCommon::YELLOW : modCommon::RED;
}

// Since when the machines make the product of their last results, by machine. What the live row knows holds
// on for the records until its last result: a machine may have made one product for months.
QHash<QString, QString> productStarts(const QList<Mach> &machines, const RowsByMachine &results) {
    const auto last = [&](const Mach &machine) { return results.text(machine, 2); };
    const auto product = [&](const Mach &machine) { return results.text(machine, 6); };
    const auto isKnown = [&](const Mach &machine) {
        const Macs &row = machine.State;
        // The product began with the last result itself, and that record has another stamp now.
        // The start moved with it and must be looked up again.
        const bool isMoved = row.Id_ProdSince == row.LastResultWhen &&
                             row.LastResultId == results.text(machine, 1) &&
                             row.LastResultWhen != last(machine);
        return !row.Id_ProdSince.isEmpty() && row.Id_Prod == product(machine) && !isMoved;
    };
    const auto records = [&](const Mach &machine, const QString &from) {
        return u" FROM z9tspr t WHERE "_s +
               machineRange(machine.Id, from, VarnekUtiCommon::StampAfter(last(machine), 1), key);
    };
    QHash<QString, QString> starts;
    QList<Mach> unsure;
    for (const Mach &machine : machines) {
        // A known start is taken at once, but the machine still gets into unsure when its last
        // result is a new one: another product may have come between the two.
        if (isKnown(machine))
            starts[machine.Id] = machine.State.Id_ProdSince;
        if (!machine.State.Id.isEmpty() && results.has(machine) &&
            (!isKnown(machine) || machine.State.LastResultId != results.text(machine, 1)))
            unsure << machine;
    }
    // The latest record of another product, searched from the former last result on where the
    // start is known, otherwise in the whole past. A known start without such a record behind it
    // stands.
    const RowsByMachine others(unsure, [&](const Mach &machine) {
        return u"RIGHT(t.MachDate,14),t.Id"_s +
               records(machine, isKnown(machine) ? machine.State.LastResultWhen : QString()) +
               u" AND t.Id_Prod<>"_s + sqlText(product(machine)) + ofGoodPieces + latestFirst;
    });
    unsure.removeIf([&](const Mach &machine) { return isKnown(machine) && !others.has(machine); });
    // The first record of the product after the other one is the start: with A at 08:00, B at
    // 09:00, A at 10:00 and A at 11:00, others finds 09:00 and this finds 10:00. The range begins
    // with the stamp of the other record, so at that same stamp only higher Ids count. If there
    // was no other product, before is empty and the first record of the product is taken.
    const RowsByMachine firsts(unsure, [&](const Mach &machine) {
        const QString before = others.text(machine, 1);
        return u"RIGHT(t.MachDate,14)"_s + records(machine, before) + u" AND t.Id_Prod="_s +
               sqlText(product(machine)) +
               u" AND (RIGHT(t.MachDate,14)<>%1 OR t.Id>%2)"_s.arg(sqlText(before),
                                                                   sqlText(others.text(machine, 2))) +
               u" ORDER BY t.MachDate,t.Id"_s;
    });
    for (const Mach &machine : std::as_const(unsure))
        starts[machine.Id] = firsts.text(machine, 1);
    return starts;
}

// What a machine does and what it made last.
class Present {
public:
    // Members are built in the order of their declaration, so m_results has to stand before
    // m_productStarts, which reads it.
    Present(const QList<Mach> &machines, const QString &stamp)
        : m_states(machines, [&](const Mach &machine) { return state(machine, stamp) + latestFirst; }),
          // Types are looked up row by row from the end: a join would read all records of the machine first.
          m_productions(machines,
                        [&](const Mach &machine) {
                            return state(machine, stamp) +
                                   u" AND (SELECT TUType FROM z9tius WHERE Id=t.Id_TU)=0"_s + latestFirst;
                        }),
          m_results(
              machines,
              [&](const Mach &machine) {
                  // takeResult, orderOf and productStarts fetch these columns by number, 1 to 7,
                  // so a change of their order concerns all three.
                  return u"t.Id,RIGHT(t.MachDate,14),t.Paused,t.Id_Paused,t.Modified,t.Id_Prod,t.PN FROM z9tspr t WHERE "_s +
                         machineUntil(machine.Id, stamp, key) + ofGoodPieces + latestFirst;
              }),
          m_productStarts(productStarts(machines, m_results)),
          m_orders(orderOfPieces::workingAt(idsOf(machines))), m_stamp(stamp) {}

    void takeState(const Mach &machine, Macs &row) const {
        row.Id_TU = m_states.text(machine, 1);
        row.Id_TUSince = m_states.text(machine, 2);
        // The unjustified state counts as a failure whatever type the table gives it. For a
        // machine without a state the empty text becomes type 0.
        row.TUTypeCurrent = row.Id_TU == machineStates::unjustified
                                ? quint8(Tius::Failure)
                                : quint8(m_states.text(machine, 3).toInt());
        if (!m_productions.has(machine)) // or so long ago that it is an old record now
            return;
        row.Id_TU_Prod = m_productions.text(machine, 1);
        row.Id_TU_ProdSince = m_productions.text(machine, 2);
    }
    void takeResult(const Mach &machine, Macs &row) const {
        row.LastResultId = m_results.text(machine, 1);
        row.LastResultWhen = m_results.text(machine, 2);
        row.LastResultPaused = quint8(m_results.text(machine, 3).toInt());
        row.LastResultId_Paused = m_results.text(machine, 4);
        row.LastResultModified = m_results.text(machine, 5);
        row.Id_Prod = m_results.text(machine, 6);
        row.Id_ProdSince = m_productStarts.value(machine.Id);
        // The fields of the last result must be in the row by now, because orderOf reads them from
        // there.
        const orderOfPieces::Found order = orderOf(machine, row);
        // An order with a beginning of its own sets PNSince. Otherwise the time of the last result
        // is taken when the order has changed or no time is there yet, and the old time stays
        // while the order is the same. PN may therefore be overwritten only after the comparison.
        if (!order.since.isEmpty()) // which planners may correct
            row.PNSince = order.since;
        else if (row.PN != order.OrderId || row.PNSince.isEmpty())
            row.PNSince = row.LastResultWhen;
        row.PN = order.OrderId;
    }

private:
    // That of the next pieces.
    orderOfPieces::Found orderOf(const Mach &machine, const Macs &row) const {
        const Tspr last{.Id = row.LastResultId,
                        .MachDate = machine.Id + row.LastResultWhen,
                        .PN = m_results.text(machine, 7),
                        .Id_Prod = row.Id_Prod};
        return orderOfPieces::find({machine.Id, machine.LimProdToSche != 0, row.Id_Prod, m_stamp},
                                   m_orders.value(machine.Id.toUpper()), last);
    }
    static QString state(const Mach &machine, const QString &stamp) {
        return u"t.Id_TU,RIGHT(t.MachDate,14),(SELECT TUType FROM z9tius WHERE Id=t.Id_TU) FROM z9tstu t WHERE "_s +
               Tstu::BegunUntil(machine.Id, stamp, key);
    }
    RowsByMachine m_states;
    RowsByMachine m_productions;
    RowsByMachine m_results;
    QHash<QString, QString> m_productStarts;
    QHash<QString, QList<orderOfPieces::Found>> m_orders; // that work now
    QString m_stamp;
};

// By upper-case machine. All in one: a machine has many orders, and few of them still wait.
QHash<QString, QString> firstPlannedOrders(const QString &now) {
    // The last 14 characters of MachDate are the stamp, and the machine stands before them. MIN
    // leaves the earliest order that should have begun by now.
    const auto rows = database::query(
        u"SELECT LEFT(MachDate,CHAR_LENGTH(MachDate)-14),MIN(RIGHT(MachDate,14)) FROM z9sche WHERE Status=1 "
        "AND RIGHT(MachDate,14)<=? GROUP BY 1"_s,
        {now});
    QHash<QString, QString> first;
    for (int row = 0; row < rows->rowCount(); ++row)
        first.insert(rows->text(row, 0).toUpper(), rows->text(row, 1));
    return first;
}

// What somebody should look after.
class Signals {
public:
    // The selections run while the members are built, so m_shifts must be declared before the
    // members that ask it for a beginning. Tasks are looked for within the last day only.
    Signals(const QList<Mach> &machines, const QDateTime &now)
        : m_now(now), m_shifts(now), m_orders(firstPlannedOrders(stampBefore(now, 0))),
          m_tasks(FirstDueTasks(idsOf(machines), stampBefore(now, aDay), stampBefore(now, 0))),
          m_stops(
              machines,
              [&, begin = m_shifts.periodOf({}).from()](const Mach &machine) {
                  // A stop begun less than StShort seconds ago can't be too long yet, so the range
                  // ends there: with 120 seconds at 10:00:00 it runs to 09:58:00. An empty EndTime
                  // is a stop that still goes on.
                  return u"t.Id FROM z9tstu t WHERE t.Id_TU='FAI' AND (t.Secs>%1 OR t.EndTime='') AND "_s.arg(
                             machine.StShort) +
                         machineRange(machine.Id, begin, stampBefore(now, machine.StShort), key);
              }),
          m_issues(machines,
                   [&, begin = m_shifts.periodOf({}).from()](const Mach &machine) {
                       return u"t.Id FROM z9tstc t WHERE t.Id_ComI='FAI' AND "_s +
                              tstc::reachesInto(machine.Id, begin, stampBefore(now, 0));
                   }),
          m_measures(machines,
                     [](const Mach &machine) {
                         // The product is that of the former live row. With the latest first,
                         // column 1 tells whether an open measurement is recent enough for the
                         // shift.
                         return u"t.DateTime FROM z9spca t WHERE t.Done=0 AND t.Id_Proc=%1 AND "
                                "t.Id_Prod=%2 ORDER BY t.DateTime DESC"_s.arg(sqlText(machine.Id),
                                                                              sqlText(machine.State.Id_Prod));
                     }),
          m_quantities(machines, [](const Mach &machine) {
              return u"t.Id FROM z9scst t WHERE t.NeedGoodQt<>0 AND t.Status=2 AND t.Id_Mach="_s +
                     sqlText(machine.Id);
          }) {}

    // Expects a row that takeState has filled, as the running stop is read from it. m_stops also
    // holds stops that have ended since the period began, so their red stays; isStopped adds one
    // that began earlier and still goes on. Without tasks, Aut_Col keeps its former value.
    void take(const Mach &machine, bool withTasks, Macs &row) const {
        row.Sch_Col = overdueRole(m_orders.value(machine.Id.toUpper()), m_now);
        if (withTasks)
            row.Aut_Col = overdueRole(m_tasks.value(machine.Id), m_now);
        // A stop goes on when the shift changes.
        const bool isStopped =
            row.Id_TU == machineStates::unjustified &&
            !machine.isShortStop(VarnekUtiCommon::StampToDate(row.Id_TUSince).secsTo(m_now));
        // Whoever answers for more has signs of their own.
        row.Ti0_Col = row.Ti1_Col = row.Ti2_Col = isStopped || m_stops.has(machine) ? modCommon::RED : 0;
        row.Co0_Col = row.Co1_Col = row.Co2_Col = m_issues.has(machine) ? modCommon::RED : 0;
        row.SPC1_Col = m_measures.has(machine) ? modCommon::RED : 0;
        // Operators take those of their own shift.
        const bool isOfShift =
            m_measures.has(machine) && m_measures.text(machine, 1) >= m_shifts.periodOf(machine.Id).from();
        // An open measurement from before the shift turns only SPC1_Col red, one from the shift
        // both.
        row.SPC0_Col = isOfShift ? modCommon::RED : 0;
        row.GQT_Col = m_quantities.has(machine) ? modCommon::YELLOW : 0;
    }

private:
    QDateTime m_now;
    ShiftsAt m_shifts;
    QHash<QString, QString> m_orders; // since when one should have begun
    QHash<QString, QString> m_tasks;
    RowsByMachine m_stops;
    RowsByMachine m_issues;   // of consumption
    RowsByMachine m_measures; // to be taken
    RowsByMachine m_quantities;
};

// A machine that has just started again has its whole time for the next result.
QString nextPiece(const Macs &row, int seconds) {
    // TUTypeCurrent is 0 for a machine without a state too, hence the look at Id_TU.
    const bool isRunning = row.TUTypeCurrent == Tius::Production && !row.Id_TU.isEmpty();
    if (!isRunning || row.LastResultWhen.isEmpty())
        return {};
    // Stamps have a fixed length, so comparing them as text compares the times. A last result at
    // 08:00, production again since 09:30 and 600 seconds give 09:40.
    const QString last = std::max(row.LastResultWhen, row.Id_TUSince);
    return stampBefore(VarnekUtiCommon::StampToDate(last), -seconds);
}

} // namespace

// Each call with hold begins the time that isHeld allows anew.
void LiveRows::holdControlTasks(const QString &machine, bool hold) {
    if (hold)
        m_held[machine] = clockwork::tickCount();
    else
        m_held.remove(machine);
}

// A terminal that breaks off meanwhile never says that it has ended.
bool LiveRows::isHeld(const QString &machine) const {
    constexpr int longestMs = 300'000;
    const auto since = m_held.constFind(machine);
    // An entry older than five minutes stays in m_held but no longer counts.
    return since != m_held.cend() && clockwork::tickCount() - *since < longestMs;
}

void LiveRows::derive(const QList<Mach> &machines) {
    if (machines.isEmpty())
        return;
    const QDateTime now = Regional::SafeNow();
    // The stamp lies longestSetback ahead of now, so that records stamped up to that much later
    // are still read.
    const Present present(machines, stampBefore(now, -modMain::longestSetback));
    const Signals signs(machines, now);
    for (const Mach &machine : machines) {
        if (machine.State.Id.isEmpty())
            continue; // terminals make the row
        // A copy, because takeStandard and writeLiveRow need the former row beside the new one.
        Macs row = machine.State;
        present.takeState(machine, row);
        present.takeResult(machine, row);
        takeStandard(machine, row);
        // While no time for a quantity is known, nextWithin gives 0 and the general interval
        // holds.
        const int seconds = std::max(recordEvery(), int(nextWithin(machine.Id)));
        row.NextPiece = nextPiece(row, seconds);
        // The same time counts twice: with 300 seconds and a result at 10:00:00, yellow begins
        // after 10:05:00 and red after 10:10:00.
        row.Pro_Col = overdueRole(row.NextPiece, now, seconds);
        signs.take(machine, !isHeld(machine.Id), row);
        database::writeLiveRow(machine.State, row, u"Id"_s, machine.Id);
    }
}

// The standard of the product on the machine, or the machine's own. People change standards rarely.
void LiveRows::takeStandard(const Mach &machine, Macs &row) {
    constexpr int everyMs = 60'000;
    // The first call for a machine goes on to the lookup, as a new Interval passes at once. Later
    // that happens once a minute, or immediately when the product differs from the former row's;
    // otherwise the copied values stay.
    if (!m_standards[machine.Id].hasPassed(everyMs) && row.Id_Prod == machine.State.Id_Prod)
        return;
    Mtp2::Rate rate;
    if (!Mtp2::GetNPC(machine.Id, row.Id_TU_Prod, row.Id_Prod, {}, rate)) {
        rate.CycleT = machine.CycleT;
        rate.CycleQ = machine.CycleQ;
    }
    row.CycleT = row.AvgCycleT = rate.CycleT;
    row.CycleQ = row.AvgCycleQ = rate.CycleQ;
}

void LiveRows::deriveAreas(const QList<Mach> &machines) {
    QHash<QString, Macs> states;
    // derive doesn't change the machines it is given, so the signals count here as the caller's
    // list has them.
    for (const Mach &machine : machines)
        states[machine.Id] = machine.State;
    const QHash<QString, QStringList> members = areaMachines();
    for (const Lins &before : record::load<Lins>({.table = u"LinS"_s})) {
        Macs worst;
        for (const QString &machine : members.value(before.Id_Line))
            worst.MaxMacs(states.value(machine));
        Lins row = before;
        // Assigns the SignalRoles part alone; the other fields of the area stay as loaded. An area
        // without machines gets the signals of an empty Macs.
        static_cast<SignalRoles &>(row) = worst;
        database::writeLiveRow(before, row, u"Id_Line"_s, before.Id_Line);
    }
}
