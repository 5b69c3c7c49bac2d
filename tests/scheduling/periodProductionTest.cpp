/*
 * Books the production records of a machine's period to one order and checks by SQL what the
 * records, their materials, energy and entered fields look like afterwards. The fixture fills the
 * tables and describes the period; each test adds the rows its case needs, calls bookToOrder
 * inside runInTransaction and reads the tables back. Both calls share one error string, so a
 * refusal and a failed transaction are reported the same way. The last test goes one step further
 * and compares what a simulated ERP system holds after the open ledger entries were sent.
 */
#include "scheduling/periodProduction.h"
#include "core/db/runInTransaction.h"
#include "core/system/OptionState.h"
#include "data/record/erpLedger.h"
#include "tests/app/ProgramTest.h"
#include "tests/support/ErpAccounts.h"
#include "tests/support/WaitingMessages.h"

using namespace Qt::StringLiterals;

namespace {

// What the machine M made from 08:00 to 10:00: two products, each with its scrap and rework.
class PeriodProductionTest : public ProgramTest {
protected:
    // Record 1 already has PN '1', the order that is booked to; records 2 to 6 have PN '2'. The
    // rows in z9prpr tie A-S to A, and B-S and B-R to B, so A has scrap of its own but no rework.
    // QA and QT differ from record 3 on, so a test can tell which of them a figure was made from.
    PeriodProductionTest() {
        database().run(
            u"INSERT INTO z9calc (Id,Vars,Alg) VALUES ('C','N','\"N\"');"
            "INSERT INTO z9mach (Id,Id_Calc) VALUES ('M','C');INSERT INTO z9pema (Id_Pers,Id_Mach) VALUES "
            "('X','M');"
            "INSERT INTO z9prod (Id,ProdType,Equiv) VALUES ('A',0,1),('B',0,1),('A-S',1,1),('B-S',1,1),"
            "('B-R',2,1);"
            "INSERT INTO z9prpr (Id_Prod1,IO,Id_Prod2) VALUES ('A-S',1,'A'),('B-S',1,'B'),('B-R',1,'B');"
            "INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QA,QT,Id_Sync) VALUES"
            "('1','M20270113080000','1','A',3,3,'E1'),('2','M20270113083000','2','A',3,3,'E2'),"
            "('3','M20270113084000','2','B',4,9,'E3'),('4','M20270113085000','2','B-S',5,9,''),"
            "('5','M20270113090000','2','B-R',6,9,''),('6','M20270113100000','2','B',7,9,'')"_s);
        Pers person;
        person.Id = u"X"_s;
        SetCurrentPerson(person);
    }
    // The end does not belong to the period: record 6 lies exactly on 10:00 and has to keep its
    // order. The last value, O1, is the Id2 under which the tests store the field values of the
    // order.
    const OrderPeriod period{u"M"_s, u"20270113080000"_s, u"20270113100000"_s, u"1"_s, u"A"_s, u"O1"_s};
    ShownMessages messages;
};

} // namespace

