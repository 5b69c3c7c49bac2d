/*
 * Checks how formulas are computed from the current fields, which factor applies to a product, and
 * how counting fields hand out their next number. The calculation cases fill fields() and pass
 * variables, a formula and a cycle that the call may rewrite. The counting tests define fields,
 * store values and then reserve numbers one after another, so an expectation there depends on the
 * calls before it. A reserved number can be handed back and is then given out again.
 */
#include "data/fields/fieldCalculations.h"
#include "data/fields/fieldChanges.h"
#include "data/fields/fieldNumbers.h"
#include "platform/regional.h"
#include "tests/data/fields/FieldsTest.h"

using namespace Qt::StringLiterals;
using namespace modFields;

class CalculationsTest : public FieldsTest {
protected:
    // Fixes the decimal symbol so that results don't depend on regional settings. It outlives the
    // test object, so the destructor has to reset it.
    CalculationsTest() { localform::setDecimalSymbol(u"."_s); }
    ~CalculationsTest() override { localform::setDecimalSymbol({}); }

    // A null text leaves the field without a value, while an empty one gives it a single empty
    // value. Both count as 0 in a formula.
    static Field known(const QString &variable, const QString &text, const QString &calculation = {}) {
        Field field;
        field.Var = variable;
        field.Id_Calc = calculation;
        if (!text.isNull())
            field.ValueTexts = {text};
        return field;
    }
};

TEST_F(CalculationsTest, ComputesWithFields) {
    // A field whose Id_Calc names one of these is computed instead of read: A = 3 makes B 3 * 2 =
    // 6. This goes one level deep: OUTER on C takes the stored 1 of B and gives 1 + 1 = 2, not 7.
    database().run(u"INSERT INTO z9calc (Id,Vars,Alg) VALUES ('DOUBLE','A','\"A\"*2'),"
                   "('OUTER','B','\"B\"+1')"_s);
    struct {
        FieldSet set;
        const char *variables;
        const char *formula;
        float result;
        // Stays at the 8 handed in unless the listed variables settle it: CYCLET sets 4, and a
        // difference of 30 minutes sets 1 / 30. A difference of 0 leaves it alone.
        float cycleTime;
        bool bothKnown;
    } const cases[] = {
        {{known(u"A"_s, {}), known(u"b"_s, u"5"_s)}, "A,B", "\"A\"+\"B\"", 5, 8, false},
        {{known(u"A"_s, u""_s), known(u"CYCLET"_s, u""_s)}, "B,A", "5+2*\"A\"", 5, 8, false}, // emptied again
        {{known(u"A"_s, u"1,5"_s)}, "a", "\"a\"*2", 3, 8, false}, // the names of a list keep their letters
        {{known(u"A"_s, u"3"_s)}, "A,CYCLET", "\"A\"*\"CYCLET\"", 24, 8, false},
        {{known(u"CycleT"_s, u"4"_s), known(u"CYCLEQ"_s, u"2"_s)},
         "CYCLEQ,CYCLET",
         "\"CYCLEQ\"/\"CYCLET\"",
         0.5F,
         4,
         true},
        {{known(u"A"_s, u"1"_s), known(u"CYCLET"_s, u"4"_s)}, "A", "\"A\"", 1, 8, false}, // not looked at
        {{known(u"A"_s, u"3"_s), known(u"B"_s, u"1"_s, u"double"_s)}, "B", "\"B\"", 6, 8, false},
        {{known(u"A"_s, u"3"_s), known(u"B"_s, u"1"_s, u"DOUBLE"_s), known(u"C"_s, u"9"_s, u"OUTER"_s)},
         "C",
         "\"C\"",
         2,
         8,
         false},
        {{known(u"A"_s, u"1"_s, u"nowhere"_s)}, "A,NUMOPERS", "\"A\"+\"NUMOPERS\"", 2, 8, false},
        {{known(u"A"_s, u"0"_s)}, "A", "1/\"A\"", 0, 8, false},
        {{known(u"A"_s, u"20240501080000"_s)},
         "A,DATEASREF",
         "datediffmin(\"A\";\"DATEASREF\")",
         30,
         1 / 30.F,
         true},
        {{known(u"A"_s, u"20240501083000"_s)},
         "A,DATEASREF",
         "datediffmin(\"A\";\"DATEASREF\")",
         0,
         8,
         false},
    };
    for (const auto &c : cases) {
        fields() = c.set;
        FoundCycle cycle{.cycleTime = 8, .cycleQuantity = 1};
        EXPECT_FLOAT_EQ(CalculateFieldValues({.machine = u"M1"_s,
                                              .dateTime = u"20240501083000"_s,
                                              .variables = QString::fromLatin1(c.variables),
                                              .formula = QString::fromLatin1(c.formula),
                                              .referenceDate = u"20240501083000"_s},
                                             cycle),
                        c.result)
            << c.formula;
        EXPECT_FLOAT_EQ(cycle.cycleTime, c.cycleTime) << c.formula;
        EXPECT_EQ(cycle.bothKnown, c.bothKnown) << c.formula;
    }
}

