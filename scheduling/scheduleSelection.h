// Keeps what is selected in the order list and in the Gantt chart of a scheduling window alike. When exactly
// one order is selected, the window's order and the user-defined fields follow it.
#pragma once
#include "data/order/sche.h"
#include "fields/FieldsPanel.h"
#include "platform/ui/DrawGrid.h"
#include "platform/ui/FlexGrid.h"
#include "scheduling/Gantt.h"

#include <functional>

namespace modGUI_Uti {

struct ScheduleSelection {
    // The window's controls
    ui::DrawGrid *grid = nullptr;
    ui::GanttChart *chart = nullptr;
    Gantt *driver = nullptr;
    std::function<const sche &(int row)> orderOf; // what a row of the grid shows
    sche *order = nullptr;                        // the window's
    std::function<QHash<QString, QStringList>(const QString &order)> typedFields; // not stored yet; may lack
    ui::Widget *links = nullptr;    // seen while the order has some
    ui::FlexGrid *issues = nullptr; // may be nullptr
    FieldsPanel *fields = nullptr;
    int chartTop = 0; // in the window's normal layout: enlarged the fields stay as they are

    // What the keys tell
    bool BolCtrlDown = false;
    bool BolShiftDown = false;

    // What a click leaves behind
    bool canEdit = false;
    int first = -1; // marked rows, from the first to the last
    int last = -1;
    bool isLoading = false; // the order and its fields change
};

struct ScheduleClick {
    bool locateInIssues = false;
    bool behaveLikeCtrl = false;
    bool selectInGantt = false;
    bool leaveSelected = false; // marks, never unmarks
    bool multiSelect = false;
    bool keepLinks = false;
};

// The current row of the grid was clicked.
void ScheduleGridClick(ScheduleSelection &selection, const ScheduleClick &click);
// By the id of the order. False when it has no row.
bool ClickGridRowByKey(const QString &order, ScheduleSelection &selection, const ScheduleClick &click);
// Marks the orders that are selected in the chart.
void SelectGridFromGantt(ScheduleSelection &selection, const ScheduleClick &click);
// Nothing is selected any more, neither in the grid nor in the chart, and no key is held.
void ClearGanttSelection(ScheduleSelection &selection, bool refresh);
void ClearGridMarks(ScheduleSelection &selection, bool refresh);

// What all rows have in a column; empty when they differ. Empty cells before the first value don't count.
QString CommonColumnValue(const ui::GridBase *grid, int column, const QList<int> &rows);

} // namespace modGUI_Uti
