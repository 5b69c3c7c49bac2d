/*
 * Keeps the monitors in z9moni in step with the machines in z9mach. ProcProcessesChanged adds the
 * usual monitors that machines lack, stops tracing those whose machine is gone and renews the life
 * signals of this computer's devices. RecalcMachineMan goes the other way: it gathers from the
 * traced monitors how each machine is switched on and what it sends, stores that as flags in Man
 * and returns the machines whose value changed.
 */
#include "data/machine/monitors.h"

#include "core/db/VarnekLogWin.h"
#include "core/db/statements.h"
#include "platform/identity.h"

using namespace Qt::StringLiterals;

namespace {

// The usual monitors of each machine. One is left out where another of these signal types stands already, on
// its channel or, for signals, on any.
QString usualMonitors(Moni::Vendor switchedOnBy) {
    struct Usual {
        const char *item;
        const char *takenBy;
        Moni::Vendor vendor;
        Moni::SignalKind kind;
        int channel;
        Moni::SignalType type;
        int minSpeed;
    };
    // The first C00 is left out if the machine has a monitor of type 0, 12, 13 or 14 on channel 0,
    // while one on channel 1 only stops the second. X00 is a signal, so type 5 on any channel
    // stops it.
    const Usual list[] = {
        {"C00", "0,12,13,14", Moni::Manual, Moni::Counter, 0, Moni::Production, 50},
        {"C00", "0,12,13,14", Moni::Manual, Moni::Counter, 1, Moni::Production, 0},
        {"C01", "1", Moni::NoVendor, Moni::Counter, 0, Moni::Scrap, 0},
        {"C01", "1", Moni::NoVendor, Moni::Counter, 1, Moni::Scrap, 0},
        {"C02", "2", Moni::NoVendor, Moni::Counter, 0, Moni::Rework, 0},
        {"C02", "2", Moni::NoVendor, Moni::Counter, 1, Moni::Rework, 0},
        {"X00", "5", Moni::NoVendor, Moni::Signal, 1, Moni::AvailableProduction, 0},
        {"X01", "6", Moni::NoVendor, Moni::Signal, 1, Moni::Saturation, 0},
        {"X02", "10", switchedOnBy, Moni::Signal, 1, Moni::OnOff, 0},
        {"R70", "34", Moni::NoVendor, Moni::Signal, 1, Moni::LifeBit, 0},
        {"X03", "35", Moni::NoVendor, Moni::Signal, 1, Moni::Justify, 0},
        {"X04", "36", Moni::NoVendor, Moni::Signal, 1, Moni::JustifyAlways, 0},
    };
    QStringList rows;
    // The list becomes a derived table, one SELECT for each entry, so that a single statement can
    // combine it with all machines. Each arg fills the lowest number still open, and the one with
    // two strings fills %2 and %3, so the calls must keep the order of the columns.
    for (const Usual &usual : list)
        rows << u"SELECT %1 AS Place,'%2' AS Item,'%3' AS TakenBy,%4 AS Id_Vendor,%5 AS SType,%6 AS Qn,%7 AS "
                "PType,%8 AS MinSpeed"_s.arg(rows.size())
                    .arg(QLatin1StringView(usual.item), QLatin1StringView(usual.takenBy))
                    .arg(usual.vendor)
                    .arg(usual.kind)
                    .arg(usual.channel)
                    .arg(usual.type)
                    .arg(usual.minSpeed);
    return rows.join(u" UNION ALL "_s);
}

void switchOffWithoutMachine() {
    // EXISTS guards against a machine table without entries: NOT IN would then be true for every
    // monitor and switch them all off.
    database::execute(
        u"UPDATE z9moni SET Trace=0 WHERE Id_Mach NOT IN (SELECT Id FROM z9mach WHERE Id<>'') AND "
        "EXISTS (SELECT 1 FROM z9mach WHERE Id<>'')"_s);
}

// One for each device; those that are there already tell of devices, too.
void renewLifeSignals(const QString &host) {
    const QString ofHost = u"Host=? AND Id_Vendor=%1"_s.arg(Moni::tarskBOX_1);
    // Read before the deletion below, because a life signal may be the only row that still names
    // its device.
    const QStringList devices =
        database::query(u"SELECT DISTINCT URL FROM z9moni WHERE %1 AND URL<>''"_s.arg(ofHost), {host})
            ->texts(0);
    if (devices.isEmpty())
        return;
    database::execute(u"DELETE FROM z9moni WHERE %1 AND PType=%2"_s.arg(ofHost).arg(Moni::LifeBit), {host});
    for (const QString &device : devices)
        database::execute(
            u"INSERT INTO z9moni (Host,Id_Devi,Id_Vendor,DCOM,OpcServer,URL,Item,SType,Qn,PType,"
            "ResetEv,Trace) VALUES (?,'INIT',%1,'FATEK.FatekNetOPCDA.1',?,?,'R70',%2,1,%3,32000,1)"_s
                .arg(Moni::tarskBOX_1)
                .arg(Moni::Signal)
                .arg(Moni::LifeBit),
            {host, host, device});
}

} // namespace

