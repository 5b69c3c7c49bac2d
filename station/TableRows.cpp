#include "station/TableRows.h"

#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "core/localstore/TableSum.h"
#include "core/localstore/modDatabases.h"
#include "station/database.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int atOnce = 1000;

// Records are found machine by machine: the server would search all that was ever recorded for a time alone.
// And it compares each row with each range of a question: a few machines at a time are ten times as fast.
QStringList periodsOf(const QString &key, const QString &from, const QString &to) {
    if (key != u"MachDate") {
        const QString time = key == u"DateTime" ? key : u"RIGHT(%1,14)"_s.arg(key);
        return {time + u">="_s + sqlText(from) + u" AND "_s + time + u'<' + sqlText(to)};
    }
    constexpr qsizetype few = 10;
    const QStringList machines =
        QStringList{QString()} +
        database::query(u"SELECT Id FROM z9mach"_s)->texts(0); // an order may have none yet
    QStringList periods;
    for (qsizetype first = 0; first < machines.size(); first += few)
        periods << machineRanges(machines.mid(first, few), from, to);
    return periods;
}

// Somebody may give configured rows another id between two portions: then they would be in neither.
bool keepsIds(const QString &table) {
    return !modCommon::IsLocalCopyTable(table) && modDatabases::LocalKeys(table) == QStringList{u"Id"_s};
}

} // namespace

TableRows::TableRows(const QString &table, const QString &from, const QString &to)
    : m_table(table), m_from(from), m_to(to), m_range(table, from, to) {}

// In one question: a record that gets another machine meanwhile would be in none of several.
std::shared_ptr<const odbc::ResultSet> TableRows::read(const QString &columns) const {
    const bool isAll = m_range.isWholeTable() || m_from.isEmpty();
    QStringList parts;
    for (const QString &period : isAll ? QStringList{u"TRUE"_s} : periodsOf(m_range.key(), m_from, m_to))
        parts << u"SELECT %1 FROM %2 WHERE %3 AND %4"_s.arg(columns, sqlTable(m_table),
                                                            modDatabases::CopiedRows(m_table), period);
    return database::query(parts.join(u" UNION ALL "_s));
}

int TableRows::count() const {
    int count = 0;
    for (const QString &part : read(u"COUNT(*)"_s)->texts(0))
        count += part.toInt();
    return count;
}

QStringList TableRows::ids() const {
    return read(u"Id"_s)->texts(0);
}

QStringList TableRows::all() const {
    return changes(*read(u"*"_s));
}

// Without those that no message can carry.
QStringList TableRows::changes(const odbc::ResultSet &rows) const {
    QStringList columns, changes;
    for (int column = 0; column < rows.columnCount(); ++column)
        columns << rows.columnName(column);
    for (int row = 0; row < rows.rowCount(); ++row)
        changes << m_range.record(columns, [&](int column) { return rows.text(row, column); }).text();
    changes.removeIf([](const QString &change) { return change.isEmpty() || isTooLong(change); });
    return changes;
}

bool TableRows::isTooLong(const QString &message) {
    constexpr qsizetype longest = 8000; // a terminal takes no longer frame
    if (message.size() <= longest)
        return false;
    qWarning().noquote() << "Too long for a terminal:" << message.section(u'\t', 0, 1);
    return true;
}

QStringList TableRows::next(const QStringList &moved) {
    QStringList portion;
    if (!m_left) {
        const bool isInPortions = keepsIds(m_table);
        portion = isInPortions ? QStringList() : all();
        m_left = isInPortions ? ids() + moved : QStringList();
        m_left->removeDuplicates();
    }
    while (portion.isEmpty() && !m_left->isEmpty()) {
        const QStringList ids = m_left->mid(0, atOnce);
        portion = changes(*database::query(
            u"SELECT * FROM %1 WHERE Id IN (%2)"_s.arg(sqlTable(m_table), sqlTextList(ids))));
        m_left->remove(0, ids.size());
    }
    return portion;
}

QList<int> TableRows::sums(const QString &table, const QStringList &stamps) {
    TableSum sum(table, modDatabases::LocalColumns(table), stamps);
    const auto rows = TableRows(table, stamps.first(), stamps.last()).read(u"*"_s);
    for (int row = 0; row < rows->rowCount(); ++row)
        sum.add([&](int column) { return rows->text(row, column); });
    return sum.sums();
}
