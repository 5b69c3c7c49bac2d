/*
 * Sends the records of local tables as change messages, so that the receiver's tables become like
 * these. SynchronizeTables() runs synchronize() and shows the text for the key that it returns.
 * That function counts the messages, checks that the changes can travel, and only then lets a
 * Transfer send the start, the tables in batches and the end. The first change of a table clears
 * the receiver's records and the others fill it again, so the order must be kept. An open
 * RecordFile is a cursor, which counting and collecting both move.
 */
#include "comm/handOver.h"

#include "comm/SyncRange.h"
#include "comm/VarnekCom.h"
#include "comm/longestText.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"

using namespace Qt::StringLiterals;

namespace modMain {

// Empty while nobody listens; Transfer::advance() checks that before it calls.
std::function<void(int, int)> synchronisationProgress;

namespace {

// A table with 450 changes goes out in parts of 200, 200 and 50.
constexpr qsizetype messagesAtOnce = 200;

const QString companyConfiguration =
    u"Devi Mach Macs Line GrLi Pers Team TePe Shif Prod ProF PrPr TiUs TiEx MTP1 MTP2 "
    "Unit Calc Peri CAut CAuE CAuF CAuP Even Meas PrPg Sour SPCi Comb ComV"_s;

const QStringList &groups() {
    // The place in this list is the group number, which also travels in the start message, so an
    // entry put in between would shift the later ones. Entry 3 has no tables but holds its place.
    static const QStringList tables = {
        companyConfiguration + u" TSTU TSPR TSIO PrFi Regi Rost Sche Ctrl CtFi SPCD SPCa"_s,
        companyConfiguration,
        u"TSTU TSPR TSIO PrFi Regi Sche Ctrl CtFi SPCD SPCa"_s,
        {},
        u"Devi"_s,
        u"Mach Macs"_s,
        u"Line GrLi"_s,
        u"Pers"_s,
        u"Team TePe"_s,
        u"Shif"_s,
        u"Prod ProF PrPr"_s,
        u"TiUs TiEx"_s,
        u"MaPr"_s,
        u"MTP1 MTP2"_s,
        u"Unit"_s,
        u"Calc"_s,
        u"Peri"_s,
        u"CAut CAuE CAuF CAuP"_s,
        u"Even"_s,
        u"Meas PrPg Sour SPCi"_s,
        u"Comb ComV"_s,
        u"TSTU"_s,
        u"TSPR TSIO PrFi"_s,
        u"Regi"_s,
        u"Sche"_s,
        u"Ctrl CtFi"_s,
        u"SPCD SPCa"_s,
    };
    return tables;
}

// The changes that make a receiver's table like this one; nothing when one of them can't travel.
std::optional<QStringList> changesOf(RecordFile &file, const SyncRange &range, bool clearWhole) {
    QStringList changes;
    // An unfit change is put on the list too, but then the whole list is dropped, so a table isn't
    // sent in part because of it.
    const auto add = [&](const ChangeRecord &change) {
        changes << change.text();
        return change.isValid() && changes.last().size() <= longestText;
    };
    QStringList columns;
    for (const RecordFile::Column &column : file.columns())
        columns << column.name;
    // Clearing has to come first; later it would remove records that were just sent.
    bool good = add(range.clearing(clearWhole));
    for (file.first(); good && !file.atEnd(); file.next()) {
        if (!range.contains(file.text(range.key())))
            continue;
        // The index means the same on both sides: the names were collected in the order of
        // file.columns(), and the function reads by that order.
        const auto messages = range.messages(columns, [&file](int column) { return file.text(column); });
        good = std::all_of(messages.begin(), messages.end(), add);
    }
    return good ? std::optional(changes) : std::nullopt;
}

// A receiver must neither wait for data that never come nor lose a table whose records can't travel: all is
// looked at before it hears of anything.
bool canTravel(const QStringList &tables, const QString &from, const QString &to, bool clearWhole) {
    // A table that can't be opened passes here; sendTables() goes on without it and has it
    // reported at the end.
    return std::all_of(tables.begin(), tables.end(), [&](const QString &table) {
        RecordFile file;
        return !VarnecPDB::OpenPdbTable(file, table, false, RecordFile::Read) ||
               changesOf(file, SyncRange(table, from, to), clearWhole);
    });
}

// One run of sending: where to, and how far it is.
class Transfer {
public:
    Transfer(const QString &destination, int total) : m_destination(destination), m_total(total) {
        // Shows 0 of the total before the first message goes out.
        advance(0);
    }

    bool send(const QString &content) { return send(QStringList{content}, {}); }

