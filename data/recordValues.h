// Single values of records that screens ask for.
#pragma once
#include <QStringList>

namespace modMain {

// Of the record whose key field has that id; empty when there is none.
QString GetFieldValueById(const QString &id, const QString &table, const QString &keyField,
                          const QString &valueField);
int GetProgramType(const QString &product, const QString &program); // SPC; 0 when there is none
// Of the message that a link names, "Regi" and its id.
QString GetRecordSubject(const QString &link);
// The value at the place of the key, letter for letter; empty when there is none.
QString LookupByKey(const QString &key, const QStringList &values, const QStringList &keys);

} // namespace modMain
