// What screens and planning ask about a machine and a moment or a period.
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "data/machine/productStandards.h"
#include "data/people/Pers.h"
#include "data/people/responsible.h"
#include "data/record/activeProduction.h"
#include "data/record/lastValue.h"
#include "data/record/maxTime.h"
#include "data/record/periodRows.h"
#include "data/record/runTarget.h"
#include "data/record/timeUsageAt.h"
#include "tests/data/record/StopsFixture.h"
#include "tests/support/Texts.h"

using namespace Qt::StringLiterals;

// Puts questions about machines to the database and compares the answers: which state or
// production counted at a moment, how long each type of state lasted, what a run should have made,
// who is responsible and which standard applies. Each test writes its own rows first, states
// through add() and productions through addProductions(), and then calls functions of modMain or
// Tstu. Machines such as M10 and M12 stand beside M1 to show that ids which begin alike are kept
// apart. Later steps in a test often change the rows that earlier ones have read, so they can't be
// reordered.
class PeriodQuestionsTest : public StopsFixture {
protected:
    // Each: id, machine, time, product, quantity, pause.
    void addProductions(const QStringList &records) {
        for (const QString &record : records) {
            // All six fields have to be there, as they are taken by index without a check.
            const QStringList f = record.split(u' ');
            // MachDate is the machine's id with the stamp right behind it, M120240506070000 for M1
            // at 0700. A search for the bare beginning M1 would therefore meet M10 as well. PN
            // gets PN_ and the id, which the order number filters below look for.
            database().run(
                u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT,Paused,PN) VALUES "
                "('%1','%2%3','%4',%5,%6,'PN_%1')"_s.arg(f[0], f[1], stamp(f[2]), f[3], f[4], f[5]));
        }
    }
    // Characters 8 to 11 of a stamp are the hour and minute, so 20240506120000 shows as 1200. The
    // day is dropped, and a period that ends on another day can't be told from the text.
    static QString text(const QList<Tstu::Interval> &intervals) {
        QStringList texts;
        for (const Tstu::Interval &one : intervals)
            texts << one.start.mid(8, 4) + u'-' + one.finish.mid(8, 4) + u' ' + one.timeUsage;
        return texts.join(u", "_s);
    }
};

TEST_F(PeriodQuestionsTest, TimeUsageAtAMoment) {
    add({u"M1 0600 IDL 0800"_s, u"M1 0800 RUN 0900"_s, u"M1 0900 FAI -"_s});
    QString start;
    const auto at = [&](const QString &time, int type) {
        // The function fills start, which is shared by all calls, so it is read in a statement of
        // its own after the call.
        const QString timeUsage = modMain::GetMachineTimeUsageAt(u"M1"_s, stamp(time), type, &start);
        return timeUsage + u' ' + start.mid(8, 4);
    };
    // At 0800 IDL ends and RUN begins, and the new state counts. At 1000 the machine is in FAI:
    // type 255 would take that, while 0 goes back to RUN at 0800 and 1 to IDL at 0600.
    const QString any[] = {at(u"0800"_s, 255), at(u"1000"_s, 0), at(u"1000"_s, 1)};
    EXPECT_EQ(any[0], u"RUN 0800"_s);
    EXPECT_EQ(any[1], u"RUN 0800"_s);
    EXPECT_EQ(any[2], u"IDL 0600"_s);
    // One year on, the IDL from 0600 is too old to be an answer.
    EXPECT_EQ(modMain::GetMachineTimeUsageAt(u"M1"_s, u"20250506120000"_s, 1), QString());
    // The live row tells what has gone to history, never what the records say otherwise: the central station
    // may have been away when a state was recorded, or deleted.
    database().run(u"INSERT INTO z9macs (Id,Id_TU,Id_TUSince,Id_TU_Prod,Id_TU_ProdSince) VALUES "
                   "('M1','BRK','%1','SET','%2')"_s.arg(stamp(u"0930"_s), stamp(u"0830"_s)));
    // BRK since 0930 in the live row is later than the recorded FAI, and still the record wins.
    // Once the records are deleted, the same question gives BRK.
    EXPECT_EQ(at(u"1000"_s, 255), u"FAI 0900"_s);
    EXPECT_EQ(at(u"1000"_s, 0), u"RUN 0800"_s);
    database().run(u"DELETE FROM z9tstu"_s);
    EXPECT_EQ(at(u"1000"_s, 255), u"BRK 0930"_s);
    EXPECT_EQ(at(u"1000"_s, 0), u"SET 0830"_s);
    // By the live row SET began at 0830, which says nothing about 0820. Just the state is compared
    // here, because start may still hold the time of an earlier answer.
    EXPECT_EQ(at(u"0820"_s, 0).section(u' ', 0, 0), QString());
    EXPECT_EQ(at(u"1000"_s, 1).section(u' ', 0, 0), QString());
}

