/*
 * Tests the controls and dialogs that let a user choose something, by sending them presses, keys
 * and wheel turns and comparing what they report. Calls that open a dialog or a menu block until
 * it closes. Their tests therefore queue the user's part first, through answer() or a timer, and
 * it runs inside the event loop of the open window. Tests that depend on keyboard focus or the
 * active window first wait for the form to become active.
 */
#include "platform/ui/Dialogs.h"
#include "platform/ui/ImageList.h"
#include "platform/ui/ListBox.h"
#include "platform/ui/Menu.h"
#include "platform/ui/MonthView.h"
#include "platform/ui/TimePicker.h"
#include "platform/ui/Tree.h"
#include "platform/ui/clipboard.h"
#include "tests/support/ui/Hand.h"

#include <QFileDialog>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTest>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

// Writes a line such as "click M1" for each signal, made of the given word and the node's key. All
// connections write to one list, so it also shows the order between different signals. That list
// is held by reference and has to live as long as signals arrive.
template <typename Signal>
void note(QStringList &heard, ui::Tree &tree, Signal signal, const QString &what) {
    QObject::connect(&tree, signal,
                     [&heard, what](ui::TreeNode *node) { heard << what + u' ' + node->key(); });
}

// Answers the next dialog as soon as it is open.
void answer(const std::function<void(QWidget &)> &how) {
    // The zero timer fires once an event loop runs, normally the one of the dialog that the caller
    // opens next. So answer() has to come before the blocking call. The function is copied, as the
    // caller's argument may be gone by then.
    QTimer::singleShot(0, qApp, [how] {
        QWidget *dialog = QApplication::activeModalWidget();
        // With no modal window yet, it queues itself again and keeps trying until there is one.
        dialog ? how(*dialog) : answer(how);
    });
}

// Compares the whole caption, so a mnemonic sign in it would count as a difference. It returns
// right after the click, which may close the dialog. FAIL leaves only this function, not the test,
// and needs it to return void.
void pressButton(QWidget &dialog, const QString &caption) {
    for (auto *button : dialog.findChildren<QPushButton *>()) {
        if (button->text() == caption)
            return button->click();
    }
    FAIL() << "no button " << caption.toStdString();
}

} // namespace

TEST(Tree, KeepsNodesByPlaceAndKey) {
    ui::Tree tree;
    auto *b = tree.add(nullptr, ui::Tree::Last, u"b"_s, u"B"_s);
    tree.add(b, ui::Tree::Previous, u"a"_s, u"A"_s);
    tree.add(b, ui::Tree::Next, u"c"_s, u"C"_s);
    tree.add(u"b"_s, ui::Tree::Child, u"b1"_s, u"B1"_s);
    tree.add(u"b1"_s, ui::Tree::Child, u"b11"_s, u"B11"_s);
    // A key in use gives a null pointer and adds nothing, so five nodes remain. Removing b below
    // also takes b1 and b11 with it, which leaves the two nodes a and c.
    EXPECT_EQ(tree.add(b, ui::Tree::Child, u"a"_s, u"again"_s), nullptr) << "a key is there once";
    EXPECT_EQ(tree.item(u"a"_s)->next(), b);
    EXPECT_EQ(b->next(), tree.item(u"c"_s));
    EXPECT_EQ(b->child()->children(), 1);
    // Number 1 is b, which was added first, although a stands before it in the tree.
    EXPECT_EQ(tree.item(1), b) << "numbers follow the order of adding";
    tree.remove(b);
    EXPECT_EQ(tree.count(), 2);
    EXPECT_EQ(tree.item(u"b11"_s), nullptr);
}

TEST(Tree, TellsWhatTheUserDoes) {
    ui::Tree tree;
    tree.resize(300, 200);
    tree.setCheckBoxes(true);
    auto *area = tree.add(nullptr, ui::Tree::Last, u"A1"_s, u"Assembly"_s);
    auto *process = tree.add(area, ui::Tree::Child, u"M1"_s, u"Press 1"_s);
    QStringList heard;
    note(heard, tree, &ui::Tree::expanded, u"open"_s);
    note(heard, tree, &ui::Tree::nodeClicked, u"click"_s);
    note(heard, tree, &ui::Tree::nodeOpened, u"enter"_s);
    note(heard, tree, &ui::Tree::nodeChecked, u"check"_s);
    // Set by code after the signals are connected, yet it leaves no entry in the list: only the
    // user's presses are told.
    area->setChecked(true);
    // All positions follow from the row height. With 20, the first press is at (10, 10) on the
    // sign that opens A1, the second at (200, 30) on M1, which has a row only once A1 is open, and
    // the third at (34, 10) on the check box of A1.
    const int row = tree.rowHeight();
    hand::click(tree, {10, row / 2});
    hand::click(tree, {200, row * 3 / 2});
    EXPECT_TRUE(process->selected());
    hand::click(tree, {row + row / 2 + 4, row / 2});
    hand::click(tree, {200, row / 2}, Qt::RightButton);
    EXPECT_TRUE(process->selected()) << "a right press leaves the selection";
    EXPECT_THAT(heard, ElementsAre(u"open A1"_s, u"click M1"_s, u"enter M1"_s, u"check A1"_s));
    EXPECT_FALSE(area->checked());
    heard.clear();
    hand::key(tree, Qt::Key_Up);
    hand::key(tree, Qt::Key_Down);
    hand::key(tree, Qt::Key_Return);
    EXPECT_THAT(heard, ElementsAre(u"click A1"_s, u"click M1"_s, u"enter M1"_s)) << "arrows pass by";
}

