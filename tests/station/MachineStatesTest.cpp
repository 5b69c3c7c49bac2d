// How machines come from one state into the next, and what their live rows show of it.
#include "station/machineStates.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "data/record/presentStamp.h"
#include "platform/clock.h"
#include "station/LiveRows.h"
#include "station/Settings.h"
#include "station/Simulation.h"
#include "station/simulatedPieces.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

// M1 produces since eight.
class MachineStatesTest : public DatabaseTest {
protected:
    // The clock stands at 1200 and M1 has been in PRO since 0800, so any moment up to noon lies in
    // the past for the tests. BRK limits itself: 30 minutes at most, then SET follows. FAI, which
    // is written when a machine is turned off, has no row in z9tius here.
    MachineStatesTest() {
        clockwork::freezeAt(VarnekUtiCommon::StampToDate(stamp(u"1200"_s)));
        database().run(u"INSERT INTO z9mach (Id,Man) VALUES ('M1',9);"
                       "INSERT INTO z9tius (Id,TUType,TypeDef,MaxTime,Id_TUNext) VALUES "
                       "('PRO',0,1,0,''),('SET',0,0,0,''),"
                       "('MECH',3,0,0,''),('BRK',1,0,30,'SET');INSERT INTO z9prod (Id) VALUES ('P');"
                       "INSERT INTO z9macs (Id,Id_TU,Id_TUSince,Id_Prod,CycleT,CycleQ) VALUES "
                       "('M1','PRO','20240515080000','P',1,1);"
                       "INSERT INTO z9tstu (Id,MachDate,Id_TU) VALUES ('1','M120240515080000','PRO')"_s);
        // This is the start of the open state. A call for 0900 therefore has 3600 seconds to fill,
        // which at a CycleT of 1 gives about 3600 pieces.
        simulatedPieces::begin(VarnekUtiCommon::StampToDate(stamp(u"0800"_s)));
    }
    ~MachineStatesTest() override { clockwork::unfreeze(); }

    // Takes hours and minutes only: "0900" becomes 20240515090000.
    static QString stamp(const QString &time) { return u"20240515"_s + time + u"00"_s; }
    static void turn(bool on, const QString &time) {
        machineStates::turn(u"M1"_s, on, stamp(time), u"ANA"_s, true);
    }
    // Lists the states in order of time as start, Id_TU and end. MachDate is M1 and 14 digits, so
    // its hour begins at character 11; EndTime has no machine in front, so there it is character
    // 9. A period from 0800 to 0900 reads 0800PRO0900, and an open one has no end and reads
    // 0900FAI.
    static QString states() {
        return database()
            .run(u"SELECT GROUP_CONCAT(SUBSTRING(MachDate,11,4),Id_TU,SUBSTRING(EndTime,9,4) ORDER BY "
                 "MachDate SEPARATOR ' ') FROM z9tstu"_s)
            .trimmed();
    }
};

TEST_F(MachineStatesTest, WhoeverEndsAStateTheRulesOfTheTimeSheetHold) {
    // BRK is planned for 0930, half an hour after the stop below. If the plan outlived PRO, it
    // would end the stop at that time.
    database().run(u"UPDATE z9macs SET Id_TUnext='BRK',Id_TUlimit='20240515093000'"_s);
    turn(false, u"0900"_s);
    EXPECT_EQ(states(), u"0800PRO0900 0900FAI"_s);
    EXPECT_EQ(database().run(u"SELECT Id_TUnext,Id_TUlimit FROM z9macs"_s), u"\t\n"_s)
        << "what was planned behind the production ends no stop";
    database().run(u"UPDATE z9tstu SET Id_TU='MECH' WHERE Id_TU='FAI'"_s);
    // Turned off twice more, at the very start of the stop and five minutes later. Neither call
    // may split the period or put FAI back where somebody has already named MECH.
    turn(false, u"0900"_s);
    turn(false, u"0905"_s);
    EXPECT_EQ(states(), u"0800PRO0900 0900MECH"_s) << "the cause stays";
    machineStates::begin(u"M1"_s, stamp(u"0910"_s), u"SET"_s, u"ANA"_s);
    // Turning on ends the SET period at 0920, but what begins is SET again and not PRO.
    turn(true, u"0920"_s);
    EXPECT_EQ(states(), u"0800PRO0900 0900MECH0910 0910SET0920 0920SET"_s);
    // Nobody ends this break. When the machine is turned on at 1045, the end of BRK is worked out
    // afterwards: 1000 and 30 minutes make 1030, then SET fills the time up to 1045, and only
    // there PRO begins. One call thus closes one period and writes two.
    machineStates::begin(u"M1"_s, stamp(u"1000"_s), u"BRK"_s, u"ANA"_s);
    turn(true, u"1045"_s);
    EXPECT_EQ(states(), u"0800PRO0900 0900MECH0910 0910SET0920 0920SET1000 1000BRK1030 1030SET1045 1045PRO"_s)
        << "a break lasts half an hour at most";
    // With z9tius empty there is no state that could begin, so turn() has to write none.
    // GROUP_CONCAT over no rows gives NULL.
    database().run(u"DELETE FROM z9tius;DELETE FROM z9tstu"_s);
    turn(true, u"1100"_s);
    EXPECT_EQ(states(), u"NULL"_s) << "a new plant has no time usage yet in which it could produce";
}