TEST_F(PeriodQuestionsTest, WhatFollowsAMaximumTime) {
    database().run(u"INSERT INTO z9mach (Id,StShort,Id_StTU) VALUES ('M1',60,'STO'),('M2',0,'STO')"_s);
    add({u"M1 0600 SET 0700"_s, u"M1 0700 BRK 0730"_s, u"M1 0730 BRK -"_s, u"M2 0700 BRK -"_s});
    const auto next = [&](const QString &machine, const QString &timeUsage, int cut) {
        return modMain::GetTimeUsageAfterMax(machine, stamp(u"0730"_s), timeUsage, cut);
    };
    EXPECT_EQ(next(u"M1"_s, u"CLN"_s, 500), u"IDL"_s);
    // The state before is wanted, and the BRK from 0700 is no other state than the one that ends.
    // The search passes over it and finds SET at 0600.
    EXPECT_EQ(next(u"M1"_s, u"BRK"_s, 500), u"SET"_s);
    // A stop counts as short while it is below StShort: 59 gives STO, and 60 already gives FAI.
    // With StShort 0, as for M2, not even a cut of 0 is short.
    EXPECT_EQ(next(u"M1"_s, u"SET"_s, 59), u"STO"_s);
    EXPECT_EQ(next(u"M1"_s, u"SET"_s, 60), u"FAI"_s);
    EXPECT_EQ(next(u"M2"_s, u"SET"_s, 0), u"FAI"_s);
    EXPECT_EQ(modMain::GetPreviousTimeUsage(u"M2"_s, stamp(u"0700"_s)), QString()); // and comes to an end

    // The central station has last seen the set-up.
    database().run(
        u"INSERT INTO z9macs (Id,Id_TU,Id_TUSince) VALUES ('M1','SET','%1')"_s.arg(stamp(u"0600"_s)));
    add({u"M1 0740 RUN 0840"_s, u"M1 0840 BRK -"_s});
    // SET in the live row is older than the RUN recorded at 0740. The nearest record before 0840
    // decides, so a live row that lags behind can't bring SET back.
    EXPECT_EQ(modMain::GetPreviousTimeUsage(u"M1"_s, stamp(u"0840"_s)), u"RUN"_s);
}

