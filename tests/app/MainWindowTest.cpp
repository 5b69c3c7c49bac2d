/*
 * Runs the main window against a database filled with an example plant. The tests change rows with
 * SQL behind the window's back, press buttons or emit timer signals, and then wait until tiles,
 * breadcrumbs, labels or stored options have followed. The fixture freezes the clock, so time for
 * the program passes where a test steps it, directly or through tick(). Finding a tile does not
 * wait for it, so a walk through the plant has to wait for an id before touching it. The last test
 * needs no plant and works on the video message alone.
 */
#include "tests/app/MainWindowTest.h"
#include "app/frmAssignAreas.h"
#include "app/frmMessage.h"
#include "core/system/OptionState.h"
#include "core/ui/colors.h"
#include "data/VarnekDev_messages.h"
#include "data/record/Regi.h"
#include "platform/process.h"
#include "platform/ui/Tree.h"
#include "tests/support/StationProgram.h"
#include "tests/support/WaitingMessages.h"
#include "tests/support/ui/Finger.h"

// The fixture has stored port 1 for the company. The new port is written to z9conf only, and
// emitting the timer's signal runs its handler at once instead of waiting for the interval. The
// check polls, because the handler need not have finished its work when the signal returns.
TEST_F(MainWindowTest, FollowsTheStationToAnotherPort) {
    database().run(u"REPLACE INTO z9conf VALUES ('CENTRAL','PortBase','12001')"_s);
    emit window().findChild<ui::Timer *>(u"tmrAutoConn"_s)->ticked();
    EXPECT_TRUE(hand::waitUntil([] { return program().company.CurrentSrvPort == 12001; }));
}

TEST_F(MainWindowTest, LeadsFromThePlantToAMachineAndBack) {
    database().run(
        u"UPDATE z9tius SET Desc_en='Tool or mould is being repaired elsewhere' WHERE Id='TOOL'"_s);
    EXPECT_EQ(idsOnTiles(), u"HALL1 HALL2"_s);
    // Enter goes to HALL1, the first of the two tiles, and FINISH is the first area in it.
    hand::key(window(), Qt::Key_Return);
    EXPECT_TRUE(shows(u"FINISH"_s)) << "the first tile";
    hand::key(window(), Qt::Key_Left);
    // open() begins by looking for HALL1 among the tiles, so the walk has to be back at the top
    // before it.
    hand::click(control("cmdBreadcrumbs", 0));
    open(u"IM02"_s);
    auto &machine = control<ui::ComboBox>("cmbMachId");
    EXPECT_TRUE(hand::waitUntil([&] { return machine.isVisible(); }));
    EXPECT_TRUE(machine.text().startsWith(u"IM02-"_s)) << machine.text().toStdString();
    EXPECT_EQ(control("cmdBreadcrumbs", 2).caption(), u" MOULD-Injection moulding "_s);
    // A machine's page hides the tiles, and idsOnTiles() is empty when none of them is visible.
    EXPECT_EQ(idsOnTiles(), QString());
    EXPECT_TRUE(window().hasFocus()) << "the keys of the pressed tile went to another button";
    EXPECT_TRUE(tells("lblPNActual", u":"_s));

    // Figures follow the plant.
    database().run(u"UPDATE z9tstu SET Id_TU='TOOL' WHERE MachDate LIKE 'IM02%' AND EndTime=''"_s);
    // The row above was changed without the program knowing. The notice is handed straight to the
    // handler, as if it had been received, and the tick after it lets the window act on it.
    VarnekCom::Message notice;
    notice.content = u"[RE]|1|IM02|20260101000000"_s;
    EXPECT_TRUE(VarnekDev::HandleReceivedMessage(notice));
    tick(1);
    EXPECT_TRUE(tells("lblTimeUsage", u"Tool or mould is being repaired elsewhere"_s));
    hand::shot(window(), u"frmMain_machine"_s);

    // States keep their colours by night, and the words on them can be read.
    modGUI_Uti::ChangeTheme(2);
    const auto &band = control<ui::Shape>("shaRemark");
    // The expected colour is read from the program's own table for theme 2, so the test holds when
    // the shade is changed there. The text colour below is fixed to white.
    const int fault = modCommon::GetThemeColor(2, modCommon::RED);
    EXPECT_TRUE(hand::waitUntil([&] { return band.backColor() == fault; }));
    EXPECT_EQ(control("cmdOnOff").backColor(), fault);
    EXPECT_EQ(control<ui::Label>("lblTimeUsage").foreColor(), 0xFFFFFF);
    modGUI_Uti::ChangeTheme(0);

    // The fixture froze the clock, so two presses in a row would carry the same time. Each one is
    // therefore put a second after the one before.
    const auto press = [](TarskButton &button) {
        clockwork::step(1000);
        hand::click(button);
    };
    // One level up with each press: from IM02 to the machines of MOULD, then to the areas of
    // HALL1. The breadcrumb then leads to the top, where there is nothing to go back to.
    press(control("cmdPrev"));
    EXPECT_TRUE(hand::waitUntil([] { return idsOnTiles().contains(u"IM02"); }));
    EXPECT_FALSE(machine.isVisible());
    press(control("cmdPrev"));
    EXPECT_TRUE(shows(u"FINISH"_s)) << idsOnTiles().toStdString();
    press(control("cmdBreadcrumbs", 0));
    EXPECT_TRUE(shows(u"HALL1"_s));
    EXPECT_FALSE(control("cmdPrev").enabled());
}

