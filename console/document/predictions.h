// What the prediction service has foreseen, held against the failures that happened; and the history that is
// still to be prepared for it. All of it works for the company whose turn it is, and throws when there is no
// answer.
#pragma once
#include <QString>

namespace console {

struct PredictionReport {
    int predicted = 0; // failures, and predictions without one, each once
    int successes = 0;
    int failures = 0; // all that happened between the first and the last predicted moment
    QString from;     // stamps of these
    QString to;
};
// Predictions made from one stamp up to another of which nobody was notified. Valid for so many minutes.
PredictionReport verifyPredictions(const QString &start, const QString &end, int validMinutes);

// Stamps; empty where there is nothing to prepare.
struct BigDataBounds {
    QString start;
    QString end;
};
// Of one machine, or of all.
BigDataBounds GetBigDataBounds(const QString &machine);

} // namespace console
