/*
 * Checks the form and its controls as a user and the program's code meet them: properties by name,
 * focus, keys, wheel, selections, lists and timers. Most tests build a form or a lone control,
 * note its signals in local variables, act through the functions in hand or through setters, and
 * compare both state and signals. Tests that depend on the keyboard first wait until the window is
 * active, because the system grants that later. What happens by code and what happens by hand
 * often differ on purpose.
 */
#include "platform/clock.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/ImageList.h"
#include "platform/ui/ListBox.h"
#include "platform/ui/Menu.h"
#include "platform/ui/PictureBox.h"
#include "platform/ui/Shape.h"
#include "platform/ui/TextBox.h"
#include "platform/ui/Timer.h"
#include "platform/ui/clipboard.h"
#include "tests/support/ui/Hand.h"

#include <QWindow>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

// Callers don't delete the control, which belongs to the form they pass. The name needn't be
// unique, and the form isn't shown here.
template <typename T>
T *make(ui::Form &form, const QString &name, const QRect &place) {
    auto *control = new T(&form);
    control->setName(name);
    control->setGeometry(place);
    return control;
}

} // namespace

TEST(Colors, ConvertBothWaysAndKnowTheSystemColours) {
    EXPECT_EQ(ui::toQColor(0x0000FF), QColor(255, 0, 0)) << "red is in the lowest byte";
    // The lowest byte is red and the highest blue: 1, 2, 3 becomes 3 * 65536 + 2 * 256 + 1.
    EXPECT_EQ(ui::fromQColor(QColor(1, 2, 3)), 0x030201);
    EXPECT_GT(ui::luminance(ui::toQColor(ui::ButtonFace)), 200);
}

TEST(Control, PropertiesAnswerByNameOnlyWhereTheyAreDeclared) {
    ui::Form form(u"frmTest"_s);
    auto *text = make<ui::TextBox>(form, u"txtName"_s, {0, 0, 100, 40});
    ui::Timer timer(&form);
    QVariant value;

    EXPECT_TRUE(ui::setByName(*text, u"BackColor"_s, 0x123456));
    EXPECT_TRUE(ui::getByName(*text, u"BackColor"_s, value));
    EXPECT_EQ(value.toInt(), 0x123456);
    EXPECT_TRUE(ui::setByName(*text, u"Left"_s, 12.5));
    EXPECT_EQ(text->left(), 12) << "halves go to the even neighbour";
    // A timer has no colour, and the caller learns this from the result rather than from an
    // exception.
    EXPECT_FALSE(ui::setByName(timer, u"BackColor"_s, 1));
    EXPECT_FALSE(ui::getByName(timer, u"BackColor"_s, value));
    EXPECT_FALSE(ui::setByName(*text, u"WindowTitle"_s, u"x"_s)) << "Qt's own properties are none of ours";
}

TEST(Form, ListsNamedControlsInTheOrderOfTheirMaking) {
    ui::Form form(u"frmTest"_s);
    auto *box = make<ui::PictureBox>(form, u"picBox"_s, {0, 0, 100, 100});
    make<ui::TextBox>(form, u"txtFirst"_s, {0, 0, 100, 40})->setMultiLine(true);
    auto *inner = new ui::Label(box);
    inner->setName(u"lblInner"_s);
    ui::Menu menu(&form, u"mnuMore"_s);
    menu.addEntry(u"mnuOpen"_s, u"Open"_s);
    // Stacking must not change the order. Nor does nesting: a walk through the tree would put
    // lblInner right after picBox, but it was made after txtFirst.
    box->bringToFront();

    QStringList names;
    for (ui::Control *control : form.controls())
        names << control->name();
    EXPECT_THAT(names, ElementsAre(u"picBox"_s, u"txtFirst"_s, u"lblInner"_s, u"mnuMore"_s, u"mnuOpen"_s));
}

