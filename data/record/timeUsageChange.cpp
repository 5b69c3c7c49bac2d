/*
 * Stores a new state of a machine and keeps the ERP system's record of its periods in step.
 * ChangeMachineTimeUsage inserts the period and makes its neighbours give way in one transaction;
 * followState then informs people, stations and the ERP system and starts inspections, where a
 * failure no longer undoes the state. Adjusted periods go through apartByOrder, which divides
 * production where the order changes, and then through SyncTimeUsagesWithERP, which withdraws old
 * times, sends new ones and lets the ledger settle each period. What the ERP system was told has
 * to be noted before the record is overwritten.
 */
#include "data/record/timeUsageChange.h"

#include "comm/VarnekCom.h"
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/machine/Mach.h"
#include "data/machine/Macs.h"
#include "data/machine/Tius.h"
#include "data/order/Scst.h"
#include "data/order/orderOfPieces.h"
#include "data/people/Pers.h"
#include "data/quality/Caut.h"
#include "data/record/activeProduction.h"
#include "data/record/erpLedger.h"
#include "data/record/machineMessages.h"
#include "data/record/periodNames.h"
#include "data/record/presentStamp.h"
#include "data/record/timeUsageChange_steps.h"
#include "data/recordChanges.h"
#include "data/recordsById.h"
#include "data/stationNotices.h"

#include <QScopeGuard>

using namespace Qt::StringLiterals;