TEST_F(PeriodProductionTest, BooksWhatWasRecordedForOtherOrders) {
    // Record 3 starts with the materials, energy and fields of B, and each has its counterpart for
    // A: 2 STEEL a piece instead of WOOD, 0.5 of energy a piece instead of the recorded 90, and a
    // LOT and a NOTE under A's own field ids.
    database().run(u"INSERT INTO z9prod (Id) VALUES ('STEEL'),('WOOD');"
                   "INSERT INTO z9prpr (Id_Prod1,IO,Id_Prod2,Qt) VALUES ('A',1,'STEEL',2);"
                   "INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,QT,Target) VALUES "
                   "('T','M20270113084000','3',1,'WOOD',9,9);"
                   "INSERT INTO z9comd (Id,ConsMin,IO) VALUES ('A-E-20260101000000',0.5,0);"
                   "INSERT INTO z9tsco (Id,MachDate,Cons,Id_CoTy,Link) VALUES "
                   "('C','M20270113084000',90,'E','TSPR3');"
                   "INSERT INTO z9prof (Id,Id2,Var,FType) VALUES ('A.LOT','A','LOT',4),"
                   "('A.NOTE','A','NOTE',4),('B.LOT','B','LOT',4),('B.NOTE','B','NOTE',4);"
                   "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('1','O1','A.LOT','L-A'),"
                   "('2','3','B.LOT','L-B'),('3','3','B.NOTE','wet')"_s);
    QString error;
    ASSERT_TRUE(runInTransaction([&] { return bookToOrder(period, error); }, &error)) << error.toStdString();
    // LOT has a value at the order, so L-A replaces the recorded L-B. The order has no NOTE, so
    // the recorded 'wet' is kept and only moves from B.NOTE to A.NOTE.
    EXPECT_EQ(database().run(u"SELECT Id_Field,Val FROM z9prfi WHERE Id2='3' ORDER BY 1"_s),
              u"A.LOT\tL-A\nA.NOTE\twet\n"_s)
        << "the lot of the order, and what was entered";
    EXPECT_EQ(database().run(u"SELECT Id,PN,Id_Prod,QT,Id_Sync FROM z9tspr ORDER BY Id"_s),
              u"1\t1\tA\t3\tE1\n"  // its own already
              "2\t1\tA\t3\t\n"     // to be reported anew
              "3\t1\tA\t9\t\n"     // the other product counts alike
              "4\t1\tA-S\t9\t\n"   // scrap stays scrap
              "5\t1\tB-R\t9\t\n"   // A has none of its own, so it has that of all
              "6\t2\tB\t9\t\n"_s); // belongs to what follows
    // The other product has used other materials, and other energy.
    EXPECT_EQ(database().run(u"SELECT Id_Prod,QT FROM z9tsio WHERE Id2='3'"_s), u"STEEL\t18\n"_s);
    // Both figures follow from QT, which is 9, and not from QA, which is 4: 9 * 2 = 18 STEEL and 9
    // * 0.5 = 4.5 of energy.
    EXPECT_EQ(database().run(u"SELECT Id_CoTy,Cons FROM z9tsco WHERE Link='TSPR3'"_s), u"E\t4.5\n"_s);
    EXPECT_TRUE(messagesToCentral().contains(u"[SR]|0|M|20270113080000"_s)) << "lists and figures are others";
}

// As any correction does it.
TEST_F(PeriodProductionTest, AnotherProductHasItsOwnWeight) {
    // Whether a value moves along depends on the default of the old product. The weight 0.61
    // equals B's default and so says nothing about these pieces: A's 0.42 takes its place. The
    // shot 3.0004 differs from B's default of 3, so it counts as measured and is kept, although
    // A's default is 2.
    database().run(u"INSERT INTO z9prof (Id,Id2,Var,`Values`) VALUES ('A.WEIGHT','A','WEIGHT','0.42'),"
                   "('A.SHOT','A','SHOT','2'),('B.WEIGHT','B','WEIGHT','0.61'),('B.SHOT','B','SHOT','3');"
                   "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('1','3','B.WEIGHT','0.61'),"
                   "('2','3','B.SHOT','3.0004')"_s);
    QString error;
    ASSERT_TRUE(runInTransaction([&] { return bookToOrder(period, error); }, &error)) << error.toStdString();
    EXPECT_EQ(database().run(u"SELECT Id_Field,Val FROM z9prfi WHERE Id2='3' ORDER BY 1"_s),
              u"A.SHOT\t3.0004\nA.WEIGHT\t0.42\n"_s);
}

