// How what machines consumed compares with what would have been enough.
#pragma once
#include <QHash>
#include <QStringList>

namespace consumptionFigures {

QHash<QString, QStringList> limitedTypes(); // by machine: what it has limits for

struct Sum {
    double target = 0; // what would have been enough
    double consumed = 0;
};
using Sums = QHash<QString, QList<Sum>>; // by type, since each start

// Adds what the machine consumed from one moment to another. Starts are stamps, too.
void count(Sums &sums, const QString &machine, const QStringList &types, const QStringList &starts,
           const QString &from, const QString &to);
// For each start, what would have been enough since then, in percent of what was consumed; 100 without
// either. Kilowatt-hours and litres have no sum: each type counts by its own target.
QList<double> efficiencies(const Sums &sums, qsizetype starts);

} // namespace consumptionFigures
