// Quantities are recorded, and all sums follow.
#include "tests/production/RecordingTest.h"
#include "comm/VarnekDev.h"
#include "core/system/OptionState.h"
#include "data/VarnekDev_messages.h"
#include "production/onePiece.h"
#include "tests/support/HttpServer.h"

// willType queues what the keypad will be given, press runs the button's whole path, and
// afterwards asked holds the prompts and told the messages. Each is compared with the stored
// record, the order's total and the list, so a quantity that was booked twice or only half way
// shows up here.
TEST_F(RecordingTest, FivePiecesCountOnce) {
    const double before = made(orderId);
    const int rowsBefore = grid().rows();
    willType({u"5"_s});
    press(u"cmdIns1Prod"_s);
    ASSERT_EQ(asked.size(), 1);
    EXPECT_TRUE(asked[0].endsWith(u"Pieces (pcs):"_s));
    for (const QString &subject : {u"Packing line 1"_s, orderId, u"BOX100"_s})
        EXPECT_TRUE(asked[0].contains(subject)) << asked[0].toStdString();
    EXPECT_EQ(told, QStringList());
    // Own records read as order, product, quantity as typed and quantity as counted. The last two
    // are equal here because no factor applies; where one does, 5 typed can count as 120.
    EXPECT_EQ(ownRecords(), orderId + u"\tBOX100\t5\t5"_s);
    EXPECT_EQ(made(orderId), before + 5);
    EXPECT_EQ(grid().rows(), rowsBefore + 1);
    EXPECT_EQ(cells(lastRow(), {2, 3, 4, 22}), orderId + u" 5 BOX100 1"_s);
    EXPECT_TRUE(window.EntryWasEntered());

    // Who leaves the keypad records nothing.
    willType({});
    // An empty queue means that the keypad is left. That differs from a queued empty string, which
    // is OK to the value that is proposed.
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(grid().rows(), rowsBefore + 1);
    EXPECT_TRUE(window.EntryWasCancelled());

    // An operator is quicker than the plan.
    logOn(u"DCLARK"_s);
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s}));
    willType({u"3"_s});
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(told, QStringList());
    // The order's total does not depend on who records: 5 from the first user and 3 from the
    // second make 8.
    EXPECT_EQ(made(orderId), before + 8);
}

// A code scanned into the keypad, and more taken off than there is.
TEST_F(RecordingTest, UnlikelyQuantitiesAreAskedAbout) {
    const double before = made(orderId);
    for (const auto &[typed, key] : {std::pair(u"4006381333931"_s, u"ProdMoreThanPossible"_s),
                                     {u"-99999"_s, u"ProdLessThanNothing"_s}}) {
        // Good pieces and scrap go through the same check, so both unlikely quantities are tried
        // with both buttons.
        for (const bool isScrap : {false, true}) {
            told.clear();
            // The No must be queued again in each round, as must the quantity, since both are used
            // up. With No nothing may be stored, or the next round's check for own records would
            // fail.
            answers = {VarnekLan::No};
            willType({typed});
            press(isScrap ? u"cmdIns1Scra"_s : u"cmdIns1Prod"_s);
            if (isScrap)
                choose(u"Nepodarky"_s);
            ASSERT_EQ(told.size(), 1) << typed.toStdString();
            // The text is fetched without its arguments, so only the first four characters can be
            // compared with the message that was really shown.
            EXPECT_EQ(told[0].left(4), VarnekLan::GetMessageText(key).left(4));
            EXPECT_EQ(ownRecords(), u""_s);
        }
    }
    told.clear();
    willType({u"5"_s});
    press(u"cmdIns1Prod"_s);
    willType({u"-3"_s}); // a correction
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(told, QStringList());
    // A negative quantity is accepted without a question as long as enough is there to take off: 5
    // and then -3 leave 2.
    EXPECT_EQ(made(orderId), before + 2);
}

// Some put a point between the thousands, others weigh.
TEST_F(RecordingTest, AFractionIsAskedAboutWhereOnlyWholePiecesWereMade) {
    // The point is read as a decimal point, so 1.200 means 1.2 and not twelve hundred. As the
    // machine has only whole pieces so far, the window asks first, and No stores nothing.
    answers = {VarnekLan::No};
    willType({u"1.200"_s});
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(told.size(), 1);
    EXPECT_EQ(ownRecords(), u""_s);
    told.clear();
    // Now the machine's earlier records have fractions, which is proof enough that it does not
    // count whole pieces only. The same entry passes without a question.
    rows(u"UPDATE z9tspr SET QT=QT+0.25 WHERE MachDate LIKE 'PK01%'"_s);
    willType({u"1.200"_s});
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(ownRecords(), orderId + u"\tBOX100\t1.2\t1.2"_s);
    // With all quantities at 0 there is nothing left to judge by. A zero must not pass for a whole
    // number of pieces, or the first entry of an order would be questioned.
    rows(u"UPDATE z9tspr SET QT=0 WHERE MachDate LIKE 'PK01%'"_s);
    willType({u"1.300"_s});
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(told, QStringList()) << "what began the order is no quantity";
}

