/*
 * Decides which tables a terminal needs and queues them as one series of messages. send() takes
 * the tables of a group, update() those whose sums differ, renew() the copied ones without
 * comparing; they meet in sendTables(), which frames the tables with a start and an end message.
 * Rows are only counted here, not put into the queue.
 */
#include "station/TableFeed.h"

#include "comm/handOver.h"
#include "core/common/modCommon.h"
#include "core/localstore/modDatabases.h"
#include "station/Settings.h"
#include "station/TableRows.h"
#include "station/TerminalQueue.h"
#include "station/database.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int everything = 0; // among the groups of a synchronisation window

// A table waits as one message until its turn comes.
void sendTables(const QStringList &terminals, const QStringList &tables, const TableFeed::Request &request) {
    const QString stamp = VarnekUtiCommon::GetNowStamp();
    QList<VarnekCom::Message> messages;
    int total = 0;
    for (const QString &table : tables) {
        // One more than the rows, so an empty table counts too: tables with 12 and 0 rows give 13
        // and 1, a total of 14.
        const int count = 1 + TableRows(table, request.from, request.to).count();
        total += count;
        messages.append({stamp, u"CENTRAL"_s, TerminalQueue::wholeTable(request.from, request.to, count),
                         SyncRange(table, request.from, request.to).clearing(request.deleteFirst).text()});
    }
    const auto start = QStringList{u"[SE]"_s,
                                   QString::number(total),
                                   QString::number(request.group),
                                   request.from,
                                   request.to,
                                   request.deleteFirst ? u"1"_s : u"0"_s,
                                   u"0"_s};
    // Put in front afterwards, as the total is known only when the tables have been counted. The
    // end message repeats the same total.
    messages.prepend({stamp, u"CENTRAL"_s, start.join(u'|'), {}});
    if (tables.contains(u"Devi"_s))
        messages.append({stamp, u"CENTRAL"_s, u"[UD]"_s, {}});
    const bool hasConfiguration = std::any_of(tables.begin(), tables.end(), modCommon::IsLocalCopyTable);
    messages.append({stamp,
                     u"CENTRAL"_s,
                     u"[SN]|%1|%2"_s.arg(QString::number(total), hasConfiguration ? u"R"_s : QString()),
                     {}});
    // In a single call, so that start, tables and end are handed over as one series.
    TerminalQueue::add(terminals, messages);
}

} // namespace

void TableFeed::send(const QStringList &terminals, const Request &request) {
    sendTables(terminals, modMain::SynchronizedTables(request.group), request);
}

void TableFeed::update(const QString &terminal, const QString &from, const QString &to,
                       const QStringList &sums) {
    QStringList tables;
    // A terminal that says nothing about its copies gets them whole, without any sums being
    // computed.
    if (sums.isEmpty()) {
        tables = modDatabases::CopiedTables();
    } else {
        // These settings shape the sums, and the comparison works only if the terminal has divided
        // the period in the same way.
        const modMain::SumSlots wanted{settings().number(u"UpdMax"_s), settings().number(u"DivMin"_s)};
        qsizetype place = 0;
        for (const modMain::SumField &field : modMain::SyncSums(from, to, wanted, &TableRows::sums)) {
            // Sums are matched by position alone, so the place moves on for equal ones too. Beyond
            // the end of the list value() gives an empty string, which differs from a computed
            // sum.
            if (sums.value(place++) != field.text())
                tables << field.tables;
        }
        // Of who has which machine and area there is no sum: it may be lost with a change of them.
        if (std::ranges::any_of(tables, &modCommon::IsLocalCopyTable))
            tables << u"LiMa PeMa DeMa LiLi PeLi DeLi"_s.split(u' ');
        // Several sums can name the same table, and the ones just added may be there already; each
        // is to be sent once.
        tables.removeDuplicates();
    }
    // The terminal gets an answer even when nothing differs.
    if (tables.isEmpty())
        return TerminalQueue::add({terminal},
                                  {{VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s, u"[U2]|0"_s, {}}});
    // With deleteFirst, since rows that are gone from the shared database can't be sent as changes
    // and would remain in the copy.
    sendTables({terminal}, tables, {everything, from, to, true});
}

void TableFeed::renew(const QStringList &terminals, bool withRecords) {
    QStringList tables = modDatabases::CopiedTables();
    // Keeps the tables that are copied whole whatever the period, and drops those that a period
    // would cut.
    if (!withRecords)
        tables.removeIf([](const QString &table) { return !SyncRange(table, {}, {}).isWholeTable(); });
    sendTables(terminals, tables, {everything, {}, {}, true});
}

// Reads the table at once and bypasses the queue. Rows too long for a message are left out.
QStringList TableFeed::rows(const QString &table) {
    return TableRows(table, {}, {}).all();
}
