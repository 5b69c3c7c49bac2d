// What belongs to a record besides its own row: it goes with the record, and along to another identifier.
// Records of what happened keep the former one for ever.
#pragma once
#include <QString>

namespace belongings {

enum class Of {
    Person,  // where they work and are planned, what they see and answer for, their dashboards
    Machine, // who works there, its standards, targets and exceptions
    Terminal,
    TimeUsage,
    // By their whole keys, what they consume. Their fields have rules of their own.
    Standard,
    MachineTimeUsage,
    InspectionTask, // its result fields, persons, date rules, products and time usages
};

// Nobody inherits it by getting the same identifier later.
bool remove(Of kind, const QString &id, QString *error = nullptr);
bool move(Of kind, const QString &former, const QString &now, QString *error = nullptr);

} // namespace belongings
