// Records are corrected, moved to other orders and deleted, and all sums follow.
#include "app/frmCommunicate.h"
#include "core/system/OptionState.h"
#include "data/fields/fieldChanges.h"
#include "data/quality/Meas.h"
#include "data/record/erpLedger.h"
#include "production/productionChange.h"
#include "tests/production/RecordingTest.h"
#include "tests/support/ErpAccounts.h"
#include "tests/support/HttpServer.h"
#include "tests/support/OtherTransaction.h"
#include "tests/support/WaitingMessages.h"

TEST_F(RecordingTest, MistakesAreMended) {
    // Of the orders that have begun on PK01, this takes the latest besides the current one. Pieces
    // can be moved there, though with a question.
    const QString other =
        rows(u"SELECT OrderId FROM z9sche WHERE MachDate LIKE 'PK01%' AND Started<>'' AND OrderId<>'%1' "
             "ORDER BY Started DESC LIMIT 1"_s.arg(orderId));
    const double before = made(orderId);
    const double beforeOther = made(other);
    willType({u"50"_s});
    press(u"cmdIns1Prod"_s);
    press(u"cmdEditProd"_s);

    enter(u"txtQ"_s, u"5"_s, 0);
    press(u"cmdModify"_s);
    EXPECT_EQ(told, QStringList());
    // The columns are order, product, the quantity as typed and the quantity as counted. The last
    // two differ where a factor or a pack is involved.
    EXPECT_EQ(ownRecords(), orderId + u"\tBOX100\t5\t5"_s);
    EXPECT_EQ(made(orderId), before + 5);
    EXPECT_EQ(cells(lastRow(), {3, 7, 14}), u"5 5 SHORVAT"_s);

    enter(u"txtPN"_s, other);
    press(u"cmdModify"_s);
    EXPECT_EQ(std::exchange(told, {}), QStringList(VarnekLan::GetMessageText(u"NeedCurrentOrderSure"_s)))
        << "it had ended by then";
    // All five pieces leave one order and reach the other. A sum that changed on one side only
    // would show here.
    EXPECT_EQ(made(orderId), before);
    EXPECT_EQ(made(other), beforeOther + 5);

    press(u"cmdDelete"_s);
    EXPECT_EQ(told.size(), 1); // the question
    EXPECT_EQ(ownRecords(), u""_s);
    EXPECT_EQ(made(other), beforeOther);
}

// The machine counts by itself, but not what somebody types.
TEST_F(RecordingTest, TenTimesAsManyAreAskedAboutWhereAMachineCounts) {
    const QString now = VarnekUtiCommon::GetNowStamp();
    // The hour before holds nothing but three records of 40, so it is clear what is usual: 400 is
    // ten times as many and 45 is not.
    rows(u"UPDATE z9mach SET Man=1; DELETE FROM z9tspr WHERE MachDate LIKE 'PK01%'"_s);
    for (const int minutes : {60, 40, 20})
        rows(
            u"INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QA,QT) VALUES ('X%1','PK01%2','%3','BOX100',40,40)"_s
                .arg(QString::number(minutes), VarnekUtiCommon::StampAfter(now, -60 * minutes), orderId));
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .refresh = true}));
    press(u"cmdEditProd"_s);
    window.showModeless();
    hand::click(grid(), grid().cellRect(lastRow(), 1).center());
    for (const QString &typed : {u"400"_s, u"45"_s}) {
        // The answer would refuse a change, but only 400 leads to a question. The 45 is stored
        // without one, so there is one message after both passes.
        answers = {VarnekLan::No};
        enter(u"txtQ"_s, typed, 0);
        press(u"cmdModify"_s);
    }
    EXPECT_EQ(told.size(), 1) << told.join(u'|').toStdString();
    EXPECT_EQ(rows(u"SELECT QT FROM z9tspr WHERE Id='X20'"_s), u"45"_s);

    // Who may not change quantities deletes the record and enters it again.
    answers = {};
    press(u"cmdDelete"_s);
    enter(u"txtQ"_s, u"400"_s, 0);
    told.clear();
    answers = {VarnekLan::Yes, VarnekLan::No}; // it replaces the deleted one, and is a slip
    press(u"cmdInsert"_s);
    EXPECT_EQ(told.size(), 2) << told.join(u'|').toStdString();
    // X60 and X40 are left. X20 was deleted, and the No to the second question keeps the 400 out.
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9tspr WHERE MachDate LIKE 'PK01%'"_s), u"2"_s);
}

// The samples of lots are checked. The present one isn't over because somebody corrects an old record.
TEST_F(RecordingTest, ACorrectedLotEndsNoOther) {
    Meas::plugIn();
    // Samples are due for each LOT of HOUS150 on IM03. Recording a piece of lot A and then one of
    // lot B each brings one message.
    rows(u"DELETE FROM z9meas;INSERT INTO z9meas (Id,SizeSb,Id_Mach,FieldVar,Validations) VALUES "
         "('HOUS150-P-D1-20240101000000',1,'IM03','LOT',1)"_s);
    ASSERT_TRUE(window.ShowIt({.machine = u"IM03"_s}));
    for (const QString &lot : {u"A"_s, u"B"_s}) {
        willType({u"5"_s, lot});
        press(u"cmdIns1Prod"_s);
        EXPECT_EQ(std::exchange(told, {}).size(), 1) << "the former one lacks samples";
    }
    press(u"cmdEditProd"_s);
    // The older record comes first, then the latest. Giving both the lot C neither ends B nor asks
    // for samples.
    for (const int row : {lastRow() - 1, lastRow()}) {
        hand::click(grid(), grid().cellRect(row, 1).center());
        enter(u"txtF"_s, u"C"_s);
        // Typing alone doesn't leave the field; the signal makes the window take the lot over
        // before the change is saved.
        emit control<ui::TextBox>(u"txtF"_s).lostFocus();
        press(u"cmdModify"_s);
        EXPECT_EQ(told, QStringList());
    }
    // Two records and the granulate of each make four values.
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9prfi WHERE Val='C'"_s), u"4"_s) << "with their granulate";

    // Neither because somebody adds what was made before.
    grid().setRow(0);
    enter(u"txtTime"_s, VarnekUtiCommon::StampToTimeText(
                            VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), -600)));
    enter(u"txtQ"_s, u"7"_s, 0);
    willType({u"D"_s});
    press(u"cmdInsert"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9tspr WHERE QT=7 AND Id_Author='SHORVAT'"_s), u"1"_s);
    EXPECT_EQ(told, QStringList());
    // The check is hooked into a global that outlives this test; the following ones must not find
    // it there.
    modFields::checkMeasure = {};
}

