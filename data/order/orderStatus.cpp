/*
 * Decides whether a work order may be started, paused, ended or cancelled at a machine, and writes
 * the new status. CheckStatusChange fills a StatusAnswer: for a start it collects the other orders
 * that have to stop and leaves the writing to the caller, who uses UpdateWorkingOrderStatus; for
 * another status it writes at once, unless the order is working. Both writers lock the stored
 * order, compare its status with the one the caller saw, send the change and then add a history
 * period, all within runInTransaction.
 */
#include "data/order/orderStatus.h"

#include "comm/VarnekCom.h"
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/machine/Mach.h"
#include "data/order/Scsc.h"
#include "data/order/orderEstimates.h"
#include "data/order/plannedCrews.h"
#include "data/order/productionDump.h"
#include "data/order/sche.h"
#include "data/people/Tspe.h"
#include "data/record/Tstu.h"
#include "data/recordsById.h"
#include "data/stationNotices.h"

using namespace Qt::StringLiterals;

namespace modScheOperations {
namespace {

using VarnekUtiCommon::GetNowStamp;

// The other order goes on later, unless it is the same one's earlier operation. A part of the same operation
// has its own pieces to make.
int statusBeside(const QString &orderId, const QString &otherOrderId) {
    // The whole number is compared here, but only its head in IsSameOrder. If 4711-10 and 4711-20
    // share the head 4711, starting 4711-20 ends 4711-10, while a second record numbered 4711-20
    // is only paused, as is an order with another head.
    const bool isPart = orderId.compare(otherOrderId, Qt::CaseInsensitive) == 0;
    return IsSameOrder(orderId, otherOrderId) && !isPart ? Scst::Ended : Scst::Paused;
}

int statusOfWorking(const StatusChange &change, const QString &otherOrderId) {
    // Kinds 1 and 2 hold for whatever works there. With any other kind statusBeside decides, so an
    // earlier operation of the same order is still ended and not paused.
    if (change.startKind == 1)
        return Scst::Prefinished;
    return change.startKind == 2 ? int(Scst::Ended) : statusBeside(change.orderId, otherOrderId);
}

// Those that the start changes.
QList<OtherOrder> predecessorsOf(const QString &orderId, const QStringList &ids) {
    // The map is keyed by the id in upper case, hence toUpper() below. An id that isn't found
    // gives an empty record, which is skipped.
    const QHash<QString, sche> found = record::loadByIds<sche>(ids);
    // Without an answer the map would look like "no predecessors", and the start would go on
    // without them.
    requireAnswer();
    QList<OtherOrder> predecessors;
    for (const QString &id : ids) {
        const sche order = found.value(id.toUpper());
        const int status = statusBeside(orderId, order.OrderId);
        // The status is only ever raised: a predecessor that already has the wanted status or a
        // higher one is left out, so a start doesn't set it back or write it twice.
        if (!order.Id.isEmpty() && order.Status < status)
            predecessors << OtherOrder{order.Id, order.OrderId, order.Id_Prod, status, order.Target};
    }
    return predecessors;
}

// A machine without a monitor stands in a stop that somebody has to justify first.
StatusCheck checkStops(const StatusChange &change, const Mach &machine, const QString &workingSince,
                       StatusAnswer &answer) {
    if (change.skipStateCheck || machine.countsAny())
        return StatusCheck::Allowed;
    const QString now = GetNowStamp();
    // With this limit, the whole time since the earliest start of the working orders is searched,
    // not only the present stop. With nothing at work there is no such time, and only the check
    // below applies.
    if (machine.LimProdToSche != 0 && !answer.working.isEmpty()) {
        answer.stopStart = Tstu::MachFindFirstFAI(machine.Id, workingSince, now);
        if (!answer.stopStart.isEmpty())
            return StatusCheck::StopSinceStart;
    }
    Tstu last;
    // LastTUIsFAI has to run first, since it fills the record whose start time the second half
    // reads. A short stop doesn't hold up the start.
    const bool isLong = last.LastTUIsFAI(machine.Id) &&
                        !machine.isShortStop(VarnekUtiCommon::SecondsBetween(last.StartTime(), now));
    if (!isLong)
        return StatusCheck::Allowed;
    answer.stopStart = last.StartTime();
    return StatusCheck::StopNow;
}

// Goes from links to operators to stops and returns at the first refusal. What was found up to
// there stays in the answer, so a refusal for too few operators already carries the predecessors.
StatusCheck checkStart(const StatusChange &change, const Mach &machine, StatusAnswer &answer) {
    QStringList predecessors;
    if (!Scsc::CanStart(change.order, predecessors))
        return StatusCheck::LinksForbidStart;
    answer.predecessors = predecessorsOf(change.orderId, predecessors);
    if (Tspe().NumOpers(machine.Id, change.stamp) < machine.MinOpers) {
        answer.minimumOperators = machine.MinOpers;
        return StatusCheck::TooFewOperators;
    }
    // Becomes the earliest start among the working orders. Stamps compare as text, so an empty one
    // would win every std::min and has to be skipped below.
    QString workingSince = GetNowStamp();
    for (const sche &order : sche::ProcessHasOrdersInStatus(machine.Id, Scst::Working)) {
        answer.working << OtherOrder{order.Id, order.OrderId, order.Id_Prod,
                                     statusOfWorking(change, order.OrderId), order.Target};
        if (!order.Started.isEmpty())
            workingSince = std::min(workingSince, order.Started);
    }
    const StatusCheck stops = checkStops(change, machine, workingSince, answer);
    // Without a dump the action stays Start and the start stays the one that came with the change,
    // even if other orders work there.
    if (stops != StatusCheck::Allowed || !change.requestDump)
        return stops; // without a dump, orders that are started together all go on
    // The wait can take many seconds, so the new start is read from the clock only afterwards.
    // When others have to stop first, no start is set here: the caller changes them and then
    // starts.
    WaitForProductionDump(machine.Id, change.showProgress);
    if (answer.working.isEmpty() && answer.predecessors.isEmpty())
        answer.start = GetNowStamp();
    else
        answer.action = NextAction::StartAfterStop;
    return StatusCheck::Allowed;
}

StatusCheck changeOther(const StatusChange &change, StatusAnswer &answer) {
    QStringList predecessors;
    // A cancelled order is not held back by its links; every other status that comes here needs
    // CanFinish.
    if (change.status != Scst::Cancelled && !Scsc::CanFinish(change.order, predecessors))
        return StatusCheck::LinksForbidEnd;
    WaitForProductionDump(change.machine, change.showProgress);
    // A working order is only checked here. The caller has to finish it, as FinishWorking tells.
    if (change.currentStatus == Scst::Working) {
        answer.action = NextAction::FinishWorking;
        return StatusCheck::Allowed;
    }
    answer.action = NextAction::Done;
    // The status the caller saw goes along as the last argument, so a change made by somebody else
    // during the wait is refused. The action is Done even if this fails; only the result tells.
    return ScheUpdateQuantityAndStatus(change.machine, change.order, change.status, change.stamp,
                                       change.dueDate, &answer.error, change.currentStatus)
               ? StatusCheck::Allowed
               : StatusCheck::NotWritten;
}

// The estimate goes when an order ends, and comes back when it goes on all the same.
ChangeRecord withEstimate(ChangeRecord change, sche order, int status) {
    // Applies only when the status comes back from above Paused to Paused or below. Between
    // working and paused the stored estimate stays as it is.
    if (order.Status <= Scst::Paused || status > Scst::Paused)
        return change;
    // The order is a copy, so the new status can be set for the estimate without touching the
    // record of the caller.
    order.Status = quint8(status);
    EstimateAgain(order);
    return change.set(u"Esti"_s, order.Esti).setKey(u"EstiDateTime"_s, order.EstiDateTime);
}

bool insertPeriod(const QString &order, const QString &machine, int status, const QString &author,
                  const QString &created, const QString &dueDate, QString *error) {
    Scst period{.Id2 = order,
                .Id_Mach = machine,
                .Status = quint8(status),
                .Id_Author = author,
                .Created = created,
                .DueDate = dueDate};
    return period.Insert(error);
}

} // namespace

QString KeyOfChange() {
    return wasAnswered() ? u"UpdateTableRequired"_s : u"DatabaseAway"_s;
}

bool IsSameOrder(const QString &orderId, const QString &otherOrderId) {
    return modCommon::SplitLastDashPart(orderId).head == modCommon::SplitLastDashPart(otherOrderId).head;
}

// Lists the working orders first and then the linked ones. The statuses come from statusBeside
// alone, as there is no start kind here.
QList<OtherOrder> StoppedByStart(const QString &machine, const QString &order, const QString &orderId) {
    QList<OtherOrder> stopped;
    for (const sche &working : sche::ProcessHasOrdersInStatus(machine, Scst::Working)) {
        if (working.Id != order)
            stopped << OtherOrder{working.Id, working.OrderId, working.Id_Prod,
                                  statusBeside(orderId, working.OrderId), working.Target};
    }
    QStringList linked;
    // When the links forbid the start, the linked orders are left out and only the working ones
    // are told.
    if (!Scsc::CanStart(order, linked))
        return stopped;
    for (const OtherOrder &predecessor : predecessorsOf(orderId, linked)) {
        // A predecessor may itself be at work on this machine. It is then listed already and must
        // not be stopped twice.
        if (std::ranges::find(stopped, predecessor.id, &OtherOrder::id) == stopped.end())
            stopped << predecessor;
    }
    return stopped;
}

StatusAnswer CheckStatusChange(const StatusChange &change) {
    StatusAnswer answer{.start = change.start};
    Mach machine;
    // Stands before the first read, so that areAll() below can speak for all of them.
    const Answers answers;
    try {
        if (!machine.GetRecord(change.machine))
            answer.result = StatusCheck::NoMachine;
        else
            answer.result = change.status == Scst::Working ? checkStart(change, machine, answer)
                                                           : changeOther(change, answer);
    } catch (const RunTimeError &failure) { // what works there could not be asked
        // Overwrites whatever the checks had set before the exception, so a half-finished check
        // doesn't count as allowed.
        answer.result = StatusCheck::NotWritten;
        answer.error = QString::fromUtf8(failure.what());
    }
    // What could not be asked forbids it, but is not what the refusal would tell.
    if (answer.result != StatusCheck::Allowed && !answers.areAll()) {
        // For example, a machine that couldn't be read gives NoMachine above, but if the database
        // was away the person is told that instead.
        answer.result = StatusCheck::NotWritten;
        answer.error = VarnekLan::GetMessageText(u"DatabaseAway"_s);
    }
    return answer;
}

bool ScheUpdateQuantityAndStatus(const QString &machine, const QString &order, int status,
                                 const QString &stamp, const QString &dueDate, QString *error, int seen) {
    // The notice to the station comes first, and the status is written only if that succeeded.
    // SetScheduleStatus calls runInTransaction again inside this one, so a failure there fails the
    // outer steps too.
    return runInTransaction(
        [&] {
            if (stationNotices::orderGotStatus({machine, order}, status, stamp, stamp))
                return SetScheduleStatus(order, status, machine, stamp, dueDate, error, seen);
            if (error)
                *error = VarnekLan::GetMessageText(u"NotSendMessage"_s);
            return false;
        },
        error);
}

bool SetScheduleStatus(const QString &order, int status, const QString &machine, const QString &stamp,
                       const QString &dueDate, QString *error, int seen) {
    ChangeRecord change = ChangeRecord::update(u"Sche"_s);
    change.set(u"Status"_s, status)
        .set(u"Ended"_s, stamp)
        .setKey(u"Id_Mod"_s, program().person.Id)
        .set(u"Modified"_s, stamp);
    // Statuses above Paused clear the estimate. withEstimate puts one back if the order later
    // returns to Paused or below.
    if (status > Scst::Paused)
        change.set(u"Esti"_s, 0).set(u"EstiDateTime"_s, "");
    change.where(u"Id"_s, order);
    return runInTransaction(
        [&] {
            // Somebody else may have ended it in the same moment: its history has that once.
            sche current;
            const bool isThere = current.LockRecordById(order);
            // Comes before the comparison with seen: if the caller saw a working order and wants
            // it ended, but it is ended by now, that is a success and no second history period is
            // written.
            if (isThere && current.Status == status)
                return true;
            if (!isThere || (seen != AnyStatus && current.Status != seen)) {
                if (error)
                    *error = VarnekLan::GetMessageText(KeyOfChange());
                return false;
            }
            // Uses the record that was just locked, so the estimate rests on the stored status and
            // not on what the caller saw.
            return VarnekCom::SendChange(u"Upd Sche Status "_s + order, withEstimate(change, current, status),
                                         error) &&
                   insertPeriod(order, machine, status, program().person.Id, stamp, dueDate, error);
        },
        error);
}

StartResult UpdateWorkingOrderStatus(const OrderStart &start, QString *error) {
    StartResult result = StartResult::NotSent;
    const auto refuse = [&](const QString &reason) {
        if (error)
            *error = reason;
        return false;
    };
    const auto steps = [&] {
        // Set again on each run of the steps, so that NoHistory from an earlier run can't remain
        // when this one fails sooner.
        result = StartResult::NotSent;
        // Held before the order is read. Otherwise two terminals could both find the machine free
        // below and both start an order.
        if (!Tstu::HoldToRecord(start.machine, error)) // one start at a time
            return false;
        sche order;
        // Unlike in SetScheduleStatus, an order that already has the status is refused here: a
        // second start would write a second period and move the estimated end.
        if (!order.LockRecordById(start.order) || order.Status == Scst::Working ||
            (start.seen != AnyStatus && order.Status != start.seen))
            return refuse(VarnekLan::GetMessageText(KeyOfChange()));
        if (start.worksAlone) {
            if (const auto others = sche::ProcessHasOrdersInStatus(start.machine, Scst::Working);
                !others.isEmpty())
                return refuse(VarnekLan::GetMessageText(u"StartTimeHadOtherOrder"_s, others[0].OrderId));
        }
        ChangeRecord change = ChangeRecord::update(u"Sche"_s);
        if (start.resetQuantity) {
            // Cleared in the record as well as in the change, because EstimateRest works from the
            // record and would otherwise reckon only with what was left of the previous run.
            order.Qt = 0;
            change.set(u"QT"_s, 0);
        }
        int seconds = 0;
        const QString end = EstimateRest(order, start.start, &seconds);
        // That it runs late doesn't move its due date; what begins anew is planned for now.
        sche anew = order;
        // Only the copy gets the new planned date. The order itself keeps its own, which the crew
        // comparison at the end still needs.
        anew.setPlannedDate(start.start);
        const QString dueDate =
            start.resetQuantity && order.DueDateCalc != 0 ? PlannedEnd(anew) : start.dueDate;
        if (!dueDate.isEmpty())
            change.set(u"DueDate"_s, dueDate);
        change.set(u"Status"_s, int(Scst::Working));
        // What a recurring order makes from now on counts from here.
        if (order.Started.isEmpty() || start.resetQuantity)
            change.set(u"Started"_s, start.start);
        change.set(u"Ended"_s, "")
            .setKey(u"Id_Mod"_s, program().person.Id)
            .set(u"Modified"_s, GetNowStamp())
            .setKey(u"EstiDateTime"_s, end);
        // The estimate is 0 after an end, as SetScheduleStatus clears it. A paused order keeps the
        // one it has, and only its end moves.
        if (order.Esti == 0) // it goes on after its end
            change.set(u"Esti"_s, seconds);
        if (!VarnekCom::SendChange(u"Upd Sche Working "_s + start.order, change.where(u"Id"_s, start.order),
                                   error))
            return false;
        // From here on the order itself has been sent, so a failure concerns the crew or the
        // history and is told apart from NotSent.
        result = StartResult::NoHistory;
        // plannedCrews::stay takes the new end from the record, so it has to be set before that
        // call.
        order.EstiDateTime = end;
        // Who is planned for it stays as long. When it is done before they come, their plan is as it was.
        return (end <= order.PlannedDate() ||
                plannedCrews::stay(plannedCrews::of({order.Id}, {}).value(order.Id.toUpper()), order)) &&
               insertPeriod(start.order, start.machine, Scst::Working, start.author, start.start, dueDate,
                            error);
    };
    if (runInTransaction(steps, error))
        return StartResult::Started;
    return result;
}

} // namespace modScheOperations
