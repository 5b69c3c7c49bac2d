/*
 * Chooses round values between the ends of a scale and draws them as lines with numbers. The
 * constructor fixes lines and labels for a given height; the plot's place is needed only for
 * drawing, so a caller can use labelWidth() to make room first.
 */
#include "graphics/ValueAxis.h"

#include "platform/regional.h"
#include "platform/ui/fonts.h"

#include <cmath>

namespace {

constexpr double gap = 4; // between the plot and its numbers

// 1, 2 or 5 times a power of ten: the first that is not much smaller.
double roundStep(double wanted) {
    // 23 accepts 19.55 and more, which gives 20; 24 needs 20.4 and gets 50.
    const double smallest = 0.85 * wanted, power = std::pow(10, std::floor(std::log10(smallest)));
    for (const double factor : {1, 2, 5}) {
        if (factor * power >= smallest)
            return factor * power;
    }
    return 10 * power;
}

} // namespace

ValueAxis::ValueAxis(double lowest, double highest, double height, const QFont &labels, int mostLines)
    : bottom(lowest), top(highest), font(labels) {
    const double textHeight = fonts::measure(QStringLiteral("0"), font).height();
    const int count = std::clamp(int(height / (1.3 * textHeight)), 1, mostLines);
    // Also true for NaN; the axis then has no lines.
    if (!(highest > lowest) || !std::isfinite(highest - lowest))
        return;
    // A short scale may lie between two round values.
    for (double step = roundStep((highest - lowest) / count); lines.isEmpty();
         step = roundStep(0.45 * step)) {
        const int decimals = std::max(0, -int(std::floor(std::log10(step) + 1e-9)));
        // The tolerance keeps a line at the very end that rounding would push just outside.
        const double first = std::ceil(lowest / step - 1e-9);
        for (int i = 0; (first + i) * step <= highest + step * 1e-9; ++i) {
            const double value = (first + i) * step + 0.0; // no "-0"
            lines.append({value, localform::fixedText(value, decimals, localform::Grouping::Thousands)});
        }
    }
}

double ValueAxis::labelWidth() const {
    double width = 0;
    for (const Line &line : lines)
        width = std::max(width, fonts::measure(line.label, font).width());
    return std::ceil(width) + gap;
}

void modMain::DrawChartAxis(ui::Surface &surface, const ValueAxis &axis, const QRectF &plot, AxisSide side) {
    for (const ValueAxis::Line &line : axis.lines) {
        const double y = std::round(axis.y(line.value, plot));
        surface.drawLine(plot.left(), y, plot.right(), y);
        const QSizeF size = fonts::measure(line.label, axis.font);
        // Numbers at the left end at the gap, those at the right begin there.
        const double x = side == AxisLeft ? plot.left() - gap - size.width() : plot.right() + gap;
        surface.drawText(std::round(x), std::round(y - size.height() / 2), line.label);
    }
}
