// What a transaction changes on a terminal that works off-line. The copies stay open until its end, and all
// questions of this program see the changes; after a power cut they are gone.
#pragma once
#include "platform/recordstore.h"

namespace copyTransaction {

// The copy of a table, to be changed by the transaction that is open. Nothing when there is no copy, or when
// it can't be changed: then there is an error text.
RecordFile *open(const QString &table, QString &error);
bool hasChanged(const QString &table);
void commit();
void rollBack();

} // namespace copyTransaction
