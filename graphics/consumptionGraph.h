// Draws what a machine consumed into the surface's cell, in its text colour on its brush colour. Without
// values the cell stays empty.
#pragma once
#include "data/consumption/ConsGraph.h"
#include "platform/ui/Surface.h"

namespace modCons {

// A rate between its limits, with the targets that it should stay below; or a sum that has none.
void PaintConsGraph(ui::Surface &surface, const QFont &font, const ConsGraph &graph);

} // namespace modCons
