/*
 * Answers questions about tables and changes rows in them. The two field searches work on a
 * selection that is already open: they scan its fetched rows, move its position and leave the
 * outcome as its error. Deleting starts from the current row of such a selection but goes to the
 * server, while the existence checks, the image update, the relation check and the baseline copy
 * need no open selection and work with table names.
 */
#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "core/db/SqlNames.h"
#include "core/system/RunTimeError.h"
#include "platform/regional.h"

#include <QFile>

using namespace Qt::StringLiterals;

namespace {

// Relation messages name elements until they are this long.
constexpr int relationMessageLength = 99;

// Both bounds are allowed, and they are tested before the caller rounds: 32767.4 as "int"
// overflows although it would round to 32767.
double numberOf(const QString &text, double lowest, double highest) {
    const std::optional<double> number = localform::toNumber(text);
    if (!number)
        throw RunTimeError(RunTimeError::TypeMismatch, u"Type mismatch"_s);
    if (*number < lowest || *number > highest)
        throw RunTimeError(RunTimeError::Overflow, u"Overflow"_s);
    return *number;
}

// An id text as a value of the named type. Nothing for a type that is not known.
std::optional<QVariant> typedId(const QString &id, const QString &type) {
    if (type == u"string")
        return id;
    if (type == u"long")
        return int(
            std::nearbyint(numberOf(id, std::numeric_limits<int>::min(), std::numeric_limits<int>::max())));
    // "int" has a 16-bit range here and "long" the 32-bit one. In the default rounding mode
    // nearbyint takes halves to the even neighbour, so 2.5 becomes 2 and 3.5 becomes 4.
    if (type == u"int")
        return int(std::nearbyint(numberOf(id, -32768, 32767)));
    if (type == u"byte")
        return int(std::nearbyint(numberOf(id, 0, 255)));
    if (type == u"single" || type == u"double")
        return numberOf(id, -std::numeric_limits<double>::max(), std::numeric_limits<double>::max());
    if (type == u"date")
        return VarnekUtiCommon::ParseDateText(id, true).toString(u"yyyy-MM-dd HH:mm:ss"_s);
    return {};
}

} // namespace

// Scans from row 0 whatever the current position is, so repeating a call finds the same row again.
// Without a match the position stays where it was.
void EDB::FindRecordByField(int db, int column, const QString &value) {
    const odbc::ResultSet *result = Res(db);
    if (!result || column < 0 || column >= result->columnCount()) {
        LetLastError(db, result ? UnknownColumn : SelectionEmpty);
        return;
    }
    // Numbers are compared by value only when the column is numeric and the wanted text parses;
    // otherwise the texts are compared without regard to case.
    const std::optional<double> number =
        odbc::isNumberType(result->columnType(column)) ? localform::toNumber(value) : std::nullopt;
    const QString wanted = value.toUpper();
    for (int row = 0; row < result->rowCount(); ++row) {
        // NULL never matches, not even an empty wanted text.
        if (result->isNull(row, column))
            continue;
        const bool found = number ? result->utf8(row, column).toDouble() == *number
                                  : result->text(row, column).toUpper() == wanted;
        if (found) {
            GotoIndex(db, row);
            LetLastError(db, Success);
            return;
        }
    }
    LetLastError(db, RecordNotFound);
}

// Without a selection the index is -1, and FindRecordByField then chooses between SelectionEmpty
// and UnknownColumn.
void EDB::FindRecordByFieldName(int db, const QString &field, const QString &value) {
    const odbc::ResultSet *result = Res(db);
    FindRecordByField(db, result ? result->columnIndex(field) : -1, value);
}

// The id is looked for in the table's first column. A malformed or too large number throws from
// typedId, while an unknown type or a failed query gives false.
bool EDB::ExistsRecordById(const QString &table, const QString &id, const QString &type) {
    const std::optional<QVariant> value = typedId(id, type);
    const QString column = value ? firstColumn(sqlTable(table)) : QString();
    if (column.isEmpty())
        return false;
    const auto row =
        query(u"SELECT 1 FROM %1 WHERE %2=? LIMIT 1"_s.arg(sqlTable(table), sqlColumn(column)), {*value});
    return row && row->rowCount() > 0;
}

// Empty, with the error set, when the table can't be reached.
QString EDB::firstColumn(const QString &table) {
    if (m_onlyOffline) {
        // LIMIT 0 fetches no rows, but the result still carries the column names.
        const auto empty = query(u"SELECT * FROM %1 LIMIT 0"_s.arg(table));
        return empty ? empty->columnName(0) : QString();
    }
    odbc::Connection *connection = inTransaction() ? m_write.get() : m_read.get();
    if (!connection)
        return {};
    const auto &columns = connection->columns(table);
    if (!columns.empty())
        return columns.front().name;
    LetLastError(0, connection->lastError().number);
    return {};
}

