/*
 * Checks the on-screen keypad in its two main ways of working. With edit it is opened on a box and
 * returns at once; the test then types, and the result lands in the box or goes to the owner's
 * entryTaken. With ask it blocks in InputForm until the queued work accepts or cancels, and the
 * result is the returned answer. Both share a frozen clock, one keypad and the list of messages
 * shown, so counts add up within a test and an opening has to clear what the last one left.
 */
#include "app/frmCalendar.h"
#include "app/frmEnterNumber.h"
#include "core/system/ProgramState.h"
#include "core/ui/forms.h"
#include "platform/clock.h"
#include "platform/regional.h"
#include "tests/support/Texts.h"
#include "tests/support/print.h"
#include "tests/support/ui/Hand.h"

#include <QTimer>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;
using testing::ElementsAre;

// The window whose box is edited.
class Owner : public ui::Form, public TakesEntries {
public:
    Owner() : ui::Form(u"frmOwner"_s) {}
    void entryTaken(int operation, const QString &text) override {
        if (text == "broken"_L1)
            throw std::bad_alloc();
        // Records whether the owner was already shown again when it was told, since that differs
        // by operation: 53 arrives with the window visible, 38 and 37 while it is hidden.
        taken += QString::number(operation) + (visible() ? u" shown "_s : u" hidden "_s) + text;
    }
    QStringList taken;
};

class KeypadTest : public testing::Test {
protected:
    KeypadTest() {
        useTexts();
        // Values of the types counted from today or from now are compared with this moment, so the
        // cases below hold on whatever day they run.
        clockwork::freezeAt(QDateTime({2024, 3, 5}, {8, 30, 15}, Qt::UTC));
        box.setName(u"txtValue"_s);
        box.setGeometry(20, 20, 200, 44);
        owner.showModeless();
        keypad.load();
    }
    // The decimal symbol, the clock, the calendar and the program state outlive the fixture, so
    // they are put back here for the next test.
    ~KeypadTest() override {
        the<frmCalendar>().hide();
        localform::setDecimalSymbol({});
        clockwork::unfreeze();
        resetProgram();
    }

    TarskButton &button(const QString &name, int index = -1) const {
        return hand::control<TarskButton>(keypad, name, index);
    }
    ui::TextBox &entry() const { return hand::control<ui::TextBox>(keypad, u"txtText"_s); }
    ui::ListBox &list(const QString &name = u"lstSelect"_s) const {
        return hand::control<ui::ListBox>(keypad, name);
    }
    QString description() const { return hand::control<ui::Label>(keypad, u"lblDescription"_s).caption(); }
    void press(const QString &name, int index = -1) { emit button(name, index).clicked(); }
    // As fast as no finger is.
    void typeKeys(const QString &digits) {
        for (const QChar digit : digits)
            hand::click(button(u"cmdNumber"_s, digit.digitValue()));
    }
    void edit(const QString &value, BoxEntry settings) {
        box.setValue(value);
        keypad.ShowIt(&box, settings);
        the<frmCalendar>().hide();
    }
    // Asks, and does this as soon as the keypad waits.
    EntryAnswer ask(const EntryQuestion &question, const std::function<void()> &work) {
        // Queued before the call, because InputForm does not return until the keypad is finished;
        // the timer fires in its event loop. The work has to end with an accepted entry, a cancel
        // or a close, or the test hangs.
        QTimer::singleShot(0, &keypad, work);
        return keypad.InputForm(question);
    }

    Owner owner;
    // Child of owner and declared after it, so it is destroyed first; the other way round the
    // parent would delete it as a child and it would be destroyed twice.
    ui::TextBox box{&owner};
    frmEnterNumber keypad;
    ShownMessages messages;
};

