// Logging in through the real windows.
#include "app/areaDialogs.h"
#include "app/frmEnterNumber.h"
#include "app/frmMain.h"
#include "app/frmMessage.h"
#include "core/system/OptionState.h"
#include "core/ui/formSize.h"
#include "core/ui/forms.h"
#include "data/people/logOn.h"
#include "platform/process.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/ListBox.h"
#include "tests/app/ProgramTest.h"
#include "tests/support/WaitingMessages.h"

#include <QMessageBox>

using namespace Qt::StringLiterals;

// Operates the login window through its own controls, and the on-screen keypad where a terminal
// has no keyboard, then checks which window is shown, what the status says, who is signed in and
// what was stored. The fixture gives each test an example plant and a frozen clock, so waiting
// times and log-offs come about through clockwork::step. Tests usually show the window with
// ShowWhoAmIForm, call logIn and read status() or isShown(). Tests about terminal settings first
// change the database and then call openCompany(), which has to come second for the change to be
// picked up. Login windows are deleted after each test, because their count of wrong passwords
// would otherwise slow down the next one.
class LoginTest : public ProgramTest {
protected:
    LoginTest() {
        database().fillWithExamplePlant(1);
        // Keeps the plant's server and web address on this machine, at port 1, so that no test
        // depends on an outside server.
        directory(u"UPDATE comp SET SrvIP='127.0.0.1',SrvPort=1,Subdomain='http://127.0.0.1:1'"_s);
        // The program state outlives a single test, so the company that an earlier one opened is
        // dropped here.
        program().company = {};
        clockwork::freezeAt(clockwork::localNow());
    }
    ~LoginTest() override {
        for (ui::Form *form : ui::forms()) { // they know who has guessed
            if (qobject_cast<LoginWindow *>(form))
                delete form;
        }
    }
    static void directory(const QString &statement) {
        // USE goes out in the same call as the statement, so that an unqualified table such as
        // comp is found in the directory's schema and not in the plant's.
        database().run(u"USE `%1`;"_s.arg(database().directorySchema()) + statement);
    }

    static LoginWindow &window() { return *modGUI_Uti::loginWindow(); }
    // T has to be named for whatever is not a text box, as in control<ui::Label>("lblResult").
    template <typename T = ui::TextBox>
    static T &control(const char *name) {
        return hand::control<T>(window(), QString::fromLatin1(name));
    }
    static QString status() { return control<ui::Label>("lblResult").caption(); }
    static void pressEnter() { hand::key(control("txtPassword"), Qt::Key_Return); }
    // Fills the boxes with setText, so no key presses arise that could be read as a badge; the
    // Return in the password box is what submits. Tests of typing or badges use hand::type
    // instead.
    static void logIn(const QString &company, const QString &person, const QString &password) {
        control("txtCompany").setText(company);
        control("txtUser").setText(person);
        control("txtPassword").setText(password);
        pressEnter();
    }
    // Name and id are joined without a separator, so one comparison covers both: "TEST PLANT" and
    // "0000000001" give "TEST PLANT0000000001".
    static QString lastCompany() { return option(u"CompanyName_Last"_s) + option(u"CompanyId_Last"_s); }
    // Compares the start and the end of each message and leaves the middle open. The bar before
    // the terminal's name keeps a longer name that merely ends in the same letters from matching.
    static bool hasAnnounced(const QString &terminal) {
        const QStringList messages = messagesToCentral();
        return std::any_of(messages.begin(), messages.end(), [&](const QString &message) {
            return message.startsWith(u"[IM]|202407|684|") && message.endsWith(u'|' + terminal);
        });
    }
    static bool isShown(const char *form) {
        return modGUI_Uti::VisibleFormNames().contains(QString::fromLatin1(form));
    }
};

