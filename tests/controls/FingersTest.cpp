/*
 * Plays fingers on buttons, lists and boxes and checks that one intended press has one effect,
 * however the hand trembles, slips or hurries. Most tests run once per kind of panel. Buttons
 * report pressBegan at the touch but clicked a little later, so the fixture counts clicks by
 * pressing one more button and waiting for its click, which comes after the earlier ones. Times
 * between touches matter throughout, hence the explicit waits.
 */
#include "controls/button/TarskButton.h"
#include "platform/clock.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/ListBox.h"
#include "platform/ui/TextBox.h"
#include "platform/ui/Tree.h"
#include "tests/support/ui/Hand.h"

#include <QKeyEvent>
#include <QTest>
#include <QThread>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using hand::Finger;

namespace {

class Fingers : public testing::TestWithParam<hand::Panel> {
protected:
    Fingers() {
        window.resize(400, 400);
        place(command, 0);
        place(key, 1);
        place(last, 2);
        // Commands are counted by their delayed click, keys by the touch itself.
        QObject::connect(&command, &TarskButton::clicked, [this] { ++commands; });
        QObject::connect(&key, &TarskButton::pressBegan, [this] { ++keys; });
        QObject::connect(&last, &TarskButton::clicked, [this] { isLast = true; });
        window.show();
    }

    template <typename T>
    T &place(T &control, int row) {
        // The control is returned so that show() can follow; a child added to a visible window
        // stays hidden without it.
        control.setGeometry(20, 20 + 60 * row, 200, 44);
        return control;
    }
    // Clicks come a moment after their press, in order.
    int told(int &count) {
        // A missing click can't be waited for directly. The click of the last button proves that
        // earlier ones have been delivered or dropped; the count is then returned and set to 0 for
        // the next step.
        isLast = false;
        finger.press(last);
        EXPECT_TRUE(hand::waitUntil([this] { return isLast; }));
        return std::exchange(count, 0);
    }

    QWidget window;
    // Declared after the window, so the buttons are destroyed first and the window never deletes
    // them as its children.
    TarskButton command{&window}, key{&window}, last{&window};
    Finger finger{GetParam()};
    int commands = 0, keys = 0;
    bool isLast = false;
};

INSTANTIATE_TEST_SUITE_P(Panels, Fingers, testing::ValuesIn(hand::bothPanels));

} // namespace

TEST_P(Fingers, StartACommandOnce) {
    finger.tremble(command);
    EXPECT_EQ(told(commands), 1);
    for (const int pause : {25, 100, 250}) {
        finger.pressTwice(command, {-1, -1}, pause);
        EXPECT_EQ(told(commands), 1) << pause;
    }
    // The button is 44 high, so the finger lifts 6 pixels or so below it.
    finger.pull(command, {100, 20}, {100, 50});
    EXPECT_EQ(told(commands), 0) << "slid off";
    finger.press(command);
    // Hidden between the press and its delayed click, which must then be dropped.
    command.hide();
    EXPECT_EQ(told(commands), 0) << "it is gone";
    command.show();

    clockwork::freezeAt(clockwork::localNow());
    Finger::rest();
    finger.down(command);
    // The clock jumps while the finger is down. A late release alone must not turn the press into
    // a long hold.
    clockwork::step(2000); // the program was busy
    finger.up();
    clockwork::unfreeze();
    EXPECT_EQ(told(commands), 1) << "not held";
}