// Gives 0, 1 or 2, where 2 stands for two or more; the limit spares counting the whole table. A
// failed query also gives 0.
int EDB::CheckOne(const QString &table) {
    const auto rows = query(u"SELECT 1 FROM %1 LIMIT 2"_s.arg(sqlTable(table)));
    return rows ? rows->rowCount() : 0;
}

bool EDB::TableIsNotEmpty(const QString &table) {
    return CheckOne(table) > 0;
}

// Deletes the current row, known by its key; the selection itself keeps it.
void EDB::DeleteRecord(int db) {
    Slot *selection = slot(db);
    if (!selection || Eof(db) || Bof(db)) {
        LetLastError(db, SelectionEmpty);
        return;
    }
    const QString table = sqlTable(selection->table, selection->baseline);
    const auto columns = m_read ? m_read->columns(table) : std::vector<odbc::ColumnInfo>();
    // With a key, only the key columns form the condition. Without one, each column has to match,
    // and LIMIT 1 below keeps further identical rows.
    const bool hasKey =
        std::any_of(columns.begin(), columns.end(), [](const auto &column) { return column.key; });
    QStringList conditions;
    QVariantList values;
    for (const odbc::ColumnInfo &column : columns) {
        if (hasKey && !column.key)
            continue;
        const int index = selection->result->columnIndex(column.name);
        // The selection must contain the columns that the condition needs. If one is missing,
        // nothing is deleted, because a shorter condition could hit another row.
        if (index < 0) {
            selection->error = UnknownColumn;
            return;
        }
        conditions << sqlColumn(column.name) + u"=?"_s;
        values << selection->result->text(selection->position, index);
    }
    if (conditions.isEmpty()) {
        selection->error = odbc::Error::ConnectionLost;
        return;
    }
    const qint64 deleted = execute(
        u"DELETE FROM "_s + table + u" WHERE "_s + conditions.join(u" AND "_s) + u" LIMIT 1"_s, values);
    // Zero means that the row no longer matched on the server; a negative count means that the
    // statement failed.
    selection->error = deleted > 0 ? Success : deleted == 0 ? RecordNotFound : m_writeError.number;
}

bool EDB::SaveImage(const QString &fileName, const QString &table, const QString &where,
                    const QString &column) {
    QFile file(fileName);
    if (where.trimmed().isEmpty() || !file.open(QIODevice::ReadOnly))
        return false;
    const QByteArray image = file.readAll();
    // A read that broke off would otherwise store a truncated image.
    if (file.error() != QFile::NoError)
        return false;
    // One arg call fills the three places together, so a "%1" within the condition, as in a LIKE
    // pattern, isn't taken for a placeholder. Zero changed rows count as success.
    return execute(u"UPDATE %1 SET %2=? WHERE %3"_s.arg(sqlTable(table), sqlColumn(column),
                                                        sqlnames::prepared(where)),
                   {image}) >= 0;
}

bool EDB::CheckIfInRel(const QString &table, const QString &checkField, const QString &showField,
                       const QString &id, int keyPart, const QString &separator, QString &message) {
    message.clear();
    bool found = false;
    // INSTR only narrows the rows: for id 12 it also lets 112 through. The comparison of whole
    // parts below decides.
    EdbRows rows({.table = table,
                  .fields = sqlColumn(checkField) + u',' + sqlColumn(showField),
                  .where = u"INSTR("_s + sqlColumn(checkField) + u',' + sqlText(id) + u")>0"_s});
    // The length is tested before each row, so the last name may exceed the limit. Stopping early
    // can't lose a match, as the message only grows once found is set.
    for (; rows && message.size() <= relationMessageLength; rows.next()) {
        const QString value = rows.text(checkField);
        const QStringList parts = separator.isEmpty() ? QStringList{value} : value.split(separator);
        // With keyPart -1 the id may stand in any part, otherwise only in that part, counted from
        // 0: "A;B" split at ";" has B at 1. The size test keeps an absent part, read as empty,
        // from matching an empty id.
        if (keyPart == -1 ? parts.contains(id)
                          : parts.value(keyPart, QString()) == id && keyPart < parts.size()) {
            found = true;
            message += rows.text(showField) + u',';
        }
    }
    return found;
}

// Both tables need the same columns in the same order, because the copy uses SELECT *. The result
// text is written only on failure.
bool EDB::BaselineCopyTo(const QString &table, const QString &idField, const QString &idValue, int baseline,
                         QString &result) {
    const QString copies = sqlTable(table, baseline);
    const QString condition = u" WHERE "_s + sqlnames::prepared(idField) + u'=' + sqlText(idValue);
    // What has gone since isn't in the plan any more.
    if (execute(u"DELETE FROM "_s + copies + condition) >= 0 &&
        execute(u"REPLACE INTO "_s + copies + u" SELECT * FROM "_s + sqlTable(table) + condition) >= 0)
        return true;
    result = m_writeError.text + u": "_s + QString::number(m_writeError.number);
    return false;
}
