// What is marked in the list, what stands in the entries and what a press changes are the same record.
#include "core/system/OptionState.h"
#include "data/realTime.h"
#include "production/frmIO.h"
#include "tests/production/RecordingTest.h"

#include <QTest>

// Records are made with the large buttons and then chosen, changed or deleted through the list and
// the entries. The table is read beside the window, so what is shown can be compared with what is
// stored.
class ChosenProductionTest : public RecordingTest {
protected:
    ChosenProductionTest() {
        // Time stands still except for the steps that a test takes, so stamps can be worked out in
        // advance and compared exactly.
        clockwork::freezeAt(clockwork::localNow());
        clockwork::step(2000); // the plant's last record is of this second
    }
    // Makes one record and leaves a second behind it, so that the next one has a later stamp and
    // stands below it in the list.
    void record(const QString &button, const QString &quantity) {
        willType({quantity});
        press(button);
        choose(u"Nepodarky"_s); // where scrap is asked for
        // Good pieces ask for no kind of scrap. The watch must not stay behind and choose
        // something in a later window.
        watch.stop();
        clockwork::step(1000);
    }
    void pressRow(int row) { hand::click(grid(), grid().cellRect(row, 1).center()); }
    // One line for each record of the usual author, oldest first, as product, quantity and order
    // with tabs between. Records that a test inserts without an author don't appear, so they stand
    // for those of other terminals.
    static QString own() {
        return rows(u"SELECT Id_Prod,QT,PN FROM z9tspr WHERE Id_Author='SHORVAT' ORDER BY MachDate"_s);
    }
    // The index picks one box of a row of them, such as txtQ 0 and 1; names that stand alone go
    // without it.
    QString box(const QString &name, int index = -1) const {
        return control<ui::TextBox>(name, index).text();
    }
};

TEST_F(ChosenProductionTest, NothingTypedIsLeftForTheNextMachine) {
    press(u"cmdEditProd"_s);
    enter(u"txtQ"_s, u"9"_s, 0);
    // The 9 was not saved. On the other machine the quantity must start from 0 again.
    ASSERT_TRUE(window.ShowIt({.machine = u"PK02"_s}));
    press(u"cmdEditProd"_s);
    EXPECT_EQ(box(u"txtQ"_s, 0), u"0"_s);
}

// Operators of a new machine choose its first product and go on to the pieces.
TEST_F(ChosenProductionTest, TheFirstPiecesOfAMachineNeedOnePress) {
    logOn(u"SHORVAT"_s, supervisor | qint64(1) << Pers::EditsProduction);
    // Makes the machine a new one: no production, no order with a status, no present product and
    // no last result.
    rows(u"DELETE FROM z9tspr WHERE MachDate LIKE 'PK01%';"
         "UPDATE z9sche SET Status=0 WHERE MachDate LIKE 'PK01%';"
         "UPDATE z9macs SET PN='',Id_Prod='',LastResultId='',LastResultWhen='' WHERE Id='PK01'"_s);
    window.StrId_Process.clear();
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s}));
    ASSERT_FALSE(control(u"cmdEditProd"_s).enabled());
    EXPECT_EQ(control(u"cmdProduct"_s).caption(), VarnekLan::TranslateText(u"CLICTOSELECT"_s));
    willType({u"7"_s});
    press(u"cmdIns1Prod"_s);
    // The name is read from the table, so the test doesn't depend on its wording.
    choose(rows(u"SELECT Desc_sk FROM z9prod WHERE Id='BOX100'"_s));
    // The choice goes on to the quantity by itself, so there is no second press, only waiting for
    // the record.
    ASSERT_TRUE(hand::waitUntil([] { return !own().isEmpty(); })) << told.join(u'|').toStdString();
    // Without an order the text ends behind the quantity, with no tab after it.
    EXPECT_EQ(own(), u"BOX100\t7"_s);
}

