// The list of orders, the issues of the plan, and which of the views is shown.
#include "core/common/Pieces.h"
#include "core/lang/VarnekLan.h"
#include "core/system/RunTimeError.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/grids.h"
#include "data/people/Pers.h"
#include "data/people/session.h"
#include "scheduling/frmSchedule.h"
#include "scheduling/orderStates.h"

using namespace Qt::StringLiterals;
using namespace layout;

// --- Reading

void frmSchedule::ViewRefresh() {
    // An index below 0 counts as baseline 0. The filter is only a wish here: it becomes m_shown in
    // readPlan once the orders have been loaded.
    ScheSet::Filter filter{.machine = m_machine,
                           .line = m_line,
                           .withDrafts = true,
                           .search = txtLocate->text().trimmed(),
                           .withPredecessors = true,
                           .allLines = false,
                           .lines = modGUI_Uti::UserLineIds(),
                           .baseline = std::max(cmbBaseline->listIndex(), 0)};
    orderStates::limit(filter, orderStates::chosen(cmbStatus));
    // After a refusal m_shown still describes the plan on display, so the box goes back to that
    // baseline.
    if (!readPlan(filter))
        cmbBaseline->setListIndex(m_shown.baseline);
}

// False: the former ones stay.
bool frmSchedule::readPlan(const ScheSet::Filter &filter) {
    // A call that arrives while the driver is still loading reads nothing. It reports true,
    // because false makes ViewRefresh set the baseline back.
    if (m_driver.Loading())
        return true;
    const ui::WaitCursor wait(this);
    const ScopedValue changing(m_isChanging, true);
    m_fields.ShowFieldsPanel(false);
    cmdURL->hide();
    // These are row numbers of the list that is about to be filled anew, so they can't outlive it.
    m_selection.first = m_selection.last = -1;
    try {
        sche::GridRows orders;
        // Only this refusal ends in false. Rows and m_shown stay, but the panel of fields is
        // closed by now and the selection is gone. A RunTimeError is told below and ends in true.
        if (!ScheSet::Load(filter, m_orders.sortColumn(), orders)) {
            ShowView(m_view);
            return false;
        }
        m_shown = filter;
        m_orders.fill(withWaiting(orders), filter);
        m_isOutdated = false;
        QStringList issues;
        Gantt::GanttColumnsInitialize(g2aGantt1, mayPlan(), m_unitScale);
        // The first entry and a line that isn't in m_lines leave the description empty. Otherwise
        // the id and one separator are cut off: for the line L1 the entry L1-Paint gives Paint.
        const int line = int(m_lines.indexOf(filter.line));
        m_driver.GanttRefresh(
            {.form = this,
             .chart = g2aGantt1,
             .results = g2aGantt2,
             .line = filter.line,
             .lineDescription = line > 0 ? cmbLine->list(line).mid(filter.line.size() + 1) : QString(),
             .machine = filter.machine,
             .isFiltered = !filter.search.isEmpty(),
             .showsLoad = true,
             .readOnly = !mayPlan()},
            m_orders.rows(), issues);
        // Where nothing is used up, the orders have the room.
        g2aGantt1->showLoad(g2aGantt2->listCount() > 0);
        fillIssues(issues);
    } catch (const RunTimeError &failure) {
        VarnekLan::ShowMessage(u"79"_s, QString::fromUtf8(failure.what()));
    }
    m_selection.BolCtrlDown = m_selection.BolShiftDown = false;
    showPending();
    ShowView(m_view);
    // The old row number means nothing in the new list, so the search starts at the top once.
    m_locatesFromTop = true;
    LocateNext();
    return true;
}

