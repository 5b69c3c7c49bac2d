// What the lists of messages have in common.
#pragma once
#include "platform/ui/FlexGrid.h"
#include "platform/ui/ScrollBar.h"

namespace messageGrids {

// Columns as wide as their texts; the one with the subjects takes the room that those up to `last` leave, so
// that the rest begins behind the edge.
void fitColumns(ui::FlexGrid *grid, const ui::ScrollBar *vertical, int subject, int last);

} // namespace messageGrids
