// Two planners change one plan at random while an operator works on it, and connections break.
#include "core/system/OptionState.h"
#include "data/order/orderMove.h"
#include "data/order/orderStatus.h"
#include "platform/clock.h"
#include "scheduling/frmSchedule.h"
#include "scheduling/orderChanges.h"
#include "tests/scheduling/PlannerTest.h"
#include "tests/support/ui/Hand.h"

#include <QApplication>
#include <QTimer>
#include <random>

using namespace Qt::StringLiterals;
using ui::GanttChart;
using VarnekUtiCommon::DateToStamp;

namespace {

// The references are looked up in form, so form has to be declared before them, and the list and
// the chart must exist as soon as the form is constructed: load() runs after all members are
// initialised.
struct Planner {
    Planner() { form.load(); }
    void press(const QString &name) { emit hand::control<TarskButton>(form, name).clicked(); }

    frmSchedule form;
    const OrderList &list = *form.findChild<OrderList *>();
    GanttChart &chart = hand::control<GanttChart>(form, u"g2aGantt1"_s);
    QHash<QString, sche> read; // as the last search has found them
};

// Planners store their changes with cmdApply, while work() writes to the database at once, so the
// windows fall behind until cmdSearch. checkPlan() compares the database with stored and made and
// then renews stored, on which checkScreen() relies.
class TwoPlannersTest : public PlannerTest {
protected:
    TwoPlannersTest() {
        program().options->GenAutoMTP = 1;
        for (Planner &planner : planners) {
            planner.form.ShowIt({.line = u"L1"_s, .asChart = true});
            hand::control<ui::ComboBox>(planner.form, u"cmbStatus"_s).setListIndex(0);
        }
        // Counts changes down, and breaks the connection at the last one.
        database().run(u"CREATE TABLE fault (n INT) ENGINE=MyISAM;INSERT INTO fault VALUES (0)"_s);
        // Each changed row lowers n by one, and the one that brings it to 0 kills its own
        // connection: with n=3 the third row breaks. From 0 the count goes to -1 and below, so
        // nothing breaks. MyISAM has no transactions, so the count stays lowered when the broken
        // change is rolled back.
        for (const QString &change :
             {u"INSERT ON z9sche"_s, u"UPDATE ON z9sche"_s, u"INSERT ON z9scst"_s, u"DELETE ON z9sche"_s})
            database().run(u"CREATE TRIGGER `%1` BEFORE %1 FOR EACH ROW BEGIN UPDATE fault SET n=n-1;"
                           "IF (SELECT n FROM fault)=0 THEN KILL CONNECTION_ID(); END IF; END"_s.arg(change));
    }
    ~TwoPlannersTest() override {
        clockwork::unfreeze();
        database().run(u"DROP TRIGGER `INSERT ON z9sche`;DROP TRIGGER `UPDATE ON z9sche`;"
                       "DROP TRIGGER `INSERT ON z9scst`;DROP TRIGGER `DELETE ON z9sche`;DROP TABLE fault"_s);
    }

    int any(int count) { return int(random() % unsigned(count)); }
    // M1 is also the beginning of M10, so a machine is told from a MachDate by cutting off the
    // last 14 characters, not by a prefix.
    QString machine() { return any(2) ? u"M1"_s : u"M10"_s; }
    // One to 400 whole hours ahead, plus seconds that grow with each call: the very first, with
    // any(400) = 0, lies 3601 seconds ahead. While the clock stands, 3600 calls in a row give
    // different moments.
    QDateTime moment() { return clockwork::localNow().addSecs(3600 * (1 + any(400)) + ++seconds % 3600); }

    // --- At the plan

