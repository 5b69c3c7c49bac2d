/*
 * Tests how FieldFormat completes dates and times in a text box while keys arrive. The form passes
 * its keys to OnKeyDown, and a change of the text goes to OnChange, which formats by the current
 * valueType. Tests therefore set valueType first and then type, or set the text directly.
 */
#include "core/ui/FieldFormat.h"
#include "core/common/VarnekUtiCommon.h"
#include "tests/support/ui/Hand.h"
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

// A window with one box, wired like those of the program.
class FieldFormatTest : public testing::Test {
protected:
    FieldFormatTest() {
        box.setName(u"txtDate"_s);
        form.setKeyPreview(true);
        QObject::connect(&form, &ui::Form::keyPressed,
                         [this](int &code, int) { FieldFormat::OnKeyDown(&box, code); });
        // Reads valueType through this at the moment of the change, so a test can switch the type
        // without connecting again.
        QObject::connect(&box, &ui::TextBox::changed, [this] { FieldFormat::OnChange(box, valueType); });
        form.showModeless();
    }

    ui::Form form{u"frmTest"_s};
    ui::TextBox box{&form};
    int valueType = DateValue;
};

TEST_F(FieldFormatTest, PutsInTheSeparatorsOfEachType) {
    // With DateValue, 05032024 gets its slashes after the second and fourth digit. Four digits
    // suffice for a time with seconds, which ends as 23:40:00. Dots turn into slashes and 5 into
    // 05, but after a year of two digits the hour 7 stays without its zero.
    const std::tuple<int, QString, QString> cases[] = {
        {DateValue, u"05032024"_s, u"05/03/2024"_s},
        {DateTimeValue, u"050320241020"_s, u"05/03/2024 10:20"_s},
        {DateTimeWithSecondsFromNowValue, u"05032024102030"_s, u"05/03/2024 10:20:30"_s},
        {TimeValue, u"1020"_s, u"10:20"_s},
        {TimeWithSecondsValue, u"102030"_s, u"10:20:30"_s},
        {TimeWithSecondsValue, u"2340"_s, u"23:40:00"_s},
        {TimeWithSecondsValue, u"23:40:15"_s, u"23:40:15"_s},
        // Separators that are typed as well, and days without their zero.
        {DateTimeValue, u"05/03/2024 10:20"_s, u"05/03/2024 10:20"_s},
        {DateTimeValue, u"5.3.2024 7:20"_s, u"05/03/2024 07:20"_s},
        {DateTimeValue, u"5/3/24 7:20"_s, u"05/03/24 7:20"_s},
        {TextValue, u"102030"_s, u"102030"_s}};
    for (const auto &[type, keys, expected] : cases) {
        // Emptied while the former type still holds, so the new type meets no leftover text.
        box.setText({});
        valueType = type;
        hand::type(box, keys);
        EXPECT_EQ(box.text(), expected) << type;
    }
    // The last case left TextValue in force: the escape character goes even from plain text.
    box.setText(u"a\u001bb"_s);
    EXPECT_EQ(box.text(), u"ab");
}

TEST_F(FieldFormatTest, BackspaceGoesBackThroughSeparators) {
    valueType = DateTimeValue;
    // Eight digits fill the date and the ninth begins the hour, with the space put in between.
    hand::type(box, u"050320241"_s);
    EXPECT_EQ(box.text(), u"05/03/2024 1");
    // Each press takes one character, separators included. If OnChange put a separator back after
    // it was deleted, the user could never get past it.
    const QStringList steps = {u"05/03/2024 "_s, u"05/03/2024"_s, u"05/03/202"_s, u"05/03/20"_s, u"05/03/2"_s,
                               u"05/03/"_s,      u"05/03"_s,      u"05/0"_s,      u"05/"_s,      u"05"_s};
    for (const QString &expected : steps) {
        hand::key(box, Qt::Key_Backspace);
        EXPECT_EQ(box.text(), expected);
    }
    hand::type(box, u"0420"_s); // the separator comes back by itself
    EXPECT_EQ(box.text(), u"05/04/20");
}

TEST_F(FieldFormatTest, LeavesOtherBoxesAndWholeValuesAlone) {
    // The switch names no box, so it has to be turned back before other tests run. Under DateValue
    // a plain 05 would get its slash, and turning formatting on again must not add it later.
    FieldFormat::FormatDisable(true);
    box.setText(u"05"_s);
    FieldFormat::FormatDisable(false);
    EXPECT_EQ(box.text(), u"05");

    valueType = TextValue;
    box.setName(u"lblDate"_s);
    box.setText(u"05/03/"_s);
    // Six characters, so the caret stands behind the last slash and Backspace takes just that one.
    box.setSelStart(6);
    hand::key(box, Qt::Key_Backspace);
    EXPECT_EQ(box.text(), u"05/03") << "one character, as in any box";
}

TEST_F(FieldFormatTest, KeysOnTheScreenReplaceTheSelectionButFillNoFullBox) {
    valueType = TextValue;
    box.setMaxLength(4);
    box.setText(u"abcd"_s);
    box.setSelStart(2);
    // Four of four characters are used and nothing is selected, so the x is refused.
    FieldFormat::InsertChar(box, u"x"_s);
    EXPECT_EQ(box.text(), u"abcd");
    box.setSelStart(1);
    // Now bc is selected: x takes its place, the text shrinks to three characters and the caret
    // lands behind the x.
    box.setSelLength(2);
    FieldFormat::InsertChar(box, u"x"_s);
    EXPECT_EQ(box.text(), u"axd");
    EXPECT_EQ(box.selStart(), 2);
}

TEST_F(FieldFormatTest, CountsBothCharactersOfALineEnd) {
    valueType = TextValue;
    box.setMultiLine(true);
    box.setText(u"a\r\nb\r\nc"_s);
    // The caret counts a line end as one step, the text holds two characters for it. Caret 4 has
    // passed a, b and two line ends, which makes index 2 + 2 * 2 = 6.
    const std::pair<int, int> cases[] = {{0, 0}, {1, 1}, {2, 3}, {4, 6}, {5, 7}};
    for (const auto &[caret, index] : cases) {
        box.setSelStart(caret);
        EXPECT_EQ(FieldFormat::SafeSelStart(box), index);
    }
}
