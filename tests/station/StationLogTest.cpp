// What an administrator reads in the log when the station can't do its work.
#include "platform/clock.h"
#include "station/database.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

class StationLogTest : public DatabaseTest {
protected:
    // Time stands still from here on and moves only by step, so ten minutes pass without waiting.
    StationLogTest() { clockwork::freezeAt(clockwork::localNow()); }
    ~StationLogTest() override { clockwork::unfreeze(); }
    // The query fails in every round; guarded keeps the error from ending the loop and leaves it
    // to the log, which is caught from stderr.
    static std::string readEachSecond(int seconds) {
        testing::internal::CaptureStderr();
        for (int second = 0; second < seconds; ++second) {
            database::guarded([] { database::query(u"SELECT Gone FROM z9mach"_s); });
            clockwork::step(1000);
        }
        return testing::internal::GetCapturedStderr();
    }
};

TEST_F(StationLogTest, TellsOnceAndWhyWhatFailsEachSecond) {
    const QString text = QString::fromStdString(readEachSecond(600));
    EXPECT_EQ(text.count(u"Unknown column 'Gone'"), 1) << text.toStdString();
    EXPECT_EQ(readEachSecond(1), "");
    // Two quiet minutes make the same error news again.
    clockwork::step(120'000); // all was well meanwhile
    EXPECT_NE(readEachSecond(1), "");
}
