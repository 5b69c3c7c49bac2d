// Orders are started together and made as one product, such as with a family mould. While pieces are
// recorded, corrected, counted as scrap and deleted, and orders pause and end, each has its share of what was
// made while it worked, and each lot what came of it.
#include "data/order/Scst.h"
#include "scheduling/frmViewSchedule.h"
#include "station/workOrders.h"
#include "tests/production/RecordingTest.h"
#include "tests/support/seed.h"

#include <map>
#include <random>

namespace {

// Records pieces for several orders at once on machine IM04 and keeps a model of its own of what
// was recorded. Each step changes both the program, through its windows or tables, and the model.
// From the model, text works out the lots and materials of each record and madeFor the count of
// each order, and both are compared with the database. Every record keeps the orders that were
// started together and those still working at that moment, because later pauses must not change
// its shares.
struct Order {
    QString product;
    double target = 0;
    double material = 0; // in one piece
    bool works = false;
};

// If A and B were started together and B has paused since, together holds both and working only A.
// The lots are shared by the first, the orders' counts by the second.
struct Made {
    QString id;
    double count = 0;
    bool isGood = true;
    bool isCounted = false; // by the machine, which doesn't tell what came out
    QStringList together;   // orders of which the pieces are
    QStringList working;    // those that still worked then
};

class RandomTogetherTest : public RecordingTest {
protected:
    RandomTogetherTest() {
        clockwork::freezeAt(clockwork::localNow());
        logOn(u"ADMIN"_s);
        rows(u"DELETE FROM z9tsio WHERE MachDate LIKE 'IM04%';DELETE FROM z9tspr WHERE MachDate LIKE 'IM04%';"
             "DELETE FROM z9sche WHERE MachDate LIKE 'IM04%';"
             "INSERT INTO z9prod (Id,`Group`,Equiv) VALUES ('MOULD',1,1);"
             "INSERT INTO z9mtp2 (Id,CycleT,CycleQ,ActPct) VALUES ('IM04-0-MOULD-20240101000000',1,9,100)"_s);
        // The lot of each order bears the order's own Id, which is why text can use the Id as the
        // expected lot.
        for (const auto &[id, order] : orders)
            rows(u"INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Target,Status,Id_Line) VALUES "
                 "('%1','IM04%2','N%1','%3',%4,1,'MOULD');"
                 "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('V%1','%1','%3-LOT','%1')"_s.arg(
                     id, VarnekUtiCommon::GetNowStamp(), order.product, QString::number(order.target)));
        viewer.load();
        caller.showModeless();
    }
    ~RandomTogetherTest() override { clockwork::unfreeze(); }
    int below(int limit) { return int(random() % unsigned(limit)); }
    std::string history() const {
        return (done.join(u", "_s) + u'\n' + told.join(u'|').right(600)).toStdString();
    }
    QStringList working() const {
        QStringList ids;
        for (const auto &[id, order] : orders)
            ids << (order.works ? QStringList(id) : QStringList());
        return ids;
    }

