/*
 * Checks how a new record gets its field values. AskFields goes through the fields of the owner in
 * their order, finds a proposal for each from what was typed, copied, inherited or defined, and
 * calls keypad where the field's rule asks for it; InsertFieldValues or ReplaceFieldValues then
 * stores the answers. The fixture's keypad plays the operator and notes each question in asked and
 * prompts. These lists grow from call to call, so asked must be cleared before a second round is
 * compared.
 */
#include "data/fields/newFieldValues.h"
#include "core/localstore/VarnecPDB.h"
#include "data/fields/fieldTexts.h"
#include "platform/clock.h"
#include "tests/data/fields/FieldsTest.h"

using namespace Qt::StringLiterals;
using namespace modFieldsGen;
using modFields::fields;
using testing::ElementsAre;

// The operator answers with the proposal and "!", or leaves when there are no more answers.
class NewFieldValuesTest : public FieldsTest {
protected:
    NewFieldValuesTest() {
        ResetGenericFields();
        keypad = [this](const FieldQuestion &question) -> std::optional<QStringList> {
            asked << question.variable + u':' + question.proposal;
            prompts << question.prompt;
            // The question is noted before it is refused: with answersLeft at 1, the second one is
            // in asked but has no answer.
            if (answersLeft-- <= 0)
                return std::nullopt;
            // The ! tells in the results what the operator has answered and what was taken over
            // unasked.
            return QStringList(question.proposal + u'!');
        };
        request.owner = u"P1"_s;
        request.record = u"NEW"_s;
        request.machDate = u"M120240501080000"_s;
    }
    ~NewFieldValuesTest() override {
        // The keypad belongs to the whole program and holds this, so it must go before the fixture
        // does. The clock runs again even after a test that ended early.
        keypad = {};
        clockwork::unfreeze();
    }

    NewValuesRequest request;
    EnteredValues entered;
    QStringList asked;
    QStringList prompts;
    int answersLeft = 100;
};

// Mandat is the rule: without it a field is asked for when nothing can be proposed, with 1 or 3
// even when there is a proposal, with 2 not at all. Locked goes before Mandat.
TEST_F(NewFieldValuesTest, AsksWhereTheRuleOfTheFieldSaysSo) {
    database().run(u"INSERT INTO z9prod (Id,Desc_en) VALUES ('P1','Housing')"_s);
    define({.Id2 = u"P1"_s, .Order = 1, .Var = u"EMPTY"_s, .Desc = u"Note"_s, .FType = 4});
    define({.Id2 = u"P1"_s, .Order = 2, .Var = u"KNOWN"_s, .Values = u"Steel [S235]"_s, .FType = 4});
    define({.Id2 = u"P1"_s, .Order = 3, .Var = u"MUST"_s, .Values = u"m"_s, .FType = 4, .Mandat = 1});
    define({.Id2 = u"P1"_s, .Order = 4, .Var = u"NO"_s, .FType = 4, .Mandat = 2});
    define({.Id2 = u"P1"_s, .Order = 5, .Var = u"ORDER"_s, .FType = 4, .Mandat = 3});
    define({.Id2 = u"P1"_s, .Order = 6, .Var = u"IP"_s, .FType = 5}); // of no type that anybody is asked for
    define({.Id2 = u"P1"_s,
            .Order = 7,
            .Var = u"LOCKED"_s,
            .Values = u"l"_s,
            .FType = 4,
            .Mandat = 1,
            .Locked = 1});
    EXPECT_TRUE(AskFields(request, entered));
    EXPECT_THAT(asked, ElementsAre(u"EMPTY:"_s, u"MUST:m"_s, u"ORDER:"_s));
    EXPECT_EQ(prompts[0], u"Product: P1 - Housing\r\nNote: "_s);
    EXPECT_THAT(texts(entered), ElementsAre(u"EMPTY=!"_s, u"KNOWN=Steel [S235]"_s, u"MUST=m!"_s, u"NO="_s,
                                            u"ORDER=!"_s, u"IP="_s, u"LOCKED=l"_s));
    // Three answers are handed over, but each of the seven fields gets a row; NO, ORDER and IP
    // have no default and are stored empty.
    EXPECT_TRUE(InsertFieldValues(request, entered.first(3)));
    EXPECT_EQ(stored(u"NEW"_s).size(), 7);
    EXPECT_TRUE(stored(u"NEW"_s).contains(u"P1.LOCKED=l"_s)); // the default of a field without an answer

    asked.clear();
    // EMPTY uses up the answer, KNOWN needs none and MUST is refused, which makes two entries from
    // one answer.
    answersLeft = 1;
    request.skipsOrderFields = true;
    request.subject = u"Order A-10"_s;
    EXPECT_FALSE(AskFields(request, entered));
    EXPECT_THAT(asked, ElementsAre(u"EMPTY:"_s, u"MUST:m"_s));
    EXPECT_EQ(prompts.last(), u"Order A-10 - P1 - Housing\r\n: "_s);
    EXPECT_EQ(entered.size(), 2); // what was answered before
}

