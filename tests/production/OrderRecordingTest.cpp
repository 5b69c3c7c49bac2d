// Quantities are recorded for orders, which know what is made, of what and how much.
#include "scheduling/frmViewSchedule.h"
#include "tests/production/RecordingTest.h"

// Presses the buttons of the recording window as an operator would, then compares the message
// boxes in told, the grid and the database with what should come of it. Answers are queued first:
// willType feeds the keypad and answers feeds the message boxes, so both have to be set before the
// press that leads to the question. A message without a queued answer gets Yes. Tests that change
// z9mach clear StrId_Process and call ShowIt again before they go on. Where told is compared as a
// whole, an unexpected message fails the test too.
TEST_F(RecordingTest, WhatWasMadeLeadsToTheNextOrder) {
    auto &orders = the<frmViewSchedule>();
    const auto &filter = hand::control<ui::TextBox>(orders, u"txtFilter"_s);
    willType({u"5"_s});
    press(u"cmdIns1Prod"_s);
    press(u"cmdNextProduct"_s);
    EXPECT_TRUE(orders.visible());
    EXPECT_EQ(filter.text(), u""_s);
    emit hand::control<TarskButton>(orders, u"cmdClose"_s).clicked();
    // With the record above marked, the same button fills the filter with that record's order
    // number; right after recording it stayed empty.
    hand::key(window, Qt::Key_Up);
    press(u"cmdNextProduct"_s);
    EXPECT_EQ(filter.text(), orderId);
    emit hand::control<TarskButton>(orders, u"cmdClose"_s).clicked();
}

TEST_F(RecordingTest, WhoComesBackFromTheOrdersFindsWhatTheyHaveBegun) {
    press(u"cmdNextProduct"_s);
    const QString now = VarnekUtiCommon::GetNowStamp();
    // Written straight to the table, so the window learns of it only through the signal below,
    // which names the same machine and stamp. MachDate is the machine followed by a 14-digit
    // stamp.
    rows(u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,Paused) VALUES ('X1','PK01%1','BOX150',2)"_s.arg(now));
    emit plantChanges().changed(PlantChanges::Production, u"PK01"_s, now);
    emit hand::control<TarskButton>(the<frmViewSchedule>(), u"cmdClose"_s).clicked();
    EXPECT_TRUE(hand::waitUntil([&] { return cells(lastRow(), {4}) == u"BOX150"_s; }));
    grid().setRow(0);
    EXPECT_NE(grid().cellBackColor(), modCommon::PresentColor(modCommon::YELLOW));
}

// Scrap may be entered before the good pieces, but there is never more than the order was to make.
TEST_F(RecordingTest, MoreScrapThanTheOrderIsAskedAbout) {
    rows(u"UPDATE z9sche SET Target=3360 WHERE OrderId='%1'"_s.arg(orderId));
    // Only the first 12 characters are compared, so the rest of the message may differ.
    const QString question =
        VarnekLan::GetMessageText(u"BadMoreThanOrder"_s, u"3360"_s, u"9999"_s, orderId).left(12);
    const double before = made(orderId);
    // 9999 is above the target of 3360, is asked about and refused with No. 3360 just reaches it
    // and passes unasked, so one message remains and the made quantity falls by 3360 only.
    for (const QString &quantity : {u"9999"_s, u"3360"_s}) {
        answers = {VarnekLan::No};
        willType({quantity});
        press(u"cmdIns1Scra"_s);
        choose(u"Nepodarky"_s);
    }
    ASSERT_EQ(told.size(), 1) << told.join(u'|').toStdString();
    // Taken out rather than read, so that told is empty again for the correction below.
    EXPECT_EQ(told.takeFirst().left(12), question);
    EXPECT_EQ(made(orderId), before - 3360);

    press(u"cmdEditProd"_s);
    answers = {VarnekLan::No};
    // A correction meets the same limit as a new entry: refused with No, it leaves the order's
    // quantity as it was.
    enter(u"txtQ"_s, u"9999"_s, 0);
    press(u"cmdModify"_s);
    ASSERT_EQ(told.size(), 1) << told.join(u'|').toStdString();
    EXPECT_EQ(told[0].left(12), question);
    EXPECT_EQ(made(orderId), before - 3360);
}

// On other machines the same number may stand for another product.
TEST_F(RecordingTest, AnOrderNumberBringsWhatThisMachineMakes) {
    // The second order has the same number but belongs to machine A1 (A1 and then the stamp
    // 20240101000000) and makes BOX200.
    rows(u"UPDATE z9mach SET LimProdToSche=1; INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod) VALUES "
         "('X','A120240101000000','%1','BOX200')"_s.arg(orderId));
    window.StrId_Process.clear();
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s}));
    press(u"cmdEditProd"_s);
    // A number that no order has goes first; the entries must still end on PK01's own BOX100, not
    // on A1's BOX200.
    for (const QString &number : {u"UNKNOWN"_s, orderId}) {
        enter(u"txtPN"_s, number);
        emit control<ui::TextBox>(u"txtPN"_s).lostFocus();
    }
    EXPECT_EQ(control<ui::TextBox>(u"txtProductId"_s).text(), u"BOX100"_s);
}