// A shift whose records have gone to history is none without production: its pieces would be entered again.
TEST_F(ChosenProductionTest, AnOldShiftShowsWhatNobodyCanChange) {
    logOn(u"ADMIN"_s);
    constexpr int twoDays = 2 * 24 * 3600;
    // Two days before the first live record, so the shift lies wholly in history. The first eight
    // characters of a stamp are the date.
    const QString day = VarnekUtiCommon::StampAfter(realTime::startOfLiveRecords(), -twoDays).left(8);
    // One record lies a minute before the shift and one a second after it began. Person and team
    // came before it as well, so they must be carried into the shift. The 0.0004 shows whether a
    // small quantity is rounded away.
    rows(u"INSERT INTO z9tspr_h (Id,MachDate,PN,Id_Prod,QA,QT) VALUES "
         "('BEFORE','PK01%1','OLD-Ø','BOX100',3,3),('A','PK01%2','OLD-Ø','BOX100',5,0.0004);"
         "INSERT INTO z9tspe_h (Id,MachDate,Id_Pers,`InOut`,OperNames) VALUES "
         "('P','PK01%1','SHORVAT',1,'SHORVAT');"
         "INSERT INTO z9tste_h (Id,MachDate,Id_Team,`InOut`) VALUES ('T','PK01%1','RED',1)"_s.arg(
             day + u"055900"_s, day + u"060001"_s));
    ASSERT_TRUE(window.ShowIt(
        {.machine = u"PK01"_s, .from = day + u"060000"_s, .to = day + u"140000"_s, .refresh = true}));
    // One row: the record of 05:59:00 is not part of the shift that starts at 06:00:00.
    ASSERT_EQ(lastRow(), 1) << told.join(u'|').toStdString();
    EXPECT_EQ(cells(1, {2, 3, 4, 10, 11}), u"OLD-Ø 0.0004 BOX100 RED SHORVAT"_s);
    press(u"cmdIns1Scra"_s);
    // exchange empties the list as it reads it, so the next check sees new messages and no old
    // ones.
    EXPECT_EQ(std::exchange(told, {}), QStringList(VarnekLan::GetMessageText(u"NotOwnerIns"_s)));
    press(u"cmdEditProd"_s);
    EXPECT_EQ(control<TarskButton>(u"cmdProduct"_s).caption(), VarnekLan::TranslateText(u"CLICTOSELECT"_s));
    // The same shift is tried through the entries too, with a time inside it. The refusal must be
    // the last thing told.
    enter(u"txtProductId"_s, u"BOX100"_s);
    enter(u"txtQ"_s, u"5"_s, 0);
    enter(u"txtTime"_s, u"07:00:00"_s);
    press(u"cmdInsert"_s);
    EXPECT_EQ(std::exchange(told, {}).last(), VarnekLan::GetMessageText(u"NotOwnerIns"_s));
    pressRow(1);
    // Changing, deleting and going to the materials each have to say that the record is archived.
    for (const QString &button : {u"cmdModify"_s, u"cmdDelete"_s, u"cmdIO"_s}) {
        press(button);
        EXPECT_EQ(std::exchange(told, {}), QStringList(VarnekLan::GetMessageText(u"RecordArchived"_s)))
            << button.toStdString();
    }
    // Nothing of that day may have come into the live table on any of these ways.
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9tspr WHERE MachDate LIKE 'PK01%1%%'"_s.arg(day)), u"0"_s);

    // Now no record is left inside the shift, and the list falls back to the one that was in force
    // at its start, with its 3 pieces.
    rows(u"DELETE FROM z9tspr_h WHERE Id='A'"_s);
    ASSERT_TRUE(window.ShowIt(
        {.machine = u"PK01"_s, .from = day + u"060000"_s, .to = day + u"140000"_s, .refresh = true}));
    EXPECT_EQ(cells(1, {2, 3}), u"OLD-Ø 3"_s) << "what held when it began";
}

// Leaving the order's box acts before the button does.
TEST_F(ChosenProductionTest, ScrapStaysScrapWhenItGetsAnOrder) {
    record(u"cmdIns1Scra"_s, u"3"_s);
    // The scrap loses its order, so that one can be typed below.
    rows(u"UPDATE z9mach SET LimProdToSche=1; UPDATE z9tspr SET PN='' WHERE Id_Author='SHORVAT'"_s);
    window.StrId_Process.clear();
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s}));
    press(u"cmdEditProd"_s);
    pressRow(lastRow());
    auto &order = control<ui::TextBox>(u"txtPN"_s);
    // Real clicks, because it is the change of focus that matters: the box is left, and acts,
    // before the button gets its click.
    hand::click(order);
    order.setText(orderId);
    hand::click(control(u"cmdModify"_s));
    // Waits until the record differs from scrap without an order. The check behind it then shows
    // whether the product stayed as well.
    ASSERT_TRUE(hand::waitUntil([] { return !own().isEmpty() && own() != u"SCRAP\t3"; }));
    EXPECT_EQ(own(), u"SCRAP\t3\t"_s + orderId) << told.join(u'|').toStdString();
}

