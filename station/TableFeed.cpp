#include "station/TableFeed.h"

#include "comm/SyncRange.h"
#include "comm/modMain_sync.h"
#include "core/common/modCommon.h"
#include "core/localstore/modDatabases.h"
#include "station/TerminalQueue.h"
#include "station/database.h"

using namespace Qt::StringLiterals;

namespace {

ChangeRecord recordOf(const QString &table, const odbc::ResultSet &rows, int row, const QStringList &keys) {
    ChangeRecord change = ChangeRecord::insertOrReplace(table);
    for (int column = 0; column < rows.columnCount(); ++column) {
        if (keys.contains(rows.columnName(column), Qt::CaseInsensitive))
            change.key(rows.text(row, column));
        else
            change.value(rows.text(row, column));
    }
    if (const int id = rows.columnIndex(u"Id"); id >= 0)
        change.where(u"Id"_s, rows.text(row, id));
    return change;
}

// What clears the copy, and the records.
QStringList changesOf(const QString &table, const TableFeed::Request &request) {
    const SyncRange range(table, request.from, request.to);
    const bool isPart = !range.isWholeTable() && !request.from.isEmpty();
    const QString period =
        isPart ? u" WHERE RIGHT(%1,14)>=? AND RIGHT(%1,14)<?"_s.arg(range.key()) : QString();
    const auto rows = edb().query(u"SELECT * FROM "_s + sqlTable(table) + period,
                                  isPart ? QVariantList{request.from, request.to} : QVariantList());
    if (!rows)
        throw RunTimeError(edb().GetLastError(0), table);
    QStringList changes{range.clearing(request.deleteFirst).text()};
    const QStringList keys = modDatabases::LocalKeys(table);
    for (int row = 0; row < rows->rowCount(); ++row)
        changes << recordOf(table, *rows, row, keys).text();
    changes.removeAll(QString()); // a key that no message can carry
    return changes;
}

} // namespace

void TableFeed::send(const QStringList &terminals, const Request &request) {
    const QStringList tables = modMain::SynchronizedTables(request.group);
    QStringList changes;
    for (const QString &table : tables)
        changes << changesOf(table, request);
    const QString stamp = VarnekUtiCommon::GetNowStamp();
    const QString total = QString::number(changes.size());
    const bool hasConfiguration = std::any_of(tables.begin(), tables.end(), modCommon::IsLocalCopyTable);
    for (const QString &terminal : terminals) {
        const auto add = [&](const QString &content, const QString &change = {}) {
            TerminalQueue::add(terminal, {stamp, u"CENTRAL"_s, content, change});
        };
        add(QStringList{u"[SE]"_s, total, QString::number(request.group), request.from, request.to,
                        request.deleteFirst ? u"1"_s : u"0"_s, u"0"_s}
                .join(u'|'));
        for (const QString &change : changes)
            add(u"[SM]"_s, change);
        if (tables.contains(u"Devi"_s))
            add(u"[UD]"_s);
        add(u"[SN]|%1|%2"_s.arg(total, hasConfiguration ? u"R"_s : QString()));
    }
}