// The finger has hit a key too many. Lots that are typed one after the other share the time.
TEST_F(RecordingTest, MoreThanTheMachineCanHaveMadeIsAskedAbout) {
    const auto ago = [](int minutes) {
        return VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), -60 * minutes);
    };
    // MachDate is the machine's id followed by the time stamp, so LIKE 'PK01%' meets all records
    // of the machine. A piece takes 22 seconds and the last record is 12 minutes old: 720 / 22
    // gives about 33 pieces, the number that the message must name.
    rows(
        u"DELETE FROM z9tspr WHERE MachDate LIKE 'PK01%'; UPDATE z9sche SET CycleT=22,CycleQ=1,QT=0,"
        "Target=9999 WHERE OrderId='%3'; INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QT) VALUES "
        "('X1','PK01%1','%3','BOX100',120),('X2','PK01%2','%3','BOX100',8)"_s.arg(ago(60), ago(12), orderId));
    window.StrId_Process.clear();
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s}));
    answers = {VarnekLan::No};
    // Only 1200 is far enough above 33 to be asked about, and it is refused. 120 passes, and so
    // does 60 right after it, although no time has gone by since the record before.
    for (const QString &typed : {u"1200"_s, u"120"_s, u"60"_s}) {
        willType({typed});
        press(u"cmdIns1Prod"_s);
    }
    EXPECT_EQ(told.size(), 1) << told.join(u'|').toStdString();
    EXPECT_TRUE(told.value(0).contains(u"about 33"_s)) << told.value(0).toStdString();
    // 120 and 60 are in the total, the refused 1200 is not. The two records inserted by SQL do not
    // count either, because the order's own QT was set to 0 and nothing booked them on it.
    EXPECT_EQ(made(orderId), 180);

    // Builds a machine whose last record of 40 pieces is "record" minutes old. It stood in NORD
    // from then until "start" minutes ago, and has been in the given state since, which is still
    // open because its EndTime is empty. The result tells whether exactly one question came for
    // 400 and then 40 pieces.
    const auto isAskedAfter = [&](int record, int start, const QString &state) {
        // The chained arg calls fill the lowest numbers that are left: first the two stamps, then
        // the seconds as %3, then order and state as %4 and %5. Changing their order would put
        // values into the wrong columns.
        rows(u"DELETE FROM z9tspr WHERE MachDate LIKE 'PK01%'; "
             "DELETE FROM z9tstu WHERE MachDate LIKE 'PK01%'; "
             "INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QT) VALUES ('X1','PK01%1','%4','BOX100',40); "
             "INSERT INTO z9tstu (Id,MachDate,Id_TU,EndTime,Secs) VALUES "
             "('T1','PK01%1','NORD','%2',%3),('T2','PK01%2','%5','',0)"_s.arg(ago(record), ago(start))
                 .arg(60 * (record - start))
                 .arg(orderId, state));
        told.clear();
        answers = {VarnekLan::No};
        for (const QString &typed : {u"400"_s, u"40"_s}) {
            willType({typed});
            press(u"cmdIns1Prod"_s);
        }
        return told.size() == 1;
    };
    // The record is 15 hours old, but the machine has produced for the last 30 minutes only: 1800
    // / 22 is about 81 pieces. So 400 is questioned and 40 is not.
    EXPECT_TRUE(isAskedAfter(900, 30, u"PRO"_s)) << "it stood over night";
    EXPECT_TRUE(isAskedAfter(30, 20, u"NORD"_s)) << "nobody has switched it on";
    // Here it has produced for 890 minutes, enough for more than 2400 pieces at 22 seconds each,
    // and 400 is nothing unusual.
    EXPECT_FALSE(isAskedAfter(900, 890, u"PRO"_s));
}

TEST_F(RecordingTest, ResultsMayNeedAnOrder) {
    program().options->RequireOrderOnResults = true;
    const QString before = VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), -60);
    // No order is running any more, and the only record left has none. So the window cannot take
    // the order from anywhere and has to ask for it before the quantity.
    rows(u"UPDATE z9sche SET Status=3 WHERE OrderId='%1'; UPDATE z9scst SET Status=3 WHERE Id_Mach='PK01'; "
         "DELETE FROM z9tspr WHERE MachDate LIKE 'PK01%'; INSERT INTO z9tspr (Id,MachDate,Id_Prod) VALUES "
         "('X1','PK01%2','BOX100')"_s.arg(orderId, before));
    window.StrId_Process.clear();
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s}));
    // An order that is left empty ends the entry, and no record without one is made.
    willType({{}, {}});
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(ownRecords(), u""_s);
    answers = {VarnekLan::No};
    willType({u"4513-10"_s, u"5"_s});
    press(u"cmdIns1Prod"_s);
    EXPECT_TRUE(told.value(told.size() - 1).contains(u"4513-10"_s)) << "nobody knows it";
    EXPECT_EQ(ownRecords(), u""_s);
    answers = {VarnekLan::Yes};
    told.clear();
    willType({u"4513-10"_s, u"5"_s});
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(told.size(), 1);
    // After the Yes there is a record with this order, so it counts as known. The number of
    // messages stays at 1 although the order is typed again.
    willType({u"4513-10"_s, u"6"_s});
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(told.size(), 1) << "somebody has said so";
    // Correcting a record must not get round the option either: emptying the order of one that has
    // it is refused. The single record without an order is the one inserted above.
    press(u"cmdEditProd"_s);
    enter(u"txtPN"_s, {});
    press(u"cmdModify"_s);
    const auto withoutOrder = [] { return rows(u"SELECT COUNT(*) FROM z9tspr WHERE PN=''"_s); };
    EXPECT_EQ(withoutOrder(), u"1"_s) << "the one before";
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
    // Row 0 holds the headings, so the clicks that add records to the selection begin at row 1.
    for (int row = 1; row < grid().rows(); ++row)
        hand::click(grid(), grid().cellRect(row, 1).center());
    enter(u"txtPN"_s, {});
    press(u"cmdModify"_s);
    EXPECT_EQ(withoutOrder(), u"1"_s) << "several at once";
}

