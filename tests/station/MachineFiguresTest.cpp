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

#include <random>

using namespace Qt::StringLiterals;
using machineFigures::Figures;

// It is noon on 15 May 2024. M1 makes A, which takes 10 seconds in PRO and 20 in SLOW, and B without a cycle.
class MachineFiguresTest : public DatabaseTest {
protected:
    // Rows come first, then settings and machine are read from them; a row added later needs
    // another read. Each cycle is CycleT seconds for CycleQ pieces. The machine's own 30 seconds
    // are the fallback, as for B, whose cycle is 0, and order OWN brings 15.
    MachineFiguresTest() {
        clockwork::freezeAt({{2024, 5, 15}, {12, 0}, Qt::UTC});
        database().run(
            u"INSERT INTO z9conf VALUES ('CENTRAL','MonProd','300'),('CENTRAL','RealTimeDays','90'),"
            "('CENTRAL','AllowRatiosHigherThan100','4');"
            "INSERT INTO z9tius (Id,TUType) VALUES ('PRO',0),('SLOW',0),('STOP',3);"
            "INSERT INTO z9prod (Id,ProdType) VALUES ('A',0),('B',0),('BAD',1);"
            "INSERT INTO z9mach (Id,CycleT,CycleQ) VALUES ('M1',30,1);"
            "INSERT INTO z9calc (Id,Vars,Alg) VALUES ('PIECES','Pieces','\"Pieces\"');"
            "INSERT INTO z9mtp2 (Id,CycleT,CycleQ,Id_Calc) VALUES ('M1-PRO-A-20200101000000',10,1,'PIECES'),"
            "('M1-SLOW-A-20200101000000',20,1,'PIECES'),('M1-PRO-B-20200101000000',0,0,'PIECES');"
            "INSERT INTO z9sche (Id,MachDate,OrderId,CycleT,CycleQ) VALUES ('S','M120240515000000','OWN',15,1)"_s);
        EXPECT_TRUE(settings().read());
        EXPECT_TRUE(record::loadById(u"M1"_s, machine));
        // The present state differs on purpose from the recorded ones: who judged old pieces by it
        // would take 20 seconds for A where PRO says 10.
        machine.State.Id_TU_Prod = u"SLOW"_s; // now
    }
    ~MachineFiguresTest() override { clockwork::unfreeze(); }

    // The start is the Id and also ends MachDate, behind the machine. An empty end means that the
    // state still lasts.
    static void state(const QString &table, const QString &from, const QString &to, const QString &id) {
        database().run(u"INSERT INTO %1 (Id,MachDate,Id_TU,EndTime) VALUES ('%2','M1%2','%4','%3')"_s.arg(
            table, from, to, id));
    }
    // A record is dated when the pieces were counted, so they were made before it. Twelve digits
    // keep fractions such as 104 / 3 exact enough for the narrow tolerances below.
    static void made(const QString &table, const QString &at, const QString &product,
                     const QString &order = {}, double quantity = 30) {
        database().run(u"INSERT INTO %1 (Id,MachDate,Id_Prod,QT,PN) VALUES ('%2','M1%2','%3',%5,'%4')"_s.arg(
            table, at, product, order, QString::number(quantity, 'g', 12)));
    }
    // The types of the states are given here, not read from z9tius, so a new state in a test needs
    // its entry in this map too.
    machineFigures::Recorded recorded(const QString &from, const QString &to) const {
        return {machine,
                {{u"PRO"_s, Tius::Production}, {u"SLOW"_s, Tius::Production}, {u"STOP"_s, Tius::Failure}},
                VarnekUtiCommon::StampToDate(from),
                VarnekUtiCommon::StampToDate(to)};
    }
    // Loads just the span that it judges. To judge many spans of one load, call recorded() once
    // and figures() on the result, as the test of the hours does.
    Figures figures(const QString &from, const QString &to) const {
        return recorded(from, to).figures(VarnekUtiCommon::StampToDate(from),
                                          VarnekUtiCommon::StampToDate(to));
    }

    Mach machine;
};

