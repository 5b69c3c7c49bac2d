#include "station/LiveRows.h"

#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "data/area/Lins.h"
#include "data/machine/Mtp2.h"
#include "data/machine/Tius.h"
#include "data/people/Shif.h"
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
    std::shared_ptr<const odbc::ResultSet> rows;
    QHash<QString, int> places;

    RowsByMachine(const QList<Mach> &machines, const Selection &selection) {
        QStringList parts;
        for (const Mach &machine : machines)
            parts << u"(SELECT "_s + sqlText(machine.Id) + u" AS Machine,"_s + selection(machine) +
                         u" LIMIT 1)"_s;
        rows = edb().query(parts.join(u" UNION ALL "_s));
        if (!rows)
            throw RunTimeError(edb().GetLastError(0), u"The machines' records could not be read"_s);
        for (int row = 0; row < rows->rowCount(); ++row)
            places.insert(rows->text(row, 0), row);
    }
    bool has(const Mach &machine) const { return places.contains(machine.Id); }
    QString text(const Mach &machine, int column) const {
        return has(machine) ? rows->text(places[machine.Id], column) : QString();
    }
};

const QString latestFirst = u" ORDER BY t.MachDate DESC,t.Id DESC"_s;

QString stampBefore(const QDateTime &moment, int seconds) {
    return VarnekUtiCommon::DateToStamp(moment.addSecs(-seconds));
}

// Nothing until something is due, then yellow, and red after the same time again.
quint8 overdueRole(const QString &due, const QDateTime &now) {
    if (due.isEmpty())
        return 0;
    const qint64 late = VarnekUtiCommon::StampToDate(due).secsTo(now);
    if (late <= 0)
        return 0;
    return late <= settings().number(u"MonProd"_s, 900) ? modCommon::YELLOW : modCommon::RED;
}

void takeState(const Mach &machine, const RowsByMachine &states, const RowsByMachine &productions,
               Macs &row) {
    row.Id_TU = states.text(machine, 1);
    row.Id_TUSince = states.text(machine, 2);
    row.TUTypeCurrent = row.Id_TU == machineStates::unjustified ? quint8(Tius::Failure)
                                                                : quint8(states.text(machine, 3).toInt());
    row.Id_TU_Prod = productions.text(machine, 1);
    row.Id_TU_ProdSince = productions.text(machine, 2);
}

void takeResult(const Mach &machine, const RowsByMachine &results, Macs &row) {
    if (!results.has(machine))
        return;
    row.LastResultId = results.text(machine, 1);
    row.LastResultWhen = results.text(machine, 2);
    row.LastResultPaused = quint8(results.text(machine, 3).toInt());
    row.LastResultId_Paused = results.text(machine, 4);
    row.LastResultModified = results.text(machine, 5);
    const auto renew = [&](const QString &value, QString &kept, QString &since) {
        if (kept != value || since.isEmpty())
            since = row.LastResultWhen;
        kept = value;
    };
    renew(results.text(machine, 6), row.Id_Prod, row.Id_ProdSince);
    renew(results.text(machine, 7), row.PN, row.PNSince);
}

} // namespace

void LiveRows::holdControlTasks(const QString &machine, bool hold) {
    m_held.removeAll(machine);
    if (hold)
        m_held << machine;
}

