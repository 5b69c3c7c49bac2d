// Routes of products, their steps, and the steps that an order takes over.
#include "app/screens.h"
#include "config/frmConfRouteSteps.h"
#include "config/frmConfRoutes.h"
#include "scheduling/frmScheduleEdit.h"
#include "tests/config/ConfigurationTest.h"

using namespace Qt::StringLiterals;

namespace {

// The helpers work the windows by the names of their controls, and steps() reads the tables
// instead of the grid, so a test sees what was stored and not just what is shown.
class RoutesTest : public ConfigurationTest {
protected:
    // With z9rout, z9rous and z9rost empty, the tests can compare plain row counts: two routes
    // entered make COUNT(*) exactly 2.
    RoutesTest() { // the routes of the example plant are not theirs
        for (const QString &table : {u"rout"_s, u"rous"_s, u"rost"_s})
            rows(u"DELETE FROM z9"_s + table);
    }
    static QString firstProduct() { return rows(u"SELECT MIN(Id) FROM z9prod WHERE ProdType=0"_s); }
    // The product is written into its field and also handed to entryTaken under ProductOfRoute;
    // both come before cmdInsert, which works with what was entered.
    static void enter(const QString &description, const QString &product) {
        auto &routes = the<frmConfRoutes>();
        write(routes, u"txtDescription"_s, description);
        write(routes, u"txtId_Prod"_s, product);
        routes.entryTaken(ProductOfRoute, product);
        press(routes, u"cmdInsert"_s);
    }
    static void enterStep(int step, double workload) {
        auto &steps = the<frmConfRouteSteps>();
        write(steps, u"txtStep"_s, QString::number(step));
        write(steps, u"txtWorkload"_s, QString::number(workload));
        hand::control<ui::ComboBox>(steps, u"cmbMach"_s).setListIndex(1);
        press(steps, u"cmdInsert"_s);
    }
    // Id2 is the owner of a step: the route in z9rous, the order in z9rost. Step 1 with 100 and
    // step 3 with 100 give "1:100 3:100", whatever order they were entered in.
    static QString steps(const QString &table, const QString &owner) {
        return rows(u"SELECT GROUP_CONCAT(Step,':',Workload ORDER BY Step,Id SEPARATOR ' ') FROM z9%1 "
                    "WHERE Id2='%2'"_s.arg(table, owner));
    }
};

} // namespace

TEST_F(RoutesTest, ANewRouteIsStoredBeforeItsSteps) {
    auto &routes = the<frmConfRoutes>();
    routes.ShowIt();
    enter(u"Cutting"_s, u"NOSUCH"_s);
    EXPECT_TRUE(lastTold().contains(VarnekLan::GetMessageText(u"NotToChoose"_s, u"NOSUCH"_s)));
    // The stored id and the typed one differ in case, but ß is the same in both. Full Unicode
    // upper-casing would make 0GROSS of 0groß and so miss this row.
    database().run(u"INSERT INTO z9prod (Id) VALUES ('0GROß')"_s); // before all others
    enter(u"Cutting"_s, u"0groß"_s);
    enter(u"Bending"_s, firstProduct());
    // Cutting was entered first and still stands second, so row 1 below is Cutting and row 0
    // Bending.
    EXPECT_EQ(column(routes, u"grdRoutes"_s, 1), u"Bending Cutting"_s);

    chooseRow(routes, u"grdRoutes"_s, 1);
    // Steps point to their route by its Id, so opening them has to store the routes first: both
    // rows are there before cmdAccept was pressed in either window.
    press(routes, u"cmdRoute"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9rout"_s), u"2"_s);
    auto &steps = the<frmConfRouteSteps>();
    ASSERT_TRUE(steps.visible());
    enterStep(3, 100);
    enterStep(1, 60);
    // No keeps step 1 at 60, and the list still has one row for it. That 60 is what cmdAccept asks
    // about next; No there leaves the window open for correction.
    answers = {VarnekLan::No}; // to replace the step
    enterStep(1, 40);
    EXPECT_EQ(column(steps, u"grdSteps"_s, 2), u"1 3"_s);
    answers = {VarnekLan::No}; // 60 % are not all
    press(steps, u"cmdAccept"_s);
    EXPECT_TRUE(steps.visible());
    // Yes replaces the 60 by 100. Now steps 1 and 3 have 100 each, and accepting stores them under
    // the route Cutting.
    answers = {VarnekLan::Yes};
    enterStep(1, 100);
    press(steps, u"cmdAccept"_s);
    const QString route = rows(u"SELECT Id FROM z9rout WHERE `Desc`='Cutting'"_s);
    EXPECT_EQ(this->steps(u"rous"_s, route), u"1:100 3:100"_s);
    EXPECT_TRUE(routes.visible());

    // The steps of a route have to go with it. Bending remains as the one route, and z9rous is
    // empty since only Cutting had steps.
    chooseRow(routes, u"grdRoutes"_s, 1);
    press(routes, u"cmdDelete"_s);
    press(routes, u"cmdAccept"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9rout"_s), u"1"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9rous"_s), u"0"_s);
}

