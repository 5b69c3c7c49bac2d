// What a machine consumed is judged by what it may.
#include "data/consumption/consumptionLimits.h"
#include "core/common/modCommon.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "data/consumption/ConsGraph.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

// Checks the rates, limits and colours that modCons gives to the consumption of machine M1, and
// the sums it draws from them. A test fills the tables with relate() for limits and record() for
// amounts; judged() then loads type E between 0600 and 1400, and rates() makes a short text of it.
// Each call of judged() loads anew, so a test can add rows and ask again. Limits come from several
// tables, and much of the testing is about which of them holds for a record.
class ConsumptionLimitsTest : public DatabaseTest {
protected:
    ConsumptionLimitsTest() {
        program().options->RealTimeDays = 90;
        database().run(u"INSERT INTO z9coty (Id,Id_Unit,Id_Curr) VALUES ('E','kWh','EUR'),('W','l','USD')"_s);
    }
    static QString stamp(const QString &time) { return u"20240305"_s + time + u"00"_s; }
    // "0630 5, 0730 12"
    void record(const QString &entries, const QString &type = u"E"_s, const QString &more = u"'',''"_s) {
        for (const QString &entry : entries.split(u", "_s))
            database().run(
                u"INSERT INTO z9tsco (Id,MachDate,Cons,Id_CoTy,Id_Pers,Link) VALUES ('C%1','M1%2',%3,'%4',%5)"_s
                    .arg(++m_entries)
                    .arg(stamp(entry.section(u' ', 0, 0)), entry.section(u' ', 1), type, more));
    }
    void relate(const QString &table, const QString &id, double least, double most,
                const QString &more = u"'h',3600,0"_s) {
        // The limits are per hour and not daily unless the last parameter, SQL text for three
        // columns, says otherwise. CO2 is 0.5 and the price 0.25 per unit consumed, which the
        // expected sums build on.
        database().run(
            u"INSERT INTO z9%1 (Id,ConsMin,ConsMax,CO2,CostMin,Id_Unit,Seconds,Daily) VALUES ('%2',%3,%4,0.5,0.25,%5)"_s
                .arg(table, id)
                .arg(least)
                .arg(most)
                .arg(more));
    }
    static modCons::ConsAndLimits judged() {
        return modCons::LoadConsAndLimits({u"M1"_s, u"E"_s, stamp(u"0600"_s), stamp(u"1400"_s)});
    }
    // "rate/maximum" of each record.
    static QString rates() {
        QStringList texts;
        for (const auto &record : judged().records)
            texts << QString::number(record.ConsRate) + u'/' + QString::number(record.limits.Max);
        return texts.join(u' ');
    }

private:
    // Goes on counting over all calls within a test, so that entries added later get Ids of their
    // own.
    int m_entries = 0;
};

TEST_F(ConsumptionLimitsTest, RatesAreThoseOfTheLimitsTime) {
    relate(u"comp"_s, u"M1-E-20230101000000"_s, 10, 20);
    // M10 begins with M1, too; if its limits were taken for those of M1, a maximum of 2 would
    // appear.
    relate(u"comp"_s, u"M10-E-20230101000000"_s, 1, 2);
    database().run(u"INSERT INTO z9copc (Id,Target1,Target2) VALUES ('M1-E',50,0)"_s);
    record(u"0630 5, 0730 12, 0830 17, 0900 12"_s);
    const auto found = judged();
    // An amount is divided by the time since the record before it: 12 in the half hour from 0830
    // to 0900 is 24 an hour. The first one has no predecessor and keeps its 5.
    EXPECT_EQ(rates(), u"5/20 12/20 17/20 24/20"_s);
    QList<int> roles;
    for (const auto &record : found.records) {
        // The 50 lands halfway between 10 and 20, and a target of 0 ends up at the maximum.
        EXPECT_EQ(std::pair(record.limits.Targ1, record.limits.Targ2), std::pair(15.F, 20.F));
        roles << modCons::ConsColorRole(record);
    }
    constexpr int notJudged = 21; // nobody knows since when the first one was consumed
    EXPECT_EQ(roles, QList<int>({notJudged, modCommon::GREEN, modCommon::YELLOW, modCommon::RED}));
    EXPECT_EQ(found.unit + found.perUnit(), u"kWh/h"_s);
    EXPECT_EQ(found.limits.size(), 1);

    // What was entered at the very beginning is of the time before, with its limits.
    record(u"0600 1, 0530 3"_s);
    // The record of 0530 comes along as the predecessor only and has no limits, hence 3/0. It
    // makes the 1 of 0600 a rate of 2, and 0630 now has a predecessor as well, which turns its 5
    // into 10.
    EXPECT_EQ(rates(), u"3/0 2/20 10/20 12/20 17/20 24/20"_s);
    EXPECT_TRUE(judged().records.first().IsPrevious);
}

