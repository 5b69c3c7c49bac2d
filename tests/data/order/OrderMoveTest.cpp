// Moving orders between machines, with the ERP system in the room.
#include "data/order/orderMove.h"
#include "core/system/OptionState.h"
#include "data/order/RouteStep.h"
#include "platform/clock.h"
#include "tests/data/order/OrderPlant.h"
#include "tests/support/HttpServer.h"

using namespace Qt::StringLiterals;
using namespace modScheOperations;

namespace {

// Moves one order from M1 to M10 through move() and compares the result code, the error text and
// the rows left in the database. The constructor seeds a state in which a plain move succeeds, and
// each test then changes the one condition it is about, such as a missing row, a planned person,
// an answer from the ERP system or an unfinished step. Since move() repeats the same request, a
// second call plays a terminal whose view of the order may have become outdated.
class OrderMoveTest : public OrderPlant {
protected:
    // O1 is planned for 100 pieces at 10 seconds each, hence Esti=1000. The standards halve the
    // cycle on M10 to 5, so the durations show which machine's cycle was used.
    OrderMoveTest() {
        program().options->GenAutoMTP = 1;
        add(u"O1"_s, u"M120240105080000"_s, u"A-10"_s, Scst::Scheduled);
        database().run(u"UPDATE z9sche SET CycleT=10,CycleQ=1,Esti=1000"_s);
        database().run(u"INSERT INTO z9mtp2 (Id,CycleT,CycleQ) VALUES ('M1-0-P1-20240101000000',10,1),"
                       "('M10-0-P1-20240101000000',5,1)"_s);
    }
    // Quantity and status vary, while orderQuantity stays 100 whatever the table says by then. The
    // tests after a split depend on that.
    int move(double quantity, int status = Scst::Scheduled) {
        return SaveWorkingOrder({.order = u"O1"_s,
                                 .orderId = u"A-10"_s,
                                 .status = status,
                                 .product = u"P1"_s,
                                 .currentMachine = u"M1"_s,
                                 .machine = u"M10"_s,
                                 .line = u"L1"_s,
                                 .date = u"20240106080000"_s,
                                 .quantity = quantity,
                                 .orderQuantity = 100},
                                error);
    }
    // Gives one line for each order, with MachDate (machine id and start joined) and Target.
    // Sorting by Target puts the smaller part of a split first.
    QString orders() { return database().run(u"SELECT MachDate,Target FROM z9sche ORDER BY Target"_s); }