// Performance is the time that the pieces should have taken, divided by the production time since
// the count before. 30 pieces of 10 seconds in the five minutes from 08:00 give 300 / 300 = 1.
TEST_F(MachineFiguresTest, PiecesAreJudgedByWhatHeldWhenTheyWereMade) {
    state(u"z9tstu"_s, u"20240515080000"_s, u"20240515090000"_s, u"PRO"_s);
    state(u"z9tstu"_s, u"20240515090000"_s, u"20240515100000"_s, u"SLOW"_s);
    state(u"z9tstu"_s, u"20240515100000"_s, {}, u"PRO"_s);
    // It lies between 08:00 and the count at 08:05. If it held for that count, A would take 20
    // seconds and the first performance would be 2.
    state(u"z9tstu"_s, u"20240515080200"_s, u"20240515080200"_s, u"SLOW"_s); // no time at all
    made(u"z9tspr"_s, u"20240515080500"_s, u"A"_s);                          // 10 seconds each
    // The order is stored as OWN, so its 15 seconds are found only if case doesn't matter: 30 * 15
    // / 300 = 1.5.
    made(u"z9tspr"_s, u"20240515081000"_s, u"A"_s, u"own"_s);                // 15
    made(u"z9tspr"_s, u"20240515081500"_s, u"B"_s);                          // 30, the machine's
    made(u"z9tspr"_s, u"20240515090500"_s, u"A"_s);                          // 20
    made(u"z9tspr"_s, u"20240515100200"_s, u"A"_s); // 10, also before that state begins
    const auto speedAt = [&](const QString &from, const QString &to) {
        return figures(u"20240515"_s + from + u"00"_s, u"20240515"_s + to + u"00"_s).performance;
    };
    EXPECT_DOUBLE_EQ(speedAt(u"0800"_s, u"0805"_s), 1);
    EXPECT_DOUBLE_EQ(speedAt(u"0805"_s, u"0810"_s), 1.5);
    EXPECT_DOUBLE_EQ(speedAt(u"0810"_s, u"0815"_s), 3);
    // The count at 09:05 covers the 50 minutes since 08:15, so 30 * 20 = 600 seconds of work are
    // spread over 3000, also over the five minutes asked for.
    EXPECT_DOUBLE_EQ(speedAt(u"0900"_s, u"0905"_s), 600.0 / 3000);
    // The span ends before the count at 10:02 that explains it. Its 300 seconds of work belong to
    // the 57 minutes since 09:05, which are 3420 seconds.
    EXPECT_DOUBLE_EQ(speedAt(u"0957"_s, u"0959"_s), 300.0 / 3420);
    // Without this row a ratio stops at 1, so the 3 from above becomes 1. The settings must be
    // read again before that shows.
    database().run(u"DELETE FROM z9conf WHERE Var='AllowRatiosHigherThan100'"_s);
    EXPECT_TRUE(settings().read());
    EXPECT_EQ(speedAt(u"0810"_s, u"0815"_s), 1);
}

