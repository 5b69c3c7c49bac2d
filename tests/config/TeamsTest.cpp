/*
 * Drives the team window through its boxes, list and buttons as a user would, then reads the
 * tables directly to see what was saved. The fixture loads and shows the window before a test
 * begins. An insert, change or deletion is first prepared with its own button and reaches the
 * database with cmdAccept. Two tests write to the tables between those presses, playing a second
 * user whose work must not be lost.
 */
#include "config/frmConfTeams.h"
#include "data/people/Tste.h"
#include "tests/config/ConfigurationTest.h"

using namespace Qt::StringLiterals;

class TeamsTest : public ConfigurationTest {
protected:
    TeamsTest() {
        window.load();
        window.ShowIt();
    }
    void select(const QString &person, bool on) {
        auto &members = hand::control<ui::ListBox>(window, u"lstMembers"_s);
        members.setSelected(members.indexOf(person), on);
    }
    // Sorted by person, so the expected strings do not depend on the order in which members were
    // stored.
    static QString members(const QString &team) {
        return rows(
            u"SELECT GROUP_CONCAT(Id_Pers ORDER BY Id_Pers) FROM z9tepe WHERE Id_Team='%1'"_s.arg(team));
    }
    frmConfTeams window;
};

TEST_F(TeamsTest, WhoAnswersForATeamBelongsToIt) {
    write(window, u"txtId"_s, u"d"_s);
    write(window, u"txtDescription"_s, u"Team D"_s);
    // PNOVAK is named only as the one who answers and is not selected in the list, yet must end up
    // among the members.
    hand::control<ui::ComboBox>(window, u"cmbResponsible"_s).setText(u"PNOVAK"_s);
    select(u"ADMIN"_s, true);
    press(window, u"cmdInsert"_s);
    EXPECT_EQ(told, QStringList());
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(members(u"D"_s), u"ADMIN,PNOVAK"_s);
}

TEST_F(TeamsTest, ChangesOfOthersAndAnotherCodeKeepMembers) {
    const QString before = members(u"A"_s);
    chooseRow(window, u"grdTeams"_s, 0);
    select(u"ADMIN"_s, true);
    press(window, u"cmdModify"_s);
    // The window has already taken its change, so ZOE is unknown to it; saving must add ADMIN
    // without removing her.
    database().run(u"INSERT INTO z9tepe VALUES ('A','ZOE')"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(members(u"A"_s), u"ADMIN,"_s + before + u",ZOE"_s);
    window.ShowIt();
    chooseRow(window, u"grdTeams"_s, 0);
    write(window, u"txtId"_s, u"X"_s);
    press(window, u"cmdModify"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9tepe WHERE Id_Team='A'"_s), u"0"_s);
    // Commas are one fewer than members, so ADMIN and ZOE add two: "B,C" has one comma,
    // "ADMIN,B,C,ZOE" three.
    EXPECT_EQ(members(u"X"_s).count(u','), before.count(u',') + 2);
}

TEST_F(TeamsTest, AnotherCodeStaysAtWorkAndADeletedTeamDoesNot) {
    const auto atWork = [] { return Tste::MachineActTeam(u"IM01"_s, VarnekUtiCommon::GetNowStamp()); };
    ASSERT_TRUE(Tste::MngTeams(u"IM01"_s, VarnekUtiCommon::GetNowStamp(), u"A"_s));
    // A past record of the team, which has to follow the new code too.
    database().run(u"INSERT INTO z9tste_h (Id,Id_Team) VALUES ('OLD','A')"_s);
    chooseRow(window, u"grdTeams"_s, 0);
    write(window, u"txtId"_s, u"A1"_s);
    press(window, u"cmdModify"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(atWork(), u"A1"_s);
    EXPECT_EQ(rows(u"SELECT Id_Team FROM z9tste_h WHERE Id='OLD'"_s), u"A1"_s);
    window.ShowIt();
    chooseRow(window, u"grdTeams"_s, 0);
    press(window, u"cmdDelete"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9team WHERE Id='A1'"_s), u"0"_s) << lastTold().toStdString();
    EXPECT_EQ(atWork(), QString());
}

TEST_F(TeamsTest, AnotherCodeHidesNoContradiction) {
    // The foreign statement runs after cmdModify and before cmdAccept; the second answer goes to
    // the question about the contradiction.
    const auto changeBoth = [&](const QString &id, const QString &theirs, int answer) {
        chooseRow(window, u"grdTeams"_s, 0);
        write(window, u"txtId"_s, id);
        write(window, u"txtDescription"_s, u"Mine"_s);
        press(window, u"cmdModify"_s);
        database().run(theirs);
        answers = {VarnekLan::Yes, answer}; // it is to be saved
        told.clear();
        press(window, u"cmdAccept"_s);
    };
    // No keeps their text and responsible person, but the change of code from A to A1 still goes
    // through.
    changeBoth(u"A1"_s, u"UPDATE z9team SET `Desc`='Theirs',Id_Resp='PNOVAK' WHERE Id='A'"_s, VarnekLan::No);
    EXPECT_EQ(lastTold(), VarnekLan::GetMessageText(u"ChangedMeanwhile"_s, u"A"_s));
    EXPECT_EQ(rows(u"SELECT CONCAT(`Desc`,Id_Resp) FROM z9team WHERE Id='A1'"_s), u"TheirsPNOVAK"_s);
    window.ShowIt();
    changeBoth(u"A2"_s, u"DELETE FROM z9team WHERE Id='A1'"_s, VarnekLan::Yes);
    EXPECT_EQ(lastTold(), VarnekLan::GetMessageText(u"DeletedMeanwhile"_s, u"A1"_s));
    EXPECT_EQ(rows(u"SELECT `Desc` FROM z9team WHERE Id='A2'"_s), u"Mine"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9team WHERE Id IN ('A','A1')"_s), u"0"_s);
}
