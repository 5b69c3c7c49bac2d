// The fonts of owner-drawn grids, and texts that must fit a width.
#pragma once
#include "platform/ui/Widget.h"

namespace modMain {

struct GridFonts {
    QFont text;
    QFont chart;
};
const GridFonts &gridFonts();
// Again after the setting `Resize` has changed.
void InitGridFonts();

// In the given font, which the control then keeps; fonts whose names begin with "AF" and texts without a
// control are measured alone.
int MeasureTextWidth(ui::Widget *control, const QString &text, const QString &fontName, double fontSize,
                     int *height = nullptr);
// The text, or its longest beginning that fits, followed by "."; a ":" at the end stays.
QString FitTextToWidth(ui::Widget *control, const QString &text, const QString &fontName, double fontSize,
                       int width);

} // namespace modMain
