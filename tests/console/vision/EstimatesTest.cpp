// What a preview tells over some seconds: the course of a value, and cycles.
#include "console/vision/CycleDetector.h"
#include "console/vision/TrendEstimator.h"
#include "platform/clock.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace console;

namespace {

class EstimatesTest : public testing::Test {
protected:
    EstimatesTest() { clockwork::freezeAt(QDateTime(QDate(2024, 3, 1), QTime(0, 1), Qt::UTC)); }
    ~EstimatesTest() override { clockwork::unfreeze(); }
};

} // namespace

TEST_F(EstimatesTest, ThePolynomialFollowsTheSamples) {
    TrendEstimator trend;
    EXPECT_EQ(trend.TrendSpread(), -1);
    trend.TrendSample(99); // begins the first window
    for (int half = 0; half < 10; ++half, clockwork::step(500))
        trend.TrendSample(half * half + 10); // 4 t^2 + 10
    EXPECT_EQ(trend.bestDegree(), -1);
    EXPECT_NEAR(trend.TrendSpread(), 8.1, 1e-6);
    EXPECT_NEAR(trend.PLMC(2), 0, 0.01);
    ASSERT_EQ(trend.coefficients().size(), 4);
    EXPECT_NEAR(trend.coefficients()[0], 4, 0.01);
    EXPECT_NEAR(trend.coefficients()[1], 0, 0.02);
    EXPECT_NEAR(trend.coefficients()[2], 10, 0.02);
    EXPECT_EQ(trend.coefficients()[3], 0);
    trend.TrendSample(110); // at 5.0 seconds
    EXPECT_GE(trend.bestDegree(), 2);
    clockwork::step(2000);
    trend.TrendSample(206); // at 7.0 seconds the next window begins
    EXPECT_EQ(trend.TrendSpread(), -1);
}

TEST_F(EstimatesTest, DegreesNeedEnoughSamples) {
    for (const int samples : {3, 4}) {
        TrendEstimator trend;
        trend.TrendSample(0);
        for (int i = 0; i < samples; ++i, clockwork::step(1000))
            trend.TrendSample(i == 1 ? 50 : i);
        clockwork::step(5000 - 1000 * samples);
        trend.TrendSample(7);
        EXPECT_EQ(trend.bestDegree(), samples == 3 ? -1 : 2);
    }
}

TEST_F(EstimatesTest, PixelsCompleteACycle) {
    // When the pixel gets brighter and darker, and whether that is a cycle of 5 to 7 seconds.
    const struct {
        int rises;
        int falls;
        bool isCycle;
    } cases[] = {{1000, 4000, true}, {3000, 5600, true}, {2600, 3400, false}, {200, 2400, false}};
    for (const auto &[rises, falls, isCycle] : cases) {
        CycleDetector cycles;
        ui::PictureBox preview;
        preview.resize(3, 3);
        const auto show = [&](int color) {
            preview.setBackColor(color);
            return cycles.AutoProcess(preview);
        };
        EXPECT_EQ(show(0x808080), 0);
        EXPECT_EQ(show(0x808080), 0);
        clockwork::step(rises);
        EXPECT_EQ(show(0xF0F0F0), 0);
        clockwork::step(falls - rises);
        EXPECT_EQ(show(0x101010), 0);
        EXPECT_EQ(show(0x101010), isCycle ? 4 : 0) << rises; // the last column and line have no colour
        clockwork::step(7100);
        EXPECT_EQ(show(0x808080), 0);
    }
}
