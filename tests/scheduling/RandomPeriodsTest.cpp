// Orders work, pause, end and begin anew at random, while a planner corrects when they did. The quantities
// that terminals add up are those that the central station counts, and the history stays without
// contradictions.
#include "core/common/Regional.h"
#include "data/order/orderStatus.h"
#include "data/record/orderQuantities.h"
#include "platform/clock.h"
#include "scheduling/frmSchedule.h"
#include "scheduling/frmScheduleEdit.h"
#include "scheduling/frmViewSchedule.h"
#include "scheduling/orderStates.h"
#include "station/workOrders.h"
#include "tests/scheduling/PlannerTest.h"
#include "tests/support/seed.h"
#include "tests/support/ui/Hand.h"

#include <random>

using namespace Qt::StringLiterals;
using VarnekUtiCommon::StampAfter;

namespace {

// The parameter is handed to the seed, so a series can be repeated. Each step reads one order and
// lets work(), produce(), correct() or plan() change the data of machine M1, and each of these
// returns a line for the log. A step may be refused. What counts is that uncounted() and
// contradictions() both return an empty text afterwards.
class RandomPeriodsTest : public PlannerTest, public testing::WithParamInterface<unsigned> {
protected:
    RandomPeriodsTest() {
        // The clock moves in the test's loop by at most 100 times 1200 seconds, 33 hours and 20
        // minutes. The run therefore stays within the month that correct() asks for and far before
        // the due date in 2030.
        clockwork::freezeAt({{2027, 1, 12}, {8, 0}, Qt::UTC});
        const QString now = VarnekUtiCommon::GetNowStamp();
        database().run(u"UPDATE z9prod SET Recurring=1"_s);
        // A and B share the number A-10, so pieces booked by number concern two orders at once.
        // Just R is recurring, and it can begin new rounds once its 20 pieces are made.
        for (const auto &[id, number, target, recurring] :
             {std::tuple(u"R"_s, u"R-10"_s, 20, 1), std::tuple(u"A"_s, u"A-10"_s, 50, 0),
              std::tuple(u"B"_s, u"A-10"_s, 50, 0), std::tuple(u"N"_s, u"N-10"_s, 100, 0)}) {
            add(id, u"M1"_s + now, number, Scst::Scheduled, {}, target);
            enter(id, u"M1"_s, Scst::Scheduled, StampAfter(now, -60));
            database().run(u"UPDATE z9sche SET Id_Line='L1',Recurring=%1,DueDate='20300101000000',CycleT=10,"
                           "CycleQ=1 WHERE Id='%2'"_s.arg(recurring)
                               .arg(id));
        }
        caller.showModeless();
        form.load();
        planner.load();
    }
    ~RandomPeriodsTest() override { clockwork::unfreeze(); }

    // Gives 0 to count - 1. count must be above 0, as it is the divisor. The steps take their
    // random decisions from here, so one more draw shifts those that follow and turns a seed into
    // another series.
    int any(int count) { return int(random() % unsigned(count)); }
    void press(const QString &name) { emit hand::control<TarskButton>(form, name).clicked(); }
    template <typename T>
    T &control(const QString &name) {
        return hand::control<T>(form, name);
    }

    // --- At the machine

