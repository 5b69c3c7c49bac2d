/*
 * Sends tables from one device to another as a run of messages and checks that the receiver ends
 * with the same records. "[SE]" opens the run with the number of "[SM]" messages to come, these
 * carry the changes, and "[SN]" closes it with the same number. Several tests apply the sent
 * changes to the sender's own local tables, which then play the receiver. The rest covers tables
 * that are handed over to this device, changes that arrive meanwhile, and the checksums by which
 * two devices compare their records.
 */
#include "comm/SyncRange.h"
#include "comm/VarnekBuff.h"
#include "comm/VarnekCom.h"
#include "comm/handOver.h"
#include "comm/longestText.h"
#include "comm/waitingChanges.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/modDatabases.h"
#include "core/system/RunTimeError.h"
#include "tests/support/LocalFolder.h"
#include "tests/support/Texts.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

class SynchronisationTest : public testing::Test {
protected:
    SynchronisationTest() {
        useTexts();
        program().company.CurrentCompanyId = u"0000000001"_s;
        program().device.CurrentDeviceId = u"PC1"_s;
        program().device.KI = true;
        modDatabases::CheckOptions(true);
    }

    // Starts the table anew, so rows from an earlier call are gone. A row may have fewer values
    // than the table has columns.
    static void fill(const QString &table, const QList<QStringList> &rows) {
        RecordFile file;
        ASSERT_TRUE(modDatabases::CreateLocalTable(file, table));
        for (const QStringList &row : rows)
            ASSERT_TRUE(file.append(row));
    }

    // What waits for the others, as "content change".
    static QStringList sent() {
        QStringList texts;
        for (const QString &packet : VarnekCom::ListPackets()) {
            const auto part = VarnekCom::ReadPacketMessages(packet, 1000, 1'000'000);
            const QStringList fields = part->messages.split(u'~');
            // The closing "~" leaves an empty field at the end, which the condition skips: two
            // messages give seven fields, and the loop stops at 6.
            for (qsizetype i = 0; i + 2 < fields.size(); i += 3)
                texts << fields[i + 1] + u' ' + fields[i + 2];
        }
        return texts;
    }

    LocalFolder m_folder;
    ShownMessages m_messages;
};

// One record lies before the period. The receiver must keep it although "clear whole" was asked.
TEST_F(SynchronisationTest, ReplacesOnlyThePeriodOfRecordedData) {
    // The first record lies before the period that is sent, the second inside it.
    const QList<QStringList> rows{{u"1"_s, u"M120240101000000"_s, u"RUN"_s},
                                  {u"2"_s, u"M120240104000000"_s, u"RUN"_s}};
    fill(u"TSTU"_s, rows);
    modMain::SynchronizeTables(u"PC2"_s, 21, u"20240103000000"_s, u"20240105000000"_s, false, false, true);
    const QStringList messages = sent();
    ASSERT_EQ(messages.size(), 4);
    EXPECT_EQ(messages[0], u"[SE]|2|21|20240103000000|20240105000000|1 "_s);
    // Only the period is cleared. Its end is exclusive, so midnight on the 5th becomes the last
    // second of the 4th in a condition that includes its bound.
    EXPECT_EQ(messages[1], u"[SM] TSTU\tDO\t\tMachDate(RG)20240103000000|MachDate(RL)20240104235959"_s);
    EXPECT_TRUE(messages[2].startsWith(u"[SM] TSTU\tIU\t2|M120240104000000|RUN|"_s) &&
                messages[2].endsWith(u"\tId=2"_s));
    EXPECT_EQ(messages[3], u"[SN]|2| "_s);

    // Applied at the receiver, nothing is missing.
    for (const QString &message : messages)
        EXPECT_EQ(VarnecPDB::ApplyChange(message.mid(message.indexOf(u' ') + 1), false), VarnecPDB::Applied);
    RecordFile file;
    ASSERT_TRUE(VarnecPDB::OpenPdbTable(file, u"TSTU"_s, false, RecordFile::Read));
    EXPECT_EQ(file.count(), 2);
    EXPECT_TRUE(m_messages.texts.isEmpty());
}

TEST_F(SynchronisationTest, SendsConfigurationWholeAndTellsOfDevices) {
    fill(u"Devi"_s, {{u"PC1"_s}, {u"PC2"_s}});
    QList<int> progress;
    modMain::synchronisationProgress = [&](int count, int total) { progress << count << total; };
    modMain::SynchronizeTables(u"CENTRAL"_s, 4, {}, {}, false, true, false);
    // The handler refers to `progress` and has to go before that does.
    modMain::synchronisationProgress = {};
    const QStringList messages = sent();
    ASSERT_EQ(messages.size(), 7);
    // Configuration is cleared as a whole, with no period. With the two devices that makes the
    // three messages announced.
    EXPECT_EQ(messages[1], u"[SM] Devi\tX\t\t"_s);
    EXPECT_EQ(messages[4], u"[UD] "_s);
    EXPECT_EQ(messages[5], u"[SN]|3|R "_s);
    EXPECT_EQ(messages[6], u"[GS]|| "_s);
    // Pairs of count and total: 0 of 3 at the start, 3 of 3 at the end.
    EXPECT_EQ(progress, QList<int>({0, 3, 3, 3}));
}