TEST_P(Fingers, WaitForACommandToEnd) {
    // Connected after the fixture's counter and so called after it: the count is already 1 while
    // the command still sleeps. The sleep blocks this thread too, so waitUntil can return only
    // once it is over.
    QObject::connect(&command, &TarskButton::clicked, [] { QThread::msleep(300); });
    finger.press(command);
    ASSERT_TRUE(hand::waitUntil([this] { return commands == 1; }));
    Finger::wait(340);
    finger.down(command); // meanwhile
    finger.up();
    EXPECT_EQ(told(commands), 1);
    // A new press after the ignored one works again, so the button hasn't been locked for good.
    finger.press(command);
    EXPECT_EQ(told(commands), 1);

    command.setFocus();
    const auto pressEnter = [this] {
        QKeyEvent key(QEvent::KeyPress, Qt::Key_Return, {});
        // Gives the key the time line of the simulated touches, so that it can be compared with
        // the run of the command.
        key.setTimestamp(quint64(QTest::lastMouseTimestamp));
        QCoreApplication::sendEvent(window.windowHandle(), &key);
    };
    Finger::rest();
    pressEnter();
    ASSERT_TRUE(hand::waitUntil([this] { return commands == 1; }));
    Finger::wait(340);
    pressEnter();
    EXPECT_EQ(told(commands), 1) << "keys don't start it again either";
}

// Who loses his patience while the next window is being filled has seen the former one.
TEST_P(Fingers, PressWhatCanBeSeen) {
    QWidget next;
    next.resize(400, 400);
    TarskButton entry(&next), end(&next);
    // Rows 4 and 5 are free in the first window, so no place there belongs to two buttons.
    place(entry, 4);
    place(end, 5);
    int entries = 0, ends = 0;
    QObject::connect(&entry, &TarskButton::clicked, [&] { ++entries; });
    QObject::connect(&end, &TarskButton::clicked, [&] { ++ends; });
    // In this test the key's clicks are counted in commands as well.
    QObject::connect(&key, &TarskButton::clicked, [this] { ++commands; });
    QObject::connect(&command, &TarskButton::clicked, [&] {
        QThread::msleep(700);
        next.show();
        window.hide();
    });
    finger.press(command);
    ASSERT_TRUE(hand::waitUntil([&] { return next.isVisible(); }));
    // Removes the press that opened the next window; from here on, only the key can add to the
    // count.
    commands = 0;
    for (TarskButton *button : {&key, &entry}) { // the panel may still tell the former window
        // Two waits of 240 stay below the 700 that the command takes, so both touches fall into
        // the time when the former window was still seen.
        Finger::wait(240);
        finger.down(*button);
        finger.up();
    }
    // A press made after the change must work, and its click shows that the earlier one on entry
    // has been dropped.
    finger.press(end);
    EXPECT_TRUE(hand::waitUntil([&] { return ends == 1; }));
    EXPECT_EQ(entries, 0);
    window.show();
    EXPECT_EQ(told(commands), 0);
    finger.press(key);
    EXPECT_EQ(told(commands), 1);
}

TEST_P(Fingers, TypeInSeries) {
    // At 60 ms these are two strokes, at 25 ms one interrupted touch: 2 + 1 = 3 in all.
    finger.pressTwice(key, {-1, -1}, 60);
    EXPECT_EQ(keys, 2);
    finger.pressTwice(key, {-1, -1}, 25);
    EXPECT_EQ(keys, 3) << "a glove has lost contact";
    ui::CheckBox box(&window);
    place(box, 3).show();
    // Counting both touches would tick the box and clear it again.
    finger.pressTwice(box, {-1, -1}, 25);
    EXPECT_TRUE(box.isTicked());
}

TEST_P(Fingers, OpenNothingWhereTheySlideOff) {
    ui::TextBox box(&window);
    place(box, 3).show();
    int opened = 0; // a keypad or calendar
    QObject::connect(&box, &ui::Widget::mouseReleased, [&] { ++opened; });
    // Starts inside the box and ends 46 pixels below its edge of 44, so the release isn't
    // reported.
    finger.pull(box, {100, 20}, {100, 90});
    EXPECT_EQ(opened, 0);
    finger.tremble(box);
    EXPECT_EQ(opened, 1);
}