TEST_F(KeypadTest, WritesTheValueIntoTheBoxThatWasTouched) {
    edit(u"7"_s, {.type = NumberValue, .fieldName = u"Good"_s});
    EXPECT_EQ(description(), u"Good:"_s);
    EXPECT_FALSE(owner.visible());
    typeKeys(u"1250"_s); // replaces the selected text
    // Traced: 1250 loses its last digit and is 125, the key 7 makes 1257, and the next delete
    // gives 125 again.
    hand::click(button(u"cmdDelete"_s));
    button(u"cmdCancel"_s).setFocus();
    hand::key(button(u"cmdCancel"_s), Qt::Key_7); // the entry takes what is typed, whatever has the focus
    EXPECT_EQ(entry().text(), u"1257"_s);
    hand::click(button(u"cmdDelete"_s));
    press(u"cmdEnter"_s);
    EXPECT_EQ(box.value(), u"125"_s);
    EXPECT_TRUE(owner.visible());
    EXPECT_FALSE(keypad.visible());

    edit(u"7"_s, {.type = NumberValue});
    typeKeys(u"9"_s);
    keypad.close(); // the close box is Cancel
    EXPECT_EQ(box.value(), u"7"_s);
    EXPECT_TRUE(owner.visible());
}

// A wrong value is corrected at once: 5 must not become 57.
TEST_F(KeypadTest, TypesOverTheValueThatWasTypedLast) {
    for (const QString &digit : {u"5"_s, u"7"_s}) {
        keypad.ShowIt(&box, {.type = NumberValue});
        // Activation arrives from the window system after ShowIt has returned. Waiting for it,
        // here and for the owner below, lets the change of focus happen before the digit is typed.
        EXPECT_TRUE(hand::waitUntil([this] { return keypad.isActiveWindow(); }));
        typeKeys(digit);
        press(u"cmdEnter"_s);
        EXPECT_TRUE(hand::waitUntil([this] { return owner.isActiveWindow(); }));
    }
    EXPECT_EQ(box.value(), u"7"_s);
}

// When it becomes active while it is hidden, the next control has it.
TEST_F(KeypadTest, TheCallerKeepsItsFocus) {
    TarskButton next(&owner);
    next.show();
    box.setFocus();
    const QWidget *focus = owner.focusWidget();
    for (int question = 0; question < 2; ++question) {
        // The owner is hidden during the question, and focusWidget still tells which child would
        // have the focus there; moving it to next must not last once the owner is back.
        ask({.type = TextValue}, [&] {
            next.setFocus();
            press(u"cmdEnter"_s);
        });
    }
    EXPECT_EQ(owner.focusWidget(), focus);
}

TEST_F(KeypadTest, TellsTheWindowOfTheBox) {
    edit({}, {.operation = ProductOfOrder});
    entry().setText(u"P-100"_s);
    press(u"cmdEnter"_s);
    edit({}, {.operation = SelectSPCIssue});
    entry().setText(u"i1"_s);
    press(u"cmdEnter"_s);
    edit(u"old"_s, {.operation = CheckTimeUsage});
    entry().setText(u"FAI"_s);
    press(u"cmdEnter"_s);
    EXPECT_EQ(box.value(), u"old"_s);
    edit(u"same"_s, {.operation = ProductOfOrder});
    press(u"cmdEnter"_s); // unchanged: nothing happens
    edit({}, {.operation = ProductOfOrder});
    entry().setText(u"broken"_s);
    // The signal is emitted directly, so what entryTaken throws comes back through press.
    EXPECT_THROW(press(u"cmdEnter"_s), std::bad_alloc);
    EXPECT_TRUE(button(u"cmdEnter"_s).enabled()); // for the next try
    EXPECT_THAT(owner.taken, ElementsAre(u"53 shown P-100"_s, u"38 hidden I1"_s, u"37 hidden FAI"_s));
}

