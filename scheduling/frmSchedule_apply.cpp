// Writes what the planner has changed, and gives orders another status.
#include "app/frmEnterNumber.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/lang/confirmDeletion.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "data/order/Scst.h"
#include "data/order/orderEstimates.h"
#include "data/people/Pers.h"
#include "data/people/rights.h"
#include "data/recordsById.h"
#include "scheduling/frmSchedule.h"

using namespace Qt::StringLiterals;

namespace {

// Upper end of the statuses that release goes through; those without a text are passed over there.
constexpr int lastStatus = 7;

} // namespace

// True means that the caller may go on. Cancel always stops. After No it depends on the caller:
// DropsDeclined throws the changes away and goes on, otherwise they keep waiting and the caller
// has to stop.
bool frmSchedule::ApplyPendingChanges(Force force) {
    if (m_pending.isEmpty())
        return true;
    const int answer = VarnekLan::ShowMessage(u"5"_s);
    if (answer == VarnekLan::Cancel)
        return false;
    if (answer != VarnekLan::Yes) {
        if (force == DropsDeclined)
            discardChanges();
        return force == DropsDeclined;
    }
    return writeChanges();
}

bool frmSchedule::writeChanges() {
    const ui::WaitCursor wait(this);
    // Noted beforehand, because apply takes what it has written off the list.
    const bool changesPlant = m_pending.changesPlant();
    bool isComplete = false;
    {
        // The braces end the progress display before anything is read anew.
        Progress progress(VarnekLan::GetMessageText(u"ScheUpdQtStarted"_s));
        isComplete = m_pending.apply([&](double done) { progress.show(done); });
    }
    showPending();
    // Only when the last change to the plant is written; while one still waits, reading again
    // would lose it from view.
    if (changesPlant && !m_pending.changesPlant()) {
        m_newIds.clear();
        readPlantAgain();
    }
    // Adds to what is already noted, so a list that couldn't be refreshed last time is still due
    // now.
    m_isOutdated |= m_pending.takeOverruled() || changesPlant; // new machines have orders of their own
    if (m_isOutdated && m_pending.onlyOrdersWait())            // the list read anew would lack the rest
        readOrdersAgain();
    // Tells whether everything was written, whatever became of the reading afterwards.
    return isComplete;
}

void frmSchedule::readOrdersAgain() {
    m_isOutdated = false; // tried once: who closes the message that it failed comes back to this window
    // Kept by id, since the rows may be others after the reading.
    const QStringList marked = m_orders.markedOrders();
    readPlan(m_shown); // what is chosen and typed above is for the next search
    // If none of the marked orders is left there is nothing to mark, and last() below would have
    // nothing to give.
    if (std::ranges::none_of(marked, [&](const QString &order) { return m_orders.rowOf(order) >= 0; }))
        return;
    const ScopedValue selecting(m_isSelecting, true);
    modGUI_Uti::ScheduleClick adding = clickOfList();
    // Each click has to add to the selection; a plain one would leave only the last order marked.
    adding.behaveLikeCtrl = true;
    modGUI_Uti::ClearGanttSelection(m_selection, true);
    for (const QString &order : marked)
        modGUI_Uti::ClickGridRowByKey(order, m_selection, adding);
    m_driver.SelectItemById_Sche(g2aGantt1, m_orders.markedOrders().last(), true, true);
}

void frmSchedule::discardChanges() {
    m_pending.discard();
    m_newIds.clear();
    emptyPlan(); // else it would look stored when the orders can't be read anew
    ViewRefresh();
}

// --- Release

