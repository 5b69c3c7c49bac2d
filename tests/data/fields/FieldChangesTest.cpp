/*
 * Checks how entered field values reach the database and what stays untouched on the way. Most
 * tests go through the same steps: the fields of record O1 are loaded and pushed as the state
 * before the change, SetFieldValues() alters the current set, and SaveFieldValues() writes the
 * difference. The tests then compare the stored rows, the messages and what is left in the current
 * set. Others compare, copy, count or delete values, or save the results of a control.
 */
#include "data/fields/fieldChanges.h"
#include "tests/data/fields/FieldsTest.h"

using namespace Qt::StringLiterals;
using namespace modFields;
using testing::ElementsAre;

class FieldChangesTest : public FieldsTest {
protected:
    // Order fixes the positions the tests use: 0 is LOT, 1 is COLOR, 2 is TESTS. COLOR has no
    // stored value at first, so saving one has to insert a row.
    FieldChangesTest() {
        define({.Id2 = u"P1"_s, .Order = 1, .Var = u"LOT"_s});
        define({.Id2 = u"P1"_s, .Order = 2, .Var = u"COLOR"_s});
        define({.Id2 = u"P1"_s, .Order = 3, .Var = u"TESTS"_s, .FType = 12});
        store(u"V1"_s, u"O1"_s, u"P1.LOT"_s, u"A1"_s);
        store(u"V2"_s, u"O1"_s, u"P1.TESTS"_s, u"hard"_s);
        store(u"V3"_s, u"O1"_s, u"P1.TESTS"_s, u"soft"_s);
        open();
    }
    // Has to run before a test enters something, because the pushed set is what entries are told
    // apart from. Calling it again drops entries that were not saved.
    static void open() {
        PrepareOwnerFields({.owner = u"P1"_s, .record = u"O1"_s});
        PushFieldSet(&fields());
    }
    // The result has an empty Id if there is no such row, which is how a test can tell that a
    // value was deleted.
    static PrFi value(const QString &id) {
        PrFi found;
        record::loadById(id, found);
        return found;
    }
};

TEST_F(FieldChangesTest, SavesWhatWasChanged) {
    SetFieldValues(0, {u"Steel [S235]"_s});
    SetFieldValues(1, {u"blue"_s});
    SetFieldValues(2, {u"wet [5]"_s, u"soft"_s});
    // The second save finds nothing new and must not insert the values again.
    for (int again = 0; again < 2; ++again) {
        EXPECT_TRUE(SaveFieldValues(u"PrFi"_s, u"M2"_s, {}, u"O1"_s));
        EXPECT_THAT(stored(u"O1"_s), ElementsAre(u"P1.COLOR=blue"_s, u"P1.LOT=Steel [S235]"_s,
                                                 u"P1.TESTS=soft"_s, u"P1.TESTS=wet [5]"_s));
    }
    // V1 is still found under its Id, so the changed value was written into the existing row.
    // MachDate joins the machine and the time.
    EXPECT_EQ(value(u"V1"_s).MachDate, u"M220240301080000"_s); // on the new machine, at its time
    EXPECT_EQ(value(u"V1"_s).Id_Mod, u"ANN"_s);
    EXPECT_TRUE(messages.texts.isEmpty());
}

// A value that doesn't fit is refused alone, and no choice is lost with it.
TEST_F(FieldChangesTest, TellsWhatCouldNotBeSaved) {
    // 1100 characters are too long for the column. LOT keeps A1 and the call reports failure, yet
    // COLOR is saved by the same call.
    SetFieldValues(0, {QString(1100, u'x')});
    SetFieldValues(1, {u"blue"_s});
    EXPECT_FALSE(SaveFieldValues(u"PrFi"_s, u"M1"_s, {}, u"O1"_s));
    EXPECT_THAT(stored(u"O1"_s),
                ElementsAre(u"P1.COLOR=blue"_s, u"P1.LOT=A1"_s, u"P1.TESTS=hard"_s, u"P1.TESTS=soft"_s));
    EXPECT_THAT(messages.texts, ElementsAre(u"The change could not be saved. Update: Fields"_s));

    for (const bool replaceAll : {false, true}) {
        open();
        SetFieldValues(2, {u"wet"_s, QString(1100, u'x')}, replaceAll);
        EXPECT_FALSE(SaveFieldValues(u"PrFi"_s, u"M1"_s, {}, u"O1"_s));
        EXPECT_EQ(stored(u"O1"_s).size(), 4);
        // Both entered texts and the choice to replace all are still there after the failure, so
        // the next attempt can start from them.
        EXPECT_EQ(fields()[2].ValueTexts.size(), 2);
        EXPECT_EQ(fieldsState().ReplaceAllValues, replaceAll); // for another attempt
    }
    SetFieldValues(2, {u"wet"_s}, true);
    EXPECT_TRUE(SaveFieldValues(u"PrFi"_s, u"M1"_s, {}, u"O1"_s));
    EXPECT_TRUE(stored(u"O1"_s).contains(u"P1.TESTS=wet"_s));
}

