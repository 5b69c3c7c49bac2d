// The main server, the recovery server and what happens when one goes.
#include "core/db/EDB.h"
#include "core/db/companyDatabase.h"
#include "core/system/DatabaseSettings.h"
#include "core/system/RunTimeError.h"
#include "platform/clock.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

// Not built on DatabaseTest, since these tests start and stop servers of their own and open the
// database at a moment they choose.
class ServersTest : public testing::Test {
protected:
    ServersTest() { resetProgram(); }
    // The connection object outlives each test. Recovery services are taken away because their
    // functions may refer to local variables of the test, and the clock is released because some
    // tests freeze it.
    ~ServersTest() override {
        edb().setBolOnlyOffline(false);
        edb().setRecoveryServices({});
        edb().TerminateWin();
        clockwork::unfreeze();
    }

    // An empty string means success; otherwise it is the message for the user.
    static QString initialize() { return openCompanyDatabase(edb()); }
};

TEST_F(ServersTest, GoesOnWithOpenSelectionsWhenTheServerRestarts) {
    TestServer server;
    const ScratchDatabase database(server);
    database.run(
        u"INSERT INTO z9unit VALUES ('a',1),('b',2),('c',3); INSERT INTO z9conf VALUES ('CENTRAL','PortBase','1701')"_s);
    database.open();
    // The port comes from the z9conf row inserted above, so it shows that opening has read the
    // company's settings.
    EXPECT_EQ(program().company.CurrentSrvPort, 1701);
    QStringList seen;
    for (EdbRows units({.table = u"Unit"_s}); units; units.next()) {
        // The server goes down while the outer selection stands on its second row. The inner
        // selection then needs a new connection, and the outer one must still move on to c.
        if (units.text("Id") == u"b"_s) {
            server.kill();
            server.start();
        }
        EdbRows again({.table = u"Unit"_s, .where = u"Id="_s + sqlText(units.text("Id"))});
        seen << again.text("Id") + units.text("Order");
    }
    EXPECT_EQ(seen, QStringList({u"a1"_s, u"b2"_s, u"c3"_s}));
    EXPECT_EQ(edb().execute(u"INSERT INTO z9unit VALUES ('d',4)"_s), 1);
}

// An administrator has changed it while the program ran.
TEST_F(ServersTest, ConnectsAnewWithANewPassword) {
    TestServer server;
    const ScratchDatabase database(server);
    server.run(u"CREATE USER terminal@'%' IDENTIFIED BY 'former'; GRANT ALL ON *.* TO terminal@'%'"_s);
    const QTemporaryDir folder;
    // Opening for writing empties the file, and leaving the function closes it, so its content is
    // complete before anybody reads it.
    const auto write = [&](const char *password) {
        QFile file(folder.filePath(u"database.ini"_s));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write("user=terminal\npassword=" + QByteArray(password));
        return file.fileName();
    };
    database.open();
    // Follows open() so that the account from the file replaces the one in use before. The
    // connection is then made as terminal.
    ASSERT_TRUE(readDatabaseSettings(write("former"), program().account));
    ASSERT_EQ(initialize(), QString());
    // A changed password does not end sessions that are already logged in. Only the restart below
    // forces a log-in with it.
    server.run(u"ALTER USER terminal@'%' IDENTIFIED BY 'new'"_s);
    // The test does not read the file again: the program has to do so itself when the former
    // password is refused.
    write("new");
    server.kill();
    server.start();
    EXPECT_FALSE(EdbRows({.table = u"Unit"_s}).failed());
    EXPECT_EQ(edb().execute(u"INSERT INTO z9unit VALUES ('a',1)"_s), 1);
}

TEST_F(ServersTest, ChangesToTheRecoveryServer) {
    TestServer main;
    const ScratchDatabase first(main);
    // Both servers get a schema of the same name, so the program finds its company on either. The
    // row put into this one shows later which server answered.
    const ScratchDatabase second(TestServer::shared(), first.directorySchema());
    second.run(u"INSERT INTO z9unit VALUES ('second',1)"_s);
    first.open();
    main.stop();
    QString adopted;
    // The address is set only when the program asks for it, so adopting the right server also
    // shows that readAddress was called.
    edb().setRecoveryServices({.readAddress =
                                   [] {
                                       program().company.RecoveryServerIP = u"127.0.0.1"_s;
                                       program().company.RecoveryServerPort = TestServer::shared().port();
                                   },
                               .makeMainServer = [&](const QString &company) { adopted = company; }});
    // With a frozen clock, time passes only where the waiting code moves it. The 20 seconds below
    // are therefore exact and cost no real time.
    clockwork::freezeAt(clockwork::localNow());
    const qint64 start = clockwork::tickCount();
    EXPECT_EQ(initialize(), QString());
    EXPECT_EQ(clockwork::secondsSince(start), 20) << "a server that only restarts is waited for";
    EXPECT_TRUE(edb().BolOnline());
    EXPECT_EQ(adopted, u"0000000001"_s);
    EXPECT_EQ(EdbRows({.table = u"Unit"_s}).text("Id"), u"second"_s);
}

