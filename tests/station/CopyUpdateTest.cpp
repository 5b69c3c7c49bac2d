// A terminal that works on copies and the station agree about what it lacks.
#include "comm/CentralLink.h"
#include "comm/handOver.h"
#include "core/common/Regional.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/modDatabases.h"
#include "data/VarnekDev_messages.h"
#include "data/machine/Devi.h"
#include "platform/clock.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/StationProgram.h"
#include "tests/support/Texts.h"
#include "tests/support/copyDifferences.h"
#include "tests/support/waitUntil.h"

using namespace Qt::StringLiterals;

// Checks that a terminal working on local copies ends up with the rows of the station's database.
// The station runs as a program of its own, while the terminal's side, CentralLink and the
// handling in VarnekDev, lives in the test process. The clock is frozen, so the link gets on when
// work() steps the clock and ticks it. What arrives is noted in m_received before it is handled,
// and the tests wait there for "[SN]" or "[U2]", which end an answer. After that, differences()
// compares a copy with its table, and an empty list means that they agree.
class CopyUpdateTest : public DatabaseTest {
protected:
    // The order counts: the plant and TERM1's KI are in the database before the station starts,
    // and its port can be asked for once the program exists. The link starts last, when the clock
    // is frozen and the handler is in place, so that no message misses m_received.
    CopyUpdateTest() {
        useTexts();
        database().fillWithExamplePlant(2);
        database().run(u"UPDATE z9devi SET KI=1 WHERE Id='TERM1'"_s);
        m_station = std::make_unique<StationProgram>(QStringList{u"--only=central"_s});
        program().company.CurrentSrvIP = u"127.0.0.1"_s;
        program().company.CurrentSrvPort = m_station->port();
        program().device.CurrentDeviceId = u"TERM1"_s;
        modDatabases::CheckOptions(true);
        modDatabases::LoadOptions();
        Devi::DevicesUpdate();
        clockwork::freezeAt(clockwork::localNow());
        // Notes the subject up to its first '|' and the table code before the first tab of the
        // change: "[SM]" with a change of TSPR becomes "[SM]TSPR". The message then goes on to the
        // regular handling, whose result is returned.
        VarnekCom::link.handleReceived = [this](const VarnekCom::Message &message) {
            m_received << message.content.section(u'|', 0, 0) +
                              (message.change.isEmpty() ? QString() : message.change.section(u'\t', 0, 0));
            return VarnekDev::HandleReceivedMessage(message);
        };
        m_link.start();
    }
    ~CopyUpdateTest() override {
        // The link is global and the handler captures this, so it is emptied before the members
        // go.
        VarnekCom::link.handleReceived = {};
        edb().setBolOnlyOffline(false);
        SetCurrentDevice({});
        clockwork::unfreeze();
        Regional::SetNow(clockwork::localNow()); // the station has set the clock
    }

