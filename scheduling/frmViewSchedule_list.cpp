// The list of orders, which of them are selected, and what can be done with those.
#include "core/lang/VarnekLan.h"
#include "core/system/RunTimeError.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/checkedRows.h"
#include "data/machine/Mach.h"
#include "data/people/Pers.h"
#include "data/people/rights.h"
#include "data/people/session.h"
#include "scheduling/frmViewSchedule.h"
#include "scheduling/orderStates.h"

using namespace Qt::StringLiterals;

// --- Reading

bool frmViewSchedule::Search() {
    if (!ValidateDateBoxes(OfSearch))
        return false;
    // While the driver is still loading, this raises LoadAbort, and ViewRefresh then only marks
    // the list as out of date. With no load under way it clears the flag. True therefore means
    // that the dates were valid, not that new rows are there.
    m_driver.LoadAbort = m_driver.Loading();
    ViewRefresh();
    return true;
}

// An empty end date leaves the range open, with an empty .to. ViewRefresh keeps the result as
// m_listed; a choice added here shows up as out of date only if showControls sets it in its copy
// too.
ScheSet::Filter frmViewSchedule::filter() const {
    ScheSet::Filter filter{.machine = m_machine,
                           .line = m_line,
                           .from = WindowStartStamp(),
                           .to = txtDateTo->text().isEmpty() ? QString() : WindowEndStamp(),
                           .search = txtFilter->text().trimmed(),
                           .linked = m_linked,
                           .withPredecessors = true,
                           .allLines = false,
                           .lines = modGUI_Uti::UserLineIds()};
    orderStates::limit(filter, orderStates::chosen(cmbStatus));
    return filter;
}

void frmViewSchedule::ViewRefresh() {
    if (m_periods) // the list is not to be seen then
        return;
    if (m_isRefreshing || m_driver.Loading()) { // closed and opened again meanwhile
        m_isOutOfDate = true;
        return;
    }
    // Keeps a second read from starting inside this one and chartSelected from answering while the
    // chart is rebuilt. It is set back on leaving, whichever way that happens.
    const ScopedValue refreshing(m_isRefreshing, true);
    const ui::WaitCursor wait(this);
    // Noted as order Ids before fill replaces the rows, because row numbers may mean other orders
    // afterwards.
    const QStringList marked = m_orders.markedOrders();
    const QString current = m_orders.order(m_orders.grid()->row()).Id;
    // Tells tellFailure how far the read had got. The numbers are labels and don't rise steadily:
    // 380 comes before 260.
    int step = 30;
    try {
        followShift();
        m_fields.ShowFieldsPanel(false);
        // Cleared before the read and not after it: a call that comes in meanwhile sets
        // m_isOutOfDate again, and that must survive.
        m_isOutOfDate = m_hasOtherQuantities = false;
        step = 130;
        const ScheSet::Filter chosen = filter();
        sche::GridRows orders;
        if (ScheSet::Load(chosen, m_orders.sortColumn(), orders)) {
            step = 140;
            // The filter that these rows answer to. Calling filter() again here could give another
            // one if a control had changed during the load.
            m_listed = chosen;
            m_orders.fill(orders, chosen);
            // Set even while the chart is hidden; fillChart takes the mark away when it really
            // draws.
            m_isChartOld = true;
            step = 380;
            fillChart();
            step = 260;
            selectAgain(marked, current);
        } else { // who sees no order may think that there is none
            m_isOutOfDate = true;
        }
    } catch (const RunTimeError &failure) {
        m_isOutOfDate = true;
        tellFailure(failure, "ViewRefresh", step);
    }
    showControls();
    m_selection.BolCtrlDown = m_selection.BolShiftDown = false;
}

// Who comes back from an order's production or materials has often corrected them.
void frmViewSchedule::readNewQuantities() {
    // The exchange stands last on purpose: while the form is hidden or busy it isn't reached, so
    // the mark waits for a later call.
    if (!visible() || m_isBusy || !std::exchange(m_hasOtherQuantities, false))
        return;
    // With the periods open the list isn't read now; closePeriods does it when it finds
    // haveChanged.
    if (m_periods)
        m_periods->haveChanged = true;
    else
        ViewRefresh();
}