TEST_F(MainWindowTest, HasNoTileForAnAreaThatIsGone) {
    ASSERT_TRUE(shows(u"HALL1"_s));
    // The link below the company and ADMIN's right to the area both exist; only the row in z9line
    // is missing. So nothing but the missing area itself can keep the tile away.
    database().run(
        u"INSERT INTO z9lili VALUES ('*','GONE');INSERT INTO z9peli (Id_Pers,Id_Line,Roles) VALUES "
        "('ADMIN','GONE',0)"_s);
    // The renaming serves as a signal. Once the first tile has the new name, the tiles were read
    // after the insert, and a tile for GONE would have to be there already. Without this wait the
    // check below would also pass on the old page.
    choose("mnuAreaRename", u"HALL1"_s, {u"North hall"_s});
    ASSERT_TRUE(hand::waitUntil([] { return tile(0).caption().contains(u"North hall"_s); }));
    // HALL1 and HALL2 take the places 0 and 1, so GONE would have come at 2.
    EXPECT_FALSE(tile(2).isVisible());
}

TEST_F(MainWindowTest, SaysWhyItIsEmpty) {
    ASSERT_TRUE(shows(u"HALL1"_s));
    const auto &reason = control<ui::Label>("lblNothingHere");
    EXPECT_FALSE(reason.isVisible());
    // With a dash before each id the rights match nobody, yet no row is lost: ADMIN becomes
    // -ADMIN, and SUBSTR from the second character makes it ADMIN again further down.
    database().run(
        u"UPDATE z9peli SET Id_Pers=CONCAT('-',Id_Pers);UPDATE z9pema SET Id_Pers=CONCAT('-',Id_Pers)"_s);
    const auto refresh = [] {
        clockwork::step(1000);
        hand::click(control("cmdRefresh"));
    };
    refresh();
    EXPECT_TRUE(hand::waitUntil([&] { return reason.isVisible(); }));
    EXPECT_EQ(idsOnTiles(), QString());
    hand::shot(window(), u"emptyPlant"_s);
    clockwork::step(1000);
    // The tree has to give the same reason as the empty page of tiles, so both must be visible
    // together.
    hand::click(control("cmdTreeView"));
    EXPECT_TRUE(
        hand::waitUntil([&] { return control<ui::Tree>("treMain").isVisible() && reason.isVisible(); }));
    database().run(
        u"UPDATE z9peli SET Id_Pers=SUBSTR(Id_Pers,2);UPDATE z9pema SET Id_Pers=SUBSTR(Id_Pers,2)"_s);
    // The rights are back while the tree is still shown, so the reason has to go there first and
    // must not return with the tiles.
    refresh();
    EXPECT_TRUE(hand::waitUntil([&] { return !reason.isVisible(); }));
    clockwork::step(1000);
    hand::click(control("cmdTreeView"));
    EXPECT_TRUE(shows(u"HALL1"_s));
    EXPECT_FALSE(reason.isVisible());
}

