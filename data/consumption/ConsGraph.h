// What the main window draws of a machine's consumption. They throw when the database doesn't answer.
#pragma once
#include "data/consumption/ConsLimits.h"
#include "data/consumption/ConsumptionSet.h"

namespace modCons {

struct ConsGraph {
    struct Value {
        QString stamp;
        double value = 0;
    };
    QString from, to; // stamps
    QString unit;     // such as kWh/h, kg or EUR
    QList<Value> values;
    QList<ConsLimits> limits; // of rates; each holds until the next one
};

// The rate of one type between its limits.
ConsGraph LoadConsRates(const ConsumptionPeriod &period);
// How quantity, CO2 or cost has grown: of one type, or of all without one. Quantities of several are added up
// by the equivalences of their types.
enum class Growth { Quantity, CO2, Cost };
ConsGraph LoadGrowth(Growth of, const ConsumptionPeriod &period);

} // namespace modCons
