// A terminal that works off-line starts and is used while its network is away.
#include "app/frmMain.h"
#include "core/common/Regional.h"
#include "data/record/Units.h"
#include "tests/app/ProgramTest.h"
#include "tests/support/StationProgram.h"
#include "tests/support/WaitingMessages.h"

using namespace Qt::StringLiterals;

// Each test needs a server and database it can stop or alter without disturbing others, so the
// fixture has its own of both. Program state is global and outlives a test object, which is why
// leaveProgram() and resetProgram() run at the end as well as before each start.
class OfflineStartTest : public testing::Test {
protected:
    OfflineStartTest() {
        m_database.fillWithExamplePlant(1);
        m_database.run(
            u"UPDATE z9devi SET KI=1 WHERE Id IN ('INIT','TERM2');"
            "UPDATE `%1`.comp SET SrvIP='127.0.0.1',SrvPort=1"_s.arg(m_database.directorySchema()));
        m_database.open();
        modMain::connectParts();
        // From here time moves only through clockwork::step(), so deliverAll() decides how fast
        // the program's waiting times run out.
        clockwork::freezeAt(clockwork::localNow());
    }
    ~OfflineStartTest() override {
        leaveProgram();
        resetProgram();
        // The clock has to run again before the next line, or localNow() would still give the
        // frozen time and hand it on to later tests.
        clockwork::unfreeze();
        Regional::SetNow(clockwork::localNow()); // the station has corrected it
    }