TEST_F(MainWindowTest, TurnsThePagesOfALargeArea) {
    // The sequence table yields 32 machines, X100 to X131, with the orders 1000 to 1031. They fill
    // pages that begin with X100, X112 and X124, twelve on each of the first two and eight on the
    // last. The PK machines lose their rights so that X100 comes first.
    database().run(u"INSERT INTO z9mach (Id,`Order`) SELECT CONCAT('X',seq),900+seq FROM seq_100_to_131;"
                   "INSERT INTO z9lima (Id_Line,Id_Mach) SELECT 'PACK',Id FROM z9mach WHERE Id LIKE 'X%';"
                   "INSERT INTO z9pema (Id_Pers,Id_Mach) SELECT 'ADMIN',Id FROM z9mach WHERE Id LIKE 'X%';"
                   "DELETE FROM z9pema WHERE Id_Mach LIKE 'PK%'"_s);
    touch(u"HALL2"_s);
    ASSERT_TRUE(hand::waitUntil([] { return idsOnTiles().contains(u"PACK"); }));
    touch(u"PACK"_s);
    ASSERT_TRUE(shows(u"X100"_s)) << idsOnTiles().toStdString();
    auto &next = control("cmdNext");
    EXPECT_TRUE(next.enabled());
    clockwork::step(1000);
    hand::Finger finger(hand::Panel::Touch);
    // The first ids of the second and the third page. Waiting for each one shows that every press
    // turned exactly one page, although the presses follow each other closely.
    for (const QString &first : {u"X112"_s, u"X124"_s}) { // as fast as somebody can
        finger.press(next);
        EXPECT_TRUE(shows(first));
        hand::Finger::wait(200);
    }
    EXPECT_FALSE(next.enabled());
    // Ids are compared as text, so X100 to X105 remain. These six fit on one page, and the third
    // page, which is on the screen, no longer exists.
    database().run(u"DELETE FROM z9lima WHERE Id_Mach>'X105' AND Id_Mach LIKE 'X%'"_s);
    // No button is pressed here: the timer alone has to notice the change and fall back to a page
    // that exists.
    tick(61);
    EXPECT_TRUE(shows(u"X100"_s)) << "the page that was shown is gone";
}

// The server colours the plant for whoever looks; while it is away the tables do.
TEST_F(MainWindowTest, ReadsThePlantFromTheServer) {
    StationProgram station({u"--only=http"_s});
    // The fixture leaves this address empty. The port is known only once the station runs, so the
    // address is set here and not in the database.
    program().company.CurrentAPIHostClient = u"http://127.0.0.1:%1/"_s.arg(station.httpPort());
    touch(u"HALL1"_s);
    EXPECT_TRUE(shows(u"FINISH"_s));
    // The tiles would look the same if they came from the tables. Only the session hash tells that
    // the station was asked.
    EXPECT_FALSE(program().person.SessionHash.isEmpty());
    station.kill();
    // The station is gone by now, so this next step down has to be answered from the tables.
    touch(u"MOULD"_s);
    EXPECT_TRUE(shows(u"IM01"_s));
    program().person.SessionHash.clear(); // nobody is there to end it
}

// Another terminal has made an area for the person who works here.
TEST_F(MainWindowTest, FollowsWhatOthersConfigure) {
    window().LogOut(true);
    logIn(u"JKELLER"_s);
    // NEW hangs directly below the company and contains MOULD, and the person gets the right to
    // it. All three are needed for a tile with something behind it.
    database().run(u"INSERT INTO z9line (Id,eType) VALUES ('NEW',1);INSERT INTO z9lili VALUES "
                   "('*','NEW'),('NEW','MOULD');INSERT INTO z9peli (Id_Pers,Id_Line) VALUES "
                   "('JKELLER','NEW')"_s);
    // Ten seconds pass at first and one more with each poll, so the frozen clock moves on for as
    // long as the condition is not met.
    const auto followsUntil = [](const std::function<bool()> &isThere) {
        tick(10);
        return hand::waitUntil([&] {
            program().link.connected = true; // an attempt to reach the station ends that
            tick(1);
            return isThere();
        });
    };
    EXPECT_TRUE(followsUntil([] { return idsOnTiles().contains(u"NEW"_s); })) << idsOnTiles().toStdString();

    // Figures go by the place of their period.
    auto &periods = control<ui::ComboBox>("cmbPeriod");
    // The choice is kept as an index. With five periods the last one has index 4; when the new one
    // is sorted before them, the same period has index 5. An index that was left alone would
    // silently select its neighbour.
    const int former = periods.listCount() - 1;
    const QString chosen = periods.list(former);
    hand::choose(periods, chosen);
    database().run(u"INSERT INTO z9peri (Id,Min,Nat) VALUES ('!',60,1)"_s); // comes first
    EXPECT_TRUE(followsUntil([&] { return periods.listIndex() == former + 1; }));
    EXPECT_EQ(periods.text(), chosen);
    // The stored option is an index too, so it has to be moved along with the list.
    EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opti"_s, u"PeriodShownInMain"_s), QString::number(former + 1))
        << "also after the next start";
}