TEST(Form, StaysLoadedWhenItsHandlerRefusesToClose) {
    ui::Form form(u"frmTest"_s);
    int loads = 0;
    QObject::connect(&form, &ui::Form::loaded, [&] { ++loads; });
    QObject::connect(&form, &ui::Form::queryUnload, [&](bool &cancel, int mode) {
        EXPECT_EQ(mode, ui::ClosedByBox);
        cancel = true;
        // The handler hides the form itself, since refusing the close would leave it on the
        // screen. It stays loaded and can still be found.
        form.hide();
    });
    form.load();
    EXPECT_FALSE(form.visible());
    form.showModeless();
    // The form was loaded before it was shown, and showing it must not load it a second time.
    EXPECT_EQ(loads, 1);
    form.close();
    EXPECT_FALSE(form.visible());
    EXPECT_EQ(ui::findForm(u"frmTest"_s), &form);
}

// The close box of a program's main window ends the program, which unloads all windows.
TEST(Form, GoesWhenItsHandlerRefusesAndUnloadsIt) {
    ui::Form form(u"frmTest"_s);
    QObject::connect(&form, &ui::Form::queryUnload, [&](bool &cancel, int mode) {
        // The unload below raises this signal again from inside the handler. Returning without a
        // refusal lets that inner call succeed and keeps it from calling itself once more.
        if (mode != ui::ClosedByBox)
            return;
        cancel = true;
        EXPECT_TRUE(form.unload(ui::ClosedByProgramEnd));
    });
    form.load();
    form.close();
    // The form is gone from the list of loaded ones, although the outer close was refused and the
    // object itself still exists.
    EXPECT_EQ(ui::findForm(u"frmTest"_s), nullptr);
}

// What the system tells a window before anything can be seen of it.
class Exposures : public QObject {
public:
    bool eventFilter(QObject *, QEvent *event) override {
        count += event->type() == QEvent::Expose;
        // Lets the event go on to the window; it is only counted.
        return false;
    }
    int count = 0;
};

TEST(Form, CanBeSeenAtOnceAlsoWithAnotherBorder) {
    ui::Form form(u"frmTest"_s);
    form.showAtOnce();
    form.setBorderStyle(ui::BorderNone);
    Exposures exposures;
    // A window handle exists only after the form has been shown once, hence the first showAtOnce.
    form.windowHandle()->installEventFilter(&exposures);
    form.showAtOnce();
    // The test runs no event loop in between, so the exposure must have arrived within showAtOnce
    // itself.
    EXPECT_GT(exposures.count, 0);
}

TEST(Form, HasTheKeyboardAgainWhenItComesBackAtOnce) {
    ui::Form form(u"frmTest"_s);
    auto *box = make<ui::TextBox>(form, u"txtName"_s, {0, 0, 100, 40});
    form.showModeless();
    ASSERT_TRUE(hand::waitUntil([&] { return form.isActiveWindow(); }));
    form.hide();
    form.showModeless();
    box->setFocus();
    // The box hands the keyboard on to a widget inside it, so that one is asked. There is no
    // waiting here: the focus must be right before the system reports the window as active again.
    EXPECT_TRUE(box->focusProxy()->hasFocus());
}

TEST(Form, KeepsItsPlaceWhenItIsHiddenTooEarly) {
    ui::Form form(u"frmTest"_s);
    auto *first = make<ui::TextBox>(form, u"txtFirst"_s, {0, 0, 100, 40});
    make<ui::TextBox>(form, u"txtSecond"_s, {0, 50, 100, 40});
    form.showModeless();
    first->setFocus();
    ASSERT_TRUE(hand::waitUntil([&] { return form.isActiveWindow(); }));
    form.hide();
    // Imitates an activation that arrives when the form is already hidden. It must not move the
    // remembered focus on to the second box.
    QApplication::setActiveWindow(nullptr);
    QApplication::setActiveWindow(&form); // as a system does that is behind
    QCoreApplication::processEvents();
    form.showModeless();
    EXPECT_EQ(form.activeControl(), first);
}