    void leaveProgram() {
        for (ui::Form *form : ui::forms())
            form->hide();
        modGUI_Uti::ResetCompany();
        edb().setBolOnlyOffline(false);
        edb().TerminateWin();
        SetCurrentPerson({});
        SetCurrentDevice({});
        VarnecPDB::ForgetAllLookups();
    }
    // As far as the login window.
    void startProgram() {
        // The account is copied first because resetProgram() discards it, and without it the new
        // start would not know which test database to use.
        const DatabaseAccount account = program().account;
        leaveProgram();
        resetProgram();
        program().account = account;
        useTexts();
        modDatabases::CheckOptions(false);
        modGUI_Uti::InitServerOptions();
        modGUI_Uti::ShowWhoAmIForm({});
    }
    // Needs the login window that startProgram() opens. Whether the login succeeded is not
    // reported here; callers look at program().person.Id.
    static void logIn(const QString &person, const QString &password) {
        LoginWindow &window = *modGUI_Uti::loginWindow();
        const auto enter = [&](const char *name, const QString &text) -> ui::TextBox & {
            auto &box = hand::control<ui::TextBox>(window, QString::fromLatin1(name));
            box.setText(text);
            return box;
        };
        enter("txtCompany", u"Test plant"_s);
        enter("txtUser", person);
        hand::key(enter("txtPassword", password), Qt::Key_Return);
    }
    static QString firstArea() {
        const auto &tile = hand::control<TarskButton>(the<frmMain>(), u"cmdSelect"_s, 0);
        EXPECT_TRUE(hand::waitUntil([&] { return tile.isVisible(); }));
        return tile.caption();
    }
    // Lets the main window work until the station has everything.
    static bool deliverAll() {
        // The timer is ticked by hand, since each tick has to go with a step of the frozen clock.
        // Success means that nothing is left to send; after 20'000 without that the result is
        // false.
        auto *control = the<frmMain>().findChild<ui::Timer *>(u"tmrControl"_s);
        return hand::waitUntil(
            [&] {
                clockwork::step(200); // some twenty times as fast as real time
                emit control->ticked();
                return VarnekBuff::CollectOutgoing().isEmpty();
            },
            20'000);
    }

    LocalFolder m_folder;
    TestServer m_server;
    // Stands last because it is built on m_server: members are destroyed in reverse order, so the
    // database goes before its server.
    ScratchDatabase m_database{m_server};
};

TEST_F(OfflineStartTest, WorksWithoutNetworkAndDeliversAfterwards) {
    StationProgram station({u"--only=central"_s});
    // The station's port is known only now, and it must be in the table before the program starts
    // and reads it.
    m_database.run(u"UPDATE z9conf SET Val=%1 WHERE Var='PortBase'"_s.arg(station.port()));
    startProgram();
    logIn(u"TWEBER"_s, u"test"_s);
    ASSERT_EQ(program().person.Id, u"TWEBER"_s);
    const QString area = firstArea();
    ASSERT_TRUE(deliverAll());
    // Removes the messages of the first session, so that the check on TERM2 at the end sees only
    // what came after the break.
    m_database.run(u"DELETE FROM z9sybu"_s);

    // Station and database both go away, so the second start has nothing but the local copies the
    // first one left behind.
    station.kill();
    m_server.stop();
    testing::internal::CaptureStderr();
    startProgram();
    logIn(u"TWEBER"_s, u"wrong"_s);
    // Being off-line must not let a wrong password through; the right one is then accepted in the
    // same window.
    EXPECT_EQ(program().person.Id, QString());
    logIn(u"TWEBER"_s, u"test"_s);
    ASSERT_EQ(program().person.Id, u"TWEBER"_s);
    EXPECT_TRUE(the<frmMain>().visible());
    EXPECT_EQ(firstArea(), area);
    const QString warnings = QString::fromStdString(testing::internal::GetCapturedStderr());
    EXPECT_FALSE(warnings.contains(u"Not answered from local copies")) << warnings.toStdString();
    hand::shot(the<frmMain>(), u"frmMain_offline"_s);

    QStringList recorded;
    for (int number = 0; number < 30; ++number) {
        Units unit;
        // Thirty changes share seven Ids, box0 to box6, and each replaces the earlier one of its
        // Id. The last seven remain: 23 goes to box2, 28 to box0 and 29 to box1, which gives the
        // Orders 23 to 29 expected below. A lost or swapped message would show there.
        unit.Id = u"box%1"_s.arg(number % 7);
        unit.Order = number;
        recorded << u"New Unit %1"_s.arg(number);
        ASSERT_TRUE(VarnekCom::SendChange(recorded.last(), record::replacement(unit)));
    }

    m_server.start();
    station.start();
    ASSERT_TRUE(deliverAll());
    EXPECT_EQ(
        m_database.run(u"SELECT GROUP_CONCAT(`Order` ORDER BY `Order`) FROM z9unit WHERE Id LIKE 'box%'"_s),
        u"23,24,25,26,27,28,29\n"_s);
    // One login with the network and one without; the refused password leaves no entry.
    EXPECT_EQ(m_database.run(u"SELECT COUNT(*) FROM z9regi WHERE Subject='TWEBER logs on INIT'"_s), u"2\n"_s);
    // The station passes each message on to the other terminal with copies as it came.
    EXPECT_EQ(
        m_database
            .run(u"SELECT Content FROM z9sybu WHERE `To`='TERM2' AND Content LIKE 'New Unit%' ORDER BY Id"_s)
            .split(u'\n', Qt::SkipEmptyParts),
        recorded);
}

// What waited at the station for the former name never comes.
TEST_F(OfflineStartTest, HasFullCopiesUnderAnotherName) {
    StationProgram station({u"--only=central"_s});
    m_database.run(u"UPDATE z9conf SET Val=%1 WHERE Var='PortBase'"_s.arg(station.port()));
    startProgram();
    logIn(u"TWEBER"_s, u"test"_s);
    ASSERT_TRUE(deliverAll());

    // The terminal returns as HALL, with no message waiting for it. The unit NEW is written
    // straight into the table, so it can reach the terminal only with a full copy.
    m_database.run(u"UPDATE z9devi SET Id='HALL' WHERE Id='INIT';DELETE FROM z9devi WHERE Id<>'HALL';"
                   "DELETE FROM z9sybu;INSERT INTO z9unit (Id,`Order`) VALUES ('NEW',1)"_s);
    // Fewer rows leave less to copy within the time limit below.
    for (const char *many : {"prfi", "spcd", "tsio", "tspr", "tstu"})
        m_database.run(u"DELETE FROM z9"_s + QLatin1StringView(many));
    startProgram();
    logIn(u"TWEBER"_s, u"test"_s);
    EXPECT_EQ(program().device.CurrentDeviceId, u"HALL"_s);
    auto *control = the<frmMain>().findChild<ui::Timer *>(u"tmrControl"_s);
    EXPECT_TRUE(hand::waitUntil(
        [&] {
            clockwork::step(200);
            emit control->ticked();
            // An empty outgoing queue would prove nothing here, as the data flows the other way;
            // so the wait is for the new unit itself to be found.
            return VarnecPDB::LookupFieldValue(u"Unit"_s, u"Id=NEW"_s, u"Order"_s) == u"1";
        },
        20'000));
}
