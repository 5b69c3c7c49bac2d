// What the buttons do with the marked orders, and the windows that they open.
#include "app/areaDialogs.h"
#include "app/frmEnterNumber.h"
#include "app/frmMessage.h"
#include "app/frmSelect.h"
#include "app/recordLinks.h"
#include "app/screens.h"
#include "comm/VarnekCom.h"
#include "comm/modInterfaceClient.h"
#include "comm/trace.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/db/VarnekLogWin.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/system/wait.h"
#include "core/ui/checkedRows.h"
#include "data/machine/Mach.h"
#include "data/machine/Mtp2.h"
#include "data/order/ScstSet.h"
#include "data/order/orderMove.h"
#include "data/order/orderStatus.h"
#include "data/order/productionDump.h"
#include "data/order/quantities.h"
#include "data/people/Pers.h"
#include "data/record/materialFields.h"
#include "data/record/timeUsageChange.h"
#include "data/record/tsio.h"
#include "data/recordChanges.h"
#include "data/recordTexts.h"
#include "data/stationNotices.h"
#include "production/frmTimeSheet.h"
#include "scheduling/frmViewSchedule.h"
#include "scheduling/newProduct.h"
#include "scheduling/orderChanges.h"

#include <QDeadlineTimer>
#include <QScopeGuard>

using namespace Qt::StringLiterals;
using VarnekUtiCommon::GetNowStamp;

namespace {

// Carries out the schedule buttons on the marked orders and brings an order's start to its
// machine. connectCommands ties the buttons to handlers, most of which read the marks from
// m_orders and show a message when these do not suit. While m_periods is set, two of the buttons
// work on the period list instead. A move runs from reassign through reassignTo, which reads each
// order again, to moveOrder, which asks, saves and tells the persons concerned; m_isBusy bars a
// second move meanwhile. ChangeProductForOrder records the product first and then lets
// InsertTimeUsageStatus enter the machine's state at the same stamp.
constexpr int noRole = -1;

QString text(const QString &key) {
    return VarnekLan::TranslateText(key);
}

} // namespace

void frmViewSchedule::connectCommands() {
    // The action may be a lambda or a member function, hence auto. Giving this as the context lets
    // Qt drop the connection when the window is destroyed, so no lambda runs on a dead window.
    const auto onPress = [this](TarskButton *button, auto action) {
        connect(button, &ui::Widget::clicked, this, action);
    };
    // Starting and pausing pass noRole, which makes changeStatus skip its role test; the other
    // three name the role that the person must hold.
    onPress(cmdStartWO, [this] { changeStatus(Scst::Working, noRole, cmdStartWO); });
    onPress(cmdPause, [this] { changeStatus(Scst::Paused, noRole, cmdPause); });
    onPress(cmdPrefinish, [this] { changeStatus(Scst::Prefinished, Pers::PrefinishesOrders, cmdPrefinish); });
    onPress(cmdEnd, [this] { changeStatus(Scst::Ended, Pers::EndsOrders, cmdEnd); });
    onPress(cmdCancel, [this] { changeStatus(Scst::Cancelled, Pers::CancelsOrders, cmdCancel); });
    onPress(cmdAssign, &frmViewSchedule::reassign);
    onPress(cmdEdit, &frmViewSchedule::openPlan);
    onPress(cmdEditResults, &frmViewSchedule::showProduction);
    onPress(cmdIO, &frmViewSchedule::showMaterials);
    onPress(cmdNewLink, &frmViewSchedule::showMessages);
    onPress(cmdCalendarTSShow, [this] {
        screens().showShiftPlan(
            {.machine = m_machine, .from = GetNowStamp(), .refresh = true, .returnTo = this}, m_line);
    });
    // A null m_periods means that the period list is closed, so the one button both opens and
    // closes it.
    onPress(cmdSchePeriods, [this] { m_periods ? closePeriods() : openPeriods(); });
    connect(mshSchePeriods, &ui::Widget::clicked, this, &frmViewSchedule::periodClicked);
    modGUI_Uti::chooseByKeys(mshSchePeriods, [this](int row) { choosePeriod(row); });
    // The validation also looks at cmbStatus: a new period is accepted only with Working or Paused
    // chosen there.
    onPress(cmdInsert, [this] {
        if (ValidateDateBoxes(OfNewPeriod))
            InsertPeriod();
    });
    // The button has two meanings. With the period list closed it has the marked orders counted
    // again; with it open it moves the start of a period, which ValidateDateBoxes refuses if the
    // moment lies in the future.
    onPress(cmdScheUpdQT, [this] {
        if (!m_periods)
            launchQuantityUpdate();
        else if (ValidateDateBoxes(OfMovedStart))
            MovePeriodStart();
    });
}