TEST_F(ChosenProductionTest, AnOperatorsScrapKeepsItsPiecesWhenItWasGood) {
    logOn(u"SHORVAT"_s, supervisor);
    record(u"cmdIns1Scra"_s, u"3"_s);
    const QString time = box(u"txtTime"_s);
    press(u"cmdEditProd"_s);
    auto &product = control<ui::TextBox>(u"txtProductId"_s);
    hand::click(product);
    product.setText(u"BOX100"_s);
    // Clicking another box leaves the product's box, and that is what makes the new product count.
    // The 3 pieces and the time must still stand there.
    hand::click(control<ui::TextBox>(u"txtPN"_s));
    EXPECT_EQ(box(u"txtQ"_s, 0) + box(u"txtTime"_s), u"3"_s + time);
}

TEST_F(ChosenProductionTest, SeveralRecordsLeaveTheWayFree) {
    for (const QString &quantity : {u"1"_s, u"2"_s, u"4"_s})
        record(quantity == u"1" ? u"cmdIns1Scra"_s : u"cmdIns1Prod"_s, quantity);
    press(u"cmdEditProd"_s);
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
    pressRow(lastRow() - 2);
    // The last record was chosen already, so one more makes two, and what fits one record alone
    // can't be inserted.
    EXPECT_FALSE(control(u"cmdInsert"_s).enabled());
    told.clear();
    // Leaves the entries with both still marked. The large buttons must work as if nothing had
    // been selected.
    press(u"cmdEditProd"_s);
    record(u"cmdIns1Prod"_s, u"5"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(cells(lastRow(), {3, 4}), u"5 BOX100"_s);

    press(u"cmdEditProd"_s);
    pressRow(lastRow() - 1);
    pressRow(lastRow() - 2);
    press(u"cmdDelete"_s);
    // The selected records are gone, so the entries have to be free for a single one again.
    EXPECT_TRUE(control<ui::TextBox>(u"txtTime"_s).enabled() && control(u"cmdInsert"_s).enabled());
    EXPECT_TRUE(control<ui::TextBox>(u"txtQ"_s, 0).enabled());

    // The same after a change of several at once, which leaves the records in place.
    pressRow(lastRow());
    pressRow(lastRow() - 1);
    enter(u"txtPN"_s, u"X1"_s);
    press(u"cmdModify"_s);
    EXPECT_TRUE(control(u"cmdInsert"_s).enabled());
}

// Several records have no time and no quantity in common; what comes after them has.
TEST_F(ChosenProductionTest, SeveralRecordsAreLeftWithTheWindow) {
    record(u"cmdIns1Prod"_s, u"1"_s);
    // Selects two records, leaves in the given way and comes back to entries that must be free
    // again. The last press closes them, so the next way starts from the same state.
    const auto leave = [&](const std::function<void()> &way) {
        press(u"cmdEditProd"_s);
        control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
        pressRow(lastRow());
        pressRow(lastRow() - 1);
        EXPECT_FALSE(control<ui::TextBox>(u"txtTime"_s).enabled());
        way();
        press(u"cmdEditProd"_s);
        EXPECT_TRUE(control<ui::TextBox>(u"txtTime"_s).enabled());
        EXPECT_TRUE(control<ui::TextBox>(u"txtQ"_s, 0).enabled());
        press(u"cmdEditProd"_s);
    };
    leave([&] { ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .refresh = true})); });
    // The second way goes by the window's own buttons: out of the entries, to the paused
    // productions and back.
    leave([&] {
        press(u"cmdEditProd"_s);
        press(u"cmdPaused"_s);
        press(u"cmdPaused"_s);
    });
}

TEST_F(ChosenProductionTest, TheOnlyRecordThatIsLeftOfSeveralIsTheChosenOne) {
    record(u"cmdIns1Prod"_s, u"1"_s);
    press(u"cmdEditProd"_s);
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
    pressRow(lastRow());
    pressRow(lastRow() - 1);
    // The second press on this row takes it out again, which leaves the last record, with its 1
    // piece.
    pressRow(lastRow() - 1);
    EXPECT_EQ(box(u"txtQ"_s, 0), u"1"_s);
    // The last click was on the row above, so the grid has to move to the record that is left.
    EXPECT_EQ(grid().row(), lastRow()) << "a message would be about another one";
}

