/*
 * Tests the message window in its three uses: a notice that closes by button, key or time, a
 * progress bar, and a menu of options beside a control. The first fixture loads a window of its
 * own and reads text, bar and options from its controls. The second adds an owner form, a control
 * to press and ten options whose actions decide what happens after a click. Two tests use the
 * program's shared window instead, and put back the hooks they set.
 */
#include "app/frmMessage.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "core/ui/VarnekLan_forms.h"
#include "tests/support/Texts.h"
#include "tests/support/print.h"
#include "tests/support/ui/Hand.h"

#include <QElapsedTimer>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

class MessageTest : public testing::Test {
protected:
    MessageTest() {
        useTexts();
        window.load();
    }
    ~MessageTest() override { resetProgram(); }

    TarskButton &button(const QString &name, int index = -1) const {
        return hand::control<TarskButton>(window, name, index);
    }
    QString text() const { return hand::control<ui::Label>(window, u"lblMessage"_s).caption(); }
    // The share of the frame that the bar fills, from 0 to 1, so the checks do not depend on the
    // width of the window.
    double progress() const {
        return double(hand::control(window, u"shaProgress"_s).width()) /
               hand::control(window, u"shaProgressFrame"_s).width();
    }
    QStringList options() const {
        QStringList captions;
        // Goes through the slots until there is none with that number. Hidden slots are passed
        // over, as they may stand before visible ones.
        for (int slot = 0; auto *option = window.find<TarskButton>(u"cmdOption"_s, slot); ++slot) {
            if (option->visible())
                captions += option->caption();
        }
        return captions;
    }

    frmMessage window;
};

TEST_F(MessageTest, StaysUntilItIsClosedOrItsTimeIsOver) {
    window.ShowMessage(u"22"_s, {u"Code"_s, u"Empty"_s});
    EXPECT_EQ(text(), u"Please check this entry: Code. Empty"_s);
    EXPECT_EQ(button(u"cmdOk"_s).icon(), IC_Accept);
    hand::click(button(u"cmdOk"_s));
    EXPECT_TRUE(hand::waitUntil([&] { return !window.visible(); }));

    // Without holdsCaller the call returns at once, and the key can be pressed while the notice is
    // still open.
    window.ShowMessageText(u"Updated"_s, {.seconds = 1, .holdsCaller = false});
    hand::key(button(u"cmdOk"_s), Qt::Key_Return);
    EXPECT_FALSE(window.visible());
    window.ShowMessageText(u"Updated"_s);
    hand::key(button(u"cmdOk"_s), Qt::Key_Escape);
    EXPECT_FALSE(window.visible());
    QElapsedTimer clock;
    clock.start();
    // No events run during this call, so it has to last the whole second itself. Hiding is left to
    // the next events, which is why the window is still visible afterwards.
    window.ShowMessageText(u"Updated"_s, {.seconds = 1, .letEvents = false});
    EXPECT_GE(clock.elapsed(), 1000);
    EXPECT_FALSE(button(u"cmdOk"_s).visible());
    EXPECT_TRUE(window.visible()); // until events run again
    EXPECT_TRUE(hand::waitUntil([&] { return !window.visible(); }));

    program().language.MessageBoxOpen = true;
    window.ShowMessageText(u"Behind the question"_s);
    EXPECT_FALSE(window.visible());
}

TEST_F(MessageTest, ShowsHowFarALongTaskIs) {
    window.ShowProgress_Prepare();
    EXPECT_EQ(progress(), 0);
    const int lowHeight = window.innerHeight();
    // More than the whole is cut to 1, so the bar never grows out of its frame.
    window.ShowProgress(1.5);
    EXPECT_EQ(progress(), 1);
    window.hide();

    window.ShowMessageText(u"Importing"_s, {.showProgress = true});
    window.ShowProgress(1);
    window.hide();

    // The next notice has its room back, and an empty bar.
    window.ShowMessageText(u"Importing"_s, {.showProgress = true});
    EXPECT_GT(window.innerHeight(), lowHeight);
    EXPECT_EQ(progress(), 0);
    window.ShowProgress(0.5);
    // The window is still open, so the new text keeps the bar at a half. After hide(), as above, a
    // notice starts again at 0.
    window.ShowMessageText(u"Still importing"_s, {.showProgress = true});
    EXPECT_NEAR(progress(), 0.5, 0.01);
}

TEST_F(MessageTest, GivesWayToAQuestion) {
    VarnekLan::useMessageBoxes();
    // The program has one; here an earlier test may have left another.
    auto &notice = dynamic_cast<frmMessage &>(*ui::findForm(u"frmMessage"_s));
    notice.setFrmParent(&window);
    notice.ShowMessageText(u"Saving"_s, {.showProgress = true});
    // Starts as true, so the test also fails if the timer below never runs.
    bool wasCovered = true;
    // Runs inside the question's own event loop, since ShowMessage() does not return before its
    // box is closed. Closing it without an answer counts as No.
    QTimer::singleShot(0, &notice, [&] {
        wasCovered = notice.visible();
        QApplication::activeModalWidget()->close();
    });
    EXPECT_EQ(VarnekLan::ShowMessage(u"MarkAsViewed"_s), VarnekLan::No);
    VarnekLan::messageBox = {};
    EXPECT_FALSE(wasCovered);
    EXPECT_TRUE(notice.visible());
    notice.hide();
}

