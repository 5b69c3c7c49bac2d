/*
 * Writes a machine's periods to table TSTU: the one that holds at a stamp is closed there and a
 * new one inserted, running up to the next recorded start or left open. begin does this work; turn
 * only picks a time usage from on or off and passes it to begin. Both call HoldTimeLine before
 * they read the period on which they decide. entered changes no period and only has simulated
 * pieces recorded for the state before.
 */
#include "station/machineStates.h"

#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "data/machine/Mach.h"
#include "data/machine/Tius.h"
#include "data/record/Tstu.h"
#include "data/record/maxTime.h"
#include "station/Settings.h"
#include "station/database.h"
#include "station/simulatedPieces.h"
#include "station/timeLine.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::SecondsBetween;

namespace machineStates {
namespace {

const QString central = u"CENTRAL"_s;

// An empty end means that the period is still open; its Secs are then 0 until end() closes it.
void insert(const Tstu::Place &place) {
    Tstu period;
    period.FillRecord(modCommon::MakeUniqueName(central), place);
    period.Secs = place.end.isEmpty() ? 0 : SecondsBetween(place.start, place.end);
    period.Created = VarnekUtiCommon::GetNowStamp();
    database::write(record::insertion(period));
}

// What is over its maximum time becomes a period of its own.
void end(const Tstu &before, const QString &stamp) {
    const QString machine = before.Id_Process(), start = before.StartTime();
    // If the limit gives 08:20 for a state that ran from 08:00 to a stamp of 09:00, the old row
    // ends at 08:20 with 1200 seconds, and a second row covers 08:20 to 09:00.
    const modMain::LimitedPeriod period =
        modMain::GetMachineMaxTimeAndNext(machine, before.Id_TU, start, stamp);
    database::write(ChangeRecord::update(u"TSTU"_s)
                        .set(u"EndTime"_s, period.end)
                        .set(u"Secs"_s, period.secs)
                        .where(u"Id"_s, before.Id));
    if (period.isCut())
        insert({machine, period.end, stamp,
                modMain::GetTimeUsageAfterMax(machine, start, before.Id_TU, period.cut), central});
}

bool arePiecesRecorded() {
    return settings().isOn(u"Simulation"_s) && settings().isOn(u"DumpProdOnStop"_s);
}

// What the machine has made belongs to the state that ends.
void recordPieces(const QString &machine, const QString &stamp) {
    if (!arePiecesRecorded())
        return;
    for (const Mach &known : Mach::LoadWithStates({machine}))
        simulatedPieces::recordAll(known, VarnekUtiCommon::StampToDate(stamp));
}

// It was meant to follow the state that has ended now.
void forgetPlanned(const QString &machine) {
    database::execute(u"UPDATE z9macs SET Id_TUnext='',Id_TUlimit='' WHERE Id=? AND Id_TUnext<>''"_s,
                      {machine});
}

} // namespace

// With usage A since 08:00 and a next start at 10:00, saying B at 09:00 closes A at 09:00 and
// inserts B from 09:00 to 10:00.
void begin(const QString &machine, const QString &stamp, const QString &timeUsage, const QString &author,
           bool forceNew) {
    if (timeUsage.isEmpty())
        return;
    Tstu::HoldTimeLine(machine);
    Tstu before;
    const bool hasBefore = before.GetStatusByTime(machine, stamp);
    const bool startsThere = hasBefore && before.StartTime() == stamp;
    // At the very start of a period even forceNew adds nothing, as this would leave a period
    // without length.
    if (hasBefore && before.Id_TU == timeUsage && (startsThere || !forceNew))
        return;
    if (startsThere) {
        // The period keeps its Id, start and end and only changes its usage, so no time passes to
        // another state and no pieces are recorded.
        database::write(
            ChangeRecord::update(u"TSTU"_s).setKey(u"Id_TU"_s, timeUsage).where(u"Id"_s, before.Id));
        return;
    }
    // Comes before the time line is changed, while the machine still loads with the state that
    // ends.
    recordPieces(machine, stamp);
    const QString next = Tstu::NextStart(machine, stamp);
    if (hasBefore)
        end(before, stamp);
    insert({machine, stamp, next, timeUsage, author});
    timeLine::closeOpen(machine, stamp);
    // A period entered for former times, with another one after it, leaves the plan alone.
    if (next.isEmpty())
        forgetPlanned(machine);
}

void turn(const QString &machine, bool on, const QString &stamp, const QString &author, bool forceNew) {
    Tstu::HoldTimeLine(machine);
    Tstu before;
    // With nothing recorded at that moment there is no state to compare, so one begins in either
    // case.
    if (!before.GetStatusByTime(machine, stamp))
        return begin(machine, stamp, on ? production(machine) : unjustified, author);
    const bool isOn = Tius::GetType(before.Id_TU) == Tius::Production;
    if (isOn != on)
        begin(machine, stamp, on ? production(machine) : unjustified, author);
    else if (on && forceNew)
        begin(machine, stamp, before.Id_TU, author, forceNew);
}

// Does nothing without a period before this one. Otherwise the loaded copy is set back to that
// former state, and pieces are recorded up to one second before the new start: 08:59:59 for
// 09:00:00.
void entered(const QString &machine, const QString &stamp) {
    Tstu period, before;
    if (!arePiecesRecorded() || !period.GetStatusByTime(machine, stamp) ||
        !before.DateTimeBefore(machine, period.StartTime()) ||
        simulatedPieces::areCountedUntil(machine, period.StartTime()))
        return;
    for (Mach known : Mach::LoadWithStates({machine})) {
        // The live row may show the new state already.
        known.State.Id_TU = before.Id_TU;
        known.State.Id_TUSince = before.StartTime();
        known.State.TUTypeCurrent = Tius::GetType(before.Id_TU);
        // An order may have started with it.
        simulatedPieces::recordAll(known, VarnekUtiCommon::StampToDate(period.StartTime()).addSecs(-1));
    }
}

QHash<QString, int> types() {
    QHash<QString, int> types;
    for (EdbRows rows({.table = u"TiUs"_s, .fields = u"Id,TUType"_s}); rows; rows.next())
        types[rows.text("Id")] = rows.integer("TUType");
    requireAnswer();
    return types;
}

QString production(const QString &machine) {
    // The key in z9mtp1 joins machine and usage: machine M1 and usage P2 give M1-P2.
    const auto own =
        database::query(u"SELECT z9tius.Id FROM z9tius JOIN z9mtp1 ON z9mtp1.Id=CONCAT(?,'-',z9tius.Id) "
                        "WHERE z9tius.TUType=0"_s,
                        {machine});
    // Only a single match decides; with none or several the choice would be arbitrary, so the
    // general default is taken.
    return own->rowCount() == 1 ? own->text(0, 0) : Tius::GetTUTypeDef(Tius::Production);
}

} // namespace machineStates