// They were taken of a lot, and stand at the moment of its latest record.
TEST_F(RecordingTest, SamplesStayWithTheirLot) {
    rows(u"DELETE FROM z9spcd;DELETE FROM z9meas;INSERT INTO z9meas (Id,SizeSb,Id_Mach,FieldVar) VALUES "
         "('HOUS150-P-D1-20240101000000',1,'IM03','LOT')"_s);
    // The clock stands still and moves only by step(), so that each record gets a stamp of its
    // own.
    clockwork::freezeAt(clockwork::localNow());
    ASSERT_TRUE(window.ShowIt({.machine = u"IM03"_s}));
    // Quantities serve as names here: 4, 5, 6 and 7 each occur once, so a record can be found
    // again after its time was changed.
    const auto moment = [](int quantity) {
        return rows(
            u"SELECT RIGHT(MachDate,14) FROM z9tspr WHERE QA=%1 AND Id_Author='SHORVAT'"_s.arg(quantity));
    };
    // DISTINCT gives a single stamp only if the samples a and c stand together. If one of them
    // stayed behind, two lines would come back.
    const auto samplesAt = [] { return rows(u"SELECT DISTINCT RIGHT(Id2,14) FROM z9spcd WHERE Id<>'b'"_s); };
    const auto record = [&](const QString &quantity, const QString &lot) {
        clockwork::step(5 * 60'000);
        willType({quantity, lot});
        press(u"cmdIns1Prod"_s);
    };
    for (const QString &quantity : {u"4"_s, u"5"_s, u"6"_s})
        record(quantity, u"A Ø"_s);
    // The samples a and c belong to the moment of record 6, and b to that of record 5. They hang
    // on the stamp and not on a record's id, so they have to be moved when a time changes.
    rows(u"INSERT INTO z9spcd (Id,Id2,SubGroup,Value) VALUES ('a','IM03-HOUS150-P-D1-%1','a',1),"
         "('c','IM03-HOUS150-P-D1-%1','c',1),('b','IM03-HOUS150-P-D1-%2','b',1)"_s.arg(moment(6), moment(5)));
    record(u"7"_s, u"B"_s);
    press(u"cmdEditProd"_s);
    // Record 7 is the last row, so the one above it is record 6, the latest of its lot.
    hand::click(grid(), grid().cellRect(lastRow() - 1, 1).center());
    const QString later = VarnekUtiCommon::StampAfter(moment(6), 60);
    enter(u"txtTime"_s, VarnekUtiCommon::StampToTimeText(later));
    press(u"cmdModify"_s);
    EXPECT_EQ(moment(6), later);
    EXPECT_EQ(samplesAt(), later);
    enter(u"txtF"_s, u"B"_s); // it never was of that lot
    emit control<ui::TextBox>(u"txtF"_s).lostFocus();
    press(u"cmdModify"_s);
    // Once record 6 is of lot B, the latest one of the lot "A Ø" is record 5, and the samples go
    // back there.
    EXPECT_EQ(samplesAt(), moment(5));
    EXPECT_EQ(told, QStringList());
    // This has to be read before the loop, because record 4 itself is deleted in the second pass.
    const QString first = moment(4);
    for (int left = 1; left >= 0; --left) { // the last one leaves none of its lot
        // The rows are 4, 5, 6 and 7 at first, so the third from the end is 5; then it is 4. The
        // samples go to 4 in the first pass and stay at its moment in the second, as no record of
        // the lot is left that they could follow.
        hand::click(grid(), grid().cellRect(lastRow() - 2, 1).center());
        press(u"cmdDelete"_s);
        EXPECT_EQ(samplesAt(), first) << left;
    }
    EXPECT_EQ(ownRecords().count(u'\n'), 1);
}

// The granulate has taken its lot from the pieces; what somebody has said of it alone stays.
TEST_F(RecordingTest, MaterialsFollowACorrectedLot) {
    ErpAccounts erp;
    program().options->ERPMessages = 0xFF;
    program().link.Integration = 1;
    program().link.IntegrationURL = erp.address();
    ASSERT_TRUE(window.ShowIt({.machine = u"IM03"_s}));
    willType({u"5"_s, u"A"_s});
    press(u"cmdIns1Prod"_s);
    const QString record = rows(u"SELECT Id FROM z9tspr WHERE Id_Author='SHORVAT'"_s);
    // The granulate is a movement of its own that names the record in Id2. Its lot is stored under
    // the movement's id, apart from that of the pieces.
    const QString granulate = rows(u"SELECT Id FROM z9tsio WHERE IO=1 AND Id2='%1'"_s.arg(record));
    // The ledger has to hold an entry for the granulate, or there would be nothing at the ERP
    // system to correct.
    erpLedger::noteHeld(modInterfaceClient::newPerformance(modInterfaceClient::StockMovement{
                            .movement = granulate, .machine = u"IM03"_s, .product = u"PA66"_s}),
                        u"S1"_s);
    // Three lots in one text: that of the pieces, that of the granulate and, after a space, the
    // one that the ERP system was last told. The comparison with the granulate's id sorts the
    // pieces first, since false comes before true.
    const auto lots = [&] {
        const auto heard = erpLedger::lastTold(u"TSIO"_s, granulate);
        return rows(u"SELECT GROUP_CONCAT(Val ORDER BY Id2='%2') FROM z9prfi WHERE Id_Field LIKE '%-LOT' AND "
                    "Id2 IN ('%1','%2')"_s.arg(record, granulate)) +
               u' ' + (heard ? heard->lot : u"-"_s);
    };
    EXPECT_EQ(lots(), u"A,A A"_s);
    press(u"cmdEditProd"_s);
    const auto correct = [&](const QString &lot) {
        enter(u"txtF"_s, lot);
        press(u"cmdModify"_s);
    };
    correct(u"B ø"_s);
    EXPECT_EQ(lots(), u"B ø,B ø B ø"_s);
    // From here on the granulate's lot differs from the pieces', which marks it as told
    // separately. The next correction reaches the pieces and leaves G alone.
    rows(u"UPDATE z9prfi SET Val='G' WHERE Id2='%1'"_s.arg(granulate));
    correct(u"C"_s);
    EXPECT_TRUE(lots().startsWith(u"C,G "_s)) << lots().toStdString();
    EXPECT_EQ(told, QStringList());
}

// It has grown since somebody was told last.
TEST_F(RecordingTest, TheLastLotOfAProductIsCheckedWhenAnotherBegins) {
    Meas::plugIn();
    clockwork::freezeAt(clockwork::localNow());
    // Two seconds keep the record M behind the plant's last one, and another two keep the change
    // of product behind M. With equal stamps it would be open which came last.
    clockwork::step(2000); // the plant's last record is of this second
    rows(u"DELETE FROM z9meas;INSERT INTO z9meas (Id,SizeSb,Id_Mach,FieldVar,Validations) VALUES "
         "('BOX100-P-D1-20240101000000',1,'PK01','LOT',1);"
         "INSERT INTO z9prof (Id,Id2,Var,`Desc`,FType,IO,FClass,MaxLength) VALUES "
         "('L','BOX100','LOT','Lot',4,4,4,20);"
         "INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES ('M','PK01%1','BOX100',20);"
         "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('M','M','L','A')"_s.arg(
             VarnekUtiCommon::GetNowStamp()));
    clockwork::step(2000);
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .refresh = true}));
    // The empty answer is for the field that the change of product asks for.
    willType({u""_s});
    press(u"cmdProdChange"_s);
    choose(u"Zabalené čerpadlo 150"_s);
    EXPECT_EQ(cells(lastRow(), {3, 4}), u"0 BOX150"_s) << told.join(u'|').toStdString();
    // What is noted for the check is the size and name of the lot that has just ended: 20 pieces
    // of A, though the machine already has BOX150.
    EXPECT_EQ(rows(u"SELECT Params FROM z9spca WHERE Type=8 AND Id_Proc='PK01'"_s), u"20,A"_s);
    modFields::checkMeasure = {};
}

