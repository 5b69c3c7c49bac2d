// What two sides have recorded while a terminal was cut off from the station.
#include "core/common/VarnekUtiCommon.h"
#include "data/quality/Spca.h"
#include "data/record/Regi.h"
#include "platform/clock.h"
#include "station/LongAway.h"
#include "station/entryConflicts.h"
#include "tests/station/CentralStationTest.h"

using namespace Qt::StringLiterals;

// Sends the station messages as terminals would and reads from the database what became of them.
// TerminalWire::direct() takes a stamp, a destination, a subject and a change, which is a table,
// an operation, values and a condition parted by tabs. What happened on line is often written into
// the tables beforehand; T03, which keeps copies, then tells what it did without knowing of that.
// Rows in z9sybu wait for a terminal and so show what it has not heard, and z9regi holds the
// notices for persons. Two tests call EntryConflicts and LongAway directly.
class CutOffTest : public CentralStationTest {};

// T03 was off line at ten, when it ended what it knew as the present state. T01 had stopped the machine
// before, and its message comes last.
TEST_F(CutOffTest, StatesFromBothSidesOfACutMeet) {
    // X ran from 08:00 to 09:50, which is 6600 seconds, until F began. Row F is in the table
    // already, before the message that tells of it.
    database().run(
        u"INSERT INTO z9mach (Id) VALUES ('M1');INSERT INTO z9tstu (Id,MachDate,Id_TU,EndTime,Secs) VALUES "
        "('X','M120240105080000','PRO','20240105095000',6600),('F','M120240105095000','FAI','',0)"_s);
    TerminalWire offline(station->port(), u"T03"_s);
    TerminalWire online(station->port(), u"T01"_s);
    offline.direct(u"1"_s, u"1"_s, u"Ins Close TSTU X"_s,
                   u"TSTU\tUO\tEndTime=20240105100000|Secs=7200\tId=X"_s);
    offline.direct(u"2"_s, u"1"_s, u"Ins TSTUN"_s, u"TSTU\tI\tN|M120240105100000|IDL||0|ANA|\t"_s);
    online.direct(u"3"_s, u"1"_s, u"Ins TSTUF"_s, u"TSTU\tI\tF|M120240105095000|FAI||0|ANA|\t"_s);
    const QString periods =
        database().run(u"SELECT Id,EndTime,Secs FROM z9tstu ORDER BY MachDate"_s).trimmed();
    // The end at 10:00 that T03 sent for X does not hold, since F begins before it. F ends where N
    // begins, 600 seconds after 09:50, and N stays open as the latest.
    EXPECT_EQ(periods, u"X\t20240105095000\t6600\nF\t20240105100000\t600\nN\t\t0"_s);
    // What its copies hold in the end.
    QStringList copies;
    // Several changes of one row may wait for T03, and the latest decides what its copy holds.
    for (const QString &id : {u"X"_s, u"F"_s, u"N"_s})
        copies
            << database()
                   .run(u"SELECT REPLACE(REPLACE(DbOper,'\t','/'),'|','/') FROM z9sybu WHERE `To`='T03' AND "
                        "DbOper LIKE '%%Id=%1' ORDER BY Id DESC LIMIT 1"_s.arg(id))
                   .trimmed();
    EXPECT_EQ(copies.join(u'\n'), u"TSTU/UO/EndTime=20240105095000/Secs=6600/Id=X\n"
                                  "TSTU/UO/EndTime=20240105100000/Secs=600/Id=F\n"
                                  "TSTU/UO/EndTime=/Secs=0/Id=N"_s);
    // Where it still knows no end, it tells the length from the new start until one of its own.
    offline.direct(u"4"_s, u"1"_s, u"Upd TSTU F"_s, u"TSTU\tUO\tMachDate=M120240105095500|Secs=900\tId=F"_s);
    // Moving F's start to 09:55 moves X's end with it, 6900 seconds after 08:00. F gets 300
    // seconds until N begins at 10:00, and not the 900 that were sent.
    EXPECT_EQ(database().run(u"SELECT Id,EndTime,Secs FROM z9tstu ORDER BY MachDate"_s).trimmed(),
              u"X\t20240105095500\t6900\nF\t20240105100000\t300\nN\t\t0"_s);
}

// T03 was off line when ANA clocked in, approved and found the oil use too high. BOB did the same on line.
TEST_F(CutOffTest, ListsAndIssuesFromBothSidesOfACutAreJoined) {
    // Two periods of OIL%3 meet at 10:05, and W runs beside them for WATER. BOB's row Z does not
    // list ANA yet.
    database().run(u"INSERT INTO z9mach (Id) VALUES ('M1');"
                   "INSERT INTO z9tspe (Id,MachDate,Id_Pers,`InOut`,OperNames) VALUES "
                   "('A','M120240105080000','EVA',1,'EVA'),('Z','M120240105100000','BOB',1,'BOB,EVA');"
                   "INSERT INTO z9ctrl (Id,MachDate,Approvs) VALUES ('C1','M120240105080000','BOB');"
                   "INSERT INTO z9tstc (Id,MachDate,Id_CoTy,EndTime,Secs) VALUES "
                   "('P','M120240105080000','OIL%3','20240105100500',7500),"
                   "('Q','M120240105100500','OIL%3','',0),('W','M120240105080100','WATER','',0)"_s);
    TerminalWire offline(station->port(), u"T03"_s);
    // Slashes stand for tabs here, so the values themselves must hold none.
    const auto enter = [&](const QString &change) {
        offline.direct(u"20240105120000"_s, u"1"_s, u"Upd"_s, QString(change).replace(u'/', u'\t'));
    };
    enter(u"TsPe/I/N|M120240105100000|ANA|1|ANA,EVA|ANA|20240105100000/"_s); // in the same second
    enter(u"Ctrl/UO/Approvs=ANA/Id=C1"_s);
    enter(u"Ctrl/UO/Approvs=ANA,EVA/Id=C1"_s);
    enter(u"TsTc/UO/EndTime=20240105100000|Secs=7200/Id=P"_s);
    enter(u"TsTc/I/N|M120240105100000|OIL%3|FAI||0|ANA|20240105100000||||/"_s);
    // Equal times are ordered by id, so N comes before Z: N adds ANA to EVA, and Z adds BOB to
    // both.
    EXPECT_EQ(database().run(u"SELECT Id,OperNames FROM z9tspe ORDER BY MachDate,Id"_s),
              u"A\tEVA\nN\tANA,EVA\nZ\tANA,BOB,EVA\n"_s);
    EXPECT_EQ(database().run(u"SELECT Approvs FROM z9ctrl"_s), u"ANA,BOB,EVA\n"_s);
    // The earlier end of P counts, 7200 seconds after 08:00. N then ends where Q begins, after 300
    // seconds, and Q stays open.
    EXPECT_EQ(database().run(u"SELECT Id,EndTime,Secs FROM z9tstc ORDER BY MachDate"_s),
              u"P\t20240105100000\t7200\nW\t\t0\nN\t20240105100500\t300\nQ\t\t0\n"_s)
        << "whatever the water did";
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9sybu WHERE `To`='T03' AND (DbOper LIKE "
                             "'%OperNames=ANA,BOB,EVA%' OR DbOper LIKE '%Approvs=ANA,BOB,EVA%')"_s),
              u"2\n"_s)
        << "its copies hear of it";
}

