/*
 * Checks the set of fields that the whole program shares: how definitions and stored values get
 * into it, and which texts come out. A test writes definitions and values to the database, calls
 * PrepareOwnerFields, or LoadOwnerFieldDefs and then LoadFieldValues, and reads the result from
 * fields(). The definitions must be loaded first, because matching values are given to the fields
 * that are already there. As the set outlives a test, the fixture empties it at the start.
 */
#include "core/localstore/VarnecPDB.h"
#include "data/fields/fieldChecks.h"
#include "data/fields/fieldTexts.h"
#include "platform/clock.h"
#include "tests/data/fields/FieldsTest.h"

using namespace Qt::StringLiterals;
using namespace modFields;
using testing::ElementsAre;

TEST_F(FieldsTest, ReadsTheFieldsOfAnOrder) {
    define({.Id2 = u"P1"_s, .Order = 2, .Var = u"COLOR"_s, .Values = u"red"_s, .IO = 5});
    define({.Id2 = u"P1"_s, .Order = 1, .Var = u"LOT"_s, .FClass = Lot});
    define({.Id2 = u"P1"_s, .Order = 3, .Var = u"SPEED"_s, .IO = 2});
    define({.Id2 = u"p1"_s, .Var = u"OTHER"_s}); // another owner, although the database finds it too
    // P1.LOT has no default of its own and takes L-0 from the LOT of the machine.
    define({.Id2 = u"M1"_s, .Var = u"LOT"_s, .Values = u"L-0"_s, .FClass = Lot});
    define({.Id2 = u"M1"_s, .Var = u"COLOR"_s, .Values = u"blue"_s, .FClass = Lot});
    // V9 is of 08:00 and V1 of 09:00, so A1 comes before A2 although V1 is the smaller id.
    store(u"V9"_s, u"O1"_s, u"P1.LOT"_s, u"A1"_s);
    store(u"V1"_s, u"O1"_s, u"P1.LOT"_s, u"A2"_s, u"M120240301090000"_s); // later, whatever its id
    // Differs from O1 in case alone; if it were let in, LOT would have a third text.
    store(u"V2"_s, u"o1"_s, u"P1.LOT"_s, u"another order's"_s);

    const FieldsRequest order{.owner = u"P1"_s, .record = u"O1"_s, .machine = u"M1"_s};
    EXPECT_FALSE(PrepareOwnerFields(order));
    ASSERT_THAT(variables(), ElementsAre(u"LOT"_s, u"COLOR"_s));
    EXPECT_EQ(fields()[0].Values, u"L-0"_s);
    EXPECT_THAT(fields()[0].ValueTexts, ElementsAre(u"A1"_s, u"A2"_s));
    EXPECT_THAT(fields()[0].ValueIds, ElementsAre(u"V9"_s, u"V1"_s));
    EXPECT_TRUE(fields()[1].ValueTexts.isEmpty());
    EXPECT_EQ(fieldOwner().ValueOwnerId, u"O1"_s);

    LoadOwnerFieldDefs(u"ProF"_s, {}, u"P1"_s, AllKinds);
    EXPECT_EQ(fields().size(), 3);
    LoadOwnerFieldDefs(u"ProF"_s, u"nobody"_s, {}, AllKinds);
    EXPECT_FALSE(LoadFieldValues(u"ProF"_s, u"PrFi"_s, u"O1"_s, {.matching = true}));
    EXPECT_TRUE(fields().isEmpty());
    EXPECT_THROW(field(0), RunTimeError);
}

// A product and its standard may have a field of the same variable.
TEST_F(FieldsTest, GivesEachFieldItsOwnValue) {
    define({.Id2 = u"P1"_s, .Var = u"LOT"_s});
    define({.Id2 = u"M1-1-P1"_s, .Var = u"LOT"_s});
    // Both values have the same time, and the standard's has the smaller id. Going by the variable
    // alone would give s to the first LOT.
    store(u"1"_s, u"O1"_s, u"M1-1-P1.LOT"_s, u"s"_s);
    store(u"2"_s, u"O1"_s, u"P1.LOT"_s, u"p"_s);
    PrepareOwnerFields({.owner = u"P1"_s, .owner2 = u"M1-1-P1"_s, .record = u"O1"_s});
    EXPECT_EQ(GetFieldValuePairsText(), u"LOT;p;LOT;s;"_s);
}

