// The work order's record: what follows from it, its questions, creation and changes.
#include "core/common/modCommon.h"
#include "data/order/linkedRecords.h"
#include "tests/data/order/OrderPlant.h"

using namespace Qt::StringLiterals;

namespace {

// Adds nothing to OrderPlant; the name of its own keeps these tests together as one suite.
class OrderTest : public OrderPlant {};

TEST_F(OrderTest, TakesItsKeyApart) {
    // MachDate is the machine followed by a stamp of 14 digits, and OrderId is cut at its last
    // hyphen: A-B-10 gives A-B and 10. The duration is Target / CycleQ * CycleT, here 100 / 4 * 30
    // = 750.
    database().run(u"INSERT INTO z9sche (Id,MachDate,OrderId,CycleT,Target,CycleQ,Comment) VALUES "_s
                   "('O1','M120240105080000','A-B-10',30,100,4,'')"_s);
    sche order = read(u"O1"_s);
    EXPECT_EQ(order.Id_Mach(), u"M1"_s);
    EXPECT_EQ(order.PlannedDate(), u"20240105080000"_s);
    EXPECT_EQ(order.Order(), u"A-B"_s);
    EXPECT_EQ(order.Operation(), u"10"_s);
    EXPECT_EQ(order.duration(), 750);
    order.setPlannedDate(u"20240106080000"_s);
    EXPECT_EQ(order.MachDate, u"M120240106080000"_s);
    // A failed read leaves the record as it was, so this is still O1.
    EXPECT_FALSE(order.GetRecordById(u"O2"_s));
    EXPECT_EQ(order.Id, u"O1"_s);

    // M1 alone is too short to hold a stamp and A has no hyphen, so machine and operation come out
    // empty. A CycleQ of 0 gives no duration instead of a division by zero.
    order.MachDate = u"M1"_s;
    order.OrderId = u"A"_s;
    order.CycleQ = 0;
    EXPECT_EQ(order.Id_Mach() + order.Operation(), u""_s);
    EXPECT_EQ(order.duration(), 0);
}

TEST_F(OrderTest, AnswersForOneMachineAlone) {
    // W2 goes in before W1 though it is planned and started later, so W1, W2 below can't be the
    // order of insertion. X is on M10, whose MachDate also begins with M1: a mere comparison of
    // prefixes would count it for M1.
    add(u"W2"_s, u"M120240105100000"_s, u"B-10"_s, Scst::Working, u"20240105101000"_s);
    add(u"W1"_s, u"M120240105080000"_s, u"A-10"_s, Scst::Working, u"20240105081000"_s);
    add(u"X"_s, u"M1020240105070000"_s, u"C-10"_s, Scst::Working, u"20240105071000"_s);
    add(u"S"_s, u"M120240106080000"_s, u"A-20"_s, Scst::Scheduled);

    QStringList working;
    for (const sche &order : sche::ProcessHasOrdersInStatus(u"M1"_s, Scst::Working))
        working << order.Id;
    EXPECT_EQ(working, QStringList({u"W1"_s, u"W2"_s}));
    sche order;
    EXPECT_TRUE(order.ProcessHasOrderInStatus(u"M10"_s, Scst::Working));
    EXPECT_EQ(order.Id, u"X"_s);
    EXPECT_TRUE(sche::OrderIsScheduled(u"M1"_s, u"A-20"_s));
    EXPECT_FALSE(sche::OrderIsScheduled(u"M10"_s, u"A-20"_s));
    // The start decides, not the plan: W1 is planned for 08:00 but started at 08:10, so it works
    // at 09:00 and not yet at 08:05.
    EXPECT_TRUE(order.OrderIsWorkingOnMach(u"M1"_s, u"A-10"_s, u"20240105090000"_s));
    EXPECT_EQ(order.Id, u"W1"_s);
    EXPECT_FALSE(order.OrderIsWorkingOnMach(u"M1"_s, u"A-10"_s, u"20240105080500"_s));
    // W1 is itself unfinished and the one order with A-10; named as the first argument it does not
    // count.
    EXPECT_TRUE(sche::GetUnfinishedByOrderId(u"W1"_s, u"A-10"_s) == false);

    QString planned;
    EXPECT_EQ(sche::GetNextProduct(u"M1"_s, u"20240105110000"_s, &planned), u"P1"_s);
    EXPECT_EQ(planned, u"20240106080000"_s);
    EXPECT_EQ(sche::GetNextProduct(u"M1"_s, u"20240107000000"_s), u""_s);
}

TEST_F(OrderTest, KnowsTheCyclesOfItsMachine) {
    database().run(u"INSERT INTO z9sche (Id,MachDate,OrderId,CycleT,CycleQ) VALUES "_s
                   "('O1','M1020240105080000','A-10',30,4),('O2','M1020240106080000','A-20',30,0)"_s);
    float time = 1, quantity = 1;
    EXPECT_FALSE(sche::GetCyclesByProcessAndDateAndTime(u"M2"_s, u"20240105090000"_s, time, quantity));
    EXPECT_TRUE(sche::GetCyclesByProcessAndDateAndTime(u"M10"_s, u"20240105090000"_s, time, quantity));
    EXPECT_EQ(time / quantity, 7.5F);
    // By now O2 is the order planned last. Its CycleQ of 0 makes the call fail and clear both
    // values, even the CycleT of 30.
    EXPECT_FALSE(sche::GetCyclesByProcessAndDateAndTime(u"M10"_s, u"20240106090000"_s, time, quantity));
    EXPECT_EQ(time + quantity, 0);

    // ActiveGetCycles goes by the period entered here, not by the plan: O1 still counts on the 6th
    // although O2 is planned for 08:00 that day.
    enter(u"O1"_s, u"M10"_s, Scst::Working, u"20240105090000"_s);
    EXPECT_TRUE(sche::ActiveGetCycles(u"M10"_s, u"20240106090000"_s, time, quantity));
    EXPECT_EQ(quantity, 4);
    EXPECT_FALSE(sche::ActiveGetCycles(u"M10"_s, u"20240105080000"_s, time, quantity));
}

TEST_F(OrderTest, FindsOrdersByWhatPeopleTyped) {
    database().run(u"INSERT INTO z9sche (Id,MachDate,OrderId,Ref,Comment) VALUES "_s
                   "('O1','M120240105080000','A-10','ref','Ñandú azul'),"
                   "('O2','M120240106080000','A-20','Ref','Ñandú rojo')"_s);
    sche order;
    EXPECT_TRUE(order.GetRecordByComment(u"Ñandú r"_s));
    EXPECT_EQ(order.Id, u"O2"_s);
    EXPECT_FALSE(order.GetRecordByComment(u"andú"_s));
    EXPECT_FALSE(order.GetRecordByComment({}));
    // GetRecordByRef ignores case, so both orders fit and the one planned later is taken.
    // ExistsByRef is exact about case.
    EXPECT_TRUE(order.GetRecordByRef(u"ref"_s));
    EXPECT_EQ(order.Id, u"O2"_s);
    EXPECT_EQ(sche::ExistsByRef(u"M1"_s, u"ref"_s), u"O1"_s);
    EXPECT_EQ(sche::ExistsByRef(u"M1"_s, u"REF"_s), u""_s);

    // The record is O2 here, with the comment Ñandú rojo. One fitting word is enough, whatever its
    // case, and the text passed along is searched too, as with pump. An empty word beside a real
    // one fits nothing, but a list without any words lets the order through.
    const struct {
        QString filter;
        bool fits;
    } filters[] = {{u"abc,ROJO"_s, true},
                   {u"abc,xyz"_s, false},
                   {u"abc,"_s, false},
                   {u" , ,"_s, true},
                   {u"pump"_s, true}};
    for (const auto &[filter, fits] : filters)
        EXPECT_EQ(order.LoadFilter(filter, u"Pump"_s), fits) << filter.toStdString();

    database().run(
        u"INSERT INTO z9prof (Id,FClass) VALUES ('F1',1),('F2',4);"_s
        "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('V1','O1','F2','lot'),('V2','O1','F1','kg')"_s);
    // The unit stored with the order, in the field of FClass 1, wins over the list. Otherwise the
    // number picks from the list counting from 0, so 2 lies past the end of m,pcs; a list of one
    // unit serves for 2 as well.
    EXPECT_EQ(sche::ProdGetUnit(1, u"m,pcs"_s, u"A-10"_s), u"kg"_s);
    EXPECT_EQ(sche::ProdGetUnit(1, u"m,pcs"_s, u"A-20"_s), u"pcs"_s);
    EXPECT_EQ(sche::ProdGetUnit(2, u"m,pcs"_s, {}), u""_s);
    EXPECT_EQ(sche::ProdGetUnit(2, u"m"_s, {}), u"m"_s);
}

TEST_F(OrderTest, TellsWhenMachinesAreFree) {
    const QString now = VarnekUtiCommon::GetNowStamp();
    EXPECT_GE(sche::LoadAvailableDate(u"M1"_s), now);
    // The year 2099 keeps the orders ahead of the present. From 08:00 the 5400 seconds of O1 would
    // end at 09:30, but its EstiDateTime of 11:30 is what counts.
    database().run(
        u"INSERT INTO z9sche (Id,MachDate,OrderId,Status,Started,Esti,DueDate,EstiDateTime) VALUES "_s
        "('O1','M120990105080000','A-10',1,'',5400,'20980101000000','20990105113000'),"
        "('O2','M120990104080000','A-20',3,'20990105080000',0,'20990105090000',''),"
        "('O3','M120990101080000','A-30',1,'',0,'',''),"
        "('O4','M1020991231080000','A-40',2,'20991231080000',5400,'','')"_s);
    EXPECT_EQ(sche::LoadAvailableDate(u"M1"_s), u"20990105113000"_s) << "the machine is closed meanwhile";

    // The list comes in with one known interval and goes out with the orders merged in by their
    // start. A-20 has no EstiDateTime and ends at its DueDate, A-10 ends at its EstiDateTime, and
    // O3 has neither and is left out. M10 follows M1, which was in the list already, though it was
    // asked for first.
    QStringList intervals{u"M1:X|20990104090000|20990104100000"_s};
    sche::GetPendingOders({u"M10"_s, u"M1"_s}, intervals);
    EXPECT_EQ(intervals,
              QStringList({u"M1:A-20|20990104080000|20990105090000\tX|20990104090000|20990104100000\t"_s
                           "A-10|20990105080000|20990105113000"_s,
                           u"M10:"_s}));
}

// --- Changes

TEST_F(OrderTest, AddsQuantitiesToTheOrderAndItsPeriod) {
    // The target is 100.0004 and the order will get to 100: so small a rest still counts as
    // reached.
    add(u"O1"_s, u"M120240105080000"_s, u"A-10"_s, Scst::Working, u"20240105080000"_s, 100.0004);
    add(u"O2"_s, u"M120240105090000"_s, u"B-10"_s, Scst::Working, u"20240105090000"_s);
    add(u"O3"_s, u"M120240104090000"_s, u"A-10"_s, Scst::Scheduled); // never started
    database().run(u"UPDATE z9sche SET QT=95 WHERE Id='O1'"_s);
    sche::Quantity made{
        .orderId = u"A-10"_s, .machine = u"M1"_s, .dateTime = u"20240105100000"_s, .quantity = 5};
    QString reached;
    EXPECT_TRUE(sche::UpdateOrder(made, reached));
    EXPECT_EQ(reached, u"O1"_s);
    EXPECT_EQ(read(u"O1"_s).Qt, 100);
    // Scrap is taken off the order's Qt, 100 - 5 = 95, whereas the period keeps both numbers side
    // by side, 5 and 5.
    made.kind = sche::Scrap;
    EXPECT_TRUE(sche::UpdateOrder(made, reached));
    EXPECT_EQ(read(u"O1"_s).Qt, 95);
    database().run(u"UPDATE z9sche SET Status=5 WHERE Id='O1'"_s); // forgotten pieces
    made.kind = sche::Good;
    reached.clear();
    EXPECT_TRUE(sche::UpdateOrder(made, reached));
    EXPECT_EQ(reached, QString()) << "it has ended";
    made.quantity = -5;
    EXPECT_TRUE(sche::UpdateOrder(made, reached));
    database().run(u"UPDATE z9sche SET Status=2 WHERE Id='O1'"_s);
    made.kind = sche::Scrap;
    EXPECT_EQ(database().run(u"SELECT Id2,Qt,Qt_Scrap FROM z9scst ORDER BY Id2"_s),
              u"O1\t5\t5\nO2\t0\t0\n"_s);

    // What belongs to the time before a recurring order began anew, here elsewhere, is none of its present
    // pieces.
    database().run(u"UPDATE z9sche SET QT=3,Recurring=1,Started='20240105110000' WHERE Id='O1'"_s);
    enter(u"O1"_s, u"M10"_s, Scst::Working, u"20240105110000"_s);
    made.quantity = -2.5;
    // One stamp lies before the new start at 11:00, the other after it, when O1 is on M10 and not
    // on M1. Neither changes the order's Qt of 3, yet the period on M1 takes both: its scrap goes
    // from 5 over 2.5 to 0.
    for (const QString &stamp : {u"20240105100000"_s, u"20240105120000"_s}) {
        made.dateTime = stamp;
        EXPECT_TRUE(sche::UpdateOrder(made, reached));
        EXPECT_EQ(read(u"O1"_s).Qt, 3);
    }
    EXPECT_EQ(database().run(u"SELECT Qt_Scrap FROM z9scst WHERE Id2='O1' ORDER BY Created"_s), u"0\n0\n"_s);

    add(u"O4"_s, u"M120240105080000"_s, u"D-10"_s, Scst::Paused,
        u"20240105080000"_s); // split off another one
    for (const QString &nobodys : {u"C-10"_s, u"D-10"_s}) {
        made.orderId = nobodys;
        EXPECT_TRUE(sche::UpdateOrder(made, reached)); // nothing to add to
    }
    made.orderId = u"B-10"_s;
    made.kind = 3;
    EXPECT_FALSE(sche::UpdateOrder(made, reached));
    EXPECT_EQ(read(u"O2"_s).Qt, 0);
}

TEST_F(OrderTest, FindsTheOrderThatWasWorkedOn) {
    add(u"PART1"_s, u"M120240105080000"_s, u"A-10"_s, Scst::Working, u"20240105080000"_s);
    add(u"PART2"_s, u"M120240105090000"_s, u"A-10"_s, Scst::Working, u"20240105090000"_s);
    add(u"MOVED"_s, u"M120240105080000"_s, u"B-10"_s, Scst::Working, u"20240105080000"_s);
    database().run(
        u"UPDATE z9sche SET Status=5 WHERE Id='PART1'; UPDATE z9sche SET MachDate='M1020240106080000' WHERE Id='MOVED'"_s);
    // The periods decide, not where the orders stand now. PART1 and PART2 share A-10, so the stamp
    // tells them apart, although PART1 has ended. With onlyWorking PART1 no longer counts, and
    // PART2 had not begun at 08:30, which leaves nobody. MOVED is planned on M10 by now but was
    // working on M1.
    const std::pair<sche::Quantity, QString> cases[] = {
        {{.orderId = u"A-10"_s, .dateTime = u"20240105083000"_s}, u"PART1"_s},
        {{.orderId = u"A-10"_s, .dateTime = u"20240105093000"_s}, u"PART2"_s},
        {{.orderId = u"A-10"_s, .dateTime = u"20240105083000"_s, .onlyWorking = true}, u""_s},
        {{.orderId = u"B-10"_s, .dateTime = u"20240105093000"_s}, u"MOVED"_s},
    };
    for (auto [made, order] : cases) {
        database().run(u"UPDATE z9sche SET QT=0"_s);
        QString reached;
        made.machine = u"M1"_s;
        made.quantity = 5;
        EXPECT_TRUE(sche::UpdateOrder(made, reached));
        // QT was set to 0 for all orders before, so the row with 5 is the one that got the pieces.
        EXPECT_EQ(database().run(u"SELECT Id FROM z9sche WHERE QT=5"_s).trimmed(), order);
    }
}

TEST_F(OrderTest, UpdatesOnlyWhatIsAsked) {
    sche order = add(u"O1"_s, u"M120240105080000"_s, u"A-10"_s, Scst::Scheduled);
    order.Qt = 7;
    order.Esti = 60;
    order.Target = 12.5;
    order.Comment = u"a|b"_s;
    // With nothing asked for, Qt and Esti stay as stored while the other fields are written; the |
    // in the comment becomes a blank.
    EXPECT_TRUE(order.Update({}));
    EXPECT_EQ(read(u"O1"_s).Qt + read(u"O1"_s).Esti, 0);
    EXPECT_EQ(read(u"O1"_s).Target, 12.5);
    EXPECT_EQ(read(u"O1"_s).Comment, u"a b"_s);
    EXPECT_TRUE(order.Update({.quantity = true, .estimate = true}));
    EXPECT_EQ(read(u"O1"_s).Qt + read(u"O1"_s).Esti, 67);
    EXPECT_TRUE(order.Update_Line(u"L1"_s));
    sche::UpdateComment(u"O1"_s, u"new"_s);
    EXPECT_EQ(read(u"O1"_s).Id_Line + read(u"O1"_s).Comment, u"L1new"_s);
    EXPECT_EQ(read(u"O1"_s).Id_Mod, u"ANA"_s);
}

TEST_F(OrderTest, DeletesOldOrdersWithAllThatIsTheirs) {
    database().run(u"INSERT INTO z9sche (Id,MachDate,Ref,Created,Modified) VALUES "_s
                   "('O1','M120240105080000','ABC1','20240101000000','20240101000000'),"
                   "('O2','M120240105080000','ABC2','20240101000000','20240301000000'),"
                   "('O3','M120240105080000','A_C3','20240101000000','20240101000000');"
                   "INSERT INTO z9tsio (Id,Id2) VALUES ('I1','O1'),('I2','O2');"
                   "INSERT INTO z9scst (Id,Id2) VALUES ('S1','O1'),('S2','O2')"_s);
    // An empty reference deletes nothing, although the date would let every order go, and still
    // counts as success.
    EXPECT_TRUE(sche::DelAllByRef({}, u"20990101000000"_s));
    EXPECT_TRUE(sche::DelAllByRef(u"XYZ"_s, u"20990101000000"_s));
    // ABC is matched as a beginning. O1 goes with its rows I1 and S1; O2 was modified after the
    // limit and stays, though it was created before it.
    EXPECT_TRUE(sche::DelAllByRef(u"ABC"_s, u"20240201000000"_s));
    EXPECT_EQ(
        database().run(u"SELECT Id FROM z9sche UNION SELECT Id FROM z9tsio UNION SELECT Id FROM z9scst"_s),
        u"O2\nO3\nI2\nS2\n"_s);
}

TEST_F(OrderTest, TellsEachPersonOnce) {
    add(u"O1"_s, u"M120240105080000"_s, u"A-10"_s, Scst::Working);
    database().run(u"INSERT INTO z9pers (Id,Notify) VALUES ('BOB',1),('EVE',0)"_s);
    // BOB is listed twice, EVE has Notify 0 and NOBODY has no record, so one message is left. The
    // comment of 400 characters is cut to fit the subject, which then ends in three dots.
    sche::ChangeNotice notice{.sender = u"ANA"_s,
                              .machine = u"M1"_s,
                              .order = u"O1"_s,
                              .orderId = u"A-10"_s,
                              .comment = QString(400, u'x'),
                              .receivers = {u"BOB"_s, u"EVE"_s, u"BOB"_s, u"NOBODY"_s},
                              .type = sche::HasEnded,
                              .previousStatus = Scst::Working,
                              .newStatus = Scst::Ended};
    EXPECT_TRUE(sche::SendMessageOnScheduledChange(notice));
    EXPECT_EQ(
        database().run(u"SELECT Destination,Level,CHAR_LENGTH(Subject),RIGHT(Subject,4),Link FROM z9regi"_s),
        u"BOB\t26\t341\tx...\tScheO1\n"_s);
    // The link goes both ways: the message points to the order as ScheO1, and the order to the
    // message.
    EXPECT_TRUE(read(u"O1"_s).Link.startsWith(u"Regi"_s));
}

} // namespace