// A machine that produces for orders: their targets count, and their rules.
TEST_F(RecordingTest, OrdersLimitWhatIsRecorded) {
    // With 95 of 100 made, 10 more would give 105 and are refused, while 5 more reach 100 exactly
    // and only raise the question whether the order should finish.
    rows(u"UPDATE z9mach SET LimProdToSche=1; UPDATE z9sche SET QT=95,Target=100 WHERE OrderId='%1'"_s.arg(
        orderId));
    // The role is taken from the person in memory only, so that going over the target is refused
    // here.
    logOn(u"DCLARK"_s, exceeds);
    window.StrId_Process.clear();
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s}));
    willType({u"10"_s});
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(told, QStringList(VarnekLan::GetMessageText(u"Max_QtOrder"_s, u"100"_s, u"105"_s)));
    EXPECT_EQ(made(orderId), 95);

    told.clear();
    answers = {VarnekLan::No}; // the order does not end yet
    willType({u"5"_s});
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(told, QStringList(VarnekLan::GetMessageText(u"OrderShouldFinish"_s, u"100"_s, u"100"_s)));
    EXPECT_EQ(made(orderId), 100);

    // Who ends it finds it chosen.
    logOn(u"SHORVAT"_s);
    // The one No is used up, so whatever is asked now gets Yes, and the list of orders opens with
    // its end button enabled.
    willType({u"5"_s});
    press(u"cmdIns1Prod"_s);
    auto &orders = the<frmViewSchedule>();
    EXPECT_TRUE(hand::waitUntil([&] { return orders.visible(); }));
    EXPECT_TRUE(hand::control<TarskButton>(orders, u"cmdEnd"_s).enabled()) << told.join(u'|').toStdString();
    orders.hide();
}

TEST_F(RecordingTest, WhoRecordsWithoutAnOrderReadsWhereToStartOne) {
    // The old records stay but lose their order numbers; otherwise they would still point to an
    // order that is gone.
    rows(
        u"UPDATE z9mach SET LimProdToSche=1; UPDATE z9tspr SET PN=''; DELETE FROM z9scst; DELETE FROM z9sche"_s);
    window.StrId_Process.clear();
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s}));
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(told, QStringList(VarnekLan::GetMessageText(u"NoOrderWasRunning"_s,
                                                          VarnekLan::TranslateText(u"ViewSchedule"_s))));
}

// On a new machine, no product stands in the entries, either.
TEST_F(RecordingTest, WithoutAnOrderNoProductIsAskedFor) {
    // Here the records go as well, so none of them can supply a product. The message about the
    // order must be the only one.
    rows(u"UPDATE z9mach SET LimProdToSche=1; DELETE FROM z9tspr; DELETE FROM z9scst; DELETE FROM z9sche"_s);
    window.StrId_Process.clear();
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s}));
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(told, QStringList(VarnekLan::GetMessageText(u"NoOrderWasRunning"_s,
                                                          VarnekLan::TranslateText(u"ViewSchedule"_s))));
}

// A record without an order joins the one that was running, when its empty cell is pressed.
TEST_F(RecordingTest, AForgottenOrderIsOffered) {
    clockwork::freezeAt(clockwork::localNow());
    clockwork::step(2000); // the plant's last record is of this second
    willType({u"5"_s});
    press(u"cmdIns1Prod"_s);
    const QString id = cells(lastRow(), {16});
    // Only this record loses its order; column 16 of the grid holds the record's Id.
    rows(u"UPDATE z9mach SET LimProdToSche=1; UPDATE z9tspr SET PN='' WHERE Id='%1'"_s.arg(id));
    // Read after the record has lost its order, so the 5 added at the end come from joining alone.
    const double before = made(orderId);
    window.StrId_Process.clear();
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s}));
    press(u"cmdEditProd"_s);
    const auto pressOrder = [&](int row) { hand::click(grid(), grid().cellRect(row, 2).center()); };
    // Starts one row higher, so that the arrow key can reach the record without an order. Arriving
    // there by key must ask nothing; only a press on the cell does.
    pressOrder(lastRow() - 1);
    hand::key(window, Qt::Key_Down);
    EXPECT_EQ(told, QStringList()) << "who only walks through the list is not asked";
    pressOrder(lastRow()); // unmarks it
    pressOrder(lastRow());
    EXPECT_EQ(told.size(), 1) << told.join(u'|').toStdString();
    EXPECT_EQ(ownRecords(), orderId + u"\tBOX100\t5\t5"_s);
    EXPECT_EQ(made(orderId), before + 5);
}