TEST(Form, ACommandThatWorksKeepsTheKeys) {
    ui::Form form(u"frmTest"_s);
    auto *command = make<ui::CheckBox>(form, u"chkWork"_s, {0, 0, 100, 40});
    auto *next = make<ui::CheckBox>(form, u"chkNext"_s, {0, 50, 100, 40});
    auto *last = make<ui::CheckBox>(form, u"chkLast"_s, {0, 100, 100, 40});
    form.showModeless();
    ASSERT_TRUE(hand::waitUntil([&] { return form.isActiveWindow(); }));
    command->setFocus();
    // Disabling the focused control passes the keys on to next, and disabling that one to last.
    // Nobody chose last, so the keys return to command as soon as it is enabled again.
    for (ui::CheckBox *one : {command, next})
        one->setEnabled(false);
    EXPECT_EQ(form.activeControl(), last);
    for (ui::CheckBox *one : {command, next})
        one->setEnabled(true);
    EXPECT_EQ(form.activeControl(), command);
    command->setEnabled(false);
    // This time last is chosen on purpose, and enabling command must not take the keys away from
    // it.
    last->setFocus();
    command->setEnabled(true);
    EXPECT_EQ(form.activeControl(), last);
}

TEST(Form, SeesKeysFirstAndCanSwallowThem) {
    ui::Form form(u"frmTest"_s);
    auto *text = make<ui::TextBox>(form, u"txtName"_s, {0, 0, 100, 40});
    form.setKeyPreview(true);
    QStringList heard;
    QObject::connect(&form, &ui::Form::keyPressed, [&](int &code, int) {
        heard << u"form %1"_s.arg(code);
        // The code is passed by reference, and setting it to 0 keeps the key from the control.
        // That is why 27 is heard by the form alone.
        if (code == ui::KeyEscape)
            code = 0;
    });
    QObject::connect(text, &ui::TextBox::keyPressed,
                     [&](int &code, int) { heard << u"text %1"_s.arg(code); });
    // Keys and characters are separate: typing a gives key code 65 to both listeners, and only
    // then does the character come here, where it is changed to A.
    QObject::connect(text, &ui::TextBox::keyTyped,
                     [](int &character) { character = QChar(character).toUpper().unicode(); });

    hand::key(*text, Qt::Key_F2);
    hand::key(*text, Qt::Key_Escape);
    hand::type(*text, u"ab"_s);
    EXPECT_THAT(heard, ElementsAre(u"form 113"_s, u"text 113"_s, u"form 27"_s, u"form 65"_s, u"text 65"_s,
                                   u"form 66"_s, u"text 66"_s));
    EXPECT_EQ(text->text(), u"AB"_s);
}

TEST(Form, GetsWholeNotchesOfTheWheelWhileHooked) {
    ui::Form form(u"frmTest"_s);
    auto *list = make<ui::ListBox>(form, u"lstAll"_s, {0, 0, 100, 100});
    form.resize(200, 200);
    form.showModeless();
    QList<int> turned;
    QObject::connect(&form, &ui::Form::mouseWheel, [&](int rotation) { turned << rotation; });
    const auto turn = [&](int delta) {
        const QPointF at = list->mapToGlobal(QPointF(20, 20));
        QWheelEvent event({20, 20}, at, {}, {0, delta}, Qt::NoButton, {}, Qt::NoScrollPhase, false);
        // The event goes to the list under the mouse, and the hooked form has to hear of it
        // nonetheless.
        QCoreApplication::sendEvent(list, &event);
    };
    turn(120);
    form.hookWheel();
    turn(70);
    turn(70);
    turn(-260);
    form.unhookWheel();
    turn(120);
    // A notch is 120. The first 70 is too little, the second makes 140 and so one notch with 20
    // left over, and 20 - 260 gives -240, which is two notches back. The turns before and after
    // the hook aren't told.
    EXPECT_THAT(turned, ElementsAre(120, -240));
}