TEST_F(ChosenProductionTest, KeysChooseOneOfSeveralRecords) {
    for (const QString &quantity : {u"1"_s, u"2"_s, u"4"_s})
        record(u"cmdIns1Prod"_s, quantity);
    press(u"cmdEditProd"_s);
    pressRow(lastRow() - 2);
    // With the control key the last row joins the one two above it, without the box for several.
    // The time is closed, as two records have none in common.
    QTest::mouseClick(&grid(), Qt::LeftButton, Qt::ControlModifier, grid().cellRect(lastRow(), 3).center());
    EXPECT_FALSE(control<ui::TextBox>(u"txtTime"_s).enabled());
    hand::key(window, Qt::Key_Up);
    // The rows hold 1, 2 and 4. One up from the last is the 2, and it is chosen alone.
    EXPECT_EQ(box(u"txtQ"_s, 0), u"2"_s);
    EXPECT_EQ(grid().row(), lastRow() - 1);
}

TEST_F(ChosenProductionTest, KeysAddAndTakeAwayWhereSeveralAreSelected) {
    for (const QString &quantity : {u"1"_s, u"2"_s, u"4"_s})
        record(u"cmdIns1Prod"_s, quantity);
    press(u"cmdEditProd"_s);
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
    pressRow(lastRow() - 1);
    // The last record was chosen from the start, so this takes it out and leaves the one above it.
    pressRow(lastRow());
    grid().setFocus();
    QStringList marks; // of the first, the last but one and the last
    // Home marks the first row beside the last but one: 110. End adds the last: 111. Home once
    // more takes the first away: 011.
    for (const Qt::Key key : {Qt::Key_Home, Qt::Key_End, Qt::Key_Home}) {
        hand::key(grid(), key);
        marks << grid().cellText(1, 22) + grid().cellText(lastRow() - 1, 22) + grid().cellText(lastRow(), 22);
    }
    EXPECT_EQ(marks.join(u' '), u"110 111 011"_s);
}

// The database was away for a moment when the window asked what the machine makes.
TEST_F(ChosenProductionTest, ARecordKeepsItsProductWhenTheRunningOneWasNotRead) {
    record(u"cmdIns1Scra"_s, u"3"_s);
    // A second window, which has not read this machine before the table goes away.
    frmTimeProduct other;
    other.load();
    // A table under another name can't be read, as if the database were away for this one
    // question.
    rows(u"RENAME TABLE z9macs TO elsewhere"_s);
    other.ShowIt({.machine = u"PK01"_s});
    rows(u"RENAME TABLE elsewhere TO z9macs"_s);
    // The table is back, and the list is read again before the record is chosen.
    hand::key(other, Qt::Key_F5);
    emit hand::control<TarskButton>(other, u"cmdEditProd"_s).clicked();
    auto &list = hand::control<ui::FlexGrid>(other, u"mshProducts"_s);
    hand::click(list, list.cellRect(list.rows() - 1, 1).center());
    hand::control<ui::TextBox>(other, u"txtQ"_s, 0).setText(u"4"_s);
    told.clear();
    emit hand::control<TarskButton>(other, u"cmdModify"_s).clicked();
    // Only the quantity was typed, so product and order must be those the record had.
    EXPECT_EQ(own(), u"SCRAP\t4\t"_s + orderId) << told.join(u'|').toStdString();
}

// Another terminal has changed the product, and the database is away for a moment when the list is read.
TEST_F(ChosenProductionTest, PiecesAreNeverOfAFormerProduct) {
    // The new product comes from elsewhere and keeps the machine's order, so the product is the
    // one thing that differs.
    rows(u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,PN) SELECT 'N','PK01%1','HOUS100',PN FROM z9macs WHERE "
         "Id='PK01'"_s.arg(VarnekUtiCommon::GetNowStamp()));
    clockwork::step(1000);
    window.RefreshMng(u"PK01"_s, VarnekUtiCommon::GetNowStamp());
    rows(u"RENAME TABLE z9tspr TO elsewhere"_s);
    // The message gives the table back, so the loss lasts from the press until somebody has read
    // it. The former handler is kept and put in again after the press.
    const auto tell = std::exchange(VarnekLan::messageBox, [](const QString &, int) {
        rows(u"RENAME TABLE elsewhere TO z9tspr"_s);
        return int(VarnekLan::Yes);
    });
    willType({u"5"_s});
    press(u"cmdIns1Prod"_s);
    VarnekLan::messageBox = tell;
    watch.stop();
    // Both must be empty: no record was made, and no quantity was asked for under the old product.
    EXPECT_EQ(own() + asked.join(u'|'), QString());
    record(u"cmdIns1Prod"_s, u"5"_s);
    // The second press reads the list and asks for pieces of the product that is now made.
    EXPECT_TRUE(asked.value(0).contains(u"HOUS100"_s)) << asked.join(u'|').toStdString();
}

