/*
 * Replaces the text of a change by one that tells what the database holds at this moment.
 * instead() parses the text, lets tables that aren't copied pass, and gives insertions and updates
 * with an id to a helper that reads the row and writes the change anew; when that fails, the text
 * goes on as it came. leftBy() deals with changes that take rows away and lists the rows that
 * still match their conditions. Nothing is kept between calls.
 */
#include "station/presentRow.h"

#include "comm/SyncRange.h"
#include "comm/longestText.h"
#include "core/common/Change.h"
#include "core/common/modCommon.h"
#include "core/db/EDB.h"
#include "core/localstore/modDatabases.h"
#include "station/database.h"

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

// A failed query gives the text back as it came; that differs from no row, which gives nothing, so
// that a row that has gone isn't inserted again.
std::optional<QString> insertion(const Change &change, const QString &text) {
    const QString table = sqlTable(change.table);
    const QString key = modCommon::KeyCondition(*edb().ConWrite(), table, change.values);
    const auto row = edb().query(u"SELECT * FROM %1 WHERE %2"_s.arg(table, key));
    if (!row)
        return text;
    if (row->rowCount() == 0)
        return {};
    const QString present = rowsOf(change.table, *row).first();
    return present.isEmpty() ? text : present;
}

QString update(const Change &change, const QString &text) {
    const auto row = edb().query(u"SELECT * FROM %1 WHERE Id=?"_s.arg(sqlTable(change.table)), {change.id()});
    if (!row || row->rowCount() != 1)
        return text;
    // A copy that was handed over for a period lacks what had left it by then.
    const QStringList columns = change.assignedColumns();
    const QString key = SyncRange(change.table, {}, {}).key();
    if (!key.isEmpty() && columns.contains(key)) {
        // The update may have moved the row into the period of a copy that never had it, and an
        // update would find nothing there. An insertion brings it whole. One longer than
        // longestText falls through to the update below.
        const QString whole = rowsOf(change.table, *row).first();
        if (!whole.isEmpty() && whole.size() <= longestText)
            return whole;
    }
    ChangeRecord present = ChangeRecord::update(change.table);
    // Only the assigned columns are read again. If the row lacks one of them, a change with a gap
    // would result, so the original is kept.
    for (const QString &name : columns) {
        const int column = row->columnIndex(name);
        if (column < 0)
            return text;
        present.set(name, row->text(0, column));
    }
    present.where(u"Id"_s, change.id());
    return present.isValid() ? present.text() : text;
}

// Do the rows fall under the conditions no more after it?
bool takesAway(const Change &change) {
    const QStringList conditions = change.conditions.split(u'|'), columns = change.assignedColumns();
    const auto isSet = [&](const QString &condition) {
        return columns.contains(condition.section(u'=', 0, 0));
    };
    // An update without an id takes rows away if it assigns a column that its own conditions name:
    // with A=1|B=2, setting A can leave no row with A=1, while setting C removes none from the
    // conditions.
    return change.isRemoval() || (change.id().isEmpty() && std::ranges::any_of(conditions, isSet));
}

} // namespace

std::optional<QString> instead(const QString &text) {
    const Change change(text);
    if (!modDatabases::CopiedTables().contains(change.table))
        return text;
    if (change.isInsertion())
        return insertion(change, text);
    return change.isUpdate() && !change.id().isEmpty() ? update(change, text) : text;
}

QStringList leftBy(const QString &text) {
    const Change change(text);
    if (!takesAway(change) || change.conditions.isEmpty() ||
        !modDatabases::CopiedTables().contains(change.table))
        return {};
    const QString table = sqlTable(change.table);
    const QString condition =
        modCommon::BuildConditionList(*edb().ConWrite(), change.conditions, table, u" AND "_s);
    QStringList rows = rowsOf(change.table, *database::query(u"SELECT * FROM %1 WHERE %2 AND %3"_s.arg(
                                                table, modDatabases::CopiedRows(change.table), condition)));
    rows.removeAll(QString());
    return rows;
}

} // namespace presentRow
