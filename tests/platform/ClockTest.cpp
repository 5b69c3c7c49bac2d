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
