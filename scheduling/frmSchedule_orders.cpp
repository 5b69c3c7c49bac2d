// Orders that the planner makes, changes and deletes: what list, chart and pending changes know of them.
#include "core/lang/VarnekLan.h"
#include "core/lang/confirmDeletion.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/grids.h"
#include "data/fields/newFieldValues.h"
#include "data/machine/productStandards.h"
#include "data/order/Prod.h"
#include "data/order/Scst.h"
#include "data/order/orderEstimates.h"
#include "data/people/Pers.h"
#include "data/people/rights.h"
#include "data/recordChanges.h"
#include "scheduling/frmSchedule.h"
#include "scheduling/frmScheduleEdit.h"
#include "scheduling/scheduleFields.h"

using namespace Qt::StringLiterals;

// --- Rows

// Others change only what they have drafted themselves.
bool frmSchedule::isLocked(const sche &order) const {
    // Without the right to plan everything is locked. With it, the role for the order's line opens
    // the order, whoever made it. Without that role it must be both a draft and the person's own:
    // a colleague's draft stays locked, and so does one's own order once it is no longer a draft.
    return !mayPlan() || (!modMain::UserHasLineRole(Pers::SchedulesAreas, order.Id_Line) &&
                          (order.Status != Scst::Draft || order.Id_Author != program().person.Id));
}

// A new order, or a changed one in place of its row. That stays where it is unless the list is sorted by the
// change.
void frmSchedule::insertRow(const PlannedOrder &planned, int replaced) {
    const ScopedValue changing(m_isChanging, true);
    g2aGantt1->forgetSteps();
    const sche &order = planned.order;
    sche::Row row{.order = order, .texts = planned.texts};
    // The destructor of Importing finds the rows to sort in by this mark.
    row.texts.mark = u"Y"_s;
    row.texts.endFromNow = modScheOperations::EndsFromNow({order}).value(order.Id);
    const int sorted = m_orders.sortColumn();
    // Compares the keys while the old row is still there. If they are equal, its number remains
    // right after the removal: row 4 is taken out and the new one goes in at 4.
    const bool staysInPlace = replaced >= 0 && m_orders.at(replaced).keyIn(sorted) == row.keyIn(sorted);
    // The old row goes before a new place is looked for, otherwise it would be counted among the
    // rows the order is placed between.
    if (replaced >= 0)
        m_orders.remove(replaced);
    const int place = staysInPlace
                          ? replaced
                          : modGUI_Uti::ScheduleGridInsertRow(!m_pending.isNew(order.Id), m_orders.rows(),
                                                              row, sorted, m_isImporting);
    if (place < 0)
        return;
    m_orders.insert(row, place);

    int task = g2aGantt1->findRow(order.Id);
    const int area = chartAreaOf(order, planned.texts.lineDescription);
    // 0 means that the chart has no row for the order. The id set as row data below is what later
    // calls of findRow look for.
    if (task == 0) {
        task = g2aGantt1->addRow(order.Id_Mach(), area);
        g2aGantt1->setRowData(task, order.Id);
        g2aGantt1->addBar(task, ui::GanttChart::TaskBar);
        g2aGantt1->setBarValue(task, ui::GanttChart::BarMovable, true);
        g2aGantt1->setBarValue(task, ui::GanttChart::BarResizable, true);
    } else if (g2aGantt1->parentRow(task) != area) {
        g2aGantt1->setParentRow(task, area);
    }
    g2aGantt1->coverBar(area, task);
    showBesideTheList(row);
    // During an import the steps below would run for each order. The columns are fitted once by
    // the destructor of Importing.
    if (m_isImporting) // many follow
        return;
    // The part before the first hyphen of the second chart's text, M3 from M3-Steel, tells whose
    // need is shown.
    m_driver.ShowNeedOf(g2aGantt1, task, order, g2aGantt2->text().section(u'-', 0, 0));
    m_orders.fitColumns();
    selectOrder(place);
}