TEST_F(CalculationsTest, FindsTheFactorOfAProduct) {
    database().run(u"INSERT INTO z9prod (Id,Equiv) VALUES ('P1',4),('P2',0)"_s);
    const QString standard = u"M1-0-P1-20240101000000"_s;
    // With false Equiv is ignored and the factor is 1; with true even the 0 of P2 comes through.
    EXPECT_EQ(GetEquivalenceFactor(u"M1"_s, u"P1"_s, {}, {}, false), 1);
    EXPECT_EQ(GetEquivalenceFactor(u"M1"_s, u"P2"_s, {}, {}, true), 0);
    EXPECT_EQ(GetEquivalenceFactor(u"M1"_s, u"P1"_s, standard, u"O1"_s, true), 4);
    define({.Id2 = u"P1"_s, .Var = u"FACTOR"_s, .FClass = 19});
    store(u"V1"_s, u"O1"_s, u"P1.FACTOR"_s, u"2"_s);
    // Equiv times the value recorded for the order: 4 * 2 = 8.
    EXPECT_EQ(GetEquivalenceFactor(u"M1"_s, u"P1"_s, standard, u"O1"_s, true), 8);
    EXPECT_EQ(ReadFactorFieldValue(u"P1"_s, {}, u"O1"_s, 0), 2);
    EXPECT_EQ(ReadFactorFieldValue(u"P1"_s, {}, u"O2"_s, 3), 3); // the order has none
    define({.Id2 = standard, .Var = u"FACTOR"_s, .FClass = 19});
    store(u"V2"_s, u"O1"_s, standard + u".FACTOR"_s, u"5"_s);
    // A field of the standard comes before that of the product, which holds 2 for the same order.
    EXPECT_EQ(ReadFactorFieldValue(u"P1"_s, standard, u"O1"_s, 1), 5);
}

