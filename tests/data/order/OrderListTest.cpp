// Work orders as rows, lists of them, their routes, and how long they take.
#include "data/order/RouteStep.h"
#include "data/order/ScheSet.h"
#include "data/order/Scsc.h"
#include "data/order/orderEstimates.h"
#include "data/order/rout.h"
#include "tests/data/order/OrderPlant.h"

using namespace Qt::StringLiterals;

namespace {

// Checks orders as they are shown: the texts of a row, the sorting of rows, the filters that pick
// them, the routes behind them and the reckoning of durations and ends. Lists are filled through
// InsGrdRec or ScheSet::Load into a GridRows, which keeps the sorting, and the tests compare one
// column of it. Most expectations stand in tables of cases that run against one set of rows. Some
// tests break the database on purpose to see that a failure is reported and not shown as a result.
class OrderListTest : public OrderPlant {
protected:
    // Reads one column in the order in which the rows are displayed, which can differ from the
    // order of insertion. The column is an index into the tab-separated text of a row.
    static QStringList sorted(const sche::GridRows &list, int column) {
        QStringList cells;
        for (const sche::Row &row : list.sorted())
            cells << row.text().split(u'\t')[column];
        return cells;
    }
    // Reads the server's count of SELECT statements for the session of the read connection. SHOW
    // STATUS isn't a SELECT, so asking doesn't raise the count.
    static int questions() {
        return edb().ConRead()->query(u"SHOW SESSION STATUS LIKE 'Com_select'"_s)->text(0, 1).toInt();
    }
};

TEST_F(OrderListTest, MakesTextsToBeSeen) {
    // The column texts and the column constants are kept in separate places. These checks fail as
    // soon as one gets an entry that the other lacks.
    EXPECT_EQ(sche::GridColumns(true).split(u',').size(), sche::ColumnCount);
    EXPECT_EQ(ScheSet::Properties().split(u'\t').size(), sche::ColMark);
    EXPECT_EQ(VarnekLan::TranslateText(u"pgrtSchedule"_s).count(u',') + 1, sche::ColMachDate);
    EXPECT_EQ(sche::GridColumns(false).split(u',').mid(1, 2), QStringList({u"0AL"_s, u"0AL"_s}));
    sche order;
    order.Id = u"O1"_s;
    order.MachDate = u"M120240105080000"_s;
    order.OrderId = u"A-10"_s;
    order.Qt = 0.5;
    order.Target = 1;
    // 4,000,000 s are 1111 hours, 6 minutes and 40 seconds, which also shows the thousands
    // separator in the hours.
    order.SetupTime = 4'000'000;
    order.CycleT = 2.5;
    order.CycleQ = 1.0004F;
    order.DueDate = u"20240106103015"_s;
    order.Started = u"20240105080001"_s;
    // The tab would split the comment into two cells and shift those after it, so it has to become
    // a blank.
    order.Comment = u"two\twords"_s;
    order.Status = Scst::Working;
    const QStringList cells = order.RecordForGrid({.inPercent = true, .operation = u"20"_s}).split(u'\t');
    ASSERT_EQ(cells.size(), sche::ColumnCount);
    // The operation passed in replaces the one in the number: A-10 becomes A-20. The quantity 0.5
    // of 1 is shown as 50%, while the progress stays a plain 0.5.
    EXPECT_EQ(cells[sche::ColOrderId] + cells[sche::ColQt] + cells[sche::ColProgress], u"A-2050%0.5"_s);
    EXPECT_EQ(cells[sche::ColFlag] + cells[sche::ColEnded], u""_s);
    EXPECT_EQ(cells[sche::ColSetup] + cells[sche::ColComment], u"1,111:06:40two words"_s);
    // In percent the cycle quantity relates to the target: 1.0004 of 1 is 100.04%. As a plain
    // number it is rounded to 1, unless all is asked for.
    EXPECT_EQ(cells[sche::ColCycleQ], u"100.04%"_s);
    EXPECT_EQ(order.RecordForGrid({}).split(u'\t')[sche::ColCycleQ], u"1"_s);
    EXPECT_EQ(order.RecordForGrid({}, sche::All).split(u'\t')[sche::ColCycleQ], u"1.0004"_s);
}

TEST_F(OrderListTest, KeepsRowsInOrder) {
    const auto insert = [](sche::GridRows &list, int column, const std::function<void(sche &)> &fill) {
        sche order;
        fill(order);
        EXPECT_TRUE(order.InsGrdRec({}, column, list));
    };
    sche::GridRows byTime;
    for (const float seconds : {600.0F, 3600.0F, 90.0F})
        insert(byTime, sche::ColSetup, [&](sche &order) { order.SetupTime = seconds; });
    EXPECT_EQ(sorted(byTime, sche::ColSetup), QStringList({u"0:01:30"_s, u"0:10:00"_s, u"1:00:00"_s}));
    // Gives the displayed place of each row by insertion: 600 s came first and stands at place 1,
    // 3600 s at 2, and 90 s at 0.
    EXPECT_EQ(byTime.positions(), QList<int>({1, 2, 0}));

    sche::GridRows byComment;
    for (const QString &comment : {u"b"_s, u""_s, u"zebra"_s, u"a"_s, u""_s})
        insert(byComment, sche::ColComment, [&](sche &order) { order.Comment = comment; });
    // Orders without a comment go to the end, although an empty text would sort before "a".
    EXPECT_EQ(sorted(byComment, sche::ColComment), QStringList({u"a"_s, u"b"_s, u"zebra"_s, u""_s, u""_s}));

    sche::GridRows equal; // a new one goes before
    for (const QString &id : {u"1"_s, u"2"_s})
        insert(equal, sche::ColQt, [&](sche &order) { order.Id = id; });
    EXPECT_EQ(sorted(equal, sche::ColId), QStringList({u"2"_s, u"1"_s}));

    sche::GridRows empty; // one without anything goes last
    for (const QString &id : {u"1"_s, u"2"_s})
        insert(empty, sche::ColComment, [&](sche &order) { order.Id = id; });
    EXPECT_EQ(sorted(empty, sche::ColId), QStringList({u"1"_s, u"2"_s}));
}

TEST_F(OrderListTest, ShowsWhatWasAskedFor) {
    // The four differ in status, machine, line and start, so each filter below leaves a different
    // trace. FREE has no machine, so its MachDate is just the time.
    add(u"DRAFT"_s, u"M120240105080000"_s, u"A-10"_s, Scst::Draft);
    add(u"WORKS"_s, u"M120240105090000"_s, u"A-20"_s, Scst::Working, u"20240105090000"_s);
    add(u"ENDED"_s, u"M1020240105100000"_s, u"A-30"_s, Scst::Ended, u"20240105100000"_s);
    add(u"FREE"_s, u"20240105110000"_s, u"B-10"_s, Scst::Scheduled);
    // The lines form a chain: SITE contains HALL and HALL contains L1. WORKS stands on the lowest
    // line and FREE on the middle one.
    database().run(u"INSERT INTO z9lili (Id_Line1,Id_Line2) VALUES ('SITE','HALL'),('HALL','L1');"
                   "INSERT INTO z9peli (Id_Pers,Id_Line) VALUES ('ANA','SITE'),('ANA','HALL');"
                   "UPDATE z9sche SET Id_Line='L1' WHERE Id='WORKS';"
                   "UPDATE z9sche SET Id_Line='HALL' WHERE Id='FREE';"
                   "UPDATE z9sche SET Ended='20240106080000' WHERE Id='ENDED'"_s);
    Scsc::InsertNewLink(u"ENDED"_s, u"WORKS"_s, Scsc::FinishToStart);
    Scsc::InsertNewLink(u"ENDED"_s, u"DRAFT"_s, Scsc::FinishToStart);
    // Drafts are left out unless asked for, even as predecessors: ENDED brings WORKS along but not
    // DRAFT. A line includes those below it, so SITE finds the orders of HALL and L1. Searching
    // ignores case. With allLines off and no lines given, nothing is found.
    const std::pair<ScheSet::Filter, QString> cases[] = {
        {{}, u"WORKS ENDED FREE"_s},
        {{.activeOnly = true}, u"WORKS FREE"_s},
        {{.activeOnly = true, .withDrafts = true}, u"DRAFT WORKS FREE"_s},
        {{.status = Scst::Ended}, u"ENDED"_s},
        {{.machine = u"M1"_s, .withDrafts = true}, u"DRAFT WORKS"_s},
        {{.line = u"L1"_s}, u"WORKS"_s},
        {{.line = u"HALL"_s}, u"WORKS FREE"_s},
        {{.line = u"SITE"_s}, u"WORKS FREE"_s},
        {{.orderId = u"B-10"_s}, u"FREE"_s},
        {{.from = u"20240105093000"_s, .to = u"20240105103000"_s}, u"ENDED"_s},
        {{.from = u"20240105103000"_s, .to = u"20240105113000"_s, .activeOnly = true}, u"WORKS FREE"_s},
        {{.from = u"20240105113000"_s, .activeOnly = true}, u"WORKS FREE"_s}, // nobody has started it
        {{.from = u"20240104000000"_s, .to = u"20240105000000"_s, .activeOnly = true}, u"WORKS"_s},
        {{.from = u"20240105103000"_s}, u"WORKS ENDED FREE"_s},                 // until now
        {{.from = u"20240106000000"_s, .to = u"20240107000000"_s}, u"ENDED"_s}, // then, not planned for it
        {{.search = u"a-3"_s}, u"ENDED"_s},
        {{.status = Scst::Ended, .withPredecessors = true}, u"WORKS ENDED"_s},
        {{.allLines = false}, u""_s},
        {{.allLines = false, .lines = {u"L1"_s}}, u"WORKS"_s},
    };
    for (const auto &[filter, expected] : cases) {
        sche::GridRows list;
        ScheSet::Load(filter, sche::ColPlanned, list);
        EXPECT_EQ(sorted(list, sche::ColId).join(u' '), expected);
    }
    // Without products the orders still load, and one message names them together instead of one
    // message for each.
    database().run(u"DELETE FROM z9prod"_s);
    ShownMessages messages;
    sche::GridRows list;
    ScheSet::Load({}, sche::ColPlanned, list);
    EXPECT_EQ(messages.texts, QStringList{VarnekLan::GetMessageText(u"ResultNotExistLoadingOrder"_s,
                                                                    u"B-10, A-30, A-20"_s, u"P1"_s)});
    EXPECT_EQ(list.rows.size(), 3);
}

TEST_F(OrderListTest, AsksNothingRowByRow) {
    const auto load = [&](int orders) {
        // MariaDB's sequence tables make any number of rows in one statement. Each order gets the
        // one before it as predecessor, so the number of links grows with the number of orders.
        database().run(
            u"DELETE FROM z9sche;DELETE FROM z9scsc;"
            "INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Status,Target) SELECT CONCAT('O',seq),"
            "CONCAT('M1',20240101000000+seq),seq,'P1',1,100 FROM seq_1_to_%1;"
            "INSERT INTO z9scsc SELECT CONCAT('O',seq+1),CONCAT('O',seq),1 FROM seq_1_to_%1"_s.arg(orders));
        sche::GridRows list;
        // Read after the rows are written, so just the questions of the load itself are counted.
        const int before = questions();
        ScheSet::Load({.withPredecessors = true}, sche::ColPlanned, list);
        EXPECT_EQ(list.rows.size(), orders);
        return questions() - before;
    };
    // This result is dropped: whatever is asked just once, on the first load, must not count in
    // the comparison below.
    load(2);
    // 3 and 300 orders must need equally many questions; a query for each row would make the
    // second number far larger.
    EXPECT_EQ(load(3), load(300));
}

// Without the calendar, all machines would seem to work day and night.
TEST_F(OrderListTest, ShowsNoEndsThatCouldNotBeReckoned) {
    add(u"O1"_s, u"M120240101000000"_s, u"A-10"_s, Scst::Scheduled);
    // Takes the calendar table away, so the load must say false and show one message. It is
    // renamed back before the second load, which has to succeed again.
    database().run(u"RENAME TABLE z9tstf TO away"_s);
    ShownMessages messages;
    sche::GridRows list;
    EXPECT_FALSE(ScheSet::Load({}, sche::ColPlanned, list));
    EXPECT_EQ(messages.texts.size(), 1);
    database().run(u"RENAME TABLE away TO z9tstf"_s);
    EXPECT_TRUE(ScheSet::Load({}, sche::ColPlanned, list));
}

// --- Routes

TEST_F(OrderListTest, StoresRoutesWithTheirSteps) {
    QList<rout::Row> rows{{.Desc = u"b"_s}, {.Desc = u"a"_s, .Id_Prod = u"P1"_s}};
    // The first argument lists routes to delete, here none. The rows come back with their new Ids,
    // which the steps need as Id2.
    EXPECT_TRUE(rout::Update({}, rows));
    EXPECT_EQ(rout::LoadRoutes().first().Desc, u"a"_s);
    const QString route = rows[0].Id;
    Rous second = Rous::from(Rost{.Id2 = route,
                                  .Step = 2,
                                  .Desc = u"Paint"_s,
                                  .Id_Line = u"L1"_s,
                                  .Workload = 100,
                                  .Mandat = 1,
                                  .SetupTime = 60,
                                  .CycleT = 2.5,
                                  .CycleQ = 1});
    Rous first{.Id2 = route, .Step = 1, .Id_Mach = u"M1"_s};
    // Step 2 is stored before step 1, so the order found below comes from the step numbers and not
    // from the insertion.
    EXPECT_TRUE(second.Update() && first.Update());
    first.Desc = u"Press"_s;
    // The first Update gave the step its identity, so this one changes the row; the list still has
    // two steps.
    EXPECT_TRUE(first.Update());
    const QList<Rous> steps = Rous::LoadRouteSteps(route);
    ASSERT_EQ(steps.size(), 2);
    EXPECT_EQ(steps[0].Desc, u"Press"_s);
    EXPECT_EQ(steps[1].Id_Line, u"L1"_s);
    EXPECT_EQ(steps[1].checkText(), u"2\t\tPaint\t100\t1\t60\t2.5\t1\t0"_s);

    // Just rows marked with hasChanged are written again: this new text is not stored, while "c"
    // is.
    rows[0].Desc = u"not marked"_s;
    rows[1].Desc = u"c"_s;
    rows[1].hasChanged = true;
    EXPECT_TRUE(rout::Update({}, rows));
    EXPECT_EQ(database().run(u"SELECT `Desc` FROM z9rout ORDER BY 1"_s), u"b\nc\n"_s);
    rows.removeFirst();
    // Deleting a route takes its steps along, hence the 0 below. The empty Id among those to
    // delete does no harm.
    EXPECT_TRUE(rout::Update({route, u""_s}, rows));
    EXPECT_EQ(database().run(u"SELECT (SELECT COUNT(*) FROM z9rout),(SELECT COUNT(*) FROM z9rous)"_s),
              u"1\t0\n"_s);

    ShownMessages messages;
    Rost refused{.Id2 = u"a|b"_s};
    EXPECT_FALSE(refused.Update());
    EXPECT_EQ(messages.texts.size(), 1);
}

// --- Estimates

TEST_F(OrderListTest, EstimatesTheDuration) {
    using modScheOperations::Work;
    // What is left decides: (100 - 40) / 2 * 10 = 300, plus 60 and 30 for setup and teardown,
    // gives 390. With more done than the target just the setup remains, unless recount starts from
    // zero: 100 / 2 * 10 + 60 = 560. Results beyond the int range stop at its maximum, and 2.5
    // becomes 2.
    const std::pair<Work, int> cases[] = {
        {{.done = 40,
          .target = 100,
          .setupTime = 60,
          .teardownTime = 30,
          .cycleTime = 10,
          .cycleQuantity = 2},
         390},
        {{.done = 120, .target = 100, .setupTime = 60, .cycleTime = 10, .cycleQuantity = 2}, 60},
        {{.done = 120, .target = 100, .setupTime = 60, .cycleTime = 10, .cycleQuantity = 2, .recount = true},
         560},
        {{.target = 0, .setupTime = 60, .teardownTime = 30}, 90},
        {{.machine = u"M10"_s, .product = u"P1"_s, .target = 100}, 500}, // as the machine works
        {{.target = 3e9, .cycleTime = 1, .cycleQuantity = 1}, 2147483647},
        {{.target = 5, .cycleTime = 1, .cycleQuantity = 2}, 2}, // halves to the even neighbour
        {{.machine = u"M1"_s, .target = 100, .cycleTime = 1, .cycleQuantity = 1, .useOEE = true}, 200},
    };
    database().run(u"INSERT INTO z9oees (Id,OEE0TT,OEE0A) VALUES ('M1',1,0)"_s);
    database().run(u"INSERT INTO z9peri (Id,Min) VALUES ('DAY',1440),('HOUR',60)"_s);
    // The factors 1, 1 and 0.5 give an OEE of 0.5, so the 100 s of the last case become 200.
    database().run(u"UPDATE z9oees SET OEE1TT=100,OEE1A=1,OEE1P=1,OEE1Q=0.5"_s);
    for (const auto &[work, seconds] : cases)
        EXPECT_EQ(EstimateDurationSeconds(work), seconds) << work.target << ' ' << work.done;
}

TEST_F(OrderListTest, CountsOnlyProductiveTime) {
    using modScheOperations::GetProductiveEndTime;
    // M1 runs from 08:00 to 10:00, is out until 12:00 and runs again until 18:00. M10 has a run on
    // the day before the start asked for and a cleaning two days after it.
    database().run(u"INSERT INTO z9tius (Id,TUType,TUClass) VALUES ('RUN',0,0),('CLN',1,6),('OUT',4,0);"
                   "INSERT INTO z9tstf (Id,MachDate,Id_TU,EndTime,Secs) VALUES "
                   "('1','M120240105080000','RUN','20240105100000',7200),"
                   "('2','M120240105100000','OUT','20240105120000',7200),"
                   "('3','M120240105120000','RUN','20240105180000',21600),"
                   "('4','M1020240104080000','RUN','20240104180000',36000),"
                   "('5','M1020240107080000','CLN','20240107090000',3600)"_s);
    const auto end = [](const QString &machine, const QString &start, int hours) {
        return GetProductiveEndTime(machine, start, hours * 3600);
    };
    // Two hours fit before the break and the third follows it, from 12:00 to 13:00.
    EXPECT_EQ(end(u"M1"_s, u"20240105080000"_s, 3), u"20240105130000"_s);
    EXPECT_EQ(end(u"M1"_s, u"20240105093000"_s, 1), u"20240105123000"_s);
    // The plan holds 2 + 6 = 8 productive hours up to 18:00. The other 4 are added as plain clock
    // time, which gives 22:00.
    EXPECT_EQ(end(u"M1"_s, u"20240105080000"_s, 12), u"20240105220000"_s) << "the plan ends before";
    EXPECT_EQ(end(u"M10"_s, u"20240105080000"_s, 3), u"20240105110000"_s)
        << "an hour of cleaning is no plan for production";
}

} // namespace
