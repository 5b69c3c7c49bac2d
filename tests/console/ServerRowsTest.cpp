// Settings, requests and accounts that the console writes.
#include "console/confValues.h"
#include "console/messageRows.h"
#include "console/server/ServerConnection.h"
#include "console/shellHelpers.h"
#include "tests/console/ConsoleTest.h"

using namespace Qt::StringLiterals;
using namespace console;

// Runs the console's writing functions against a real database and reads the rows back with plain
// SQL. The tests of settings and messages need a session and hold a Turn on it, because the
// functions they call take no connection as a parameter. The last test works with an
// administrator's login and a settings file instead, and proves its result by logging in as the
// new account.
class ServerRowsTest : public ConsoleTest {};

TEST_F(ServerRowsTest, KeepsOneValueForEachDeviceAndVariable) {
    const auto session = sessionOf(database());
    const Session::Turn turn(*session);
    using namespace VarnecConfWin;
    EXPECT_EQ(ReadConfValue(u"CENTRAL"_s, u"Path"_s, u"none"_s), u"none"_s);
    // The second value has a quote and a backslash, which must come back unchanged, and it
    // replaces the first: one row is left for Path.
    for (const QString &value : {u"first"_s, u"it's C:\\here"_s}) {
        EXPECT_TRUE(WriteConfValue(u"CENTRAL"_s, u"Path"_s, value));
        EXPECT_EQ(ReadConfValue(u"CENTRAL"_s, u"Path"_s, {}), value);
    }
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9conf WHERE Var='Path'"_s).trimmed(), u"1"_s);
    WriteConfValue(u"CENTRAL"_s, u"MoniLog"_s, u"1"_s);
    // A value that is already there must not be overwritten by the default.
    EnsureMoniLogVar();
    EXPECT_EQ(ReadConfValue(u"CENTRAL"_s, u"MoniLog"_s, {}), u"1"_s);
}

TEST_F(ServerRowsTest, RequestsThatAreNotStoredAreToldAndLogged) {
    const ScratchDatabase company;
    const auto session = sessionOf(company);
    const Session::Turn turn(*session);
    const VarnekComWin::MessageRow request{
        .stamp = u"20240301080000"_s, .destination = u"TERM1"_s, .subject = u"[GS]|20240229080000"_s};
    EXPECT_TRUE(VarnekComWin::InsertMessageRow(request));
    // The sender CENTRAL isn't in the request; the insert adds it. Processed leaves no trace
    // whether it is NULL, which CONCAT_WS skips, or empty, as trimmed() cuts the last space.
    EXPECT_EQ(
        company
            .run(u"SELECT CONCAT_WS(' ',DateTimeToProcess,Id_From,Id_Dest,Subject,Processed) FROM z9msgs"_s)
            .trimmed(),
        u"20240301080000 CENTRAL TERM1 [GS]|20240229080000"_s);
    // Without its table the insert has to fail, and the same error text must reach both the caller
    // and z9logs.
    company.run(u"DROP TABLE z9msgs"_s);
    QString error;
    EXPECT_FALSE(VarnekComWin::InsertMessageRow(request, &error));
    EXPECT_TRUE(error.contains(u"z9msgs"_s)) << error.toStdString();
    EXPECT_EQ(company.run(u"SELECT CONCAT(Type,Text) FROM z9logs"_s).trimmed(), u"4"_s + error);
}

TEST_F(ServerRowsTest, MakesTheAccountOfTheClientPrograms) {
    const TestServer &server = ownServer();
    const ServerLogin administrator{u"127.0.0.1"_s, server.port(), server.user(), server.password()};
    QString message;
    EXPECT_FALSE(ReportClientUserResult(administrator, false, message));
    EXPECT_TRUE(message.startsWith(u"Client user could not be created (2). Error: "_s));
    QFile settings(paths::clientFolder() + u"/database.ini"_s);
    ASSERT_TRUE(settings.open(QIODevice::WriteOnly));
    settings.write("user=terminal\npassword=it's\\secret\n");
    settings.close();
    // First the account is made, then made anew over the existing one, then found in place without
    // a reset. The login has to work after each of them.
    for (const bool reset : {false, true, false}) {
        EXPECT_TRUE(ReportClientUserResult(administrator, reset, message)) << message.toStdString();
        odbc::Connection client;
        EXPECT_TRUE(client.open({.driver = program().account.driver,
                                 .server = u"127.0.0.1"_s,
                                 .port = server.port(),
                                 .user = u"terminal"_s,
                                 .password = u"it's\\secret"_s}));
    }
}