TEST_F(FieldChangesTest, ReplacesAllValues) {
    // LOT gets two new rows and V1 is deleted. TESTS was not entered and keeps its values, so
    // replacing applies to the changed field only.
    SetFieldValues(0, {u"B1"_s, u"B2"_s}, true);
    EXPECT_TRUE(SaveFieldValues(u"PrFi"_s, u"M1"_s, {}, u"O1"_s));
    EXPECT_THAT(stored(u"O1"_s),
                ElementsAre(u"P1.LOT=B1"_s, u"P1.LOT=B2"_s, u"P1.TESTS=hard"_s, u"P1.TESTS=soft"_s));
    EXPECT_FALSE(fieldsState().ReplaceAllValues);
    EXPECT_TRUE(value(u"V1"_s).Id.isEmpty());
}

// The values of one record saved for another leave the first one's alone.
TEST_F(FieldChangesTest, SavesACopyForAnotherRecord) {
    for (const QString &copy : {u"O2"_s, u"O3"_s}) {
        // A1 equals what O1 holds, but for another record all three values have to be written, not
        // just the differences. The second round does the same with everything to be replaced.
        SetFieldValues(0, {u"A1"_s}, copy == u"O3");
        EXPECT_TRUE(SaveFieldValues(u"PrFi"_s, u"M1"_s, {}, copy));
        EXPECT_EQ(stored(copy), stored(u"O1"_s));
        EXPECT_EQ(stored(copy).size(), 3);
        open();
    }
}

TEST_F(FieldChangesTest, RefusesValuesWhoseDefinitionIsGone) {
    database().run(u"DELETE FROM z9prof WHERE Id='P1.COLOR'"_s);
    SetFieldValues(0, {u"A2"_s});
    SetFieldValues(1, {u"blue"_s});
    EXPECT_FALSE(SaveFieldValues(u"PrFi"_s, u"M1"_s, {}, u"O1"_s));
    EXPECT_THAT(stored(u"O1"_s), ElementsAre(u"P1.LOT=A2"_s, u"P1.TESTS=hard"_s, u"P1.TESTS=soft"_s));
    // The refused text stays in the field, so the entry isn't lost although it has no definition
    // to be stored under.
    EXPECT_EQ(fields()[1].firstValue(), u"blue"_s);
    EXPECT_EQ(messages.texts.size(), 1);
}

TEST_F(FieldChangesTest, MovesValuesToTheDefinitionsOfAnotherStandard) {
    const QString before = u"M1-0-P1-20240101000000"_s;
    const QString after = u"M2-0-P1-20240101000000"_s;
    define({.Id2 = before, .Order = 1, .Var = u"TOOL"_s, .Stock = 1});
    define({.Id2 = before, .Order = 2, .Var = u"FORCE"_s});
    define({.Id2 = after, .Var = u"TOOL"_s});
    store(u"V4"_s, u"O2"_s, before + u".TOOL"_s, u"T5"_s);
    store(u"V5"_s, u"O2"_s, before + u".FORCE"_s, u"80"_s);
    // The fields of the new standard are loaded and pushed first, then those of the old one become
    // current. The save matches the two by variable.
    PrepareOwnerFields({.owner2 = after, .record = u"O2"_s});
    PushFieldSet();
    PrepareOwnerFields({.owner2 = before, .record = u"O2"_s});
    EXPECT_TRUE(SaveFieldValues(u"PrFi"_s, u"M2"_s, after, u"O2"_s));

    PrepareOwnerFields({.owner2 = after, .record = u"O2"_s});
    // FORCE is not defined for the new standard, yet its value must not be lost in the move. The
    // assertion stops the test here, because the next line uses the position of FORCE.
    ASSERT_THAT(variables(), testing::UnorderedElementsAre(u"TOOL"_s, u"FORCE"_s));
    EXPECT_EQ(field(FindField(0, u"FORCE"_s)).firstValue(), u"80"_s);
    EXPECT_EQ(value(u"V4"_s).Id_Field, after + u".TOOL"_s);
}

// Two persons have the same record open: each writes only what he has entered.
TEST_F(FieldChangesTest, LeavesWhatOthersHaveCorrected) {
    // Changes the rows behind the opened fields. A save that wrote all loaded values would bring
    // back A1 and the deleted "soft".
    database().run(u"UPDATE z9prfi SET Val='A2' WHERE Id='V1';DELETE FROM z9prfi WHERE Id='V3'"_s);
    SetFieldValues(1, {u"blue"_s});
    EXPECT_THAT(texts(enteredAnswers()), ElementsAre(u"COLOR=blue"_s));
    EXPECT_TRUE(SaveFieldValues(u"PrFi"_s, u"M2"_s, {}, u"O1"_s));
    EXPECT_THAT(stored(u"O1"_s), ElementsAre(u"P1.COLOR=blue"_s, u"P1.LOT=A2"_s, u"P1.TESTS=hard"_s));
    EXPECT_EQ(value(u"V1"_s).MachDate, u"M220240301080000"_s); // all go along to the new machine
    EXPECT_TRUE(enteredAnswers().isEmpty());
}

