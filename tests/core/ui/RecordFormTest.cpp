/*
 * Fills a form's controls from a record, reads them back and prints records of the same type into
 * grids. The fixture ties seven controls to the members of one record type, so that show,
 * differsFrom, take and clear work on the same binding. The tests put a record in, alter controls
 * as a user would, and look at what take returns or which message it shows. Texts and the keypad
 * hook belong to the whole program, so they are set up and put back around the tests that use
 * them.
 */
#include "core/ui/RecordForm.h"
#include "core/system/ProgramState.h"
#include "core/ui/RecordColumns.h"
#include "platform/ui/Form.h"
#include "tests/support/Texts.h"
#include "tests/support/ui/Hand.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

struct Tool {
    QString Id;
    QString Desc;
    qint16 Wear = 0;
    quint8 Kind = 0;
    bool Sharp = false;
    QString Bought;
    QString Id_Mach;
};

} // namespace

class RecordFormTest : public testing::Test {
protected:
    // The texts are loaded before the binding, which names its labels by text keys: "lblQuantity"
    // appears as "Quantity" in the keypad test.
    RecordFormTest() {
        useTexts();
        // An item is the code, a hyphen and a name. M1 is also the beginning of M10, so a search
        // by prefix alone would show "M1-Press" for the record's "M10".
        machine.addItems({u"M1-Press"_s, u"M10-Saw"_s});
        // The position in the list is the stored number: Kind 1 shows "Worn".
        kind.addItems({u"Good"_s, u"Worn"_s});
        entries.text(&id, &Tool::Id, "Machine", {.mandatory = true, .isId = true})
            .text(&description, &Tool::Desc, "lblName")
            .number(&wear, &Tool::Wear, "lblQuantity", {.min = 0, .max = 50})
            .choice(&kind, &Tool::Kind)
            .check(&sharp, &Tool::Sharp)
            .date(&bought, &Tool::Bought, "Date")
            .code(&machine, &Tool::Id_Mach);
    }
    ~RecordFormTest() override { resetProgram(); }

    // The form is declared before its controls because each of them takes its address, and members
    // are destroyed in reverse order, so the controls go first.
    ui::Form form{u"frmTest"_s};
    ui::TextBox id{&form}, description{&form}, wear{&form}, bought{&form};
    ui::ComboBox kind{&form}, machine{&form};
    ui::CheckBox sharp{&form};
    RecordForm<Tool> entries;
    // The date is stored as fourteen digits, day and time together, and a leap day is a date that
    // a careless check would refuse.
    const Tool drill{u"D1"_s, u"Drill"_s, 12, 1, true, u"20240229000000"_s, u"M10"_s};
};

TEST_F(RecordFormTest, ShowsARecordAndTakesWhatWasTyped) {
    entries.show(drill);
    EXPECT_EQ(wear.text(), u"12"_s);
    EXPECT_EQ(bought.text(), u"29/02/2024"_s);
    EXPECT_EQ(kind.text(), u"Worn"_s);
    EXPECT_EQ(machine.text(), u"M10-Saw"_s);
    // Showing a record must not count as a change, although the date box leaves out the time and
    // the machine box adds a name to the code.
    EXPECT_FALSE(entries.differsFrom(drill));

    // The blanks at both ends must be gone after take, while the one between the words stays.
    description.setText(u" Long drill "_s);
    machine.setListIndex(0);
    sharp.setValue(0);
    // Starts as a copy, so a member that take leaves alone still equals the one in drill.
    Tool taken = drill;
    EXPECT_TRUE(entries.differsFrom(drill));
    EXPECT_TRUE(entries.take(taken));
    EXPECT_EQ(taken.Desc, u"Long drill"_s);
    EXPECT_EQ(taken.Id_Mach, u"M1"_s);
    EXPECT_FALSE(taken.Sharp);
    EXPECT_EQ(taken.Bought, drill.Bought) << "what nobody touched stays to the last digit";

    // What came from elsewhere stays; only what somebody types anew must be well-formed.
    Tool odd = drill;
    // A blank inside an Id is refused when typed, as the next test shows with "A B". Here the same
    // box was only filled by show, so take accepts it.
    odd.Id = u"SAW 7-Ö"_s;
    entries.show(odd);
    EXPECT_TRUE(entries.take(odd));

    entries.clear();
    // The joined text is empty only if all three boxes are; a cleared number box shows nothing,
    // not "0".
    EXPECT_EQ(id.text() + wear.text() + bought.text(), QString());
    EXPECT_EQ(machine.listIndex(), -1);
    EXPECT_FALSE(sharp.isTicked());
}

