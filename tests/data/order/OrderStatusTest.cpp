// Starting, pausing and ending orders: what is allowed, what is written, and who hears of it.
#include "data/order/orderStatus.h"
#include "core/lang/MessageWindow.h"
#include "data/order/Scsc.h"
#include "data/order/orderFollowUps.h"
#include "data/order/productionDump.h"
#include "data/people/Pers.h"
#include "tests/data/order/OrderPlant.h"

#include <QTimer>

using namespace Qt::StringLiterals;
using namespace modScheOperations;

namespace {

// Takes orders through checking, changing and announcing a status, and compares what each stage
// writes. CheckStatusChange tells whether a change may happen and which working orders have to end
// first, the update functions then write the order and its history together, and the follow-ups
// store fields, launch tasks and send messages. The tests rely on that sequence: the earlier order
// is ended before the next one starts, and a failed write must leave neither a period nor a
// message. Most changes happen at this one moment, two hours after O1 began.
const QString stamp = u"20240105100000"_s;

class OrderStatusTest : public OrderPlant {
protected:
    // O1 works on M1, where O2 is next. X works on M10 and shows whether a change on M1 reaches
    // too far. O2 has no period yet, so its history holds just what a test causes.
    OrderStatusTest() {
        program().person.Id = u"ANA"_s;
        add(u"O1"_s, u"M120240105080000"_s, u"A-10"_s, Scst::Working, u"20240105080000"_s);
        add(u"O2"_s, u"M120240105090000"_s, u"A-20"_s, Scst::Scheduled);
        add(u"X"_s, u"M1020240105080000"_s, u"A-30"_s, Scst::Working, u"20240105080000"_s);
    }
    // By default asks for O2 as a scheduled order. currentStatus is what the caller believes and
    // is not read from the table here.
    static StatusAnswer check(int status, const QString &order = u"O2"_s,
                              int currentStatus = Scst::Scheduled) {
        return CheckStatusChange({.status = status,
                                  .machine = u"M1"_s,
                                  .order = order,
                                  .orderId = u"A-20"_s,
                                  .currentStatus = currentStatus,
                                  .stamp = stamp});
    }
    static OrderStart start() {
        return {.machine = u"M1"_s,
                .order = u"O2"_s,
                .start = stamp,
                .author = u"ANA"_s,
                .dueDate = u"20240106000000"_s};
    }
};

TEST_F(OrderStatusTest, EndsTheEarlierOperationAndStartsTheNext) {
    const StatusAnswer answer = check(Scst::Working);
    EXPECT_EQ(answer.result, StatusCheck::Allowed);
    EXPECT_EQ(answer.action, NextAction::StartAfterStop);
    // The answer merely proposes to end O1; the test has to do so itself before it starts O2.
    ASSERT_EQ(answer.working.size(), 1);
    EXPECT_EQ(answer.working[0].id, u"O1"_s);
    EXPECT_EQ(answer.working[0].status, Scst::Ended);

    // Gives all three orders an estimate, so that the 0 of O1 afterwards shows that ending clears
    // it.
    database().run(u"UPDATE z9sche SET Esti=60"_s);
    EXPECT_TRUE(ScheUpdateQuantityAndStatus(u"M1"_s, u"O1"_s, Scst::Ended, stamp, {}));
    EXPECT_EQ(UpdateWorkingOrderStatus(start()), StartResult::Started);
    EXPECT_EQ(database().run(u"SELECT Id,Status,Started,Ended,Esti,DueDate FROM z9sche ORDER BY Id"_s),
              u"O1\t5\t20240105080000\t20240105100000\t0\t\n"
              "O2\t2\t20240105100000\t\t60\t20240106000000\n"
              "X\t2\t20240105080000\t\t60\t\n"_s);
    EXPECT_EQ(history(u"O1"_s) + u' ' + history(u"O2"_s) + u' ' + history(u"X"_s), u"2,5 2 2"_s);
    // The list holds one message, for the end of O1. Starting O2 this way adds none.
    EXPECT_EQ(messagesToCentral(), QStringList{u"[SU]|M1|O1|5|ANA|0|20240105100000"_s});
}

// What was left when it paused, from now on, whatever was planned. Who is planned for it stays until then.
TEST_F(OrderStatusTest, EachStartTellsWhenTheOrderWillEnd) {
    database().run(u"UPDATE z9sche SET CycleT=10,CycleQ=1,QT=40,Status=3,Started='20240105083000',Esti=1000,"
                   "EstiDateTime='20240105091500' WHERE Id='O2';"
                   "INSERT INTO z9tspf (Id,MachDate,Id_Pers,`InOut`) VALUES "
                   "('1','M120240105090000','EVA',1),('2','M120240105091500','EVA',0)"_s);
    EXPECT_EQ(UpdateWorkingOrderStatus(start()), StartResult::Started);
    const sche order = read(u"O2"_s);
    // 60 of the 100 pieces are left at 10 seconds each, so 600 seconds from 10:00:00 give
    // 10:10:00.
    EXPECT_EQ(order.EstiDateTime, u"20240105101000"_s);
    // The planned duration stays, and so does the first start at 08:30, although the order begins
    // again at ten.
    EXPECT_EQ(order.Esti, 1000);
    EXPECT_EQ(order.TakenSince(), u"20240105083000"_s);
    // The row at 09:15 marked the former end and moves to the new one, 10:10. The row at the
    // planned start, 09:00, stays.
    EXPECT_EQ(database().run(u"SELECT MachDate FROM z9tspf ORDER BY Id"_s),
              u"M120240105090000\nM120240105101000\n"_s);

    // Plan and people move to the next day while the start still happens on the 5th. The order
    // will be done before anyone planned arrives, so their rows must stay.
    database().run(u"UPDATE z9sche SET MachDate='M120240106090000',Status=3 WHERE Id='O2';"
                   "UPDATE z9tspf SET MachDate=REPLACE(MachDate,'20240105','20240106')"_s);
    EXPECT_EQ(UpdateWorkingOrderStatus(start()), StartResult::Started);
    EXPECT_EQ(database().run(u"SELECT MachDate FROM z9tspf ORDER BY Id"_s),
              u"M120240106090000\nM120240106101000\n"_s)
        << "it is done before they come";

    // A due date that is calculated moves with the plan, or when a recurring order begins anew.
    const auto dueAfterStart = [](bool beginsAnew) {
        database().run(u"UPDATE z9sche SET DueDateCalc=1,Status=3,DueDate='20240106000000' WHERE Id='O2'"_s);
        // The order was set back to paused first, because one that already works can't be started
        // again.
        OrderStart again = start();
        again.resetQuantity = beginsAnew;
        EXPECT_EQ(UpdateWorkingOrderStatus(again), StartResult::Started);
        return read(u"O2"_s).DueDate;
    };
    EXPECT_EQ(dueAfterStart(false), u"20240106000000"_s);
    // Beginning anew replaces the due date by the calculated end, whereas a plain continuation
    // kept the 6th.
    EXPECT_EQ(dueAfterStart(true), read(u"O2"_s).EstiDateTime);

    // It is planned to be as slow as the machine has been lately.
    database().run(u"UPDATE z9sche SET EstiMethod=1;INSERT INTO z9peri (Id,Min) VALUES ('DAY',1440);"
                   "INSERT INTO z9oees (Id,OEE1TT,OEE1A,OEE1P,OEE1Q) VALUES ('M1',1,1,1,0.5)"_s);
    // All 100 pieces are due again: 1000 seconds after 10:00:00 is 10:16:40. The due date follows
    // the standard cycle and ignores how slow the machine has been.
    EXPECT_EQ(dueAfterStart(true), u"20240105101640"_s);
    // The factor 0.5 doubles the 1000 seconds to 2000, which gives 10:33:20.
    EXPECT_EQ(read(u"O2"_s).EstiDateTime, u"20240105103320"_s);
}

// It was ended or prefinished by mistake: the plan knows again until when it takes.
TEST_F(OrderStatusTest, WhatGoesOnAfterItsEndHasAnEstimateAgain) {
    // add() sets no cycle, and without one there would be nothing to estimate from.
    database().run(u"UPDATE z9sche SET CycleT=10,CycleQ=1"_s);
    // Both the duration and the end must be there; ending clears them, and a half restored
    // estimate would not pass.
    const auto estimated = [] { return read(u"O2"_s).Esti != 0 && !read(u"O2"_s).EstiDateTime.isEmpty(); };
    EXPECT_TRUE(SetScheduleStatus(u"O2"_s, Scst::Ended, u"M1"_s, stamp, {}));
    EXPECT_FALSE(estimated());
    EXPECT_EQ(UpdateWorkingOrderStatus(start()), StartResult::Started);
    EXPECT_TRUE(estimated());
    EXPECT_TRUE(SetScheduleStatus(u"O2"_s, Scst::Prefinished, u"M1"_s, stamp, {}));
    // Here the order goes from prefinished to paused without a start, so SetScheduleStatus has to
    // restore the estimate as well.
    EXPECT_TRUE(SetScheduleStatus(u"O2"_s, Scst::Paused, u"M1"_s, stamp, {}));
    EXPECT_TRUE(estimated());
}

TEST_F(OrderStatusTest, SaysWhyNot) {
    // Resets the limits of the machines and removes links and stops before it applies the
    // statement, so each case meets just the obstacle it names.
    const auto with = [&](const QString &statement, int status) {
        const QString machine = u"UPDATE z9mach SET MinOpers=0,Man=0,LimProdToSche=0,StShort=60;"_s;
        database().run(machine + u"DELETE FROM z9scsc;DELETE FROM z9tstu;"_s + statement);
        return int(check(status).result);
    };
    const QString link = u"INSERT INTO z9scsc VALUES ('O2','P',%1)"_s;
    const QString stopped = u"INSERT INTO z9tstu (Id,MachDate,Id_TU) VALUES ('S','M120240105083000','FAI')"_s;
    // P is scheduled and so unfinished, which is what makes the links from O2 to it block.
    add(u"P"_s, u"M1020240105090000"_s, u"B-10"_s, Scst::Scheduled);
    EXPECT_EQ(with(link.arg(int(Scsc::FinishToStart)), Scst::Working), int(StatusCheck::LinksForbidStart));
    EXPECT_EQ(with(link.arg(int(Scsc::FinishToFinish)), Scst::Ended), int(StatusCheck::LinksForbidEnd));
    EXPECT_EQ(with(link.arg(int(Scsc::FinishToFinish)), Scst::Cancelled), int(StatusCheck::Allowed));
    // Cancelling is written by the check itself. The later cases still work, because check()
    // passes Scheduled as the current status whatever the row says.
    EXPECT_EQ(read(u"O2"_s).Status, Scst::Cancelled); // who does not work needs nothing else
    EXPECT_EQ(with(u"UPDATE z9mach SET MinOpers=2"_s, Scst::Working), int(StatusCheck::TooFewOperators));
    database().run(u"RENAME TABLE z9tspe TO z9away"_s); // nobody knows who is there
    // Calls check() directly, since with() would reset MinOpers to 0 and nobody would be counted.
    // A failed count must give the database error and not pass for too few operators.
    EXPECT_EQ(check(Scst::Working).error, VarnekLan::GetMessageText(u"DatabaseAway"_s));
    database().run(u"RENAME TABLE z9away TO z9tspe"_s);
    // The stop is placed an hour before the real time, not before the fixed stamp, so that it is
    // recent for the check.
    const QString now = VarnekUtiCommon::GetNowStamp();
    const QString recent =
        QString(stopped).replace(u"20240105083000"_s, VarnekUtiCommon::StampAfter(now, -3600));
    EXPECT_EQ(with(recent, Scst::Working), int(StatusCheck::StopNow));
    EXPECT_EQ(with(recent + u";UPDATE z9mach SET LimProdToSche=1"_s, Scst::Working),
              int(StatusCheck::StopSinceStart));
    EXPECT_EQ(with(recent + u";UPDATE z9mach SET Man=1"_s, Scst::Working), int(StatusCheck::Allowed));
    EXPECT_EQ(CheckStatusChange({.machine = u"M9"_s}).result, StatusCheck::NoMachine);
    // Ending a working order is left to the caller as a next action, and the row still says
    // Working afterwards, unlike with cancelling.
    EXPECT_EQ(check(Scst::Ended, u"O1"_s, Scst::Working).action, NextAction::FinishWorking);
    EXPECT_EQ(read(u"O1"_s).Status, Scst::Working);
}

TEST_F(OrderStatusTest, StartsAnOrderOnce) {
    EXPECT_EQ(UpdateWorkingOrderStatus(start()), StartResult::Started);
    QString error;
    // The first call has made O2 a working order, so the second one matches no startable row and
    // adds no period.
    EXPECT_EQ(UpdateWorkingOrderStatus(start(), &error), StartResult::NotSent);
    EXPECT_EQ(error, VarnekLan::TranslateText(u"UpdateTableRequired"_s));
    EXPECT_EQ(history(u"O2"_s), u"2"_s);
}

TEST_F(OrderStatusTest, StartsNoOrderBesideOneThatAnotherTerminalHasJustStarted) {
    OrderStart alone = start();
    // The check for other orders takes place in the start itself, so it also catches an order that
    // began after the caller had looked.
    alone.worksAlone = true;
    QString error;
    EXPECT_EQ(UpdateWorkingOrderStatus(alone, &error), StartResult::NotSent);
    EXPECT_EQ(error, VarnekLan::GetMessageText(u"StartTimeHadOtherOrder"_s, u"A-10"_s));
    EXPECT_EQ(history(u"O2"_s), QString());
    // A paused order doesn't count as being at work, so O2 may now start alone.
    database().run(u"UPDATE z9sche SET Status=3 WHERE Id='O1'"_s);
    EXPECT_EQ(UpdateWorkingOrderStatus(alone), StartResult::Started);
}

TEST_F(OrderStatusTest, EndsAnOrderOnceAtTwoTerminals) {
    // The second terminal comes a second later and is told that all went well, but writes nothing:
    // there is one period with status 5, and Ended keeps the first moment.
    for (const QString &moment : {stamp, VarnekUtiCommon::StampAfter(stamp, 1)})
        EXPECT_TRUE(ScheUpdateQuantityAndStatus(u"M1"_s, u"O1"_s, Scst::Ended, moment, {}));
    EXPECT_EQ(history(u"O1"_s), u"2,5"_s);
    EXPECT_EQ(read(u"O1"_s).Ended, stamp);
}

TEST_F(OrderStatusTest, WritesStatusAndHistoryTogether) {
    // The periods of 08:00 satisfy the constraint, so it can be added, while any period written at
    // 10:00 fails. The order's row is updated in the same step and has to return to its old
    // status.
    database().run(u"ALTER TABLE z9scst ADD CONSTRAINT none CHECK (Created<'20240105093000')"_s);
    QString error;
    EXPECT_FALSE(ScheUpdateQuantityAndStatus(u"M1"_s, u"O1"_s, Scst::Paused, stamp, {}, &error));
    EXPECT_FALSE(error.isEmpty());
    // A failed history has a result of its own, apart from NotSent, which stands for a start that
    // was refused.
    EXPECT_EQ(UpdateWorkingOrderStatus(start(), &error), StartResult::NoHistory);
    database().run(u"ALTER TABLE z9scst DROP CONSTRAINT none"_s);
    EXPECT_EQ(read(u"O1"_s).Status, Scst::Working);
    EXPECT_EQ(read(u"O2"_s).Status, Scst::Scheduled);
    EXPECT_EQ(messagesToCentral(), QStringList()); // nobody hears of what did not happen
}

TEST_F(OrderStatusTest, WaitsForTheMonitorsRecord) {
    database().run(u"UPDATE z9mach SET Man=25;" // automatic, good and scrap sent by the monitor
                   "INSERT INTO z9macs (Id) VALUES ('M1')"_s);
    QStringList blocks;
    messageWindow().blockInput = [&](bool isBlocked) { blocks << QString::number(isBlocked); };
    QStringList asked;
    QTimer monitor;
    // The timer plays the monitor. It gets its turn when the waiting function lets events through,
    // and does nothing until the request bits 6 are in the table.
    QObject::connect(&monitor, &QTimer::timeout, [&] {
        const QString bits = database().run(u"SELECT QuickUpd FROM z9macs"_s).trimmed();
        if (bits != u"6")
            return;
        // The first request is wiped out, so the waiting side must ask again or it would wait in
        // vain. The second time 128 and 256 are added to the 6 as the answer.
        asked << bits;
        // At first another terminal clears what both have asked for.
        database().run(asked.size() == 1 ? u"UPDATE z9macs SET QuickUpd=0"_s
                                         : u"UPDATE z9macs SET QuickUpd=QuickUpd|128|256"_s);
    });
    monitor.start(0);
    WaitForProductionDump(u"M1"_s, false);
    // The hook refers to the local list blocks and must be gone before the test ends.
    messageWindow() = {};
    EXPECT_EQ(asked.size(), 2);
    // Once answered, request and answer bits are both cleared, so the next wait starts from 0.
    EXPECT_EQ(database().run(u"SELECT QuickUpd FROM z9macs"_s), u"0\n"_s);
    // Input was blocked once and released once, in that order, although the request had to be
    // repeated.
    EXPECT_EQ(blocks.join(u""_s), u"10"_s);
}

// --- What follows

TEST_F(OrderStatusTest, EndsAnOrderOnlyWhenItsProductionWasReported) {
    // The two STEEL rows cancel out to 0 and P2 has 0, so both count as not reported. PAINT has
    // just 0.0004 but isn't 0 and is not named.
    database().run(
        u"UPDATE z9mach SET RequireNotify=7;"
        "INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QT) VALUES ('R1','M120240105090000','A-10','P1',5);"
        "INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,QT) VALUES "
        "('I1','M120240105090000','R1',1,'STEEL',5),('I2','M120240105090100','R1',1,'STEEL',-5),"
        "('I3','M120240105090000','R1',1,'PAINT',0.0004),('I4','M120240105090000','O1',2,'P2',0)"_s);
    const StatusOptions options{.stamp = stamp, .checkZero = true};
    QString error;
    EXPECT_EQ(ApplyStatusToOrder(u"O1"_s, Scst::Ended, options, error), ApplyResult::NothingReported);
    // P1 is listed although R1 has 5 pieces, because the order's own quantity has not been raised
    // yet.
    EXPECT_EQ(error, u"P1, STEEL, P2"_s);
    EXPECT_EQ(read(u"O1"_s).Status, Scst::Working);

    database().run(u"UPDATE z9tsio SET QT=1 WHERE Id IN ('I1','I4')"_s);
    QString reached;
    // Adds the 5 pieces to the order itself, which takes P1 off the list; the rows for STEEL and
    // P2 are corrected around it.
    EXPECT_TRUE(sche::UpdateOrder(
        {.orderId = u"A-10"_s, .machine = u"M1"_s, .dateTime = u"20240105090000"_s, .quantity = 5}, reached));
    database().run(u"UPDATE z9tsio SET QT=0 WHERE Id='I2'"_s);
    EXPECT_EQ(ApplyStatusToOrder(u"O1"_s, Scst::Ended, options, error), ApplyResult::Done)
        << error.toStdString();
    EXPECT_EQ(history(u"O1"_s), u"2,5"_s);
    // An order that no longer exists leaves nothing to do and is no error.
    EXPECT_EQ(ApplyStatusToOrder(u"GONE"_s, Scst::Ended, options, error), ApplyResult::Done);
}

TEST_F(OrderStatusTest, StoresWhatWasAskedForAtTheEnd) {
    database().run(u"INSERT INTO z9prof (Id,Id2,Var,FType,Mandat,MaxLength,IO) VALUES "
                   "('F1','STEEL','LOT',4,4,50,1),('F2','STEEL','COLOR',4,2,50,1);"
                   "INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,QT) VALUES "
                   "('I1','M120240105090000','R1',1,'STEEL',5)"_s);
    modFieldsGen::FinishAnswer answer{
        .record = u"I1"_s, .field = u"F1"_s, .variable = u"LOT"_s, .values = {u"L7"_s}};
    EXPECT_TRUE(AskFieldsOnFinish(u"M1"_s, stamp, {answer}));
    EXPECT_EQ(database().run(u"SELECT Id2,Id_Field,Val FROM z9prfi WHERE Val<>''"_s), u"I1\tF1\tL7\n"_s);
    // A value can't be stored for a record that is gone, so the call fails; an empty list of
    // answers succeeds.
    answer.record = u"GONE"_s;
    EXPECT_FALSE(AskFieldsOnFinish(u"M1"_s, stamp, {answer}));
    EXPECT_TRUE(AskFieldsOnFinish(u"M1"_s, stamp, {}));
}

TEST_F(OrderStatusTest, ChangesTheWorkingOrdersTogether) {
    bool launched = false;
    QString error;
    QStringList tasks;
    // Replaces the launcher by one that notes record, task and order number in a row, as in
    // C1K1A-10. It refers to local variables and is therefore reset at the end of the test.
    launchTask = [&](const QString &record, const QString &task, const QString &, const QString &,
                     const QString &orderId, const modFieldsGen::EnteredValues &) {
        tasks << record + task + orderId;
        return true;
    };
    // O1 is in both lists with different statuses. Its history ends as 2,3, so the entry in orders
    // wins and the dependent one is passed over.
    StatusChanges changes{
        .machine = u"M1"_s,
        .stamp = stamp,
        .orders = {{.order = u"O1"_s,
                    .status = Scst::Paused,
                    .tasks = {.tasks = {u"K1"_s}, .records = {u"C1"_s}, .order = u"A-10"_s}}},
        .dependents = {{.order = u"X"_s, .status = Scst::Ended}, {.order = u"O1"_s, .status = Scst::Ended}}};
    // After the replacement the constraint forbids status 5. Pausing O1 would pass, but ending X
    // fails, so the change of O1 has to be undone with it.
    database().run(
        u"ALTER TABLE z9scst ADD CONSTRAINT none CHECK (Id2<>'X')"_s.replace(u"Id2<>'X'"_s, u"Status<>5"_s));
    EXPECT_EQ(ApplyStatusChanges(changes, launched, error), ApplyResult::QuantityNotUpdated);
    database().run(u"ALTER TABLE z9scst DROP CONSTRAINT none"_s);
    EXPECT_EQ(history(u"O1"_s) + history(u"X"_s), u"22"_s);
    // Tasks start after all the orders are written, so a failure among them launches nothing.
    EXPECT_FALSE(launched);

    EXPECT_EQ(ApplyStatusChanges(changes, launched, error), ApplyResult::Done);
    EXPECT_EQ(history(u"O1"_s) + u' ' + history(u"X"_s), u"2,3 2,5"_s);
    EXPECT_EQ(tasks, QStringList{u"C1K1A-10"_s});
    EXPECT_TRUE(launched);

    EXPECT_EQ(
        NotifyStatusChange({.machine = u"M1"_s, .order = u"O2"_s, .status = 2, .stamp = stamp}, launched),
        NotifyResult::Done);
    // The 2 is not the status of the order: the message about its end at 11:00 carries it too.
    EXPECT_EQ(messagesToCentral().last(), u"[SR]|2|M1|20240105100000"_s);
    EXPECT_EQ(NotifyStatusChange({.machine = u"M9"_s}, launched), NotifyResult::NoMachine);
    // Fields of what is gone can't be stored: everything else follows.
    const StatusNotice ended{.machine = u"M1"_s,
                             .order = u"O2"_s,
                             .status = Scst::Ended,
                             .stamp = u"20240105110000"_s,
                             .answers = {{.record = u"GONE"_s}},
                             .tasks = {.tasks = {u"K2"_s}, .records = {u"C2"_s}}};
    // The result reports the fields that could not be stored, yet the task was launched and the
    // message sent before it came back.
    EXPECT_EQ(NotifyStatusChange(ended, launched), NotifyResult::FieldsNotStored);
    EXPECT_EQ(tasks.last(), u"C2K2"_s);
    EXPECT_EQ(messagesToCentral().last(), u"[SR]|2|M1|20240105110000"_s);
    launchTask = {};
}

TEST_F(OrderStatusTest, TellsPersonsOrThoseWhoHearFromOutside) {
    // BOB and EVE have both the role value 65536 and an address. TOM lacks the address and SUE the
    // role. ANA's value is 2 to the power of 32, which does not fit into 32 bits.
    database().run(u"INSERT INTO z9pers (Id,Roles,Email01) VALUES ('BOB',65536,'b@x'),('EVE',65536,'e@x'),"
                   "('TOM',65536,''),('SUE',0,'s@x'),('ANA',4294967296,'')"_s);
    Pers ana;
    EXPECT_TRUE(ana.LoadById(u"ANA"_s));
    SetCurrentPerson(ana);
    // TOM is addressed by his id, so the message reaches him even without an e-mail address.
    NotifyExternal(stamp, u"M1"_s, u"TOM"_s, u"one"_s);
    // EXT_1 is no person in the table. The message goes to each person who has both role and
    // address, so it becomes two rows, for BOB and EVE.
    NotifyExternal(stamp, u"M1"_s, u"EXT_1"_s, u"two"_s);
    EXPECT_EQ(
        database().run(u"SELECT Destination,Subject,Level,PopUp FROM z9regi ORDER BY Subject,Destination"_s),
        u"TOM\tone\t1\t1\nBOB\ttwo\t1\t1\nEVE\ttwo\t1\t1\n"_s);
}

} // namespace
