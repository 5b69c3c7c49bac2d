// What other terminals, linked orders and decimal quantities do to an order that somebody changes.
#include "data/order/orderFollowUps.h"
#include "data/order/orderMove.h"
#include "data/order/orderOfPieces.h"
#include "data/order/orderStatus.h"
#include "tests/data/order/OrderPlant.h"
#include "tests/support/WaitingMessages.h"

using namespace Qt::StringLiterals;
using namespace modScheOperations;

// Checks how a change to an order copes with what happened elsewhere: another terminal was faster,
// linked orders or other parts are at work, records belong to a different part, or quantities have
// decimals. The tests set up rows with add and SQL, call the status, move and follow-up functions,
// then read the rows again and look at the messages sent to the central. Several tests go on from
// the state that their first half left, so their steps can't be reordered.
class OrderAtMachineTest : public OrderPlant {
protected:
    // Two hours after the 08:00 at which the orders in these tests begin, so a change made at this
    // time follows their first period.
    const QString stamp = u"20240105100000"_s;
};

TEST_F(OrderAtMachineTest, TheFasterTerminalCounts) {
    add(u"O1"_s, u"M120240105080000"_s, u"A-10"_s, Scst::Ended, u"20240105080000"_s);
    QString error;
    // The last argument is the status that the caller believes the order to have. It says Working
    // but the row says Ended, so the change is refused with the request to update the table.
    EXPECT_FALSE(SetScheduleStatus(u"O1"_s, Scst::Paused, u"M1"_s, stamp, {}, &error, Scst::Working));
    EXPECT_EQ(error, VarnekLan::GetMessageText(u"UpdateTableRequired"_s));
    EXPECT_FALSE(SetScheduleStatus(u"GONE"_s, Scst::Ended, u"M1"_s, stamp, {}, &error, Scst::Working));
    EXPECT_EQ(UpdateWorkingOrderStatus(
                  {.machine = u"M1"_s, .order = u"O1"_s, .start = stamp, .seen = Scst::Paused}),
              StartResult::NotSent);
    // An order that has already ended isn't an error here: the call reports Done and leaves the
    // status at Ended.
    EXPECT_EQ(ApplyStatusToOrder(u"O1"_s, Scst::Paused, {.stamp = stamp}, error), ApplyResult::Done);
    EXPECT_EQ(read(u"O1"_s).Status, Scst::Ended);
    // Whoever shows the machine of a linked order hears that it stops.
    add(u"O2"_s, u"M1020240105080000"_s, u"B-10"_s, Scst::Working, u"20240105080000"_s);
    EXPECT_EQ(ApplyStatusToOrder(u"O2"_s, Scst::Paused, {.stamp = stamp, .onlyStatus = true}, error),
              ApplyResult::Done);
    EXPECT_EQ(messagesToCentral().last(), u"[SR]|2|M10|"_s + stamp);
}

TEST_F(OrderAtMachineTest, AStartNamesWhatItStops) {
    add(u"O1"_s, u"M120240105080000"_s, u"A-20"_s, Scst::Scheduled);
    add(u"O2"_s, u"M120240105080000"_s, u"B-10"_s, Scst::Working, u"20240105080000"_s);
    add(u"P1"_s, u"M1020240105080000"_s, u"A-10"_s, Scst::Working, u"20240105080000"_s);
    add(u"P2"_s, u"M1020240105080000"_s, u"C-10"_s, Scst::Scheduled);
    // O1 has two predecessors, but P2 is merely scheduled. Nothing has to stop there, so it must
    // not turn up in the answers below.
    database().run(u"INSERT INTO z9scsc (Id_Sche,Id_Pred,Type) VALUES ('O1','P1',1),('O1','P2',3)"_s);
    // Another part of the same operation goes on later.
    add(u"O3"_s, u"M120240105080000"_s, u"A-20"_s, Scst::Working, u"20240105080000"_s, 40);
    QStringList stopped;
    for (const OtherOrder &order : StoppedByStart(u"M1"_s, u"O1"_s, u"A-20"_s))
        stopped << u"%1 %2 %3"_s.arg(order.orderId).arg(order.target).arg(order.status);
    // The orders at the machine itself come first and are to get status 3: the foreign B-10, then
    // the other part of A-20, told apart by its target of 40. The predecessor A-10 works at M10
    // and is to get status 5.
    EXPECT_EQ(stopped, QStringList({u"B-10 100 3"_s, u"A-20 40 3"_s, u"A-10 100 5"_s}));
    // Also where no other order works.
    database().run(u"UPDATE z9sche SET Status=3 WHERE Id IN ('O2','O3')"_s);
    // M1 is idle now, but P1 still works at M10. That alone is enough to ask for a stop before the
    // start.
    const StatusAnswer answer = CheckStatusChange(
        {.machine = u"M1"_s, .order = u"O1"_s, .orderId = u"A-20"_s, .stamp = stamp, .skipStateCheck = true});
    EXPECT_EQ(answer.action, NextAction::StartAfterStop);
    // Ends the test if the list has another size, as the lines below read its first element.
    ASSERT_EQ(answer.predecessors.size(), 1);
    EXPECT_EQ(answer.predecessors[0].orderId, u"A-10"_s);
    EXPECT_EQ(answer.predecessors[0].status, Scst::Ended);
}

