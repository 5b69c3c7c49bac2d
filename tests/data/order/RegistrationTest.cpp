// What a press of the operator records: the production, its materials and fields, the order's quantity, and
// whom it concerns.
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "data/order/Scst.h"
#include "data/order/sche.h"
#include "data/record/Regi.h"
#include "data/record/Tspr.h"
#include "data/record/consumptionChange.h"
#include "data/record/movementChange.h"
#include "data/record/orderQuantities.h"
#include "data/record/productionRegistration.h"
#include "data/record/timeUsageChange.h"
#include "platform/clock.h"
#include "platform/regional.h"
#include "tests/support/HttpServer.h"
#include "tests/support/OtherTransaction.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"
#include "tests/support/WaitingMessages.h"

using namespace Qt::StringLiterals;
using namespace modScheOperations;

// The order O on M1 is five pieces short of its target, so an entry made by fivePieces() completes
// it.
class RegistrationTest : public DatabaseTest {
protected:
    RegistrationTest() {
        // Stamps taken from the clock become 20240105120000, half an hour after the stamp of the
        // entry, so the two can be told apart.
        clockwork::freezeAt(QDateTime(QDate(2024, 1, 5), QTime(12, 0), Qt::UTC));
        localform::setDecimalSymbol(u"."_s);
        useTexts();
        program().device.CurrentDeviceId = u"T1"_s;
        program().person.Id = u"P"_s;
        program().person.Processes = u"M1,M2,M3,M10"_s;
        // M1, M2 and M3 form a ring by MachNext. O has 95 of 100 pieces, and its material W has a
        // Target of 200 for the whole order, thus 2 for one piece.
        database().run(
            u"INSERT INTO z9mach (Id,MachNext,Resps) VALUES ('M1','M2','BOSS'),('M2','M3',''),('M3','M1',''),"
            "('M10','','');"
            "INSERT INTO z9pema (Id_Pers,Id_Mach) SELECT 'P',Id FROM z9mach;"
            "INSERT INTO z9macs (Id) SELECT Id FROM z9mach;"
            "INSERT INTO z9prod (Id,ProdType,Equiv) VALUES ('P1',0,1),('W',0,1),('S1',1,1);"
            "INSERT INTO z9prof (Id,Id2,Var,FClass,IO) VALUES ('F','P1','LOT',4,0);"
            "INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,QT,Target,Status,Started) VALUES "
            "('O','M120240105080000','A-10','P1',95,100,2,'20240105080000');"
            "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Qt,Created) VALUES "
            "('H','O','M1',2,95,'20240105080000');"
            "INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,Target) VALUES ('I','M120240105080000','O',1,'W',200)"_s);
    }
    // Clock and decimal sign are global and would carry over into later tests.
    ~RegistrationTest() override {
        clockwork::unfreeze();
        localform::setDecimalSymbol({});
    }
    // Five pieces of the order that works on M1.
    static ProductionEntry fivePieces() {
        ProductionEntry entry;
        entry.machine = u"M1"_s;
        entry.product = u"P1"_s;
        entry.quantity = 5;
        entry.record = u"R1"_s;
        entry.orderId = u"A-10"_s;
        entry.stamp = u"20240105113000"_s;
        entry.advancesOrder = true;
        entry.isReported = false;
        entry.fields = {{{}, u"LOT"_s, {u"L1"_s}}};
        // The materials are those stored for O, so the database has to be filled before this is
        // called, as the constructor does.
        entry.inputs = modIO::MaterialsOfRecord(u"O"_s)->inputs;
        return entry;
    }
    // Reads the record anew, since RegisterProduction changes the database and no object held
    // here.
    static double orderQuantity() {
        sche order;
        EXPECT_TRUE(order.GetRecordById(u"O"_s));
        return order.Qt;
    }
    static int count(const QString &table) { return EdbRows({.table = table}).count(); }
};

