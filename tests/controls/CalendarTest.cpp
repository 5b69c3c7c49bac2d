/*
 * Checks where a calendar control puts appointments, what it signals on clicks and how times,
 * ranges and keys are read. The fixture sizes the control so that days and hours have round pixel
 * sizes, and turns boxes back into days and rows. A test first fills the collection, then calls
 * show, which hands it to the control and sets hours and dates; only then can places be measured
 * or clicks sent. The last two tests use the time types and the collection without a control.
 */
#include "controls/calendar/TarskCalendarControl.h"
#include "platform/RunTimeError.h"

#include <QTest>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

// The first day of the week that show opens, and so column 0.
const QDate monday(2027, 3, 1);

// A week of five hours: columns of 100 pixels, rows of 60.
struct Calendar : testing::Test {
    Calendar() {
        calendar.resize(1000, 400);
        // Behind the time scale remain 700 pixels for seven days, and under the heading 300 for
        // five rows. The hours 08:00-12:00 make five rows because the hour that begins at 12 is
        // shown too.
        calendar.resize(int(std::ceil(calendar.boxOf({}).width() + scaleWidth())) + 700,
                        int(calendar.gridTop()) + 300);
        QObject::connect(&calendar, &TarskCalendarControl::itemClicked, [this](const Appointment *item) {
            // The item may be null here, which is written as a dash.
            told << u"click "_s + (item ? item->Key : u"-"_s);
        });
        QObject::connect(&calendar, &TarskCalendarControl::itemRightClicked,
                         [this](const Appointment *item) { told << u"right "_s + item->Key; });
        QObject::connect(&calendar, &TarskCalendarControl::itemDoubleClicked,
                         [this](const Appointment *item) { told << u"double "_s + item->Key; });
    }
    // Has to give the same width as the control's own time scale; otherwise the places in days are
    // shifted.
    double scaleWidth() const { return std::ceil(calendar.textWidth(u"23:58"_s) + 14 * calendar.em() / 13); }
    void show(const QString &hours = u"08:00-12:00"_s) {
        calendar.setItems(items);
        calendar.Init(hours, u"01/03/2027-07/03/2027"_s, u"Week 9"_s);
    }
    // Left and right in days, top and bottom in rows.
    std::vector<double> place(const QString &key) const {
        const QRectF box = calendar.boxOf(key);
        // An appointment that isn't shown has an empty box, and an empty list stands for it.
        if (box.isEmpty())
            return {};
        // Two decimals hide the noise of pixel fractions. For 09:15 the top is 75 pixels below the
        // grid's, and 75 / 60 gives 1.25.
        const auto rounded = [](double value) { return std::round(value * 100) / 100; };
        return {rounded((box.left() - scaleWidth()) / calendar.dayWidth()),
                rounded((box.right() - scaleWidth()) / calendar.dayWidth()),
                rounded((box.top() - calendar.gridTop()) / calendar.hourHeight()),
                rounded((box.bottom() - calendar.gridTop()) / calendar.hourHeight())};
    }

    TarskCalendarControl calendar;
    ColAppointment items;
    QStringList told;
};

} // namespace

TEST_F(Calendar, PutsAppointmentsIntoTheirDaysAndHours) {
    items.Add(monday, u"09:15"_s, u"10:45"_s, 0, {}, u"alone"_s);
    items.Add(monday.addDays(1), u"09:00"_s, u"11:00"_s, 0, {}, u"first"_s);
    items.Add(monday.addDays(1), u"10:00"_s, u"12:00"_s, 0, {}, u"second"_s);
    items.Add(monday.addDays(1), u"12:00"_s, u"12:30"_s, 0, {}, u"after"_s);
    items.Add(monday.addDays(-1), u"09:00"_s, u"11:00"_s, 0, {}, u"before"_s);
    items.Add(monday.addDays(7), u"09:00"_s, u"11:00"_s, 0, {}, u"behind"_s);
    // Ends within the visible hours but begins before them, which is enough to leave it out.
    items.Add(monday, u"07:30"_s, u"09:00"_s, 0, {}, u"early"_s);
    show();
    EXPECT_EQ(calendar.hourHeight(), 60);
    EXPECT_THAT(place(u"alone"_s), ElementsAre(0, 1, 1.25, 2.75));
    // Both last two hours and overlap from 10:00 to 11:00, so they share the day in halves, the
    // later one on the left.
    EXPECT_THAT(place(u"second"_s), ElementsAre(1, 1.5, 2, 4))
        << "of two equally long ones the later is first";
    EXPECT_THAT(place(u"first"_s), ElementsAre(1.5, 2, 1, 3));
    // Begins at 12:00, just when the second one ends, and therefore gets the whole width in row 4.
    EXPECT_THAT(place(u"after"_s), ElementsAre(1, 2, 4, 4.5)) << "touching ends don't overlap";
    for (const char *outside : {"before", "behind", "early"})
        EXPECT_TRUE(place(QString::fromLatin1(outside)).empty()) << outside;
}

