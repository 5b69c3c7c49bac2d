// What all changes of status have in common.
#include "scheduling/frmViewSchedule_status.h"
#include "app/frmEnterNumber.h"
#include "app/screens.h"
#include "comm/trace.h"
#include "core/common/Regional.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/grids.h"
#include "data/order/Prod.h"
#include "data/order/productionDump.h"
#include "data/people/Pers.h"
#include "data/record/erpLedger.h"
#include "data/record/presentStamp.h"
#include "data/recordChanges.h"
#include "scheduling/orderChanges.h"
#include "scheduling/orderStates.h"
#include "scheduling/periodProduction.h"

using namespace Qt::StringLiterals;
using namespace modScheOperations;
using VarnekUtiCommon::GetNowStamp;

// Takes all marked orders to one status. Gives true if at least one order has changed, including
// those that stopped for another, even when a later one was refused. StatusChange asks and stores;
// this method locks the window meanwhile, announces the changes and brings the list up to date.
bool frmViewSchedule::ScheSetStatus(int status, const QString &caption) {
    if (m_isBusy)
        return false;
    StatusChange change(*this, status, caption);
    // Read before the run, so that the choice between removing a row and searching again rests on
    // the filter the person was working with.
    const int shown = orderStates::chosen(cmbStatus);
    {
        // Questions are open during the run, and a second call in that time must do nothing. The
        // flag falls back at the end of this block, before the list is refreshed.
        const ScopedValue busy(m_isBusy, true);
        const ui::WaitCursor wait(this);
        m_orders.grid()->setFocus(); // it would go on to the fields
        for (TarskButton *button : statusButtons())
            button->setEnabled(false);
        // A failure halfway doesn't undo the orders already done. They are in changed(), so they
        // are still announced and the list is still refreshed.
        try {
            change.run();
        } catch (const RunTimeError &failure) {
            tellNoAnswer(failure);
        }
        // The flag is up just while the signals go out. Each changed order is announced with its
        // own machine, as the marked orders can belong to several.
        const ScopedValue own(m_tellsItself, true);
        for (const QString &order : change.changed())
            emit plantChanges().changed(PlantChanges::Orders, sche::GetMachById(order), GetNowStamp());
    }
    const QStringList &changed = change.changed();
    // Tells whether a changed order still fits the filter. Under Pending, an order that is paused
    // stays, while one with a status above Paused has to go.
    const bool staysInList =
        shown == orderStates::All || (shown == orderStates::Pending && status <= Scst::Paused);
    // The short way, without a new search, holds for one marked order that alone has changed and
    // leaves the list. If a start also stopped another order, two have changed and the list is
    // read anew.
    if (changed.size() == 1 && m_orders.markedRows().size() == 1 && !staysInList) {
        RemoveOrderRow(changed.first());
        SelectionCeased();
    } else if (!changed.isEmpty()) {
        ViewRefresh();
    }
    // Needed on failure and refusal too, because the status buttons were disabled above whatever
    // the outcome.
    ApplySelection();
    return !changed.isEmpty();
}

// Works in two rounds: first all marked orders are checked and their questions asked, then they
// change one by one. A refusal in the first round therefore leaves all of them as they were, while
// in the second round the orders already done stay done.
void frmViewSchedule::StatusChange::run() {
    if (!mayTrustClock())
        return;
    for (const int row : m_window.m_orders.markedRows()) {
        if (!check(row))
            return;
    }
    if (!mayStartTogether())
        return;
    for (Changing &one : m_orders) {
        // Orders that already have the wanted status are passed over, though they still count in
        // m_orders.size().
        if (one.order.Status != m_status)
            change(one);
        // Set by begin when a start was refused with a reason. An order that the person merely
        // declined doesn't end the run, and the next one gets its turn.
        if (m_isStopped)
            return;
    }
}

// --- Before the first change

// Every change is stamped with it.
bool frmViewSchedule::StatusChange::mayTrustClock() const {
    // The limit is 7 * 24 * 3600 = 604800 seconds since the link was last opened. After three days
    // nothing is asked; after eight the person has to confirm. Without a valid time of opening
    // there is nothing to compare, and the run goes on.
    constexpr int mostDays = 7;
    const QDateTime opened = program().link.lastOpened;
    return !opened.isValid() || opened.secsTo(Regional::SafeNow()) <= mostDays * 24 * 3600 ||
           VarnekLan::ShowMessage(u"DateTimeIncorrectAsNotConnected"_s) != VarnekLan::No;
}

