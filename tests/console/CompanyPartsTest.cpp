// What companies are made with: templates, accounts, and names of servers.
#include "console/company/databaseTemplate.h"
#include "console/company/modAdminUser.h"
#include "console/installation.h"
#include "core/system/RunTimeError.h"
#include "platform/identity.h"
#include "tests/console/CompanyTest.h"

using namespace Qt::StringLiterals;
using namespace console;

TEST(DatabaseTemplate, GivesStatementsTheirDatabase) {
    const std::pair<QString, QStringList> cases[] = {
        {u"SELECT 1;\r\nCREATE DATABASE `tarskz9_0000000000`;\r\nUSE TARSKZ9_0000000000;"_s,
         {u"SELECT 1"_s, u"CREATE DATABASE `new`"_s, u"USE new"_s}},
        {u"\uFEFFA\r\n\r\nB;rest\r\n;\r\n;\r\nC\r\nlost"_s, {u"A B"_s, u"rest"_s}},
        {u"A; B; C;\nD;"_s, {u"A"_s, u" B"_s, u" C"_s, u"D"_s}},
        {u"DELIMITER $$\r\nA; B$$\r\ndelimiter ;\r\nC;"_s, {u"A; B"_s, u"C"_s}},
        {u"insert into `z9lang` VALUES ('a;b');\r\nINSERT INTO `z9lang` VALUES ('a;"_s,
         {u"insert into `z9lang` VALUES ('a;b');"_s, u"INSERT INTO `z9lang` VALUES ('a"_s}},
    };
    for (const auto &[sql, expected] : cases) {
        QStringList statements;
        const bool namesDatabase =
            forEachStatement(sql, u"new"_s, [&](const auto &statement) { statements << statement.text; });
        EXPECT_EQ(statements, expected);
        EXPECT_EQ(namesDatabase, sql.contains(u"DATABASE"_s));
    }
    EXPECT_THROW(forEachStatement(u"CREATE DATABASE plant;"_s, u"new"_s, [](const auto &) {}), RunTimeError);
}

class CompanyPartsTest : public CompanyTest {
protected:
    bool mayDo(const QString &user, const QString &password, const QString &statement) const {
        odbc::Connection connection;
        return connection.open({.driver = program().account.driver,
                                .server = u"127.0.0.1"_s,
                                .port = m_server.port(),
                                .user = user,
                                .password = password}) &&
               connection.execute(statement) >= 0;
    }
    static void set(const QString &key, const QString &value) {
        registry::writePath(u"HKLM\\SOFTWARE\\tarsk\\tarskZ9\\Console\\"_s + key, value);
    }
};

TEST_F(CompanyPartsTest, KnowsServersByTheirPublicNames) {
    set(u"HostSubstitutes"_s, u"Cloud.example.com=203.0.113.5, a=b"_s);
    set(u"LocalHostSubstitutes"_s, identity::computerName().toUpper() + u"=10.0.0.9"_s);
    set(u"LocalAddresses"_s, u"198.51.100.1"_s);
    const std::pair<QString, QString> hosts[] = {{u"WWW.Example.com"_s, u"Example.com"_s},
                                                 {u"www.Cloud.example.com"_s, u"203.0.113.5"_s},
                                                 {u"cloud.example.com"_s, u"cloud.example.com"_s},
                                                 {u"127.0.0.1"_s, u"10.0.0.9"_s},
                                                 {u"www"_s, u"www"_s}};
    for (const auto &[host, stored] : hosts)
        EXPECT_EQ(Company::HostResolve(host), stored);
    EXPECT_EQ(Company::IPto127(u"198.51.100.1"_s), u"127.0.0.1"_s);
    EXPECT_EQ(Company::IPto127(u"192.0.2.1"_s), u"192.0.2.1"_s);
}

