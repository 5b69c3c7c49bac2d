// Statements whose refusal ends the work that they belong to.
#pragma once
#include "core/db/EDB.h"

namespace database {

// Rows changed. Throws when the server refuses.
qint64 execute(const QString &statement, const QVariantList &values = {});
// Throws when there is no answer.
std::shared_ptr<const odbc::ResultSet> query(const QString &statement, const QVariantList &values = {});

} // namespace database