TEST_F(LoginTest, LeadsToTheMainWindowAndBack) {
    // The Spanish and German captions expected further down come from these language files.
    VarnekLan::CopyLanguageFiles(paths::programFolder() + u"/PDBS"_s, VarnecPDB::PdbFolder());
    modGUI_Uti::ShowWhoAmIForm({});
    // The blanks around the name and the mixed case are deliberate: the company must still be
    // found. The stored name is then the directory's "TEST PLANT", while the box later shows the
    // entry trimmed but otherwise as typed, "test PLANT".
    logIn(u" test PLANT "_s, u"admin"_s, u"test"_s);
    EXPECT_TRUE(isShown("frmMain"));
    EXPECT_FALSE(isShown("frmConfWhoAmI0")) << status().toStdString();
    EXPECT_EQ(registerEntries(2), u"ADMIN logs on INIT"_s);
    EXPECT_EQ(lastCompany(), u"TEST PLANT0000000001"_s);
    // The message is sent after the login has returned, hence the waiting instead of a plain
    // check.
    EXPECT_TRUE(hand::waitUntil([] { return hasAnnounced(u"INIT"_s); }));
    const auto &firstTile = hand::control<TarskButton>(the<frmMain>(), u"cmdSelect"_s, 0);
    EXPECT_TRUE(hand::waitUntil([&] { return firstTile.isVisible(); }));
    hand::shot(the<frmMain>(), u"frmMain"_s);

    hand::click(hand::control(the<frmMain>(), u"cmdUser"_s));
    ASSERT_TRUE(hand::waitUntil([] { return isShown("frmConfWhoAmI0"); }));
    EXPECT_FALSE(isShown("frmMain"));
    EXPECT_TRUE(messagesToCentral().contains(u"[SC]|ADMIN"_s)) << "nobody is there to be told of stops";
    // The three texts joined are empty only if each of them is, so this checks the person, the
    // user box and the password box at once.
    EXPECT_EQ(program().person.Id + control("txtUser").text() + control("txtPassword").text(), QString());
    EXPECT_EQ(control("txtCompany").text(), u"test PLANT"_s);
    QString opened;
    // Catches the address instead of starting a browser. The comma expression stores it and then
    // reports success with true.
    process::setDocumentOpener([&](const QString &address) { return opened = address, true; });
    hand::click(hand::control(window(), u"graHelp"_s));
    ASSERT_TRUE(hand::waitUntil([] { return the<frmMessage>().visible(); }));
    hand::click(hand::control(the<frmMessage>(), u"cmdOption"_s, 0));
    EXPECT_TRUE(hand::waitUntil([&] { return opened.endsWith(u"/tarskZ9/help/en/login.html"); }));
    // The opener refers to the local variable opened, so it must be gone before the test ends.
    process::setDocumentOpener({});

    // The next person reads another language.
    logIn(u"TEST PLANT"_s, u"MRUIZ"_s, u"test"_s);
    EXPECT_EQ(hand::control<TarskButton>(the<frmMain>(), u"cmdUser"_s).caption(), u"Marta Ruiz"_s);
    EXPECT_EQ(hand::control<TarskButton>(the<frmMain>(), u"cmdReports"_s).caption(), u"Informes"_s);
    // The language is changed behind the running session. ChangeSessionPerson has to read the
    // person again and relabel the main window that is already open, from "Informes" to
    // "Berichte".
    database().run(u"UPDATE z9pers SET Lang='de' WHERE Id='MRUIZ'"_s);
    VarnekUti::ChangeSessionPerson(u"MRUIZ"_s, {});
    EXPECT_EQ(hand::control<TarskButton>(the<frmMain>(), u"cmdReports"_s).caption(), u"Berichte"_s);
    hand::click(hand::control(the<frmMain>(), u"cmdUser"_s));
    ASSERT_TRUE(hand::waitUntil([] { return isShown("frmConfWhoAmI0"); }));
    EXPECT_EQ(program().language.CurrentLanguage, u"en"_s) << "the terminal's own";
}

// Logs in by clicks alone: with NoKeyb set, a click on a text box opens the keypad, and the
// keypad's Enter brings the text back into the box.
TEST_F(LoginTest, NeedsNoKeyboard) {
    Devi terminal;
    terminal.NoKeyb = 1;
    SetCurrentDevice(terminal);
    modGUI_Uti::ShowWhoAmIForm({});
    const frmEnterNumber &keypad = the<frmEnterNumber>();
    // Returns nothing because ASSERT_TRUE needs that; a failed one leaves this lambda and not the
    // whole test.
    const auto enter = [&](const char *box, const QString &text) {
        hand::click(control(box));
        ASSERT_TRUE(keypad.visible());
        // Letter keys are indexed from 'a', so 't' is key 19. The blank has a key of its own, and
        // other characters than a to z would give an index without a key.
        for (const QChar letter : text)
            hand::click(letter == u' ' ? hand::control(keypad, u"cmdAlphaSp"_s)
                                       : hand::control(keypad, u"cmdAlpha"_s, letter.unicode() - 'a'));
        hand::click(hand::control(keypad, u"cmdEnter"_s));
        ASSERT_TRUE(hand::waitUntil([&] { return !keypad.visible(); }));
    };
    enter("txtCompany", u"test plant"_s);
    enter("txtUser", u"admin"_s);
    enter("txtPassword", u"test"_s);
    hand::click(control<TarskButton>("cmdLogin"));
    EXPECT_TRUE(hand::waitUntil([] { return isShown("frmMain"); })) << status().toStdString();
}