TEST_F(RecordingTest, AnEntryBringsWhatTheMachineRecordedMeanwhile) {
    const int before = grid().rows();
    const QString now = VarnekUtiCommon::GetNowStamp();
    rows(u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES ('X1','PK01%1','BOX100',7)"_s.arg(now));
    // The record was inserted by SQL, behind the window's back; this signal is how the window
    // learns of it.
    emit plantChanges().changed(PlantChanges::Production, u"PK01"_s, now);
    for (const int added : {2, 3}) {
        willType({u"5"_s});
        press(u"cmdIns1Prod"_s);
        // The first entry brings two rows, the foreign record and its own. The second brings one
        // more, which shows that the foreign record is not added again.
        EXPECT_EQ(grid().rows(), before + added);
        // The current row must be the new entry with 5 pieces and not the foreign record with 7,
        // though both have come in together.
        EXPECT_EQ(cells(grid().row(), {3, 22}), u"5 1"_s);
        const int row = grid().row();
        // cellBackColor tells the colour of the current cell, so the heading has to be made
        // current for a moment. The row is put back because the next round works from it.
        grid().setRow(0);
        EXPECT_NE(grid().cellBackColor(), modCommon::PresentColor(modCommon::YELLOW)) << "all is there";
        grid().setRow(row);
    }
}

// The central station tells a terminal with copies also of what that one has recorded.
TEST_F(RecordingTest, OwnRecordsAreNoNews) {
    // Hands the window a notice of a new record at PK01, as if sent by the given terminal, and
    // tells whether the heading turned yellow, the sign that the list is out of date.
    const auto hear = [&](const QString &terminal) {
        VarnekCom::Message notice;
        notice.content = u"[RE]|0|PK01|%1|%2"_s.arg(VarnekUtiCommon::GetNowStamp(), terminal);
        EXPECT_TRUE(VarnekDev::HandleReceivedMessage(notice));
        grid().setRow(0);
        return grid().cellBackColor() == modCommon::PresentColor(modCommon::YELLOW);
    };
    // So many records make the list longer and longer, and the newest must stay in view after each
    // of them. None of the notices that name this very device may mark the list.
    for (int piece = 0; piece < 30; ++piece) {
        willType({u"5"_s});
        press(u"cmdIns1Prod"_s);
        EXPECT_TRUE(grid().isRowVisible(lastRow())) << piece;
        EXPECT_FALSE(hear(program().device.CurrentDeviceId));
    }
    // A notice that names no terminal may come from anywhere, so it has to mark the list.
    EXPECT_TRUE(hear({}));
    willType({u"5"_s});
    press(u"cmdIns1Prod"_s);
    EXPECT_TRUE(grid().isRowVisible(lastRow()));
}

TEST_F(RecordingTest, ScrapIsChosenAndTakenOffTheOrder) {
    const double before = made(orderId);
    willType({u"2"_s});
    press(u"cmdIns1Scra"_s);
    choose(u"Nepodarky"_s);
    EXPECT_EQ(told, QStringList());
    // The prompt itself has to say that scrap is subtracted from the good pieces, since the
    // order's total falls by 2 instead of rising.
    EXPECT_TRUE(asked.value(0).contains(VarnekLan::TranslateText(u"TakenOffGood"_s)))
        << asked.join(u'|').toStdString();
    EXPECT_EQ(ownRecords(), orderId + u"\tSCRAP\t2\t2"_s);
    EXPECT_EQ(made(orderId), before - 2);
    EXPECT_TRUE(window.visible());

    // The next good pieces are of the good product again.
    willType({u"3"_s});
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(cells(lastRow(), {3, 4}), u"3 BOX100"_s);
}

// Several products have the same scrap, and the entries may show an older record.
TEST_F(RecordingTest, GoodPiecesAreOfWhatIsMadeNow) {
    // Stamps count in seconds. With the clock frozen and stepped by hand, records get different
    // stamps in a known order, and a stamp can be compared exactly with the present time.
    clockwork::freezeAt(clockwork::localNow());
    clockwork::step(2000);
    const double ofOrder = made(orderId);
    willType({u" "_s}); // the running order is for another product: none, though the finger met a key
    press(u"cmdProdChange"_s);
    choose(u"Zabalené čerpadlo 150"_s);
    EXPECT_EQ(asked.size(), 1);
    clockwork::step(2000);
    // The queue serves the next three presses: 1 is the scrap, 3 the good pieces after it, and 4
    // those recorded after an older record was clicked.
    willType({u"1"_s, u"3"_s, u"4"_s});
    press(u"cmdIns1Scra"_s);
    choose(u"Nepodarky"_s);
    EXPECT_EQ(cells(lastRow(), {4, 17}), u"SCRAP "_s + VarnekUtiCommon::GetNowStamp());
    clockwork::step(2000);
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(cells(lastRow(), {3, 4}), u"3 BOX150"_s);

    // The click fills the entries with an older BOX100 record. The following good pieces must
    // still be BOX150, which the machine makes now, and not what the entries happen to show.
    hand::click(grid(), grid().cellRect(1, 1).center());
    EXPECT_EQ(control<ui::TextBox>(u"txtProductId"_s).text(), u"BOX100"_s);
    clockwork::step(2000);
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(cells(lastRow(), {3, 4}), u"4 BOX150"_s);
    // Neither the scrap nor the 7 pieces of the other product touch the order, because they were
    // recorded without one.
    EXPECT_EQ(made(orderId), ofOrder);

    // The order has worked on meanwhile, and goes on with its own product.
    clockwork::step(2000);
    press(u"cmdProdChange"_s);
    choose(u"Zabalené čerpadlo 100"_s);
    clockwork::step(2000);
    willType({u"7"_s});
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(cells(lastRow(), {2, 3, 4}), orderId + u" 7 BOX100"_s);
    EXPECT_EQ(made(orderId), ofOrder + 7);
    EXPECT_EQ(told, QStringList());
}

// Also while the central station is away, which last saw the former one.
TEST_F(RecordingTest, PiecesBehindScrapKeepTheirLot) {
    clockwork::freezeAt(clockwork::localNow());
    ASSERT_TRUE(window.ShowIt({.machine = u"IM01"_s}));
    // The lot is typed once, with the first pieces. In the other two rounds the second entry is
    // empty, which accepts a proposal, so the last pieces show which lot is proposed after scrap
    // came between.
    for (const auto &[button, entries] : {std::pair(u"cmdIns1Prod"_s, QStringList{u"5"_s, u"NEW"_s}),
                                          {u"cmdIns1Scra"_s, {u"1"_s, {}}},
                                          {u"cmdIns1Prod"_s, {u"7"_s, {}}}}) {
        clockwork::step(2000);
        willType(entries);
        press(button);
        choose(u"Nepodarky"_s);
    }
    EXPECT_EQ(told, QStringList());
    // The join leaves out the scrap, which has no value for this lot field. Both good records must
    // carry NEW.
    EXPECT_EQ(rows(u"SELECT r.QT,v.Val FROM z9tspr r JOIN z9prfi v ON v.Id2=r.Id WHERE "
                   "r.Id_Author='SHORVAT' AND v.Id_Field='HOUS100-LOT' ORDER BY r.MachDate"_s),
              u"5\tNEW\n7\tNEW"_s);
}

// Scrap stands in the entries, and what the machine makes has no standard any more.
TEST_F(RecordingTest, GoodPiecesNeverCountAsScrap) {
    press(u"cmdEditProd"_s);
    enter(u"txtProductId"_s, u"SCRAP"_s);
    emit control<ui::TextBox>(u"txtProductId"_s).lostFocus();
    // A standard's Id holds machine, product and stamp, so this pattern removes those of BOX100 on
    // all machines. Without one the entry must fail with a message about BOX100, and not fall back
    // on the SCRAP in the entries.
    rows(u"DELETE FROM z9mtp2 WHERE Id LIKE '%-BOX100-%'"_s);
    willType({u"5"_s});
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(told, QStringList(VarnekLan::GetMessageText(u"ResultNotExist"_s, u"BOX100"_s)));
    EXPECT_EQ(ownRecords(), QString());
}

TEST_F(RecordingTest, WhatIsRefusedLeavesNothingBehind) {
    const double before = made(orderId);
    // The constraint makes the database refuse the production record itself. It has to go again
    // before the second try, which is expected to succeed.
    rows(u"ALTER TABLE z9tspr ADD CONSTRAINT none CHECK (Id_Author<>'SHORVAT')"_s);
    willType({u"5"_s});
    press(u"cmdIns1Prod"_s);
    rows(u"ALTER TABLE z9tspr DROP CONSTRAINT none"_s);
    EXPECT_EQ(told.size(), 1);
    EXPECT_EQ(ownRecords(), u""_s);
    EXPECT_EQ(made(orderId), before);
    // What the pieces consume belongs to their record. If it stayed after the refusal, material
    // would be used up for pieces that do not exist.
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9tsio WHERE Id_Author='SHORVAT'"_s), u"0"_s);
    EXPECT_EQ(control<ui::TextBox>(u"txtQ"_s, 0).text(), u"5"_s) << "what was typed stays";
    EXPECT_FALSE(window.EntryWasEntered());
    willType({u""_s}); // OK to what is proposed
    press(u"cmdIns1Prod"_s);
    // The 5 comes from the failed try: it stayed in its box, was proposed again and accepted with
    // OK, so the operator need not type it twice.
    EXPECT_EQ(ownRecords(), orderId + u"\tBOX100\t5\t5"_s);
}

// The pieces are there in any case. Who may not see consumption causes it, too.
TEST_F(RecordingTest, ConsumptionThatCouldNotBeBookedIsTold) {
    logOn(u"SHORVAT"_s, qint64(1) << Pers::SeesConsumption);
    rows(u"INSERT INTO z9comd (Id,ConsMin,IO) VALUES ('BOX100-LOST-20200101000000',1,0)"_s);
    // Only consumption of the kind LOST is refused, so the production record can be stored and
    // just the booking behind it fails. The record must stay, and one message must tell of the
    // rest.
    rows(u"ALTER TABLE z9tsco ADD CONSTRAINT none CHECK (Id_CoTy<>'LOST')"_s);
    willType({u"5"_s});
    press(u"cmdIns1Prod"_s);
    rows(u"ALTER TABLE z9tsco DROP CONSTRAINT none"_s);
    EXPECT_EQ(ownRecords(), orderId + u"\tBOX100\t5\t5"_s);
    ASSERT_EQ(told.size(), 1);
    EXPECT_TRUE(told[0].contains(VarnekLan::TranslateText(u"ImputCons"_s).toLower()))
        << told[0].toStdString();
}

// What was given up at a question is no proposal, and no other kind gets what could not be saved.
TEST_F(RecordingTest, AQuantityThatWasGivenUpIsForgotten) {
    ASSERT_TRUE(window.ShowIt({.machine = u"IM01"_s}));
    // IM01 asks for a lot after the quantity. The queue is empty by then, so the entry is given up
    // at the second prompt.
    willType({u"500"_s}); // and leaves at the question for the lot
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(ownRecords(), u""_s);
    willType({u""_s});
    press(u"cmdIns1Scra"_s);
    choose(u"Nepodarky"_s);
    // OK gives 1. A 500 here would mean that the quantity that was given up is still proposed, and
    // for scrap at that.
    EXPECT_EQ(rows(u"SELECT QT FROM z9tspr WHERE Id_Author='SHORVAT'"_s), u"1"_s);

    // Scrap that another window knew, and nobody chose, is not in the next pieces.
    const QString stamp = VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), -120);
    EXPECT_TRUE(window.ShowIt(
        {.machine = u"PK01"_s},
        frmTimeProduct::ReadyQuantity{.kind = Screens::ReadyQuantity::Scrap, .quantity = 3, .stamp = stamp}));
    // The selection for the kind of scrap is still open, and leaving it gives up the ready
    // quantity of 3 together with its time stamp.
    emit hand::control<TarskButton>(the<frmSelect>(), u"cmdCancel"_s).clicked();
    willType({u""_s});
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(rows(u"SELECT QT FROM z9tspr WHERE Id_Author='SHORVAT' AND MachDate LIKE 'PK01%'"_s), u"1"_s);
    // Neither part may live on in the next entry: the pieces are 1 and not 3, and no record has
    // the stamp that came with the ready quantity.
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9tspr WHERE MachDate='PK01%1'"_s.arg(stamp)), u"0"_s);
}