TEST_F(MessageTest, ServesEveryFolder) {
    frmMessage::plugIn();
    {
        // The scope matters: the window goes away when this object is destroyed.
        Progress progress;
        progress.show(0.5);
        EXPECT_TRUE(the<frmMessage>().visible());
    }
    EXPECT_FALSE(the<frmMessage>().visible());
    showNotice(u"Connected"_s, 5);
    EXPECT_TRUE(the<frmMessage>().visible());
    the<frmMessage>().MessageClose();
    messageWindow() = {};
}

class OptionsTest : public MessageTest {
protected:
    OptionsTest() {
        anchor.setName(u"cmdHelp"_s);
        owner.setGeometry(100, 100, 800, 600);
        owner.showModeless();
        for (int i = 0; i < 10; ++i)
            list.append({QString::number(i), u"Option %1"_s.arg(i), IC_Link});
    }
    void open(int count, const QPoint &place) {
        anchor.setGeometry(QRect(place, QSize(60, 44)));
        // The action decides what follows: 2 returns false and keeps the menu open, 3 throws, and
        // the others return true and close it.
        window.ShowOptions(list.first(count), &anchor, [this](const frmMessage::Option &option) {
            chosen += option.action;
            if (option.action == "3"_L1)
                throw RunTimeError(RunTimeError::Overflow, u"Overflow"_s);
            return option.action != "2"_L1;
        });
    }

    // Declared before the control that is its child. Members are destroyed in reverse order, so
    // the control goes first and the form does not delete it a second time.
    ui::Form owner{u"frmOwner"_s};
    TarskButton anchor{&owner};
    QList<frmMessage::Option> list;
    QStringList chosen;
};

TEST_F(OptionsTest, OpenUnderTheControlThatWasPressed) {
    open(3, {20, 20});
    // The control is 44 high, so the menu begins at its lower left corner.
    EXPECT_EQ(QPoint(window.left(), window.top()), anchor.mapToGlobal(QPoint(0, 44)));
    EXPECT_FALSE(button(u"cmdMore"_s).visible());
    // The control ends at 790 of the 800 pixels, so the menu is aligned with its right edge
    // instead.
    open(3, {730, 20});
    EXPECT_EQ(window.left() + window.width(), anchor.mapToGlobal(QPoint(60, 0)).x());
    // No room below: the menu stands above the control.
    open(3, {20, 550});
    EXPECT_EQ(window.top() + window.height(), anchor.mapToGlobal(QPoint(0, 0)).y());
    open(0, {20, 20});
    EXPECT_THAT(options(), ElementsAre());
}

TEST_F(OptionsTest, ComeInTwoPagesWhenThereAreMany) {
    open(10, {20, 220}); // 336 pixels of room: the top row and four options
    EXPECT_THAT(options(), ElementsAre(u"Option 0"_s, u"Option 1"_s, u"Option 2"_s, u"Option 3"_s));
    // Ten options are split into four and six. The second page is the last, so it has no button
    // for more.
    hand::click(button(u"cmdMore"_s));
    ASSERT_TRUE(hand::waitUntil([&] { return options().size() == 6; }));
    EXPECT_EQ(options().first(), u"Option 4"_s);
    EXPECT_FALSE(button(u"cmdMore"_s).visible());
    hand::click(button(u"cmdLess"_s));
    ASSERT_TRUE(hand::waitUntil([&] { return options().size() == 4; }));
    EXPECT_EQ(options().first(), u"Option 0"_s);
}

TEST_F(OptionsTest, CanAllBeReachedHoweverManyThereAre) {
    for (int i = 10; i < 60; ++i)
        list.append({{}, u"Option %1"_s.arg(i), IC_Link});
    open(60, {20, 220});
    QStringList all = options();
    // Every page is added up. Sixty in the end, with Option 59 as the last, means that none was
    // lost or shown twice on the way.
    while (button(u"cmdMore"_s).visible()) {
        emit button(u"cmdMore"_s).clicked();
        all += options();
        EXPECT_TRUE(window.screen()->geometry().contains(window.geometry()));
    }
    EXPECT_EQ(all.size(), 60);
    EXPECT_EQ(all.last(), u"Option 59"_s);
    while (button(u"cmdLess"_s).visible())
        emit button(u"cmdLess"_s).clicked();
    EXPECT_EQ(options().size(), 4);

    // A short list has room for long captions.
    list[0].caption = u"Instructions for changing the tool of a press"_s;
    open(3, {20, 20});
    EXPECT_TRUE(button(u"cmdOption"_s, 0).multiLine());
    EXPECT_FALSE(hand::control<ui::Timer>(window, u"tmrLabels"_s).enabled());
}

TEST_F(OptionsTest, DoWhatTheyAreForAndCloseWhenDone) {
    open(4, {20, 20});
    // The order is needed: 2 and 3 must leave the menu open for the next click, even though 3
    // throws, and only 1 closes it.
    for (const int slot : {2, 3, 1}) {
        EXPECT_TRUE(window.visible());
        hand::click(button(u"cmdOption"_s, slot));
        ASSERT_TRUE(hand::waitUntil([&] { return chosen.endsWith(QString::number(slot)); }));
    }
    EXPECT_FALSE(window.visible());
    EXPECT_FALSE(QApplication::overrideCursor());

    // An action that closes the menu itself
    window.ShowOptions(list, &anchor, [this](const frmMessage::Option &) {
        EXPECT_EQ(owner.mousePointer(), ui::PointerHourglass);
        window.MessageClose();
        return true;
    });
    // The action sees the hourglass on the owner. The pointer has to be restored although the menu
    // was already closed from within.
    emit button(u"cmdOption"_s, 0).clicked();
    EXPECT_EQ(owner.mousePointer(), ui::PointerDefault);
}