// It stays scrap, but of other pieces.
TEST_F(PeriodProductionTest, ScrapIsOfWhatTheOrderMakes) {
    // S is scrap that no row in z9prpr ties to a product, so the record itself stays S. What the
    // scrap was made of stands in its z9tsio row, here B for record 4, and that row with its lot
    // has to change to A. Record 5 has no such row.
    database().run(
        u"INSERT INTO z9prod (Id,ProdType,Equiv) VALUES ('S',1,1);"
        "INSERT INTO z9prof (Id,Id2,Var,FType,IO) VALUES ('A.LOT','A','LOT',4,4),('B.LOT','B','LOT',4,4);"
        "UPDATE z9tspr SET Id_Prod='S' WHERE Id IN ('4','5');"
        "INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,QT,Target) VALUES "
        "('T','M20270113085000','4',1,'B',9,9);"
        "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('1','O1','A.LOT','L-A'),('2','T','B.LOT','L-B')"_s);
    QString error;
    ASSERT_TRUE(runInTransaction([&] { return bookToOrder(period, error); }, &error)) << error.toStdString();
    // The join would also return a row made up for record 5, so the single line shows that none
    // was added.
    EXPECT_EQ(
        database().run(u"SELECT t.Id2,t.Id_Prod,t.QT,v.Val FROM z9tsio t JOIN z9prfi v ON v.Id2=t.Id"_s),
        u"4\tA\t9\tL-A\n"_s)
        << "a machine has counted the other record, and tells nothing";
}

TEST_F(PeriodProductionTest, LeavesWhatAnOrderMadeThatWorkedThen) {
    // Order 2 has status 2 from 08:35 and status 3 from 08:40. Record 3 was made at 08:40 sharp
    // and still counts as its work, while record 2 at 08:30 and record 4 at 08:50 lie outside and
    // are booked.
    database().run(u"INSERT INTO z9sche (Id,MachDate,OrderId) VALUES ('O2','M20270113000000','2');"
                   "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES "
                   "('1','O2','M',2,'20270113083500'),('2','O2','M',3,'20270113084000')"_s);
    QString error;
    EXPECT_TRUE(runInTransaction([&] { return bookToOrder(period, error); }, &error));
    EXPECT_EQ(database().run(u"SELECT Id FROM z9tspr WHERE PN='1' ORDER BY Id"_s), u"1\n2\n4\n5\n"_s);
}

TEST_F(PeriodProductionTest, BooksNothingThatItCannotCount) {
    // Without its calculation the machine offers no way to turn B into A.
    database().run(u"UPDATE z9mach SET Id_Calc='NONE'"_s);
    QString error;
    EXPECT_FALSE(runInTransaction([&] { return bookToOrder(period, error); }, &error));
    // Record 2 is of product A and needs no conversion, yet it has to stay with order 2 as well:
    // either the whole period is booked or nothing of it. The one record counted is number 1,
    // which had PN '1' before.
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9tspr WHERE PN='1'"_s).trimmed(), u"1"_s);
    EXPECT_EQ(error, u"B -> A"_s);
}

// The central station has told it, and keeps no ledger.
TEST_F(PeriodProductionTest, TheErpSystemHasWhatWasBookedOnce) {
    ErpAccounts erp;
    program().options->ERPMessages = 0xFF;
    program().link.Integration = 1;
    program().link.IntegrationURL = erp.address();
    QString id, error;
    // Reports record 2 while it still belongs to order 2, so the ERP system holds 3 pieces of A
    // for the wrong order before anything is booked.
    ASSERT_EQ(
        ModConsData::SendSyncProductionPerformance(
            {.machine = u"M"_s, .orderId = u"2"_s, .production = u"2"_s, .product = u"A"_s, .quantity = 3},
            true, id, error),
        modInterfaceClient::Accepted);
    // With the ledger emptied, Id_Sync is the one trace of that report. The other records lose
    // their ids, so that record 2 alone counts as reported.
    database().run(u"DELETE FROM z9erpl;UPDATE z9tspr SET Id_Sync='';UPDATE z9tspr SET Id_Sync='%1' WHERE "
                   "Id='2'"_s.arg(id));
    ASSERT_TRUE(runInTransaction([&] { return bookToOrder(period, error); }, &error)) << error.toStdString();
    // The condition does the work: entries are sent until sendOpen returns false. This comes after
    // the transaction, when the bookings are complete.
    while (erpLedger::sendOpen()) {
    }
    // Record 2 is held once, now for order 1. A second entry for order 2 would mean that the first
    // report was not taken back.
    EXPECT_EQ(erp.held(), QStringList{u"2 1 A 3"_s});
}