TEST(TextBox, LimitsTypingButNotTextsSetByCode) {
    // The limit has to hold for one line as well as for several.
    for (const bool multiLine : {false, true}) {
        ui::TextBox text;
        text.setMultiLine(multiLine);
        text.setMaxLength(3);
        hand::type(text, u"abcd"_s);
        QCoreApplication::processEvents();
        EXPECT_EQ(text.text(), u"abc"_s) << multiLine;
        text.setText(u"abcdef"_s);
        EXPECT_EQ(text.text(), u"abcdef"_s);
        text.setSelStart(6);
        hand::type(text, u"g"_s);
        QCoreApplication::processEvents();
        EXPECT_EQ(text.text(), u"abcdef"_s) << "a longer text stays but does not grow";
    }
}

TEST(TextBox, PastesACellOfASpreadsheetAsOneLine) {
    ui::TextBox text;
    text.setMaxLength(12);
    // The line end that a spreadsheet adds is dropped, while tabs and line breaks inside become
    // blanks. The second text is put after the first and gives 11 characters, within the limit of
    // 12.
    for (const auto &[pasted, shown] :
         {std::pair(u"P-100\r\n"_s, u"P-100"_s), std::pair(u"-A\tB\nC\n"_s, u"P-100-A B C"_s)}) {
        clipboard::setText(pasted);
        hand::key(text, Qt::Key_V, Qt::ControlModifier);
        EXPECT_EQ(text.text(), shown);
    }
}

TEST(TextBox, KeepsItsSelectionWhileAnotherWindowHasTheKeyboard) {
    ui::Form form(u"frmTest"_s), other(u"frmOther"_s);
    auto *box = make<ui::TextBox>(form, u"txtName"_s, {0, 0, 100, 40});
    auto *list = make<ui::ListBox>(other, u"lstOther"_s, {0, 0, 100, 40});
    form.showModeless();
    box->setFocus();
    ASSERT_TRUE(hand::waitUntil([&] { return form.isActiveWindow(); }));
    box->setText(u"1250"_s);
    box->setSelStart(1);
    box->setSelLength(2);
    // Moves the focus into the other window, so that the box really loses the keyboard.
    QObject::connect(&other, &ui::Form::activated, list, [list] { list->setFocus(); });
    other.showModeless();
    ASSERT_TRUE(hand::waitUntil([&] { return other.isActiveWindow(); }));
    form.activateWindow();
    ASSERT_TRUE(hand::waitUntil([&] { return form.isActiveWindow(); }));
    EXPECT_EQ(box->selText(), u"25"_s);

    // What was typed is refused: the message stands there, and the next value is to take its place.
    box->setSelStart(4);
    hand::type(*box, u"0"_s);
    other.activateWindow();
    ASSERT_TRUE(hand::waitUntil([&] { return other.isActiveWindow(); }));
    // The selection is set while the other window is active. Coming back must keep all five
    // characters of 12500 selected and not restore an older selection.
    box->setSelStart(0);
    box->setSelLength(5);
    form.activateWindow();
    ASSERT_TRUE(hand::waitUntil([&] { return form.isActiveWindow(); }));
    EXPECT_EQ(box->selText(), u"12500"_s);
}

TEST(TextBox, CountsALineEndAsOneCharacter) {
    ui::TextBox text;
    text.setMultiLine(true);
    int changes = 0;
    QObject::connect(&text, &ui::TextBox::changed, [&] { ++changes; });
    text.setText(u"one\r\ntwo"_s);
    text.setText(u"one\r\ntwo"_s);
    EXPECT_EQ(changes, 1) << "an equal text is no change";
    EXPECT_EQ(text.text(), u"one\r\ntwo"_s);
    // The characters of "one" are at 0 to 2 and the line end is at 3, so "two" begins at 4. With
    // the line end counted as two it would be 5. The text itself still comes back with both
    // characters.
    text.setSelStart(4);
    text.setSelLength(3);
    EXPECT_EQ(text.selText(), u"two"_s);
    text.setSelText(u"2"_s);
    EXPECT_EQ(text.text(), u"one\r\n2"_s);
}

