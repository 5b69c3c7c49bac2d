// How well machines and areas worked.
#include "station/machineFigures.h"
#include "core/common/VarnekUtiCommon.h"
#include "data/machine/Tius.h"
#include "platform/clock.h"
#include "station/FailureCauses.h"
#include "station/Indicators.h"
#include "station/Settings.h"
#include "tests/support/InZone.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;
using machineFigures::Figures;

// It is noon on 15 May 2024. M1 makes A, which takes 10 seconds in PRO and 20 in SLOW, and B without a cycle.
class MachineFiguresTest : public DatabaseTest {
protected:
    MachineFiguresTest() {
        clockwork::freezeAt({{2024, 5, 15}, {12, 0}, Qt::UTC});
        database().run(
            u"INSERT INTO z9conf VALUES ('CENTRAL','MonProd','300'),('CENTRAL','RealTimeDays','90');"
            "INSERT INTO z9tius (Id,TUType) VALUES ('PRO',0),('SLOW',0),('STOP',3);"
            "INSERT INTO z9prod (Id,ProdType) VALUES ('A',0),('B',0);"
            "INSERT INTO z9mach (Id,CycleT,CycleQ) VALUES ('M1',30,1);"
            "INSERT INTO z9calc (Id,Vars,Alg) VALUES ('PIECES','Pieces','\"Pieces\"');"
            "INSERT INTO z9mtp2 (Id,CycleT,CycleQ,Id_Calc) VALUES ('M1-PRO-A-20200101000000',10,1,'PIECES'),"
            "('M1-SLOW-A-20200101000000',20,1,'PIECES'),('M1-PRO-B-20200101000000',0,0,'PIECES');"
            "INSERT INTO z9sche (Id,MachDate,OrderId,CycleT,CycleQ) VALUES ('S','M120240515000000','OWN',15,1)"_s);
        EXPECT_TRUE(settings().read());
        EXPECT_TRUE(record::loadById(u"M1"_s, machine));
        machine.State.Id_TU_Prod = u"SLOW"_s; // now
    }
    ~MachineFiguresTest() override { clockwork::unfreeze(); }

    static void state(const QString &table, const QString &from, const QString &to, const QString &id) {
        database().run(u"INSERT INTO %1 (Id,MachDate,Id_TU,EndTime) VALUES ('%2','M1%2','%4','%3')"_s.arg(
            table, from, to, id));
    }
    static void made(const QString &table, const QString &at, const QString &product,
                     const QString &order = {}) {
        database().run(u"INSERT INTO %1 (Id,MachDate,Id_Prod,QT,PN) VALUES ('%2','M1%2','%3',30,'%4')"_s.arg(
            table, at, product, order));
    }
    Figures figures(const QString &from, const QString &to) const {
        const QHash<QString, int> types{
            {u"PRO"_s, Tius::Production}, {u"SLOW"_s, Tius::Production}, {u"STOP"_s, Tius::Failure}};
        const QList<Tstu> periods = machineFigures::periods(machine.Id, from, to);
        return machineFigures::of(periods, types, machineFigures::records(machine, periods, types, from, to),
                                  VarnekUtiCommon::StampToDate(from), VarnekUtiCommon::StampToDate(to));
    }

    Mach machine;
};

TEST_F(MachineFiguresTest, PiecesAreJudgedByWhatHeldWhenTheyWereMade) {
    state(u"z9tstu"_s, u"20240515080000"_s, u"20240515090000"_s, u"PRO"_s);
    state(u"z9tstu"_s, u"20240515090000"_s, u"20240515100000"_s, u"SLOW"_s);
    state(u"z9tstu"_s, u"20240515100000"_s, {}, u"PRO"_s);
    state(u"z9tstu"_s, u"20240515080200"_s, u"20240515080200"_s, u"SLOW"_s); // no time at all
    made(u"z9tspr"_s, u"20240515080500"_s, u"A"_s);           // 10 seconds each
    made(u"z9tspr"_s, u"20240515081000"_s, u"A"_s, u"own"_s); // 15
    made(u"z9tspr"_s, u"20240515081500"_s, u"B"_s);           // 30, the machine's
    made(u"z9tspr"_s, u"20240515090500"_s, u"A"_s);           // 20
    made(u"z9tspr"_s, u"20240515100200"_s, u"A"_s);           // 10, also before that state begins
    const auto speedAt = [&](const QString &from, const QString &to) {
        return figures(u"20240515"_s + from + u"00"_s, u"20240515"_s + to + u"00"_s).performance;
    };
    EXPECT_DOUBLE_EQ(speedAt(u"0800"_s, u"0805"_s), 1);
    EXPECT_DOUBLE_EQ(speedAt(u"0805"_s, u"0810"_s), 1.5);
    EXPECT_DOUBLE_EQ(speedAt(u"0810"_s, u"0815"_s), 3);
    EXPECT_DOUBLE_EQ(speedAt(u"0900"_s, u"0905"_s), 2);
    EXPECT_DOUBLE_EQ(speedAt(u"0957"_s, u"0959"_s), 1);
}

