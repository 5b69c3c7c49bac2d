/*
 * Paints one measured value into the surface's cell, from back to front: the paper with a rule at
 * its foot, the text, a short line whose ends are the control limits with a dot for the value, and
 * last a frame around the current cell. Later parts lie over earlier ones, so their order matters.
 */
#include "graphics/measurePainting.h"
#include "graphics/SpcSheet.h"
#include "platform/ui/colors.h"
#include "platform/ui/fonts.h"

using namespace Qt::StringLiterals;

void measurePainting::paintValue(ui::Surface &surface, const Meas &measure, const QString &text, float value,
                                 bool isCurrent) {
    const QRectF cell = surface.cell();
    const QColor paper = ui::look().window, ink = ui::look().text;
    surface.setBrushColor(ui::fromQColor(paper));
    surface.fillCell();
    const SpcSheet sheet(surface, fonts::font(u"AFPalmHR"_s, 0.56 * cell.height()));
    surface.setPenColor(ui::fromQColor(ui::mix(ink, paper, 0.25)));
    surface.drawLine(cell.left(), cell.bottom() - 1, cell.right(), cell.bottom() - 1);

    const bool isOutside = measure.isOutOfControl(value);
    if (!text.isEmpty()) {
        surface.setTextColor(
            ui::fromQColor(isOutside ? ui::readableOn(ui::toQColor(sheet.outside), paper) : ink));
        surface.drawText(std::round(cell.center().x() - sheet.widthOf(text) / 2),
                         std::round(cell.top() + 0.07 * cell.height()), text);
    }
    if (measure.hasControlLimits()) { // the ends of the line; a value outside stands beside it
        const double width = cell.width() * 0.38, y = std::round(cell.bottom() - 0.18 * cell.height());
        const double left = cell.center().x() - width / 2;
        surface.setPenWidth(3);
        surface.drawLine(left, y, left + width, y);
        surface.setPenWidth(1);
        if (!text.isEmpty()) {
            // The lower limit is 0 and the upper one 1: between 10 and 20 a value of 17.5 gives
            // 0.75. A value far outside stops half a line's length beyond the end, so the dot's
            // centre stays within the middle 76% of the cell's width.
            const double place = (double(value) - measure.LCL) / (double(measure.UCL) - measure.LCL);
            const double x = left + width * std::clamp(place, -0.5, 1.5), size = 0.18 * cell.height();
            const int color = isOutside ? sheet.outside : ui::fromQColor(ink);
            surface.setPenColor(color);
            surface.setBrushColor(color);
            surface.drawEllipse(x - size / 2, y - size / 2, size, size);
        }
    }
    if (isCurrent) {
        // Filled, the rectangle would cover the value that was painted before.
        surface.setBrushStyle(ui::BrushHollow);
        surface.setPenColor(ui::fromQColor(ui::look().accent));
        surface.setPenWidth(3);
        surface.drawRectangle(cell.left() + 2, cell.top() + 2, cell.width() - 3, cell.height() - 3);
    }
}