// A roll of 250 metres: its factor counts when it is entered as when it is corrected.
TEST_F(RecordingTest, AFactorCountsForItsQuantity) {
    // The machine's product counts 12 for each one typed, and the mandatory LAYERS field
    // multiplies as well. Entered as 5 with 2 layers, that is 5 * 2 * 12 = 120; corrected to 4 it
    // is 4 * 2 * 12 = 96.
    rows(u"UPDATE z9mapr SET Equiv=12 WHERE Id='PK01-BOX100';INSERT INTO z9prof "
         "(Id,Id2,Var,`Desc`,FType,FClass,Mandat) VALUES ('F1','BOX100','LAYERS','Layers',0,19,1)"_s);
    // The factor and the field were changed in the database, so the window is told to refresh
    // instead of going on with what it has read.
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .refresh = true}));
    willType({u"5"_s, u"2"_s});
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(ownRecords(), orderId + u"\tBOX100\t5\t120"_s) << told.join(u'|').toStdString();
    press(u"cmdEditProd"_s);
    enter(u"txtQ"_s, u"4"_s, 0);
    press(u"cmdModify"_s);
    EXPECT_EQ(ownRecords(), orderId + u"\tBOX100\t4\t96"_s) << told.join(u'|').toStdString();
}

TEST_F(RecordingTest, AsksForWhatTheProductNeeds) {
    ASSERT_TRUE(window.ShowIt({.machine = u"IM01"_s}));
    willType({u"5"_s, u"LOT-7"_s});
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(asked.size(), 2);
    EXPECT_EQ(rows(u"SELECT v.Val FROM z9prfi v JOIN z9tspr r ON r.Id=v.Id2 WHERE r.Id_Author='SHORVAT' AND "
                   "v.Id_Field='HOUS100-LOT'"_s),
              u"LOT-7"_s);
    // The lot of the new record also appears in the entries, where it could be corrected.
    EXPECT_EQ(control<ui::TextBox>(u"txtF"_s).text(), u"LOT-7"_s);
    willType({u"5"_s}); // and leaves
    press(u"cmdIns1Prod"_s);
    // One quantity without its lot makes no record, so the first one remains the only one.
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9tspr WHERE Id_Author='SHORVAT'"_s), u"1"_s);
}

