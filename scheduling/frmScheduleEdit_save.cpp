// Accepts what the order dialog holds, with the route that the order follows.
#include "app/productEntries.h"
#include "core/common/Regional.h"
#include "core/common/capitals.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "data/area/LiMa.h"
#include "data/machine/Tius.h"
#include "data/machine/productStandards.h"
#include "data/order/Scst.h"
#include "data/record/presentStamp.h"
#include "data/record/timeUsageAt.h"
#include "data/recordChanges.h"
#include "platform/regional.h"
#include "scheduling/frmScheduleEdit.h"
#include "scheduling/periodProduction.h"
#include "scheduling/scheduleFields.h"

#include <QScopeGuard>

using namespace Qt::StringLiterals;

namespace {

// List indexes of cmbRoute. From FirstRoute on, the index less FirstRoute is the place in
// m_routes, so index 3 means m_routes[1].
enum RouteChoice { AnyRoute, CustomRoute, FirstRoute };

// Without a date the time counts for nothing, and a text that can't be read as a date gives an
// empty stamp, just like an empty box.
QString stampOf(const ui::TextBox *date, const ui::TextBox *time) {
    const auto moment = localform::toDate((date->text() + u' ' + time->text()).trimmed());
    return date->text().isEmpty() || !moment ? QString() : VarnekUtiCommon::DateToStamp(*moment);
}

// Behind its id.
QString descriptionOf(const ui::ComboBox *combo, const QString &id) {
    // Skips the id and the one character after it: for the id "L1" the text "L1-Hall" gives
    // "Hall".
    return id.isEmpty() ? QString() : combo->text().mid(id.size() + 1);
}

void tellNotUpdated(const QString &what) {
    record::tellRefused(VarnekLan::TranslateText(what).toLower());
}

// The first machine of the area that works or could.
QString freeMachineOf(const QString &line) {
    for (const QString &machine : LiMa::LoadWithin(line)) {
        Tius usage;
        if (usage.GetRecord(modMain::GetMachineTimeUsageAt(machine, modMain::PresentStamp(machine),
                                                           modMain::AnyTimeUsage)) &&
            usage.TUType != Tius::Unscheduled)
            return machine;
    }
    // An empty answer makes stepsToMake leave out a further step.
    return {};
}

// For an area the machine is chosen at each call from the usage of that moment, so the same step
// may get another machine later.
QString machineOf(const Rost &step) {
    return step.Id_Line.isEmpty() ? step.Id_Mach : freeMachineOf(step.Id_Line);
}

// The first one is that of the order itself; of the others those that a machine can make.
QList<Rost> stepsToMake(const QString &route) {
    QList<Rost> steps = Rost::LoadRouteSteps(route);
    // Runs from the back so that a removal doesn't shift the places still to come. It stops before
    // place 0, which stays even when no machine is found for it.
    for (qsizetype i = steps.size() - 1; i > 0; --i) {
        if (machineOf(steps[i]).isEmpty())
            steps.removeAt(i);
    }
    return steps;
}

// Alternatives have one number and share its work; whole pieces stay whole.
double partOf(double target, const QList<Rost> &steps, qsizetype place) {
    // "before" sums the workloads of the alternatives ahead of this one, "all" those of every step
    // with the same number, this one included.
    double before = 0, all = 0;
    for (qsizetype i = 0; i < steps.size(); ++i) {
        if (steps[i].Step != steps[place].Step)
            continue;
        before += i < place ? steps[i].Workload : 0;
        all += steps[i].Workload;
    }
    // A step without alternatives takes the whole target. So does one whose alternatives have no
    // workload, which also keeps a sum of 0 out of the division below.
    const double own = steps[place].Workload;
    if (all <= own)
        return target;
    // Rounds the running total and not the single share, so that the shares always add up to the
    // target. For 10 pieces and three equal alternatives the totals are 3, 7 and 10, and the
    // shares 3, 4 and 3.
    const auto until = [&](double workload) {
        const double part = target * workload / all;
        return target == std::floor(target) ? std::round(part) : part;
    };
    return until(before + own) - until(before);
}

} // namespace

