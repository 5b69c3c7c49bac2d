// What a chart shows of one measure: its latest samples and the version that holds at their end. Read it
// beside the window (ScreenReader); drawing it asks nothing.
#pragma once
#include "data/quality/Meas.h"
#include "data/quality/Spcd.h"

struct MeasureSeries {
    QString machine;
    QString product;
    QString program;
    QString code; // of the measure
    Meas measure;
    QString unit;
    QList<Spcd::Sample> samples; // newest first
    // By sample: the message that tells why so long nothing was measured after it; empty without one.
    QStringList gapReasons;

    QString key() const { return QStringList{machine, product, program, code}.join(u'-'); }
    bool isOutside(const Spcd::Sample &sample) const; // of the control limits

    // Reads the rest. `from` and `to` are stamps; an empty `from`: as far as live records reach back.
    void load(const QString &from, const QString &to, int most);
};
