/*
 * Feeds orders to the Gantt driver, made by hand or read from the test database, and checks what
 * it leaves in the chart: rows, bars, loads, free days and selection. The last two tests check the
 * text that the driver writes for the automatic planning. A Row describes an order with dates and
 * turns itself into the sche::Row that the driver takes; refresh() of the fixture sends a list of
 * them through GanttRefresh. The clock stands still at 13 January 2027, 10:00 UTC, so lateness
 * doesn't depend on the day of the run. A test that expects messages has to clear them before it
 * ends, because the destructor fails on what is left.
 */
#include "scheduling/Gantt.h"
#include "data/order/ScheSet.h"
#include "data/people/Pers.h"
#include "platform/clock.h"
#include "tests/app/ProgramTest.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;
using ui::GanttChart;

namespace {

// The month is fixed and the time is UTC, so the zone of the computer doesn't matter: at(13, 6) is
// 13 January 2027, 06:00.
QDateTime at(int day, int hour) {
    return {QDate(2027, 1, day), QTime(hour, 0), Qt::UTC};
}

// Without further values this is an order from 06:00 to 18:00 on the 13th, under way at the frozen
// 10:00 and due a week later. Tests set the fields by name, and C++ wants those names in the order
// of declaration, so moving a field here can stop the tests from compiling.
struct Row {
    QString line = u"A"_s;
    QString machine = u"M1"_s;
    QString id = u"1"_s;
    QDateTime planned = at(13, 6);
    QDateTime estimated = at(13, 18);
    QDateTime due = at(20, 0);
    QString predecessors;
    QString linkTypes;
    int status = 1;
    QDateTime ended = {};
    QString number = {};
    QString product = {};
    double target = 2;

    operator sche::Row() const {
        // An invalid date becomes an empty string. That is how ".estimated = {}" reaches the
        // driver as an order without an estimated end.
        const auto stamp = [](const QDateTime &when) {
            return when.isValid() ? VarnekUtiCommon::DateToStamp(when) : QString();
        };
        sche::Row row;
        row.texts = {
            .lineDescription = u"Area "_s + line, .predecessors = predecessors, .linkTypes = linkTypes};
        row.order.Id = id;
        row.order.Id_Line = line;
        // Machine and planned start share one field, the machine in front: "M1" and the stamp of
        // the start. The SQL rows further down write MachDate in the same way.
        row.order.MachDate = machine + stamp(planned);
        row.order.OrderId = number.isEmpty() ? u"Order "_s + id : number;
        row.order.Id_Prod = product;
        row.order.EstiDateTime = stamp(estimated);
        row.order.DueDate = stamp(due);
        row.order.Ended = stamp(ended);
        // Twelve hours in seconds, as long as the default span from 06:00 to 18:00.
        row.order.Esti = 12 * 3600;
        row.order.Comment = u"Comment "_s + id;
        row.order.Qt = 1;
        row.order.Target = target;
        row.order.Status = quint8(status);
        return row;
    }
};

class GanttTest : public ProgramTest {
protected:
    GanttTest() {
        // The clock is global, so the destructor has to release it again; otherwise the frozen
        // time would reach tests of other fixtures in the same program.
        clockwork::freezeAt(at(13, 10));
        Gantt::GanttColumnsInitialize(&chart, true, ui::DayUnit);
    }
    ~GanttTest() override {
        clockwork::unfreeze();
        EXPECT_EQ(messages.texts, QStringList());
    }

    // Takes a copy of the view and puts in the form, chart and box of the fixture, so callers name
    // just the options they test. The columns are set up anew before the orders are drawn because
    // readOnly may differ from the call before. The iterators turn the rows into sche::Row one by
    // one. The result holds one issue per order, in the order of the rows, and an empty text where
    // nothing is wrong.
    QStringList refresh(const QList<Row> &rows, Gantt::View view = {}) {
        QStringList issues;
        view.form = &form;
        view.chart = &chart;
        view.results = &results;
        Gantt::GanttColumnsInitialize(&chart, !view.readOnly, ui::DayUnit);
        driver.GanttRefresh(view, {rows.begin(), rows.end()}, issues);
        return issues;
    }
    // Orders and areas are found by the same lookup, so an order in a test must not have the id of
    // an area.
    QString parentOf(const QString &data) const {
        return chart.rowData(chart.parentRow(chart.findRow(data)));
    }

