#include "station/presentRow.h"

#include "comm/SyncRange.h"
#include "comm/longestText.h"
#include "core/common/modCommon.h"
#include "core/db/EDB.h"
#include "core/localstore/modDatabases.h"
#include "station/database.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace presentRow {
namespace {

// As insertions.
QStringList rowsOf(const QString &table, const odbc::ResultSet &rows) {
    QStringList columns, changes;
    for (int column = 0; column < rows.columnCount(); ++column)
        columns << rows.columnName(column);
    for (int row = 0; row < rows.rowCount(); ++row)
        changes << SyncRange(table, {}, {})
                       .record(columns, [&](int column) { return rows.text(row, column); })
                       .text();
    return changes;
}

std::optional<QString> insertion(const QString &table, const QString &values, const QString &change) {
    const QString key = modCommon::KeyCondition(*edb().ConWrite(), sqlTable(table), values);
    const auto row = edb().query(u"SELECT * FROM %1 WHERE %2"_s.arg(sqlTable(table), key));
    if (!row)
        return change;
    if (row->rowCount() == 0)
        return {};
    const QString present = rowsOf(table, *row).first();
    return present.isEmpty() ? change : present;
}

QString update(const QString &table, const QString &assignments, const QString &id, const QString &change) {
    const auto row = edb().query(u"SELECT * FROM %1 WHERE Id=?"_s.arg(sqlTable(table)), {id});
    if (!row || row->rowCount() != 1)
        return change;
    // A copy that was handed over for a period lacks what had left it by then.
    const QString key = SyncRange(table, {}, {}).key();
    if (!key.isEmpty() && (u'|' + assignments).contains(u'|' + key + u'=')) {
        const QString whole = rowsOf(table, *row).first();
        if (!whole.isEmpty() && whole.size() <= longestText)
            return whole;
    }
    ChangeRecord present = ChangeRecord::update(table);
    for (const QString &assignment : assignments.split(u'|')) {
        const QString name = assignment.section(u'=', 0, 0);
        const int column = row->columnIndex(name);
        if (column < 0)
            return change;
        present.set(name, row->text(0, column));
    }
    present.where(u"Id"_s, id);
    return present.isValid() ? present.text() : change;
}

} // namespace

std::optional<QString> instead(const QString &change) {
    const QStringList fields = change.split(u'\t'); // table, operation, values, condition
    if (fields.size() != 4 || !modDatabases::CopiedTables().contains(fields[0]))
        return change;
    if (fields[1].startsWith(u'I'))
        return insertion(fields[0], fields[2], change);
    static const QRegularExpression byId(u"(?:^|\\|)Id=([^|]+)"_s);
    const QRegularExpressionMatch id = byId.match(fields[3]);
    return fields[1].startsWith(u'U') && id.hasMatch() ? update(fields[0], fields[2], id.captured(1), change)
                                                       : change;
}

QStringList leftBy(const QString &deletion) {
    const QStringList fields = deletion.split(u'\t'); // table, operation, values, condition
    if (fields.size() != 4 || !fields[1].startsWith(u'D') || fields[3].isEmpty() ||
        !modDatabases::CopiedTables().contains(fields[0]))
        return {};
    const QString table = sqlTable(fields[0]);
    const QString condition = modCommon::BuildConditionList(*edb().ConWrite(), fields[3], table, u" AND "_s);
    QStringList rows = rowsOf(fields[0], *database::query(u"SELECT * FROM %1 WHERE %2 AND %3"_s.arg(
                                             table, modDatabases::CopiedRows(fields[0]), condition)));
    rows.removeAll(QString());
    return rows;
}

} // namespace presentRow