// A monitor stands ready for a machine that people count for: it answers no question for them.
TEST_F(RecordingTest, WhoCountsByHandIsAskedForWhatTheProductNeeds) {
    rows(u"UPDATE z9mach SET Man=8,LimProdToSche=0;UPDATE z9prof SET Inherits=0 WHERE Id='HOUS100-LOT'"_s);
    ASSERT_TRUE(window.ShowIt({.machine = u"IM01"_s, .refresh = true}));
    answers = {VarnekLan::No}; // it isn't the same as before
    willType({u"5"_s, u"LOT-7"_s});
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(rows(u"SELECT v.Val FROM z9prfi v JOIN z9tspr r ON r.Id=v.Id2 WHERE r.Id_Author='SHORVAT' AND "
                   "v.Id_Field='HOUS100-LOT'"_s),
              u"LOT-7"_s)
        << told.join(u'|').toStdString();
}

TEST_F(RecordingTest, AMaterialGoesOnWithTheLotThatWasChosenForIt) {
    clockwork::freezeAt(clockwork::localNow());
    ASSERT_TRUE(window.ShowIt({.machine = u"IM01"_s}));
    // Records 5 pieces with the given product lot and returns the lot that was stored for the
    // material PA66 in the newest record. The clock step makes sure that "newest" has one answer.
    const auto usedBy = [&](const QString &lot) {
        clockwork::step(2000);
        willType({u"5"_s, lot});
        press(u"cmdIns1Prod"_s);
        return rows(
            u"SELECT v.Val FROM z9prfi v JOIN z9tsio i ON i.Id=v.Id2 JOIN z9tspr r ON r.Id=i.Id2 WHERE "
            "r.Id_Author='SHORVAT' AND v.Id_Field='PA66-LOT' ORDER BY r.MachDate DESC LIMIT 1"_s);
    };
    // Plays somebody who corrects the lot of the machine's latest consumption. The name hides the
    // helper that picks from a selection, which therefore cannot be called below this line.
    const auto choose = [](const QString &lot) {
        rows(
            u"UPDATE z9prfi SET Val='%1' WHERE Id_Field='PA66-LOT' AND Id2=(SELECT MAX(Id) FROM z9tsio WHERE "
            "MachDate LIKE 'IM01%')"_s.arg(lot));
    };
    EXPECT_EQ(usedBy(u"BD1"_s), u"BD1"_s) << "nobody has said otherwise";
    // The lot has a space, a letter outside ASCII and %10, which QString::arg would take for a
    // placeholder if the finished text went through it once more. It must come back unchanged.
    choose(u"Ø T%104"_s);
    EXPECT_EQ(usedBy(u"BD1"_s), u"Ø T%104"_s);
    EXPECT_EQ(told, QStringList());
    answers = {VarnekLan::No};
    // The product's lot changes from BD1 to BD2 while the material has a lot of its own, so the
    // window asks whether the material changes too. With No it keeps its lot.
    EXPECT_EQ(usedBy(u"BD2"_s), u"Ø T%104"_s);
    EXPECT_EQ(std::exchange(told, {}), QStringList(VarnekLan::GetMessageText(u"MaterialOfNewLot"_s, u"PA66"_s,
                                                                             u"Ø T%104"_s, u"BD2"_s)));
    // The answer holds for later lots as well. BD3 brings no second question, which the empty told
    // further down confirms.
    EXPECT_EQ(usedBy(u"BD3"_s), u"Ø T%104"_s) << "as they have said";
    choose(u"BD3"_s);
    // The material's lot was set to BD3, the same as the product's. With no difference left, it
    // follows the product to BD4 without a question.
    EXPECT_EQ(usedBy(u"BD4"_s), u"BD4"_s);
    choose({});
    // An empty lot is no choice, so the material takes the product's lot again.
    EXPECT_EQ(usedBy(u"BD5"_s), u"BD5"_s);
    EXPECT_EQ(told, QStringList());
    choose(u"L-77"_s);
    EXPECT_EQ(usedBy(u"BD6"_s), u"BD6"_s) << "that was corrected, and now comes a new bag";
    EXPECT_EQ(told.size(), 1);
}

TEST_F(RecordingTest, TheNextPiecesHaveTheLotOfTheNextContainer) {
    clockwork::freezeAt(clockwork::localNow());
    ASSERT_TRUE(window.ShowIt({.machine = u"IM01"_s}));
    // Returns the product's lot and the material's lot of the newest record side by side. If a
    // record has several consumptions, the one with the highest Id counts, which is the container
    // added last.
    const auto record = [&](const QString &lot) {
        clockwork::step(2000);
        willType({u"5"_s, lot});
        press(u"cmdIns1Prod"_s);
        return rows(
            u"SELECT p.Val,v.Val FROM z9tspr r JOIN z9prfi p ON p.Id2=r.Id AND p.Id_Field='HOUS100-LOT' "
            "JOIN z9tsio i ON i.Id2=r.Id JOIN z9prfi v ON v.Id2=i.Id AND v.Id_Field='PA66-LOT' WHERE "
            "r.Id_Author='SHORVAT' ORDER BY r.MachDate DESC,i.Id DESC LIMIT 1"_s);
    };
    EXPECT_EQ(record(u"BD1"_s), u"BD1\tBD1"_s);
    // Adds a second consumption of PA66 to the recorded pieces, with a lot of its own, as if a new
    // container had been opened for them.
    rows(u"INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,QT) SELECT 'Z',MachDate,Id,1,'PA66',1 FROM z9tspr "
         u"WHERE "
         "Id_Author='SHORVAT';INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('Z','Z','PA66-LOT','ß 2')"_s);
    // With an empty entry the proposal is taken. It has to be the lot of the later container and
    // not BD1, which was typed for the pieces before.
    EXPECT_EQ(record({}), u"ß 2\tß 2"_s) << "as it was proposed";
    EXPECT_EQ(record({}), u"ß 2\tß 2"_s);
    EXPECT_EQ(told, QStringList());
}