TEST_F(RegistrationTest, RecordsAQuantityOnce) {
    ProductionEntry entry = fivePieces();
    const Registration result = RegisterProduction(entry);
    EXPECT_EQ(result.code, Registration::Stored) << result.text.toStdString();
    EXPECT_TRUE(result.isStored);
    // 95 + 5 reaches the target of 100, which is told by the Id of the order.
    EXPECT_EQ(result.completeOrder, u"O"_s);
    Tspr made;
    ASSERT_TRUE(made.GetRecord(u"R1"_s));
    // Four fields in one text; Id_Sync adds nothing to it, since this entry is not reported.
    EXPECT_EQ(made.MachDate + made.PN + made.Id_Sync + made.Id_Author, u"M120240105113000A-10P"_s);
    EXPECT_EQ(made.Qt, 5);
    EXPECT_EQ(orderQuantity(), 100);
    EXPECT_EQ(record::load<Scst>({.table = u"Scst"_s}).value(0).Qt, 100);
    const QList<tsio> used = record::load<tsio>({.table = u"TSIO"_s, .where = u"Id2='R1'"_s});
    ASSERT_EQ(used.size(), 1);
    // Five pieces at 200 / 100 of W.
    EXPECT_EQ(used[0].Qt, 10);
    EXPECT_EQ(columnTexts({.table = u"PrFi"_s, .where = u"Id2='R1'"_s}, "Val"), QStringList(u"L1"_s));
    EXPECT_EQ(messagesToCentral(),
              QStringList({u"[IC]|0|M1|20240105113000|5"_s, u"[SR]|0|M1|20240105113000"_s}));
}

// Orders that were started together are made as a product that groups theirs: its outputs are their pieces.
TEST_F(RegistrationTest, EachOrderGetsWhatComesOutForIt) {
    // O2 and O3 are both for P2 and differ in their Ref, by which the outputs below find them. O3
    // wants just 30 pieces.
    database().run(u"INSERT INTO z9prod (Id,Equiv,`Group`) VALUES ('P2',1,0),('G',1,1);"
                   "INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Ref,Status,Target) VALUES "
                   "('O2','M120240105080000','B-10','P2','R2',2,100),"
                   "('O3','M120240105080000','C-10','P2','R3',2,30);"
                   "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES "
                   "('H2','O2','M1',2,'20240105080001'),('H3','O3','M1',2,'20240105080002')"_s);
    const auto quantities = [] {
        return database().run(u"SELECT GROUP_CONCAT(QT ORDER BY Id) FROM z9sche"_s).trimmed();
    };
    ProductionEntry entry = fivePieces();
    entry.product = u"G"_s;
    entry.orderId.clear();
    entry.quantity = 40;
    entry.fields.clear();
    // Target is what comes out for one piece of G. With 40 pieces, 0.0001 adds 0.004 to O, 0.25
    // gives O2 10 and 0.75 gives O3 30, which completes O3.
    for (const auto &[product, reference, target] :
         {std::tuple(u"P1"_s, u""_s, 0.0001), std::tuple(u"P2"_s, u"R2"_s, 0.25),
          std::tuple(u"P2"_s, u"R3"_s, 0.75)}) {
        modIO::Material output;
        output.Id_Prod = product;
        output.Ref = reference;
        output.Target = target;
        entry.outputs.append({output, {}});
    }
    const Registration result = RegisterProduction(entry);
    EXPECT_TRUE(result.isStored && !result.completeOrder.isEmpty()) << result.text.toStdString();
    EXPECT_EQ(quantities(), u"95.004,10,30"_s);

    const modIO::MovementChange how{.countsForOrder = true};
    QString reached;
    tsio before = record::load<tsio>({.table = u"TSIO"_s, .where = u"Ref='R2'"_s}).value(0);
    tsio after = before;
    after.Qt = 12.5;
    // The order gets the difference, 12.5 - 10 = 2.5, and the movement added next brings 1 more.
    EXPECT_TRUE(modIO::ChangeMovement(before, after, how, reached));
    EXPECT_EQ(quantities(), u"95.004,12.5,30"_s);
    after.FillRecord();
    after.Qt = 1;
    EXPECT_TRUE(modIO::AddMovement(after, how, {}, reached));
    EXPECT_EQ(quantities(), u"95.004,13.5,30"_s);
    EXPECT_EQ(reached, QString());
    before = record::load<tsio>({.table = u"TSIO"_s, .where = u"Ref='R3'"_s}).value(0);
    // The 30 pieces of the movement leave the order together with it.
    EXPECT_EQ(modIO::DeleteMovement(before, how), modIO::DeletedMovement::Deleted);
    EXPECT_EQ(quantities(), u"95.004,13.5,0"_s);

    // More came out of some pieces that the machine has counted: the next ones go on as before.
    database().run(u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES ('C1','M120240105113001','G',4),"
                   "('C2','M120240105113002','G',4)"_s);
    const auto of = [](const QString &id) {
        QStringList made;
        Tspr next;
        EXPECT_TRUE(next.GetRecord(id));
        for (const sche::Quantity &one : orderQuantities::of(next, sche::Good))
            made << one.order + u' ' + QString::number(one.quantity);
        return made;
    };
    const QStringList usual = of(u"C2"_s);
    // Four pieces at the shares from above. O2 has two movements of 0.25 by now, the second being
    // the copy that was added, hence 0.5 * 4 = 2. O3 still gets 0.75 * 4 = 3 although its 30
    // pieces were taken back.
    EXPECT_EQ(usual, QStringList({u"O 0.0004"_s, u"O2 2"_s, u"O3 3"_s}));
    database().run(u"INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,QT) VALUES "
                   "('C','M120240105113001','C1',2,'P1',1)"_s);
    EXPECT_EQ(of(u"C2"_s), usual);
    // The piece of P1 entered for C1 comes on top of the share, 1 + 0.0004, while C2 keeps to the
    // usual.
    EXPECT_EQ(of(u"C1"_s), QStringList({u"O 1.0004"_s, u"O2 2"_s, u"O3 3"_s})) << "besides the usual";
    // A Qt of 0 for P1 in the recipe of G ends the usual shares: what counts for C1 is then the
    // movement stored with it.
    database().run(u"INSERT INTO z9prpr (Id_Prod1,IO,Id_Prod2,Qt) VALUES ('G',2,'P1',0)"_s);
    EXPECT_EQ(of(u"C1"_s), QStringList(u"O 1"_s)) << "people tell it each time";
}

