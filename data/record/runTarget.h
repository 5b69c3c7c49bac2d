// How many pieces a machine should have made in the run that it is in, or was in.
#pragma once
#include <QString>

namespace modMain {

struct ProductionRun {
    QString machine;
    QString product;
    QString until;
    QString periodStart = {}; // nothing before counts; empty: all of the run
    QString production = {};  // the record to begin with, going back; empty: the latest one
    bool skipProduction = false;
};
// Up to a week back. Pauses don't count on terminals that have them.
double SumProductionQuantity(const ProductionRun &run);
// What its time usages should have brought from one stamp to another.
double SumUsageTargetQuantity(const QString &machine, const QString &product, const QString &start,
                              const QString &end, const QString &production);

} // namespace modMain
