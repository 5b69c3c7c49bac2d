/*
 * Checks the clock that tests can freeze and step, and the arithmetic around the two nights when
 * summer time starts and ends. The first test freezes a clock shared by the process, so it must
 * unfreeze it for later tests. The other two pass explicit times under InZone.
 */
#include "platform/clock.h"
#include "tests/support/InZone.h"
#include <gtest/gtest.h>

TEST(Clock, StepsTimeAndTicksTogether) {
    const QDateTime summer(QDate(2026, 3, 29), QTime(1, 59, 59), Qt::UTC);
    clockwork::freezeAt(summer);
    const qint64 ticks = clockwork::tickCount();
    clockwork::step(2000);
    EXPECT_EQ(clockwork::localNow(), QDateTime(QDate(2026, 3, 29), QTime(2, 0, 1), Qt::UTC))
        << "the hour that the clocks skip is an ordinary hour here";
    EXPECT_EQ(clockwork::tickCount(), ticks + 2000);
    // Two hours and one second after midnight: 2 * 3600000 + 1000.
    EXPECT_EQ(clockwork::millisecondsToday(), 7201000);
    clockwork::unfreeze();
}

TEST(Clock, KnowsTheHourThatComesTwice) {
    const InZone withSummerTime;
    const QDate day(2026, 10, 25); // 3:00 is 2:00 again
    // The zone turns back at 1:00 UTC, so 1:00 to 1:59:59 UTC is the second pass through 2:00 to
    // 2:59:59.
    for (const auto &[utc, isSecond] : {std::pair(QTime(0, 59, 59), false),
                                        {QTime(1, 0), true},
                                        {QTime(1, 59, 59), true},
                                        {QTime(2, 0), false}})
        EXPECT_EQ(clockwork::isTimeRepeated(QDateTime(day, utc, Qt::UTC)), isSecond)
            << utc.toString().toStdString();
}

TEST(Clock, KnowsHowLongANightIs) {
    const InZone withSummerTime;
    // The UTC mark only carries wall-clock digits; 22:00 to 6:00 gives 7, not 8, when 2:00 to 3:00
    // is skipped.
    const auto hours = [](const char *from, const char *to) {
        const auto at = [](const char *time) {
            QDateTime moment = QDateTime::fromString(QLatin1String(time), Qt::ISODate);
            moment.setTimeSpec(Qt::UTC);
            return moment;
        };
        return double(clockwork::secondsBetween(at(from), at(to))) / 3600;
    };
    EXPECT_EQ(hours("2031-03-29T22:00", "2031-03-30T06:00"), 7);
    EXPECT_EQ(hours("2031-03-30T01:30", "2031-03-30T03:00"), 0.5);
    EXPECT_EQ(hours("2031-03-30T01:00", "2031-03-30T02:00"), 1);
    EXPECT_EQ(hours("2031-03-30T02:00", "2031-03-30T03:00"), 0);
    EXPECT_EQ(hours("2031-10-25T22:00", "2031-10-26T06:00"), 9);
    EXPECT_EQ(hours("2031-10-26T02:30", "2031-10-26T03:00"), 1.5) << "also the second time";
    EXPECT_EQ(hours("2031-10-26T06:00", "2031-10-26T22:00"), 16);
}
