/*
 * Lets History work on a scratch database at chosen times and checks which records leave the live
 * tables for those ending in _h, and which are deleted or stay. The tests first write their rows,
 * then freeze the clock with at() and create the History, because the time of its creation matters
 * to it. It works in small steps by tick(), so movedBy() runs a number of them before it looks.
 * The last test also collects the changes meant for local copies and applies them to such copies.
 * Settings, clock and copy holders are shared by the whole process, so the tests put them back.
 */
#include "station/History.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/modDatabases.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "core/system/ScopeGuard.h"
#include "data/realTime.h"
#include "platform/clock.h"
#include "station/Settings.h"
#include "station/database.h"
#include "station/machineFigures.h"
#include "tests/support/LocalFolder.h"
#include "tests/support/OtherTransaction.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

class HistoryTest : public DatabaseTest {
protected:
    // The frozen clock would otherwise stay for the tests that follow.
    ~HistoryTest() override { clockwork::unfreeze(); }
    // Noon keeps the day away from midnight, where a shift of some hours would change the date.
    static void at(const QString &day) {
        clockwork::freezeAt(VarnekUtiCommon::StampToDate(day + u"120000"_s));
    }
    // What has gone after a whole round.
    static QString movedBy(History &history) {
        constexpr int ticks = 20;
        // One tick does a part of the work; twenty are taken as enough for everything that is due.
        for (int tick = 0; tick < ticks; ++tick)
            history.tick();
        // GROUP_CONCAT gives NULL when the table is empty; IFNULL turns it into the empty text
        // that the tests compare with.
        return database().run(u"SELECT IFNULL(GROUP_CONCAT(Id ORDER BY Id),'') FROM z9tspr_h"_s).trimmed();
    }
};

// The server's clock is a year ahead for some seconds, while the station runs or just when it starts.
TEST_F(HistoryTest, AWrongClockMovesNothing) {
    database().run(
        u"INSERT INTO z9mach (Id) VALUES ('M1');"
        "INSERT INTO z9macs (Id,Id_TUSince) VALUES ('M1','20240515080000');"
        "INSERT INTO z9tspr (Id,MachDate) VALUES ('A','M120240101080000'),('B','M120240501080000'),"
        "('C','M120240515080000')"_s);
    at(u"20240515"_s);
    // This one has seen the right date before the clock jumps ahead, and therefore moves nothing
    // after it.
    History running;
    at(u"20250515"_s);
    EXPECT_EQ(movedBy(running), QString());
    // This one knows no other date than the wrong one. By that clock B and C are about a year old
    // as well, yet A alone may go: M1's own records reach no further than 15 May 2024.
    History started;
    EXPECT_EQ(movedBy(started), u"A"_s);
    at(u"20240515"_s);
    EXPECT_EQ(movedBy(running), u"A"_s);
    // An hour passes, so that a further round can begin. With the right date it finds nothing more
    // to move.
    clockwork::step(3'600'000);
    EXPECT_EQ(movedBy(running), u"A"_s);
}

// Somebody corrects A and gives B another day while they are moved. Old orders can't be moved at all.
TEST_F(HistoryTest, WhatSomebodyChangesMeanwhileIsNotLost) {
    // The additional column makes z9sche differ from its history table, so the old order O cannot
    // be carried over.
    database().run(
        u"INSERT INTO z9mach (Id) VALUES ('M1');"
        "INSERT INTO z9macs (Id,Id_TUSince) VALUES ('M1','20240515080000');"
        "INSERT INTO z9sche (Id,Status,MachDate) VALUES ('O',5,'M120240101080000');"
        "INSERT INTO z9tspr (Id,MachDate,QT) VALUES ('A','M120240101080000',1),('B','M120240102080000',2),"
        "('C','M120240515080000',3);ALTER TABLE z9sche ADD Own INT"_s);
    at(u"20240515"_s);
    History history;
    // The order's failure shows in the first tick. The ticks after it must go on with the other
    // tables, or A would never be moved.
    EXPECT_THROW(history.tick(), RunTimeError);
    // The other transaction changes both records while they are being moved. A is still old and
    // goes with its new quantity; B now belongs to 14 May, the day before, and has to stay.
    meet({.before = {u"UPDATE z9tspr SET QT=0.0004 WHERE Id='A'"_s,
                     u"UPDATE z9tspr SET MachDate='M120240514080000' WHERE Id='B'"_s}},
         [&] { EXPECT_EQ(movedBy(history), u"A"_s); });
    // Each record is there with its latest quantity: A with 0.0004 instead of 1, B and C as they
    // were. A lost correction or a lost record would show here.
    EXPECT_EQ(database().run(u"SELECT Id,QT FROM z9tspr_h UNION SELECT Id,QT FROM z9tspr ORDER BY Id"_s),
              u"A\t0.0004\nB\t2\nC\t3\n"_s);
    // The changed table would outlast this test and disturb those after it.
    database().run(u"ALTER TABLE z9sche DROP Own"_s);
}

