// The log-in window prepares a server for its first company, which the command line makes.
#include "console/company/newCompanyCommand.h"
#include "console/frmLogin.h"
#include "core/system/CSHA256.h"
#include "platform/identity.h"
#include "platform/process.h"
#include "platform/ui/Label.h"
#include "tests/console/CompanyTest.h"

using namespace Qt::StringLiterals;
using namespace console;

class NewServerTest : public CompanyTest {
protected:
    NewServerTest() {
        drop(m_server);
        QFile::remove(wizardFile);
        process::setDocumentOpener([this](const QString &address) {
            opened << address;
            return true;
        });
    }
    ~NewServerTest() override {
        process::setDocumentOpener([](const QString &) { return false; });
    }
    QString create(const frmLogin::Entries &entries) {
        frmLogin login;
        login.showModeless();
        login.fill(entries);
        hand::click(hand::control<TarskButton>(login, u"cmdCreate"_s));
        const auto &status = hand::control<ui::Label>(login, u"lblStatus"_s);
        EXPECT_TRUE(hand::waitUntil([&] { return !status.caption().isEmpty(); }));
        EXPECT_EQ(status.caption(), status.toolTipText());
        return status.caption();
    }
    frmLogin::Entries entries() const {
        return {u"LocalHost:%1"_s.arg(m_server.port()), {}, m_server.user(), m_server.password()};
    }
    QString directory(const QString &question) const { return m_server.run(question, schema).trimmed(); }

    const QString wizardFile = m_installation.path() + u"/tarskZ9Wizard.ini"_s;
    const QString ready =
        u"The server is ready. This makes a company there: tarskZ9_Console --new-company \"NAME\""_s;
    const QString page = u"http://127.0.0.1/tarskZ9/wiz/register.php?lang=en"_s;
    QStringList opened;
};

TEST_F(NewServerTest, CanBePreparedAgain) {
    modCentralWin::WriteWizardServerLogin({u"10.0.0.7"_s, 3306, u"root"_s, u"other"_s});
    const QString account = u"SHOW CREATE USER clients@localhost"_s;
    QString before;
    for (int time = 0; time < 2; ++time) {
        EXPECT_EQ(create(entries()), ready);
        EXPECT_EQ(
            directory(
                u"SELECT COUNT(*) FROM dico;SELECT COUNT(*) FROM quot;SELECT DBIP,DBPort,Subdomain FROM "
                "serv;SELECT COUNT(*) FROM tari"_s),
            u"1\n1\n127.0.0.1\t%1\thttp://%2\n0"_s.arg(m_server.port()).arg(identity::computerName()));
        if (time == 1)
            EXPECT_EQ(m_server.run(account), before) << "the terminals would be shut out";
        m_server.run(u"ALTER USER clients@localhost IDENTIFIED BY 'of the plant'"_s);
        before = m_server.run(account);
        m_server.run(u"INSERT INTO tari (REFERENCE) VALUES ('old');INSERT INTO comp (Id,Name) VALUES "
                     "('0000000001','A') ON DUPLICATE KEY UPDATE Id=Id"_s,
                     schema);
    }
    EXPECT_EQ(directory(u"SELECT Name FROM comp"_s), u"A"_s);
    EXPECT_EQ(opened, QStringList()) << "there is no web server";

    QFile file(wizardFile);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QList<QByteArray> lines = file.readAll().trimmed().split('\n');
    ASSERT_EQ(lines.size(), 2);
    EXPECT_TRUE(lines[0].startsWith("127.0.0.1;" + QByteArray::number(m_server.port()) + ";"));
    EXPECT_FALSE(lines[0].contains(m_server.password().toUtf8()));
    EXPECT_FALSE(file.permissions() & (QFile::ReadGroup | QFile::ReadOther));
    EXPECT_EQ(modCentralWin::ReadWizardServerLogin(u"127.0.0.1"_s, m_server.port())->password,
              m_server.password());
    EXPECT_EQ(modCentralWin::ReadWizardServerLogin(u"10.0.0.7"_s, 3306)->password, u"other"_s);
}

