// What all windows that keep a list of records have in common, tried with the smallest one.
#include "config/frmConfUnitsM.h"
#include "tests/config/ConfigurationTest.h"
#include "tests/support/WaitingMessages.h"

using namespace Qt::StringLiterals;

namespace {

// Tries the window of the units on three known records and compares three things: what the grid
// lists, what the table holds and which messages went out to everybody. Changes gather in the grid
// and reach the table only with Accept, so listed() and stored() differ in between. Other SQL
// statements in the tests play somebody else who works on the same table meanwhile.
class ConfigurationWindowTest : public ConfigurationTest {
protected:
    // The table is filled before the window is shown, as the grid is read at that moment. Each
    // test therefore starts with A, B and C at 0, 1 and 2.
    ConfigurationWindowTest() {
        database().run(
            u"DELETE FROM z9unit; INSERT INTO z9unit (Id,`Order`) VALUES ('A',0),('B',1),('C',2)"_s);
        window.load();
        window.ShowIt();
    }
    void choose(int row) { chooseRow(window, u"grdUnits"_s, row); }
    void type(const QString &id) { write(window, u"txtId"_s, id); }
    // Hides the press of the base class, so that one has to be called by its full name.
    void press(const QString &button, int index = -1) { ConfigurationTest::press(window, button, index); }
    QString listed() const { return column(window, u"grdUnits"_s, 1); }
    // Id and order are joined without a gap, so "X2" is record X at place 2. Sorting by the order
    // also shows gaps, as in "A0 B2".
    static QString stored() {
        return rows(u"SELECT GROUP_CONCAT(Id,`Order` ORDER BY `Order` SEPARATOR ' ') FROM z9unit"_s);
    }
    // Remembers how many messages were there at the last call and returns those added since. A
    // second call does not return them again.
    QStringList newMessages() {
        const QStringList all = messagesToEverybody();
        const QStringList added = all.mid(known.size());
        known = all;
        return added;
    }

    frmConfUnitsM window;
    // Set before the body of the constructor runs, so messages left by earlier tests do not count
    // as new.
    QStringList known = messagesToEverybody();
};

} // namespace

// X goes in below the chosen B, without its blanks. That pushes C from 2 to 3, so C is updated
// although nobody touched it, while A and B keep their places and cause no message.
TEST_F(ConfigurationWindowTest, StoresNothingBeforeAcceptAndThenOnlyWhatChanged) {
    choose(1);
    type(u" X "_s);
    press(u"cmdInsert"_s);
    EXPECT_EQ(listed(), u"A B X C"_s);
    EXPECT_EQ(stored(), u"A0 B1 C2"_s);
    press(u"cmdAccept"_s);
    EXPECT_EQ(told, QStringList({VarnekLan::TranslateText(u"7"_s)}));
    EXPECT_EQ(stored(), u"A0 B1 X2 C3"_s);
    EXPECT_EQ(newMessages(), QStringList({u"New Unit X"_s, u"Upd Unit C"_s}));
    EXPECT_FALSE(window.visible());
}