TEST_F(CompanyPartsTest, EachProgramMayDoWhatItNeeds) {
    Company company;
    ASSERT_TRUE(company.Create(wanted())) << company.Result().toStdString();
    const QString persons = u"tz9_%1.z9pers"_s.arg(company.Identifier());
    const QString machines = u"tz9_%1.z9mach"_s.arg(company.Identifier());
    const auto may = [&](const QString &role, const QString &statement) {
        const DatabaseLogin login = InstallationAccount(role);
        return mayDo(login.user, login.password, statement);
    };
    const QString change = u"UPDATE %1 SET Name='x'"_s.arg(persons);
    EXPECT_TRUE(may(u"Reports"_s, change));
    EXPECT_FALSE(may(u"Reports"_s, u"DELETE FROM "_s + machines));
    EXPECT_TRUE(may(u"ReadWrite"_s, u"DELETE FROM "_s + machines));
    EXPECT_FALSE(may(u"ReadWrite"_s, u"ALTER TABLE %1 ADD more int"_s.arg(machines)));
    EXPECT_TRUE(may(u"Interface"_s, u"ALTER TABLE %1 ADD more int"_s.arg(machines)));
    EXPECT_TRUE(may(u"ReadLock"_s, u"LOCK TABLES %1 READ"_s.arg(persons)));
    EXPECT_FALSE(may(u"ReadLock"_s, change));
    EXPECT_TRUE(may(u"Replication"_s, u"FLUSH TABLES"_s));
    EXPECT_TRUE(mayDo(u"clients"_s, u"it's\\open"_s, change));

    // The same accounts serve the next company, and lose nothing.
    NewCompany order = wanted();
    order.name = u"Next"_s;
    ASSERT_TRUE(company.Create(order)) << company.Result().toStdString();
    EXPECT_TRUE(may(u"Reports"_s, change));
    EXPECT_TRUE(company.DBUserClientRevoke(administratorOf(m_server))) << company.Result().toStdString();
    EXPECT_FALSE(mayDo(u"clients"_s, u"it's\\open"_s, change));
}

// An account of the domain, made by a tool, and accounts of the database.
class AdministratorTest : public CompanyPartsTest {
protected:
    AdministratorTest() { qputenv("PATH", m_tools.path().toUtf8() + ':' + m_path); }
    ~AdministratorTest() override { qputenv("PATH", m_path); }
    void makeTool(const QString &name, int code) const {
        QFile tool(m_tools.path() + u'/' + name);
        ASSERT_TRUE(tool.open(QIODevice::WriteOnly, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner));
        tool.write(
            u"#!/bin/sh\nprintf '%s\\n' \"$@\" >%1/said\nexit %2\n"_s.arg(m_tools.path()).arg(code).toUtf8());
    }
    QStringList said() const {
        QFile file(m_tools.path() + u"/said"_s);
        return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()).split(u'\n')
                                              : QStringList();
    }
    QString refusal(const modAdminUser::AdminUser &person) const {
        QString error;
        EXPECT_FALSE(modAdminUser::AdminWindowsUser_New(person, error));
        return error;
    }
    const modAdminUser::AdminUser ann{
        .company = u"ACME"_s, .user = u"ANN"_s, .password = u"Se\"sam 0'pen"_s, .email = u"a@example.com"_s};

private:
    QTemporaryDir m_tools;
    const QByteArray m_path = qgetenv("PATH");
};

TEST_F(AdministratorTest, NeedsASoundAccount) {
    modAdminUser::AdminUser person = ann;
    EXPECT_EQ(refusal(person), u"Error in AdminWindowsUser_New: ExecCmd returned 0"_s);
    makeTool(u"dsadd"_s, 0);
    person.user = u"ADMINISTRATOR1234"_s;
    person.password = u"a"_s;
    EXPECT_EQ(refusal(person),
              u"Error in AdminWindowsUser_New: user id ACME_ADMINISTRATOR1234 is more than 20 "
              "characters"_s);
    person.user = u"ADMINISTRATOR1"_s;
    EXPECT_EQ(refusal(person),
              u"Password is not strong enough. Should: have 7 or more characters,have at least "
              "1 upper letter,have at least 1 number"_s);
    person.password = ann.password;
    person.email.clear();
    EXPECT_EQ(refusal(person),
              u"Error in AdminWindowsUser_New: Name (ACME), LastName (ADMINISTRATOR1) or email () "
              "are empty"_s);
    EXPECT_EQ(said(), QStringList());
}