// The administrator adds a field and makes another one anew while the operator answers.
TEST_F(NewFieldValuesTest, AnAnswerKnowsItsField) {
    define({.Id2 = u"P1"_s, .Order = 1, .Var = u"LOT"_s, .FType = 4});
    define({.Id2 = u"P1"_s, .Order = 2, .Var = u"NOTE"_s, .FType = 4});
    EXPECT_TRUE(AskFields(request, entered));
    entered[0].values = {u"L7"_s};
    entered[1].values = {u"wet"_s};
    // Order 0 puts it before LOT: if answers went by position, L7 would land in DRYER.
    define({.Id2 = u"P1"_s, .Order = 0, .Var = u"DRYER"_s, .Values = u"D1"_s, .FType = 4});
    // The id P1.NOTE is gone, so wet finds its field through the variable NOTE, which stays.
    database().run(u"UPDATE z9prof SET Id='P1.NOTE2' WHERE Id='P1.NOTE'"_s);
    // Plain SQL goes past the program, which could still use the definitions it has kept.
    VarnecPDB::ForgetAllLookups();
    EXPECT_TRUE(InsertFieldValues(request, entered));
    EXPECT_THAT(stored(u"NEW"_s), ElementsAre(u"P1.DRYER=D1"_s, u"P1.LOT=L7"_s, u"P1.NOTE2=wet"_s));
}

TEST_F(NewFieldValuesTest, FormerValuesStayWhenANewOneIsRefused) {
    define({.Id2 = u"P1"_s, .Order = 1, .Var = u"LOT"_s, .FType = 4});
    define({.Id2 = u"P1"_s, .Order = 2, .Var = u"NOTE"_s, .FType = 4});
    store(u"V1"_s, u"NEW"_s, u"P1.LOT"_s, u"L7"_s);
    const FieldAnswer lot{u"P1.LOT"_s, u"LOT"_s, {u"L8"_s}};
    // LOT alone would be fine; the 1100 characters of NOTE are refused. Neither call may leave L8
    // behind, and ReplaceFieldValues must not have removed L7.
    const EnteredValues tooLong{lot, {u"P1.NOTE"_s, u"NOTE"_s, {QString(1100, u'x')}}};
    EXPECT_FALSE(InsertFieldValues(request, tooLong));
    EXPECT_FALSE(ReplaceFieldValues(request, tooLong));
    EXPECT_THAT(stored(u"NEW"_s), ElementsAre(u"P1.LOT=L7"_s));
    EXPECT_TRUE(ReplaceFieldValues(request, {lot, {u"P1.NOTE"_s, u"NOTE"_s, {u"wet"_s}}}));
    EXPECT_THAT(stored(u"NEW"_s), ElementsAre(u"P1.LOT=L8"_s, u"P1.NOTE=wet"_s));
}

