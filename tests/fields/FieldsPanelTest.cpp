// One field at a time, as the operator sees and fills it.
#include "fields/FieldsPanel.h"
#include "app/frmEnterNumber.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/Window.h"
#include "data/fields/fieldChanges.h"
#include "tests/data/fields/FieldsTest.h"
#include "tests/support/ui/Hand.h"

#include <QTest>
#include <QTimer>

using namespace Qt::StringLiterals;
using namespace modFields;
using testing::ElementsAre;

namespace {

// Drives a fields panel in a small window the way an operator would and checks what the box shows,
// what the field set holds and what reaches the database. The fixture's show() defines the fields,
// prepares them for a record and refreshes the panel; the tests then type, press, pick and
// validate. What is typed stays in the box until the panel validates it or pages on, then goes
// into fields(), and SaveFieldValues writes it to z9prfi. The field set is shared by the windows,
// so its current owner matters whenever a record or window changes.
class SampleWindow : public Window {
public:
    // The panel needs 116 in height when the arrows lie below the box, otherwise 68. The list is a
    // layer of its own over the column, so it can open without moving the other controls.
    explicit SampleWindow(int arrows) : Window(u"frmSample"_s) {
        using namespace layout;
        build(layers({column({space(), fieldsPanel(panel, arrows).height(arrows == ArrowsBelow ? 116 : 68)}),
                      at(0, 0, 304, 264, fieldsList(panel))}),
              {352, 400});
    }
    // Initialised before the constructor's body runs, which is why build() can already lay it out.
    FieldsPanel panel{this};
};

} // namespace

class FieldsPanelTest : public FieldsTest {
protected:
    // The choices and conditions go into z9comv before the window loads, so nothing can read the
    // lists while they are still missing.
    FieldsPanelTest() {
        database().run(u"INSERT INTO z9comv (Id_Comb,Val) VALUES ('COLORS','red'),('COLORS','blue'),"
                       "('COLORS','green'),('RANGE','\"FORCE\">0'),('RANGE','\"FORCE\"=-5')"_s);
        window.load();
        window.showModeless();
    }
    // Defines the fields for owner P1 and shows them for record O1. A second call in the same test
    // adds to the earlier definitions instead of replacing them.
    void show(const QList<ProF> &definitions) {
        // Takes a copy, since owner and order are filled in here and the caller's list is const.
        for (ProF definition : definitions) {
            definition.Id2 = u"P1"_s;
            definition.Order = ++m_order;
            define(definition);
        }
        // The order counts: the set is prepared from the definitions, pushed, and bound to the
        // panel before the refresh shows it.
        PrepareOwnerFields({.owner = u"P1"_s, .record = u"O1"_s});
        PushFieldSet();
        window.panel.BindFieldsPanel();
        window.panel.RefreshFieldsPanel(u"M1"_s);
    }
    template <typename T = ui::Widget>
    T &control(const QString &name) const {
        return hand::control<T>(window, name);
    }
    QString label(const QString &name) const { return control<ui::Label>(name).caption(); }
    ui::TextBox &box() const { return control<ui::TextBox>(u"txtF"_s); }
    ui::ListBox &list() const { return control<ui::ListBox>(u"lstF"_s); }
    void press(const QString &name) const { emit control<TarskButton>(name).clicked(); }
    // Clicks the middle of a row, counted from 0 at the top: with rows 20 high, row 2 is hit at y
    // = 50. This holds while the list isn't scrolled.
    void pick(int row) const { hand::click(list(), {20, row * list().rowHeight() + list().rowHeight() / 2}); }

    SampleWindow window{ArrowsBeside};

private:
    // Goes on counting over several calls of show(), so fields added later come after the earlier
    // ones.
    qint16 m_order = 0;
};