// All lists offer what the tiles show, also to people who come back to them every few seconds.
TEST_F(MainWindowTest, ListsHaveNewMachines) {
    const auto add = [](const QString &id) {
        database().run(u"INSERT INTO z9dema (Id_Devi,Id_Mach) VALUES (%1,'%2')"_s.arg(
            sqlText(program().device.CurrentDeviceId), id));
    };
    // The ids are split at the commas and compared whole, so that N1 is not found inside a longer
    // id such as N10.
    const auto isListed = [](const QString &id) {
        return program().device.Processes.split(u',').contains(id);
    };
    window().LogOut(true);
    // Added while nobody is logged in, so N1 has to arrive with the login itself, while N2 further
    // down comes during a running session.
    add(u"N1"_s);
    logIn(u"JKELLER"_s);
    EXPECT_TRUE(isListed(u"N1"_s));
    add(u"N2"_s);
    // RefreshMe() is called with every poll, like somebody who returns again and again. These
    // calls must not keep the list from being read anew.
    EXPECT_TRUE(hand::waitUntil([&] {
        window().RefreshMe();
        program().link.connected = true;
        tick(3);
        return isListed(u"N2"_s);
    }));

    // Who stays at a machine goes on to the new one from there.
    open(u"IM02"_s);
    add(u"N3"_s);
    // Order 99 puts N3 behind the other machines, which is why the last entry of the list is
    // examined below.
    database().run(
        u"INSERT INTO z9mach (Id,`Order`) VALUES ('N3',99); INSERT INTO z9lima (Id_Line,Id_Mach) VALUES "
        "('MOULD','N3'); INSERT INTO z9pema (Id_Pers,Id_Mach) VALUES ('JKELLER','N3')"_s);
    const auto &machines = control<ui::ComboBox>("cmbMachId");
    // Here the timer works alone, without RefreshMe() and without leaving the machine's page.
    EXPECT_TRUE(hand::waitUntil([&] {
        program().link.connected = true;
        tick(3);
        return machines.list(machines.listCount() - 1).startsWith(u"N3"_s);
    }));
    // The list has been filled again, but the machine that somebody is looking at stays chosen.
    EXPECT_TRUE(machines.text().startsWith(u"IM02"_s));
}

// Nothing of one person remains for the next.
TEST_F(MainWindowTest, ForgetsWhoLeaves) {
    open(u"IM02"_s);
    ASSERT_TRUE(tells("lblPNActual", u":"_s));
    // Index 2 differs from the 0 expected for the next person, so a choice that was carried over
    // would be noticed.
    hand::choose(control<ui::ComboBox>("cmbPeriod"), control<ui::ComboBox>("cmbPeriod").list(2));
    EXPECT_TRUE(control<ui::ComboBox>("cmbType").isVisible());
    window().LogOut(true);
    // Checked without waiting: the labels have to be blank as soon as LogOut() returns, before
    // anybody else logs in.
    for (const char *label : {"lblPNActual", "lblProduct", "lblOperators"})
        EXPECT_EQ(control<ui::Label>(label).caption(), QString());
    logIn(u"TWEBER"_s);
    EXPECT_TRUE(control("cmdUser").caption().contains(u"Weber"_s));
    EXPECT_EQ(control<ui::ComboBox>("cmbPeriod").listIndex(), 0) << "as the terminal is set up";
    EXPECT_FALSE(control("cmdReports").enabled());
}

// The server counts an empty password as a wrong one.
TEST_F(MainWindowTest, AfterABadgeReportsOpenWithTheAccountForThem) {
    program().options->ReportsCachePassword = u"secret"_s;
    QStringList opened;
    // The address is collected instead of opened. The comma expression then returns true, which
    // tells the caller that opening succeeded.
    process::setDocumentOpener([&](const QString &address) { return opened << address, true; });
    // First a session with a typed password, then one without, as after a badge. The second must
    // use the account from the options.
    for (const QString &password : {u"test"_s, QString()}) {
        program().person.SessionPassword = password;
        emit control("cmdReports").clicked();
    }
    // The opener refers to the local list, so it must not outlive this test.
    process::setDocumentOpener({});
    ASSERT_EQ(opened.size(), 2);
    // What follows the first equals sign is the login in hexadecimal digits; 74657374, for
    // example, stands for test. It is decoded so that the end can be compared as plain text.
    const auto login = [&](int i) { return QByteArray::fromHex(opened[i].section(u'=', 1).toLatin1()); };
    EXPECT_TRUE(login(0).endsWith("&username=ADMIN&password=test")) << login(0).data();
    EXPECT_TRUE(login(1).endsWith("&username=ZREPORTS_CACHE&password=secret")) << login(1).data();
}