// Whoever has planned the order wasn't asked for its lot; an operator who has left it empty was.
TEST_F(NewFieldValuesTest, TheLotOfAnOrderIsAskedForWhenItBegins) {
    define({.Id2 = u"P1"_s, .Order = 1, .Var = u"LOT"_s, .FType = 4, .FClass = modFields::Lot});
    define({.Id2 = u"P1"_s, .Order = 2, .Var = u"NOTE"_s, .FType = 4});
    store(u"V1"_s, u"OLD"_s, u"P1.LOT"_s, {});
    store(u"V2"_s, u"OLD"_s, u"P1.NOTE"_s, {});
    request.previousRecord = u"OLD"_s;
    // Values that are empty in OLD are taken over as they are, so nothing is asked.
    request.inherits = request.force = true;
    EXPECT_TRUE(AskFields(request, entered));
    EXPECT_THAT(asked, ElementsAre());
    // Changes this for the class Lot alone: LOT is asked for, NOTE stays empty.
    request.beginsOrder = true;
    EXPECT_TRUE(AskFields(request, entered));
    EXPECT_THAT(texts(entered), ElementsAre(u"LOT=!"_s, u"NOTE="_s));
    database().run(u"UPDATE z9prfi SET Val='L7' WHERE Id='V1'"_s);
    EXPECT_TRUE(AskFields(request, entered));
    EXPECT_THAT(texts(entered), ElementsAre(u"LOT=L7"_s, u"NOTE="_s));
}

TEST_F(NewFieldValuesTest, InheritsFromTheRecordBefore) {
    // Mandat 1 asks although OLD has L7, which becomes the proposal; SHIFT has no such rule and
    // takes late without a question.
    define({.Id2 = u"P1"_s, .Order = 1, .Var = u"LOT"_s, .FType = 4, .Mandat = 1, .Inherits = 1});
    define({.Id2 = u"P1"_s, .Order = 2, .Var = u"SHIFT"_s, .FType = 4});
    store(u"V1"_s, u"OLD"_s, u"P1.LOT"_s, u"L7"_s);
    store(u"V2"_s, u"OLD"_s, u"P1.SHIFT"_s, u"late"_s);
    request.previousRecord = u"OLD"_s;
    request.inherits = true;
    EXPECT_TRUE(AskFields(request, entered));
    EXPECT_THAT(asked, ElementsAre(u"LOT:L7"_s));
    EXPECT_THAT(texts(entered), ElementsAre(u"LOT=L7!"_s, u"SHIFT=late"_s));
    asked.clear();
    request.isConfirmed = true;
    EXPECT_TRUE(AskFields(request, entered));
    EXPECT_TRUE(asked.isEmpty());
    EXPECT_EQ(entered[0].values, QStringList{u"L7"_s});
    // What can't be read is no proposal.
    request.inherits = false;
    // OLD is read even without inherits. As its table is away, AskFields fails instead of asking
    // as if OLD had no values.
    database().run(u"RENAME TABLE z9prfi TO away"_s);
    EXPECT_FALSE(AskFields(request, entered));
    database().run(u"RENAME TABLE away TO z9prfi"_s);
}

