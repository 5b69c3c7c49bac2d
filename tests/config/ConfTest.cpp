// The way to the configuration windows, and what its foot does.
#include "app/frmMain.h"
#include "config/frmConf.h"
#include "config/frmConfOptions.h"
#include "config/frmConfUnitsM.h"
#include "consumption/frmConfCurrency.h"
#include "core/system/CSHA256.h"
#include "core/system/OptionState.h"
#include "data/people/session.h"
#include "platform/clock.h"
#include "tests/config/ConfigurationTest.h"
#include "tests/support/WaitingMessages.h"

using namespace Qt::StringLiterals;

namespace {

// Works the menu of the configuration windows through its buttons, as a person with chosen roles,
// and checks both what is shown and what reaches the database. The roles decide which screens are
// offered, a button hides the menu until the screen is cancelled, and the buttons at the foot
// change the password or open the options of the terminal. Answers are prepared before the button
// that asks for them is pressed, and messages are read afterwards from told. The windows taken
// with the<>() are shared, so a test sets up the person and shows the menu again before it looks.
constexpr qint64 bit(int role) {
    return qint64(1) << role;
}

class ConfTest : public ConfigurationTest {
protected:
    // Only the roles are replaced. The names and the e-mail address come from the stored record,
    // which the notice to central is later compared with.
    static void logOnWith(qint64 roles) {
        Pers person;
        person.LoadById(u"SHORVAT"_s);
        person.Roles = roles;
        SetCurrentPerson(person);
    }
    // Reads the table and not the person in memory, so it shows what was really saved: a SHA-256
    // text, not what was typed.
    static QString password() { return rows(u"SELECT Pass FROM z9pers WHERE Id='SHORVAT'"_s); }

    frmConf &window = the<frmConf>();
};

} // namespace

TEST_F(ConfTest, OffersWhatTheRolesAllow) {
    struct Case {
        qint64 roles;
        QList<int> screens;
        bool options;
        bool exit; // where only administrators end the program
    };
    // The setting belongs to the device, not to the person. With it on, cmdExit follows the role
    // of administrator, which the last column of the cases checks.
    Devi device = CurrentDevice();
    device.AdminExits = 1;
    SetCurrentDevice(device);
    // The three roles share out the 22 screens without overlap: 3 for consumption, 3 for SPC and
    // the other 16 for administrators. An administrator without the other roles is therefore not
    // offered screen 3. A new screen needs a place in one of these lists and a higher limit in the
    // loop below.
    for (const Case &c : {
             Case{0, {}, false, false},
             {bit(Pers::ConfiguresConsumption), {3, 4, 11}, false, false},
             {bit(Pers::ConfiguresSpc), {20, 21, 22}, false, false},
             {bit(Pers::Administrator),
              {1, 2, 5, 6, 7, 8, 9, 10, 12, 13, 14, 15, 16, 17, 18, 19},
              true,
              true},
         }) {
        logOnWith(c.roles);
        // The menu is shown again after each log-on, since the offer has to follow the roles of
        // the person who is now there.
        window.ShowIt(nullptr);
        QList<int> offered;
        for (int screen = 1; screen <= 22; ++screen) {
            // A button counts as offered only when it is both visible and enabled.
            if (const auto &line = hand::control<TarskButton>(window, u"cmdScreen"_s, screen);
                line.visible() && line.enabled())
                offered << screen;
        }
        EXPECT_EQ(offered, c.screens) << c.roles;
        // The button and the status text exclude each other: without any screen to offer, the text
        // takes the place of the button.
        EXPECT_EQ(hand::control<>(window, u"cmdConfigure"_s).visible(), !c.screens.isEmpty());
        EXPECT_EQ(hand::control<>(window, u"lblStatus"_s).visible(), c.screens.isEmpty());
        EXPECT_EQ(hand::control<>(window, u"cmdConfOptions"_s).enabled(), c.options);
        EXPECT_EQ(hand::control<>(window, u"cmdExit"_s).enabled(), c.exit);
        EXPECT_FALSE(hand::control<>(window, u"cmdSync"_s).enabled()) << "it keeps no copies";
    }
}