TEST_F(KeypadTest, AcceptsWhatFitsTheTypeAndStoresItInOneForm) {
    localform::setDecimalSymbol(u","_s);
    // With the clock at 08:30:15, 08:29:16 is 59 seconds ago and still counts as now, while
    // 08:29:14 is 61 seconds ago and is refused. The decimal comma set above turns 1.5 into 1,5.
    const struct {
        int type;
        QStringView typed;
        QStringView stored; // empty: refused
    } cases[] = {
        {NumberValue, u"1.5", u"1,5"},
        {NumberValue, u"1.5x", {}},
        {DigitsValue, u"12a", {}},
        {DateValue, u"5.3.2024", u"05/03/2024"},
        {DateValue, u"32/01/2024", {}},
        {TimeValue, u"7:05", u"07:05"},
        {TimeValue, u"7:5", {}},
        {TimeFromNowValue, u"24:00", {}},
        {TimeWithSecondsValue, u"7:05:09", u"07:05:09"},
        {IpAddressValue, u"192.168.1.25", u"192.168.1.25"},
        {IpAddressValue, u"192.168.1.256", {}},
        {PortValue, u"65535", u"65535"},
        {PortValue, u"65536", {}},
        {MacAddressValue, u"00:1A:2b:3c:4d:5e", u"00:1A:2b:3c:4d:5e"},
        {PercentValue, u"50 %", u"50 %"},
        {EMailValue, u"ana@example.com", u"ana@example.com"},
        {EMailValue, u"ana", {}},
        {DateFromTodayValue, u"05/03/2024", u"05/03/2024"},
        {DateFromTodayValue, u"04/03/2024", {}},
        {DateTimeWithSecondsFromNowValue, u"05/03/2024 08:29:16", u"05/03/2024 08:29:16"},
        {DateTimeWithSecondsFromNowValue, u"05/03/2024 08:29:14", {}},
    };
    for (const auto &[type, typed, stored] : cases) {
        const qsizetype shown = messages.texts.size();
        edit({}, {.type = type});
        entry().setText(typed.toString());
        press(u"cmdEnter"_s);
        // A refused value leaves the keypad open, the box empty and one message more; an accepted
        // one closes it without a message.
        EXPECT_EQ(keypad.visible(), stored.isEmpty()) << typed.toString().toStdString();
        EXPECT_EQ(box.value(), stored.toString());
        EXPECT_EQ(messages.texts.size() - shown, stored.isEmpty() ? 1 : 0);
        keypad.close();
    }
    EXPECT_EQ(messages.texts.first(), u"This is not a valid value. Expected: Number"_s);
}

TEST_F(KeypadTest, AsksUntilTheAnswerIsGood) {
    const EntryAnswer answer = ask({.prompt = u"Pieces."_s, .type = DigitsValue, .maxNumber = 100}, [this] {
        EXPECT_EQ(description(), u"Pieces:"_s);
        // 150 breaks maxNumber and -1 the format, each with its own message, and the keypad stays;
        // 50 ends the question.
        for (const QString &number : {u"150"_s, u"-1"_s, u"50"_s}) {
            EXPECT_TRUE(keypad.visible());
            entry().setText(number);
            hand::key(entry(), Qt::Key_Return);
        }
    });
    EXPECT_FALSE(answer.cancelled);
    EXPECT_THAT(answer.values, ElementsAre(u"50"_s));
    EXPECT_THAT(messages.texts, ElementsAre(u"The value must be between 0 and 100."_s,
                                            u"This is not a valid value. Expected: Whole number"_s));

    const EntryQuestion forCode{
        .prompt = u"Code"_s, .mandatory = true, .isId = true, .promptBeginning = u"Line 1"_s};
    const EntryAnswer code = ask(forCode, [&] {
        press(u"cmdEnter"_s);
        EXPECT_EQ(messages.texts.last(), u"Please check this entry: Code. This field must not be empty."_s);
        entry().setText(u"a-1"_s);
        press(u"cmdEnter"_s);
        // A second question while the first waits is answered as cancelled and leaves the first
        // one usable. The message count ends at four: two from before, one for the empty entry and
        // one for a-1.
        EXPECT_TRUE(keypad.InputForm({}).cancelled); // one use at a time
        entry().setText(u"ab1"_s);
        press(u"cmdEnter"_s);
    });
    EXPECT_EQ(code.text, u"AB1"_s);
    EXPECT_EQ(messages.texts.size(), 4);

    // As many minutes would not fit into what is stored.
    const EntryAnswer minutes = ask({.type = DigitsValue, .maxLength = 5, .proposal = u"2"_s}, [this] {
        // The first 9 replaces the proposal 2 and maxLength stops after five digits, so twelve
        // presses give 99999.
        for (int digit = 0; digit < 12; ++digit)
            emit button(u"cmdNumber"_s, 9).pressBegan();
        press(u"cmdEnter"_s);
    });
    EXPECT_EQ(minutes.text, u"99999"_s);

    const EntryAnswer closed = ask({.proposal = u"unchecked"_s}, [this] { keypad.close(); });
    EXPECT_TRUE(closed.cancelled);
    EXPECT_TRUE(closed.text.isEmpty() && closed.values.isEmpty());
}

