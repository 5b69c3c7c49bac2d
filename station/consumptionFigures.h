// How what machines consumed compares with what would have been enough.
#pragma once
#include <QHash>
#include <QStringList>

namespace consumptionFigures {

QHash<QString, QStringList> limitedTypes(); // by machine: what it has limits for

// For each start, what would have been enough since then, in percent of what was consumed; 100 without
// either. Kilowatt-hours and litres have no sum: each type counts by its own target. Starts are stamps.
QList<double> efficiencies(const QString &machine, const QStringList &types, const QStringList &starts);

} // namespace consumptionFigures