TEST_F(NewServerTest, TellsWhatIsMissing) {
    frmLogin::Entries wrong = entries();
    wrong.password.clear();
    EXPECT_EQ(create(wrong), u"The following data is required: host, port, user and password"_s);
    wrong.password = u"wrong"_s;
    EXPECT_TRUE(create(wrong).startsWith(u"Error: 1045-"_s));
    m_server.run(u"CREATE OR REPLACE USER Z9weak@'127.0.0.1' IDENTIFIED BY 'secret'"_s);
    const QString failure = create({u"127.0.0.1:%1"_s.arg(m_server.port()), {}, u"Z9weak"_s, u"secret"_s});
    EXPECT_TRUE(failure.startsWith(u"Unable to create multi-company database. 1044-"_s))
        << failure.toStdString();
    EXPECT_FALSE(QFile::exists(wizardFile));

    // The web server shows the page: it is started when it stands.
    const QString web = u"tarskZ9_WebServer"_s;
    const auto system = std::make_shared<Refusing>(u"start"_s, 0);
    services::use(system);
    system->install({.name = web, .program = u"/httpd"_s}, {});
    EXPECT_EQ(create(entries()), u"Error: 5-Access denied"_s);
    EXPECT_TRUE(QFile::exists(wizardFile));
    EXPECT_EQ(opened, QStringList());
    EXPECT_EQ(create(entries()), u"Company creation web page launched"_s);
    EXPECT_EQ(system->states.value(web), services::State::Running);
    EXPECT_EQ(opened, QStringList(page));
}

TEST_F(NewServerTest, GetsCompaniesFromTheCommandLine) {
    const QString client = paths::clientFolder() + u"/database.ini"_s;
    QFile::remove(client);
    bool isMade = true;
    EXPECT_TRUE(NewCompanyCommand(u"Birch Valves"_s, isMade).contains(u"database.ini"_s));
    const QByteArray settings = "host=localhost\nport=" + QByteArray::number(m_server.port()) +
                                "\nuser=clients\npassword=it's\\open\n";
    ASSERT_TRUE(paths::write(client, settings));
    EXPECT_TRUE(NewCompanyCommand(u"Birch Valves"_s, isMade).contains(u"press \"Create\""_s));
    EXPECT_FALSE(isMade);
    EXPECT_EQ(create(entries()), ready);
    EXPECT_TRUE(NewCompanyCommand(u" "_s, isMade).startsWith(u"Please name the company"_s));
    for (const QString &name : {u"Birch Valves"_s, u"Ash Tools"_s}) {
        const QString text = NewCompanyCommand(name, isMade);
        ASSERT_TRUE(isMade) << text.toStdString();
        const QString id = directory(u"SELECT Id FROM comp WHERE Name='%1'"_s.arg(name));
        EXPECT_TRUE(text.startsWith(u"%1 is company %2."_s.arg(name, id)));
        const QString password = text.section(u"password  "_s, 1).section(u'\n', 0, 0);
        EXPECT_EQ(m_server.run(u"SELECT Pass FROM tz9_%1.z9pers WHERE Id='ADMIN'"_s.arg(id)).trimmed(),
                  CSHA256::SHA256(password));
        EXPECT_EQ(m_server.run(u"SELECT Roles>>30&1 FROM tz9_%1.z9pers WHERE Id='ADMIN'"_s.arg(id)), u"0\n"_s)
            << "a role that needs an account elsewhere";
        EXPECT_EQ(m_server.run(u"SELECT Id FROM tz9_%1.z9tius WHERE Id_TUNext<>''"_s.arg(id)), QString())
            << "no signal tells when a stop is over";
        EXPECT_EQ(m_server.run(u"SELECT Val FROM tz9_%1.z9conf WHERE Var='GenAutoMTP'"_s.arg(id)), u"1\n"_s)
            << "else nobody can start an order for a product that was added";
        const QString responsible = u"SELECT DISTINCT Id_Resp FROM tz9_%1.z9"_s.arg(id);
        EXPECT_EQ(m_server.run(responsible + u"shif"_s) + m_server.run(responsible + u"team"_s),
                  u"ADMIN\nADMIN\n"_s);
    }
    EXPECT_EQ(directory(u"SELECT SrvPort,WebPort,APIHost FROM comp ORDER BY SrvPort"_s),
              u"11001\t11000\thttp://localhost:11000/\n12001\t12000\thttp://localhost:12000/"_s);
    EXPECT_TRUE(NewCompanyCommand(u"Ash Tools"_s, isMade).contains(u"Duplicate entry 'Ash Tools'"_s));
    EXPECT_FALSE(isMade);
}