// The views and the period that somebody begins with, whatever was chosen before by somebody else.
TEST_F(MainWindowTest, OffersWhatThePersonMaySee) {
    const auto &views = control<ui::ComboBox>("cmbGrdType");
    EXPECT_EQ(views.listCount(), 14);
    // The device's defaults are set to values that differ from what ADMIN chooses below: period 1
    // instead of 2. DevicesUpdate() has to follow, and both must come before the next session
    // begins.
    database().run(
        u"UPDATE z9devi SET PeriodToShow=1,VisType=6,DefRatio=1;UPDATE z9pers SET Roles=1 WHERE Id='TWEBER'"_s);
    Devi::DevicesUpdate();
    auto &periods = control<ui::ComboBox>("cmbPeriod");
    const QString former = program().person.Id;
    // Starts a session on top of the current one, without LogOut(), so nothing that the former
    // person chose has been cleared in between.
    const auto begin = [](const QString &person) {
        modGUI_Uti::StartUserSession(person, u"test"_s, {});
        window().ShowInit(nullptr, false, true);
    };
    // ADMIN picks the third period and the large tiles. TWEBER must not inherit either of them,
    // and ADMIN must find both again at the end.
    hand::choose(periods, periods.list(2));
    hand::click(control("cmdGraphExpand"));
    const TarskButton &screen = control("cmdProducts");
    ASSERT_TRUE(hand::waitUntil([&] { return screen.squared(); }));
    begin(u"TWEBER"_s);
    EXPECT_FALSE(screen.squared());
    EXPECT_EQ(periods.listIndex(), 1);
    EXPECT_EQ(control<ui::ComboBox>("cmbType").listIndex(), 1);
    // With Roles=1 there are 8 views, while ADMIN was offered 14.
    EXPECT_EQ(views.listCount(), 8);
    EXPECT_EQ(views.text(), VarnekLan::TranslateText(u"Vistype6"_s));
    database().run(u"UPDATE z9devi SET DefRatio=4"_s);
    Devi::DevicesUpdate();
    begin(u"TWEBER"_s);
    EXPECT_EQ(control<ui::ComboBox>("cmbType").text(), VarnekLan::TranslateText(u"GRD_TYPE_MTBF"_s))
        << "also for who sees no costs";
    // What ADMIN had chosen comes back, not the defaults of the device, so the choices are kept
    // for each person.
    begin(former);
    EXPECT_EQ(periods.listIndex(), 2);
    EXPECT_TRUE(screen.squared());
}

TEST_F(MainWindowTest, ChoosesItsSize) {
    // The keypad is worked from a timer because ChooseResolution() is still running while it is
    // open. The timer looks every ten milliseconds and stops itself before it presses Enter, so
    // that it answers only once.
    QTimer operating;
    QObject::connect(&operating, &QTimer::timeout, [&] {
        auto &keypad = the<frmEnterNumber>();
        if (!keypad.visible())
            return;
        operating.stop();
        hand::control<ui::ListBox>(keypad, u"lstSelect"_s).setListIndex(3);
        emit hand::control<TarskButton>(keypad, u"cmdEnter"_s).clicked();
    });
    operating.start(10);
    window().ChooseResolution();
    EXPECT_TRUE(hand::waitUntil([] { return window().visible() && window().width() == 1024; }));
    // The stored value is not the row in the list: the row with index 3 is kept as 5.
    EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opti"_s, u"Resize"_s), u"5"_s);
    SetCurrentDevice({});
}