// A machine that works at 90 % does so in every hour, whoever counts, whatever it makes, and also before its
// first pieces of a shift are recorded.
TEST_F(MachineFiguresTest, EveryHourHasThePiecesThatWereMadeInIt) {
    constexpr double speed = 0.9;
    constexpr int countsEvery = 300;
    // The seed is fixed and any() uses a plain remainder, not a library distribution, so the same
    // times come up on every platform and a failure can be repeated.
    std::mt19937 random{20240515};
    // The upper end is excluded: any(35, 70) gives 35 to 69.
    const auto any = [&](int from, int to) { return from + int(random() % unsigned(to - from)); };
    const auto stamp = [](const QDateTime &time) { return VarnekUtiCommon::DateToStamp(time); };
    const QDateTime start({2024, 5, 13}, {0, 0}, Qt::UTC), now({2024, 5, 15}, {12, 0}, Qt::UTC);
    for (const bool byHand : {true, false}) {
        SCOPED_TRACE(byHand ? "by hand" : "by itself");
        // Both rounds start at the same time and the Ids are times, so the rows of the first round
        // must go before the second.
        database().run(u"DELETE FROM z9tstu;DELETE FROM z9tspr"_s);
        double unrecorded = 0; // seconds in production
        QString product = u"A"_s;
        QDateTime next = start.addSecs(countsEvery), lastRecord;
        // Writes what was made in the production time since the last count: 300 seconds at 90 %
        // are 27 pieces of A or 9 of B. Without such time it writes nothing, but still sets when
        // the next count is due.
        const auto record = [&](const QDateTime &when) {
            if (unrecorded > 0)
                made(u"z9tspr"_s, stamp(when), product, {}, speed * unrecorded / (product == u"A" ? 10 : 30));
            unrecorded = 0;
            lastRecord = when;
            next = when.addSecs(byHand ? any(35, 70) * 60 : countsEvery);
        };
        // Each turn is a stretch of production and the stop after it. States that reach beyond now
        // get an empty end, as a running one has.
        for (QDateTime time = start; time < now;) {
            const QDateTime stop = time.addSecs(any(10, 180) * 60), end = stop.addSecs(any(1, 300) * 60);
            state(u"z9tstu"_s, stamp(time), stop < now ? stamp(stop) : QString(), u"PRO"_s);
            // After each count the time moves up to it, so no second is added twice. The product
            // changes only after the record is written, which keeps each count to one product.
            for (; next < std::min(stop, now); time = lastRecord) {
                unrecorded += double(time.secsTo(next));
                record(next);
                product = any(0, 5) > 0 ? product : product == u"A" ? u"B"_s : u"A"_s; // another order
            }
            // The rest up to the stop has no count yet. A machine that counts by itself writes it
            // at the stop; by hand it is carried over the stop into the next count.
            unrecorded += double(time.secsTo(stop));
            if (!byHand && stop < now)
                record(stop);
            if (stop < now)
                state(u"z9tstu"_s, stamp(stop), end < now ? stamp(end) : QString(), u"STOP"_s);
            // No count falls into the stop, and the first one after it comes at least five minutes
            // after work begins again. One that is due later anyway stays where it is.
            next = std::max(next, end.addSecs(countsEvery));
            time = end;
        }
        const auto all = recorded(stamp(start), stamp(now));
        int hours = 0;
        // Hours after the last count are left out, since what was made in them isn't written down.
        for (QDateTime hour = start.addSecs(3600); hour.addSecs(3600) < lastRecord;
             hour = hour.addSecs(3600)) {
            const QDateTime end = hour.addSecs(3600);
            const Figures figures = all.figures(hour, end);
            hours += figures.production() > 0;
            // Both sides are multiplied by the production time, so an hour without any passes
            // whatever its performance is. The tolerance is thus a thousandth of a second of work.
            EXPECT_NEAR(figures.performance * figures.production(), speed * figures.production(), 1e-3)
                << hour.toString().toStdString();
            // Whoever asks only for this hour, or asked when it had just ended, gets the same.
            EXPECT_NEAR(this->figures(stamp(hour), stamp(end)).performance, figures.performance, 1e-9);
        }
        // The loop above would also pass if it found no production at all; this makes sure that it
        // judged enough hours.
        EXPECT_GT(hours, 20);
    }
}

// Nothing is lost to a time in which it wasn't there.
TEST_F(MachineFiguresTest, TheFirstPiecesOfANewMachineCountFromTheStart) {
    // Two hours of the span lie before the first state. The first count is spread only from 08:00
    // on: 6 pieces are 60 seconds of 120, and with the next 12 it is 180 of 240.
    state(u"z9tstu"_s, u"20240515080000"_s, {}, u"PRO"_s);
    made(u"z9tspr"_s, u"20240515080200"_s, u"A"_s, {}, 6);
    EXPECT_DOUBLE_EQ(figures(u"20240515060000"_s, u"20240515080200"_s).performance, 60.0 / 120);
    made(u"z9tspr"_s, u"20240515080400"_s, u"A"_s, {}, 12);
    EXPECT_DOUBLE_EQ(figures(u"20240515060000"_s, u"20240515080400"_s).performance, 180.0 / 240);
}