// Index 0 moves up and 1 moves down. A goes down twice, which gives B C A, and is then deleted
// while still chosen. B becomes D and moves below C, so C0 D1 is stored.
TEST_F(ConfigurationWindowTest, MovesRenamesAndDeletes) {
    press(u"cmdUpdateOrder"_s, 1); // nothing is chosen
    EXPECT_NE(lastTold(), QString());
    choose(0);
    press(u"cmdUpdateOrder"_s, 0); // already the first
    // A move that changes nothing must not count as a change, or Accept would be offered for
    // nothing.
    EXPECT_FALSE(window.find<TarskButton>(u"cmdAccept"_s)->enabled());
    press(u"cmdUpdateOrder"_s, 1);
    press(u"cmdUpdateOrder"_s, 1); // it stays chosen
    EXPECT_EQ(listed(), u"B C A"_s);
    press(u"cmdDelete"_s);
    choose(0);
    type(u"D"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(listed(), u"D C"_s);
    EXPECT_EQ(window.find<ui::TextBox>(u"txtId"_s)->text(), u"D"_s); // it is still chosen, and shown
    press(u"cmdUpdateOrder"_s, 1);
    press(u"cmdAccept"_s);
    EXPECT_EQ(stored(), u"C0 D1"_s);
}

// The new B is added at the end, so the order is A C B. C goes from 2 to 1 and B from 1 to 2: two
// updates, and neither a deletion nor a new record is announced.
TEST_F(ConfigurationWindowTest, AnIdThatComesBackIsTheSameRecord) {
    choose(1);
    press(u"cmdDelete"_s);
    type(u"B"_s);
    press(u"cmdInsert"_s);
    press(u"cmdAccept"_s);
    EXPECT_EQ(newMessages(), QStringList({u"Upd Unit C"_s, u"Upd Unit B"_s}));
}

TEST_F(ConfigurationWindowTest, RefusesWhatWouldHarmRecords) {
    // Added after the window was opened, so the grid does not list it. Its id can be refused only
    // by looking in the table as well.
    database().run(u"INSERT INTO z9unit (Id,`Order`) VALUES ('hidden',9)"_s); // by somebody else
    for (const char *id : {"", "B", "b", "hidden", "x|y", "two words"}) {
        told.clear();
        type(QString::fromLatin1(id));
        press(u"cmdInsert"_s);
        EXPECT_EQ(told.size(), 1) << id;
    }
    EXPECT_EQ(listed(), u"A B C"_s);

    type(u"kg"_s);
    press(u"cmdInsert"_s);
    press(u"cmdAccept"_s);
    database().run(
        u"UPDATE z9mach SET Id_Unit='kg' WHERE Id='IM01';UPDATE z9sour SET Id_Unit='kg' WHERE Id='RULER'"_s);
    // Accept has closed the window. Opened again it reads the table, where kg is on row 3 and
    // "hidden" follows with its order of 9.
    window.ShowIt();
    for (const char *button : {"cmdDelete", "cmdModify"}) { // still used
        choose(3);
        type(u"g"_s);
        press(QLatin1StringView(button));
        const QString users = lastTold();
        // The message has to name each user, the machine as well as the source.
        EXPECT_TRUE(users.contains(u"IM01"_s) && users.contains(u"RULER"_s)) << users.toStdString();
    }
    EXPECT_EQ(listed(), u"A B C kg hidden"_s);
}

TEST_F(ConfigurationWindowTest, AFailedSaveLeavesEverythingForTheNextOne) {
    choose(0);
    press(u"cmdDelete"_s);
    type(u"X"_s);
    press(u"cmdInsert"_s);
    database().run(u"INSERT INTO z9unit (Id,`Order`) VALUES ('X',9)"_s); // by somebody else, meanwhile
    press(u"cmdAccept"_s);
    EXPECT_TRUE(lastTold().contains(VarnekLan::GetMessageText(u"REPE"_s, u"X"_s)));
    EXPECT_TRUE(window.visible());
    // The save is all or nothing: A is still there, although its deletion had nothing to do with
    // the repeated X.
    EXPECT_EQ(stored(), u"A0 B1 C2 X9"_s);
    database().run(u"DELETE FROM z9unit WHERE Id='X'"_s);
    press(u"cmdAccept"_s);
    // Once the other X is gone, a second Accept is enough. The deletion and the insertion were
    // both kept in the window.
    EXPECT_EQ(stored(), u"B0 C1 X2"_s);
}

TEST_F(ConfigurationWindowTest, AMoveBringsNothingBackThatSomebodyDeleted) {
    choose(2);
    press(u"cmdUpdateOrder"_s, 0);
    database().run(u"DELETE FROM z9unit WHERE Id='C'"_s);
    press(u"cmdAccept"_s);
    // C had moved to 1 and B to 2. The save changes only records that still exist, so C is not
    // written again and its place stays empty.
    EXPECT_EQ(stored(), u"A0 B2"_s);
}

TEST_F(ConfigurationWindowTest, AsksOnceBeforeChangesAreLost) {
    choose(0);
    press(u"cmdDelete"_s);
    // No keeps the window open with its changes. The next Cancel finds no prepared answer and
    // closes it.
    answers = {VarnekLan::No};
    press(u"cmdCancel"_s);
    EXPECT_TRUE(window.visible());
    EXPECT_EQ(told.size(), 1);
    press(u"cmdCancel"_s);
    EXPECT_FALSE(window.visible());
    window.ShowIt();
    EXPECT_EQ(listed(), u"A B C"_s);
    told.clear();
    press(u"cmdCancel"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_FALSE(window.visible());
}

TEST_F(ConfigurationWindowTest, DoesNotOpenWithoutItsRecords) {
    // The constructor has opened the window, so it is closed first; otherwise it would be visible
    // whatever the next call does.
    press(u"cmdCancel"_s);
    database().run(u"RENAME TABLE z9unit TO z9away"_s);
    window.ShowIt();
    // Put back before the checks, so that the following tests find the table whatever comes out
    // here.
    database().run(u"RENAME TABLE z9away TO z9unit"_s);
    EXPECT_FALSE(window.visible());
    EXPECT_EQ(told.size(), 1);
}
