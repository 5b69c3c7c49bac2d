// The measures of a machine that the main window offers, and what it draws of those that are chosen.
#pragma once
#include "data/quality/MeasureSeries.h"

struct MeasureView {
    QString machine;     // empty: not read yet
    QString product;     // made there at the end of the period
    QStringList offered; // program-measure-description
    QStringList chosen;  // of these
    QList<MeasureSeries> series;

    struct Question {
        QString machine;
        QString to; // stamp: end of the period
        QStringList chosen;
        QString preferred; // beginning of the one to choose when none of these is offered
    };
    static MeasureView read(const Question &question); // beside the window
};
