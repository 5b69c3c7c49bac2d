#include "controls/button/TarskButton.h"
#include "controls/button/CaptionFit.h"
#include "controls/button/colors.h"
#include "platform/RunTimeError.h"
#include "platform/ui/Application.h"
#include "platform/ui/TextBox.h"
#include "platform/ui/fonts.h"
#include "tests/support/ui/Hand.h"

#include <QTest>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

// What a button tells, in its order.
struct Heard {
    explicit Heard(TarskButton &button) {
        QObject::connect(&button, &TarskButton::mouseReleased,
                         [this](int which) { events << u"up %1"_s.arg(which); });
        QObject::connect(&button, &TarskButton::clicked, [this] { events << u"click"_s; });
    }
    QStringList events;
};

} // namespace

TEST(TarskButton, ANewButtonAnswersAPressOnce) {
    TarskButton button;
    button.resize(100, 44);
    button.setBackColor(0xFFFFFF);
    Heard heard(button);
    QTest::mousePress(&button, Qt::LeftButton);
    EXPECT_EQ(button.face(), QColor(192, 192, 192));
    EXPECT_EQ(button.foreColor(), 0);
    QTest::mouseRelease(&button, Qt::LeftButton);
    EXPECT_EQ(button.face(), QColor(192, 192, 192)) << "the press can be seen for a moment";
    hand::click(button); // comes too early
    EXPECT_TRUE(hand::waitUntil([&] { return heard.events.size() == 2; }));
    EXPECT_THAT(heard.events, ElementsAre(u"up 1"_s, u"click"_s));
    EXPECT_EQ(button.face(), QColor(Qt::white));
}

TEST(TarskButton, TheEntryLosesTheFocusBeforeTheClick) {
    ui::Form form(u"frmTest"_s);
    ui::TextBox entry(&form);
    TarskButton button(&form);
    button.setGeometry(0, 50, 100, 44);
    form.showModeless();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&form));
    QStringList heard;
    QObject::connect(&entry, &ui::TextBox::lostFocus, [&] { heard << u"focus"_s; });
    QObject::connect(&button, &TarskButton::clicked, [&] { heard << u"click"_s; });
    for (const hand::Panel panel : hand::bothPanels) {
        entry.setFocus();
        heard.clear();
        hand::Finger(panel).press(button);
        EXPECT_TRUE(hand::waitUntil([&] { return heard.size() == 2; }));
        EXPECT_THAT(heard, ElementsAre(u"focus"_s, u"click"_s));
    }
}

TEST(TarskButton, HeldAndRightPressesAreNoClicks) {
    struct Case {
        Qt::MouseButton button;
        int lasts; // milliseconds
        bool isClick;
    };
    for (const Case &c : {Case{Qt::LeftButton, 1100, false}, Case{Qt::LeftButton, 950, true},
                          Case{Qt::RightButton, 200, false}}) {
        TarskButton button;
        button.resize(100, 44);
        Heard heard(button);
        QTest::mousePress(&button, c.button);
        QTest::mouseRelease(&button, c.button, {}, {}, c.lasts);
        EXPECT_TRUE(hand::waitUntil([&] { return !heard.events.isEmpty(); }));
        EXPECT_EQ(heard.events.first(), c.isClick ? u"up 1"_s : u"up 2"_s) << c.lasts;
        EXPECT_EQ(heard.events.contains(u"click"_s), c.isClick);
    }
}

// The first press may switch the button off for a moment.
TEST(TarskButton, ATremblingFingerPressesOnce) {
    TarskButton button;
    button.resize(100, 44);
    Heard heard(button);
    hand::click(button);
    QTest::mousePress(&button, Qt::LeftButton);
    EXPECT_TRUE(hand::waitUntil([&] { return heard.events.size() == 2; }));
    QTest::mouseRelease(&button, Qt::LeftButton);
    QTest::qWait(200); // nothing may come, so there is no event to wait for
    EXPECT_THAT(heard.events, ElementsAre(u"up 1"_s, u"click"_s));
}

TEST(TarskButton, IsSilentWhileNotClickableOrDisabled) {
    TarskButton off, still;
    off.setEnabled(false);
    still.setClickable(false);
    for (TarskButton *button : {&off, &still}) {
        button->resize(100, 44);
        const QColor face = button->face();
        QTest::mousePress(button, Qt::LeftButton);
        EXPECT_EQ(button->face(), face);
        Heard heard(*button);
        QTest::mouseRelease(button, Qt::LeftButton);
        QTest::qWait(200); // nothing may come, so there is no event to wait for
        EXPECT_TRUE(heard.events.isEmpty());
    }
}

TEST(TarskButton, IsPressedByKeysThatTheWindowLeavesToIt) {
    ui::Form form(u"frmTest"_s);
    form.setKeyPreview(true);
    TarskButton button(&form);
    form.showModeless();
    int presses = 0;
    QObject::connect(&button, &TarskButton::pressBegan, [&] { ++presses; });
    QObject::connect(&form, &ui::Widget::keyPressed,
                     [](int &code) { code = code == ui::KeyEnter ? 0 : code; });
    hand::key(button, Qt::Key_Return);
    EXPECT_EQ(presses, 0);
    hand::key(button, Qt::Key_Space);
    EXPECT_EQ(presses, 1);
}

