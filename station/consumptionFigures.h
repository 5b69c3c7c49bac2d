// How what machines consumed compares with what would have been enough.
#pragma once
#include <QHash>
#include <QStringList>

namespace consumptionFigures {

// What there are limits for, and what one of it counts among the others.
using Weights = QHash<QString, double>;
QHash<QString, Weights> limitedTypes(); // by machine

// For each start, what would have been enough since then, in percent of what was consumed; 100 without
// either. Starts are stamps.
QList<double> efficiencies(const QString &machine, const Weights &types, const QStringList &starts);

} // namespace consumptionFigures