// A receiver must neither wait for data that never come nor lose a table whose records can't travel.
TEST_F(SynchronisationTest, SendsNothingForWhatCannotBeSentWhole) {
    // The local table does not exist, so not even an opening message may leave.
    modMain::SynchronizeTables(u"PC2"_s, 7, {}, {}, false, false, false);
    EXPECT_EQ(sent(), QStringList());
    // The key of the second record is too long for a message. The first would fit but is held back
    // as well, or the receiver would clear its table and get only a part.
    fill(u"Unit"_s, {{u"m"_s, u"1"_s}, {QString(2100, u'x'), u"2"_s}});
    modMain::SynchronizeTables(u"PC2"_s, 14, {}, {}, false, false, false);
    EXPECT_EQ(sent(), QStringList());
    ASSERT_EQ(m_messages.texts.size(), 2);
    EXPECT_TRUE(m_messages.texts[0].contains(u"A local table could not be opened."_s));
    EXPECT_TRUE(m_messages.texts[1].contains(u"A synchronisation message could not be sent."_s));

    modMain::SynchronizeTables(u"PC2"_s, 99, {}, {}, false, false, false);
    // No table belongs to this choice, which is no failure: the run is opened and closed with a
    // count of 0.
    EXPECT_EQ(sent(), QStringList({u"[SE]|0|99|||0 "_s, u"[SN]|0| "_s}));
}

// A network or a power supply may fail at any moment in between.
// Somebody has written as much as a new record may hold.
TEST_F(SynchronisationTest, SendsTheLongestRecords) {
    const QString text(longestText - 60, u'x');
    // As long as the table has columns, so that those not set below are sent empty.
    QStringList row(modDatabases::LocalColumns(u"Regi"_s).size());
    row[0] = u"20240104000000AABPC1"_s;
    row[9] = text;
    fill(u"Regi"_s, {row});
    constexpr int messages = 23;
    modMain::SynchronizeTables(u"PC2"_s, messages, {}, {}, false, false, false);
    EXPECT_EQ(sent().size(), 4);
    EXPECT_TRUE(m_messages.texts.isEmpty());
}

TEST_F(SynchronisationTest, SendsRecordsThatOneMessageDoesNotTake) {
    QStringList columns;
    for (const RecordFile::Column &column : modDatabases::LocalColumns(u"Sche"_s))
        columns << column.name;
    QStringList row(columns.size());
    row[columns.indexOf(u"Id"_s)] = u"20240104000000AABPC1"_s;
    row[columns.indexOf(u"MachDate"_s)] = u"M120240104000000"_s;
    // Together with the URL about 2800 characters, more than one message takes, so the record has
    // to travel in parts.
    row[columns.indexOf(u"Comment"_s)] = QString(1900, u'x');
    // The "=" also stands between column and value in a change, and must survive as part of the
    // value.
    row[columns.indexOf(u"URL"_s)] = u"u="_s + QString(900, u'y');
    fill(u"Sche"_s, {row});
    constexpr int orders = 24;
    modMain::SynchronizeTables(u"PC2"_s, orders, {}, {}, false, false, true);
    EXPECT_TRUE(m_messages.texts.isEmpty());
    for (const QString &message : sent())
        EXPECT_EQ(VarnecPDB::ApplyChange(message.mid(message.indexOf(u' ') + 1), false), VarnecPDB::Applied);
    RecordFile file;
    // The parts must meet in a single record, not one for each message.
    ASSERT_TRUE(VarnecPDB::OpenPdbTable(file, u"Sche"_s, false, RecordFile::Read) && file.count() == 1);
    file.first();
    for (const QString &column : {u"MachDate"_s, u"Comment"_s, u"URL"_s})
        EXPECT_EQ(file.text(file.columnIndex(column)), row[columns.indexOf(column)]);
}

