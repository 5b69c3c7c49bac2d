// Points of what is drawn on the picture of an area, and the texts that store them.
#pragma once
#include <QString>

// In fractions of the picture.
struct GraphPoint {
    double X = 0;
    double Y = 0;

    // "0.35,0.5", whatever the language of the computer.
    QString ToString() const;
    void FromString(const QString &text); // throws without a comma
    void ScalePoint(double xScale, double yScale);
    void OffSetPoint(double width, double height);

    bool operator==(const GraphPoint &) const = default;
};