TEST_F(RecordingTest, ARefusedChangeLeavesTheFieldsAsTheyAre) {
    ASSERT_TRUE(window.ShowIt({.machine = u"IM01"_s}));
    willType({u"5"_s, u"LOT-7"_s});
    press(u"cmdIns1Prod"_s);
    // The quantity and the lot are in different tables. Reading them together shows whether one
    // was written without the other.
    const auto stored = [] {
        return rows(u"SELECT r.QT,v.Val FROM z9prfi v JOIN z9tspr r ON r.Id=v.Id2 WHERE "
                    "r.Id_Author='SHORVAT' AND v.Id_Field='HOUS100-LOT'"_s);
    };
    press(u"cmdEditProd"_s);
    enter(u"txtQ"_s, u"6"_s, 0);
    enter(u"txtF"_s, u"LOT-8"_s);
    // Logged on like this, SHORVAT is refused the change. Both values must stay, not just the
    // quantity.
    logOn(u"SHORVAT"_s, exceeds | supervisor);
    press(u"cmdModify"_s);
    EXPECT_EQ(told.size(), 1);
    EXPECT_EQ(stored(), u"5\tLOT-7"_s);
    logOn(u"SHORVAT"_s);
    // What was typed is still in the fields, so after logging on again the same button stores both
    // at once, without another message.
    press(u"cmdModify"_s);
    EXPECT_EQ(told.size(), 1);
    EXPECT_EQ(stored(), u"6\tLOT-8"_s);
}

// Who moves a record to before its order began hears that it won't count there; so do those who give it one
// that began later.
TEST_F(RecordingTest, ACorrectionBeforeTheOrderIsAskedAbout) {
    const QString start = rows(u"SELECT Started FROM z9sche WHERE OrderId='%1'"_s.arg(orderId));
    const QString before = VarnekUtiCommon::StampAfter(start, -60);
    // The range begins ten minutes before the order, because the record is to be moved to one
    // minute before its start and has to be in sight there.
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s,
                               .from = VarnekUtiCommon::StampAfter(start, -600),
                               .to = window.StrDateTimeLimit}));
    willType({u"5"_s});
    press(u"cmdIns1Prod"_s);
    press(u"cmdEditProd"_s);
    // The same mismatch is reached from both sides: in the first pass the time moves before the
    // order, and in the second a record that already stands there without an order is given one.
    for (const bool changesOrder : {false, true}) {
        if (changesOrder)
            rows(u"UPDATE z9tspr SET PN='',MachDate='PK01%1' WHERE Id_Author='SHORVAT'"_s.arg(before));
        ASSERT_TRUE(window.ShowIn(rows(u"SELECT Id FROM z9tspr WHERE Id_Author='SHORVAT'"_s), nullptr));
        press(u"cmdEditProd"_s);
        enter(u"txtTime"_s, VarnekUtiCommon::StampToTimeText(before));
        enter(u"txtPN"_s, orderId);
        // Taken right before the attempt, because the two passes begin with different records.
        // After the No it must be exactly the same.
        const QString stored = rows(u"SELECT MachDate,PN FROM z9tspr WHERE Id_Author='SHORVAT'"_s);
        answers = {VarnekLan::No};
        press(u"cmdModify"_s);
        EXPECT_EQ(std::exchange(told, {}).size(), 1);
        EXPECT_EQ(rows(u"SELECT MachDate,PN FROM z9tspr WHERE Id_Author='SHORVAT'"_s), stored);
    }
}

TEST_F(RecordingTest, WhoComesTooLateReadsWhy) {
    for (const QString &button : {u"cmdModify"_s, u"cmdDelete"_s}) {
        willType({u"5"_s});
        press(u"cmdIns1Prod"_s);
        press(u"cmdEditProd"_s);
        enter(u"txtQ"_s, u"7"_s, 0);
        // The row goes directly from the database, without any notice to the window. It finds out
        // only when it tries to change or delete the record.
        rows(u"DELETE FROM z9tspr WHERE Id_Author='SHORVAT'"_s); // somebody else's terminal
        told.clear();
        press(button);
        // The message is searched for among all that were shown, since deleting may ask its
        // question first.
        EXPECT_TRUE(told.contains(VarnekLan::GetMessageText(u"ChangedElsewhere"_s)))
            << told.join(u'|').toStdString();
        // This closes the panel again, so that the press in the next pass opens it.
        press(u"cmdEditProd"_s);
    }
    // Nor did anybody tell while the central station was away.
    EXPECT_NE(grid().cellBackColor(), modCommon::PresentColor(modCommon::YELLOW));
    // After an interruption nobody knows what has changed, so the titles turn yellow even though
    // no machine or record is named.
    emit plantChanges().missed();
    EXPECT_EQ(grid().cellBackColor(), modCommon::PresentColor(modCommon::YELLOW));
}