// The ERP system's reports follow their record unless something is still to be done about them. Of requests
// for samples stay those that somebody has explained, or has yet to.
TEST_F(HistoryTest, WhatIsSettledGoesWithItsRecords) {
    // Report 1 belongs to A and is settled; 2 has another State, 3 belongs to C, which stays, and
    // 4 was modified a year later than 1. Of the requests, 1 alone is old, done, without
    // explanation and of type 9; each of the others differs from it in one of these.
    database().run(
        u"INSERT INTO z9mach (Id) VALUES ('M1');"
        "INSERT INTO z9macs (Id,Id_TUSince) VALUES ('M1','20240515080000');"
        "INSERT INTO z9tspr (Id,MachDate) VALUES ('A','M120240101080000'),('C','M120240515080000'),"
        "('D','M120240215080000');" // figures of this day still count it
        "INSERT INTO z9erpl (Id,Link,State,Modified) VALUES ('1','TSPRA',0,'20230101080000'),"
        "('2','TSPRA',2,'20230101080000'),('3','TSPRC',0,'20230101080000'),('4','TSPRA',0,'20240101080000');"
        "INSERT INTO z9spca (Id,DateTime,Type,Done,Params) VALUES ('1','20240101080000',9,1,''),"
        "('2','20240101080000',9,1,'why'),('3','20240101080000',9,0,''),('4','20240101080000',7,1,''),"
        "('5','20240515080000',9,1,'')"_s);
    at(u"20240515"_s);
    History history;
    // The second round comes an hour later and must not take anything that the first one left.
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(movedBy(history), u"A"_s);
        clockwork::step(3'600'000);
    }
    // The three lines are the reports moved, the reports left and the requests left. Request 1 is
    // deleted, the others remain.
    EXPECT_EQ(database().run(u"SELECT GROUP_CONCAT(Id) FROM z9erpl_h UNION ALL "
                             "SELECT GROUP_CONCAT(Id ORDER BY Id) FROM z9erpl UNION ALL "
                             "SELECT GROUP_CONCAT(Id ORDER BY Id) FROM z9spca"_s),
              u"1\n2,3,4\n2,3,4,5\n"_s);
}

TEST_F(HistoryTest, StaysInSightWhenMoreDaysAreToBeLive) {
    // A ended on 1 April, 44 days before the test's date: too old for 30 live days, but not for
    // 90. B is still open.
    database().run(u"INSERT INTO z9mach (Id) VALUES ('M1');"
                   "INSERT INTO z9macs (Id,Id_TUSince) VALUES ('M1','20240515080000');"
                   "INSERT INTO z9tstu (Id,MachDate,EndTime,Id_TU) VALUES "
                   "('A','M120240401080000','20240401090000','PRO'),('B','M120240515080000','','PRO')"_s);
    at(u"20240515"_s);
    // The station keeps its settings in memory, so a new row in z9conf counts only after read().
    const auto keepLive = [](int days) {
        database().run(u"REPLACE INTO z9conf VALUES ('CENTRAL','RealTimeDays','%1')"_s.arg(days));
        settings().read();
    };
    keepLive(30);
    History history;
    movedBy(history);
    EXPECT_EQ(database().run(u"SELECT Id FROM z9tstu_h"_s), u"A\n"_s);
    // Nothing comes back from history when the limit grows. Whoever asks for the last 90 days must
    // therefore look into both tables, which gives two periods and two tables here.
    keepLive(90);
    const QString monthAgo = u"20240401000000"_s;
    EXPECT_EQ(machineFigures::periods(u"M1"_s, monthAgo, u"20240516000000"_s).size(), 2);
    EXPECT_EQ(realTime::tablesSince(u"TSTU"_s, monthAgo).size(), 2);
    // What was moved under the limit of 30 days, until the middle of April, remains history: 1
    // April is, 16 April is not.
    EXPECT_TRUE(realTime::isHistory(monthAgo));
    EXPECT_FALSE(realTime::isHistory(u"20240416000000"_s));
    // The default number of days has to be in force again for the next test.
    database().run(u"DELETE FROM z9conf"_s);
    settings().read();
}