// ANA has approved off line, and then corrected a result.
TEST_F(CutOffTest, ApprovalsOfFormerResultsDontComeBack) {
    // Plays two changes in turn: note() while the row still has its former value, then the change
    // itself. If the lists were joined as in the test above, BOB or ANA would be back after
    // settle().
    database().run(u"INSERT INTO z9ctrl (Id,Approvs) VALUES ('C1','BOB')"_s);
    EntryConflicts conflicts;
    for (const QString &approvals : {u"ANA"_s, QString()}) {
        conflicts.note(Change(u"Ctrl\tUO\tApprovs="_s + approvals + u"\tId=C1"_s), {});
        database().run(u"UPDATE z9ctrl SET Approvs='%1'"_s.arg(approvals));
    }
    conflicts.settle();
    EXPECT_EQ(database().run(u"SELECT Approvs FROM z9ctrl"_s), u"\n"_s);
}

// ANA came from M3 to M1, whose terminal was cut off, and went on to M2. BOB may work on several machines.
TEST_F(CutOffTest, WhoMovedWhileATerminalWasCutOffIsOnOneMachine) {
    // ANA is on M3 from 08:00 and on M2 from 11:00, and T03 will put her on M1 in between, at
    // 10:00.
    database().run(u"INSERT INTO z9mach (Id) VALUES ('M1'),('M2'),('M3');"
                   "INSERT INTO z9pers (Id,Roles) VALUES ('ANA',1),('BOB',1<<21);"
                   "INSERT INTO z9tspe (Id,MachDate,Id_Pers,`InOut`,OperNames) VALUES "
                   "('A','M320240105080000','ANA',1,'ANA'),('B','M220240105090000','BOB',1,'BOB'),"
                   "('C','M220240105110000','ANA',1,'ANA,BOB')"_s);
    // T01 tells of her coming to M3 before T03 is heard. In the next test no such message comes,
    // and she stays on M3.
    TerminalWire(station->port(), u"T01"_s)
        .direct(u"20240105080000"_s, u"1"_s, u"New"_s, u"TsPe\tI\tA|M320240105080000|ANA|1|ANA||\t"_s);
    TerminalWire offline(station->port(), u"T03"_s);
    for (const QString &person : {u"ANA"_s, u"BOB"_s})
        offline.direct(u"20240105120000"_s, u"1"_s, u"New"_s,
                       u"TsPe\tI\t%1|M120240105100000|%1|1|%1|%1|20240105100000\t"_s.arg(person));
    // Two rows with InOut 0 are added: ANA leaves M3 at 10:00, when she comes to M1, and M1 at
    // 11:00, when she comes to M2. The list of M1 keeps BOB alone. He gets no such row.
    EXPECT_EQ(database().run(u"SELECT MachDate,Id_Pers,`InOut`,OperNames FROM z9tspe ORDER BY MachDate,Id"_s),
              u"M120240105100000\tANA\t1\tANA\nM120240105100000\tBOB\t1\tANA,BOB\n"
              "M120240105110000\tANA\t0\tBOB\nM220240105090000\tBOB\t1\tBOB\n"
              "M220240105110000\tANA\t1\tANA,BOB\nM320240105080000\tANA\t1\tANA\n"
              "M320240105100000\tANA\t0\t\n"_s);

    // Whom a shift leader has placed on two machines may change the share on one of them.
    database().run(u"DELETE FROM z9tspe;INSERT INTO z9tspe (Id,MachDate,Id_Pers,`InOut`,OperNames) VALUES "
                   "('A','M120240105080000','ANA',1,'ANA'),('B','M220240105090000','ANA',1,'ANA')"_s);
    offline.direct(u"20240105120000"_s, u"1"_s, u"New"_s,
                   u"TsPe\tI\tC|M120240105100000|ANA|0.5|ANA|ANA|20240105100000\t"_s);
    // A row that takes her off M2 would show here as a fourth id.
    EXPECT_EQ(database().run(u"SELECT GROUP_CONCAT(Id ORDER BY Id) FROM z9tspe"_s), u"A,B,C\n"_s);
}

// ANA works in an area: T03 has put her on M1 and M2 together, and left her on M3, where it knew her.
TEST_F(CutOffTest, WhoCameToSeveralMachinesStaysThere) {
    database().run(u"INSERT INTO z9mach (Id) VALUES ('M1'),('M2'),('M3');"
                   "INSERT INTO z9pers (Id,Roles) VALUES ('ANA',1);"
                   "INSERT INTO z9tspe (Id,MachDate,Id_Pers,`InOut`,OperNames,Id_Author) VALUES "
                   "('20240105080000AAAT01','M320240105080000','ANA',1,'ANA','ANA')"_s);
    TerminalWire offline(station->port(), u"T03"_s);
    // Both records bear the same time, and T03's name in their ids. Coming to M2 must not end her
    // stay on M1, as it would for somebody who moved on.
    for (const QString &machine : {u"M1"_s, u"M2"_s})
        offline.direct(u"20240105120000"_s, u"1"_s, u"New"_s,
                       u"TsPe\tI\t20240105100000AA%1T03|%2|ANA|1|ANA|ANA|20240105100000\t"_s.arg(
                           machine.right(1), machine + u"20240105100000"_s));
    EXPECT_EQ(database().run(u"SELECT MachDate,`InOut` FROM z9tspe ORDER BY MachDate,Id"_s),
              u"M120240105100000\t1\nM220240105100000\t1\nM320240105080000\t1\n"_s);
}