// Whatever stops the planner returns with the dialog still open. The questions about times, code
// and route come before the checks of the order, because a route may still change the machine, the
// times and the target.
void frmScheduleEdit::accept() {
    if (!m_planner || m_mode == View)
        return;
    settleEntries();
    bool explode = false;
    if (!confirmStartAndEnd() || !confirmOrderId() || !ConfirmRoute(explode))
        return;
    const QList<Rost> steps = explode ? stepsToMake(m_route) : QList<Rost>();
    if (explode && steps.isEmpty()) // the server has been lost since they were copied
        return tellNotUpdated(u"TheRoutes"_s);
    // Kept before the box is narrowed to the share of the first step. The shares, the guard and
    // ExplodeRoute all count from this whole target.
    const double target = m_target.in(share());
    const auto whole = qScopeGuard([&] { // whoever is stopped goes on with what was typed
        if (explode)
            m_target.show(target, share(), AllDecimals);
    });
    // The order itself becomes the first step. With a target of 100 and two alternatives of
    // workload 60 and 40 it keeps 60, and ExplodeRoute makes an order of 40. This has to precede
    // the materials, whose basis reads the same box.
    if (explode)
        m_target.show(partOf(target, steps, 0), share(), AllDecimals);
    if (!ValidateOrder())
        return;
    // The basis holds product, quantity and target. If one of them differs from what the materials
    // were last settled for, or nothing was settled yet, they are settled again.
    if (materialsBasis() != m_materialsBasis && !RegenerateInputsOutputs())
        return;
    // Only a route that was really chosen away and still has steps needs dropping; otherwise
    // m_route goes along as it is.
    const bool dropsRoute =
        m_hasOtherRoute && cmbRoute->listIndex() == AnyRoute && !Rost::LoadRouteSteps(m_route).isEmpty();
    const QString route = dropsRoute ? ownerOfNew(m_route, m_belongings.route) : m_route;
    if (!(m_mode == Change ? SaveOrderChanges(route) : insertOrder()))
        return;
    if (dropsRoute) // only now: whoever was stopped before may still choose it again
        Rost::DeleteRoute(route);
    // Has to come before ExplodeRoute, which moves the dialog on to the machines of the later
    // steps.
    tellMissingStandard();
    if (explode)
        ExplodeRoute(target, steps);
    m_planner->ordersEntered();
    CloseDialog();
}

// Nobody could start the order, and only then learn why.
void frmScheduleEdit::tellMissingStandard() const {
    const QString product = txtProduct->text();
    const bool isAsBefore = m_mode == Change && m_machine == m_order.Id_Mach() && product == m_order.Id_Prod;
    // By now the order has been accepted, so this only tells and holds nothing back. An order that
    // keeps its machine and product isn't reported again.
    if (!isAsBefore && !m_machine.isEmpty() && !modMain::MayMake(m_machine, product, plannedStart()))
        VarnekLan::ShowMessage(u"ProductHasNoStandard"_s, product, m_machine);
}

// Asks only when a changed order has got another start or end. Every answer but Yes puts the
// former texts back and stops the saving.
bool frmScheduleEdit::confirmStartAndEnd() {
    if (m_mode != Change || startAndEnd() == m_shownStartAndEnd ||
        VarnekLan::ShowMessage(u"WorkOrderStartOrEndChangeWarn"_s) == VarnekLan::Yes)
        return true;
    int next = 0;
    // The boxes must stand in the same order as the texts that startAndEnd gives, since the texts
    // are put back by place.
    for (ui::TextBox *box : {txtStartedDate, txtStartedTime, txtEndedDate, txtEndedTime})
        box->setText(m_shownStartAndEnd[next++]);
    return false;
}