TEST_F(NewFieldValuesTest, WhatWasTypedComesFirst) {
    // Four sources speak for LOT: L8 typed, L9 copied, L7 in OLD and the default -. What was typed
    // wins.
    define({.Id2 = u"P1"_s, .Order = 1, .Var = u"LOT"_s, .Values = u"-"_s, .FType = 4, .Mandat = 1});
    // Mandat 2 isn't asked for, yet what was typed still counts instead of the 3 from OLD, with
    // all its decimals.
    define({.Id2 = u"P1"_s, .Order = 2, .Var = u"MOISTURE"_s, .FType = 4, .Mandat = 2});
    define({.Id2 = u"P1"_s, .Order = 3, .Var = u"SHIFT"_s, .FType = 4});
    define({.Id2 = u"P1"_s, .Order = 4, .Var = u"SERIAL"_s, .Values = u"N"_s, .FType = 15, .Mandat = 1});
    int value = 0;
    for (const auto &[field, text] : {std::pair{u"P1.LOT"_s, u"L7"_s},
                                      {u"P1.SHIFT"_s, u"late"_s},
                                      {u"P1.MOISTURE"_s, u"3"_s},
                                      {u"P1.SERIAL"_s, u"5"_s}})
        store(u'V' + QString::number(++value), u"OLD"_s, field, text);
    request.previousRecord = u"OLD"_s;
    request.inherits = true;
    // SERIAL gets no new number, so the 9 that was typed is proposed and even 9! is accepted.
    request.nextNumbers = false;
    request.typed = {{u"P1.LOT"_s, u"LOT"_s, {u"L8"_s}},
                     {u"P1.MOISTURE"_s, u"MOISTURE"_s, {u"0.0004"_s}},
                     {u"P1.SERIAL"_s, u"SERIAL"_s, {u"9"_s}}};
    request.copied = {{u"P1.LOT"_s, u"LOT"_s, {u"L9"_s}}};
    EXPECT_TRUE(AskFields(request, entered));
    EXPECT_THAT(asked, ElementsAre(u"LOT:L8"_s, u"SERIAL:9"_s));
    EXPECT_THAT(texts(entered),
                ElementsAre(u"LOT=L8!"_s, u"MOISTURE=0.0004"_s, u"SHIFT=late"_s, u"SERIAL=9!"_s));
}

// The machine's own records have only the template.
TEST_F(NewFieldValuesTest, ARequiredCounterWithoutNumberIsAskedForOne) {
    define({.Id2 = u"P1"_s, .Order = 1, .Var = u"MUST"_s, .Values = u"(LOT)000"_s, .FType = 15, .Mandat = 1});
    define({.Id2 = u"P1"_s, .Order = 2, .Var = u"MAY"_s, .Values = u"(LOT)000"_s, .FType = 15, .Mandat = 3});
    store(u"V1"_s, u"OLD"_s, u"P1.MUST"_s, u"(LOT)000"_s);
    store(u"V2"_s, u"OLD"_s, u"P1.MAY"_s, u"(LOT)000"_s);
    request.previousRecord = u"OLD"_s;
    request.inherits = true;
    // Leaves the template without a number. That is no value for MUST, which is asked for with
    // nothing proposed, while MAY proposes the template itself.
    request.nextNumbers = false;
    EXPECT_TRUE(AskFields(request, entered));
    EXPECT_THAT(asked, ElementsAre(u"MUST:"_s, u"MAY:(LOT)000"_s));
}

// Who is asked without the other record is asked with it, too, unless many are copied.
TEST_F(NewFieldValuesTest, WhatIsCopiedTakesThePlaceOfDefaults) {
    define({.Id2 = u"P1"_s, .Order = 1, .Var = u"CUSTOMER"_s, .FType = 4});
    define({.Id2 = u"P1"_s, .Order = 2, .Var = u"COLOUR"_s, .Values = u"black"_s, .FType = 4});
    define({.Id2 = u"P1"_s, .Order = 3, .Var = u"PACK"_s, .Values = u"box"_s, .FType = 4, .Mandat = 1});
    define({.Id2 = u"P1"_s, .Order = 4, .Var = u"NOTE"_s, .FType = 4});
    // These answers name no definition, so they find their fields by the variable.
    request.copied = {
        {{}, u"CUSTOMER"_s, {u"Smith"_s}}, {{}, u"COLOUR"_s, {u"red"_s}}, {{}, u"PACK"_s, {u"bag"_s}}};
    EXPECT_TRUE(AskFields(request, entered));
    // CUSTOMER has no default and would be asked for anyway, so Smith is just proposed; COLOUR has
    // black, so red takes its place without a question.
    EXPECT_THAT(asked, ElementsAre(u"CUSTOMER:Smith"_s, u"PACK:bag"_s, u"NOTE:"_s));
    EXPECT_THAT(texts(entered),
                ElementsAre(u"CUSTOMER=Smith!"_s, u"COLOUR=red"_s, u"PACK=bag!"_s, u"NOTE=!"_s));
    asked.clear();
    // Now a copied value is enough, even for PACK with Mandat 1. NOTE was not copied and is still
    // asked for.
    request.isConfirmed = true;
    EXPECT_TRUE(AskFields(request, entered));
    EXPECT_THAT(asked, ElementsAre(u"NOTE:"_s));
    EXPECT_THAT(texts(entered),
                ElementsAre(u"CUSTOMER=Smith"_s, u"COLOUR=red"_s, u"PACK=bag"_s, u"NOTE=!"_s));
    asked.clear();
    request.copied[1].values.clear(); // the other one has none
    // An answer without values is an answer too: NOTE stays empty unasked, while COLOUR falls back
    // to black.
    request.copied << FieldAnswer{{}, u"NOTE"_s, {}};
    EXPECT_TRUE(AskFields(request, entered));
    EXPECT_TRUE(asked.isEmpty());
    EXPECT_THAT(texts(entered),
                ElementsAre(u"CUSTOMER=Smith"_s, u"COLOUR=black"_s, u"PACK=bag"_s, u"NOTE="_s));
}

