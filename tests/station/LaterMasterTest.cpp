// The station of a server that comes back after the other one has taken its place.
#include "station/Settings.h"
#include "station/company.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

// Each of the two servers has a term in its own z9conf, and laterMaster() names the other one only
// while that term is the higher one.
class LaterMasterTest : public DatabaseTest {
protected:
    // REPLACE overwrites the rows of the call before, so one test can try several terms in turn.
    static void setTerm(const ScratchDatabase &plant, const QString &isActive, int term, int otherPort) {
        plant.run(
            u"REPLACE INTO z9conf (Id_Devi,Var,Val) VALUES ('CENTRAL','RecoveryActive','%1'),"
            "('CENTRAL','RecoveryTerm','%2'),('CENTRAL','RecoveryIP','127.0.0.1'),('CENTRAL','RecoveryPort','%3')"_s
                .arg(isActive, QString::number(term), QString::number(otherPort)));
    }
};

TEST_F(LaterMasterTest, IsFoundWhereItWorks) {
    TestServer other;
    const ScratchDatabase its(other, database().directorySchema());
    // The other server stays active at term 2 and points back here. Below, only this side changes.
    setTerm(its, u"1"_s, 2, TestServer::shared().port());
    const auto found = [&](const char *isActive, int term) {
        setTerm(database(), QString::fromLatin1(isActive), term, other.port());
        EXPECT_TRUE(settings().read());
        return company::laterMaster();
    };
    EXPECT_EQ(found("1", 1), u"127.0.0.1:"_s + QString::number(other.port()));
    EXPECT_EQ(found("1", 2), QString()) << "a copy";
    EXPECT_EQ(found("1", 3), QString()) << "this one has taken over since";
    EXPECT_EQ(found("0", 1), QString());
    // Flag and term are those of the first case again, so only the stopped server can empty the
    // answer.
    other.stop();
    EXPECT_EQ(found("1", 1), QString()) << "nobody else is there";
}