void LiveRows::derive(const QList<Mach> &machines, Depth depth) {
    if (machines.isEmpty())
        return;
    const QDateTime now = Regional::SafeNow();
    const QString stamp = VarnekUtiCommon::DateToStamp(now);
    const auto until = [&](const Mach &machine) { return machineUntil(machine.Id, stamp, u"t.MachDate"_s); };
    const QString state = u"t.Id_TU,RIGHT(t.MachDate,14),(SELECT TUType FROM z9tius WHERE Id=t.Id_TU) "
                          "FROM z9tstu t WHERE "_s;
    const RowsByMachine states(machines,
                               [&](const Mach &machine) { return state + until(machine) + latestFirst; });
    // Types are looked up row by row from the end: a join would read all records of the machine first.
    const RowsByMachine productions(machines, [&](const Mach &machine) {
        return state + until(machine) + u" AND (SELECT TUType FROM z9tius WHERE Id=t.Id_TU)=0"_s +
               latestFirst;
    });
    const RowsByMachine results(machines, [&](const Mach &machine) {
        return u"t.Id,RIGHT(t.MachDate,14),t.Paused,t.Id_Paused,t.Modified,t.Id_Prod,t.PN FROM z9tspr t WHERE "_s +
               until(machine) + u" AND (SELECT ProdType FROM z9prod WHERE Id=t.Id_Prod)=0"_s + latestFirst;
    });

    std::optional<RowsByMachine> orders, tasks, stops, quantities;
    if (depth == WithSignals) {
        QDateTime shiftStart = now, shiftEnd;
        QString shift;
        Shif::GetTime({}, now, false, shiftStart, shiftEnd, shift);
        orders.emplace(machines, [&](const Mach &machine) {
            return u"RIGHT(t.MachDate,14) FROM z9sche t WHERE t.Status=1 AND "_s + until(machine) +
                   u" ORDER BY t.MachDate"_s;
        });
        tasks.emplace(machines, [&](const Mach &machine) {
            return u"RIGHT(t.MachDate,14) FROM z9ctrl t WHERE t.Status=0 AND "_s +
                   machineRange(machine.Id, stampBefore(now, 86400), stamp, u"t.MachDate"_s) +
                   u" ORDER BY t.MachDate"_s;
        });
        stops.emplace(machines, [&](const Mach &machine) {
            return u"t.Id FROM z9tstu t WHERE t.Id_TU='FAI' AND (t.Secs>%1 OR t.EndTime='') AND "_s.arg(
                       machine.StShort) +
                   machineRange(machine.Id, VarnekUtiCommon::DateToStamp(shiftStart),
                                stampBefore(now, machine.StShort), u"t.MachDate"_s);
        });
        quantities.emplace(machines, [](const Mach &machine) {
            return u"t.Id FROM z9scst t WHERE t.NeedGoodQt<>0 AND t.Id_Mach="_s + sqlText(machine.Id);
        });
    }

    for (const Mach &machine : machines) {
        if (machine.State.Id.isEmpty())
            continue; // terminals make the row
        Macs row = machine.State;
        takeState(machine, states, productions, row);
        takeResult(machine, results, row);
        takeStandard(machine, row);
        const bool isRunning = row.TUTypeCurrent == Tius::Production && !row.Id_TU.isEmpty();
        // A machine that has just started again has its whole time for the next result.
        const QString last = std::max(row.LastResultWhen, row.Id_TUSince);
        row.NextPiece =
            isRunning && !row.LastResultWhen.isEmpty()
                ? stampBefore(VarnekUtiCommon::StampToDate(last), -settings().number(u"MonProd"_s, 900))
                : QString();
        row.Pro_Col = overdueRole(row.NextPiece, now);
        if (depth == WithSignals) {
            row.Sch_Col = overdueRole(orders->text(machine, 1), now);
            if (!m_held.contains(machine.Id))
                row.Aut_Col = overdueRole(tasks->text(machine, 1), now);
            row.Ti0_Col = stops->has(machine) ? modCommon::RED : 0;
            row.GQT_Col = quantities->has(machine) ? modCommon::YELLOW : 0;
        }
        database::writeDifference(machine.State, row, u"Id"_s, machine.Id);
    }
}

// The standard of the product on the machine, or the machine's own. People change standards rarely.
void LiveRows::takeStandard(const Mach &machine, Macs &row) {
    constexpr int everyMs = 60'000;
    const qint64 now = clockwork::tickCount();
    qint64 &read = m_standardsRead[machine.Id];
    if (read != 0 && now - read < everyMs && row.Id_Prod == machine.State.Id_Prod)
        return;
    read = now;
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
    for (const Mach &machine : machines)
        states[machine.Id] = machine.State;
    const QHash<QString, QStringList> members = areaMachines();
    for (const Lins &before : record::load<Lins>({.table = u"LinS"_s})) {
        Macs worst;
        for (const QString &machine : members.value(before.Id_Line))
            worst.MaxMacs(states.value(machine));
        Lins row = before;
        row.Sch_Col = worst.Sch_Col;
        row.Pro_Col = worst.Pro_Col;
        row.Ti0_Col = worst.Ti0_Col;
        row.Ti1_Col = worst.Ti1_Col;
        row.Ti2_Col = worst.Ti2_Col;
        row.Co0_Col = worst.Co0_Col;
        row.Co1_Col = worst.Co1_Col;
        row.Co2_Col = worst.Co2_Col;
        row.Aut_Col = worst.Aut_Col;
        row.SPC0_Col = worst.SPC0_Col;
        row.SPC1_Col = worst.SPC1_Col;
        database::writeDifference(before, row, u"Id_Line"_s, before.Id_Line);
    }
}
