// Charts of statistical process control: the averages of one or two measures' latest samples with the ranges
// below them, or how often which average occurs. They fill the surface's cell, in its text colour on its
// brush colour.
#pragma once
#include "data/quality/MeasureSeries.h"
#include "platform/ui/Surface.h"

#include <QPointF>

class spcDraw {
public:
    static constexpr int columns = 20;          // samples of a control chart, the newest at the right
    static constexpr int histogramSamples = 60; // as far as there are so many

    void DrawControl(ui::Surface &surface, const QFont &font, const QList<MeasureSeries> &measures);
    void DrawHistogram(ui::Surface &surface, const QFont &font, MeasureSeries measure);

    struct Hit {
        enum Kind {
            Nothing,
            ToJustify, // a sample outside the control limits, without an issue
            Sample,    // any other
            Gap        // a time without samples, for which somebody gave the reason
        };
        Kind kind = Nothing;
        int measure = 0;   // which of those that were drawn
        QString reference; // Spcd::Id2 of the sample, Regi::Id of the reason
        QString subGroup;  // of the sample
    };
    // What stands there on the control chart that was drawn last.
    Hit Navigate(double x, double y) const;

    // From where to where an axis reaches; at first nowhere.
    struct Limits {
        double bottom = 1;
        double top = 0;
        bool isEmpty() const { return bottom > top; }
        void include(double value);
        void widen(double share); // at both ends
    };
    struct YScale {
        Limits averages;
        Limits ranges;
    };
    // One for all measures, so that they can be compared.
    static YScale FindLimitForYScale(const QList<MeasureSeries> &measures);
    // How many samples each column of a histogram stands for.
    static QList<int> classesOf(const MeasureSeries &measure, const Limits &limits);

private:
    struct Point {
        QPointF place;
        Hit hit;
        QString gapReason; // why the next one is late
    };
    QList<QList<Point>> m_points; // by measure
    double m_columnWidth = 0;
};