    ShownMessages messages;
    // The chart and the box are handed the form when they are made, so it has to be declared
    // before them. Members go in reverse order, and the form therefore outlives both.
    ui::Form form{u"frmTest"_s};
    GanttChart chart{&form};
    ui::ComboBox results{&form};
    Gantt driver;
};

} // namespace

TEST_F(GanttTest, TheProductsStayBesideTheLoadAlsoWhenTheWindowOpensAgain) {
    GanttChart ownChart(&form);
    ui::ComboBox products(&form);
    ownChart.resize(600, 400);
    // The second pass works on a chart and a box that are already in place, as when a window is
    // opened again.
    for (int opening = 0; opening < 2; ++opening)
        driver.Initialize(&form, &ownChart, &products, true, ui::DayUnit);
    const QRect place = products.geometry();
    EXPECT_GT(place.width(), 10);
    // The size is still the same, so the place worked out on this signal has to equal the one that
    // Initialize left. A box that moved a little with each call would be noticed here.
    emit form.resized();
    EXPECT_EQ(products.geometry(), place);
}

TEST_F(GanttTest, DrawsOrdersBelowTheirAreas) {
    const QStringList issues =
        refresh({{.id = u"1"_s},
                 {.id = u"2"_s,
                  .planned = at(14, 0),
                  .estimated = {},
                  .predecessors = u"1,9"_s,
                  .linkTypes = u"3,1"_s},
                 {.line = u"B"_s, .id = u"3"_s, .due = at(13, 12), .status = 3},
                 {.line = u"B"_s, .id = u"4"_s, .estimated = at(13, 9), .due = at(13, 9), .status = 2},
                 {.line = u"B"_s, .id = u"5"_s, .due = at(13, 9), .status = 5, .ended = at(13, 8)},
                 {.line = u"B"_s, .id = u"6"_s, .due = at(13, 9), .status = 5, .ended = at(13, 10)}});
    // Two areas and six orders.
    EXPECT_EQ(chart.rowCount(), 8);
    EXPECT_EQ(parentOf(u"2"_s), u"A"_s);
    const int order = chart.findRow(u"1"_s);
    EXPECT_EQ(chart.cell(order, Gantt::ColName), u"Comment 1"_s);
    EXPECT_EQ(chart.cell(order, Gantt::ColOrderId), u"Order 1"_s);
    EXPECT_EQ(chart.cell(order, Gantt::ColFinish), at(13, 18));
    EXPECT_EQ(chart.cell(order, Gantt::ColDueDate), at(20, 0));
    EXPECT_EQ(chart.cell(order, Gantt::ColWork), 0.5);
    // Progress counts pieces, 1 of 2. By the clock it would be a third, four of twelve hours.
    EXPECT_EQ(chart.barValue(order, GanttChart::BarProgress), 0.5);
    EXPECT_EQ(chart.cell(chart.findRow(u"2"_s), Gantt::ColFinish), at(14, 0))
        << "no bar ends before its start";
    // Order 9 isn't in the list, so it is left out of the predecessors "1,9". The other one
    // appears with its number, not with its id.
    EXPECT_EQ(chart.cell(chart.findRow(u"2"_s), Gantt::ColPred), u"Order 1"_s);
    EXPECT_EQ(chart.cell(chart.findRow(u"4"_s), Gantt::ColFinish), at(13, 10)) << "it still works";
    EXPECT_EQ(chart.cell(chart.findRow(u"5"_s), Gantt::ColFinish), at(13, 8)) << "it has ended";
    // The bar of an area reaches to the latest end below it: order 2 ends on the 14th at 00:00,
    // order 1 already on the 13th at 18:00.
    EXPECT_EQ(chart.cell(chart.findRow(u"A"_s), Gantt::ColFinish), at(14, 0));
    EXPECT_FALSE(chart.isExpanded(chart.findRow(u"A"_s)));
    EXPECT_TRUE(chart.barValue(chart.findRow(u"3"_s), GanttChart::BarIsPaused).toBool());
    // Order 3 will end at 18:00 but is due at 12:00. Order 4 was due at 09:00 and still runs at
    // 10:00, so it is late already. Orders 5 and 6 were due at 09:00 as well; the first ended at
    // 08:00 and is in time, the other at 10:00 and is late.
    EXPECT_THAT(issues, ElementsAre(QString(), QString(), u"Will end after its due date"_s, u"Late"_s,
                                    QString(), u"Late"_s));
    EXPECT_TRUE(form.enabled());
    EXPECT_FALSE(driver.Loading());

    Gantt::View view{.readOnly = true};
    refresh({{.id = u"1"_s}}, view);
    EXPECT_EQ(chart.rowCount(), 2) << "the former orders are gone";
    // refresh() passes the opposite of readOnly to GanttColumnsInitialize, which is what locks the
    // cell.
    EXPECT_FALSE(chart.editCell(chart.findRow(u"1"_s), Gantt::ColName));
    EXPECT_TRUE(chart.isExpanded(chart.findRow(u"A"_s))) << "a single area would only hide its orders";
}