TEST_F(RecordFormTest, RefusesTheFirstWrongEntry) {
    struct Case {
        ui::TextBox *box;
        const char *typed;
        const char *reason;
    };
    // A lone blank counts as empty, 51 is one above the maximum of the binding, and 31/02/2024 has
    // the form of a date but names no day.
    const Case cases[] = {
        {&id, " ", "Machine. This field must not be empty."},
        {&id, "A B", "Machine. Only the letters"},
        {&wear, "x", "Expected: Whole number"},
        {&wear, "1.5", "Expected: Whole number"},
        {&wear, "51", "between 0 and 50"},
        {&bought, "31/02/2024", "Expected: Date"},
    };
    for (const Case &c : cases) {
        // Shows the whole record anew, so that the entry typed next is the only wrong one and
        // nothing is left from the case before.
        entries.show(drill);
        c.box->setText(QString::fromUtf8(c.typed));
        // Made anew for each case, so value(0) is the first message of this one; without a message
        // it is an empty text and the check fails.
        ShownMessages messages;
        Tool taken;
        EXPECT_FALSE(entries.take(taken)) << c.typed;
        EXPECT_TRUE(messages.texts.value(0).contains(QString::fromUtf8(c.reason)))
            << qPrintable(messages.texts.join(u'/'));
        // The description on the form is valid in each case, so an empty Desc shows that take
        // writes nothing at all once one entry is wrong.
        EXPECT_EQ(taken.Desc, QString()) << "nothing is taken over";
    }
}

TEST_F(RecordFormTest, OffersTheKeypadOfTouchTerminals) {
    QString asked;
    // The hook outlives this test but captures its locals by reference, so it has to be emptied
    // again before they go.
    entryKeypad() = [&](ui::TextBox *box, const QString &name, const EntryRule &rule) {
        EXPECT_EQ(box, &wear);
        asked = name + QString::number(rule.max);
    };
    hand::click(wear);
    entryKeypad() = {};
    EXPECT_EQ(asked, u"Quantity50"_s);
}

TEST_F(RecordFormTest, ColumnsOfAGridAreListedOnce) {
    ui::FlexGrid flex(&form);
    // A column takes its text either from a member or from a function of the record.
    const RecordColumns<Tool> columns{
        {"Machine", "12AL", &Tool::Id},
        {"lblName", "30AL", [](const Tool &tool) { return tool.Desc.toUpper(); }},
        {"Date", "5NR", &Tool::Wear},
    };
    columns.setUp(&flex);
    for (int time = 0; time < 2; ++time) // the second list takes the place of the first
        columns.show({drill, {u"D2"_s, u"a\tb"_s}}, &flex);
    // One heading and two records; if the second show had added to the first, there would be five
    // rows.
    EXPECT_EQ(flex.rows(), 3);
    EXPECT_EQ(flex.rowText(0), u"Machine\tName:\tDate"_s);
    EXPECT_EQ(flex.rowText(1), u"D1\tDRILL\t12"_s);
    // A tab separates cells, so the one inside "a\tb" has to become a blank or the row would gain
    // a column. Wear was not given and prints as 0.
    EXPECT_EQ(flex.rowText(2), u"D2\tA B\t0"_s);

    ui::TitleGrid titles(&form);
    ui::ListGrid list(&form);
    // Here one text key serves for the headings of both columns. They go to a grid of their own,
    // so row 0 of the list is already a record.
    const RecordColumns<Tool> oneText{"grtCurrency", {{"0NL", &Tool::Wear}, {"9AL", &Tool::Id}}};
    oneText.setUp(&list, &titles);
    oneText.show({drill}, &list);
    EXPECT_EQ(titles.cellText(0, 1), u"Currency"_s);
    EXPECT_EQ(list.rowText(0), u"12\tD1"_s);
    // The number in front of the format is the width, and 0 hides the column while its text stays
    // in the row.
    EXPECT_EQ(list.colWidth(0), 0);
}
