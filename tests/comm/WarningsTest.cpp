/*
 * Checks that a Qt warning, but not an info message, reaches the z9logs table once the warnings
 * are being logged.
 */
#include "comm/warnings.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

class WarningsTest : public DatabaseTest {
protected:
    // Gives Qt its default handler back, so that messages after this test no longer go to the log.
    ~WarningsTest() override { qInstallMessageHandler(nullptr); }
};

TEST_F(WarningsTest, StandInTheLog) {
    VarnekCom::logWarnings();
    qWarning().noquote() << "Incoming buffer full, dropped" << u"Upd Unit"_s;
    qInfo() << "not this";
    EXPECT_EQ(database().run(u"SELECT Type,Text FROM z9logs WHERE Text LIKE 'Incoming%'"_s),
              u"3\tIncoming buffer full, dropped Upd Unit\n"_s);
}