// Pieces for an order that is only planned count nowhere, and never will.
TEST_F(RecordingTest, AnOrderThatHasNotBegunIsAskedAbout) {
    // The order is dated 2099 and has no start, so nothing recorded now could fall into its time.
    rows(u"INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Status) VALUES "
         "('O','PK0120990101000000','NEW-1','BOX100',1)"_s);
    willType({u"5"_s});
    press(u"cmdIns1Prod"_s);
    press(u"cmdEditProd"_s);
    enter(u"txtPN"_s, u"NEW-1"_s);
    answers = {VarnekLan::No};
    press(u"cmdModify"_s);
    EXPECT_EQ(std::exchange(told, {}),
              QStringList(VarnekLan::GetMessageText(u"OrderNotBegun"_s, u"NEW-1"_s, u"PK01"_s)));
    EXPECT_EQ(ownRecords(), orderId + u"\tBOX100\t5\t5"_s);
    // A number that isn't in the schedule at all is accepted without a question. Only an order
    // that is known and hasn't begun is asked about.
    enter(u"txtPN"_s, u"4711"_s); // nobody has planned it
    press(u"cmdModify"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(ownRecords(), u"4711\tBOX100\t5\t5"_s);
}

// Ten years of records were counted with other formulas and factors than today's.
TEST_F(RecordingTest, ACorrectionKeepsWhatWasCounted) {
    willType({u"7"_s});
    press(u"cmdIns1Prod"_s);
    // Seven typed pieces count as 70, as if a formula of that time had multiplied by ten. Today's
    // would give something else, so a recount would be noticed.
    rows(u"UPDATE z9tspr SET QT=70 WHERE Id_Author='SHORVAT'"_s);
    // The record was changed behind the window's back, so the window has to read the shift again
    // before it shows it.
    window.RefreshMng(u"PK01"_s, window.StrDateTime);
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s}));
    ASSERT_TRUE(window.ShowIn(rows(u"SELECT Id FROM z9tspr WHERE Id_Author='SHORVAT'"_s), nullptr));
    press(u"cmdEditProd"_s);
    enter(u"txtPN"_s, u"4711"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(ownRecords(), u"4711\tBOX100\t7\t70"_s) << told.join(u'|').toStdString();
    // On this machine a BOX150 counts twice. The 70 becomes 140: the new product's factor is
    // applied to what was counted, not to the seven that were typed.
    rows(u"REPLACE INTO z9mapr (Id,Equiv) VALUES ('PK01-BOX150',2)"_s);
    enter(u"txtProductId"_s, u"BOX150"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(ownRecords(), u"4711\tBOX150\t7\t140"_s) << told.join(u'|').toStdString();
    // The record's own ratio is 140 for 7, or 20 each, so 8 gives 160. Zero leaves no ratio to go
    // on with; the 5 after it is counted anew with the factor 2 and gives 10. The order of the
    // cases is therefore part of the test.
    const struct {
        const char16_t *typed, *total;
    } cases[] = {{u"8", u"160"}, {u"0", u"0"}, {u"5", u"10"}}; // today's formula begins with nothing
    for (const auto &one : cases) {
        enter(u"txtQ"_s, QString::fromUtf16(one.typed), 0);
        press(u"cmdModify"_s);
        EXPECT_EQ(ownRecords(),
                  u"4711\tBOX150\t%1\t%2"_s.arg(QString::fromUtf16(one.typed), QString::fromUtf16(one.total)))
            << told.join(u'|').toStdString();
    }
}

// The machine's next pieces go on with the fields of the last ones. One of them tells how many a pack has.
TEST_F(RecordingTest, AnotherProductHasItsOwnWeightAndPack) {
    // Each product defines the same three fields under ids of its own, with a default value. PACK
    // has the class 19 and multiplies the quantity.
    rows(u"INSERT INTO z9prof (Id,Id2,Var,`Values`,Mandat,IO,MaxLength,FClass) VALUES "
         "('W1','BOX100','WEIGHT','2.35',2,0,20,0),('C1','BOX100','COLOR','red',2,0,20,0),"
         "('P1','BOX100','PACK','12',2,0,20,19),('W2','BOX150','WEIGHT','3.1',2,0,20,0),"
         "('C2','BOX150','COLOR','blue',2,0,20,0),('P2','BOX150','PACK','24',2,0,20,19)"_s);
    willType({u"5"_s});
    press(u"cmdIns1Prod"_s);
    // A colour that differs from both defaults shows whether it was carried over or filled in
    // anew.
    rows(u"UPDATE z9prfi SET Val='green' WHERE Id_Field='C1'"_s);
    press(u"cmdEditProd"_s);
    // With BOX150 the five packs hold 24 each, which makes 120; back with BOX100 it is 5 times 12,
    // or 60. Weight and pack come from the new product each time, while the colour green moves
    // along to the new field's id.
    const struct {
        QString product, total, fields;
    } cases[] = {{u"BOX150"_s, u"120"_s, u"C2=green,P2=24,W2=3.1"_s},
                 {u"BOX100"_s, u"60"_s, u"C1=green,P1=12,W1=2.35"_s}};
    for (const auto &one : cases) {
        enter(u"txtProductId"_s, one.product);
        press(u"cmdModify"_s);
        EXPECT_EQ(ownRecords(), u"%1\t%2\t5\t%3"_s.arg(orderId, one.product, one.total))
            << told.join(u'|').toStdString();
        EXPECT_EQ(
            rows(u"SELECT GROUP_CONCAT(Id_Field,'=',Val ORDER BY Id_Field) FROM z9prfi JOIN z9tspr r ON "
                 "r.Id=Id2 WHERE r.Id_Author='SHORVAT'"_s),
            one.fields);
    }
}

// Scrap has neither.
TEST_F(RecordingTest, ScrapThatWasGoodHasWeightAndPack) {
    rows(u"INSERT INTO z9prof (Id,Id2,Var,`Values`,Mandat,IO,MaxLength,FClass) VALUES "
         "('W1','BOX100','WEIGHT','2.35',2,0,20,0),('P1','BOX100','PACK','12',2,0,20,19)"_s);
    willType({u"5"_s});
    press(u"cmdIns1Scra"_s);
    choose(u"Nepodarky"_s);
    ASSERT_EQ(ownRecords(), orderId + u"\tSCRAP\t5\t5"_s);
    press(u"cmdEditProd"_s);
    enter(u"txtProductId"_s, u"BOX100"_s);
    press(u"cmdModify"_s);
    // As scrap the five counted as five. As BOX100 they are packs of twelve, so 60 are counted.
    EXPECT_EQ(ownRecords(), orderId + u"\tBOX100\t5\t60"_s) << told.join(u'|').toStdString();
    // The record had no fields before; both were added with the defaults of BOX100.
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Id_Field,'=',Val ORDER BY Id_Field) FROM z9prfi JOIN z9tspr r ON "
                   "r.Id=Id2 WHERE r.Id_Author='SHORVAT'"_s),
              u"P1=12,W1=2.35"_s);
}