TEST(ComboBox, RaisesClickedForChoicesByCodeAndByHand) {
    ui::Form form(u"frmTest"_s);
    auto *combo = make<ui::ComboBox>(form, u"cmbArea"_s, {0, 0, 200, 44});
    form.showModeless();
    int clicks = 0, changes = 0;
    QObject::connect(combo, &ui::ComboBox::clicked, [&] { ++clicks; });
    QObject::connect(combo, &ui::ComboBox::changed, [&] { ++changes; });
    for (const auto &item : {u"Choose"_s, u"A1"_s, u"A2"_s})
        combo->addItem(item);
    EXPECT_EQ(combo->listIndex(), -1);
    // Only 0 to 2 exist, so 7 raises nothing. Of the next two calls the first one clicks, and the
    // repetition is silent.
    combo->setListIndex(7);
    combo->setListIndex(1);
    combo->setListIndex(1);
    EXPECT_EQ(clicks, 1);
    hand::choose(*combo, u"A2"_s);
    EXPECT_EQ(combo->text(), u"A2"_s);
    EXPECT_FALSE(combo->openList());
    // By hand the same choice clicks again, unlike by code: one click by code and two by hand make
    // three. Clearing the list adds none.
    hand::choose(*combo, u"A2"_s);
    EXPECT_EQ(clicks, 3);
    EXPECT_EQ(changes, 2) << "the same choice again is no change";
    combo->clear();
    EXPECT_EQ(combo->listIndex(), -1);
    EXPECT_EQ(clicks, 3);
}

TEST(ComboBox, ItsOpenListKeepsTheKeysFromTheForm) {
    ui::Form form(u"frmTest"_s);
    auto *combo = make<ui::ComboBox>(form, u"cmbArea"_s, {0, 0, 200, 44});
    combo->addItems({u"A1"_s, u"A2"_s});
    combo->setBackColor(0x0000FF);
    form.setKeyPreview(true);
    // Fails the test if a key meant for the open list reaches the form, although the form asks to
    // see keys first.
    QObject::connect(&form, &ui::Widget::keyPressed, [](int &code) {
        EXPECT_TRUE(false) << code;
        code = 0;
    });
    form.showModeless();
    hand::click(*combo, {10, 10});
    ASSERT_TRUE(combo->openList());
    EXPECT_EQ(combo->openList()->backPaint(), ui::look().window) << "the red is that of the chosen one";
    hand::key(*combo->openList(), Qt::Key_End);
    hand::key(*combo->openList(), Qt::Key_Return);
    EXPECT_EQ(combo->text(), u"A2"_s);
}

TEST(ComboBox, ChoosesWhatItsOpenListShowsAlsoWhenItWasFilledAnew) {
    ui::Form form(u"frmTest"_s);
    auto *combo = make<ui::ComboBox>(form, u"cmbMachine"_s, {0, 0, 200, 44});
    form.showModeless();
    for (const QStringList &now : {QStringList{u"M0"_s, u"M1"_s, u"M2"_s}, {u"M2"_s}, {u"M0"_s}, {}}) {
        combo->clear();
        combo->addItems({u"M1"_s, u"M2"_s});
        combo->showList();
        // The open list is taken before the combo box is filled anew, because it goes on showing
        // M1 and M2.
        ui::ListBox &open = *combo->openList();
        combo->clear();
        combo->addItems(now);
        // One and a half rows down is the middle of the second row, M2. The choice must go by that
        // text: index 1 would mean M1 in the first round and nothing in the others. Where M2 is
        // gone, nothing is chosen and the index stays below the count.
        hand::click(open, {10, open.rowHeight() * 3 / 2});
        EXPECT_EQ(combo->text(), now.contains(u"M2"_s) ? u"M2"_s : QString());
        EXPECT_LT(combo->listIndex(), combo->listCount());
    }
}

