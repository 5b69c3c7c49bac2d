// The program finds times and machines for drafts, and moves what waits for them.
#include "core/system/OptionState.h"
#include "tests/scheduling/PlanTest.h"

namespace {

// Lets the form plan drafts with cmdReschedule and checks where they and the orders linked to them
// end up. Standards, links and states go into the database first, then the list is searched,
// orders are selected, and the answers are laid ready before the button is pressed. An unsaved
// plan is read from the grid, a saved one from the database. Expected values are the machine and
// fourteen digits of time: M120240506080000 is M1 on 6 May at 08:00, M1020240506080000 is M10. A
// draft planned at 10 seconds for each of 100 pieces takes 16:40 minutes, while an order that
// merely follows keeps its four hours.
TEST_F(PlanTest, PlansDraftsByItself) {
    // O2 has to become a draft as well, since scheduled orders are left out of the planning. M10
    // gets half the cycle time of M1, so that the choice of the machine matters.
    database().run(u"INSERT INTO z9mtp2 (Id,CycleT,CycleQ) VALUES ('M1-0-P1-20240101000000',10,1),"
                   "('M10-0-P1-20240101000000',5,1);UPDATE z9sche SET Status=0 WHERE Id='O2'"_s);
    form.ShowIt({.line = u"L1"_s});
    search();
    for (const char *order : {"O1", "O2"})
        chart().setSelected(chart().findRow(QString::fromLatin1(order)), true);
    willType({u"06/05/2024 08:00:00"_s, u"50"_s, u"0"_s});
    press(u"cmdReschedule"_s);
    // 100 pieces each: 1000 seconds on M1, 500 on M10. Both at once is as soon as both on M10.
    EXPECT_EQ(column(sche::ColMachDate), u"M1020240506080000 M120240506080000"_s)
        << messages.texts.join(u'|').toStdString();
    EXPECT_TRUE(canApply());
}

// What is planned already takes its time, even as a draft that nobody has applied.
TEST_F(PlanTest, PlansBesideOtherDrafts) {
    database().run(u"INSERT INTO z9mtp2 (Id,CycleT,CycleQ) VALUES ('M1-0-P1-20240101000000',10,1)"_s);
    form.ShowIt({.line = u"L1"_s});
    search();
    // This is not applied, so the database still has O2 on 3 May. O1 is wanted at 08:00 and has to
    // begin at 12:00, when the moved bar ends.
    moveBar(u"O2"_s, {{2024, 5, 6}, {8, 0}}); // for four hours
    select(0);
    willType({u"06/05/2024 08:00:00"_s, u"50"_s, u"0"_s});
    press(u"cmdReschedule"_s);
    EXPECT_EQ(column(sche::ColMachDate), u"M120240506120000 M120240506080000"_s)
        << messages.texts.join(u'|').toStdString();
}

// What is planned already ends later when the machine is closed meanwhile, and earlier when the planner says
// so.
TEST_F(PlanTest, PlansBehindTheEndsOfOtherOrders) {
    clockwork::freezeAt({{2024, 5, 2}, {7, 0}, Qt::UTC});
    program().options->RealTimeDays = 60;
    database().run(u"INSERT INTO z9mtp2 (Id,CycleT,CycleQ) VALUES ('M1-0-P1-20240101000000',10,1);"
                   "INSERT INTO z9tius (Id,TUType,TUClass) VALUES ('PRO',0,1);"
                   "INSERT INTO z9tstf (Id,MachDate,Id_TU,EndTime,Secs) VALUES "
                   "('1','M120240503060000','PRO','20240503220000',57600)"_s);
    // The shift from 06:00 to 22:00 is split, and M1 is closed from 10:00 to 11:00. O2 gets two of
    // its four hours before the gap and two after it, so it ends at 13:00 instead of the stored
    // 12:00.
    EXPECT_TRUE(modScheOperations::changeCalendar(u"M1"_s, [] {
        database().run(u"UPDATE z9tstf SET EndTime='20240503100000',Secs=14400;"
                       "INSERT INTO z9tstf (Id,MachDate,Id_TU,EndTime,Secs) VALUES "
                       "('2','M120240503110000','PRO','20240503220000',39600)"_s);
        return true;
    }));
    form.ShowIt({.line = u"L1"_s});
    search();
    const auto planAtEight = [this] {
        select(0);
        willType({u"03/05/2024 08:00:00"_s, u"50"_s, u"0"_s});
        press(u"cmdReschedule"_s);
        return column(sche::ColMachDate);
    };
    EXPECT_EQ(planAtEight(), u"M120240503130000 M120240503080000"_s);
    const int task = chart().findRow(u"O2"_s);
    // Only the end is moved, from 13:00 to 09:30, and not applied. O1 is then planned once more
    // from 08:00 and comes right behind the new end; its own unsaved place at 13:00 doesn't hold
    // it.
    chart().setBarValue(task, ui::GanttChart::BarEnd, QDateTime({2024, 5, 3}, {9, 30}));
    emit chart().barMoved(task);
    EXPECT_EQ(planAtEight(), u"M120240503093000 M120240503080000"_s);
    clockwork::unfreeze();
}

// Begun two hours too early, and left soon: its machine is needed for all of it from eight o'clock on.
TEST_F(PlanTest, PlansBehindWhatWasLeftEarly) {
    // 1440 pieces at 10 seconds are four hours. Counted from the start at 06:00 they would end at
    // 10:00, as EstiDateTime says, but counted from the planned 08:00 they last until 12:00, and
    // that is where O1 may begin.
    database().run(u"UPDATE z9sche SET Status=3,Target=1440,Started='20240503060000',Ended='20240503060500',"
                   "EstiDateTime='20240503100000' WHERE Id='O2'"_s);
    clockwork::freezeAt({{2024, 5, 3}, {7, 0}, Qt::UTC});
    form.ShowIt({.line = u"L1"_s});
    search();
    select(0);
    willType({u"03/05/2024 08:00:00"_s, u"50"_s, u"0"_s});
    press(u"cmdReschedule"_s);
    EXPECT_EQ(grid().cellText(0, sche::ColMachDate), u"M120240503120000"_s);
}

TEST_F(PlanTest, PutsOrdersBehindThoseThatTheyWaitForWhenThoseArePlanned) {
    plan(u"O4"_s, u"M1020240503090000"_s, u"D-10"_s, Scst::Working, u"4"_s);
    // Links of type 1 let an order begin only when its predecessor has ended. O1 now ends at 10:00
    // on 3 May, after the starts of O2 and O4, so both links are broken before anything is
    // planned.
    database().run(u"INSERT INTO z9scsc (Id_Sche,Id_Pred,Type) VALUES ('O2','O1',1),('O4','O1',1);"
                   "INSERT INTO z9mtp2 (Id,CycleT,CycleQ) VALUES ('M1-0-P1-20240101000000',10,1);"
                   "UPDATE z9sche SET EstiDateTime='20240503100000' WHERE Id='O1'"_s);
    form.ShowIt({.line = u"L1"_s});
    search();
    select(0);
    const QString before = column(sche::ColMachDate);
    // The zero as second answer ends the planning, so no third one is laid ready. Even the
    // followers that begin too early have to stay where they are.
    willType({u"06/05/2024 08:00:00"_s, u"0"_s}); // no plan is wanted
    press(u"cmdReschedule"_s);
    EXPECT_EQ(column(sche::ColMachDate), before);
    EXPECT_FALSE(canApply());
    // Selects nothing itself: O1 has to be selected before, and it stays so from one call to the
    // next.
    const auto planFrom = [&](const QString &start) {
        willType({start, u"50"_s, u"0"_s});
        press(u"cmdReschedule"_s);
        return column(sche::ColMachDate);
    };
    EXPECT_EQ(planFrom(u"03/05/2024 00:00:00"_s), u"M120240503000000 M120240503080000 M1020240503090000"_s)
        << "it ends before they begin";
    // Drops the unsaved plan, so that the next one starts again from the stored times.
    press(u"cmdCancel"_s);
    form.ShowIt({.line = u"L1"_s});
    search();
    select(0);
    // O2 stands at 08:00 on the same machine, but as it waits for O1 it doesn't block that time.
    // O1 ends at 08:16:40 and O2 is put there; O4 begins at 09:00, late enough to stay.
    EXPECT_EQ(planFrom(u"03/05/2024 08:00:00"_s), u"M120240503080000 M120240503081640 M1020240503090000"_s)
        << "what waits makes room";
    EXPECT_EQ(planFrom(u"03/05/2024 08:10:00"_s), u"M120240503081000 M120240503082640 M1020240503090000"_s)
        << "also right behind it";
    // O4 would now begin three days before its predecessor, but an order in work is not moved,
    // neither in the list nor by applying.
    EXPECT_EQ(planFrom(u"06/05/2024 08:00:00"_s), u"M120240506080000 M120240506081640 M1020240503090000"_s);
    press(u"cmdApply"_s);
    EXPECT_EQ(read(u"O4"_s).PlannedDate(), u"20240503090000"_s); // it runs
}

// O5 has nothing to do with them.
TEST_F(PlanTest, WhatWaitsOnAnotherMachineTakesNobodysPlaceThere) {
    plan(u"O4"_s, u"M1020240503080000"_s, u"D-10"_s, Scst::Scheduled, u"4"_s);
    plan(u"O5"_s, u"M1020240504080000"_s, u"E-10"_s, Scst::Scheduled, u"5"_s);
    database().run(u"INSERT INTO z9scsc (Id_Sche,Id_Pred,Type) VALUES ('O4','O1',1);"
                   "INSERT INTO z9mtp2 (Id,CycleT,CycleQ) VALUES ('M1-0-P1-20240101000000',10,1);"
                   "DELETE FROM z9sche WHERE Id='O2'"_s);
    form.ShowIt({.line = u"L1"_s});
    search();
    select(0);
    // O1 ends at 07:16:40, and O4 may follow on M10. Before O5 begins at 08:00 there are only
    // 43:20 minutes, too few for its four hours, so O4 goes behind O5, to 12:00.
    willType({u"04/05/2024 07:00:00"_s, u"50"_s, u"0"_s});
    press(u"cmdReschedule"_s);
    EXPECT_EQ(column(sche::ColMachDate), u"M120240504070000 M1020240504120000 M1020240504080000"_s)
        << messages.texts.join(u'|').toStdString();
}

// Each area has its own planner, as a rule. O4 waits for O2, which waits for O1.
TEST_F(PlanTest, WhatWaitsMovesAlsoWhereTheListDoesNotShowIt) {
    plan(u"O4"_s, u"M1020240504090000"_s, u"D-10"_s, Scst::Scheduled, u"4"_s);
    database().run(u"INSERT INTO z9scsc (Id_Sche,Id_Pred,Type) VALUES ('O2','O1',1),('O4','O2',1);"
                   "INSERT INTO z9mtp2 (Id,CycleT,CycleQ) VALUES ('M1-0-P1-20240101000000',10,1);"
                   "UPDATE z9sche SET Status=1 WHERE Id='O2'"_s);
    // The filter leaves only O1 in the list, so O2 and O4 have to be found through their links.
    form.ShowIt({.line = u"L1"_s, .status = Scst::Draft});
    search();
    EXPECT_EQ(column(sche::ColId), u"O1"_s);
    const auto planFrom = [&](const QString &start) {
        select(0);
        willType({start, u"50"_s, u"0"_s});
        press(u"cmdReschedule"_s);
        return column(sche::ColId);
    };
    EXPECT_EQ(planFrom(u"02/05/2024 08:00:00"_s), u"O1"_s) << "nothing else has to move";
    // O1 ends at 08:16:40, where O2 begins. O2 keeps its four hours and ends at 12:16:40, which is
    // the start of O4 on M10. Both join the list although they are no drafts.
    EXPECT_EQ(planFrom(u"06/05/2024 08:00:00"_s), u"O1 O2 O4"_s) << "the planner sees what he changes";
    press(u"cmdApply"_s);
    EXPECT_EQ(read(u"O2"_s).MachDate, u"M120240506081640"_s) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(read(u"O4"_s).MachDate, u"M1020240506121640"_s);
}

// Not even the standards are known, and nobody has seen the plan that was to be.
TEST_F(PlanTest, NothingIsPlannedWhileTheDatabaseIsSilent) {
    form.ShowIt({.line = u"L1"_s});
    search();
    select(0);
    const QString before = column(sche::ColMachDate);
    // Only the table of standards is gone, the rest of the database still answers. A plan made
    // without them must not appear, not even in part.
    database().run(u"RENAME TABLE z9mtp2 TO away"_s);
    willType({u"06/05/2024 08:00:00"_s, u"50"_s, u"0"_s});
    press(u"cmdReschedule"_s);
    database().run(u"RENAME TABLE away TO z9mtp2"_s);
    EXPECT_EQ(column(sche::ColMachDate), before);
    EXPECT_FALSE(canApply());
    EXPECT_TRUE(messages.texts.last().endsWith(VarnekLan::TranslateText(u"DatabaseAway"_s)));
}

// It plans only drafts, and names what it leaves out and what it moves besides.
TEST_F(PlanTest, SaysWhatItDoesWithScheduledOrders) {
    // O1 is no draft, so it keeps its place and nothing has to be typed. It ends at 10:00 on 3
    // May, two hours after O2 begins, so O2 alone has to move.
    database().run(u"INSERT INTO z9scsc (Id_Sche,Id_Pred,Type) VALUES ('O2','O1',1);"
                   "UPDATE z9sche SET Status=1,EstiDateTime='20240503100000' WHERE Id='O1'"_s);
    form.ShowIt({.line = u"L1"_s});
    search();
    select(0);
    messages.texts.clear();
    press(u"cmdReschedule"_s);
    EXPECT_EQ(messages.texts, QStringList(VarnekLan::GetMessageText(u"FollowersMoved"_s, u"B-10"_s)));
    EXPECT_EQ(column(sche::ColMachDate), u"M120240502080000 M120240503100000"_s) << "what is linked follows";
    messages.texts.clear();
    // O2 now stands right behind O1, so there is neither a draft to plan nor a follower to move.
    press(u"cmdReschedule"_s);
    EXPECT_EQ(messages.texts, QStringList(VarnekLan::GetMessageText(u"NoPreScheduledWorkingOrdersFound"_s)));

    plan(u"O4"_s, u"M120240504080000"_s, u"D-10"_s, Scst::Draft, u"4"_s);
    // Saves the move of O2 first; the search then brings in O4, which went straight into the
    // database.
    press(u"cmdApply"_s);
    search();
    for (const char *order : {"O1", "O2", "O4"})
        chart().setSelected(chart().findRow(QString::fromLatin1(order)), true);
    messages.texts.clear();
    messages.answers = {VarnekLan::Yes, VarnekLan::Cancel};
    press(u"cmdReschedule"_s);
    EXPECT_EQ(messages.texts.value(0), VarnekLan::GetMessageText(u"OnlyDraftsArePlanned"_s, u"A-10\nB-10"_s));
}

TEST_F(PlanTest, OrdersThatWaitForEachOtherStay) {
    // Both end at 10:00 on 4 May, and each begins before that. Moving one behind the other only
    // breaks the other link again, so there is no end to it and no order may be moved.
    database().run(u"INSERT INTO z9scsc (Id_Sche,Id_Pred,Type) VALUES ('O2','O1',1),('O1','O2',1);"
                   "UPDATE z9sche SET Status=1,EstiDateTime='20240504100000' WHERE Id IN ('O1','O2')"_s);
    form.ShowIt({.line = u"L1"_s});
    search();
    select(0);
    press(u"cmdReschedule"_s);
    EXPECT_EQ(messages.texts.value(0), VarnekLan::GetMessageText(u"PlanImpossible"_s));
    EXPECT_FALSE(canApply());
}

// They are to end together, which only two machines can do.
TEST_F(PlanTest, AMachineMakesLinkedOrdersOneAfterTheOther) {
    plan(u"O4"_s, u"M1020240503080000"_s, u"D-10"_s, Scst::Scheduled, u"4"_s);
    // With links of type 0 the ends count. O1 ends at 14:00, so four hours of O4 on M10 begin at
    // 10:00. O2 would begin then too, but O1 holds M1 until 14:00, and it has to wait for that.
    database().run(u"INSERT INTO z9scsc (Id_Sche,Id_Pred,Type) VALUES ('O2','O1',0),('O4','O1',0);"
                   "UPDATE z9sche SET Status=1,EstiDateTime='20240503140000' WHERE Id='O1'"_s);
    form.ShowIt({.line = u"L1"_s});
    search();
    select(0);
    press(u"cmdReschedule"_s);
    EXPECT_EQ(column(sche::ColMachDate), u"M120240502080000 M120240503140000 M1020240503100000"_s);
}

// Also where the list doesn't show the former step. Numbers that only end alike have nothing to do with each
// other.
TEST_F(PlanTest, PlansTheStepsOfARouteOneAfterTheOther) {
    plan(u"R2"_s, u"M120240503090000"_s, u"WO-7-20"_s, Scst::Draft, u"1"_s);
    plan(u"R3"_s, u"M1020240502090000"_s, u"WO-7-100"_s, Scst::Draft, u"2"_s);
    plan(u"R1"_s, u"M1020240507080000"_s, u"WO-7-10"_s, Scst::Scheduled, u"3"_s);
    plan(u"N2"_s, u"M1020240503090000"_s, u"A-20"_s, Scst::Draft, u"4"_s);
    // The steps count as numbers: 100 comes after 20, though as text it would come before. R1 is
    // scheduled and so not in the list, but its end at 12:00 on 7 May still holds back R2, and R2
    // ends at 12:16:40, where R3 begins. N2 shares only the ending with R2 and gets the wanted
    // time.
    database().run(u"INSERT INTO z9mtp2 (Id,CycleT,CycleQ) VALUES ('M1-0-P1-20240101000000',10,1),"
                   "('M10-0-P1-20240101000000',10,1);"
                   "INSERT INTO z9rost (Id,Id2,Step) VALUES ('1','R1',10),('2','R1',20),('3','R2',20),"
                   "('4','R3',100)"_s);
    form.ShowIt({.line = u"L1"_s, .status = Scst::Draft});
    search();
    for (const char *order : {"R3", "R2", "N2"})
        chart().setSelected(chart().findRow(QString::fromLatin1(order)), true);
    messages.answers = {VarnekLan::No}; // each on its machine
    willType({u"06/05/2024 08:00:00"_s, u"50"_s, u"0"_s});
    press(u"cmdReschedule"_s);
    press(u"cmdApply"_s);
    EXPECT_EQ(read(u"R2"_s).MachDate, u"M120240507120000"_s) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(read(u"R3"_s).MachDate, u"M1020240507121640"_s);
    EXPECT_EQ(read(u"N2"_s).MachDate, u"M1020240506080000"_s);
}

TEST_F(PlanTest, NobodyElseGetsTheTimeThatWasFound) {
    database().run(u"INSERT INTO z9mtp2 (Id,CycleT,CycleQ) VALUES ('M1-0-P1-20240101000000',10,1);"
                   "UPDATE z9sche SET Status=0 WHERE Id='O2'"_s);
    form.ShowIt({.line = u"L1"_s});
    search();
    for (const char *order : {"O1", "O2"})
        chart().setSelected(chart().findRow(QString::fromLatin1(order)), true);
    // Selects nothing itself, so O1 and O2 have to stay selected even when the list is read anew.
    const auto planAt = [&](const QString &start) {
        messages.answers = {VarnekLan::No};
        willType({start, u"50"_s, u"0"_s});
        press(u"cmdReschedule"_s);
    };
    planAt(u"06/05/2024 08:00:00"_s);
    // Goes straight into the database, as if another planner had saved it after the plan was made.
    // It lies across the time found for O1, from 08:00 to 08:16:40.
    plan(u"O4"_s, u"M120240506081000"_s, u"D-10"_s, Scst::Scheduled, u"4"_s);
    messages.texts.clear();
    messages.answers = {VarnekLan::No};
    press(u"cmdApply"_s);
    EXPECT_EQ(messages.texts.size(), 1) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(read(u"O1"_s).MachDate, u"M120240502080000"_s);
    EXPECT_EQ(column(sche::ColId), u"O1 O2 O4"_s); // as it is now
    // O4 is known now. The ten minutes before it are too short for 16:40, so O1 begins at 12:00,
    // when O4 ends, and O2 at 12:16:40.
    planAt(u"06/05/2024 08:00:00"_s);
    messages.texts.clear();
    press(u"cmdApply"_s);
    EXPECT_EQ(messages.texts.size(), 0) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(stored(u"MachDate"_s),
              u"M120240506120000 M120240506121640 M1020240502080000 M120240506081000"_s);

    // Once the plan is saved, others may come.
    planAt(u"07/05/2024 08:00:00"_s);
    press(u"cmdApply"_s);
    plan(u"O5"_s, u"M120240507081000"_s, u"E-10"_s, Scst::Scheduled, u"5"_s);
    // O5 overlaps the saved time of O1, but only a text is changed here. Applying it must not ask
    // about the time again. What is typed into the name column is stored as the comment.
    emit chart().cellEdited(chart().findRow(u"O1"_s), Gantt::ColName, u"urgent"_s);
    messages.texts.clear();
    press(u"cmdApply"_s);
    EXPECT_EQ(messages.texts.size(), 0) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(read(u"O1"_s).Comment, u"urgent"_s);
}

} // namespace