TEST_F(RegistrationTest, LeavesNothingWhenItFails) {
    ProductionEntry entry = fivePieces();
    entry.pausedRecord = u"a|b"_s; // no record can have that
    const Registration result = RegisterProduction(entry);
    EXPECT_EQ(result.code, Registration::NotInserted);
    EXPECT_FALSE(result.isStored);
    EXPECT_FALSE(result.text.isEmpty());
    EXPECT_EQ(orderQuantity(), 95);
    EXPECT_EQ(count(u"TSPR"_s) + count(u"PrFi"_s), 0);
    // The row that is left is the material of O from the fixture.
    EXPECT_EQ(count(u"TSIO"_s), 1);
    // Central must not hear of a quantity that was not stored.
    EXPECT_EQ(messagesToCentral(), QStringList());
}

// Pieces of a machine that was renamed or deleted while somebody typed would be found nowhere.
TEST_F(RegistrationTest, NothingIsRecordedForAMachineThatIsGone) {
    database().run(u"UPDATE z9mach SET Id='M4' WHERE Id='M1'"_s);
    ProductionEntry entry = fivePieces();
    const Registration result = RegisterProduction(entry);
    EXPECT_EQ(result.code, Registration::MachineGone);
    EXPECT_EQ(result.text, u"Machine M1 does not exist."_s);
    EXPECT_FALSE(result.isStored);
    bool hasLaunched = false;
    ShownMessages shown;
    modMain::ChangeMachineTimeUsage(
        {.machine = u"M1"_s, .stamp = entry.stamp, .start = entry.stamp, .timeUsage = u"RUN"_s}, hasLaunched);
    // Production, time usage and consumption are refused with the same text: one has it in its
    // result, one shows it and one returns it as the reason.
    EXPECT_EQ(shown.texts, QStringList(result.text));
    EXPECT_EQ(consumptionChange::insert({.MachDate = entry.machine + entry.stamp}, entry.stamp).reason,
              result.text);
    EXPECT_EQ(orderQuantity(), 95);
    EXPECT_EQ(count(u"TSPR"_s) + count(u"TSTU"_s) + count(u"TsCo"_s), 0);
}

// Somebody else works on the order for too long: who has made five pieces need not enter them again.
TEST_F(RegistrationTest, TheStationCountsAnOrderThatCanNotBeChanged) {
    ProductionEntry entry = fivePieces();
    Registration result;
    whileOrdersAreHeld([&] { result = RegisterProduction(entry); });
    EXPECT_EQ(result.code, Registration::Stored) << result.text.toStdString();
    EXPECT_EQ(orderQuantity(), 95);
    EXPECT_EQ(count(u"TSPR"_s), 1);
    // The production is stored and the order stays at 95, so [SU] hands the count on to central.
    // It names machine and order and carries the time of the frozen clock, not the 11:30 of the
    // entry.
    EXPECT_EQ(messagesToCentral().filter(u"[SU]"_s), QStringList(u"[SU]|M1|O||P|1|20240105120000"_s));
}

