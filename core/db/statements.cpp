/*
 * Passes statements on to the database in force and turns a refusal or a missing result into a
 * RunTimeError, so that callers needn't test for it.
 */
#include "core/db/statements.h"

#include "core/db/requireAnswer.h"

using namespace Qt::StringLiterals;

namespace database {

qint64 execute(const QString &statement, const QVariantList &values) {
    QString error;
    const qint64 changed = edb().execute(statement, values, &error);
    // Zero changed rows are a valid answer and go back to the caller.
    if (changed < 0)
        throw RunTimeError(edb().writeError().number, error);
    return changed;
}

std::shared_ptr<const odbc::ResultSet> query(const QString &statement, const QVariantList &values) {
    if (auto rows = edb().query(statement, values))
        return rows;
    const odbc::Connection *asked = edb().inTransaction() ? edb().ConWrite() : edb().ConRead();
    const QString reason = asked ? u": "_s + asked->lastError().text : QString();
    throw RunTimeError(edb().GetLastError(0), u"No answer from the database"_s + reason);
}

} // namespace database