// By the menu of what is pressed, with the keypad.
TEST_F(MainWindowTest, ChangesThePlantFromItsMenus) {
    choose("mnuAreaRename", u"HALL1"_s, {u"North hall"_s});
    EXPECT_EQ(ask(u"SELECT `Desc` FROM z9line WHERE Id='HALL1'"_s), u"North hall"_s);
    EXPECT_TRUE(hand::waitUntil([] { return tile(0).caption().contains(u"North hall"_s); }));
    EXPECT_TRUE(window().hasFocus()) << "Enter would press "
                                     << window().focusWidget()->objectName().toStdString();

    QStringList told;
    // The box is replaced by one that notes the text and answers Yes. The deletion is thus refused
    // because of the areas below HALL1, not because somebody declined.
    const auto shown = std::exchange(VarnekLan::messageBox, [&](const QString &text, int) {
        told << text;
        return int(VarnekLan::Yes);
    });
    choose("mnuAreaDelete", u"HALL1"_s);
    EXPECT_TRUE(told.value(0).contains(u"FINISH"_s) || told.value(0).contains(u"MOULD"_s))
        << told.join(u'\n').toStdString();
    EXPECT_EQ(ask(u"SELECT COUNT(*) FROM z9line WHERE Id='HALL1'"_s), u"1"_s);
    // Put back before the test ends, since the replacement refers to the local list.
    VarnekLan::messageBox = shown;

    // Only a machine that belongs to one person has a time of its own.
    database().run(u"UPDATE z9mach SET OperationTime=90,MaxCycleT=90 WHERE Id='IM02';"
                   "UPDATE z9pers SET Id_Proc='IM02' WHERE Id='TWEBER'"_s);
    open(u"IM02"_s);
    clockwork::step(1000);
    // A machine's menu belongs to its tile, so the way leads to the machine and one level back up,
    // to the page where IM02 is a tile.
    hand::click(control("cmdPrev"));
    ASSERT_TRUE(hand::waitUntil([] { return idsOnTiles().contains(u"IM02"); }));
    const QString times = u"SELECT CONCAT(OperationTime,' ',MaxCycleT) FROM z9mach WHERE Id='IM02'"_s;
    // The times are in seconds, the entry is in minutes. 90 seconds are one and a half minutes and
    // are offered as 2; confirming that must not turn them into 120. The entry 3 is a real change
    // and writes 180 to both columns.
    choose("mnuOperationTime", u"IM02"_s, {u"2"_s});
    EXPECT_EQ(ask(times), u"90 90"_s) << "two minutes were offered";
    choose("mnuOperationTime", u"IM02"_s, {u"3"_s});
    EXPECT_EQ(ask(times), u"180 180"_s);

    // Whose machine it is gives roles to nobody, least of all to himself.
    Pers owner;
    // TWEBER owns IM02 since the update above. Only the current person is exchanged, without a new
    // login, so the tiles of ADMIN remain and the menu can still be opened.
    ASSERT_TRUE(owner.LoadById(u"TWEBER"_s));
    SetCurrentPerson(owner);
    choose("mnuAssignRoles", u"IM02"_s, {VarnekLan::TranslateText(u"ROLE12"_s)});
    // The table is asked because choose() does not fail when the menu lacks the entry; it just
    // closes the menu again.
    EXPECT_EQ(ask(u"SELECT COUNT(*) FROM z9peli WHERE Id_Pers='TWEBER' AND Roles<>0"_s), u"0"_s);
}

// Whose name is not its id.
TEST_F(MainWindowTest, CreatesAreasBelowTheCompany) {
    // If name and id were equal, the test could not tell which of them the new area was linked to.
    ASSERT_NE(program().company.shownName(), program().company.CurrentCompanyId);
    // The answers have to be ready before the button is pressed. The first becomes the id of the
    // area, the second its description.
    willAnswer({u"HALL3"_s, u"Paint shop"_s});
    emit control("cmdAddProcArea").clicked();
    EXPECT_TRUE(hand::waitUntil([] { return idsOnTiles().contains(u"HALL3"); }));
}

// Who is not offered keeps the machine.
TEST_F(MainWindowTest, LetsPersonsInFromItsMenus) {
    VarnecPDB::PdbSetValue(u"Opti"_s, u"AllowUsersSelfRegistration"_s, u"1"_s);
    ShownMessages messages;
    messages.answers = {VarnekLan::No};
    choose("mnuPersonInvite", u"HALL1"_s, {u"ana@example.com"_s, u"Ana"_s, u"Welcome"_s, u"Join us."_s});
    // The four answers end up as fields of one message, with an empty field between the name and
    // the subject.
    const QStringList invitations =
        messagesToCentral().filter(u"[PI]|ana@example.com|Ana||Welcome|Join us."_s);
    ASSERT_EQ(invitations.size(), 1);
    EXPECT_TRUE(invitations[0].contains(u"&area=HALL1&"_s)) << invitations[0].toStdString();

    open(u"IM02"_s);
    clockwork::step(1000);
    hand::click(control("cmdPrev"));
    ASSERT_TRUE(hand::waitUntil([] { return idsOnTiles().contains(u"IM02"); }));
    // Two persons have the machine now. GUEST is not in the list that the menu offers; JKELLER is,
    // and will not be ticked.
    database().run(u"DELETE FROM z9pema WHERE Id_Mach='IM02';"
                   "INSERT INTO z9pema (Id_Pers,Id_Mach) VALUES ('GUEST','IM02'),('JKELLER','IM02')"_s);
    choose("mnuAssignResources", u"IM02"_s, {u"ADMIN TWEBER"_s});
    // JKELLER was offered and left out, so the right is gone. GUEST was not offered and must not
    // lose it just because no tick was seen.
    EXPECT_EQ(ask(u"SELECT GROUP_CONCAT(Id_Pers ORDER BY Id_Pers) FROM z9pema WHERE Id_Mach='IM02'"_s),
              u"ADMIN,GUEST,TWEBER"_s);
}

