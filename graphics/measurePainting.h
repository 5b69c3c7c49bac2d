// What a cell of the sheet for measured values looks like: the value, and below it its place between the
// control limits.
#pragma once
#include "data/quality/Meas.h"
#include "platform/ui/Surface.h"

namespace measurePainting {

// An empty text is a value still to come.
void paintValue(ui::Surface &surface, const Meas &measure, const QString &text, float value, bool isCurrent);

} // namespace measurePainting