TEST_F(PeriodQuestionsTest, SecondsByType) {
    // The second RUN begins and ends at 0900: a period without length must not disturb the sums.
    add({u"M1 0600 RUN 0900"_s, u"M1 0900 RUN 0900"_s, u"M1 0900 FAI 0910"_s, u"M1 0910 IDL 1000"_s,
         u"M1 1000 RUN -"_s, u"M2 0900 RUN -"_s});
    struct Case {
        QString machine;
        QString from;
        QString to;
        modMain::TimeUsageSum options;
        modMain::TypeSeconds sums;
    };
    // The places in the sums are types: the first for RUN, the second for IDL, the fourth for FAI;
    // those not given are 0. From 0800 the first run adds 3600. With fixedEnd the open run adds
    // 3600 up to 1100, together 7200; without it the run goes on to 1200, which makes 10800. Up to
    // 0905 FAI counts with its whole 600 seconds, not 300. M2 has no state at 0800 and sums to 0,
    // though a run begins at 0900.
    const Case cases[] = {{u"M1"_s, u"0800"_s, u"0830"_s, {}, {1800}},
                          {u"M1"_s, u"0800"_s, u"1100"_s, {.fixedEnd = true}, {7200, 3000, 0, 600}},
                          {u"M1"_s, u"0800"_s, u"1100"_s, {}, {10800, 3000, 0, 600}}, // until now
                          {u"M1"_s, u"0800"_s, u"0905"_s, {}, {3600, 0, 0, 600}},     // whole periods
                          {u"M1"_s, u"0800"_s, u"1100"_s, {.timeUsage = u"fai"_s}, {0, 0, 0, 600}},
                          {u"M1"_s, u"0800"_s, u"1100"_s, {.limitMinutes = 60}, {7200}},
                          {u"M2"_s, u"0800"_s, u"1100"_s, {}, {}},
                          {u"M1"_s, u"1030"_s, u"1100"_s, {.fixedEnd = true}, {1800}}};
    for (const Case &one : cases) {
        modMain::TimeUsageSum options = one.options;
        options.from = stamp(one.from);
        modMain::TypeSeconds sums{};
        EXPECT_TRUE(modMain::SumTimeUsageSecs(one.machine, stamp(one.to), options, sums));
        EXPECT_EQ(sums, one.sums) << one.machine.toStdString() << ' ' << one.from.toStdString() << '-'
                                  << one.to.toStdString();
    }
}

TEST_F(PeriodQuestionsTest, ProductiveTime) {
    const QStringList states{u"M1 0730 RUN 0830"_s, u"M1 0830 BRK 0900"_s, u"M1 0900 RUN 1000"_s,
                             u"M2 0700 RUN -"_s};
    add(states);
    add(states, u"z9tstf"_s);
    const auto end = [&](const QString &machine, int seconds) {
        const QString since = stamp(u"0800"_s);
        return Tstu::MachGetProductiveDateTime(Tstu::MachGetClosedIntervals(machine, since), since, seconds)
            .mid(8, 4);
    };
    // From 0800 the run gives 30 minutes, BRK none, and the other 30 come after 0900, which ends
    // at 0930. For 7200 seconds the runs give 90 minutes up to 1000, and the last 30 are simply
    // counted on from there.
    EXPECT_EQ(end(u"M1"_s, 3600), u"0930"_s);
    EXPECT_EQ(end(u"M2"_s, 3600), u"0900"_s);
    EXPECT_EQ(end(u"M1"_s, 7200), u"1030"_s); // behind the plan
    // A run begins at 0900, so that moment is its own answer. After it no further run of M1
    // begins, and from 0901 the answer is empty.
    EXPECT_EQ(Tstu::DateTimeToProduction(u"M1"_s, stamp(u"0900"_s)), stamp(u"0900"_s));
    EXPECT_EQ(Tstu::DateTimeToProduction(u"M1"_s, stamp(u"0901"_s)), QString());
}

