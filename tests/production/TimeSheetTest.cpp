// The machine's periods stay without gaps whatever people do to them.
#include "tests/production/TimeSheetTest.h"
#include "app/recordLinks.h"
#include "core/system/ScopeGuard.h"

// What the next button changes is the row that the entries show.
TEST_F(TimeSheetTest, AFingerThatRollsOrSlidesNeverMixesTwoPeriods) {
    ASSERT_TRUE(sheet.ShowIt({.machine = u"IM03"_s}));
    for (const QSize size : {QSize(1024, 768), QSize(3840, 2160)}) {
        sheet.resize(size);
        QApplication::processEvents();
        for (const hand::Panel panel : hand::bothPanels) {
            hand::Finger finger(panel);
            // Two pixels above row 2, so still inside row 1. A pull of four pixels downwards ends
            // in row 2 and thus crosses the border between two periods.
            const QPoint edge(grid().cellRect(1, 0).center().x(), grid().rowTop(2) - 2);
            finger.press(grid(), grid().cellRect(3, 0).center());
            EXPECT_EQ(text(u"txtStartTime"_s), u"07:20:00"_s);
            // Two rows down or 200 pixels sideways is a slide, not a tap: both the selection and
            // the entries have to stay with row 3.
            for (const QPoint by : {QPoint(0, 2 * grid().rowHeight(1)), QPoint(-200, 4)})
                finger.pull(grid(), edge, edge + by);
            EXPECT_EQ(text(u"txtStartTime"_s), u"07:20:00"_s);
            EXPECT_EQ(grid().row(), 3);
            // Four pixels are the rolling of a fingertip. It counts as a tap, and for the row
            // where the finger came down, not the one where it left.
            finger.pull(grid(), edge, edge + QPoint(0, 4));
            EXPECT_EQ(text(u"txtStartTime"_s), u"05:30:00"_s);
            EXPECT_EQ(grid().row(), 1);
        }
    }
}

TEST_F(TimeSheetTest, OpensAtTheFirstStopWithoutACause) {
    ASSERT_TRUE(sheet.ShowIt({.machine = u"IM03"_s}));
    // The heading counts as a row, so three periods make four.
    ASSERT_EQ(grid().rows(), 4);
    QStringList durations;
    for (int row = 1; row < 4; ++row)
        durations << grid().cellText(row, 6);
    // 05:30 to 07:00 is 90 minutes and 07:00 to 07:20 is 20. The last period is still open and is
    // measured up to the test's present, 12:00: 280 minutes.
    EXPECT_EQ(durations, QStringList({u"90'00''"_s, u"20'00''"_s, u"280'00''"_s}));
    EXPECT_EQ(grid().row(), 2);
    // FAI marks a stop without a cause, so the field stays empty for one to be typed instead of
    // showing the code.
    EXPECT_EQ(text(u"txtTimeUsageId"_s), QString());
    EXPECT_EQ(text(u"txtStartTime"_s) + text(u"txtEndTime"_s), u"07:00:0007:20:00"_s);

    press(u"cmdEditTU"_s);
    EXPECT_FALSE(control(u"cmdTUJust"_s).visible());
    logOn(u"TWEBER"_s);
    ASSERT_TRUE(sheet.ShowIt({.machine = u"IM03"_s}));
    EXPECT_TRUE(control(u"cmdTUJust"_s).visible()) << "the next person doesn't look for it";
}

// The shift ends while its last stops are explained.
TEST_F(TimeSheetTest, TheNextStopMayBeInTheNextShift) {
    logOn(u"TWEBER"_s);
    ASSERT_TRUE(sheet.ShowIt({.machine = u"IM03"_s}));
    const QDateTime later(QDate(2024, 5, 6), QTime(14, 10), Qt::UTC);
    // Both clocks have to be moved together, or the sheet and the code that reads the other one
    // would disagree about which shift is running.
    clockwork::freezeAt(later);
    Regional::SetNow(later);
    database().run(u"UPDATE z9tstu SET EndTime='%1' WHERE Id='P3'"_s.arg(stamp(u"1405"_s)));
    add({u"1405 FAI -"_s});
    press(u"cmdNextFAI"_s);
    // The stop at 14:05 lies behind the shift that was shown, so the sheet has to move on to the
    // one that begins at 14:00 before it can select it.
    EXPECT_EQ(sheet.StrDateTime, stamp(u"1400"_s));
    EXPECT_EQ(grid().cellText(grid().row(), 12), stamp(u"1405"_s));
    press(u"cmdNextFAI"_s);
    EXPECT_EQ(told, QStringList(texts(u"NoMoreFAIs"_s)));
}

// What the shift began with may be explained elsewhere.
TEST_F(TimeSheetTest, ChangesOfTheFirstRowAreHeardOf) {
    ASSERT_TRUE(sheet.ShowIt({.machine = u"IM03"_s}));
    database().run(u"UPDATE z9tstu SET Id_TU='SET' WHERE Id='P1'"_s);
    // The stamp is 05:30, before the shift's start at 06:00. Comparing changes only with the
    // shift's own bounds would miss this one, although its period fills the first row.
    emit plantChanges().changed(PlantChanges::TimeUsage, u"IM03"_s, stamp(u"0530"_s));
    ASSERT_TRUE(sheet.ShowIt({.machine = u"IM03"_s}));
    EXPECT_EQ(grid().cellText(1, 1), u"SET"_s);
}

