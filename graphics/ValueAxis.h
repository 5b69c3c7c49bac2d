// The value scale of a chart: lines at round values, and the numbers beside them.
#pragma once
#include "platform/ui/Surface.h"

#include <QList>
#include <QRectF>

struct ValueAxis {
    struct Line {
        double value = 0;
        QString label;
    };
    double bottom = 0;
    double top = 1;
    QList<Line> lines; // upwards
    QFont font;

    ValueAxis() = default;
    // At most so many lines; fewer where their numbers would touch.
    ValueAxis(double bottom, double top, double height, const QFont &labels, int mostLines);

    double y(double value, const QRectF &plot) const {
        return plot.bottom() - (value - bottom) / (top - bottom) * plot.height();
    }
    double labelWidth() const;
};

namespace modMain {

// Lines across the plot in the pen's colour, numbers beside it in the text's.
enum AxisSide { AxisLeft, AxisRight };
void DrawChartAxis(ui::Surface &surface, const ValueAxis &axis, const QRectF &plot, AxisSide side);

} // namespace modMain