TEST_F(PeriodQuestionsTest, IntervalsAndGapsOfThePlan) {
    // One day is as far as the gaps below look ahead: M5 is closed without an end and is listed up
    // to 1200 of the next day.
    program().options->RealTimeDays = 1;
    add({u"M1 1100 IDL 1300"_s, u"M1 1300 HOL 1400"_s, u"M1 1500 SET 1600"_s, u"M2 0900 IDL 1000"_s,
         u"M3 1100 IDL -"_s, u"M12 1100 IDL 1300"_s, u"M4 1300 HOL 1400"_s, u"M5 1100 HOL -"_s},
        u"z9tstf"_s);
    const auto intervals = [&](int filter) {
        return text(
            Tstu::MachGetStatusIntervals(u"TSTF"_s, u"M1"_s, stamp(u"1200"_s), stamp(u"1500"_s), filter));
    };
    // IDL is cut at 1200, where the question begins. SET begins right at 1500, still counts, and
    // keeps its own end at 1600.
    EXPECT_EQ(intervals(Tstu::Productive), u"1200-1300 IDL, 1500-1600 SET"_s);
    EXPECT_EQ(intervals(Tstu::ClosedTimes), u"1300-1400 HOL"_s);
    EXPECT_EQ(intervals(Tstu::AllStates), u"1200-1300 IDL, 1300-1400 HOL, 1500-1600 SET"_s);
    // M1 has nothing planned from 1400 to 1500, so its gap starts with HOL and reaches up to SET
    // at 1500. Nothing follows HOL on M4, and the gap ends with it at 1400. M2 and M3 aren't
    // closed and don't appear.
    EXPECT_EQ(Tstu::MachGetNotProductiveIntervals({u"M1"_s, u"M2"_s, u"M3"_s, u"M4"_s, u"M5"_s}),
              QStringList({u"M1:|20240506130000|20240506150000"_s, u"M4:|20240506130000|20240506140000"_s,
                           u"M5:|20240506120000|20240507120000"_s})); // closed for good
    QStringList appointments;
    for (const Tstu::Appointment &one :
         Tstu::CalendarAppointmentsDataGet(u"TSTF"_s, {u"M1"_s, u"M3"_s}, stamp(u"1200"_s), stamp(u"1400"_s)))
        appointments << one.machine + u' ' + text({one});
    // Here the end is cut as well: M3 is open and stops at 1400. The order is by start across the
    // machines, so M3 stands between the two entries of M1.
    EXPECT_EQ(appointments.join(u", "_s), u"M1 1200-1300 IDL, M3 1200-1400 IDL, M1 1300-1400 HOL"_s);
}

TEST_F(PeriodQuestionsTest, RowsOfTheTimeSheet) {
    add({u"M1 0600 IDL 0700"_s, u"M1 0700 FAI 0801"_s, u"M1 0801 RUN -"_s, u"M1 0900 SET -"_s,
         u"M10 0730 RUN -"_s});
    const auto rows = [&](bool lookBack, bool onlyOpen, const QString &from = u"0800"_s) {
        QStringList found;
        modMain::LoadTimeUsageRows(
            u"TSTU"_s,
            {.machine = u"M1"_s, .from = stamp(from), .to = stamp(u"0900"_s), .lookBack = lookBack}, onlyOpen,
            found);
        return found;
    };
    // The range includes its start but not its end, so RUN at 0801 is in and SET at 0900 is out.
    // Looking back adds FAI, which still went on at 0800, but onlyOpen drops it because it has
    // ended. Asked from 0801, FAI is over at that very moment and isn't added.
    EXPECT_EQ(rows(false, false).size(), 1);
    EXPECT_EQ(rows(true, true).size(), 1);
    EXPECT_EQ(rows(true, false, u"0801"_s).size(), 1);
    // ASSERT_EQ ends the test here if rows are missing, since the next line takes the first one by
    // index.
    ASSERT_EQ(rows(true, false).size(), 2);
    const QStringList cells = rows(true, false)[0].split(u'\t');
    ASSERT_EQ(cells.size(), 16);
    // The minutes aren't turned into hours: 0700 to 0801 shows as 61 minutes.
    EXPECT_EQ(cells.mid(4, 3), QStringList({u"07:00:00"_s, u"08:01:00"_s, u"61'00''"_s}));
    EXPECT_EQ(cells[11], u"P2"_s);
}