    QString work(const sche &order) {
        const QString now = VarnekUtiCommon::GetNowStamp();
        QString error;
        if (order.Status != Scst::Working) {
            // Whoever works at M1 pauses first, as no two orders may work there at once. Pause and
            // start carry the same stamp, so one period ends where the other begins, which
            // contradictions() doesn't take for an overlap.
            for (const sche &working : sche::ProcessHasOrdersInStatus(u"M1"_s, Scst::Working))
                modScheOperations::SetScheduleStatus(working.Id, Scst::Paused, u"M1"_s, now, {}, &error);
            // The quantity is reset just for a recurring order whose round is complete. After a
            // mere pause the order goes on with what it has.
            modScheOperations::UpdateWorkingOrderStatus(
                {.machine = u"M1"_s,
                 .order = order.Id,
                 .start = now,
                 .resetQuantity = order.Recurring != 0 && order.isComplete()},
                &error);
            return u"starts "_s + error;
        }
        const int status = any(2) ? Scst::Paused : Scst::Ended;
        modScheOperations::SetScheduleStatus(order.Id, status, u"M1"_s, now, {}, &error);
        return u"stops "_s + error;
    }
    QString produce() {
        const QList<sche> working = sche::ProcessHasOrdersInStatus(u"M1"_s, Scst::Working);
        if (working.isEmpty())
            return {};
        const QString id = QString::number(++records), now = VarnekUtiCommon::GetNowStamp();
        const int quantity = 1 + any(15);
        // The record and the order are told the same quantity and stamp. The last query of
        // contradictions() compares both sides, records by PN and periods by the OrderId of their
        // order.
        database().run(
            u"INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QT) VALUES ('%1','M1%2','%3','P1',%4)"_s.arg(
                id, now, working[0].OrderId, QString::number(quantity)));
        QString complete;
        EXPECT_TRUE(sche::UpdateOrder({.orderId = working[0].OrderId,
                                       .machine = u"M1"_s,
                                       .dateTime = now,
                                       .quantity = double(quantity)},
                                      complete));
        return u"makes %1"_s.arg(quantity);
    }

    // --- At the order's periods

    QString correct(const sche &order) {
        form.ShowIt({.from = u"20270101000000"_s,
                     .to = u"20270201000000"_s,
                     .machine = u"M1"_s,
                     .line = u"L1"_s,
                     .refresh = true,
                     .status = order.Status,
                     .search = true,
                     .returnTo = &caller});
        auto &list = control<ui::DrawGrid>(u"grdSchedule"_s);
        for (int row = 0; row < list.rows(); ++row) {
            if (list.cellText(row, sche::ColId) == order.Id)
                hand::click(list, list.cellRect(row, sche::ColOrderId).center());
        }
        press(u"cmdSchePeriods"_s);
        auto &periods = control<ui::FlexGrid>(u"mshSchePeriods"_s);
        const QList<Scst> stored =
            record::load<Scst>({.table = u"Scst"_s, .where = u"Id2="_s + sqlText(order.Id)});
        if (!periods.visible() || stored.size() < 2)
            return u"has no periods"_s;
        // The first period has no neighbour before it and isn't picked: with 4 periods any(3)
        // gives 0 to 2, so period is 1 to 3. The grid is clicked one row further down, so load()
        // and grid have to list the periods in the same order.
        const int period = 1 + any(int(stored.size()) - 1);
        hand::click(periods, periods.cellRect(period + 1, 5).center());
        // Between its neighbours; sometimes a bit too late.
        const QString &before = stored[period - 1].Created;
        const QString behind =
            period + 1 < stored.size() ? stored[period + 1].Created : VarnekUtiCommon::GetNowStamp();
        // Neighbours at 08:00:00 and 08:10:00 are 600 seconds apart, so any(660) puts the start
        // between 08:00:01 and 08:11:00. The last minute of that lies behind the next period, or
        // in the future if there is none.
        const QString start =
            StampAfter(before, 1 + any(VarnekUtiCommon::SecondsBetween(before, behind) + 60));
        control<ui::TextBox>(u"txtDateFrom"_s).setText(Regional::ToDateStd(start, true));
        control<ui::TextBox>(u"txtTimeFrom"_s).setText(VarnekUtiCommon::StampToTimeText(start));
        for (int i = 0; i < 4; ++i)
            messages.answers << (any(4) ? VarnekLan::Yes : VarnekLan::No);
        const bool inserts = any(2);
        if (inserts)
            orderStates::choose(&control<ui::ComboBox>(u"cmbStatus"_s),
                                any(2) ? Scst::Working : Scst::Paused);
        press(inserts ? u"cmdInsert"_s : u"cmdScheUpdQT"_s);
        // Four answers were laid ready, whatever was asked. Any left over would reply to the
        // questions of a later step.
        messages.answers.clear();
        press(u"cmdSchePeriods"_s);
        return u"%1 %2 %3 %4"_s.arg(inserts ? u"inserts"_s : u"moves"_s, stored[period].Created, start,
                                    messages.texts.join(u'|'));
    }

