// Lists whose rows are ticked: one column holds "1" for a ticked row and "0" for others.
#pragma once
#include "platform/ui/DrawGrid.h"
#include "platform/ui/FlexGrid.h"
#include "platform/ui/Form.h"

#include <functional>

namespace modGUI_Uti {

int CountCheckedRows(const ui::FlexGrid *grid, int column);
int SingleCheckedRow(const ui::FlexGrid *grid, int column); // -1: none or several
void UncheckAllRows(ui::FlexGrid *grid, int column);
// Shift: the rows from the anchor to the clicked one; Ctrl: that row the other way; else that row alone, and
// then the answer is true. shift: keys of the mouse event, 1 Shift, 2 Ctrl.
bool ClickCheckRow(ui::FlexGrid *grid, int row, int anchor, int column, int shift);
// Turns the rows between both; the clicked one is ticked afterwards.
void CheckRowRange(ui::FlexGrid *grid, int column, int row, int anchor);

// Keys that move a list's highlight choose what they reach, as a press does: commands mean what is seen.
void chooseByKeys(ui::FlexGrid *grid, const std::function<void(int row)> &choose);

int CollectCheckedRows(const ui::DrawGrid *grid, int column, QList<int> &rows);
bool AnyRowChecked(const ui::DrawGrid *grid, int column); // whatever is not "0" counts

// Paints the visible controls of a class anew ("TarskButton").
void RefreshControlsOfType(ui::Form *form, const QString &type);

} // namespace modGUI_Uti