// Orders whose changes still wait stay as the planner has them, and in their places.
sche::GridRows frmSchedule::withWaiting(const sche::GridRows &stored) const {
    sche::GridRows orders;
    const auto add = [&](const sche::Row &row) {
        // Rows and keys grow together, one key for each row, under the column that sorts at
        // present.
        orders.rows << row;
        orders.keys << row.keyIn(m_orders.sortColumn());
    };
    QSet<QString> known;
    for (const sche::Row &row : stored.rows) {
        // m_orders still holds the former list, as readPlan fills it only with the result of this
        // method. Without a pending change, or when the former list didn't have the order, the
        // result is -1 and the stored row is taken.
        const int waiting = m_pending.order(row.order.Id) ? m_orders.rowOf(row.order.Id) : -1;
        if (!m_pending.isDeleted(row.order.Id))
            add(waiting < 0 ? row : m_orders.at(waiting));
        // Deleted ones are noted too, otherwise the loop below could bring them back from the
        // former list.
        known.insert(row.order.Id);
    }
    // Pending orders that the loaded set doesn't have, such as new ones, would vanish from the
    // view on each refresh. They are added after the others.
    for (const sche::Row &row : m_orders.rows()) {
        if (m_pending.order(row.order.Id) && !known.contains(row.order.Id))
            add(row);
    }
    return orders;
}

void frmSchedule::sortBy(int column) {
    // The orders are read again for the new column, so pending changes are settled first. If that
    // fails, the old column stays.
    if (column == m_orders.sortColumn() || !ApplyPendingChanges(DropsDeclined))
        return;
    m_orders.setSortColumn(column);
    m_orders.showColumns();
    if (!m_orders.rows().isEmpty())
        readOrdersAgain();
}

// --- Issues: only orders that have one

void frmSchedule::fillIssues(const QStringList &issues) {
    // The entry n of issues belongs to row n of m_orders, so the list must not change between
    // GanttRefresh and here. With an empty text, "late" and another empty text, only row 1 gets a
    // line.
    QStringList rows;
    for (int row = 0; row < int(issues.size()); ++row) {
        if (!issues[row].isEmpty())
            rows << m_orders.order(row).Id + u'\t' + m_orders.order(row).OrderId + u'\t' + issues[row];
    }
    // Row 0 is the heading and stays. That is why the methods below treat a row below 1 as no
    // issue.
    mshScheIssues->setRows(1);
    mshScheIssues->addItems(rows);
    VarnekUti::AutoFitGridColumns(mshScheIssues, {0}, 2);
}

void frmSchedule::showIssue(const QString &order, const QString &orderId, const QString &issue) {
    // Searches upwards and ends at 0, the heading, if the order has no issue yet.
    int row = mshScheIssues->rows() - 1;
    while (row > 0 && mshScheIssues->cellText(row, 0) != order)
        --row;
    if (row > 0)
        mshScheIssues->removeItem(row);
    // A changed issue returns to the row it had. With an empty text the old line is just removed,
    // which is how removeOrder uses this.
    if (!issue.isEmpty())
        mshScheIssues->addItem(order + u'\t' + orderId + u'\t' + issue, row > 0 ? row : -1);
}

void frmSchedule::issuePressed() {
    const int row = mshScheIssues->row();
    if (row < 1)
        return;
    const QString order = mshScheIssues->cellText(row, 0);
    ShowView(m_mainView);
    // The order may have left the list since the issues were filled. Then only the view changes.
    if (const int found = m_orders.rowOf(order); found >= 0)
        selectOrder(found);
}

// --- Selecting

modGUI_Uti::ScheduleClick frmSchedule::clickOfList() const {
    return {.locateInIssues = true, .selectInGantt = true, .multiSelect = chkMultiselect->isTicked()};
}

void frmSchedule::rowClicked() {
    if (m_orders.grid()->row() < 0)
        return;
    const ui::WaitCursor wait(this);
    const ScopedValue selecting(m_isSelecting, true);
    modGUI_Uti::ScheduleGridClick(m_selection, clickOfList());
}

void frmSchedule::selectOrder(int row) {
    const ScopedValue selecting(m_isSelecting, true);
    modGUI_Uti::ScheduleClick click = clickOfList();
    click.leaveSelected = true;
    // The grid gets its row first, since ScheduleGridClick is handed none.
    m_orders.grid()->setRow(row);
    modGUI_Uti::ScheduleGridClick(m_selection, click);
    m_driver.SelectItemById_Sche(g2aGantt1, m_orders.order(row).Id, true, true);
}