    // --- In the plan

    QString plan(const sche &order) {
        planner.ShowIn(order.Id, &caller);
        emit hand::control<TarskButton>(planner, u"cmdModify"_s).clicked();
        auto &dialog = the<frmScheduleEdit>();
        if (!dialog.visible())
            return u"can't be planned "_s + messages.texts.join(u'|');
        const auto enter = [&](const QString &name, const QString &stamp) {
            const auto write = [&](const QString &box, const QString &text) {
                auto &entry = hand::control<ui::TextBox>(dialog, name + box);
                // Setting the text doesn't take the focus away, so the signal that the box was
                // left is given by hand.
                entry.setText(text);
                emit entry.lostFocus();
            };
            write(u"Date"_s, stamp.isEmpty() ? QString() : Regional::ToDateStd(stamp, true));
            write(u"Time"_s, stamp.isEmpty() ? QString() : VarnekUtiCommon::StampToTimeText(stamp));
        };
        auto &status = hand::control<ui::ComboBox>(dialog, u"cmbStatus"_s);
        QString what;
        switch (any(4)) {
        case 0:
            // any(3600) - 1800 is -1800 to 1799, so 10:00:00 becomes a time from 09:30:00 to
            // 10:29:59.
            if (!order.Started.isEmpty())
                enter(u"txtStarted"_s, what = StampAfter(order.Started, any(3600) - 1800));
            break;
        case 1:
            if (!order.Ended.isEmpty())
                enter(u"txtEnded"_s, what = StampAfter(order.Ended, any(3600) - 1800));
            break;
        case 2: // planned again
            if (order.Status == Scst::Working)
                break;
            enter(u"txtStarted"_s, {});
            enter(u"txtEnded"_s, {});
            status.setListIndex(Scst::Scheduled);
            what = u"again"_s;
            break;
        default:
            if (order.Status > Scst::Working)
                status.setListIndex(any(2) ? Scst::Paused : Scst::Ended);
            what = status.text();
        }
        for (int i = 0; i < 4; ++i)
            messages.answers << (any(4) ? VarnekLan::Yes : VarnekLan::No);
        emit hand::control<TarskButton>(dialog, u"cmdAccept"_s).clicked();
        messages.answers.clear();
        // If the entry was refused, the dialog is still open. It is cancelled so that the next
        // step finds it closed.
        if (dialog.visible())
            emit hand::control<TarskButton>(dialog, u"cmdCancel"_s).clicked();
        emit hand::control<TarskButton>(planner, u"cmdApply"_s).clicked();
        return u"is planned %1 %2"_s.arg(what, messages.texts.join(u'|'));
    }

    // --- What must hold

