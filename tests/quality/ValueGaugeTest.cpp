#include "quality/ValueGauge.h"

#include <gtest/gtest.h>

TEST(ValueGaugeTest, ReachesFromOneAlarmLimitToTheOther) {
    Meas measure;
    measure.LAL = 5, measure.LCL = 9, measure.UCL = 11, measure.UAL = 15;
    const ValueGauge gauge{measure, 100, 200};
    EXPECT_DOUBLE_EQ(gauge.placeOf(11), 180);
    EXPECT_DOUBLE_EQ(gauge.placeOf(16), 80) << "a limit outside stays where it belongs";
    const struct {
        std::optional<float> value;
        double top, height;
        ValueGauge::Kind kind;
    } cases[]{{10, 200, 100, ValueGauge::InControl},    {11, 180, 120, ValueGauge::InControl},
              {12, 160, 140, ValueGauge::OutOfControl}, {5, 300, 0, ValueGauge::OutOfControl},
              {15, 100, 200, ValueGauge::Nothing},      {4, 100, 200, ValueGauge::Nothing},
              {{}, 100, 200, ValueGauge::Nothing}};
    for (const auto &each : cases) {
        const ValueGauge::Bar bar = gauge.barOf(each.value);
        EXPECT_DOUBLE_EQ(bar.top, each.top) << each.value.value_or(-1);
        EXPECT_DOUBLE_EQ(bar.height, each.height) << each.value.value_or(-1);
        EXPECT_EQ(bar.kind, each.kind) << each.value.value_or(-1);
    }
}