// The press that brings the window to the front comes before the window knows that it is there.
TEST_F(LoginTest, KeepsTheEntryThatWasPressed) {
    modGUI_Uti::ShowWhoAmIForm({});
    control("txtUser").setText(u"admin"_s);
    control("txtUser").setFocus();
    // Sends the late activation by hand, after the user box already has the focus. Handling it
    // must not move the focus on to another box.
    emit window().activated();
    EXPECT_EQ(window().activeControl(), &control("txtUser")) << "the name would be typed into the password";
}

// AutoLogOut=2 amounts to 120 seconds without a key. After 119 seconds the person is still there,
// the Shift key starts the count again, another 119 seconds pass without effect, and one more
// makes 120 and ends the session.
TEST_F(LoginTest, LogsOffWhoLeftTheTerminal) {
    database().run(u"UPDATE z9devi SET AutoLogOut=2 WHERE Id='INIT'"_s);
    ASSERT_TRUE(openCompany());
    ASSERT_TRUE(modGUI_Uti::StartUserSession(u"TWEBER"_s, u"test"_s, {}));
    bool startsAnew = false;
    // Takes the place of the real quitting, so that the test only notes the wish to start anew.
    VarnekUti::sessionWindows.quit = [&] { startsAnew = true; };
    modMain::watchActivity();
    const auto personAfter = [](int seconds) {
        clockwork::step(seconds * 1000);
        // The stepped clock does not make the timer fire, so its tick is sent by hand.
        emit the<frmMain>().findChild<ui::Timer *>(u"tmrControl"_s)->ticked();
        return program().person.Id;
    };
    EXPECT_EQ(personAfter(119), u"TWEBER"_s);
    hand::key(the<frmMain>(), Qt::Key_Shift);
    EXPECT_EQ(personAfter(119), u"TWEBER"_s);
    EXPECT_EQ(personAfter(1), QString());
    EXPECT_TRUE(startsAnew);
}

// A session must end when its person has expired or was deleted meanwhile. Both persons sign in
// while their accounts are still good, and the statement runs afterwards.
TEST_F(LoginTest, LogsOffWhoseAccountIsOver) {
    ASSERT_TRUE(openCompany());
    for (const QString &end : {u"UPDATE z9pers SET Expire='20200101000000' WHERE Id='TWEBER'"_s,
                               u"DELETE FROM z9pers WHERE Id='GCONTI'"_s}) {
        // Takes the id out of the statement itself. Split at the quotes, the last piece is the
        // empty one after the closing quote, so the last but one is TWEBER or GCONTI.
        const QString person = end.section(u'\'', -2, -2);
        ASSERT_TRUE(modGUI_Uti::StartUserSession(person, u"test"_s, {}));
        bool startsAnew = false;
        VarnekUti::sessionWindows.quit = [&] { startsAnew = true; };
        database().run(end);
        modGUI_Uti::ReadAreasAgain({}); // as after each change of persons
        EXPECT_EQ(program().person.Id, QString()) << person.toStdString();
        EXPECT_TRUE(startsAnew);
    }
}

