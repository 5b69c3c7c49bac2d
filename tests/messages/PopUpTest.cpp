/*
 * Checks the window that pops up with a person's waiting messages: what it lists, what is ticked,
 * and when it stays away. A test inserts rows into z9regi, lets modPr::ShowPopUpWindow bring the
 * window up to date, works its controls and compares the list with the table, where an empty
 * Viewed means waiting. The clock is frozen, so time passes by clockwork alone. Presses right
 * after the window appears are ignored, which is why add() moves the clock on by a second.
 */
#include "app/frmCommunicate.h"
#include "app/recordLinks.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "data/record/popUpWindow.h"
#include "messages/frmLog.h"
#include "messages/frmPopUp.h"
#include "platform/ui/Dialogs.h"
#include "tests/app/ProgramTest.h"

using namespace Qt::StringLiterals;

namespace {

class PopUpTest : public ProgramTest {
protected:
    PopUpTest() {
        database().fillWithExamplePlant();
        database().run(u"DELETE FROM z9regi"_s);
        EXPECT_TRUE(openCompany());
        Pers person;
        person.LoadById(u"SHORVAT"_s);
        SetCurrentPerson(person);
        box = new ui::TextBox(&screen);
        screen.showModeless();
        box->setFocus();
        // Lets the activation and the focus take effect, so that a later check can tell whether
        // the pop-up took them away.
        QApplication::processEvents();
        clockwork::freezeAt(Regional::SafeNow());
    }
    // Runs also after a failed ASSERT, so a frozen clock can't reach the next test.
    ~PopUpTest() override { clockwork::unfreeze(); }
    // Each letter is a message of its own. Created is the stamp without its last digit plus the
    // letter, so c counts as newer than b although the clock stands still.
    static void add(const QString &ids, const QString &link = {}) {
        for (const QChar id : ids)
            database().run(
                u"INSERT INTO z9regi (Id,DateTime,Created,Level,Id_Author,Destination,PopUp,Link,Subject) "
                "VALUES ('%1','%2','%2%1',1,'TWEBER','SHORVAT',1,'%3','%1 text')"_s.arg(
                    QString(id), VarnekUtiCommon::GetNowStamp().chopped(1), link));
        modPr::ShowPopUpWindow(true);
        clockwork::step(1000); // who presses now has seen it
    }
    frmPopUp &window() { return the<frmPopUp>(); }
    ui::FlexGrid &list() { return hand::control<ui::FlexGrid>(window(), u"mshPopUp"_s); }
    void press(const char *name) {
        emit hand::control<TarskButton>(window(), QString::fromLatin1(name)).clicked();
    }
    void click(int row, int column) {
        hand::click(list(), row > 0 ? list().cellRect(row, column).center()
                                    : QPoint(list().colLeft(column) + 5, list().rowHeight(0) / 2));
    }
    // Ticked ones in capitals; the boxes of the head last.
    QString listed() {
        // With three messages and the middle one ticked the result is "cBa some"; the letters
        // follow the rows from top to bottom.
        QString ids;
        for (int row = 1; row < list().rows(); ++row) {
            const QString id = list().cellText(row, 0);
            ids += list().cellText(row, 7) == QChar(82) ? id.toUpper() : id;
        }
        const QString head = list().cellText(0, 7);
        return ids + (head == QChar(82) ? u" all"_s : head == QChar(163) ? u" none"_s : u" some"_s);
    }
    bool isEnabled(const char *name) { return hand::control(window(), QString::fromLatin1(name)).enabled(); }
    QString text() { return hand::control<ui::TextBox>(window(), u"txtDescription"_s).text().left(1); }
    static QString waiting() {
        return database()
            .run(u"SELECT GROUP_CONCAT(Id ORDER BY Id SEPARATOR '') FROM z9regi WHERE Viewed=''"_s)
            .trimmed();
    }

    ui::Form screen{u"frmScreen"_s};
    ui::TextBox *box = nullptr;
    ShownMessages messages;
};

} // namespace