// Walks over a text, a number and a date to show that paging takes over what was typed, and that a
// refused value holds the operator at its field.
TEST_F(FieldsPanelTest, PagesThroughTheFieldsAndKeepsWhatWasTyped) {
    show({{.Var = u"LOT"_s, .Desc = u"Lot number"_s, .FType = 4, .Mandat = 1, .MaxLength = 20},
          {.Var = u"WEIGHT"_s, .Desc = u"Weight"_s, .Values = u"1.23456"_s, .FType = 0, .MaxLength = 2},
          {.Var = u"DUE"_s, .Desc = u"Due"_s, .FType = 2}});
    EXPECT_EQ(label(u"lblFDesc"_s) + label(u"lblV"_s), u"Lot number:(1/3)"_s);
    EXPECT_FALSE(control(u"cmdLeft"_s).visible());
    hand::type(box(), u"A1"_s);
    press(u"cmdRight"_s);
    EXPECT_EQ(box().text(), QString()); // nobody has weighed anything yet
    // The click opens the keypad for the number; after it closes, the box holds the default that
    // it didn't show before.
    hand::click(box());
    the<frmEnterNumber>().close();
    // MaxLength 2 limits the decimals on display: 1.23456 is shown as 1.23, yet the full number is
    // stored at the end.
    EXPECT_EQ(box().text(), u"1.23"_s);
    press(u"cmdRight"_s);
    EXPECT_FALSE(control(u"cmdRight"_s).visible());
    hand::type(box(), u"32/1/2024"_s);
    press(u"cmdLeft"_s); // refused: the text stays, and so does the field
    EXPECT_EQ(box().text() + label(u"lblV"_s), u"32/1/2024(3/3)"_s);
    EXPECT_THAT(messages.texts, ElementsAre(u"This is not a valid value. Expected: Date"_s));
    box().setText(u"31/1/2024"_s);
    // ValidateFieldValue answers true when it refuses the value, so false is the good outcome here
    // and in the other tests.
    EXPECT_FALSE(window.panel.ValidateFieldValue());
    EXPECT_FALSE(window.panel.HasEmptyMandatoryField());
    EXPECT_TRUE(SaveFieldValues(u"PrFi"_s, u"M1"_s, {}, u"O1"_s));
    // The date comes back as year, month, day and time: 31/1/2024 turns into 20240131000000.
    EXPECT_THAT(stored(u"O1"_s),
                ElementsAre(u"P1.DUE=20240131000000"_s, u"P1.LOT=A1"_s, u"P1.WEIGHT=1.23456"_s));
}

TEST_F(FieldsPanelTest, TakesChoicesFromTheList) {
    show({{.Var = u"COLOR"_s, .FType = 7, .Mandat = 2, .Id_Comb = u"COLORS"_s},
          {.Var = u"SEVERAL"_s, .FType = 12, .Id_Comb = u"COLORS"_s}});
    QStringList taken; // as windows do that store each value at once
    // Collects the first field's values whenever the panel is left with an accepted value that
    // really changed.
    const auto leaving = QObject::connect(&window.panel, &FieldsPanel::left, &window, [&] {
        bool wasModified = false;
        if (!window.panel.ValidateFieldValue(&wasModified) && wasModified)
            taken << fields()[0].ValueTexts;
    });
    // Focus events only come in an active window, and the left signal depends on them.
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window)); // else nothing is left
    hand::click(box());
    ASSERT_TRUE(list().visible());
    // COLORS has three values, and a field with a single choice gets an empty row before them, so
    // row 2 is green.
    EXPECT_EQ(list().listCount(), 4); // one is empty
    pick(2);
    EXPECT_FALSE(list().visible());
    EXPECT_EQ(box().text(), u"green"_s);
    // A single entry means that the pick was reported once and that nothing before it counted as a
    // change.
    EXPECT_THAT(taken, ElementsAre(u"green"_s));
    EXPECT_EQ(window.activeControl(), &box());
    // The handler looks at field 0, while the steps below change field 1.
    QObject::disconnect(leaving);
    press(u"cmdRight"_s);
    hand::click(box());
    // This list has no empty row: row 2 is red and row 0 is blue. The text follows the order of
    // the list, not that of the picks, so it reads blue;red.
    pick(2);
    pick(0);
    // With several choices a pick leaves the list open, unlike the single choice above, which
    // closes it at once.
    EXPECT_TRUE(list().visible());
    hand::click(box()); // ends the choice
    EXPECT_FALSE(list().visible());
    EXPECT_EQ(box().text(), u"blue;red"_s);
    EXPECT_THAT(fields()[0].ValueTexts, ElementsAre(u"green"_s));
    EXPECT_THAT(fields()[1].ValueTexts, ElementsAre(u"blue"_s, u"red"_s));
    hand::click(box());
    // Picking a chosen row again takes it out, so rows 0 and 2 undo blue and red.
    pick(0);
    pick(2); // nothing is left
    EXPECT_FALSE(window.panel.ValidateFieldValue());
    EXPECT_TRUE(fields()[1].ValueTexts.isEmpty());
    pick(1);
    control(u"cmdLeft"_s).setFocus(); // a press anywhere else ends it, too
    EXPECT_FALSE(list().visible());
    EXPECT_EQ(box().text(), u"green"_s);
}

