// Stored OEE figures of a machine (table OEEs).
#pragma once
#include "data/machine/OeeFigures.h"

struct Oees : OeeFigures {
    static constexpr const char *table = "OEEs";

    bool GetRecord(const QString &machine);

    // In percent; 0 without a row. The time base and the last update stay as they are without one.
    static float MachineGetOEE(const QString &machine, int period, int figure, float &timeBase,
                               QString &lastUpdate);
    struct Shown {
        QString info; // when it was computed
        QString value;
    };
    // A figure as people read it. What was computed for the current shift before dateTime, a stamp, counts
    // as 0.
    static Shown GetData(const QString &machine, int period, int figure, const QString &dateTime);
    // The figure of an area by the area's formula; 0 where there is none or it can't be evaluated.
    static double Lines(const QString &line, int period, int figure);

    static bool Create(const QString &machine);
};