TEST_F(GanttTest, DrawsWhatTheListOfOrdersHandsOut) {
    program().person.Id = u"P"_s;
    // Here the rows come from ScheSet::Load, so the test also covers that the list fills the
    // fields the chart needs. Order 2 has a MachDate without a machine in front and still has to
    // appear, with its link from z9scsc.
    database().run(
        u"INSERT INTO z9mach (Id) VALUES ('M1');INSERT INTO z9prod (Id) VALUES ('P1');"
        "INSERT INTO z9pema (Id_Pers,Id_Mach) VALUES ('P','M1');"
        "INSERT INTO z9sche "
        u"(Id,OrderId,MachDate,Status,QT,Target,Esti,EstiDateTime,DueDate,Comment,Id_Prod) VALUES "
        "('1','47-10','M120270113000000',2,30,120,43200,'20270113120000','20270115000000','Urgent','P1');"
        "INSERT INTO z9sche (Id,OrderId,MachDate,Status,Id_Prod) VALUES "
        "('2','47-20','20270114060000',1,'P1');"
        "INSERT INTO z9scsc (Id_Sche,Id_Pred,Type) VALUES ('2','1',1)"_s);
    sche::GridRows list;
    ScheSet::Load({}, sche::ColPlanned, list);
    QStringList issues;
    driver.GanttRefresh({.form = &form, .chart = &chart, .results = &results}, list.rows, issues);
    const int order = chart.findRow(u"1"_s);
    EXPECT_EQ(chart.cell(order, Gantt::ColStart), at(13, 0));
    EXPECT_EQ(chart.cell(order, Gantt::ColFinish), at(13, 12));
    EXPECT_EQ(chart.cell(order, Gantt::ColDueDate), at(15, 0));
    EXPECT_EQ(chart.cell(order, Gantt::ColWork), 0.5);
    // 30 of 120 pieces.
    EXPECT_EQ(chart.barValue(order, GanttChart::BarProgress), 0.25);
    EXPECT_EQ(chart.cell(chart.findRow(u"2"_s), Gantt::ColPred), u"47-10"_s);
}