// Tests the role before the marks, so a person without the role is told so whatever is marked. The
// button is needed only for its caption, which goes to ScheSetStatus along with the status.
void frmViewSchedule::changeStatus(int status, int role, const TarskButton *button) {
    if (role != noRole && !CurrentPerson().HasRole(role)) {
        VarnekLan::ShowMessage(u"NeedRole"_s);
        return;
    }
    // Taken before ScheSetStatus runs, so that the add-on below hears of the orders marked at the
    // press, even if the marks have changed by then.
    const QStringList orders = m_orders.markedOrders();
    if (orders.isEmpty()) {
        VarnekLan::ShowMessage(u"NeedRow"_s);
        return;
    }
    // The add-on is called only for a start that ScheSetStatus reports as done. It gets all the
    // orders in one text: marks on A and B arrive as "A,B". Its answer is not used.
    if (ScheSetStatus(status, button->caption()) && status == Scst::Working) {
        QString ignored;
        modCommon::InvokeAddOn(u"Schedule"_s, u"StartWorkingOrder"_s, orders.join(u','), ignored);
    }
}

// --- Windows about an order

int frmViewSchedule::singleRowOrTell() const {
    // A negative result means that the operator has already been told, so callers just return
    // without a message of their own.
    const int row = m_orders.singleMarkedRow();
    if (row < 0)
        VarnekLan::ShowMessage(u"NeedRowOnly1"_s);
    return row;
}

// Splits the two ways of marking wrongly: no tick at all gives SelectInGrid, while ticks that do
// not come down to a single row give NeedRowOnly1 through singleRowOrTell. Either way the result
// is negative.
int frmViewSchedule::markedRowOrTell() const {
    if (modGUI_Uti::AnyRowChecked(m_orders.grid(), OrderList::markColumn))
        return singleRowOrTell();
    VarnekLan::ShowMessage(u"SelectInGrid"_s);
    return -1;
}

// Needs no marked order. The request begins with the window's own line, machine, start and filter;
// exactly one marked row replaces these with the order's values, and otherwise they stay without a
// message.
void frmViewSchedule::openPlan() {
    Screens::PlanRequest request{.line = m_line,
                                 .machine = m_machine,
                                 .from = WindowStartStamp(),
                                 .filter = txtFilter->text(),
                                 .asChart = m_showsChart,
                                 .returnTo = this};
    if (const int row = m_orders.singleMarkedRow(); row >= 0) {
        const sche order = m_orders.order(row);
        request.line = order.Id_Line;
        request.machine = order.Id_Mach();
        request.order = order.Id;
        request.from = order.PlannedDate();
        request.filter = order.OrderId;
        // The status is passed only when its number lies above Paused; for the others the request
        // keeps its default.
        if (order.Status > Scst::Paused)
            request.status = order.Status;
    }
    screens().showPlan(request);
}

// What was made for the order, or in the selected period of it. While that goes on, it has no end.
void frmViewSchedule::showProduction() {
    // With the period list open the selected period counts, and the marks in the order list are
    // not looked at.
    if (m_periods) {
        const int period = selectedPeriod();
        if (period < 0) {
            VarnekLan::ShowMessage(u"NeedRowOnly1"_s);
            return;
        }
        const QList<Scst> &periods = m_periods->periods;
        const Scst &shown = periods[period];
        // A period stores no end of its own: the Created of the next row serves as one, so the
        // rows must be in order of time. With rows created at 08:00, 10:00 and 13:00 and no IFlag,
        // row 1 covers 10:00 to 13:00 and row 2 stays open. IDateTime replaces Created as the
        // start only if IFlag is set and the field is filled.
        screens().showLocate(
            {.machine = shown.Id_Mach,
             .from = shown.IFlag != 0 && !shown.IDateTime.isEmpty() ? shown.IDateTime : shown.Created,
             .to = period + 1 < periods.size() ? periods[period + 1].Created : QString(),
             .refresh = true,
             .returnTo = this},
            {});
        return;
    }
    const int row = singleRowOrTell();
    if (row < 0)
        return;
    const sche order = m_orders.order(row);
    // Asks for the machines by OrderId instead of taking the row's own machine, so production
    // under the same OrderId on several machines is covered. An order that has not ended passes an
    // empty end.
    screens().showLocate({.machine = ScstSet::GetMachs(order.OrderId).join(u','),
                          .from = order.Started,
                          .to = order.Ended,
                          .returnTo = this},
                         order.OrderId);
}