// Lists change, and what was recorded stays.
TEST_F(FieldsPanelTest, KeepsWhatAListNoLongerHolds) {
    // The two values differ only within the brackets, so the whole text has to be stored to tell
    // them apart.
    database().run(
        u"INSERT INTO z9comv (Id_Comb,Val) VALUES ('RAL','grey [RAL 7001]'),('RAL','grey [RAL 7035]')"_s);
    // Stored before show(), so the panel meets pink, which neither list offers, as a recorded
    // value.
    store(u"1"_s, u"O1"_s, u"P1.COLOR"_s, u"pink"_s);
    store(u"2"_s, u"O1"_s, u"P1.SEVERAL"_s, u"pink"_s);
    store(u"3"_s, u"O1"_s, u"P1.SEVERAL"_s, u"red"_s);
    show({{.Var = u"COLOR"_s, .FType = 7, .Mandat = 2, .Id_Comb = u"RAL"_s},
          {.Var = u"SEVERAL"_s, .FType = 12, .Id_Comb = u"COLORS"_s}});
    // Opens the list and closes it without a pick; validating afterwards must neither refuse the
    // old value nor change it.
    const auto openAndClose = [&] {
        hand::click(box());
        hand::click(box());
        EXPECT_FALSE(window.panel.ValidateFieldValue());
    };
    openAndClose();
    EXPECT_EQ(box().text(), u"pink"_s);
    press(u"cmdRight"_s);
    openAndClose();
    // Nothing counts as entered so far, although both lists were opened and both values validated.
    EXPECT_TRUE(enteredAnswers().isEmpty());
    hand::click(box());
    pick(0);
    hand::click(box());
    // Adding blue keeps pink, although no row stands for it.
    EXPECT_THAT(fields()[1].ValueTexts, ElementsAre(u"pink"_s, u"blue"_s, u"red"_s));
    press(u"cmdLeft"_s);
    hand::click(box());
    // Row 0 is the empty one, so row 2 is grey [RAL 7035]. Choosing it replaces pink, since this
    // field holds one value.
    pick(2);
    EXPECT_FALSE(window.panel.ValidateFieldValue());
    EXPECT_TRUE(SaveFieldValues(u"PrFi"_s, u"M1"_s, {}, u"O1"_s));
    EXPECT_THAT(stored(u"O1"_s), ElementsAre(u"P1.COLOR=grey [RAL 7035]"_s, u"P1.SEVERAL=blue"_s,
                                             u"P1.SEVERAL=pink"_s, u"P1.SEVERAL=red"_s));
}