TEST_F(PopUpTest, MarksOnlyWhatIsTickedAlsoWhileNewOnesArrive) {
    add(u"abc"_s);
    ASSERT_TRUE(window().visible());
    EXPECT_EQ(QApplication::activeWindow(), &screen) << "who types goes on typing";
    // The newest comes first and is ticked from the start.
    EXPECT_EQ(listed(), u"Cba some"_s);
    EXPECT_EQ(text(), u"c"_s);
    // A click on the row ticks it alone; one in column 7 changes that row's tick and leaves the
    // others.
    click(3, 1);
    EXPECT_EQ(listed(), u"cbA some"_s);
    click(2, 7);
    EXPECT_EQ(listed(), u"cBA some"_s);
    EXPECT_TRUE(isEnabled("cmdViewed") && !isEnabled("cmdShare") && !isEnabled("cmdGoTo"));
    // The head's box goes from some to all, and from all to none.
    click(0, 7);
    EXPECT_EQ(listed(), u"CBA all"_s);
    click(0, 7);
    EXPECT_EQ(listed(), u"cba none"_s);
    EXPECT_FALSE(isEnabled("cmdViewed"));
    click(2, 1);
    add(u"d"_s);
    EXPECT_EQ(listed(), u"cBad some"_s) << "nothing moves under the finger";
    press("cmdViewed");
    EXPECT_EQ(waiting(), u"acd"_s);
    // b is gone, and the tick passes to the next row, a, so one press after the other works
    // through the list.
    EXPECT_EQ(listed(), u"cAd some"_s);
    EXPECT_EQ(text(), u"a"_s);

    // Seen at another terminal.
    click(3, 7);
    EXPECT_EQ(listed(), u"cAD some"_s);
    database().run(u"UPDATE z9regi SET Viewed='x' WHERE Id='d'"_s);
    modPr::ShowPopUpWindow(true);
    EXPECT_EQ(listed(), u"cA some"_s) << "who marks now has read it";
    EXPECT_EQ(text(), u"a"_s);
    database().run(u"UPDATE z9regi SET Viewed='x' WHERE Id<>'c'"_s);
    modPr::ShowPopUpWindow(true);
    EXPECT_EQ(listed(), u"C all"_s);
    press("cmdViewed");
    EXPECT_FALSE(window().visible());
    EXPECT_TRUE(messages.texts.isEmpty());
}

TEST_F(PopUpTest, TheTextSaysWhichMachineItIsAbout) {
    // An empty shown means that the subject appears unchanged. The machine is put in front unless
    // the subject names it, in capitals or not; the 1 in 12 is part of a number and doesn't count
    // as machine 1.
    const struct {
        QString machine, subject, shown;
    } cases[] = {{u"IM01"_s, u"a text"_s, u"IM01: a text"_s},
                 {u"IM01"_s, u"Order 7 was rescheduled on machine im01."_s, {}},
                 {u"Ö1"_s, u"Ö1-Press is hot"_s, {}},
                 {u"1"_s, u"12 pieces missing"_s, u"1: 12 pieces missing"_s},
                 {{}, u"for all"_s, {}}};
    program().person.Processes = u"IM01,Ö1,1"_s;
    // Counts down from 9 so that the first case is the newest and row 1 of the list belongs to
    // cases[0].
    int order = 9;
    for (const auto &message : cases)
        database().run(
            u"INSERT INTO z9regi (Id,DateTime,Created,Destination,PopUp,Id_Mach,Subject) VALUES "
            "('%2','%1','%1%2','SHORVAT',1,'%3','%4')"_s.arg(VarnekUtiCommon::GetNowStamp().chopped(1))
                .arg(order--)
                .arg(message.machine, message.subject));
    modPr::ShowPopUpWindow(true);
    clockwork::step(1000);
    int row = 0;
    for (const auto &message : cases) {
        click(++row, 1);
        EXPECT_EQ(hand::control<ui::TextBox>(window(), u"txtDescription"_s).text(),
                  message.shown.isEmpty() ? message.subject : message.shown);
    }
}

TEST_F(PopUpTest, WhoMayNotOpenTheRegisterReadsWhatWaitsHere) {
    add(u"a"_s);
    Pers operating = CurrentPerson();
    operating.Roles &= ~(qint64(1) << Pers::ReadsRegister);
    SetCurrentPerson(operating);
    window().hide();
    modMain::ShowPendingLog(&screen);
    EXPECT_TRUE(window().visible());
    EXPECT_TRUE(messages.texts.isEmpty());
}

// It appears under the finger of somebody who wants something else.
TEST_F(PopUpTest, TakesNoPressThatWasMeantForTheWindowBelow) {
    add(u"ab"_s);
    window().hide();
    modPr::ShowPopUpWindow(true);
    click(2, 1);
    EXPECT_EQ(listed(), u"Ba some"_s);
    clockwork::step(1000);
    click(2, 1);
    EXPECT_EQ(listed(), u"bA some"_s);
}