void frmViewSchedule::showMaterials() {
    const int row = markedRowOrTell();
    if (row < 0)
        return;
    const ui::WaitCursor wait(this);
    m_fields.ShowFieldsPanel(false);
    const sche order = m_orders.order(row);
    screens().showMaterials({.product = order.Id_Prod,
                             .owner = order.Id,
                             .orderId = order.OrderId,
                             .machDate = order.MachDate,
                             .changeReference = true,
                             .returnTo = this});
}

void frmViewSchedule::showMessages() {
    const int row = markedRowOrTell();
    if (row < 0)
        return;
    const sche order = m_orders.order(row);
    // The furthest point the order has reached: its end, else its start, else the planned date. An
    // order started at 09:00 and still open therefore gives 09:00.
    const QString when = !order.Ended.isEmpty()     ? order.Ended
                         : !order.Started.isEmpty() ? order.Started
                                                    : order.PlannedDate();
    // The star is put only before an existing link; an order without one passes an empty text, not
    // a lone star.
    modMain::ShowLinkedRegisters(order.Link.isEmpty() ? QString() : u'*' + order.Link,
                                 {.table = u"Sche"_s,
                                  .id = order.Id,
                                  .dateTime = when,
                                  .destination = order.Id_Author,
                                  .machine = order.Id_Mach(),
                                  .linked =
                                      [this, id = order.Id](const QString &link) {
                                          // The row is looked up again by Id, because the list may
                                          // have been loaded or sorted anew before the link is
                                          // made. The lambda holds its own copy of the Id, as
                                          // order is gone by then. If the order is no longer
                                          // listed, there is no row to bring up to date.
                                          const int shown = m_orders.rowOf(id);
                                          if (shown < 0)
                                              return;
                                          sche::Row changed = m_orders.at(shown);
                                          changed.order.Link = link;
                                          m_orders.replace(shown, changed);
                                      }},
                                 this, cmdNewLink);
}

// --- Quantities

// The central station counts them anew.
void frmViewSchedule::launchQuantityUpdate() {
    const QList<int> rows = m_orders.markedRows();
    if (rows.isEmpty()) {
        VarnekLan::ShowMessage(u"NeedRow"_s);
        return;
    }
    constexpr int noticeSeconds = 5;
    const ui::WaitCursor wait(this);
    QList<sche> orders; // the list may change while a machine is waited for
    for (const int row : rows)
        orders << m_orders.order(row);
    the<frmMessage>().ShowMessage(u"ScheUpdQtStarted"_s, {},
                                  {.seconds = noticeSeconds, .holdsCaller = false});
    for (const sche &order : std::as_const(orders)) {
        VarnekLogWin::WriteLogRecord(VarnekLogWin::VeryHighDetail, u"ScheRefresh"_s,
                                     u"Launching ScheUpdQt for "_s + order.Id_Mach() + u'|' + order.Id);
        // For a working order the production dump is waited for before the notice goes out, so
        // that the station's count begins after it. Orders in other states skip the wait. The
        // waits of several working orders add up, as they run one after another.
        const bool isWorking = order.Status == Scst::Working;
        if (isWorking)
            modScheOperations::WaitForProductionDump(order.Id_Mach(), true);
        stationNotices::countOrder({order.Id_Mach(), order.Id}, isWorking);
    }
    m_isOutOfDate = true; // the station tells only the others
    showControls();
}

// --- To another machine