int frmSchedule::chartAreaOf(const sche &order, const QString &description) {
    QHash<QString, int> known;
    const int area = g2aGantt1->findRow(order.Id_Line);
    // Adds the area when the chart doesn't show it yet, so the caller can count on a row to put
    // the order under.
    return area ? area : Gantt::InsertArea(g2aGantt1, 0, order.Id_Line, description, true, known);
}

// What list, chart and issues show of an order that keeps its place.
void frmSchedule::showRow(int row, const sche &order) {
    const ScopedValue changing(m_isChanging, true);
    // Starts from the texts of the present row. Those of machine, product and line are looked up
    // again only if their id has changed, which spares queries while bars are moved.
    sche::Row shown{.order = order, .texts = m_orders.at(row).texts};
    shown.texts.mark = u"Y"_s;
    if (order.Id_Mach() != m_orders.order(row).Id_Mach())
        shown.texts.machineDescription =
            VarnecPDB::LookupFieldValue(u"Mach"_s, u"Id="_s + order.Id_Mach(), u"Desc"_s);
    if (Prod product; order.Id_Prod != m_orders.order(row).Id_Prod && product.GetRecord(order.Id_Prod))
        shown.texts.productDescription = product.DescByLang(program().person.Lang);
    const bool hasOtherLine = order.Id_Line != m_orders.order(row).Id_Line;
    if (hasOtherLine)
        shown.texts.lineDescription =
            VarnecPDB::LookupFieldValue(u"Line"_s, u"Id="_s + order.Id_Line, u"Desc"_s);
    shown.texts.endFromNow = modScheOperations::EndsFromNow({order}).value(order.Id);
    // Has to come after the comparisons above, as they need the former order in the list.
    m_orders.replace(row, shown);
    // The row in the chart moves only when the line has changed. An order without a row there
    // gives 0 and is left out.
    if (const int task = hasOtherLine ? g2aGantt1->findRow(order.Id) : 0)
        g2aGantt1->setParentRow(task, chartAreaOf(order, shown.texts.lineDescription));
    showBesideTheList(shown);
}

void frmSchedule::showBesideTheList(const sche::Row &shown) {
    const sche &order = shown.order;
    if (const int task = g2aGantt1->findRow(order.Id))
        Gantt::ShowOrder(g2aGantt1, task, shown);
    // An empty text takes the order's former issue off the list, so an issue that has been solved
    // disappears by itself.
    showIssue(order.Id, order.OrderId, Gantt::GanttIssueRefresh(shown));
}

// Where persons belong to the machine, the plan is the promise.
void frmSchedule::promiseEnd(sche &order) {
    const Pers &person = CurrentPerson();
    // Without an estimated end the due date stays, so it is never overwritten with nothing.
    if (!order.EstiDateTime.isEmpty() && person.Id_Proc_Associated(order.Id_Mach(), person.Id_Proc))
        order.DueDate = order.EstiDateTime;
}

void frmSchedule::planAt(sche &order, const QString &start, const QString &end) {
    if (order.TakenSince() == order.PlannedDate()) { // else its bar shows when it really began
        order.setPlannedDate(start);
        // PlannedEnd is given the order with its new start, so the start must be set before.
        if (order.DueDateCalc != 0)
            order.DueDate = modScheOperations::PlannedEnd(order);
    }
    order.EstiDateTime = end;
    // Comes last because it reads the new EstiDateTime. Where it applies, it also replaces the due
    // date calculated above.
    promiseEnd(order);
}

// The way for a single change to an order in the list: the change works on a copy, m_pending gets
// the states before and after, and the row is shown anew. False after telling why: the order isn't
// in the list, or it is locked for the person.
bool frmSchedule::changeRow(const QString &id, const std::function<void(sche &order)> &change) {
    const int row = m_orders.rowOf(id);
    if (row < 0) {
        VarnekLan::ShowMessage(u"UpdateTableRequired"_s);
        return false;
    }
    if (IsRowLockedForUser(row)) {
        modMain::TellNotOwner(m_orders.order(row).Id_Author);
        return false;
    }
    // A copy, since showRow replaces the row it comes from.
    const sche shown = m_orders.order(row);
    sche order = shown;
    change(order);
    m_pending.changeOrder(shown, order);
    if (!m_isChanging) // else somebody moves its bar
        g2aGantt1->forgetSteps();
    showRow(row, order);
    showPending();
    return true;
}

