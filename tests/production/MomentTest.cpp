// A record belongs to one moment: its product and its order are what the machine made then.
#include "data/record/activeProduction.h"
#include "tests/production/RecordingTest.h"

using VarnekUtiCommon::GetNowStamp;
using VarnekUtiCommon::StampAfter;

// The machine makes BOX100 for an order; then the next one is started for BOX150.
class MomentTest : public RecordingTest {
protected:
    // The clock stands still from here on and moves only by the steps that a test makes, so
    // expected stamps can be worked out to the second. GetNowStamp is read after the step, so the
    // planned order NEXT-1 (Status 1, for BOX150) gets the later second.
    MomentTest() {
        clockwork::freezeAt(clockwork::localNow());
        clockwork::step(2000); // the plant's last record is of this second
        rows(u"INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Status,Target) VALUES "
             "('N','PK01%1','NEXT-1','BOX150',1,100)"_s.arg(GetNowStamp()));
    }
    // As somebody does it at another terminal.
    void startNext() {
        // The start gets a second of its own. If the clock stands at T, the next order starts at
        // T+2 and the method returns at T+4; tests that take a stamp before and after the call
        // count on this.
        clockwork::step(2000);
        const QString now = GetNowStamp();
        // Orders, their status rows and a production row R without a quantity change together, all
        // with the same stamp. Nothing is signalled to the window: a test that wants that emits
        // changed() itself. S1, S2 and R are fixed Ids, so a test that calls this in a loop
        // deletes them before the next round.
        rows(u"UPDATE z9sche SET Status=3 WHERE OrderId='%1'; UPDATE z9sche SET Status=2,Started='%2' WHERE "
             u"Id='N'; "
             "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) SELECT 'S1',Id,'PK01',3,'%2' FROM z9sche "
             "WHERE "
             "OrderId='%1' UNION ALL SELECT 'S2','N','PK01',2,'%2'; INSERT INTO z9tspr "
             "(Id,MachDate,Id_Prod,PN,Paused) VALUES ('R','PK01%2','BOX150','NEXT-1',2)"_s.arg(orderId, now));
        // What is recorded next is two seconds later than the start, so that sorting by MachDate
        // never has to decide between the start and the pieces.
        clockwork::step(2000);
    }
    void endOrder() {
        clockwork::step(2000);
        // The order ends with Status 5 and no other is started, so that the machine is left
        // without one. The status row takes the Id S1, as in startNext, so one test can't use both
        // without deleting it.
        rows(u"UPDATE z9sche SET Status=5 WHERE OrderId='%1'; INSERT INTO z9scst "
             u"(Id,Id2,Id_Mach,Status,Created) "
             u"SELECT 'S1',Id,'PK01',5,'%2' FROM z9sche WHERE OrderId='%1'"_s.arg(orderId, GetNowStamp()));
        clockwork::step(2000);
    }
    void recordGood(const QString &quantity) {
        // The answer has to be queued before the press, since the question for the quantity is
        // asked while the press is still being handled.
        willType({quantity});
        press(u"cmdIns1Prod"_s);
        watch.stop();
        // Two records of one test thus never share a second, and own() lists them in the order in
        // which they were made.
        clockwork::step(2000);
    }
    // Product, order and quantity as one text, for instance "BOX150 NEXT-1 0". An empty order
    // leaves two spaces in a row, so a missing field can't be mistaken for another one.
    QString entries() const {
        QStringList texts;
        for (const QString &name : {u"txtProductId"_s, u"txtPN"_s})
            texts << control<ui::TextBox>(name).text();
        return texts.join(u' ') + u' ' + control<ui::TextBox>(u"txtQ"_s, 0).text();
    }
    // The entries may follow a change only after some events were handled, hence the waiting.
    // Where a test reads entries() at once, they must be right already.
    bool willShow(const QString &texts) const {
        return hand::waitUntil([&] { return entries() == texts; });
    }
    // Only what was recorded under SHORVAT counts: rows that the tests insert by SQL (R, X1, X2)
    // have no author and don't appear. Columns are parted by tabs and records by line breaks;
    // records of the same second are sorted by Created. No record at all gives an empty text.
    static QString own() {
        return rows(
            u"SELECT Id_Prod,PN,QT FROM z9tspr WHERE Id_Author='SHORVAT' ORDER BY MachDate,Created,Id"_s);
    }
    static QString message(const QString &key) { return VarnekLan::GetMessageText(key); }
};

// The record just made is marked by itself: "Modify" must not move it to the next order.
TEST_F(MomentTest, PiecesAreOfTheNextOrderOnceItIsStarted) {
    const QString before = u"BOX100 "_s + orderId;
    recordGood(u"5"_s);
    press(u"cmdEditProd"_s);
    window.showModeless();
    // The window is hidden while the order changes and no signal is emitted, so the entries have
    // to be brought up to date when it is shown again.
    window.hide();
    startNext();
    window.showModeless();
    ASSERT_TRUE(willShow(u"BOX150 NEXT-1 0"_s)) << entries().toStdString();
    // With "Modify" off no record is chosen any more. The 7 pieces must become a second record,
    // and the 5 of BOX100 stay untouched.
    EXPECT_FALSE(control(u"cmdModify"_s).enabled());
    enter(u"txtQ"_s, u"7"_s, 0);
    press(u"cmdInsert"_s);
    EXPECT_EQ(own(), u"BOX100\t%1\t5\nBOX150\tNEXT-1\t7"_s.arg(orderId)) << told.join(u'|').toStdString();
}

TEST_F(MomentTest, TheEntriesFollowWhatOthersStart) {
    recordGood(u"5"_s);
    press(u"cmdEditProd"_s);
    window.showModeless();
    // Here the window stays open, so the signal that follows is what has to bring the entries to
    // the next order, without any press.
    startNext();
    emit plantChanges().changed(PlantChanges::Orders, u"PK01"_s, GetNowStamp());
    EXPECT_TRUE(willShow(u"BOX150 NEXT-1 0"_s)) << entries().toStdString();
}