    QString error;
};

TEST_F(OrderMoveTest, RefusesWhatCannotBe) {
    EXPECT_EQ(move(100, Scst::Working), IsWorking);
    // One piece more than the 100 of the order is too much; exactly 100 counts as the whole order.
    EXPECT_EQ(move(101), TooMuch);
    EXPECT_EQ(move(-1), Negative);
    EXPECT_EQ(move(0), Nothing);
    // Without standards, a successful move would have to create one for M10. The refusal must come
    // before that, or roll it back.
    database().run(u"DELETE FROM z9mtp2"_s);
    EXPECT_EQ(move(101), TooMuch);
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9mtp2"_s), u"0\n"_s); // nothing is left behind
    database().run(u"DELETE FROM z9sche"_s);
    EXPECT_EQ(move(100), NotMoved);
    EXPECT_EQ(error, VarnekLan::GetMessageText(u"UpdateTableRequired"_s)); // somebody else has deleted it
}

TEST_F(OrderMoveTest, MovesTheWholeOrAPart) {
    EXPECT_EQ(move(30), Moved) << error.toStdString();
    // The part of 30 gets its own row on M10 with the start the order had, not the date in the
    // request, and 70 stay on M1.
    EXPECT_EQ(orders(), u"M1020240105080000\t30\nM120240105080000\t70\n"_s);
    const QString durations = u"SELECT CycleT,Esti,EstiDateTime>'2024' FROM z9sche ORDER BY Target"_s;
    // Each part is estimated with the cycle of its machine: 30 x 5 = 150 on M10 and 70 x 10 = 700
    // on M1.
    EXPECT_EQ(database().run(durations), u"5\t150\t1\n10\t700\t1\n"_s);
    // The request still says 100 where the row now has 70, and this mismatch is what refuses it.
    EXPECT_EQ(move(30), NotMoved); // another terminal shows the order as it was
    EXPECT_EQ(error, VarnekLan::GetMessageText(u"UpdateTableRequired"_s));
    // With Target back at 100 the request fits again. ANA is planned for the order's start on M1,
    // so her row has to follow the order.
    database().run(
        u"UPDATE z9sche SET Target=100 WHERE Id='O1';INSERT INTO z9tspf (Id,MachDate,Id_Pers,`InOut`) "
        "VALUES ('1','M120240105080000','ANA',1)"_s);
    EXPECT_EQ(move(100), Moved) << error.toStdString();
    // A whole move takes the requested date, 20240106080000, and keeps the row of O1; the part
    // moved earlier stays as it was.
    EXPECT_EQ(orders(), u"M1020240105080000\t30\nM1020240106080000\t100\n"_s);
    EXPECT_EQ(read(u"O1"_s).Id_Line, u"L1"_s);
    EXPECT_EQ(database().run(durations), u"5\t150\t1\n5\t500\t1\n"_s);
    EXPECT_EQ(database().run(u"SELECT MachDate FROM z9tspf"_s), u"M1020240106080000\n"_s);
}

TEST_F(OrderMoveTest, WhoIsPlannedIsFreeWhenTheRestIsDone) {
    // Seven o'clock is an hour before the order starts, so the whole plan still lies ahead.
    clockwork::freezeAt({{2024, 1, 5}, {7, 0}, Qt::UTC});
    database().run(
        u"INSERT INTO z9tspf (Id,MachDate,Id_Pers,`InOut`) VALUES ('1','M120240105080000','ANA',1),"
        "('2','M120240105081640','ANA',0)"_s);
    EXPECT_EQ(move(30), Moved) << error.toStdString();
    clockwork::unfreeze();
    // ANA was planned from 08:00:00 to 08:16:40, which is 100 x 10 seconds. The 70 pieces left
    // take 700 seconds, so her end moves to 08:11:40 and her start stays.
    EXPECT_EQ(database().run(u"SELECT MachDate FROM z9tspf ORDER BY Id"_s),
              u"M120240105080000\nM120240105081140\n"_s);
}

// The machine gets its standard with the order, and what was entered for the standard's fields stays.
TEST_F(OrderMoveTest, TakesFieldsOfTheStandardAlong) {
    database().run(u"DELETE FROM z9mtp2 WHERE Id LIKE 'M10-%';"
                   "INSERT INTO z9prof (Id,Id2,Var) VALUES ('F1','M1-0-P1-20240101000000','TORQUE');"
                   "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('V1','O1','F1','12')"_s);
    EXPECT_EQ(move(100), Moved) << error.toStdString();
    // The join goes from the entered value to its field and on to the standard owning that field.
    // One row with M10's standard shows that the value 12 was linked to the new field and not
    // copied beside the old one.
    EXPECT_EQ(database().run(u"SELECT d.Id2,d.Var,v.Val FROM z9prfi v JOIN z9prof d ON d.Id=v.Id_Field"_s),
              u"M10-0-P1-20240101000000\tTORQUE\t12\n"_s);
}

TEST_F(OrderMoveTest, TakesTheRequestBackWhenNothingCameOfIt) {
    // The server's handler captures this by reference, so assigning it changes the reply to the
    // next request.
    QByteArray answer = "[0]";
    HttpServer server([&](const QByteArray &) { return HttpServer::answer(200, "OK", answer); });
    program().link.IntegrationURL = server.address() + u"erp"_s;
    program().link.Integration = 1 << 9;
    program().options->ERPMessages = 8;
    // Cuts out what stands between "&mach=", six characters long, and "&seq=", so each request
    // shrinks to its machine and quantity, such as M10&qt=100.
    const auto asked = [&] {
        QStringList moves;
        for (const QByteArray &request : server.requests()) {
            const qsizetype start = request.indexOf("&mach=") + 6;
            moves << QString::fromLatin1(request.mid(start, request.indexOf("&seq=") - start));
        }
        return moves.join(u' ');
    };
    answer = "[1]no";
    EXPECT_EQ(move(100), ErpRefused);
    EXPECT_EQ(error, u"[1]no"_s);
    EXPECT_EQ(orders(), u"M120240105080000\t100\n"_s);

    answer = "[0]";
    // The ERP system agrees this time, but the constraint makes writing the history fail, so the
    // move breaks off after the request has gone out.
    database().run(u"ALTER TABLE z9scst ADD CONSTRAINT none CHECK (Id='')"_s);
    EXPECT_EQ(move(100), NotMoved);
    database().run(u"ALTER TABLE z9scst DROP CONSTRAINT none"_s);
    EXPECT_EQ(orders(), u"M120240105080000\t100\n"_s);
    // The first request was refused and needs no counterpart. The second was accepted, so the
    // third sends the order back to M1.
    EXPECT_EQ(asked(), u"M10&qt=100 M10&qt=100 M1&qt=100"_s);
}

TEST_F(OrderMoveTest, AMandatoryStepMustHaveProduced) {
    Rost step{.Id2 = u"O1"_s, .Step = 1, .Id_Mach = u"M9"_s, .Id_Line = u"L1"_s, .Mandat = 1};
    EXPECT_TRUE(step.Update());
    // Puts M1 on the line of the step, so that what M1 produces can count for it.
    database().run(u"INSERT INTO z9lima (Id_Line,Id_Mach) VALUES ('L1','M1')"_s);
    EXPECT_EQ(move(100), StepNotDone);
    // %1 is the id of both rows and links them, %2 the time and %3 the quantity in z9tsio. The
    // quantity in z9tspr is 5 in either case.
    const QString made = u"INSERT INTO z9tspr (Id,MachDate,PN,QT) VALUES ('%1','M1%2','A-10',5);"
                         "INSERT INTO z9tsio (Id,Id2,QT) VALUES ('%1','%1',%3)"_s;
    database().run(made.arg(u"R1"_s, u"20240106090000"_s, u"5"_s));
    EXPECT_TRUE(MachineProducedSince(u"M1"_s, u"20240106080000"_s, u"A-10"_s));
    EXPECT_FALSE(MachineProducedSince(u"M1"_s, u"20240106100000"_s, u"A-10"_s));
    EXPECT_FALSE(MachineProducedSince(u"M1"_s, u"20240106080000"_s, u"B-10"_s));
    // R2 is later and has 0 in z9tsio. That turns the answer to false although R1 with its 5
    // pieces still lies in the period, so R2 must go before the move can succeed.
    database().run(made.arg(u"R2"_s, u"20240106100000"_s, u"0"_s));
    EXPECT_FALSE(MachineProducedSince(u"M1"_s, u"20240106080000"_s, u"A-10"_s));
    database().run(u"DELETE FROM z9tsio WHERE Id='R2'; DELETE FROM z9tspr WHERE Id='R2'"_s);
    EXPECT_EQ(move(100), Moved) << error.toStdString();
}

} // namespace