TEST_F(CalculationsTest, CountsOn) {
    database().run(u"INSERT INTO z9comv (Id_Comb,Val) VALUES ('SMALL','\"N\"<1000')"_s);
    define({.Id2 = u"P1"_s, .Var = u"N"_s, .FType = 15, .Id_Comb = u"SMALL"_s});
    define({.Id2 = u"P1"_s, .Var = u"BATCH"_s, .Values = u"(LOT)000"_s, .FType = 15});
    define({.Id2 = u"P1"_s, .Var = u"END"_s, .Values = u"08(LOT)"_s, .FType = 15});
    const auto next = [](const QString &variable) { return GetNextAutoIncrementValue(variable).text; };
    EXPECT_EQ(next(u"N"_s), u"1"_s);
    int id = 0;
    for (const QString &text : {u"7"_s, u"10"_s, u"9"_s, u"12a"_s, u"5000"_s})
        store(QString::number(++id), u"O1"_s, u"P1.N"_s, text);
    // The highest number that counts is 10: it beats 9 because numbers are compared, not texts,
    // 12a is no number, and 5000 fails the condition of SMALL.
    EXPECT_EQ(next(u"N"_s), u"11"_s);
    EXPECT_EQ(next(u"N"_s), u"12"_s); // the counter remembers it
    const ReservedNumber unused = GetNextAutoIncrementValue(u"N"_s);
    ReturnAutoIncrementValue(unused);
    // 13 was handed back and is given out again. It is then returned once more, which is why the
    // counter stands at 12 in the last query.
    EXPECT_EQ(next(u"N"_s), unused.text);
    ReturnAutoIncrementValue(unused);
    EXPECT_EQ(next(u"nothing"_s), QString());

    fields() = {known(u"LOT"_s, u"A12"_s)};
    // The field in brackets supplies the text, the zeros the width of the number. In END the
    // number stands first and counting goes on from 08.
    EXPECT_EQ(next(u"BATCH"_s), u"A12001"_s);
    EXPECT_EQ(next(u"BATCH"_s), u"A12002"_s);
    EXPECT_EQ(next(u"BATCH"_s), u"A12003"_s);
    // The Id begins with the present time, which marks the row as recent. Counting goes on from
    // its 007 instead of the remembered 003.
    store(VarnekUtiCommon::GetNowStamp() + u"AAATERM1"_s, u"O1"_s, u"P1.BATCH"_s, u"A12007"_s);
    const ReservedNumber returned = GetNextAutoIncrementValue(u"BATCH"_s);
    EXPECT_EQ(returned.text, u"A12008"_s);
    ReturnAutoIncrementValue(returned);
    EXPECT_EQ(next(u"BATCH"_s), returned.text);
    EXPECT_EQ(next(u"END"_s), u"09A12"_s);
    EXPECT_EQ(next(u"END"_s), u"10A12"_s);
    // Each text beside the number has its own count: B starts at 001, and A12 later goes on from
    // the remembered 008.
    fields()[0].ValueTexts = {u"B"_s};
    EXPECT_EQ(next(u"BATCH"_s), u"B001"_s);
    database().run(u"DELETE FROM z9prfi WHERE Id2<>''"_s); // all is history
    fields()[0].ValueTexts = {u"A12"_s};
    EXPECT_EQ(next(u"BATCH"_s), u"A12009"_s);
    database().run(u"UPDATE z9prof SET `Values`='(LOT)5000' WHERE Id='P1.BATCH'"_s);
    fields()[0].ValueTexts = {u"C"_s};
    EXPECT_EQ(next(u"BATCH"_s), u"C5001"_s); // by the template as it is now
    EXPECT_EQ(database().run(u"SELECT Val FROM z9prfi WHERE Id2='' ORDER BY Val"_s),
              u"10A12\n12\nA12009\nB001\nC5001\n"_s);
    EXPECT_TRUE(messages.texts.isEmpty());
}

// Somebody corrects the number of an old record: nobody else gets that one.
TEST_F(CalculationsTest, CountsFromACorrectedNumber) {
    define({.Id2 = u"P1"_s, .Var = u"SERIAL"_s, .FType = 15});
    // The Id carries a stamp from long before the counter's last use, so looking only at recent
    // rows would miss the corrected 20.
    store(u"20240101080000AAAT1"_s, u"O1"_s, u"P1.SERIAL"_s, u"7"_s);
    const auto next = [] { return GetNextAutoIncrementValue(u"SERIAL"_s).text; };
    EXPECT_EQ(next(), u"8"_s);
    EXPECT_EQ(next(), u"9"_s);
    PrepareOwnerFields({.owner = u"P1"_s, .record = u"O1"_s});
    SetFieldValues(0, {u"20"_s});
    EXPECT_TRUE(SaveFieldValues(u"PrFi"_s, u"M1"_s, {}, u"O1"_s));
    EXPECT_EQ(next(), u"21"_s);
}
