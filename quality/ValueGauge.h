// Where a measured value and its limits stand on the gauge, which reaches from the lower to the upper alarm
// limit.
#pragma once
#include "data/quality/Meas.h"

struct ValueGauge {
    const Meas &measure;
    double top;
    double height;

    // Of a limit, also of one that lies outside.
    double placeOf(float limit) const { return top + height - reachOf(limit); }

    enum Kind { Nothing, InControl, OutOfControl };
    struct Bar {
        double top;
        double height;
        Kind kind;
    };
    // A value outside the alarm limits, or none, fills the gauge.
    Bar barOf(std::optional<float> value) const {
        const double reach = value ? reachOf(*value) : -1;
        if (reach < 0 || reach >= height)
            return {top, height, Nothing};
        return {top + height - reach, reach, measure.isOutOfControl(*value) ? OutOfControl : InControl};
    }

private:
    double reachOf(float value) const {
        return (double(value) - measure.LAL) / (double(measure.UAL) - measure.LAL) * height;
    }
};
