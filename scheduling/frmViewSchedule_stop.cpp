// Pauses, prefinishes and ends orders.
#include "app/screens.h"
#include "comm/modInterfaceClient.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "data/machine/Tius.h"
#include "data/people/Pers.h"
#include "data/record/Tstu.h"
#include "data/record/presentStamp.h"
#include "data/record/timeUsageAt.h"
#include "scheduling/frmViewSchedule_status.h"

using namespace Qt::StringLiterals;
using namespace modScheOperations;

// With FinishWorking the status is still to be written, so the fields and the machine's stop come
// first. With another action the order has its status already, and only the stop, the messages and
// the tasks remain.
bool frmViewSchedule::StatusChange::finish(Changing &one, NextAction action) {
    const modGUI_Uti::StopQuestion question{
        .returnTo = &m_window,
        .stamp = one.stamp,
        .machine = one.machine,
        .checkFaults = !one.settings.hasMonitor() && one.settings.LimProdToSche != 0,
        .timeUsage = modMain::GetMachineTimeUsageAt(one.machine, one.stamp, modMain::AnyTimeUsage)};
    const modGUI_Uti::StoppingOrder stopping{one.order.Id, m_status, one.order.Id_Prod, one.order.OrderId};
    modGUI_Uti::StopAnswers answers;
    if (action == NextAction::FinishWorking) {
        trace(one, 170, u"3"_s);
        if (!modGUI_Uti::SetNotWorkingStatusAfterFields(question, stopping, answers))
            return false;
        // The counts are recorded first and the stamp is renewed after them: the person may have
        // taken minutes over the fields, and the stop must not lie before pieces made in that
        // time.
        takeCounts(one);
        one.stamp = modMain::PresentStamp(one.machine);
    } else {
        m_changed << one.order.Id; // it has its status already
    }
    // With FinishWorking the status isn't written yet, so a person who cancels the question about
    // the machine leaves the order working.
    if (!recordStop(one))
        return false;
    trace(one, 180);
    QString error;
    if (action == NextAction::FinishWorking) {
        if (!ScheUpdateQuantityAndStatus(one.machine, one.order.Id, m_status, one.stamp, one.dueDate, &error,
                                         one.order.Status)) {
            VarnekLan::ShowMessage(u"79"_s, error);
            return false;
        }
        // Only after the write succeeded, so that a refused order isn't among the changed ones.
        m_changed << one.order.Id;
    }
    if (m_status != Scst::Paused)
        tellResponsibles(one);
    tellDifference(one);
    trace(one, 190);
    LaunchedTasks tasks;
    // The order has its status by now: a task that the person leaves is skipped and no longer
    // holds up the change.
    modGUI_Uti::AskStopTasks(question, stopping, tasks, modGUI_Uti::LeftTask::IsSkipped);
    notify(one, answers.fields, tasks);
    return true;
}