bool frmScheduleEdit::confirmOrderId() {
    const QString orderId = enteredOrder().order.OrderId;
    if (!isNewOrder() || orderId.isEmpty())
        return true;
    // The table is read only when the planner doesn't know the code, and one row settles it. A
    // used code is no bar: with Yes it is taken all the same.
    const bool isUsed =
        m_planner->CheckIfOrderIdExistsInTable(orderId) ||
        EdbRows(
            {.table = u"Sche"_s, .fields = u"Id"_s, .where = u"OrderId="_s + sqlText(orderId), .limit = 1});
    return !isUsed || VarnekLan::ShowMessage(u"OrderCodeAlreadyExists"_s) == VarnekLan::Yes;
}

PlannedOrder frmScheduleEdit::enteredOrder() const {
    // Starts from m_order, so whatever has no box in the dialog keeps its value.
    PlannedOrder planned{.order = m_order, .texts = {}, .withQuantity = chkUpdQT->isTicked()};
    sche &order = planned.order;
    const QString operation = txtOperation->text().trimmed();
    order.Id = m_id;
    order.MachDate = m_machine + plannedStart();
    // The code AB12 with operation 20 becomes AB12-20. applyStep enters the step number as
    // operation, which tells the orders of an exploded route apart by their steps.
    order.OrderId = inCapitals(txtOrderId->text()) + (operation.isEmpty() ? QString() : u'-' + operation);
    order.Id_Prod = txtProduct->text();
    order.Qt = m_quantity.in(share());
    order.Target = m_target.in(share());
    order.SetupTime = float(m_setupTime.in(unitSeconds()));
    order.CycleT = float(m_cycleTime.in(unitSeconds()));
    order.CycleQ = float(m_cycleQuantity.in(share()));
    order.TeardownTime = float(m_teardownTime.in(unitSeconds()));
    order.DueDate = stampOf(txtDueDateDate, txtDueDateTime);
    // Without a choice the list index is -1, which would turn into 255 as quint8; hence the lower
    // limit of 0, here and for the other lists below.
    order.Status = quint8(std::max(cmbStatus->listIndex(), 0));
    order.Started = stampOf(txtStartedDate, txtStartedTime);
    order.Ended = stampOf(txtEndedDate, txtEndedTime);
    // An untouched comment of a changed order stays as m_order has it, and isn't replaced by what
    // the box shows.
    if (m_mode == New || txtComment->text() != m_shownComment)
        order.Comment = txtComment->text();
    order.Ref = txtRef->text();
    order.Url = txtURL->text();
    // An order with time usage "0" keeps it when none is chosen; in all other cases the choice
    // replaces it, even an empty one.
    if (const QString usage = GetTimeUsageId(false); !usage.isEmpty() || order.Id_TU != u"0")
        order.Id_TU = usage;
    order.WBS = txtWBS->text();
    // Beyond Paused there is no work left to estimate, so the seconds are 0. releaseTo in the
    // planner estimates again when an order comes back from there.
    order.Esti = order.Status <= Scst::Paused ? m_plannedSeconds : 0;
    order.EstiDateTime = m_estimatedEnd;
    order.DisableNotif = chkDisableNotif->isTicked();
    order.Planning = quint8(std::max(cmbPlanning->listIndex(), 0));
    order.Id_Line = m_line;
    order.DueDateCalc = chkDueDateCalc->isTicked();
    order.Recurring = chkRecurring->isTicked();
    order.EstiMethod = quint8(std::max(cmbEstiMethod->listIndex(), 0));
    // Whoever only comments on an order leaves its end, and the persons who are planned until then.
    if (m_mode == Change && estimateBasis() == m_shownEstimateBasis) {
        // Has to follow the assignments above, since it takes back the estimate and the due date
        // they have just set.
        order.Esti = m_order.Esti;
        order.EstiDateTime = m_order.EstiDateTime;
        order.DueDate = m_order.DueDate;
    }
    // The record began as m_order, so a copy would otherwise carry the author, the stamps and the
    // link of its original.
    if (isNewOrder()) {
        order.Id_Author = program().person.Id;
        order.Created = VarnekUtiCommon::GetNowStamp();
        order.Id_Mod.clear();
        order.Modified.clear();
        order.Link.clear();
    }
    planned.texts = {.lineDescription = descriptionOf(cmbLine, m_line),
                     .machineDescription = descriptionOf(cmbMachine, m_machine),
                     .productDescription = lblProduct->caption(),
                     .inPercent = m_inPercent};
    planned.belongings.materialsFor = m_materialsFor;
    return planned;
}