// Prepares one row for the run and adds it to m_orders only when all its questions are answered.
// False ends the whole run, not just this row.
bool frmViewSchedule::StatusChange::check(int row) {
    const sche &shown = m_window.m_orders.order(row);
    const Pers &person = CurrentPerson();
    Changing one;
    // The list may be older than the database. The order is read again, and if its status or
    // machine differs from the row, the person decided on something that no longer holds.
    if (!one.order.GetRecordById(shown.Id) || one.order.Status != shown.Status ||
        one.order.Id_Mach() != shown.Id_Mach()) {
        VarnekLan::ShowMessage(KeyOfChange());
        return false;
    }
    one.machine = one.order.Id_Mach();
    one.dueDate = one.order.DueDate;
    // An order without a machine has nobody to check in and gets no question about a new due date.
    if (!one.machine.isEmpty()) {
        if (!m_machines.contains(one.machine))
            m_machines << one.machine;
        if (m_status != Scst::Cancelled && // it is no work on the machine
            Pers::CheckIfUserMustBeIn(one.machine, person.Id, person.Roles)) {
            // The person is asked once per machine: a second order there takes over the answer of
            // the first, which is already in m_orders.
            const auto asked = std::ranges::find(m_orders, one.machine, &Changing::machine);
            one.checkIn =
                asked == m_orders.end() ? modGUI_Uti::CheckIfIn_GUI(one.machine, person.Id) : asked->checkIn;
            // No answer means that the person gave up, which ends the run before anything has
            // changed.
            if (!one.checkIn)
                return false;
        } else if (!person.Id_Proc.isEmpty() && person.Id_Proc != one.machine) {
            // Reached when nobody has to check in, and also for cancelling. The person belongs to
            // another machine and must say Yes; isOwn then carries this on to the confirmation of
            // the start.
            if (VarnekLan::ShowMessage(u"WorkOrderNotInMyProcessWarn"_s, one.order.OrderId) != VarnekLan::Yes)
                return false;
            one.isOwn = false;
        }
        if (m_status == Scst::Working)
            trace(one, 10, word(true));
        // A recurring order that is complete starts over: begin has its quantity reset. If
        // DueDateCalc is 0 its next due date must come from the person, and without one the run
        // ends.
        one.beginsAnew = m_status == Scst::Working && one.order.Recurring != 0 && one.order.isComplete();
        if (one.beginsAnew && one.order.DueDateCalc == 0 && !askNextDueDate(one))
            return false;
    }
    m_orders.push_back(one);
    return true;
}

// Asks for the due date of the next round and puts it in one.dueDate, from where the start stores
// it. A cancelled or blank entry gives false and leaves the date as it was.
bool frmViewSchedule::StatusChange::askNextDueDate(Changing &one) const {
    constexpr int longest = 100;
    QString comment = one.order.Comment;
    // Keeps the prompt short: of a comment with 150 characters the first 100 remain, followed by
    // dots.
    if (comment.size() > longest)
        comment = comment.left(longest) + u"... "_s;
    else
        comment += comment.endsWith(u'.') ? u""_s : u". "_s;
    const QString title = VarnekLan::GetMessageText(u"ColGanttDueDate"_s);
    const EntryAnswer answer =
        the<frmEnterNumber>().InputForm({.prompt = VarnekLan::GetMessageText(u"ColGanttOrderId"_s) + u": "_s +
                                                   one.order.OrderId + u'-' + comment + title,
                                         .title = title,
                                         .type = VarnekUtiCommon::DateTimeWithSecondsFromNowValue});
    if (answer.cancelled || answer.text.trimmed().isEmpty())
        return false;
    one.dueDate = VarnekUtiCommon::DateToStamp(VarnekUtiCommon::ParseDateText(answer.text, true));
    return true;
}

// Several orders of a machine are made as one product, which groups theirs.
bool frmViewSchedule::StatusChange::mayStartTogether() const {
    // Only a start of two or more orders needs this. It comes after all rows are checked, since
    // m_machines and m_orders must be complete.
    if (m_status != Scst::Working || m_orders.size() < 2)
        return true;
    const QString now = GetNowStamp();
    for (const QString &machine : m_machines) {
        // changeToGroup needs this product once the orders have started. Asking for it now keeps
        // them from starting without a group to go into.
        if (Prod::GetGrouper(machine, u"0"_s, now).isEmpty()) {
            VarnekLan::ShowMessage(u"NeedGrouper"_s);
            return false;
        }
        // Orders already at work on the machine that are not among the chosen ones. They go on
        // beside the new ones and become part of the group, so the question names them.
        QStringList others;
        for (const sche &order : sche::ProcessHasOrdersInStatus(machine, Scst::Working)) {
            const auto isIt = [&](const Changing &one) { return one.order.Id == order.Id; };
            if (std::ranges::none_of(m_orders, isIt))
                others << order.OrderId;
        }
        if (VarnekLan::ShowMessage(others.isEmpty() ? u"ScheMult"_s : u"ScheMultGoOn"_s,
                                   QString::number(m_orders.size()), others.join(u", "_s)) == VarnekLan::No)
            return false;
    }
    return true;
}