TEST_F(MomentTest, PiecesThatWereTypedBeforeTheNextOrderAreOfTheFormerOne) {
    // Both orders may be for the same product: with BOX100 twice, only the order number tells
    // whether the pieces went to the right one. Each product is tried with LimProdToSche 0 and 1.
    for (const auto &[next, needsOrder] : {std::pair(u"BOX150"_s, 0), std::pair(u"BOX100"_s, 0),
                                           std::pair(u"BOX150"_s, 1), std::pair(u"BOX100"_s, 1)}) {
        rows(u"UPDATE z9mach SET LimProdToSche=%1"_s.arg(needsOrder));
        // Puts the plant back to where the round began: the first order runs, N is planned again
        // with this round's product, and the rows of startNext are gone, so that it can insert
        // them anew.
        rows(
            u"DELETE FROM z9tspr WHERE Id='R' OR Id_Author='SHORVAT'; DELETE FROM z9scst WHERE Id IN "
            u"('S1','S2'); "
            "UPDATE z9sche SET Status=1,Id_Prod='%1' WHERE Id='N'; UPDATE z9sche SET Status=2 WHERE OrderId='%2'"_s
                .arg(next, orderId));
        ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .refresh = true}));
        press(u"cmdEditProd"_s);
        window.showModeless();
        ASSERT_TRUE(willShow(u"BOX100 %1 0"_s.arg(orderId))) << entries().toStdString();
        enter(u"txtQ"_s, u"7"_s, 0);
        startNext();
        // startNext writes BOX150 into R whatever the round's product is, so this is put right
        // before the window is told to look.
        rows(u"UPDATE z9tspr SET Id_Prod='%1' WHERE Id='R'"_s.arg(next));
        emit plantChanges().changed(PlantChanges::Orders, u"PK01"_s, GetNowStamp());
        // The next order started at T and startNext went on to T+2, so three seconds back is T-1,
        // the last second of the former order. Because a quantity was already typed, the time
        // entry is set to that moment instead of the entries moving on.
        const QString last = VarnekUtiCommon::StampToTimeText(StampAfter(GetNowStamp(), -3));
        EXPECT_TRUE(hand::waitUntil([&] { return control<ui::TextBox>(u"txtTime"_s).text() == last; }));
        EXPECT_TRUE(willShow(u"BOX100 %1 7"_s.arg(orderId))) << entries().toStdString();
        press(u"cmdInsert"_s);
        EXPECT_EQ(own(), u"BOX100\t%1\t7"_s.arg(orderId)) << told.join(u'|').toStdString();
        EXPECT_EQ(std::exchange(told, {}), QStringList());
        // Once the typed pieces are stored nothing holds the entries back, and they go on to the
        // running order with a quantity of 0.
        EXPECT_TRUE(willShow(next + u" NEXT-1 0"_s)) << entries().toStdString();
    }
}

// The record just made is of the next order; the typed minutes already belong to the one before.
TEST_F(MomentTest, WhoTypesAnEarlierTimeGoesOnWithItsSeconds) {
    // Taken before startNext and a minute back, so this moment surely lies in the first order.
    const QString before = StampAfter(GetNowStamp(), -60);
    startNext();
    recordGood(u"5"_s);
    press(u"cmdEditProd"_s);
    window.showModeless();
    auto &time = control<ui::TextBox>(u"txtTime"_s);
    hand::click(time);
    // Characters 8 to 11 of a stamp are hours and minutes: at 14:30:15 this types "1430".
    hand::type(time, before.mid(8, 4));
    ASSERT_TRUE(willShow(u"BOX100 %1 0"_s.arg(orderId))) << entries().toStdString();
    // The entries have just changed to the former order because of the minutes. That must not
    // disturb the time box: the two digits have to land behind what was typed, as in 14:30:07.
    hand::type(time, u"07"_s);
    EXPECT_EQ(time.text(), u"%1:%2:07"_s.arg(before.mid(8, 2), before.mid(10, 2)));
}

// The station is away, and nobody tells the window.
TEST_F(MomentTest, PiecesAreNeverOfTheFormerProductWithoutTheStation) {
    recordGood(u"5"_s);
    startNext();
    // No signal was emitted after startNext, yet this record has to be of BOX150. The large button
    // must look up what runs when it is pressed.
    recordGood(u"6"_s);
    press(u"cmdEditProd"_s);
    // A third product comes up, again without a signal, and its row names no order. That is why
    // the last expected record has an empty field between HOUS100 and 7.
    rows(u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,Paused) VALUES ('X1','PK01%1','HOUS100',2)"_s.arg(
        GetNowStamp()));
    clockwork::step(2000);
    enter(u"txtQ"_s, u"7"_s, 0);
    willType({u"LOT-7"_s});
    press(u"cmdInsert"_s);
    EXPECT_EQ(own(), u"BOX100\t%1\t5\nBOX150\tNEXT-1\t6\nHOUS100\t\t7"_s.arg(orderId))
        << told.join(u'|').toStdString();
}

TEST_F(MomentTest, LatePiecesAreOfTheOrderOfTheChosenRecord) {
    recordGood(u"5"_s);
    // Column 17 holds the record's stamp, which is compared with MachDate further down.
    const QString time = cells(lastRow(), {17});
    startNext();
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .refresh = true}));
    press(u"cmdEditProd"_s);
    // The last row is by now that of the order just started, so the record of the 5 pieces is the
    // one before it.
    hand::click(grid(), grid().cellRect(lastRow() - 1, 1).center());
    enter(u"txtQ"_s, u"3"_s, 0);
    press(u"cmdInsert"_s);
    EXPECT_EQ(own(), u"BOX100\t%1\t5\nBOX100\t%1\t3"_s.arg(orderId)) << told.join(u'|').toStdString();
    // Two records of one second: the late pieces took over the stamp of the chosen record. With
    // the present time they would stand behind the start of BOX150.
    EXPECT_EQ(
        rows(u"SELECT COUNT(*) FROM z9tspr WHERE MachDate='PK01%1' AND Id_Author='SHORVAT'"_s.arg(time)),
        u"2"_s);
    EXPECT_TRUE(willShow(u"BOX150 NEXT-1 0"_s)) << entries().toStdString();
    enter(u"txtQ"_s, u"4"_s, 0);
    press(u"cmdInsert"_s);
    EXPECT_EQ(cells(lastRow(), {2, 3, 4}), u"NEXT-1 4 BOX150"_s) << "the machine goes on with its product";
}

