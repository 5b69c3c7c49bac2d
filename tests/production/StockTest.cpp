// From which lots of a material an input was taken.
#include "core/system/OptionState.h"
#include "data/record/productStock.h"
#include "data/record/tsio.h"
#include "production/frmStock.h"
#include "station/History.h"
#include "tests/production/ProductionTest.h"

using namespace Qt::StringLiterals;

namespace {

// Fixture around the one window that the<frmStock>() hands out. The constructor looks up an input
// of PA66, open() lists the lots for it, take() enters a quantity for a lot, and press() accepts
// or cancels. Tests then compare what cell() shows with what the database holds. The window
// reports its closing through a callback that counts up closed, so a test can tell an accepted
// entry from a refused one.
class StockTest : public ProductionTest {
protected:
    StockTest() {
        const QStringList found = rows(u"SELECT i.Id,i.Id2,i.MachDate FROM z9tsio i JOIN z9tspr p ON "
                                       u"p.Id=i.Id2 WHERE i.Id_Prod='PA66' AND "
                                       "i.IO=1 LIMIT 1"_s)
                                      .split(u'\t');
        input = found.value(0);
        owner = found.value(1);
        // MachDate is the machine's key with a 14-digit stamp behind it: "IM0120240506120000"
        // without its last 14 characters leaves "IM01".
        machine = found.value(2).chopped(14);
    }
    // A weight of 0 stands for a product without one, and an equivalence of 1 leaves typed units
    // equal to base units. With 10, a typed 4 means 40 base units.
    void open(double weight = 0, double equivalence = 1) {
        window.ShowIt({.movement = input,
                       .product = u"PA66"_s,
                       .target = 50,
                       .owner = owner,
                       .machine = machine,
                       .weight = weight,
                       .equivalence = equivalence,
                       .closed = [this] { ++closed; }});
    }
    // Rows count from 0. The row is set before clicked() is emitted because the signal carries no
    // row, and txtCell is the one field that serves whichever lot is selected. Reversing the steps
    // would enter the amount for the lot chosen before.
    void take(int row, const QString &quantity) {
        auto &list = hand::control<ui::DrawGrid>(window, u"grdStock"_s);
        list.setRow(row);
        emit list.clicked();
        hand::control<ui::TextBox>(window, u"txtCell"_s).setText(quantity);
    }
    // Columns count from the right edge, whatever stands to the left of them: 1 is the quantity
    // taken, 2 what remains available, 3 the lot's text.
    QString cell(int row, int fromEnd) const {
        const auto &list = hand::control<ui::DrawGrid>(window, u"grdStock"_s);
        return list.cellText(row, list.cols() - fromEnd);
    }
    void press(const QString &button) {
        // Emitting clicked() directly would reach the handler of a disabled button too, which no
        // person can do; hence the check.
        if (auto &command = hand::control<TarskButton>(window, button); command.enabled())
            emit command.clicked();
    }

    frmStock &window = the<frmStock>();
    QString input;
    QString owner;
    QString machine;
    int closed = 0;
};

} // namespace

// Home, End, the page keys and Enter.
TEST_F(StockTest, TheAmountBelongsToTheLotThatKeysHaveReached) {
    open();
    take(0, u"5"_s);
    auto &amount = hand::control<ui::TextBox>(window, u"txtCell"_s);
    const int first = amount.top();
    // End moves to the last lot. The field has to move down with the selection and show that lot's
    // own amount, not the 5 entered for the first one.
    hand::key(hand::control<ui::DrawGrid>(window, u"grdStock"_s), Qt::Key_End);
    EXPECT_GT(amount.top(), first);
    EXPECT_EQ(amount.text().toDouble(), 0);
    take(0, u"5"_s);
    // The first Enter leads from row 0 to row 1, which gets 1, the second to row 2, which gets 2.
    // The third finds no further lot and stays, so 3 replaces the 2: the result is 5, 1, 3.
    for (const char *typed : {"1", "2", "3"}) { // there are three lots
        hand::key(amount, Qt::Key_Return);
        hand::type(amount, QString::fromLatin1(typed));
    }
    EXPECT_EQ((QStringList{cell(0, 1), cell(1, 1), cell(2, 1)}), (QStringList{u"5"_s, u"1"_s, u"3"_s}));
}