// Questions take their time, and there are other terminals.
bool frmViewSchedule::StatusChange::mayStillChange(const Changing &one) const {
    // Compares the stored status and machine with what check read. It is called after a question
    // and again right before others are stopped, because each wait gives other terminals time to
    // change the order.
    sche now;
    if (now.GetRecordById(one.order.Id) && now.Status == one.order.Status && now.Id_Mach() == one.machine)
        return true;
    VarnekLan::ShowMessage(KeyOfChange());
    return false;
}

// --- One order after the other

// Does the start stop orders that the person was not asked about?
static bool stopsOthers(const StatusAnswer &answer, const QStringList &asked) {
    // Compares by id with one.stopping, the list named in the confirmation. If A was named and the
    // answer now has A and B, B is new and change must ask again.
    const auto isNew = [&](const OtherOrder &order) { return !asked.contains(order.id); };
    return answer.result == StatusCheck::Allowed && answer.action == NextAction::StartAfterStop &&
           (std::ranges::any_of(answer.working, isNew) || std::ranges::any_of(answer.predecessors, isNew));
}

// Parts of an order have the same number: what each is to make tells them apart.
frmViewSchedule::StatusChange::StartNames
frmViewSchedule::StatusChange::namesOf(const sche &order, const QList<OtherOrder> &stopping) {
    // Example: order 500 for product X stops another part of 500 and order 501. The number 500
    // occurs twice, so it gets its quantity in both places, as in "500 (X: quantity)" and "500
    // (quantity)", while 501 stands alone.
    QStringList numbers{order.OrderId};
    for (const OtherOrder &other : stopping)
        numbers << other.orderId;
    const auto isShared = [&](const QString &number) { return numbers.count(number) > 1; };
    StartNames names;
    names.starting = order.OrderId + u" ("_s + order.Id_Prod;
    if (isShared(order.OrderId))
        names.starting += u": "_s + quantityText(order.Id_Prod, order.Target);
    names.starting += u')';
    for (const OtherOrder &other : stopping)
        names.stopping << (isShared(other.orderId)
                               ? u"%1 (%2)"_s.arg(other.orderId, quantityText(other.product, other.target))
                               : other.orderId);
    return names;
}

// Takes one order through confirmation, preparation, check and the change itself, leaving at the
// first step that fails. The steps show their own messages, so an early return needs none.
void frmViewSchedule::StatusChange::change(Changing &one) {
    // Belongs to one order: left from the one before, it would show new inspections for a machine
    // that has none from this change.
    m_hasLaunched = false;
    if (!mayChange(one) || !mayStillChange(one))
        return;
    // Taken after the confirmation, since the question may have stood open for long.
    one.stamp = modMain::PresentStamp(one.machine);
    // Cancelling needs no machine settings, check-in or state check, so it leaves before prepare,
    // which would refuse an order without a machine.
    if (m_status == Scst::Cancelled)
        return cancel(one);
    if (!prepare(one))
        return;
    trace(one, 40);
    StatusAnswer answer = ask(one);
    // mayChange fills one.stopping anew, and the loop ends once the answer names no order beyond
    // that list. The stamp is renewed with it, because ask checks the state at that moment.
    while (stopsOthers(answer, one.stopping)) { // they have started since the question
        if (!mayChange(one) || !mayStillChange(one))
            return;
        one.stamp = modMain::PresentStamp(one.machine);
        answer = ask(one);
    }
    if (answer.result != StatusCheck::Allowed)
        return tellRefusal(one, answer);
    // The moment up to which the counts are known. takeCounts measures from here how long the
    // questions below have lasted.
    one.counted = GetNowStamp();
    trace(one, 45);
    bool isDone = false;
    modGUI_Uti::StopAnswers others;
    switch (answer.action) {
    case NextAction::Start:
        isDone = findStandard(one) && begin(one, nullptr);
        break;
    case NextAction::StartAfterStop: // nothing stops for what can't start
        isDone = findStandard(one) && askAboutOthers(one, answer, others) && begin(one, &others);
        break;
    // The remaining actions end or pause the order and need neither a standard nor answers about
    // others.
    default:
        isDone = finish(one, answer.action);
    }
    if (!isDone)
        return;
    // Comes after the start is stored, because the group is built from the orders that are at work
    // by then.
    if (m_status == Scst::Working)
        changeToGroup(one);
    if (m_hasLaunched)
        showNewInspections(one.machine, &m_window);
}