// Eight o'clock: a shift begins.
TEST_F(MachineFiguresTest, AMachineGoesOnUntilItsNextRecordIsLate) {
    state(u"z9tstu"_s, u"20240515060000"_s, {}, u"PRO"_s);
    made(u"z9tspr"_s, u"20240515070000"_s, u"A"_s, {}, 180);
    made(u"z9tspr"_s, u"20240515075000"_s, u"A"_s, {}, 240); // of 300
    made(u"z9tspr"_s, u"20240515075500"_s, u"A"_s, {}, 0);   // another order begins
    // The clock moves along with the end of the span, because how late a record is depends on now.
    const auto at = [&](const QString &time) {
        clockwork::freezeAt(VarnekUtiCommon::StampToDate(u"20240515"_s + time));
        return figures(u"20240515080000"_s, u"20240515"_s + time);
    };
    // No count lies in the span yet, so the speed of the last real one goes on: 240 pieces in the
    // 50 minutes before 07:50, where 300 were possible. The record of 0 pieces doesn't change it.
    EXPECT_NEAR(at(u"080100"_s).oee(), 0.8, 1e-9);
    EXPECT_EQ(at(u"080100"_s).pieces, 0);
    made(u"z9tspr"_s, u"20240515081000"_s, u"BAD"_s, {}, 6);
    // In 30 minutes 180 pieces are possible, and 0.8 of them are 144. The 6 bad ones are held
    // against this estimate; measured against counted pieces alone, quality would be 0.
    EXPECT_NEAR(at(u"083000"_s).oee(), 0.8 * (1 - 6 / 144.0), 1e-9) << "scrap comes first";
    EXPECT_NEAR(at(u"084000"_s).performance, 0.8, 1e-9);
    // The count before took 50 minutes, so from 07:50 the next is awaited until 08:40. Only those
    // 40 of the 120 minutes keep the speed, the rest counts as nothing made.
    EXPECT_NEAR(at(u"100000"_s).performance, 0.8 * 40 / 120, 1e-9);
    made(u"z9tspr"_s, u"20240515095000"_s, u"A"_s, {}, 360);
    // 360 pieces are 3600 seconds of work in the two hours since 07:50. The new count replaces the
    // estimate for all that time, also for what had been taken as late.
    EXPECT_NEAR(at(u"100000"_s).performance, 0.5, 1e-9) << "they were made since ten to eight";
}

// People count each hour, and when the machine stops.
TEST_F(MachineFiguresTest, AfterAStopPeopleHaveAsMuchTimeAsEver) {
    // The count at the stop covers only five minutes. If it set how long to wait, the 55 minutes
    // after the stop would be late; the hourly counts before it decide, so 0.8 goes on.
    state(u"z9tstu"_s, u"20240515060000"_s, u"20240515080500"_s, u"PRO"_s);
    state(u"z9tstu"_s, u"20240515080500"_s, u"20240515081500"_s, u"STOP"_s);
    state(u"z9tstu"_s, u"20240515081500"_s, {}, u"PRO"_s);
    for (const auto &[time, quantity] : {std::pair(u"0700"_s, 288), {u"0800"_s, 288}, {u"0805"_s, 24}})
        made(u"z9tspr"_s, u"20240515"_s + time + u"00"_s, u"A"_s, {}, quantity);
    clockwork::freezeAt(VarnekUtiCommon::StampToDate(u"20240515091000"_s));
    EXPECT_NEAR(figures(u"20240515081500"_s, u"20240515091000"_s).performance, 0.8, 1e-9);
}

TEST_F(MachineFiguresTest, APieceThatTakesLongIsNotLate) {
    state(u"z9tstu"_s, u"20240515060000"_s, {}, u"PRO"_s);
    // Ten counts, from 08:00 back to 07:15, each of 30 pieces in five minutes, so the speed before
    // is exactly 1.
    for (int minutes = 0; minutes < 50; minutes += 5)
        made(u"z9tspr"_s, VarnekUtiCommon::StampAfter(u"20240515080000"_s, -60 * minutes), u"A"_s);
    // One piece now takes 40 minutes. Only 35 have passed since 08:00, so the missing count isn't
    // late, though the earlier ones came every five minutes.
    machine.State.CycleT = 2400; // now
    machine.State.CycleQ = 1;
    clockwork::freezeAt(VarnekUtiCommon::StampToDate(u"20240515083500"_s));
    // The span begins a second after the last count to keep that one out. What is possible comes
    // only with a count, hence 0.
    const Figures soFar = figures(u"20240515080001"_s, u"20240515083500"_s);
    EXPECT_NEAR(soFar.performance, 1, 1e-9);
    EXPECT_EQ(soFar.possiblePieces, 0);
}

