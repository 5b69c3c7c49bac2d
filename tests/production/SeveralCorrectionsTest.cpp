// Several records are selected, and corrected or deleted at once.
#include "tests/production/RecordingTest.h"

// Selects several rows of the grid and checks that one press of cmdModify or cmdDelete treats them
// all. The usual course is to record quantities, open the entries with cmdEditProd, tick
// chkMultiselect, add rows with the Up key or with clicks, type what shall change and press the
// button. A field that was typed goes to all selected records, while one left alone keeps the
// value that each record has. Results are read from the tables, and where pieces change their
// order, the totals of the orders must follow.
TEST_F(RecordingTest, SeveralRecordsGetAnotherOrder) {
    const QString other = rows(
        u"SELECT OrderId FROM z9sche WHERE MachDate LIKE 'PK01%' AND Started<>'' AND OrderId<>'%1' ORDER BY Started DESC LIMIT 1"_s
            .arg(orderId));
    recordGood({u"5"_s, u"6"_s});
    // Both totals are taken after recording, so this one already holds the 11 pieces. Moving them
    // must take 11 from this order and give 11 to the other.
    const double before = made(orderId);
    const double beforeOther = made(other);
    press(u"cmdEditProd"_s);
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
    hand::key(window, Qt::Key_Up);
    // Two texts are joined here, a mark "1" from each selected row; that it looks like the sum of
    // 5 and 6 is chance.
    EXPECT_EQ(cells(lastRow(), {22}) + cells(lastRow() - 1, {22}), u"11"_s);
    EXPECT_FALSE(control<ui::TextBox>(u"txtTime"_s).enabled());
    enter(u"txtPN"_s, other);
    press(u"cmdModify"_s);
    EXPECT_EQ(told.size(), 2) << told.join(u'|').toStdString(); // the order had ended by then
    EXPECT_EQ(made(orderId), before - 11);
    EXPECT_EQ(made(other), beforeOther + 11);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9tspr WHERE Id_Author='SHORVAT' AND PN='%1'"_s.arg(other)),
              u"2"_s);
    told.clear();
    press(u"cmdClose"_s);
    // Closing has nothing left to ask about, since the typed order was stored and no longer counts
    // as a change.
    EXPECT_EQ(told, QStringList()) << "it is saved";
}