TEST_F(GanttTest, ShowsTheAreasBelowTheChosenOne) {
    Pers person;
    person.Id = u"P"_s;
    SetCurrentPerson(person);
    // z9lili pairs an area with one below it. B leads to C, C to D and D back to B, so a walk down
    // from TOP that didn't remember where it had been would not end.
    database().run(
        u"INSERT INTO z9line (Id,`Desc`) VALUES ('TOP','All'),('A','First'),('B','Second'),('C','Third'),"
        "('D','Deep');"
        "INSERT INTO z9lili (Id_Line1,Id_Line2) VALUES ('TOP','A'),('TOP','B'),('B','C'),('C','D'),('D','B');"
        "INSERT INTO z9peli (Id_Pers,Id_Line) SELECT 'P',Id FROM z9line"_s);
    refresh({{.line = u"A"_s, .id = u"1"_s},
             {.line = u"C"_s, .id = u"2"_s},
             {.line = u"X"_s, .id = u"3"_s},
             {.line = u"D"_s, .id = u"4"_s}},
            {.line = u"TOP"_s, .lineDescription = u"All"_s});
    EXPECT_EQ(parentOf(u"A"_s), u"TOP"_s);
    EXPECT_EQ(parentOf(u"C"_s), u"B"_s);
    EXPECT_EQ(chart.cell(chart.findRow(u"C"_s), Gantt::ColName), u"Third"_s);
    EXPECT_EQ(parentOf(u"4"_s), u"D"_s) << "however deep";
    // findRow gives 0 for something that isn't in the chart.
    EXPECT_EQ(chart.findRow(u"3"_s), 0) << "its area is not shown";
    EXPECT_EQ(chart.cell(chart.findRow(u"TOP"_s), Gantt::ColStart), at(13, 6)) << "bars span those below";
    // With isFiltered the order of the unknown area X is kept, and its area is put directly below
    // the chosen one.
    refresh({{.line = u"A"_s, .id = u"1"_s}, {.line = u"X"_s, .id = u"3"_s}},
            {.line = u"TOP"_s, .lineDescription = u"All"_s, .isFiltered = true});
    EXPECT_EQ(parentOf(u"X"_s), u"TOP"_s);
}

TEST_F(GanttTest, CountsOneMaterialForAllOrders) {
    // Order 1 takes 7 of PB; order 2 takes 3 of PA and 5 of PB. The last row of z9tsio has another
    // IO, and its 100 of PA must not count as a need.
    database().run(
        u"INSERT INTO z9prod (Id,Desc_en) VALUES ('PA','Granulate'),('PB','Box');"
        "INSERT INTO z9tsio (Id,Id2,IO,Id_Prod,Target) VALUES ('a','1',1,'PB',7),('b','2',1,'PA',3),"
        "('c','2',1,'PB',5),('d','2',2,'PA',100);"
        "INSERT INTO z9tsst (Id,Id_Prod,QT,Alive) VALUES ('s','PA',30,1),('t','PA',12,1)"_s);
    refresh({{.id = u"1"_s}, {.id = u"2"_s}}, {.showsLoad = true});
    EXPECT_EQ(results.list(0), u"PA-Granulate"_s);
    EXPECT_EQ(results.list(1), u"PB-Box"_s);
    // The bars count the first material of the box, PA. Order 1 takes none of it, so its load is 0
    // and not the 7 of PB.
    EXPECT_EQ(chart.barValue(chart.findRow(u"1"_s), GanttChart::BarLoad), 0.0);
    EXPECT_EQ(chart.barValue(chart.findRow(u"2"_s), GanttChart::BarLoad), 3.0);
    // Both stocks of PA together, 30 + 12.
    EXPECT_EQ(chart.criticalLoad(), 42);
    QStringList products;
    // Asks for PB although the bars show PA. The list names what order 1 itself takes, so PA is
    // missing from it.
    EXPECT_EQ(driver.WorkingOrderQuantityTargetInput(u"1"_s, u"PB"_s, products), 7);
    EXPECT_THAT(products, ElementsAre(u"PB-Box"_s));
}