// A shift begins at eight, and a short stop soon after it: both have their own records. Tables are by time.
TEST_F(MachineFiguresTest, ShortRecordsAreAsFastAsLongOnes) {
    state(u"z9tstu"_s, u"20240515060000"_s, u"20240515080200"_s, u"PRO"_s);
    state(u"z9tstu"_s, u"20240515080200"_s, u"20240515080500"_s, u"STOP"_s);
    state(u"z9tstu"_s, u"20240515080500"_s, {}, u"PRO"_s);
    const auto performanceAt = [&](const QString &time) {
        clockwork::freezeAt(VarnekUtiCommon::StampToDate(u"20240515"_s + time));
        return figures(u"20240515080000"_s, u"20240515"_s + time).performance;
    };
    made(u"z9tspr"_s, u"20240515075400"_s, u"A"_s, {}, 24); // of 30
    made(u"z9tspr"_s, u"20240515075900"_s, u"A"_s, {}, 24);
    // 59 seconds after the count before, 5.9 pieces were possible and 0.8 of them are 4.72.
    // Likewise the 9.68 at 08:02 are 0.8 of the 12.1 that fit into 121 seconds.
    made(u"z9tspr"_s, u"20240515075959"_s, u"A"_s, {}, 4.72);
    EXPECT_NEAR(performanceAt(u"080100"_s), 0.8, 1e-9);
    made(u"z9tspr"_s, u"20240515080200"_s, u"A"_s, {}, 9.68);
    // The four ends lie at the stop, within it and after it. The stop takes no production time,
    // and after it the speed goes on without a count of its own.
    for (const auto &time : {u"080200"_s, u"080400"_s, u"080600"_s, u"080950"_s})
        EXPECT_NEAR(performanceAt(time), 0.8, 1e-9) << time.toStdString();
}

// Who has three boxes types them one after the other.
TEST_F(MachineFiguresTest, LotsThatAreTypedTogetherShareTheirTime) {
    state(u"z9tstu"_s, u"20240515060000"_s, {}, u"PRO"_s);
    made(u"z9tspr"_s, u"20240515070000"_s, u"A"_s, {}, 288); // of 360
    made(u"z9tspr"_s, u"20240515080500"_s, u"A"_s, {}, 104); // of 390 with the next ones
    // B takes 30 seconds, so a third of the pieces is as much work as each lot of A: 1040 seconds.
    // Taken alone, this lot would have had 20 seconds for it, a performance of 52.
    made(u"z9tspr"_s, u"20240515080520"_s, u"B"_s, {}, 104 / 3.0);
    made(u"z9tspr"_s, u"20240515080540"_s, u"A"_s, {}, 104);
    made(u"z9tspr"_s, u"20240515090000"_s, u"A"_s, {}, 260.8);
    const auto performance = [&](const QString &from, const QString &to) {
        return figures(u"20240515"_s + from, u"20240515"_s + to).performance;
    };
    // All three lots are 3120 seconds of work in the 3940 since 07:00, which is 0.79. The 40
    // seconds of typing are why the tolerances are wider here.
    EXPECT_NEAR(performance(u"070000"_s, u"080000"_s), 0.8, 0.01);
    EXPECT_NEAR(performance(u"080000"_s, u"081000"_s), 0.8, 0.04);
    EXPECT_NEAR(performance(u"080000"_s, u"093000"_s), 0.8, 0.01);
    made(u"z9tspr"_s, u"20240515090200"_s, u"A"_s, {}, 13); // of 12
    // Two minutes apart is no longer together: 130 seconds of work in 120. Shared with the count
    // at 09:00 it would come to about 0.81.
    EXPECT_NEAR(performance(u"090000"_s, u"090200"_s), 13.0 / 12, 0.01);
}

// A piece takes as long as its record says, also after months.
TEST_F(MachineFiguresTest, FormulasTellHowLongPiecesTake) {
    // A formula gives pieces per second, so the time of a piece is its inverse. Measured values
    // belong to the count of the same time, and a field hangs either on machine, state and
    // product, as LENGTH, or on the product, as WEIGHT.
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
    // Between this count and the next of F the crew grows from two to three, so NUMOPERS / 6 goes
    // from a third to a half of a piece per second: 3 seconds, then 2.
    made(u"z9tspr_h"_s, u"20231201060000"_s, u"F"_s);
    made(u"z9tspr_h"_s, u"20231201080000"_s, u"F"_s);
    made(u"z9tspr"_s, u"20240515080500"_s, u"D"_s);
    // The measured length wins over the cycle of the order: 10 * 2 = 20 seconds, not 15.
    made(u"z9tspr"_s, u"20240515081000"_s, u"D"_s, u"OWN"_s);
    made(u"z9tspr"_s, u"20240515081500"_s, u"D"_s); // nobody has measured it
    made(u"z9tspr"_s, u"20240515082000"_s, u"E"_s);
    // WEIGHT has no value for this time, so the formula gives nothing and the 15 seconds of the
    // order hold. D at 08:15 has no order and falls back to the 2 seconds of its standard.
    made(u"z9tspr"_s, u"20240515082500"_s, u"E"_s, u"OWN"_s);
    QList<double> seconds;
    // Loads anew at each call, so the second one meets the renamed table.
    const auto judged = [&] { return recorded(u"20231201000000"_s, u"20240515120000"_s).records; };
    for (const auto &record : judged())
        seconds << std::round(record.secondsPerPiece * 100) / 100;
    EXPECT_EQ(seconds.first(8), QList<double>({5, 3, 2, 10, 20, 2, 40, 15}));

    // A formula that can't be read is no missing one.
    database().run(u"RENAME TABLE z9calc TO away"_s);
    EXPECT_THROW(judged(), RunTimeError);
    database().run(u"RENAME TABLE away TO z9calc"_s);
}