// Only while somebody looks at it: it takes much longer than the list.
void frmViewSchedule::fillChart() {
    // A hidden chart leaves m_isChartOld set, so switching to it later still fills it. A second
    // call with nothing new ends here.
    if (!m_showsChart || !std::exchange(m_isChartOld, false))
        return;
    Gantt::GanttColumnsInitialize(g2aGantt1, false, m_unitScale);
    // Entry 0 and no entry give no description. Otherwise the text after the line's id and one
    // separator is taken: with m_line "L2", "L2 Packing" gives "Packing".
    const int line = cmbLine->listIndex();
    QStringList issues;
    m_driver.GanttRefresh(
        {.form = this,
         .chart = g2aGantt1,
         .results = g2aGantt2,
         .line = m_line,
         .lineDescription = line > 0 ? cmbLine->list(line).mid(m_line.size() + 1) : QString(),
         .machine = m_machine,
         .isFiltered = !txtFilter->text().trimmed().isEmpty(),
         .showsLoad = chkHistogram->isTicked(),
         .readOnly = true},
        m_orders.rows(), issues);
    // Where nothing is used up, the orders have the room.
    g2aGantt1->showLoad(chkHistogram->isTicked() && g2aGantt2->listCount() > 0);
    // The new chart takes its selection from the marks in the list.
    for (const QString &order : m_orders.markedOrders())
        m_driver.SelectItemById_Sche(g2aGantt1, order, true, true);
}

// The orders that were selected before the list was read, as far as it still has them.
void frmViewSchedule::selectAgain(const QStringList &orders, const QString &current) {
    // Selecting in the chart below would otherwise come back through chartSelected.
    const ScopedValue selecting(m_isSelecting, true);
    ui::DrawGrid *grid = m_orders.grid();
    QList<int> rows;
    // Stops as soon as as many rows are found as orders were marked.
    for (int row = 0; row < grid->rows() && rows.size() < orders.size(); ++row) {
        if (orders.contains(m_orders.order(row).Id))
            rows << row;
    }
    // None of the orders is listed any more, so the current row and the commands go as well.
    if (rows.isEmpty()) {
        grid->setRow(-1);
        SelectionCeased();
        return;
    }
    // The row that was current stays so if it is among those found, otherwise the first one takes
    // its place. With rows 2, 5 and 7 found and the current order in 5, the loop marks 2 and 7,
    // and the click made below adds 5.
    const int followed = rows.contains(m_orders.rowOf(current)) ? m_orders.rowOf(current) : rows.first();
    for (const int row : std::as_const(rows)) {
        if (row == followed)
            continue;
        grid->setCellText(row, OrderList::markColumn, u"1"_s);
        m_driver.SelectItemById_Sche(g2aGantt1, m_orders.order(row).Id, true, false);
    }
    modGUI_Uti::ScheduleClick click = clickOfList();
    click.leaveSelected = true;
    click.behaveLikeCtrl = rows.size() > 1;
    grid->setRow(followed);
    modGUI_Uti::ScheduleGridClick(m_selection, click);
    grid->setTopRow(followed);
    // Ended by hand before the guard does it, because ApplySelection returns at once while this is
    // set.
    m_isSelecting = false;
    ApplySelection();
}

void frmViewSchedule::sortBy(int column) {
    // The dates are checked before the sort column changes: ViewRefresh reads with them, and a
    // refusal must leave the headings matching the rows.
    if (column == m_orders.sortColumn() || CurrentPerson().OrderScheFields == 0 ||
        !ValidateDateBoxes(OfSearch))
        return;
    m_orders.setSortColumn(column);
    m_orders.showColumns();
    ViewRefresh();
}

// --- Selecting

modGUI_Uti::ScheduleClick frmViewSchedule::clickOfList() const {
    return {.selectInGantt = true, .multiSelect = chkMultiselect->isTicked()};
}

