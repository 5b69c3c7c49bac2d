// After each step of a random day orders, materials and consumption agree with what was recorded, and the
// central station counts the same.
#include "tests/production/RandomDay.h"
#include "data/record/activeProduction.h"
#include "data/record/presentStamp.h"
#include "data/record/timeUsageAt.h"
#include "data/record/timeUsageChange.h"
#include "production/onePiece.h"
#include "tests/production/stateFaults.h"

// Plays random working days step by step and checks the stored records by queries that return text
// only for what disagrees, so an empty string means agreement. RandomDayTest does this after each
// step, with material and power consumption included. ComparedDay plays a day from a given seed in
// one of three kinds of station and returns what was present, done and stored as one text for each
// step. The last test takes the first station's texts as the standard for the others, which
// requires the same clock and seed for all.
class RandomDayTest : public RandomDay {
protected:
    RandomDayTest() : RandomDay(3) {
        rows(u"INSERT INTO z9comd (Id,ConsMin,IO) VALUES ('BOX100-POWER-20240101000000',0.5,0),"
             "('BOX150-POWER-20240101000000',0.25,0)"_s);
    }
    QString faults() const {
        // The LEFT JOIN keeps a record without material in the result, where COUNT(t.Id) is 0 and
        // so counts as a fault. A BOX100 must have used PUMP100 once, in the same quantity and at
        // the same moment.
        return orderFaults() +
               rows(u"SELECT 'material',r.Id,r.Id_Prod,r.QT,GROUP_CONCAT(t.Id_Prod,t.QT) FROM z9tspr r LEFT "
                    "JOIN z9tsio t ON t.Id2=r.Id WHERE r.MachDate BETWEEN 'PK01%1' AND 'PK019' AND r.Id_Prod "
                    "LIKE 'BOX%' GROUP BY "
                    "r.Id HAVING COUNT(t.Id)<>1 OR MAX(ABS(t.QT-r.QT))>1e-6 OR "
                    "MAX(t.MachDate)<>MAX(r.MachDate) "
                    "OR MAX(t.Id_Prod)<>REPLACE(r.Id_Prod,'BOX','PUMP')"_s.arg(began)) +
               rows(u"SELECT 'power',r.Id,r.Id_Prod,r.QT,SUM(c.Cons) m FROM z9tspr r JOIN z9tsco c ON "
                    "c.Link=CONCAT('TSPR',r.Id) GROUP BY r.Id HAVING "
                    "ABS(m-r.QT*IF(r.Id_Prod='BOX100',0.5,0.25))>1e-4"_s);
    }
};

TEST_F(RandomDayTest, AllSumsAgreeAfterEachStep) {
    QStringList done;
    for (int step = 0; step < 60 && !HasFailure(); ++step) {
        clockwork::step((1 + below(200)) * 1000);
        done << work({QString::number(1 + below(20))});
        EXPECT_EQ(faults() + countedAnew() + liveRowFaults(), QString())
            << done.join(u' ').toStdString() << told.join(u'|').toStdString();
    }
    // Keeps the test from passing on a day in which hardly anything was stored.
    EXPECT_GT(ownRecords().count(u'\n'), 5);
}