// A piece takes as long as its record says, also after months.
TEST_F(MachineFiguresTest, FormulasTellHowLongPiecesTake) {
    database().run(
        u"INSERT INTO z9calc (Id,Vars,Alg) VALUES ('C','LENGTH,CYCLET,CYCLEQ','1/(\"LENGTH\"*\"CYCLET\")'),"
        "('HALF','WEIGHT','1/\"WEIGHT\"'),('CREW','NUMOPERS','\"NUMOPERS\"/6');"
        "INSERT INTO z9prod (Id,ProdType) VALUES ('D',0),('E',0),('F',0);"
        "INSERT INTO z9mtp2 (Id,CycleT,CycleQ,Id_Calc) VALUES ('M1-PRO-D-20200101000000',2,1,'C'),"
        "('M1-PRO-E-20200101000000',2,1,'HALF'),('M1-PRO-F-20200101000000',2,1,'CREW');"
        "INSERT INTO z9tspe_h (Id,MachDate,Id_Pers,`InOut`,OperNames) VALUES "
        "('1','M120231130220000','ANA',1,'ANA,BEA'),('2','M120231201070000','CLEA',1,'ANA,BEA,CLEA');"
        "INSERT INTO z9prof (Id,Id2,Var) VALUES ('L','M1-PRO-D-20200101000000','LENGTH'),('W','E','WEIGHT');"
        "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES "
        "('1','20240515080500','L','5'),('2','20240515081000','L','10'),('3','20240515082000','W','40');"
        "INSERT INTO z9prfi_h (Id,Id2,Id_Field,Val) VALUES ('4','20231201050000','L','2.5')"_s);
    state(u"z9tstu_h"_s, u"20231201000000"_s, u"20231201100000"_s, u"PRO"_s);
    state(u"z9tstu"_s, u"20240515080000"_s, {}, u"PRO"_s);
    made(u"z9tspr_h"_s, u"20231201050000"_s, u"D"_s);
    made(u"z9tspr_h"_s, u"20231201060000"_s, u"F"_s);
    made(u"z9tspr_h"_s, u"20231201080000"_s, u"F"_s);
    made(u"z9tspr"_s, u"20240515080500"_s, u"D"_s);
    made(u"z9tspr"_s, u"20240515081000"_s, u"D"_s, u"OWN"_s);
    made(u"z9tspr"_s, u"20240515081500"_s, u"D"_s); // nobody has measured it
    made(u"z9tspr"_s, u"20240515082000"_s, u"E"_s);
    made(u"z9tspr"_s, u"20240515082500"_s, u"E"_s, u"OWN"_s);
    QList<double> seconds;
    const QList<Tstu> periods = machineFigures::periods(machine.Id, u"20231201"_s, u"20240515120000"_s);
    for (const auto &record :
         machineFigures::records(machine, periods, {{u"PRO"_s, Tius::Production}}, u"20231201"_s))
        seconds << std::round(record.secondsPerPiece * 100) / 100;
    EXPECT_EQ(seconds.first(8), QList<double>({5, 3, 2, 10, 20, 2, 40, 15}));

    // A formula that can't be read is no missing one.
    database().run(u"RENAME TABLE z9calc TO away"_s);
    EXPECT_THROW(machineFigures::records(machine, periods, {{u"PRO"_s, Tius::Production}}, u"20231201"_s),
                 RunTimeError);
    database().run(u"RENAME TABLE away TO z9calc"_s);
}