// MIN over the comparison is 1 only if none of the traced on/off monitors is Manual. Without any
// such monitor it is NULL, so operators remain the default.
void modCentralWin::AddUsualMonitors(const QString &host) {
    // Operators say that a machine is on, unless signals do so at all others.
    const bool bySignals =
        database::query(
            u"SELECT MIN(Id_Vendor<>%1) FROM z9moni WHERE Trace<>0 AND PType=%2 AND Id_Vendor<>%3"_s
                .arg(Moni::Manual)
                .arg(Moni::OnOff)
                .arg(Moni::NoVendor))
            ->text(0, 0) == "1"_L1;
    // Pairs every machine with every usual monitor and drops the pairs whose place is taken. A
    // machine that has type 1 on channel 1 gets C01 for channel 0 only.
    database::execute(
        u"INSERT INTO z9moni (Host,Id_Devi,OpcServer,Topic,Id_Mach,Item,Id_Vendor,SType,Qn,PType,"
        "MinSpeed,Trace,StoreDB) SELECT ?,'INIT','localhost',m.Id,m.Id,u.Item,u.Id_Vendor,u.SType,"
        "u.Qn,u.PType,u.MinSpeed,1,1 FROM z9mach m JOIN (%1) u WHERE m.Id<>'' AND NOT EXISTS "
        "(SELECT 1 FROM z9moni o WHERE o.Id_Mach=m.Id AND FIND_IN_SET(o.PType,u.TakenBy)>0 AND "
        "(u.SType=%2 OR o.Qn=u.Qn)) ORDER BY m.Id,u.Place"_s
            .arg(usualMonitors(bySignals ? Moni::NoVendor : Moni::Manual))
            .arg(Moni::Signal),
        {host});
}

QList<ChangeRecord> modCentralWin::RecalcMachineMan() {
    // CASE takes the first branch that fits: on/off monitors count on any channel, all others only
    // on channel 1.
    const QString flags = u"CASE WHEN PType=%1 THEN IF(Id_Vendor=%2,%3,%4) WHEN Qn<>1 THEN 0 WHEN PType IN "
                          u"(%5) THEN %6 WHEN PType "
                          "IN (%7) THEN %8 WHEN PType IN (%9) THEN %10 ELSE 0 END"_s.arg(Moni::OnOff)
                              .arg(Moni::Manual)
                              .arg(SwitchedByHand)
                              .arg(SwitchedBySignal)
                              .arg(u"%1,%2"_s.arg(Moni::Production).arg(Moni::ProductionPulse))
                              .arg(SendsGood)
                              .arg(u"%1,%2"_s.arg(Moni::Scrap).arg(Moni::ScrapPulse))
                              .arg(SendsScrap)
                              .arg(u"%1,%2"_s.arg(Moni::Rework).arg(Moni::ReworkPulse))
                              .arg(SendsRework);
    const auto present = [] { return database::query(u"SELECT Id,Man FROM z9mach ORDER BY Id"_s); };
    const auto before = present();
    // BIT_OR merges the flags of a machine's monitors. MOD removes SendsGood and all above it from
    // the old value and keeps what is below: if SendsGood were 4, 13 would become 1 before the new
    // flags are added. COALESCE gives 0 to machines without traced monitors, which would otherwise
    // get NULL.
    database::execute(
        u"UPDATE z9mach m LEFT JOIN (SELECT Id_Mach,BIT_OR(%1) AS Flags FROM z9moni WHERE Trace<>0 "
        "AND Id_Vendor<>%2 GROUP BY Id_Mach) s ON s.Id_Mach=m.Id SET m.Man=m.Man MOD %3 | "
        "COALESCE(s.Flags,0)"_s.arg(flags)
            .arg(Moni::NoVendor)
            .arg(SendsGood));
    const auto after = present();
    QList<ChangeRecord> changes;
    // Rows are paired by position, which relies on both lists being sorted by Id and on the UPDATE
    // leaving the ids alone.
    for (int row = 0; row < std::min(before->rowCount(), after->rowCount()); ++row) {
        if (after->text(row, 1) != before->text(row, 1))
            changes << ChangeRecord::update(u"Mach"_s)
                           .set(u"Man"_s, after->text(row, 1).toInt())
                           .where(u"Id"_s, after->text(row, 0));
    }
    return changes;
}

// A step that fails is logged and not passed on to the caller, and the steps after it are skipped.
void modCentralWin::ProcProcessesChanged() {
    try {
        const QString host = identity::computerName();
        AddUsualMonitors(host);
        switchOffWithoutMachine();
        // Has to come after the switching off: life signals are inserted without an Id_Mach, so
        // that step could stop their tracing again.
        renewLifeSignals(host);
    } catch (const RunTimeError &error) {
        VarnekLogWin::WriteLogRecord(VarnekLogWin::Error, u"ProcProcessesChanged"_s,
                                     QString::fromUtf8(error.what()));
    }
}