    void addOrder(Planner &planner) {
        const QDateTime start = moment();
        const QString id = u"N%1"_s.arg(++orders);
        // The estimate agrees with the rest: 100 pieces, one in each cycle of 10 seconds, take
        // 1000 seconds, the distance from start to EstiDateTime.
        planner.form.InsertNew({.order = {.Id = id,
                                          .MachDate = machine() + DateToStamp(start),
                                          .OrderId = id + u"-10"_s,
                                          .Id_Prod = u"P1"_s,
                                          .Target = 100,
                                          .CycleT = 10,
                                          .CycleQ = 1,
                                          .DueDate = u"20300101000000"_s,
                                          .Status = quint8(any(2)),
                                          .Esti = 1000,
                                          .EstiDateTime = DateToStamp(start.addSecs(1000)),
                                          .Id_Line = u"L1"_s},
                                .texts = {},
                                .fields = modFieldsGen::EnteredValues()});
    }
    void moveBar(const Planner &planner, int bar) {
        const QDateTime start = moment();
        planner.chart.setBarValue(bar, GanttChart::BarStart, start);
        planner.chart.setBarValue(bar, GanttChart::BarEnd, start.addSecs(3600));
        emit planner.chart.barMoved(bar);
    }
    void link(const Planner &planner, int from, int to) {
        // A bar linked to itself, or one that already has a predecessor, is refused without asking
        // the form. Otherwise beforeLink carries cancel along, and it is read again afterwards, so
        // a listener can refuse.
        bool cancel =
            from == to || planner.chart.barValue(to, GanttChart::BarPredecessors) != QVariant(QString());
        if (!cancel)
            emit planner.chart.beforeLink(from, to, cancel);
        if (cancel)
            return;
        const QString key = u"link%1"_s.arg(++links);
        planner.chart.addLink(key, from, to);
        // Set before linkAdded is emitted, because a menu opened there runs an event loop of its
        // own. The timer fires inside that loop and closes the menu; set afterwards, it would come
        // too late.
        QTimer::singleShot(0, &planner.chart, [] { // the menu of its types
            if (QWidget *popup = QApplication::activePopupWidget())
                popup->close();
        });
        emit planner.chart.linkAdded(key);
    }
    // Below 4 orders it adds one. Otherwise one chance in eight adds, three move a bar, two change
    // an order, one links and one deletes. The returned text goes into the log of steps.
    QString plan(Planner &planner) {
        const int count = int(planner.list.rows().size());
        const int what = count < 4 ? 0 : any(8);
        // max() keeps any() from dividing by zero when the list is empty; what is 0 then, and the
        // bar is not used.
        const sche::Row row = planner.list.at(any(std::max(count, 1)));
        const int bar = planner.chart.findRow(row.order.Id);
        if (what == 0) {
            addOrder(planner);
        } else if (what < 4) {
            moveBar(planner, bar);
        } else if (what < 6) {
            PlannedOrder planned{.order = row.order, .texts = row.texts};
            if (row.order.Status != Scst::Working)
                planned.order.MachDate = machine() + row.order.PlannedDate();
            planned.order.Target += any(3);
            planner.form.replaceOrder(planned);
        } else if (what == 6) {
            link(planner, bar, planner.chart.findRow(planner.list.order(any(count)).Id));
        } else {
            planner.chart.unselectAll();
            planner.chart.setSelected(bar, true);
            planner.press(u"cmdDelete"_s);
        }
        planner.form.ordersEntered();
        return u"%1 %2"_s.arg(what).arg(row.order.Id);
    }

    // --- At the machine

