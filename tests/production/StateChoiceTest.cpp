// People choose what a machine does, or why it stood, also for other windows.
#include "app/screens.h"
#include "tests/production/TimeSheetTest.h"
#include "tests/support/WaitingMessages.h"

// Chooses states on the time sheet, or lets other windows enter them, and checks which periods the
// machine has afterwards. On the sheet a button opens frmSelect and chooseState picks the state
// there, while willType has put the comment ready beforehand. Other callers use
// SelectTUAndProceed, with the time in StrDateTimeToInsert. The text from periods() gives start,
// state and end of each period, with a dash for the one still running, so a gap or a wrong cut
// shows at once.
TEST_F(TimeSheetTest, AStopGetsItsCauseWithThreeTouches) {
    sheet.ShowIt({.machine = u"IM03"_s});
    // The blank comment is refused and asked for again, which makes two questions and one message.
    // Quotes, percent sign, angle brackets and letters beyond ASCII must then arrive in the table
    // as they were typed.
    willType({u" "_s, u"Riemen \"5\" – 100% <kaputt> ñ"_s});
    press(u"cmdTUJust"_s);
    chooseState(u"TFAI"_s, u"TOOL"_s);
    EXPECT_EQ(told.size(), 1) << "the comment must be there";
    EXPECT_EQ(asked.size(), 2);
    EXPECT_EQ(periods(), u"0530 PRO 0700, 0700 TOOL 0720, 0720 PRO -"_s);
    EXPECT_EQ(rows(u"SELECT DISTINCT Subject FROM z9regi WHERE Link='TSTUP2'"_s),
              u"Riemen \"5\" – 100% <kaputt> ñ"_s);
    // Row 0 is the heading, so row 2 is the second period, the stop from 0700 to 0720.
    EXPECT_EQ(grid().cellText(2, 1), u"TOOL"_s);
    EXPECT_TRUE(grid().cellText(2, 0).startsWith(u"*Regi"_s));
    EXPECT_TRUE(sheet.EntryWasEntered());

    // Who leaves the comment changes nothing.
    willType({});
    press(u"cmdTUJust"_s);
    chooseState(u"TFAI"_s, u"TOOL"_s);
    // The stop was TOOL before, so the periods alone could not tell a cancelled entry from a
    // repeated one.
    EXPECT_TRUE(sheet.EntryWasCancelled());
    EXPECT_EQ(periods(), u"0530 PRO 0700, 0700 TOOL 0720, 0720 PRO -"_s);
}

// "Next stop" may lead far back.
TEST_F(TimeSheetTest, TheCauseOfAnOldStopIsAskedForWithItsDate) {
    logOn(u"ADMIN"_s);
    // Opens the choice, takes what its heading says after the machine, and leaves again without
    // choosing, so it can be called repeatedly.
    const auto asksAbout = [&] {
        press(u"cmdTUJust"_s);
        const auto &dialog = the<frmSelect>();
        const QString head = hand::control<ui::Label>(dialog, u"lblMachine"_s).caption();
        emit hand::control<TarskButton>(dialog, u"cmdCancel"_s).clicked();
        return head.section(u" · "_s, 1);
    };
    sheet.ShowIt({.machine = u"IM03"_s});
    EXPECT_EQ(asksAbout(), u"07:00:00"_s);
    // The stop moves to the second of May, some days back. A time alone would be misread there, so
    // the date has to stand before it.
    database().run(
        u"UPDATE z9tstu SET MachDate='IM0320240502070000',EndTime='20240502072000' WHERE Id='P2'"_s);
    sheet.ShowIt({.machine = u"IM03"_s, .refresh = true});
    press(u"cmdNextFAI"_s);
    EXPECT_EQ(asksAbout(), u"02/05/2024 07:00:00"_s);
}

// Else "Enter" would pass over the next stop.
TEST_F(TimeSheetTest, TheButtonKeepsTheKeysAfterACause) {
    sheet.ShowIt({.machine = u"IM03"_s});
    press(u"cmdTUJust"_s);
    chooseState(u"TFAI"_s, u"MECH"_s);
    EXPECT_EQ(periods(), u"0530 PRO 0700, 0700 MECH 0720, 0720 PRO -"_s);
    EXPECT_EQ(sheet.focusWidget(), &control(u"cmdTUJust"_s));
}