TEST_F(PopUpTest, ComesBackLater) {
    const QDateTime now = Regional::SafeNow();
    clockwork::freezeAt(now);
    add(u"ab"_s);
    hand::control<ui::ComboBox>(window(), u"cmbPeriods"_s).setListIndex(1);
    // Return puts the ticked b off for the chosen period; Escape hides the window without marking
    // anything.
    hand::key(window(), Qt::Key_Return);
    EXPECT_EQ(listed(), u"A all"_s);
    hand::key(window(), Qt::Key_Escape);
    EXPECT_FALSE(window().visible());
    EXPECT_EQ(waiting(), u"ab"_s);
    modPr::ShowPopUpWindow(true);
    EXPECT_EQ(listed(), u"A all"_s);
    clockwork::freezeAt(now.addSecs(601));
    // 601 seconds later b is due again; it joins below a, which keeps its place and its tick.
    modPr::ShowPopUpWindow(true);
    EXPECT_EQ(listed(), u"Ab some"_s);
    press("cmdShare");
    EXPECT_FALSE(window().visible());
    EXPECT_TRUE(
        hand::control<ui::TextBox>(the<frmCommunicate>(), u"txtMessage"_s).text().contains(u"a text"_s));
}

TEST_F(PopUpTest, OnePersonPutsNothingOffForTheNext) {
    const auto logOn = [](const QString &id, qint64 withoutRoles) {
        Pers person;
        person.LoadById(id);
        person.Roles &= ~withoutRoles;
        SetCurrentPerson(person);
    };
    add(u"z"_s);
    EXPECT_TRUE(isEnabled("cmdGoTo"));
    // Addressed to the device instead of the person, the message waits for whoever logs on here.
    database().run(
        u"UPDATE z9regi SET DestinationType=1,Destination='%1'"_s.arg(program().device.CurrentDeviceId));
    press("cmdSnooze");
    EXPECT_FALSE(window().visible());
    // What SHORVAT put off is put off for SHORVAT: JKELLER is shown z at once.
    logOn(u"JKELLER"_s, 1 << Pers::ReadsRegister);
    modPr::ShowPopUpWindow(true);
    EXPECT_EQ(listed(), u"Z all"_s);
    EXPECT_FALSE(isEnabled("cmdGoTo")) << "it would lead nowhere";
    modPr::popUpWindow.close();
}

TEST_F(PopUpTest, EndsTheSubscriptionThatToldOfTheStop) {
    database().run(u"INSERT INTO z9subs (Id,Id_Pers) VALUES ('7','SHORVAT'),('8','SHORVAT')"_s);
    add(u"a"_s, u"SUBS7"_s);
    press("cmdViewed");
    // Marking the message with the link SUBS7 ends subscription 7; number 8 of the same person
    // goes on.
    EXPECT_EQ(database().run(u"SELECT Id FROM z9subs WHERE Attended<>''"_s).trimmed(), u"7"_s);
}

// Nothing covers a message while it is read; who leaves it unread is told of it again.
TEST_F(PopUpTest, StaysAwayFromWhatIsReadInTheRegister) {
    add(u"m"_s);
    window().hide();
    auto &reader = the<frmLog>();
    ASSERT_TRUE(reader.ShowIn(u"m"_s, {}, &screen));
    modPr::ShowPopUpWindow(true);
    EXPECT_FALSE(window().visible());
    add(u"n"_s);
    EXPECT_EQ(listed(), u"N all"_s);
    window().hide();
    emit hand::control<TarskButton>(reader, u"cmdClose"_s).clicked();
    modPr::ShowPopUpWindow(true);
    EXPECT_EQ(listed(), u"Nm some"_s);
}

// A question must not stand behind a window that takes no press meanwhile.
TEST_F(PopUpTest, GivesWayToQuestions) {
    add(u"a"_s);
    bool wasVisible = true;
    // messageBox blocks until it is closed, so the check must be queued first. It runs in the
    // box's own event loop and closes the box at the end, without which the test would hang.
    QTimer::singleShot(0, &window(), [&] {
        wasVisible = window().visible();
        add(u"b"_s);
        wasVisible |= window().visible();
        QApplication::activeModalWidget()->close();
    });
    ui::messageBox(u"Go on?"_s);
    EXPECT_FALSE(wasVisible);
    // The window may come back a little later than messageBox returns, hence the wait.
    EXPECT_TRUE(hand::waitUntil([this] { return window().visible(); }));
}