TEST_F(MachineStatesTest, PiecesAreRecordedWhenAMachineStopsAndNeverLost) {
    database().run(u"REPLACE INTO z9conf VALUES ('CENTRAL','Simulation','1')"_s);
    settings().read();
    // The hour from 0800 could give about 3600 pieces. The limit of 3000 leaves room for what the
    // simulation makes less, and still shows that the whole hour was counted.
    const QString pieces = u"SELECT COUNT(*),SUM(QT)>3000 FROM z9tspr WHERE Id_Prod='P'"_s;
    {
        // The block ends without commit(), so what turn() has written is rolled back. Whatever the
        // simulation remembers of these pieces must not count as recorded either, or the second
        // call for 0900 would find nothing left to write.
        const DbTransaction refused; // somebody holds the order
        turn(false, u"0900"_s);
    }
    // SUM over no rows is NULL, not 0.
    EXPECT_EQ(database().run(pieces), u"0\tNULL\n"_s);
    turn(false, u"0900"_s);
    EXPECT_EQ(database().run(pieces), u"1\t1\n"_s);
    database().run(u"UPDATE z9tstu SET Id_TU='MECH' WHERE Id_TU='FAI'"_s);
    // The stop is reported again with its cause. It still begins at 0900, and up to there
    // everything is counted, so the one row stays alone.
    machineStates::entered(u"M1"_s, stamp(u"0900"_s));
    EXPECT_EQ(database().run(pieces), u"1\t1\n"_s) << "explaining the stop makes no more of them";
    // The settings were read into memory at the start. Without reading them again after the row is
    // gone, Simulation would stay on for the tests that follow in the same process.
    database().run(u"DELETE FROM z9conf"_s);
    settings().read();
}

// The terminal has written the stop already, and the live row shows it, when the station hears of it.
TEST_F(MachineStatesTest, AStopThatSomebodyEntersCostsNoPieces) {
    database().run(u"REPLACE INTO z9conf VALUES ('CENTRAL','Simulation','1')"_s);
    settings().read();
    // PRO no longer stands in the live row, so the pieces of the hour before can't be found by
    // looking at the present state. They have to come from the period that ended at 0900.
    database().run(u"UPDATE z9macs SET Id_TU='MECH',TUTypeCurrent=3,Id_TUSince='%1'"_s.arg(stamp(u"0900"_s)));
    // Moves the stop to start, reports it with the time told, and gives the number of rows,
    // whether they hold more than 3000 pieces, and the latest MachDate. Row 2 is deleted first so
    // that each call can insert it anew, while z9tspr keeps what earlier calls have recorded.
    // simplified() turns tabs and the line end into single blanks.
    const auto piecesAfter = [](const QString &start, const QString &told) {
        database().run(
            u"DELETE FROM z9tstu WHERE Id='2';UPDATE z9tstu SET EndTime='%1' WHERE Id='1';"
            "INSERT INTO z9tstu (Id,MachDate,Id_TU) VALUES ('2','M1%1','MECH')"_s.arg(stamp(start)));
        DbTransaction transaction;
        machineStates::entered(u"M1"_s, stamp(told));
        transaction.commit();
        return database()
            .run(u"SELECT COUNT(*),SUM(QT)>3000,MAX(MachDate) FROM z9tspr WHERE Id_Prod='P'"_s)
            .simplified();
    };
    // The pieces are dated one second before the stop, at 085959, so that they lie inside the
    // production period and not in the stop.
    const QString once = u"1 1 M1"_s + VarnekUtiCommon::StampAfter(stamp(u"0900"_s), -1);
    EXPECT_EQ(piecesAfter(u"0900"_s, u"0902"_s), once);
    EXPECT_EQ(piecesAfter(u"0900"_s, u"0903"_s), once);
    // The stop now begins ten minutes earlier than the pieces were counted for. The row written
    // before stays as it is, at 085959.
    EXPECT_EQ(piecesAfter(u"0850"_s, u"0904"_s), once) << "they are counted already";
    database().run(u"DELETE FROM z9conf"_s);
    settings().read();
}

