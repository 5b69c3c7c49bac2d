// Numbers that follow from user-defined fields: calculations and factors.
#pragma once
#include "data/fields/FieldSet.h"

namespace modFields {

struct Calculation {
    QString machine;
    QString dateTime;      // stamp of the moment that it is for
    QString variables;     // comma list
    QString formula;       // with the variables in double quotes
    QString referenceDate; // the value of DATEASREF
    // On the machine then; else they are asked for.
    std::optional<QString> persons = {};
};
// Comes in as the caller knows it, and leaves as the fields have it.
struct FoundCycle {
    float cycleTime = 0;
    float cycleQuantity = 0;
    bool bothKnown = false;    // the fields had both
    bool isDatesBased = false; // the formula compared two dates
    bool isEvaluated = false;  // else it can't be
};
// With the values of the set; 0 for a formula that can't be evaluated. Beside fields a formula may
// use DATEASREF, CREATED, NUMOPERS, CYCLET and CYCLEQ.
float CalculateFieldValues(const Calculation &calculation, FoundCycle &cycle, const FieldSet &set = fields());

// How much one piece counts: 1 unless equivalence is used. A factor that was entered for the record
// multiplies the product's, and one that wasn't changes nothing. What can't be asked is no factor: they
// throw.
double GetEquivalenceFactor(const QString &machine, const QString &product, const QString &standard,
                            const QString &record, bool useEquivalence);
double ReadFactorFieldValue(const QString &product, const QString &standard, const QString &record,
                            double factor);
// factor: the text of its field. An equivalence of 0 counts as 1.
double withFactor(double equivalence, const QString &factor);
// As it stands in the current set, before it is stored: 1 without one.
double EnteredFactor();

} // namespace modFields