// A machine without a monitor goes on until somebody says that it stands. It doesn't when it works on another
// order, or didn't work on this one. False: the order goes on.
bool frmViewSchedule::StatusChange::recordStop(Changing &one) {
    const QList<sche> working = sche::ProcessHasOrdersInStatus(one.machine, Scst::Working);
    const bool hasOthers = std::any_of(working.begin(), working.end(),
                                       [&](const sche &order) { return order.Id != one.order.Id; });
    if (one.order.Status != Scst::Working || hasOthers)
        return true;
    if (one.settings.hasMonitor()) {
        tellStateWithoutOrder(one);
        return true;
    }
    // A pause needs more questions than the other changes: mayStop for a person without the role,
    // and the message below even when the machine stands already.
    const bool wasConfirmed = m_status != Scst::Paused;
    // Only with both the option and a link that is heard can the machine be switched off by
    // SendSwitched at the end; otherwise the stop goes through the time sheet.
    const bool needsTimeSheet = !program().options->AllowOnWithFAIs || !program().link.isHeard;
    // Who can't say which stop begins isn't asked for it.
    if (needsTimeSheet && !CurrentPerson().HasRole(Pers::RecordsTimeUsages)) {
        const bool isSure = wasConfirmed || mayStop(one);
        one.stamp = modMain::PresentStamp(one.machine);
        return isSure;
    }
    const QString state = modMain::GetMachineTimeUsageAt(one.machine, one.stamp, modMain::AnyTimeUsage);
    // An empty state doesn't count as standing, so the person is asked.
    const bool stands = !state.isEmpty() && Tius::GetType(state) != Tius::Production;
    if (stands && wasConfirmed && program().options->AllowOnWithFAIs)
        return true;
    const int answer = VarnekLan::ShowMessage(u"MachineSwithOff"_s, one.machine + u'-' + one.settings.Desc);
    one.stamp = modMain::PresentStamp(one.machine); // others may have recorded pieces meanwhile
    // Yes goes on to record the machine's stop. No stops the order and leaves the machine as it
    // is. Any other answer gives false, and the order goes on.
    if (answer != VarnekLan::Yes)
        return answer == VarnekLan::No;
    if (needsTimeSheet) {
        screens().enterTimeUsage({.machine = one.machine, .refresh = true, .returnTo = &m_window}, Tius::All);
        return true;
    }
    // A failed switch ends the whole run, not just this order.
    m_isStopped = !Tstu::SendSwitched(one.machine, false, one.stamp);
    return !m_isStopped;
}

// A monitored machine stays in its state, but from now on no longer for the order. Only the ERP system needs
// to know.
void frmViewSchedule::StatusChange::tellStateWithoutOrder(const Changing &one) const {
    // The same state begins once more at the stamp, which separates the time after the order from
    // the time with it.
    const bool tellsStates =
        VarnekUtiCommon::IsBitSet(program().options->ERPMessages, modInterfaceClient::TimeUsagePerformance);
    const QString state = modMain::GetMachineTimeUsageAt(one.machine, one.stamp, modMain::AnyTimeUsage);
    if (tellsStates && one.tellsErp && !state.isEmpty())
        Tstu::Insert(
            one.stamp,
            {.machine = one.machine, .start = one.stamp, .timeUsage = state, .author = program().person.Id},
            {});
}

// Not called for a pause, so whatever isn't a prefinish goes out as ended. Without an active
// responsible nobody is told.
void frmViewSchedule::StatusChange::tellResponsibles(const Changing &one) const {
    const QString &person = program().person.Id;
    QStringList receivers;
    if (!Pers::ResponsiblesActive(one.machine, one.order.Id_Line, person, Pers::SchedulesAreas, receivers))
        return;
    sche::SendMessageOnScheduledChange(
        {.sender = person,
         .machine = one.machine,
         .order = one.order.Id,
         .orderId = one.order.OrderId,
         .comment = one.order.Comment,
         .receivers = receivers,
         .type = m_status == Scst::Prefinished ? sche::HasPrefinished : sche::HasEnded,
         .previousStatus = one.order.Status,
         .newStatus = m_status});
}

// The author hears of a quantity that is far from the target.
void frmViewSchedule::StatusChange::tellDifference(const Changing &one) const {
    constexpr int ofQuantities = 4;
    // A machine without the setting counts as 0 and tells nobody.
    if (!VarnekUtiCommon::IsBitSet(Mach::GetNotify(one.machine).value_or(0), ofQuantities))
        return;
    sche now = one.order; // the machine has just recorded what it made
    now.GetRecordById(one.order.Id);
    // In percent of the target: 1000 pieces with ExcessOrDefect 5 give 50, so 950 to 1050 pass in
    // silence, 1051 is an excess and 949 a defect.
    const double tolerance = now.Target * one.settings.ExcessOrDefect / 100;
    const bool isExcess = now.Qt > now.Target + tolerance;
    if (!isExcess && now.Qt >= now.Target - tolerance)
        return;
    NotifyExternal(one.stamp, one.machine, one.order.Id_Author,
                   VarnekLan::GetMessageText(isExcess ? u"NotifScheExcess"_s : u"NotifScheDefect"_s,
                                             one.machine, one.order.OrderId));
}