// It asks before the system has told that the window is active.
TEST_F(KeypadTest, TakesThePlaceOfAWindowThatHasJustOpened) {
    // Shown but not yet active is the state to be tested, so no events may be processed before
    // this point.
    ASSERT_FALSE(activeScreen());
    ask({}, [this] {
        EXPECT_FALSE(owner.visible());
        press(u"cmdCancel"_s);
    });
    EXPECT_TRUE(owner.visible());
}

TEST_F(KeypadTest, ChangesTheNumberOfACounter) {
    edit(u"7"_s, {.type = AutoNumberValue});
    hand::type(entry(), u"12"_s);
    press(u"cmdEnter"_s);
    EXPECT_EQ(box.value(), u"12"_s);
}

TEST_F(KeypadTest, HasTheKeysOfEachType) {
    const auto keys = [this](int type) {
        edit({}, {.type = type});
        QString shown;
        // Joins the captions of the visible keys in the order of these names, so one string tells
        // both which keys are there and that the others are hidden.
        for (const auto &name : {u"cmdDot"_s, u"cmdComma"_s, u"cmdMinus"_s, u"cmdSlash"_s, u"cmdEqual"_s,
                                 u"cmdTwoPoints"_s, u"cmdAlphaUnd"_s})
            shown += button(name).visible() ? button(name).caption() : QString();
        keypad.close();
        return shown;
    };
    EXPECT_EQ(keys(NumberValue), localform::decimalSymbol() + u'-');
    EXPECT_EQ(keys(DigitsValue), u""_s);
    EXPECT_EQ(keys(EMailValue), u"-"_s);
    EXPECT_EQ(keys(IpAddressValue), u"./="_s);
    EXPECT_EQ(keys(DateTimeValue), u"/:"_s);
    EXPECT_EQ(keys(TextValue), u"-"_s);

    edit({}, {.type = TextValue});
    hand::click(button(u"cmdAlpha"_s, 0));
    hand::click(button(u"cmdShift"_s));
    hand::click(button(u"cmdAlpha"_s, 25));
    hand::click(button(u"cmdAlphaUnd"_s));
    press(u"cmdType"_s);
    typeKeys(u"1"_s);
    hand::click(button(u"cmdMinus"_s)); // as order numbers have
    EXPECT_EQ(entry().text(), u"aZ_1-"_s);
    keypad.close();

    edit({}, {.type = EMailValue});
    hand::click(button(u"cmdAlpha"_s, 0));
    hand::click(button(u"cmdQuestion"_s));
    EXPECT_EQ(entry().text(), u"a@"_s) << "no address without it";
}

