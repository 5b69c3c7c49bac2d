#include "station/PlannedCalendar.h"
#include "core/common/VarnekUtiCommon.h"
#include "platform/clock.h"
#include "station/Settings.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

class PlannedCalendarTest : public DatabaseTest {
protected:
    ~PlannedCalendarTest() override {
        clockwork::unfreeze();
        database().run(u"DELETE FROM z9conf"_s);
        settings().read();
    }
};

// By the standard on Sundays at eight; 19 May 2024 is one.
TEST_F(PlannedCalendarTest, PlansOnItsDaysAndWhatWasMissed) {
    const struct {
        const char *last, *now;
        bool plans;
    } cases[] = {{"", "20240519090000", false}, // a new plant
                 {"20240512080000", "20240519075900", false},
                 {"20240512080000", "20240519080000", true},
                 {"20240519080000", "20240525230000", false},
                 {"20240518080000", "20240521100000", true},
                 {"20250519080000", "20240519090000", false}}; // the clock was wrong
    database().run(u"INSERT INTO z9mach (Id) VALUES ('M1')"_s);
    for (const auto &[last, now, plans] : cases) {
        clockwork::freezeAt(VarnekUtiCommon::StampToDate(QString::fromLatin1(now)));
        database().run(u"REPLACE INTO z9conf VALUES ('CENTRAL','AutoCalendarUpdatedLast','%1')"_s.arg(
            QLatin1StringView(last)));
        settings().read();
        PlannedCalendar calendar;
        calendar.askWhenDue();
        EXPECT_EQ(calendar.percentDone() < 100, plans) << last << ' ' << now;
        settings().read();
        PlannedCalendar afterwards;
        afterwards.askWhenDue();
        EXPECT_EQ(afterwards.percentDone(), 100) << "once: " << now;
    }
}