TEST_F(RecordingTest, SeveralRecordsOfAnotherProductCountWithItsFactor) {
    // This total is taken before recording, unlike in the test above, so the order must gain the
    // whole new amount and not the difference.
    const double before = made(orderId);
    recordGood({u"5"_s, u"6"_s});
    // With the factor 10 the 5 and 6 pieces count as 50 and 60 of HOUS100, together 110.
    rows(u"INSERT INTO z9mapr (Id,Equiv) VALUES ('PK01-HOUS100',10)"_s);
    press(u"cmdEditProd"_s);
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
    hand::key(window, Qt::Key_Up);
    enter(u"txtProductId"_s, u"HOUS100"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(rows(u"SELECT SUM(QT) FROM z9tspr WHERE Id_Author='SHORVAT' AND Id_Prod='HOUS100'"_s), u"110"_s)
        << told.join(u'|').toStdString();
    EXPECT_EQ(made(orderId), before + 110);
}

// What is typed for several records is theirs; everything else each one has for itself.
TEST_F(RecordingTest, SeveralRecordsKeepTheirLots) {
    // HOUS100 gets a second field besides its lot. It must exist before the window shows the
    // machine that makes this product.
    rows(u"INSERT INTO z9prof (Id,Id2,`Order`,Var,`Desc`,FType,Mandat,MaxLength) VALUES "
         "('NOTE','HOUS100',0,'NOTE','Note',4,2,100)"_s);
    ASSERT_TRUE(window.ShowIt({.machine = u"IM01"_s}));
    for (const QString &lot : {u"LOT-1"_s, u"LOT-2"_s}) {
        // The first answer is the quantity, the second the lot.
        willType({u"5"_s, lot});
        press(u"cmdIns1Prod"_s);
    }
    // Lots and notes come as one sorted text, so the order of the rows does not matter. Case does
    // not count in the sorting: "dry" stands before the lots and "wet" behind them.
    const auto stored = [] {
        return rows(
            u"SELECT GROUP_CONCAT(v.Val ORDER BY v.Val) FROM z9prfi v JOIN z9tspr r ON r.Id=v.Id2 WHERE "
            "r.Id_Author='SHORVAT' AND v.Id_Field IN ('HOUS100-LOT','NOTE') AND v.Val<>''"_s);
    };
    press(u"cmdEditProd"_s);
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
    hand::key(window, Qt::Key_Up);
    enter(u"txtPN"_s, u"A-77"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(told.size(), 1) << told.join(u'|').toStdString(); // nobody has touched the fields
    EXPECT_EQ(stored(), u"LOT-1,LOT-2"_s);

    // The box is not cleared in between, so the two clicks again make a selection of two.
    hand::click(grid(), grid().cellRect(lastRow(), 1).center());
    hand::click(grid(), grid().cellRect(lastRow() - 1, 1).center());
    // txtF serves one field at a time. It must stand at the note here, or "dry" would replace both
    // lots.
    ASSERT_TRUE(control<ui::Label>(u"lblFDesc"_s).caption().startsWith(u"Note"_s));
    enter(u"txtF"_s, u"dry"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(stored(), u"dry,dry,LOT-1,LOT-2"_s) << told.join(u'|').toStdString();

    // One of the two records moves to order B behind the window's back, found by its lot, so that
    // the selected records now differ in their order.
    rows(u"UPDATE z9tspr r JOIN z9prfi v ON v.Id2=r.Id SET r.PN='B' WHERE v.Val='LOT-1'"_s);
    const auto orders = [] {
        return rows(u"SELECT GROUP_CONCAT(PN ORDER BY PN) FROM z9tspr WHERE Id_Author='SHORVAT'"_s);
    };
    const auto select = [&](int row) { hand::click(grid(), grid().cellRect(row, 1).center()); };
    ASSERT_TRUE(window.ShowIt({.machine = u"IM01"_s, .refresh = true}));
    press(u"cmdEditProd"_s);
    select(lastRow());
    select(lastRow() - 1);
    enter(u"txtF"_s, u"wet"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(stored(), u"LOT-1,LOT-2,wet,wet"_s) << told.join(u'|').toStdString();
    // Only the note was typed, so each record keeps its own order, whichever of them txtPN shows.
    EXPECT_EQ(orders(), u"A-77,B"_s);
    select(lastRow());
    // The order is typed while one row is selected. Adding the second row must not drop it, so
    // both records end up in C.
    enter(u"txtPN"_s, u"C"_s); // also before the others are selected
    select(lastRow() - 1);
    enter(u"txtF"_s, u"hot"_s);
    answers = {VarnekLan::Yes};
    press(u"cmdModify"_s);
    EXPECT_EQ(orders(), u"C,C"_s) << told.join(u'|').toStdString();
}

// Whichever was selected first: one may have it already, and scrap has none.
TEST_F(RecordingTest, SeveralRecordsGetTheLotThatIsTyped) {
    ASSERT_TRUE(window.ShowIt({.machine = u"IM01"_s}));
    // The records differ: one has PA-110, two have PA-109, and the scrap that follows has no lot
    // at all.
    for (const QString &lot : {u"PA-110"_s, u"PA-109"_s, u"PA-109"_s}) {
        willType({u"5"_s, lot});
        press(u"cmdIns1Prod"_s);
    }
    willType({u"1"_s});
    press(u"cmdIns1Scra"_s);
    choose(u"Nepodarky"_s);
    const auto lots = [] {
        return rows(u"SELECT GROUP_CONCAT(v.Val) FROM z9prfi v JOIN z9tspr r ON r.Id=v.Id2 WHERE "
                    "r.Id_Author='SHORVAT' AND v.Id_Field='HOUS100-LOT'"_s);
    };
    press(u"cmdEditProd"_s);
    window.showModeless();
    // The first round begins with the record that already has PA-110, the second with the scrap.
    for (const int first : {lastRow() - 3, lastRow()}) {
        // Without the tick a click selects one row alone, which ends the selection of the round
        // before.
        control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckClear);
        hand::click(grid(), grid().cellRect(first, 1).center());
        control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
        for (int row = lastRow() - 3; row <= lastRow(); ++row) {
            // Another click on the first row would take it out of the selection again.
            if (row != first)
                hand::click(grid(), grid().cellRect(row, 1).center());
        }
        // The lots differ, so the entry stays empty instead of showing that of the first record.
        EXPECT_EQ(control<ui::TextBox>(u"txtF"_s).text(), QString());
        enter(u"txtF"_s, u"PA-110"_s);
        press(u"cmdModify"_s);
        // Three values for four records: the scrap must not get a lot by this.
        EXPECT_EQ(lots(), u"PA-110,PA-110,PA-110"_s) << told.join(u'|').toStdString();
        // All lots go back to PA-109, so the second round cannot pass with what the first has
        // written.
        rows(
            u"UPDATE z9prfi v JOIN z9tspr r ON r.Id=v.Id2 SET v.Val='PA-109' WHERE r.Id_Author='SHORVAT' AND "
            "v.Id_Field='HOUS100-LOT'"_s);
    }
}

// The record just made is selected by itself; whoever takes it out again still finds its order in the
// entries.
TEST_F(RecordingTest, SeveralRecordsAreAskedAboutTheOrderThatTheyHave) {
    beginOther(u"B-20"_s, u"BOX150"_s);
    recordGood({u"2"_s, u"3"_s, u"4"_s});
    // The records of 2 and 3 pieces go to the other order; the one of 4 pieces stays where it is.
    rows(u"UPDATE z9tspr SET Id_Prod='BOX150',PN='B-20' WHERE Id_Author='SHORVAT' AND QT<4"_s);
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .refresh = true}));
    press(u"cmdEditProd"_s);
    window.showModeless();
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
    // The last row is clicked first and once more at the end. The entries must then show B-20, the
    // order of the other two, and not that of the last row.
    for (const int row : {lastRow(), lastRow() - 1, lastRow() - 2, lastRow()})
        hand::click(grid(), grid().cellRect(row, 1).center());
    EXPECT_EQ(control<ui::TextBox>(u"txtPN"_s).text(), u"B-20"_s);
    enter(u"txtProductId"_s, u"BOX100"_s);
    // setText does not move the focus, so the signal that a person causes by leaving the entry is
    // sent by hand.
    emit control<ui::TextBox>(u"txtProductId"_s).lostFocus();
    told.clear();
    // The first question gets Yes and the second, which must name B-20, gets No; so both records
    // stay with BOX150.
    answers = {VarnekLan::Yes, VarnekLan::No};
    press(u"cmdModify"_s);
    EXPECT_TRUE(told.value(1).contains(u"B-20"_s)) << told.join(u'|').toStdString();
    EXPECT_EQ(ownRecords().count(u"BOX150"_s), 2);
}