TEST_F(LoginTest, SlowsDownWhoeverGuesses) {
    modGUI_Uti::ShowWhoAmIForm({});
    const QString noAccess = u"No access. Please check the user, the user's roles and the password."_s;
    // Each number is the wait expected after that wrong password: none after the first two, 3
    // seconds after the third, 4 after the fourth. During a wait even the right password is
    // refused, and the step at the end of the round lets exactly that time pass.
    for (const int seconds : {0, 0, 3, 4}) {
        logIn(u"Test plant"_s, u"tweber"_s, u"wrong"_s);
        if (seconds > 0) {
            logIn(u"Test plant"_s, u"tweber"_s, u"test"_s);
            EXPECT_EQ(status(), noAccess + u"\r\nPlease wait... %1"_s.arg(seconds)) << "also who knows it";
        } else {
            EXPECT_EQ(status(), noAccess);
        }
        clockwork::step(seconds * 1000);
    }
    // Somebody may type the password into the user box. The register must therefore leave out
    // "secret", which is no person's id, and its entry begins with the number.
    logIn(u"Test plant"_s, u"secret"_s, {});
    // Long enough for the wait to be over, so that the right password below is judged by itself.
    clockwork::step(60'000);
    EXPECT_EQ(registerEntries(4), u"TWEBER 3 wrong passwords on INIT\nTWEBER 3 wrong passwords on INIT\n"
                                  "3 wrong passwords on INIT"_s)
        << "what is no id may be a password";
    control("txtUser").setText(u"tweber"_s);
    // Typing replaces the wrong one.
    hand::type(control("txtPassword"), u"test"_s);
    pressEnter();
    EXPECT_TRUE(isShown("frmMain"));
}

TEST_F(LoginTest, TellsWhyNobodyGetsIn) {
    database().run(u"UPDATE z9pers SET Expire='20200101000000' WHERE Id='DCLARK';"
                   "UPDATE z9pers SET Roles=0 WHERE Id='MLIU'"_s);
    // A second company that is in the directory but closed: its Status of 2 leads to the
    // maintenance message expected below.
    directory(u"INSERT INTO comp (Id,Name,DBIP,DBPort,SrvIP,Status) VALUES "
              "('0000000002','CLOSED','127.0.0.1',1,'s',2)"_s);
    struct Case {
        QString company, person, expected;
    };
    const QString noAccess = u"No access. Please check the user, the user's roles and the password."_s;
    modGUI_Uti::ShowWhoAmIForm({});
    // The cases run one after another in the same window, and their order counts: "closed" comes
    // last because the checks after the loop look at what it left behind. The quotes in x' OR ''='
    // must be taken as part of a name; inside the SQL they would make the condition true for every
    // person.
    for (const Case &refused : {Case{u" "_s, u"ADMIN"_s, u"Please enter the company."_s},
                                {u"Test plant"_s, u" "_s, noAccess},
                                {u"Test plant"_s, u"x' OR ''='"_s, noAccess},
                                {u"Test plant"_s, u"MLIU"_s, noAccess},
                                {u"Test plant"_s, u"DCLARK"_s, u"This user account has expired."_s},
                                {u"Nowhere"_s, u"ADMIN"_s, u"Company name not found in server "_s},
                                {u"77"_s, u"ADMIN"_s, u"Connection info could not be obtained"_s},
                                {u"closed"_s, u"ADMIN"_s, u"Server not available: in maintenance"_s}}) {
        logIn(refused.company, refused.person, u"test"_s);
        // Compares only the beginning, since some messages go on with details such as the server,
        // and repeated failures add a waiting time.
        EXPECT_TRUE(status().startsWith(refused.expected)) << status().toStdString();
        EXPECT_FALSE(isShown("frmMain"));
        if (refused.company == "Nowhere"_L1) {
            // An unknown name leaves the company that was open before in place, unlike the closed
            // one, which is found and therefore replaces it.
            EXPECT_EQ(program().company.CurrentCompanyId, u"0000000001"_s) << "a slip of the finger";
        }
    }
    EXPECT_EQ(program().company.CurrentDBIP, u"127.0.0.1"_s);
    EXPECT_EQ(program().company.CurrentCompanyId, QString()) << "nothing of the last company is left";
    // The name leads to the id while the directory is silent.
    EXPECT_EQ(lastCompany(), u"CLOSED0000000002"_s);
    // The wrong password is enough here: the company is looked up and remembered before the person
    // is checked. Typing the id must also bring back the name that belongs to it.
    logIn(u"0000000001"_s, u"ADMIN"_s, u"wrong"_s);
    EXPECT_EQ(lastCompany(), u"TEST PLANT0000000001"_s);
}

TEST_F(LoginTest, RemembersPersonsWhereTheCompanyAllowsIt) {
    // Lists whoever has a stored SSO value; simplified() removes the line ends, so a single id can
    // be compared directly.
    const auto bound = [] { return database().run(u"SELECT Id FROM z9pers WHERE SSO<>''"_s).simplified(); };
    ASSERT_TRUE(openCompany()); // has its options now
    // The order matters: the second round, where remembering is forbidden, must also find the
    // binding of ADMIN from the first round removed.
    for (const auto &[allowed, person] : {std::pair(u"1"_s, u"ADMIN"_s), {u"0"_s, QString()}}) {
        VarnecPDB::PdbSetValue(u"Opti"_s, u"AllowSSO"_s, allowed);
        modGUI_Uti::ResetCompany();
        // Together with ResetCompany this drops the options held in memory, so that the next login
        // works with the AllowSSO value just stored.
        program().options = ProgramState().options;
        modGUI_Uti::ShowWhoAmIForm({});
        control<ui::CheckBox>("chkRememberMe").setValue(1);
        logIn(u"Test plant"_s, u"ADMIN"_s, u"test"_s);
        EXPECT_EQ(bound(), person);
        // Both sides must be empty or filled together: the terminal keeps its part exactly when
        // the database has a bound person.
        EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opti"_s, u"Pas_Last"_s).isEmpty(), person.isEmpty());
    }
}

TEST_F(LoginTest, ChangesTheServers) {
    modGUI_Uti::ShowWhoAmIForm({});
    const int port = program().account.port;
    // Answers the questions of the connection button one by one and returns how many messages
    // appeared. Running out of entries closes the keypad, which stands for somebody who gives up
    // halfway.
    const auto change = [&](const QStringList &entries, VarnekLan::Answer update = VarnekLan::No) {
        // The click below returns only after the last question, so a timer has to play the user
        // from within the event loops that the questions run.
        QTimer keypadUser;
        auto &keypad = the<frmEnterNumber>();
        qsizetype next = 0;
        QObject::connect(&keypadUser, &QTimer::timeout, &keypad, [&] {
            if (!keypad.visible())
                return;
            if (next == entries.size())
                return void(keypad.close());
            hand::control<ui::TextBox>(keypad, u"txtText"_s).setText(entries[next++]);
            emit hand::control<TarskButton>(keypad, u"cmdEnter"_s).clicked();
        });
        keypadUser.start(0);
        ShownMessages messages;
        messages.answers = {update};
        emit control<TarskButton>("cmdConnection").clicked();
        return messages.texts.size();
    };
    EXPECT_EQ(change({u"plant.example"_s, u"3307"_s}), 0) << "left before the last question";
    EXPECT_EQ(modGUI_Uti::mainServer().port, port);
    // Three questions: server, port and update server. The blanks around the name must be cut off,
    // and the one message is the question about updating, answered with No.
    EXPECT_EQ(change({u" plant.example "_s, u"3307"_s, u"127.0.0.1"_s}), 1);
    EXPECT_EQ(status(), u"Connected to plant.example:3307"_s);
    EXPECT_EQ(option(u"SrvToUpdateApp"_s), modGUI_Uti::defaultUpdateServer());
    const QTemporaryDir empty;
    paths::setProgramFolder(empty.path());
    // An empty server stands for the default one and skips the question for the port, so the
    // second entry is already the update server. Yes leads to a second message because the program
    // folder is empty.
    EXPECT_EQ(change({QString(), u"update.example"_s}, VarnekLan::Yes), 2) << "there is no updater";
    paths::setProgramFolder({});
    EXPECT_TRUE(window().visible());
    EXPECT_EQ(status(), u"Connected to 127.0.0.1:%1"_s.arg(port)) << "the default server has its own port";
    EXPECT_EQ(option(u"SrvToUpdateApp"_s), u"update.example"_s);
}

TEST_F(LoginTest, EndsForAForcedUpdate) {
    const QTemporaryDir installed;
    QFile mark(installed.filePath(u"Z9UPD_TARSKZ9_202701150000"_s));
    ASSERT_TRUE(mark.open(QIODevice::WriteOnly));
    // An empty file will do, since only its presence counts; starting it is caught below.
    paths::write(installed.filePath(u"Z9Updater"_s), {});
    QStringList started;
    // Notes the program and its first argument without starting anything. The former starter is
    // kept and put back later, because this one refers to local variables.
    const auto starter = process::setStarter([&](const QString &program, const QStringList &arguments) {
        started.append(QFileInfo(program).fileName() + u' ' + arguments.first());
        return false;
    });
    paths::setProgramFolder(installed.path());
    ASSERT_TRUE(openCompany());
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"LanguagesUpdate"_s, u"0"_s);
    modGUI_Uti::ShowWhoAmIForm({.forceToUpdateApp = true});
    QTimer keypadUser;
    auto &keypad = the<frmEnterNumber>();
    // Accepts whatever the keypad proposes by pressing Enter each time it is visible.
    QObject::connect(&keypadUser, &QTimer::timeout, &keypad, [&] {
        if (keypad.visible())
            hand::click(hand::control(keypad, u"cmdEnter"_s));
    });
    keypadUser.start(0);
    ShownMessages messages;
    // Kept for the end: the update unloads every form, and later tests need them loaded again.
    const auto forms = ui::forms();
    // Queued so that the click happens inside exec(); quitting before the loop runs would have no
    // effect and exec() would not return.
    QTimer::singleShot(0, [] { hand::click(control<ui::Label>("lblResult")); });
    EXPECT_EQ(QApplication::exec(), 0);
    EXPECT_EQ(messages.texts.size(), 1);
    EXPECT_FALSE(mark.exists()) << "the updater would skip it";
    EXPECT_EQ(option(u"LanguagesUpdate"_s), u"1"_s);
    EXPECT_TRUE(ui::forms().isEmpty());
    EXPECT_TRUE(the<frmMain>().BolLaunchUpd);
    process::setStarter(starter);
    const QString own = QFileInfo(QCoreApplication::applicationFilePath()).fileName();
    EXPECT_EQ(started, (QStringList{u"Z9Updater 127.0.0.1"_s, own + u" U"_s})) << "it comes back as it was";
    paths::setProgramFolder({});
    for (ui::Form *form : forms)
        form->load();
}

