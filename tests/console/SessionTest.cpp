/*
 * Two tests of how the program keeps companies apart and lives through a lost database server. A
 * Session::Turn makes its session the current one for the length of a scope, and global calls such
 * as edb(), the lookup and the log follow it. When a turn ends, the session before it counts
 * again. What was written is checked with run() of the scratch databases, which names its company
 * itself and needs no turn.
 */
#include "core/db/VarnekLogWin.h"
#include "core/localstore/VarnecPDB.h"
#include "tests/console/ConsoleTest.h"

using namespace Qt::StringLiterals;

class SessionTest : public ConsoleTest {};

// Two companies are open at a time, and each document reads and writes its own.
TEST_F(SessionTest, EachCompanyHasItsOwn) {
    const ScratchDatabase &one = database();
    const ScratchDatabase other;
    one.run(u"INSERT INTO z9devi (Id) VALUES ('TERM1')"_s);
    other.run(u"INSERT INTO z9devi (Id) VALUES ('OFFICE')"_s);
    const auto first = sessionOf(one), second = sessionOf(other);
    const auto devices = [] { return columnTexts({.table = u"Devi"_s}); };
    // Held to the end of the test, so the devices read after the inner block show whether the
    // nested turns gave the first session back.
    const Session::Turn turn(*first);
    EXPECT_EQ(devices(), QStringList{u"TERM1"_s});
    // What is remembered of one company is no answer for the other.
    const auto lookUp = [] { return VarnecPDB::LookupFieldValue(u"Devi"_s, u"Id=TERM1"_s, u"Id"_s); };
    EXPECT_EQ(lookUp(), u"TERM1"_s);
    {
        const Session::Turn inner(*second);
        EXPECT_EQ(lookUp(), QString());
        EXPECT_EQ(devices(), QStringList{u"OFFICE"_s});
        DbTransaction change;
        EXPECT_EQ(edb().execute(u"UPDATE z9devi SET Id='OFFICE2'"_s), 1);
        change.commit();
        VarnekLogWin::WriteLogRecord(2, u"SaveChanges"_s, u"changed"_s);
        // The first session takes a turn again while the second one's is still open, so turns must
        // nest in any order of sessions.
        const Session::Turn again(*first); // a timer of the other document
        EXPECT_EQ(lookUp(), u"TERM1"_s);
        EXPECT_EQ(devices(), QStringList{u"TERM1"_s});
        EXPECT_EQ(program().account.directorySchema, one.directorySchema());
    }
    EXPECT_EQ(devices(), QStringList{u"TERM1"_s});
    EXPECT_EQ(other.run(u"SELECT Id FROM z9devi"_s).trimmed(), u"OFFICE2"_s);
    EXPECT_EQ(other.run(u"SELECT Text FROM z9logs"_s).trimmed(), u"changed"_s);
    EXPECT_EQ(one.run(u"SELECT COUNT(*) FROM z9logs"_s).trimmed(), u"0"_s);
    // The mark of the transaction is no setting of the installation.
    EXPECT_EQ(other.run(u"SELECT COUNT(*) FROM z9conf WHERE Id_Devi='CENTRAL'"_s).trimmed(), u"0"_s);
}

TEST_F(SessionTest, ComesBackWithItsServerAndLogsWhatWaited) {
    TestServer &server = ownServer();
    const ScratchDatabase company(server);
    const auto session = sessionOf(company, server), other = sessionOf(database());
    const auto log = [](Session &of, int level, const QString &text) {
        const Session::Turn turn(of);
        VarnekLogWin::WriteLogRecord(level, u"Test"_s, text);
    };
    server.stop();
    log(*session, VarnekLogWin::Error, u"A"_s);
    // This company lies on another server, which still runs. Its entry must get through and stay
    // out of the rows that wait for the stopped one.
    log(*other, VarnekLogWin::Normal, u"of another company"_s);
    {
        const Session::Turn turn(*session);
        EXPECT_EQ(edb().query(u"SELECT 1"_s), nullptr);
    }
    server.start();
    // The first entry after the return brings the waiting one along, and in front of it: A gets
    // the lower Id, then comes B.
    log(*session, VarnekLogWin::Normal, u"B"_s);
    const QStringList rows =
        company.run(u"SELECT CONCAT(Type,' ',Text) FROM z9logs ORDER BY Id"_s).trimmed().split(u'\n');
    ASSERT_EQ(rows.size(), 2) << rows.join(u'\n').toStdString();
    EXPECT_TRUE(rows[0].startsWith(u"2 "_s) && rows[0].contains(u" DELAYED SINCE "_s) &&
                rows[0].endsWith(u": A"_s))
        << rows[0].toStdString();
    EXPECT_EQ(rows[1], u"2 B"_s);
    EXPECT_EQ(database().run(u"SELECT Text FROM z9logs"_s).trimmed(), u"of another company"_s);
    {
        const Session::Turn turn(*session);
        EXPECT_NE(edb().query(u"SELECT 1"_s), nullptr);
    }
    server.stop();
    server.start();
    log(*session, VarnekLogWin::Normal, u"C"_s);
    // A and B hold the Ids 1 and 2. Had the second restart repeated the delayed entry, another row
    // would stand beside C.
    EXPECT_EQ(company.run(u"SELECT Text FROM z9logs WHERE Id>2"_s), u"C\n"_s) << "once";
}