// What the estimated end follows from.
QStringList frmScheduleEdit::estimateBasis() const {
    // Everything is kept as text so that one comparison of lists shows whether anything has
    // changed. What is added here must be something that the estimate depends on, or a mere remark
    // would move the end.
    QStringList basis{m_machine + plannedStart(), txtProduct->text(), GetTimeUsageId(false)};
    basis << startAndEnd();
    for (const ui::CheckBox *box : {chkDueDateCalc, chkRecurring, chkUpdQT})
        basis << QString::number(box->isTicked());
    // A calculated due date is a result and not a cause, so it counts only when it is entered by
    // hand.
    if (!chkDueDateCalc->isTicked())
        basis << txtDueDateDate->text() << txtDueDateTime->text();
    for (const ui::ComboBox *combo : {cmbStatus, cmbEstiMethod})
        basis << QString::number(combo->listIndex());
    for (const auto &[measure, unit] :
         {std::pair(&m_quantity, share()), std::pair(&m_target, share()),
          std::pair(&m_cycleQuantity, share()), std::pair(&m_cycleTime, unitSeconds()),
          std::pair(&m_setupTime, unitSeconds()), std::pair(&m_teardownTime, unitSeconds())})
        basis << QString::number(measure->in(unit));
    return basis;
}

void frmScheduleEdit::forgetWork(sche &order) {
    order.Started.clear();
    order.Ended.clear();
    order.Qt = 0;
    // A status beyond Scheduled falls back to it, while a lower one stays.
    order.Status = std::min<quint8>(order.Status, Scst::Scheduled);
}

// Its start and its end are those of its periods, which must not reach into another order's.
bool frmScheduleEdit::mayHaveWorked(const sche &order) const {
    if (order.Started == m_order.Started && order.Ended == m_order.Ended)
        return true;
    // Its periods are those of the stored order. A former correction may still wait.
    sche stored;
    if (!stored.GetRecordById(m_id))
        requireAnswer();
    // A box that was emptied doesn't count as moved.
    const bool startMoves = !order.Started.isEmpty() && order.Started != stored.Started;
    const bool endMoves = !order.Ended.isEmpty() && order.Ended != stored.Ended;
    const QList<Scst> periods = orderHistory::periodsOf(m_id);
    // A stamp that no period begins with gives periods.size(), which the conditions below rely on.
    const auto placeOf = [&](const QString &stamp) {
        return std::ranges::find(periods, stamp, &Scst::Created) - periods.begin();
    };
    // The start must stay before the next period. If that one begins at the stored end and the end
    // moves too, the new end is the limit: with periods from 8 and 12 and the end moved from 12 to
    // 14, a start at 13 passes and one at 14 doesn't.
    const auto first = placeOf(stored.Started);
    // What follows may move along.
    if (startMoves && first + 1 < periods.size() &&
        order.Started >=
            (endMoves && first + 1 == placeOf(stored.Ended) ? order.Ended : periods[first + 1].Created)) {
        VarnekLan::ShowMessage(u"OrderPeriodOverlap_01"_s);
        return false;
    }
    // Corrections of other orders count although they aren't written yet. An earlier one of this
    // order is left out, because the present one takes its place.
    QList<orderHistory::Correction> others = m_planner->waitingCorrections();
    others.removeIf([&](const orderHistory::Correction &other) { return other.order.Id == m_id; });
    if (const auto other =
            orderHistory::otherAtWork(periods, orderHistory::corrected(periods, {stored, order}), others)) {
        VarnekLan::ShowMessage(u"StartTimeHadOtherOrder"_s, other->orderId);
        return false;
    }
    // Comes last, so that nobody is asked about pieces for a start that is refused anyway. Without
    // a period at the stored start there is nothing to ask.
    return !startMoves || first == periods.size() || mayLosePieces(stored, periods, first, order.Started);
}