// Copies lose what the plant's tables lose, of that machine alone.
TEST_F(HistoryTest, CopiesLetGoWhatIsHistory) {
    const LocalFolder folder;
    // Each table holds something that goes and something that stays. Four machines with three
    // stamps make twelve piece records, less the newest of M10. State 2 began in 2023 but ended on
    // 15 May, so it stays; O2 is as old as O1 but has another status. The records of orders and
    // samples go by their Id2, not by their own date. M2 followed by a stamp and M220 followed by
    // one both begin with "M220".
    database().run(
        u"INSERT INTO z9mach (Id) VALUES ('M1'),('M2'),('M10'),('M220');"
        "INSERT INTO z9macs (Id,Id_TUSince) VALUES ('M1','20240515080000');"
        "INSERT INTO z9tspr (Id,MachDate) SELECT CONCAT(m.Id,'-',s.Stamp),CONCAT(m.Id,s.Stamp) FROM z9mach m "
        "JOIN (SELECT '20230101080000' Stamp UNION SELECT '20240101080000' UNION SELECT '20240515080000') s;"
        "DELETE FROM z9tspr WHERE Id='M10-20240515080000';"
        "INSERT INTO z9tstu (Id,MachDate,EndTime) VALUES ('1','M120230101080000','20230101090000'),"
        "('2','M120230101090000','20240515080000'),('3','M120240515080000','');"
        "INSERT INTO z9sche (Id,Status,MachDate) VALUES "
        "('O1',5,'M120230101080000'),('O2',2,'M120230101080000');"
        "INSERT INTO z9scst (Id,Id2,Created) VALUES ('1','O1','20230101080000'),('2','O2','20230101080000');"
        "INSERT INTO z9regi (Id,DateTime,Created) VALUES ('1','20230101080000','20230101080000'),"
        "('2','20230101080000','20240515080000');" // somebody has just written about an old record
        "INSERT INTO z9spcd (Id,Id2) VALUES ('1','M1-P-G-D-20230101080000'),('2','M1-P-G-D-20240515080000');"
        "INSERT INTO z9spca (Id,DateTime,Type,Done,Params) VALUES ('1','20230101080000',9,1,''),"
        "('2','20230101080000',9,0,'');"
        "INSERT INTO z9erpl (Id,Link,State,Modified) VALUES ('1','TSPRX',0,'20230101080000'),"
        "('2','TSPRM1-20240515080000',0,'20230101080000');"
        // As many as go at once.
        "INSERT INTO z9tstf (Id,MachDate,EndTime) SELECT "
        "seq+2,CONCAT('M1',20230101000000+seq),'20230102000000' "
        "FROM seq_1_to_500;INSERT INTO z9tstf (Id,MachDate) VALUES ('2','M120240515080000')"_s);
    // The copies are made while the plant's tables are still full, so that they have something to
    // lose.
    ASSERT_TRUE(modDatabases::KeepCopies(true));
    // The changes are collected first and applied when History has finished, so each of them has
    // to say by itself what is to go.
    QStringList changes;
    ::database::copyHolders().keep = [&](const QString &change) { changes << change; };
    at(u"20240515"_s);
    History history;
    movedBy(history);
    ::database::copyHolders() = {};
    // While this is set, the tables are read from the copies; it goes back to its former value at
    // the end of the test.
    const ScopedValue offline(program().device.KI, true);
    for (const QString &change : std::as_const(changes))
        EXPECT_EQ(VarnecPDB::ApplyChange(change, false), VarnecPDB::Applied) << change.toStdString();
    // Lists the Ids of a copy. They are sorted here, because the order within the file says
    // nothing.
    const auto copyOf = [](const QString &table) {
        RecordFile copy;
        EXPECT_TRUE(VarnecPDB::OpenPdbTable(copy, table, false, RecordFile::Read));
        QStringList ids;
        for (copy.first(); !copy.atEnd(); copy.next())
            ids << copy.text(u"Id");
        ids.sort();
        return ids.join(u' ');
    };
    // M1 keeps its newest record alone. M10 loses the one of 2023 and keeps that of January 2024,
    // its newest. M2 must not lose a record on account of M220, which does lose two.
    EXPECT_EQ(copyOf(u"TSPR"_s), u"M1-20240515080000 M10-20240101080000 M2-20230101080000 M2-20240101080000 "
                                 "M2-20240515080000 M220-20240515080000"_s)
        << "M220's records lie among those of M2";
    EXPECT_EQ(copyOf(u"TSTU"_s), u"2 3"_s);
    EXPECT_EQ(copyOf(u"Sche"_s), u"O2"_s);
    // In these six tables the row '2' is the one that has to stay. In TSTF the 500 old rows are
    // numbered from 3 on to leave it free.
    for (const QString &table : {u"Scst"_s, u"Regi"_s, u"SPCD"_s, u"SPCa"_s, u"ErpL"_s, u"TSTF"_s})
        EXPECT_EQ(copyOf(table), u"2"_s) << table.toStdString();
}
