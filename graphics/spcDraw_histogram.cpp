// How often which average occurs.
#include "graphics/SpcSheet.h"
#include "graphics/spcDraw.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;

// A value on the border of two classes belongs to the upper one.
QList<int> spcDraw::classesOf(const MeasureSeries &measure, const Limits &limits) {
    QList<int> counts(columns);
    // The limits must have a height, or this width is zero and the division below fails; those
    // from FindLimitForYScale are widened for that. With limits of 0 and 20 a class is 1 wide, and
    // 3.0 goes to class 3. The tiny addition makes up for a quotient that rounding left just below
    // a border, and the clamp puts a value at the upper limit into the last class.
    const double width = (limits.top - limits.bottom) / columns;
    for (const Spcd::Sample &sample : measure.samples)
        ++counts[std::clamp(int(std::floor((sample.average - limits.bottom) / width + 1e-9)), 0,
                            columns - 1)];
    return counts;
}

void spcDraw::DrawHistogram(ui::Surface &surface, const QFont &font, MeasureSeries measure) {
    // Navigate knows only control charts, so it must find nothing here.
    m_points.clear();
    measure.versions.clear(); // one picture has one version's limits
    SpcSheet sheet(surface, font);
    const Limits limits = FindLimitForYScale({measure}).averages;
    if (limits.isEmpty())
        return sheet.tellNoData();
    const double space = std::round(sheet.line / 2);
    const QRectF area = QRectF(surface.cell()).adjusted(space, space / 2, -space, -space);
    sheet.drawTitle(area, measure, false);
    // The room above holds the title and the count over the highest column, the room below the
    // borders' numbers.
    const QRectF plot = area.adjusted(0, 2.5 * sheet.line, 0, -1.3 * sheet.line);
    const double classWidth = plot.width() / columns;

    const QList<int> counts = classesOf(measure, limits);
    const int most = *std::max_element(counts.begin(), counts.end());
    // Samples must exist, or most would be 0; without them the limits are empty and the method has
    // already returned. In a plot 200 high with a highest count of 8, a count of 6 is drawn 150
    // high.
    const auto topOf = [&](int i) { return std::round(plot.bottom() - plot.height() * counts[i] / most); };
    for (int i = 0; i < columns; ++i) {
        const double left = std::round(plot.left() + i * classWidth);
        const double right = std::round(plot.left() + (i + 1) * classWidth);
        surface.setPenColor(sheet.grid);
        surface.drawLine(left, plot.top(), left, plot.bottom());
        if (counts[i] == 0)
            continue;
        surface.setBrushColor(sheet.grid);
        surface.setPenColor(sheet.ink);
        surface.drawRectangle(left, topOf(i), right - left + 1, plot.bottom() - topOf(i) + 1);
    }
    for (const SpcSheet::Limit &limit : sheet.limitsOf(measure.measure)) {
        const double share = (limit.value - limits.bottom) / (limits.top - limits.bottom);
        const double x = plot.left() + share * plot.width();
        if (0 <= share && share <= 1)
            sheet.drawLimit({x, plot.top()}, {x, plot.bottom()}, limit.color, sheet.ink);
    }
    // Last: the limits would cross them out.
    for (int i = 0; i < columns; ++i) {
        if (counts[i] > 0)
            sheet.writeCentred(plot.left() + (i + 0.5) * classWidth, topOf(i) - sheet.line,
                               QString::number(counts[i]));
    }

    // As many borders as there is room for.
    const double step = (limits.top - limits.bottom) / columns;
    // A step of 0.005 needs 3 decimals, as its logarithm of about -2.3 is rounded down to -3; a
    // step of 0.5 would need 1 and gets the minimum of 2.
    const int decimals = std::max(2, -int(std::floor(std::log10(step))));
    const auto border = [&](int i) {
        return localform::fixedText(limits.bottom + step * i, decimals, localform::Grouping::Thousands);
    };
    // Both ends are measured, since a minus sign or another digit can make either the wider one.
    const double width =
        std::max(sheet.widthOf(border(0) + u"  "_s), sheet.widthOf(border(columns) + u"  "_s));
    const int every = std::max(1, int(std::ceil(width / classWidth)));
    for (int i = every; i < columns; i += every)
        sheet.writeCentred(plot.left() + i * classWidth, plot.bottom() + sheet.line * 0.3, border(i));
}