// The first step is made on two machines, and only one has got materials of its own. A later one works on the
// same pieces.
TEST_F(GanttTest, OrdersWithoutMaterialsNeedWhatTheirProductTakes) {
    database().run(
        u"INSERT INTO z9prod (Id) VALUES ('P1'),('PA');"
        "INSERT INTO z9prpr (Id_Prod1,IO,Id_Prod2,Qt) VALUES ('P1',1,'PA',0.5),('P1',2,'PB',1);"
        "INSERT INTO z9tsio (Id,Id2,IO,Id_Prod,Target) VALUES ('a','1',1,'PA',7),('b','5',2,'PB',2);"
        "INSERT INTO z9rost (Id,Id2,Step) VALUES ('1','1',10),('2','1',10),('3','1',20),('4','2',10),"
        "('5','3',20);"
        "INSERT INTO z9sche (Id,OrderId) VALUES ('1','WO-10'),('2','WO-10'),('3','WO-20')"_s);
    QList<Row> rows;
    // The size is read before the row is appended, so the ids run from 1 to 5 and fit the rows of
    // z9rost and z9tsio above.
    for (const char *number : {"WO-10", "WO-10", "WO-20", "IMPORTED-20", "OWN"})
        rows << Row{.id = QString::number(rows.size() + 1),
                    .number = QString::fromLatin1(number),
                    .product = u"P1"_s,
                    .target = 100};
    refresh(rows, {.showsLoad = true});
    QList<double> needs;
    for (const Row &row : std::as_const(rows))
        needs << chart.barValue(chart.findRow(row.id), GanttChart::BarLoad).toDouble();
    // Order 1 has its own 7. Order 2 has none and needs 100 * 0.5 = 50 by its product. Order 3 is
    // step 20 of the route of order 1, so it takes nothing new. Order 4 looks like a step 20 too,
    // but no route contains it, so it needs 50. Order 5 has a row of its own, if only with IO 2,
    // so its product isn't asked.
    EXPECT_EQ(needs, QList<double>({7, 50, 0, 50, 0}));
    // ShowNeedOf works out a single bar without another refresh. 0.0004 * 0.5 gives 0.0002, which
    // rounding to few decimals would turn into 0.
    rows[3].target = 0.0004;
    driver.ShowNeedOf(&chart, chart.findRow(u"4"_s), sche::Row(rows[3]).order, u"PA"_s);
    EXPECT_EQ(chart.barValue(chart.findRow(u"4"_s), GanttChart::BarLoad), 0.0002);
}

TEST_F(GanttTest, EndsAtTheNextOrderWhenSomebodyCancels) {
    QObject::connect(&results, &ui::ComboBox::clicked, [] { ADD_FAILURE() << "nobody has chosen"; });
    // The timer can fire only while events are handled, which has to happen inside refresh()
    // below. It finds the chart half built, so selecting an order must work at that moment too.
    QTimer::singleShot(0, &form, [this] {
        EXPECT_TRUE(driver.Loading());
        EXPECT_FALSE(form.enabled());
        driver.SelectItemById_Sche(&chart, u"1"_s, true, false);
        driver.LoadAbort = true;
    });
    refresh({{.id = u"1"_s}, {.id = u"2"_s}}, {.showsLoad = true});
    // Cancelling leaves an empty chart rather than part of the plan. LoadAbort is down again, or
    // the next refresh would be cancelled as well.
    EXPECT_EQ(chart.rowCount(), 0);
    EXPECT_TRUE(form.enabled());
    EXPECT_FALSE(driver.LoadAbort);
    EXPECT_FALSE(chart.isUpdating());
}

TEST_F(GanttTest, LeavesTheWindowUsableAfterAnError) {
    QStringList issues;
    Gantt::View view{.form = &form, .chart = &chart, .results = &results, .line = u"A"_s};
    // The chosen area makes the driver read z9lili, so the refresh fails in the middle of its
    // work.
    database().run(u"RENAME TABLE z9lili TO z9away"_s);
    driver.GanttRefresh(view, {Row{}}, issues);
    EXPECT_EQ(messages.texts.size(), 1);
    messages.texts.clear();
    // The quiet run has no check of its own here: a message from it would stay in the list and
    // fail the test in the destructor.
    view.quiet = true;
    driver.GanttRefresh(view, {Row{}}, issues);
    database().run(u"RENAME TABLE z9away TO z9lili"_s);
    EXPECT_TRUE(form.enabled());
    EXPECT_FALSE(driver.Loading());
    EXPECT_FALSE(chart.isUpdating());
}

