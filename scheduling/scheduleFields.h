// Which columns order lists show, where a new order stands in them, and whether a machine owes results.
#pragma once
#include "core/ui/Window.h"
#include "data/fields/FieldSet.h"
#include "data/order/sche.h"

namespace modGUI_Uti {

// Masks: bit i shows column i + 1; the first column always shows. Who leaves the question gets the default
// mask, or keeps the current one.
qint64 ChooseScheduleFields(bool useDefault, qint64 defaultMask, qint64 currentMask);
QString ScheduleColumnsForFields(qint64 mask); // as SetupOwnerDrawGridColumns takes them

// Where the row of an order keeps the order of the list; -1 after telling the user that it is there already.
// changed: it has been edited, and the current person stands in it.
int ScheduleGridInsertRow(bool changed, const QList<sche::Row> &rows, sche::Row row, int sortColumn,
                          bool atEnd);

// The order's own fields, and those of its standard.
modFields::FieldsRequest FieldsOf(const sche &order);
// What a new order takes from another one of the same product, by variable: fields that inherit, but no lot.
// A part of the other order takes all fields. Each has its own numbers. typed: for the other one, not stored
// yet.
enum class CopyOf { Order, Part };
QHash<QString, QStringList> FieldsToCopy(const sche &other, const QString &product,
                                         const QHash<QString, QStringList> &typed,
                                         CopyOf use = CopyOf::Order);
// Puts values that were typed, by variable, into the current set of user-defined fields.
void TakeTypedFields(const QHash<QString, QStringList> &typed);

// True: the machine has worked too long without a result, and production recording is open.
bool ScheduleNeedsResults(ui::Form *returnTo, const QString &machine);

} // namespace modGUI_Uti