// The machine has made nothing good yet, and the chosen scrap is of the former shift.
TEST_F(RecordingTest, PiecesOfTheNextShiftNeedAProduct) {
    clockwork::freezeAt(clockwork::localNow());
    // Everything that could suggest a product is removed: the machine's state, its schedule and
    // its earlier records. What is left is one record of scrap.
    rows(u"UPDATE z9macs SET Id_Prod='',PN='' WHERE Id='PK01';DELETE FROM z9scst WHERE Id_Mach='PK01';"
         "DELETE FROM z9sche WHERE MachDate LIKE 'PK01%';DELETE FROM z9tspr WHERE MachDate LIKE "
         "'PK01%';INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES "
         "('S','PK01%1','SCRAP',3)"_s.arg(VarnekUtiCommon::GetNowStamp()));
    window.ShowIt({.machine = u"PK01"_s, .refresh = true});
    press(u"cmdEditProd"_s);
    hand::click(grid(), grid().cellRect(lastRow(), 1).center());
    // The step leads into the shift that begins at 14:00, so 14:20 is no longer in that of the
    // chosen record.
    clockwork::step(4 * 3'600'000); // half past two
    enter(u"txtTime"_s, u"14:20:00"_s);
    emit control<ui::TextBox>(u"txtTime"_s).lostFocus();
    enter(u"txtQ"_s, u"5"_s, 0);
    press(u"cmdInsert"_s);
    // The scrap that is chosen in the list must not lend its product to the new pieces. Nothing is
    // added, and the message asks for what is missing.
    EXPECT_EQ(rows(u"SELECT Id,Id_Prod FROM z9tspr WHERE MachDate LIKE 'PK01%'"_s), u"S\tSCRAP"_s);
    EXPECT_EQ(told, QStringList(VarnekLan::GetMessageText(u"NOTEMPTYInsRes"_s)));
    // Later tests need a clock that runs.
    clockwork::unfreeze();
}

// Where people enter what was used, nobody has yet.
TEST_F(RecordingTest, AnotherProductDoesNotNeedTheFormerMaterials) {
    program().options->SetQtToZero = true;
    willType({u"7"_s});
    press(u"cmdIns1Prod"_s);
    press(u"cmdEditProd"_s);
    enter(u"txtProductId"_s, u"BOX150"_s);
    press(u"cmdModify"_s);
    // One line only: the former material has been replaced by PUMP150 and doesn't stand beside it.
    // No question about the used quantity came in between.
    EXPECT_EQ(rows(u"SELECT r.Id_Prod,t.Id_Prod FROM z9tspr r JOIN z9tsio t ON t.Id2=r.Id WHERE "
                   "r.Id_Author='SHORVAT'"_s),
              u"BOX150\tPUMP150"_s)
        << told.join(u'|').toStdString();
}

// Whoever has told the lots has not said that it was more or less.
TEST_F(RecordingTest, AMaterialThatWasDividedOverLotsFollowsTheCorrectedPieces) {
    willType({u"4"_s});
    press(u"cmdIns1Prod"_s);
    // The pump of the four pieces is split in three: 1 without a lot, 2.9996 and 0.0004 with one,
    // together 4. The original row is the one with Target 4, which used() lists first.
    rows(u"INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,QT) SELECT CONCAT(l.Lot,t.Id),t.MachDate,t.Id2,1,"
         "t.Id_Prod,l.QT FROM z9tsio t JOIN z9tspr r ON r.Id=t.Id2 JOIN (SELECT '0' Lot,2.9996 QT UNION "
         "SELECT '1',0.0004) l WHERE r.Id_Author='SHORVAT';UPDATE z9tsio SET QT=1 WHERE Target=4 AND Id2 IN "
         "(SELECT Id FROM z9tspr WHERE Id_Author='SHORVAT')"_s);
    press(u"cmdEditProd"_s);
    const auto used = [] {
        return rows(u"SELECT t.Id_Prod,GROUP_CONCAT(ROUND(t.QT,4) ORDER BY t.Target DESC,t.Id) FROM "
                    "z9tsio t JOIN z9tspr r ON r.Id=t.Id2 WHERE r.Id_Author='SHORVAT' GROUP BY t.Id_Prod"_s);
    };
    // Six pieces need two more pumps, and the row without a lot takes them: 1 becomes 3. For two
    // pieces four have to go: the 3 of that row, then 0.0004 and 0.9996 from the lots. The sum
    // equals the pieces each time and no part falls below zero.
    for (const auto &[pieces, expected] : {std::pair(u"6"_s, u"PUMP100\t3.0000,2.9996,0.0004"_s),
                                           {u"2"_s, u"PUMP100\t0.0000,2.0000,0.0000"_s}}) {
        enter(u"txtQ"_s, pieces, 0);
        press(u"cmdModify"_s);
        EXPECT_EQ(used(), expected) << told.join(u'|').toStdString();
    }
    enter(u"txtProductId"_s, u"BOX150"_s);
    press(u"cmdModify"_s);
    // Another product needs another pump, so the three parts are replaced by a single row for both
    // pieces.
    EXPECT_EQ(used(), u"PUMP150\t2.0000"_s) << told.join(u'|').toStdString();
}