TEST_F(AdministratorTest, ReachesItsCompanyAlone) {
    const ScratchDatabase log;
    const auto session = sessionOf(log);
    const Session::Turn turn(*session);
    program().account.directorySchema = schema;
    set(u"AdministratorsContainer"_s, u"OU=Remote,DC=example"_s);
    makeTool(u"dsadd"_s, 3);
    m_server.run(
        u"CREATE DATABASE tz9_ACME;CREATE TABLE tz9_ACME.z9mach (Id int);CREATE TABLE tz9.other (Id int)"_s);
    ServerConnection server(administratorOf(m_server));
    QString error;
    ASSERT_TRUE(modAdminUser::AdminUser_New(server.plain(), u"10.0.0.7"_s, ann, error))
        << error.toStdString();
    EXPECT_EQ(said().mid(0, 6), QStringList({u"user"_s, u"CN=ACME ANN,OU=Remote,DC=example"_s, u"-samid"_s,
                                             u"ACME_ANN"_s, u"-pwd"_s, ann.password}));
    EXPECT_FALSE(said().contains(u"-acctexpires"_s));
    EXPECT_TRUE(mayDo(u"ACME_ANN"_s, ann.password, u"INSERT INTO tz9_ACME.z9mach VALUES (1)"_s));
    EXPECT_FALSE(mayDo(u"ACME_ANN"_s, ann.password, u"INSERT INTO tz9.other VALUES (1)"_s));
    const QString accounts = u"SELECT Host FROM mysql.user WHERE User='ACME_ANN' ORDER BY Host"_s;
    EXPECT_EQ(m_server.run(accounts), u"%\n10.0.0.7\n127.0.0.1\nlocalhost\n"_s);
    // The tool's refusal is told, without its arguments.
    EXPECT_EQ(log.run(u"SELECT Type,Text FROM z9logs"_s), u"3\tdsadd ended with code 3\n"_s);

    EXPECT_TRUE(modAdminUser::AdminUser_Delete(server.plain(), u"10.0.0.7"_s, ann.company, ann.user, error));
    EXPECT_EQ(m_server.run(accounts), QString());
}

// On the supplier's servers.
TEST_F(AdministratorTest, ComesAndGoesWithTheCompany) {
    set(u"HostedServers"_s, identity::computerName());
    set(u"RemoteAppsDomain"_s, u"apps.example.com"_s);
    const auto create = [&](const QString &name) {
        NewCompany order = wanted();
        order.name = name;
        order.database.host = u"LOCALHOST"_s;
        Company company;
        EXPECT_TRUE(company.Create(order)) << company.Result().toStdString();
        return company.Identifier();
    };
    const QString poor = create(u"Poor"_s);
    EXPECT_EQ(m_server.run(u"SELECT Text FROM tz9_%1.z9logs WHERE Type=3"_s.arg(poor)),
              u"Error in AdminWindowsUser_New: ExecCmd returned 0\n"_s);
    makeTool(u"dsadd"_s, 0);
    const QString company = create(u"Rich"_s);
    EXPECT_EQ(m_server.run(u"SELECT Val FROM tz9_%1.z9conf WHERE Var='RemoteAppsURL'"_s.arg(company)),
              u"https://%1.apps.example.com/RDWeb\n"_s.arg(identity::computerName().toLower()));
    const QString accounts = u"SELECT COUNT(*) FROM mysql.user WHERE User='%1_ANN'"_s.arg(company);
    EXPECT_EQ(m_server.run(accounts), u"3\n"_s);
    for (const QString &identifier : {poor, company})
        EXPECT_TRUE(Company().Destroy(addressOf(m_server), identifier, m_installation.path()));
    EXPECT_EQ(m_server.run(accounts), u"0\n"_s);
    EXPECT_EQ(traces(), QString());
}
