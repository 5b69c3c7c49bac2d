// How fast a machine should make a product.
#include "core/system/ProgramState.h"
#include "data/machine/modTargetCommon.h"
#include "platform/regional.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;
using namespace modTargetCommon;

class TargetRateTest : public DatabaseTest {
protected:
    TargetRateTest() {
        // The symbol is a setting of the whole process, so the destructor puts the empty one back
        // for the tests that follow.
        localform::setDecimalSymbol(u"."_s);
        program().person.Id = u"P"_s;
        // M1 makes one piece in 4 seconds by its own values, a rate of 0.25. This is what remains
        // when neither an order nor a standard applies.
        database().run(u"INSERT INTO z9pema (Id_Pers,Id_Mach) VALUES ('P','M1');"
                       "INSERT INTO z9mach (Id,CycleT,CycleQ) VALUES ('M1',4,1);"
                       "INSERT INTO z9tius (Id,TUType) VALUES ('PRO',0),('SET',0);"
                       "INSERT INTO z9prod (Id) VALUES ('P1'),('P2'),('P3')"_s);
    }
    ~TargetRateTest() override { localform::setDecimalSymbol({}); }
    // Every question is about M1 under PRO at 10:00 on 5 January 2024; the data of the tests are
    // placed around this moment.
    static RateQuestion ask(const QString &product, bool useSchedule = false) {
        return {.machine = u"M1"_s,
                .timeUsage = u"PRO"_s,
                .product = product,
                .dateTime = u"20240105100000"_s,
                .useSchedule = useSchedule};
    }
};

TEST_F(TargetRateTest, PrefersOrderThenStandardThenMachine) {
    // The standard gives 10 / 20 = 0.5 pieces a second, so 60 pieces in 120 seconds. A negative
    // time gives 0 and not a negative quantity.
    database().run(u"INSERT INTO z9mtp2 (Id,CycleT,CycleQ) VALUES ('M1-PRO-P1-20240101000000',20,10)"_s);
    EXPECT_EQ(GetTargetRate(ask(u"P1"_s)).rate, 0.5F);
    EXPECT_EQ(GetTargetRate(ask(u"P1"_s)).validUntil, QString());
    EXPECT_EQ(GetTargetQuantity(ask(u"P1"_s), 120), 60);
    EXPECT_EQ(GetTargetQuantity(ask(u"P1"_s), -120), 0);
    // P2 has no standard and gets the machine's 1 / 4. This holds without end, written as nines,
    // while for P1 an empty text means that no later version is known.
    EXPECT_EQ(GetTargetRate(ask(u"P2"_s)).rate, 0.25F);
    EXPECT_EQ(GetTargetRate(ask(u"P2"_s)).validUntil, u"99999999999999"_s);

    // An order that started at 08:00 with 3 pieces in 30 seconds. It counts only when useSchedule
    // is set, and then goes before the standard of P1.
    database().run(
        u"INSERT INTO z9sche (Id,MachDate,OrderId,Status,Started,CycleT,CycleQ) VALUES "
        "('O','M120240105080000','A-10',2,'20240105080000',30,3);"
        "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES ('H','O','M1',2,'20240105080000')"_s);
    const TargetRate byOrder = GetTargetRate(ask(u"P1"_s, true));
    EXPECT_FLOAT_EQ(byOrder.rate, 0.1F);
    EXPECT_EQ(byOrder.cycleTime, 30);
    // Zeros lie before every date, so an answer taken from an order is never valid for a later
    // moment.
    EXPECT_EQ(byOrder.validUntil, u"00000000000000"_s);
}

// The formula reads the fields of the production, as they were defined for the time usage in which it began.
TEST_F(TargetRateTest, CalculatesWithTheFieldsOfTheProduction) {
    // Production R began at 08:30, when SET was running, and PRO followed at 09:00. Its field
    // therefore belongs to the standard under SET, and that is the one expected although the
    // question names PRO. With SPEED at 90 the formula gives 90 / 60 = 1.5.
    database().run(
        u"INSERT INTO z9calc (Id,Vars,Alg) VALUES ('C','SPEED,CYCLET,CYCLEQ','\"SPEED\"/60');"
        "INSERT INTO z9mtp2 (Id,CycleT,CycleQ,Id_Calc) VALUES ('M1-PRO-P3-20240101000000',20,10,'C'),"
        "('M1-SET-P3-20240101000000',20,10,'C');"
        "INSERT INTO z9tstu (Id,MachDate,Id_TU,EndTime) VALUES "
        "('1','M120240105080000','SET','20240105090000'),"
        "('2','M120240105090000','PRO','');"
        "INSERT INTO z9tspr (Id,MachDate,Id_Prod) VALUES ('R','M120240105083000','P3');"
        "INSERT INTO z9prof (Id,Id2,Var) VALUES ('F','M1-SET-P3-20240101000000','SPEED');"
        "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('V','R','F','90')"_s);
    const TargetRate target = GetTargetRate(ask(u"P3"_s));
    EXPECT_EQ(target.standard, u"M1-SET-P3-20240101000000"_s);
    EXPECT_EQ(target.rate, 1.5F);
    EXPECT_EQ(target.validUntil, u"00000000000000"_s);

    // The machine's calculation of quantities.
    database().run(u"UPDATE z9calc SET Vars='Pieces',Alg='\"Pieces\"'"_s);
    // A formula over Pieces gives no rate, so that of the standard remains, 10 / 20.
    EXPECT_EQ(GetTargetRate(ask(u"P3"_s)).rate, 0.5F);
}

TEST_F(TargetRateTest, CountsWhatOverlapsThePeriod) {
    // The period is 90 minutes long, 5400 seconds or at most 1350 pieces. A time usage from 08:00
    // to 09:00 shares 30 minutes with it, so 1800 / 4 = 450. One without an end counts up to the
    // end of the period, from 09:00 on 900, and one that starts after it counts nothing.
    const TargetPeriod period = {
        .machine = u"M1"_s, .product = u"P1"_s, .start = u"20240105083000"_s, .end = u"20240105100000"_s};
    const struct {
        const char *start;
        const char *end;
        double pieces; // one in four seconds
    } cases[] = {
        {"20240105080000", "20240105090000", 450}, {"20240105080000", "20240105110000", 1350},
        {"20240105080000", "20240105081500", 0},   {"20240105090000", "", 900},
        {"20240105090000", "20240105093000", 450}, {"20240105110000", "", 0},
    };
    for (const auto &c : cases) {
        // The target is added to what the variable holds, so each case needs a fresh zero.
        double total = 0;
        AddTimeUsageTarget(period, u"PRO"_s, QLatin1StringView(c.start), QLatin1StringView(c.end), total);
        EXPECT_EQ(total, c.pieces) << c.start << c.end;
    }
}