// The terminal's name is chosen among those that no longer holds the stored one.
TEST_F(LoginTest, AsksForTheTerminalsName) {
    // Does what renaming a terminal leaves in the database: the old row is gone, the new one
    // exists, and z9conf records the way from the former name to the present one.
    const auto rename = [&](const QString &former, const QString &now) {
        database().run(u"DELETE FROM z9devi WHERE Id IN ('%1','%2'); INSERT INTO z9devi (Id) VALUES ('%2');"
                       "INSERT INTO z9conf VALUES ('FORMER TERMINALS','%1','%2')"_s.arg(former, now));
    };
    rename(u"INIT"_s, u"TERM1"_s); // a new computer is another one
    QString asked;
    // Has to be queued before openCompany(), which waits for the answer to the keypad's question.
    QTimer::singleShot(0, [&] {
        auto &keypad = the<frmEnterNumber>();
        asked = keypad.caption();
        hand::control<ui::ListBox>(keypad, u"lstSelect"_s).setText(u"TERM2"_s);
        emit hand::control<TarskButton>(keypad, u"cmdEnter"_s).clicked();
    });
    ASSERT_TRUE(openCompany());
    EXPECT_TRUE(asked.startsWith(u"This device"_s)) << asked.toStdString();
    EXPECT_EQ(program().device.CurrentDeviceId, u"TERM2"_s);
    EXPECT_TRUE(program().device.Lines.contains(u"HALL2"));
    EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opti"_s, u"DeviceName"_s), u"TERM2"_s);
    EXPECT_TRUE(hand::waitUntil([] { return hasAnnounced(u"TERM2"_s); }));

    // Nobody is there to answer a keypad this time, so the name has to follow from the recorded
    // renaming alone.
    rename(u"TERM2"_s, u"HALL"_s); // while it is off
    ASSERT_TRUE(openCompany());
    EXPECT_EQ(program().device.CurrentDeviceId, u"HALL"_s);
}