// A window that opened now would stay without its machine's name and shift.
TEST_F(MainWindowTest, OpensNothingWhileTheDatabaseIsAway) {
    open(u"IM01"_s);
    int opened = 0;
    // Counts the calls instead of opening a window. It answers true, as a window that did open
    // would.
    screens().showProduction = [&](const auto &...) { return ++opened > 0; };
    const ShownMessages messages;
    edb().TerminateWin();
    for (const char *button : {"cmdProducts", "cmdInOut", "cmdOnOff"})
        emit control(button).clicked();
    // One message for each of the three buttons. The counter is checked at the end: it is 1 only
    // if none of these presses got through.
    EXPECT_EQ(messages.texts, QStringList(3, VarnekLan::GetMessageText(u"DatabaseAway"_s)));
    database().open();
    emit control("cmdProducts").clicked();
    EXPECT_EQ(opened, 1);
}

TEST_F(MainWindowTest, RemembersTheTreeAndItsSize) {
    const int width = tile(0).width();
    hand::click(control("cmdGraphExpand"));
    EXPECT_TRUE(hand::waitUntil([&] { return tile(0).width() > width; }));
    clockwork::step(1000);
    hand::click(control("cmdTreeView"));
    const auto &tree = control<ui::Tree>("treMain");
    ASSERT_TRUE(hand::waitUntil([&] { return tree.isVisible() && tree.count() > 5; }));
    window().LogOut(true);
    // logIn() would not do here: it waits for the first tile, which stays hidden while the tree is
    // shown.
    modGUI_Uti::StartUserSession(u"ADMIN"_s, u"test"_s, {});
    window().ShowInit(nullptr, false, true);
    EXPECT_TRUE(hand::waitUntil([&] { return tree.isVisible() && tree.count() > 5; }));
    EXPECT_EQ(idsOnTiles(), QString());
    clockwork::step(1000);
    hand::click(control("cmdTreeView"));
    // Back from the tree, the tiles still have the large size, which was chosen in the session
    // before.
    EXPECT_TRUE(hand::waitUntil([&] { return tile(0).isVisible() && tile(0).width() > width; }));
    clockwork::step(1000);
    hand::click(control("cmdGraphExpand"));
    EXPECT_TRUE(hand::waitUntil([&] { return tile(0).width() == width; }));
}

