#include "app/company.h"
#include "app/frmMain.h"
#include "app/screens.h"
#include "core/system/AliveMarker.h"
#include "core/system/CSHA256.h"
#include "core/system/SystemInfo.h"
#include "core/ui/forms.h"
#include "tests/app/ProgramTest.h"

#include <thread>

using namespace Qt::StringLiterals;

TEST(GetSwitch, TakesTheFirstArgumentThatBeginsWithTheLetters) {
    QString value = u"before"_s;
    EXPECT_FALSE(modMain::GetSwitch({}, u"U"_s, value));
    EXPECT_FALSE(modMain::GetSwitch({u"-U"_s, u""_s}, u"U"_s, value));
    EXPECT_EQ(value, u"before"_s);
    EXPECT_TRUE(modMain::GetSwitch({u"x"_s, u"d20260101"_s, u"Dx"_s}, u"D"_s, value));
    EXPECT_EQ(value, u"20260101"_s);
}

class StartTest : public ProgramTest {
protected:
    StartTest() {
        // As on a new terminal.
        VarnecPDB::DeleteOptionsFile();
        program().company = {};
        program().language = {};
    }
    ui::TextBox *focused() const {
        return dynamic_cast<ui::TextBox *>(modGUI_Uti::loginWindow()->activeControl());
    }
};

TEST_F(StartTest, EndsInTheFirstFieldOfTheLogIn) {
    ASSERT_TRUE(modMain::Main({}));
    EXPECT_TRUE(modGUI_Uti::VisibleFormNames().contains(u"frmConfWhoAmI0"_s));
    EXPECT_FALSE(modGUI_Uti::VisibleFormNames().contains(u"frmSplash"_s));
    ASSERT_TRUE(focused());
    EXPECT_EQ(focused()->name(), u"txtCompany"_s);
    EXPECT_EQ(option(u"MainDBPort"_s).toInt(), program().account.port);
    EXPECT_EQ(program().language.CurrentLanguage, u"en"_s);
    EXPECT_EQ(QApplication::overrideCursor(), nullptr);
    hand::click(*focused());
    EXPECT_TRUE(modGUI_Uti::VisibleFormNames().contains(u"frmEnterNumber"_s)) << "there may be no keyboard";

    // The second start keeps what was set, and finds the company that was open last.
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"LanguageDefault"_s, u"de"_s);
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"CompanyName_Last"_s, u"TEST PLANT"_s);
    database().run(
        u"USE `%1`;UPDATE comp SET SrvIP='127.0.0.1',SrvPort=1"_s.arg(database().directorySchema()));
    database().run(u"INSERT INTO z9devi (Id,Theme,Resize) VALUES ('ONLY',2,5)"_s);
    ASSERT_TRUE(modMain::Main({}));
    EXPECT_EQ(program().language.CurrentLanguage, u"de"_s);
    EXPECT_EQ(program().company.CurrentCompanyId, u"0000000001"_s);
    EXPECT_EQ(program().device.CurrentDeviceId, u"ONLY"_s);
    EXPECT_EQ(program().device.Theme, 2);
    ASSERT_TRUE(focused());
    EXPECT_EQ(focused()->name(), u"txtUser"_s);

    // Somebody likes it dark here, and an administrator has changed the colours.
    VarnecPDB::PdbSetValue(u"Opti"_s, u"Theme"_s, u"2"_s);
    database().run(u"UPDATE z9devi SET Theme=4"_s);
    ASSERT_TRUE(modMain::Main({}));
    EXPECT_EQ(program().device.Theme, 5);
}

TEST_F(StartTest, TakesTheOptionsThatCameWithTheProgramOnce) {
    const QString options = u"/PDBS/Z9Opt0.pdb"_s;
    const QTemporaryDir installed;
    modDatabases::CheckOptions(false);
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"MainDBIP"_s, u"plant.example"_s);
    ASSERT_TRUE(QDir(installed.path()).mkdir(u"PDBS"_s));
    ASSERT_TRUE(QFile::rename(paths::clientFolder() + options, installed.path() + options));
    paths::setProgramFolder(installed.path());
    EXPECT_FALSE(modMain::InitialPDBsCopy()) << "without texts";
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"MainDBPort"_s, u"12345"_s);
    modMain::InitialPDBsCopy();
    paths::setProgramFolder({});
    EXPECT_EQ(option(u"MainDBIP"_s), u"plant.example"_s);
    EXPECT_EQ(option(u"MainDBPort"_s), u"12345"_s);
}