TEST_F(GanttTest, SelectsByOrderWithoutAnEcho) {
    refresh({{.id = u"1"_s}, {.line = u"B"_s, .id = u"2"_s, .planned = at(30, 6), .estimated = at(30, 18)}});
    bool guarded = false;
    // The flag is read while the signal is being handled, since it is down again afterwards.
    // Listeners can tell by it that the driver has changed the selection.
    QObject::connect(&chart, &GanttChart::selectionChanged, [&] { guarded = driver.BolPreventLoops; });
    driver.SelectItemById_Sche(&chart, u"2"_s, true, true);
    EXPECT_TRUE(guarded);
    EXPECT_EQ(chart.firstSelected(), chart.findRow(u"2"_s));
    EXPECT_FALSE(chart.barBox(chart.firstSelected()).isEmpty()) << "its area is open now";
    // The order starts on the 30th, so the chart must have scrolled to it.
    EXPECT_GT(chart.firstVisible(), at(20, 0));
    // An unknown id must not leave the flag up, or later choices of the user would be taken for
    // those of the driver.
    driver.SelectItemById_Sche(&chart, u"unknown"_s, true, true);
    EXPECT_FALSE(driver.BolPreventLoops);
    driver.UnselectItems(&chart);
    EXPECT_EQ(chart.selectedCount(), 0);
}

TEST_F(GanttTest, ReadsThePlantsCalendarWhenItHasChanged) {
    program().person.Id = u"P"_s;
    driver.CalendarUpdate(&chart);
    EXPECT_EQ(chart.freeDates(), QSet<QDate>()) << "no plan, no free day";
    // This change is written unheard, and the update after it still shows no free day. The
    // calendar is read anew after the ordinary run() that follows.
    database().changeUnheard(u"INSERT INTO z9mach (Id) VALUES ('M1');INSERT INTO z9pema VALUES ('P','M1');"
                             "INSERT INTO z9tius (Id,TUClass) VALUES ('FES',15);"
                             "INSERT INTO z9tstf (Id,MachDate,Id_TU,EndTime) VALUES "
                             "('1','M120270120000000','FES','20270121000000')"_s);
    driver.CalendarUpdate(&chart);
    EXPECT_EQ(chart.freeDates(), QSet<QDate>());
    // 86400 seconds fill the 20th completely, from 00:00 to the EndTime at 00:00 on the 21st.
    database().run(u"UPDATE z9tstf SET Secs=86400"_s);
    driver.CalendarUpdate(&chart);
    EXPECT_EQ(chart.freeDates(), QSet<QDate>{QDate(2027, 1, 20)});
    database().run(u"DELETE FROM z9tstf"_s);
    driver.followCalendar(&chart);
    EXPECT_EQ(chart.freeDates(), QSet<QDate>());
}

