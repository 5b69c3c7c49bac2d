// What a chart shows of one measure: its latest samples, each with the version that held when it was taken.
// Read it beside the window (ScreenReader); drawing it asks nothing.
#pragma once
#include "data/quality/Meas.h"
#include "data/quality/Spcd.h"

struct MeasureSeries {
    QString machine;
    QString product;
    QString program;
    QString code;         // of the measure
    Meas measure;         // the version that holds at the end
    QList<Meas> versions; // all until then, oldest first; without them it holds for all samples
    QString unit;
    QList<Spcd::Sample> samples; // newest first
    // By sample: the message that tells why so long nothing was measured after it; empty without one.
    QStringList gapReasons;

    QString key() const { return QStringList{machine, product, program, code}.join(u'-'); }
    const Meas &versionOf(const Spcd::Sample &sample) const;
    bool isOutside(const Spcd::Sample &sample) const; // of the control limits

    // Reads the rest. `from` and `to` are stamps; an empty `from`: as far as live records reach back.
    void load(const QString &from, const QString &to, int most);
};