// The machine may only make what is ordered, and the order was at work then.
TEST_F(RecordingTest, SeveralBadRecordsStayBadInAnotherOrder) {
    for (const QString &quantity : {u"2"_s, u"3"_s}) {
        willType({quantity});
        press(u"cmdIns1Scra"_s);
        choose(u"Nepodarky"_s);
    }
    // The scrap loses its order, and the machine is then limited to its schedule, so the
    // correction has to pass that check.
    rows(u"UPDATE z9mach SET LimProdToSche=1; UPDATE z9tspr SET PN='' WHERE Id_Author='SHORVAT'"_s);
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .refresh = true}));
    press(u"cmdEditProd"_s);
    hand::click(grid(), grid().cellRect(lastRow(), 1).center());
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
    hand::key(window, Qt::Key_Up);
    enter(u"txtPN"_s, orderId);
    press(u"cmdModify"_s);
    // Order and product of each record are joined into one word. The product must still be SCRAP
    // and not have become what the order makes.
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(PN,Id_Prod) FROM z9tspr WHERE Id_Author='SHORVAT'"_s),
              orderId + u"SCRAP,"_s + orderId + u"SCRAP"_s)
        << told.join(u'|').toStdString();
}

// Each record is looked at with its own order, not with the one in the entries.
TEST_F(RecordingTest, RecordsOfSeveralOrdersAreDeletedTogether) {
    willType({u"5"_s});
    press(u"cmdIns1Prod"_s);
    const QStringList other =
        rows(u"SELECT Started,OrderId,Id_Prod FROM z9sche WHERE MachDate LIKE 'PK01%' AND Started<>'' AND "
             "OrderId<>'%1' ORDER BY Started DESC LIMIT 1"_s.arg(orderId))
            .split(u'\t');
    // The three parts are used by index below, so a missing order has to end the test here.
    ASSERT_EQ(other.size(), 3);
    // X1 lies one minute after the start of the other order, at a time when that order was at
    // work.
    rows(u"UPDATE z9mach SET LimProdToSche=1,LockRec=0; INSERT INTO z9tspr "
         u"(Id,MachDate,PN,Id_Prod,QT,Id_Author) "
         "VALUES ('X1','PK01%1','%2','%3',7,'SHORVAT')"_s.arg(VarnekUtiCommon::StampAfter(other[0], 60),
                                                              other[1], other[2]));
    logOn(u"SHORVAT"_s, supervisor);
    window.StrId_Process.clear();
    // The span reaches from the start of the other order to the end of the present shift, so that
    // both records are in one list.
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .from = other[0], .to = window.StrDateTimeLimit}));
    press(u"cmdEditProd"_s);
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
    for (int row = 1; row <= lastRow(); ++row) {
        // Column 12 names the author; records of other people stay out of the selection.
        if (cells(row, {12}) != u"SHORVAT"_s)
            continue;
        // The click goes to a place on the screen, so the row has to be scrolled into view first.
        grid().ensureRowVisible(row);
        hand::click(grid(), grid().cellRect(row, 1).center());
    }
    press(u"cmdDelete"_s);
    EXPECT_EQ(told.size(), 1) << told.join(u'|').toStdString(); // the question
    EXPECT_EQ(ownRecords(), u""_s);
}
