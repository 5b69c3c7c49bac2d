#include "core/common/modCommon.h"
#include "core/system/ProgramState.h"
#include "platform/paths.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

using namespace Qt::StringLiterals;

class AddOnsTest : public DatabaseTest {
protected:
    AddOnsTest() {
        paths::setProgramFolder(QStringLiteral(TARSK_ADDONS));
        program().company.CurrentCompanyId = u"Test"_s;
    }
    ~AddOnsTest() override { paths::setProgramFolder({}); }

    bool invoke(const QString &action) {
        return modCommon::InvokeAddOn(u"Schedule"_s, action, u"1,2"_s, message);
    }
    static QString log() { return database().run(u"SELECT Type,Text FROM z9logs ORDER BY Id"_s); }

    QString message;
};

TEST_F(AddOnsTest, AnswerAndLogOnlyWhatFailed) {
    EXPECT_TRUE(invoke(u"StartWorkingOrder"_s));
    EXPECT_EQ(message, u"Schedule/StartWorkingOrder 1,2");
    EXPECT_FALSE(invoke(u"refuse"_s));
    EXPECT_FALSE(invoke(u"fail"_s));
    EXPECT_EQ(log(), u"4\tError executing refuse, reason: Schedule/refuse 1,2\n4\tbroken\n"_s);
}

TEST_F(AddOnsTest, ThatAreMissingAreNoFailure) {
    for (const QString &company : {u"Other"_s, u"../addons/Test"_s, QString()}) {
        program().company.CurrentCompanyId = company;
        EXPECT_FALSE(invoke(u"StartWorkingOrder"_s));
    }
    EXPECT_EQ(log(), QString());
}

TEST(ServerState, IsToldInWords) {
    useTexts();
    QString message = u"old"_s;
    EXPECT_TRUE(modCommon::CheckServerAvailable(0, message));
    EXPECT_EQ(message, u"");
    EXPECT_FALSE(modCommon::CheckServerAvailable(2, message));
    EXPECT_EQ(message, u"Server not available: in maintenance");
}
