#include "scheduling/scheduleTimes.h"
#include "core/common/VarnekUtiCommon.h"
#include "data/people/Pers.h"
#include "platform/clock.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;
using modGUI_Uti::ScheduleInputs;

namespace {

const QDateTime now(QDate(2027, 1, 13), QTime(10, 0), Qt::UTC);

// 600 pieces, 6 a minute, 10 minutes of set-up.
ScheduleInputs order() {
    return {.date = u"14/01/2027"_s,
            .time = u"06:00:00"_s,
            .quantity = u"0"_s,
            .target = u"600"_s,
            .setupTime = u"10"_s,
            .teardownTime = u"0"_s,
            .cycleTime = u"1"_s,
            .cycleQuantity = u"6"_s,
            .machine = u"M1"_s,
            .product = u"P1"_s,
            .status = 1,
            .unitSeconds = 60};
}

class ScheduleTimesTest : public DatabaseTest {
protected:
    ScheduleTimesTest() { clockwork::freezeAt(now); }
    ~ScheduleTimesTest() override { clockwork::unfreeze(); }
    static QString endOf(const ScheduleInputs &inputs) {
        const auto end = modGUI_Uti::GetScheduleEnd(inputs, true);
        return end ? end->date + u' ' + end->time + u' ' + QString::number(end->seconds) : u"none"_s;
    }
};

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
        inputs.*wrong.input = QString::fromLatin1(wrong.text);
        const auto fault = modGUI_Uti::ValidateScheduleInputs(inputs);
        ASSERT_TRUE(fault) << wrong.box;
        EXPECT_EQ(fault->type, wrong.type) << wrong.box;
        EXPECT_EQ(fault->box, wrong.box);
    }
    ScheduleInputs inputs = order();
    inputs.time.clear();
    inputs.startedDate = u"13/01/2027"_s;
    EXPECT_FALSE(modGUI_Uti::ValidateScheduleInputs(inputs));
    EXPECT_EQ(inputs.time + inputs.startedTime, u"00:00:0000:00:00"_s);
}

TEST_F(ScheduleTimesTest, EstimatesFromWhatIsTyped) {
    EXPECT_EQ(endOf(order()), u"14/01/2027 07:50:00 6600"_s);
    ScheduleInputs started = order();
    started.startedDate = u"15/01/2027"_s;
    started.estimationMethod = 1;
    started.quantity = u"300"_s;
    EXPECT_EQ(endOf(started), u"15/01/2027 01:00:00 3600"_s) << "half of it is made";
    started.estimationMethod = 0;
    EXPECT_EQ(endOf(started), u"15/01/2027 01:50:00 6600"_s);
    // It runs since two hours: half of it is left, and the machine reaches half of what it could.
    database().run(u"INSERT INTO z9peri (Id,Min) VALUES ('DAY',1440);"
                   "INSERT INTO z9oees (Id,OEE1TT,OEE1A,OEE1P,OEE1Q) VALUES ('M2',1,1,1,0.5)"_s);
    ScheduleInputs running = started;
    running.status = 2;
    running.machine = u"M2"_s;
    running.startedDate = u"13/01/2027"_s;
    running.startedTime = u"08:00:00"_s;
    running.estimationMethod = 1;
    EXPECT_EQ(endOf(running), u"13/01/2027 11:50:00 6600"_s);
    running.estimationMethod = 0;
    EXPECT_EQ(endOf(running), u"13/01/2027 11:00:00 6600"_s) << "the rest goes on now";
    ScheduleInputs postponed = running;
    postponed.estimationMethod = 1;
    postponed.status = 3;
    EXPECT_EQ(endOf(postponed), u"14/01/2027 07:50:00 6600"_s);
    ScheduleInputs none = order();
    none.target = u"0"_s;
    EXPECT_EQ(endOf(none), u"14/01/2027 06:00:00 0"_s) << "as it begins";
    none.date = u"12/01/2027"_s;
    EXPECT_EQ(endOf(none), u"13/01/2027 10:00:00 0"_s) << "now";
    none.target = u"x"_s;
    EXPECT_EQ(endOf(none), u"none"_s);
    ScheduleInputs ended = order();
    ended.status = 5;
    EXPECT_EQ(endOf(ended), u"none"_s);
}

TEST_F(ScheduleTimesTest, ComparesTypedDatesByTheirMeaning) {
    EXPECT_TRUE(modGUI_Uti::SameDateTexts(u"1/2/2027"_s, u"01/02/2027 00:00:00"_s));
    EXPECT_TRUE(modGUI_Uti::SameDateTexts({}, {}));
    EXPECT_FALSE(modGUI_Uti::SameDateTexts({}, u"01/02/2027"_s));
}