// Every quantity asks for them. Others' changes are heard of, or not while the central station is away.
TEST_F(FieldsTest, KeepsDefinitionsUntilTheyChange) {
    define({.Id2 = u"P1"_s, .Var = u"LOT"_s, .Desc = u"old"_s});
    // Loads anew at each call, so the text tells whether the definitions came from memory or from
    // the database.
    const auto label = [] {
        LoadOwnerFieldDefs(u"ProF"_s, u"P1"_s, {}, AllKinds);
        return fields().value(0).Desc;
    };
    const auto changeElsewhere = [](const QString &text) {
        database().changeUnheard(u"UPDATE z9prof SET `Desc`='%1'"_s.arg(text));
    };
    clockwork::freezeAt(clockwork::localNow());
    program().link.connected = true;
    EXPECT_EQ(label(), u"old"_s);
    changeElsewhere(u"new"_s);
    EXPECT_EQ(label(), u"old"_s) << "no question without a need";
    const QString received = u"ProF\tUO\tDesc=new\tId=P1.LOT"_s;
    EXPECT_EQ(VarnecPDB::ApplyChange(received, false), VarnecPDB::Applied);
    EXPECT_EQ(label(), u"new"_s);
    {
        // The own change is seen at once. Nothing commits it, so the end of the block takes it
        // back, and what was loaded meanwhile must go as well.
        DbTransaction undone;
        EXPECT_TRUE(VarnekCom::SendChange(
            u"x"_s, ChangeRecord::update(u"ProF"_s).set(u"Desc"_s, u"own"_s).where(u"Id"_s, u"P1.LOT"_s)));
        EXPECT_EQ(label(), u"own"_s);
    }
    EXPECT_EQ(label(), u"new"_s);
    program().link.connected = false;
    EXPECT_EQ(label(), u"new"_s);
    // Nobody reports this change. The step of the clock alone makes the definitions be read again.
    changeElsewhere(u"old"_s);
    clockwork::step(1000);
    EXPECT_EQ(label(), u"old"_s);
    clockwork::unfreeze();
}

TEST_F(FieldsTest, TakesDefinitionsThatApply) {
    for (int kind = 0; kind <= 6; ++kind)
        define({.Id2 = u"P1"_s, .Order = qint16(kind), .Var = QString::number(kind), .IO = quint8(kind)});
    // Has the variable of P1's fifth field, so 4 would come twice if all owners' fields were
    // listed.
    define({.Id2 = u"P2"_s, .Var = u"4"_s, .FType = 16, .IO = 4});
    const std::pair<int, const char *> cases[] = {
        {OrderFields, "0456"}, {InputFields, "1345"}, {OutputFields, "2346"}, {3, "34"}, {6, "46"},
        {AllKinds, "0123456"}};
    for (const auto &[kind, expected] : cases) {
        LoadOwnerFieldDefs(u"ProF"_s, u"P1"_s, {}, kind);
        EXPECT_EQ(variables().join(QString()).toStdString(), expected);
        LoadAllFieldDefs(u"ProF"_s, kind, true); // each variable once
        EXPECT_EQ(variables().join(QString()).toStdString(), expected);
    }
}

TEST_F(FieldsTest, GivesValuesToTheFieldOfTheirVariable) {
    define({.Id2 = u"P1"_s, .Order = 1, .Var = u"A"_s, .Values = u"default"_s});
    define({.Id2 = u"P1"_s, .Order = 2, .Var = u"B"_s});
    define({.Id2 = u"S"_s, .Var = u"B"_s, .FType = 8}); // a link of another definition
    define({.Id2 = u"S"_s, .Var = u"C"_s});
    // P1 has no field C: with matching this value is dropped, without it a third field is added
    // for it.
    store(u"1"_s, u"O1"_s, u"S.C"_s, u"c"_s);
    store(u"2"_s, u"O1"_s, u"S.B"_s, u"b"_s);
    // fillDefaults puts the default in place of this empty text; without it the text stays empty.
    store(u"3"_s, u"O1"_s, u"P1.A"_s, {});

    LoadOwnerFieldDefs(u"ProF"_s, u"P1"_s, {}, OrderFields);
    EXPECT_TRUE(LoadFieldValues(u"ProF"_s, u"PrFi"_s, u"O1"_s, {.matching = true, .fillDefaults = true}));
    EXPECT_EQ(GetFieldValuePairsText(), u"A;default;B;b;"_s);
    LoadFieldValues(u"ProF"_s, u"PrFi"_s, u"O1"_s);
    EXPECT_EQ(GetFieldValuePairsText(), u"A;;B;b;C;c;"_s);
    // keep adds to what is there, so B has its b twice.
    LoadFieldValues(u"ProF"_s, u"PrFi"_s, u"O1"_s, {.keep = true});
    EXPECT_EQ(fields()[1].ValueTexts.size(), 2);

    LoadOwnerFieldDefs(u"ProF"_s, u"P1"_s, {}, OrderFields);
    // The loaded fields serve as a pattern for each record. O2 has no values but gets its fields
    // all the same, so index 1 is there.
    const auto sets = ReadFieldValuesOf({u"O1"_s, u"O2"_s}, fields(), u"ProF"_s, u"PrFi"_s);
    EXPECT_EQ(sets[u"O1"_s][1].firstValue(), u"b"_s);
    EXPECT_TRUE(sets[u"O2"_s][1].ValueTexts.isEmpty());
}