// Also before its first pieces are recorded.
TEST_F(MachineFiguresTest, TheOrderAtWorkTellsWhatIsPossible) {
    database().run(
        u"INSERT INTO z9macs (Id,Id_TU_Prod,Id_Prod,CycleT,CycleQ) VALUES ('M1','PRO','A',10,1)"_s);
    // The machine is loaded again each time, since the order at work is looked up then: 300
    // seconds allow 30 pieces at 10 seconds, and 20 at the order's 15.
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

// The limits are percentages that are multiplied. A has its own, 50 %, so 180 of the 360 pieces in
// its hour are expected; B has none and takes the machine's 90 %, 108 of 120.
TEST_F(MachineFiguresTest, OfEachProductIsExpectedWhatItsLimitsSay) {
    database().run(u"UPDATE z9mach SET G0=90,G1=100,G2=100;"
                   "INSERT INTO z9mapr (Id,G0,G1,G2) VALUES ('M1-A',50,100,100)"_s);
    EXPECT_TRUE(machineFigures::load(u"M1"_s, machine));
    state(u"z9tstu"_s, u"20240515080000"_s, {}, u"PRO"_s);
    made(u"z9tspr"_s, u"20240515090000"_s, u"A"_s); // 10 seconds each
    made(u"z9tspr"_s, u"20240515100000"_s, u"B"_s); // 30
    auto all = recorded(u"20240515080000"_s, u"20240515100001"_s);
    // Fills in what each record is expected to reach, so it must come before the sums are made.
    machineFigures::expect(machine, all.records);
    const auto sums = all.sums(VarnekUtiCommon::StampToDate(u"20240515080000"_s), all.until);
    EXPECT_NEAR(sums.possiblePieces, 360 + 120, 1e-6);
    EXPECT_NEAR(sums.expectedPieces, 180 + 108, 1e-4);
}

// Each count stands for the time since the one before, also beyond a stop or the start of a shift, here at
// ten past nine. Until the next one is late, nothing is missing.
TEST_F(MachineFiguresTest, WhatWasPossibleComesWithTheCount) {
    state(u"z9tstu"_s, u"20240515080000"_s, u"20240515092500"_s, u"PRO"_s);
    state(u"z9tstu"_s, u"20240515092500"_s, u"20240515093500"_s, u"STOP"_s);
    state(u"z9tstu"_s, u"20240515093500"_s, {}, u"PRO"_s);
    for (const QString &time : {u"0840"_s, u"0900"_s, u"0920"_s, u"0950"_s})
        made(u"z9tspr"_s, u"20240515"_s + time + u"00"_s, u"A"_s, {}, 120);
    machine.State.CycleT = 10;
    machine.State.CycleQ = 1;
    const auto possible = [&](const QString &from, const QString &to) {
        clockwork::freezeAt(VarnekUtiCommon::StampToDate(u"20240515"_s + to));
        return figures(u"20240515"_s + from, u"20240515"_s + to).possiblePieces;
    };
    // The count that covers these minutes comes only at 09:20, and until then it isn't late.
    EXPECT_EQ(possible(u"091000"_s, u"091500"_s), 0);
    // The count at 09:20 brings the whole 20 minutes since 09:00, 1200 / 10 = 120, also the ten
    // before the span.
    EXPECT_EQ(possible(u"091000"_s, u"092100"_s), 120);
    // The stop adds its ten minutes, 60 pieces, by the clock. The count at 09:50 adds 120 for the
    // 5 minutes of production before the stop and the 15 after it.
    EXPECT_EQ(possible(u"091000"_s, u"100000"_s), 120 + 60 + 120);
    // Only half of the stop lies in the span, so it gives 30, but the count still brings all of
    // its 120.
    EXPECT_EQ(possible(u"093000"_s, u"100000"_s), 30 + 120);
    // The last count covered 20 minutes of production, so the next is due by 10:10. The 30 minutes
    // from there on add 180.
    EXPECT_EQ(possible(u"091000"_s, u"104000"_s), 120 + 60 + 120 + 180) << "late for half an hour";
}

// What a shift of last week could have made doesn't depend on what the machine makes today.
TEST_F(MachineFiguresTest, WhatWasPossibleStays) {
    state(u"z9tstu"_s, u"20240506000000"_s, u"20240507000000"_s, u"PRO"_s);
    state(u"z9tstu"_s, u"20240507000000"_s, u"20240508000000"_s, u"STOP"_s);
    state(u"z9tstu"_s, u"20240508000000"_s, {}, u"PRO"_s);
    made(u"z9tspr"_s, u"20240508080000"_s, u"A"_s);
    // The span is all stop, so the cycle comes from the next count, the 10 seconds of A: 2880
    // pieces in eight hours. With the present 600 seconds it would be 48.
    machine.State.CycleT = 600; // now
    machine.State.CycleQ = 1;
    EXPECT_EQ(figures(u"20240507060000"_s, u"20240507140000"_s).possiblePieces, 8 * 3600 / 10);
}

// Nobody works in the hour that is skipped, and all do in the one that comes twice.
TEST_F(MachineFiguresTest, NightsInWhichTheClocksChangeHaveTheirOwnLength) {
    const InZone withSummerTime;
    // From 22:00 to 06:00 the clock shows eight hours on both nights, but seven and nine pass.
    // Subtracting the digits of the stamps would give eight twice.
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
    // Ten hours each of production and stop from the history, and ten from the current table. The
    // months between without a state add nothing.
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
    // One object lives through the change of year, so anything that it keeps from the old year
    // would show in the second answer.
    Indicators indicators;
    const auto hoursNow = [&] {
        indicators.machineChanged();
        indicators.tick({machine});
        return database().run(u"SELECT OEE1TT/3600 FROM z9oees"_s).trimmed();
    };
    clockwork::freezeAt({{2024, 12, 31}, {23, 0}, Qt::UTC});
    EXPECT_EQ(hoursNow(), u"11"_s);
    // The step is in milliseconds and leads to 01:00 on 1 January. A year that only slid along
    // would say 13 hours; it begins at midnight, so one is left.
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
    // good reaches 0.1 and poor 0.05, so both together 0.075. Averages of the three ratios,
    // multiplied afterwards, would give about 0.23.
    EXPECT_NEAR(area.oee(), (good.oee() + poor.oee()) / 2, 1e-9);
    // Machines weigh by their base: (0.1 + 1) / 2. silent has a base of 0 and must not pull this
    // down to a third of 1.1.
    EXPECT_NEAR(area.availability, 0.55, 1e-9);
    EXPECT_NEAR(area.operativeAvailability, 0.55, 1e-9);
    EXPECT_NEAR(machineFigures::together({poor, broken}).operativeAvailability, 0.5, 1e-9);
    // No machines means no base to divide by; the answer is still a plain 0.
    EXPECT_EQ(machineFigures::together({}).oee(), 0);
}

// Another system has sent the product in small letters, something is wrong with one machine, and another one
// has failed half a year ago.
TEST_F(MachineFiguresTest, EachMachineHasItsFailures) {
    // The trigger makes each insert for M0 fail, because its subquery returns two rows where one
    // value is needed. Other machines pass unchanged.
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
    // The error is caught within the loop, so the next tick still comes. A failure at M0, the
    // first machine, must not keep the later ones from their turn.
    for (int tick = 0; tick < 5; ++tick) {
        try {
            causes.tick();
        } catch (const RunTimeError &) {
        }
    }
    // An Id that ends in a dash has no product. M0 is missing since its inserts were refused, and
    // M4 is there through its failure in the history table.
    EXPECT_EQ(
        database().run(u"SELECT GROUP_CONCAT(Id ORDER BY Id) FROM z9mtbf WHERE Id LIKE '%-'"_s).trimmed(),
        u"M1-STOP-,M2-STOP-,M3-STOP-,M4-STOP-"_s);
}