// The list is read again on the way, and the chosen record is another one by then.
TEST_F(ChosenProductionTest, TheMachineChangesToTheProductThatWasChosen) {
    record(u"cmdIns1Prod"_s, u"1"_s);
    press(u"cmdEditProd"_s);
    pressRow(lastRow());
    // The chosen row becomes another product in the table, and the refresh below brings that into
    // the window before the machine is changed.
    rows(u"UPDATE z9tspr SET Id_Prod='SCRAP' WHERE Id_Author='SHORVAT'"_s);
    window.RefreshMng(u"PK01"_s, window.StrDateTime);
    willType({u""_s});
    press(u"cmdProdChange"_s);
    choose(u"Zabalené čerpadlo 150"_s);
    // The change gets a row of its own at the end, with the chosen product and no pieces yet.
    EXPECT_EQ(cells(lastRow(), {3, 4}), u"0 BOX150"_s) << told.join(u'|').toStdString();
}

TEST_F(ChosenProductionTest, PausedProductionsAreLeftWithTheWindow) {
    press(u"cmdPaused"_s);
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .refresh = true}));
    // Shown again, the window must be back at the normal list, where pieces can be entered.
    EXPECT_TRUE(control(u"cmdIns1Prod"_s).enabled());
    record(u"cmdIns1Prod"_s, u"5"_s);
    EXPECT_EQ(own().section(u'\t', 0, 1), u"BOX100\t5"_s);
}

// It can be typed beside the large buttons, too, where nothing saves it.
TEST_F(ChosenProductionTest, ATypedLotStaysOnTheWayToModifyAlsoThroughTheMaterials) {
    ASSERT_TRUE(window.ShowIt({.machine = u"IM01"_s}));
    // Shown for real, as the test follows which of the two windows is visible.
    window.showModeless();
    willType({u"5"_s, u"LOT-7"_s});
    // Stores LOT-7 with the record. The LOT-8 typed next stands in the window alone until Modify.
    press(u"cmdIns1Prod"_s);
    enter(u"txtF"_s, u"LOT-8"_s);
    press(u"cmdEditProd"_s);
    press(u"cmdIO"_s);
    auto &materials = the<frmIO>();
    ASSERT_TRUE(materials.visible() && !window.visible());
    emit hand::control<TarskButton>(materials, u"cmdCancel"_s).clicked();
    // Cancelling brings the first window back in the course of events, so the test waits until it
    // is in front again.
    ASSERT_TRUE(hand::waitUntil([&] { return window.visible() && window.isActiveWindow(); }));
    EXPECT_EQ(box(u"txtF"_s), u"LOT-8"_s);
    press(u"cmdModify"_s);
    // The lot is kept in a table of its own, which leads to the record by Id2.
    EXPECT_EQ(rows(u"SELECT Val FROM z9prfi v JOIN z9tspr r ON r.Id=v.Id2 WHERE r.Id_Author='SHORVAT' AND "
                   "v.Id_Field='HOUS100-LOT'"_s),
              u"LOT-8"_s);
}

// It belongs to the record just made: the next pieces would not have it.
TEST_F(ChosenProductionTest, TheLargeButtonsAskBeforeATypedLotIsLost) {
    ASSERT_TRUE(window.ShowIt({.machine = u"IM01"_s}));
    willType({u"5"_s, u"LOT-7"_s});
    press(u"cmdIns1Prod"_s);
    clockwork::step(2000);
    enter(u"txtF"_s, u"LOT-8"_s);
    for (const QString &button : {u"cmdIns1Prod"_s, u"cmdIns1Scra"_s}) {
        // With No the press must end at the question: nothing else is told, and the typed lot
        // stays.
        answers = {VarnekLan::No};
        press(button);
        EXPECT_EQ(std::exchange(told, {}), QStringList(VarnekLan::GetMessageText(u"6"_s)));
        EXPECT_EQ(box(u"txtF"_s), u"LOT-8"_s);
    }
    // This time the question is passed, but the one for the quantity is left without an answer, so
    // no record is made.
    willType({}); // and leaves
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(std::exchange(told, {}), QStringList(VarnekLan::GetMessageText(u"6"_s)));
    for (int i = 0; i < 2; ++i) {
        // Quantity without a lot. Nothing typed is waiting any more, so neither press may ask.
        willType({u"3"_s, {}});
        press(u"cmdIns1Prod"_s);
        clockwork::step(2000);
    }
    EXPECT_EQ(told, QStringList());
    // Two line breaks are three records: the 5 from the start and twice 3. The press that was left
    // has added none.
    EXPECT_EQ(own().count(u'\n'), 2);
}

