// The start of a terminal whose main server does not answer.
#include "app/company.h"
#include "comm/comp.h"
#include "core/ui/forms.h"
#include "platform/ui/ListBox.h"
#include "tests/app/ProgramTest.h"

#include <QTcpServer>

using namespace Qt::StringLiterals;

// The terminal has known its company while the server was up, and then the server stops before the
// test begins. Tests that need it back call startServer(); the others have to manage with the
// stored options.
class ServerDownTest : public testing::Test {
protected:
    ServerDownTest() {
        m_first.open();
        program().company = {};
        modMain::connectParts();
        useTexts();
        modDatabases::CheckOptions(false);
        modGUI_Uti::InitServerOptions();
        // LocalFolder decides whose options are read and written. It is set only while the
        // company's own options are prepared and then cleared, so that the start still has to find
        // the company by itself.
        program().company.LocalFolder = u"0000000001"_s;
        modDatabases::CheckOptions(true);
        program().company.LocalFolder.clear();
        // Comes after the database is filled and opened, as both need the running server.
        m_main.stop();
        clockwork::freezeAt(clockwork::localNow()); // nobody waits until it is back
    }
    ~ServerDownTest() override {
        modGUI_Uti::ResetCompany();
        edb().TerminateWin();
        // One test shortens this to 1; the setting is global and would make later tests give up
        // too early.
        edb().setLngTimeOut(5);
        SetCurrentDevice({});
        clockwork::unfreeze();
    }
    bool open(const QString &company) {
        bool forceToUpdate = false;
        // Each status text is kept in steps, so a test can check what a person would have read and
        // in which order.
        return modGUI_Uti::LocateCompanyServer(
            {.company = company, .force = true, .showStatus = [this](const QString &text) { steps << text; }},
            forceToUpdate);
    }
    QString directory() const { return m_first.directorySchema(); }
    int mainPort() const { return m_main.port(); }
    void startServer() { m_main.start(); }
    void run(const QString &statements) { m_first.run(statements); }
    QStringList steps;

private:
    LocalFolder m_folder;
    TestServer m_main;
    ScratchDatabase m_first{m_main};
};

TEST_F(ServerDownTest, SaysWhyThereIsNoCompany) {
    EXPECT_FALSE(open(u"0000000001"_s));
    const QString server = u"127.0.0.1:%1"_s.arg(mainPort());
    EXPECT_EQ(steps.value(0), u"Searching for 0000000001 on main server "_s + server);
    EXPECT_EQ(steps.last(),
              VarnekLan::GetMessageText(u"NoConnectionInfo"_s, VarnekLan::TranslateText(u"DatabaseAway"_s)));
    // Joined, the two are empty only if both are: a failed search must not leave half a company
    // behind.
    EXPECT_EQ(program().company.CurrentCompanyId + program().company.CurrentDBIP, QString());
}

// Its connections are made by the system and never answered.
TEST_F(ServerDownTest, WaitsOnceForASilentRecoveryServer) {
    QTcpServer silent;
    ASSERT_TRUE(silent.listen(QHostAddress::LocalHost));
    // The recovery address belongs to the company's options, so its folder is chosen for the two
    // writes and released again before the search.
    program().company.LocalFolder = u"0000000001"_s;
    VarnecPDB::PdbSetValue(u"Opti"_s, u"RecoveryIP"_s, u"127.0.0.1"_s);
    VarnecPDB::PdbSetValue(u"Opti"_s, u"RecoveryPort"_s, QString::number(silent.serverPort()));
    program().company.LocalFolder.clear();
    // The silent server holds each attempt until the time runs out, so a short limit keeps the
    // test quick.
    edb().setLngTimeOut(1);
    EXPECT_FALSE(open(u"0000000001"_s));
    // Exactly one connection may be waiting. A second would mean that the terminal had sat through
    // the same silence twice. The 0 only asks for what has already arrived.
    EXPECT_TRUE(silent.waitForNewConnection(0) && silent.nextPendingConnection());
    EXPECT_FALSE(silent.waitForNewConnection(0));
    EXPECT_FALSE(steps.last().contains(u"Recovery requested"_s)) << steps.last().toStdString();
}

TEST_F(ServerDownTest, TheLogInWindowTellsWhatTheStartMet) {
    // The remembered id makes the start look for this company without anybody typing its name.
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"CompanyId_Last"_s, u"0000000001"_s);
    // The start counts as successful without a server, because the login window is there to tell
    // what went wrong.
    ASSERT_TRUE(modMain::Main({}));
    LoginWindow &window = *modGUI_Uti::loginWindow();
    const auto status = [&] { return hand::control<ui::Label>(window, u"lblResult"_s).caption(); };
    EXPECT_TRUE(status().startsWith(u"Connection info could not be obtained")) << status().toStdString();

    // The same when the server went away while the window was open.
    program().company.CurrentCompanyId = u"0000000001"_s;
    program().company.CurrentCompanyName = u"Test plant"_s;
    hand::control<ui::TextBox>(window, u"txtCompany"_s).setText(u"Test plant"_s);
    hand::control<ui::TextBox>(window, u"txtUser"_s).setText(u"ANA"_s);
    hand::key(hand::control(window, u"txtPassword"_s), Qt::Key_Return);
    EXPECT_TRUE(status().startsWith(u"Company name not found in server ")) << status().toStdString();
    window.hide();
}