    // Each round moves the frozen clock by 200 and lets the link act on it. A plain waitUntil()
    // leaves the terminal standing still, which one test below makes use of.
    bool work(const std::function<bool()> &isDone) {
        return waitUntil(
            [&] {
                clockwork::step(200);
                m_link.tick();
                return isDone();
            },
            20'000);
    }
    // What the station hands over until its answer ends; tables by their codes, once each.
    QStringList answer() {
        m_received.clear();
        work([this] { return m_received.contains(u"[SN]"_s) || m_received.contains(u"[U2]"_s); });
        // Keeps the first of each, so the order in which the tables begin is compared. A timeout
        // is not reported here; it shows as a list without its end mark.
        m_received.removeDuplicates();
        return m_received;
    }
    // Somebody writes the database, and tells of it.
    static void change(const QString &statement, QString record) {
        // Tabs are written as a backslash and a t, which SQL reads as tabs again. %1 is filled in
        // the second literal alone, so a '%' in the statement is left as it is.
        database().run(statement +
                       u";INSERT INTO z9msgs (Id_Dest,Subject,DbOper) VALUES ('1','Changed','%1')"_s.arg(
                           record.replace(u'\t', u"\\t"_s)));
    }
    static QStringList differences(const QString &table) {
        return copyDifferences(u"SELECT * FROM "_s + sqlTable(table));
    }

    std::unique_ptr<StationProgram> m_station;
    CentralLink m_link;
    QStringList m_received;
};

TEST_F(CopyUpdateTest, BringsWhatTheCopiesLack) {
    ASSERT_TRUE(edb().BolOnlyOffline());
    EXPECT_TRUE(modMain::RequestOfflineUpdate());
    EXPECT_EQ(answer(), QStringList{u"[U2]"_s});

    // Somebody works at the database itself.
    database().run(u"UPDATE z9mach SET `Desc`='Presse für Gehäuse' WHERE Id='IM01';"
                   "DELETE FROM z9tspr ORDER BY RIGHT(MachDate,14) DESC LIMIT 1"_s);
    // No row in z9msgs tells of these changes, so the station has to find them itself. Line, TSIO
    // and PrFi come along, though neither statement has touched them.
    EXPECT_TRUE(modMain::RequestOfflineUpdate());
    const QString places = u"[SM]LiMa [SM]PeMa [SM]DeMa [SM]LiLi [SM]PeLi [SM]DeLi [SN]"_s; // have no sums
    EXPECT_EQ(answer().join(u' '), u"[SE] [SM]Mach [SM]Line [SM]TSPR [SM]TSIO [SM]PrFi "_s + places);
    EXPECT_EQ(differences(u"Mach"_s) + differences(u"TSPR"_s), QStringList());

    // A copy is damaged: the terminal asks by itself.
    QFile file(VarnecPDB::PdbPath(u"Unit"_s));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("no record file");
    file.close();
    RecordFile units;
    // Opening succeeds despite the damage, and sets off the request: RequestOfflineUpdate() is not
    // called this time.
    EXPECT_TRUE(modDatabases::OpenLocalTable(units, u"Unit"_s));
    units.close();
    EXPECT_EQ(answer().join(u' '), u"[SE] [SM]MTP2 [SM]Unit "_s + places);
    EXPECT_EQ(differences(u"Unit"_s), QStringList());
}

// Some of its orders are planned for next week, others began long ago.
TEST_F(CopyUpdateTest, BringsAllOfAMachineThatGetsAnotherId) {
    // MachDate is the machine's id followed by a stamp of 14 digits, so this moves the rows to
    // IM11 and keeps their times.
    for (const QString &table : {u"z9sche"_s, u"z9tspr"_s})
        database().run(u"UPDATE %1 SET MachDate=REPLACE(MachDate,'IM01','IM11')"_s.arg(table));
    database().run(u"INSERT INTO z9msgs (Id_Dest,Subject) VALUES ('CENTRAL','[PR]')"_s);
    EXPECT_TRUE(work([this] { return m_received.contains(u"[SN]"_s); }));
    EXPECT_EQ(differences(u"Sche"_s) + differences(u"TSPR"_s), QStringList());
}

// What waits for the former one never comes.
TEST_F(CopyUpdateTest, BringsAllToATerminalThatGetsAnotherName) {
    database().run(u"UPDATE z9sche SET Target=0.0004;UPDATE z9devi SET Id='HALL' WHERE Id='TERM1'"_s);
    VarnekDev::windows.renamePort = [this](const QString &) { m_link.PortCommOpen(); };
    VarnekDev::SetThisDeviceName(u"HALL"_s, false);
    VarnekDev::windows = {};
    EXPECT_TRUE(work([this] { return m_received.contains(u"[SN]"_s); }));
    EXPECT_EQ(differences(u"Sche"_s), QStringList());
}

// Long ones come in portions. Meanwhile others correct, delete and record, and the station starts anew.
TEST_F(CopyUpdateTest, BringsTablesWhileTheirRecordsChange) {
    constexpr int records = 2500;
    // One record a second: P1 lies 2500+60-1 = 2559 seconds before now and P2500 lies 60, so the
    // ids are in the order of time and none is in the future.
    database().run(
        u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) SELECT CONCAT('P',seq),CONCAT('IM01',"
        "DATE_FORMAT('%1'-INTERVAL %2+60-seq SECOND,'%Y%m%d%H%i%s')),'HOUS150',1 FROM seq_1_to_%2"_s
            .arg(VarnekUtiCommon::GetNowStamp())
            .arg(records));
    // Counts repeated messages, so this test must not call answer(), which removes duplicates.
    const auto haveCome = [this](qsizetype number) {
        return [this, number] { return m_received.count(u"[SM]TSPR"_s) >= number; };
    };
    EXPECT_TRUE(modMain::RequestOfflineUpdate());
    EXPECT_TRUE(work(haveCome(500)));
    // P1 and P2 are the oldest of the new records, P2399 and P2400 among the latest, so both ends
    // of the range change during the handover.
    for (const QString &id : {u"P1"_s, u"P2400"_s})
        change(u"UPDATE z9tspr SET QT=0.0004 WHERE Id='%1'"_s.arg(id), u"TSPR\tUO\tQT=0.0004\tId="_s + id);
    for (const QString &id : {u"P2"_s, u"P2399"_s})
        change(u"DELETE FROM z9tspr WHERE Id='%1'"_s.arg(id), u"TSPR\tDO\t\tId="_s + id);
    change(u"INSERT INTO z9tspr (Id,MachDate) VALUES ('A','IM0120240105080000')"_s,
           u"TSPR\tI\tA|IM0120240105080000\t"_s);
    EXPECT_TRUE(work(haveCome(1200)));
    m_station->kill();
    m_station->start();
    program().company.CurrentSrvPort = m_station->port();
    m_link.start();
    EXPECT_TRUE(work([this] { return m_received.contains(u"[SN]"_s); }));
    // Changes may still be on their way when "[SN]" comes, so the link goes on ticking until the
    // copy agrees.
    EXPECT_TRUE(work([] { return differences(u"TSPR"_s).isEmpty(); }));
}

// What others change before a table's turn comes is in its rows already.
TEST_F(CopyUpdateTest, BringsTablesThatChangeWhileTheyWait) {
    // True once the station has processed what it was told. Waiting for this with waitUntil() does
    // not tick the link, so the terminal takes nothing while the rows change.
    const auto isDone = [] { return database().run(u"SELECT 1 FROM z9msgs WHERE Processed=''"_s).isEmpty(); };
    const QStringList latest =
        database().run(u"SELECT Id FROM z9tspr ORDER BY RIGHT(MachDate,14) DESC LIMIT 2"_s).split(u'\n');
    const QString &record = latest[0], &late = latest[1];
    const QString unit = database().run(u"SELECT Id FROM z9unit LIMIT 1"_s).trimmed();
    constexpr int day = 86400;
    const QString now = VarnekUtiCommon::GetNowStamp();
    database().run(
        u"INSERT INTO z9msgs (Id_Dest,Subject) VALUES ('CENTRAL','[SW]|TERM1|0|%1|%2|0|0|1')"_s.arg(
            VarnekUtiCommon::StampAfter(now, -day), now));
    EXPECT_TRUE(waitUntil(isDone));
    // They leave the period that is handed over, one of them by the station itself.
    database().run(
        u"UPDATE z9tspr SET MachDate='IM0120990101000000' WHERE Id IN ('%1','%2')"_s.arg(record, late));
    database().run(
        u"INSERT INTO z9sybu (`To`,DbOper) VALUES ('TERM1','TSPR\\tUO\\tMachDate=IM0120990101000000\\tId=%1')"_s
            .arg(record));
    // The id is given up here and then taken by a new record. If the renaming were applied to a
    // copy that already has both rows, it would rename the new one.
    change(u"UPDATE z9unit SET Id='former' WHERE Id='%1'"_s.arg(unit), u"Unit\tUO\tId=former\tId="_s + unit);
    EXPECT_TRUE(waitUntil(isDone));
    change(u"INSERT INTO z9unit (Id) VALUES ('%1')"_s.arg(unit), u"Unit\tI\t%1|0\t"_s.arg(unit));
    EXPECT_TRUE(waitUntil(isDone));
    EXPECT_TRUE(work([this] { return m_received.contains(u"[SN]"_s); }));
    // Whoever has moved this one could not tell the station until now.
    change(u"DO 0"_s, u"TSPR\tUO\tMachDate=IM0120990101000000\tId="_s + late);
    EXPECT_TRUE(waitUntil(isDone));
    EXPECT_TRUE(work([] { return database().run(u"SELECT 1 FROM z9sybu LIMIT 1"_s).isEmpty(); }));
    EXPECT_EQ((differences(u"TSPR"_s) + differences(u"Unit"_s)).join(u'\n'), QString());
}

// What a machine does is told at once, and overtakes the row that is on its way.
TEST_F(CopyUpdateTest, KnowsPresentStatesAfterAHandover) {
    constexpr int machinesAndStates = 5;
    database().run(u"INSERT INTO z9msgs (Id_Dest,Subject) VALUES ('CENTRAL','[SW]|TERM1|%1|||0|0|1')"_s.arg(
        machinesAndStates));
    // The rows change when more than two messages of the table have come, so that the handover is
    // in the midst of it.
    EXPECT_TRUE(work([this] { return m_received.count(u"[SM]Macs"_s) > 2; }));
    database().run(u"UPDATE z9macs SET Id_TU='CLEA'"_s);
    EXPECT_TRUE(work([this] { return m_received.contains(u"[SN]"_s); }));
    EXPECT_TRUE(work([] { return differences(u"Macs"_s).isEmpty(); }));
}

TEST_F(CopyUpdateTest, FiguresAreThoseOfTheStation) {
    // The first handover brings IM01-GONE- into the copy, so that its later deletion can be seen
    // to arrive there.
    database().run(u"INSERT IGNORE INTO z9mtbf (Id) VALUES ('IM01-GONE-'),('IM02-MECH-')"_s);
    EXPECT_TRUE(modMain::RequestOfflineUpdate());
    answer();
    database().run(u"UPDATE z9oees SET OEE0A=0.0004;UPDATE z9oces SET OCE0=77;UPDATE z9mtb2 SET MTTR0=7;"
                   "DELETE FROM z9mtbf WHERE Id='IM01-GONE-'"_s);
    for (const QString &request : {u"[UO]"_s, u"[MB]"_s})
        EXPECT_TRUE(VarnekCom::SendDirectMessage(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s, request));
    EXPECT_TRUE(work([] {
        return (differences(u"OEEs"_s) + differences(u"OCEs"_s) + differences(u"MTB2"_s) +
                differences(u"MTBF"_s))
            .isEmpty();
    }));
}