// What was typed for another period, and is out of sight, does not move this one.
TEST_F(TimeSheetTest, ACauseLeavesTheTimesOfTheStop) {
    sheet.ShowIt({.machine = u"IM03"_s});
    press(u"cmdEditTU"_s);
    enter(u"txtStartTime"_s, u"11:00:00"_s);
    enter(u"txtEndTime"_s, {});
    // The second press closes the entries again, with 11:00:00 and an empty end still in them.
    press(u"cmdEditTU"_s);
    willType({u"worn"_s});
    press(u"cmdTUJust"_s);
    chooseState(u"TFAI"_s, u"TOOL"_s);
    EXPECT_EQ(told, QStringList(texts(u"6"_s))) << "when they were left";
    // The stop keeps 0700 and 0720; with the hidden entries it would begin at 1100 and have no
    // end.
    EXPECT_EQ(periods(), u"0530 PRO 0700, 0700 TOOL 0720, 0720 PRO -"_s);
}

// The machine starts again while somebody looks for the cause.
TEST_F(TimeSheetTest, AStopMayEndWhileItsCauseIsChosen) {
    // P3 becomes a stop that is still running, so that it can end while the choice is open.
    database().run(u"UPDATE z9tstu SET Id_TU='FAI' WHERE Id='P3'"_s);
    sheet.ShowIt({.machine = u"IM03"_s});
    ASSERT_TRUE(sheet.ShowIn(u"P3"_s, nullptr));
    press(u"cmdTUJust"_s);
    // From 0720 to 1140 are 4 hours and 20 minutes, which is 15600 seconds.
    database().run(u"UPDATE z9tstu SET EndTime='%1',Secs=15600 WHERE Id='P3'"_s.arg(stamp(u"1140"_s)));
    add({u"1140 PRO -"_s});
    willType({u"worn"_s});
    chooseState(u"TFAI"_s, u"TOOL"_s);
    EXPECT_EQ(told, QStringList());
    // The cause goes to P3 with its new end. Writing back the period as it was when the choice
    // opened would leave it running beside the new production.
    EXPECT_EQ(periods(), u"0530 PRO 0700, 0700 FAI 0720, 0720 TOOL 1140, 1140 PRO -"_s);
}

// Who is asked what stands still, and leaves, has said that it does.
TEST_F(TimeSheetTest, LeavingTheChoiceLetsTheMachineStop) {
    sheet.ShowIt({.machine = u"IM03"_s}, frmTimeSheet::MachineStops, Tius::All);
    auto &dialog = the<frmSelect>();
    ASSERT_TRUE(dialog.visible());
    emit hand::control<TarskButton>(dialog, u"cmdCancel"_s).clicked();
    EXPECT_TRUE(sheet.EntryWasCancelled());
    // Cancelling gives no cause, yet central must hear once that IM03 stands.
    EXPECT_EQ(messagesToCentral().filter(u"[OS]|IM03|0|"_s).size(), 1);
    press(u"cmdTUNew"_s);
    emit hand::control<TarskButton>(dialog, u"cmdCancel"_s).clicked();
    // The messages add up during the test, so a count that is still 1 means that leaving this
    // choice sent nothing.
    EXPECT_EQ(messagesToCentral().filter(u"[OS]|IM03|0|"_s).size(), 1);
    // One that was to start stays as it is.
    frmTimeSheet::plugIn();
    // This is the way that other windows take. Here production was to begin, so leaving the choice
    // must not report a stop.
    screens().enterTimeUsage({.machine = u"IM03"_s}, Tius::Production);
    emit hand::control<TarskButton>(dialog, u"cmdCancel"_s).clicked();
    EXPECT_EQ(messagesToCentral().filter(u"[OS]|IM03|0|"_s).size(), 1);
}

// A message's link leads to another stop while somebody chooses the cause of this one.
TEST_F(TimeSheetTest, ACauseIsForTheStopThatItWasAskedFor) {
    // Q1 becomes the only period of IM02, a stop without a cause that a misdirected choice would
    // hit.
    database().run(u"DELETE FROM z9tstu WHERE MachDate LIKE 'IM02%'; INSERT INTO z9tstu (Id,MachDate,Id_TU) "
                   "VALUES ('Q1','IM02%1','FAI')"_s.arg(stamp(u"0800"_s)));
    sheet.ShowIt({.machine = u"IM03"_s});
    press(u"cmdTUJust"_s);
    ASSERT_TRUE(sheet.ShowIn(u"Q1"_s, nullptr));
    willType({u"worn"_s});
    chooseState(u"TFAI"_s, u"TOOL"_s);
    // The sheet shows Q1 by now, but the choice was opened for IM03, so TOOL must not land here.
    EXPECT_EQ(rows(u"SELECT Id_TU FROM z9tstu WHERE Id='Q1'"_s), u"FAI"_s);
    EXPECT_FALSE(the<frmSelect>().visible());
}