// What couldn't be read isn't empty: nobody can go on without it, and the next press has it.
TEST_F(FieldsPanelTest, WaitsForFieldsThatCouldNotBeRead) {
    // The first round takes away the recorded values, the second the definitions. Each round has a
    // record named after its table, so the rounds don't share values.
    for (const QString &table : {u"z9prfi"_s, u"z9prof"_s}) {
        const QString record = table;
        store(table, record, u"P1.LOT"_s, u"A1"_s);
        database().run(u"RENAME TABLE %1 TO away"_s.arg(table));
        // The definitions outlive the first round; a second show() would add them once more.
        if (table == u"z9prfi")
            show({{.Var = u"LOT"_s, .FType = 4, .Mandat = 1}, {.Var = u"BORE"_s, .FType = 4, .Mandat = 1}});
        // Drops the remembered lookups, so the preparation below has to go to the database, where
        // the table is gone.
        VarnecPDB::ForgetAllLookups();
        PrepareOwnerFields({.owner = u"P1"_s, .record = record});
        PushFieldSet();
        window.panel.RefreshFieldsPanel(u"M1"_s);
        // The refresh may have told of the failure already; only the answer to the next press is
        // to be counted.
        messages.texts.clear();
        EXPECT_TRUE(window.panel.HasEmptyMandatoryField());
        EXPECT_THAT(messages.texts, ElementsAre(VarnekLan::GetMessageText(u"DatabaseAway"_s)));
        // Saving must fail as well, or a record could be written from fields that were never read.
        EXPECT_FALSE(SaveFieldValues(u"PrFi"_s, u"M1"_s, {}, record));
        database().run(u"RENAME TABLE away TO %1"_s.arg(table));
        // Still true, but for another reason: the table is back, LOT has its A1, and the panel
        // moves to the empty BORE, field 2 of 2.
        EXPECT_TRUE(window.panel.HasEmptyMandatoryField());
        EXPECT_EQ(label(u"lblV"_s), u"(2/2)"_s);
        hand::type(box(), u"7"_s);
        EXPECT_FALSE(window.panel.ValidateFieldValue() || window.panel.HasEmptyMandatoryField());
        // Reading again after the failure must not leave fields missing or doubled in the set.
        EXPECT_EQ(pushedFieldSet()->size(), 2);
        EXPECT_TRUE(SaveFieldValues(u"PrFi"_s, u"M1"_s, {}, record));
        EXPECT_THAT(stored(record), ElementsAre(u"P1.BORE=7"_s, u"P1.LOT=A1"_s));
    }
}

TEST_F(FieldsPanelTest, RefusesNumbersOutOfRange) {
    show({{.Var = u"FORCE"_s, .FType = 1, .Id_Comb = u"RANGE"_s}, {.Var = u"NOTE"_s, .FType = 4}});
    // The conditions of RANGE are joined by OR: 0 is neither above 0 nor equal to -5, and 7 meets
    // the first. 12a is no number, and an empty text passes because the field isn't mandatory.
    const std::pair<QString, bool> cases[] = {{u"0"_s, true}, {u"12a"_s, true}, {u"7"_s, false}, {{}, false}};
    for (const auto &[text, isRefused] : cases) {
        box().setText(text);
        EXPECT_EQ(window.panel.ValidateFieldValue(), isRefused) << text.toStdString();
    }
    EXPECT_EQ(messages.texts.value(0),
              u"The number is outside the allowed range. Allowed: [\"FORCE\"=-5] OR [\"FORCE\">0]"_s);
    press(u"cmdRight"_s);
    box().setText(u"a|b"_s);
    EXPECT_TRUE(window.panel.ValidateFieldValue());
    EXPECT_EQ(messages.texts.last(), u"Please check this entry: . These characters are not allowed: ~ # |"_s);

    // The message takes the focus from the box, whose window looks at the value then.
    const ScopedValue messageBox(
        VarnekLan::messageBox,
        VarnekLan::MessageBox([this, tell = VarnekLan::messageBox](const QString &text, int style) {
            const int answer = tell(text, style);
            // Validates again for the first message only; without this condition a panel that
            // reports again each time would recurse without end.
            if (messages.texts.size() == 1)
                window.panel.ValidateFieldValue();
            return answer;
        }));
    messages.texts.clear();
    EXPECT_TRUE(window.panel.ValidateFieldValue());
    // The inner validation must stay silent, or the operator would get the same message twice.
    EXPECT_EQ(messages.texts.size(), 1);
}

