// Paints one frame of a Gantt chart: only what is seen.
#pragma once
#include "platform/ui/GanttChartParts.h"

#include <QFontMetricsF>

class QPainter;

namespace ui {

// What the lines of the time scale are apart from each other.
struct Ticks {
    static constexpr qint64 minute = 60, hour = 3600, day = 86400;

    enum Kind { Minutes, Hours, Shifts, Days, Weeks, Months, Years };
    Kind kind;
    int count;
    qint64 seconds; // at least
    double needs;   // width of its label at the designed size
};
class GanttChart::Painter {
public:
    Painter(const GanttChart &chart, QPainter &painter);
    void paint();

private:
    double px(double value) const { return value * u; }
    QFont sized(double size, int weight = QFont::Normal) const;
    void text(const QRectF &box, const QString &text, const QFontMetricsF &metrics,
              bool toRight = false) const;
    Ticks ticksOf() const;
    bool shiftsFit() const;
    QList<qint64> lines(const Ticks &ticks) const;
    void calendar();
    void rows();
    void areaCells(const Row &row, double top);
    void orderCells(const Row &row, double top);
    QString shown(const Row &row, int col) const;
    void links();
    void bars();
    void task(const Row &row);
    void taskShape(const Bar &bar, const QRectF &box, bool isSelected);
    void late(const QRectF &box, double from);
    void dueFlag(const Bar &bar, const QRectF &box);
    void summary(const Row &row);
    void strip(const Row &row, const QRectF &box);
    void load();
    void listHead();
    void timeHead();
    void nowLine();
    void dragged();
    void foot();
    void frame();

    const GanttChart &c;
    QPainter &p;
    const Places at;
    const double u;
    const qint64 now;
    const QColor surface, ink, head, headInk, faint, soft, muted, accent, accentLine, red, trough;
    const bool isNight;
    const QFont plain, strong, small, smallStrong;
    const QFontMetricsF plainMetrics, strongMetrics, smallMetrics;
    const Ticks scale;
    int firstRow, lastRow; // among the shown ones
};

} // namespace ui