TEST_F(PeriodQuestionsTest, ProductionAtAMoment) {
    database().run(u"INSERT INTO z9prod (Id,ProdType) VALUES ('G',0),('S',1)"_s);
    addProductions({u"a M1 0700 G 5 0"_s, u"b M1 0800 S 1 2"_s, u"c M1 0900 G 3 3"_s, u"d M10 0930 G 1 0"_s});
    const auto at = [&](const QString &time, int type, int pause) {
        return modMain::GetMachineActiveProduction(u"M1"_s, stamp(time), type, pause).Id;
    };
    EXPECT_EQ(at(u"1000"_s, modMain::GoodProduct, 255), u"c"_s);
    // b is of product S, so GoodProduct passes over it and finds a. NoProduct doesn't filter by
    // product, and the same moment gives b.
    EXPECT_EQ(at(u"0830"_s, modMain::GoodProduct, 255), u"a"_s);
    EXPECT_EQ(at(u"0830"_s, modMain::NoProduct, 255), u"b"_s);
    // A pause of 255 lets each record through, and 0 leads back to a, which has none. With 2 the
    // answer is c, whose pause is 3, so the values aren't compared for equality.
    EXPECT_EQ(at(u"1000"_s, modMain::NoProduct, 2), u"c"_s);
    EXPECT_EQ(at(u"1000"_s, modMain::GoodProduct, 0), u"a"_s);
    EXPECT_EQ(at(u"0600"_s, modMain::NoProduct, 255), QString());
    // The live row tells what has gone to history, never what a newer record says otherwise.
    database().run(u"INSERT INTO z9macs (Id,Id_Prod,LastResultId,LastResultWhen) VALUES "
                   "('M1','G','a','%1'),('M2','G','old','%1')"_s.arg(stamp(u"0700"_s)));
    EXPECT_EQ(at(u"1000"_s, modMain::GoodProduct, 255), u"c"_s);
    // M2 has no records, so its live row answers, but only from its stamp of 0700 on: at 0600
    // there is nothing.
    EXPECT_EQ(modMain::GetMachineActiveProduction(u"M2"_s, stamp(u"1000"_s)).Id, u"old"_s);
    EXPECT_EQ(modMain::GetMachineActiveProduction(u"M2"_s, stamp(u"0600"_s)).Id, QString());

    const auto rows = [&](const QString &from, const modMain::ProductionFilter &filter) {
        QStringList found, ids;
        modMain::LoadProductionRows(
            {.machine = u"M1"_s, .from = stamp(from), .to = stamp(u"1000"_s), .lookBack = true}, filter,
            found);
        for (const QString &row : found)
            ids << row.section(u'\t', -7, -7);
        return ids.join(u' ');
    };
    EXPECT_EQ(rows(u"0700"_s, {}), u"a b c"_s);
    EXPECT_EQ(rows(u"0830"_s, {.orderNumber = u"_c"_s}), u"c"_s);
    // The one record to look back to from 0930 is c, and PN_c doesn't match _a. The search doesn't
    // go on to a, so the list stays empty.
    EXPECT_EQ(rows(u"0930"_s, {.orderNumber = u"_a"_s}), QString());
    EXPECT_EQ(rows(u"0930"_s, {}), u"c"_s); // before the period: the last good product
}