// The inner block ends the guard before ApplySelection, which would do nothing under it. Selecting
// in the chart from here mustn't start chartSelected.
void frmViewSchedule::rowClicked() {
    if (m_orders.grid()->row() < 0)
        return;
    {
        const ui::WaitCursor wait(this);
        const ScopedValue selecting(m_isSelecting, true);
        modGUI_Uti::ScheduleGridClick(m_selection, clickOfList());
    }
    ApplySelection();
}

void frmViewSchedule::chartSelected() {
    // Selections made by the program arrive here like those of a user; only the latter may change
    // the list.
    if (m_isSelecting || m_isRefreshing || m_driver.BolPreventLoops || m_driver.Loading())
        return;
    {
        const ScopedValue selecting(m_isSelecting, true);
        modGUI_Uti::SelectGridFromGantt(m_selection, clickOfList());
    }
    ApplySelection();
}

void frmViewSchedule::moveSelection(int step) {
    ui::DrawGrid *grid = m_orders.grid();
    // Without a current row, a step of -1 starts at the last row and +1 at the first, since -1 + 1
    // is 0. Steps beyond either end are ignored: with 5 rows, 4 + 1 does nothing.
    const int row = grid->row() < 0 && step < 0 ? grid->rows() - 1 : grid->row() + step;
    if (row < 0 || row >= grid->rows())
        return;
    grid->setRow(row);
    grid->ensureRowVisible(row);
    m_selection.BolCtrlDown = m_selection.BolShiftDown = false; // of the last press
    rowClicked();
}

// --- Which commands there are

// What marked rows have in common. Several orders of different states can't start, pause or end together.
frmViewSchedule::Selected frmViewSchedule::selectedRows(const QList<int> &rows) const {
    // Needs at least one row, which ApplySelection ensures: the status is taken from the first.
    Selected selected{.isOne = rows.size() == 1,
                      .machine = modGUI_Uti::CommonColumnValue(m_orders.grid(), sche::ColMach, rows),
                      .enable = true,
                      .productive = true,
                      .status = m_orders.order(rows.first()).Status};
    // Starting an ended order again is for a single order, and for those who schedule its line.
    selected.mayRestart = selected.isOne && modMain::UserHasLineRole(Pers::SchedulesAreas,
                                                                     m_orders.order(rows.first()).Id_Line);
    // Each machine is looked up once, however many rows share it. A row without a machine counts
    // as not productive.
    QHash<QString, bool> isProductive;
    for (const int row : rows) {
        const QString machine = m_orders.order(row).Id_Mach();
        if (!isProductive.contains(machine))
            isProductive[machine] = !machine.isEmpty() && Mach::IsProductive(machine);
        // The first row that fails ends the loop, so productive stays false. If the third of three
        // rows has another status, the status of the first is kept. If the first of several
        // already fails, by its machine, Draft is reported; a single row keeps its own status.
        selected.productive = isProductive[machine] && m_orders.order(row).Status == selected.status;
        if (selected.productive)
            continue;
        if (!selected.isOne && row == rows.first())
            selected.status = Scst::Draft;
        break;
    }
    return selected;
}

void frmViewSchedule::ApplySelection() {
    if (m_isSelecting || m_periods || m_isBusy)
        return;
    const QList<int> rows = m_orders.markedRows();
    const bool isMultiple = chkMultiselect->isTicked();
    UpdatePeriodsFlash(rows.size() == 1 ? rows.first() : -1);
    // Several marks without multiselect are treated as no selection.
    if (rows.isEmpty() || (rows.size() > 1 && !isMultiple))
        SetOrderCommands({});
    else
        SetOrderCommands(selectedRows(rows));
}