// At the present time they would be the last that was made, and the machine went on with their product.
TEST_F(MomentTest, PiecesOfATypedFormerOrderAreMadeWhileItWorked) {
    // The first order still works at this second T. startNext starts the next one at T+2, so the
    // last second of the former order is T+1, which is what both checks below expect.
    const QString time = GetNowStamp();
    startNext();
    press(u"cmdEditProd"_s);
    ASSERT_TRUE(willShow(u"BOX150 NEXT-1 0"_s)) << entries().toStdString();
    enter(u"txtPN"_s, orderId);
    enter(u"txtProductId"_s, u"BOX100"_s);
    // The product is taken over when its box is left, so the signal is given by hand after the
    // text was entered.
    emit control<ui::TextBox>(u"txtProductId"_s).lostFocus();
    enter(u"txtQ"_s, u"3"_s, 0);
    press(u"cmdInsert"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(rows(u"SELECT MachDate,Id_Prod,PN,QT FROM z9tspr WHERE Id_Author='SHORVAT'"_s),
              u"PK01%1\tBOX100\t%2\t3"_s.arg(StampAfter(time, 1), orderId));
    EXPECT_TRUE(willShow(u"BOX150 NEXT-1 0"_s)) << entries().toStdString();

    // Somebody had recorded them for the present order.
    enter(u"txtQ"_s, u"4"_s, 0);
    // These 4 pieces go to the present order first. "Modify" then has to move not only product and
    // order but also the stamp, back to T+1.
    press(u"cmdInsert"_s);
    enter(u"txtPN"_s, orderId);
    enter(u"txtProductId"_s, u"BOX100"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(rows(u"SELECT MachDate,Id_Prod,PN FROM z9tspr WHERE QT=4 AND Id_Author='SHORVAT'"_s),
              u"PK01%1\tBOX100\t%2"_s.arg(StampAfter(time, 1), orderId));
    // Both records now lie before the start of NEXT-1, so the machine's product is still that of
    // the running order.
    EXPECT_EQ(modMain::GetMachineActiveProduction(u"PK01"_s, GetNowStamp()).Id_Prod, u"BOX150"_s);
}

TEST_F(MomentTest, AForgottenRecordIsOfWhatWasMadeInThatShift) {
    // The beginning of the shift that is shown serves as the end of the one before, into which the
    // forgotten pieces are to be recorded.
    const QString end = window.StrDateTime;
    // One product two hours before the end and another one hour before it. The Ids are written in
    // mixed case on purpose: the entries have to show HOUS100 and BOX150.
    rows(u"DELETE FROM z9tspr WHERE MachDate LIKE 'PK01%'; INSERT INTO z9tspr (Id,MachDate,Id_Prod,PN,QT) "
         u"VALUES ('X1','PK01%1','Hous100','OLD-1',9),"
         "('X2','PK01%2','box150','OLD-2',9)"_s.arg(StampAfter(end, -7200), StampAfter(end, -3600)));
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .from = StampAfter(end, -8 * 3600), .to = end}));
    press(u"cmdEditProd"_s);
    // Without a typed time the last product of that shift is proposed, not what the machine makes
    // today.
    EXPECT_EQ(entries(), u"BOX150 OLD-2 0"_s);
    // 5400 seconds are an hour and a half before the end, which is after OLD-1 (7200) and before
    // OLD-2 (3600), so OLD-1 was being made.
    enter(u"txtTime"_s, VarnekUtiCommon::StampToTimeText(StampAfter(end, -5400)));
    EXPECT_TRUE(willShow(u"HOUS100 OLD-1 0"_s)) << entries().toStdString();
    enter(u"txtQ"_s, u"2"_s, 0);
    willType({u"LOT-7"_s});
    press(u"cmdInsert"_s);
    EXPECT_EQ(own(), u"HOUS100\tOLD-1\t2"_s) << told.join(u'|').toStdString();
}

// "No" leaves everything as it was typed, so that the time can be typed, too.
TEST_F(MomentTest, AnOrderThatDoesNotFitIsAskedAbout) {
    // An order for the right product that is already finished: of those with Status 5, the one
    // that was started last.
    const QString ended = rows(u"SELECT OrderId FROM z9sche WHERE MachDate LIKE 'PK01%' AND Status=5 AND "
                               "Id_Prod='BOX100' ORDER BY Started DESC LIMIT 1"_s);
    press(u"cmdEditProd"_s);
    // The third case has to stay last, since it is the one that stores a record and the first two
    // check that there is none.
    const struct {
        QString product;
        QString order;
        QStringList told;
    } cases[] = {
        {u"BOX150"_s,
         orderId,
         {VarnekLan::GetMessageText(u"OrderForOtherSure"_s, orderId, u"BOX100"_s, u"BOX150"_s)}},
        {u"BOX100"_s, ended, {message(u"NeedCurrentOrderSure"_s)}},
        {u"BOX100"_s, u"X-1"_s, {}}, // only a number
    };
    for (const auto &c : cases) {
        enter(u"txtProductId"_s, c.product);
        emit control<ui::TextBox>(u"txtProductId"_s).lostFocus();
        enter(u"txtPN"_s, c.order);
        enter(u"txtQ"_s, u"3"_s, 0);
        told.clear();
        const bool asksAboutChange = c.product == u"BOX100"_s; // from the running one
        // For BOX100 the change away from the running order is asked about first and gets a Yes,
        // so the answers are Yes, No. For BOX150 mid(1) drops the Yes, and the only question gets
        // the No.
        answers = QList<int>{VarnekLan::Yes}.mid(asksAboutChange ? 0 : 1) + QList<int>{VarnekLan::No};
        press(u"cmdInsert"_s);
        // Where the change was asked about, that first message is skipped, and the rest has to be
        // the case's own question. The index of the case is printed on failure.
        EXPECT_EQ(told.mid(asksAboutChange ? 1 : 0), c.told) << &c - cases;
        if (c.told.isEmpty())
            continue;
        EXPECT_EQ(own(), QString());
        EXPECT_EQ(entries(), c.product + u' ' + c.order + u" 3"_s);
    }
    // X-1 is no order that the plant knows, so there is nothing it could contradict, and it is
    // stored as typed.
    EXPECT_EQ(own(), u"BOX100\tX-1\t3"_s);
}