TEST_F(RoutesTest, QuestionsNameThemAsTheListDoes) {
    // R1 has a description and R2 none, so questions must name R1 as Cutting and R2 by its
    // product.
    rows(u"INSERT INTO z9rout (Id,`Desc`,Id_Prod) VALUES ('R1','Cutting','%1'),('R2','','%1')"_s.arg(
        firstProduct()));
    // This step has no description either; its number 7 is the name expected in the question
    // further down.
    rows(u"INSERT INTO z9rous (Id,Id2,Step,`Desc`,Workload) VALUES ('s1','R1',7,'',100)"_s);
    auto &routes = the<frmConfRoutes>();
    routes.ShowIt();
    for (const char *id : {"R1", "R2"}) {
        chooseId(routes, u"grdRoutes"_s, QLatin1StringView(id));
        write(routes, u"txtDescription"_s, u"Mine"_s);
        press(routes, u"cmdModify"_s);
    }
    // Both rows now differ from what the window read, while it holds changes of its own to both:
    // each route needs a question.
    rows(u"UPDATE z9rout SET `Desc`='Theirs'"_s);
    told.clear();
    answers = {VarnekLan::Yes, VarnekLan::No, VarnekLan::No}; // it is to be saved, but not over theirs
    press(routes, u"cmdAccept"_s);
    // Both lists are sorted, so the test doesn't depend on which route is asked about first. R1 is
    // expected under Cutting, the name it had when read, not Mine or Theirs.
    told.sort();
    QStringList expected{VarnekLan::GetMessageText(u"7"_s)};
    for (const QString &name : {u"Cutting"_s, firstProduct()})
        expected << VarnekLan::GetMessageText(u"ChangedMeanwhile"_s, name);
    expected.sort();
    EXPECT_EQ(told, expected);

    screens().editRoute({.route = u"R1"_s});
    auto &steps = the<frmConfRouteSteps>();
    chooseRow(steps, u"grdSteps"_s, 0);
    write(steps, u"cmbMach"_s, u"1"_s);
    press(steps, u"cmdModify"_s);
    // The step vanishes between its change and cmdAccept. The first message is the question about
    // saving, the second, value(1), asks about the deleted step; value() gives an empty text if it
    // never came.
    rows(u"DELETE FROM z9rous"_s);
    told.clear();
    answers = {VarnekLan::Yes, VarnekLan::No};
    press(steps, u"cmdAccept"_s);
    EXPECT_EQ(told.value(1), VarnekLan::GetMessageText(u"DeletedMeanwhile"_s, u"7"_s));

    screens().editRoute({.route = u"R1"_s});
    enterStep(1, 100);
    // Here the route itself is gone when its new step is to be stored. The refusal names it by its
    // present description, Theirs, and no step may stay behind without a route.
    rows(u"DELETE FROM z9rout"_s);
    press(steps, u"cmdAccept"_s);
    EXPECT_TRUE(lastTold().contains(VarnekLan::GetMessageText(u"NamedIsDeleted"_s, u"Theirs"_s)));
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9rous"_s), u"0"_s);
}