// A server that answers questions is not away, though it takes no further connection.
TEST_F(ServersTest, StaysWithAServerThatCanBeRead) {
    TestServer main;
    const ScratchDatabase first(main);
    first.open();
    // The account may hold a single connection. Reading takes it, and the one for writing is
    // refused by a server that is otherwise well.
    first.run(
        u"CREATE USER few@'%' IDENTIFIED BY 'test' WITH MAX_USER_CONNECTIONS 1; GRANT ALL ON *.* TO few@'%'"_s);
    program().account.user = u"few"_s;
    program().account.password = u"test"_s;
    // The recovery server is within reach, so staying with the main one is a decision and not a
    // lack of choice.
    program().company.RecoveryServerIP = u"127.0.0.1"_s;
    program().company.RecoveryServerPort = TestServer::shared().port();
    clockwork::freezeAt(clockwork::localNow());
    // The message names the writing side, while the checks below show that reading still works.
    EXPECT_TRUE(initialize().contains(u" to write "_s));
    EXPECT_TRUE(edb().BolOnline());
    EXPECT_FALSE(EdbRows({.table = u"Unit"_s}).failed());
}

TEST_F(ServersTest, TellsTheFailureWhenNoServerAnswers) {
    TestServer main;
    const ScratchDatabase first(main);
    first.open();
    main.stop();
    const QString error = initialize();
    // 08S01 is the SQLSTATE for a broken communication link. It follows the name of the source in
    // the message for the user, but stands first in the error of a single statement below.
    EXPECT_TRUE(error.startsWith(u"Could not connect through tarskZ9Connector.DB: 08S01 "_s))
        << error.toStdString();
    EXPECT_FALSE(edb().BolOnline());
    EXPECT_TRUE(EdbRows({.table = u"Unit"_s}).failed());
    QString writeError;
    EXPECT_EQ(edb().execute(u"DELETE FROM z9unit"_s, {}, &writeError), -1);
    EXPECT_TRUE(writeError.startsWith(u"08S01 "_s));
}

// Writing finds its server again without a read, and after a while of silence between two attempts.
TEST_F(ServersTest, WritesAgainWhenTheServerIsBack) {
    TestServer server;
    const ScratchDatabase database(server);
    database.open();
    clockwork::freezeAt(clockwork::localNow());
    // UUID() gives each row its own key, so that a repeated insert cannot fail as a duplicate.
    const QString insertion = u"INSERT INTO z9unit VALUES (UUID(),1)"_s;
    server.kill();
    QString error;
    // Between these attempts the frozen clock stands still, yet each must report the lost
    // connection and not some error that follows from the first.
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(edb().execute(insertion, {}, &error), -1);
        EXPECT_TRUE(error.startsWith(u"08S01 "_s)) << error.toStdString();
    }
    // Starting a transaction has no result to look at, so it throws where execute() returns -1.
    EXPECT_THROW(edb().BeginTrans(), RunTimeError);
    server.start();
    clockwork::step(60'000);
    EXPECT_EQ(edb().execute(insertion), 1);
    // This time the server is back before anybody notices, and the transaction has to reconnect
    // without any step of the clock.
    server.kill();
    server.start();
    DbTransaction transaction;
    EXPECT_EQ(edb().execute(insertion), 1);
    transaction.commit();
    // Two rows: one from the insert after the pause and one from the transaction. The failed
    // attempts left nothing behind.
    EXPECT_EQ(database.run(u"SELECT COUNT(*) FROM z9unit"_s), u"2\n"_s);
}

TEST_F(ServersTest, OpensNothingOffline) {
    const ScratchDatabase database;
    database.open();
    edb().setBolOnlyOffline(true);
    EXPECT_FALSE(edb().BolOnline());
    EXPECT_TRUE(EdbRows({.table = u"Unit"_s}).failed());
    EXPECT_EQ(edb().execute(u"DELETE FROM z9unit"_s), -1);
    // Being offline on purpose is no error, so the message is empty although nothing is opened.
    EXPECT_EQ(initialize(), QString());
    EXPECT_FALSE(edb().BolOnline());
    edb().setBolOnlyOffline(false);
    // Lifting the restriction is enough; nobody has to initialize again.
    EXPECT_TRUE(edb().BolOnline());
}