TEST(Tree, AFingerPullsTheNodesAlong) {
    ui::Tree tree;
    tree.resize(200, 5 * tree.rowHeight() + 4);
    for (int number = 0; number < 20; ++number)
        tree.add(nullptr, ui::Tree::Last, QString::number(number), u"Press"_s);
    tree.show();
    QCoreApplication::processEvents();
    // With rows of 20 the pointer goes from y 80 up to y 5, which is 75 pixels or nearly four
    // rows. Node 3 is then under it. As the press became a pull, its release selects nothing.
    QTest::mousePress(&tree, Qt::LeftButton, {}, {100, 4 * tree.rowHeight()});
    QTest::mouseMove(&tree, {100, 5});
    QTest::mouseRelease(&tree, Qt::LeftButton, {}, {100, 5});
    EXPECT_EQ(tree.nodeAt(100, 5), tree.item(u"3"_s));
    EXPECT_EQ(tree.selectedItem(), nullptr) << "and chooses none";
}

TEST(Wheel, TurnsByWholeStepsOnATouchPadToo) {
    const auto turn = [](QWidget &control) {
        // Four parts of 30 make 120, one notch of an ordinary wheel. Each part alone is too
        // little, so a control has to add them up; dropping the rest would leave it unmoved, and a
        // full step for each part would move it four times too far.
        for (int part = 0; part < 4; ++part) {
            QWheelEvent event({20, 20}, {20, 20}, {}, {0, -30}, Qt::NoButton, {}, Qt::NoScrollPhase, false);
            QCoreApplication::sendEvent(&control, &event);
        }
    };
    ui::ListBox list;
    list.addItems(QStringList(100, u"x"_s));
    turn(list);
    EXPECT_EQ(list.topIndex(), 3);
    ui::MonthView month;
    month.setValue({2024, 1, 15});
    turn(month);
    // Day cell 10 lies past the days of the month before, so its month is the one shown: here 8
    // February, one page after January.
    EXPECT_EQ(month.dayAt(10).month(), 2);
}

TEST(ImageList, OverlaysABadgeOnce) {
    ui::ImageList images;
    QPixmap red(8, 8), blue(8, 8);
    red.fill(Qt::red);
    blue.fill(Qt::transparent);
    // The numbers of the images start at 1 and follow the order of adding.
    EXPECT_EQ(images.add(u"A"_s, red, u"A"_s), 1);
    EXPECT_EQ(images.add(u"N"_s, blue), 2);
    const QPixmap combined = images.overlay(1, 2);
    EXPECT_EQ(combined.toImage().pixelColor(0, 0), QColor(Qt::red));
    // Equal cache keys mean that the same pixmap came back and was not put together again.
    EXPECT_EQ(images.overlay(1, 2).cacheKey(), combined.cacheKey());
}

TEST(MonthView, TellsAPressedDayAndTurnsItsPages) {
    ui::MonthView month;
    month.resize(320, 320);
    month.setValue(QDate(2024, 12, 31));
    QList<QDate> days;
    QObject::connect(&month, &ui::MonthView::dayClicked, [&](const QDate &day) { days << day; });
    // 1 December 2024 is a Sunday, so the first row starts on 25 November and cell 7 is Monday, 2
    // December. The next page starts on 30 December. Turning the page must not be told as a
    // pressed day, hence the single date in the list.
    EXPECT_EQ(month.dayAt(0), QDate(2024, 11, 25)) << "weeks begin on Monday";
    hand::click(month, month.cellBox(7).center().toPoint());
    hand::click(month, {300 - 40, 20}); // a month on
    EXPECT_EQ(month.dayAt(0), QDate(2024, 12, 30));
    EXPECT_THAT(days, ElementsAre(QDate(2024, 12, 2)));
}