// Who left the terminal was logged off: the account it runs under must not let them in again.
TEST_F(StartTest, ASessionByAccountIsNotRenewedByItself) {
    database().run(
        u"USE `%1`;UPDATE comp SET SrvIP='127.0.0.1',SrvPort=1"_s.arg(database().directorySchema()));
    database().run(
        u"INSERT INTO z9devi (Id) VALUES ('ONLY');INSERT INTO z9pers (Id,Roles,SSO) VALUES ('ANA',1,'%1')"_s
            .arg(CSHA256::SHA256(systemInfo().GetCurrentUserSid())));
    modDatabases::CheckOptions(false);
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"CompanyName_Last"_s, u"TEST PLANT"_s);
    ASSERT_TRUE(modMain::Main({u"R"_s}));
    EXPECT_EQ(program().person.Id, QString());
    ASSERT_TRUE(modMain::Main({}));
    EXPECT_EQ(program().person.Id, u"ANA"_s);
}

using ConnectionTest = ProgramTest;

TEST_F(ConnectionTest, ComesBackWithoutHoldingUpTheWindows) {
    frmMain window;
    auto *timer = dynamic_cast<ui::Timer *>(window.control(u"tmrAutoConn"_s));
    ASSERT_TRUE(timer);
    edb().TerminateWin();
    emit timer->ticked();
    EXPECT_FALSE(edb().BolOnline()) << "nobody waits for a server here";
    EXPECT_TRUE(hand::waitUntil([] { return edb().BolOnline(); }));
}

// A screen in the hall reads beside its window only, which finds no other server.
TEST_F(ConnectionTest, ComesBackWhereNobodyWorks) {
    frmMain window;
    const auto connection = edb().query(u"SELECT CONNECTION_ID()"_s);
    ASSERT_TRUE(connection);
    database().run(u"KILL "_s + connection->text(0, 0));
    int &port = program().company.CurrentSrvPort; // read when the database is opened
    port = 0;
    hand::control<ui::Label>(window, u"lblAge"_s).setCaption(u"Not updated since 14:55"_s);
    emit hand::control<ui::Timer>(window, u"tmrAutoConn"_s).ticked();
    EXPECT_TRUE(hand::waitUntil([&] { return port > 0; }));
}

class AliveTest : public ProgramTest {};

TEST_F(AliveTest, OnlyOneProgramWorksWithTheFiles) {
    QLockFile other(paths::clientFolder() + u"/tarskZ9.lock"_s);
    ASSERT_TRUE(other.tryLock());
    EXPECT_FALSE(modMain::TakeTerminal(false));
    EXPECT_EQ(AliveMarker().poll(false), AliveMarker::ShowWindow) << "the other one is told";
    std::jthread ending([&] { other.unlock(); });
    EXPECT_TRUE(modMain::TakeTerminal(true));
}

TEST_F(AliveTest, TellsTheColoursWhileTheWindowIsMinimised) {
    program().device.CurrentDeviceId = u"T1"_s;
    database().run(u"INSERT INTO z9dema (Id_Devi,Id_Mach) VALUES ('T1','M1'),('T1','M2');"
                   "INSERT INTO z9macs (Id,Sch_Col,Ti0_Col,SPC0_Col) VALUES ('M1',6,20,0),('M2',4,0,2)"_s);
    const auto content = [] {
        QFile file(paths::clientFolder() + u"/Z9Restart.txt"_s);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    };
    const auto colour = [](int role) { return QByteArray::number(modCommon::GetThemeColor(0, role)); };
    const QByteArray alerts = " 0 \r\n" + colour(6) + ";0;0;0;0;" + colour(7) + "\r\n";
    EXPECT_TRUE(hand::waitUntil([&] {
        modMain::CheckPendingUpdate(true);
        return content() == alerts;
    })) << content().data();
    modMain::CheckPendingUpdate(false);
    EXPECT_EQ(content(), " 0 \r\n0;0;0;0;0;0\r\n");
}

class IdleTest : public ProgramTest {
protected:
    ~IdleTest() override { screens() = {}; }
    static bool isSavedAfter(int seconds) {
        clockwork::step(seconds * 1000);
        modMain::CheckScreenSaver();
        return screens().isScreenSaverShown();
    }
};

TEST_F(IdleTest, SavesTheScreenUntilSomebodyComes) {
    bool shown = false;
    screens().isScreenSaverShown = [&] { return shown; };
    screens().showScreenSaver = [&] { shown = true; };
    screens().closeScreenSaver = [&] { shown = false; };
    clockwork::freezeAt(QDateTime({2026, 1, 5}, {23, 59, 30}, Qt::UTC));
    modMain::watchActivity();
    EXPECT_FALSE(isSavedAfter(1000)) << "not on this terminal";
    Devi device;
    device.ScrWait = 60;
    SetCurrentDevice(device);
    modMain::watchActivity();
    EXPECT_FALSE(isSavedAfter(59));
    EXPECT_TRUE(isSavedAfter(1));
    EXPECT_TRUE(isSavedAfter(3600));
    ui::Form form;
    hand::key(form, Qt::Key_Shift);
    EXPECT_FALSE(isSavedAfter(1));
}
