#include "station/TableFeed.h"

#include "comm/SyncRange.h"
#include "comm/handOver.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "core/localstore/TableSum.h"
#include "core/localstore/modDatabases.h"
#include "station/Settings.h"
#include "station/TerminalQueue.h"
#include "station/database.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int everything = 0; // among the groups of a synchronisation window

// Records are found machine by machine: the server would search all that was ever recorded for a time alone.
QString periodOf(const QString &key, const QString &from, const QString &to) {
    if (key != u"MachDate") {
        const QString time = key == u"DateTime" ? key : u"RIGHT(%1,14)"_s.arg(key);
        return time + u">="_s + sqlText(from) + u" AND "_s + time + u'<' + sqlText(to);
    }
    QStringList parts{machineRange({}, from, to)}; // an order may have no machine yet
    for (EdbRows machines({.table = u"Mach"_s, .fields = u"Id"_s}); machines; machines.next())
        parts << machineRange(machines.text("Id"), from, to);
    return u'(' + parts.join(u") OR ("_s) + u')';
}

std::shared_ptr<const odbc::ResultSet> readRows(const QString &table, const SyncRange &range,
                                                const QString &from, const QString &to) {
    const QString period =
        range.isWholeTable() || from.isEmpty() ? u"TRUE"_s : periodOf(range.key(), from, to);
    return database::query(u"SELECT * FROM %1 WHERE %2 AND (%3)"_s.arg(
        sqlTable(table), modDatabases::CopiedRows(table), period));
}

// Without those whose keys no message can carry.
QStringList recordsOf(const QString &table, const QString &from, const QString &to) {
    const SyncRange range(table, from, to);
    const auto rows = readRows(table, range, from, to);
    QStringList columns, changes;
    for (int column = 0; column < rows->columnCount(); ++column)
        columns << rows->columnName(column);
    for (int row = 0; row < rows->rowCount(); ++row)
        changes << range.record(columns, [&](int column) { return rows->text(row, column); }).text();
    changes.removeAll(QString());
    return changes;
}

void sendTables(const QStringList &terminals, const QStringList &tables, const TableFeed::Request &request) {
    QStringList changes;
    for (const QString &table : tables) {
        changes << SyncRange(table, request.from, request.to).clearing(request.deleteFirst).text();
        changes << recordsOf(table, request.from, request.to);
    }
    const QString total = QString::number(changes.size());
    const bool hasConfiguration = std::any_of(tables.begin(), tables.end(), modCommon::IsLocalCopyTable);
    QList<VarnekCom::Message> messages;
    const auto add = [&, stamp = VarnekUtiCommon::GetNowStamp()](const QString &content,
                                                                 const QString &change = {}) {
        messages.append({stamp, u"CENTRAL"_s, content, change});
    };
    add(QStringList{u"[SE]"_s, total, QString::number(request.group), request.from, request.to,
                    request.deleteFirst ? u"1"_s : u"0"_s, u"0"_s}
            .join(u'|'));
    for (const QString &change : std::as_const(changes))
        add(u"[SM]"_s, change);
    if (tables.contains(u"Devi"_s))
        add(u"[UD]"_s);
    add(u"[SN]|%1|%2"_s.arg(total, hasConfiguration ? u"R"_s : QString()));
    TerminalQueue::add(terminals, messages);
}

QList<int> sumsOf(const QString &table, const QStringList &stamps) {
    const QString from = stamps.first(), to = stamps.last();
    const auto rows = readRows(table, SyncRange(table, from, to), from, to);
    TableSum sum(table, modDatabases::LocalColumns(table), stamps);
    for (int row = 0; row < rows->rowCount(); ++row)
        sum.add([&](int column) { return rows->text(row, column); });
    return sum.sums();
}

} // namespace

void TableFeed::send(const QStringList &terminals, const Request &request) {
    sendTables(terminals, modMain::SynchronizedTables(request.group), request);
}

void TableFeed::update(const QString &terminal, const QString &from, const QString &to,
                       const QStringList &sums) {
    QStringList tables;
    if (sums.isEmpty()) {
        tables = modDatabases::CopiedTables();
    } else {
        const modMain::SumSlots wanted{settings().number(u"UpdMax"_s), settings().number(u"DivMin"_s)};
        qsizetype place = 0;
        for (const modMain::SumField &field : modMain::SyncSums(from, to, wanted, sumsOf)) {
            if (sums.value(place++) != field.text())
                tables << field.tables;
        }
        tables.removeDuplicates();
    }
    if (tables.isEmpty())
        return TerminalQueue::add({terminal},
                                  {{VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s, u"[U2]|0"_s, {}}});
    sendTables({terminal}, tables, {everything, from, to, true});
}

void TableFeed::renew(const QStringList &terminals) {
    const QDateTime now = Regional::SafeNow();
    sendTables(terminals, modDatabases::CopiedTables(),
               {everything, VarnekUtiCommon::DateToStamp(now.addDays(-settings().number(u"UpdMax"_s))),
                VarnekUtiCommon::DateToStamp(now), true});
}

QStringList TableFeed::rows(const QString &table) {
    return recordsOf(table, {}, {});
}