// The row that it is recorded in came with the change of product.
TEST_F(RecordingTest, ScrapOfANewProductIsEnteredAtOnce) {
    // With this setting a change of product adds a row for scrap as well, which is searched for
    // below.
    VarnecPDB::PdbSetValue(u"Opti"_s, u"AutoInsBadProd"_s, u"1"_s);
    willType({u" "_s});
    press(u"cmdProdChange"_s);
    choose(u"Zabalené čerpadlo 150"_s);
    press(u"cmdEditProd"_s);
    int row = lastRow();
    // The search goes up from the end, so it finds the latest row of scrap. It stops at row 1 if
    // there is none.
    while (row > 1 && cells(row, {4}) != u"SCRAP"_s)
        --row;
    hand::click(grid(), grid().cellRect(row, 1).center());
    enter(u"txtQ"_s, u"3"_s, 0);
    press(u"cmdModify"_s);
    EXPECT_EQ(told, QStringList());
    // A single 3 means that the waiting row was filled and no second one added.
    EXPECT_EQ(rows(u"SELECT QT FROM z9tspr WHERE Id_Author='SHORVAT' AND Id_Prod='SCRAP'"_s), u"3"_s);
}

// A change of product went on to the next machine, which hasn't made anything since. Its time is corrected
// twice, also to before what was made there; then it was a mistake.
TEST_F(RecordingTest, CorrectedChangesOfProductAreCorrectedOnLinkedMachines) {
    const QString stamp = VarnekUtiCommon::GetNowStamp();
    const auto at = [&](int seconds) { return VarnekUtiCommon::StampAfter(stamp, seconds); };
    // PK01 hands its change on to IM01 and IM02. IM01 made five pieces thirty seconds before the
    // change and nothing after it; IM02 made five one second after it. So only the change on IM01,
    // record 1, may still be moved.
    rows(u"UPDATE z9mach SET MachNext=IF(Id='PK01','IM01,IM02','');DELETE FROM z9tspr WHERE "
         u"MachDate>='IM01%3' "
         "AND MachDate<'IM02';"
         "INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,Paused) VALUES ('R','PK01%1','%4','BOX150',2);"
         "INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES ('0','IM01%3','BOX150',5),"
         "('1','IM01%1','BOX150',0),('2','IM02%1','BOX150',0),('3','IM02%2','BOX150',5)"_s.arg(
             stamp, at(1), at(-30), orderId));
    const auto onLinkedMachines = [] {
        return rows(
            u"SELECT GROUP_CONCAT(Id,RIGHT(MachDate,14) ORDER BY Id) FROM z9tspr WHERE Id IN ('1','2')"_s);
    };
    QStringList heard; // by this terminal's windows
    // The connection ends with this object. It is declared after the list that the slot fills, so
    // it goes first and the slot never meets a list that is gone.
    const QObject listener;
    QObject::connect(&plantChanges(), &PlantChanges::changed, &listener,
                     [&](PlantChanges::Kind, const QString &machine) { heard << machine; });
    ASSERT_TRUE(window.ShowIn(u"R"_s, nullptr));
    press(u"cmdEditProd"_s);
    QString there = stamp;
    // Record 1 follows to 10 and 20 seconds before. At 40 it would stand before the pieces of
    // IM01, which were made 30 seconds before, so it stays at 20 while R moves on alone.
    for (const int seconds : {-10, -20, -40}) {
        enter(u"txtTime"_s, VarnekUtiCommon::StampToTimeText(at(seconds)));
        press(u"cmdModify"_s);
        there = seconds < -30 ? there : at(seconds);
        EXPECT_EQ(rows(u"SELECT RIGHT(MachDate,14) FROM z9tspr WHERE Id='R'"_s), at(seconds));
        EXPECT_EQ(onLinkedMachines(), u"1%1,2%2"_s.arg(there, stamp)) << told.join(u'|').toStdString();
    }
    // Each of the first two corrections concerns two machines, the third only PK01. IM02 is never
    // announced, as nothing changed there.
    EXPECT_EQ(heard, QStringList({u"IM01"_s, u"PK01"_s, u"IM01"_s, u"PK01"_s, u"PK01"_s}));
    // R goes back to the moment at which record 1 was left. Then the two match again, and deleting
    // R takes record 1 away too, but not the one on IM02.
    enter(u"txtTime"_s, VarnekUtiCommon::StampToTimeText(there));
    press(u"cmdModify"_s);
    press(u"cmdDelete"_s);
    EXPECT_EQ(onLinkedMachines(), u"2"_s + stamp) << told.join(u'|').toStdString();
}

// The same change isn't there twice, or one of them would stay when it is deleted.
TEST_F(RecordingTest, LinkedMachinesGetTheCorrectedLot) {
    logOn(u"ADMIN"_s);
    // IM04 is followed by DB02 alone, and its fields are passed on because of Propagate.
    rows(u"UPDATE z9mach SET MachNext=IF(Id='IM04','DB02','');"
         "UPDATE z9mtp2 SET Propagate=1 WHERE Id LIKE 'IM04-%'"_s);
    ASSERT_TRUE(window.ShowIt({.machine = u"IM04"_s}));
    const auto there = [] {
        // If the change stood there twice, this would return two lines and the comparisons below
        // would fail.
        return rows(
            u"SELECT v.Val FROM z9tspr r JOIN z9prfi v ON v.Id2=r.Id AND v.Id_Field='HOUS150-LOT' WHERE "
            "r.MachDate LIKE 'DB02%' AND r.Id_Author='ADMIN'"_s);
    };
    willType({u"L-50"_s});
    press(u"cmdProdChange"_s);
    choose(rows(u"SELECT Desc_%1 FROM z9prod WHERE Id='HOUS150'"_s.arg(program().person.Lang)));
    EXPECT_EQ(there(), u"L-50"_s) << told.join(u'|').toStdString();
    press(u"cmdEditProd"_s);
    // Two corrections in a row: the second one shows that the linked record is still found after
    // the first has changed its lot.
    for (const QString &lot : {u"L-51"_s, u"L-52"_s}) {
        enter(u"txtF"_s, lot);
        emit control<ui::TextBox>(u"txtF"_s).lostFocus();
        press(u"cmdModify"_s);
        EXPECT_EQ(there(), lot) << told.join(u'|').toStdString();
    }
    press(u"cmdDelete"_s);
    EXPECT_EQ(there(), QString());

    // Which only that machine lacks.
    modFields::fields().clear();
    rows(u"DELETE FROM z9prfi WHERE Id_Field='HOUS150-LOT'"_s);
    willType({u"L-53"_s});
    modScheOperations::LinkedProductions linked;
    EXPECT_TRUE(PropagateFields(u"IM04"_s, VarnekUtiCommon::GetNowStamp(), u"HOUS150"_s, false, linked));
    // The question has to name the machine that lacks the lot, DB02, and not IM04 where the change
    // is made.
    EXPECT_TRUE(asked.last().startsWith(u"Machine DB02 - HOUS150"_s)) << asked.last().toStdString();
}

