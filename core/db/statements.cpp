#include "core/db/statements.h"

#include "core/db/requireAnswer.h"

namespace database {

qint64 execute(const QString &statement, const QVariantList &values) {
    QString error;
    const qint64 changed = edb().execute(statement, values, &error);
    if (changed < 0)
        throw RunTimeError(edb().writeError().number, error);
    return changed;
}

std::shared_ptr<const odbc::ResultSet> query(const QString &statement, const QVariantList &values) {
    auto rows = edb().query(statement, values);
    requireAnswer();
    return rows;
}

} // namespace database