TEST_F(ConsumptionLimitsTest, TheClosestLimitsHold) {
    // Each row has a maximum of its own, so the number behind the slash tells which row was
    // chosen.
    relate(u"comp"_s, u"M1-E-20230101000000"_s, 0, 10);
    relate(u"comp"_s, u"M1-E-%1"_s.arg(stamp(u"1300"_s)), 0, 11);
    relate(u"com1"_s, u"M1-SET-E-20230101000000"_s, 0, 20);
    relate(u"com2"_s, u"M1-0-P1-20230101000000-E-20230101000000"_s, 0, 30);
    relate(u"com2"_s, u"M1-TRY-P1-20230101000000-E-20230101000000"_s, 0, 40);
    database().run(u"INSERT INTO z9tius (Id,TUType) VALUES ('PRO',0),('TRY',0),('SET',1);"
                   "INSERT INTO z9prod (Id,ProdType) VALUES ('P1',0),('P2',0),('BAD',1)"_s);
    for (const auto &[time, state] :
         {std::pair("0500", "PRO"), {"0800", "SET"}, {"0900", "TRY"}, {"1000", "PRO"}})
        database().run(u"INSERT INTO z9tstu (Id,MachDate,Id_TU) VALUES ('T%1','M1%2','%3')"_s.arg(
            QString::fromLatin1(time), stamp(QString::fromLatin1(time)), QString::fromLatin1(state)));
    // BAD has ProdType 1 and does not take the place of P1: 0700 still gets 30.
    for (const auto &[time, product] : {std::pair("0500", "P1"), {"0630", "BAD"}, {"1130", "P2"}})
        database().run(u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES ('R%1','M1%2','%3',1)"_s.arg(
            QString::fromLatin1(time), stamp(QString::fromLatin1(time)), QString::fromLatin1(product)));
    record(u"0700 1, 0800 1, 0830 1, 0930 1, 1100 1, 1200 1, 1330 1"_s);
    // What held before the record counts, not what begins with it: 0800 still gets 30 although SET
    // starts then, and 0830 gets 20. P2 has no row of its own, so 1200 falls back to the machine's
    // 10, and 1330 gets the 11 that holds from 1300.
    EXPECT_EQ(rates(), u"1/30 1/30 2/20 1/40 0.666667/30 1/10 0.666667/11"_s);
}

// Two shifts with limits of their own, the morning one renewed last.
TEST_F(ConsumptionLimitsTest, LimitsMayDependOnTheTimeOfDay) {
    relate(u"comp"_s, u"M1-E-20230101120000"_s, 0, 12, u"'h',3600,1"_s);
    relate(u"comp"_s, u"M1-E-20230201080000"_s, 0, 8, u"'h',3600,1"_s);
    record(u"0700 1, 0900 1, 1200 1, 1300 1"_s);
    // At 0700 the limits of noon still hold from the day before, although the other row has the
    // later date. The record of 1200 sharp belongs to the morning: 1 in three hours, against 8.
    EXPECT_EQ(rates(), u"1/12 0.5/8 0.333333/8 1/12"_s);
}