// A new product goes on to the linked machines, and its scrap is recorded with it.
TEST_F(RegistrationTest, StartsAProductOnLinkedMachines) {
    // Propagate is set for P1 and not for S1, so the scrap will stay on M1.
    database().run(u"INSERT INTO z9mtp2 (Id,CycleT,CycleQ,Propagate) VALUES ('M1-0-P1-20240101000000',1,1,1),"
                   "('M1-0-S1-20240101000000',1,1,0);INSERT INTO z9tius (Id,TUType) VALUES ('RUN',0);"
                   "INSERT INTO z9tstu (Id,MachDate,Id_TU) VALUES ('1','M120240105060000','RUN')"_s);
    QStringList linked;
    CollectLinkedMachines(u"M1"_s, linked);
    // The walk along MachNext ends where the ring closes, so M1 itself comes last.
    EXPECT_EQ(linked, QStringList({u"M2"_s, u"M3"_s, u"M1"_s}));

    ProductionEntry entry = fivePieces();
    // A change of product without pieces: the order has to stay at 95.
    entry.quantity = 0;
    entry.isNewProduct = true;
    entry.standard = u"M1-0-P1-20240101000000"_s;
    entry.timeUsage = u"RUN"_s; // the standards are for every one
    RelatedProduction scrap;
    scrap.record = u"R2"_s;
    scrap.product = u"S1"_s;
    scrap.prodType = 1;
    entry.related = {scrap};
    const Registration result = RegisterProduction(entry);
    EXPECT_EQ(result.code, Registration::Stored) << result.text.toStdString();
    // RegisterProduction marks what it has stored in the entry it was given.
    EXPECT_TRUE(entry.related[0].isStored);
    EXPECT_EQ(orderQuantity(), 95);
    QStringList started;
    for (const Tspr &made : record::load<Tspr>({.table = u"TSPR"_s}))
        started << made.Machine() + u' ' + made.Id_Prod;
    // M1 is part of the ring but gets P1 just once.
    EXPECT_EQ(started, QStringList({u"M1 P1"_s, u"M1 S1"_s, u"M2 P1"_s, u"M3 P1"_s}));

    // M2 works on an order for another product, M3 on one for the same.
    database().run(u"INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Status) VALUES "
                   "('O2','M220240105080000','B-10','W',2),('O3','M320240105080000','C-10','P1',2);"
                   "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES "
                   "('H2','O2','M2',2,'20240105080000'),('H3','O3','M3',2,'20240105114000')"_s);
    const PropagatedProduct later{.machine = u"M1"_s, .stamp = u"20240105114500"_s, .product = u"P1"_s};
    // M2 is passed over because it is busy with W. M3 makes P1 already, for C-10, so its new
    // record carries that order and not the A-10 of M1.
    EXPECT_EQ(PropagateProduction(later, {}), Propagated);
    started.clear();
    for (const Tspr &made : record::load<Tspr>({.table = u"TSPR"_s, .where = u"MachDate LIKE '%114500'"_s}))
        started << made.Machine() + u' ' + made.PN;
    EXPECT_EQ(started, QStringList(u"M3 C-10"_s));
    // What one piece takes, for the quantities to come.
    const tsio used = record::load<tsio>({.table = u"TSIO"_s, .where = u"Id2='R1'"_s}).value(0);
    EXPECT_EQ(used.Qt, 0);
    // 200 / 100: without pieces nothing is used yet, but the rate is kept.
    EXPECT_EQ(used.Target, 2);
}