TEST_F(RoutesTest, AnOrderGetsCopiesOfTheStepsOfItsRoute) {
    // Two steps share the number 2 on different machines with 50 each, which must come through as
    // two rows and not be merged.
    database().run(u"INSERT INTO z9rous (Id,Id2,Step,Id_Mach,Workload) VALUES ('s1','R',1,'M',100),"
                   "('s2','R',2,'M',50),('s3','R',2,'N',50)"_s);
    bool isStored = false;
    const Screens::RouteRequest request{.order = u"O"_s, .route = u"R"_s, .stored = [&] { isStored = true; }};
    screens().editRoute(request);
    auto &window = the<frmConfRouteSteps>();
    // Accepting without any change still has to write the copies and call stored, because the
    // order has no steps yet.
    press(window, u"cmdAccept"_s); // unchanged
    EXPECT_TRUE(isStored);
    EXPECT_EQ(steps(u"rost"_s, u"O"_s), u"1:100 2:50 2:50"_s);
    // Copies get Ids of their own; with s1 to s3 in z9rost, too, a step of the order could not be
    // told from that of the route.
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9rost WHERE Id IN ('s1','s2','s3')"_s), u"0"_s);
    EXPECT_EQ(steps(u"rous"_s, u"R"_s), u"1:100 2:50 2:50"_s);

    // Its own steps come next time, also when somebody has deleted the route.
    screens().editRoute({.order = u"O"_s, .route = u"GONE"_s, .isCustom = true});
    chooseRow(window, u"grdSteps"_s, 2);
    write(window, u"txtDescription"_s, u"Grind"_s);
    press(window, u"cmdModify"_s);
    told.clear();
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(told, QStringList(VarnekLan::GetMessageText(u"7"_s)));
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9rost WHERE `Desc`='Grind'"_s), u"1"_s)
        << lastTold().toStdString();

    // A step out of order keeps everything as it is.
    screens().editRoute({.order = u"O"_s, .isCustom = true});
    chooseRow(window, u"grdSteps"_s, 2);
    for (const char *wrong : {"1.5", "40000", ""}) {
        write(window, u"txtStep"_s, QString::fromLatin1(wrong));
        press(window, u"cmdModify"_s);
        EXPECT_NE(lastTold(), QString()) << wrong;
    }
    // Row 2 follows a row with step 2, so a 1 there breaks the ascending order: STEP_SMALLER names
    // 1 and 2. The table keeps all three steps, as nothing is written in part.
    write(window, u"txtStep"_s, u"1"_s);
    press(window, u"cmdModify"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(lastTold(), VarnekLan::GetMessageText(u"STEP_SMALLER"_s, u"1"_s, u"2"_s));
    EXPECT_EQ(steps(u"rost"_s, u"O"_s), u"1:100 2:50 2:50"_s);
    answers = {VarnekLan::Yes};
    press(window, u"cmdCancel"_s);

    // Without a route the order has none.
    screens().editRoute({.order = u"O"_s});
    // The request names neither a route nor own steps, so accepting the empty list removes the
    // three rows that the order had.
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9rost"_s), u"0"_s);
}

TEST_F(RoutesTest, TheOrderDialogHearsThatItsRouteIsItsOwn) {
    auto &order = the<frmScheduleEdit>();
    order.ShowIt({});
    press(order, u"cmdRoute"_s);
    auto &steps = the<frmConfRouteSteps>();
    ASSERT_TRUE(steps.visible());
    enterStep(1, 100);
    press(steps, u"cmdAccept"_s);
    // The place in cmbRoute that stands for steps of the order's own. The dialog must move there
    // by itself once the steps are accepted, and its cmdAccept must be enabled.
    constexpr int custom = 1;
    EXPECT_TRUE(order.visible());
    EXPECT_EQ(hand::control<ui::ComboBox>(order, u"cmbRoute"_s).listIndex(), custom);
    EXPECT_TRUE(hand::control<TarskButton>(order, u"cmdAccept"_s).enabled());
}
