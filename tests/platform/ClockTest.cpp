#include "platform/clock.h"
#include <gtest/gtest.h>

TEST(Clock, StepsTimeAndTicksTogether) {
    const QDateTime summer(QDate(2026, 3, 29), QTime(1, 59, 59), Qt::UTC);
    clockwork::freezeAt(summer);
    const qint64 ticks = clockwork::tickCount();
    clockwork::step(2000);
    EXPECT_EQ(clockwork::localNow(), QDateTime(QDate(2026, 3, 29), QTime(2, 0, 1), Qt::UTC))
        << "the hour that the clocks skip is an ordinary hour here";
    EXPECT_EQ(clockwork::tickCount(), ticks + 2000);
    EXPECT_EQ(clockwork::millisecondsToday(), 7201000);
    clockwork::unfreeze();
}

TEST(Clock, KnowsTheHourThatComesTwice) {
    const QByteArray zone = qgetenv("TZ");
    qputenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3");
    tzset();
    const QDate day(2026, 10, 25); // 3:00 is 2:00 again
    for (const auto &[utc, isSecond] : {std::pair(QTime(0, 59, 59), false),
                                        {QTime(1, 0), true},
                                        {QTime(1, 59, 59), true},
                                        {QTime(2, 0), false}})
        EXPECT_EQ(clockwork::isTimeRepeated(QDateTime(day, utc, Qt::UTC)), isSecond)
            << utc.toString().toStdString();
    zone.isNull() ? qunsetenv("TZ") : qputenv("TZ", zone);
    tzset();
}