TEST_F(ConsumptionLimitsTest, PersonsAddTheirsAndProductsHaveTheirOwn) {
    relate(u"come"_s, u"ANA-E-20230101000000"_s, 0, 1);
    record(u"0700 1, 0800 2"_s, u"E"_s, u"'ANA',''"_s);
    const auto cost = [] { return judged().records.last().limits.Cost; };
    EXPECT_EQ(cost(), 0.25F);
    relate(u"comp"_s, u"M1-E-20230101000000"_s, 0, 10);
    // Unlike the maxima, which become 1 + 10, the prices of person and machine are not added up.
    EXPECT_EQ(cost(), 0.25F);
    record(u"0730 1"_s, u"E"_s, u"'BEA',''"_s);
    // Records follow each other per person: the one of BEA is a first one and keeps its 1, and the
    // 2 at 0800 is divided by the hour since 0700, not by the half hour since 0730.
    EXPECT_EQ(rates(), u"1/11 1/10 2/11"_s);

    relate(u"comd"_s, u"P1-E-20230101000000"_s, 0.5, 0.6, u"'',0,0"_s);
    database().run(
        u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES ('R1','M1%1','P1',50)"_s.arg(stamp(u"0900"_s)));
    // The link is TSPR and the Id of the z9tspr row, here R1 with 50 pieces, so 25 becomes 0.5 per
    // piece.
    record(u"0900 25"_s, u"E"_s, u"'','TSPRR1'"_s);
    const auto found = judged();
    EXPECT_TRUE(found.isPerPiece);
    EXPECT_EQ(found.records.last().ConsRate, 0.5F);
    EXPECT_EQ(found.records.last().limits.Max, 0.6F);
}

// 0.1 of each piece is typed in between, at no price of its own.
TEST_F(ConsumptionLimitsTest, PiecesLeaveAMeterItsLimitsAndPrice) {
    relate(u"comp"_s, u"M1-E-20230101000000"_s, 10, 20);
    relate(u"comd"_s, u"P1-E-20230101000000"_s, 0.1, 0.2, u"'',0,0"_s);
    database().run(u"UPDATE z9comd SET CostMin=0,CO2=0;INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES "
                   "('R1','M1%1','P1',10)"_s.arg(stamp(u"0845"_s)));
    record(u"0500 15, 0700 30, 0800 15, 0900 15"_s, u"E"_s, u"'',''"_s);
    record(u"0530 1, 0845 1, 0915 1"_s, u"E"_s, u"'','TSPRR1'"_s);
    const auto found = judged();
    EXPECT_EQ(found.unit + found.perUnit(), u"kWh/h"_s);
    // The first one may be from before the period and then has no limits, so it is left out.
    for (const auto &record : found.records.mid(1)) {
        EXPECT_EQ(std::pair(record.limits.Max, record.limits.Cost), std::pair(20.F, 0.25F));
        EXPECT_EQ(record.isRateKnown, record.Id_Prod.isEmpty());
        // A reading counts from the reading before it, not from an entry for pieces: 15 at 0900 is
        // for the hour since 0800. Counted from 0845 it would be 60.
        EXPECT_TRUE(!record.isRateKnown || record.ConsRate == 15);
    }
    // Also before the first reading of a shift.
    EXPECT_FALSE(
        modCons::LoadConsAndLimits({u"M1"_s, u"E"_s, stamp(u"0910"_s), stamp(u"0920"_s)}).isPerPiece);
}

TEST_F(ConsumptionLimitsTest, WhatIsExactlyAtItsLimitIsWithinIt) {
    relate(u"comd"_s, u"P1-E-20230101000000"_s, 0.04, 0.06, u"'',0,0"_s);
    QList<int> roles;
    for (const int pieces : {7, 28, 92, 1080, 9001}) {
        for (const double more : {0., 0.0001}) {
            const QString id = QString::number(pieces) + u'-' + QString::number(more);
            // Each record gets a later minute, 0700 to 0709, so the last one judged is the one
            // just written.
            const QString time = QString::number(700 + roles.size()).rightJustified(4, u'0');
            database().run(u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES ('%1','M1%2','P1',%3)"_s.arg(
                id, stamp(time), QString::number(pieces)));
            record(time + u' ' + QString::number(pieces * (0.06 + more)), u"E"_s, u"'','TSPR%1'"_s.arg(id));
            roles << modCons::ConsColorRole(judged().records.last());
            // 7 pieces may take 0.42, but 0.42 / 7 in floating point need not be exactly 0.06 and
            // still has to be green. At 0.0601 a piece it is red, so a tolerance must stay below
            // that difference.
            EXPECT_EQ(roles.last(), more == 0 ? modCommon::GREEN : modCommon::RED) << id.toStdString();
        }
    }
    EXPECT_EQ(roles.size(), 10);
}