TEST_F(RecordingTest, ARecordCountsForTheOrderOfItsTime) {
    const double before = made(orderId);
    const QString start = rows(u"SELECT Started FROM z9sche WHERE OrderId='%1'"_s.arg(orderId));
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s,
                               .from = VarnekUtiCommon::StampAfter(start, -600),
                               .to = window.StrDateTimeLimit}));
    willType({u"5"_s});
    press(u"cmdIns1Prod"_s);
    press(u"cmdEditProd"_s);
    // Only the time is typed here. One minute before the start the five pieces leave the order's
    // sum, and one minute after it they are back.
    enter(u"txtTime"_s, VarnekUtiCommon::StampToTimeText(VarnekUtiCommon::StampAfter(start, -60)));
    press(u"cmdModify"_s);
    EXPECT_EQ(made(orderId), before) << told.join(u'|').toStdString();
    enter(u"txtTime"_s, VarnekUtiCommon::StampToTimeText(VarnekUtiCommon::StampAfter(start, 60)));
    press(u"cmdModify"_s);
    EXPECT_EQ(made(orderId), before + 5) << told.join(u'|').toStdString();
}

// They had none, since it was for another product.
TEST_F(RecordingTest, PiecesGoToTheOrderOfTheirCorrectedProduct) {
    const double before = made(orderId);
    recordGood({u"2"_s, u"3"_s, u"4"_s});
    // The records lose their order and get another product, and the order's sum is set back to
    // match, as if these pieces had never been counted there.
    rows(u"UPDATE z9tspr SET PN='',Id_Prod='BOX150' WHERE Id_Author='SHORVAT';UPDATE z9sche SET QT=%1 WHERE "
         "OrderId='%2'"_s.arg(QString::number(before), orderId));
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .refresh = true}));
    press(u"cmdEditProd"_s);
    hand::click(grid(), grid().cellRect(lastRow(), 1).center());
    enter(u"txtProductId"_s, u"BOX100"_s);
    press(u"cmdModify"_s);
    // Only the last record, with 4 pieces, has been corrected and counted so far.
    EXPECT_EQ(made(orderId), before + 4);
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
    for (const int row : {lastRow(), lastRow() - 1, lastRow() - 2})
        hand::click(grid(), grid().cellRect(row, 1).center());
    enter(u"txtProductId"_s, u"BOX100"_s);
    press(u"cmdModify"_s);
    // All three are chosen now, including the one that was already counted. The sum grows by 2 and
    // 3 to 9 and not by the 4 again.
    EXPECT_EQ(made(orderId), before + 9) << told.join(u'|').toStdString();
    EXPECT_EQ(ownRecords().count(orderId + u"\tBOX100"_s), 3);

    // Those of several orders stay with them, whatever the entry shows.
    rows(u"UPDATE z9tspr SET Id_Prod='BOX150',PN=CONCAT('W-',QT) WHERE Id_Author='SHORVAT'"_s);
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .refresh = true}));
    press(u"cmdEditProd"_s);
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
    for (const int row : {lastRow(), lastRow() - 1, lastRow() - 2})
        hand::click(grid(), grid().cellRect(row, 1).center());
    enter(u"txtProductId"_s, u"BOX100"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(ownRecords(), u"W-2\tBOX100\t2\t2\nW-3\tBOX100\t3\t3\nW-4\tBOX100\t4\t4"_s)
        << told.join(u'|').toStdString();
}

// Another order for the same has begun since. None loses pieces that it never had.
TEST_F(RecordingTest, CorrectedPiecesGoToTheOrderThatOthersAreEnteredFor) {
    beginOther(u"B-20"_s, u"BOX100"_s);
    recordGood({u"2"_s, u"3"_s, u"4"_s});
    // The record of 2 stays as it was entered and shows which order the pieces go to. Those of 3
    // and 4 lose their order and their product.
    rows(u"UPDATE z9tspr SET PN='',Id_Prod='BOX150' WHERE Id_Author='SHORVAT' AND QT>2"_s);
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .refresh = true}));
    press(u"cmdEditProd"_s);
    for (const auto &[row, product] :
         {std::pair(lastRow() - 1, u"BOX100"_s), {lastRow(), u"SCRAP"_s}, {lastRow(), u"REWORK"_s}}) {
        // Column 22 marks the chosen rows with 1. The last row is used twice in succession and
        // must not be clicked again once it is chosen.
        if (cells(row, {22}) != u"1")
            hand::click(grid(), grid().cellRect(row, 1).center());
        enter(u"txtProductId"_s, product);
        emit control<ui::TextBox>(u"txtProductId"_s).lostFocus();
        press(u"cmdModify"_s);
    }
    // The corrected 3 goes to the same order as the 2, not to B-20. The 4 went from scrap to
    // rework and belongs to no order.
    EXPECT_EQ(ownRecords(), u"%1\tBOX100\t2\t2\n%1\tBOX100\t3\t3\n\tREWORK\t4\t4"_s.arg(orderId))
        << told.join(u'|').toStdString();
}

// Two people change the same record: its order counts it once.
TEST_F(RecordingTest, OnlyOneOfTwoDeletesARecord) {
    const double before = made(orderId);
    willType({u"5"_s});
    press(u"cmdIns1Prod"_s);
    Tspr record;
    // The hidden column 16 holds the record's id. The copy that is read here grows old with the
    // first deletion, like that of a second terminal.
    ASSERT_TRUE(record.GetRecord(cells(lastRow(), {16})));
    EXPECT_EQ(DeleteProduction(record, modMain::GoodProduct, false), DeleteResult::Deleted);
    // The second deletion finds no record any more and must not take the five pieces from the
    // order again. The same goes for the change to 50, which would otherwise bring pieces back.
    EXPECT_EQ(DeleteProduction(record, modMain::GoodProduct, false), DeleteResult::Failed);
    ChangedProduction change{.before = record, .after = record};
    change.after.Qt = 50;
    EXPECT_EQ(RewriteProduction(change), ChangeResult::NotChanged);
    EXPECT_EQ(made(orderId), before);
    EXPECT_EQ(told.size(), 2);
}

