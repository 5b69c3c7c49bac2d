// User-defined fields as far as no window is needed: definitions belong to an owner (a product, a standard),
// values to a record.
#pragma once
#include <QString>

namespace modFields {

// Gives the target copies of all definitions of the source. Stops at the first that can't be sent.
bool CopyFieldDefs(const QString &sourceOwner, const QString &targetOwner, QString *error = nullptr);
// Turns the values of a record from the source's definitions to those of the same variable and class that the
// target has.
bool MoveFieldValues(const QString &record, const QString &sourceOwner, const QString &targetOwner,
                     QString *error = nullptr);

} // namespace modFields