void frmViewSchedule::SetOrderCommands(const Selected &selected) {
    const Pers &person = CurrentPerson();
    const int status = selected.status;
    // Assigning needs a mark somewhere, but unlike the status commands it asks for no common
    // machine.
    const bool anyMarked =
        selected.isOne || modGUI_Uti::AnyRowChecked(m_orders.grid(), OrderList::markColumn);
    // Somebody bound to a machine by Id_Proc acts only on that one; supervisors and those without
    // Id_Proc act on any. An empty machine refuses everybody.
    const bool mayAct =
        !selected.machine.isEmpty() &&
        (person.HasRole(Pers::Supervisor) || person.Id_Proc.isEmpty() || person.Id_Proc == selected.machine);
    const bool canChange = mayAct && selected.enable && selected.productive;
    const auto isOneOf = [status](std::initializer_list<int> states) {
        return std::find(states.begin(), states.end(), status) != states.end();
    };

    cmdIO->setEnabled(selected.isOne &&
                      (person.HasRole(Pers::SeesInputs) || person.HasRole(Pers::SeesOutputs)));
    cmdNewLink->setEnabled(selected.isOne);
    cmdViewOrder->setEnabled(selected.isOne);
    cmdAssign->setEnabled(status != Scst::Working && anyMarked && person.HasRole(Pers::MovesOrders));
    cmdEditResults->setEnabled(status != Scst::Scheduled && selected.enable);
    cmdSchePeriods->setEnabled(mayAct && selected.enable);

    // An ended order needs mayRestart, so it can't be started as one of several.
    cmdStartWO->setEnabled(canChange && status != Scst::Working &&
                           (status != Scst::Ended || selected.mayRestart));
    cmdPrefinish->setEnabled(canChange && !isOneOf({Scst::Prefinished, Scst::Ended}) &&
                             person.HasRole(Pers::PrefinishesOrders));
    cmdEnd->setEnabled(canChange && !isOneOf({Scst::Scheduled, Scst::Ended}) &&
                       person.HasRole(Pers::EndsOrders));
    cmdPause->setEnabled(canChange && !isOneOf({Scst::Scheduled, Scst::Paused, Scst::Ended}) &&
                         person.HasRole(Pers::PausesOrders));
    cmdCancel->setEnabled(!isOneOf({Scst::Ended, Scst::Cancelled}) && person.HasRole(Pers::CancelsOrders));

    // Has to follow the lines above, as the colours depend on which buttons are enabled.
    colourStatusButtons();
    if (!selected.enable)
        cmdURL->hide();
}

// Only what can be pressed has the colour of its status.
void frmViewSchedule::colourStatusButtons() {
    const std::pair<TarskButton *, int> colours[] = {{cmdStartWO, modCommon::GREEN},
                                                     {cmdPrefinish, modCommon::LIGHT_ORANGE},
                                                     {cmdEnd, modCommon::ORANGE},
                                                     {cmdCancel, modCommon::RED},
                                                     {cmdPause, modCommon::YELLOW}};
    for (const auto &[button, role] : colours)
        button->setBackColor(modCommon::PresentColor(button->enabled() ? role : modCommon::BUTTON));
}

QList<TarskButton *> frmViewSchedule::statusButtons() const {
    return {cmdStartWO, cmdPause, cmdPrefinish, cmdEnd, cmdCancel};
}

// The history of the order needs somebody's look.
void frmViewSchedule::UpdatePeriodsFlash(int row) {
    const bool hasFault = row >= 0 && m_orders.order(row).iFlag != 0;
    // The timer itself remembers whether the button flashes, so selecting another order with a
    // fault doesn't restart it.
    if (hasFault == tmrFlash->enabled())
        return;
    tmrFlash->setEnabled(hasFault);
    // The flashing may have stopped on either colour.
    if (!hasFault)
        cmdSchePeriods->setBackColor(modCommon::PresentColor(modCommon::BUTTON));
}

void frmViewSchedule::SelectionCeased() {
    // Working keeps cmdAssign disabled by itself, even where a mark is still set in the grid.
    SetOrderCommands({.status = Scst::Working});
    UpdatePeriodsFlash(-1);
}

void frmViewSchedule::RemoveOrderRow(const QString &order) {
    const ScopedValue selecting(m_isSelecting, true); // the others stay selected
    if (const int row = m_orders.rowOf(order); row >= 0)
        m_orders.remove(row);
    // Only a task bar is taken out; a row of another kind stays.
    if (const int task = g2aGantt1->findRow(order); g2aGantt1->barType(task) == ui::GanttChart::TaskBar)
        g2aGantt1->removeRow(task);
    // No row is current now, but the buttons keep their state: neither ApplySelection nor
    // SelectionCeased is called here.
    m_orders.grid()->setRow(-1);
    m_fields.ShowFieldsPanel(false);
}
