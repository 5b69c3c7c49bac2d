// Accounts of a database server, and what tells others about it.
#include "console/server/VarnecDbWin.h"
#include "core/common/modCommon.h"
#include "core/system/RunTimeError.h"
#include "platform/registry.h"
#include "tests/console/ConsoleTest.h"

using namespace Qt::StringLiterals;

TEST(PortFile, HoldsNothingButAPort) {
    QTemporaryDir folder;
    // Reads the file anew at each check. If it can't be opened the result is empty, so the
    // comparison fails.
    const auto content = [&] {
        QFile file(folder.path() + u"/port.php"_s);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    };
    QString error;
    EXPECT_TRUE(VarnecDbWin::SavePortToFile(folder.path(), u"3306"_s, error));
    EXPECT_EQ(content(), "<?php\r\ndefine(\"PORT_MULTI\",\"3306\");\r\n?>\r\n");
    // The port lands between quotes in PHP source, where a quote inside it would end the string
    // and start code. The refusal must also leave the file as the first call wrote it, which the
    // check for 3306 below proves.
    EXPECT_FALSE(VarnecDbWin::SavePortToFile(folder.path(), u"1\");system(\"x"_s, error));
    EXPECT_TRUE(error.startsWith("Error in SavePortToFile: "_L1));
    EXPECT_TRUE(content().contains("\"3306\""));
    EXPECT_FALSE(VarnecDbWin::SavePortToFile(folder.path() + u"\\mod"_s, u"3306"_s, error));
    EXPECT_EQ(error, u"Directory %1\\mod does not exist."_s.arg(folder.path()));
}

class DatabaseAccountsTest : public ConsoleTest {
protected:
    odbc::Target as(const QString &user, const QString &password, const QString &schema = {}) const {
        return {.driver = program().account.driver,
                .server = u"127.0.0.1"_s,
                .port = server.port(),
                .database = schema,
                .user = user,
                .password = password};
    }

    const TestServer &server = ownServer();
};

TEST_F(DatabaseAccountsTest, ReportsReadTheDirectory) {
    const ScratchDatabase company(ownServer());
    program().account.directorySchema = company.directorySchema();
    odbc::Connection administrator;
    ASSERT_TRUE(administrator.open(as(server.user(), server.password())));
    // Has to run before the registry entries are written, because the missing user name is what
    // makes it throw.
    EXPECT_THROW(VarnecDbWin::CreateReportsDbUser(administrator, {}), RunTimeError) << "no account is set";
    // Quote and backslash are both special in an SQL string, so the logon below works only if the
    // password is escaped on its way into the statement.
    const QString password = u"it's\\secret"_s;
    registry::writePath(u"HKLM\\SOFTWARE\\tarsk\\tarskZ9\\Console\\ReportsUser"_s, u"reports"_s);
    registry::writePath(u"HKLM\\SOFTWARE\\tarsk\\tarskZ9\\Console\\ReportsPassword"_s,
                        modCommon::EncryptText(password, {}));
    // The second round meets an account that exists already and must get through without an error.
    for (int time = 0; time < 2; ++time)
        VarnecDbWin::CreateReportsDbUser(administrator, u"10.0.0.7"_s);
    odbc::Connection reports;
    ASSERT_TRUE(reports.open(as(u"reports"_s, password, company.directorySchema())));
    // execute returns the rows it changed, or a negative number when the server refuses. The
    // account may change the directory, but not delete from it or read the company's schema.
    EXPECT_EQ(reports.execute(u"UPDATE comp SET Name='X'"_s), 1);
    EXPECT_LT(reports.execute(u"DELETE FROM comp"_s), 0);
    EXPECT_FALSE(reports.query(u"SELECT * FROM `%1`.z9conf"_s.arg(company.companySchema())));
}

TEST_F(DatabaseAccountsTest, ErrorsHoldNoPassword) {
    odbc::Connection administrator;
    ASSERT_TRUE(administrator.open(as(server.user(), server.password())));
    try {
        // BY is missing, so the server complains and quotes the statement from the password on.
        // There it stands escaped, as se\'cret, while the list holds se'cret; looking for the tail
        // "cret" finds a remnant of either spelling.
        VarnecDbWin::Execute(administrator, u"CREATE USER x IDENTIFIED 'se\\'cret'"_s, {u"se'cret"_s});
        FAIL();
    } catch (const RunTimeError &error) {
        EXPECT_FALSE(error.description().contains(u"cret"_s)) << error.what();
        EXPECT_TRUE(error.description().contains(u"syntax"_s)) << error.what();
    }
}
