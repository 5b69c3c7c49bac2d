#include "station/database.h"

#include "core/localstore/VarnecPDB.h"

namespace database {

qint64 execute(const QString &statement, const QVariantList &values) {
    QString error;
    const qint64 changed = edb().execute(statement, values, &error);
    if (changed < 0)
        throw RunTimeError(edb().writeError().number, error);
    return changed;
}

void write(const ChangeRecord &change) {
    QString error = change.error();
    if (!error.isEmpty() || VarnecPDB::ApplyChange(change.text(), true, &error) != VarnecPDB::Applied)
        throw RunTimeError(edb().writeError().number, error);
}

} // namespace database