// Being led to another machine counts like leaving the choice: the stop of IM03 is reported once,
// and the choice closes by itself.
TEST_F(TimeSheetTest, AStopCountsAlsoWhenAMessageLeadsAwayFromItsCause) {
    sheet.ShowIt({.machine = u"IM03"_s}, frmTimeSheet::MachineStops, Tius::All);
    ASSERT_TRUE(the<frmSelect>().visible());
    ASSERT_TRUE(sheet.ShowIt({.machine = u"IM02"_s}));
    EXPECT_EQ(messagesToCentral().filter(u"[OS]|IM03|0|"_s).size(), 1);
    EXPECT_FALSE(the<frmSelect>().visible());
}

TEST_F(TimeSheetTest, OtherWindowsLetAStateBegin) {
    // The sheet works for another window here and reads the machine without appearing.
    sheet.ShowIt({.machine = u"IM03"_s, .show = false});
    bool launched = false;
    sheet.StrDateTimeToInsert = stamp(u"1130"_s);
    EXPECT_TRUE(sheet.SelectTUAndProceed(u"SET"_s, frmTimeSheet::InsertPeriod, {}, launched));
    EXPECT_TRUE(sheet.EntryWasEntered());
    EXPECT_TRUE(periods().endsWith(u"0720 PRO 1130, 1130 SET -"_s)) << periods().toStdString();
    // The time is used up by the entry; left standing, it would also date the next one.
    EXPECT_EQ(sheet.StrDateTimeToInsert, QString());

    // The shift has ended meanwhile, and the station has just recorded a state.
    passTo(QTime(14, 1));
    // From 1130 to 1400 are two and a half hours, which is 9000 seconds.
    database().run(
        u"UPDATE z9tstu SET EndTime='%1',Secs=9000 WHERE Id_TU='SET' AND EndTime=''"_s.arg(stamp(u"1400"_s)));
    add({u"1400 PRO -"_s});
    // The wanted time lies before the period that the station began at 1400. The state therefore
    // starts at the present minute, 1401, and the station's record stays.
    sheet.StrDateTimeToInsert = stamp(u"1359"_s);
    EXPECT_TRUE(sheet.SelectTUAndProceed(u"SET"_s, frmTimeSheet::InsertPeriod, {}, launched));
    EXPECT_EQ(told, QStringList());
    EXPECT_TRUE(periods().endsWith(u"1130 SET 1400, 1400 PRO 1401, 1401 SET -"_s)) << periods().toStdString();
}

// The ERP system hears of the machine's state with the order.
TEST_F(TimeSheetTest, WhoStartsAnOrderMayLetProductionGoOn) {
    logOn(u"MRUIZ"_s, qint64(1) << Pers::SchedulesAreas); // may not enter production by hand
    sheet.ShowIt({.machine = u"IM03"_s, .show = false});
    bool launched = false;
    const auto enterAt = [&](const QString &time, const QString &state) {
        sheet.StrDateTimeToInsert = stamp(time);
        return sheet.SelectTUAndProceed(state, frmTimeSheet::InsertPeriod, {.skipCheckIn = true}, launched);
    };
    // PRO is running already, so this only lets it go on from 1130, which needs no right to enter
    // production.
    EXPECT_TRUE(enterAt(u"1130"_s, u"PRO"_s)) << told.join(u'|').toStdString();
    EXPECT_TRUE(enterAt(u"1140"_s, u"SET"_s));
    // After SET the same state would be a new start of production. It is refused with one message,
    // and SET runs on.
    EXPECT_FALSE(enterAt(u"1150"_s, u"PRO"_s));
    EXPECT_EQ(told.size(), 1);
    EXPECT_TRUE(periods().endsWith(u"1130 PRO 1140, 1140 SET -"_s)) << periods().toStdString();
}