// A quantity starts what was asked for with it; a change of product has its own self-inspections.
TEST_F(RegistrationTest, LaunchesSelfInspections) {
    QStringList launched;
    // Notes record, task, machine and order as one text, so task b of record 2 becomes 2bM1A-10.
    // Returning true reports the task as launched.
    launchTask = [&](const QString &record, const QString &task, const QString &, const QString &machine,
                     const QString &order, const modFieldsGen::EnteredValues &) {
        launched << record + task + machine + order;
        return true;
    };
    ProductionEntry entry = fivePieces();
    entry.changeTasks = {.tasks = {u"a"_s}, .records = {u"1"_s}};
    entry.quantityTasks = {.tasks = {u"b"_s}, .records = {u"2"_s}};
    entry.fieldTasks = {.tasks = {u"c"_s}, .records = {u"3"_s}};
    EXPECT_TRUE(RegisterProduction(entry).hasLaunched);
    // Five pieces without a change of product leave out task a; the second registration turns this
    // round, with a and without b. Task c of the fields comes with both.
    EXPECT_EQ(launched, QStringList({u"2bM1A-10"_s, u"3cM1A-10"_s}));
    launched.clear();
    entry.record = u"R2"_s;
    entry.quantity = 0;
    entry.isNewProduct = true;
    RegisterProduction(entry);
    EXPECT_EQ(launched, QStringList({u"1aM1A-10"_s, u"3cM1A-10"_s}));
    // The function refers to the local list, so it has to go before the test ends.
    launchTask = {};
}

// Turns the link to the ERP system on and points it to a server inside the test, whose answer the
// test chooses.
class ErpRegistrationTest : public RegistrationTest {
protected:
    ErpRegistrationTest() {
        program().link.Integration = 1;
        program().link.IntegrationURL = server.address() + u"erp"_s;
        program().options->ERPMessages = 31;
    }
    static ProductionEntry reportedPieces() {
        ProductionEntry entry = fivePieces();
        entry.isReported = true;
        return entry;
    }
    // Declared before the server, whose answers are made from it. The text is read when a request
    // is answered, so a test can change it after construction.
    QByteArray body = "[0]S7";
    HttpServer server{[this](const QByteArray &) { return HttpServer::answer(200, "OK", body); }};
};

TEST_F(ErpRegistrationTest, KeepsTheIdOfTheErpSystem) {
    ProductionEntry entry = reportedPieces();
    // What follows [0] in the answer is the Id given by the ERP system; it is returned and also
    // stored with the production.
    EXPECT_EQ(RegisterProduction(entry).syncId, u"S7"_s);
    Tspr made;
    EXPECT_TRUE(made.GetRecord(u"R1"_s));
    EXPECT_EQ(made.Id_Sync, u"S7"_s);
    // The field LOT of the entry travels as lot, next to the quantity.
    const QByteArray report = server.requests().value(0);
    EXPECT_TRUE(report.contains("op=SyncProductionPerformance") && report.contains("lot=L1") &&
                report.contains("qt=5"))
        << report.toStdString();
}

TEST_F(ErpRegistrationTest, TakesTheReportBackWhenNothingIsStored) {
    ProductionEntry entry = reportedPieces();
    entry.pausedRecord = u"a|b"_s;
    EXPECT_FALSE(RegisterProduction(entry).isStored);
    // The report goes out before the production is stored, so a failure in storing needs a second
    // request that cancels it.
    ASSERT_EQ(server.requests().size(), 2);
    EXPECT_TRUE(server.requests()[1].contains("Cancel")) << server.requests()[1].toStdString();
}

TEST_F(ErpRegistrationTest, ARefusalCountsUnlessItIsIgnored) {
    ShownMessages shown;
    // [1] in place of [0] marks a refusal.
    body = "[1]12|No such lot";
    ProductionEntry entry = reportedPieces();
    Registration result = RegisterProduction(entry);
    EXPECT_EQ(result.code, Registration::ErpRefused);
    EXPECT_TRUE(result.wasRefused);
    EXPECT_EQ(count(u"TSPR"_s), 0);
    EXPECT_EQ(shown.texts.size(), 1);
    const QList<Regi> told = record::load<Regi>({.table = u"Regi"_s});
    ASSERT_EQ(told.size(), 1);
    // The message goes to BOSS, the Resps of M1, and links to R1 although that record was not
    // stored.
    EXPECT_EQ(told[0].Destination + told[0].Link, u"BOSSTSPRR1"_s);

    // Now the refusal no longer stops the production: it is stored with a link to the new message,
    // and no further text is shown.
    program().options->ERPIgnoreErrors = true;
    result = RegisterProduction(entry);
    EXPECT_EQ(result.code, Registration::Stored);
    Tspr made;
    EXPECT_TRUE(made.GetRecord(u"R1"_s));
    EXPECT_EQ(made.Link, result.message);
    EXPECT_TRUE(made.Link.startsWith(u"Regi"_s));
    EXPECT_EQ(shown.texts.size(), 1);
}