// Whatever fields are current: those of an inspection may be.
TEST_F(FieldChangesTest, ComparesAnswersWithWhatIsStored) {
    ClearFieldSet();
    // The order of several values doesn't matter, and an empty answer equals a field without a
    // stored value.
    const FieldAnswers same{
        {{}, u"LOT"_s, {u"A1"_s}}, {{}, u"COLOR"_s, {{}}}, {{}, u"TESTS"_s, {u"soft"_s, u"hard"_s}}};
    EXPECT_FALSE(HaveWatchedValuesChanged(u"PrFi"_s, u"O1"_s, same, {}));
    FieldAnswers others = same;
    others[2].values = {u"hard"_s};
    EXPECT_TRUE(HaveWatchedValuesChanged(u"PrFi"_s, u"O1"_s, others, {}));
    // Only the variables in the list are watched, so the missing value of TESTS goes unnoticed. An
    // empty list watches them all.
    EXPECT_FALSE(HaveWatchedValuesChanged(u"PrFi"_s, u"O1"_s, others, u"LOT;COLOR"_s));
}

TEST_F(FieldChangesTest, KeepsDefinitionsWithRecordedValues) {
    database().run(u"INSERT INTO z9prfi_h (Id,Id2,Id_Field,Val) VALUES ('H1','O0','P1.COLOR','red')"_s);
    define({.Id2 = u"P1"_s, .Order = 4, .Var = u"NEVER"_s});
    // The count includes the history: "hard" and "soft" are current, "red" is in z9prfi_h. COLOR
    // therefore keeps its definition, and only NEVER can go.
    EXPECT_EQ(CountRecordedValues(u"ProF"_s, {u"P1.TESTS"_s, u"P1.COLOR"_s}), 3);
    EXPECT_TRUE(DeleteOwnerFieldDefs(u"P1"_s, u"Prod"_s));
    open();
    EXPECT_THAT(variables(), ElementsAre(u"LOT"_s, u"COLOR"_s, u"TESTS"_s));
}

TEST_F(FieldChangesTest, CarriesValuesFromOneRecordToAnother) {
    store(u"V6"_s, u"O2"_s, u"P1.LOT"_s, u"NEW-A1"_s); // the same, with something before it
    store(u"V7"_s, u"O2"_s, u"P1.TESTS"_s, u"wet"_s);
    EXPECT_TRUE(CopyFieldValuesFromOwner(u"O1"_s, u"O2"_s));
    // NEW-A1 already contains the A1 of O1 and is left as it is. TESTS takes over both texts, with
    // V7 still the one existing row of O2.
    EXPECT_THAT(fields()[0].ValueTexts, ElementsAre(u"NEW-A1"_s));
    EXPECT_THAT(fields()[2].ValueTexts, ElementsAre(u"hard"_s, u"soft"_s));
    EXPECT_THAT(fields()[2].ValueIds, ElementsAre(u"V7"_s));
    EXPECT_FALSE(CopyFieldValuesFromOwner(u"none"_s, u"O1"_s));
}

TEST_F(FieldChangesTest, DeletesTheValuesOfARecordOnly) {
    store(u"N1"_s, {}, u"P1.LOT"_s, u"7"_s); // the last number of a counter
    // Rows without a record hold the counters. An empty record must not match them, or numbers
    // would be given out twice.
    EXPECT_TRUE(DeleteOwnerFieldValues(u"PrFi"_s, {}));
    EXPECT_EQ(stored({}).size(), 1);
    EXPECT_TRUE(DeleteOwnerFieldValues(u"PrFi"_s, u"O1"_s));
    EXPECT_TRUE(stored(u"O1"_s).isEmpty());
}

TEST_F(FieldChangesTest, SavesTheResultsOfAControl) {
    ASSERT_TRUE(VarnekCom::SendChange(
        {}, ChangeRecord::insert(u"CAuF"_s).key(u"F1"_s).key(u"T1"_s).value(1).value(u"GAP"_s)));
    database().run(u"INSERT INTO z9ctrl (Id,MachDate) VALUES ('C1','M120240501100000')"_s);
    PrepareOwnerFields({.definitions = u"CAuF"_s,
                        .values = u"CtFi"_s,
                        .owner = u"T1"_s,
                        .record = u"C1"_s,
                        .kind = AllKinds});
    // The fields are not loaded again between the saves, so the second one has to find the row the
    // first inserted: 0.6 replaces 0.5.
    for (const QString &text : {u"0.5"_s, u"0.6"_s}) {
        SetFieldValues(0, {text});
        EXPECT_TRUE(SaveControlFieldValues(u"CtFi"_s));
    }
    const auto results = record::load<PrFi>({.table = u"CtFi"_s});
    ASSERT_EQ(results.size(), 1);
    EXPECT_EQ(results[0].Val, u"0.6"_s);
    // The save is given just the table, so machine and time come from the row of C1 in z9ctrl.
    EXPECT_EQ(results[0].MachDate, u"M120240501100000"_s);
}