namespace {

// The target that all orders of one move share. The stamp only dates the text in tellResult; the
// order itself is saved with its own planned date.
struct Move {
    QString line;
    QString machine;
    QString stamp; // of the command
};

// What is still to be made, unless the operator wants another quantity. Nothing: the operator left.
std::optional<double> askQuantity(const sche &order) {
    // A missing or non-numeric InPct becomes 0 through toInt, so the product then counts in plain
    // numbers.
    const bool inPercent =
        VarnecPDB::LookupFieldValue(u"Prod"_s, u"Id="_s + order.Id_Prod, u"InPct"_s).toInt() != 0;
    // Percent products are stored as fractions but shown times 100. With Target 0.8 and Qt 0.3,
    // the proposal is (0.8 - 0.3) * 100 = 50.
    const double unit = inPercent ? 100 : 1;
    const QString caption = text(u"Qt"_s);
    const QString comment = order.Comment.isEmpty() ? QString() : u'-' + order.Comment;
    const EntryAnswer answer = the<frmEnterNumber>().InputForm(
        {.prompt = caption,
         .title = caption,
         .type = inPercent ? VarnekUtiCommon::PercentValue : VarnekUtiCommon::NumberValue,
         .mandatory = true,
         .proposal = VarnekUtiCommon::FieldToText((order.Target - order.Qt) * unit),
         .promptBeginning = text(u"OrderId"_s) + u' ' + order.OrderId + comment + u' '});
    if (answer.cancelled)
        return {};
    // The entry is brought back to the stored scale: 50 for a percent product becomes 50 / 100 =
    // 0.5. If the text itself has a percent sign, the parsed number is taken as it is, since
    // dividing again would make it a hundred times too small.
    const double typed = modCommon::ParseNumberText(answer.text);
    return answer.text.contains(u'%') ? typed : typed / unit;
}

// Turns the number from SaveWorkingOrder into a message. Results with a name come first, the two
// refused creations show the error text, and what is left is sorted by size below.
void tellResult(const sche &order, const Move &move, int result, const QString &error) {
    using namespace modScheOperations;
    enum Standard { OtherHasNone = 1000, TimeUsageNotCreated = 3000, NotCreated = 8000 };
    switch (result) {
    case IsWorking:
        VarnekLan::ShowMessage(u"WODontResc"_s, Scst::StatusText(Scst::Working));
        return;
    case StepNotDone:
        VarnekLan::ShowMessage(u"Inputs_Null"_s);
        return;
    case TooMuch:
        VarnekLan::ShowMessage(u"AssignLessThanTarget"_s);
        return;
    case Negative:
        VarnekLan::ShowMessage(u"AssignNegativeQuantity"_s);
        return;
    case Nothing:
        VarnekLan::ShowMessage(u"AssignZeroQuantity"_s);
        return;
    case TimeUsageNotCreated:
    case NotCreated:
        record::tellRefused(text(u"MEPRelation"_s), error);
        return;
    default:
        break;
    }
    // Numbers under 1000 without a case of their own have only the error text to show; if that is
    // empty, the operator sees nothing.
    if (result < OtherHasNone) {
        if (!error.isEmpty())
            VarnekLan::ShowMessage(u"79"_s, error);
        return;
    }
    // From 1000 on, the thousands are shown as a short code. 1000 gives "(1)" and names the
    // order's present machine; 2000 would give "(2)" and name the target machine.
    VarnekLan::ShowMessage(u"ProdNotFound"_s, order.Id_Prod,
                           modMain::DateWithMidnight(move.stamp) + u' ' +
                               (result == OtherHasNone ? order.Id_Mach() : move.machine) +
                               u" (%1)"_s.arg(result / 1000));
}

void tellPersons(const sche &order, const Move &move) {
    const Pers &person = CurrentPerson();
    // The receivers come from two sides: first those related to the machine that the order leaves,
    // then those responsible for the one it goes to. The order must therefore still hold its old
    // machine here.
    QStringList receivers = person.CheckUserProcessRelation(order.Id_Mach());
    // An order without a machine has nobody on the leaving side. Only that side is emptied; the
    // responsible persons of the new machine are still added.
    if (order.Id_Mach().isEmpty() || !Pers::ResponsibleValidated(person.Id, receivers))
        receivers.clear();
    QStringList responsible;
    if (Pers::ResponsiblesActive(move.machine, order.Id_Line, person.Id, Pers::SchedulesAreas, responsible))
        receivers += responsible;
    // One person may answer for both machines and should get the message once.
    receivers.removeDuplicates();
    if (!receivers.isEmpty())
        sche::SendMessageOnScheduledChange({.sender = person.Id,
                                            .machine = move.machine,
                                            .order = order.Id,
                                            .orderId = order.OrderId,
                                            .comment = order.Comment,
                                            .receivers = receivers,
                                            .type = sche::HasMoved});
}

// No and OperatorLeft differ for the loop in reassignTo: after No the next order follows, after
// OperatorLeft the remaining ones are not asked about. This type is separate from the result code
// modScheOperations::Moved.
enum class Moved { Yes, No, OperatorLeft };
// Asks everything first and saves last, so leaving at a question means that SaveWorkingOrder is
// never called for this order.
Moved moveOrder(const sche &order, const Move &move) {
    const std::optional<double> quantity = askQuantity(order);
    if (!quantity)
        return Moved::OperatorLeft;
    modGUI_Uti::Materials materials;
    // Compared with the full Target, not with what is left. With Target 100 and 30 made, the
    // proposal of 70 is a part, so the materials are asked for; typing 100 moves the whole order
    // and leaves the inputs and outputs empty.
    if (!quantities::isSame(*quantity, order.Target)) { // else it takes its own along
        const auto planned = modIO::MaterialsOfRecord(order.Id, order.Ref, move.machine);
        // No value means that the planned materials could not be read, which is not the same as an
        // order without materials. The comma shows the message and then returns No.
        if (!planned)
            return VarnekLan::ShowMessage(u"DatabaseAway"_s), Moved::No;
        // Giving up here yields No, not OperatorLeft: this order stays where it is, and the next
        // one is still asked about.
        if (!modGUI_Uti::AskMaterialFields(
                {.stored = *planned,
                 .machDate = order.MachDate,
                 .language = program().person.Lang,
                 .fields = {.force = true, .isPlanned = true}}, // it stays the same order
                materials))
            return Moved::No;
    }
    QString error;
    const int result = modScheOperations::SaveWorkingOrder({.order = order.Id,
                                                            .orderId = order.OrderId,
                                                            .status = order.Status,
                                                            .product = order.Id_Prod,
                                                            .currentMachine = order.Id_Mach(),
                                                            .machine = move.machine,
                                                            .line = move.line,
                                                            .date = order.PlannedDate(),
                                                            .producedFrom = order.Started,
                                                            .quantity = *quantity,
                                                            .orderQuantity = order.Target,
                                                            .inputs = materials.inputs,
                                                            .outputs = materials.outputs},
                                                           error);
    if (result != modScheOperations::Moved) {
        tellResult(order, move, result, error);
        return Moved::No;
    }
    // Only after a successful save, so nobody hears of a move that was refused.
    tellPersons(order, move);
    return Moved::Yes;
}

} // namespace