// Windows that are open take the size of the company's terminal.
TEST_F(LoginTest, OpensACompanyAtTheSizeOfItsTerminal) {
    // The main window stays the same object through all rounds, so each opening has to resize it
    // from the previous setting, also back to 0.
    for (const int setting : {4, 0, 5}) {
        database().run(u"UPDATE z9devi SET Resize=%1 WHERE Id='INIT'"_s.arg(setting));
        ASSERT_TRUE(openCompany());
        EXPECT_EQ(QSize(the<frmMain>().width(), the<frmMain>().height()),
                  modGUI_Uti::GetTargetSize(&the<frmMain>()));
    }
}

// A badge is read as keys in quick succession; the list and its password are for those without one.
TEST_F(LoginTest, KnowsOperatorsByBadgeOrByName) {
    database().run(
        u"UPDATE z9devi SET Login=1 WHERE Id='INIT';UPDATE z9pers SET Code='77A1' WHERE Id='GCONTI'"_s);
    ASSERT_TRUE(openCompany());
    modGUI_Uti::ShowWhoAmIForm({});
    ASSERT_TRUE(isShown("frmConfWhoAmI1"));
    auto &persons = control<ui::ListBox>("lstPersonnel");
    EXPECT_GE(persons.listCount(), 10);
    // Another person is selected on purpose: the badge must win over the selection in the list. It
    // is also typed in small letters although it is stored as 77A1.
    persons.setText(u"TWEBER"_s);
    hand::type(persons, u"77a1"_s);
    hand::key(persons, Qt::Key_Return);
    EXPECT_EQ(program().person.Id, u"GCONTI"_s) << status().toStdString();
    EXPECT_FALSE(window().findChild<ui::Timer *>(u"tmrNotiButtons"_s)->enabled()) << "asks for nobody";

    the<frmMain>().LogOut(true);
    // After the list was read.
    for (const QString &loss :
         {u"UPDATE z9pers SET Code='' WHERE Id='GCONTI'"_s, u"DELETE FROM z9pers WHERE Id='GCONTI'"_s}) {
        // The list still holds the old state, so the login has to look the badge up in the
        // database again.
        database().run(loss);
        hand::type(persons, u"77a1"_s);
        hand::key(persons, Qt::Key_Return);
        EXPECT_EQ(status(), VarnekLan::TranslateText(u"8"_s));
        // Clears the message, so that the second round can't pass with the text of the first.
        window().ShowStatus({});
    }
    hand::click(hand::control(window(), u"cmdSel"_s));
    ASSERT_TRUE(hand::waitUntil([] { return the<frmEnterNumber>().visible(); }));
    hand::key(the<frmEnterNumber>(), Qt::Key_S);
    EXPECT_EQ(persons.text(), u"SHORVAT"_s);
    persons.setText(u"TWEBER"_s);
    hand::type(persons, u"77"_s);
    // A pause of 1.5 seconds ends a badge, so "77" and "a1" are not joined to 77A1.
    clockwork::step(1500);
    hand::type(persons, u"a1"_s);
    hand::key(persons, Qt::Key_Return);
    // Compares only the beginning, because the third failure adds the waiting time below the
    // message.
    EXPECT_TRUE(status().startsWith(VarnekLan::TranslateText(u"8"_s)));
    clockwork::step(3000); // the third one that nobody has
    for (const int digit : {1, 2})
        hand::click(hand::control(window(), u"cmdNumber"_s, digit));
    EXPECT_EQ(control("txtPassword").text(), u"12"_s);
    hand::shot(window(), u"frmConfWhoAmI1"_s);
    persons.setText(u"TWEBER"_s);
    control("txtPassword").setText(u"test"_s);
    pressEnter();
    EXPECT_EQ(program().person.Id, u"TWEBER"_s);

    // A password that is another one's badge, typed as fast.
    the<frmMain>().LogOut(true);
    // TWEBER's password now equals GCONTI's badge. Keys typed into the password box must count as
    // a password, however fast they come, or the wrong person would be signed in.
    database().run(u"UPDATE z9pers SET Code='TEST' WHERE Id='GCONTI'"_s);
    modGUI_Uti::ShowWhoAmIForm({});
    persons.setText(u"TWEBER"_s);
    hand::type(control("txtPassword"), u"test"_s);
    pressEnter();
    EXPECT_EQ(program().person.Id, u"TWEBER"_s);

    // Whoever touched the company doesn't keep the badges out.
    the<frmMain>().LogOut(true);
    database().run(u"UPDATE z9pers SET Code='8' WHERE Id='TWEBER'"_s);
    modGUI_Uti::ShowWhoAmIForm({});
    hand::click(control("txtCompany"));
    // Even a badge of a single character, typed into the company box, must be recognised as a
    // badge and not looked up as a company.
    hand::type(control("txtCompany"), u"8"_s);
    hand::key(control("txtCompany"), Qt::Key_Return);
    EXPECT_EQ(program().person.Id, u"TWEBER"_s) << status().toStdString();
}