TEST_F(MomentTest, PiecesWithoutAnOrderAreNoticed) {
    recordGood(u"5"_s);
    endOrder();
    // The question for the 5 pieces was asked while the order still ran; only those after its end
    // are looked at.
    asked.clear();
    recordGood(u"6"_s);
    recordGood(u"7"_s);
    const QString sign = VarnekLan::TranslateText(u"NoOrder"_s);
    // value() gives an empty text if nothing was asked, so a missing question fails the check
    // instead of ending the test.
    EXPECT_TRUE(asked.value(0).contains(sign)) << asked.join(u'|').toStdString();
    EXPECT_FALSE(asked.value(1).contains(sign)) << "it is known by now";
}

// A second press would store them twice, and nobody means no pieces.
TEST_F(MomentTest, ASlipOfTheFingerIsAskedAbout) {
    press(u"cmdEditProd"_s);
    enter(u"txtQ"_s, u"25"_s, 0);
    press(u"cmdInsert"_s);
    EXPECT_EQ(told, QStringList());
    // The second press with unchanged entries has to ask, and No must keep the pieces from being
    // stored twice.
    answers = {VarnekLan::No};
    press(u"cmdInsert"_s);
    EXPECT_EQ(std::exchange(told, {}), QStringList(message(u"RecordSameAgain"_s)));
    answers = {VarnekLan::No};
    enter(u"txtPN"_s, u"X-1"_s); // who changes something else has made no more pieces
    press(u"cmdInsert"_s);
    EXPECT_EQ(std::exchange(told, {}), QStringList(message(u"RecordSameAgain"_s)));
    press(u"cmdDelete"_s);
    // Only what the next press asks is to be counted, not what the deletion said. The deletion
    // leaves no quantity behind, so that press is about zero pieces.
    told.clear();
    answers = {VarnekLan::No};
    press(u"cmdInsert"_s);
    EXPECT_EQ(told, QStringList(message(u"TSPRQtZero"_s)));
    EXPECT_EQ(own(), QString());
}

// To enter it again, as a rule. In haste nobody looks at the order.
TEST_F(MomentTest, WhoDeletesARecordOfTheFormerOrderStaysThere) {
    recordGood(u"50"_s);
    startNext();
    recordGood(u"3"_s);
    press(u"cmdEditProd"_s);
    window.showModeless();
    hand::click(grid(), grid().cellRect(lastRow() - 1, 1).center());
    press(u"cmdDelete"_s);
    enter(u"txtQ"_s, u"5"_s, 0);
    told.clear();
    press(u"cmdInsert"_s);
    // One question, whether the pieces take the place of the deleted record. With Yes the 5 stand
    // before the 3 again, although they were typed later.
    EXPECT_EQ(told.size(), 1) << told.join(u'|').toStdString();
    EXPECT_EQ(own(), u"BOX100\t%1\t5\nBOX150\tNEXT-1\t3"_s.arg(orderId));
    EXPECT_TRUE(willShow(u"BOX150 NEXT-1 0"_s)) << entries().toStdString();

    // The counterpart: a deleted record of the running order leaves the entries at that order.
    hand::click(grid(), grid().cellRect(lastRow(), 1).center());
    press(u"cmdDelete"_s);
    EXPECT_TRUE(willShow(u"BOX150 NEXT-1 0"_s)) << entries().toStdString();
    clockwork::step(2000);
    enter(u"txtQ"_s, u"4"_s, 0);
    press(u"cmdInsert"_s);
    EXPECT_EQ(own(), u"BOX100\t%1\t5\nBOX150\tNEXT-1\t4"_s.arg(orderId));

    hand::click(grid(), grid().cellRect(lastRow() - 1, 1).center());
    press(u"cmdDelete"_s);
    enter(u"txtQ"_s, u"6"_s, 0);
    // With No the pieces don't go back to the deleted record's place: the 6 are stored at the
    // present time and for the running order.
    answers = {VarnekLan::No}; // they were made since
    press(u"cmdInsert"_s);
    EXPECT_EQ(own(), u"BOX150\tNEXT-1\t4\nBOX150\tNEXT-1\t6"_s) << told.join(u'|').toStdString();
}