TEST_F(FieldsTest, KeepsSetsForLater) {
    fields() = {Field{{.Var = u"A"_s}}, Field{{.Var = u"B"_s, .FClass = Lot}}};
    // Case doesn't matter in the variable, but the class must fit: b is a Lot and not Generic.
    // Without a variable the class alone decides.
    EXPECT_EQ(FindField(Generic, u"a"_s), 0);
    EXPECT_EQ(FindField(Generic, u"b"_s), -1);
    EXPECT_EQ(FindField(Lot), 1);
    const char window = 0;
    PushFieldSet(&window);
    SetFieldValues(0, {u"1"_s}, true);
    PushFieldSet(&window); // in place of the first
    {
        // Brings back the fields, their owner, ReplaceAllValues and the saved sets at the end of
        // the block. Without the last, PopFieldSet below would find nothing.
        const KeepFieldSet keep;
        PrepareOwnerFields({.owner = u"P2"_s, .record = u"O2"_s});
        ClearFieldSetStack();
    }
    EXPECT_EQ(fields()[0].firstValue(), u"1"_s);
    EXPECT_TRUE(fieldOwner().ValueOwnerId.isEmpty());
    EXPECT_TRUE(fieldsState().ReplaceAllValues);
    ClearFieldSet();
    PopFieldSet();
    EXPECT_EQ(fields()[0].firstValue(), u"1"_s);
    PopFieldSet(); // nothing there any more
    EXPECT_EQ(fields().size(), 2);
}

// What was entered before the type was changed is no date of 1899, and not 0.
TEST_F(FieldsTest, ShowsTextsOfAnotherType) {
    constexpr int number = 0, date = 2;
    const auto shown = [](int type, const QString &stored) {
        return shownText(Field{{.FType = quint8(type), .MaxLength = 2}}, stored);
    };
    for (const QString &text : {u"steel"_s, u"1200 kg"_s, QString()}) {
        EXPECT_EQ(shown(date, text), text);
        EXPECT_EQ(shown(number, text), text);
    }
    EXPECT_EQ(shown(date, u"20240229000000"_s), u"29/02/2024"_s);
    // With MaxLength 2 the value is below half a hundredth, and no zeros are shown after the
    // point.
    EXPECT_EQ(shown(number, u"0.0049"_s), u"0"_s);
}

TEST_F(FieldsTest, DescribesTheSetToOthers) {
    const auto with = [](ProF definition, const QStringList &texts) {
        Field field{definition};
        field.ValueTexts = texts;
        return field;
    };
    fields() = {
        with({.Var = u"LOT"_s, .Desc = u"Lot"_s, .IO = 1, .FClass = Lot, .Stock = 1}, {u"L-1 [A]"_s}),
        with({.Var = u"materialuse"_s, .Desc = u"Use"_s}, {u"Consumed"_s}),
        with({.Var = u"COLOR"_s, .Desc = u"Colour"_s, .Values = u"red"_s, .FType = 7}, {u"blue"_s, u"red"_s}),
        with({.Var = u"SITE"_s, .FClass = Site}, {u" "_s}),
        with({.Var = u"HALL"_s, .FClass = Area}, {u"H1"_s}),
        with({.Var = u"CELL"_s, .FClass = ProcessCell}, {u"C1"_s}),
        with({.Var = u"FACTOR"_s, .FClass = NumericFactor, .Stock = 1}, {u"0"_s}),
        with({.Var = u"EMPTY"_s}, {})};
    // Each class goes its own way: of COLOR's two values the first counts, the blank SITE is left
    // out, and a factor of 0 comes out as 1.
    const FieldsByClass sorted = SplitFieldsByClass(fields());
    EXPECT_EQ(sorted.lot, u"L-1 [A]"_s);
    EXPECT_EQ(sorted.materialUse, u"Consumed"_s);
    EXPECT_EQ(sorted.generic, u"COLOR|blue"_s);
    EXPECT_EQ(sorted.locations, u"H1|Area"_s);
    EXPECT_EQ(sorted.equipment, u"C1|ProcessCell"_s);
    EXPECT_EQ(sorted.factor, 1);

    EXPECT_EQ(GetFieldDescsText(true), u"Lot\t"_s);
    EXPECT_EQ(GetFieldClassesText(true), u"4\t20"_s);
    EXPECT_EQ(GetFieldValuesByTypeText(false, 7), u"blue,red"_s);
    // Eight fields make seven tabs, since a field without values keeps its place.
    EXPECT_EQ(GetFieldValuesByTypeText(false).count(u'\t'), 7);
    const VarsAndValues inputs = GetFieldVarsAndFirstValues(3, true);
    EXPECT_THAT(inputs.variables, ElementsAre(u"LOT"_s));
    EXPECT_THAT(inputs.values, ElementsAre(u"L-1 [A]"_s));
    EXPECT_EQ(GetFieldClassName(18), u"ControlModule"_s);
    EXPECT_EQ(GetFieldClassName(19) + GetFieldClassName(20), QString());
}