// The older a stop, the more urgent: once its record is history, nobody can justify it.
TEST_F(TimeSheetTest, StopsThatWillSoonBeOutOfReachAreUrgent) {
    logOn(u"ADMIN"_s);
    program().options->RealTimeDays = 90;
    // With records kept for 90 days, the colour has to turn between day 78 and day 79, eleven days
    // before the limit.
    for (const auto &[days, colour] : {std::pair(78, modCommon::YELLOW), std::pair(79, modCommon::RED)}) {
        const QString start = VarnekUtiCommon::DateToStamp(
            Regional::SafeNow().addDays(-days).addSecs(11 * 3600)); // late that day
        database().run(u"UPDATE z9tstu SET MachDate='IM03%1' WHERE Id='P2'"_s.arg(start));
        ASSERT_TRUE(sheet.ShowIn(u"P2"_s, nullptr));
        emit control<ui::Timer>(u"tmrFlash"_s).ticked();
        EXPECT_EQ(control(u"cmdTUJust"_s).backColor(), modCommon::PresentColor(colour)) << days;
        // Two ticks a round, so that the button is in the same phase of its flashing when the next
        // round looks at it.
        emit control<ui::Timer>(u"tmrFlash"_s).ticked();
    }
}

// Its records are history, so the sheet is empty: the oldest one that is left would begin a month earlier.
TEST_F(TimeSheetTest, NothingIsInsertedBetweenOldRecords) {
    logOn(u"ADMIN"_s);
    program().options->RealTimeDays = 90;
    const QString before = periods();
    // 10 January lies 117 days before the test's present, 6 May, and so beyond the 90 days. Even
    // ADMIN is refused there.
    sheet.ShowIt({.machine = u"IM03"_s, .from = u"20240110060000"_s, .to = u"20240110140000"_s});
    press(u"cmdEditTU"_s);
    enter(u"txtTimeUsageId"_s, u"MAT"_s);
    enter(u"txtStartTime"_s, u"08:00:00"_s);
    enter(u"txtEndTime"_s, u"09:00:00"_s);
    press(u"cmdInsert"_s);
    EXPECT_EQ(told, QStringList(texts(u"NotOwnerIns"_s)));
    EXPECT_EQ(periods(), before);
}