    // --- What people do
    void changeOrders(const QStringList &ids, const QString &button) {
        const QString now = VarnekUtiCommon::GetNowStamp();
        viewer.ShowIt({.from = VarnekUtiCommon::StampAfter(now, -86400),
                       .to = VarnekUtiCommon::StampAfter(now, 86400),
                       .machine = u"IM04"_s,
                       .line = u"MOULD"_s,
                       .refresh = true,
                       .search = true,
                       .returnTo = &caller});
        // Has to be on before the rows are clicked, as several orders are to be marked.
        hand::control<ui::CheckBox>(viewer, u"chkMultiselect"_s).setValue(ui::CheckTicked);
        auto &list = hand::control<ui::DrawGrid>(viewer, u"grdSchedule"_s);
        for (int row = 0; row < list.rows(); ++row) {
            const bool isMarked = list.cellText(row, OrderList::markColumn) == u"1";
            // A click turns a mark over, so only rows whose mark differs from the wanted one are
            // clicked. Orders that are already marked correctly would be lost otherwise.
            if (ids.contains(list.cellText(row, sche::ColId)) != isMarked)
                hand::click(list, list.cellRect(row, sche::ColOrderId).center());
        }
        // Six empty texts, more than the four orders can ask for.
        willType(QStringList(6)); // the planned lots
        emit hand::control<TarskButton>(viewer, button).clicked();
        watch.stop();
    }
    void changeAtRandom() {
        std::map<int, QStringList> byStatus;
        for (const auto &[id, order] : orders)
            byStatus[rows(u"SELECT Status FROM z9sche WHERE Id='%1'"_s.arg(id)).toInt()] << id;
        // The states come from the database and not from the model. Two or more paused orders go
        // first, otherwise the first two planned ones, which at the beginning are A and B.
        const QStringList planned = byStatus[Scst::Scheduled], paused = byStatus[Scst::Paused];
        const QStringList &next = paused.size() > 1 ? paused : planned.mid(0, 2);
        const QStringList now = working();
        // Starts whenever nothing works, else half the time if two orders are ready. Otherwise a
        // single working order is paused.
        const bool starts = now.isEmpty() || (next.size() > 1 && below(2) == 0);
        if (starts && (next.size() < 2 || std::ranges::any_of(now, [&](const QString &id) {
                           return madeFor(id) == 0; // which somebody would have to enter first
                       })))
            return;
        const QStringList changed = starts ? next : QStringList(now[below(int(now.size()))]);
        for (const QString &id : changed)
            orders[id].works = starts;
        done << (starts ? u"start "_s : u"pause "_s) + changed.join(QString());
        changeOrders(changed, starts ? u"cmdStartWO"_s : u"cmdPause"_s);
        // Includes orders that were already at work: if A works and C and D are started, all three
        // belong together. A pause leaves the list as it is.
        if (starts)
            together = working();
    }
    void open() { EXPECT_TRUE(window.ShowIt({.machine = u"IM04"_s, .refresh = true})); }
    void edit(bool isWanted) const {
        if (control(u"cmdModify"_s).visible() != isWanted)
            press(u"cmdEditProd"_s);
    }
    void record(double count) {
        open();
        edit(false);
        // The count answers the first question, and an empty text follows for each order made
        // together.
        willType(QStringList(QString::number(count)) + QStringList(together.size()));
        press(u"cmdIns1Prod"_s);
        watch.stop();
        remember(count, false);
    }
    // Finds the latest record only as long as new Ids sort after older ones, so it must be called
    // right after recording.
    static QString lastRecord() { return rows(u"SELECT MAX(Id) FROM z9tspr WHERE MachDate LIKE 'IM04%'"_s); }
    void remember(double count, bool isCounted) {
        model << Made{.id = lastRecord(),
                      .count = count,
                      .isCounted = isCounted,
                      .together = together,
                      .working = working()};
    }
    // Written as the station would, past the window, with neither lots nor materials. Nothing else
    // brings the orders up to date then, so each working one is recomputed here.
    void countPieces(double pieces) {
        rows(u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,QA,QT,Id_Author) VALUES "
             "('%1','IM04%2','MOULD',%3,%3,'CENTRAL')"_s.arg(
                 modCommon::MakeUniqueName(program().device.CurrentDeviceId), VarnekUtiCommon::GetNowStamp(),
                 QString::number(pieces)));
        for (const QString &id : working())
            workOrders::recompute(id);
        remember(pieces, true);
    }
    void write(const QString &name, const QString &text, int index = -1) const {
        enter(name, text, index);
        emit control<ui::TextBox>(name, index).lostFocus();
    }
    void correct(qsizetype which, const QString &step, double count) {
        Made &made = model[which];
        open();
        edit(true);
        // Row 0 holds no record. The Id is looked up in column 16, and the row must be scrolled
        // into view before its place can be clicked.
        for (int row = 1; row < grid().rows(); ++row) {
            if (grid().cellText(row, 16) != made.id)
                continue;
            grid().ensureRowVisible(row);
            hand::click(grid(), grid().cellRect(row, 1).center());
        }
        if (step == u"quantity")
            write(u"txtQ"_s, QString::number(made.count = count), 0);
        // A machine's count stays one when only its quantity is corrected. Any other correction
        // makes it a typed record, for which lots are expected from then on.
        made.isCounted &= step == u"quantity";
        // exchange returns the former value: good pieces become SCRAP, scrap becomes MOULD again,
        // and the model turns over with it.
        if (step == u"kind")
            write(u"txtProductId"_s, std::exchange(made.isGood, !made.isGood) ? u"SCRAP"_s : u"MOULD"_s);
        press(step == u"deletion" || step == u"typed again" ? u"cmdDelete"_s : u"cmdModify"_s);
        // made refers into the list and must not be used after this; the return below sees to
        // that.
        if (step == u"deletion")
            model.removeAt(which);
        if (step != u"typed again")
            return;
        write(u"txtQ"_s, QString::number(made.count = count), 0);
        willType(QStringList(together.size()));
        press(u"cmdInsert"_s);
        watch.stop();
        // Typing it again gives a new Id. The orders in the model stay, so the new record is
        // expected to belong to the same ones as the deleted.
        made.id = lastRecord();
    }