// However long the period is.
TEST_F(ConsumptionLimitsTest, AListTakesAFixedNumberOfQuestions) {
    relate(u"comp"_s, u"M1-E-20230101000000"_s, 0, 10);
    relate(u"com1"_s, u"M1-SET-E-20230101000000"_s, 0, 20);
    const auto questions = [] {
        const auto count = [] {
            // The server counts the statements of this connection, SHOW included. That adds the
            // same to both measurements and does not disturb their comparison.
            return edb().query(u"SHOW SESSION STATUS LIKE 'Questions'"_s)->text(0, 1).toInt();
        };
        const int before = count();
        judged();
        return count() - before;
    };
    record(u"0630 5, 0700 5"_s, u"E"_s, u"'ANA','TSPRR1'"_s);
    const int few = questions();
    // These are 59 more records, each with a person and a link of its own, so a question per
    // record, person or link would raise the number.
    for (int minute = 701; minute < 760; ++minute)
        record(u"0%1 5"_s.arg(minute), u"E"_s, u"'P%1','TSPRR%1'"_s.arg(minute));
    EXPECT_EQ(questions(), few);
    EXPECT_LT(few, 20);
}

TEST_F(ConsumptionLimitsTest, WhatAllTypesCauseIsAddedUp) {
    const ConsumptionPeriod period{u"M1"_s, u"E"_s, stamp(u"0600"_s), stamp(u"1400"_s)};
    const auto drawn = [](const modCons::ConsGraph &graph) {
        QStringList values;
        for (const auto &value : graph.values)
            values << value.stamp.mid(8, 4) + u' ' + QString::number(value.value);
        return values.join(u", "_s) + u' ' + graph.unit;
    };
    relate(u"comp"_s, u"M1-E-20230101000000"_s, 10, 20);
    record(u"0500 99, 0700 10, 0800 10, 0900 20"_s);
    // The sum runs on from record to record, 10 * 0.5 and so on; the 99 from before the period is
    // not in it.
    EXPECT_EQ(drawn(modCons::LoadGrowth(modCons::Growth::CO2, period)), u"0700 5, 0800 10, 0900 20 kg"_s);

    relate(u"comp"_s, u"M1-W-20230101000000"_s, 10, 20);
    record(u"0800 8, 1000 4"_s, u"W"_s);
    database().run(u"INSERT INTO z9curr (Id,Equiv) VALUES ('EUR',1),('USD',0.5)"_s);
    ConsumptionPeriod all = period;
    all.type.clear();
    // W costs 8 * 0.25 USD, which is 1 EUR, by 0800. It is spread evenly from the start at 0600,
    // so 0.5 of it is added to the 2.5 of E at 0700. At 0900 half of its next 0.5 is due: 10 + 1 +
    // 0.25 is 11.25.
    const QString costs = u"0700 3, 0800 6, 0900 11.25, 1000 11.5 EUR"_s;
    EXPECT_EQ(drawn(modCons::LoadGrowth(modCons::Growth::Cost, all)), costs);

    // The rows before 0830 move to the history, copied before they are deleted. Their new Ids run
    // backwards, C1 becoming C98, so the sums only stay the same if records are ordered by time
    // and not by Id.
    database().run(u"INSERT INTO z9tsco_h SELECT * FROM z9tsco WHERE MachDate<'M1%1';"
                   "DELETE FROM z9tsco WHERE MachDate<'M1%1';"
                   "UPDATE z9tsco_h SET Id=CONCAT('C',99-SUBSTR(Id,2))"_s.arg(stamp(u"0830"_s)));
    all.withHistory = true;
    EXPECT_EQ(drawn(modCons::LoadGrowth(modCons::Growth::Cost, all)), costs);
}