TEST_F(KeypadTest, ANewLineFollowsWhatIsThere) {
    const EntryAnswer answer =
        ask({.type = FreeTextValue, .proposal = u"Tool changed"_s, .multiLine = true}, [this] {
            // With multiLine, Return writes a line break (stored as \r\n) after the proposal
            // instead of accepting, so cmdEnter has to end the question.
            hand::key(entry(), Qt::Key_Return);
            hand::type(entry(), u"Waiting"_s);
            press(u"cmdEnter"_s);
        });
    EXPECT_EQ(answer.text, u"Tool changed\r\nWaiting"_s);
}

TEST_F(KeypadTest, ShowsStatesInItsHeaderAlsoAfterAPress) {
    modGUI_Uti::UpdateStatusIcons(&keypad);
    TarskButton &database = button(u"graDatabase"_s);
    const int state = database.foreColor();
    hand::click(database);
    EXPECT_NE(database.foreColor(), state);
    // The press changes the colour for a while; the one for the state comes back by itself in the
    // event loop, so it is waited for.
    EXPECT_TRUE(hand::waitUntil([&] { return database.foreColor() == state; }));
}

TEST_F(KeypadTest, PutsInTheSeparatorsOfDates) {
    edit({}, {.type = DateValue});
    typeKeys(u"31122024"_s);
    EXPECT_EQ(entry().text(), u"31/12/2024"_s);
    // Deleting back over a slash must not put it in again, or nobody could get past it; the slash
    // returns with the next digit, so 31 and 0 give 31/0.
    entry().setText(u"31/"_s);
    entry().setSelStart(3);
    hand::key(entry(), Qt::Key_Backspace);
    EXPECT_EQ(entry().text(), u"31"_s);
    typeKeys(u"0"_s);
    EXPECT_EQ(entry().text(), u"31/0"_s);
    for (const QString &left : {u"31/"_s, u"31"_s, u"3"_s}) {
        hand::click(button(u"cmdDelete"_s));
        EXPECT_EQ(entry().text(), left);
    }
}

TEST_F(KeypadTest, ATimeIsCompleteWithoutSeconds) {
    edit({}, {.type = TimeWithSecondsValue});
    typeKeys(u"2340"_s);
    EXPECT_EQ(entry().text(), u"23:40:00"_s);
    // After hours and minutes the seconds stand at 00, and further digits overwrite them rather
    // than being added.
    typeKeys(u"15"_s);
    EXPECT_EQ(entry().text(), u"23:40:15"_s);
}

TEST_F(KeypadTest, PicksOneKey) {
    keypad.ShowItForKey(&box);
    EXPECT_FALSE(entry().visible() || button(u"cmdEnter"_s).visible() || button(u"cmdShift"_s).visible());
    press(u"cmdAlpha"_s, 25);
    EXPECT_EQ(box.value(), u"Z"_s);
    EXPECT_TRUE(owner.visible());
    keypad.ShowItForKey(&box);
    // The entry is hidden in this mode, so the key goes to the keypad itself; one key answers and
    // closes, Escape closes and keeps B.
    hand::key(keypad, Qt::Key_B);
    EXPECT_EQ(box.value(), u"B"_s);
    keypad.ShowItForKey(&box);
    hand::key(keypad, Qt::Key_Escape);
    EXPECT_EQ(box.value(), u"B"_s);
    EXPECT_FALSE(keypad.visible());
}