TEST_F(GanttTest, NamesTheMachinesForTheAutomaticPlanning) {
    // The ids in z9mtp2 begin with the machine and contain the product. M1 has two for P1 but may
    // be named just once, M2 is ruled out by its ProcessType, and P10 must not be taken for P1.
    database().run(u"INSERT INTO z9mach (Id,ProcessType) VALUES ('M1',0),('M2',1),('M3',0);"
                   "INSERT INTO z9mtp2 (Id) VALUES ('M1-0-P1-20240101000000'),('M1-PRO-P1-20240101000000'),"
                   "('M2-0-P1-20240101000000'),('M3-0-P1-20240101000000'),('M3-0-P10-20240101000000');"
                   "INSERT INTO z9rost (Id,Id2,Step,Id_Line) VALUES ('1','order',20,'A');"
                   "INSERT INTO z9lima (Id_Line,Id_Mach) VALUES ('A','M3')"_s);
    const auto processes = [](const QString &product, const QString &orderAndStep, bool keep = false) {
        return Gantt::WorkingOrderPossibleProcesses(u"order"_s, product, orderAndStep, keep, u"M1"_s);
    };
    EXPECT_EQ(processes(u"P1"_s, u"4711"_s),
              u"{'Routes':[{'Route':[{'Step':'','Process':'M1'},{'Step':'','Process':'M3'}]}]}"_s);
    // The step is what follows the last dash, here 20. The route gives it to area A, where M3 is
    // the one machine, so M1 drops out. "4711" has no dash and hence no step.
    EXPECT_EQ(processes(u"P1"_s, u"47-11-20"_s), u"{'Routes':[{'Route':[{'Step':'20','Process':'M3'}]}]}"_s);
    EXPECT_EQ(processes(u"P1"_s, u"4711"_s, true), u"{'Routes':[{'Route':[{'Step':'','Process':'M1'}]}]}"_s);
    // To keep the machine means M1 or none. Step 20 belongs to area A without M1, so the route
    // stays empty.
    EXPECT_EQ(processes(u"P1"_s, u"47-20"_s, true), u"{'Routes':[{'Route':[]}]}"_s);
    EXPECT_EQ(processes(u"P2"_s, u"4711"_s), QString());
    database().run(u"INSERT INTO z9rost (Id,Id2,Step,Id_Mach) VALUES ('2','order',30,'M9')"_s);
    const auto ofStep = [](const QString &machine) {
        return Gantt::PossibleMachines(u"order"_s, u"P1"_s, u"47-30"_s, false, machine, u"A"_s);
    };
    EXPECT_THAT(ofStep(u"M9"_s), ElementsAre(u"M9"_s)) << "without a standard it has the times of the route";
    EXPECT_THAT(ofStep(u"M1"_s), ElementsAre(u"M3"_s));
    const auto near = [](const QString &line) {
        return Gantt::PossibleMachines(u"order"_s, u"P1"_s, u"4711"_s, false, u"M1"_s, line);
    };
    EXPECT_THAT(near(u"A"_s), ElementsAre(u"M3"_s)) << "without a step it stays in its area";
    EXPECT_THAT(near(u"B"_s), ElementsAre(u"M1"_s, u"M3"_s)) << "where nobody makes it";
}

TEST_F(GanttTest, TellsWhenMachinesAreNotAvailable) {
    database().run(
        u"INSERT INTO z9tius (Id,TUType) VALUES ('PRO',0);"
        "INSERT INTO z9tstf (Id,MachDate,Id_TU,EndTime) VALUES "
        "('1','M120270113100000','PRO','20270114000000'),('2','M120270115000000','PRO','20280101000000')"_s);
    EXPECT_EQ(
        Gantt::CreateCalendarJson({u"M1"_s}),
        u"{'Calendar':[{'Process':'M1','Periods':[{'OrderId':'','Start':'14/01/2027','Finish':'15/01/2027'}]}]}"_s);
    // A planned order takes up its machine as well. It is listed with its number and with hours,
    // while the gap above has whole days.
    database().run(u"INSERT INTO z9sche (Id,OrderId,MachDate,Status,EstiDateTime) VALUES "
                   "('1','47:11','M120270113120000',1,'20270113200000')"_s);
    EXPECT_TRUE(Gantt::CreateCalendarJson({u"M1"_s}).contains(
        u"{'OrderId':'47:11','Start':'13/01/2027 12:00:00','Finish':'13/01/2027 20:00:00'}"_s));
    // M2 has no plan at all and still gets its entry.
    EXPECT_TRUE(Gantt::CreateCalendarJson({u"M1"_s, u"M2"_s}).contains(u"'M2','Periods':["_s));
    EXPECT_EQ(Gantt::CreateCalendarJson({}), QString());
}