TEST_F(RecordingTest, EntriesBecomeARecord) {
    press(u"cmdEditProd"_s);
    const QString time =
        VarnekUtiCommon::StampToTimeText(VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), -60));
    enter(u"txtTime"_s, time);
    enter(u"txtQ"_s, u"4"_s, 0);
    press(u"cmdInsert"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(ownRecords(), orderId + u"\tBOX100\t4\t4"_s);
    // The stamp ends in hours, minutes and seconds, so the typed time without its colons must be
    // its tail.
    EXPECT_TRUE(rows(u"SELECT MachDate FROM z9tspr WHERE Id_Author='SHORVAT'"_s)
                    .endsWith(QString(time).remove(u':')));

    const QString later =
        VarnekUtiCommon::StampToTimeText(VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), 60));
    const struct {
        QString box;
        QString text;
        int index;
        QString message;
    } cases[] = {
        {u"txtPN"_s, u"A|B"_s, -1, u"Order"_s},
        {u"txtQ"_s, u"4x"_s, 0, u"Number"_s},
        {u"txtTime"_s, u"12:3"_s, -1, u"Time"_s},
        {u"txtTime"_s, later, -1, u"must be between"_s},
        {u"txtProductId"_s, u"NOTHING"_s, -1, u"NOTHING"_s},
    };
    // Only one box is wrong at a time, and its former text is put back afterwards. Otherwise a
    // later case could be refused for the mistake of an earlier one.
    for (const auto &c : cases) {
        told.clear();
        const QString former = control<ui::TextBox>(c.box, c.index).text();
        enter(c.box, c.text, c.index);
        // Filling the box alone is not enough for the product: the window has to be told that an
        // entry was taken, as it is after a real choice.
        if (c.box == u"txtProductId"_s)
            window.entryTaken(ProductOfProduction, c.text);
        press(u"cmdInsert"_s);
        EXPECT_TRUE(told.value(0).contains(c.message)) << told.join(u'|').toStdString();
        enter(c.box, former, c.index);
    }
    // Still the single record from the beginning, so none of the refused cases has stored
    // anything.
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9tspr WHERE Id_Author='SHORVAT'"_s), u"1"_s);
}

// The entry still shows when the record before was made.
TEST_F(RecordingTest, ATimeThatNobodyTypedIsNow) {
    clockwork::freezeAt(clockwork::localNow());
    press(u"cmdEditProd"_s);
    for (const QString &quantity : {u"4"_s, u"6"_s}) {
        // After the first round the box shows that record's time. The second must get the present
        // time instead, or it would be dated 90 seconds too early.
        clockwork::step(90'000);
        enter(u"txtQ"_s, quantity, 0);
        press(u"cmdInsert"_s);
        EXPECT_EQ(
            rows(u"SELECT RIGHT(MachDate,14) FROM z9tspr WHERE Id_Author='SHORVAT' AND QT="_s + quantity),
            VarnekUtiCommon::GetNowStamp());
    }
}

TEST_F(RecordingTest, PausesAProductAndGoesOnWithIt) {
    clockwork::freezeAt(clockwork::localNow());
    clockwork::step(2000); // the plant's last record is of this second
    program().options->AllowPause = true;
    window.ShowIt({.machine = u"PK01"_s, .refresh = true});
    // This record is remembered because two things depend on it: it has to be marked as paused,
    // and the one that goes on later has to refer to it.
    const QString active = rows(
        u"SELECT Id FROM z9tspr WHERE MachDate LIKE 'PK01%' AND Id_Prod='BOX100' ORDER BY MachDate DESC LIMIT 1"_s);
    answers = {VarnekLan::No}; // the product before is not finished
    willType({u""_s});         // the new one has no order
    press(u"cmdProdChange"_s);
    choose(u"Zabalené čerpadlo 150"_s);
    EXPECT_EQ(cells(lastRow(), {3, 4}), u"0 BOX150"_s);
    EXPECT_EQ(rows(u"SELECT Paused FROM z9tspr WHERE Id='%1'"_s.arg(active)), u"1"_s)
        << told.join(u'|').toStdString();

    // What goes into one piece was recorded with the change.
    for (const QString &quantity : {u"4"_s, u"6"_s}) {
        clockwork::step(2000);
        willType({quantity});
        press(u"cmdIns1Prod"_s);
    }
    // The change itself has a consumption of 0, and later records multiply what one piece needs by
    // their own quantity: 4 and 6 boxes take 4 and 6 pumps.
    EXPECT_EQ(
        rows(
            u"SELECT i.Id_Prod,i.QT FROM z9tspr r JOIN z9tsio i ON r.Id=i.Id2 WHERE r.Id_Author='SHORVAT' ORDER BY r.MachDate"_s),
        u"PUMP150\t0\nPUMP150\t4\nPUMP150\t6"_s);
    clockwork::step(2000);

    press(u"cmdPaused"_s);
    // The list now shows paused records, and the one paused above is among them. Good pieces
    // cannot be recorded from this view, so the button is off until production goes on.
    EXPECT_EQ(cells(lastRow(), {16}), active);
    EXPECT_FALSE(control(u"cmdIns1Prod"_s).enabled());
    told.clear();
    press(u"cmdProdChange"_s); // which one?
    EXPECT_EQ(told.size(), 1);
    hand::key(window, Qt::Key_Up);
    press(u"cmdProdChange"_s);
    EXPECT_TRUE(control(u"cmdIns1Prod"_s).enabled());
    // Going on makes a new record that points to the paused one through Id_Paused. The old record
    // is not simply continued.
    EXPECT_EQ(
        rows(
            u"SELECT Id_Prod,Paused,Id_Paused FROM z9tspr WHERE Id_Author='SHORVAT' ORDER BY Created DESC,Id DESC LIMIT 1"_s),
        u"BOX100\t3\t"_s + active);
}

// The list shows three decimals, or more where there would be none; the record has them all.
TEST_F(RecordingTest, SmallQuantitiesStayWhole) {
    willType({u"0.0004"_s});
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(cells(lastRow(), {3}), u"0.0004"_s);
    press(u"cmdEditProd"_s);
    enter(u"txtQ"_s, u"0.0001"_s, 0);
    logOn(u"SHORVAT"_s, exceeds | supervisor);
    press(u"cmdModify"_s);
    EXPECT_EQ(std::exchange(told, {}), QStringList(VarnekLan::GetMessageText(u"OwnQuantityLocked"_s)))
        << "who may not change quantities changes no small ones, and hears how to correct them";
    logOn(u"SHORVAT"_s);
    // The stored value has more decimals than the list shows. Saving the record without changing
    // anything must not replace it with the rounded text from the box.
    rows(u"UPDATE z9tspr SET QA=0.123456789,QT=0.123456789 WHERE Id_Author='SHORVAT'"_s);
    window.RefreshMng(u"PK01"_s, window.StrDateTime);
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s}));
    ASSERT_TRUE(window.ShowIn(rows(u"SELECT Id FROM z9tspr WHERE Id_Author='SHORVAT'"_s), nullptr));
    press(u"cmdModify"_s);
    EXPECT_EQ(rows(u"SELECT QA,QT FROM z9tspr WHERE Id_Author='SHORVAT'"_s), u"0.123456789\t0.123456789"_s)
        << told.join(u'|').toStdString();
}