// The terminal tells twice of the state with which it begins.
TEST_F(MachineStatesTest, TheNextOrderGetsNoScrapOfTheFormerOne) {
    database().run(u"REPLACE INTO z9conf VALUES ('CENTRAL','Simulation','1')"_s);
    settings().read();
    // Both orders make P, and the state is PRO before and after 0900, so only z9scst tells where A
    // ends and B begins. %1 is 0800 and %2 is 0900.
    database().run(
        u"INSERT INTO z9prod (Id,ProdType) VALUES ('SCRAP',1);"
        "INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Status,Started) VALUES ('A','M1%1','A','P',3,'%1'),"
        "('B','M1%2','B','P',2,'%2');INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES "
        "('1','A','M1',2,'%1'),('2','A','M1',3,'%2'),('3','B','M1',2,'%2');"
        "UPDATE z9tstu SET EndTime='%2';INSERT INTO z9tstu (Id,MachDate,Id_TU) VALUES ('2','M1%2','PRO')"_s
            .arg(stamp(u"0800"_s), stamp(u"0900"_s)));
    DbTransaction transaction;
    // The second message finds the hour of A already counted. If it counted once more, the scrap
    // would appear a second time, or under B, which has just begun.
    for (int message = 0; message < 2; ++message)
        machineStates::entered(u"M1"_s, stamp(u"0900"_s));
    transaction.commit();
    EXPECT_EQ(database().run(u"SELECT PN,COUNT(*) FROM z9tspr WHERE Id_Prod='SCRAP' GROUP BY PN"_s),
              u"A\t1\n"_s);
    database().run(u"DELETE FROM z9conf"_s);
    settings().read();
}

TEST_F(MachineStatesTest, WhatPeopleCorrectIsNotMadeOnceMore) {
    // Records up to the given time and sums only what this call has made: its rows carry that time
    // in Created. The machine is loaded anew each time, so a changed live row is seen.
    const auto made = [](const QString &time) {
        const QDateTime now = VarnekUtiCommon::StampToDate(stamp(time));
        DbTransaction transaction;
        simulatedPieces::recordAll(Mach::LoadWithStates().first(), now);
        transaction.commit();
        return database()
            .run(u"SELECT SUM(QT) FROM z9tspr WHERE Created='%1'"_s.arg(stamp(time)))
            .trimmed()
            .toInt();
    };
    EXPECT_GT(made(u"0900"_s), 3000);
    int minutes = 0;
    // The corrections add up, one every five minutes. Each time 300 seconds have passed, so about
    // 300 pieces are due. If the simulation worked out from z9tspr or the live row how far it had
    // come, a correction would bring back the first hour, and the sum would be far above 310.
    for (const char *correction :
         {"DELETE FROM z9tspr", "UPDATE z9tspr SET Id_Prod='SCRAP'",
          "UPDATE z9tspr SET MachDate='M120240515081000'", "UPDATE z9macs SET Id_Prod='OTHER'"}) {
        database().run(QString::fromLatin1(correction));
        minutes += 5;
        const int pieces = made(u"09%1"_s.arg(minutes, 2, 10, QChar(u'0')));
        EXPECT_GT(pieces, 200) << correction;
        EXPECT_LE(pieces, 310) << correction;
    }
}

TEST_F(MachineStatesTest, WhatASimulatedMachineMakesUntilAShiftEndsBelongsToIt) {
    database().run(
        u"INSERT INTO z9shif (Id,TimeStart,TimeEnd) VALUES ('1','06:00','14:00'),('2','14:00','22:00')"_s);
    for (const QString &end : {u"20240515140000"_s, u"20240515220000"_s}) { // then nobody works
        const QDateTime time = VarnekUtiCommon::StampToDate(end);
        clockwork::freezeAt(time.addSecs(-10));
        Simulation simulation(1);
        // One step ten seconds before the end and one exactly at it. The last pieces must be dated
        // a second before the end, 135959 or 215959, because a row at 140000 would already belong
        // to the next shift. In the last 1000 seconds about 1000 pieces are possible, so more than
        // 700 shows that nothing is missing.
        for (const int seconds : {-10, 0})
            simulation.step(Mach::LoadWithStates().first(), time.addSecs(seconds));
        EXPECT_EQ(database().run(u"SELECT MAX(MachDate),SUM(QT)>700 FROM z9tspr WHERE Id_Prod='P' AND "
                                 "MachDate>'M1%1'"_s.arg(VarnekUtiCommon::StampAfter(end, -1000))),
                  u"M1%1\t1\n"_s.arg(VarnekUtiCommon::StampAfter(end, -1)));
    }
    simulatedPieces::begin(VarnekUtiCommon::StampToDate(stamp(u"0800"_s)));
}