// Also before its first pieces are recorded.
TEST_F(MachineFiguresTest, TheOrderAtWorkTellsWhatIsPossible) {
    database().run(
        u"INSERT INTO z9macs (Id,Id_TU_Prod,Id_Prod,CycleT,CycleQ) VALUES ('M1','PRO','A',10,1)"_s);
    const auto inFiveMinutes = [this] {
        EXPECT_TRUE(machineFigures::load(u"M1"_s, machine));
        const machineFigures::Standard standard(machine);
        return std::round(300 * standard.cycleQ / standard.cycleT);
    };
    EXPECT_EQ(inFiveMinutes(), 30);
    database().run(
        u"UPDATE z9sche SET Status=2,Id_Prod='A',Started='20240515000000' WHERE Id='S';"
        "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES ('H','S','M1',2,'20240515000000')"_s);
    EXPECT_EQ(inFiveMinutes(), 20);
}

TEST_F(MachineFiguresTest, OfEachProductIsExpectedWhatItsLimitsSay) {
    database().run(u"UPDATE z9mach SET G0=90,G1=100,G2=100;"
                   "INSERT INTO z9mapr (Id,G0,G1,G2) VALUES ('M1-A',50,100,100)"_s);
    EXPECT_TRUE(machineFigures::load(u"M1"_s, machine));
    state(u"z9tstu"_s, u"20240515080000"_s, {}, u"PRO"_s);
    made(u"z9tspr"_s, u"20240515090000"_s, u"A"_s); // 10 seconds each
    made(u"z9tspr"_s, u"20240515100000"_s, u"B"_s); // 30
    const QString from = u"20240515080000"_s;
    auto records =
        machineFigures::records(machine, machineFigures::periods(u"M1"_s, from, u"20240515120000"_s),
                                {{u"PRO"_s, Tius::Production}}, from);
    machineFigures::expect(machine, records);
    const auto possible = machineFigures::possibleIn(records, VarnekUtiCommon::StampToDate(from),
                                                     VarnekUtiCommon::StampToDate(u"20240515100000"_s));
    EXPECT_NEAR(possible.pieces, 360 + 120, 1e-6);
    EXPECT_NEAR(possible.expected, 180 + 108, 1e-4);
}

// What a shift of last week could have made doesn't depend on what the machine makes today.
TEST_F(MachineFiguresTest, WhatWasPossibleStays) {
    state(u"z9tstu"_s, u"20240506000000"_s, u"20240507000000"_s, u"PRO"_s);
    state(u"z9tstu"_s, u"20240507000000"_s, u"20240508000000"_s, u"STOP"_s);
    state(u"z9tstu"_s, u"20240508000000"_s, {}, u"PRO"_s);
    made(u"z9tspr"_s, u"20240508080000"_s, u"A"_s);
    machine.State.CycleT = 600; // now
    machine.State.CycleQ = 1;
    EXPECT_EQ(figures(u"20240507060000"_s, u"20240507140000"_s).possiblePieces, 8 * 3600 / 10);
}

// Nobody works in the hour that is skipped, and all do in the one that comes twice.
TEST_F(MachineFiguresTest, NightsInWhichTheClocksChangeHaveTheirOwnLength) {
    const InZone withSummerTime;
    state(u"z9tstu"_s, u"20310329220000"_s, u"20310330060000"_s, u"PRO"_s);
    state(u"z9tstu"_s, u"20311025220000"_s, u"20311026060000"_s, u"PRO"_s);
    EXPECT_EQ(figures(u"20310329220000"_s, u"20310330060000"_s).base, 7 * 3600);
    EXPECT_EQ(figures(u"20311025220000"_s, u"20311026060000"_s).base, 9 * 3600);
}

TEST_F(MachineFiguresTest, HistoryCounts) {
    state(u"z9tstu_h"_s, u"20231201000000"_s, u"20231201100000"_s, u"PRO"_s);
    state(u"z9tstu_h"_s, u"20231201100000"_s, u"20231201200000"_s, u"STOP"_s);
    state(u"z9tstu"_s, u"20240515000000"_s, {}, u"PRO"_s);
    made(u"z9tspr_h"_s, u"20231201050000"_s, u"A"_s);
    made(u"z9tspr"_s, u"20240515050000"_s, u"A"_s);
    const Figures year = figures(u"20231130000000"_s, u"20240515100000"_s);
    EXPECT_EQ(year.pieces, 60);
    EXPECT_EQ(year.base, 30 * 3600);
    EXPECT_EQ(year.failures, 1);
}