TEST_F(KeypadTest, KeepsTicksWhileTheListIsFiltered) {
    const EntryQuestion question{.type = MultipleChoiceValue,
                                 .values = {u"Press 1"_s, u"Press 2"_s, u"Mill 1"_s, u"Oven"_s},
                                 .chosen = {u"Press 1"_s, u"Oven"_s}};
    const auto answer = ask(question, [this] {
        press(u"cmdFilter"_s);
        EXPECT_FALSE(list().visible() || button(u"cmdEnter"_s).visible());
        // Each word has to occur somewhere, in whatever order or case: "1 mi" leaves Mill 1, while
        // Press 1 lacks mi.
        hand::type(entry(), u"1 mi"_s);
        hand::key(entry(), Qt::Key_Return); // applies the filter, and nothing more
        ASSERT_EQ(list().listCount(), 1);
        hand::click(list(), {40, 10});
        press(u"cmdFilter"_s);
        hand::key(entry(), Qt::Key_Escape); // ends the filter only
        EXPECT_EQ(list().listCount(), 4);
        press(u"cmdEnter"_s);
    });
    // Ticks hidden by the filter count too, and the values come in the order of the list, not in
    // that of ticking: Mill 1 stands before Oven.
    EXPECT_THAT(answer.values, ElementsAre(u"Press 1"_s, u"Mill 1"_s, u"Oven"_s));
    EXPECT_TRUE(messages.texts.isEmpty());
}

TEST_F(KeypadTest, ChoosesOneFromAList) {
    // No work is queued here: a mandatory choice with one value answers without waiting, and would
    // block the test if it did wait.
    const auto only = keypad.InputForm({.type = ChoiceValue, .mandatory = true, .values = {u"M1"_s}});
    EXPECT_EQ(only.text, u"M1"_s);

    for (int i = 0; i < 30; ++i)
        keypad.SelectionAddValue(QString::number(i));
    // The values come from SelectionAddValue because the question brings none; of two chosen in a
    // list for one choice the first is selected.
    const auto answer = ask({.type = ChoiceValue, .mandatory = true, .chosen = {u"3"_s, u"4"_s}}, [this] {
        EXPECT_EQ(list().text(), u"3"_s);
        press(u"cmdGridDown"_s);
        EXPECT_EQ(list().topIndex(), 12);
        list().setListIndex(-1);
        press(u"cmdEnter"_s); // nothing is chosen
        list().setListIndex(20);
        press(u"cmdEnter"_s);
    });
    EXPECT_THAT(answer.values, ElementsAre(u"20"_s));
    EXPECT_EQ(messages.texts.size(), 1);
    // Nothing of the last list is left.
    const auto none = ask({.type = ChoiceValue}, [this] { press(u"cmdEnter"_s); });
    EXPECT_FALSE(none.cancelled);
    EXPECT_TRUE(none.text.isEmpty() && none.values.isEmpty());
}

TEST_F(KeypadTest, OffersEarlierEntries) {
    edit({}, {});
    entry().setText(u"ab0"_s); // a password, typed into the entry before it
    press(u"cmdEnter"_s);
    // Entries are remembered by person: ab0 was made before this Id was set and must not be among
    // the two offered, which are Ab2 and ab1 for the typed ab.
    program().person.Id = u"P"_s;
    for (const QString &text : {u"Ab2"_s, u"b"_s, u"ab1"_s}) {
        edit({}, {});
        entry().setText(text);
        press(u"cmdEnter"_s);
    }
    edit({}, {.passwordChar = u"*"_s});
    hand::type(entry(), u"abc"_s);
    EXPECT_FALSE(list(u"lstLookUp"_s).visible());
    press(u"cmdEnter"_s); // is not remembered

    edit({}, {});
    hand::type(entry(), u"ab"_s);
    ASSERT_TRUE(list(u"lstLookUp"_s).visible());
    EXPECT_EQ(list(u"lstLookUp"_s).listCount(), 2);
    hand::key(entry(), Qt::Key_Up);
    EXPECT_EQ(entry().text(), u"ab"_s);
    // Up moves in the list and leaves the typed text; the first Return takes the offered entry
    // over, the second accepts it.
    hand::key(entry(), Qt::Key_Return);
    EXPECT_EQ(entry().text(), u"Ab2"_s);
    EXPECT_FALSE(list(u"lstLookUp"_s).visible());
    hand::key(entry(), Qt::Key_Return);
    EXPECT_EQ(box.value(), u"Ab2"_s);
}