// Covers three sources of a lock: the definition of a field, the whole panel, and a search, which
// lifts them.
TEST_F(FieldsPanelTest, ObeysLocks) {
    show({{.Var = u"LOCKED"_s, .Values = u"1"_s, .FType = 4, .Mandat = 1, .Locked = 1},
          {.Var = u"FREE"_s, .Desc = u"Free"_s, .FType = 4, .Mandat = 1}});
    EXPECT_TRUE(box().locked());
    press(u"cmdRight"_s);
    EXPECT_FALSE(box().locked());
    press(u"cmdLeft"_s);
    // LOCKED is mandatory too but has its default, so the search for gaps passes over it and stops
    // at FREE.
    EXPECT_TRUE(window.panel.HasEmptyMandatoryField()); // shows it
    EXPECT_EQ(label(u"lblV"_s), u"(2/2)"_s);
    EXPECT_THAT(messages.texts,
                ElementsAre(u"Please check this entry: Free. This field must not be empty."_s));
    window.panel.SetFieldsPanelEnabled(false, true);
    EXPECT_TRUE(box().locked());
    // Paging away and back refreshes the box; FREE has no lock of its own, so the one found
    // afterwards comes from the panel.
    press(u"cmdLeft"_s);
    press(u"cmdRight"_s);
    EXPECT_TRUE(box().locked());
    window.panel.BindFieldsPanel();
    // For a search the box takes text even at LOCKED, the field whose definition forbids it.
    window.panel.RefreshFieldsPanel(u"M1"_s, true); // a search
    press(u"cmdLeft"_s);
    EXPECT_FALSE(box().locked());
}

// Looking at a default records nothing, and 0 is a value.
TEST_F(FieldsPanelTest, TakesWhatSomebodyEnters) {
    show({{.Var = u"DUE"_s, .Values = u"A"_s, .FType = 4},
          {.Var = u"REST"_s, .FType = 0, .Mandat = 1},
          {.Var = u"OVEN"_s, .Values = u"O1"_s, .FType = 4, .Mandat = 1},
          {.Var = u"SERIAL"_s, .Values = u"(OVEN)000"_s, .FType = 15}});
    // Leaves DUE with its default A only looked at, which is why DUE is missing among the stored
    // values below.
    press(u"cmdRight"_s);
    hand::type(box(), u"0"_s);
    EXPECT_FALSE(window.panel.ValidateFieldValue());
    // OVEN's default hasn't been accepted yet, so the first call stops there and shows O1. The
    // second call finds it seen and lets it pass.
    EXPECT_TRUE(window.panel.HasEmptyMandatoryField()); // who accepts again takes the default
    EXPECT_EQ(label(u"lblV"_s) + box().text(), u"(3/4)O1"_s);
    EXPECT_FALSE(window.panel.HasEmptyMandatoryField());
    press(u"cmdRight"_s);
    // The pattern (OVEN)000 puts OVEN's value before a number of three digits: O1 and 1 give
    // O1001.
    press(u"cmdAutoincrement"_s);
    EXPECT_FALSE(window.panel.ValidateFieldValue()); // its own number, with letters before it
    EXPECT_TRUE(SaveFieldValues(u"PrFi"_s, u"M1"_s, {}, u"O1"_s));
    EXPECT_THAT(stored(u"O1"_s), ElementsAre(u"P1.OVEN=O1"_s, u"P1.REST=0"_s, u"P1.SERIAL=O1001"_s));
}