// Nobody may change good quantities of his own: he deletes the record and types it again.
TEST_F(MomentTest, ADeletedQuantityIsEnteredAgainAsWhatItWas) {
    logOn(u"SHORVAT"_s, supervisor);
    ASSERT_TRUE(window.ShowIt({.machine = u"IM01"_s}));
    // Four answers for two records: quantity and lot of the first, then of the second.
    willType({u"6"_s, u"L-17"_s, u"5"_s, u"L-77"_s});
    press(u"cmdIns1Prod"_s);
    clockwork::step(60'000);
    press(u"cmdIns1Prod"_s);
    clockwork::step(60'000);
    // The stamp is read along with quantity and lot, so the comparison also shows that the record
    // came back at its old second.
    const auto made = [] {
        return rows(u"SELECT r.QT,v.Val,r.MachDate FROM z9tspr r JOIN z9prfi v ON v.Id2=r.Id WHERE "
                    "r.Id_Author='SHORVAT' AND v.Id_Field='HOUS100-LOT' ORDER BY r.MachDate"_s);
    };
    QString wanted = made();
    press(u"cmdEditProd"_s);
    window.showModeless();
    hand::click(grid(), grid().cellRect(lastRow() - 1, 1).center());
    press(u"cmdDelete"_s);
    told.clear();
    enter(u"txtQ"_s, u"7"_s, 0);
    willType({{}}); // the lot that is proposed
    press(u"cmdInsert"_s);
    // replace() changes only the first record's "6 L-17" to 7. Its stamp and the whole second
    // record have to be as they were before the deletion.
    EXPECT_EQ(made(), wanted.replace(u"6\tL-17"_s, u"7\tL-17"_s));
    EXPECT_EQ(told.size(), 1) << told.join(u'|').toStdString();
}

// Nobody could enter it again as it was.
TEST_F(MomentTest, AQuantityStaysWhileNobodyKnowsItsLots) {
    logOn(u"SHORVAT"_s, supervisor);
    ASSERT_TRUE(window.ShowIt({.machine = u"IM01"_s}));
    willType({u"6"_s, u"L-17"_s});
    press(u"cmdIns1Prod"_s);
    press(u"cmdEditProd"_s);
    hand::click(grid(), grid().cellRect(lastRow(), 1).center());
    told.clear();
    // Without this table the lots can't be read, so the deletion has to be refused before it
    // removes anything. The table is put back right after the press, since what follows needs it.
    rows(u"RENAME TABLE z9prof TO away"_s);
    press(u"cmdDelete"_s);
    rows(u"RENAME TABLE away TO z9prof"_s);
    EXPECT_EQ(rows(u"SELECT QT FROM z9tspr WHERE Id_Author='SHORVAT'"_s), u"6"_s);
    EXPECT_EQ(told.last(), VarnekLan::TranslateText(u"DatabaseAway"_s));
}

// The granulate has lots of its own in the first record, and that of the pieces in the second one.
TEST_F(MomentTest, ADeletedQuantityIsEnteredAgainWithWhatItWasMadeOf) {
    logOn(u"SHORVAT"_s, supervisor);
    ASSERT_TRUE(window.ShowIt({.machine = u"IM01"_s}));
    // Both records start with the same lot for pieces and granulate. The SQL below then gives the
    // granulate of the first one lots of its own.
    willType({u"6"_s, u"L-1"_s, u"5"_s, u"L-1"_s});
    press(u"cmdIns1Prod"_s);
    clockwork::step(60'000);
    press(u"cmdIns1Prod"_s);
    rows(u"UPDATE z9prfi v JOIN z9tsio i ON i.Id=v.Id2 JOIN z9tspr r ON r.Id=i.Id2 SET v.Val='G-1' WHERE "
         "r.Id_Author='SHORVAT' AND r.QT=6 AND v.Id_Field='PA66-LOT'"_s);
    // The 6 pieces now consist of 1 of G-1 and 1.52 of G-2, together 2.52, which is 0.42 for a
    // piece.
    rows(
        u"UPDATE z9tsio i JOIN z9tspr r ON r.Id=i.Id2 SET i.QT=1 WHERE r.Id_Author='SHORVAT' AND r.QT=6;"
        "INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,QT) SELECT 'Z',MachDate,Id,1,'PA66',1.52 FROM z9tspr "
        "WHERE Id_Author='SHORVAT' AND QT=6;"
        "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('Z','Z','PA66-LOT','G-2')"_s);
    press(u"cmdEditProd"_s);
    // The record that is entered again takes the place of the deleted one, so the row numbers hold
    // for the second round as well.
    for (const int row : {lastRow() - 1, lastRow()}) {
        window.showModeless();
        grid().ensureRowVisible(row);
        hand::click(grid(), grid().cellRect(row, 1).center());
        press(u"cmdDelete"_s);
        enter(u"txtQ"_s, u"7"_s, 0);
        willType({u"L-2"_s});
        press(u"cmdInsert"_s);
    }
    // 7 pieces need 7 * 0.42 = 2.94. The first record keeps 1 of G-1, and the remaining 1.94 are
    // of G-2. In the second the granulate had the lot of the pieces, so it follows them to L-2.
    // Adding 0e0 makes the sum a floating-point number without trailing zeros.
    EXPECT_EQ(
        rows(u"SELECT r.QT,ROUND(i.QT,6)+0e0,v.Val FROM z9tspr r JOIN z9tsio i ON i.Id2=r.Id JOIN z9prfi v "
             "ON v.Id2=i.Id WHERE r.Id_Author='SHORVAT' AND v.Id_Field='PA66-LOT' ORDER BY "
             "r.MachDate,i.Id"_s),
        u"7\t1\tG-1\n7\t1.94\tG-2\n7\t2.94\tL-2"_s)
        << told.join(u'|').toStdString();
}

// Scrap is of the good pieces before it, whose lot was a slip, or their product.
TEST_F(MomentTest, ScrapFollowsAQuantityThatIsEnteredAgain) {
    rows(u"UPDATE z9mach SET LimProdToSche=0"_s);
    logOn(u"SHORVAT"_s, supervisor);
    ASSERT_TRUE(window.ShowIt({.machine = u"IM01"_s}));
    willType({u"6"_s, u"L-1"_s, u"2"_s});
    press(u"cmdIns1Prod"_s);
    clockwork::step(60'000);
    press(u"cmdIns1Scra"_s);
    choose(u"Nepodarky"_s);
    press(u"cmdEditProd"_s);
    // The third round replaces HOUS150 by HOUS150: the product is no longer a change against the
    // deleted record, and the additional question falls away.
    for (const auto &[product, questions] : // one more, since the order is for another product
         {std::pair(u"HOUS100"_s, 2), std::pair(u"HOUS150"_s, 3), std::pair(u"HOUS150"_s, 2)}) {
        told.clear();
        window.showModeless();
        grid().ensureRowVisible(lastRow());
        // The scrap is the last row and the good pieces it was taken from are the one before. Only
        // the good ones are deleted and typed again.
        hand::click(grid(), grid().cellRect(lastRow() - 1, 1).center());
        press(u"cmdDelete"_s);
        enter(u"txtProductId"_s, product);
        enter(u"txtQ"_s, u"6"_s, 0);
        willType({u"L-"_s + product});
        press(u"cmdInsert"_s);
        // The scrap record itself was never touched. What it consumed, 2 pieces, must nevertheless
        // name the new product and the new lot.
        EXPECT_EQ(
            rows(u"SELECT i.Id_Prod,i.QT,v.Val FROM z9tspr r JOIN z9tsio i ON i.Id2=r.Id JOIN z9prfi v ON "
                 "v.Id2=i.Id WHERE r.Id_Author='SHORVAT' AND r.Id_Prod='SCRAP' AND v.Id_Field LIKE '%LOT'"_s),
            u"%1\t2\tL-%1"_s.arg(product));
        EXPECT_EQ(told.size(), questions) << told.join(u'|').toStdString();
    }
}

TEST_F(MomentTest, DeletedScrapIsEnteredAgainAsScrap) {
    willType({u"6"_s});
    press(u"cmdIns1Scra"_s);
    choose(u"Nepodarky"_s);
    press(u"cmdEditProd"_s);
    // Yes puts the scrap back where it was deleted, No records it for the present. In both cases
    // it has to stay scrap, although nobody typed the product again.
    for (const int isNow : {false, true}) {
        window.showModeless();
        hand::click(grid(), grid().cellRect(lastRow(), 1).center());
        press(u"cmdDelete"_s);
        clockwork::step(2000);
        enter(u"txtQ"_s, u"5"_s, 0);
        answers = {isNow ? VarnekLan::No : VarnekLan::Yes};
        press(u"cmdInsert"_s);
        // Takes the first field and everything from the third on, leaving out the order. A second
        // record would show up here as additional text.
        EXPECT_EQ(own().section(u'\t', 0, 0) + own().section(u'\t', 2), u"SCRAP5"_s)
            << told.join(u'|').toStdString();
        EXPECT_EQ(told.last().count(u"SCRAP, "_s + orderId), 2) << "the deleted one, and the one of now";
    }
}

TEST_F(MomentTest, WhoTypesAnotherProductAfterADeletionMeansNow) {
    rows(u"UPDATE z9mach SET LimProdToSche=0"_s);
    recordGood(u"5"_s);
    press(u"cmdEditProd"_s);
    window.showModeless();
    hand::click(grid(), grid().cellRect(lastRow(), 1).center());
    press(u"cmdDelete"_s);
    // A minute passes, so that the stamp tells the place of the deleted record from the present
    // time. Another product means the present, even though a deletion came just before.
    clockwork::step(60'000);
    enter(u"txtProductId"_s, u"BOX150"_s);
    press(u"cmdInsert"_s);
    EXPECT_EQ(rows(u"SELECT Id_Prod,MachDate FROM z9tspr WHERE Id_Author='SHORVAT'"_s),
              u"BOX150\tPK01"_s + GetNowStamp())
        << told.join(u'|').toStdString();
}

// The pieces keep their lot, and have the weight of the right product.
TEST_F(MomentTest, ADeletedQuantityIsEnteredAgainAsAnotherProduct) {
    rows(u"UPDATE z9mach SET LimProdToSche=0"_s);
    ASSERT_TRUE(window.ShowIt({.machine = u"IM01"_s}));
    willType({u"6"_s, u"L-17"_s});
    press(u"cmdIns1Prod"_s);
    press(u"cmdEditProd"_s);
    window.showModeless();
    hand::click(grid(), grid().cellRect(lastRow(), 1).center());
    press(u"cmdDelete"_s);
    enter(u"txtProductId"_s, u"HOUS150"_s);
    enter(u"txtQ"_s, u"6"_s, 0);
    // One empty answer: the proposed lot is accepted, which has to be that of the deleted record.
    willType({{}});
    press(u"cmdInsert"_s);
    // The field names contain the product, so values left under the former product would not be
    // found. Sorted by name the lot comes before the weight.
    EXPECT_EQ(rows(u"SELECT v.Val FROM z9prfi v JOIN z9tspr r ON r.Id=v.Id2 WHERE r.Id_Author='SHORVAT' AND "
                   "v.Id_Field IN ('HOUS150-LOT','HOUS150-WEIGHT') ORDER BY v.Id_Field"_s),
              u"L-17\n0.61"_s)
        << told.join(u'|').toStdString();
}

// The machine counts, and this person may not type quantities: a record of none changes its order.
TEST_F(MomentTest, WhoMayNotTypeQuantitiesIsNotAskedAboutNone) {
    rows(u"UPDATE z9mach SET Man=1"_s);
    logOn(u"SHORVAT"_s, exceeds | supervisor);
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .refresh = true}));
    press(u"cmdEditProd"_s);
    ASSERT_FALSE(control<ui::TextBox>(u"txtQ"_s, 0).enabled());
    answers = {VarnekLan::No};
    press(u"cmdInsert"_s);
    EXPECT_EQ(std::exchange(told, {}), QStringList(message(u"TSPRQtZero"_s))) << "nothing was typed";
    // The changed order gives the record without pieces a purpose, so zero is no longer asked
    // about and a record of 0 is stored.
    enter(u"txtPN"_s, u"X-1"_s);
    press(u"cmdInsert"_s);
    EXPECT_FALSE(told.contains(message(u"TSPRQtZero"_s)));
    EXPECT_EQ(own(), u"BOX100\tX-1\t0"_s) << told.join(u'|').toStdString();
}

// Else "Insert" would record the former record's pieces once more.
TEST_F(MomentTest, WhoChoosesNoRecordAnyMoreBeginsAnew) {
    recordGood(u"5"_s);
    press(u"cmdEditProd"_s);
    window.showModeless();
    auto &several = control<ui::CheckBox>(u"chkMultiselect"_s);
    const auto choose = [&] { hand::click(grid(), grid().cellRect(lastRow(), 1).center()); };
    // Two ways of having no record chosen: a second click on the chosen row, and switching off the
    // choice of several. The second unticks the box, so each round ticks it first.
    for (const auto &leave :
         std::initializer_list<std::function<void()>>{choose, [&] { hand::click(several); }}) {
        several.setValue(ui::CheckTicked);
        choose();
        // An order that differs from the running one, so the check shows that the entries were
        // really set anew and not just left alone.
        enter(u"txtPN"_s, u"X-1"_s);
        leave();
        EXPECT_TRUE(willShow(u"BOX100 %1 0"_s.arg(orderId))) << entries().toStdString();
        EXPECT_FALSE(control(u"cmdModify"_s).enabled());
    }
}

// "Modify" and "Delete" would not mean the row that still looked chosen.
TEST_F(MomentTest, WhoLeavesTheQuantityHasNoRecordChosen) {
    recordGood(u"5"_s);
    EXPECT_EQ(grid().row(), lastRow());
    // An empty list means that the quantity is left without an answer, unlike an empty text, which
    // accepts what is proposed.
    willType({});
    press(u"cmdIns1Prod"_s);
    // The records begin at row 1, so row 0 means that none is chosen.
    EXPECT_EQ(grid().row(), 0);
    press(u"cmdEditProd"_s);
    EXPECT_FALSE(control(u"cmdModify"_s).enabled());
}

// The clock was set back, or shows an hour for the second time: what works now began "later".
TEST_F(MomentTest, PiecesHaveTheirOrderAlsoInAnHourThatComesTwice) {
    startNext();
    // Half an hour back: the next order began two seconds ago, so its start now lies 1798 seconds
    // ahead. Looking only for starts before the present would find the former order.
    clockwork::step(-1'800'000);
    recordGood(u"5"_s);
    EXPECT_EQ(own(), u"BOX150\tNEXT-1\t5"_s) << told.join(u'|').toStdString();
}

// Somebody counts them while the shift ends.
TEST_F(MomentTest, PiecesAreOfTheShiftInWhichTheyWereAskedFor) {
    // Ten seconds before the limit the button is pressed, and twenty seconds pass while the number
    // is asked for. The answer comes ten seconds after the limit, but the record must have the
    // stamp of the press.
    const QString last = StampAfter(window.StrDateTimeLimit, -10);
    clockwork::freezeAt(VarnekUtiCommon::StampToDate(last));
    const auto counting = hand::onceOpen(u"frmEnterNumber"_s, [&] {
        clockwork::step(20'000);
        willType({u"5"_s});
    });
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(rows(u"SELECT MachDate,QT FROM z9tspr WHERE Id_Author='SHORVAT'"_s), u"PK01%1\t5"_s.arg(last))
        << told.join(u'|').toStdString();
}

// Somebody counts them, or looks for the lot, while a colleague starts the next order.
TEST_F(MomentTest, PiecesAreOfTheOrderForWhichTheyWereAskedFor) {
    recordGood(u"5"_s);
    // The latest row makes HOUS100 with X-1 the current product, so the pieces have to go there
    // and not to BOX100, which the first record was for.
    rows(u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,PN,QT) VALUES ('X1','PK01%1','HOUS100','X-1',5)"_s.arg(
        GetNowStamp()));
    for (const bool isTyped : {false, true}) {
        if (isTyped)
            rows(u"DELETE FROM z9tspr WHERE Id='R'; DELETE FROM z9scst WHERE Id IN ('S1','S2')"_s);
        clockwork::step(2000);
        ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .refresh = true}));
        if (isTyped) {
            press(u"cmdEditProd"_s);
            enter(u"txtQ"_s, u"7"_s, 0);
        }
        // The order changes while the question is open. With the large button quantity and lot are
        // asked for; with the typed entries the quantity is already there, so the first question
        // is for the lot.
        const auto meanwhile = hand::onceOpen(u"frmEnterNumber"_s, [&] {
            startNext();
            willType({isTyped ? u"LOT-7"_s : u"6"_s, u"LOT-7"_s});
        });
        press(isTyped ? u"cmdInsert"_s : u"cmdIns1Prod"_s);
        watch.stop();
        EXPECT_EQ(own().section(u'\n', -1), u"HOUS100\tX-1\t%1"_s.arg(isTyped ? 7 : 6))
            << told.join(u'|').toStdString();
        // The pieces are stored after the start of the next order but must not count as the
        // latest, or the machine would go back to HOUS100.
        EXPECT_EQ(modMain::GetMachineActiveProduction(u"PK01"_s, GetNowStamp()).Id_Prod, u"BOX150"_s);
    }
}