// All choices go on to the next record, and what an answer rules out is asked for again.
TEST_F(NewFieldValuesTest, InheritsChoicesAsFarAsTheyAreAllowed) {
    define({.Id2 = u"P1"_s, .Order = 1, .Var = u"COLOR"_s, .FType = 4, .Mandat = 1, .Inherits = 1});
    define({.Id2 = u"P1"_s, .Order = 2, .Var = u"TESTS"_s, .FType = 12});
    define({.Id2 = u"P1"_s, .Order = 3, .Var = u"SHADE"_s, .FType = 7});
    // The parent value is red! because the keypad adds the mark to red. It allows dark alone, so
    // light from OLD is dropped and SHADE is asked for with nothing proposed.
    database().run(
        u"INSERT INTO z9fifp (Var_Parent,Val_Parent,Var,Val) VALUES ('COLOR','red!','SHADE','dark')"_s);
    VarnecPDB::ForgetAllLookups();
    store(u"V1"_s, u"OLD"_s, u"P1.COLOR"_s, u"red"_s);
    store(u"V2"_s, u"OLD"_s, u"P1.TESTS"_s, u"hard"_s);
    store(u"V3"_s, u"OLD"_s, u"P1.TESTS"_s, u"wet"_s);
    store(u"V4"_s, u"OLD"_s, u"P1.SHADE"_s, u"light"_s);
    request.previousRecord = u"OLD"_s;
    request.inherits = true;
    EXPECT_TRUE(AskFields(request, entered));
    EXPECT_THAT(asked, ElementsAre(u"COLOR:red"_s, u"SHADE:"_s));
    EXPECT_THAT(texts(entered), ElementsAre(u"COLOR=red!"_s, u"TESTS=hard;wet"_s, u"SHADE=!"_s));
}

TEST_F(NewFieldValuesTest, ProposesDatesAndNumbers) {
    clockwork::freezeAt(QDateTime({2024, 5, 1}, {8, 30, 15}, Qt::UTC));
    const std::pair<int, const char *> cases[] = {{18, "01/05/2024"},
                                                  {19, "08:30"},
                                                  {20, "08:30:15"},
                                                  {21, "01/05/2024 08:30"},
                                                  {22, "01/05/2024 08:30:15"}};
    for (const auto &[type, proposal] : cases)
        define({.Id2 = u"P1"_s, .Order = qint16(type), .Var = QString::number(type), .FType = quint8(type)});
    define({.Id2 = u"P1"_s, .Order = 30, .Var = u"SERIAL"_s, .Values = u"N"_s, .FType = 15, .Mandat = 1});
    EXPECT_TRUE(AskFields(request, entered));
    // Stops before SERIAL, which isn't in cases. Cutting at the first colon keeps the one in
    // 08:30.
    for (qsizetype i = 0; i < asked.size() - 1; ++i)
        EXPECT_EQ(asked[i].section(u':', 1).toStdString(), cases[i].second);
    EXPECT_EQ(asked.last(), u"SERIAL:1"_s);

    // Gives back the proposal unchanged, so that entered shows how each type is stored: dates in
    // 14 digits, with zeros for a time or seconds that weren't shown, times as they stand.
    keypad = [](const FieldQuestion &question) { return std::optional(QStringList(question.proposal)); };
    EXPECT_TRUE(AskFields(request, entered));
    EXPECT_THAT(texts(entered),
                ElementsAre(u"18=20240501000000"_s, u"19=08:30"_s, u"20=08:30:15"_s, u"21=20240501083000"_s,
                            u"22=20240501083015"_s,
                            u"SERIAL=1"_s)); // the answer "1!" was not its number: it went back
}