// Checks the change against one.stamp and the status that was read, so both must be current before
// the call. A dump of the production is requested only for a single order, and takeCounts waits
// for one under the same condition.
StatusAnswer frmViewSchedule::StatusChange::ask(const Changing &one) const {
    return CheckStatusChange({.status = m_status,
                              .machine = one.machine,
                              .order = one.order.Id,
                              .orderId = one.order.OrderId,
                              .currentStatus = one.order.Status,
                              .start = one.order.Started,
                              .stamp = one.stamp,
                              .skipStateCheck = program().options->AllowOnWithFAIs,
                              .requestDump = m_orders.size() == 1,
                              .dueDate = one.dueDate,
                              .startKind = CurrentPerson().ScheduleAtStart,
                              .showProgress = true});
}

// While people answered questions the machine has gone on for the order that works.
void frmViewSchedule::StatusChange::takeCounts(const Changing &one) const {
    // Checked at 10:00:00 and answered at 10:00:05, the 5 seconds exceed the limit and the dump is
    // awaited. At 10:00:02 the counts still pass as current.
    constexpr int moment = 2; // seconds
    if (m_orders.size() == 1 && VarnekUtiCommon::SecondsBetween(one.counted, GetNowStamp()) > moment)
        WaitForProductionDump(one.machine, true);
}

// Asks the question that fits the status. Pausing needs none, cancelling needs a clear Yes, and
// stopping goes on unless the answer is No. For a start it also fills one.stopping, on which the
// check in change relies.
bool frmViewSchedule::StatusChange::mayChange(Changing &one) const {
    if (m_status == Scst::Paused)
        return true;
    if (m_status == Scst::Cancelled)
        return VarnekLan::ShowMessage(u"CancelOrderConfirm"_s, one.order.OrderId + otherMachine(one)) ==
               VarnekLan::Yes;
    if (m_status != Scst::Working) // few people can take it back
        return mayStop(one);
    // The orders that have just started with it have no results yet, and need none.
    const bool startsWithOthers = m_started.value(one.machine) > 0;
    const sche &order = one.order;
    // For several orders the list stays empty: they start side by side, and mayStartTogether has
    // already named those that go on with them.
    const QList<OtherOrder> stopping =
        m_orders.size() > 1 ? QList<OtherOrder>() : StoppedByStart(one.machine, order.Id, order.OrderId);
    // Emptied first because change can call this more than once for the same order.
    one.stopping.clear();
    for (const OtherOrder &other : stopping)
        one.stopping << other.id;
    StartNames names = namesOf(order, stopping);
    names.starting += otherMachine(one);
    // After the first start on a machine the question is skipped, and the order counts as
    // confirmed.
    const bool confirmed = startsWithOthers || modGUI_Uti::ConfirmOrderStart(
                                                   &m_window, one.machine, Mach::IsLinkedWithErp(one.machine),
                                                   one.isOwn, names.starting, names.stopping);
    trace(one, 20, word(confirmed));
    return confirmed;
}

// Shows the quantity made so far beside the target, so that the person sees what is still open
// before saying yes.
bool frmViewSchedule::StatusChange::mayStop(const Changing &one) const {
    const QString figures = quantityText(one.order.Id_Prod, one.order.Qt) + u" / "_s +
                            quantityText(one.order.Id_Prod, one.order.Target);
    return VarnekLan::ShowMessage(u"ActionOrderConfirm"_s, m_caption,
                                  u"%1 (%2)%3"_s.arg(one.order.OrderId, figures, otherMachine(one))) !=
           VarnekLan::No;
}

// Until the next search the list is a former machine's: questions name that.
QString frmViewSchedule::StatusChange::otherMachine(const Changing &one) const {
    return m_window.m_machine.isEmpty() || m_window.m_machine == one.machine ? QString()
                                                                             : u", "_s + one.machine;
}

