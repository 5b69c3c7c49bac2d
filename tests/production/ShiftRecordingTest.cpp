// Quantities belong to the shift that is shown, and the window goes on with the next one.
#include "production/frmTSSelect.h"
#include "tests/production/RecordingTest.h"

// Forgotten pieces of yesterday: the time is asked for, and stays in that shift.
TEST_F(RecordingTest, APastShiftTakesQuantities) {
    const QString end = window.StrDateTime;
    ASSERT_TRUE(window.ShowIt(
        {.machine = u"PK01"_s, .from = VarnekUtiCommon::StampAfter(end, -8 * 3600), .to = end}));
    EXPECT_FALSE(control(u"cmdProdChange"_s).enabled()) << "the machine changes now, not then";
    willType({u""_s, u"5"_s});
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(asked.size(), 2);
    EXPECT_EQ(rows(u"SELECT MachDate,QT FROM z9tspr WHERE Id_Author='SHORVAT'"_s),
              u"PK01"_s + VarnekUtiCommon::StampAfter(end, -1) + u"\t5"_s);
}

// The way to another machine and shift, and back to the window that asked.
TEST_F(RecordingTest, ShowsTheMachineAndShiftThatWereChosen) {
    ui::Form from(u"frmFrom"_s);
    from.showModeless();
    EXPECT_FALSE(window.ShowIt({.returnTo = &from}));
    auto &choice = the<frmTSSelect>();
    ASSERT_TRUE(choice.visible() && !from.visible());
    hand::control<ui::ComboBox>(choice, u"cmbMachine"_s).setListIndex(0);
    auto &accept = hand::control<TarskButton>(choice, u"cmdClose"_s);
    EXPECT_FALSE(accept.enabled());
    const auto showLocate =
        std::exchange(screens().showLocate, [](const ShowRequest &request, const QString &) {
            EXPECT_LT(request.from, request.to) << "all machines, and no time";
        });
    emit hand::control(choice, u"cmdLocate"_s).clicked();
    screens().showLocate = showLocate;
    choice.showModeless();
    VarnekUti::SelectCodeItem(u"AS02"_s, &hand::control<ui::ComboBox>(choice, u"cmbMachine"_s), false);
    const QDate yesterday = Regional::SafeNow().date().addDays(-1);
    hand::control<ui::TextBox>(choice, u"txtDate"_s).setText(yesterday.toString(u"dd/MM/yyyy"_s));
    auto &time = hand::control<ui::TextBox>(choice, u"txtStartTime"_s);
    for (const auto &[typed, isTime] : {std::pair(u"9900"_s, false), std::pair(u"1000"_s, true)}) {
        hand::click(time);
        hand::type(time, typed);
        EXPECT_EQ(accept.enabled(), isTime) << time.text().toStdString();
    }
    window.StrId_Process.clear();
    logOn(u"SHORVAT"_s, 1 << Pers::RecordsProduction);
    emit accept.clicked();
    EXPECT_TRUE(choice.visible() && accept.enabled()) << "a window without a machine is of no use";
    logOn(u"SHORVAT"_s);
    emit accept.clicked();
    EXPECT_TRUE(window.visible() && !choice.visible());
    EXPECT_EQ(window.StrId_Process + window.StrDateTime,
              u"AS02"_s + yesterday.toString(u"yyyyMMdd"_s) + u"060000"_s);
    press(u"cmdClose"_s);
    EXPECT_TRUE(from.visible() && !window.visible());
}

// Nobody opens the window again because a shift has ended.
TEST_F(RecordingTest, TheNextShiftGoesOn) {
    const QString limit = window.StrDateTimeLimit;
    clockwork::freezeAt(VarnekUtiCommon::StampToDate(limit).addSecs(300));
    willType({u"5"_s});
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(window.StrDateTime, limit);
    EXPECT_EQ(cells(lastRow(), {3, 12}), u"5 SHORVAT"_s);

    // What stands in the entries goes along, also with a time that somebody has typed.
    press(u"cmdEditProd"_s);
    const QString next = window.StrDateTimeLimit;
    enter(u"txtQ"_s, u"6"_s, 0);
    clockwork::freezeAt(VarnekUtiCommon::StampToDate(next).addSecs(300));
    const QString time = VarnekUtiCommon::StampToTimeText(VarnekUtiCommon::StampAfter(next, 120));
    enter(u"txtTime"_s, time);
    press(u"cmdInsert"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(window.StrDateTime, next);
    EXPECT_EQ(cells(lastRow(), {3, 17}), u"6 "_s + VarnekUtiCommon::StampAfter(next, 120));

    // Also days later, when the time is one of the shift that was shown; with the order of that time.
    const QDateTime later = VarnekUtiCommon::StampToDate(next).addDays(2).addSecs(3600);
    const QString stamp = VarnekUtiCommon::DateToStamp(later.addSecs(-1800));
    rows(u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,PN) VALUES ('X1','PK01%1','BOX150','X-1'),"
         "('X2','PK01%2','BOX100','X-2')"_s.arg(VarnekUtiCommon::StampAfter(stamp, -60),
                                                VarnekUtiCommon::StampAfter(stamp, 60)));
    clockwork::freezeAt(later);
    enter(u"txtTime"_s, VarnekUtiCommon::StampToTimeText(stamp));
    enter(u"txtQ"_s, u"7"_s, 0);
    press(u"cmdInsert"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(rows(u"SELECT MachDate,Id_Prod,PN FROM z9tspr WHERE QT=7 AND Id_Author='SHORVAT'"_s),
              u"PK01%1\tBOX150\tX-1"_s.arg(stamp));
}