void frmSchedule::release() {
    const QList<int> rows = m_orders.markedRows();
    if (rows.isEmpty()) {
        VarnekLan::ShowMessage(u"PleaseSelectItem"_s);
        return;
    }
    // The first marked order decides what is offered. releaseTo looks at the area of each order
    // again, so a mixed selection is still treated order by order.
    const bool isScheduler =
        modMain::UserHasLineRole(Pers::SchedulesAreas, m_orders.order(rows.first()).Id_Line);
    // Whoever can only ask for a status must first have the waiting changes written; declining
    // that ends the release.
    if (!isScheduler && !ApplyPendingChanges(MayDecline))
        return;
    QStringList names;
    QList<int> statuses;
    for (int status = Scst::Draft; status <= lastStatus; ++status) {
        // Schedulers may choose everything but Working, others only what comes up to Scheduled.
        const bool isOffered = isScheduler ? status != Scst::Working : status <= Scst::Scheduled;
        const QString name = Scst::StatusText(status);
        if (!isOffered || name.isEmpty())
            continue;
        names << name;
        statuses << status;
    }
    // The marked rows are fetched again, because applying the changes may have read the list anew.
    // Orders of different status give no common value, and nothing is chosen beforehand.
    const QString common =
        modGUI_Uti::CommonColumnValue(m_orders.grid(), sche::ColStatus, m_orders.markedRows());
    const QString title = VarnekLan::TranslateText(u"ScheSelectDestStatus"_s);
    const EntryAnswer answer = the<frmEnterNumber>().InputForm(
        {.prompt = title,
         .title = title,
         .type = VarnekUtiCommon::ChoiceValue,
         .values = names,
         .chosen = common.isEmpty() ? QStringList() : QStringList{Scst::StatusText(common.toInt())}});
    // names and statuses run in parallel, so the place of the name gives the status. A name that
    // isn't among them gives -1 and changes nothing.
    const qsizetype chosen = names.indexOf(answer.text.isEmpty() ? answer.values.value(0) : answer.text);
    if (!answer.cancelled && chosen >= 0)
        releaseTo(statuses[chosen]);
}

void frmSchedule::releaseTo(int status) {
    std::optional<int> answer; // of who asks for it: the first one holds for all
    QStringList running;
    for (const QString &id : m_orders.markedOrders()) {
        // Sought for each id in turn, so the loop doesn't depend on the rows keeping their places.
        const int row = m_orders.rowOf(id);
        const sche &order = m_orders.order(row);
        if (order.Status == status)
            continue;
        // Neither starting nor stopping work is done from here; such orders are only gathered for
        // the message at the end.
        if (status == Scst::Working || order.Status == Scst::Working) {
            running << order.OrderId;
            continue;
        }
        if (!modMain::UserHasLineRole(Pers::SchedulesAreas, order.Id_Line)) {
            if (!askScheduler(row, status, answer))
                return;
            continue;
        }
        changeRow(id, [&](sche &changed) {
            // exchange gives back the former status. Beyond Paused the order had no estimate left,
            // so it needs a new one before its end is promised.
            const bool hadEnded = std::exchange(changed.Status, quint8(status)) > Scst::Paused;
            if (hadEnded)
                modScheOperations::EstimateAgain(changed);
            promiseEnd(changed);
        });
    }
    if (!running.isEmpty()) // once, also for who releases the whole plan
        VarnekLan::ShowMessage(u"WorkOrdersCannotStartOrStop"_s,
                               VarnekLan::FirstNames(running).replace(u'\n', u", "_s));
}

// False: the person has had enough.
bool frmSchedule::askScheduler(int row, int status, std::optional<int> &answer) {
    const auto &[order, texts] = m_orders.at(row);
    // Asked for the first order only; the answer is kept by releaseTo and holds for those that
    // follow.
    if (!answer)
        answer = VarnekLan::ShowMessage(u"OrderChangeStatusRequestConfirmation"_s, order.OrderId,
                                        Scst::StatusText(status));
    // No passes over this order and lets the loop go on to those the person may release; only
    // Cancel ends it.
    if (*answer != VarnekLan::Yes)
        return *answer != VarnekLan::Cancel;
    QStringList schedulers;
    const bool isFound = Pers::ResponsiblesActive(order.Id_Mach(), order.Id_Line, program().person.Id,
                                                  Pers::SchedulesAreas, schedulers);
    const auto isTold = [](const Pers &person) { return person.Notify != 0; };
    // One responsible person who takes messages is enough. With none the order is passed over, and
    // the loop goes on.
    if (!isFound || std::ranges::none_of(record::loadByIds<Pers>(schedulers), isTold)) {
        VarnekLan::ShowMessage(u"AreaSchedulerNotFound"_s, order.Id_Line + u'-' + texts.lineDescription);
        return true;
    }
    // The order keeps its status here; the schedulers are only told which one is wanted.
    sche::SendMessageOnScheduledChange({.sender = program().person.Id,
                                        .machine = order.Id_Mach(),
                                        .order = order.Id,
                                        .orderId = order.OrderId,
                                        .comment = order.Comment,
                                        .receivers = schedulers,
                                        .type = sche::StatusAsked,
                                        .previousStatus = order.Status,
                                        .newStatus = status});
    return true;
}
