// What the programs report to the ERP system, with the station in its place.
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "data/record/erpPerformance.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/StationProgram.h"
#include "tests/support/Texts.h"

using namespace Qt::StringLiterals;
using namespace modInterfaceClient;

namespace {

class ErpInterfaceTest : public DatabaseTest {
protected:
    ErpInterfaceTest() {
        useTexts();
        // M1 stands in L1, L1 in HALL, and HALL directly under '*'. The products REFUSE and KEEP
        // are there for the two ways in which a report can be turned down.
        database().run(u"INSERT INTO z9mach (Id,Id_Unit) VALUES ('M1','PCS');"
                       "INSERT INTO z9prod (Id) VALUES ('P1'),('REFUSE'),('KEEP');"
                       "INSERT INTO z9line (Id) VALUES ('HALL'),('L1');"
                       "INSERT INTO z9lili VALUES ('HALL','L1'),('*','HALL');"
                       "INSERT INTO z9lima (Id_Line,Id_Mach) VALUES ('L1','M1');"
                       "INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Target,Status) VALUES "
                       "('O1','M120240105080000','A-10','P1',10,1)"_s);
        // The station has to run before its port can be asked for, and the address needs the port.
        station = std::make_unique<StationProgram>(QStringList{u"--only=http"_s});
        program().link.IntegrationURL = u"http://127.0.0.1:%1/erp"_s.arg(station->httpPort());
        // With 31 the reports of these tests go out; with 0 the last test gets SwitchedOff
        // instead.
        program().options->ERPMessages = 31;
    }
    // Finds the stock by asking whether a quantity is available and halving the range between yes
    // and no. It can tell stocks from 0 to 4096.
    double stock(const QString &material) {
        double low = 0, high = 4096;
        // Thirteen questions bring 4096 down to 0.5. With 1008 in stock, low ends at 1008, or at
        // 1007.5 if exactly the whole stock were denied, and rounding makes 1008 of both.
        while (high - low > 0.5) {
            const double middle = (low + high) / 2;
            (GetMaterialInformation({material}, middle, true, error) ? low : high) = middle;
        }
        return std::round(low);
    }