bool frmScheduleEdit::insertOrder() {
    PlannedOrder planned = enteredOrder();
    planned.belongings.fields = copiedFields();
    planned.asksForCopied = true;
    return m_planner->InsertNew(planned);
}

bool frmScheduleEdit::SaveOrderChanges(const QString &route) {
    PlannedOrder planned = enteredOrder();
    const sche &order = planned.order;
    if (!mayHaveWorked(order))
        return false;
    // A true answer stops the saving here, the reverse of the other checks.
    if (m_fields.IsFieldsPanelVisible() && m_fields.ValidateFieldValue())
        return false;
    planned.belongings.fields = typedFields();
    // Materials and route are named only when they are kept under another owner than the order;
    // under its own id they are in place already.
    if (m_materials != m_id)
        planned.belongings.materials = m_materials;
    if (route != m_id)
        planned.belongings.route = route;
    m_planner->replaceOrder(planned);
    return true;
}

// --- Route

// False: the planner has stopped.
bool frmScheduleEdit::ConfirmRoute(bool &explode) {
    // True only means that accept may go on, even if no step was applied; whether to explode is
    // told by the parameter alone. An index of -1, without a choice, passes as AnyRoute does.
    const int choice = cmbRoute->listIndex();
    if (!m_hasOtherRoute || choice <= AnyRoute)
        return true;
    bool hasMore = false;
    if (choice == CustomRoute) {
        const qsizetype steps = Rost::LoadRouteSteps(m_route).size();
        if (steps == 0) {
            VarnekLan::ShowMessage(u"OrderHasNoRoute"_s);
            return true;
        }
        // The order of the conditions matters: the first step is applied even when it is the only
        // one, and only then is it asked whether more follow.
        hasMore = CheckRequiredInput() && ApplyFirstRouteStep() && steps > 1;
    } else if (CheckRequiredInput()) {
        if (!CopyRouteToOrder(hasMore))
            return false;
    }
    explode = hasMore && VarnekLan::ShowMessage(u"RouteExplodeOperationsNowConfirm"_s) == VarnekLan::Yes;
    return true;
}

// False only when the planner wants to keep the order's present route. If the copying fails, that
// is told and the order goes on without exploding.
bool frmScheduleEdit::CopyRouteToOrder(bool &copied) {
    const QString route = m_routes.value(cmbRoute->listIndex() - FirstRoute);
    const QString owner = ownerOfNew(m_route, m_belongings.route);
    const bool hasOwn = !Rost::LoadRouteSteps(m_route).isEmpty();
    if (hasOwn && VarnekLan::ShowMessage(u"AlreadyRoute"_s) != VarnekLan::Yes)
        return false;
    const QList<Rous> steps = Rous::LoadRouteSteps(route);
    const auto copy = [&](const Rous &source) {
        Rost step = Rost::from(source);
        // Each copied step needs an id of its own, while Id2 ties it to the owner by whom the
        // route is loaded.
        step.Id = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
        step.Id2 = owner;
        return step.RecordInsert();
    };
    // Deleting and inserting share one transaction, so a step that can't be stored leaves the
    // former route in place.
    const bool isStored = runInTransaction(
        [&] { return Rost::DeleteRoute(owner) && std::all_of(steps.begin(), steps.end(), copy); });
    if (!isStored) {
        tellNotUpdated(u"TheRoutes"_s);
        return true;
    }
    // Only once all steps are stored, since ApplyFirstRouteStep loads them by m_route.
    m_route = owner;
    copied = !steps.isEmpty() && ApplyFirstRouteStep();
    return true;
}