TEST_F(ConfTest, LeadsToAScreenAndBackToTheMainWindow) {
    auto &main = the<frmMain>();
    main.showModeless();
    // Emitted directly and not through press, so the click happens whether or not the button is
    // enabled.
    emit hand::control<TarskButton>(main, u"cmdConfigure"_s).clicked();
    EXPECT_FALSE(main.visible());
    press(window, u"cmdScreen"_s, 2);
    EXPECT_FALSE(window.visible());
    press(the<frmConfUnitsM>(), u"cmdCancel"_s);
    EXPECT_TRUE(window.visible());

    // The second way to a screen: its title in the current language is given as the answer, and it
    // leads to the same window as button 2 did.
    willAnswer({VarnekLan::TranslateText(u"UnitMeas"_s)});
    press(window, u"cmdConfigure"_s);
    EXPECT_TRUE(the<frmConfUnitsM>().visible());
    press(the<frmConfUnitsM>(), u"cmdCancel"_s);
    press(window, u"cmdScreen"_s, 3);
    press(the<frmConfCurrency>(), u"cmdCancel"_s);
    // Nothing was changed in the screens, so leaving them with Cancel must not ask or tell
    // anything.
    EXPECT_EQ(told, QStringList());
    press(window, u"cmdClose"_s);
    EXPECT_TRUE(main.visible());
    EXPECT_FALSE(window.visible());
}

TEST_F(ConfTest, ChangesThePasswordOnlyForWhoKnowsTheOldOne) {
    const QString former = CSHA256::SHA256(u"old"_s);
    database().run(u"UPDATE z9pers SET Pass='%1' WHERE Id='SHORVAT'"_s.arg(former));
    struct Case {
        qint64 roles;
        QStringList typed;
        // The key of the first message; null where the person gives up and nothing is told.
        const char *message;
        bool isChanged;
    };
    // The entries are the old password, the new one and its repetition, and the dialogue ends at
    // the first that fails. "a|b" is refused before it has to be repeated, so that case types only
    // two. A central account asks for more: "abcdef1" is too weak and "Abcdef1" will do, while
    // others may take "abc".
    for (const Case &c : {
             Case{0, {}, nullptr, false},
             {0, {u"wrong"_s}, "8", false},
             {0, {u"old"_s, u"a|b"_s}, "22", false},
             {0, {u"old"_s, u"abc"_s, u"abd"_s}, "NewPass4", false},
             {0, {u"old"_s, u""_s}, "NOTEMPTY", false},
             {bit(Pers::HasCentralAccount), {u"old"_s, u"abcdef1"_s}, "PassShouldBeStronger1", false},
             {bit(Pers::HasCentralAccount), {u"old"_s, u"Abcdef1"_s, u"Abcdef1"_s}, "NewPass3", true},
             {0, {u"old"_s, u"abc"_s, u"abc"_s}, "NewPass3", true},
         }) {
        const std::string typed = c.typed.join(u' ').toStdString();
        logOnWith(c.roles);
        told.clear();
        window.ShowIt(nullptr);
        willType(c.typed);
        press(window, u"cmdChangePass"_s);
        watch.stop();
        EXPECT_EQ(password(), c.isChanged ? CSHA256::SHA256(c.typed.last()) : former) << typed;
        // The session keeps the plain text of a new password, while the table gets its hash. After
        // a refusal it stays empty.
        EXPECT_EQ(program().person.SessionPassword, c.isChanged ? c.typed.last() : QString()) << typed;
        const QString message =
            c.message ? VarnekLan::TranslateText(QLatin1StringView(c.message)) : QString();
        EXPECT_EQ(told.value(0).left(10), message.left(10)) << typed; // some go on with what is wrong
        EXPECT_TRUE(hand::control<>(window, u"cmdChangePass"_s).enabled());
        // Two of the cases succeed. Without this the next case would start from another password,
        // and its "old" would be wrong.
        database().run(u"UPDATE z9pers SET Pass='%1' WHERE Id='SHORVAT'"_s.arg(former));
        program().person.SessionPassword.clear();
    }
    // Nobody in the cases above was an administrator, so even the two successful changes sent no
    // such notice. The administrator's change below has to send exactly one.
    EXPECT_EQ(messagesToCentral().filter(u"[A5]"_s), QStringList());
    logOnWith(bit(Pers::Administrator));
    willType({u"old"_s, u"Fresh"_s, u"Fresh"_s});
    press(window, u"cmdChangePass"_s);
    const QStringList notices = messagesToCentral().filter(u"[A5]"_s);
    ASSERT_EQ(notices.size(), 1);
    // Field 0 is skipped. Fields 1 to 5 are the id, the new password encrypted with that id, the
    // two names and the e-mail address.
    EXPECT_EQ(notices.first().split(u'|').mid(1, 5),
              QStringList({u"SHORVAT"_s, modCommon::EncryptText(u"Fresh"_s, u"SHORVAT"_s), u"Silvia"_s,
                           u"Horvat"_s, CurrentPerson().Email01}));
    EXPECT_TRUE(notices.first().endsWith(u"|-99999"_s));
}