// The next order that has the text; after the last one the first.
bool frmSchedule::LocateNext() {
    const QString wanted = txtLocate->text().trimmed();
    const int rows = m_orders.grid()->rows();
    if (wanted.isEmpty() || rows == 0)
        return false;
    // With 5 rows and row 3 current, first is 4 and the rows 4, 0, 1, 2, 3 are tried, the current
    // one last. After row 4, first is 5 and the remainder makes it 0. Without a current row, -1
    // also gives 0.
    const int first = std::exchange(m_locatesFromTop, false) ? 0 : m_orders.grid()->row() + 1;
    for (int step = 0; step < rows; ++step) {
        const int row = (first + step) % rows;
        const sche &order = m_orders.order(row);
        for (const QString &text : {order.Ref, order.Comment, order.OrderId}) {
            if (Pieces::StrIncludesWords(text, false, {wanted})) {
                selectOrder(row);
                return true;
            }
        }
    }
    // Nothing found: the row becomes -1, so that the next search begins at the top.
    modGUI_Uti::ClearGanttSelection(m_selection, true);
    m_orders.grid()->setRow(-1);
    cmdURL->hide();
    return false;
}

// --- Views

void frmSchedule::ShowView(View view) {
    m_view = view;
    // Issues and tree are only visited. m_mainView remembers whether list or chart comes back
    // after them, and issuePressed returns there.
    if (view == OrdersView || view == ChartView)
        m_mainView = view;
    m_orders.setVisible(view == OrdersView);
    g2aGantt1->setVisible(view == ChartView);
    g2aGantt2->setVisible(view == ChartView && g2aGantt2->listCount() > 0);
    mshScheIssues->setVisible(view == IssuesView);
    treMain->setVisible(view == TreeView);
    // The button bears the icon of the view it would lead to, not of the present one.
    cmdViewType(1)->setIcon(m_mainView == ChartView ? IC_Table : IC_Gantt);
    cmdRequirements->setIcon(view == IssuesView ? IC_Back : IC_Sche_Issues);
    // Reads m_view, so it has to come after the assignment above.
    showCommands();
    if (view == TreeView)
        fillTree();
    if (view != ChartView)
        return;
    try {
        m_driver.CalendarUpdate(g2aGantt1);
    } catch (const RunTimeError &failure) {
        VarnekLan::ShowMessage(u"79"_s, QString::fromUtf8(failure.what()));
    }
}

// A stored baseline is only there to be seen.
void frmSchedule::showCommands() {
    const bool hasOrders = m_orders.grid()->rows() > 0;
    const bool showsOrders = m_view == OrdersView || m_view == ChartView;
    for (TarskButton *button : {cmdModify, cmdDelete, cmdPrioritize, cmdReschedule, cmdRelease})
        button->setEnabled(mayPlan() && hasOrders && showsOrders);
    for (TarskButton *button : cmdUpdateOrder)
        button->setEnabled(mayPlan() && hasOrders && m_view == OrdersView);
    cmdInsert->setEnabled(mayPlan());
    cmdImport->setEnabled(mayPlan());
    cmdInOut->setEnabled(hasOrders && showsOrders);
    for (ui::Widget *control : std::initializer_list<ui::Widget *>{txtLocate, cmdLocate, chkMultiselect,
                                                                   cmdInsert, cmdModify, cmdDelete})
        control->setVisible(!m_isEnlarged);
    cmdGraphExpand->setIcon(m_isEnlarged ? IC_Minimize : IC_Maximize);
}

// The row of entries gives its room to the plan, whose lower edge stays.
void frmSchedule::enlarge(bool on) {
    // Arranges only when the state really changes.
    if (std::exchange(m_isEnlarged, on) == on)
        return;
    constexpr double entry = 68, tools = 72;
    const Item list = layers({
        placedOrderList(m_orders),
        placed(g2aGantt1),
        placed(mshScheIssues),
        placed(treMain),
    });
    // Without the space of 44 and the gap of 12 the list begins 56 higher. The tools below keep
    // their 72 in both cases, which holds the lower edge.
    const Item left = on ? list : column({space(44), list}).spacing(12);
    arrange(column({space(entry), row({left, space(commandsWidth)}).spacing(16), space(tools)}).spacing(12));
    showCommands();
}