TEST(ListBox, KeepsSelectedEntriesApartFromTheCurrentOne) {
    ui::ListBox list;
    list.resize(100, 200);
    list.setMultiSelect(true);
    list.addItems({u"a"_s, u"b"_s, u"c"_s});
    list.setSelected(2, true);
    hand::click(list, {10, 5});
    EXPECT_EQ(list.listIndex(), 0);
    hand::click(list, {10, 5}, Qt::RightButton);
    // Another left click would have taken the selection away again.
    EXPECT_TRUE(list.isSelected(0)) << "the other button selects nothing";
    EXPECT_TRUE(list.isSelected(2));
    list.removeItem(0);
    // The current entry was the removed one, so there is none now, while the selection of c moves
    // with it from 2 to 1.
    EXPECT_EQ(list.listIndex(), -1);
    EXPECT_TRUE(list.isSelected(1));
}

TEST(ListBox, SelectsNobodyForABadgeThatNobodyHas) {
    clockwork::freezeAt(QDateTime(QDate(2026, 1, 1), QTime(8, 0), Qt::UTC));
    ui::ListBox list;
    ui::ComboBox combo;
    for (const QString &name : {u"Ana"_s, u"Ben"_s, u"Bert"_s, u"12"_s}) {
        list.addItem(name);
        combo.addItem(name);
    }
    combo.setListIndex(0);
    struct Case {
        const char *typed;
        int index, ofCombo;
    };
    // Expected positions in the list and in the combo box. Typing b again goes on from Ben to
    // Bert, and be returns to Ben. The text 1199 begins like 12 but fits nobody: the list then has
    // no entry, while the combo box ends on its former choice.
    for (const Case &c : {Case{"b", 1, 1}, Case{"b", 2, 2}, Case{"ber", 2, 2}, Case{"be", 1, 1},
                          Case{"B417", -1, 1}, Case{"1199", -1, 1}, Case{"a", 0, 0}}) {
        clockwork::step(2000); // a pause begins a new search
        hand::type(list, QString::fromUtf8(c.typed));
        hand::type(combo, QString::fromUtf8(c.typed));
        EXPECT_EQ(list.listIndex(), c.index) << c.typed;
        EXPECT_EQ(combo.listIndex(), c.ofCombo) << c.typed;
    }
    // The clock is shared with other tests and has to run again for them.
    clockwork::unfreeze();
}

TEST(OptionButton, OnlyOneOfAnArrayIsOn) {
    ui::Form form(u"frmTest"_s);
    ui::ControlArray<ui::OptionButton> kinds;
    // Index 2 is left out on purpose: asking for the gap gives null and creates nothing.
    for (const int index : {0, 1, 3}) {
        kinds.insert(index, make<ui::OptionButton>(form, u"rbuKind"_s, {0, 40 * index, 100, 40}));
    }
    auto *other = make<ui::OptionButton>(form, u"rbuOther"_s, {200, 0, 100, 40});
    other->setValue(true);
    kinds(0)->setValue(true);
    hand::click(*kinds(3));
    EXPECT_FALSE(kinds(0)->value());
    EXPECT_TRUE(kinds(3)->value());
    // This button has the same parent but isn't in the array, so it is neither switched off by the
    // others nor does it switch them off.
    EXPECT_TRUE(other->value());
    EXPECT_EQ(kinds(2), nullptr);
}

TEST(CheckBox, IsSilentWhileDisabledOrLocked) {
    ui::CheckBox check;
    check.resize(200, 44);
    int clicks = 0;
    QObject::connect(&check, &ui::CheckBox::clicked, [&] { ++clicks; });
    hand::click(check);
    check.setEnabled(false);
    hand::click(check);
    check.setEnabled(true);
    check.setLocked(true);
    hand::click(check);
    // Only the first click counted. Either of the others would have raised the signal and taken
    // the tick away.
    EXPECT_EQ(check.value(), ui::CheckTicked);
    EXPECT_EQ(clicks, 1);
}