TEST(TimePicker, TakesPressesAndDigits) {
    ui::TimePicker picker;
    picker.resize(200, 120);
    picker.setCustomFormat(u"HH:mm:ss"_s);
    picker.setValue(QTime(23, 59, 7));
    // Part 0 is the hour and part 2 the second. The hour goes from 23 to 00 without touching the
    // minutes, and the second from 7 to 6.
    hand::click(picker, picker.laterBox(0).center().toPoint());
    hand::click(picker, picker.earlierBox(2).center().toPoint());
    EXPECT_EQ(picker.text(), u"00:59:06"_s);
    hand::click(picker, picker.laterBox(0).center().toPoint() + QPoint(0, 40));
    hand::type(picker, u"143005"_s);
    EXPECT_EQ(picker.text(), u"14:30:05"_s);
    // No hour starts with 7, so that digit completes the hour alone and 74510 is read as 7, 45,
    // 10. A colon typed after it must not skip the minutes. The value is set back each time, so
    // that no part is left over from the round before.
    for (const QString &typed : {u"07:45:10"_s, u"7:45:10"_s, u"74510"_s}) {
        picker.setValue(QTime(23, 59, 7));
        hand::click(picker, picker.laterBox(0).center().toPoint() + QPoint(0, 40));
        hand::type(picker, typed);
        EXPECT_EQ(picker.text(), u"07:45:10"_s) << typed.toStdString();
    }
}

TEST(TimePicker, TakesAWholeTimeEachTimeThatSomebodyComesToIt) {
    ui::Form form(u"frmTest"_s);
    ui::TimePicker picker(&form);
    ui::TextBox other(&form);
    form.showModeless();
    ASSERT_TRUE(hand::waitUntil([&] { return form.isActiveWindow(); }));
    // The lone 1 leaves an hour half typed. If it survived the change of focus, the 2 of 2130
    // would complete it to 12; instead typing starts afresh and gives 21:30.
    for (const QString &typed : {u"0745"_s, u"1"_s, u"2130"_s}) {
        other.setFocus();
        picker.setFocus(Qt::TabFocusReason);
        hand::type(picker, typed);
    }
    EXPECT_EQ(picker.text(), u"21:30"_s);
}

TEST(Dialogs, AnswerWithTheNumberOfTheButton) {
    ui::Form form(u"frmTest"_s);
    form.load();
    // Stays in force for the whole test. The first answer sees it lifted while the dialog is open,
    // and the last two checks see it back after all the dialogs.
    const ui::WaitCursor wait(&form);
    answer([&](QWidget &dialog) {
        hand::shot(dialog, u"message"_s);
        EXPECT_FALSE(QApplication::overrideCursor()) << "it is the user's turn";
        EXPECT_EQ(form.mousePointer(), ui::PointerDefault);
        pressButton(dialog, u"No"_s);
    });
    EXPECT_EQ(ui::messageBox(u"Save?"_s, ui::YesNoCancelButtons + ui::QuestionIcon), ui::AnswerNo);
    answer([](QWidget &dialog) {
        // This is the name that Qt gives the text label in its message boxes. Six lines parted by
        // CR LF must really take the height of six.
        const auto *text = dialog.findChild<QLabel *>(u"qt_msgbox_label"_s);
        EXPECT_GE(text->height(), 6 * text->fontMetrics().height());
        pressButton(dialog, u"OK"_s);
    });
    EXPECT_EQ(ui::messageBox(u"1\r\n2\r\n3\r\n4\r\n5\r\n6"_s), ui::AnswerOk);
    answer([](QWidget &dialog) {
        hand::shot(dialog, u"long message"_s);
        EXPECT_LT(dialog.height(), dialog.screen()->availableSize().height()) << "the button is in sight";
        const auto *text = dialog.findChild<QPlainTextEdit *>();
        EXPECT_TRUE(text->toPlainText().endsWith(u"row"_s));
        EXPECT_LT(text->geometry().right(), dialog.width()) << "and so is the end of each line";
        QTest::keyClick(&dialog, Qt::Key_Return);
    });
    // About 22,000 characters without a line break. Such a text is expected in a text field that
    // scrolls, where the end must still be present and the button must stay on the screen.
    const QString faults = QString(u"a rather long row of a file that has faults "_s).repeated(500);
    EXPECT_EQ(ui::messageBox(faults + u"row"_s), ui::AnswerOk);
    answer([](QWidget &dialog) { dialog.close(); });
    EXPECT_EQ(ui::messageBox(u"Save?"_s, ui::YesNoCancelButtons), ui::AnswerCancel);
    answer([](QWidget &dialog) { pressButton(dialog, u"Cancel"_s); });
    EXPECT_EQ(ui::messageBox(u"Replace?"_s, ui::OkCancelButtons), ui::AnswerCancel);
    // Return presses the default button, which the flag moves from Yes to No.
    answer([](QWidget &dialog) { QTest::keyClick(&dialog, Qt::Key_Return); });
    EXPECT_EQ(ui::messageBox(u"Delete?"_s, ui::YesNoButtons + ui::SecondIsDefault), ui::AnswerNo);
    answer([](QWidget &dialog) {
        EXPECT_GE(dialog.width(), 380) << "titles and paths are long";
        pressButton(dialog, u"Cancel"_s);
    });
    // Cancel gives an empty string, not the text that was offered.
    EXPECT_EQ(ui::inputBox(u"Name"_s, {}, u"ana"_s), QString());
    EXPECT_TRUE(QApplication::overrideCursor());
    EXPECT_EQ(form.mousePointer(), ui::PointerHourglass);
}