// A new record gets its row alone, later it is read with the others.
TEST_F(PeriodQuestionsTest, ARowNamesTheSameCrewAloneAndAmongOthers) {
    database().run(
        u"INSERT INTO z9prod (Id) VALUES ('G');"
        "INSERT INTO z9tste (Id,MachDate,Id_Team,`InOut`) VALUES ('1','M1%1','T',1),('2','M1%2','T',0);"
        "INSERT INTO z9tspe (Id,MachDate,OperNames) VALUES ('1','M1%1','ANA'),('2','M1%2','ANA,EVA')"_s.arg(
            stamp(u"0700"_s), stamp(u"0900"_s)));
    addProductions({u"a M1 0600 G 5 0"_s, u"b M1 0700 G 5 0"_s, u"c M1 0900 G 3 0"_s});
    const QList<Tspr> records = record::load<Tspr>({.table = u"TSPR"_s});
    const QList<ListedProduction> together = modMain::listedProductions(records);
    ASSERT_EQ(together.size(), 3);
    // The team and ANA come at 0700, the very moment of b, and count for it already. At 0900 the
    // team has left, which gives c an empty cell before the new names.
    EXPECT_TRUE(together[1].cells.contains(u"\tT\tANA\t"_s)) << together[1].cells.toStdString();
    EXPECT_TRUE(together[2].cells.contains(u"\t\tANA,EVA\t"_s)) << together[2].cells.toStdString();
    // Each record is asked for alone and must give the same cells. value(0) returns an empty row
    // if nothing comes back, so the comparison fails without a crash.
    for (const ListedProduction &one : together)
        EXPECT_EQ(modMain::listedProductions({one}).value(0).cells, one.cells);
}

TEST_F(PeriodQuestionsTest, WhatARunShouldHaveMade) {
    database().run(u"INSERT INTO z9prod (Id) VALUES ('G'),('H');"
                   "INSERT INTO z9mtp2 (Id,CycleT,CycleQ) VALUES ('M1-RUN-G-20240101000000',10,1)"_s);
    add({u"M1 0600 RUN 0830"_s, u"M1 0830 FAI 0840"_s, u"M1 0840 RUN -"_s});
    addProductions({u"a M1 0700 H 5 0"_s, u"b M1 0800 G 0 2"_s, u"c M1 0900 G 4 1"_s, u"d M1 0930 G 0 3"_s,
                    u"e M10 0900 G 9 0"_s});
    const auto target = [&](const modMain::ProductionRun &more) {
        modMain::ProductionRun run = more;
        run.machine = u"M1"_s;
        run.product = u"G"_s;
        run.until = stamp(u"1000"_s);
        // A piece takes 10 seconds here, so the quantity times 10 over 60 is running time in
        // minutes: 180 pieces are 30 minutes. lround() removes what floating point leaves over.
        return std::lround(modMain::SumProductionQuantity(run) * 10 / 60); // minutes
    };
    // With no production named, the run counts from d at 0930, the latest G. Naming c counts from
    // 0900, and skipProduction goes back from there to b at 0800. An unknown id gives 0 and
    // doesn't fall back to d.
    EXPECT_EQ(target({}), 30);
    EXPECT_EQ(target({.production = u"c"_s}), 60);
    EXPECT_EQ(target({.production = u"c"_s, .skipProduction = true}), 110); // 10 minutes of them stood
    EXPECT_EQ(target({.production = u"none"_s}), 0);
    EXPECT_EQ(target({.periodStart = stamp(u"0945"_s)}), 15);
    program().options->AllowPause = true;
    // With pauses allowed the run reaches back to b, and the half hour from c to d drops out: 50
    // minutes up to 0900 without the FAI, and 30 from 0930, make 80.
    EXPECT_EQ(target({}), 80);

    // Machines work on for days without a stop.
    database().run(u"DELETE FROM z9tstu"_s);
    // The two digits before the time are the day, here the 3rd. Without the FAI the same sum is 60
    // and 30 minutes.
    add({u"M1 030600 RUN -"_s});
    EXPECT_EQ(target({}), 90);
    database().run(u"DELETE FROM z9tspr"_s); // and nobody has recorded anything for a week
    // With no production left the start of the RUN state counts, from the 3rd at 0600 to the 6th
    // at 1000.
    EXPECT_EQ(target({}), (3 * 24 + 4) * 60);
}