// The database was away: the person was told to try again in a moment.
TEST(TarskButton, WhoWasToldOfAFailureCanPressAgain) {
    TarskButton button;
    button.resize(100, 44);
    int presses = 0, failures = 0;
    ui::tellFailedEvent = [&](const QString &) { ++failures; };
    QObject::connect(&button, &TarskButton::clicked, [&] {
        if (++presses == 1)
            throw RunTimeError(RunTimeError::Overflow, u"Overflow"_s);
    });
    hand::click(button);
    EXPECT_TRUE(hand::waitUntil([&] { return failures == 1; }));
    hand::click(button);
    EXPECT_TRUE(hand::waitUntil([&] { return presses == 2; }));
    ui::tellFailedEvent = {};
}

TEST(TarskButton, AHandlerMayDeleteIt) {
    QPointer<TarskButton> button = new TarskButton;
    button->resize(100, 44);
    QObject::connect(button, &TarskButton::mouseReleased, [&] { delete button; });
    hand::click(*button);
    EXPECT_TRUE(hand::waitUntil([&] { return !button; }));
}

TEST(TarskButton, PlacesIconAndCaption) {
    struct Case {
        const char *what;
        int width, height, icon;
        bool squared;
        QRect icons, caption;
    };
    const Case cases[] = {
        {"tight", 30, 24, IC_Search, false, {0, 0, 24, 24}, {24, 0, 6, 24}},
        {"icon left", 200, 44, IC_Search, false, {0, 0, 44, 44}, {52, 0, 140, 44}},
        {"no icon", 200, 44, IC_None, false, {}, {4, 0, 192, 44}},
        {"icon above", 80, 80, IC_Search, false, {0, 8, 80, 40}, {4, 48, 72, 28}},
        {"a wide key", 260, 96, IC_Search, false, {0, 9, 260, 48}, {4, 57, 252, 35}},
        {"icon alone", 200, 44, IC_Search, true, {0, 0, 44, 44}, {}},
    };
    for (const Case &c : cases) {
        TarskButton button;
        button.setCaption(u"Search"_s);
        button.setIcon(c.icon);
        button.resize(c.width, c.height);
        button.setSquared(c.squared);
        EXPECT_EQ(button.iconBox(), c.icons) << c.what;
        EXPECT_EQ(button.captionBox(), c.caption) << c.what;
    }
}

TEST(TarskButton, KeepsItsSettingsInACopy) {
    TarskButton first, copy;
    first.setCaption(u"Area"_s);
    first.setIcon(IC_Back);
    first.setBackColor(0x000080);
    first.setStrokeColor(0x123456);
    first.setPosition(-2);
    copy.copySettings(first);
    EXPECT_EQ(copy.savedProperties(), first.savedProperties());
    EXPECT_EQ(copy.foreColor(), 0xFFFFFF) << "white on dark red";
    copy.readProperties({{u"BackColor"_s, 0x000080}});
    EXPECT_EQ(copy.foreColor(), 0xFFFFFF);
    EXPECT_EQ(copy.caption(), QString());
    EXPECT_EQ(copy.position(), 0);
    EXPECT_TRUE(copy.enabled() && copy.clickable());
}

TEST(TarskButton, AHostCanRefuseAChange) {
    TarskButton button;
    QObject::connect(&button, &TarskButton::propertyChanging,
                     [](const QString &name, bool &allowed) { allowed = name != u"Caption"_s; });
    button.setCaption(u"x"_s);
    button.setIcon(IC_Save);
    EXPECT_EQ(button.caption(), QString());
    EXPECT_EQ(button.icon(), IC_Save);
}

TEST(CaptionFit, BreaksChineseBetweenAnyCharacters) {
    const QFont font = fonts::font(u"Tahoma"_s, 12);
    const int three = int(std::ceil(fonts::measure(u"生产数"_s, font).width()));
    EXPECT_EQ(captionfit::countWrappedLines(u"生产数量报告"_s, font, three + 2), 2);
    EXPECT_EQ(captionfit::readableSize(u"生产数量报告"_s, u"Tahoma"_s, 12, 400, three + 2, 60), 12);
    EXPECT_THAT(captionfit::wordsOf(u"Line 生产"_s), ElementsAre(u"Line "_s, u"生"_s, u"产"_s));
}

TEST(CaptionFit, ShrinksOneWordToOneLineAndGrowsIntoFreeRoom) {
    const double shrunk = captionfit::fittingSize(u"Verbrauchsmaterial"_s, u"Tahoma"_s, 20, 400, 100, 44);
    EXPECT_LT(shrunk, 20);
    EXPECT_EQ(captionfit::countWrappedLines(u"Verbrauchsmaterial"_s, fonts::font(u"Tahoma"_s, shrunk), 100),
              1);
    EXPECT_GT(captionfit::fittingSize(u"7"_s, u"Tahoma"_s, 8, 400, 60, 56), 16);
    EXPECT_GT(captionfit::fittingSize(u"Verbrauchsmaterial"_s, u"Tahoma"_s, 8, 400, 1, 5), 2)
        << "never to 2 or below";
}

TEST(ButtonColors, BlendAndWeigh) {
    EXPECT_EQ(BlendColors(0xFFFFFF, 0, 192), 0xC0C0C0);
    EXPECT_EQ(BlendColors(0x123456, 0, 255), 0x123456);
    EXPECT_EQ(ColorLuminance(0x000080), 27);
    EXPECT_GE(ColorLuminance(0xFFFFFF), 128);
}