// BOB has corrected T03's first record and deleted the second one, which ANA corrects there with its
// material.
TEST_F(CutOffTest, WhoseCorrectionIsOverruledReadsSo) {
    // R2 is missing because BOB has deleted it. Corrections of R1 and R3 wait for T03, but that of
    // R3 carries no Modified, and EVA's is a day older.
    database().run(
        u"INSERT INTO z9tspr (Id,MachDate,QT,Id_Mod,Modified) VALUES "
        "('R1','M120240105080000',5,'BOB','20240105100000'),('R3','M120240105080000',5,'EVA','20240104100000'"
        ");"
        "INSERT INTO z9sybu (`To`,DbOper) VALUES ('T03','TSPR\tUO\tQT=5|Modified=20240105100000\tId=R1'),"
        "('T03','TSPR\tUO\tQT=5\tId=R3')"_s);
    TerminalWire offline(station->port(), u"T03"_s);
    for (const QString &id : {u"R1"_s, u"R2"_s, u"R3"_s})
        offline.direct(u"20240105120000"_s, u"1"_s, u"Upd"_s,
                       u"TSPR\tUO\tMachDate=M120240105083000|QT=7|Id_Mod=ANA|Modified=20240105110000\tId="_s +
                           id);
    offline.direct(
        u"20240105120000"_s, u"1"_s, u"Upd"_s,
        u"TSIO\tUO\tMachDate=M120240105083000|QT=0.0004|Id_Mod=ANA|Modified=20240105110000\tId=IO2"_s);
    // BOB reads that R1 was changed after him, under its former time, 08:00. ANA reads of R2 with
    // the 08:30 that she sent, as the row is gone. R3 and the material IO2 give no notice. What
    // stands before the last ': ' of a subject is not compared.
    EXPECT_EQ(
        database().run(u"SELECT Destination,Link,SUBSTRING_INDEX(Subject,': ',-1) FROM z9regi ORDER BY Id"_s),
        u"BOB\tTSPRR1\tM1 2024-01-05 08:00\nANA\tTSPRR2\tM1 2024-01-05 08:30\n"_s);
}

// T03 gets BOB's correction just before its own one is on its way, which was made without knowing of it.
TEST_F(CutOffTest, WhoIsOverruledWhileMessagesCrossReadsSo) {
    database().run(u"INSERT INTO z9tspr (Id,MachDate,QT,Id_Mod,Modified) VALUES "
                   "('R1','M120240105080000',5,'BOB','20240105100000');"
                   "INSERT INTO z9sybu (`To`,Id_Msg,DbOper) VALUES "
                   "('T03','20240105100000','TSPR\tUO\tQT=5|Modified=20240105100000\tId=R1')"_s);
    TerminalWire offline(station->port(), u"T03"_s);
    // The exchange is spoken by hand, so that T03 takes BOB's correction while it hands over a
    // message of its own. #S asks to send and #R allows it, #N carries messages, and #O confirms
    // them.
    offline.send(u"#W"_s + TerminalWire::field(u"T03"_s));
    offline.readUntil(u"CENTRAL"_s);
    offline.send(u"#S000001"_s);
    offline.readUntil(u"#R000001"_s);
    offline.send(u"#N000001~CENTRAL~20240105080000~[SC]|ANA~~"_s);
    offline.readUntil(u"T03"_s);
    offline.send(u"#R000001"_s);
    offline.readUntil(u"Id=R1~"_s);
    // With this the station can drop the waiting row, and the assertion below makes sure that it
    // has. Otherwise the test would repeat the one above, where the correction was still waiting.
    offline.send(u"#O000001"_s);
    offline.synchronize();
    ASSERT_EQ(database().run(u"SELECT COUNT(*) FROM z9sybu"_s), u"0\n"_s);
    offline.direct(u"20240105110000"_s, u"1"_s, u"Upd"_s,
                   u"TSPR\tUO\tQT=7|Id_Mod=ANA|Modified=20240105110000\tId=R1"_s);
    // BOB is told although nothing waits for T03 any more, so z9sybu alone cannot show who was
    // overruled.
    EXPECT_EQ(database().run(u"SELECT Destination,Link FROM z9regi"_s), u"BOB\tTSPRR1\n"_s);
}

// What others have done since stays: R2 waits for T03, R4 is deleted, and R5 is so new that its message is
// still on its way.
TEST_F(CutOffTest, ATerminalThatHandsItsDataOverDeletesNothingItDoesNotKnow) {
    const QString now = VarnekUtiCommon::GetNowStamp();
    // MachDate is the same as that of the other records, so the stamp at the beginning of the id
    // is what shows how new this one is.
    const QString latest = now + u"AAAT01"_s;
    const auto record = [](const QString &id, int quantity) {
        return u"('%1','M120240105080000',%2)"_s.arg(id).arg(quantity);
    };
    database().run(u"INSERT INTO z9tspr (Id,MachDate,QT) VALUES "_s + record(u"R1"_s, 1) + u',' +
                   record(u"R2"_s, 777) + u',' + record(u"R3"_s, 3) + u',' + record(latest, 5) +
                   u";INSERT INTO z9sybu (`To`,DbOper) VALUES ('T03','TSPR\tI\tR2|M120240105080000\t'),"
                   "('T03','TSPR\tDO\t\tId=R4')"_s);
    TerminalWire terminal(station->port(), u"T03"_s);
    const auto hand = [&](const QString &change) { terminal.direct(now, u"CENTRAL"_s, u"[SM]"_s, change); };
    // T03 has its whole period deleted and then sends its rows one by one. Taken literally, this
    // would cost the latest record and R2's quantity.
    hand(u"TSPR\tDO\t\tMachDate(RG)20240105|MachDate(RL)99999999"_s);
    for (const QString &id : {u"R1"_s, u"R2"_s, u"R4"_s})
        hand(u"TSPR\tIU\t%1|M120240105080000\tId=%1"_s.arg(id));
    // R3 goes, as T03 does not send it and nothing about it waits. R2 keeps 777 because its
    // insertion was still waiting, and R4 does not come back for the like reason. R1 becomes 0,
    // since the row sent has no quantity.
    EXPECT_EQ(database().run(u"SELECT Id,QT FROM z9tspr ORDER BY Id DESC"_s),
              u"R2\t777\nR1\t0\n%1\t5\n"_s.arg(latest));
}