TEST_F(PeriodQuestionsTest, AsksBeforeAnotherValueCounts) {
    addProductions({u"a M1 0700 G 5 0"_s, u"b M10 0800 H 5 0"_s});
    const auto decide = [&](const QString &product, bool silent = false) {
        return modMain::ConfirmFieldChange({u"M1"_s, stamp(u"0900"_s), product, u"TSPR"_s, u"Id_Prod"_s},
                                           u"product"_s, u"it"_s, silent);
    };
    useTexts();
    ShownMessages shown;
    // There are two answers for four calls. G is already the value of M1, and a silent change asks
    // nothing, so only the last two use them up, in this order. Were H of M10 taken for M1's
    // value, the first call would ask too.
    shown.answers = {VarnekLan::No, VarnekLan::Cancel};
    EXPECT_FALSE(decide(u"G"_s).hasChanged);
    EXPECT_EQ(decide(u"H"_s, true).value, u"H"_s);
    // No keeps the old G, while Cancel is reported through isCancelled, so a caller can tell the
    // two apart.
    EXPECT_EQ(decide(u"H"_s).value, u"G"_s);
    EXPECT_TRUE(decide(u"H"_s).isCancelled);
    EXPECT_EQ(shown.texts.size(), 2);
}

TEST_F(PeriodQuestionsTest, WhoAnswersForAMachine) {
    database().run(
        u"INSERT INTO z9team (Id,Id_Resp) VALUES ('T','X'),('U','');"
        "INSERT INTO z9shif (Id,TimeStart,TimeEnd,Id_Resp) VALUES ('S','06:00','14:00','Y');"
        "INSERT INTO z9tste (Id,MachDate,Id_Team,`InOut`) VALUES ('1','M1%1','T',1),('2','M2%1','U',1)"_s.arg(
            stamp(u"0700"_s)));
    // The team that came at 0700 decides first, and T names X. U names nobody, so for M2 the shift
    // of that hour answers with Y.
    EXPECT_EQ(modMain::GetMachineResponsible(u"M1"_s, stamp(u"0800"_s)), u"X"_s);
    EXPECT_EQ(modMain::GetMachineResponsible(u"M2"_s, stamp(u"0800"_s)), u"Y"_s);
    QString start, end;
    modMain::GetShiftPeriod(u"M1"_s, start, end);
    EXPECT_EQ(start, stamp(u"0600"_s));
    EXPECT_EQ(end, stamp(u"1400"_s));

    // Between shifts the period goes on, so that quantities can be recorded.
    database().run(u"UPDATE z9shif SET TimeStart='01:00',TimeEnd='02:00';"
                   "INSERT INTO z9shif (Id,TimeStart,TimeEnd) VALUES ('L','02:00','03:00')"_s);
    // Neither shift covers the present moment any more, so eight hours on either side of it serve
    // instead.
    modMain::GetShiftPeriod(u"M1"_s, start, end);
    const QString now = VarnekUtiCommon::GetNowStamp();
    EXPECT_EQ(start, VarnekUtiCommon::StampAfter(now, -8 * 3600));
    EXPECT_EQ(end, VarnekUtiCommon::StampAfter(now, 8 * 3600));
}

