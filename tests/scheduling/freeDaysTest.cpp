/*
 * Checks how closed times of machines become free days, and how those times are read from the
 * database. freeDays() gets one ClosedTimes list for each machine and answers with a mask of week
 * days that are free throughout, and with single dates for the rest; a day counts when all
 * machines are closed the whole day. readClosedTimes() delivers such lists, in the order of the
 * machines asked for.
 */
#include "scheduling/freeDays.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

namespace {

// January 2027; the 4th is a Monday.
QDateTime at(int day, int hour = 0) {
    return {QDate(2027, 1, day), QTime(hour, 0), Qt::UTC};
}

// Bit 0 is Sunday and bit 6 Saturday, which makes 65.
constexpr int saturdayAndSunday = 1 << 6 | 1;

// The second weekend ends one second before midnight and still counts as whole.
ClosedTimes weekends() {
    return {{at(9), at(11)}, {at(16), at(18).addSecs(-1)}, {at(23), at(25)}};
}

} // namespace

TEST(FreeDays, FindsWeekendsAndHolidays) {
    ClosedTimes withHoliday = weekends();
    withHoliday.insert(2, {at(20), at(21)}); // a Wednesday
    const FreeDays free = freeDays({withHoliday, withHoliday});
    EXPECT_EQ(free.weekDays, saturdayAndSunday);
    EXPECT_EQ(free.dates, QSet<QDate>{QDate(2027, 1, 20)});
}

TEST(FreeDays, ADayIsFreeOnlyWhenNoMachineWorksAtAnyHour) {
    ClosedTimes nights;
    for (int day = 4; day < 25; ++day)
        nights.append({at(day, 22), at(day + 1, 6)});
    EXPECT_EQ(freeDays({nights}).weekDays, 0) << "a plant that stops at night works by day";
    ClosedTimes late = weekends();
    // Saturday the 16th is no longer free, so Saturday leaves the mask and the 9th and 23rd appear
    // as dates.
    late[1].start = at(16, 6); // works on until Saturday morning
    const FreeDays free = freeDays({weekends(), late});
    EXPECT_EQ(free.weekDays, 1) << "Sundays";
    EXPECT_EQ(free.dates, (QSet<QDate>{QDate(2027, 1, 9), QDate(2027, 1, 23)}));
    EXPECT_EQ(freeDays({weekends(), {}}).weekDays, 0) << "a machine without a plan always works";
}

TEST(FreeDays, ASingleHolidayGreysNothingElse) {
    const FreeDays free = freeDays({{{at(20), at(21)}}});
    EXPECT_EQ(free.weekDays, 0);
    EXPECT_EQ(free.dates, QSet<QDate>{QDate(2027, 1, 20)});
    EXPECT_TRUE(freeDays({{}, {}}).dates.isEmpty());
}

class ClosedTimesTest : public DatabaseTest {};

TEST_F(ClosedTimesTest, ReadsThePlanOfAllMachines) {
    // M1020270109000000 also begins with M1, so the row of M10 must not land in the list of M1.
    database().run(
        u"INSERT INTO z9tius (Id,TUClass,TUType) VALUES ('FES',15,2),('PRO',0,0);"
        "INSERT INTO z9tstf (Id,MachDate,Id_TU,EndTime) VALUES "
        "('1','M120270109000000','FES','20270111000000'),('2','M120270111000000','PRO','20270112000000'),"
        "('3','M1020270109000000','FES',''),('4','M1020270110000000','PRO','20270112000000')"_s);
    const QList<ClosedTimes> times = readClosedTimes({u"M1"_s, u"M10"_s, u"M2"_s}, at(1), at(31));
    ASSERT_EQ(times.size(), 3);
    ASSERT_EQ(times[0].size(), 1);
    EXPECT_EQ(times[0][0].end, at(11));
    ASSERT_EQ(times[1].size(), 1);
    EXPECT_EQ(times[1][0].end, at(10)) << "an open one ends where the next state begins";
    EXPECT_TRUE(times[2].isEmpty());
}
