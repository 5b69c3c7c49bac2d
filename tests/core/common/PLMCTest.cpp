/*
 * Checks polynomial fits over time series whose exact result is known, and estimates made from
 * them. The helper builds each series around noon, then PLMC fits it or estimates a value at a
 * later moment.
 */
#include "core/common/PLMC.h"

#include <gtest/gtest.h>

namespace {

const QDateTime zero(QDate(1899, 12, 30), QTime(0, 0), Qt::UTC);
const QDateTime noon(QDate(2024, 5, 6), QTime(12, 0), Qt::UTC);

PLMC::Series series(const QDateTime &start, const QList<std::pair<int, double>> &points) {
    PLMC::Series made{.start = start, .end = start};
    for (const auto &[seconds, value] : points) {
        made.dates << noon.addSecs(seconds);
        made.values << value;
    }
    return made;
}

} // namespace

TEST(PLMCTest, FitsALine) {
    PLMC::Series points = series(noon, {{0, 2}, {1, 4}, {2, 6}});
    const auto fit = PLMC::fit(1, points);
    ASSERT_TRUE(fit);
    ASSERT_EQ(fit->coefficients.size(), 3);
    EXPECT_NEAR(fit->coefficients[0], 2, 1e-9);
    EXPECT_NEAR(fit->coefficients[1], 0, 1e-9);
    EXPECT_NEAR(fit->values[2], 6, 1e-9);
    EXPECT_NEAR(fit->error, 0, 1e-9);
    // The helper leaves end equal to start; the fit moves it to the last date.
    EXPECT_EQ(points.end, noon.addSecs(2));
}

// Seconds since 1899 have ten digits: the slope must still be right.
TEST(PLMCTest, KeepsItsPrecisionFarFromTheStart) {
    PLMC::Series points = series(zero, {{0, 10}, {600, 10.6}, {1200, 11.2}, {1800, 11.8}});
    const auto fit = PLMC::fit(1, points);
    ASSERT_TRUE(fit);
    // A rise of 0.6 in 600 seconds makes a slope of 0.001 a second.
    EXPECT_NEAR(fit->coefficients[0], 0.001, 1e-12);
    EXPECT_NEAR(fit->values[3], 11.8, 1e-9);
    EXPECT_EQ(points.start, zero);
}

TEST(PLMCTest, RefusesWhatDeterminesNothing) {
    // Two points are too few for a line here, as five are for degree 4 below.
    PLMC::Series two = series(noon, {{0, 2}, {1, 4}});
    EXPECT_FALSE(PLMC::fit(1, two));
    PLMC::Series sameMoment = series(noon, {{5, 2}, {5, 4}, {5, 6}});
    EXPECT_FALSE(PLMC::fit(1, sameMoment));
    // Points of one moment give no slope, but degree 0 needs none.
    EXPECT_TRUE(PLMC::fit(0, sameMoment));
}

TEST(PLMCTest, EstimatesWithTheBestDegree) {
    // The values are (seconds + 1) squared, so second 9 must give 100.
    PLMC::Series parabola = series(noon, {{0, 1}, {1, 4}, {2, 9}, {3, 16}, {4, 25}});
    const auto estimation = PLMC::Estimate(2, parabola, noon.addSecs(9));
    ASSERT_TRUE(estimation);
    EXPECT_EQ(estimation->degree, 2);
    EXPECT_NEAR(estimation->value, 100, 1e-6);
    EXPECT_FALSE(PLMC::Estimate(4, parabola, noon));
}
