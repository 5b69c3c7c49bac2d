// What a machine consumed in a period: the records, and what each of them stands for.
#pragma once
#include "data/consumption/Consumption.h"

struct ConsumptionPeriod {
    QString machine;
    QString type;
    QString from;        // stamps
    QString to;          // not included
    QString person = {}; // empty: everybody
    // For views of months: records that have gone to history can't be changed.
    bool withHistory = false;

    QStringList tables(const QString &table) const { return tablesSince(table, from); }
    QStringList tablesSince(const QString &table, const QString &stamp) const;
};

struct RecordedConsumption : Consumption {
    float ConsRate = 0;      // of one piece, or of the time that limits are for; without both the quantity
    bool IsPrevious = false; // the last one before the period
    int LngTimeElapse = 0;   // seconds since the person's former one; 0: there is none
    QString Id_Prod;         // of the production or movement that caused it
    double pieces = 0;       // of the same
};

// They throw when the database doesn't answer.
namespace ConsumptionSet {

// In order, the previous one first.
QList<RecordedConsumption> LoadByPeriod(const ConsumptionPeriod &period);
// What the machine consumed any of.
QStringList LoadTypes(const ConsumptionPeriod &period);

} // namespace ConsumptionSet