// The status is stored first. Only then are the ledger and the station told, so neither hears of a
// cancellation that failed. The order also enters m_changed just then, which makes the window
// refresh its list.
void frmViewSchedule::StatusChange::cancel(const Changing &one) {
    QString error;
    if (!SetScheduleStatus(one.order.Id, m_status, one.machine, one.stamp, one.dueDate, &error,
                           one.order.Status)) {
        VarnekLan::ShowMessage(u"79"_s, error);
        return;
    }
    m_changed << one.order.Id;
    if (Mach::IsLinkedWithErp(one.machine))
        erpLedger::tellStatus(one.order.Id, m_status, false);
    // An order can be cancelled without having a machine, and then there is no station to tell.
    if (!one.machine.isEmpty())
        orderChanges::tellStation(one.machine + one.stamp);
    trace(one, 30, word(true));
}

// A machine that can't be read may be missing, or the database gave no answer. The message about
// the machine appears only if TellUnanswered had nothing to say.
static void tellNoMachine(const QString &machine) {
    if (!VarnekUti::TellUnanswered({}))
        VarnekLan::ShowMessage(u"NOTMACHINE"_s, machine);
}

// The machine, and who works on it.
bool frmViewSchedule::StatusChange::prepare(Changing &one) {
    // Loads one.settings and the machine's record. This must come before askAboutOthers and
    // changeToGroup, which use the settings.
    if (!one.settings.GetRecord(one.machine) || !Macs().GetRecordById(one.machine)) {
        tellNoMachine(one.machine);
        return false;
    }
    one.tellsErp = Mach::IsLinkedWithErp(one.machine);
    QString error;
    // The check-in that the person answered in check is applied only now, after the confirmation.
    // Without one there is nothing to apply and the order may go on.
    if (!one.checkIn || modMain::ApplyPersonsInOut(*one.checkIn, one.stamp, error))
        return true;
    // An empty error gives no message here, but the order doesn't change either.
    if (!error.isEmpty())
        VarnekLan::ShowMessage(u"79"_s, error);
    return false;
}

void frmViewSchedule::StatusChange::tellRefusal(const Changing &one, const StatusAnswer &answer) const {
    switch (answer.result) {
    case StatusCheck::LinksForbidStart:
        VarnekLan::ShowMessage(u"ScheCantStartBeforePred"_s, one.order.OrderId);
        break;
    case StatusCheck::TooFewOperators:
        VarnekLan::ShowMessage(u"MinOp"_s, VarnekUtiCommon::FieldToText(answer.minimumOperators));
        break;
    case StatusCheck::StopSinceStart:
    case StatusCheck::StopNow:
        modGUI_Uti::CheckFaiJustified(&m_window, answer.stopStart, one.machine);
        break;
    case StatusCheck::LinksForbidEnd:
        VarnekLan::ShowMessage(u"ScheCantFinish"_s, one.order.OrderId);
        break;
    // With an error text that text is shown. Without one the case falls through to the general
    // refusal.
    case StatusCheck::NotWritten:
        if (!answer.error.isEmpty()) {
            VarnekLan::ShowMessage(u"79"_s, answer.error);
            break;
        }
        [[fallthrough]];
    case StatusCheck::NoMachine:
        record::tellRefused(VarnekLan::TranslateText(u"Schedule"_s));
        break;
    case StatusCheck::Allowed:
        break;
    }
}

void frmViewSchedule::StatusChange::notify(const Changing &one,
                                           const QList<modFieldsGen::FinishAnswer> &answers,
                                           const LaunchedTasks &tasks) {
    // Comes after the change is stored. A failure is shown with its number but takes nothing back:
    // begin still counts the order as started.
    const NotifyResult result = NotifyStatusChange({.machine = one.machine,
                                                    .order = one.order.Id,
                                                    .orderId = one.order.OrderId,
                                                    .status = m_status,
                                                    .stamp = one.stamp,
                                                    .answers = answers,
                                                    .tasks = tasks},
                                                   m_hasLaunched);
    if (result != NotifyResult::Done)
        record::tellRefused(u"ScheSetStatus2(%1)"_s.arg(int(result)));
}

// The central log shows how far a change came.
void frmViewSchedule::StatusChange::trace(const Changing &one, int step, const QString &value) const {
    // Writes machine, order number and step, with the value as a fourth field if there is one,
    // such as "M1;500;40". Steps 50 to 90 belong to a start that stops nobody, 100 to 160 to one
    // that stops others first, and 200 and 210 to the group.
    QStringList fields{one.machine, one.order.OrderId, QString::number(step)};
    if (!value.isEmpty())
        fields << value;
    VarnekCom::SendTrace(u"ScheSetStatus"_s, ChangeRecord::withBlanks(fields.join(u';')));
}
