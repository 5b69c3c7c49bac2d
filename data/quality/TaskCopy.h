// What a self-inspection task has besides its own record, for a task that follows from it: on another
// machine, or with another code.
#pragma once
#include "data/fields/ProF.h"
#include "data/quality/Caue.h"

struct TaskCopy {
    QStringList persons;
    QList<Caue> rules;
    QList<ProF> fields;

    static TaskCopy of(const QString &task); // throws when the database doesn't answer
    // A task that only gets another code keeps its fields, and the values that refer to them.
    bool giveTo(const QString &task, bool keepsFields, QString *error = nullptr) const;
};