namespace {

enum class Station { AtWork, Away, OfflineTerminal };

// A day of its own, with the machine's states and pieces that count by themselves.
class ComparedDay : public RandomDay {
public:
    ComparedDay(unsigned seed, Station station) : RandomDay(seed), m_station(station) {
        // The history of each plant was made at another second, and may count one piece more.
        rows(u"UPDATE z9tspr SET QA=9,QT=9 WHERE QT>0 AND MachDate LIKE '%1%'"_s.arg(machine));
        for (frmTimeProduct *each : {&window, &other})
            EXPECT_TRUE(each->ShowIt({.machine = machine, .refresh = true}));
        if (station != Station::OfflineTerminal)
            return;
        // The row must be changed before DevicesUpdate() is called; the expectation then makes
        // sure that the station is offline before the first step.
        rows(u"UPDATE z9devi SET KI=1 WHERE Id='%1'"_s.arg(program().device.CurrentDeviceId));
        Devi::DevicesUpdate();
        EXPECT_TRUE(edb().BolOnlyOffline());
    }
    // What is there after each step.
    QStringList records() {
        QStringList all;
        for (int step = 0; step < 40; ++step) {
            constexpr int longestBreak = 30 * 60;
            // One break in four may last up to an hour, twice longestBreak; the others end within
            // 200 seconds.
            clockwork::step((1 + below(below(4) == 0 ? 2 * longestBreak : 200)) * 1000);
            if (m_station == Station::AtWork)
                LiveRows().derive(Mach::LoadWithStates({machine}));
            const QString before = present();
            all << before + take(below(5)) + u": "_s + recorded();
            if (m_station == Station::AtWork) {
                EXPECT_EQ(orderFaults() + stateFaults(database(), machine, began) + countedAnew(), QString())
                    << all.join(u"\n"_s).toStdString() << told.join(u"|"_s).toStdString();
            }
        }
        return all;
    }

private:
    // GoogleTest leaves this pure virtual. The empty body lets the test create the object itself,
    // and as SetUp() isn't called then, the constructor has to prepare everything.
    void TestBody() override {}
    QString present() const {
        const QString now = modMain::PresentStamp(machine);
        return modMain::GetMachineTimeUsageAt(machine, now, modMain::AnyTimeUsage) + u", "_s +
               modMain::GetMachineActiveProduction(machine, now).Id_Prod + u"; "_s;
    }
    QString take(int kind) {
        if (kind == 0)
            return u"piece "_s + QString::number(recordOnePiece(machine).isStored);
        if (kind > 2)
            return work({QString::number(1 + below(20))});
        const QString now = modMain::PresentStamp(machine);
        const QString state = oneOf({u"PRO"_s, u"SET"_s, u"BRK"_s, u"CLEA"_s, {}});
        // Deletes only if a period is found at that moment. The text ends in 1 or 0, so the
        // stations must agree on the success as well.
        if (Tstu last; state.isEmpty())
            return u"deleted "_s + QString::number(last.GetStatusByTime(machine, now) &&
                                                   modMain::DeletePeriod(last, {.machine = machine}));
        modMain::TimeUsageChange change{.machine = machine, .stamp = now, .start = now, .timeUsage = state};
        if (kind == 2) { // entered later, also where it stopped while a colleague recorded pieces
            // Stamps compare as text, so max() keeps the start within the day. If it lies 600
            // seconds back, the end follows 1 to 600 seconds after it and so never lies in the
            // future.
            change.start = std::max(began, VarnekUtiCommon::StampAfter(now, -1 - below(3000)));
            change.end = VarnekUtiCommon::StampAfter(
                change.start, 1 + below(VarnekUtiCommon::SecondsBetween(change.start, now)));
        }
        bool hasLaunched = false;
        logOn(oneOf({u"SHORVAT"_s, u"MRUIZ"_s}));
        modMain::ChangeMachineTimeUsage(change, hasLaunched);
        logOn(u"SHORVAT"_s);
        return state + change.start + u'-' + change.end;
    }
    QString recorded() const {
        // In ASCII the colon follows the 9, so the range ends behind any stamp made of digits.
        const QString ofMachine = u"MachDate BETWEEN '%1%2' AND '%1:'"_s.arg(machine, began);
        QStringList all;
        for (const Tspr &made : record::load<Tspr>({.table = u"TSPR"_s, .where = ofMachine}))
            all << u"%1 %2 %3 %4"_s.arg(made.DateTime(), made.PN, made.Id_Prod, QString::number(made.Qt));
        for (const Tstu &period : record::load<Tstu>({.table = u"TSTU"_s, .where = ofMachine}))
            all << period.StartTime() + u' ' + period.Id_TU + u' ' + period.EndTime;
        for (const sche &order : record::load<sche>({.table = u"Sche"_s, .where = u"LENGTH(OrderId)=1"_s}))
            all << order.Id + u' ' + QString::number(order.Qt);
        all.sort();
        return all.join(u", "_s);
    }

    const QString machine = u"PK01"_s;
    Station m_station;
};

} // namespace

TEST(ComparedDayTest, RecordsAreTheSameWithoutTheCentralStation) {
    const QDateTime morning = clockwork::localNow().addSecs(120); // behind the history of all three plants
    QStringList expected;
    for (const Station station : {Station::AtWork, Station::Away, Station::OfflineTerminal}) {
        // Each run starts at the same second, else the stamps in the texts would differ.
        clockwork::freezeAt(morning);
        const QStringList found = ComparedDay(2, station).records();
        if (expected.isEmpty())
            expected = found;
        // Stops at the first step that differs, because later texts list the earlier records
        // again.
        for (qsizetype i = 0; i < found.size(); ++i)
            ASSERT_EQ(found[i], expected[i]) << int(station) << ' ' << i;
    }
}
