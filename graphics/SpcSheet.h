// What control charts and histograms are drawn on: a surface with its font and colours, and the parts that
// they have in common.
#pragma once
#include "data/quality/MeasureSeries.h"
#include "platform/ui/Surface.h"

#include <QRectF>

class SpcSheet {
public:
    // The surface's brush colour is the paper, its text colour the ink.
    SpcSheet(ui::Surface &surface, const QFont &font);

    ui::Surface &surface;
    const QFont font;
    const double line; // height of one

    int grid;
    int control; // limits
    int centre;
    int specification;
    int outside; // samples
    int ink;
    int colorOf(const MeasureSeries &measure) const;

    double widthOf(const QString &text) const;
    void writeCentred(double x, double top, const QString &text);
    // Names the measure, and tells when it has no samples.
    void drawTitle(const QRectF &place, const MeasureSeries &measure, bool atRight);
    void tellNoData();

    struct Limit {
        double value;
        int color;
    };
    // Those that are set: control limits with the line in their middle, and tolerance limits.
    QList<Limit> limitsOf(const Meas &measure) const;
    // The dots on it tell whose limit it is.
    void drawLimit(const QPointF &from, const QPointF &to, int color, int dots);

private:
    int visible(int color) const;
    int m_paper;
};