TEST_F(FieldsPanelTest, AsksAgainForWhatIsNoLongerAllowed) {
    // While COLOR is red, each of the three other fields has one permitted value, and none matches
    // what is stored below: light, cold and 2.
    database().run(
        u"INSERT INTO z9fifp (Var_Parent,Val_Parent,Var,Val) VALUES "
        "('COLOR','red','SHADE','dark'),('COLOR','red','TONE','warm'),('COLOR','red','FIXED','1')"_s);
    VarnecPDB::ForgetAllLookups();
    store(u"V1"_s, u"O1"_s, u"P1.COLOR"_s, u"blue"_s);
    store(u"V2"_s, u"O1"_s, u"P1.SHADE"_s, u"light"_s);
    store(u"V3"_s, u"O1"_s, u"P1.TONE"_s, u"cold"_s);
    store(u"V4"_s, u"O1"_s, u"P1.FIXED"_s, u"2"_s);
    show({{.Var = u"COLOR"_s, .Desc = u"Colour"_s, .FType = 4},
          {.Var = u"FIXED"_s, .FType = 4, .Locked = 1}, // nobody could enter it again
          {.Var = u"SHADE"_s, .Desc = u"Shade"_s, .FType = 4},
          {.Var = u"TONE"_s, .Desc = u"Tone"_s, .FType = 4}});
    box().setText(u"red"_s);
    // Red itself is fine; true means here that values depending on it were dropped and the panel
    // has moved to the first of them, SHADE.
    EXPECT_TRUE(window.panel.ValidateFieldValue());
    EXPECT_EQ(label(u"lblFDesc"_s) + box().text(), u"Shade:"_s);
    EXPECT_THAT(
        messages.texts,
        ElementsAre(u"\"light\" is no longer possible for the field \"Shade\". Please enter it again."_s,
                    u"\"cold\" is no longer possible for the field \"Tone\". Please enter it again."_s));
    // Both checks in one: FIXED keeps its 2, as it is locked, and TONE has been emptied.
    EXPECT_EQ(fields()[1].firstValue() + fields()[3].firstValue(), u"2"_s);
    // The emptied SHADE isn't mandatory, so the operator may go on without a new value.
    EXPECT_FALSE(window.panel.ValidateFieldValue());
}

// What was typed for one record never reaches another.
TEST_F(FieldsPanelTest, ForgetsTheTextOfAnotherRecord) {
    show({{.Var = u"LOT"_s, .FType = 4}});
    // Left unvalidated on purpose, so the text exists only in the box when the record changes.
    hand::type(box(), u"A1"_s);
    PrepareOwnerFields({.owner = u"P1"_s, .record = u"O2"_s});
    window.panel.RefreshFieldsPanel(u"M1"_s);
    EXPECT_EQ(box().text(), QString());
    EXPECT_EQ(fields()[0].firstValue(), QString());
    // An owner without definitions leaves nothing to show, so the panel and its box disappear.
    PrepareOwnerFields({.owner = u"none"_s});
    window.panel.RefreshFieldsPanel(u"M1"_s);
    EXPECT_FALSE(window.panel.IsFieldsPanelVisible());
    EXPECT_FALSE(box().visible());
}

// A window that was opened over another one works on its own record.
TEST_F(FieldsPanelTest, GoesOnWhenItsWindowComesBack) {
    show({{.Var = u"LOT"_s, .FType = 4}});
    hand::type(box(), u"A1"_s);
    {
        // Binds the shared field set to record O2 while the first window still has unvalidated
        // text for O1.
        SampleWindow other(ArrowsBehind);
        other.load();
        other.panel.BindFieldsPanel();
        PrepareOwnerFields({.owner = u"P1"_s, .record = u"O2"_s});
        other.panel.RefreshFieldsPanel(u"M1"_s);
        other.showModeless();
        EXPECT_EQ(fieldOwner().ValueOwnerId, u"O2"_s);
        // Stands for the operator's return to the first window, whose panel must then bring back
        // its own record before anything is validated.
        emit window.activated();
    }
    EXPECT_EQ(fieldOwner().ValueOwnerId, u"O1"_s);
    // The text survived in the box and now goes into O1's fields, not into those of O2.
    EXPECT_FALSE(window.panel.ValidateFieldValue());
    EXPECT_EQ(fields()[0].firstValue(), u"A1"_s);
}

TEST_F(FieldsPanelTest, OffersNoDefaultsForASearch) {
    // Defined directly instead of through show(), because a search loads the definitions without
    // any record.
    define({.Id2 = u"P1"_s, .Var = u"LOT"_s, .Values = u"L-0"_s, .FType = 4});
    LoadAllFieldDefs(u"ProF"_s, AllKinds, false);
    window.panel.PrepareEmptyFieldValues(u"M1"_s);
    EXPECT_EQ(box().text(), QString());
}