TEST_F(StockTest, EachLotBecomesAnInputOfItsOwn) {
    ASSERT_FALSE(input.isEmpty());
    open();
    const double available = cell(0, 2).toDouble();
    ASSERT_GT(available, 40);
    // Noted before accepting, because the window closes then and the stored inputs are compared
    // with what it listed.
    const QStringList lots{cell(0, 3), cell(1, 3)};
    take(0, QString::number(available + 1));
    EXPECT_EQ(cell(0, 1), u"0"_s) << "more than there is";
    take(0, u"-5"_s);
    EXPECT_EQ(cell(0, 1), u"0"_s) << "nothing can be added";
    take(0, u"40"_s);
    take(1, u"0.0004"_s);
    // An amount that is set back to 0 must leave no input behind: the result further down names
    // two lots, not three.
    take(2, u"7"_s);
    take(2, u"0"_s);
    EXPECT_EQ(cell(0, 2).toDouble(), available - 40);
    press(u"cmdAccept"_s);
    EXPECT_EQ(closed, 1) << told.join(u'|').toStdString();
    // ROUND fixes the text at four decimals, so 0.0004 can be told from nothing, and the
    // descending order puts the 40 of the first lot in front.
    const QString inputs =
        u"SELECT GROUP_CONCAT(ROUND(i.QT,4),v.Val ORDER BY i.QT DESC) FROM z9tsio i JOIN z9prfi v "
        "ON v.Id2=i.Id JOIN z9prof d ON d.Id=v.Id_Field AND d.Var='LOT' WHERE i.Id2='%1' AND "
        "i.Id_Prod='PA66'"_s.arg(owner);
    EXPECT_EQ(rows(inputs), u"40.0000%1,0.0004%2"_s.arg(lots[0], lots[1]));
    // The new inputs replace the one the window was opened for; were it kept, the material would
    // count twice.
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9tsio WHERE Id='%1'"_s.arg(input)), u"0"_s);
}

// Whoever presses: the program books the cost. A price that somebody has entered is that of both lots.
TEST_F(StockTest, AnInputThatIsDividedKeepsItsCostAndPrice) {
    // The mask holds a single right. Shifting a qint64 rather than an int leaves room for rights
    // numbered above 30.
    logOn(u"SHORVAT"_s, qint64(1) << Pers::SeesConsumption);
    // ConsMin is the cost of one unit here, 2.5. The price of 4.5 hangs on the input that is about
    // to be divided, so it has to be copied to both of its successors.
    database().run(
        u"DELETE FROM z9comd;INSERT INTO z9comd (Id,ConsMin,IO) VALUES ('PA66-EUR-20200101000000',2.5,1);"
        "INSERT INTO z9prof (Id,Id2,Var,FType,Mandat,IO) VALUES ('PRICE','PA66','PRICE',0,2,4);"
        "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('P','%1','PRICE','4.5')"_s.arg(input));
    open();
    take(0, u"40"_s);
    take(1, u"0.0004"_s);
    press(u"cmdAccept"_s);
    // 0.0004 * 2.5 gives 0.001 and 40 * 2.5 gives 100. The joins are inner ones: an input that
    // lost its cost or its price would be missing from the result altogether.
    EXPECT_EQ(rows(u"SELECT ROUND(i.QT,4),ROUND(c.Cons,3),v.Val FROM z9tsio i JOIN z9tsco c ON "
                   "c.Link=CONCAT('TSIO',i.Id) JOIN z9prfi v ON v.Id2=i.Id AND v.Id_Field='PRICE' WHERE "
                   "i.Id2='%1' ORDER BY i.QT"_s.arg(owner)),
              u"0.0004\t0.001\t4.5\n40.0000\t100.000\t4.5"_s)
        << told.join(u'|').toStdString();
}

