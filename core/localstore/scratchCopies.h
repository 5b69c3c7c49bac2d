// On a terminal that works off-line a transaction changes scratch files beside the local copies. They are
// read in place of the copies until its end, and take their places with the commit.
#pragma once
#include <QString>

namespace scratchCopies {

// Before a transaction changes that table. False when there is a copy but no room for another.
bool make(const QString &table);
// Empty when the transaction has not changed that table.
QString path(const QString &table);
void commit();
void rollBack();

} // namespace scratchCopies
