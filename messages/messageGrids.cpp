/*
 * Sizes the columns of a message grid, giving the subject what the others leave.
 */
#include "messages/messageGrids.h"
#include "core/ui/grids.h"

void messageGrids::fitColumns(ui::FlexGrid *grid, const ui::ScrollBar *vertical, int subject, int last) {
    const ui::RedrawOff quiet(*grid);
    VarnekUti::AutoFitGridColumns(grid, {0, subject}, 0);
    // The bar comes or goes only afterwards.
    const int bar = vertical->width();
    int room = grid->width() - 2 + (vertical->visible() ? bar : 0) - (grid->lastTopRow() > 1 ? bar : 0);
    for (int column = 0; column <= last; ++column)
        room -= column == subject ? 0 : grid->colWidth(column);
    // At least a quarter of the grid: at a width of 400, a room of 60 still gives 100.
    grid->setColWidth(subject, std::max(room, grid->width() / 4));
}
