// What somebody measures, on its way into the database: values (table SPCD), their comments in the register,
// and the alerts that asked for them. All of it is stored together, or nothing.
#pragma once
#include "data/quality/Spcd.h"

struct CapturedValue {
    Spcd value;
    QString comment;
    // As they are stored; without an id the value is new.
    Spcd former = {};
    QString formerComment = {};
};

namespace capturedValues {

// As they were stored, in the order in which they were taken.
QList<CapturedValue> load(const QList<Spcd> &stored);

struct AnsweredAlert {
    QString id;
    bool isSeen = false; // it needs no more looking at
};
bool store(const QList<CapturedValue> &values, const QList<AnsweredAlert> &alerts, QString *error = nullptr);

} // namespace capturedValues
