// Makes the names in SQL texts that callers write fit for the server.
#pragma once
#include <QHash>
#include <QString>

namespace sqlnames {

// Outside of text literals: writes table names in lower case and puts columns whose names are SQL words into
// backquotes. Qualifiers ("z9mach.") are replaced as `qualifiers` tells, by their lower-case names.
QString prepared(const QString &text, const QHash<QString, QString> &qualifiers = {});

} // namespace sqlnames