void frmViewSchedule::reassign() {
    if (!CurrentPerson().HasRole(Pers::MovesOrders)) {
        VarnekLan::ShowMessage(u"NeedRole"_s);
        return;
    }
    const QList<int> rows = m_orders.markedRows();
    if (rows.isEmpty()) {
        VarnekLan::ShowMessage(u"NeedRow"_s);
        return;
    }
    // The questions of a running move let the window go on working, so the command could arrive
    // again in the middle of it.
    if (m_isBusy)
        return;
    const auto common = [&](int column) {
        return modGUI_Uti::CommonColumnValue(m_orders.grid(), column, rows);
    };
    const QString question = text(u"ReschedToProc"_s);
    const auto target = modGUI_Uti::ChooseAreaAndProcess({.area = common(sche::ColLine),
                                                          .areaDescription = common(sche::ColLineDesc),
                                                          .process = common(sche::ColMach),
                                                          .withOrders = true,
                                                          .prompt = question,
                                                          .title = question});
    // A cancelled choice or one without a machine moves nothing. ApplySelection below runs in
    // either case, and after a move it follows the Search in reassignTo.
    if (target && !target->process.isEmpty())
        reassignTo(target->area, target->process);
    ApplySelection();
}

// What decides about a move. Its quantity goes on while it works.
static bool isAsShown(const sche &order, const sche &shown) {
    // A difference in any of these fields ends the whole run in reassignTo. Target belongs to them
    // because the proposed quantity and the choice between part and whole rest on it. A field
    // added here must go into both ties at the same place.
    return std::tie(order.Status, order.MachDate, order.OrderId, order.Id_Prod, order.Target) ==
           std::tie(shown.Status, shown.MachDate, shown.OrderId, shown.Id_Prod, shown.Target);
}

