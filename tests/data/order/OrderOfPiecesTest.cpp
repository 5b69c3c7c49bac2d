// To which order pieces belong, whatever the last record says.
#include "data/order/orderOfPieces.h"
#include "core/system/RunTimeError.h"
#include "data/order/orderHistory.h"
#include "tests/data/order/OrderPlant.h"

using namespace Qt::StringLiterals;

namespace {

// M1 worked on A for P1 from eight o'clock on, and on B before, which has ended.
class OrderOfPiecesTest : public OrderPlant {
protected:
    // P1S is linked to P1 through z9prpr, while WASTE has no link. B ends at 07:59:00 and A begins
    // at 08:00:00, which leaves a minute in which nothing works. C waits on M10 for P2 and has no
    // period yet.
    OrderOfPiecesTest() {
        database().run(u"INSERT INTO z9prod (Id,ProdType) VALUES ('P1S',1),('WASTE',1);"
                       "INSERT INTO z9prpr (Id_Prod1,IO,Id_Prod2) VALUES ('P1S',1,'P1');"
                       "INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Target,Qt,Status,Started) VALUES "
                       "('SB','M120240105060000','B','P1',100,100,5,'20240105060000'),"
                       "('SA','M120240105080000','A','P1',100,30,2,'20240105080000'),"
                       "('SC','M1020240105080000','C','P2',50,0,1,'');"
                       "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES "
                       "('1','SB','M1',2,'20240105060000'),('2','SB','M1',5,'20240105075900'),"
                       "('3','SA','M1',2,'20240105080000')"_s);
    }
    // The six digits of the time serve as the record's id and as the end of its MachDate, so use a
    // time once in a test. By default ANA made the record and it was not modified since.
    static void record(const QString &time, const QString &order, const QString &product = u"P1"_s,
                       const QString &modified = {}, const QString &author = u"ANA"_s) {
        database().run(
            u"INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,Id_Author,Modified) VALUES "
            "('%1','M120240105%1','%2','%3','%4','%5')"_s.arg(time, order, product, author, modified));
    }
    // Asks for pieces made on M1 that day; an empty result means that they belong to no order.
    static QString at(const QString &time, const QString &product = u"P1"_s, bool needsOrder = false) {
        return orderOfPieces::find({u"M1"_s, needsOrder, product, u"20240105"_s + time}).OrderId;
    }
};

TEST_F(OrderOfPiecesTest, FollowWhatWorks) {
    record(u"070000"_s, u"B"_s);
    EXPECT_EQ(at(u"073000"_s), u"B"_s);
    // 07:59:30 lies in the gap between the two orders, so B's record of 07:00 no longer helps.
    EXPECT_EQ(at(u"075930"_s), u""_s) << "B has ended, and nothing works";
    EXPECT_EQ(at(u"090000"_s), u"A"_s) << "the record of the start is gone";
    // The record lies within A's time but names B and was modified at 08:45, so it isn't taken as
    // a sign of what runs now.
    record(u"083000"_s, u"B"_s, u"P1"_s, u"20240105084500"_s);
    EXPECT_EQ(at(u"090000"_s), u"A"_s) << "a correction says nothing about the next pieces";
    // An empty order counts when a person such as ANA enters it, as the test of entered orders
    // shows, but not when CENTRAL is the author.
    record(u"084000"_s, u""_s, u"P1"_s, {}, u"CENTRAL"_s);
    EXPECT_EQ(at(u"090000"_s), u"A"_s) << "nobody has left it empty";

    // Linked or not, scrap goes to A here, the one order at work. P2 is a product of its own and
    // gets A just when an order is required.
    EXPECT_EQ(at(u"090000"_s, u"P1S"_s), u"A"_s);
    EXPECT_EQ(at(u"090000"_s, u"WASTE"_s), u"A"_s);
    EXPECT_EQ(at(u"090000"_s, u"P2"_s), u""_s) << "another product's pieces";
    EXPECT_EQ(at(u"090000"_s, u"P2"_s, true), u"A"_s) << "the order says what is made there";
}

// Nobody has linked scrap to a new product yet: it has that of all.
TEST_F(OrderOfPiecesTest, ScrapOfANewProductHasItsOrder) {
    // C joins A on M1 at nine, so from then on two orders with different products work side by
    // side.
    database().run(
        u"UPDATE z9sche SET MachDate='M120240105090000',Status=2,Started='20240105090000' WHERE Id='SC';"
        "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES "
        "('4','SC','M1',2,'20240105090000')"_s);
    record(u"093000"_s, u"C"_s, u"P2"_s);
    // C has the latest record, but P1S is linked to P1, the product of A, and the link outweighs
    // the record. WASTE has no link, so there the record decides.
    EXPECT_EQ(at(u"100000"_s, u"P1S"_s), u"A"_s) << "the order with the link goes first";
    EXPECT_EQ(at(u"100000"_s, u"WASTE"_s), u"C"_s);
    // With A ended at 09:30, C is the one order at work at ten and takes even scrap that is linked
    // to another product.
    database().run(u"UPDATE z9sche SET Status=5 WHERE Id='SA'; INSERT INTO z9scst "
                   "(Id,Id2,Id_Mach,Status,Created) VALUES ('5','SA','M1',5,'20240105093000')"_s);
    EXPECT_EQ(at(u"100000"_s, u"P1S"_s), u"C"_s);
    // fits() judges a given order by the same query and must accept what find() would return.
    EXPECT_TRUE(orderOfPieces::fits({u"M1"_s, false, u"P1S"_s, u"20240105100000"_s}, u"C"_s));
}

TEST_F(OrderOfPiecesTest, KeepWhatAPersonHasEntered) {
    // X-9 has no row in z9sche. It is kept all the same, because a person entered it while A was
    // already running.
    record(u"081000"_s, u"X-9"_s);
    EXPECT_EQ(at(u"090000"_s), u"X-9"_s);
    EXPECT_EQ(at(u"090000"_s, u"P1S"_s), u"X-9"_s);
    EXPECT_EQ(at(u"090000"_s, u"P1"_s, true), u"A"_s) << "there only orders that work count";
    record(u"082000"_s, u""_s);
    EXPECT_EQ(at(u"090000"_s), u""_s) << "left empty on purpose";
    // B ended at 07:59, half an hour before this record, so the entry is dropped in favour of A.
    record(u"083000"_s, u"B"_s);
    EXPECT_EQ(at(u"090000"_s), u"A"_s) << "it had ended by then";
    // C is scheduled on M10 and has not started, yet the entry at M1 holds for P2, the product it
    // was made with.
    record(u"084000"_s, u"C"_s, u"P2"_s);
    EXPECT_EQ(at(u"090000"_s, u"P2"_s), u"C"_s);
}

TEST_F(OrderOfPiecesTest, StayAtTheMachine) {
    // The row of E already names M10, but its periods tell that it worked and paused on M1 until
    // three o'clock. The periods have to decide, or the record of 01:30 would find no order.
    database().run(
        u"INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Target,Status,Started) VALUES "
        "('SE','M1020240105010000','E','P1',100,3,'20240105010000');"
        "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES ('4','SE','M1',2,'20240105010000'),"
        "('5','SE','M1',3,'20240105020000'),('6','SE','M10',3,'20240105030000')"_s);
    record(u"013000"_s, u"E"_s);
    EXPECT_EQ(at(u"023000"_s), u"E"_s) << "reported while it pauses";
    EXPECT_EQ(at(u"033000"_s), u""_s) << "it has gone to another machine";
    // A's period begins at exactly 08:00:00, so an equal time counts as before the start. Ten
    // minutes later the same entry would be kept.
    record(u"080000"_s, u"X-9"_s);
    EXPECT_EQ(at(u"090000"_s), u"A"_s) << "recorded in the second in which A begins";
}

// Inspections, stops and cycles ask for one order where several work.
TEST_F(OrderOfPiecesTest, TellWhatIsInspected) {
    using namespace orderOfPieces;
    database().run(u"INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Target,Status,Started) VALUES "
                   "('SD','M120240105080005','D','P1',10,2,'20240105080005');"
                   "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES "
                   "('4','SD','M1',2,'20240105080005')"_s);
    record(u"083000"_s, u"A"_s);
    const QString moment = u"20240105090000"_s;
    // D started last, five seconds after A, but the latest record names A. Both functions must
    // agree on it, hence AA.
    EXPECT_EQ(ofMachine(u"M1"_s, moment).OrderId + atWork(u"M1"_s, moment)->OrderId, u"AA"_s);
    // When A had begun earlier, only those that weren't started with it would be in the way.
    const QList<Scst> own = orderHistory::periodsOf(u"SA"_s);
    // Plays a correction of A's start from 08:00 to the given time and returns the other order
    // that worked in the time gained, or an empty string.
    const auto other = [&](const QString &start) {
        sche former, order;
        former.Id = order.Id = u"SA"_s;
        former.Started = u"20240105080000"_s;
        order.Started = u"20240105"_s + start;
        const auto work = orderHistory::otherAtWork(own, orderHistory::corrected(own, {former, order}));
        return work ? work->orderId : QString();
    };
    // 07:59:30 comes after B's end. D overlaps A as well, but it did so before the correction and
    // is not reported.
    EXPECT_EQ(other(u"075930"_s), u""_s);
    EXPECT_EQ(other(u"050000"_s), u"B"_s);
    // From 07:58:00 on, A would share B's last minute, and that is enough.
    EXPECT_EQ(other(u"075800"_s), u"B"_s);
    // A later start gains no time, so D is no obstacle though it works at nine.
    EXPECT_EQ(other(u"090000"_s), u""_s);
}

TEST_F(OrderOfPiecesTest, TakeTheRightPart) {
    // A part of A had gone to M10 and came back under the same number; both parts were worked on here.
    database().run(u"INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Target,Qt,Status,Started) VALUES "
                   "('S0','M120240104000000','A','P1',40,40,5,'20240104080000'),"
                   "('SD','M120240105083000','D','P1',10,0,2,'20240105083000');"
                   "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES "
                   "('4','S0','M1',2,'20240104080000'),('5','S0','M1',5,'20240104090000'),"
                   "('6','SD','M1',2,'20240105083000')"_s);
    double made = 0;
    // S0 and SA carry the same number A, so the moment selects the row: SA with target 100 and 30
    // made on the 5th, S0 with target 40 on the 4th at 08:30, within its only period.
    EXPECT_EQ(sche::TargetFind(u"M1"_s, u"A"_s, u"20240105090000"_s, made), 100);
    EXPECT_EQ(made, 30);
    EXPECT_EQ(sche::TargetFind(u"M1"_s, u"A"_s, u"20240104083000"_s, made), 40);
    // Several work: the last record tells.
    EXPECT_EQ(at(u"090000"_s), u"D"_s);
    record(u"085000"_s, u"A"_s);
    EXPECT_EQ(at(u"090000"_s), u"A"_s);
    // A failed query must throw, since an empty result would read as pieces without an order. The
    // table gets its name back before the test ends.
    database().run(u"RENAME TABLE z9scst TO gone"_s);
    EXPECT_THROW(at(u"090000"_s), RunTimeError);
    database().run(u"RENAME TABLE gone TO z9scst"_s);
}

} // namespace