TEST_F(ChosenProductionTest, TheListStaysWhereItIsWhileSeveralAreSelected) {
    // Forty records a second apart, from 60 to 21 seconds ago, which is more than the list can
    // show at once.
    for (int i = 0; i < 40; ++i)
        rows(u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,QA,QT) VALUES ('N%1','PK01%2','BOX100',1,1)"_s.arg(
            QString::number(i), VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), i - 60)));
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .refresh = true}));
    window.showModeless();
    press(u"cmdEditProd"_s);
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
    const int top = grid().topRow();
    int bottom = top;
    while (grid().isRowVisible(bottom + 1))
        ++bottom;
    // The list must really be scrolled, or staying in place would show nothing.
    ASSERT_TRUE(top > 1 && bottom < grid().rows());
    const auto colours = [&] {
        const QImage shown = grid().grab().toImage();
        QList<QColor> found;
        // A point just inside the corner of the cell shows its background and not its text.
        for (const int row : {top, top + 1, bottom})
            found << shown.pixelColor(grid().cellRect(row, 1).topLeft() + QPoint(1, 1));
        return found;
    };
    for (const int row : {top, top + 1, bottom, top}) { // the first is taken out again
        pressRow(row);
        EXPECT_EQ(grid().topRow(), top);
    }
    const QList<QColor> found = colours();
    // The first row was pressed twice and is unmarked; the two pressed once share another colour.
    EXPECT_NE(found[0], found[1]);
    EXPECT_EQ(found[1], found[2]);
}

// Another terminal was faster: nothing is written over, and the record is shown as it is now.
TEST_F(ChosenProductionTest, WhatOthersHaveChangedIsToldFirst) {
    record(u"cmdIns1Prod"_s, u"5"_s);
    press(u"cmdEditProd"_s);
    const auto changeElsewhere = [](const QString &what) {
        // Changes the record behind the window's back and sets who changed it and when, as another
        // terminal would.
        rows(
            u"UPDATE z9tspr SET %1,Id_Mod='TWEBER',Modified='20990101000000' WHERE Id_Author='SHORVAT'"_s.arg(
                what));
    };
    changeElsewhere(u"QA=500,QT=500"_s);
    press(u"cmdDelete"_s);
    // The second message counts here; one comes before it. The record must still be there, with
    // the 500 from elsewhere.
    EXPECT_EQ(std::exchange(told, {}).value(1), VarnekLan::GetMessageText(u"ChangedElsewhere"_s));
    EXPECT_EQ(own().section(u'\t', 0, 1), u"BOX100\t500"_s);

    pressRow(lastRow());
    changeElsewhere(u"Paused=2"_s); // only a field of it
    enter(u"txtQ"_s, u"7"_s, 0);
    // A new stamp after the row was chosen is enough to stop the change.
    rows(u"UPDATE z9tspr SET Modified='20990101000001' WHERE Id_Author='SHORVAT'"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(std::exchange(told, {}), QStringList(VarnekLan::GetMessageText(u"ChangedElsewhere"_s)));
    EXPECT_EQ(box(u"txtQ"_s, 0), u"7"_s) << "it stays chosen, and what was typed stays";
    // These two fields change while Modified stays as it is. That must not count as a change by
    // somebody else, so the 8 is saved.
    rows(u"UPDATE z9tspr SET Id_Sync='ERP-1',Link='Regi1' WHERE Id_Author='SHORVAT'"_s); // a program's notes
    enter(u"txtQ"_s, u"8"_s, 0);
    press(u"cmdModify"_s);
    EXPECT_EQ(own().section(u'\t', 0, 1), u"BOX100\t8"_s) << told.join(u'|').toStdString();
}

// Rules that changed while the terminal stood on this machine.
TEST_F(ChosenProductionTest, EachEntryFollowsThePresentRules) {
    // Doubles the formula after the window was shown, so 5 typed pieces have to be stored as 10.
    rows(
        u"UPDATE z9calc SET Alg=CONCAT('2*(',Alg,')') WHERE Id=(SELECT Id_Calc FROM z9mach WHERE Id='PK01')"_s);
    record(u"cmdIns1Prod"_s, u"5"_s);
    EXPECT_EQ(own().section(u'\t', 0, 1), u"BOX100\t10"_s);
}

TEST_F(ChosenProductionTest, OtherVariablesAreSeenBeforeWhatWasTypedCounts) {
    record(u"cmdIns1Prod"_s, u"5"_s);
    press(u"cmdEditProd"_s);
    pressRow(lastRow());
    enter(u"txtQ"_s, u"7"_s, 0);
    // The formula now needs a second variable, for which the window has shown no box so far.
    rows(
        uR"(UPDATE z9calc SET Vars='A,B',Alg='"A"+"B"' WHERE Id=(SELECT Id_Calc FROM z9mach WHERE Id='PK01'))"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(std::exchange(told, {}), QStringList(VarnekLan::GetMessageText(u"ChangedElsewhere"_s)));
    // The first press changes nothing in the table but brings the second box, and the 7 stays in
    // the first.
    EXPECT_TRUE(control<ui::TextBox>(u"txtQ"_s, 1).visible());
    EXPECT_EQ(box(u"txtQ"_s, 0), u"7"_s);
    EXPECT_EQ(own().section(u'\t', 0, 1), u"BOX100\t5"_s);
    enter(u"txtQ"_s, u"2"_s, 1);
    press(u"cmdModify"_s);
    // Now both count: 7 and 2 make 9.
    EXPECT_EQ(own().section(u'\t', 0, 1), u"BOX100\t9"_s) << told.join(u'|').toStdString();
}

// Another terminal has changed the product since the last pieces.
TEST_F(ChosenProductionTest, GoodPiecesAreOfTheNewProductAlsoWhenTheTimeIsAsked) {
    program().options->RequestTimeForBadResults = true;
    // The time is asked for first and left empty, then come the pieces.
    willType({u""_s, u"5"_s});
    press(u"cmdIns1Prod"_s);
    clockwork::step(1000);
    rows(u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,Paused) VALUES ('X1','PK01%1','BOX150',2)"_s.arg(
        VarnekUtiCommon::GetNowStamp()));
    // Tells the window of the record from elsewhere, in the way it hears of other changes in the
    // plant.
    emit plantChanges().changed(PlantChanges::Production, u"PK01"_s, VarnekUtiCommon::GetNowStamp());
    clockwork::step(1000);
    willType({u""_s, u"6"_s});
    press(u"cmdIns1Prod"_s);
    // Put back, because the option belongs to the program and not to this window.
    program().options->RequestTimeForBadResults = false;
    // The second line is that of the second press; the record from elsewhere has no author and
    // isn't among them.
    EXPECT_EQ(own().section(u'\n', 1, 1).section(u'\t', 0, 1), u"BOX150\t6"_s);
}