TEST_F(MachineStatesTest, SimulatedPiecesUseMaterialOfTheLotThatIsOpen) {
    // P takes 0.4 of PA per piece. The result R with 10 pieces has used 4 of it, and its values
    // name the open lots: L7 for the pieces and PA178 for the material. New pieces have to carry
    // both on.
    database().run(
        u"INSERT INTO z9prod (Id,ProdType) VALUES ('SCRAP',1),('PA',0);INSERT INTO z9prpr "
        "(Id_Prod1,IO,Id_Prod2,Qt) VALUES ('P',1,'PA',0.4);INSERT INTO z9prof (Id,Id2,Var,FType,IO,Inherits) "
        "VALUES ('PL','P','LOT',4,6,1),('PAL','PA','LOT',4,4,1);INSERT INTO z9tspr "
        "(Id,MachDate,Id_Prod,QT) VALUES ('R','M120240515081000','P',10);INSERT INTO z9tsio "
        "(Id,MachDate,Id2,IO,Id_Prod,QT,Target) VALUES ('I','M120240515081000','R',1,'PA',4,4);INSERT INTO "
        "z9prfi (Id,MachDate,Id2,Id_Field,Val) VALUES ('1','M120240515081000','R','PL','L7'),"
        "('2','M120240515081000','I','PAL','PA178')"_s);
    DbTransaction transaction;
    simulatedPieces::recordAll(Mach::LoadWithStates().first(),
                               VarnekUtiCommon::StampToDate(stamp(u"0900"_s)));
    transaction.commit();
    // R itself is left out, so the counts are those of the new row. The quantity is compared with
    // a tolerance because 0.4 times the pieces needn't be stored exactly.
    EXPECT_EQ(database().run(u"SELECT COUNT(*),SUM(ABS(t.QT-0.4*r.QT)<0.001),SUM(t.Target=t.QT),MAX(p.Val),"
                             "MAX(m.Val) FROM z9tspr r JOIN z9tsio t ON t.Id2=r.Id JOIN z9prfi p ON "
                             "p.Id2=r.Id JOIN z9prfi m ON m.Id2=t.Id WHERE r.Id_Prod='P' AND r.Id<>'R'"_s),
              u"1\t1\t1\tL7\tPA178\n"_s);

    // The next order was planned with another lot, and the material had that of its pieces.
    database().run(
        u"UPDATE z9prfi SET Val='L7' WHERE Val='PA178';UPDATE z9mach SET LimProdToSche=1;"
        "INSERT INTO z9sche (Id,OrderId,MachDate,Id_Prod,Status,Target) VALUES "
        "('O','A-10','M120240515090000','P',2,9999);"
        "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES ('S','O','M1',2,'20240515090000');"
        "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('3','O','PL','L8')"_s);
    DbTransaction next;
    simulatedPieces::recordAll(Mach::LoadWithStates().first(),
                               VarnekUtiCommon::StampToDate(stamp(u"1000"_s)));
    next.commit();
    EXPECT_EQ(database().run(u"SELECT p.Val,m.Val FROM z9tspr r JOIN z9tsio t ON t.Id2=r.Id JOIN z9prfi p ON "
                             "p.Id2=r.Id JOIN z9prfi m ON m.Id2=t.Id WHERE r.Id_Prod='P' AND r.PN='A-10'"_s),
              u"L8\tL8\n"_s);
}