    QString work() {
        const QList<sche> all = record::load<sche>({.table = u"Sche"_s, .where = u"Status<5"_s});
        if (all.isEmpty())
            return {};
        const sche order = all[any(int(all.size()))];
        const QString now = VarnekUtiCommon::GetNowStamp();
        // An order that is not working starts in three of four cases and is otherwise saved for a
        // random machine and time. One at work gets pieces in two of four, and is paused or ended
        // in one each.
        const int what = any(4);
        QString error;
        if (order.Status != Scst::Working && what > 0) {
            modScheOperations::UpdateWorkingOrderStatus({.machine = order.Id_Mach(),
                                                         .order = order.Id,
                                                         .start = now,
                                                         .worksAlone = true,
                                                         .seen = order.Status},
                                                        &error);
        } else if (order.Status != Scst::Working) {
            modScheOperations::SaveWorkingOrder({.order = order.Id,
                                                 .orderId = order.OrderId,
                                                 .status = order.Status,
                                                 .product = order.Id_Prod,
                                                 .currentMachine = order.Id_Mach(),
                                                 .machine = machine(),
                                                 .line = u"L1"_s,
                                                 .date = DateToStamp(moment()),
                                                 .quantity = order.Target,
                                                 .orderQuantity = order.Target},
                                                error);
        } else if (what > 1) {
            // Added to whatever is stored, and counted in made, too. An apply that writes back an
            // older QT shows in checkPlan(): 6 read, 9 stored, 6 written again, but made says 9.
            database().run(u"UPDATE z9sche SET QT=QT+3 WHERE Id='%1'"_s.arg(order.Id));
            made[order.Id] += 3;
        } else {
            modScheOperations::SetScheduleStatus(order.Id, what == 0 ? Scst::Paused : Scst::Ended,
                                                 order.Id_Mach(), now, order.DueDate, &error, order.Status);
        }
        return u"works %1 %2 %3"_s.arg(what).arg(order.Id, error);
    }
    // Each has somebody who comes and leaves with it.
    static void planCrews() {
        // The order's Id also serves as Id_Pers; 'i' marks the coming and 'o' the leaving. The
        // second statement joins the 'i' rows, so it has to run after the first. It cuts the 14
        // characters of the stamp from MachDate to get the machine and appends EstiDateTime
        // instead. Existing rows are left alone, so the program itself must carry them along when
        // an order moves.
        database().run(
            u"INSERT INTO z9tspf (Id,MachDate,Id_Pers,`InOut`) SELECT CONCAT(Id,'i'),MachDate,Id,1 FROM "
            u"z9sche "
            "WHERE Status<2 AND Id NOT IN (SELECT Id_Pers FROM z9tspf);"
            "INSERT INTO z9tspf (Id,MachDate,Id_Pers,`InOut`) SELECT CONCAT(s.Id,'o'),CONCAT(LEFT(s.MachDate,"
            "CHAR_LENGTH(s.MachDate)-14),EstiDateTime),s.Id,0 FROM z9sche s JOIN z9tspf i ON "
            "i.Id=CONCAT(s.Id,'i') "
            "WHERE CONCAT(s.Id,'o') NOT IN (SELECT Id FROM z9tspf)"_s);
    }

    // --- What must hold

    void checkPlan(const QHash<QString, sche> &seen, const std::string &steps) {
        // Orders missing in seen give a default sche, since operator[] of a const hash inserts
        // nothing. Each query at the end selects offenders, so an empty result passes; UNION
        // without ALL drops rows already found, which ends the recursion even when links form a
        // circle.
        QHash<QString, sche> now;
        for (const sche &order : record::load<sche>({.table = u"Sche"_s})) {
            now.insert(order.Id, order);
            EXPECT_EQ(order.Qt, made.value(order.Id)) << order.Id.toStdString() << steps;
        }
        for (const sche &before : std::as_const(stored)) {
            if (before.Status == Scst::Working)
                EXPECT_TRUE(now.contains(before.Id)) << before.Id.toStdString() << " was deleted" << steps;
            // Work that began after the planner's last search has to outlive his apply: he read 1,
            // the operator made it 2, and 1 must not come back. Had he seen it working, setting it
            // back would be his decision.
            if (before.Status >= Scst::Working && now.contains(before.Id) &&
                seen[before.Id].Status < Scst::Working)
                EXPECT_GE(now[before.Id].Status, Scst::Working)
                    << before.Id.toStdString() << " was set back" << steps;
        }
        stored = now;
        // Two work at one machine; an order waits for itself, or for none; its history tells something else;
        // its crew comes or leaves without it.
        for (const QString &wrong :
             {u"SELECT GROUP_CONCAT(Id) FROM z9sche WHERE Status=2 GROUP BY "
              u"LEFT(MachDate,CHAR_LENGTH(MachDate)-14) "
              "HAVING COUNT(*)>1"_s,
              u"WITH RECURSIVE w AS (SELECT Id_Sche,Id_Pred FROM z9scsc UNION SELECT w.Id_Sche,l.Id_Pred "
              u"FROM w JOIN "
              "z9scsc l ON l.Id_Sche=w.Id_Pred) SELECT * FROM w WHERE Id_Sche=Id_Pred"_s,
              u"SELECT * FROM z9scsc WHERE Id_Sche NOT IN (SELECT Id FROM z9sche) OR Id_Pred NOT IN (SELECT "
              u"Id FROM "
              "z9sche)"_s,
              u"SELECT s.Id,s.MachDate,s.Status,h.Id_Mach,h.Status FROM z9sche s JOIN z9scst h ON "
              u"h.Id=(SELECT Id FROM "
              "z9scst WHERE Id2=s.Id ORDER BY Created DESC,Id DESC LIMIT 1) WHERE s.Started<>'' AND "
              "(h.Status<>"
              "s.Status OR h.Id_Mach<>LEFT(s.MachDate,CHAR_LENGTH(s.MachDate)-14))"_s,
              u"SELECT s.Id,s.MachDate,s.EstiDateTime,i.MachDate,o.MachDate FROM z9sche s JOIN z9tspf i ON "
              "i.Id=CONCAT(s.Id,'i') JOIN z9tspf o ON o.Id=CONCAT(s.Id,'o') WHERE i.MachDate<>s.MachDate OR "
              "o.MachDate<=i.MachDate OR (s.EstiDateTime>RIGHT(s.MachDate,14) AND "
              "RIGHT(o.MachDate,14)<>s.EstiDateTime)"_s,
              u"SELECT Id,MachDate FROM z9tspf WHERE Id_Pers NOT IN (SELECT Id FROM z9sche)"_s})
            EXPECT_EQ(database().run(wrong), QString()) << steps;
    }
    // The list shows what is stored, and the chart the same.
    void checkScreen(const Planner &planner, const std::string &steps) {
        // The sizes come first, because stored[] below inserts an entry for an unknown Id. The
        // method counts on checkPlan() having renewed stored.
        EXPECT_EQ(planner.list.rows().size(), stored.size()) << steps;
        QStringList linked;
        for (const auto &[order, texts] : planner.list.rows()) {
            EXPECT_EQ(orderChanges::columns(order, stored[order.Id], true), QByteArrayList())
                << order.Id.toStdString() << steps;
            for (const QString &predecessor : texts.predecessors.split(u',', Qt::SkipEmptyParts))
                linked << order.Id + u'\t' + predecessor + u'\n';
            const int bar = planner.chart.findRow(order.Id);
            EXPECT_EQ(planner.chart.cellText(bar, Gantt::ColId) +
                          DateToStamp(planner.chart.barValue(bar, GanttChart::BarStart).toDateTime()),
                      order.Id_Mach() + order.TakenSince())
                << order.Id.toStdString() << steps;
        }
        linked.sort();
        EXPECT_EQ(linked.join(QString()),
                  database().run(u"SELECT Id_Sche,Id_Pred FROM z9scsc ORDER BY 1,2"_s))
            << steps;
    }

