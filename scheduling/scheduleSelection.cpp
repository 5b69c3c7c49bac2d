/*
 * Keeps a "1" or "0" in a cell of each clicked order row and works out from these marks what the
 * window shows. A click first settles which rows are marked, then loads the window's order, or
 * hides fields and links when there isn't exactly one. A selection made in the chart is copied
 * into the marks and ends in the same click routine. Both ways share the range from first to last,
 * which has to be reset together with the marks.
 */
#include "scheduling/scheduleSelection.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/gridBars.h"
#include "data/people/Pers.h"
#include "data/people/rights.h"
#include "platform/ui/secondPress.h"
#include "scheduling/scheduleFields.h"

using namespace Qt::StringLiterals;

namespace modGUI_Uti {

namespace {

constexpr int markColumn = sche::ColUpdQT; // of the list's rows on the screen: "1" selected, "0" not

bool isMarked(const ui::GridBase *grid, int row) {
    return grid->cellText(row, markColumn) == "1"_L1;
}

void mark(ScheduleSelection &selection, const ScheduleClick &click, int row, bool on) {
    selection.grid->setCellText(row, markColumn, on ? u"1"_s : u"0"_s);
    if (click.selectInGantt)
        selection.driver->SelectItemById_Sche(selection.chart, selection.orderOf(row).Id, on, false);
}

// Looks through the whole grid and not just from first to last, since unmarking a row doesn't
// narrow that range.
QList<int> markedRows(const ui::GridBase *grid) {
    QList<int> rows;
    for (int row = 0; row < grid->rows(); ++row) {
        if (isMarked(grid, row))
            rows << row;
    }
    return rows;
}

// The only selected order: the window works on it.
void follow(ScheduleSelection &selection, const ScheduleClick &click, int row, bool showFields) {
    sche &order = *selection.order;
    selection.fields->ClearFieldsModified();
    const ScopedValue loading(selection.isLoading, true);
    order = selection.orderOf(row);
    selection.grid->setToolTipText(order.Comment);
    if (showFields) {
        selection.fields->takeTurn(); // the order's dialog may still be open
        modFields::PrepareOwnerFields(FieldsOf(order));
        // Comes after PrepareOwnerFields and before the panel is refreshed, so that typed values
        // are in place when it is shown. Calling an empty std::function would throw.
        if (selection.typedFields)
            TakeTypedFields(selection.typedFields(order.Id));
        selection.fields->RefreshFieldsPanel(order.Id_Mach());
    }
    if (!click.keepLinks)
        selection.links->setVisible(!order.Url.isEmpty());
}

// With no marked row or several, the window's order keeps its former content; only fields and
// links are hidden.
void followMarked(ScheduleSelection &selection, const ScheduleClick &click) {
    const QList<int> rows = markedRows(selection.grid);
    if (rows.size() == 1) {
        follow(selection, click, rows.first(), selection.chart->top() == selection.chartTop);
        return;
    }
    selection.fields->ShowFieldsPanel(false);
    selection.links->setVisible(false);
    if (rows.isEmpty() && click.selectInGantt)
        selection.driver->UnselectItems(selection.chart);
}

// The order's row in the list of issues, whose first column holds the ids; 0, its titles, without one.
int issueRow(const ui::FlexGrid &issues, const QString &order) {
    int row = issues.rows() - 1;
    while (row > 0 && issues.cellText(row, 0) != order)
        --row;
    return row;
}

} // namespace

void ScheduleGridClick(ScheduleSelection &selection, const ScheduleClick &click) {
    ui::DrawGrid *grid = selection.grid;
    const int row = grid->row();
    if (row < 0)
        return;
    selection.canEdit = modMain::UserHasLineRole(Pers::SchedulesAreas, selection.orderOf(row).Id_Line);
    // With its neighbours, so that the next click can go on from there.
    ui::afterPress(grid, [grid] {
        grid->ensureRowVisible(grid->row() + 1);
        grid->ensureRowVisible(grid->row() - 1);
        // The row itself comes last: where not all three fit, it is the one that stays in view.
        grid->ensureRowVisible(grid->row());
    });
    const bool toggles = selection.BolCtrlDown || click.behaveLikeCtrl || click.multiSelect;
    const bool isPlain = !toggles && !selection.BolShiftDown;
    // This also resets the range and both key flags, so toggles and isPlain have to be worked out
    // before.
    if (isPlain)
        ClearGanttSelection(selection, false);
    // The range only grows until the marks are cleared. A click on row 5 gives 5 to 5; Shift on
    // row 2 then gives 2 to 5 and marks all four.
    selection.first = selection.first < 0 ? row : std::min(selection.first, row);
    selection.last = std::max(selection.last, row);

    if (selection.BolShiftDown) {
        for (int at = selection.first; at <= selection.last; ++at)
            mark(selection, click, at, true);
    } else {
        // A plain click has just cleared the marks, so it marks the row; with Ctrl a marked row
        // loses its mark, unless leaveSelected is set.
        mark(selection, click, row, click.leaveSelected || !isMarked(grid, row));
    }
    grid->update();
    if (isPlain && click.locateInIssues && selection.issues)
        SelectGridRow(selection.issues, issueRow(*selection.issues, selection.orderOf(row).Id));
    if (isPlain)
        follow(selection, click, row, true);
    else
        followMarked(selection, click);
}

bool ClickGridRowByKey(const QString &order, ScheduleSelection &selection, const ScheduleClick &click) {
    for (int row = 0; row < selection.grid->rows(); ++row) {
        if (selection.orderOf(row).Id != order)
            continue;
        selection.grid->setRow(row);
        // The row may already be marked, as by SelectGridFromGantt, and a mere toggle would unmark
        // it.
        ScheduleClick marking = click;
        marking.leaveSelected = true;
        ScheduleGridClick(selection, marking);
        return true;
    }
    return false;
}

void SelectGridFromGantt(ScheduleSelection &selection, const ScheduleClick &click) {
    if (selection.driver->BolPreventLoops)
        return;
    // The click at the end may select in the chart again; while this is true, a call that comes
    // back here ends at once.
    const ScopedValue guard(selection.driver->BolPreventLoops, true);
    ClearGridMarks(selection, true);
    if (selection.chart->selectedCount() == 0)
        selection.links->setVisible(false);
    QSet<QString> orders;
    QString latest;
    for (int i = 0; i < selection.chart->selectedCount(); ++i) {
        const int row = selection.chart->selectedAt(i);
        if (selection.chart->barType(row) != ui::GanttChart::TaskBar)
            continue;
        latest = selection.chart->rowData(row);
        orders << latest;
    }
    for (int row = 0; row < selection.grid->rows(); ++row) {
        if (!orders.contains(selection.orderOf(row).Id))
            continue;
        selection.grid->setCellText(row, markColumn, u"1"_s);
        // Rows come in ascending order: marks on 2, 4 and 7 give the range 2 to 7.
        selection.first = selection.first < 0 ? row : selection.first;
        selection.last = row;
    }
    ScheduleClick adding = click;
    // A plain click would clear the marks just set, and the chart's selection with them.
    adding.behaveLikeCtrl = true;
    ClickGridRowByKey(latest, selection, adding); // the window follows the whole selection once
}

void ClearGanttSelection(ScheduleSelection &selection, bool refresh) {
    ClearGridMarks(selection, refresh);
    selection.driver->UnselectItems(selection.chart);
    selection.BolCtrlDown = false;
    selection.BolShiftDown = false;
}

// Leaves the chart alone, so that SelectGridFromGantt can still read the selection there.
void ClearGridMarks(ScheduleSelection &selection, bool refresh) {
    for (int row = 0; row < selection.grid->rows(); ++row) {
        if (isMarked(selection.grid, row))
            selection.grid->setCellText(row, markColumn, u"0"_s);
    }
    selection.fields->ShowFieldsPanel(false);
    selection.first = selection.last = -1;
    if (refresh)
        selection.grid->update();
}

// An empty cell behind a value counts as different: "", "A", "A" give "A", but "A", "" give an
// empty text.
QString CommonColumnValue(const ui::GridBase *grid, int column, const QList<int> &rows) {
    QString common;
    for (const int row : rows) {
        const QString value = grid->cellText(row, column);
        if (!common.isEmpty() && value != common)
            return {};
        common = value;
    }
    return common;
}

} // namespace modGUI_Uti