// The first lot was right: a second one would silently take its place.
TEST_F(StockTest, WhatGoesBackToTheStockIsNamed) {
    database().run(u"UPDATE z9tsio SET QT=25 WHERE Id='%1'"_s.arg(input));
    // Of the 25 that were booked, taking 24 leaves 1 to go back, and the question has to say so.
    // Taking all 25 returns nothing, so the plain question comes instead.
    for (const auto &[quantity, key] : {std::pair{u"24"_s, u"StockGoesBack"_s}, {u"25"_s, u"7"_s}}) {
        open();
        take(1, quantity);
        answers = {VarnekLan::No};
        press(u"cmdAccept"_s);
        const QString asked = VarnekLan::GetMessageText(key, u"25"_s, quantity);
        EXPECT_EQ(std::exchange(told, {}), QStringList(asked));
        // Cancelling with amounts entered brings a question of its own, which is dropped so that
        // the next round starts with an empty list.
        press(u"cmdCancel"_s);
        told.clear();
    }
    EXPECT_EQ(rows(u"SELECT QT FROM z9tsio WHERE Id='%1'"_s.arg(input)), u"25"_s);
}

// Two terminals say from which lots the same input was taken.
TEST_F(StockTest, AnInputIsReplacedOnce) {
    open();
    take(0, u"4"_s);
    // The other terminal writes after the window has read the input, so both the quantity and the
    // Modified stamp differ from what the window knows.
    database().run(u"UPDATE z9tsio SET QT=9,Modified='20990101000000' WHERE Id='%1'"_s.arg(input));
    press(u"cmdAccept"_s);
    EXPECT_EQ(told.takeLast(), VarnekLan::GetMessageText(u"ChangedElsewhere"_s));
    press(u"cmdAccept"_s); // he has heard of it
    const QString inputs = u"SELECT QT FROM z9tsio WHERE Id2='%1' AND Id_Prod='PA66'"_s.arg(owner);
    EXPECT_EQ(rows(inputs), u"4"_s);
    // input still names the record that the first acceptance replaced. Accepting again must not
    // add a second 4: the query would then return two rows.
    open(); // as it was listed before
    take(0, u"4"_s);
    press(u"cmdAccept"_s);
    EXPECT_EQ(told.takeLast(), VarnekLan::GetMessageText(u"ChangedElsewhere"_s));
    EXPECT_EQ(rows(inputs), u"4"_s);
}

// Nobody has counted it since it was made.
TEST_F(StockTest, WhatWasMadeSinceKeepsItsLot) {
    const QString lot = rows(u"SELECT Id FROM z9prof WHERE Id2='PA66' AND Var='LOT'"_s);
    // One second ahead of the present, to lie behind any count made up to now.
    const QString afterCount = VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), 1);
    database().run(u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES ('new','%1','PA66',30);"
                   "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('v','new','%2','L-new [b]')"_s.arg(
                       machine + afterCount, lot));
    open();
    int row = 0;
    // The order of the lots is not assumed. The limit of 20 ends the search when the lot is
    // missing, and the assertion below then reports it.
    while (row < 20 && cell(row, 3) != u"L-new [b]")
        ++row;
    ASSERT_EQ(cell(row, 2), u"30"_s);
    take(row, u"5"_s);
    // 9, 99 and 999 are one typing that began while the cell held 5. 9 fits into the 30 available,
    // 99 does not, so the cell returns to 5 and not to the 9 typed on the way.
    take(row, u"9"_s);
    auto &box = hand::control<ui::TextBox>(window, u"txtCell"_s);
    for (const QString &typing : {u"99"_s, u"999"_s})
        box.setText(typing);
    EXPECT_EQ(cell(row, 1), u"5"_s) << "as before the typing";
    // Only on leaving is the field itself compared with the cell: the refused 999 must not remain
    // visible in it.
    emit box.lostFocus();
    EXPECT_EQ(box.text(), u"5"_s);
    press(u"cmdAccept"_s);
    EXPECT_EQ(rows(u"SELECT i.QT,v.Val FROM z9tsio i JOIN z9prfi v ON v.Id2=i.Id AND v.Id_Field='%1' WHERE "
                   "i.Id2='%2'"_s.arg(lot, owner)),
              u"5\tL-new [b]"_s);
}