void frmSchedule::focusPlan() {
    (m_view == ChartView ? static_cast<ui::Widget *>(g2aGantt1) : m_orders.grid())->setFocus();
}

void frmSchedule::showPending() {
    // Importing calls this again from its destructor, after it has cleared the flag.
    if (m_isImporting) // when it ends
        return;
    // A key would change the area next. The progress window may still have the focus itself.
    if (m_pending.isEmpty() && activeControl() == cmdApply)
        focusPlan();
    cmdApply->setEnabled(!m_pending.isEmpty());
    // With nothing to lose it is just the way out.
    cmdCancel->setTag(m_pending.isEmpty() ? u"cmdClose"_s : u"cmdCancel"_s);
    cmdCancel->setCaption(VarnekLan::TranslateText(cmdCancel->tag()));
    showCommands();
}

// --- Orders from the dialog

void frmSchedule::openOrder(bool isNew) {
    // A new order takes the current row as its model, if there is one. Everything else needs
    // exactly one marked row.
    const int row = isNew ? m_orders.grid()->row() : m_orders.singleMarkedRow();
    const bool hasRow = row >= 0 && row < m_orders.grid()->rows();
    if (!hasRow && !isNew) {
        // No row marked and too many marked get different messages.
        VarnekLan::ShowMessage(m_orders.markedRows().isEmpty() ? u"SelectInGrid"_s : u"NeedRowOnly1"_s);
        return;
    }
    const sche order = hasRow ? m_orders.order(row) : sche();
    // The lock is only asked for when the order isn't new. The check above has made sure of a
    // valid row by then.
    const auto mode = isNew ? (hasRow ? frmScheduleEdit::Copy : frmScheduleEdit::New)
                            : (IsRowLockedForUser(row) ? frmScheduleEdit::View : frmScheduleEdit::Change);
    the<frmScheduleEdit>().ShowIt({.mode = mode,
                                   .order = order,
                                   .line = hasRow ? order.Id_Line : m_line,
                                   .machine = hasRow ? order.Id_Mach() : m_machine,
                                   .returnTo = this,
                                   .planner = this,
                                   .belongings = m_pending.belongingsOf(order.Id)});
}

// Knows just the rows of the list. A number used by an order outside the present filter isn't
// found.
bool frmSchedule::CheckIfOrderIdExistsInTable(const QString &orderId) const {
    const QList<sche::Row> &rows = m_orders.rows();
    return std::any_of(rows.begin(), rows.end(),
                       [&](const sche::Row &row) { return row.order.OrderId == orderId; });
}

static modFieldsGen::NewValuesRequest newFieldsOf(const sche &order) {
    modFieldsGen::NewValuesRequest request{modGUI_Uti::FieldsOf(order)};
    request.machDate = order.MachDate;
    request.isPlanned = true;
    return request;
}

std::optional<modFieldsGen::EnteredValues> frmSchedule::askFields(const PlannedOrder &planned,
                                                                  const QString &subject) {
    const modFields::KeepFieldSet others;
    modFieldsGen::NewValuesRequest request = newFieldsOf(planned.order);
    request.subject = subject;
    request.isConfirmed = !planned.asksForCopied;
    // The values of the order that was copied go along as proposals for the question.
    for (const auto &[variable, values] : planned.belongings.fields.asKeyValueRange())
        request.copied.append({{}, variable, values});
    modFieldsGen::EnteredValues entered;
    return modFieldsGen::AskFields(request, entered) ? std::optional(entered) : std::nullopt;
}