    // --- What must come of it
    double shareOf(const QString &order, const QStringList &all) const {
        double target = 0;
        for (const QString &id : all)
            target += orders.at(id).target;
        return orders.at(order).target / target;
    }
    // For 40 pieces of A and B this gives 10 and 30, with 10*0.42 = 4.2 and 30*0.61 = 18.3 of
    // PA66. Scrap and counts of the machine are expected to have no lots, so their text is empty.
    QString text(const Made &made) const {
        QStringList lots;
        for (const QString &id : made.isGood && !made.isCounted ? made.together : QStringList()) {
            const Order &order = orders.at(id);
            const double pieces = made.count * shareOf(id, made.together);
            lots << u"%1 %2 %3"_s.arg(order.product, id, QString::number(pieces, 'f', 4))
                 << u"PA66 %1 %2"_s.arg(id, QString::number(pieces * order.material, 'f', 4));
        }
        lots.sort();
        return lots.join(u'\n');
    }
    static QString is(const Made &made) {
        return rows(u"SELECT CONCAT(t.Id_Prod,' ',v.Val,' ',ROUND(t.QT,4)) FROM z9tsio t JOIN z9prfi v ON "
                    "v.Id2=t.Id AND v.Id_Field LIKE '%-LOT' WHERE t.Id2='%1' ORDER BY 1"_s.arg(made.id));
    }
    // What was made of a product goes to those of its orders that still worked. With all four
    // together, 50 pieces hold 5 for A and 20 for C, both HOUS100. If both work, A gets 25*0.2 =
    // 5; if C has paused, A gets all 25. Scrap counts for nobody.
    double madeFor(const QString &id) const {
        double sum = 0;
        for (const Made &made : model) {
            QStringList sharing = made.working;
            sharing.removeIf(
                [&](const QString &other) { return orders.at(other).product != orders.at(id).product; });
            if (!made.isGood || !sharing.contains(id))
                continue;
            for (const QString &part : made.together) {
                if (orders.at(part).product == orders.at(id).product)
                    sum += made.count * shareOf(part, made.together) * shareOf(id, sharing);
            }
        }
        return sum;
    }

    std::map<QString, Order> orders{{u"A"_s, {u"HOUS100"_s, 1000, 0.42}},
                                    {u"B"_s, {u"HOUS150"_s, 3000, 0.61}},
                                    {u"C"_s, {u"HOUS100"_s, 4000, 0.42}},
                                    {u"D"_s, {u"HOUS150"_s, 2000, 0.61}}};
    QStringList together; // since the last start
    QList<Made> model;
    std::mt19937 random{seedOr(1)};
    QStringList done;
    frmViewSchedule viewer;
    ui::Form caller{u"frmCaller"_s};
};

} // namespace

TEST_F(RandomTogetherTest, EachOrderHasItsShareAndItsLots) {
    // Two of the nine entries are "good" and two "kind", so these come up twice as often as the
    // others.
    const QStringList steps =
        u"good,good,counted,orders,quantity,kind,kind,deletion,typed again"_s.split(u',');
    for (int i = 0; i < 40 && !HasFailure(); ++i) {
        clockwork::step((60 + below(60)) * 1000);
        // While no order works the only step is to change orders, so pieces are never recorded
        // without an order to share them.
        const QString step = working().isEmpty() ? u"orders"_s : steps[below(int(steps.size()))];
        const double count = 10 * (1 + below(9));
        if (step == u"orders") {
            changeAtRandom();
        } else if (step == u"good") {
            done << step;
            record(count);
        } else if (step == u"counted") {
            done << step;
            countPieces(count);
        } else if (!model.isEmpty()) {
            const qsizetype which = below(int(model.size()));
            // Scrap isn't typed again, as the entry would make good pieces of it. The checks are
            // skipped too, since nothing has changed but the time.
            if (step == u"typed again" && !model[which].isGood)
                continue;
            done << step + u' ' + model[which].id.mid(8, 9);
            correct(which, step, count);
        }
        // All records are checked and not just the one touched, so that a change which spills over
        // into another is noticed at once.
        for (const Made &made : std::as_const(model))
            EXPECT_EQ(is(made), text(made)) << made.id.toStdString() << ": " << history();
        for (const auto &[id, order] : orders)
            EXPECT_NEAR(rows(u"SELECT QT FROM z9sche WHERE Id='%1'"_s.arg(id)).toDouble(), madeFor(id), 1e-6)
                << id.toStdString() << ": " << history();
    }
}