TEST_F(RecordingTest, ShowsWhatSomebodyAskedFor) {
    const QString old =
        rows(u"SELECT Id FROM z9tspr WHERE MachDate LIKE 'IM03%' ORDER BY MachDate LIMIT 1"_s);
    ui::Form from(u"frmFrom"_s);
    // The record belongs to another machine than the one shown, so the window has to change to
    // IM03 as well as find the row.
    EXPECT_TRUE(window.ShowIn(old, &from));
    EXPECT_EQ(window.StrId_Process, u"IM03"_s);
    EXPECT_EQ(cells(grid().row(), {16, 22}), old + u" 1"_s);
    EXPECT_FALSE(window.ShowIn(u"none"_s, &from));
    EXPECT_EQ(told.size(), 1);

    // Who works in the present shift alone sees no other.
    logOn(u"DCLARK"_s);
    EXPECT_TRUE(
        window.ShowIt({.machine = u"PK01"_s, .from = u"20200101000000"_s, .to = u"20200102000000"_s}));
    // The days in 2020 that were asked for are ignored: the range that is shown has the present
    // moment in it.
    EXPECT_LE(window.StrDateTime, VarnekUtiCommon::GetNowStamp());
    EXPECT_GT(window.StrDateTimeLimit, VarnekUtiCommon::GetNowStamp());

    // Records of others: the list is marked, and read at the next look.
    const int shown = grid().rows();
    rows(u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES ('X1','PK01%1','BOX100',7)"_s.arg(
        VarnekUtiCommon::GetNowStamp()));
    emit plantChanges().changed(PlantChanges::Production, u"PK01"_s, VarnekUtiCommon::GetNowStamp());
    // A signal alone does not read the list again, which would disturb whoever is working in it.
    // The row appears with the next ShowIt.
    EXPECT_EQ(grid().rows(), shown);
    EXPECT_TRUE(window.ShowIt({.machine = u"PK01"_s}));
    EXPECT_EQ(grid().rows(), shown + 1);
}

// Percentages count from the target; only supervisors may decide.
TEST_F(RecordingTest, QuantitiesHaveLimits) {
    const struct {
        qint64 roles;
        int limits;
        double above;
        double below;
        double total;
        int answer;
        bool isAllowed;
        QString told;
    } cases[] = {
        {0, 0, 0, 0, 100, 0, true, {}},
        {0, 0, 0, 0, 101, 0, false, u"Max_Qt"_s},
        {exceeds, 0, 10, 10, 500, 0, true, {}},
        {exceeds, 1, 10, 0, 110, 0, true, {}},
        {exceeds, 1, 10, 0, 111, 0, false, u"LimitProdAboveNotSuperv"_s},
        {supervisor, 1, 10, 0, 111, VarnekLan::Yes, true, u"LimitProdAbove"_s},
        {supervisor, 1, 10, 0, 111, VarnekLan::No, false, u"LimitProdAbove"_s},
        {exceeds, 1, 10, 20, 81, 0, true, {}},
        {exceeds, 1, 10, 20, 80, 0, false, u"LimitProdBelowNotSuperv"_s},
        {supervisor, 1, 0, 20, 80, VarnekLan::Yes, true, u"LimitProdBelow"_s},
    };
    for (const auto &c : cases) {
        told.clear();
        answers = {c.answer};
        Pers person;
        person.Roles = c.roles;
        SetCurrentPerson(person);
        program().options->LimitProd = c.limits;
        program().options->LimitProdAbove = c.above;
        program().options->LimitProdBelow = c.below;
        // The target is handed over as a function. The pointer difference gives the number of the
        // case in a failure message.
        EXPECT_EQ(CheckProdLimits({}, c.total, [] { return 100.0; }), c.isAllowed) << &c - cases;
        // The message names the percentage that was crossed, and for Max_Qt, where no percentage
        // is set, 100. The second argument is the missing right for Max_Qt and the target
        // otherwise.
        const QString percent = QString::number(c.told == "Max_Qt"_L1         ? 100
                                                : c.told.contains(u"Above"_s) ? c.above
                                                                              : c.below);
        const QString second = c.told == "Max_Qt"_L1 ? VarnekDev::GetRoleText(Pers::ExceedsTarget) : u"100"_s;
        EXPECT_EQ(told, c.told.isEmpty() ? QStringList()
                                         : QStringList(VarnekLan::GetMessageText(c.told, percent, second)))
            << &c - cases;
    }
}

// Each of those who answer for the machine has a message of his own.
TEST_F(RecordingTest, WhoWorksThereHearsOfARefusal) {
    // The server answers with status 200, and the refusal stands only in the text. So the text has
    // to be read, and success at the HTTP level is not enough.
    HttpServer erp(
        [](const QByteArray &) { return HttpServer::answer(200, "OK", "[1]the month is closed"); });
    program().options->ERPMessages = 0xFF;
    program().link.Integration = 1;
    program().link.IntegrationURL = erp.address();
    rows(u"DELETE FROM z9tspe;UPDATE z9mach SET Resps='JKELLER,MRUIZ';DELETE FROM z9regi"_s);
    willType({u"5"_s});
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Destination ORDER BY Destination) FROM z9regi WHERE Level=15"_s),
              u"JKELLER,MRUIZ"_s);
    // GROUP_CONCAT skips NULL, so a message without a destination would not show above. The plain
    // count finds it.
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9regi WHERE Level=15"_s), u"2"_s);
}