bool frmSchedule::InsertNew(const PlannedOrder &planned) {
    const sche &order = planned.order;
    // A missing standard is told but doesn't keep the order from being made. Orders without a
    // machine skip this.
    if (QString error;
        program().options->GenAutoMTP != 0 && !order.Id_Mach().isEmpty() &&
        modMain::EnsureStandard(order.Id_Mach(), u"0"_s, order.Id_Prod, order.PlannedDate(), error).isEmpty())
        VarnekLan::ShowMessage(u"79"_s, error);
    // A route or a file makes several orders.
    const QString subject = VarnekLan::TranslateText(u"OrderId"_s) + u' ' + order.OrderId;
    // An import asks once and hands the answers over with each order. Otherwise the question names
    // the order it is about.
    const auto entered = planned.fields ? planned.fields : askFields(planned, subject);
    if (!entered)
        return false;
    {
        const modFields::KeepFieldSet others;
        // The field values go first. If they are refused, the order has not reached m_pending, so
        // neither list nor chart shows it.
        if (!modFieldsGen::InsertFieldValues(newFieldsOf(order), *entered)) {
            record::tellRefused(VarnekLan::TranslateText(u"cmdFields"_s).toLower());
            return false;
        }
    }
    m_pending.addOrder(order, planned.withQuantity, planned.belongings.materialsFor);
    PlannedOrder shown = planned;
    // Shows the order as m_pending holds it now, not as it was handed over.
    shown.order = *m_pending.order(order.Id);
    insertRow(shown);
    return true;
}

void frmSchedule::replaceOrder(const PlannedOrder &planned) {
    const int row = m_orders.rowOf(planned.order.Id);
    if (row < 0)
        return;
    // Has to come before insertRow, because the state before the change is read from the row that
    // gets replaced.
    m_pending.changeOrder(m_orders.order(row), planned.order, planned.withQuantity, planned.belongings);
    PlannedOrder shown = planned;
    // The links are carried over from the old row, since insertRow builds the new one from these
    // texts alone.
    shown.texts.predecessors = m_orders.at(row).texts.predecessors;
    shown.texts.linkTypes = m_orders.at(row).texts.linkTypes;
    insertRow(shown, row);
}

void frmSchedule::ordersEntered() {
    focusPlan(); // a second Enter would open the dialog again
    bindFields();
    showPending();
}

// It may also be one that the list does not show.
void frmSchedule::removeOrder(const QString &order) {
    const ScopedValue changing(m_isChanging, true);
    g2aGantt1->forgetSteps();
    const int row = m_orders.rowOf(order);
    // Reads the status from the list, so it comes before the row is removed.
    m_pending.deleteOrder(order, m_orders.order(row).Status >= Scst::Working);
    if (row >= 0)
        m_orders.remove(row);
    if (const int task = g2aGantt1->findRow(order))
        g2aGantt1->removeRow(task);
    showIssue(order, {}, {});
    // Orders that waited for this one must not keep a link to something that is gone.
    for (const QString &successor : m_orders.successorsOf(order))
        forgetLink(successor, order);
}

void frmSchedule::deleteSelected() {
    const QList<int> rows = m_orders.markedRows();
    if (rows.isEmpty()) {
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
        return;
    }
    QStringList names;
    // The names are gathered before the question and include locked orders, which are sorted out
    // only in the loop below.
    for (const int row : rows)
        names << m_orders.order(row).OrderId + u", "_s + m_orders.order(row).Id_Prod;
    if (!VarnekLan::ConfirmsDeletion(names))
        return;
    const ScopedValue changing(m_isChanging, true);
    // From the last to the first, so that a removal doesn't shift the rows still to come. Of 2, 5
    // and 7, row 7 goes first and 5 and 2 keep their numbers.
    for (auto row = rows.rbegin(); row != rows.rend(); ++row) {
        if (IsRowLockedForUser(*row)) {
            modMain::TellNotOwner(m_orders.order(*row).Id_Author);
            // A locked order is told and left, the others are still deleted.
            continue;
        }
        // A copy of the id, because removeOrder takes a reference and removes the row that the
        // original belongs to, yet needs the id afterwards for chart, issues and links.
        removeOrder(QString(m_orders.order(*row).Id));
    }
    m_orders.grid()->setRow(-1);
    m_fields.ShowFieldsPanel(false);
    showPending();
}