TEST_F(MomentTest, PiecesAreOfTheOrderThatEndsWhileTheyAreTyped) {
    // The order is there at the press and gone at the answer. The record keeps it, and nobody is
    // asked about a missing order.
    const auto meanwhile = hand::onceOpen(u"frmEnterNumber"_s, [&] {
        endOrder();
        willType({u"6"_s});
    });
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(own(), u"BOX100\t%1\t6"_s.arg(orderId));
}

// A colleague corrects when the next order began while the person is asked about the quantity.
TEST_F(MomentTest, PiecesOfATypedTimeAreHeldAgainstWhatWorkedThen) {
    const QString before = GetNowStamp();
    startNext();
    // With the same product on both sides, only the order tells the two apart.
    rows(
        u"UPDATE z9sche SET Id_Prod='BOX100' WHERE Id='N'; UPDATE z9tspr SET Id_Prod='BOX100' WHERE Id='R'"_s);
    clockwork::step(60'000);
    press(u"cmdEditProd"_s);
    enter(u"txtTime"_s, VarnekUtiCommon::StampToTimeText(before));
    // The first question moves the start of NEXT-1 to one second before the typed time, so that
    // time now belongs to NEXT-1. The handler runs for the second question too and then writes the
    // same values again.
    VarnekLan::messageBox = [&](const QString &text, int) {
        told << text;
        const QString began = StampAfter(before, -1);
        rows(u"UPDATE z9scst SET Created='%1' WHERE Id IN ('S1','S2'); UPDATE z9sche SET Started='%1' WHERE "
             u"Id='N'; "
             "UPDATE z9tspr SET MachDate='PK01%1' WHERE Id='R'"_s.arg(began));
        return int(VarnekLan::Yes);
    };
    press(u"cmdInsert"_s);
    EXPECT_EQ(told.value(0), message(u"TSPRQtZero"_s));
    // The second question shows that the order was compared with the plant's state after the first
    // answer, not with what was read before it.
    EXPECT_EQ(told.size(), 2) << told.join(u'|').toStdString();
}

// The entries go on to what the machine makes by now only when the question has its answer.
TEST_F(MomentTest, WhatWasAskedAboutIsRecorded) {
    press(u"cmdEditProd"_s);
    window.showModeless();
    enter(u"txtQ"_s, u"7"_s, 0);
    press(u"cmdInsert"_s);
    VarnekLan::messageBox = [this](const QString &text, int) {
        told << text;
        startNext();
        emit plantChanges().changed(PlantChanges::Orders, u"PK01"_s, GetNowStamp());
        // Gives the entries time to move on while the question is still open, which they must not
        // do. The result of the waiting is left to the checks below: both records have to be of
        // BOX100.
        hand::waitUntil([this] { return entries().startsWith(u"BOX150"); }, 200);
        return int(VarnekLan::Yes);
    };
    press(u"cmdInsert"_s);
    EXPECT_EQ(told, QStringList(message(u"RecordSameAgain"_s)));
    EXPECT_EQ(own(), u"BOX100\t%1\t7\nBOX100\t%1\t7"_s.arg(orderId));
    EXPECT_TRUE(willShow(u"BOX150 NEXT-1 0"_s)) << entries().toStdString();
    EXPECT_EQ(modMain::GetMachineActiveProduction(u"PK01"_s, GetNowStamp()).Id_Prod, u"BOX150"_s);
}

TEST_F(MomentTest, NothingIsAddedToAFormerShift) {
    // Ten minutes before the shift that is shown. The record is the only one of the machine, and
    // so it stands in row 1.
    const QString before = StampAfter(window.StrDateTime, -600);
    rows(u"DELETE FROM z9tspr WHERE MachDate LIKE 'PK01%'; INSERT INTO z9tspr (Id,MachDate,Id_Prod,PN,QT) "
         u"VALUES "
         "('X1','PK01%1','BOX100','%2',9)"_s.arg(before, orderId));
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .refresh = true}));
    startNext();
    press(u"cmdEditProd"_s);
    hand::click(grid(), grid().cellRect(1, 1).center());
    enter(u"txtQ"_s, u"3"_s, 0);
    press(u"cmdInsert"_s);
    EXPECT_EQ(own(), QString());
    // Choosing the old record would give the new pieces its stamp, which lies outside the shift.
    // They are refused with the permitted range instead of being moved into it.
    EXPECT_TRUE(!told.isEmpty() && told.last().contains(u"must be between"_s))
        << told.join(u'|').toStdString();
}