// Another window knows the quantity; the operator only says what kind of scrap it is.
TEST_F(RecordingTest, AReadyQuantityIsTaken) {
    const QString stamp = VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), -120);
    const frmTimeProduct::ReadyQuantity ready = {
        .kind = Screens::ReadyQuantity::Scrap, .quantity = 3, .stamp = stamp};
    EXPECT_TRUE(window.ShowIt({.machine = u"PK01"_s}, ready));
    // The window only waits for the kind of scrap, so the entry is neither made nor given up yet.
    EXPECT_FALSE(window.EntryWasEntered() || window.EntryWasCancelled());
    emit hand::control<TarskButton>(the<frmSelect>(), u"cmdCancel"_s).clicked();
    EXPECT_TRUE(window.EntryWasCancelled());
    EXPECT_EQ(ownRecords(), u""_s);

    EXPECT_TRUE(window.ShowIt({.machine = u"PK01"_s}, ready));
    choose(u"Nepodarky"_s);
    EXPECT_TRUE(window.EntryWasEntered());
    // Quantity and time came with the call, so no keypad may open. The record carries the given
    // stamp of two minutes ago, not the time of the choice.
    EXPECT_EQ(asked + told, QStringList());
    EXPECT_EQ(rows(u"SELECT MachDate,Id_Prod,QT FROM z9tspr WHERE Id_Author='SHORVAT'"_s),
              u"PK01"_s + stamp + u"\tSCRAP\t3"_s);

    // Also where the machine counts, and the operator may not type quantities.
    rows(u"UPDATE z9mach SET Man=7"_s);
    logOn(u"SHORVAT"_s, exceeds | supervisor);
    window.StrId_Process.clear();
    EXPECT_TRUE(window.ShowIt({.machine = u"PK01"_s}, ready));
    choose(u"Nepodarky"_s);
    // The 3 of the first entry and the 3 of this one, although both have the same stamp.
    EXPECT_EQ(rows(u"SELECT SUM(QT) FROM z9tspr WHERE Id_Author='SHORVAT'"_s), u"6"_s)
        << told.join(u'|').toStdString();
}

// An order that began shortly before the shift ended: its pieces are its own, whatever the list shows. Those
// that were bad are as many, though the machine counts good ones by the dozen.
TEST_F(RecordingTest, AReadyQuantityKnowsItsProductAndOrder) {
    rows(u"INSERT INTO z9mapr (Id,Equiv) VALUES ('PK01-HOUS100',12);INSERT INTO z9mtp2 (Id,CycleT,CycleQ) "
         u"VALUES "
         "('PK01-0-HOUS100-20200101000000',1,1);INSERT INTO z9sche "
         "(Id,MachDate,OrderId,Id_Prod,Status,Target) VALUES "
         "('O','PK01%1','NEW-1','HOUS100',2,100);INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES "
         "('S','O','PK01',2,'%1')"_s.arg(VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), -1)));
    // The new factor was inserted by SQL. A cached list of the machine's products would not have
    // it, and 24 pieces would not be converted.
    modGUI_Uti::ClearMachineProductsCache();
    frmTimeProduct::ReadyQuantity ready = {.kind = Screens::ReadyQuantity::Good,
                                           .quantity = 24,
                                           .stamp = VarnekUtiCommon::GetNowStamp(),
                                           .product = u"HOUS100"_s,
                                           .orderId = u"NEW-1"_s};
    willType({u""_s, u"LOT-7"_s}); // the quantity as it is proposed
    EXPECT_TRUE(window.ShowIt({.machine = u"PK01"_s}, ready));
    choose(rows(u"SELECT Desc_SK FROM z9prod WHERE Id='HOUS100'"_s));
    // The 24 pieces are proposed as 2 by the dozen, and 2 * 12 counts as 24 again. The order is
    // the given one, although it began only a second ago.
    EXPECT_EQ(ownRecords(), u"NEW-1\tHOUS100\t2\t24"_s) << told.join(u'|').toStdString();
    ready.kind = Screens::ReadyQuantity::Scrap;
    EXPECT_TRUE(window.ShowIt({.machine = u"PK01"_s}, ready));
    choose(u"Nepodarky"_s);
    // The factor belongs to the good product, so 24 bad pieces stay 24. Taken off the 24 good ones
    // they bring the order back to 0.
    EXPECT_EQ(rows(u"SELECT PN,QT FROM z9tspr WHERE Id_Prod='SCRAP' AND Id_Author='SHORVAT'"_s),
              u"NEW-1\t24"_s);
    EXPECT_EQ(made(u"NEW-1"_s), 0);
}

// Where a formula makes the quantity, its variables get what it needs.
TEST_F(RecordingTest, AReadyQuantityIsDividedAmongVariables) {
    // The ready 3 must come out of the formula again: with A and B both 1, for example, 2*1+1 is
    // 3, while the product needs 3 and 1. Only the result is checked, not how it was divided.
    for (const QString &formula : {u"2*\"A\"+\"B\""_s, u"\"A\"*\"B\""_s}) {
        rows(u"UPDATE z9calc SET Vars='A,B',Alg='%1' WHERE Id='PIECES'; DELETE FROM z9tspr WHERE "
             "Id_Author='SHORVAT'"_s.arg(formula));
        window.StrId_Process.clear();
        EXPECT_TRUE(window.ShowIt({.machine = u"PK01"_s},
                                  frmTimeProduct::ReadyQuantity{.kind = Screens::ReadyQuantity::Scrap,
                                                                .quantity = 3,
                                                                .stamp = VarnekUtiCommon::GetNowStamp()}));
        choose(u"Nepodarky"_s);
        EXPECT_EQ(rows(u"SELECT QT FROM z9tspr WHERE Id_Author='SHORVAT'"_s), u"3"_s)
            << formula.toStdString() << told.join(u'|').toStdString();
        EXPECT_TRUE(recordOnePiece(u"PK01"_s).isStored);
        // recordOnePiece faces the same formula and has to add exactly 1 to the 3.
        EXPECT_EQ(rows(u"SELECT SUM(QT) FROM z9tspr WHERE Id_Author='SHORVAT'"_s), u"4"_s);
    }
}

// What counts in percent is stored as a fraction, and typed and shown as people say it.
TEST_F(RecordingTest, PercentagesStayWhatTheyAre) {
    rows(u"UPDATE z9prod SET InPct=1 WHERE Id='BOX100'"_s);
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .refresh = true}));
    willType({u"50%"_s});
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(ownRecords(), orderId + u"\tBOX100\t0.5\t0.5"_s);
    EXPECT_EQ(cells(lastRow(), {3}), u"50%"_s);
    press(u"cmdEditProd"_s);
    EXPECT_EQ(control<ui::TextBox>(u"txtQ"_s, 0).text(), u"50"_s);
    enter(u"txtQ"_s, u"25"_s, 0);
    press(u"cmdModify"_s);
    // Saving twice shows that the text is not converted again: 25 percent stays 0.25 and does not
    // become 0.0025.
    press(u"cmdModify"_s);
    EXPECT_EQ(ownRecords(), orderId + u"\tBOX100\t0.25\t0.25"_s);
    EXPECT_EQ(told, QStringList());
}