// A reason that was given before an order began still holds: its persons know it.
TEST_F(TimeSheetTest, AStateThatGoesOnWithAnOrderNeedsNoSecondComment) {
    // SET now asks for a comment, and the running period has one through its Link. The table of
    // comments is emptied so that a newly written one would show.
    database().run(u"UPDATE z9tius SET ReqCom=1 WHERE Id='SET';UPDATE z9tstu SET Id_TU='SET',Link='RegiR' "
                   "WHERE Id='P3';DELETE FROM z9regi"_s);
    sheet.ShowIt({.machine = u"IM03"_s, .show = false});
    bool launched = false;
    const auto enter = [&](const QString &time, bool keepsState) {
        sheet.StrDateTimeToInsert = stamp(time);
        return sheet.SelectTUAndProceed(u"SET"_s, frmTimeSheet::InsertPeriod,
                                        {.skipCheckIn = true, .keepsState = keepsState}, launched);
    };
    EXPECT_TRUE(enter(u"1130"_s, true));
    EXPECT_EQ(asked, QStringList());
    EXPECT_TRUE(periods().endsWith(u"0720 SET 1130, 1130 SET -"_s)) << periods().toStdString();
    // The new period takes over the Link of the one before, so both lead to the same comment and
    // none is written twice.
    EXPECT_EQ(rows(u"SELECT Link FROM z9tstu WHERE MachDate='IM03%1'"_s.arg(stamp(u"1130"_s))), u"RegiR"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9regi"_s), u"0"_s);
    willType({u"again"_s});
    // Without keepsState the same state needs a comment of its own, although SET was running
    // before.
    EXPECT_TRUE(enter(u"1140"_s, false)); // by hand
    EXPECT_EQ(asked.size(), 1);
}

TEST_F(TimeSheetTest, ARefusedStateIsNotReplacedByTheOneInTheEntry) {
    sheet.ShowIt({.machine = u"IM03"_s});
    press(u"cmdEditTU"_s);
    // SET is a valid state that waits in the entry. Falling back to it after "NONE" is refused
    // would change the periods.
    enter(u"txtTimeUsageId"_s, u"SET"_s);
    bool launched = false;
    for (const auto action : {frmTimeSheet::ChangeSelected, frmTimeSheet::StartNow})
        EXPECT_FALSE(sheet.SelectTUAndProceed(u"NONE"_s, action, {}, launched));
    EXPECT_EQ(told.filter(u"\"NONE\""_s).size(), 2);
    EXPECT_EQ(periods(), u"0530 PRO 0700, 0700 FAI 0720, 0720 PRO -"_s);
}

TEST_F(TimeSheetTest, TheStateThatFollowsIsSetWithoutAStart) {
    sheet.ShowIt({.machine = u"IM03"_s});
    press(u"cmdEditTU"_s);
    enter(u"txtTimeUsageId"_s, u"SET"_s);
    // With the start left empty the entry describes what comes next. It is kept at the machine
    // with its limit, and no period is written.
    enter(u"txtStartTime"_s, {});
    enter(u"txtEndTime"_s, u"13:00:00"_s);
    press(u"cmdInsert"_s);
    EXPECT_EQ(rows(u"SELECT Id_TUnext,Id_TUlimit FROM z9macs WHERE Id='IM03'"_s),
              u"SET\t"_s + stamp(u"1300"_s));
    EXPECT_TRUE(control<ui::Label>(u"lblId_TUnext"_s).caption().startsWith(u"-> SET-"_s));
    EXPECT_EQ(periods(), u"0530 PRO 0700, 0700 FAI 0720, 0720 PRO -"_s);

    // The station would change the past.
    const auto limit = [] { return rows(u"SELECT Id_TUlimit FROM z9macs WHERE Id='IM03'"_s); };
    enter(u"txtEndTime"_s, u"11:00:00"_s);
    press(u"cmdInsert"_s);
    // Taking the messages out here leaves only those of the later steps for the check at the end.
    EXPECT_EQ(std::exchange(told, {}), QStringList(texts(u"GreaterEnd"_s)));
    EXPECT_EQ(limit(), stamp(u"1300"_s));
    // Half past midnight comes earlier on the clock than the present time, but it still belongs to
    // what follows, so it is taken as the next day.
    enter(u"txtEndTime"_s, u"00:30:00"_s);
    press(u"cmdInsert"_s);
    EXPECT_EQ(limit(), u"20240507003000"_s);
    // In a shift that is over nothing can follow, so the missing start is reported as an error and
    // the limit stays as it was.
    sheet.ShowIt({.machine = u"IM03"_s, .from = u"20240505060000"_s, .to = u"20240505140000"_s});
    enter(u"txtTimeUsageId"_s, u"SET"_s);
    enter(u"txtEndTime"_s, u"13:00:00"_s);
    press(u"cmdInsert"_s);
    EXPECT_EQ(told, QStringList(u"Please check this entry: Start time. "_s + texts(u"NOTEMPTY"_s)));
    EXPECT_EQ(limit(), u"20240507003000"_s);
}

TEST_F(TimeSheetTest, AStateLaunchesItsInspections) {
    // The inspection is active and tied to CLEA, so it is this state that has to launch it.
    database().run(u"INSERT INTO z9caut (Id,Active) VALUES ('IM03-LEAK',1);"
                   "INSERT INTO z9catu (Id_Caut,Id_Tius) VALUES ('IM03-LEAK','CLEA')"_s);
    sheet.ShowIt({.machine = u"IM03"_s});
    press(u"cmdTUNew"_s);
    chooseState(u"TIDL"_s, u"CLEA"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(periods(), u"0530 PRO 0700, 0700 FAI 0720, 0720 PRO 1200, 1200 CLEA -"_s);
    // One entry of the state makes one inspection, not several.
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9ctrl WHERE Id_Task='IM03-LEAK'"_s), u"1"_s);
}