    std::unique_ptr<StationProgram> station;
    QString error;
};

TEST_F(ErpInterfaceTest, HearsOfOrdersAndPlansThem) {
    EXPECT_TRUE(ModConsData::SendScheduleStatusChange(u"O1"_s, 2, false, true, &error))
        << error.toStdString();
    // O1 is known and O9 is not: one unknown order is enough for the whole call to fail, with the
    // text of the ERP side in error.
    EXPECT_FALSE(ModConsData::SendScheduleStatusChanges({u"O1"_s, u"O9"_s}, {3, 3}, false, true, &error));
    EXPECT_EQ(error, u"Unknown order"_s);
    EXPECT_TRUE(SendScheduleReschedule(u"O1"_s, u"M1"_s, 5));
    QString schedule;
    EXPECT_TRUE(GetProductionSchedule(u"HALL"_s, true, schedule, error)) << error.toStdString();
    // By now a second order, for P1 as well, stands beside O1 in the plant's own table.
    EXPECT_EQ(database().run(u"SELECT COUNT(*),MIN(Id_Prod),MIN(Status) FROM z9sche"_s), u"2\tP1\t1\n"_s);
    // The way up goes from M1 over L1 to HALL and ends there, because HALL's parent is '*'.
    EXPECT_EQ(ModConsData::FindRootLine(u"M1"_s), u"HALL"_s);
}

TEST_F(ErpInterfaceTest, KeepsOneReportForEachRecord) {
    QString id;
    StockProduction made{.machine = u"M1"_s, .product = u"P1"_s, .newQuantity = 5};
    EXPECT_EQ(SyncStockProduction(made, id, error), Accepted) << error.toStdString();
    const QString first = id;
    EXPECT_FALSE(first.isEmpty());
    // The second report replaces the first: the stock rises by 3 to 1008, and not by 8 to 1013. It
    // gets an id of its own.
    made.previousQuantity = 5;
    made.newQuantity = 8;
    EXPECT_EQ(SyncStockProduction(made, id, error), Accepted);
    EXPECT_NE(id, first);
    EXPECT_EQ(stock(u"P1"_s), 1008);

    QString usedId;
    StockMovement used{.movement = u"I1"_s, .machine = u"M1"_s, .product = u"P1"_s, .newQuantity = 100};
    EXPECT_EQ(SyncStockConsumption(used, usedId, error), Accepted);
    EXPECT_EQ(stock(u"P1"_s), 908);
    // Previous and new quantity are both 100, so the report must go through and yet leave the
    // stock at 908.
    used.previousQuantity = 100;
    EXPECT_EQ(SyncStockConsumption(used, usedId, error), Accepted); // only its lot is another one
    EXPECT_EQ(stock(u"P1"_s), 908);
    // Nothing is used any more, so the 100 come back: 908 becomes 1008. The next call repeats this
    // with the same values.
    used.newQuantity = 0;
    EXPECT_EQ(SyncStockConsumption(used, usedId, error), Accepted);
    EXPECT_EQ(stock(u"P1"_s), 1008);
    EXPECT_EQ(SyncStockConsumption(used, usedId, error), Accepted)
        << "what was taken back is not asked for again";
    usedId = u"E3"_s; // of an earlier run
    EXPECT_EQ(SyncStockConsumption(used, usedId, error), Accepted);
}

// Its first answer came too late: the terminal sends all again.
TEST_F(ErpInterfaceTest, RepeatsCountOnce) {
    StockProduction made{.production = u"R1"_s,
                         .machine = u"M1"_s,
                         .product = u"P1"_s,
                         .start = u"20240105090000"_s,
                         .end = u"20240105090000"_s,
                         .newQuantity = 5};
    // Sends the full quantity without SyncStockProduction(), as a terminal does that knows of no
    // earlier answer; id comes in empty both times.
    const auto send = [&](QString &id) {
        return ModConsData::SendSyncProductionPerformance(newPerformance(made), true, id, error);
    };
    QString late, id;
    EXPECT_EQ(send(late), Accepted) << error.toStdString();
    // Another device sends the same record. It must get the first id back, and the stock must be
    // 1005 instead of 1010: the sender makes no difference.
    program().device.CurrentDeviceId = u"T2"_s;
    EXPECT_EQ(send(id), Accepted);
    EXPECT_EQ(id, late);
    EXPECT_EQ(stock(u"P1"_s), 1005);
    made.previousQuantity = 5; // nothing has changed
    EXPECT_EQ(SyncStockProduction(made, id, error), Accepted);
    EXPECT_EQ(stock(u"P1"_s), 1005);
    made.newQuantity = 0;
    EXPECT_EQ(SyncStockProduction(made, id, error), Accepted);
    EXPECT_EQ(stock(u"P1"_s), 1000);
    // R2 equals R1 in machine, product, times and quantity. Its production id alone tells it from
    // a repeat, so it has to count: 1000 becomes 1005.
    made.production = u"R2"_s; // as many once more
    made.previousQuantity = 0;
    made.newQuantity = 5;
    EXPECT_EQ(SyncStockProduction(made, late, error), Accepted);
    EXPECT_NE(id, late);
    EXPECT_EQ(stock(u"P1"_s), 1005);
}

TEST_F(ErpInterfaceTest, SaysWhatItDoesNotTake) {
    // An id is there beforehand, so that one can see the refusal empty it.
    QString id = u"E7"_s;
    StockProduction made{.machine = u"M1"_s, .product = u"REFUSE"_s, .newQuantity = 5};
    EXPECT_EQ(SyncStockProduction(made, id, error), Refused);
    EXPECT_EQ(id, u""_s);
    QString kept;
    EXPECT_EQ(ModConsData::SendSyncProductionPerformance({.machine = u"M1"_s, .product = u"KEEP"_s}, true,
                                                         kept, error),
              RefusedWithId);
    // The star at the front tells the id of a refused report from that of an accepted one.
    EXPECT_TRUE(kept.startsWith(u'*'));

    TimeUsageReport stop{.machine = u"M1"_s, .timeUsage = u"FAI"_s, .newSeconds = 60, .quiet = true};
    QString stopId;
    EXPECT_EQ(ReportErpSyncResult(stop, stopId, error), Accepted);
    EXPECT_FALSE(stopId.isEmpty());
    // The same stop was accepted a moment ago, so the switch alone can be the reason for the other
    // result.
    program().options->ERPMessages = 0;
    EXPECT_EQ(ReportErpSyncResult(stop, stopId, error), SwitchedOff);
    EXPECT_EQ(error, VarnekLan::TranslateText(u"ERPMessageTypeDeactivated"_s));
    // Reports are switched on again before the station ends; otherwise the result would be
    // SwitchedOff and say nothing about the lost connection.
    program().options->ERPMessages = 31;
    station->kill();
    EXPECT_EQ(ReportErpSyncResult(stop, stopId, error), NotSent);
    // The error text is made from a failed connection and may be shown, so the database's password
    // must not be part of it.
    EXPECT_FALSE(error.contains(password()));
}

} // namespace
