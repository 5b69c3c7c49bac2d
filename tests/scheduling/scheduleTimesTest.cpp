/*
 * Checks how typed schedule inputs are validated and how typed dates are compared. One valid set
 * of inputs is spoiled in a single box at a time, so the type and box of the reported fault can be
 * traced to that box.
 */
#include "scheduling/scheduleTimes.h"
#include "core/common/VarnekUtiCommon.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using modGUI_Uti::ScheduleInputs;

namespace {

// Leaves startedDate and startedTime empty; a test that wants them fills them in.
ScheduleInputs order() {
    return {.date = u"14/01/2027"_s,
            .time = u"06:00:00"_s,
            .quantity = u"0"_s,
            .target = u"600"_s,
            .setupTime = u"10"_s,
            .teardownTime = u"0"_s,
            .cycleTime = u"1"_s,
            .cycleQuantity = u"6"_s};
}

} // namespace

TEST(ScheduleInputs, NameTheFirstWrongBox) {
    using namespace VarnekUtiCommon;
    const struct {
        QString ScheduleInputs::*input;
        const char *text;
        int type, box;
    } cases[] = {
        {&ScheduleInputs::date, "", DateValue, 9},
        {&ScheduleInputs::startedDate, "soon", DateValue, 1},
        {&ScheduleInputs::time, "25:00:00", TimeWithSecondsValue, 8},
        {&ScheduleInputs::quantity, "x", NumberValue, 2},
        {&ScheduleInputs::target, "", NumberValue, 3},
        {&ScheduleInputs::setupTime, "x", NumberValue, 4},
        {&ScheduleInputs::teardownTime, "x", NumberValue, 5},
        {&ScheduleInputs::cycleTime, "x", NumberValue, 6},
        {&ScheduleInputs::cycleQuantity, "x", NumberValue, 7},
    };
    for (const auto &wrong : cases) {
        ScheduleInputs inputs = order();
        inputs.checksQuantity = true;
        // The pointer to member lets one loop serve all boxes: the third row puts 25:00:00 into
        // time and expects TimeWithSecondsValue for box 8.
        inputs.*wrong.input = QString::fromLatin1(wrong.text);
        const auto fault = modGUI_Uti::ValidateScheduleInputs(inputs);
        // Stops the test here if there is no fault, as the next lines dereference it.
        ASSERT_TRUE(fault) << wrong.box;
        EXPECT_EQ(fault->type, wrong.type) << wrong.box;
        EXPECT_EQ(fault->box, wrong.box);
    }
    ScheduleInputs inputs = order();
    inputs.time.clear();
    inputs.startedDate = u"13/01/2027"_s;
    EXPECT_FALSE(modGUI_Uti::ValidateScheduleInputs(inputs));
    // Validation also writes to its argument: both blank times have become 00:00:00, here joined
    // into one text.
    EXPECT_EQ(inputs.time + inputs.startedTime, u"00:00:0000:00:00"_s);
}

TEST(ScheduleInputs, ComparesTypedDatesByTheirMeaning) {
    EXPECT_TRUE(modGUI_Uti::SameDateTexts(u"1/2/2027"_s, u"01/02/2027 00:00:00"_s));
    EXPECT_TRUE(modGUI_Uti::SameDateTexts({}, {}));
    EXPECT_FALSE(modGUI_Uti::SameDateTexts({}, u"01/02/2027"_s));
}