TEST_F(TimeSheetTest, NothingIsWrittenOverWhatOthersHaveChanged) {
    sheet.ShowIt({.machine = u"IM03"_s});
    press(u"cmdEditTU"_s);
    enter(u"txtTimeUsageId"_s, u"mat"_s);
    // Somebody else gives the stop a cause between the reading and the saving. The new Modified
    // stamp is what sets the record apart from the one the sheet has read.
    database().run(u"UPDATE z9tstu SET Id_TU='MECH',Id_Mod='X',Modified='20240506115900' WHERE Id='P2'"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(told, QStringList(texts(u"ChangedElsewhere"_s)));
    EXPECT_EQ(periods(), u"0530 PRO 0700, 0700 MECH 0720, 0720 PRO -"_s);
    // The row shows what the other person has stored, while the field keeps what was typed, now in
    // capitals, so that it can be compared and saved again.
    EXPECT_EQ(grid().cellText(grid().row(), 1) + text(u"txtTimeUsageId"_s), u"MECHMAT"_s);
}

// "Insert" was pressed in place of "Modify".
TEST_F(TimeSheetTest, APeriodIsNotInsertedOverItself) {
    // With LockRec at 0 an operator may change the stop of five hours ago; with 60,
    // OperatorsAreHeldToTheirRights sees the same change refused.
    database().run(u"UPDATE z9mach SET LockRec=0 WHERE Id='IM03'"_s);
    logOn(u"TWEBER"_s);
    sheet.ShowIt({.machine = u"IM03"_s});
    press(u"cmdEditTU"_s);
    enter(u"txtTimeUsageId"_s, u"MAT"_s);
    // The typed times are those of the stop itself, so the new period takes its place. A second
    // press must neither add another one nor bring a message.
    press(u"cmdInsert"_s);
    press(u"cmdInsert"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(periods(), u"0530 PRO 0700, 0700 MAT 0720, 0720 PRO -"_s);
}

// What the machine has recorded does not make room for operators.
TEST_F(TimeSheetTest, NoTimeCountsTwice) {
    database().run(u"UPDATE z9mach SET LockRec=0 WHERE Id='IM03';UPDATE z9tstu SET Id_Author='TWEBER' WHERE "
                   "Id='P2'"_s);
    const QString before = periods();
    logOn(u"TWEBER"_s);
    sheet.ShowIt({.machine = u"IM03"_s});
    press(u"cmdEditTU"_s);
    enter(u"txtTimeUsageId"_s, u"MAT"_s);
    // The stop ends at 07:20, so ten minutes of the machine's own production would be covered. The
    // message has to list that period.
    enter(u"txtEndTime"_s, u"07:30:00"_s);
    press(u"cmdModify"_s);
    ASSERT_EQ(told.size(), 1);
    EXPECT_TRUE(told.takeFirst().contains(u"\nPRO-"_s));
    // Nor is he asked before whether his own stop may vanish.
    database().run(u"UPDATE z9tstu SET Id_TU='TOOL' WHERE Id='P2'"_s);
    // Until 06:20 the new period lies wholly inside production. Until 07:20 it covers his own stop
    // as well, yet the one message is the refusal about PRO and not a question about TOOL.
    for (const QString &end : {u"06:20:00"_s, u"07:20:00"_s}) {
        enter(u"txtTimeUsageId"_s, u"MAT"_s);
        enter(u"txtStartTime"_s, u"06:10:00"_s);
        enter(u"txtEndTime"_s, end);
        press(u"cmdInsert"_s);
        ASSERT_EQ(told.size(), 1);
        EXPECT_TRUE(told.takeFirst().contains(u"\nPRO-"_s));
    }
    // The only difference is the cause that the test itself has set: none of the three attempts
    // wrote anything.
    EXPECT_EQ(periods(), QString(before).replace(u"FAI"_s, u"TOOL"_s));
}

// What a night's stops were, and what somebody wrote about them, nobody else can tell again.
TEST_F(TimeSheetTest, ExplainedStopsVanishOnlyWhenThePersonWantsIt) {
    // A remark is tied to its period by "TSTU" and the period's Id. The quotes in it have to come
    // through to the question unchanged.
    database().run(u"UPDATE z9tstu SET Id_TU='TOOL' WHERE Id='P2';INSERT INTO z9regi (Id,Level,Link,Subject) "
                   "VALUES ('R',1,'TSTUP2','Riemen \"5\" gerissen')"_s);
    logOn(u"ADMIN"_s);
    sheet.ShowIt({.machine = u"IM03"_s});
    press(u"cmdEditTU"_s);
    const QString before = periods();
    // Starts in the production before the stop; the end decides whether the stop from 07:00 to
    // 07:20 is covered wholly or in part.
    const auto insertUntil = [&](const QString &end) {
        enter(u"txtTimeUsageId"_s, u"MAT"_s);
        enter(u"txtStartTime"_s, u"06:50:00"_s);
        enter(u"txtEndTime"_s, end);
        press(u"cmdInsert"_s);
    };
    answers = {VarnekLan::No};
    insertUntil(u"07:30:00"_s);
    ASSERT_EQ(told.size(), 1);
    // The question names both what would be lost: the cause and the remark.
    EXPECT_TRUE(told.first().contains(u"\nTOOL-"_s) && told.first().contains(u"Riemen \"5\" gerissen"_s))
        << told.first().toStdString();
    EXPECT_EQ(periods(), before);
    // A refusal throws away nothing that was typed.
    EXPECT_EQ(text(u"txtEndTime"_s), u"07:30:00"_s);
    told.clear();
    {
        // A colleague knows another cause while the question is open.
        const auto ask = VarnekLan::messageBox;
        // The hook lasts until the end of this block. It calls the handler saved in ask; calling
        // VarnekLan::messageBox instead would lead back into the hook without end.
        const ScopedValue<VarnekLan::MessageBox> hook(
            VarnekLan::messageBox, [&](const QString &text, int style) {
                // ask() fills told, so the list is empty during the first question only, and the
                // cause changes just once. The Yes was given for TOOL and must not count for MECH:
                // a second question follows, which gets the No.
                if (told.isEmpty())
                    database().run(u"UPDATE z9tstu SET Id_TU='MECH' WHERE Id='P2'"_s);
                return ask(text, style);
            });
        answers = {VarnekLan::Yes, VarnekLan::No};
        insertUntil(u"07:30:00"_s);
    }
    ASSERT_EQ(told.size(), 2);
    EXPECT_TRUE(told.last().contains(u"\nMECH-"_s)) << told.last().toStdString();
    // Undoes the colleague's change, so that the comparison with the earlier state shows whether
    // the sheet itself has written anything.
    database().run(u"UPDATE z9tstu SET Id_TU='TOOL' WHERE Id='P2'"_s);
    EXPECT_EQ(periods(), before);
    told.clear();
    insertUntil(u"07:10:00"_s); // the stop goes on behind it
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(periods(), u"0530 PRO 0650, 0650 MAT 0710, 0710 TOOL 0720, 0720 PRO -"_s);

    // Row 2 is now the MAT period that was just inserted. Extending it to 07:30 would swallow the
    // rest of the stop, so changing has to ask just as inserting does.
    hand::click(grid(), grid().cellRect(2, 1).center());
    enter(u"txtEndTime"_s, u"07:30:00"_s);
    answers = {VarnekLan::No};
    press(u"cmdModify"_s);
    EXPECT_EQ(told.size(), 1);
    // The No has been used up, and this time the question is agreed to: TOOL disappears and
    // production begins at 07:30.
    press(u"cmdModify"_s);
    EXPECT_EQ(told.size(), 2);
    EXPECT_EQ(periods(), u"0530 PRO 0650, 0650 MAT 0730, 0730 PRO -"_s);
}

TEST_F(TimeSheetTest, TypedTimesMustBePossible) {
    logOn(u"ADMIN"_s);
    sheet.ShowIt({.machine = u"IM03"_s});
    press(u"cmdEditTU"_s);
    // An empty end leaves the period open. The clock stands at 12:00:00, so the last case is one
    // second in the future, and 14:00:00 already belongs to the shift that follows.
    const struct {
        QString start, end, message;
    } cases[] = {{u"05:50:00"_s, u"06:10:00"_s, u"OutOfWindow"_s}, // before the shift
                 {u"14:00:00"_s, {}, u"OutOfWindow"_s},            // that is the next one
                 {u"07:00:00"_s, u"07:00:00"_s, u"GreaterEnd"_s},  // where the stop begins
                 {u"08:00:00"_s, u"08:00:00"_s, u"GreaterEnd"_s},
                 {u"12:00:01"_s, {}, u"FuturDateTimeNotAllowed"_s}};
    for (const auto &one : cases) {
        for (const QString &button : {u"cmdInsert"_s, u"cmdModify"_s}) {
            // Chooses the period again, so that the entries of the previous case do not carry over
            // into this one.
            emit grid().clicked();
            enter(u"txtTimeUsageId"_s, u"SET"_s);
            enter(u"txtStartTime"_s, one.start);
            enter(u"txtEndTime"_s, one.end);
            press(button);
            ASSERT_EQ(told.size(), 1) << one.message.toStdString();
            // Only the first 20 characters are compared, so it does not matter which values the
            // message goes on to name.
            EXPECT_EQ(told.takeFirst().left(20), texts(one.message).left(20));
        }
    }
    EXPECT_EQ(periods(), u"0530 PRO 0700, 0700 FAI 0720, 0720 PRO -"_s);
}

TEST_F(TimeSheetTest, ALongStopKeepsItsDays) {
    // From 3 May 23:00 to 6 May 07:00 is 56 hours, or 201600 seconds: longer than a day, so a time
    // alone does not tell the end's date.
    database().run(
        u"UPDATE z9tstu SET MachDate='IM0320240503230000',EndTime='%1',Secs=201600 WHERE Id='P1'"_s.arg(
            stamp(u"0700"_s)));
    sheet.ShowIt({.machine = u"IM03"_s});
    logOn(u"ADMIN"_s);
    sheet.ShowIt({.machine = u"IM03"_s, .from = u"20240503220000"_s, .to = u"20240504060000"_s});
    ASSERT_TRUE(sheet.ShowIn(u"P1"_s, nullptr));
    press(u"cmdEditTU"_s);
    enter(u"txtTimeUsageId"_s, u"nord"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(told, QStringList());
    // The end field shows a time without a date. Saving a new cause must not pull the end back to
    // 4 May, the first 07:00 after the start.
    EXPECT_EQ(rows(u"SELECT Id_TU,EndTime FROM z9tstu WHERE Id='P1'"_s), u"NORD\t"_s + stamp(u"0700"_s));
}

TEST_F(TimeSheetTest, TimesInAWeekBelongToTheirRecord) {
    logOn(u"ADMIN"_s);
    sheet.ShowIt({.machine = u"IM03"_s, .from = u"20240501000000"_s, .to = u"20240508000000"_s});
    press(u"cmdEditTU"_s);
    enter(u"txtTimeUsageId"_s, u"MAT"_s);
    enter(u"txtStartTime"_s, u"07:05:00"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(told, QStringList());
    // The period before is extended to 07:05, so the later start leaves no gap.
    EXPECT_EQ(periods(), u"0530 PRO 0705, 0705 MAT 0720, 0720 PRO -"_s);

    // Across midnight, and for days.
    const struct {
        // The typed time gets the date that brings it nearest to the old end, an hour and a half
        // away in all three cases. In the second, 01:00 on the same day would lie before the
        // start; in the third, 23:30 would also be possible on 3 and 4 May.
        QString start, end, typed, becomes;
    } cases[] = {{u"0505230000"_s, u"0506010000"_s, u"23:30:00"_s, u"0505233000"_s},
                 {u"0505230000"_s, u"0505233000"_s, u"01:00:00"_s, u"0506010000"_s},
                 {u"0503220000"_s, u"0506010000"_s, u"23:30:00"_s, u"0505233000"_s}};
    for (const auto &one : cases) {
        database().run(u"DELETE FROM z9tstu WHERE MachDate LIKE 'IM03%'"_s);
        // B begins where A ends and stays open, so moving the end of A always has a neighbour to
        // move with it.
        database().run(
            u"INSERT INTO z9tstu (Id,MachDate,Id_TU,EndTime,Secs) VALUES "
            "('A','IM032024%1','MAT','2024%2',1),('B','IM032024%2','PRO','',0)"_s.arg(one.start, one.end));
        hand::key(sheet, Qt::Key_F5);
        hand::key(sheet, Qt::Key_Up); // the last one
        // From B, the open period, back to A, the one whose end is typed.
        hand::key(sheet, Qt::Key_Up);
        enter(u"txtEndTime"_s, one.typed);
        press(u"cmdModify"_s);
        EXPECT_EQ(rows(u"SELECT EndTime FROM z9tstu WHERE Id='A'"_s), u"2024"_s + one.becomes);
    }
    EXPECT_EQ(told, QStringList());
}

// Nobody opens the window again because a shift has ended: what is typed behind it belongs to the present
// one.
TEST_F(TimeSheetTest, WhatIsTypedAfterTheShiftIsOfTheNextOne) {
    // The shift is decided by where the typed period begins: 13:55 to 14:05 belongs to the one
    // from 06:00, although it ends in the next. The last case passes midnight, so 06:30 has to
    // mean 7 May.
    const struct {
        const char *now, *start, *end, *from, *became;
    } cases[] = {{"0506140900", "14:02:00", "14:08:00", "0506140000", "0506140200 0506140800"},
                 {"0506140200", "13:55:00", "13:58:00", "0506060000", "0506135500 0506135800"},
                 {"0506140900", "13:55:00", "14:05:00", "0506060000", "0506135500 0506140500"},
                 {"0507070000", "06:30:00", "06:40:00", "0507060000", "0507063000 0507064000"}};
    logOn(u"ADMIN"_s);
    for (const auto &one : cases) {
        // Each case opens the sheet in the early shift and types only after the clock has moved
        // on.
        passTo(QTime(12, 0));
        sheet.ShowIt({.machine = u"IM03"_s});
        press(u"cmdEditTU"_s);
        // passTo() is given a time without a date, but the last case needs the following day.
        clockwork::freezeAt(VarnekUtiCommon::StampToDate(u"2024"_s + QLatin1StringView(one.now)));
        Regional::SetNow(clockwork::localNow());
        enter(u"txtTimeUsageId"_s, u"SET"_s);
        enter(u"txtStartTime"_s, QString::fromLatin1(one.start));
        enter(u"txtEndTime"_s, QString::fromLatin1(one.end));
        press(u"cmdInsert"_s);
        EXPECT_EQ(told, QStringList()) << one.now;
        EXPECT_EQ(sheet.StrDateTime, u"2024"_s + QLatin1StringView(one.from));
        // The last ten characters of a stamp are month, day and time; the machine's key and the
        // year fall away.
        EXPECT_EQ(rows(u"SELECT CONCAT_WS(' ',RIGHT(MachDate,10),RIGHT(EndTime,10)) FROM z9tstu WHERE "
                       "MachDate LIKE 'IM03%' AND Id_TU='SET'"_s),
                  QLatin1StringView(one.became));
        // The next case counts on a single SET period; one left over would add a second row to its
        // result.
        rows(u"DELETE FROM z9tstu WHERE MachDate LIKE 'IM03%' AND Id_TU='SET'"_s);
    }
    // Beside a period that somebody has chosen it belongs to its shift.
    passTo(QTime(12, 0));
    sheet.ShowIt({.machine = u"IM03"_s});
    hand::key(sheet, Qt::Key_Up);
    // The clock has moved past the end of the shift as before, but now a period is chosen. The
    // sheet stays with that period's shift, so 14:02 lies outside it.
    passTo(QTime(14, 9));
    enter(u"txtTimeUsageId"_s, u"SET"_s);
    enter(u"txtStartTime"_s, u"14:02:00"_s);
    press(u"cmdInsert"_s);
    EXPECT_EQ(told.value(0).left(20), texts(u"OutOfWindow"_s).left(20));
}

TEST_F(TimeSheetTest, PeriodsAreInsertedDividedAndDeleted) {
    logOn(u"ADMIN"_s);
    sheet.ShowIt({.machine = u"IM03"_s});
    press(u"cmdEditTU"_s);
    enter(u"txtTimeUsageId"_s, u"SET"_s);
    enter(u"txtStartTime"_s, u"08:00:00"_s);
    enter(u"txtEndTime"_s, u"07:30:00"_s);
    press(u"cmdInsert"_s);
    EXPECT_EQ(std::exchange(told, {}), QStringList(texts(u"GreaterEnd"_s)));
    // Only the end is typed again: after the refusal, the cause and the start are still in their
    // fields.
    enter(u"txtEndTime"_s, u"08:30:00"_s);
    press(u"cmdInsert"_s);
    EXPECT_EQ(periods(), u"0530 PRO 0700, 0700 FAI 0720, 0720 PRO 0800, 0800 SET 0830, 0830 PRO -"_s);
    // After inserting, the entries are ready for another period: no cause, and the present time as
    // the start.
    EXPECT_EQ(text(u"txtTimeUsageId"_s) + text(u"txtStartTime"_s), u"12:00:00"_s);

    // Nothing is selected, so nothing can be divided.
    press(u"cmdDivide"_s);
    EXPECT_EQ(std::exchange(told, {}), QStringList(texts(u"SelectInGrid"_s)));
    // With nothing selected, Up begins at the bottom, here with the production from 08:30.
    hand::key(sheet, Qt::Key_Up); // the last one
    // Replies to the question for the time of the cut. 07:59 lies before the period's start at
    // 08:30 and is refused; 09:00 divides it.
    willType({u"07:59:00"_s, u"09:00:00"_s});
    press(u"cmdDivide"_s);
    EXPECT_EQ(std::exchange(told, {}), QStringList(texts(u"GreaterEnd"_s))); // and is asked again
    EXPECT_TRUE(periods().endsWith(u"0830 PRO 0900, 0900 FAI -"_s)) << periods().toStdString();

    EXPECT_EQ(grid().cellText(grid().row(), 4), u"09:00:00"_s) << "that part has no cause yet";
    // The part before takes over the open end, so deleting leaves no gap: production runs from
    // 08:30 on again.
    press(u"cmdDelete"_s);
    EXPECT_EQ(told.size(), 1); // the question
    EXPECT_TRUE(told.value(0).contains(u"\nFAI-"_s)) << told.value(0).toStdString();
    EXPECT_TRUE(periods().endsWith(u"0800 SET 0830, 0830 PRO -"_s)) << periods().toStdString();
}

// The buttons mean what is seen to be chosen.
TEST_F(TimeSheetTest, KeysChoosePeriods) {
    sheet.ShowIt({.machine = u"IM03"_s});
    // The entries have to follow the keys, because the buttons work on what the entries hold.
    hand::key(grid(), Qt::Key_End);
    EXPECT_EQ(text(u"txtStartTime"_s), u"07:20:00"_s);
    hand::key(grid(), Qt::Key_Home);
    EXPECT_EQ(text(u"txtStartTime"_s), u"05:30:00"_s);
    control<ui::TextBox>(u"txtStartTime"_s).setText(u"05:40:00"_s);
    // Right moves within the same row. Loading the period again would overwrite the typed 05:40.
    hand::key(grid(), Qt::Key_Right);
    EXPECT_EQ(text(u"txtStartTime"_s), u"05:40:00"_s) << "the same one: what was typed stays";
}

TEST_F(TimeSheetTest, OperatorsAreHeldToTheirRights) {
    // LockRec counts minutes: at 12:00 it closes to operators whatever lies at 11:00 or earlier.
    database().run(u"UPDATE z9mach SET LockRec=60 WHERE Id='IM03'"_s);
    logOn(u"TWEBER"_s);
    sheet.ShowIt({.machine = u"IM03"_s, .from = u"20240501000000"_s, .to = u"20240502000000"_s});
    EXPECT_EQ(sheet.StrDateTime, stamp(u"0600"_s)); // another shift is not for operators
    press(u"cmdEditTU"_s);
    enter(u"txtTimeUsageId"_s, u"MAT"_s);
    press(u"cmdModify"_s); // five hours ago
    EXPECT_EQ(std::exchange(told, {}), QStringList(texts(u"NotOwner"_s)));
    // 11:00:00 is exactly 60 minutes ago and already too late; 11:01:00 passes, for which no
    // message is expected.
    for (const auto &[start, message] :
         {std::pair(u"11:00:00"_s, texts(u"NotOwnerIns"_s)), std::pair(u"11:01:00"_s, QString())}) {
        enter(u"txtTimeUsageId"_s, u"MAT"_s);
        enter(u"txtStartTime"_s, start);
        enter(u"txtEndTime"_s, {});
        press(u"cmdInsert"_s);
        EXPECT_EQ(std::exchange(told, {}).join(u'|'), message) << start.toStdString();
    }
    EXPECT_EQ(periods(), u"0530 PRO 0700, 0700 FAI 0720, 0720 PRO 1101, 1101 MAT -"_s);

    // Nor does a period that is still open to them reach back there.
    hand::key(sheet, Qt::Key_Up);
    // The period itself, from 11:01, may still be changed, but its new start would take time from
    // production that is closed to operators.
    enter(u"txtStartTime"_s, u"10:59:00"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(told, QStringList(texts(u"NotOwnerIns"_s)));
    EXPECT_TRUE(periods().endsWith(u"1101 MAT -"_s));
}

TEST_F(TimeSheetTest, OperatorsEnterForgottenProductionForAsLongAsTheMachineAllows) {
    // The open period must not be production already, or there would be nothing to enter.
    database().run(u"UPDATE z9tstu SET Id_TU='MAT' WHERE Id='P3'"_s);
    logOn(u"TWEBER"_s);
    sheet.ShowIt({.machine = u"IM03"_s});
    press(u"cmdEditTU"_s);
    // 10:59 is 61 minutes ago and refused, 11:01 is 59 minutes ago and accepted. The one message
    // expected below therefore belongs to the first.
    for (const QString &start : {u"10:59:00"_s, u"11:01:00"_s}) {
        enter(u"txtTimeUsageId"_s, u"PRO"_s);
        enter(u"txtStartTime"_s, start);
        enter(u"txtEndTime"_s, {});
        press(u"cmdInsert"_s);
    }
    EXPECT_EQ(told, QStringList(VarnekLan::GetMessageText(u"ProductionTimeTooOld"_s, u"1:00:00"_s,
                                                          VarnekLan::TranslateText(u"Processes"_s),
                                                          VarnekLan::TranslateText(u"lblPrShort"_s))));
    EXPECT_EQ(periods(), u"0530 PRO 0700, 0700 FAI 0720, 0720 MAT 1101, 1101 PRO -"_s);
}

TEST_F(TimeSheetTest, AnOldShiftShowsWhatNobodyCanChange) {
    logOn(u"ADMIN"_s);
    // A begins a minute before the shift, at 05:59, and lasts 3660 seconds into it. It has to be
    // listed as what held at 06:00, which with B and the heading makes three rows.
    database().run(u"INSERT INTO z9tstu_h (Id,MachDate,Id_TU,EndTime,Secs) VALUES "
                   "('A','IM0320240110055900','PRO','20240110070000',3660),"
                   "('B','IM0320240110070000','FAI','20240110071000',600)"_s);
    ASSERT_TRUE(sheet.ShowIt({.machine = u"IM03"_s, .from = u"20240110060000"_s, .to = u"20240110140000"_s}));
    ASSERT_EQ(grid().rows(), 3) << "with what held when it began";
    hand::click(grid(), grid().cellRect(2, 2).center());
    // Justifying and deleting are refused even to ADMIN, since these records exist in the history
    // table only.
    for (const QString &button : {u"cmdTUJust"_s, u"cmdDelete"_s}) {
        press(u"cmdEditTU"_s);
        press(button);
        EXPECT_EQ(std::exchange(told, {}), QStringList(texts(u"RecordArchived"_s))) << button.toStdString();
    }
}

// Another terminal has ended the state before the start that somebody types for it.
TEST_F(TimeSheetTest, NoPeriodEndsBeforeItBegins) {
    ASSERT_TRUE(sheet.ShowIt({.machine = u"IM03"_s}));
    press(u"cmdEditTU"_s);
    // The last row is the open production from 07:20.
    hand::click(grid(), grid().cellRect(grid().rows() - 1, 1).center());
    // 07:20 to 11:00 is 13200 seconds. The sheet still believes the period to be open, so the
    // typed 11:30 looks possible there but lies behind the new end.
    database().run(u"UPDATE z9tstu SET EndTime='%1',Secs=13200 WHERE Id='P3'"_s.arg(stamp(u"1100"_s)));
    add({u"1100 MAT -"_s});
    const QString before = periods();
    enter(u"txtStartTime"_s, u"11:30:00"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(told, QStringList(texts(u"ChangedElsewhere"_s)));
    EXPECT_EQ(periods(), before);
}

// Whoever enters a time finds the present one, and not that of the opening.
TEST_F(TimeSheetTest, TheStartFollowsTheClockUntilSomebodyTypes) {
    database().run(u"UPDATE z9tstu SET Id_TU='MAT' WHERE Id='P2'"_s); // no stop without a cause is selected
    sheet.ShowIt({.machine = u"IM03"_s});
    press(u"cmdEditTU"_s);
    // No period is selected, so the start offers the present time.
    EXPECT_EQ(text(u"txtStartTime"_s), u"12:00:00"_s);
    passTo(QTime(12, 5));
    // Lets events run until the sheet's own timer has moved the time on; no tick is sent by hand
    // here.
    hand::waitUntil([&] { return text(u"txtStartTime"_s) == u"12:05:00"; });
    enter(u"txtTimeUsageId"_s, u"SET"_s);
    press(u"cmdInsert"_s);
    EXPECT_TRUE(periods().endsWith(u"0720 PRO 1205, 1205 SET -"_s)) << periods().toStdString();

    // Sends the tick itself: where the field is expected to stay as it is, there would be no
    // change to wait for.
    const auto after = [&](const QTime &time) {
        passTo(time);
        emit sheet.findChild<ui::Timer *>(u"tmrClock"_s)->ticked();
        return text(u"txtStartTime"_s);
    };
    hand::key(sheet, Qt::Key_Up); // the period that has just begun
    // A chosen period shows its own start, which the clock must not overwrite.
    EXPECT_EQ(after(QTime(12, 6)), u"12:05:00"_s);
    enter(u"txtStartTime"_s, u"12:01:00"_s);
    // Nor does the clock replace what somebody has typed.
    EXPECT_EQ(after(QTime(12, 7)), u"12:01:00"_s);
}

// A wrong time is corrected where it stands: the next stop without a cause doesn't take the entries' place.
TEST_F(TimeSheetTest, WhoTypesAWrongTimeStaysWithHisPeriod) {
    logOn(u"ADMIN"_s);
    sheet.ShowIt({.machine = u"IM03"_s});
    press(u"cmdEditTU"_s);
    // Row 3 is production from 07:20; the sheet had opened at the stop in row 2.
    hand::click(grid(), grid().cellRect(3, 1).center());
    enter(u"txtStartTime"_s, u"05:00:00"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(std::exchange(told, {}).size(), 1);
    // Had the entries jumped to the stop without a cause, this start would shorten the stop from
    // the front. The result shows that the production in row 3 was moved forward instead, and the
    // stop ends at 07:10.
    enter(u"txtStartTime"_s, u"07:10:00"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(periods(), u"0530 PRO 0700, 0700 FAI 0710, 0710 PRO -"_s);
}

// A new state that came to nothing is none of the chosen period's.
TEST_F(TimeSheetTest, TheEntriesOpenWithTheChosenPeriod) {
    sheet.ShowIt({.machine = u"IM03"_s});
    hand::click(grid(), grid().cellRect(3, 1).center());
    const QString before = periods();
    // Makes the database refuse each new period: SQLSTATE 45000 is the general code for an error
    // that a trigger raises itself. It is dropped again before the sheet saves anything further.
    database().run(u"CREATE TRIGGER refuse BEFORE INSERT ON z9tstu FOR EACH ROW SIGNAL SQLSTATE '45000'"_s);
    press(u"cmdTUNew"_s);
    chooseState(u"TIDL"_s, u"CLEA"_s);
    database().run(u"DROP TRIGGER refuse"_s);
    EXPECT_EQ(told.size(), 1);
    press(u"cmdEditTU"_s);
    // The entries must hold the period from row 3 and nothing of the CLEA that failed.
    EXPECT_EQ(text(u"txtTimeUsageId"_s) + text(u"txtStartTime"_s), u"PRO07:20:00"_s);
    // Saving untouched entries changes nothing; a leftover of the failed state would show up here.
    press(u"cmdModify"_s);
    EXPECT_EQ(periods(), before);
}

TEST_F(TimeSheetTest, WhatIsTypedStaysWhileOthersChangeTheRest) {
    logOn(u"ADMIN"_s);
    sheet.ShowIt({.machine = u"IM03"_s});
    press(u"cmdEditTU"_s);
    hand::click(grid(), grid().cellRect(3, 1).center());
    enter(u"txtStartTime"_s, u"07:10:00"_s);
    // The other terminal ends the period at 11:40, 15600 seconds after its start, while only the
    // start has been typed here.
    database().run(u"UPDATE z9tstu SET EndTime='%1',Secs=15600 WHERE Id='P3'"_s.arg(stamp(u"1140"_s)));
    add({u"1140 SET -"_s});
    hand::key(sheet, Qt::Key_F5);
    // Refreshing keeps the field that was typed and takes the other one from the database. Keeping
    // the old empty end would later undo the colleague's change.
    EXPECT_EQ(text(u"txtStartTime"_s) + text(u"txtEndTime"_s), u"07:10:0011:40:00"_s);
    press(u"cmdModify"_s);
    // No message this time, since F5 has read the changed record before it is saved.
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(periods(), u"0530 PRO 0700, 0700 FAI 0710, 0710 PRO 1140, 1140 SET -"_s);

    // What is gone is no longer there to be inserted anew.
    hand::click(grid(), grid().cellRect(2, 1).center());
    enter(u"txtTimeUsageId"_s, u"MAT"_s);
    database().run(u"DELETE FROM z9tstu WHERE Id='P2'"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(told, QStringList(texts(u"ChangedElsewhere"_s)));
    // The entries are emptied together with the message, so that another press cannot bring the
    // deleted stop back.
    EXPECT_EQ(text(u"txtTimeUsageId"_s) + text(u"txtEndTime"_s), QString());
}

// Somebody wanted to hear of the next one.
TEST_F(TimeSheetTest, TheMessageAboutAStopLeadsThere) {
    frmTimeSheet::plugIn();
    // 07:10 lies in the middle of the stop from 07:00 to 07:20, so the sheet has to find the
    // period that contains the time, not one that begins at it.
    database().run(
        u"INSERT INTO z9subs (Id,Id_Pers,Id_Mach,Occurred) VALUES ('S','SHORVAT','IM03','%1')"_s.arg(
            stamp(u"0710"_s)));
    // The link is "*Subs" followed by the Id of the subscription, here "S".
    ASSERT_TRUE(modMain::OpenLink(u"*SubsS"_s, nullptr));
    const auto &opened = the<frmTimeSheet>();
    EXPECT_TRUE(opened.visible());
    EXPECT_EQ(hand::control<ui::TextBox>(opened, u"txtStartTime"_s).text(), u"07:00:00"_s);
    // An Id that no subscription has is answered with false and a message.
    EXPECT_FALSE(modMain::OpenLink(u"*SubsGone"_s, nullptr));
    EXPECT_EQ(told, QStringList(texts(u"LINKNOTFOUND"_s)));
}