// The window stands there for days.
TEST_F(LoginTest, KnowsNewPersonsAndBadges) {
    database().run(u"UPDATE z9devi SET Login=1 WHERE Id='INIT'"_s);
    ASSERT_TRUE(openCompany());
    modGUI_Uti::ShowWhoAmIForm({});
    auto &persons = control<ui::ListBox>("lstPersonnel");
    persons.setText(u"TWEBER"_s);
    const int count = persons.listCount();
    // AANEW sorts before TWEBER, whose row therefore moves down by one; the selection has to
    // follow the person and not the row number. The shift is done in 64 bits because Roles is a
    // set of bits.
    database().run(u"INSERT INTO z9pers (Id,Roles,Code) VALUES ('AANEW',%1,'77B2')"_s.arg(
        qint64(1) << Pers::SuperAdministrator));
    emit control<ui::Timer>("tmrNotiButtons").ticked();
    ASSERT_TRUE(hand::waitUntil([&] { return persons.listCount() == count + 1; }));
    EXPECT_EQ(persons.text(), u"TWEBER"_s) << "has stood in another row";
    hand::type(persons, u"77b2"_s);
    hand::key(persons, Qt::Key_Return);
    EXPECT_EQ(program().person.Id, u"AANEW"_s) << status().toStdString();
}

// With the keypad only: the list follows the company that was typed.
TEST_F(LoginTest, ShowsThePersonsOfAnotherCompany) {
    database().run(u"UPDATE z9devi SET Login=1,NoKeyb=1 WHERE Id='INIT'"_s);
    ASSERT_TRUE(openCompany());
    modGUI_Uti::ShowWhoAmIForm({});
    const frmEnterNumber &keypad = the<frmEnterNumber>();
    hand::click(control("txtCompany"));
    ASSERT_TRUE(keypad.visible());
    // No login is attempted here: leaving the keypad must by itself look for the company, and "X"
    // leads to none.
    hand::key(hand::control(keypad, u"txtText"_s), Qt::Key_X);
    hand::click(hand::control(keypad, u"cmdEnter"_s));
    EXPECT_TRUE(hand::waitUntil([] { return status().startsWith(u"Company name not found"); }))
        << status().toStdString() << control("txtCompany").text().toStdString();
}

// The message takes the focus from the company, and nobody asks the silent server again behind it.
TEST_F(LoginTest, LooksOnceForACompanyThatDoesNotAnswer) {
    database().run(u"UPDATE z9devi SET Login=1 WHERE Id='INIT'"_s);
    directory(
        u"INSERT INTO comp (Id,Name,DBIP,DBPort,SrvIP) VALUES ('0000000002','AWAY','127.0.0.1',1,'s')"_s);
    ASSERT_TRUE(openCompany());
    modGUI_Uti::ShowWhoAmIForm({});
    QString statusBehind;
    QTimer reader;
    // The message box blocks the Return key below, so this timer runs in the box's own loop, reads
    // the status behind it and closes it.
    QObject::connect(&reader, &QTimer::timeout, &window(), [&] {
        if (auto *box = qobject_cast<QMessageBox *>(QApplication::activeModalWidget())) {
            statusBehind = status();
            box->accept();
        }
    });
    reader.start(0);
    control("txtCompany").setFocus();
    control("txtCompany").setText(u"away"_s);
    hand::key(control("txtCompany"), Qt::Key_Return);
    // The text of the first attempt must still stand there; a second search, set off by the lost
    // focus, would have changed it.
    EXPECT_EQ(statusBehind, u"Connecting to 127.0.0.1:1"_s);
}