// Its last number stands beside the definitions of the counter.
TEST_F(FieldsPanelTest, SearchesForTheWholeNumberOfACounter) {
    define({.Id2 = u"P1"_s,
            .Var = u"SERIAL"_s,
            .Desc = u"Serial"_s,
            .Values = u"(LOT)000"_s,
            .FType = 15,
            .MaxLength = 3});
    // Draws a number first, so the counter's last number exists when the definitions are loaded;
    // the caption below shows that it isn't taken for a field.
    EXPECT_EQ(GetNextAutoIncrementValue(u"SERIAL"_s).text, u"1"_s);
    LoadAllFieldDefs(u"ProF"_s, OrderFields, false);
    window.panel.PrepareEmptyFieldValues(u"M1"_s);
    EXPECT_EQ(control<ui::Label>(u"lblFDesc"_s).caption(), u"Serial:"_s);
    EXPECT_FALSE(control(u"cmdAutoincrement"_s).visible());
    // A search needs the complete text, here A12 followed by 001. Its six characters pass although
    // MaxLength is 3, which concerns the counted part.
    hand::type(box(), u"A12001"_s);
    EXPECT_FALSE(window.panel.ValidateFieldValue());
    EXPECT_EQ(fields()[0].firstValue(), u"A12001"_s);
}

// The lock keeps the operator from typing, yet the button may still fill the box.
TEST_F(FieldsPanelTest, GivesOutTheNextNumber) {
    show({{.Var = u"SERIAL"_s, .Values = u"000"_s, .FType = 15, .Locked = 1}});
    const int narrow = box().width();
    EXPECT_EQ(box().text(), QString());
    press(u"cmdAutoincrement"_s);
    EXPECT_EQ(box().text(), u"1"_s);
    EXPECT_FALSE(window.panel.ValidateFieldValue());
    EXPECT_EQ(fields()[0].firstValue(), u"1"_s);
    show({{.Var = u"LOT"_s, .FType = 4}});
    // The earlier SERIAL is still defined and comes first, so LOT is one page to the right.
    press(u"cmdRight"_s);
    EXPECT_GT(box().width(), narrow); // takes the room of the button
}

TEST_F(FieldsPanelTest, TellsWhenTheAddOnOfAButtonIsMissing) {
    // This kind of field is drawn as a button that carries the description, so the box and the
    // title stay hidden.
    show({{.Var = u"RUN"_s, .Desc = u"Recipe"_s, .Values = u"start 5"_s, .FType = 16, .Calculated = 1}});
    EXPECT_EQ(control<TarskButton>(u"cmdF"_s).caption(), u"Recipe"_s);
    EXPECT_FALSE(box().visible() || control(u"lblFDesc"_s).visible());
    EXPECT_FALSE(window.panel.RunFieldButton(u"M1"_s, {}));
    EXPECT_THAT(messages.texts, ElementsAre(VarnekLan::TranslateText(u"FieldAddOnMissing"_s)));
}