// The station goes on while the year changes.
TEST_F(MachineFiguresTest, ANewYearBeginsWithNothing) {
    database().run(u"INSERT INTO z9shif (Id,TimeStart,TimeEnd) VALUES ('A','00:00','00:00');"
                   "INSERT INTO z9peri (Id,Min,Id_Shift) VALUES ('YEAR',525600,'A');"
                   "INSERT INTO z9oees (Id) VALUES ('M1')"_s);
    state(u"z9tstu_h"_s, u"20240201000000"_s, u"20240201100000"_s, u"PRO"_s);
    state(u"z9tstu"_s, u"20241231220000"_s, {}, u"PRO"_s);
    Indicators indicators;
    const auto hoursNow = [&] {
        indicators.machineChanged();
        indicators.tick({machine});
        return database().run(u"SELECT OEE1TT/3600 FROM z9oees"_s).trimmed();
    };
    clockwork::freezeAt({{2024, 12, 31}, {23, 0}, Qt::UTC});
    EXPECT_EQ(hoursNow(), u"11"_s);
    clockwork::step(2 * 3'600'000);
    EXPECT_EQ(hoursNow(), u"1"_s);
}

// One machine does nearly nothing, the other all: together they are as good as what they made in their time.
TEST_F(MachineFiguresTest, AnAreaIsAsGoodAsItsMachinesTogether) {
    const auto machineWith = [](double base, double availability, double performance, double quality) {
        Figures one;
        one.base = one.operativeBase = base;
        one.availability = one.operativeAvailability = availability;
        one.performance = performance;
        one.quality = quality;
        return one;
    };
    const Figures good = machineWith(3600, 0.1, 1, 1), poor = machineWith(3600, 1, 0.1, 0.5),
                  silent = machineWith(0, 0, 0, 0), broken = machineWith(3600, 0, 0, 0);
    const Figures area = machineFigures::together({good, poor, silent});
    EXPECT_NEAR(area.oee(), (good.oee() + poor.oee()) / 2, 1e-9);
    EXPECT_NEAR(area.availability, 0.55, 1e-9);
    EXPECT_NEAR(area.operativeAvailability, 0.55, 1e-9);
    EXPECT_NEAR(machineFigures::together({poor, broken}).operativeAvailability, 0.5, 1e-9);
    EXPECT_EQ(machineFigures::together({}).oee(), 0);
}

// Another system has sent the product in small letters, something is wrong with one machine, and another one
// has failed half a year ago.
TEST_F(MachineFiguresTest, EachMachineHasItsFailures) {
    database().run(u"INSERT INTO z9mach (Id) VALUES ('M0'),('M2'),('M3'),('M4');"
                   "INSERT INTO z9conf VALUES ('CENTRAL','CalcMTBFLimit','525600');"
                   "INSERT INTO z9tstu_h (Id,MachDate,Id_TU,EndTime) VALUES "
                   "('4','M420231115000000','STOP','20231115010000');"
                   "INSERT INTO z9tstu (Id,MachDate,Id_TU,EndTime) VALUES "
                   "('1','M020240515000000','STOP','20240515010000'),"
                   "('2','M220240515000000','STOP','20240515010000'),"
                   "('3','M320240515000000','STOP','20240515010000');"
                   "CREATE TRIGGER refuse BEFORE INSERT ON z9mtbf FOR EACH ROW SET "
                   "NEW.Id=IF(NEW.Id LIKE 'M0-%',(SELECT 1 UNION SELECT 2),NEW.Id)"_s);
    made(u"z9tspr"_s, u"20240515010000"_s, u"A"_s);
    made(u"z9tspr"_s, u"20240515030000"_s, u"a"_s);
    state(u"z9tstu"_s, u"20240515003000"_s, u"20240515004000"_s, u"STOP"_s);
    state(u"z9tstu"_s, u"20240515023000"_s, u"20240515024000"_s, u"STOP"_s);
    EXPECT_TRUE(settings().read());
    FailureCauses causes;
    for (int tick = 0; tick < 5; ++tick) {
        try {
            causes.tick();
        } catch (const RunTimeError &) {
        }
    }
    EXPECT_EQ(
        database().run(u"SELECT GROUP_CONCAT(Id ORDER BY Id) FROM z9mtbf WHERE Id LIKE '%-'"_s).trimmed(),
        u"M1-STOP-,M2-STOP-,M3-STOP-,M4-STOP-"_s);
}