TEST_F(NewFieldValuesTest, AsksAtTheEndOfAProduction) {
    bool cancelled = true;
    QList<FinishAnswer> answers;
    EXPECT_TRUE(
        AskFieldsOnFinish(u"M1"_s, {}, u"20240501090000"_s, answers, cancelled)); // nothing was produced
    EXPECT_FALSE(cancelled);
    define({.Id2 = u"P1"_s, .Order = 1, .Var = u"SCALE"_s, .FType = 4, .Mandat = 4, .IO = 1});
    define(
        {.Id2 = u"P1"_s, .Order = 2, .Var = u"TARE"_s, .Values = u"2"_s, .FType = 4, .Mandat = 4, .IO = 4});
    // R1 has P1 in I1 and P2 in I2. P2 has no definitions, so the two answers come from P1.
    database().run(u"INSERT INTO z9prod (Id) VALUES ('P1'),('P2');"
                   "INSERT INTO z9tspr (Id,MachDate,Id_Prod) VALUES ('R1','M120240501080000','P1');"
                   "INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod) VALUES "
                   "('I1','M120240501080000','R1',1,'P1'),('I2','M120240501080000','R1',2,'P2')"_s);
    fields() = {Field{{.Var = u"SHOWN"_s}}};
    EXPECT_TRUE(AskFieldsOnFinish(u"M1"_s, u"P1"_s, u"20240501090000"_s, answers, cancelled));
    ASSERT_EQ(answers.size(), 2);
    EXPECT_EQ(answers[1].record + answers[1].field + answers[1].values.join(u','), u"I1P1.TARE2!"_s);
    EXPECT_THAT(variables(), ElementsAre(u"SHOWN"_s)); // the window's set is as before
    // SCALE gets the one answer and TARE is refused; false together with cancelled tells that the
    // operator has left.
    answersLeft = 1;
    EXPECT_FALSE(AskFieldsOnFinish(u"M1"_s, {}, u"20240501090000"_s, answers, cancelled));
    EXPECT_TRUE(cancelled);
}

TEST_F(NewFieldValuesTest, CopiesDefinitionsThatAreMissing) {
    define({.Id2 = u"P1"_s, .Order = 1, .Var = u"A"_s, .Stock = 1});
    define({.Id2 = u"P1"_s, .Order = 2, .Var = u"B"_s, .Stock = 1});
    // P2 keeps its own A with Stock 0, although P1 has 1 there; B is missing and comes with P1's
    // Stock 1.
    define({.Id2 = u"P2"_s, .Var = u"A"_s});
    modFields::LoadOwnerFieldDefs(u"ProF"_s, u"P1"_s, {}, modFields::AllKinds);
    modFields::PushFieldSet();
    EXPECT_TRUE(CopyMissingFieldDefs(u"P2"_s, u"M1"_s));
    EXPECT_EQ(fields()[0].Id2, u"P1"_s);
    EXPECT_EQ(database().run(u"SELECT Var,Stock FROM z9prof WHERE Id2='P2' ORDER BY Var"_s).trimmed(),
              u"A\t0\nB\t1"_s);
}