TEST(Dialogs, GrowWithTheWindowBelow) {
    ui::Form form(u"frmTest"_s);
    form.setGrowth(1.5);
    form.showModeless();
    ASSERT_TRUE(hand::waitUntil([&] { return form.isActiveWindow(); }));
    // Makes an answer for each dialog. The name is captured by value, since the inner function
    // runs after this one has returned.
    const auto checked = [](const QString &name) {
        return [name](QWidget &dialog) {
            hand::shot(dialog, name);
            for (const auto *button : dialog.findChildren<QPushButton *>()) {
                // 66 is 44 grown by 1.5. The font is compared with 1.4, which leaves some room for
                // rounding.
                EXPECT_GE(button->height(), 66);
                EXPECT_GT(button->fontInfo().pixelSize(), 1.4 * QFontInfo(QApplication::font()).pixelSize());
            }
            dialog.close();
        };
    };
    answer(checked(u"grownMessage"_s));
    ui::messageBox(u"The order has its quantity. Should it end?"_s,
                   ui::YesNoCancelButtons + ui::QuestionIcon);
    answer(checked(u"grownInput"_s)); // at once: the window isn't active again yet
    ui::inputBox(u"Name"_s, {}, u"ana"_s);
}

TEST(Menu, ReturnsAfterTheHandlerOfTheChosenEntry) {
    ui::Form form(u"frmTest"_s);
    form.showModeless();
    ui::Menu menu(&form, u"mnuPopup"_s);
    ui::MenuEntry *open = menu.addEntry(u"mnuOpen"_s, u"Open"_s);
    menu.addEntry(u"mnuHidden"_s, u"Hidden"_s)->setVisible(false);
    menu.addEntry({}, u"-"_s);
    menu.addEntry(u"mnuLocked"_s, u"Locked"_s)->setEnabled(false);
    menu.addEntry(u"mnuDays"_s, u"Show days"_s)->setChecked(true);
    bool opened = false;
    QObject::connect(open, &ui::MenuEntry::clicked, [&] { opened = true; });
    // Queued before popupMenu, which returns only when the menu has closed. The handler of the
    // chosen entry must have run by then, so `opened` can be read directly after the call.
    QTimer::singleShot(0, &form, [] {
        QWidget *popup = QApplication::activePopupWidget();
        ASSERT_TRUE(popup);
        hand::shot(*popup, u"menu"_s);
        // Five entries were added; the hidden one is missing, while the separator and the locked
        // one count.
        EXPECT_EQ(popup->actions().size(), 4);
        hand::key(*popup, Qt::Key_Down);
        hand::key(*popup, Qt::Key_Return);
    });
    form.popupMenu(&menu);
    EXPECT_TRUE(opened);
}

TEST(FileDialog, ListsItsPatternsAndForgetsACancelledName) {
    ui::FileDialog dialog;
    // Names and patterns alternate between the bars. For Qt the semicolons become spaces and *.*
    // becomes *, which also matches names without a dot.
    dialog.setFilter(u"Pictures|*.bmp;*.jpg|All|*.*"_s);
    dialog.setFileName(u"old.bmp"_s);
    answer([](QWidget &window) {
        EXPECT_THAT(qobject_cast<QFileDialog *>(&window)->nameFilters(),
                    ElementsAre(u"Pictures (*.bmp *.jpg)"_s, u"All (*)"_s));
        hand::shot(window, u"file"_s);
        window.close();
    });
    dialog.showOpen();
    // Closing the dialog clears the name set before, so a caller can tell by the empty name that
    // nothing was chosen.
    EXPECT_EQ(dialog.fileName(), QString());
}

TEST(Clipboard, GivesLinesThatEndInCrLf) {
    clipboard::setText(u"a\nb"_s);
    EXPECT_TRUE(clipboard::holdsText());
    // A bare LF goes in and CR LF comes out.
    EXPECT_EQ(clipboard::text(), u"a\r\nb"_s);
    clipboard::clear();
    EXPECT_FALSE(clipboard::holdsText());
}