TEST_F(ConfTest, WhoGuessesPasswordsWaitsEverLonger) {
    database().run(u"UPDATE z9pers SET Pass='%1'"_s.arg(CSHA256::SHA256(u"old"_s)));
    // With the clock standing still, the seconds left to wait are the same at each look, and the
    // test need not really wait.
    clockwork::freezeAt(QDateTime({2027, 3, 3}, {10, 0}, Qt::UTC));
    logOnWith(0);
    window.ShowIt(nullptr);
    // Gives how often a password was asked for and the last word of the first message: "1
    // password." is a plain refusal, "1 3" a refusal with a wait of 3, and "0 3" a wait that stops
    // the dialogue before it asks.
    const auto guess = [this](const QString &password) {
        told.clear();
        asked.clear();
        willType({password});
        press(window, u"cmdChangePass"_s);
        watch.stop();
        return u"%1 %2"_s.arg(asked.size()).arg(told.value(0).section(u' ', -1));
    };
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(guess(u"wrong"_s), u"1 password."_s);
    EXPECT_EQ(guess(u"wrong"_s), u"1 3"_s);
    EXPECT_EQ(guess(u"old"_s), u"0 3"_s) << "not even asked";
    // The 3 seconds are over, so the password is asked for again. The earlier failures still
    // count: one more wrong guess brings a wait of 4 at once, not two free attempts.
    clockwork::step(3000);
    EXPECT_EQ(guess(u"wrong"_s), u"1 4"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9regi WHERE Subject LIKE 'SHORVAT 3 wrong%'"_s), u"2"_s);
    // Time has to run again for the tests that follow.
    clockwork::unfreeze();
}

TEST_F(ConfTest, TheOptionsOfTheTerminalCountAtOnce) {
    auto &options = the<frmConfOptions>();
    // A new computer is told nothing before it has a name of its own: nobody else may have it.
    database().run(u"INSERT INTO z9devi (Id) VALUES ('DESK2')"_s);
    ASSERT_TRUE(options.ShowIt(&window));
    EXPECT_GE(
        VarnekUti::FindListItem(u"DESK2"_s, &hand::control<ui::ComboBox>(options, u"cmbDevices"_s), true), 0);
    EXPECT_FALSE(hand::control<>(options, u"cmdAccept"_s).enabled());
    // Zero, a number of three digits, a letter and nothing at all are each refused with one
    // message, and 7 is taken afterwards.
    for (const char *wrong : {"0", "100", "x", ""}) {
        told.clear();
        write(options, u"txtMaxWait"_s, QString::fromLatin1(wrong));
        press(options, u"cmdApply"_s);
        EXPECT_EQ(told.size(), 1) << wrong;
    }
    write(options, u"txtMaxWait"_s, u"7"_s);
    write(options, u"txtLocalPassword"_s, u"secret"_s);
    // Set directly, because write would take 500 as the number of a line in the list.
    hand::control<ui::ComboBox>(options, u"cmbMilCheckMessages"_s).setText(u"500"_s);
    press(options, u"cmdAccept"_s);
    EXPECT_TRUE(window.visible());
    // The new values must be in use by the link and the program as well as stored, without a
    // restart.
    EXPECT_EQ(the<frmMain>().link().Comm.IntMaxWait, 7);
    EXPECT_EQ(program().options->CheckMessagesEvery, 500);
    EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opti"_s, u"MaxWait"_s), u"7"_s);
    EXPECT_FALSE(VarnecPDB::PdbGetValue(u"Opti"_s, u"LocalPassword"_s).contains(u"secret"_s));

    told.clear();
    for (const char *typed : {"", "wrong"}) {
        // The empty text stands for no entry at all, not for an empty one. Giving up is refused
        // with the same message as a wrong password.
        willType(*typed ? QStringList(QString::fromLatin1(typed)) : QStringList());
        EXPECT_FALSE(options.ShowIt(&window));
        EXPECT_EQ(lastTold(), VarnekLan::TranslateText(u"8"_s));
    }
    willType({u"secret"_s});
    EXPECT_TRUE(options.ShowIt(&window));
    // An empty entry takes the password away again, and the stored value is then empty too.
    write(options, u"txtLocalPassword"_s, {});
    press(options, u"cmdAccept"_s);
    EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opti"_s, u"LocalPassword"_s), QString());
}