// A mould with two products: the last pieces of one don't end the other.
TEST_F(MomentTest, OrdersThatWereStartedTogetherAreMadeInTurn) {
    recordGood(u"5"_s);
    // The first order keeps Status 2, and the second gets the same Created as its start, so
    // neither replaced the other. The BOX150 pieces are merely the latest.
    rows(
        u"UPDATE z9sche SET Status=2 WHERE Id='N'; INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) SELECT "
        "'S2','N',Id_Mach,2,Created FROM z9scst WHERE Status=2 AND Id2=(SELECT Id FROM z9sche WHERE "
        "OrderId='%1'); INSERT INTO z9tspr (Id,MachDate,Id_Prod,PN,QT) VALUES "
        "('X1','PK01%2','BOX150','NEXT-1',5)"_s.arg(orderId, GetNowStamp()));
    clockwork::step(2000);
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .refresh = true}));
    press(u"cmdEditProd"_s);
    EXPECT_EQ(entries(), u"BOX150 NEXT-1 0"_s);
    hand::click(grid(), grid().cellRect(lastRow() - 1, 1).center());
    enter(u"txtQ"_s, u"3"_s, 0);
    press(u"cmdInsert"_s);
    // The chosen record gives product and order, but the stamp is the present one, since its order
    // still runs. Late pieces of an order that was replaced get the stamp of the chosen record
    // instead.
    EXPECT_EQ(cells(lastRow(), {2, 3, 4, 17}), orderId + u" 3 BOX100 "_s + GetNowStamp())
        << told.join(u'|').toStdString();
}

