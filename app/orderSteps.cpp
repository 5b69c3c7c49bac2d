/*
 * Asks operators what must be settled before work orders start or stop, and gathers the answers
 * without setting the new statuses itself. A full stop asks for the finish fields first, then for
 * the good quantity and the causes of stops order by order, and last for the tasks that the new
 * statuses launch. The stamp passes through these steps by reference and is renewed after
 * questions, so the caller ends up with a time after them. A step that answers false ends the
 * sequence.
 */
#include "app/orderSteps.h"

#include "app/goodFromOrder.h"
#include "app/screens.h"
#include "core/common/modCommon.h"
#include "core/db/VarnekLogWin.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "data/order/Scsc.h"
#include "data/order/Scst.h"
#include "data/order/productionDump.h"
#include "data/order/sche.h"
#include "data/people/Shif.h"
#include "data/people/inOut.h"
#include "data/quality/Caut.h"
#include "data/record/Tstu.h"
#include "data/record/presentStamp.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;
using modScheOperations::LaunchedTasks;
using modScheOperations::NewStatus;

namespace modGUI_Uti {
namespace {

void log(const QString &text) {
    VarnekLogWin::WriteLogRecord(VarnekLogWin::VeryHighDetail, u"ScheSetNotWorkingStatusForSingleOrder_GUI"_s,
                                 text);
}

bool stops(int status) {
    return status == Scst::Paused || status == Scst::Prefinished || status == Scst::Ended;
}

// The stamp goes in as the time of the stop and comes out as the machine's present time, whatever
// was answered. The result and the cancelled flag are separate answers, so callers must look at
// both.
bool settleGoodQuantity(const StopQuestion &question, const sche &order, QString &stamp, bool &cancelled) {
    QString periodEnd;
    const bool settled = modMain::RequireGoodFromOrderAndInsertBadProduction(
        {question.returnTo, stamp, order.Id, order.Id_Mach(), order.Id_Prod, order.OrderId}, periodEnd,
        cancelled);
    if (cancelled)
        log(u"Operation cancelled by the user "_s + program().person.Id);
    stamp = modMain::PresentStamp(order.Id_Mach());
    return settled;
}

// Statuses are added order by order, and those before a refusal stay in the list. It is complete
// only when the answer is true.
bool askTasks(const StopQuestion &question, const QList<StoppingOrder> &orders, QList<NewStatus> &statuses) {
    for (const StoppingOrder &order : orders) {
        NewStatus status{.order = order.id, .status = order.status};
        if (!AskStopTasks(question, order, status.tasks))
            return false;
        statuses << status;
    }
    return true;
}

} // namespace

bool ConfirmOrderStart(ui::Form *returnTo, const QString &machine, bool checkNotify, bool askStart,
                       const QString &order, const QStringList &stopping) {
    const auto owesResult = [&] {
        // An order owes a result when its quantity is 0 and its target is above 0; with
        // checkNotify it must also be one that can be notified.
        return std::ranges::any_of(
            sche::ProcessHasOrdersInStatus(machine, Scst::Working), [&](const sche &order) {
                return order.Qt == 0 && order.Target > 0 && (!checkNotify || Scsc::CanNotify(order.Id));
            });
    };
    const auto mayStopOthers = [&] {
        return stopping.isEmpty() ||
               VarnekLan::ShowMessage(u"StartOrderStops"_s, stopping.join(u", "_s), order) == VarnekLan::Yes;
    };
    bool isMissing = owesResult();
    if (isMissing) { // the machine may have counted some by itself
        modScheOperations::WaitForProductionDump(machine, true);
        isMissing = owesResult();
    }
    // When nothing is owed, one question at most is asked: the one about orders that would stop
    // takes the place of the plain start question.
    if (!isMissing)
        return !stopping.isEmpty()
                   ? mayStopOthers()
                   : !askStart || VarnekLan::ShowMessage(u"StartOrder"_s, order) == VarnekLan::Yes;
    // Yes opens the production screen and still answers false, so the start has to be asked for
    // anew. No goes on to the orders that would stop, and any other answer refuses.
    const int answer = VarnekLan::ShowMessage(u"AddOrderResult"_s);
    if (answer == VarnekLan::Yes)
        screens().showProduction({.machine = machine, .refresh = true, .returnTo = returnTo}, {});
    return answer == VarnekLan::No && mayStopOthers();
}

bool CheckFaiJustified(ui::Form *returnTo, const QString &since, const QString &machine) {
    // Without a start there is no time in which stops could lack causes.
    if (since.isEmpty())
        return true;
    const QString from = VarnekUtiCommon::DateToStamp(VarnekUtiCommon::StampToDate(since));
    const QString first = Tstu::MachFindFirstFAI(machine, from, VarnekUtiCommon::GetNowStamp());
    if (first.isEmpty())
        return true;
    const QString stop = VarnekUtiCommon::StampOf(first);
    // The right to edit is tested for the time of the stop, not for now. Who lacks it gets a
    // message only and is not sent to the time sheet.
    if (!modMain::CanEditMachineNow(machine, stop)) {
        VarnekLan::ShowMessage(u"FAINotJustifiedNoPermission"_s);
        return false;
    }
    VarnekLan::ShowMessage(u"FAINotJustified"_s);
    // The time sheet shows the whole shift in which the stop fell. The answer is false all the
    // same, so the check must run again once causes are entered.
    const Shif::Period shift = Shif::PeriodAt(machine, VarnekUtiCommon::StampToDate(stop));
    screens().showTimeSheet(
        {.machine = machine, .from = shift.from(), .to = shift.to(), .refresh = true, .returnTo = returnTo});
    return false;
}

bool ScheSetNotWorkingStatusForSingleOrder_GUI(const StopQuestion &question, const StoppingOrder &stopping,
                                               QString &stamp, bool &cancelled) {
    sche order;
    if (!order.GetRecordById(stopping.id)) {
        record::tellRefused(VarnekLan::TranslateText(u"Schedule"_s));
        return false;
    }
    const OptionState &options = *program().options;
    // A status that does not stop the order skips the quantity. A failure here also skips the
    // check for causes below, so the operator deals with one matter at a time.
    if (options.RequireGoodFromOrder && stops(stopping.status) &&
        !settleGoodQuantity(question, order, stamp, cancelled)) {
        log(u"[SU] was not sent for work order "_s + order.Id + u" because of a previous error"_s);
        return false;
    }
    return !question.checkFaults || options.AllowOnWithFAIs ||
           CheckFaiJustified(question.returnTo, order.Started, order.Id_Mach());
}

bool SetNotWorkingStatusForOrders(const StopQuestion &question, QString &stamp, bool &cancelled) {
    // Ends at the first refusal or cancellation, so later orders are not asked, and an empty list
    // passes. The orders share one stamp: each gets it as the one before left it.
    return std::all_of(question.orders.begin(), question.orders.end(), [&](const StoppingOrder &order) {
        return ScheSetNotWorkingStatusForSingleOrder_GUI(question, order, stamp, cancelled) && !cancelled;
    });
}

// The moment of the stop is when they are answered.
static bool askFinishFields(const StopQuestion &question, StopAnswers &answers) {
    // Cleared first, so that nothing from an earlier attempt mixes with the new answers.
    answers = {};
    if (!modFieldsGen::AskFieldsOnFinish(question.machine, question.finishProduct,
                                         VarnekUtiCommon::GetNowStamp(), answers.fields, answers.cancelled) ||
        answers.cancelled)
        return false;
    answers.stamp = modMain::PresentStamp(question.machine);
    return true;
}

// Takes the one order it is given and leaves the lists in the question aside. The tasks of the
// stop are not asked here; AskStopTasks does that.
bool SetNotWorkingStatusAfterFields(const StopQuestion &question, const StoppingOrder &order,
                                    StopAnswers &answers) {
    if (!askFinishFields(question, answers))
        return false;
    return ScheSetNotWorkingStatusForSingleOrder_GUI(question, order, answers.stamp, answers.cancelled) &&
           !answers.cancelled;
}

bool StopOrdersWithAutocontrols(const StopQuestion &question, StopAnswers &answers) {
    if (!askFinishFields(question, answers))
        return false;
    if (!SetNotWorkingStatusForOrders(question, answers.stamp, answers.cancelled))
        return false;

    // Those that only change with others; each once.
    StopQuestion others = question;
    const auto isListed = [&](const StoppingOrder &other) {
        return std::any_of(question.orders.begin(), question.orders.end(),
                           [&](const StoppingOrder &order) { return order.id == other.id; });
    };
    others.orders = question.others;
    // With orders 7 and 8 and others 8 and 9, only 9 remains here, so the operator is not asked
    // twice about 8.
    others.orders.removeIf(isListed);
    if (!SetNotWorkingStatusForOrders(others, answers.stamp, answers.cancelled))
        return false;
    // Tasks come after both lists have passed, so nobody fills in inspections for a stop that is
    // then refused. Leaving a task counts as cancelling the whole stop.
    if (askTasks(question, question.orders, answers.orders) &&
        askTasks(question, others.orders, answers.others))
        return true;
    answers.cancelled = true;
    return false;
}

bool AskStopTasks(const StopQuestion &question, const StoppingOrder &order, LaunchedTasks &tasks,
                  LeftTask left) {
    // Set before the status is tested, so the caller gets an empty list for this order even when
    // nothing is launched.
    tasks = {.order = order.orderId};
    if (!stops(order.status))
        return true;
    const QStringList launched = Caut::LaunchWhenOrderStop_Check(
        {question.stamp, question.machine, order.product, question.timeUsage});
    bool isComplete = true;
    for (const QString &task : launched) {
        // The record's name must exist before the values are asked for, as it is handed over with
        // the question and kept with the answers.
        const QString record = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
        modFieldsGen::EnteredValues fields;
        if (!Caut::AskValues(task, record, question.machine + question.stamp, fields)) {
            isComplete = false;
            // Of tasks A, B and C with B left, EndsAll keeps A, while IsSkipped keeps A and C. The
            // answer is false in both cases.
            if (left == LeftTask::EndsAll)
                break;
            continue;
        }
        // The three lists run in parallel: one index gives a task, its record and its values. They
        // may only grow together.
        tasks.tasks << task;
        tasks.records << record;
        tasks.fields << fields;
    }
    return isComplete;
}

} // namespace modGUI_Uti