// Stands in for the screen that waits for an approval and notes what it is told. Nobody passes it
// to AuthenticateTaskResponsible, which has to find it among the forms.
class FakeTaskScreen : public ui::Form, public TaskScreen {
public:
    FakeTaskScreen() : ui::Form(u"frmAutoCont"_s) {}
    void RowsChange(const QString &person, bool, const QString &when, const QString &due,
                    int status) override {
        EXPECT_TRUE(visible()) << "what follows may ask something";
        approved = person + u' ' + when + u' ' + due + u' ' + QString::number(status);
    }
    QString approved;
};

// Someone else confirms a task with their own password while TWEBER stays signed in. The task
// screen is hidden meanwhile and must be visible again before it receives the result.
TEST_F(LoginTest, ApprovesATaskWithoutChangingTheSession) {
    ASSERT_TRUE(openCompany());
    ASSERT_TRUE(modGUI_Uti::StartUserSession(u"TWEBER"_s, u"test"_s, {}));
    FakeTaskScreen screen;
    screen.showModeless();
    modGUI_Uti::AuthenticateTaskResponsible(u"20260101"_s, u"20260201"_s, 3);
    EXPECT_FALSE(screen.visible());
    EXPECT_EQ(control("txtUser").text(), u"TWEBER"_s);
    logIn(u"Test plant"_s, u"jkeller"_s, u"wrong"_s);
    // A database that compares without regard to accents would take this for JKELLER, so the right
    // password must not be enough.
    logIn(u"Test plant"_s, u"jkéller"_s, u"test"_s);
    EXPECT_EQ(screen.approved, QString());
    logIn(u"Test plant"_s, u"jkeller"_s, u"test"_s);
    EXPECT_EQ(screen.approved, u"JKELLER 20260101 20260201 3"_s);
    EXPECT_TRUE(screen.visible());
    EXPECT_FALSE(isShown("frmConfWhoAmI0"));
    EXPECT_EQ(program().person.Id, u"TWEBER"_s);

    // What stands in the answer is the id as it is stored.
    database().run(u"UPDATE z9pers SET Id='mRuiz' WHERE Id='MRUIZ'"_s);
    modGUI_Uti::AuthenticateTaskResponsible({}, {}, 3);
    logIn(u"Test plant"_s, u"mruiz"_s, u"test"_s);
    // The two dates are empty, which leaves three blanks between the id and the status.
    EXPECT_EQ(screen.approved, u"mRuiz   3"_s);
    screen.approved.clear();

    // Nothing else can be done there: the session needs its company.
    modGUI_Uti::AuthenticateTaskResponsible({}, {}, 4);
    EXPECT_FALSE(control<TarskButton>("cmdConnection").visible());
    hand::shot(window(), u"frmConfWhoAmI0_approval"_s);
    // A click on this label can lead to other actions in an ordinary login; during an approval it
    // must leave the company open.
    hand::click(control<ui::Label>("lblResult"));
    EXPECT_EQ(program().company.CurrentCompanyId, u"0000000001"_s);
    // Whoever logs off instead leaves the task as it was.
    the<frmMain>().LogOut(true);
    logIn(u"Test plant"_s, u"jkeller"_s, u"test"_s);
    EXPECT_EQ(program().person.Id, u"JKELLER"_s);
    EXPECT_TRUE(isShown("frmMain"));
    EXPECT_EQ(screen.approved, QString());
}

TEST_F(LoginTest, ACompanyInheritsNothingFromTheOneBefore) {
    ASSERT_TRUE(openCompany());
    program().enterCompany(u"0000000009"_s);
    // Fills the state of another company with values that differ from the fresh ones, so that
    // anything carried over into the next opening shows up.
    program().link.FullUpdateRequested = program().link.syncing = program().link.copiesOvertaken = true;
    program().link.incompleteCopies << u"Unit"_s;
    program().options->ReportsCachePassword = u"secret"_s;
    ASSERT_TRUE(openCompany());
    const LinkState &link = program().link;
    EXPECT_FALSE(link.FullUpdateRequested || link.syncing || link.copiesOvertaken);
    EXPECT_EQ(link.incompleteCopies, QStringList());
    EXPECT_EQ(program().options->ReportsCachePassword, QString());
}
