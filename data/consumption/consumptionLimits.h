// How what a machine consumed compares with what it may.
//
// Limits hold from a moment on. The closest ones count: those of the product in a state of the machine, of
// that state, of the machine. Persons add theirs. What a product consumes has limits of its own, for each
// piece.
#pragma once
#include "data/consumption/ConsLimits.h"
#include "data/consumption/ConsumptionSet.h"

namespace modCons {

struct JudgedConsumption : RecordedConsumption {
    ConsLimits limits;
    // What it would have been with a rate at the first target; nothing while nobody knows the time or pieces.
    std::optional<double> target;
    // The quantity of a person's first record is no rate: nobody knows in which time it was consumed.
    bool isRateKnown = false;
};
struct ConsAndLimits {
    QList<JudgedConsumption> records;
    QList<ConsLimits> limits; // each holds from its moment until the next one
    QString unit;             // of the quantities
    QString relationUnit;     // time that rates and limits are for; empty: none
    bool isPerPiece = false;  // they are for a piece

    QString perUnit() const; // "/h"; empty without limits
};
// Throws when the database doesn't answer.
ConsAndLimits LoadConsAndLimits(ConsumptionPeriod period);

// By the limits that the rate keeps to.
int ConsColorRole(const JudgedConsumption &record);

} // namespace modCons