namespace modMain {

// --- Steps

namespace timeLine {

// The user is told of a failure here, so a caller has only to decide whether to go on. followState
// ignores the answer, because the state itself is stored by then.
bool modify(const ChangeRecord &assignments, const QString &id) {
    QString error;
    if (Tstu::Modify(assignments, id, &error))
        return true;
    VarnekLan::ShowMessage(u"3"_s, VarnekLan::TranslateText(u"Update"_s),
                           VarnekLan::TranslateText(u"ImputTIUS"_s).toLower() + u": "_s + error);
    return false;
}

// When the lookup of the persons fails, the list is emptied, so that no half-filled one is used.
// The result serves the callers as the link of the period; when it is empty, they leave the stored
// link alone.
QString tellResponsibles(const TimeUsageChange &change, const QString &period) {
    QStringList persons;
    if (!CurrentPerson().ResponsiblesActive(change.machine, {}, program().person.Id, Pers::SchedulesAreas,
                                            persons))
        persons.clear();
    return TellPersons(persons, {.Level = Regi::Comment,
                                 .Id_Mach = change.machine,
                                 .Subject = change.comment,
                                 .Link = u"TSTU"_s + period});
}

// A lookup that yields no number gives class 0, since toUInt turns such a text into 0.
quint8 erpClass(const QString &timeUsage) {
    return quint8(VarnecPDB::LookupFieldValue(u"TiUs"_s, u"Id="_s + timeUsage, u"TUClass"_s).toUInt());
}

// An interface that is switched off doesn't count as a refusal, else a plant without it could not
// go on. NotSent does count as one, although tellRefused stays silent about it.
bool isRefused(modInterfaceClient::Result result) {
    return result != modInterfaceClient::Accepted && result != modInterfaceClient::SwitchedOff;
}

// The key of the message is put together from the action and the kind of refusal: "Cancel" with
// RefusedWithId gives ERP_Cancel_Failed, with another refusal ERP_Cancel_Discarded. A new action
// needs texts for both endings.
void tellRefused(const QString &what, modInterfaceClient::Result result, const QString &error) {
    if (result == modInterfaceClient::NotSent)
        return; // it is told later
    const QString how = result == modInterfaceClient::RefusedWithId ? u"Failed"_s : u"Discarded"_s;
    showNotice(VarnekLan::GetMessageText(u"ERP_"_s + what + u'_' + how, error), noticeSeconds);
}

// The flag for the ERP system governs just the sending. That a neighbour belongs to somebody else,
// or still needs adjustment, is shown in either case.
void tellNeighbours(const TimeUsageChange &change, const Tstu::Adjusted &neighbours) {
    if (change.syncWithErp)
        SyncTimeUsagesWithERP(change.machine, neighbours.changes);
    if (neighbours.notOwner)
        VarnekLan::ShowMessage(u"AdjNotOwner"_s);
    if (neighbours.needAdjustment)
        showNotice(VarnekLan::GetMessageText(u"TUUnmatched"_s), 3);
}

void tellStation(const TimeUsageChange &change, const QString &start) {
    stationNotices::recordsChanged(PlantChanges::TimeUsage, change.machine, start, change.stamp);
}

// The central station waits with its own ones in between.
bool launchInspections(const TimeUsageChange &change, const QString &product) {
    const QStringList tasks =
        Caut::LaunchWhenStatus_Check({change.start, change.machine, product, change.timeUsage});
    if (tasks.isEmpty())
        return false;
    const QString orderId = orderOfPieces::ofMachine(change.machine, change.start).OrderId;
    const auto tell = [&](const QString &phase) {
        VarnekCom::SendDirectMessage(
            change.stamp, u"CENTRAL"_s,
            QStringList{u"[AS]"_s, change.machine, change.timeUsage, phase}.join(u'|'));
    };
    tell(u"1"_s);
    bool any = false;
    {
        // Sends the closing "0" also when a question or a launch throws; without it the central
        // station would go on waiting after the "1".
        const auto end = qScopeGuard([&] { tell(u"0"_s); });
        for (const QString &task : tasks) {
            const QString record = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
            modFieldsGen::EnteredValues fields;
            // The right side runs for each task, since |= doesn't stop at the first success.
            // Within it && does stop: a task whose values were not entered is not launched, and
            // the next one still gets its turn.
            any |= Caut::AskValues(task, record, change.machine + change.start, fields) &&
                   Caut::LaunchWhenStatus_Do(record, task, change.start, change.machine, orderId, fields);
        }
    }
    // Comes after the inner block, so the central station has its "0" before the window opens. The
    // callback may be unset, and calling an empty std::function throws.
    if (any && change.showInspections)
        change.showInspections();
    return any;
}

} // namespace timeLine

void timeLine::settleWithErp(const QString &id, const QString &orderId) {
    Tstu period;
    // No record can mean that the period was deleted or that the database didn't answer. Only in
    // the first case is it settled as gone; a lost connection must not take times back from the
    // ERP system.
    if (!period.GetRecord(id))
        return wasAnswered() ? erpLedger::settleGone(u"TSTU"_s, id) : void();
    // It is reported when it ends, and for an order only.
    const bool isNothing = period.EndTime.isEmpty() || orderId.isEmpty();
    // The quantity is what the ERP system should have in the end. From 08:00 to 08:30 for an order
    // it is 1800 seconds; without an order, or while the period is open, it is 0, which leaves
    // nothing to be counted there.
    erpLedger::settle(
        {.machine = period.Id_Process(),
         .orderId = orderId,
         .timeUsage = id,
         .quantity =
             isNothing ? 0 : double(VarnekUtiCommon::SecondsBetween(period.StartTime(), period.EndTime)),
         .unit = u"SEC"_s,
         .start = period.StartTime(),
         .end = period.EndTime,
         .timeUsageClass = erpClass(period.Id_TU)});
}

// Once the change is stored, no answer stops what follows.
static QString orderNumberAt(const QString &machine, const QString &stamp) {
    try {
        return timeLine::orderAt(machine, stamp).number;
    } catch (const RunTimeError &) {
        return {};
    }
}

// The period is read here just to find its order; settleWithErp reads it again and decides itself
// what a missing record means. The order is the one at the start of the period, even if another
// began during it.
void SettleTimeUsage(const QString &id) {
    Tstu period;
    const bool isThere = period.GetRecord(id);
    timeLine::settleWithErp(id, isThere ? orderNumberAt(period.Id_Process(), period.StartTime()) : QString());
}

// Notes what the ERP system has according to the record as passed in, so it has to be called with
// the old record. Without a value for the order it is looked up at the start of the period; an
// empty text is a value, too, and means that the order is not known.
void timeLine::noteReported(const Tstu &period, const std::optional<QString> &orderId) {
    if (!erpLedger::isReported(period.Id_Sync))
        return;
    erpLedger::noteReported(
        {.machine = period.Id_Process(),
         .orderId = orderId ? *orderId : orderNumberAt(period.Id_Process(), period.StartTime()),
         .timeUsage = period.Id,
         .quantity = double(period.Secs),
         .unit = u"SEC"_s,
         .start = period.StartTime(),
         .end = period.EndTime,
         .timeUsageClass = erpClass(period.Id_TU)},
        period.Id_Sync);
}

// Takes the record instead of its id, because DeletePeriod calls it when the row is deleted
// already. What was reported is noted first, so that the ledger has something to compare with when
// the period is settled as gone.
void timeLine::settleGone(const Tstu &period) {
    noteReported(period);
    erpLedger::settleGone(u"TSTU"_s, period.Id);
}

// --- A new state

// With the time line held: the station may just have recorded a state. What a wrong clock has put further
// ahead doesn't count.
static QString startBehindLatest(const TimeUsageChange &change) {
    Tstu latest;
    const bool hasLatest =
        latest.DateTimeBefore(change.machine, VarnekUtiCommon::StampAfter(change.stamp, longestSetback));
    // hasLatest is false without a record and also without an answer. Only the first may let the
    // change keep its start.
    requireAnswer();
    // Stamps are compared as texts. With a start at 10:00:00 and a stamp of 10:00:05, a latest
    // record from 09:50:00 leaves the start alone; one from 10:00:03 moves it to 10:00:05, and one
    // from 10:00:08, still within longestSetback, to 10:00:08. So the new state never begins
    // before the latest one considered.
    return hasLatest && latest.StartTime() > change.start ? std::max(change.stamp, latest.StartTime())
                                                          : change.start;
}

// Once an order is over, the ERP system has heard of its time: it hears of the new state, too, and of the
// open one that has ended with it.
static QList<Tstu::Adjustment> timesOfClosedOrders(const QString &machine, const QString &openSince,
                                                   const QString &start) {
    QList<Tstu::Adjustment> times;
    // The upper limit lies one step behind the start, so that the new period, which begins exactly
    // there, is loaded as well.
    for (const Tstu &period : Tstu::LoadPeriod(machine, openSince, VarnekUtiCommon::StampAfter(start, 1)))
        times << Tstu::Adjustment::after(period.Id, period.StartTime(), period.EndTime);
    // Divides before it filters, because whether an order is closed is judged at the start of each
    // part. Production from 09:00 to 10:00 with another order from 09:40 gives two parts, and
    // perhaps just the first belongs to a closed order. This writes to the database, so it belongs
    // inside the caller's transaction.
    times = timeLine::apartByOrder(machine, times);
    times.removeIf([&](const Tstu::Adjustment &part) {
        return part.end.isEmpty() || !timeLine::orderAt(machine, part.start).isClosed;
    });
    return times;
}

// What the new state means for the others: people, stations, the ERP system and the inspections that it
// needs.
static void followState(const TimeUsageChange &change, const Tstu::Place &place, Tstu &period,
                        const QString &before, const Tstu::Adjusted &neighbours, ChangedTimeUsage &changed,
                        bool &hasLaunched) {
    // A message sent now takes precedence; otherwise the link of an earlier message about this
    // state is kept.
    const QString link =
        change.notifyResponsibles ? timeLine::tellResponsibles(change, changed.id) : change.link;
    if (!link.isEmpty())
        timeLine::modify(ChangeRecord::update(u"TSTU"_s).setKey(u"Link"_s, link), changed.id);
    Macs state;
    if (!state.GetRecordById(change.machine))
        return;
    // What was set down as the next state is cleared whichever state has come, not just when it is
    // the expected one.
    if (!state.Id_TUnext.isEmpty())
        Macs::TimeUsageNextUpdate(change.machine, {}, {});

    timeLine::tellNeighbours(change, neighbours);
    for (const Tstu::Adjustment &neighbour : neighbours.changes)
        changed.adjusted << neighbour.id;
    if (neighbours.statusIsActual)
        Tstu::SendOnOffSet(change.machine, change.stamp, change.timeUsage, false);
    Tstu::SendPropSameTU(changed.id, place, {}, change.stamp);
    timeLine::tellStation(change, change.start);
    period.FillRecord(changed.id, place);
    period.PropagateMTP2AndFields(before, change.limit, nullptr, false);
    hasLaunched |=
        timeLine::launchInspections(change, GetMachineActiveProduction(change.machine, change.start).Id_Prod);
}

// Returns an empty id after each refusal, and the user has been told by then. Messages wait until
// the transaction is over, which is why Insert is asked to show none.
ChangedTimeUsage ChangeMachineTimeUsage(const TimeUsageChange &asked, bool &hasLaunched) {
    TimeUsageChange change = asked;
    Tstu::Place place;
    Tstu period;
    QString before;
    ChangedTimeUsage changed;
    Tstu::Adjusted neighbours;
    QString reason;
    const bool isStored = runInTransaction([&] {
        reason.clear();
        // Has to come before the reads below: the latest start, the state before and the open
        // period would otherwise be able to change until the insertion.
        if (!Tstu::HoldToRecord(change.machine, &reason))
            return false;
        // Works from what was asked, not from the copy, so that a repeated run doesn't build on a
        // start that was moved already.
        if (asked.followsLatest)
            change.start = startBehindLatest(asked);
        place = {change.machine, change.start, change.end, change.timeUsage, program().person.Id};
        // Read before the insertion; afterwards the same question could find the new period. The
        // state found is needed later to pass on what depends on the change of state.
        const bool hasState = period.GetStatusByTime(change.machine, change.start);
        before = hasState ? period.Id_TU : QString();
        // If a state open since 09:00 ends through the new one at 10:00, the ERP system has to
        // hear of the time from 09:00. If the state found there had an end already, looking from
        // 10:00 is enough.
        const QString openSince = hasState && period.EndTime.isEmpty() ? period.StartTime() : change.start;
        changed.id = Tstu::Insert(change.stamp, place, {.showMessage = false}, change.shownAdvice);
        if (changed.id.isEmpty())
            return false;
        period.FillRecord(changed.id, place);
        neighbours = period.TimeUsagesAdjust({.nowInWindow = change.nowInWindow, .integration = true},
                                             change.shownAdvice);
        if (change.syncWithErp)
            neighbours.changes += timesOfClosedOrders(change.machine, openSince, change.start);
        // A neighbour in the way makes the transaction fail, which takes back the new period and
        // the adjustments made so far.
        return !neighbours.inTheWay;
    });
    if (!isStored && neighbours.inTheWay) {
        VarnekLan::ShowMessage(u"TimeTaken"_s, periodNameWithAuthor(*neighbours.inTheWay));
        return {};
    }
    if (!isStored && !reason.isEmpty()) {
        VarnekLan::ShowMessage(u"79"_s, reason);
        return {};
    }
    if (!isStored) {
        record::tellRefused(VarnekLan::TranslateText(u"ImputTIUS"_s).toLower() + u" 2"_s);
        return {};
    }
    try {
        followState(change, place, period, before, neighbours, changed, hasLaunched);
    } catch (const RunTimeError &failure) { // whoever hears of it would enter the state again
        qWarning().noquote() << "What follows the state" << changed.id
                             << "is not done:" << failure.description();
    }
    return changed;
}

// --- What the ERP system knows

// Production ends there, and goes on in a period of its own. Its id; empty: nothing has changed.
static QString divideProduction(const Tstu::Adjustment &change, const QString &at) {
    Tstu period;
    // The record must still end where the adjustment says, else the division would rest on
    // outdated times. Stops are left whole, even across two orders.
    if (!period.GetRecord(change.id) || period.EndTime != change.end ||
        Tius::GetType(period.Id_TU) != Tius::Production)
        return {};
    QString rest;
    const bool isDivided = runInTransaction([&] {
        if (!period.HoldUnchanged())
            return false;
        // The open period must not be closed by this insertion, since the update below sets its
        // end. Production from 08:00 to 10:00 divided at 09:00 leaves the old id with 3600
        // seconds, and the rest runs from 09:00 to 10:00 under a new id and the same author. If
        // either step fails, neither stays.
        rest = Tstu::Insert(VarnekUtiCommon::GetNowStamp(),
                            {period.Id_Process(), at, change.end, period.Id_TU, period.Id_Author},
                            {.closeOpen = false, .showMessage = false});
        return !rest.isEmpty() &&
               Tstu::Modify(ChangeRecord::update(u"TSTU"_s)
                                .set(u"EndTime"_s, at)
                                .set(u"Secs"_s, VarnekUtiCommon::SecondsBetween(change.start, at)),
                            change.id);
    });
    return isDivided ? rest : QString();
}

// Doesn't just calculate: the parts it returns exist as records, and the first keeps the old id.
// An adjustment of kind Before describes what was, so it passes undivided. Production from 08:00
// to 12:00, with other orders from 09:00 and from 11:00, becomes 08:00 to 09:00, 09:00 to 11:00
// and 11:00 to 12:00.
QList<Tstu::Adjustment> timeLine::apartByOrder(const QString &machine,
                                               const QList<Tstu::Adjustment> &changes) {
    QList<Tstu::Adjustment> parts;
    for (Tstu::Adjustment change : changes) {
        if (change.operation == Tstu::Adjustment::Before) {
            parts << change;
            continue;
        }
        // Of several at once one may end, and the other goes on.
        const QStringList moments =
            columnTexts({.table = u"Scst"_s,
                         .fields = u"Created"_s,
                         .where = u"Id_Mach=%1 AND Status>=%2 AND Created>%3 AND Created<%4"_s.arg(
                             sqlText(machine), QString::number(Scst::Working), sqlText(change.start),
                             sqlText(change.end.isEmpty() ? VarnekUtiCommon::GetNowStamp() : change.end)),
                         .orderBy = u"Created"_s},
                        "Created");
        for (const QString &moment : moments) {
            if (orderNumberAt(machine, change.start) == orderNumberAt(machine, moment))
                continue;
            const QString rest = divideProduction(change, moment);
            // Later moments lie in the same undivided period, so there is no point in trying them.
            // It is passed on whole below.
            if (rest.isEmpty())
                break;
            parts << Tstu::Adjustment::after(change.id, change.start, moment);
            // The rest takes the place of the change, so that the next moment divides the rest and
            // is compared with the order at its start.
            change = Tstu::Adjustment::after(rest, moment, change.end);
        }
        parts << change;
    }
    return parts;
}

void SyncTimeUsagesWithERP(const QString &machine, const QList<Tstu::Adjustment> &adjusted) {
    using namespace modInterfaceClient;
    const QList<Tstu::Adjustment> changes = timeLine::apartByOrder(machine, adjusted);
    QStringList ids;
    for (const Tstu::Adjustment &change : changes)
        ids << change.id;
    auto periods = record::loadByIds<Tstu>(ids);
    QSet<QString> kept; // the ERP system has them still as they were
    QString cancelled;  // the last period that was, and the id that it had there
    QString cancelledId;
    QHash<QString, QString> orders; // a neighbour may belong to another one
    for (const Tstu::Adjustment &change : changes) {
        const auto known = periods.find(change.id.toUpper());
        if (known == periods.end()) // another neighbour has taken its place
            continue;
        Tstu &period = *known;
        const bool cancels = change.operation == Tstu::Adjustment::Before;
        if (!cancels && !change.end.isEmpty()) // else it is told when it is over
            orders[change.id] = orderNumberAt(machine, change.start);
        // A withdrawal needs an id that the ERP system gave. A new time is held back when the
        // withdrawal of the old one was refused, else both would count there, and when the period
        // is open or has no order, as then nothing was entered under its id.
        if (cancels ? period.Id_Sync.isEmpty() : kept.contains(change.id) || orders[change.id].isEmpty())
            continue;
        const Performance performance{.machine = machine,
                                      .orderId = orders.value(change.id),
                                      .timeUsage = change.id,
                                      .quantity = double(change.secs),
                                      .unit = u"SEC"_s,
                                      .start = change.start,
                                      .end = change.end,
                                      .timeUsageClass = timeLine::erpClass(period.Id_TU)};
        QString error;
        // The id travels from the withdrawal to the new report of the same period. Only the last
        // one is remembered, so in the list the old and the new time of a period must not be
        // separated by the withdrawal of another.
        QString syncId = !cancels && cancelled == change.id ? cancelledId : QString();
        const Result result =
            cancels ? SendCancelProductionPerformance(performance, true, period.Id_Sync, error)
                    : ModConsData::SendSyncProductionPerformance(performance, true, syncId, error);
        if (timeLine::isRefused(result)) {
            timeLine::tellRefused(cancels ? u"Cancel"_s : u"Sync"_s, result, error);
            if (cancels)
                kept.insert(change.id);
            continue;
        }
        if (cancels) {
            cancelled = change.id;
            cancelledId = period.Id_Sync;
        }
        // After a withdrawal syncId is empty and the stored id is cleared; after a new report the
        // answered id is stored. The copy in memory follows only when the database took it,
        // because a later change in the list decides by it.
        if (syncId != period.Id_Sync &&
            timeLine::modify(ChangeRecord::update(u"TSTU"_s).setKey(u"Id_Sync"_s, syncId), change.id))
            period.Id_Sync = syncId;
    }
    ids.removeDuplicates();
    // Comes last and once for each id, also for those refused or no longer there: the ledger
    // compares the final record. Without an entry the order is empty, which settles the quantity
    // to 0.
    for (const QString &id : std::as_const(ids))
        timeLine::settleWithErp(id, orders.value(id));
}

void SettleTimesOfOrders(const QString &machine, const QString &from, const QString &to) {
    using namespace modInterfaceClient;
    if (!Mach::IsLinkedWithErp(machine) || !isSwitchedOn(TimeUsagePerformance))
        return;
    QList<Tstu::Adjustment> times;
    for (const Tstu &period : Tstu::LoadPeriod(machine, from, to)) {
        // Has to be finished before apartByOrder below shortens periods, since it notes the end
        // and the seconds that were reported.
        timeLine::noteReported(period, QString()); // for whom, the history doesn't tell any more
        times << Tstu::Adjustment::after(period.Id, period.StartTime(), period.EndTime);
    }
    requireAnswer();
    for (const Tstu::Adjustment &part : timeLine::apartByOrder(machine, times)) {
        // What was told once is corrected in any case. What was never told waits until its order
        // is closed.
        if (erpLedger::lastTold(u"TSTU"_s, part.id) || timeLine::orderAt(machine, part.start).isClosed)
            SettleTimeUsage(part.id);
    }
    erpLedger::sendOpenSoon();
}

} // namespace modMain