// Somebody else holds the order for too long: the central station counts it later.
TEST_F(RecordingTest, ACorrectionDoesNotNeedItsOrder) {
    willType({u"5"_s});
    press(u"cmdIns1Prod"_s);
    Tspr record;
    ASSERT_TRUE(record.GetRecord(cells(lastRow(), {16})));
    ChangedProduction change{.before = record, .after = record};
    change.after.Qt = 50;
    // The order can't be written while another transaction holds it, but the record itself is.
    // What is missing in the order's sum goes to the central station as one [SU] message.
    whileOrdersAreHeld([&] { EXPECT_EQ(RewriteProduction(change), ChangeResult::Changed); });
    EXPECT_EQ(rows(u"SELECT QT FROM z9tspr WHERE Id='%1'"_s.arg(record.Id)), u"50"_s);
    EXPECT_EQ(messagesToCentral().filter(u"[SU]"_s).size(), 1);
    whileOrdersAreHeld([&] {
        // The changed copy has to be used: the stored record has 50 by now, and the one from
        // before would be out of date.
        EXPECT_EQ(DeleteProduction(change.after, modMain::GoodProduct, false), DeleteResult::Deleted);
    });
    EXPECT_EQ(ownRecords(), u""_s);
    EXPECT_EQ(messagesToCentral().filter(u"[SU]"_s).size(), 2);
    EXPECT_EQ(told, QStringList());
}

// What the ERP system knows is taken back there before it goes here.
TEST_F(RecordingTest, TheErpSystemHearsOfChanges) {
    // The server refers to this variable, so each new value is the reply to the requests that
    // follow it. [0] means accepted, and what comes after it is the number that is stored as
    // Id_Sync.
    QByteArray answer = "[0]S1";
    HttpServer erp([&](const QByteArray &) { return HttpServer::answer(200, "OK", answer); });
    program().options->ERPMessages = 0xFF;
    program().link.Integration = 1;
    program().link.IntegrationURL = erp.address();
    const auto stored = [](const QString &column) {
        return rows(u"SELECT %1 FROM z9tspr WHERE Id_Author='SHORVAT'"_s.arg(column));
    };
    willType({u"5"_s});
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(erp.requests().size(), 1);
    EXPECT_EQ(stored(u"Id_Sync"_s), u"S1"_s);

    answer = "[0]S2";
    press(u"cmdEditProd"_s);
    enter(u"txtQ"_s, u"6"_s, 0);
    press(u"cmdModify"_s);
    EXPECT_EQ(erp.requests().size(), 3); // the new quantity, and the old one taken back
    // Cuts the start and end of the work out of a request, so that two requests can be compared by
    // their times alone.
    const auto times = [&](qsizetype request) {
        const QByteArray text = erp.requests()[request];
        return text.mid(text.indexOf("&stime="), 43); // with the end
    };
    EXPECT_EQ(times(1), times(0)) << "they were made in the same time";
    // The number of the new report replaces S1. With the old one, a later withdrawal would name a
    // report that has already been taken back.
    EXPECT_EQ(stored(u"QT"_s) + stored(u"Id_Sync"_s), u"6S2"_s);

    // What was reported for the former order is taken back there.
    answer = "[0]S3";
    enter(u"txtPN"_s, rows(u"SELECT OrderId FROM z9sche WHERE MachDate LIKE 'PK01%' AND Started<>'' AND "
                           "OrderId<>'%1' ORDER BY Started DESC LIMIT 1"_s.arg(orderId)));
    press(u"cmdModify"_s);
    ASSERT_EQ(erp.requests().size(), 5) << told.join(u'|').toStdString();
    // The ERP system is given only the part of the order's number before the hyphen. The new
    // report comes first, without the former order; the withdrawal after it has to name that one.
    const QByteArray former = "&order=" + orderId.section(u'-', 0, 0).toUtf8() + '&';
    EXPECT_FALSE(erp.requests()[3].contains(former));
    EXPECT_TRUE(erp.requests()[4].contains(former)) << erp.requests()[4].toStdString();

    // A refusal from the ERP system stops the deletion, so that both sides still agree on the 6.
    answer = "[1]the month is closed";
    press(u"cmdDelete"_s);
    EXPECT_EQ(stored(u"QT"_s), u"6"_s);
    answer = "[0]";
    program().link.ERPBlock = true;
    program().link.ERPBlockDateTime = u"20200101000000"_s;
    press(u"cmdDelete"_s);
    EXPECT_EQ(stored(u"QT"_s), u"6"_s) << "it stays as long as the ERP system says so";
    // The blocked withdrawal must not wait in the ledger. Sent an hour later, it would take pieces
    // back there that are still recorded here.
    const qsizetype withdrawn = erp.requests().size();
    clockwork::step(3'600'000);
    erpLedger::sendOpen();
    EXPECT_EQ(erp.requests().size(), withdrawn) << "there it doesn't come back";
    program().link.ERPBlock = false;
    // With the block gone the withdrawal is accepted, and only then does the record disappear.
    press(u"cmdDelete"_s);
    EXPECT_EQ(stored(u"QT"_s), u""_s);
}

TEST_F(RecordingTest, ACommentLeavesItsMark) {
    // The key moves the choice in the list to a record; the comment is attached to that one.
    hand::key(window, Qt::Key_Up);
    press(u"cmdNewLink"_s);
    auto &comment = the<frmCommunicate>();
    ASSERT_TRUE(comment.visible());
    hand::control<ui::TextBox>(comment, u"txtMessage"_s).setText(u"Two boxes were wet"_s);
    emit hand::control<TarskButton>(comment, u"cmdSave"_s).clicked();
    // The first column shows a star and the link that is stored with the record. Both come from
    // saving the comment, without the window being opened again.
    EXPECT_EQ(cells(lastRow(), {0}),
              u'*' + rows(u"SELECT Link FROM z9tspr WHERE Id='%1'"_s.arg(cells(lastRow(), {16}))));
    press(u"cmdNewLink"_s); // leads to it now
    // The record has a link now, so the button doesn't open an empty comment a second time.
    EXPECT_FALSE(comment.visible());
}