TEST_F(SynchronisationTest, TakesHandedOverTablesTogether) {
    const auto receive = [](const QString &content, const std::optional<ChangeRecord> &change = {}) {
        VarnekCom::ReceiveMessage(
            {u"20240105080000"_s, u"CENTRAL"_s, content, change ? change->text() : QString()});
    };
    const auto unit = [](const QString &id, int order) {
        return ChangeRecord::insertOrReplace(u"Unit"_s).key(id).value(order).where(u"Id"_s, id);
    };
    // Each row as id and order, such as "kg1", sorted so that the place in the file does not
    // matter.
    const auto units = [] {
        QStringList rows;
        RecordFile file;
        if (VarnecPDB::OpenPdbTable(file, u"Unit"_s, false, RecordFile::Read)) {
            for (file.first(); !file.atEnd(); file.next())
                rows << file.text(0) + file.text(1);
        }
        rows.sort();
        return rows.join(u' ');
    };
    fill(u"Unit"_s, {{u"kg"_s, u"1"_s}, {u"m"_s, u"2"_s}});
    fill(u"TSTU"_s, {{u"1"_s, u"M120240101000000"_s}});
    // An unfinished run: the three announced messages are the clearing, "kg" and one that the
    // caller adds.
    const auto begin = [&] {
        receive(u"[SE]|3|0|20240101000000|20240102000000|1|0"_s);
        receive(u"[SM]"_s, ChangeRecord::clearCopies(u"Unit"_s));
        receive(u"[SM]"_s, unit(u"kg"_s, 3));
    };
    begin(); // breaks off
    // The copy in use is untouched, because what arrives is gathered apart until "[SN]". The
    // second run must also forget what the first one gathered.
    EXPECT_EQ(units(), u"kg1 m2"_s);
    begin();
    receive(u"[SM]"_s, SyncRange(u"TSTU"_s, u"20240101000000"_s, u"20240102000000"_s).clearing(true));
    // One change of its own and one received while the run is open. Both show at once in the old
    // copy and must be repeated on the new one.
    EXPECT_TRUE(VarnekCom::SendChange(u"New Unit"_s, unit(u"box"_s, 9)));
    receive(u"New Unit"_s, unit(u"l"_s, 5));
    EXPECT_EQ(units(), u"box9 kg1 l5 m2"_s);
    // The period of the second table is still there; it is cleared in the same step in which the
    // units change.
    EXPECT_NE(VarnecPDB::TableChecksum(u"TSTU"_s, u"20240101"_s, u"20240102"_s), 0);
    receive(u"[SN]|3|R"_s);
    // "m" is gone and "kg" has its new value, as the sender has it, while "box" and "l" came in
    // during the run and stay.
    EXPECT_EQ(units(), u"box9 kg3 l5"_s) << "with what the sender could not know";
    EXPECT_EQ(VarnecPDB::TableChecksum(u"TSTU"_s, u"20240101"_s, u"20240102"_s), 0);

    // The power fails between a message and its change of the copy.
    EXPECT_TRUE(VarnekCom::SendChange(u"New Unit"_s, unit(u"box"_s, 10)));
    {
        const waitingChanges::Unfinished change;
        // Puts the copy back to 9, as if the change to 10 had never reached it. `repeat` must make
        // up for it.
        fill(u"Unit"_s, {{u"box"_s, u"9"_s}});
        waitingChanges::repeat();
    }
    EXPECT_EQ(units(), u"box10"_s);

    // A change of several rows leaves alone what was added after it.
    EXPECT_TRUE(VarnekCom::SendChange(
        u"Upd Unit"_s, ChangeRecord::update(u"Unit"_s).set(u"Order"_s, 20).where(u"Order"_s, 5, u"<"_s)));
    EXPECT_TRUE(VarnekCom::SendChange(u"New Unit"_s, ChangeRecord::insert(u"Unit"_s).key(u"m"_s).value(2)));
    waitingChanges::overtaken();
    waitingChanges::repeat();
    EXPECT_EQ(units(), u"box10 m2"_s);
}

TEST_F(SynchronisationTest, SumsUpRecordedDataBySlots) {
    // The first and the last second of the day, and midnight after it, which is the end of the
    // period and no longer counts.
    fill(u"TSTU"_s,
         {{u"1"_s, u"M120240101000000"_s}, {u"2"_s, u"M120240101235959"_s}, {u"3"_s, u"M120240102000000"_s}});
    // Slots of 60 minutes, which makes 24 for the day.
    VarnecPDB::PdbSetValue(u"Opti"_s, u"DivMin"_s, u"60"_s);
    const QString from = u"20240101000000"_s;
    const QString to = u"20240102000000"_s;
    const QStringList fields = modMain::GetSyncChecksums(from, to).split(u'|');
    ASSERT_EQ(fields.size(), 28);
    // Qt defines `slots` as a macro, hence the underscore.
    const QStringList slots_ = fields[20].split(u';');
    ASSERT_EQ(slots_.size(), 24);
    EXPECT_NE(slots_.first(), u"0"_s);
    EXPECT_EQ(slots_[1], u"0"_s);
    EXPECT_NE(slots_.last(), u"0"_s);
    const int whole = VarnecPDB::TableChecksum(u"TSTU"_s, from, to);
    // The two filled slots add up to the checksum of the whole period, so a difference in the
    // total can be traced to a slot.
    EXPECT_EQ(slots_.first().toInt() + slots_.last().toInt(), whole);
    EXPECT_EQ(fields.last().toInt(), whole);

    VarnecPDB::PdbSetValue(u"Opti"_s, u"UpdMax"_s, u"60"_s);
    // Now 60 slots to the hour, one for each minute: 1440 values with 1439 separators.
    EXPECT_EQ(modMain::GetSyncChecksums(from, to).split(u'|')[20].count(u';'), 60 * 24 - 1);
    // With so many values the request names only the period and leaves the checksums out.
    EXPECT_EQ(modMain::UpdateRequest(from, to), u"[UM]|%1|%2"_s.arg(from, to)) << "no message is that long";
    // A slot length of 0 cannot divide the period and must end in an error that the caller can
    // catch.
    VarnecPDB::PdbSetValue(u"Opti"_s, u"DivMin"_s, u"0"_s);
    EXPECT_THROW(modMain::GetSyncChecksums(from, to), RunTimeError);
}