// The last one names no calculation: only the add-on of the plant could tell.
TEST_F(NewFieldValuesTest, ACalculationProposesWhatFollowsFromTheValuesBefore) {
    // The names in quotes stand for the values of the fields before: 0.0007 less 0.0003 must be
    // proposed as 0.0004, without an exponent or a rest from the subtraction.
    database().run(u"INSERT INTO z9calc (Id,Vars,Alg) VALUES ('NET','GROSS,TARE','\"GROSS\"-\"TARE\"')"_s);
    define({.Id2 = u"P1"_s, .Order = 1, .Var = u"GROSS"_s, .Values = u"0.0007"_s, .FType = 0});
    define({.Id2 = u"P1"_s, .Order = 2, .Var = u"TARE"_s, .Values = u"0.0003"_s, .FType = 0});
    define({.Id2 = u"P1"_s,
            .Order = 3,
            .Var = u"NET"_s,
            .FType = 0,
            .Mandat = 1,
            .Id_Calc = u"NET"_s,
            .Calculated = 1});
    EXPECT_TRUE(AskFields(request, entered));
    EXPECT_THAT(asked, ElementsAre(u"NET:0.0004"_s));
    EXPECT_TRUE(messages.texts.isEmpty());
    database().run(u"UPDATE z9calc SET Alg='\"GROSS\"/0'"_s);
    asked.clear();
    EXPECT_TRUE(AskFields(request, entered));
    EXPECT_THAT(asked, ElementsAre(u"NET:"_s)) << "0 would be a result";
    // Calculated without Id_Calc leads to the add-on. None is found here, which is told once, and
    // the asking goes on.
    database().run(u"UPDATE z9prof SET Id_Calc='' WHERE Var='NET'"_s);
    EXPECT_TRUE(AskFields(request, entered));
    EXPECT_EQ(messages.texts.size(), 1);
}

TEST_F(NewFieldValuesTest, AKeptResultFollowsNewAnswers) {
    database().run(u"INSERT INTO z9calc (Id,Vars,Alg) VALUES ('NET','GROSS,TARE','\"GROSS\"-\"TARE\"')"_s);
    define({.Id2 = u"P1"_s, .Order = 1, .Var = u"GROSS"_s, .Mandat = 1, .Inherits = 1});
    define({.Id2 = u"P1"_s, .Order = 2, .Var = u"TARE"_s, .Inherits = 1});
    define(
        {.Id2 = u"P1"_s, .Order = 3, .Var = u"NET"_s, .Id_Calc = u"NET"_s, .Calculated = 1, .Inherits = 1});
    store(u"V1"_s, u"OLD"_s, u"P1.GROSS"_s, u"7"_s);
    store(u"V2"_s, u"OLD"_s, u"P1.TARE"_s, u"3"_s);
    store(u"V3"_s, u"OLD"_s, u"P1.NET"_s, u"4.5"_s); // somebody has corrected it
    request.previousRecord = u"OLD"_s;
    request.inherits = true;
    // GROSS goes from 7 to 10, so the 4.5 from OLD no longer fits and NET is worked out anew as 10
    // - 3 = 7.
    keypad = [](const FieldQuestion &) { return QStringList(u"10"_s); };
    EXPECT_TRUE(AskFields(request, entered));
    EXPECT_THAT(texts(entered), ElementsAre(u"GROSS=10"_s, u"TARE=3"_s, u"NET=7"_s));
    // What was typed goes before the calculation: 6 stays, not 7.
    request.typed = {{.variable = u"NET"_s, .values = {u"6"_s}}};
    EXPECT_TRUE(AskFields(request, entered));
    EXPECT_THAT(texts(entered), ElementsAre(u"GROSS=10"_s, u"TARE=3"_s, u"NET=6"_s));
    request.typed.clear();
    // Nothing is asked and GROSS stays 7, so the corrected 4.5 is kept and not made 7 - 3 = 4.
    request.isConfirmed = true;
    EXPECT_TRUE(AskFields(request, entered));
    EXPECT_THAT(texts(entered), ElementsAre(u"GROSS=7"_s, u"TARE=3"_s, u"NET=4.5"_s));
}
