// Deletes records of shared tables by their ids; the configuration screens save with it.
#pragma once
#include <QString>

namespace VarnecPDB {

// ids: a comma list, empty elements don't count. name: what the messages call the records. The user is told
// of a record that could not be deleted, and the others go on; false then.
bool QueueRecordChanges(const QString &ids, const QString &table, const QString &name,
                        const QString &keyField = {});

} // namespace VarnecPDB