    bool sendTable(RecordFile &file, const SyncRange &range, bool clearWhole) {
        // Collected anew, not kept from canTravel(), so the file may have changed since. A record
        // that can't travel now still stops the table before its clearing is sent.
        const auto changes = changesOf(file, range, clearWhole);
        bool good = changes.has_value();
        for (qsizetype first = 0; good && first < changes->size(); first += messagesAtOnce) {
            const QStringList part = changes->mid(first, messagesAtOnce);
            good = send(QStringList(part.size(), u"[SM]"_s), part);
            advance(int(part.size()));
        }
        return good;
    }

private:
    bool send(const QStringList &contents, const QStringList &changes) {
        QList<VarnekCom::Message> messages;
        const QString stamp = VarnekUtiCommon::GetNowStamp();
        // Notices come with an empty list of changes, for which value() gives an empty text
        // instead of failing.
        for (qsizetype i = 0; i < contents.size(); ++i)
            messages.append({stamp, {}, contents[i], changes.value(i)});
        return VarnekCom::SendTogether(m_destination, messages);
    }

    void advance(int messages) {
        // Only the messages of tables are counted, as in the total; start, end and requests are
        // left out.
        m_sent += messages;
        if (synchronisationProgress)
            synchronisationProgress(m_sent, m_total);
    }

    QString m_destination;
    int m_total = 0;
    int m_sent = 0;
};

// The number of messages that will carry the tables; nothing when one can't be opened.
std::optional<int> countMessages(const QStringList &tables, const QString &from, const QString &to) {
    int total = 0;
    for (const QString &table : tables) {
        RecordFile file;
        if (!VarnecPDB::OpenPdbTable(file, table, false, RecordFile::Read))
            return {};
        const bool whole = SyncRange(table, from, to).isWholeTable();
        // One for the clearing and one for each record: 12 records in the period make 13.
        // CountRecordsInRange() answers 0 for a whole table, so there the file's own count is
        // taken.
        total += 1 + (whole ? file.count() : CountRecordsInRange(table, file, from, to));
    }
    return total;
}

// Both answer with the key of the text that tells what went wrong.
QString sendTables(Transfer &transfer, const QStringList &tables, const QString &from, const QString &to,
                   bool clearWhole, bool &anyMissing) {
    for (const QString &table : tables) {
        RecordFile file;
        if (!VarnecPDB::OpenPdbTable(file, table, false, RecordFile::Read))
            anyMissing = true;
        else if (!transfer.sendTable(file, SyncRange(table, from, to), clearWhole))
            return u"NoSendSyncMessage"_s;
    }
    return {};
}

QString synchronize(const QString &destination, int group, const QString &from, const QString &to,
                    bool noNotices, bool askChecksums, bool clearWhole) {
    const QStringList tables = SynchronizedTables(group);
    // Without notices the total stays 0, for the progress display too, and a table that can't be
    // opened doesn't end the run here.
    const std::optional<int> total = noNotices ? 0 : countMessages(tables, from, to);
    if (!total)
        return u"NotPossibleOpenLocalDataBase"_s;
    if (!canTravel(tables, from, to, clearWhole))
        return u"NoSendSyncMessage"_s;
    Transfer transfer(destination, *total);
    // For 13 messages of group 6 this gives [SE]|13|6|from|to|0. All places are filled in one go,
    // so a percent sign in a value isn't taken for a place.
    const QString start = u"[SE]|%1|%2|%3|%4|%5"_s.arg(QString::number(*total), QString::number(group), from,
                                                       to, clearWhole ? u"1"_s : u"0"_s);
    if (!noNotices && !transfer.send(start))
        return u"NotPossibleSendStartSync"_s;
    bool anyMissing = false;
    const QString error = sendTables(transfer, tables, from, to, clearWhole, anyMissing);
    if (!error.isEmpty())
        return error;
    // One table with local copies is enough for the R in the end message; otherwise its last field
    // is empty.
    const bool configuration = std::any_of(tables.begin(), tables.end(), modCommon::IsLocalCopyTable);
    const QString end = u"[SN]|%1|%2"_s.arg(QString::number(*total), configuration ? u"R"_s : QString());
    // [UD] goes out before the end message, and also without notices. If it fails, the end isn't
    // sent.
    if ((tables.contains(u"Devi"_s) && !transfer.send(u"[UD]"_s)) || (!noNotices && !transfer.send(end)))
        return u"NoSendSyncMessage"_s;
    if (askChecksums && !transfer.send(u"[GS]|%1|%2"_s.arg(from, to)))
        return u"NoReqInfoTIUS"_s;
    return anyMissing ? u"NotPossibleOpenLocalDataBase"_s : QString();
}

} // namespace

QStringList SynchronizedTables(int group) {
    // A number outside the list gives an empty text and so no tables.
    return groups().value(group).split(u' ', Qt::SkipEmptyParts);
}

int CountRecordsInRange(const QString &table, RecordFile &file, const QString &from, const QString &to) {
    const SyncRange range(table, from, to);
    int count = 0;
    // For a whole table the loop doesn't run and the result is 0.
    for (file.first(); !range.isWholeTable() && !file.atEnd(); file.next())
        count += range.contains(file.text(range.key()));
    return count;
}

void SynchronizeTables(const QString &destination, int group, const QString &from, const QString &to,
                       bool noNotices, bool askChecksums, bool clearWhole) {
    const QString error = synchronize(destination, group, from, to, noNotices, askChecksums, clearWhole);
    if (!error.isEmpty())
        VarnekLan::ShowMessage(u"79"_s, VarnekLan::TranslateText(error));
}

} // namespace modMain