// With true, the badge is read before the window's timer has looked for the server; with false,
// the timer has looked in vain once and later finds it.
class BadgesAfterPowerCutTest : public ServerDownTest, public testing::WithParamInterface<bool> {};
INSTANTIATE_TEST_SUITE_P(OneComesBeforeTheWindowHasLooked, BadgesAfterPowerCutTest, testing::Bool());

// The terminals are often there first, and nobody types at a badge reader.
TEST_P(BadgesAfterPowerCutTest, AreTakenOnceTheServerIsThere) {
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"CompanyId_Last"_s, u"0000000001"_s);
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"CompanyName_Last"_s, u"TEST PLANT"_s);
    ASSERT_TRUE(modMain::Main({}));
    LoginWindow &former = *modGUI_Uti::loginWindow();
    // The clock is frozen, so the window's search for the server is set off by hand.
    const auto look = [&] { emit hand::control<ui::Timer>(former, u"tmrServer"_s).ticked(); };
    if (!GetParam())
        look();
    startServer();
    // The badge's code is stored as 77A1 but read as 77a1 below, so the case must not matter. The
    // server is running again by now, and device and person are added only here, so the first
    // start cannot have known them.
    run(u"INSERT INTO z9devi (Id,Login) VALUES ('T1',1);"
        "INSERT INTO z9pers (Id,Roles,Code) VALUES ('ANA',%1,'77A1');"
        "UPDATE `%2`.comp SET SrvIP='127.0.0.1',SrvPort=1"_s.arg(qint64(1) << Pers::SuperAdministrator)
            .arg(directory()));
    if (GetParam()) {
        // The reader types into the old window, and that one badge must both find the company and
        // log the person in.
        auto &entry = hand::control<ui::TextBox>(former, u"txtUser"_s);
        hand::type(entry, u"77a1"_s);
        hand::key(entry, Qt::Key_Return);
    } else {
        ASSERT_TRUE(hand::waitUntil([&] {
            look();
            // Once the company is found, a new window replaces the old one. The timer is ticked
            // until that happens.
            return modGUI_Uti::loginWindow() != &former;
        }));
    }
    EXPECT_FALSE(former.visible());
    if (!GetParam()) {
        LoginWindow &window = *modGUI_Uti::loginWindow();
        ASSERT_TRUE(window.visible());
        // The new window offers a list of persons, and a badge read there has to work as well as
        // in the text box.
        auto &persons = hand::control<ui::ListBox>(window, u"lstPersonnel"_s);
        hand::type(persons, u"77a1"_s);
        hand::key(persons, Qt::Key_Return);
    }
    EXPECT_EQ(program().person.Id, u"ANA"_s);
    // The fixture's destructor resets neither the person nor the windows, so this test does it
    // itself.
    SetCurrentPerson({});
    for (ui::Form *form : ui::forms())
        form->hide();
}

TEST_F(ServerDownTest, GoesOnWithTheRecoveryServer) {
    // The second database stands on another server under the same directory name, so the terminal
    // finds the company there just as on the main server.
    const ScratchDatabase second(TestServer::shared(), directory());
    const int recoveryPort = TestServer::shared().port();
    second.run(
        u"INSERT INTO z9devi (Id) VALUES ('T1');UPDATE `%1`.comp SET SrvIP='127.0.0.1',SrvPort=1"_s.arg(
            directory()));
    program().company.LocalFolder = u"0000000001"_s;
    VarnecPDB::PdbSetValue(u"Opti"_s, u"RecoveryIP"_s, u"127.0.0.1"_s);
    VarnecPDB::PdbSetValue(u"Opti"_s, u"RecoveryPort"_s, QString::number(recoveryPort));
    program().company.LocalFolder.clear();
    // The name that was open last leads there, too.
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"CompanyId_Last"_s, u"0000000001"_s);
    // The name is stored in capitals and typed differently below, yet it has to lead to the
    // remembered id.
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"CompanyName_Last"_s, u"TEST PLANT"_s);
    ASSERT_TRUE(open(u"Test plant"_s)) << steps.join(u'\n').toStdString();
    EXPECT_EQ(program().company.CurrentDBPort, recoveryPort);
    // The two servers change places: the recovery server now counts as the main one, and the port
    // of the stopped server is stored as the recovery port for the next failure.
    EXPECT_EQ(modGUI_Uti::mainServer().port, recoveryPort);
    EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opti"_s, u"RecoveryPort"_s).toInt(), mainPort());
    EXPECT_EQ(program().device.CurrentDeviceId, u"T1"_s);
    EXPECT_TRUE(edb().BolOnline());
}