    // The central station counts what it was asked to, and would find nothing else in the others.
    QString uncounted() {
        // The list still holds the messages of earlier steps, which mid(heard) skips. The third
        // field is the order to count: [SU]|x|A gives A.
        const QStringList sent = messagesToCentral();
        for (const QString &message : sent.mid(heard)) {
            if (message.startsWith(u"[SU]"_s))
                workOrders::recompute(message.section(u'|', 2, 2));
        }
        heard = sent.size();
        const QString quantities = u"SELECT Id,QT FROM z9sche ORDER BY Id"_s;
        // These are the quantities after just the counts that were asked for. If a step changed a
        // history without asking, counting all four orders below changes a number, and both lists
        // are returned.
        const QString told = database().run(quantities);
        for (const char *id : {"R", "A", "B", "N"})
            workOrders::recompute(QString::fromLatin1(id));
        const QString counted = database().run(quantities);
        return told == counted ? QString() : told + u" -> "_s + counted;
    }
    // Each query lists the rows that break one rule, with the rule's name in front. An empty text
    // means that all four hold.
    static QString contradictions() {
        // Gives a period its end, the Created of the same order's next one. The last period is
        // still open and gets '9', which as text sorts behind a stamp such as 20270112080000.
        const QString periods =
            u"WITH p AS (SELECT Id2,Id,Id_Mach,Status,Created,COALESCE(LEAD(Created) OVER "
            "(PARTITION BY Id2 ORDER BY Created,Id),'9') Until FROM z9scst) "_s;
        // Two periods overlap when each begins before the other ends; a.Id2<b.Id2 names a pair
        // once. Started must be the beginning of a working period, Ended that of one with a status
        // above 2. The last query adds up periods and records by order number from since on: the
        // first working period or, for a recurring order, the newest one before Started. With
        // working periods at 08:00, 10:00 and 12:00 and Started at 12:00 that is 10:00. Without an
        // earlier one MAX gives NULL and COALESCE takes the first.
        return database().run(periods +
                              u"SELECT 'together',a.Id2,a.Created,b.Id2,b.Created FROM p a JOIN p b ON "
                              "a.Status=2 AND b.Status=2 AND a.Id2<b.Id2 AND a.Id_Mach=b.Id_Mach AND "
                              "a.Created<b.Until AND b.Created<a.Until"_s) +
               database().run(
                   u"SELECT 'start',Id,Started FROM z9sche o WHERE Started<>'' AND NOT EXISTS (SELECT 1 "
                   "FROM z9scst WHERE Id2=o.Id AND Status=2 AND Created=o.Started)"_s) +
               database().run(
                   u"SELECT 'end',Id,Ended FROM z9sche o WHERE Ended<>'' AND NOT EXISTS (SELECT 1 FROM "
                   "z9scst WHERE Id2=o.Id AND Status>2 AND Created=o.Ended)"_s) +
               // Of a recurring order only the last two rounds are counted anew.
               database().run(
                   u"SELECT 'number',OrderId,(SELECT SUM(p.Qt) FROM z9scst p JOIN z9sche q ON q.Id=p.Id2 "
                   u"WHERE "
                   "q.OrderId=n.OrderId AND p.Created>=since) made,(SELECT SUM(QT) FROM z9tspr WHERE "
                   "PN=n.OrderId "
                   "AND MachDate>=CONCAT('M1',since)) m FROM (SELECT o.OrderId,COALESCE(MAX(IF(o.Recurring=1 "
                   "AND "
                   "s.Created<o.Started,s.Created,NULL)),MIN(s.Created)) since FROM z9sche o JOIN z9scst s "
                   "ON "
                   "s.Id2=o.Id AND s.Status=2 GROUP BY o.OrderId) n HAVING ABS(made-COALESCE(m,0))>1e-6"_s);
    }

    ShownMessages messages;
    std::mt19937 random{seedOr(GetParam())};
    int records = 0;
    qsizetype heard = 0;
    ui::Form caller{u"frmCaller"_s};
    frmViewSchedule form;
    frmSchedule planner;
};

TEST_P(RandomPeriodsTest, QuantitiesFollowTheHistory) {
    QStringList steps;
    // Ends at the first failure, so the last line of the log is the step that broke a rule.
    for (int i = 0; i < 100 && !HasFailure(); ++i) {
        clockwork::step(1000 * (1 + any(1200)));
        messages.texts.clear();
        const sche order = read(QStringList{u"R"_s, u"A"_s, u"B"_s, u"N"_s}[any(4)]);
        const int what = any(10);
        steps << order.Id + u' ' +
                     (what < 2   ? work(order)
                      : what < 5 ? produce()
                      : what < 8 ? correct(order)
                                 : plan(order));
        EXPECT_EQ(uncounted() + contradictions(), QString())
            << steps.join(u'\n').toStdString()
            << database()
                   .run(u"SELECT Id2,Status,Created,Qt FROM z9scst ORDER BY Created,Id"_s)
                   .toStdString();
    }
}

// Of many series these have found most.
INSTANTIATE_TEST_SUITE_P(Series, RandomPeriodsTest, testing::Values(6, 33));

} // namespace