// Nobody starts T03 any more. T04 has missed little, and T05 only some days.
TEST_F(CutOffTest, WhoWasAwayForLongGetsItsCopiesAnew) {
    clockwork::freezeAt(clockwork::localNow());
    const QString now = VarnekUtiCommon::GetNowStamp();
    const auto wait = [&](const QString &terminal, int days, int messages) {
        constexpr int day = 86400;
        database().run(
            u"INSERT INTO z9sybu (`To`,Id_Msg,Content) SELECT '%1','%2','Old' FROM seq_1_to_%3"_s.arg(
                terminal, VarnekUtiCommon::StampAfter(now, -days * day), QString::number(messages)));
    };
    database().run(u"INSERT INTO z9devi (Id,KI) VALUES ('T04',1),('T05',1);"
                   "INSERT INTO z9tspr (Id,MachDate) VALUES ('R1','M120240105080000')"_s);
    // Of the devices, T03 alone is both long away and far behind: T04 has waited as long with 10
    // messages, and T05 has as many, but for 4 days.
    wait(u"T03"_s, 8, 100'001);
    wait(u"T04"_s, 8, 10);
    wait(u"T05"_s, 4, 100'001);
    wait(u"GONE"_s, 0, 1); // another terminal may get this name
    LongAway longAway;
    // Moves the clock on, gives LongAway 22 ticks and tells for each terminal how many old
    // messages wait and whether more than 50 new ones do. The '_' in the pattern stands for one
    // character, so "[SW]|" fits.
    const auto old = [&](const QSet<QString> &connected) {
        clockwork::step(3'600'000);
        for (int second = 0; second < 22; ++second)
            longAway.tick(connected);
        return database().run(
            u"SELECT `To`,SUM(Content='Old'),SUM(Content LIKE '[S_]|%')>50 FROM z9sybu GROUP BY `To`"_s);
    };
    const QString others = u"T04\t10\t0\nT05\t100001\t0\n"_s;
    // GONE is not in z9devi, and its message has vanished by the first call already. T03 keeps its
    // own as long as it counts as connected.
    EXPECT_EQ(old({u"T03"_s}), u"T03\t100001\t0\n"_s + others) << "while it takes them";
    EXPECT_EQ(old({}), u"T03\t0\t1\n"_s + others);
    clockwork::unfreeze();
    // What it hands over when it is back was made before: it knows nothing of R1.
    TerminalWire terminal(station->port(), u"T03"_s);
    // The same change removes R3 in the test above. Here T03 is to get its copies anew, so what it
    // lacks says nothing about the station's rows.
    terminal.direct(now, u"CENTRAL"_s, u"[SM]"_s, u"TSPR\tDO\t\tMachDate(RG)20240105|MachDate(RL)99999999"_s);
    EXPECT_EQ(database().run(u"SELECT Id FROM z9tspr"_s), u"R1\n"_s);
}

TEST_F(CutOffTest, PersonsHearOfAMessageWhenItIsThere) {
    TerminalWire offline(station->port(), u"T03"_s);
    TerminalWire online(station->port(), u"T01"_s);
    offline.direct(u"1"_s, u"CENTRAL"_s, u"[TL]|RegiN1|M1"_s);
    EXPECT_FALSE(online.synchronize().contains(u"[AL]"));
    Regi message;
    message.Id = u"N1"_s;
    message.Destination = u"ANA,BOB"_s;
    // The notice before named a record that was not stored yet. Now that it is, each person in
    // Destination gets an alert.
    offline.direct(u"2"_s, u"1"_s, {}, record::insertion(message).text());
    const QString heard = online.synchronize();
    EXPECT_TRUE(heard.contains(u"[AL]|ANA") && heard.contains(u"[AL]|BOB")) << heard.toStdString();
    offline.direct(u"3"_s, u"1"_s, u"Upd"_s);
    EXPECT_FALSE(online.synchronize().contains(u"[AL]")) << "once";
}

// What T03 entered while it was off line was overtaken: another order runs on M1, and O3 has ended.
TEST_F(CutOffTest, WhoIsOverruledAfterACutReadsSo) {
    // Status 1 is planned, 2 at work, 3 paused and 5 ended. z9scst holds the history: BOB started
    // O2 at 10:05 and ended O3 at 10:10.
    database().run(
        u"INSERT INTO z9mach (Id) VALUES ('M1');INSERT INTO z9pers (Id,Lang) VALUES ('ANA','en');"
        "INSERT INTO z9sche (Id,OrderId,MachDate,Status) VALUES ('O1','A-10','M120240105080000',1),"
        "('O2','B-10','M120240105090000',2),('O3','C-10','M120240105090000',5);"
        "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Id_Author,Created) VALUES "
        "('S2','O2','M1',2,'BOB','20240105100500'),('S3','O3','M1',5,'BOB','20240105101000')"_s);
    TerminalWire offline(station->port(), u"T03"_s);
    // T03 tells of a status twice, as a change of the order and as a new row of its history.
    const auto enter = [&](const QString &order, int status, const QString &stamp) {
        offline.direct(stamp, u"1"_s, u"Upd Sche"_s,
                       u"Sche\tUO\tStatus=%1|Ended=|Id_Mod=ANA\tId=%2"_s.arg(status).arg(order));
        offline.direct(stamp, u"1"_s, u"New Scst"_s,
                       u"Scst\tI\tT%2|%2|M1|%1|0|0|0|ANA|%3\t"_s.arg(status).arg(order, stamp));
    };
    enter(u"O1"_s, 2, u"20240105100000"_s);
    enter(u"O3"_s, 3, u"20240105100200"_s);
    // ANA's start of O1 at 10:00 counts until O2 starts, so O1 is paused with 10:05 in Ended. Her
    // pause of O3 at 10:02 lies before its end at 10:10, and the end stays.
    EXPECT_EQ(database().run(u"SELECT Id,Status,Ended FROM z9sche ORDER BY Id"_s),
              u"O1\t3\t20240105100500\nO2\t2\t\nO3\t5\t20240105101000\n"_s);
    EXPECT_EQ(database().run(u"SELECT Destination,Link,RIGHT(Subject,4) FROM z9regi ORDER BY Id"_s),
              u"ANA\tScheO1\tA-10\nANA\tScheO3\tC-10\n"_s);
}

// T01 has started O1, but the station hears of it after T03 has started O2 there.
TEST_F(CutOffTest, OneOrderWorksWhoeverIsHeardFirst) {
    database().run(
        u"INSERT INTO z9mach (Id) VALUES ('M1');INSERT INTO z9pers (Id,Lang) VALUES ('ANA','en');"
        "INSERT INTO z9sche (Id,OrderId,MachDate,Status) VALUES ('O1','A-10','M120240105080000',2),"
        "('O2','B-10','M120240105090000',2);INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Id_Author,Created) "
        "VALUES "
        "('20240105100000AAAT01','O1','M1',2,'ANA','20240105100000'),"
        "('20240105100500AAAT03','O2','M1',2,'BOB','20240105100500')"_s);
    TerminalWire(station->port(), u"T01"_s)
        .direct(u"1"_s, u"1"_s, u"New Scst"_s,
                u"Scst\tI\t20240105100000AAAT01|O1|M1|2|0|0|0|ANA|20240105100000\t"_s);
    // The time of the start decides and not the order of arrival: O1 began at 10:00 and O2 at
    // 10:05, so O1 is paused although its message comes last.
    EXPECT_EQ(database().run(u"SELECT Id,Status FROM z9sche ORDER BY Id"_s), u"O1\t3\nO2\t2\n"_s);
    EXPECT_EQ(database().run(u"SELECT Destination,Link FROM z9regi"_s), u"ANA\tScheO1\n"_s);
}

// T01 has started O1 while T03 was cut off, where O2 and then, together with it, O3 were started later.
TEST_F(CutOffTest, WhoStartsAnOrderWithoutKnowingOfAnotherPausesIt) {
    database().run(
        u"INSERT INTO z9mach (Id) VALUES ('M1');INSERT INTO z9pers (Id,Lang) VALUES ('ANA','en');"
        "INSERT INTO z9sche (Id,OrderId,MachDate,Status) VALUES ('O1','A-10','M120240105080000',2),"
        "('O2','B-10','M120240105090000',1),('O3','C-10','M120240105090000',1);"
        "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Id_Author,Created) VALUES "
        "('20240105100000AAAT01','O1','M1',2,'ANA','20240105100000')"_s);
    // The station hears of O1's start before T03 connects, and T03 has not fetched that news when
    // it tells of its own orders.
    TerminalWire(station->port(), u"T01"_s)
        .direct(u"20240105100000"_s, u"1"_s, u"New Scst"_s,
                u"Scst\tI\t20240105100000AAAT01|O1|M1|2|0|0|0|ANA|20240105100000\t"_s);
    TerminalWire offline(station->port(), u"T03"_s);
    for (const QString &order : {u"O2"_s, u"O3"_s}) {
        offline.direct(u"20240105110000"_s, u"1"_s, u"Upd Sche"_s, u"Sche\tUO\tStatus=2\tId="_s + order);
        offline.direct(u"20240105110000"_s, u"1"_s, u"New Scst"_s,
                       u"Scst\tI\t20240105110000AA%1T03|%2|M1|2|0|0|0|BOB|2024010511000%1\t"_s.arg(
                           order.right(1), order));
    }
    // O1 is paused, but O3 does not pause O2, which T03 knew when it started O3. ANA gets one
    // notice and not one for each start.
    EXPECT_EQ(database().run(u"SELECT Id,Status FROM z9sche ORDER BY Id"_s), u"O1\t3\nO2\t2\nO3\t2\n"_s);
    EXPECT_EQ(database().run(u"SELECT Destination,Link FROM z9regi"_s), u"ANA\tScheO1\n"_s);
}

// T03 records pieces of O1 without knowing that it works, and starts O2, of which others have recorded some.
// O3 has the same number as O1: it was started later, but the station hears of it after its pieces.
TEST_F(CutOffTest, OrdersHaveTheirPiecesWhoeverIsHeardFirst) {
    database().run(
        u"INSERT INTO z9mach (Id) VALUES ('M1'),('M2');INSERT INTO z9prod (Id) VALUES ('P1');"
        "INSERT INTO z9sche (Id,OrderId,MachDate,Id_Prod,Status) VALUES "
        "('O1','A-10','M120240105080000','P1',2),('O2','B-10','M220240105080000','P1',1),"
        "('O3','A-10','M120240105080000','P1',1);"
        "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES ('S1','O1','M1',2,'20240105080000');"
        "INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QT) VALUES ('R2','M220240105100500','B-10','P1',5)"_s);
    TerminalWire offline(station->port(), u"T03"_s);
    int number = 0;
    const auto send = [&](const QString &change) {
        offline.direct(QString::number(++number), u"1"_s, u"Upd"_s, change);
        return database().run(u"SELECT GROUP_CONCAT(QT ORDER BY Id) FROM z9sche"_s).trimmed();
    };
    EXPECT_EQ(send(u"TSPR\tI\tR1|M120240105090000|A-10|P1|0|0|0|7|ANA|20240105090000\t"_s), u"7,0,0"_s);
    // With O2 at work on M2 since 10:00, the 5 pieces of R2 from 10:05 count for it.
    EXPECT_EQ(send(u"Scst\tI\tS2|O2|M2|2|0|0|0|ANA|20240105100000\t"_s), u"7,5,0"_s);
    // O3 began at 08:30, so R1 from 09:00 passes from O1 to O3, which has the same number.
    EXPECT_EQ(send(u"Scst\tI\tS3|O3|M1|2|0|0|0|ANA|20240105083000\t"_s), u"0,5,7"_s);
    // R1 goes over to O2 with its pieces, 5 + 7 = 12, and O3 is left with none.
    EXPECT_EQ(send(u"TSPR\tUO\tPN=B-10|MachDate=M220240105100600\tId=R1"_s), u"0,12,0"_s);
    EXPECT_EQ(send(u"TSPR\tD\t\tId=R2"_s), u"0,7,0"_s);
    // Its total comes from its group: an order needs no number for that.
    database().run(
        u"INSERT INTO z9sche (Id,MachDate,Id_Prod,Status) VALUES ('O4','M120240105080000','P1',1)"_s);
    // The 9 that is sent for O4 gives way to 0.
    EXPECT_EQ(send(u"Sche\tUO\tQT=9\tId=O4"_s), u"0,7,0,0"_s);
}

// A planner has given A-10 the number C-10 while T03 was cut off, which records pieces for it, corrects
// others, and changes its own numbers in turn.
TEST_F(CutOffTest, WhatWasRecordedForAFormerNumberFollowsTheOrder) {
    database().run(
        u"INSERT INTO z9mach (Id) VALUES ('M1');INSERT INTO z9prod (Id) VALUES ('P1');"
        "INSERT INTO z9sche (Id,OrderId,MachDate,Id_Prod,Status) VALUES "
        "('O1','C-10','M120240105080000','P1',2);"
        "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES ('S1','O1','M1',2,'20240105080000');"
        "INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QT) VALUES ('R1','M120240105090000','C-10','P1',5)"_s);
    // Takes the new number and then the former one. "M121" can be the upper bound because the
    // stamps begin with "20": "M120240105..." sorts below it, and so do the later days of M1.
    const QString renumbered = u"TSPR\tUO\tPN=%1\tPN=%2|MachDate>=M120240105080000|MachDate<M121"_s;
    TerminalWire(station->port(), u"T01"_s)
        .direct(u"20240105100000"_s, u"1"_s, u"Upd TSPR PN"_s, renumbered.arg(u"C-10"_s, u"A-10"_s));
    TerminalWire offline(station->port(), u"T03"_s);
    const auto send = [&](const QString &change) {
        offline.direct(u"20240105110000"_s, u"1"_s, u"Upd"_s, change);
        return database().run(u"SELECT (SELECT QT FROM z9sche),GROUP_CONCAT(PN ORDER BY Id) FROM z9tspr"_s);
    };
    const auto record = [](const QString &id) {
        return u"TSPR\tI\t%1|M120240105100500|A-10|P1|0|0|0|7|ANA|20240105110000\t"_s.arg(id);
    };
    // T03 has sent A-10, but R2 is stored as C-10, and so O1 has 5 + 7 = 12.
    EXPECT_EQ(send(record(u"R2"_s)), u"12\tC-10,C-10\n"_s);
    send(u"ErpL\tI\tE1|TSPRR2|0|ERP1|M1&A-10&R2&&&P1&&&&Produced&&&&&7&0|20240105110000|20240105110000\t"_s);
    const auto reports = [] {
        return database().run(
            u"SELECT State,SUBSTRING_INDEX(SUBSTRING_INDEX(Report,'&',2),'&',-1) FROM z9erpl ORDER BY State"_s);
    };
    EXPECT_EQ(reports(), u"1\tC-10\n2\tA-10\n"_s) << "the ERP system holds the former number";
    // The corrected quantity counts, 6 + 7 = 13, while the number that comes with it is the former
    // one and is replaced.
    EXPECT_EQ(send(u"TSPR\tUO\tPN=A-10|QT=6\tId=R1"_s), u"13\tC-10,C-10\n"_s);
    EXPECT_TRUE(database().run(u"SELECT DbOper FROM z9sybu"_s).contains(u"R2|M120240105100500|C-10"));
    // Without these rows T03 counts as having heard of the new number, so an A-10 that it sends
    // from here on is kept.
    database().run(u"DELETE FROM z9sybu WHERE Content='Upd TSPR PN'"_s);
    send(renumbered.arg(u"B-10"_s, u"A-10"_s));
    EXPECT_EQ(send(record(u"R3"_s)), u"13\tC-10,C-10,A-10\n"_s) << "it knew";

    // Nobody has seen its alert yet.
    TerminalWire(station->port(), u"T01"_s)
        .direct(u"20240105100000"_s, u"1"_s, u"Upd SPCa"_s, u"SPCa\tUO\tViewed=1\tViewed<1"_s);
    // T01 has marked the alerts as viewed when A1 was not there yet. Unlike a number, this change
    // must not be carried over to what arrives later.
    send(record::insertion(Spca{.Id = u"A1"_s, .DateTime = u"20240105093000"_s}).text());
    EXPECT_EQ(database().run(u"SELECT Viewed FROM z9spca"_s), u"0\n"_s);
}

// The same while the station was away: T03 is heard first. A-10 is another order's number by then.
TEST_F(CutOffTest, WhatWasRecordedForAFormerNumberFollowsAlsoLater) {
    database().run(
        u"INSERT INTO z9mach (Id) VALUES ('M1');INSERT INTO z9prod (Id) VALUES ('P1');"
        "INSERT INTO z9sche (Id,OrderId,MachDate,Id_Prod,Status) VALUES "
        "('O1','C-10','M120240105080000','P1',2),('O2','A-10','M120240106080000','P1',2);"
        "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES ('S1','O1','M1',2,'20240105080000'),"
        "('S2','O2','M1',2,'20240106080000');"
        "INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QT) VALUES ('R1','M120240105090000','C-10','P1',5),"
        "('R3','M120240106090000','A-10','P1',0.0004)"_s);
    TerminalWire offline(station->port(), u"T03"_s);
    offline.direct(u"20240105110000"_s, u"1"_s, u"Ins"_s,
                   u"TSPR\tI\tR2|M120240105100500|A-10|P1|0|0|0|7|ANA|20240105110000\t"_s);
    offline.direct(
        u"20240105110001"_s, u"1"_s, u"Ins"_s,
        u"ErpL\tI\tE1|TSPRR2|1||M1&A-10&R2&&&P1&&&&Produced&&&&&7&0|20240105110000|20240105110000\t"_s);
    TerminalWire online(station->port(), u"T01"_s);
    online.direct(u"20240106090000"_s, u"1"_s, u"New"_s, u"TSPR\tI\tR3|M120240106090000|A-10|P1\t"_s);
    // The renumbering arrives last but has the earliest stamp. Its condition fits R3 as well,
    // which was entered a day later and has to keep A-10.
    online.direct(u"20240105100000"_s, u"1"_s, u"Upd TSPR PN"_s,
                  u"TSPR\tUO\tPN=C-10\tPN=A-10|MachDate>=M120240105080000|MachDate<M121"_s);
    EXPECT_EQ(database().run(u"SELECT Id,PN FROM z9tspr ORDER BY Id"_s), u"R1\tC-10\nR2\tC-10\nR3\tA-10\n"_s);
    EXPECT_EQ(database().run(u"SELECT QT FROM z9sche ORDER BY Id"_s), u"12\n0.0004\n"_s);
    // This report has no id from the ERP system yet, so it is rewritten in place. In the test
    // above a second row was needed to take back the former one.
    EXPECT_EQ(database().run(u"SELECT State,Report FROM z9erpl"_s),
              u"1\tM1&C-10&R2&&&P1&&&&Produced&&&&&7&0\n"_s);
    // R3 must stand behind the renumbering in the queue, or the copy would end with C-10. That is
    // why the last row is looked at.
    EXPECT_TRUE(
        database()
            .run(u"SELECT DbOper FROM z9sybu WHERE `To`='T03' AND DbOper LIKE 'TSPR%' ORDER BY Id DESC "
                 "LIMIT 1"_s)
            .contains(u"R3|M120240106090000|A-10"))
        << "its copy has renumbered that one, too";
}

// T03 deletes R1, which somebody corrects on line before the station hears of it, both correct R3, and the
// ERP system has heard of R4 before it was stored. T03 also corrects R2 and R5, which somebody has deleted.
TEST_F(CutOffTest, TheErpSystemKeepsWhatThePlantHasAfterACut) {
    // T03's messages are stamped 10:00, a minute before BOB's correction of R1. State 0 is a
    // report that the ERP system has, 1 is one that it is to get, and 2 is one to be taken back.
    database().run(
        u"INSERT INTO z9pers (Id,Lang) VALUES ('BOB','en');"
        "INSERT INTO z9tspr (Id,MachDate,QT,Id_Mod,Modified) VALUES "
        "('R1','M120240105090000',25,'BOB','20240105100100'),('R3','M120240105090000',25,'','');"
        "INSERT INTO z9erpl (Id,Link,State,Id_Sync,Report) VALUES ('E1','TSPRR1',2,'ERP1',''),"
        "('E2','TSPRR1',1,'',''),('E3','TSPRR3',0,'ERP3','M1&A-10&R3&&&P1&&&&Produced&&&&&25&0')"_s);
    TerminalWire offline(station->port(), u"T03"_s);
    const auto send = [&](const QString &change) {
        offline.direct(u"20240105100000"_s, u"1"_s, u"Upd"_s, change);
    };
    send(u"TSPR\tD\t\tId=R1"_s);
    send(u"ErpL\tI\tE4|TSPRR3|1||M1&A-10&R3&&&P1&&&&Produced&&&&&20&0\t"_s);
    // This report arrives before its record, so a record that is missing at the moment need not
    // have been deleted.
    send(u"ErpL\tI\tE5|TSPRR4|0|ERP4|M1&A-10&R4&&&P1&&&&Produced&&&&&7&0\t"_s);
    send(u"TSPR\tI\tR4|M120240105100000|A-10|P1|0|0|0|7\t"_s);
    send(u"TSPR\tUO\tQT=9\tId=R2"_s);
    send(u"ErpL\tI\tE6|TSPRR2|1||M1&A-10&R2&&&P1&&&&Produced&&&&&9&0\t"_s);
    send(u"ErpL\tI\tE7|TSPRR5|0|ERP5|M1&A-10&R5&&&P1&&&&Produced&&&&&8&0\t"_s);
    send(u"TSPR\tUO\tQT=8\tId=R5"_s);
    // For R1, the report that was still to go out is dropped. For R3, 25 is taken back and 20 goes
    // out. R2 leaves no row, as the ERP system had no report of it, while the one it has of R5 is
    // taken back.
    EXPECT_EQ(
        database().run(u"SELECT Link,State,SUBSTRING_INDEX(Report,'&',-2) FROM z9erpl ORDER BY Link,State"_s),
        u"TSPRR1\t2\t\nTSPRR3\t1\t20&0\nTSPRR3\t2\t25&0\nTSPRR4\t0\t7&0\nTSPRR5\t2\t8&0\n"_s);
    EXPECT_EQ(database().run(u"SELECT Destination,Link FROM z9regi"_s), u"BOB\tTSPRR1\n"_s);
}

// T03 moves orders that it knows as planned: both have been started on M1, one before and one after that. And
// it starts one there that was moved away.
TEST_F(CutOffTest, OrdersAreWhereTheyWork) {
    database().run(
        u"INSERT INTO z9mach (Id) VALUES ('M1'),('M2');INSERT INTO z9pers (Id,Lang) VALUES ('ANA','en');"
        "INSERT INTO z9sche (Id,OrderId,MachDate,Status) VALUES ('O1','A-10','M120240105080000',2),"
        "('O2','B-10','M120240105090000',2),('O3','C-10','M220240107000000',1);"
        "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Id_Author,Created) VALUES "
        "('S1','O1','M1',2,'BOB','20240105100000'),('S2','O2','M1',2,'BOB','20240105101000'),"
        "('S3','O3','M2',1,'BOB','20240105100000')"_s);
    TerminalWire offline(station->port(), u"T03"_s);
    const QString stamp = u"20240105100500"_s;
    for (const QString &order : {u"O1"_s, u"O2"_s}) {
        offline.direct(stamp, u"1"_s, u"Upd Sche"_s,
                       u"Sche\tUO\tMachDate=M220240106000000\tId=%1"_s.arg(order));
        offline.direct(stamp, u"1"_s, u"New Scst"_s,
                       u"Scst\tI\tT%1|%1|M2|1|0|0|0|ANA|%2\t"_s.arg(order, stamp));
    }
    offline.direct(stamp, u"1"_s, u"Upd Sche"_s, u"Sche\tUO\tStatus=2\tId=O3"_s);
    offline.direct(stamp, u"1"_s, u"New Scst"_s, u"Scst\tI\tT3|O3|M1|2|0|0|0|ANA|20240105102000\t"_s);
    // The later event decides the machine: O1 was moved at 10:05, after its start at 10:00, and
    // goes on working on M2, while O2 started at 10:10, after its move, and is on M1. The day is
    // that of the move for both. "M22" reads as M2 with status 2, so the planned status that T03
    // sent does not hold.
    EXPECT_EQ(database().run(u"SELECT s.Id,Status,MachDate,(SELECT CONCAT(Id_Mach,Status) FROM z9scst WHERE "
                             "Id2=s.Id ORDER BY Created DESC LIMIT 1) FROM z9sche s ORDER BY Id"_s),
              u"O1\t2\tM220240106000000\tM22\nO2\t2\tM120240106000000\tM12\n"
              "O3\t2\tM120240107000000\tM12\n"_s);
    EXPECT_TRUE(database().run(u"SELECT Destination,Link FROM z9regi"_s).contains(u"ANA\tScheO2\n"_s));
}

// Planners have deleted O1, given O2 another product and moved O3 with its material. T03 starts them all.
TEST_F(CutOffTest, WhoStartsWhatPlannersHaveChangedReadsSo) {
    // The three rows in z9sybu are what T03 has not heard of: that O1 is deleted, O2 has another
    // product and O3 another machine.
    database().run(
        u"INSERT INTO z9mach (Id) VALUES ('M1'),('M2');INSERT INTO z9pers (Id,Lang) VALUES ('ANA','en');"
        "INSERT INTO z9sche (Id,OrderId,MachDate,Id_Prod,Status) VALUES "
        "('O2','B-10','M120240105080000','P2',1),('O3','C-10','M220240105080000','P1',1);"
        "INSERT INTO z9tsio (Id,Id2,MachDate) VALUES ('IO','O3','M220240105080000');"
        "INSERT INTO z9sybu (`To`,DbOper) VALUES ('T03','Sche\tD\t\tId=O1'),"
        "('T03','Sche\tUO\tId_Prod=P2\tId=O2'),('T03','Sche\tUO\tMachDate=M220240105080000\tId=O3')"_s);
    TerminalWire offline(station->port(), u"T03"_s);
    for (const QString &hour : {u"1"_s, u"2"_s, u"3"_s})
        offline.direct(u"20240105100000"_s, u"1"_s, u"New Scst"_s,
                       u"Scst\tI\tS%1|O%1|M1|2|0|0|0|ANA|202401051%10000\t"_s.arg(hour));
    // ANA reads of the order that is gone and of the one with another product. A notice about C-10
    // is left out here, so the test holds with or without one.
    EXPECT_EQ(database().run(u"SELECT Link FROM z9regi WHERE Destination='ANA' AND Subject NOT LIKE '%C-10%' "
                             "ORDER BY DateTime"_s),
              u"ScheO1\nScheO2\n"_s);
    // Starting O3 on M1 brings it back there, and its material follows.
    EXPECT_EQ(database().run(u"SELECT MachDate FROM z9tsio"_s), u"M120240105080000\n"_s);
}

// T03 enters a pause that O1 had before it ended, and when O2 was worked on.
TEST_F(CutOffTest, CorrectedTimesOfOrdersStayAsTheyWereEntered) {
    database().run(
        u"INSERT INTO z9mach (Id) VALUES ('M1');INSERT INTO z9pers (Id,Lang) VALUES ('ANA','en');"
        "INSERT INTO z9sche (Id,OrderId,MachDate,Status) VALUES ('O1','A-10','M120240105080000',5),"
        "('O2','B-10','M120240105090000',1);INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Id_Author,Created) "
        "VALUES ('1','O1','M1',2,'BOB','20240105080000'),('4','O1','M1',5,'BOB','20240105100000'),"
        "('5','O2','M1',1,'BOB','20240105070000')"_s);
    TerminalWire offline(station->port(), u"T03"_s);
    int number = 0;
    const auto send = [&](const QString &change) {
        offline.direct(QString::number(++number), u"1"_s, u"Upd"_s, change);
    };
    send(u"Scst\tI\t2|O1|M1|3|0|0|0|ANA|20240105090000\t"_s);
    send(u"Sche\tUO\tStatus=5\tId=O2"_s);
    send(u"Scst\tI\t6|O2|M1|2|0|0|0|ANA|20240105101000\t"_s);
    send(u"Scst\tI\t7|O2|M1|5|0|0|0|ANA|20240105102000\t"_s);
    // The histories hold what was entered and no rows of the station's own. The pause of O1 was
    // sent after its end was stored, but stands before it by its time.
    EXPECT_EQ(database().run(u"SELECT GROUP_CONCAT(Status ORDER BY Created) FROM z9scst GROUP BY Id2"_s),
              u"2,3,5\n1,2,5\n"_s);
}

// Off line, T03 has planned a new order and then given it to another machine.
TEST_F(CutOffTest, PlannedOrdersStayWhereTheyWereMoved) {
    database().run(
        u"INSERT INTO z9mach (Id) VALUES ('M1'),('M2');"
        "INSERT INTO z9sche (Id,OrderId,MachDate,Status) VALUES ('O1','A-10','M120240106000000',1)"_s);
    TerminalWire offline(station->port(), u"T03"_s);
    offline.send(u"#I0000000001020481]#W0000000001     T03"_s);
    EXPECT_TRUE(offline.readUntil(u"CENTRAL"_s).endsWith(u"#T0000000001 CENTRAL"_s));
    offline.send(u"#S000002"_s);
    EXPECT_TRUE(offline.readUntil(u"#R000002"_s).endsWith(u"#R000002"_s));
    // Both messages travel in one #N: the destination is given once, and each has its own stamp,
    // subject and change.
    offline.send(u"#N000002~1~20240105080000~New~Scst\tI\tS1|O1|M1|1|0|0|0|ANA|20240105080000\t~"
                 "20240105080500~Upd~Sche\tUO\tMachDate=M220240106000000\tId=O1~"_s);
    EXPECT_TRUE(offline.readUntil(u"#O000002"_s).endsWith(u"#O000002"_s));
    offline.synchronize();
    // The history row that plans O1 on M1 at 08:00 must not pull it back from M2, where it was
    // moved at 08:05.
    EXPECT_EQ(database().run(u"SELECT MachDate FROM z9sche"_s), u"M220240106000000\n"_s);
}