// The keypad checks the conditions of a field and counts.
TEST_F(FieldsPanelTest, AsksWithTheKeypad) {
    define({.Id2 = u"P1"_s, .Var = u"SERIAL"_s, .Values = u"000"_s, .FType = 15, .Locked = 1});
    // InputForm doesn't return until the keypad is done, so the work is queued beforehand and runs
    // inside the keypad's event loop.
    const auto ask = [](const EntryQuestion &question, const std::function<void()> &work) {
        QTimer::singleShot(0, &the<frmEnterNumber>(), work);
        return the<frmEnterNumber>().InputForm(question);
    };
    auto &keypad = the<frmEnterNumber>();
    auto &entry = hand::control<ui::TextBox>(keypad, u"txtText"_s);
    auto &enter = hand::control<TarskButton>(keypad, u"cmdEnter"_s);
    const auto force =
        ask({.type = VarnekUtiCommon::DigitsValue, .valueList = u"RANGE"_s, .variable = u"FORCE"_s}, [&] {
            // 0 breaks the conditions of RANGE, so the keypad reports it and stays open; 6 passes
            // and ends the question. That makes one message.
            entry.setText(u"0"_s);
            emit enter.clicked();
            entry.setText(u"6"_s);
            emit enter.clicked();
        });
    EXPECT_EQ(force.text, u"6"_s);
    EXPECT_EQ(messages.texts.size(), 1);

    // A proposed number of five digits is returned whole, although maxLength is 3.
    const auto whole = ask({.type = VarnekUtiCommon::AutoNumberValue,
                            .maxLength = 3, // of the field that was defined before
                            .proposal = u"12001"_s,
                            .variable = u"SERIAL"_s},
                           [&] { emit enter.clicked(); });
    EXPECT_EQ(whole.text, u"12001"_s);

    const EntryQuestion counter{
        .type = VarnekUtiCommon::AutoNumberValue, .mandatory = true, .variable = u"SERIAL"_s};
    // The keypad offers 1 and is closed, offers 1 again and it is taken, then gives 2, which is
    // the last number stored below.
    for (const bool isTaken : {false, true, true}) { // a number that nobody takes comes again
        const auto number = ask(counter, [&] {
            // The number may arrive after the keypad has opened, so wait for it; pressing Enter
            // too early would confirm an empty mandatory entry.
            EXPECT_TRUE(hand::waitUntil([&] { return !entry.text().isEmpty(); }));
            // The cast drops the result of close(), since both branches must have the type void.
            isTaken ? enter.clicked() : void(keypad.close());
        });
        EXPECT_EQ(number.cancelled, !isTaken);
    }
    EXPECT_EQ(database().run(u"SELECT Val FROM z9prfi"_s).trimmed(), u"2"_s);
}

// For the developer's eyes.
TEST_F(FieldsPanelTest, DrawsEachArrangement) {
    show({{.Var = u"LOT"_s, .Desc = u"Lot number of the supplier"_s, .FType = 15, .Locked = 1},
          {.Var = u"COLOR"_s, .Desc = u"Colour"_s, .Values = u"blue"_s, .FType = 7, .Id_Comb = u"COLORS"_s},
          {.Var = u"RUN"_s, .Desc = u"Recipe"_s, .FType = 16}});
    // Three arrangements with three fields each give nine pictures, named after the arrangement
    // and the step.
    for (const int arrows : {ArrowsBeside, ArrowsBehind, ArrowsBelow}) {
        SampleWindow sample(arrows);
        sample.load();
        sample.showModeless();
        sample.panel.BindFieldsPanel();
        sample.panel.RefreshFieldsPanel(u"M1"_s);
        for (const auto &step : {u"counter"_s, u"choice"_s, u"button"_s}) {
            if (step == u"choice")
                hand::click(hand::control(sample, u"txtF"_s));
            hand::shot(sample, u"fieldsPanel.%1.%2"_s.arg(arrows).arg(step));
            // After the third picture there is no further field, and the panel has to stay at the
            // button, as the check below the loop confirms.
            sample.panel.ScrollFieldsRight();
        }
        EXPECT_TRUE(hand::control(sample, u"cmdF"_s).visible());
    }
}

// It lies over the box then: whoever types must see what.
TEST_F(FieldsPanelTest, OnlyACutTitleOpens) {
    show({{.Var = u"A"_s, .Desc = u"Bore"_s, .FType = 0},
          {.Var = u"B"_s, .Desc = u"Distance of the two bores, measured from their centres"_s, .FType = 0}});
    // A title doesn't open unless the window has asked for it.
    window.panel.letTitleOpen();
    auto &title = control<ui::Label>(u"lblFDesc"_s);
    const int closed = title.height();
    // Bore fits on the closed title, so the click must change nothing.
    emit title.clicked();
    EXPECT_EQ(title.height(), closed);
    press(u"cmdRight"_s);
    emit title.clicked();
    EXPECT_GT(title.height(), closed);
    // Sent by hand, so the test doesn't depend on which window is active.
    emit box().gotFocus();
    EXPECT_EQ(title.height(), closed);
    emit title.clicked();
    // Paging has to close the title as well, or the next field would appear with its box covered.
    press(u"cmdLeft"_s);
    EXPECT_EQ(title.height(), closed);
}
