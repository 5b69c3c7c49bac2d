// Saves what has changed in the current user-defined fields, copies their definitions, and compares answers
// with what is stored. A refused change is told to the user here; the texts stay in the set, so that a
// further save can send them.
#pragma once
#include "data/fields/FieldSet.h"

namespace modFields {

// The values of an order, a production or a movement (PrFi). Fields of a standard take its definitions from
// the pushed set; those that it lacks are copied to copyOwner.
bool SaveFieldValues(const QString &values, const QString &machine, const QString &copyOwner,
                     const QString &record);
// The values of the control record (CtFi) that PrepareOwnerFields has loaded.
bool SaveControlFieldValues(const QString &values);
// Nothing happens without a record: the values of counters have none.
bool DeleteOwnerFieldValues(const QString &values, const QString &record);

// Gives the owner a copy of every definition of the current set. Stops at the first that can't be sent.
bool CopyFieldDefsToOwner(const QString &owner);
// The same for one definition; its new id, or nothing when it can't be sent.
QString CopyFieldDef(const ProF &definition, const QString &owner, int order);
// Products, machines and areas have their definitions in one table: those of an id that a record of another
// table has, too, are both's. All of these throw when the database doesn't answer.
//
// To the owner's new id; what is not only its own stays there as well.
bool MoveOwnerFieldDefs(const QString &former, const QString &owner, const QString &table,
                        QString *error = nullptr);
// With the owner; those that are not only its own stay.
bool DeleteOwnerFieldDefs(const QString &owner, const QString &table, QString *error = nullptr);
// Those of one owner. Where values were recorded the definition stays, or nobody could read them any more.
bool DeleteUnusedFieldDefs(const QString &owner, QString *error = nullptr);
// How many values were recorded for these definitions of a table, also long ago. Throws when the database
// doesn't answer.
int CountRecordedValues(const QString &definitions, const QStringList &ids);
// Loads the values of the target, and over them those that the source has otherwise. False: it has none.
bool CopyFieldValuesFromOwner(const QString &source, const QString &target);

// Do the answers for some variables (joined by ";"; empty: all) differ from what the record has? Throws when
// the database doesn't answer.
bool HaveWatchedValuesChanged(const QString &values, const QString &record, const FieldAnswers &answers,
                              const QString &watched);

// What somebody has entered a value for: a stored record, or one of that moment. Neither: what the machine
// makes now.
struct ValueOf {
    QString record = {};
    QString stamp = {};
};
// Raises the alerts of the measure that watches a field; quality control puts it in.
using MeasureCheck = std::function<void(const QString &product, const QString &machine,
                                        const QString &variable, const QString &value, const ValueOf &of)>;
extern MeasureCheck checkMeasure;

} // namespace modFields