void frmViewSchedule::reassignTo(const QString &line, const QString &machine) {
    const Move move{line, machine, GetNowStamp()};
    bool anyMoved = false;
    {
        // The inner block ends before the list is searched again, so the busy flag, the wait
        // cursor and the ERP message are all gone by then.
        const ScopedValue busy(m_isBusy, true);
        const ui::WaitCursor wait(this);
        cmdAssign->setEnabled(false);
        const bool tellsErp = modInterfaceClient::isSwitchedOn(modInterfaceClient::Schedules);
        if (tellsErp)
            the<frmMessage>().ShowMessage(u"ERP_Sync"_s);
        // Closes the message however the block is left, also through a break in the loop or an
        // exception.
        const auto end = qScopeGuard([&] {
            if (tellsErp)
                the<frmMessage>().MessageClose();
        });
        // Copied before the first question: the list may change while a dialog is open, and row
        // numbers would then point to other orders.
        QList<sche> orders;
        for (const int row : m_orders.markedRows())
            orders << m_orders.order(row);
        for (const sche &shown : std::as_const(orders)) {
            sche order;
            // The record is read again right before its move, since an earlier question may have
            // stood open for long. If it is gone or differs from what the operator saw, the run
            // stops; orders moved before it stay moved.
            if (!order.GetRecordById(shown.Id) || !isAsShown(order, shown)) {
                VarnekLan::ShowMessage(modScheOperations::KeyOfChange());
                break;
            }
            // Already on the target machine: skipped without a question, and the run goes on.
            if (order.Id_Mach() == machine)
                continue;
            const Moved moved = moveOrder(order, move);
            if (moved == Moved::Yes) {
                anyMoved = true;
                // Both places have to hear of it. The record was read before the move, so its
                // MachDate still names the old place; the new one is put together from the target
                // machine and the unchanged planned date.
                orderChanges::tellStation(order.MachDate);
                orderChanges::tellStation(machine + order.PlannedDate());
            }
            if (moved == Moved::OperatorLeft)
                break;
        }
    }
    if (anyMoved) { // the orders are seen where they are now
        // Set before lineChosen, which looks m_machine up in the new machine list and selects it
        // there. If the current line does not have the machine, the first line entry is chosen
        // beforehand.
        m_machine = machine;
        if (!m_machines.contains(machine))
            cmbLine->setListIndex(0);
        lineChosen();
    }
    // Also without a move, because the run may have stopped at an order that had changed.
    Search();
}

// --- What a start does to the machine

std::optional<StoredProduction> frmViewSchedule::ChangeProductForOrder(
    const sche &order, bool resetQuantity, bool tellsErp, const std::function<bool()> &stopOthers,
    const std::function<bool(const QString &stamp, QString &error)> &start) {
    // If the machine cannot be read, nothing is recorded and neither stopOthers nor start is
    // called.
    Mach machine;
    if (!machine.GetRecord(order.Id_Mach()))
        return {};
    std::optional<StoredProduction> made =
        recordNewProduct(machine, order.Id_Prod,
                         {.orderId = order.OrderId,
                          .link = order.Id,
                          .standard = Mtp2::GetId(machine.Id, order.Id_TU, order.Id_Prod, GetNowStamp()),
                          .title = order.Comment,
                          .reference = order.Ref,
                          .isNewProduct = true,
                          .startsOrder = true,
                          .stopOthers = stopOthers,
                          .startOrder = start,
                          .keepsOrder = true,
                          .waitsForCounts = true,
                          .quantityWasReset = resetQuantity,
                          .materialSource = modGUI_Uti::MaterialQuestion::ConfirmedAgain});
    // The state is entered at the stamp of the recorded production, so both begin at the same
    // moment. hasLaunched is passed by reference into made and so reaches the caller with the
    // result.
    if (made)
        InsertTimeUsageStatus(machine.Id, made->stamp, order.Id_TU, tellsErp, made->hasLaunched);
    return made;
}