TEST_F(OrderAtMachineTest, RecordsFollowAnotherNumber) {
    // Another part of A has its own time at the machine.
    add(u"O1"_s, u"M120240105080000"_s, u"A"_s, Scst::Ended, u"20240105080000"_s);
    add(u"O2"_s, u"M120240106080000"_s, u"A"_s, Scst::Working, u"20240106080000"_s);
    // Row 1 falls into the time of O1, row 2 into that of O2, and row 3 belongs to another
    // machine. Setting all periods to status 2 gives O1 a working period too, so that its records
    // have an owner.
    database().run(
        u"UPDATE z9scst SET Status=2;INSERT INTO z9tspr (Id,MachDate,PN,QT) VALUES "
        "('1','M120240105090000','A',5),('2','M120240106090000','A',7),('3','M1020240106090000','A',9);"
        "INSERT INTO z9tspr_h SELECT * FROM z9tspr;" // an order may go on for months
        "INSERT INTO z9ctrl (Id,MachDate,PN) SELECT Id,MachDate,PN FROM z9tspr;"
        "INSERT INTO z9ctrl_h SELECT * FROM z9ctrl"_s);
    add(u"O3"_s, u"M120240106080000"_s, u"B"_s, Scst::Scheduled);
    // Just row 2 may change from A to B, in the current tables as well as in the history tables.
    EXPECT_TRUE(sche::MoveRecords(u"O2"_s, u"A"_s, u"B"_s));
    // O1 and O2 share the old number and O3 has the new one, so the pieces of each are affected
    // and each is announced once.
    for (const char *counted : {"O1", "O2", "O3"})
        EXPECT_EQ(messagesToCentral().filter(u"|%1||"_s.arg(QLatin1StringView(counted))).size(), 1)
            << counted;
    for (const QString &table : {u"z9tspr"_s, u"z9tspr_h"_s, u"z9ctrl"_s, u"z9ctrl_h"_s})
        EXPECT_EQ(database().run(u"SELECT PN FROM %1 ORDER BY Id"_s.arg(table)), u"A\nB\nA\n"_s);

    // Nobody else has the number C, but an order that was deleted had it.
    add(u"O4"_s, u"M120240106080000"_s, u"C"_s, Scst::Scheduled);
    // O4 was created on 6 January. The record of 5 January is older and keeps C, that of 7 January
    // becomes D, and the one without a number stays empty.
    database().run(u"UPDATE z9sche SET Created='20240106000000' WHERE Id='O4';DELETE FROM z9tspr;"
                   "INSERT INTO z9tspr (Id,MachDate,PN) VALUES ('1','M120240105090000','C'),"
                   "('2','M120240107080000','C'),('3','M120240107080000','')"_s);
    EXPECT_TRUE(sche::MoveRecords(u"O4"_s, u"C"_s, u"D"_s));
    EXPECT_EQ(database().run(u"SELECT PN FROM z9tspr ORDER BY Id"_s), u"C\nD\n\n"_s);
}

TEST_F(OrderAtMachineTest, PiecesStayWithAPartThatHasGoneToHistory) {
    add(u"O1"_s, u"M120240105080000"_s, u"A"_s, Scst::Working, u"20240105080000"_s);
    add(u"O2"_s, u"M120240106080000"_s, u"A"_s, Scst::Working, u"20240106080000"_s);
    // Copies before it deletes, since the copy reads from the same tables. The order and its
    // periods both move, so O2 can be found in the history alone.
    database().run(
        u"INSERT INTO z9sche_h SELECT * FROM z9sche WHERE Id='O2';DELETE FROM z9sche WHERE Id='O2';"
        "INSERT INTO z9scst_h SELECT * FROM z9scst WHERE Id2='O2';DELETE FROM z9scst WHERE Id2='O2'"_s);
    // The pieces of O1 count until O2 took over on 6 January at 08:00. Should the list be empty,
    // value(0) gives a default entry and the check fails without a crash.
    EXPECT_EQ(orderOfPieces::workOn(u"A"_s).value(0).countsUntil, u"20240106080000"_s);
}

TEST_F(OrderAtMachineTest, DecimalsLeaveNothingBehind) {
    add(u"O1"_s, u"M120240105080000"_s, u"A"_s, Scst::Scheduled, {}, 100.3);
    database().run(u"UPDATE z9sche SET IFlag=1"_s);
    QString part = u"O1"_s;
    // The call replaces the Id in part with that of the new order, which is why part is set again
    // before the second split.
    EXPECT_TRUE(sche().NewRecord(part, {.machine = u"M10"_s, .quantity = 30.1}));
    // Neither 100.3 nor 30.1 has an exact binary form, yet the rest must equal 70.2 exactly.
    EXPECT_EQ(read(u"O1"_s).Target, 70.2);
    EXPECT_EQ(read(part).iFlag, 0) << "its own periods begin now";
    part = u"O1"_s;
    EXPECT_FALSE(sche().NewRecord(part, {.machine = u"M10"_s, .quantity = 100.3 - 30.1})) << "that is all";
    // Small quantities count in full: 0.0004 of 0.0004 is complete, half of it is not, and without
    // a target nothing is. The extra parentheses keep the preprocessor from splitting the macro's
    // argument at the comma inside the braces.
    EXPECT_TRUE((sche{.Qt = 0.0004, .Target = 0.0004}.isComplete()));
    EXPECT_FALSE((sche{.Qt = 0.0002, .Target = 0.0004}.isComplete()));
    EXPECT_FALSE((sche{.Qt = 5}.isComplete()));
}