TEST_P(Fingers, PickTheEntryWhereTheyBegan) {
    ui::ListBox list(&window);
    list.setMultiSelect(true);
    list.addItems({u"a"_s, u"b"_s, u"c"_s, u"d"_s});
    list.setGeometry(20, 200, 200, 180);
    list.show();
    int told = 0;
    QObject::connect(&list, &ui::ListBox::clicked, [&] { ++told; });
    // Close to the lower edge of row 1: four pixels further down row 2 begins, and the entry
    // touched first has to win.
    const QPoint edge(50, 2 + 2 * list.rowHeight() - 2);
    finger.pull(list, edge, edge + QPoint(0, 4));
    EXPECT_TRUE(list.isSelected(1) && !list.isSelected(2));
    // With multiple selection a press toggles, so a pull that counted would deselect the row.
    finger.pull(list, edge, edge + QPoint(-80, 0));
    EXPECT_TRUE(list.isSelected(1)) << "slid off its side";
    finger.pressTwice(list, edge + QPoint(0, 10));
    EXPECT_TRUE(list.isSelected(2));
    // One for the first pull and one for the double press; the pull off the side tells nothing.
    EXPECT_EQ(told, 2);
}

// Lists are filled again while a finger is on them.
TEST_P(Fingers, PickNoEntryThatNobodyHasRead) {
    ui::ListBox list(&window);
    ui::Tree tree(&window);
    QStringList picked;
    QObject::connect(&list, &ui::ListBox::picked, [&] { picked << list.text(); });
    QObject::connect(&tree, &ui::Tree::nodeClicked, [&](ui::TreeNode *node) { picked << node->text(); });
    const auto fill = [&](const QStringList &names) {
        list.clear();
        tree.clear();
        list.addItems(names);
        for (const QString &name : names)
            tree.add(nullptr, ui::Tree::Last, name, name);
    };
    for (ui::Widget *rows : std::initializer_list<ui::Widget *>{&list, &tree}) {
        fill({u"a"_s, u"b"_s});
        rows->setGeometry(20, 200, 200, 180);
        rows->show();
        // In the first round the touched row still reads "a" after filling and is picked. In the
        // second it has become "new", so nothing is picked, although "a" exists one row below.
        for (const QStringList &names :
             {QStringList{u"a"_s, u"b"_s, u"c"_s}, QStringList{u"new"_s, u"a"_s}}) {
            Finger::wait(500);
            finger.down(*rows, {100, 10});
            fill(names);
            finger.up();
        }
        EXPECT_EQ(picked, QStringList(u"a"_s));
        picked.clear();
        // Makes room for the tree, which takes the same place in the next round.
        rows->hide();
    }
}

// Both hands type, while a sleeve rests on the panel's edge.
TEST(TwoHands, EachFingerPressesItsOwnControl) {
    QWidget window;
    window.resize(400, 300);
    TarskButton one(&window), two(&window);
    ui::CheckBox box(&window);
    one.setGeometry(20, 20, 80, 44);
    two.setGeometry(120, 20, 80, 44);
    box.setGeometry(20, 100, 200, 44);
    QString typed;
    QObject::connect(&one, &TarskButton::pressBegan, [&] { typed += u'1'; });
    QObject::connect(&two, &TarskButton::pressBegan, [&] { typed += u'2'; });
    window.show();
    Finger sleeve(hand::Panel::Touch, 0), left(hand::Panel::Touch, 1), right(hand::Panel::Touch, 2);
    // Rests where no control lies and stays down until the box has been pressed, so the other
    // fingers are never the only contact.
    sleeve.down(window, {390, 290});
    for (int turn = 0; turn < 2; ++turn) {
        Finger::wait(120);
        left.down(one);
        Finger::wait(30);
        // The right finger lands before the left one lifts. Keys count at the touch, so the order
        // of landing gives 1, 2.
        right.down(two);
        left.up();
        right.up();
    }
    left.press(box);
    sleeve.up();
    EXPECT_EQ(typed, u"1212"_s);
    EXPECT_TRUE(box.isTicked());
    // One more press after the sleeve has gone shows that its release left nothing blocked.
    left.press(one);
    EXPECT_EQ(typed, u"12121"_s);
}