// The operator chooses the machine's state. Nothing: no choice was made in time.
static QString askTimeUsage(ui::Form *window, const Mach &machine) {
    struct Answer {
        QString timeUsage;
        bool isOpen = true;
    };
    const auto answer = std::make_shared<Answer>(); // the dialog may outlive the wait
    // A choice stores the id and ends the wait; leaving ends it with the text still empty, which
    // InsertTimeUsageStatus takes as no choice.
    const Chooser chooser{.window = window,
                          .take =
                              [answer](const QString &id, int) {
                                  *answer = {id, false};
                              },
                          .leave =
                              [answer](int) {
                                  answer->isOpen = false;
                                  return true;
                              }};
    auto &dialog = the<frmSelect>();
    if (!dialog.ChoicesBuildStatus(chooser, {.machine = machine.Id, .allowConf = machine.AllowConf}))
        return {};
    const int limit = VarnecPDB::PdbGetValue(u"Opti"_s, u"MonCheckStatusEv"_s, u"10000"_s).toInt();
    // The timer counts milliseconds, so the default of 10000 gives 20 seconds. A setting that is
    // not a number becomes 0, and the wait is over at once.
    const QDeadlineTimer end(2 * limit);
    // The answer comes through the callbacks above, so the wait has to let events run. It looks
    // every tenth of a second and also ends when the program quits.
    while (answer->isOpen && !end.hasExpired() && !program().isQuitting)
        VarnekUti::WaitSeconds(0.1, true);
    // Time ran out with the dialog still open, so it is closed here; when the program is quitting
    // it is left alone.
    if (answer->isOpen && !program().isQuitting)
        dialog.unload(ui::ClosedByBox);
    return answer->timeUsage;
}

// Three kinds of timeUsage arrive: "-" asks the operator, empty or "0" keeps the present state,
// and anything else is the state to enter. On each early return hasLaunched stays as the caller
// had it.
void frmViewSchedule::InsertTimeUsageStatus(const QString &id, const QString &stamp, QString timeUsage,
                                            bool tellsErp, bool &hasLaunched) {
    const auto trace = [](const QString &note) { VarnekCom::SendTrace(u"ScheSetTimeUsage"_s, note); };
    Mach machine;
    Tstu current;
    const bool isKnown = current.GetStatusByTime(id, stamp);
    // Worked out before timeUsage is overwritten below, because the time sheet must still learn
    // that the state was only kept.
    const bool keepsState = timeUsage.isEmpty() || timeUsage == u"0";
    if (timeUsage == u"-") {
        trace(u"Select new status"_s);
        if (machine.GetRecord(id))
            timeUsage = askTimeUsage(this, machine);
        if (timeUsage.isEmpty())
            return;
    } else if (keepsState) {
        // A kept state needs no new entry for the machine itself. Only when the ERP is to be told
        // is the state in force entered again at the stamp.
        if (!tellsErp)
            return;
        trace(u"Mantain time usage and integrate"_s);
        timeUsage = isKnown ? current.Id_TU : u"FAI"_s;
    } else {
        trace(u"Current status "_s + current.Id_TU + u" new status "_s + timeUsage);
        // The state already holds at this moment, so a second entry would change nothing. A state
        // picked through "-" does not pass this test and is entered even if it is the same.
        if (isKnown && current.Id_TU == timeUsage)
            return;
    }
    trace(u"Insert status at "_s + stamp);
    // The time sheet knows who may enter the state and what must be said about it.
    auto &sheet = the<frmTimeSheet>();
    // The sheet is set to this machine without being displayed. If that fails, nothing is entered,
    // since the next calls work on whatever the sheet holds.
    if (!sheet.ShowIt(
            {.machine = id, .refresh = true, .returnTo = this, .show = false, .ignoreHistory = true}))
        return;
    // SelectTUAndProceed has no parameter for the moment, so the stamp has to be in place before
    // the call.
    sheet.StrDateTimeToInsert = stamp;
    sheet.SelectTUAndProceed(timeUsage, frmTimeSheet::InsertPeriod,
                             {.showInspections = false, .skipCheckIn = true, .keepsState = keepsState},
                             hasLaunched);
    trace(u"Status change ended"_s);
}