bool frmScheduleEdit::ApplyFirstRouteStep() {
    const QList<Rost> steps = Rost::LoadRouteSteps(m_route);
    if (steps.isEmpty()) {
        VarnekLan::ShowMessage(u"OrderHasNoRoute"_s);
        return false;
    }
    // The product may have been typed without leaving its box; if it was looked up already, this
    // returns at once.
    txtProduct_LostFocus();
    if (!m_isProductKnown)
        return refuseMissing(txtProduct);
    const QString machine = machineOf(steps.first());
    const bool isMade = modMain::UserCanSeeProduct(txtProduct->text(), {.useMachineRelation = true,
                                                                        .timeUsage = u"0"_s,
                                                                        .prodType = modMain::GoodProduct})
                            .isFound;
    QString error;
    // An empty answer means that no standard could be had. The planner is told why, and the step
    // is applied nonetheless.
    if (!isMade && !machine.isEmpty() &&
        modMain::EnsureStandard(machine, u"0"_s, txtProduct->text(), plannedStart(), error).isEmpty())
        VarnekLan::ShowMessage(u"79"_s, error);
    applyStep(steps.first(), machine);
    return true;
}

// The machine first: it brings its own times, which hold where the step has no cycle.
void frmScheduleEdit::applyStep(const Rost &step, const QString &machine) {
    // Where the machine isn't in the present list, its area is chosen first. An area that isn't
    // listed either leaves the line as it is.
    if (!machine.isEmpty() && machine != m_machine) {
        if (!m_machines.contains(machine)) {
            const QString line = step.Id_Line.isEmpty()
                                     ? LiMa::MachineGetLineAndDesc(machine).section(u'-', 0, 0)
                                     : step.Id_Line;
            if (m_lines.contains(line))
                cmbLine->setListIndex(int(m_lines.indexOf(line)));
        }
        selectMachine(machine);
    }
    // Time and quantity are only of use together, so if one is missing the standard supplies both.
    // Setup and teardown come from the step in either case.
    const bool hasCycle = step.CycleT > 0 && step.CycleQ > 0;
    if (hasCycle)
        m_cycleQuantity.show(step.CycleQ, share(), Three);
    else
        ApplyTimeUsageStandard();
    ShowTimes(hasCycle ? step.CycleT : m_cycleTime.in(unitSeconds()), step.SetupTime, step.TeardownTime,
              true);
    txtOperation->setText(QString::number(step.Step));
    txtComment->setText(step.Desc);
    estimateAgain(true);
}

// Each further step becomes an order of its own.
void frmScheduleEdit::ExplodeRoute(double target, const QList<Rost> &steps) {
    // Uses the dialog itself as the form for each further order, so its id is put back at the end
    // and the mode by the scope. The target is put back by the guard in accept.
    const QString first = m_id;
    // Taken while mode, id and boxes still belong to the first order.
    const auto fields = modGUI_Uti::FieldsToCopy(enteredOrder().order, txtProduct->text(), typedFields(),
                                                 modGUI_Uti::CopyOf::Part);
    const ScopedValue newOrders(m_mode, Copy);
    { // whatever the first one has done
        const ScopedValue loading(m_isLoading, true);
        for (ui::TextBox *box : {txtStartedDate, txtStartedTime, txtEndedDate, txtEndedTime})
            box->setText({});
        m_quantity.show(0, 1, AllDecimals);
        cmbStatus->setListIndex(std::min<int>(cmbStatus->listIndex(), Scst::Scheduled));
    }
    // Starts at 1, because the order just saved is the first step.
    for (qsizetype i = 1; i < steps.size(); ++i) {
        const Rost &step = steps[i];
        const double part = partOf(target, steps, i);
        // A share may round to nothing: one piece for two equal alternatives goes to the first,
        // and the second gets no order. With a target of 0 every step still gets one.
        if (part == 0 && target != 0)
            continue;
        m_target.show(part, share(), AllDecimals);
        applyStep(step, machineOf(step));
        // Leaves the loop and not the method, so that m_id is put back. Orders entered before
        // stay.
        if (!ValidateOrder())
            break;
        m_id = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
        PlannedOrder operation = enteredOrder();
        operation.belongings.fields = fields;
        if (!m_planner->InsertNew(operation))
            break;
        tellMissingStandard();
        // The new order gets a route of just its own step, under its own id.
        Rost own = step;
        own.Id = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
        own.Id2 = m_id;
        if (!own.RecordInsert()) {
            tellNotUpdated(u"TheRoutes"_s);
            break;
        }
    }
    m_id = first;
}