TEST_F(MachineStatesTest, SimulatedPiecesTakeTheEnergyOfTheirProduct) {
    // The Id joins product, kind of consumption and a date. At a ConsMin of 0.5 per piece the
    // consumption is half the quantity, and it carries the same MachDate as the pieces it belongs
    // to.
    database().run(u"INSERT INTO z9prod (Id,ProdType) VALUES ('SCRAP',1);"
                   "INSERT INTO z9comd (Id,ConsMin) VALUES ('P-GAS-20240101000000',0.5)"_s);
    DbTransaction transaction;
    simulatedPieces::recordAll(Mach::LoadWithStates().first(),
                               VarnekUtiCommon::StampToDate(stamp(u"0900"_s)));
    transaction.commit();
    EXPECT_EQ(database().run(u"SELECT c.Id_CoTy,c.Cons=r.QT/2,c.MachDate=r.MachDate FROM z9tsco c JOIN "
                             "z9tspr r ON c.Link=CONCAT('TSPR',r.Id)"_s),
              u"GAS\t1\t1\n"_s);
}

// The order began at ten to three. Some minutes later it is two again.
TEST_F(MachineStatesTest, InTheHourThatComesTwiceNothingHappensBeforeTheFirstOne) {
    const auto at = [](const QString &time) {
        clockwork::freezeAt(VarnekUtiCommon::StampToDate(u"20241027"_s + time));
        return modMain::PresentStamp(u"M1"_s);
    };
    // The state of 2099 lies far ahead. It must not count as the latest thing that happened to M1,
    // or each stamp below would be later than it.
    database().run(
        u"INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES ('1','O','M1',2,'20241027025000');"
        "INSERT INTO z9tstu (Id,MachDate,Id_TU) VALUES ('9','M120991231000000','SET')"_s);
    EXPECT_EQ(at(u"025500"_s), u"20241027025500"_s);
    // The clock shows 020000 again, but the order began at 025000, so the stamp becomes one second
    // after that. The stamp of 025500 asked for above plays no part, since nothing was recorded
    // with it.
    const QString moment = at(u"020000"_s);
    EXPECT_EQ(moment, u"20241027025001"_s);
    machineStates::turn(u"M1"_s, false, moment, u"ANA"_s, true);
    // The stop written at 025001 is now the latest record, which gives 025002.
    EXPECT_EQ(at(u"020010"_s), u"20241027025002"_s);
    // The clock stands at 020010, before the start of the stop at 025001. The live row must show
    // FAI all the same.
    LiveRows().derive(Mach::LoadWithStates());
    EXPECT_EQ(database().run(u"SELECT Id_TU FROM z9macs"_s), u"FAI\n"_s);
    EXPECT_EQ(at(u"030000"_s), u"20241027030000"_s);

    // Who has done nothing himself in the first one.
    database().run(u"UPDATE z9tstu SET MachDate='M120251026025800' WHERE Id='9'"_s);
    clockwork::freezeAt(VarnekUtiCommon::StampToDate(u"20251026025900"_s));
    Regional::SafeNow(); // the time on the screen
    clockwork::freezeAt(VarnekUtiCommon::StampToDate(u"20251026023000"_s));
    // The screen has shown 025900, but the latest record of M1 is of 025800. Only records push the
    // stamp forward, so it is 025801 and not later than 025900.
    EXPECT_EQ(modMain::PresentStamp(u"M1"_s), u"20251026025801"_s);
}

TEST_F(MachineStatesTest, TheLiveRowShowsWhatHolds) {
    // trimmed() also cuts the tabs of empty columns at the end. A row without product and order
    // therefore reads just MECH.
    const auto shown = [](const QString &change) {
        database().run(change);
        LiveRows().derive(Mach::LoadWithStates());
        return database().run(u"SELECT Id_TU,Id_Prod,PN FROM z9macs"_s).trimmed();
    };
    // Ids don't follow the clock.
    EXPECT_EQ(
        shown(
            u"UPDATE z9tstu SET EndTime='20240515090000';INSERT INTO z9tstu (Id,MachDate,Id_TU,EndTime) "
            "VALUES ('2','M120240515090000','MECH',''),('3','M120240515090000','SET','20240515090000');"
            "INSERT INTO z9tspr (Id,MachDate,Id_Prod,PN,QT) VALUES ('1','M120240515090000','P','A-10',5)"_s),
        u"MECH\tP\tA-10"_s);
    EXPECT_EQ(shown(u"DELETE FROM z9tspr"_s), u"MECH"_s) << "its only production was a mistake";
    // A planner corrects when its order began.
    shown(u"INSERT INTO z9sche (Id,OrderId,Id_Prod,Status) VALUES ('O','A-10','P',2);"
          "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES ('S','O','M1',2,'20240515083000')"_s);
    shown(u"UPDATE z9scst SET Created='20240515081000'"_s);
    EXPECT_EQ(database().run(u"SELECT PN,PNSince FROM z9macs"_s).trimmed(), u"A-10\t20240515081000"_s);
}
