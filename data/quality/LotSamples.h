// The samples of a lot stand at the moment of one of its records. Whoever changes or deletes that record
// takes them along, as a step of the same transaction:
//
//     const LotSamples samples(before);
//     return changeOrDelete() && samples.follow();
#pragma once
#include "data/record/Tspr.h"

class LotSamples {
public:
    explicit LotSamples(const Tspr &record); // while it has its former fields
    // To the record's new moment. One that is of the lot no more leaves them to the lot's record before;
    // without one they stay.
    bool follow() const;

private:
    struct Taken {
        QString measure; // machine-product-program-measure-
        QString variable;
        QString lot;
    };
    Tspr m_before;
    QList<Taken> m_samples;
};
