/*
 * Treats the cells of one column as the selection of a list, with no other record of what is
 * ticked. The FlexGrid functions begin at row 1 and leave row 0 alone, the DrawGrid ones begin at
 * row 0. ClickCheckRow turns a mouse press into ticks, and chooseByKeys lets the arrow keys do the
 * same through a callback.
 */
#include "core/ui/checkedRows.h"

#include "core/ui/grids.h"

#include <memory>

using namespace Qt::StringLiterals;

namespace modGUI_Uti {

static bool isChecked(const ui::GridBase *grid, int row, int column) {
    return grid->cellText(row, column) == u"1";
}

static void check(ui::FlexGrid *grid, int row, int column, bool on) {
    grid->setCellText(row, column, on ? u"1"_s : u"0"_s);
}

int CountCheckedRows(const ui::FlexGrid *grid, int column) {
    int count = 0;
    for (int row = 1; row < grid->rows(); ++row)
        count += isChecked(grid, row, column);
    return count;
}

// Stops at the second ticked row, as the answer is then settled.
int SingleCheckedRow(const ui::FlexGrid *grid, int column) {
    int found = -1;
    for (int row = 1; row < grid->rows(); ++row) {
        if (!isChecked(grid, row, column))
            continue;
        if (found >= 0)
            return -1;
        found = row;
    }
    return found;
}

void UncheckAllRows(ui::FlexGrid *grid, int column) {
    const ui::RedrawOff quiet(*grid);
    for (int row = 1; row < grid->rows(); ++row) {
        // Empty cells are set to "0" too, while cells that already hold it are not written again.
        if (grid->cellText(row, column) != u"0")
            check(grid, row, column, false);
    }
}

bool ClickCheckRow(ui::FlexGrid *grid, int row, int anchor, int column, int shift) {
    enum { Shift = 1, Ctrl = 2 };
    if (row < 1 || row >= grid->rows())
        return false;
    if (shift != Shift && shift != Ctrl) // else the next press would hit the neighbour
        VarnekUti::KeepGridRowInView(grid);
    if (shift == Ctrl) {
        check(grid, row, column, !isChecked(grid, row, column));
        return false;
    }
    // For Shift the rows must be cleared first, since CheckRowRange turns them: anchor 5 and row 2
    // then leave exactly 2 to 5 ticked.
    UncheckAllRows(grid, column);
    if (shift == Shift)
        CheckRowRange(grid, column, row, anchor);
    else
        check(grid, row, column, true);
    return shift != Shift;
}

void CheckRowRange(ui::FlexGrid *grid, int column, int row, int anchor) {
    const ui::RedrawOff quiet(*grid);
    // Row 0 is kept out even if the anchor is 0. With row 3 ticked, anchor 2 and row 5 leave 2, 4
    // and 5 ticked.
    for (int each = std::max(1, std::min(row, anchor)); each <= std::max(row, anchor); ++each)
        check(grid, each, column, each == row || !isChecked(grid, each, column));
}

void chooseByKeys(ui::FlexGrid *grid, const std::function<void(int row)> &choose) {
    // Shared by both handlers, which outlive this function: the row before the key took effect.
    const auto former = std::make_shared<int>(0);
    QObject::connect(grid, &ui::Widget::keyPressed, grid, [=] { *former = grid->row(); });
    QObject::connect(grid, &ui::FlexGrid::selChanged, grid, [=] {
        if (grid->isMovedByKeys() && grid->row() != *former) // others go from column to column
            choose(grid->row());
    });
}

int CollectCheckedRows(const ui::DrawGrid *grid, int column, QList<int> &rows) {
    rows.clear();
    for (int row = 0; row < grid->rows(); ++row) {
        if (isChecked(grid, row, column))
            rows << row;
    }
    return int(rows.size());
}

// An empty cell counts here, but not in CollectCheckedRows, which asks for "1".
bool AnyRowChecked(const ui::DrawGrid *grid, int column) {
    for (int row = 0; row < grid->rows(); ++row) {
        if (grid->cellText(row, column) != u"0")
            return true;
    }
    return false;
}

void RefreshControlsOfType(ui::Form *form, const QString &type) {
    for (ui::Widget *control : form->findChildren<ui::Widget *>()) {
        // The class name must match exactly; derived classes are not repainted.
        if (QLatin1StringView(control->metaObject()->className()) == type && control->isVisible())
            control->update();
    }
}

} // namespace modGUI_Uti