// What moves to an order gets its product and its fields.
TEST_F(RecordingTest, AnOrderLendsItsFields) {
    clockwork::freezeAt(clockwork::localNow());
    ASSERT_TRUE(window.ShowIt({.machine = u"IM01"_s}));
    // Each press asks twice, for the quantity and then for the lot. The clock moves on before
    // each, so the two records never share a stamp.
    for (const QString &lot : {u"LOT-7"_s, u"LOT-8"_s}) {
        clockwork::step(2000);
        willType({u"5"_s, lot});
        press(u"cmdIns1Prod"_s);
    }
    const QStringList order = rows(u"SELECT s.Id,s.OrderId FROM z9sche s JOIN z9macs m ON m.PN=s.OrderId "
                                   "WHERE m.Id='IM01' AND s.MachDate LIKE 'IM01%'"_s)
                                  .split(u'\t');
    // One row gives two parts; no row gives one and two rows give three, so this also makes sure
    // that exactly one order was found.
    ASSERT_EQ(order.size(), 2);
    // z9prfi holds the fields of orders and of records alike, told apart by whose Id stands in
    // Id2. The order gets a lot that neither record has.
    rows(u"UPDATE z9mach SET LimProdToSche=1; UPDATE z9tspr SET PN='' WHERE Id_Author='SHORVAT'; "
         "DELETE FROM z9prfi WHERE Id2='%1'; INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES "
         "('V1','%1','HOUS100-LOT','OF-ORDER')"_s.arg(order[0]));
    const auto lots = [] {
        return rows(u"SELECT v.Val FROM z9prfi v JOIN z9tspr r ON r.Id=v.Id2 WHERE r.Id_Author='SHORVAT' AND "
                    "v.Id_Field='HOUS100-LOT' ORDER BY v.Val"_s);
    };
    window.StrId_Process.clear();
    ASSERT_TRUE(window.ShowIt({.machine = u"IM01"_s}));
    press(u"cmdEditProd"_s);
    asked.clear();
    // Nothing to type: a keypad that opens now is noted in asked and cancelled, which the empty
    // asked further down would reveal.
    willType({});
    hand::key(window, Qt::Key_Up);
    enter(u"txtPN"_s, order[1]);
    press(u"cmdModify"_s);
    EXPECT_EQ(lots().count(u"OF-ORDER"_s), 1) << told.join(u'|').toStdString();
    // Both records are without an order again, so in the next step both have to move.
    rows(u"UPDATE z9tspr SET PN='' WHERE Id_Author='SHORVAT'"_s);

    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
    hand::key(window, Qt::Key_Up);
    enter(u"txtPN"_s, order[1]);
    press(u"cmdModify"_s);
    EXPECT_EQ(lots(), u"OF-ORDER\nOF-ORDER"_s) << told.join(u'|').toStdString();
    EXPECT_EQ(asked, QStringList());

    // What was there already keeps its own.
    rows(u"UPDATE z9tspr SET PN='' WHERE Id='%1'; UPDATE z9prfi SET Val='OWN' WHERE Id2='%2' AND "
         "Id_Field='HOUS100-LOT'"_s.arg(cells(lastRow(), {16}), cells(lastRow() - 1, {16})));
    window.StrId_Process.clear();
    ASSERT_TRUE(window.ShowIt({.machine = u"IM01"_s}));
    press(u"cmdEditProd"_s);
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
    hand::key(window, Qt::Key_Up);
    hand::key(window, Qt::Key_Up);
    enter(u"txtPN"_s, order[1]);
    press(u"cmdModify"_s);
    // Both marked records were given the order, but only the last one had lost it and moved. The
    // one above belonged to it already, so its OWN is not overwritten.
    EXPECT_EQ(lots(), u"OF-ORDER\nOWN"_s) << told.join(u'|').toStdString();
}

// The list of orders starts one: the machine makes its product from now on.
TEST_F(RecordingTest, AnOrderBringsItsProduct) {
    // Needs an order for another product than PK01 makes now, or the change of product would show
    // nothing.
    const QStringList order = rows(u"SELECT Id,OrderId,Id_Prod FROM z9sche WHERE MachDate LIKE 'PK01%' AND "
                                   u"Status=1 AND Id_Prod<>(SELECT "
                                   "Id_Prod FROM z9macs WHERE Id='PK01') LIMIT 1"_s)
                                  .split(u'\t');
    ASSERT_EQ(order.size(), 3);
    ui::Form from(u"frmFrom"_s);
    from.showModeless();
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .returnTo = &from}));
    control<ui::TextBox>(u"txtPN"_s).setText(order[1]);
    // The link is the order's Id, not its number, which several orders may share.
    const auto changed = window.ProdChange(
        order[2], {.link = order[0], .isNewProduct = true, .startsOrder = true, .keepsOrder = true});
    EXPECT_TRUE(changed.isStored);
    EXPECT_EQ(told + asked, QStringList());
    // Starting writes a record at once with quantity 0, so the new product is known before a piece
    // is counted.
    EXPECT_EQ(rows(u"SELECT PN,Id_Prod,QT,Paused FROM z9tspr WHERE Id_Author='SHORVAT'"_s),
              order[1] + u'\t' + order[2] + u"\t0\t2"_s);
    EXPECT_TRUE(from.visible() && !window.visible());
}