    ShownMessages messages;
    std::mt19937 random{2};
    QHash<QString, double> made;
    QHash<QString, sche> stored;
    int seconds = 0, orders = 0, links = 0;
    Planner planners[2];
};

// One turn in five belongs to the machines, and the others are shared equally by the planners, who
// apply in one turn of five and change their plan in the rest. The loop ends at the first failure,
// whose message lists all steps up to it.
TEST_F(TwoPlannersTest, ShareOnePlanWithTheMachines) {
    clockwork::freezeAt({{2027, 1, 12}, {8, 0}, Qt::UTC});
    QStringList steps;
    for (int step = 0; step < 200 && !HasFailure(); ++step) {
        clockwork::step(1000 * (1 + any(600)));
        messages.texts.clear();
        planCrews();
        const int who = any(5);
        if (who == 0) {
            steps << work();
            checkPlan({}, "\n" + steps.join(u'\n').toStdString());
            continue;
        }
        Planner &planner = planners[who % 2];
        if (any(5) != 0) {
            steps << u"%1: "_s.arg(who % 2) + plan(planner);
            continue;
        }
        messages.answers = {VarnekLan::Yes};
        for (int i = 0; i < 5; ++i)
            messages.answers << (any(3) ? VarnekLan::Yes : VarnekLan::No);
        // 0 breaks nothing; 1 to 19 break at that change, if the apply makes so many.
        database().run(u"UPDATE fault SET n=%1"_s.arg(any(20)));
        planner.press(u"cmdApply"_s);
        // A count left over would break a later change of work().
        database().run(u"UPDATE fault SET n=0"_s);
        steps << u"%1: applies "_s.arg(who % 2) + messages.texts.join(u'|');
        const std::string all = "\n" + steps.join(u'\n').toStdString();
        checkPlan(planner.read, all);
        messages.answers = {VarnekLan::No}; // what he did not want to overwrite
        planner.press(u"cmdSearch"_s);
        checkScreen(planner, all);
        planner.read = stored;
    }
}

} // namespace