// Made, used, planned and counted half a year ago, the latter by a system that writes what no record can
// hold.
TEST_F(StockTest, WhatHasGoneToHistoryStillCounts) {
    const QString now = VarnekUtiCommon::GetNowStamp();
    const auto ago = [&](int days) { return VarnekUtiCommon::StampAfter(now, -days * 24 * 3600); };
    // The lot is spelled in three ways: with "#", with a blank, and in lower case. S2 is the newer
    // count but names another lot, so it must not hide S1. The doubled quote is SQL's way to write
    // one quote inside a text.
    database().run(
        u"DELETE FROM z9tsst WHERE Id_Prod='PA66';"
        "INSERT INTO z9tsst (Id,DateTime,Id_Prod,QT,Alive) VALUES "
        "('S1','%1','PA66',100,1),('S2','%4','PA66',9,1);"
        "INSERT INTO z9sche (Id,MachDate,Status) VALUES ('O','IM01%2',5);"
        "INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES ('P1','IM01%2','PA66',50),('P2','IM01%3','X',1);"
        "INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,QT) VALUES ('O1','IM01%2','O',1,'PA66',7),"
        "('M1','IM01%2','P1',2,'PA66',50),('M2','IM01%3','P2',1,'PA66',30.0004);"
        "INSERT INTO z9prfi (Id,Id2,Id_Field,MachDate,Val) SELECT "
        "CONCAT('V',o.Id),o.Id,f.Id,o.MachDate,o.Val "
        "FROM z9prof f JOIN (SELECT 'S1' Id,'' MachDate,'Ø#高''1' Val UNION SELECT 'S2','','other' UNION "
        "SELECT 'P1','IM01%2','Ø 高''1' UNION SELECT 'O1','IM01%2','Ø 高''1' UNION "
        "SELECT 'M2','IM01%3','ø 高''1') o WHERE f.Id2='PA66' AND f.Var='LOT'"_s.arg(ago(200), ago(180),
                                                                                     ago(150), ago(10)));
    // Adds up the records of the lot in either case of its first letter; "other" begins with a
    // plain o and stays out.
    const auto left = [] {
        double quantity = 0;
        for (const StockRecord::Lot &record : productStock(u"PA66"_s)) {
            if (record.fields.startsWith(u"ø"_s, Qt::CaseInsensitive))
                quantity += record.quantity;
        }
        return QString::number(quantity, 'f', 4);
    };
    // Counted 100, plus 50 made, minus 30.0004 used, is 119.9996. The 7 of the order O are not
    // subtracted, and M1 does not add the 50 of P1 a second time.
    EXPECT_EQ(left(), u"119.9996"_s);
    History history;
    // Checked after each tick, since records may by then be split between the live tables and the
    // history.
    for (int tick = 0; tick < 20; ++tick) {
        history.tick();
        EXPECT_EQ(left(), u"119.9996"_s) << tick;
    }
    // Shows that records really have moved; without this the loop would also pass if history did
    // nothing.
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Id ORDER BY Id) FROM z9prfi_h WHERE Id LIKE 'V%'"_s),
              u"VM2,VO1,VP1"_s);
}

TEST_F(StockTest, OwnFiguresCountWhileTheErpSystemIsAway) {
    program().options->ERPMessages = 0xFF;
    // Nothing is expected to listen at that local port, so the request fails, and askErp() still
    // has to answer true.
    program().link.IntegrationURL = u"http://127.0.0.1:1"_s;
    EXPECT_TRUE(frmStock::askErp({.product = u"PA66"_s}));
}

TEST_F(StockTest, KilogramsAreOnlyAnotherLook) {
    open(0);
    EXPECT_FALSE(hand::control<ui::CheckBox>(window, u"chkKg"_s).enabled()) << "without a weight";
    open(0.5, 10);
    take(0, u"4"_s); // 40 base units
    auto &kilograms = hand::control<ui::CheckBox>(window, u"chkKg"_s);
    kilograms.setValue(ui::CheckTicked);
    // 4 typed units * 10 are 40 base units, and at 0.5 kg each that makes 20 kg.
    EXPECT_EQ(cell(0, 1), u"20"_s);
    // The window asks because there is an entry to lose. It is also the only message, so ticking
    // the box brought none.
    press(u"cmdCancel"_s);
    EXPECT_EQ(told, QStringList(VarnekLan::GetMessageText(u"6"_s)));
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9tsio WHERE Id='%1'"_s.arg(input)), u"1"_s)
        << "nothing was entered";
}