// Who may not edit records enters the product and has the big buttons again.
TEST_F(ChosenProductionTest, AnOperatorAtAMachineWithoutAProductChoosesOne) {
    constexpr qint64 edits = 1 << 27;
    rows(
        u"DELETE FROM z9tspr WHERE MachDate LIKE 'PK01%'; UPDATE z9macs SET Id_Prod='',PN='' WHERE Id='PK01'"_s);
    logOn(u"SHORVAT"_s, supervisor | edits);
    window.StrId_Process.clear();
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s}));
    // With these rights and no product the entries can't be opened, so the large button has to
    // lead to the choice.
    ASSERT_FALSE(control(u"cmdEditProd"_s).enabled());
    press(u"cmdIns1Prod"_s);
    choose(u"Zabalené čerpadlo 150"_s);
    // After the choice the large buttons are there and those for editing are not, with the new
    // product in its box.
    EXPECT_TRUE(control(u"cmdIns1Prod"_s).visible());
    EXPECT_FALSE(control(u"cmdDelete"_s).visible());
    EXPECT_EQ(box(u"txtProductId"_s), u"BOX150"_s);
}

// What is chosen stays so when the list is read again, and keeps what somebody has typed.
TEST_F(ChosenProductionTest, WhatIsTypedStaysWhileOthersChangeTheRest) {
    record(u"cmdIns1Prod"_s, u"5"_s);
    record(u"cmdIns1Prod"_s, u"6"_s);
    press(u"cmdEditProd"_s);
    // The record with 5 pieces, while the last one has 6.
    pressRow(lastRow() - 1);
    enter(u"txtQ"_s, u"0.0004"_s, 0);
    hand::key(window, Qt::Key_F5);
    // Changes the order after F5, so the window still holds the old one when Modify is pressed.
    rows(u"UPDATE z9tspr SET PN='X1',Modified='20990101000000' WHERE Id_Author='SHORVAT' AND QT=5"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(std::exchange(told, {}), QStringList(VarnekLan::GetMessageText(u"ChangedElsewhere"_s)));
    // The order is the new one from the table and the quantity the typed one. Having seen that, a
    // second press saves both.
    EXPECT_EQ(box(u"txtQ"_s, 0) + box(u"txtPN"_s), u"0.0004X1"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(own(), u"BOX100\t0.0004\tX1\nBOX100\t6\t"_s + orderId) << told.join(u'|').toStdString();

    // Moved to another shift: its quantity is not there to be inserted once more.
    enter(u"txtQ"_s, u"7"_s, 0);
    // The stamp behind the machine puts the record far outside the shift that is shown.
    rows(u"UPDATE z9tspr SET MachDate='PK0120240101000000' WHERE PN='X1'"_s);
    press(u"cmdModify"_s);
    // With its record gone from the list nothing is chosen: the quantity starts again from 0 and
    // there is nothing to modify.
    EXPECT_EQ(box(u"txtQ"_s, 0), u"0"_s);
    EXPECT_FALSE(control(u"cmdModify"_s).enabled());
}

TEST_F(ChosenProductionTest, ScrapThatNobodyEnteredIsNoneOfTheChosenPieces) {
    record(u"cmdIns1Prod"_s, u"5"_s);
    pressRow(lastRow());
    willType({}); // leaves the question for the quantity
    press(u"cmdIns1Scra"_s);
    choose(u"Nepodarky"_s);
    press(u"cmdEditProd"_s);
    enter(u"txtQ"_s, u"4"_s, 0);
    press(u"cmdModify"_s);
    // No scrap was made, and the 4 went to the good pieces that were chosen before.
    EXPECT_EQ(own(), u"BOX100\t4\t"_s + orderId) << told.join(u'|').toStdString();
}

// Entries have only a time of day: scrap of now doesn't follow what was just entered for yesterday.
TEST_F(ChosenProductionTest, ScrapInAWeekIsOfToday) {
    const QDateTime now = Regional::SafeNow();
    const auto stamp = [&](int hours) { return VarnekUtiCommon::DateToStamp(now.addSecs(3600 * hours)); };
    logOn(u"ADMIN"_s);
    // The window covers several days, so a time of day alone doesn't say which of them is meant.
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .from = stamp(-100), .to = stamp(48)}));
    press(u"cmdEditProd"_s);
    enter(u"txtTime"_s, VarnekUtiCommon::StampToTimeText(stamp(1)));
    enter(u"txtQ"_s, u"3"_s, 0);
    press(u"cmdInsert"_s);
    willType({u"1"_s});
    press(u"cmdIns1Scra"_s);
    choose(rows(u"SELECT Desc_en FROM z9prod WHERE Id='SCRAP'"_s));
    // If it is 10:00, the typed 11:00 is still to come today and so means yesterday, 23 hours ago.
    // The scrap gets the present moment and not the time after that entry.
    EXPECT_EQ(rows(u"SELECT MachDate,Id_Prod FROM z9tspr WHERE Id_Author='ADMIN' ORDER BY MachDate"_s),
              u"PK01%1\tBOX100\nPK01%2\tSCRAP"_s.arg(stamp(-23), stamp(0)));
}

// A message's link leads to another machine while somebody is asked how many pieces there are.
TEST_F(ChosenProductionTest, PiecesAreOfTheMachineThatTheyWereAskedFor) {
    // The latest record of the other machine, as a message's link would name it.
    const QString there =
        rows(u"SELECT Id FROM z9tspr WHERE MachDate LIKE 'PK02%' ORDER BY MachDate DESC LIMIT 1"_s);
    for (const QString &button : {u"cmdIns1Prod"_s, u"cmdIns1Scra"_s}) {
        ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s}));
        // Runs once the question for the quantity is open: the window goes to the other machine
        // first, and the 5 is typed after that.
        const auto link = hand::onceOpen(u"frmEnterNumber"_s, [&] {
            EXPECT_TRUE(window.ShowIn(there, nullptr));
            willType({u"5"_s});
        });
        press(button);
        choose(u"Nepodarky"_s);
        watch.stop();
        // It is no longer waiting, so the question did open and the window was led away in the
        // middle of it.
        EXPECT_FALSE(link->isActive());
        EXPECT_TRUE(window.visible() && !the<frmSelect>().visible());
        // Neither machine may have got the pieces, as the question was put for one and answered at
        // the other.
        EXPECT_EQ(own(), QString());
    }
}
