/*
 * Changes shifts in their window as a user would and checks the tables, the messages told and the
 * requests sent to the central. Entries made by change() stay in the window until cmdAccept stores
 * them, which lets a test alter the database in between. Accepting closes the window, so a test
 * that goes on calls ShowIt again first.
 */
#include "app/frmMessage.h"
#include "config/frmConfShifts.h"
#include "tests/config/ConfigurationTest.h"
#include "tests/support/WaitingMessages.h"

using namespace Qt::StringLiterals;

class ShiftsTest : public ConfigurationTest {
protected:
    ShiftsTest() {
        window.load();
        window.ShowIt();
    }
    // 1 is the early shift, 2 the night, 3 the late one.
    void change(int row, const QString &entry, const QString &text) {
        chooseRow(window, u"mshShifts"_s, row);
        write(window, entry, text);
        press(window, u"cmdModify"_s);
    }
    frmConfShifts window;
};

TEST_F(ShiftsTest, AnotherCodeTakesTeamsPeriodsAndExceptionsAlong) {
    // Without this row no exception would belong to M, and the check of z9shie would have nothing
    // to follow.
    database().run(u"INSERT INTO z9shie (Id_Shift,DateMach) VALUES ('M','20260101')"_s);
    // Typed in lower case, stored as E: the codes M, N, T become E, N, T.
    change(1, u"txtId"_s, u"e"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_FALSE(window.visible()) << lastTold().toStdString();
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Id ORDER BY Id) FROM z9shif"_s), u"E,N,T"_s);
    EXPECT_EQ(rows(u"SELECT Id_Shift FROM z9team WHERE Id='A'"_s), u"E"_s);
    EXPECT_EQ(rows(u"SELECT DISTINCT Id_Shift FROM z9shie"_s), u"E"_s);
}

TEST_F(ShiftsTest, AsksBeforeADayHasGaps) {
    const QString usual = VarnekLan::GetMessageText(u"7"_s);
    const QString gap = VarnekLan::GetMessageText(u"IncorrectShifts"_s);
    change(1, u"txtDescription"_s, u"Early"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(lastTold(), usual);
    window.ShowIt();
    // The shift now ends before the next one begins. The question about the gap comes first, then
    // one about times in place of the usual question.
    change(1, u"txtTimeEnd"_s, u"13:30"_s);
    told.clear();
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(told, QStringList({gap, VarnekLan::GetMessageText(u"ShiftTimesHoldAtOnce"_s)}));
}

TEST_F(ShiftsTest, AShiftThatATeamWorksInStays) {
    chooseRow(window, u"mshShifts"_s, 1);
    press(window, u"cmdDelete"_s);
    const QString isUsed = VarnekLan::GetMessageText(u"DELUSED"_s, VarnekLan::TranslateText(u"EShift"_s),
                                                     VarnekLan::TranslateText(u"Teams"_s) + u" A"_s);
    EXPECT_EQ(lastTold(), isUsed);
    // The new code is only in the window, while team A still refers to M in the database. Use has
    // to be looked up under the stored code, or the shift could be deleted after all.
    change(1, u"txtId"_s, u"e"_s);
    chooseRow(window, u"mshShifts"_s, 1);
    press(window, u"cmdDelete"_s);
    EXPECT_EQ(lastTold(), isUsed) << "under another code, too";

    window.ShowIt();
    // With all teams on M, the night shift in row 2 is free and can be deleted in the window.
    database().run(u"UPDATE z9team SET Id_Shift='M'"_s);
    chooseRow(window, u"mshShifts"_s, 2);
    press(window, u"cmdDelete"_s);
    // Team A moves to N before cmdAccept, so use must be checked again when storing: the window
    // stays open and N remains.
    database().run(u"UPDATE z9team SET Id_Shift='N' WHERE Id='A'"_s); // by somebody else
    press(window, u"cmdAccept"_s);
    EXPECT_TRUE(window.visible());
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9shif WHERE Id='N'"_s), u"1"_s);
}

TEST_F(ShiftsTest, MachinesArePlannedAnewForOtherTimes) {
    // Counts the requests so far. Another description leaves the plans as they are and adds none;
    // another end adds exactly one.
    const auto asked = [] { return messagesToCentral().count(u"[AC]"_s); };
    change(1, u"txtDescription"_s, u"Early"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(asked(), 0);
    window.ShowIt();
    change(1, u"txtTimeEnd"_s, u"13:30"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(asked(), 1);
}

TEST_F(ShiftsTest, FindsTheFirstMomentWithoutAShift) {
    // This end is not stored, so the search below has to go by the entries in the window.
    change(1, u"txtTimeEnd"_s, u"13:30"_s);
    // The search runs from the first moment to the second, here one day. The early shift covers
    // 07:00, so the first gap begins at its new end, 13:30.
    willType({u"01/01/2027 07:00"_s, u"02/01/2027 07:00"_s});
    press(window, u"cmdShiftsCheck"_s);
    EXPECT_TRUE(lastTold().contains(u"01/01/2027 13:30"_s)) << told.join(u'\n').toStdString();
    willType({u"01/01/2327 07:00"_s, u"02/01/2327 07:00"_s}); // a slip
    press(window, u"cmdShiftsCheck"_s);
    EXPECT_TRUE(lastTold().contains(u"01/01/2327 13:30"_s)) << told.join(u'\n').toStdString();
    // A single moment is a time, too: the notice tells how the search ended.
    told.clear();
    willType({u"01/01/2027 07:00"_s, u"01/01/2027 07:00"_s});
    press(window, u"cmdShiftsCheck"_s);
    EXPECT_EQ(hand::control<ui::Label>(the<frmMessage>(), u"lblMessage"_s).caption(),
              VarnekLan::GetMessageText(u"ShiftsWithoutGap"_s));
}