// A database that keeps silent would hold whoever comes back from another window.
TEST_F(MainWindowTest, ReadsBesideTheWindowWhenSomebodyComesBack) {
    // The server counts the statements of this session, and asking for the count is itself one of
    // them.
    const auto questions = [] {
        return edb().query(u"SHOW SESSION STATUS LIKE 'Questions'"_s)->text(0, 1).toInt();
    };
    const auto comeBack = [&] {
        clockwork::step(120'000); // nothing is kept so long
        const int before = questions();
        emit window().activated();
        // The second question has added one, which is taken off. If the first call gives 50 and
        // nothing else is asked, the second gives 51, and 51 - 50 - 1 is 0.
        return questions() - before - 1;
    };
    EXPECT_EQ(comeBack(), 0);
    open(u"IM01"_s);
    ScreenReader::finish();
    EXPECT_EQ(comeBack(), 0);
}

// New areas would be created in one that is gone, and the way back would lead elsewhere.
TEST_F(MainWindowTest, FollowsTheAreaThatSomebodyMovesOrEmpties) {
    // Ticks exactly the given places, accepts, and returns the second and third breadcrumb as one
    // text, so that each move can be compared in a single line.
    const auto moveTo = [](const QStringList &places, const Screens::AreaChoice &choice) {
        auto &window = the<frmAssignAreas>();
        window.ShowIt(&the<frmMain>(), choice);
        auto &tree = hand::control<ui::Tree>(window, u"treMain"_s);
        // The tree counts its items from 1. Every item is set, so ticks that the window made
        // itself from the choice do not remain.
        for (int number = 1; number <= tree.count(); ++number)
            tree.item(number)->setChecked(places.contains(tree.item(number)->tag()));
        emit hand::control<TarskButton>(window, u"cmdAccept"_s).clicked();
        return control("cmdBreadcrumbs", 1).caption().trimmed() + u'>' +
               control("cmdBreadcrumbs", 2).caption().trimmed();
    };
    for (const char *id : {"HALL1", "MOULD"}) {
        ASSERT_TRUE(hand::waitUntil([&] { return idsOnTiles().contains(QLatin1String(id)); }));
        touch(QString::fromLatin1(id));
    }
    ASSERT_TRUE(hand::waitUntil([] { return idsOnTiles().contains(u"IM01"_s); }));
    const QString inHall2 = u"HALL2-Hall 2 Assembly>MOULD-Injection moulding"_s;
    // MOULD leaves HALL1, through which the walk came, so the trail has to change to HALL2.
    EXPECT_EQ(moveTo({u"HALL2"_s}, {.area = u"MOULD"_s, .assigned = {u"HALL1"_s}}), inHall2);
    // Now it is in both halls. The way through HALL2 is still valid, so the trail stays and does
    // not jump back to the first hall.
    EXPECT_EQ(moveTo({u"HALL1"_s, u"HALL2"_s}, {.area = u"MOULD"_s, .assigned = {u"HALL2"_s}}), inHall2);
    // Only the contents move this time. The trail leaves the emptied MOULD and goes to FINISH in
    // HALL1, where IM01 is found below.
    EXPECT_EQ(moveTo({u"FINISH"_s}, {.area = u"MOULD"_s, .onlyContents = true, .assigned = {u"HALL2"_s}}),
              u"HALL1-Hall 1 Moulding>FINISH-Finishing"_s);
    EXPECT_TRUE(hand::waitUntil([] { return idsOnTiles().contains(u"IM01"_s); }));
}

TEST_F(MainWindowTest, KeepsTheChosenNodeOfTheTree) {
    hand::click(control("cmdTreeView"));
    auto &tree = control<ui::Tree>("treMain");
    ASSERT_TRUE(hand::waitUntil([&] { return tree.isVisible() && tree.count() > 5; }));
    const auto press = [&](const QString &id) {
        for (int number = 1; number <= tree.count(); ++number) {
            if (tree.item(number)->tag() == id) {
                // Selecting, clicking and opening are three separate steps here, in the order in
                // which a person at the tree would cause them.
                tree.item(number)->setSelected(true);
                emit tree.nodeClicked(tree.item(number));
                return emit tree.nodeOpened(tree.item(number));
            }
        }
        FAIL() << id.toStdString();
    };
    const auto rename = [](const QString &name) {
        database().run(u"UPDATE z9line SET `Desc`='%1' WHERE Id='HALL2'"_s.arg(name));
    };
    // Searches the texts of the nodes and hides the fixture's function of the same name, which
    // looks at the first tile.
    const auto shows = [&](const QString &name) {
        return hand::waitUntil([&] {
            for (int number = 1; number <= tree.count(); ++number) {
                if (tree.item(number)->text().contains(name))
                    return true;
            }
            return false;
        });
    };
    // HALL2 gets a text that was not there before. Once it appears, the tree has been read again,
    // so the selection that is checked belongs to the new nodes and not to the old ones.
    const auto isKept = [&](const QString &id) {
        clockwork::step(5000);
        rename(u"seen "_s + id);
        emit control("cmdRefresh").clicked();
        return shows(u"seen "_s + id) && tree.selectedItem() && tree.selectedItem()->tag() == id;
    };
    press(u"IM02"_s);
    ASSERT_TRUE(hand::waitUntil([] { return control<ui::ComboBox>("cmbMachId").isVisible(); }));
    rename(u"meanwhile"_s);
    emit control("cmdPrev").clicked();
    EXPECT_TRUE(shows(u"meanwhile"_s)) << "the tree of before is no live one";
    EXPECT_TRUE(isKept(u"IM02"_s));
    press(u"MOULD"_s);
    EXPECT_TRUE(isKept(u"MOULD"_s)) << "not the machine of before";
    EXPECT_TRUE(control("cmdPrev").enabled());

    // Also where it has moved to: the trail leads there.
    const auto leadsThrough = [](const QString &area) {
        // The breadcrumb is recognised by the id in its caption, since the description of HALL2
        // has been changed several times by now.
        return hand::waitUntil([&] { return control("cmdBreadcrumbs", 1).caption().contains(area); });
    };
    EXPECT_TRUE(leadsThrough(u"HALL1"_s));
    // MOULD itself stays as it is; only its link is turned from HALL1 to HALL2. The selected node
    // must survive this, and the trail has to be worked out anew.
    database().run(u"UPDATE z9lili SET Id_Line1='HALL2' WHERE Id_Line2='MOULD'"_s);
    clockwork::step(5000);
    emit control("cmdRefresh").clicked();
    EXPECT_TRUE(leadsThrough(u"HALL2"_s));
    EXPECT_TRUE(tree.selectedItem() && tree.selectedItem()->tag() == u"MOULD"_s);
}

using VideoTest = ProgramTest;

// An empty error means that the video plays, so no window may appear. A real one is shown as it
// is, without a button to confirm it.
TEST_F(VideoTest, TellsWhyAVideoDoesNotPlay) {
    frmMain::ShowMciError({});
    EXPECT_FALSE(the<frmMessage>().visible());
    frmMain::ShowMciError(u"No such file"_s);
    EXPECT_EQ(hand::control<ui::Label>(the<frmMessage>(), u"lblMessage"_s).caption(), u"No such file"_s);
    EXPECT_FALSE(hand::control(the<frmMessage>(), u"cmdOk"_s).isVisible());
}