TEST_F(Calendar, TellsAClickTwice) {
    items.Add(monday, u"08:00"_s, u"10:00"_s, 0, {}, u"A"_s);
    show();
    const QPoint inside = calendar.boxOf(u"A"_s).center().toPoint();
    QTest::mouseClick(&calendar, Qt::LeftButton, {}, inside);
    EXPECT_EQ(calendar.SelectedItem()->Key, u"A"_s);
    QTest::mouseClick(&calendar, Qt::RightButton, {}, inside);
    QTest::mouseDClick(&calendar, Qt::LeftButton, {}, inside);
    // Three days further right there is no appointment, and this click adds nothing to the list,
    // not even a dash.
    QTest::mouseClick(&calendar, Qt::LeftButton, {}, inside + QPoint(300, 0));
    EXPECT_EQ(told.join(u", "_s).toStdString(), "click A, click A, click A, right A, click A, double A");
    calendar.setVisibleHourRanges(u"08:00-11:00"_s);
    EXPECT_EQ(calendar.SelectedItem(), nullptr);
}

TEST_F(Calendar, ReadsDatesInAnyForm) {
    show();
    EXPECT_EQ(calendar.VisibleDays(), 7);
    // Hyphens stand inside the dates as well as between them, so the text must be split at the
    // middle one. Both ends count: 1 to 3 March are three days.
    calendar.setDateRange(u"2027-03-01-2027-03-03"_s);
    EXPECT_EQ(calendar.VisibleDays(), 3);
    EXPECT_THROW(calendar.setDateRange(u"01/03/2027"_s), RunTimeError);
    EXPECT_THROW(calendar.setDateRange(u"Monday-Tuesday"_s), RunTimeError);
    // The two failed calls have left the former range in place.
    EXPECT_EQ(calendar.VisibleDays(), 3);
    // An end before its start is no error but a range of no days, which painting must also cope
    // with.
    calendar.setDateRange(u"02/03/2027-01/03/2027"_s);
    EXPECT_EQ(calendar.VisibleDays(), 0);
    EXPECT_FALSE(calendar.grab().isNull()) << "a week without days shows its frame";
}

TEST(HourMinute, ReadsWhatPeopleWrite) {
    const std::pair<const char *, const char *> cases[] = {{"8:5", "08:05"},  {"8", "08:00"},
                                                           {"7.5", "08:00"},  {"", "00:00"},
                                                           {" 8 h", "08:00"}, {"24:00", "24:00"}};
    for (const auto &[typed, read] : cases) {
        // Starts from 01:01 so that a part left over from before would show: "8" has to clear the
        // minutes too.
        HourMinute time{1, 1};
        time.FromString(QString::fromLatin1(typed));
        EXPECT_EQ(time.ToString().toStdString(), read) << typed;
    }
    HourMinute time{1, 2};
    // A failed reading leaves the old time untouched.
    EXPECT_THROW(time.FromString(u"300:00"_s), RunTimeError);
    EXPECT_EQ(time.ToString(), u"01:02"_s);
    // 24:00 is accepted as text, for the end of a day, but can't become a time of day.
    EXPECT_THROW((HourMinute{24, 0}.ToDate()), RunTimeError);

    HourRange range{{1, 0}, {2, 0}};
    // A single time replaces the start only; the end keeps its 02:00.
    range.FromString(u"09:30"_s);
    EXPECT_EQ(range.InitialHour.ToString() + range.FinalHour.ToString(), u"09:3002:00"_s);
    EXPECT_EQ(HourRange::listFromString(u"08:00-13:59,15:00-18:59"_s).size(), 2);
    EXPECT_TRUE(HourRange::listFromString({}).isEmpty());
}

TEST(ColAppointment, KeepsItsKeysApart) {
    ColAppointment items;
    const auto add = [&](const QString &key = {}) {
        return items.Add(monday, u"23:00"_s, u"01:00"_s, 0, {}, key).Key;
    };
    EXPECT_EQ(add(), u"k1"_s);
    EXPECT_EQ(add(u"k3"_s), u"k3"_s);
    // Two items are present, so a key made from the count alone would be k3, which is taken.
    EXPECT_EQ(add(), u"k4"_s);
    // The plain distance between 23:00 and 01:00, 1380 - 60 minutes, not the two hours across
    // midnight.
    EXPECT_EQ(items.Item(1).Duration(), 1320);
    items.Remove(u"k1"_s);
    EXPECT_EQ(add(), u"k5"_s) << "a removal makes room for no other key twice";
    EXPECT_THROW(add(u"k3"_s), RunTimeError);
    EXPECT_THROW(items.Item(u"k1"_s), RunTimeError);
    EXPECT_THROW(items.Item(4), RunTimeError);
    EXPECT_THROW(items.Add(monday, u"300"_s, u"1"_s, 0, {}), RunTimeError);
    // k3, k4 and k5 remain; the additions that threw have left nothing behind.
    EXPECT_EQ(items.Count(), 3);
}