TEST_F(PeriodQuestionsTest, StandardsAreFoundOrMade) {
    database().run(u"INSERT INTO z9mach (Id,CycleT,Opers,Id_Calc) VALUES ('M1',3,2,'C'),('M2',0,0,''),"
                   "('M3',0,0,'');INSERT INTO z9prod (Id) VALUES ('G'),('H'),('I');"
                   "INSERT INTO z9mtp2 (Id,CycleT) VALUES ('M2-RUN-G-20240101000000',7)"_s);
    // The present state decides which standard is looked for: SET on M1, RUN on M2.
    add({u"M1 0700 SET -"_s, u"M2 0700 RUN -"_s});
    const auto code = [](const modMain::StandardRequest &request) {
        return int(modMain::CreateProductionRecord(request).code);
    };
    EXPECT_EQ(code({u"M2"_s, u"G"_s, {}}), 0);
    EXPECT_EQ(code({.machine = u"M2"_s, .product = u"G"_s, .otherMachine = u"M1"_s}), 1);
    // M1 has no standard for G. Without allowCreate the code is 10; with it, but without
    // allowFromStandard, it is 2 and still no row is made.
    EXPECT_EQ(code({u"M1"_s, u"G"_s, {}}), 10);
    EXPECT_EQ(code({.machine = u"M1"_s, .product = u"G"_s, .allowCreate = true}), 2);
    modMain::StandardRequest request{.machine = u"M1"_s,
                                     .product = u"G"_s,
                                     .otherMachine = u"M2"_s,
                                     .allowCreate = true,
                                     .allowFromStandard = true};
    // M2 has its G standard just for RUN, yet M1 gets it for RUN and for its present SET, with the
    // CycleT of 7 and the stamp in the id unchanged.
    EXPECT_EQ(code(request), 0);
    EXPECT_EQ(database().run(u"SELECT Id,CycleT FROM z9mtp2 WHERE Id LIKE 'M1-%' ORDER BY Id"_s),
              u"M1-RUN-G-20240101000000\t7\nM1-SET-G-20240101000000\t7\n"_s);
    request.product = u"H"_s; // the other machine doesn't make it
    EXPECT_EQ(code(request), 0);
    EXPECT_EQ(database().run(u"SELECT CycleT,Opers,Id_Calc,ActPct FROM z9mtp2 WHERE Id LIKE 'M1-SET-H-%'"_s),
              u"3\t2\tC\t100\n"_s); // as the machine is configured

    // Nothing is made in a stop: the standard is for the production before it.
    add({u"M3 0600 RUN 0700"_s, u"M3 0700 FAI -"_s});
    request = {.machine = u"M3"_s, .product = u"H"_s, .allowCreate = true, .allowFromStandard = true};
    // The second round has to find the row made by the first; another one would show up as a
    // second line below.
    for (int twice = 0; twice < 2; ++twice)
        EXPECT_EQ(code(request), 0);
    EXPECT_EQ(database().run(u"SELECT LEFT(Id,9) FROM z9mtp2 WHERE Id LIKE 'M3-%'"_s), u"M3-RUN-H-\n"_s);

    // The one for every production is good enough, and whoever plans hides it as little.
    database().run(u"INSERT INTO z9tius (Id,TUType) VALUES ('RUN',0) ON DUPLICATE KEY UPDATE TUType=0;"
                   "INSERT INTO z9mtp2 (Id,CycleT) VALUES ('M3-0-I-20240101000000',7)"_s);
    QString error;
    const QString known = u"M3-0-I-20240101000000"_s, later = u"20990101000000"_s;
    // The 0 in place of a state makes this standard serve RUN too, which is entered above with
    // type 0. It has to be returned even for a moment far ahead, instead of a new one being made
    // for RUN alone.
    EXPECT_EQ(modMain::EnsureStandard(u"M3"_s, u"RUN"_s, u"I"_s, later, error), known);
    request.product = u"I"_s;
    EXPECT_EQ(modMain::CreateProductionRecord(request).recordId, known);
    // Nobody has chosen states for these machines: they still have each.
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9mtp1"_s), u"0\n"_s);
    EXPECT_EQ(modMain::EnsureStandard(u"M9"_s, u"0"_s, u"I"_s, {}, error), QString()) << "no such machine";
    // Without knowing what the machine does, none is made.
    const QString standards = u"SELECT COUNT(*) FROM z9mtp2"_s;
    const QString before = database().run(standards);
    // Without z9tstu the state of M3 can't be read. M3 has no standard for G, so one would be due,
    // but the call must report NotCreated and leave the count as it was.
    database().run(u"RENAME TABLE z9tstu TO z9away"_s);
    request.product = u"G"_s;
    EXPECT_EQ(code(request), modMain::StandardResult::NotCreated);
    database().run(u"RENAME TABLE z9away TO z9tstu"_s);
    EXPECT_EQ(database().run(standards), before);
}