// A time that somebody typed for another record, and left, is none of the next pieces.
TEST_F(MomentTest, TheLargeButtonsKnowNothingOfATimeThatWasLeft) {
    recordGood(u"5"_s);
    startNext();
    press(u"cmdEditProd"_s);
    // Three seconds back is one second before the start of the next order, so this time would mean
    // BOX100.
    enter(u"txtTime"_s, VarnekUtiCommon::StampToTimeText(StampAfter(GetNowStamp(), -3)));
    // The second press leaves the entries without storing anything. The large button after it has
    // to record for the present and for BOX150.
    press(u"cmdEditProd"_s);
    recordGood(u"7"_s);
    EXPECT_EQ(own(), u"BOX100\t%1\t5\nBOX150\tNEXT-1\t7"_s.arg(orderId)) << told.join(u'|').toStdString();
}

// Each pallet has 25 pieces: whoever types them again means them.
TEST_F(MomentTest, TheSameQuantityThatIsTypedAgainIsNoSlip) {
    Devi terminal = CurrentDevice();
    // A terminal without a keyboard: a click on the quantity opens the window for numbers, which
    // the third entry below uses.
    terminal.NoKeyb = 1;
    SetCurrentDevice(terminal);
    press(u"cmdEditProd"_s);
    auto &quantity = control<ui::TextBox>(u"txtQ"_s, 0);
    quantity.setText(u"25"_s);
    press(u"cmdInsert"_s);
    clockwork::step(2000);
    // The text ends as the same 25 but was changed on the way, as when somebody types it digit by
    // digit.
    quantity.setText(u"2"_s);
    quantity.setText(u"25"_s);
    press(u"cmdInsert"_s);
    clockwork::step(2000);
    // The 25 is only confirmed in the number window and the text doesn't change at all. This too
    // counts as typed again.
    emit quantity.clicked();
    emit hand::control<TarskButton>(the<frmEnterNumber>(), u"cmdEnter"_s).clicked();
    press(u"cmdInsert"_s);
    EXPECT_EQ(told, QStringList());
    // Two line breaks are three records, all stored without a question.
    EXPECT_EQ(own().count(u'\n'), 2);
}

// Pieces that turn out to be scrap keep the lot that they were recorded with.
TEST_F(MomentTest, ScrapThatWasGoodDoesNotFollowTheRecordBefore) {
    rows(u"UPDATE z9mach SET LockRec=0"_s);
    logOn(u"ADMIN"_s);
    ASSERT_TRUE(window.ShowIt({.machine = u"IM01"_s}));
    // The same lot in both records: after the first is corrected, equal lots must not be taken as
    // a sign that the second belongs to it.
    willType({u"6"_s, u"L-2"_s, u"4"_s, u"L-2"_s});
    press(u"cmdIns1Prod"_s);
    clockwork::step(60'000);
    press(u"cmdIns1Prod"_s);
    press(u"cmdEditProd"_s);
    window.showModeless();
    hand::click(grid(), grid().cellRect(lastRow(), 1).center());
    // As scrap the second record consumes HOUS100 pieces, and these keep the lot L-2 that it was
    // recorded with.
    enter(u"txtProductId"_s, u"SCRAP"_s);
    press(u"cmdModify"_s);
    ASSERT_TRUE(window.ShowIt({.machine = u"IM01"_s, .refresh = true}));
    hand::click(grid(), grid().cellRect(lastRow() - 1, 1).center());
    enter(u"txtF"_s, u"L-1"_s);
    press(u"cmdModify"_s);
    // The granulate of the corrected record follows it to L-1, while the scrap behind it stays at
    // L-2. Scrap that was recorded as such would have followed.
    EXPECT_EQ(
        rows(u"SELECT t.Id_Prod,v.Val FROM z9tsio t JOIN z9tspr r ON r.Id=t.Id2 JOIN z9prfi v ON v.Id2=t.Id "
             "AND v.Id_Field LIKE '%LOT' WHERE r.Id_Author='ADMIN' ORDER BY r.MachDate"_s),
        u"PA66\tL-1\nHOUS100\tL-2"_s)
        << told.join(u'|').toStdString();
}
