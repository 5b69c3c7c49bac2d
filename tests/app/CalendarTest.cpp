/*
 * Opens the calendar for a text box and checks what reaches the box when a day is pressed, the
 * choice is cancelled or reset, or somebody types or clicks elsewhere, and where the calendar
 * stands. The fixture freezes the clock and shows the owner window first; open then sets the text
 * of the box before it asks for the calendar.
 */
#include "app/frmCalendar.h"
#include "core/system/ProgramState.h"
#include "platform/clock.h"
#include "platform/ui/TextBox.h"
#include "tests/support/Texts.h"
#include "tests/support/print.h"
#include "tests/support/ui/Hand.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

class CalendarTest : public testing::Test {
protected:
    CalendarTest() {
        useTexts();
        // Gives the tests a fixed today: an empty box opens on 5 March 2024, and a missing time is
        // filled in as 08:30:15.
        clockwork::freezeAt(QDateTime({2024, 3, 5}, {8, 30, 15}, Qt::UTC));
        owner.setGeometry(200, 500, 800, 600);
        box.setName(u"txtDate"_s);
        box.setGeometry(100, 100, 200, 44);
        owner.showModeless();
    }
    // The calendar is reached through the<frmCalendar>() and isn't a member, so it is hidden here
    // before the box and its owner are destroyed.
    ~CalendarTest() override {
        calendar().hide();
        clockwork::unfreeze();
        resetProgram();
    }

    static frmCalendar &calendar() { return the<frmCalendar>(); }
    static ui::MonthView &month() { return hand::control<ui::MonthView>(calendar(), u"afdDate"_s); }
    static QTime time() { return hand::control<ui::TimePicker>(calendar(), u"dtpTime"_s).value(); }
    void open(const QString &value, frmCalendar::TimePart part = frmCalendar::NoTime, bool above = false) {
        box.setValue(value);
        modGUI_Uti::PickDateForControl(&box, part, above);
    }

    ui::Form owner{u"frmOwner"_s};
    ui::TextBox box{&owner};
};

TEST_F(CalendarTest, WritesTheDayThatIsPressed) {
    const QDate day(2025, 1, 2);
    const struct {
        QStringView before;
        frmCalendar::TimePart time;
        QStringView after;
    } cases[] = {
        {u"", frmCalendar::NoTime, u"02/01/2025"},
        {u"31/12/2024 23:59", frmCalendar::NoTime, u"02/01/2025 23:59"}, // keeps its time
        {u"31/12/2024 23:59", frmCalendar::HoursAndMinutes, u"02/01/2025 23:59"},
        {u"31/12/2024", frmCalendar::WithSeconds, u"02/01/2025 08:30:15"},
    };
    for (const auto &[before, part, after] : cases) {
        open(before.toString(), part);
        // The calendar starts at the date in the box, or at the frozen day when the box is empty.
        EXPECT_EQ(month().value(), !before.isEmpty() ? QDate(2024, 12, 31) : QDate(2024, 3, 5));
        emit month().dayClicked(day);
        EXPECT_EQ(box.value(), after.toString());
        EXPECT_FALSE(calendar().visible());
    }
}

TEST_F(CalendarTest, LeavesTheBoxAloneWhenItIsCancelled) {
    open(u"31/12/2024"_s);
    hand::key(calendar(), Qt::Key_Escape);
    EXPECT_FALSE(calendar().visible());
    EXPECT_EQ(box.value(), u"31/12/2024"_s);

    QList<int> keys;
    owner.setKeyPreview(true);
    // The owner previews keys, so it would see an Escape pressed in the box. The empty list proves
    // that the calendar has used it up.
    QObject::connect(&owner, &ui::Widget::keyPressed, &owner, [&](int &code) { keys << code; });
    open(u"31/12/2024"_s);
    hand::key(box, Qt::Key_Escape);
    EXPECT_FALSE(calendar().visible());
    EXPECT_TRUE(keys.isEmpty()) << "the window behind would close";

    box.setLocked(true);
    open(u"31/12/2024"_s);
    EXPECT_FALSE(calendar().visible());
    box.setLocked(false);

    open(u"31/12/2024"_s);
    owner.hide();
    EXPECT_FALSE(calendar().visible());

    open(u"31/12/2024"_s);
    hand::click(hand::control(calendar(), u"cmdReset"_s));
    EXPECT_TRUE(hand::waitUntil([&] { return !calendar().visible(); }));
    EXPECT_EQ(box.value(), QString());
}

TEST_F(CalendarTest, MakesWayForPeopleWhoGoOnWithoutIt) {
    // Boxes select their text whenever their window comes back.
    QObject::connect(&box, &ui::Widget::gotFocus, &box, [this] {
        box.setSelStart(0);
        // Ten characters are the whole of 31/12/2024, so the next digit replaces the date.
        box.setSelLength(10);
    });
    open(u"31/12/2024"_s);
    EXPECT_EQ(box.selLength(), 10) << "digits would go into the old date";
    EXPECT_TRUE(hand::waitUntil([] { return calendar().isActiveWindow(); }));
    hand::key(month(), Qt::Key_1);
    EXPECT_FALSE(calendar().visible());
    EXPECT_TRUE(hand::waitUntil([this] { return box.value() == u"1"_s; })); // in place of the selected text
    // The 9 has to follow the 1. If the text were selected once more, the box would hold only 9.
    hand::key(box, Qt::Key_9);
    EXPECT_EQ(box.value(), u"19"_s);
    open(u"31/12/2024"_s);
    hand::click(owner, {5, 5});
    EXPECT_FALSE(calendar().visible());
    EXPECT_EQ(box.value(), u"31/12/2024"_s);
}

TEST_F(CalendarTest, StandsAtTheBox) {
    const QRect field(box.mapToGlobal(QPoint(0, 0)), box.size());
    // The lower edge of the Cancel button serves as the least height; the position is compared
    // only once the window has grown beyond it.
    const int whole = hand::control(calendar(), u"cmdCancel"_s).geometry().bottom();
    open({});
    EXPECT_TRUE(hand::waitUntil([&] { return calendar().height() > whole; }));
    // QRect::bottom() is the last row inside, one less than top plus height. The calendar
    // therefore begins at bottom() + 1, directly below the box, and the same 1 is added when it
    // stands above.
    EXPECT_EQ(calendar().geometry().topLeft(), QPoint(field.left(), field.bottom() + 1));
    open({}, frmCalendar::NoTime, true);
    EXPECT_TRUE(hand::waitUntil([&] { return calendar().height() > whole; }));
    EXPECT_EQ(calendar().geometry().bottom() + 1, field.top());
}
