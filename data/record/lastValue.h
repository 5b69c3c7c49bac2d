// Whether an entry differs from what a machine's last record holds: changes of products and order numbers are
// confirmed before they are stored.
#pragma once
#include <QString>

namespace modMain {

struct FieldEntry {
    QString machine;
    QString dateTime;
    QString value;
    QString table; // whose key is machine and stamp
    QString field;
};
// last: the value before; it stays as it is when there is no record in the days that live records reach back.
bool FieldChangedSince(const FieldEntry &entry, QString &last);

struct FieldDecision {
    bool hasChanged = false;
    bool isCancelled = false;
    QString value; // to go on with
};
// Asks whether the new value counts; silent: it does. The question names the two arguments.
FieldDecision ConfirmFieldChange(const FieldEntry &entry, const QString &argument1, const QString &argument2,
                                 bool silent);

} // namespace modMain