TEST(PictureBox, KeepsWhatWasDrawn) {
    ui::PictureBox box;
    box.setBackColor(0xFFFFFF);
    box.resize(50, 50);
    box.drawBox(10, 10, 20, 20, 0x0000FF, true);
    EXPECT_EQ(box.pixel(15, 15), 0x0000FF);
    box.resize(80, 80);
    // A larger size must not lose what was drawn before.
    EXPECT_EQ(box.pixel(15, 15), 0x0000FF);
    // Cuts the control to the shape of its drawing: inside the red box it remains, and at 30, 30,
    // where only the background is, it doesn't.
    box.clipToDrawing();
    EXPECT_TRUE(box.mask().contains(QPoint(15, 15)));
    EXPECT_FALSE(box.mask().contains(QPoint(30, 30)));
    box.clear();
    EXPECT_EQ(box.pixel(15, 15), 0xFFFFFF);
}

TEST(PictureBox, IsPaintedAgainInAnotherColourScheme) {
    ui::PictureBox box;
    int painted = 0;
    QObject::connect(&box, &ui::PictureBox::painted, [&] { ++painted; });
    box.show();
    // The first painting is awaited, so that the second can only come from the new background
    // colour.
    EXPECT_TRUE(hand::waitUntil([&] { return painted == 1; }));
    box.setBackColor(0x606060);
    EXPECT_TRUE(hand::waitUntil([&] { return painted == 2; }));
}

TEST(Timer, DropsTicksWhileItsHandlerRuns) {
    ui::Timer timer;
    int depth = 0, ticks = 0;
    QObject::connect(&timer, &ui::Timer::ticked, [&] {
        EXPECT_EQ(++depth, 1);
        QEventLoop waiting;
        QTimer::singleShot(20, &waiting, &QEventLoop::quit);
        // With an interval of 1 ms many ticks fall due during these 20 ms. A nested one would
        // raise the depth to 2. The second tick then shows that the timer goes on afterwards.
        waiting.exec();
        --depth;
        ++ticks;
    });
    timer.setInterval(1);
    EXPECT_TRUE(hand::waitUntil([&] { return ticks == 2; }));
}

TEST(ScrollBar, StaysInsideItsRangeAndTellsSettledValues) {
    ui::ScrollBar bar;
    QList<int> told;
    QObject::connect(&bar, &ui::ScrollBar::changed, [&] { told << bar.value(); });
    bar.setMax(10);
    bar.setValue(50);
    bar.setValue(10);
    bar.setMax(4);
    // Setting 50 is cut to 10 and told, setting 10 again changes nothing, and lowering the maximum
    // to 4 pulls the value down and tells it.
    EXPECT_THAT(told, ElementsAre(10, 4));
}

TEST(TextBox, APressReplacesWhatIsSelectedOnEntering) {
    ui::Form form(u"frmTest"_s);
    auto *other = make<ui::TextBox>(form, u"txtOther"_s, {0, 50, 100, 40});
    auto *box = make<ui::TextBox>(form, u"txtName"_s, {0, 0, 100, 40});
    QObject::connect(box, &ui::TextBox::gotFocus, box, [box] {
        box->setSelStart(0);
        box->setSelLength(int(box->text().size()));
    });
    box->setText(u"10"_s);
    form.showModeless();
    ASSERT_TRUE(hand::waitUntil([&form] { return form.isActiveWindow(); }));
    other->setFocus();
    // This press brings the focus, whose handler selects 10. The press must not undo that
    // selection, or 25 would be added to the old text instead of replacing it.
    hand::click(*box);
    hand::type(*box, u"25"_s);
    EXPECT_EQ(box->text(), u"25"_s);
    hand::click(*box);
    hand::type(*box, u"1"_s);
    // Only the length is checked, because where the 1 lands depends on the place of the press.
    EXPECT_EQ(box->text().size(), 3) << "the next press only puts the caret";
    // The box already has the focus, so without this call another press would only move the caret
    // and 12 would be inserted.
    box->selectAtNextPress(); // it was refused
    hand::click(*box);
    hand::type(*box, u"12"_s);
    EXPECT_EQ(box->text(), u"12"_s);
}
