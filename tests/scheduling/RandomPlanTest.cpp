// Orders are copied, split, planned by the program, exported and imported at random, while the calendar of
// the machines changes.
#include "core/system/OptionState.h"
#include "data/order/orderEstimates.h"
#include "data/order/orderMove.h"
#include "data/record/materialFields.h"
#include "data/record/tsio.h"
#include "platform/clock.h"
#include "platform/regional.h"
#include "scheduling/frmScheduleEdit.h"
#include "scheduling/orderChanges.h"
#include "scheduling/scheduleCsv.h"
#include "tests/scheduling/PlanTest.h"
#include "tests/support/seed.h"

#include <QTemporaryDir>
#include <random>

using VarnekUtiCommon::DateToStamp;

namespace {

// Each step changes the calendar or the orders, some through the form and some past it. step()
// then applies what is pending and searches again, so that check() can compare the list, the chart
// and the database. Copying and splitting add orders, so no step may count on a fixed number of
// them.
class RandomPlanTest : public PlanTest {
protected:
    RandomPlanTest() {
        clockwork::freezeAt({{2024, 5, 2}, {7, 0}, Qt::UTC});
        program().options->GenAutoMTP = 1;
        program().options->RealTimeDays = 60;
        // One P1 takes 2 of P2, so the 200 of P2 in T1 and T2 belong to orders of 100 pieces.
        // check() holds the plan to this ratio whatever the steps do to the quantities.
        database().run(
            u"DELETE FROM z9sche WHERE Id='O3';UPDATE z9sche SET Created='20240501080000';"
            "INSERT INTO z9tius (Id,TUType,TUClass) VALUES ('PRO',0,1),('BRK',1,14),('UNS',4,16);"
            "INSERT INTO z9mtp2 (Id,CycleT,CycleQ) VALUES ('M1-0-P1-20240101000000',10,1),"
            "('M10-0-P1-20240101000000',5,1);"
            "INSERT INTO z9prpr (Id_Prod1,IO,Id_Prod2,Qt) VALUES ('P1',1,'P2',2);"
            "INSERT INTO z9prof (Id,Id2,`Order`,Var,FType,Mandat,MaxLength) VALUES "
            "('F1','P1',1,'LOT',4,2,50);"
            "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('V1','O1','F1','L1'),('V2','O2','F1','L2');"
            "INSERT INTO z9tsio (Id,Id2,MachDate,IO,Id_Prod,Target) VALUES "
            "('T1','O1','M120240502080000',1,'P2',200),('T2','O2','M120240503080000',1,'P2',200)"_s);
        changeCalendar();
        form.ShowIt({.line = u"L1"_s});
        // check() expects as many rows in the list as there are stored orders, so this choice has
        // to let all statuses through.
        hand::control<ui::ComboBox>(form, u"cmbStatus"_s).setListIndex(0);
        search();
    }
    ~RandomPlanTest() override { clockwork::unfreeze(); }

    int any(int count) { return int(random() % unsigned(count)); }

    // Two shifts with a break; some days are free.
    void changeCalendar() {
        QStringList rows;
        for (const QString &machine : {u"M1"_s, u"M10"_s}) {
            // The key is the machine followed by the start: M120240501060000 for M1 on 1 May 2024
            // at 06:00. It stays unique because no two entries of a machine begin at the same
            // time.
            const auto add = [&](const QDateTime &from, const QDateTime &to, const QString &state) {
                rows << u"('%1%2','%1%2','%3','%4',%5)"_s
                            .arg(machine, DateToStamp(from), state, DateToStamp(to))
                            .arg(from.secsTo(to));
            };
            for (int day = 0; day < 70; ++day) {
                // Hours may run past midnight: at(30) is 06:00 of the next day. A day thus reaches
                // from 6 to 6 and its entries join without a gap. The last of the 70 days ends on
                // 10 July 2024 at 06:00.
                const auto at = [&](int hour) {
                    return QDateTime({2024, 5, 1}, {0, 0}, Qt::UTC).addSecs((day * 24 + hour) * 3600);
                };
                if (any(4) == 0) {
                    add(at(6), at(30), u"UNS"_s);
                    continue;
                }
                // The break begins at a full hour from 08:00 to 13:00. If any(6) gives 2, PRO
                // lasts from 6 to 10, BRK to 11, PRO to 22 and UNS to 6.
                const int rest = 8 + any(6);
                add(at(6), at(rest), u"PRO"_s);
                add(at(rest), at(rest + 1), u"BRK"_s);
                add(at(rest + 1), at(22), u"PRO"_s);
                add(at(22), at(30), u"UNS"_s);
            }
        }
        // Orders planned earlier keep their times, even if these now fall on a free day. That is
        // why planByProgram() checks just the orders it has placed itself, and does so at once.
        database().run(u"DELETE FROM z9tstf;INSERT INTO z9tstf (Id,MachDate,Id_TU,EndTime,Secs) VALUES "_s +
                       rows.join(u','));
    }

    // --- Steps

    void planByProgram() {
        chart().unselectAll();
        QStringList planned;
        for (const sche::Row &row : list.rows()) {
            if (row.order.Status == Scst::Draft && any(2)) {
                chart().setSelected(chart().findRow(row.order.Id), true);
                planned << row.order.Id;
            }
        }
        messages.answers = {any(2) ? VarnekLan::Yes : VarnekLan::No};
        // The start is 0 to 199 quarters of an hour ahead, at most 49 hours and 45 minutes.
        const QDateTime start = clockwork::localNow().addSecs(any(200) * 900); // perhaps midnight
        willType({localform::shortDate(start) + u' ' + localform::longTime(start), u"20"_s, u"0"_s});
        press(u"cmdReschedule"_s);
        for (const QString &id : planned) {
            sche order = list.order(list.rowOf(id));
            const QString end = order.EstiDateTime;
            // Looks for an entry other than PRO that covers the order's start. Comparing MachDate
            // alone isn't enough: M1020240501060000 sorts before M120240502080000, so entries of
            // M10 would count for an order on M1. Without its last 14 characters, the stamp, the
            // key leaves the machine, which must match exactly.
            EXPECT_EQ(database().run(u"SELECT Id_TU FROM z9tstf WHERE Id_TU<>'PRO' AND MachDate<='%1' AND "
                                     "LEFT(MachDate,CHAR_LENGTH(MachDate)-14)='%2' AND EndTime>'%3'"_s.arg(
                                         order.MachDate, order.Id_Mach(), order.PlannedDate())),
                      QString())
                << "begins while nobody works: " << order.MachDate.toStdString();
            // Changes a copy, so the list keeps its own end. From the same start and in the same
            // calendar the order must end when the program said, give or take a second.
            modScheOperations::EstimateAgain(order);
            EXPECT_LE(std::abs(VarnekUtiCommon::SecondsBetween(order.EstiDateTime, end)), 1) // halves
                << order.MachDate.toStdString();
        }
    }
    void split(const sche &order) {
        modGUI_Uti::Materials materials;
        EXPECT_TRUE(modGUI_Uti::AskMaterialFields({.stored = *modIO::MaterialsOfRecord(order.Id, order.Ref),
                                                   .machDate = order.MachDate,
                                                   .fields = {.force = true}},
                                                  materials));
        QString error;
        // The quantity is the whole order, a half or a third: of 90 pieces 90, 45 or 30. The
        // machine may be the one the order has already. The form isn't involved, and its list
        // follows with the search in step().
        EXPECT_EQ(modScheOperations::SaveWorkingOrder({.order = order.Id,
                                                       .orderId = order.OrderId,
                                                       .status = order.Status,
                                                       .product = order.Id_Prod,
                                                       .currentMachine = order.Id_Mach(),
                                                       .machine = any(2) ? u"M1"_s : u"M10"_s,
                                                       .line = u"L1"_s,
                                                       .date = order.PlannedDate(),
                                                       .quantity = order.Target / (1 + any(3)),
                                                       .orderQuantity = order.Target,
                                                       .inputs = materials.inputs,
                                                       .outputs = materials.outputs},
                                                      error),
                  modScheOperations::Moved)
            << error.toStdString();
    }
    void copy(const sche &order) {
        chart().unselectAll();
        chart().setSelected(chart().findRow(order.Id), true);
        press(u"cmdInsert"_s);
        auto &dialog = the<frmScheduleEdit>();
        auto &target = hand::control<ui::TextBox>(dialog, u"txtTarget"_s);
        target.setText(QString::number(1 + any(900)));
        emit target.lostFocus();
        emit hand::control<TarskButton>(dialog, u"cmdAccept"_s).clicked();
        EXPECT_FALSE(dialog.visible());
        press(u"cmdApply"_s);
    }
    void changeQuantity(const sche &order) {
        // The second time, the dialog opens on a change that isn't applied yet, because cmdApply
        // is first pressed in step().
        for (int times = 1 + any(2); times > 0; --times) {
            chart().unselectAll();
            chart().setSelected(chart().findRow(order.Id), true);
            press(u"cmdModify"_s);
            auto &dialog = the<frmScheduleEdit>();
            auto &target = hand::control<ui::TextBox>(dialog, u"txtTarget"_s);
            target.setText(QString::number(1 + any(900)));
            emit target.lostFocus();
            messages.answers = {any(2) ? VarnekLan::Yes : VarnekLan::No}; // build the materials anew?
            emit hand::control<TarskButton>(dialog, u"cmdAccept"_s).clicked();
            EXPECT_FALSE(dialog.visible());
        }
    }
    void exportAndImport() {
        // Sum and count by order number must survive the round trip. An order that is imported
        // twice changes both, and one that is lost changes them too.
        const QString quantities =
            u"SELECT OrderId,ROUND(SUM(Target),6),COUNT(*) FROM z9sche GROUP BY OrderId"_s;
        const QString before = database().run(quantities);
        QStringList rows;
        for (const sche::Row &row : list.rows())
            rows << row.text(sche::All);
        const QString path = folder.filePath(u"plan.csv"_s);
        modGUI_Uti::WriteLinesToFile(path, modGUI_Uti::ScheduleRowsToCsv(rows));
        messages.answers = {VarnekLan::No};
        form.ImportCsvFile(path);
        press(u"cmdApply"_s);
        EXPECT_EQ(database().run(quantities), before);
    }
    QString step() {
        const int what = any(7);
        // Drawn before the action is chosen, even for those that don't use it, and logged with the
        // step. It is a copy, as the search below renews the list. The list must not be empty, or
        // any() would divide by zero.
        const sche order = list.order(any(int(list.rows().size())));
        if (what == 0)
            changeCalendar();
        else if (what == 1)
            split(order);
        else if (what == 2)
            copy(order);
        else if (what == 3)
            exportAndImport();
        else if (what == 4)
            changeQuantity(order);
        else
            planByProgram();
        press(u"cmdApply"_s);
        search();
        return u"%1 %2 %3"_s.arg(what).arg(order.Id, messages.texts.join(u'|'));
    }

    // --- What must hold

    void check(const std::string &steps) {
        const QList<sche> stored = record::load<sche>({.table = u"Sche"_s});
        EXPECT_EQ(list.rows().size(), stored.size()) << steps;
        for (const sche &order : stored) {
            const int row = list.rowOf(order.Id);
            // Leaves check() when an order is missing from the list, since the lines below need a
            // valid row. The failure also ends the test's loop.
            ASSERT_GE(row, 0) << steps;
            EXPECT_EQ(orderChanges::columns(list.order(row), order, true), QByteArrayList()) << steps;
            const int bar = chart().findRow(order.Id);
            EXPECT_EQ(DateToStamp(chart().barValue(bar, ui::GanttChart::BarStart).toDateTime()),
                      order.PlannedDate())
                << steps;
        }
        // Materials must follow their order in quantity and in time: 50 pieces need 100 of P2 at
        // the order's own MachDate. An order without materials isn't reported, because the join
        // drops it.
        EXPECT_EQ(
            database().run(u"SELECT s.Id,s.Target,t.Target,t.MachDate,s.MachDate FROM z9sche s JOIN z9tsio "
                           "t ON t.Id2=s.Id WHERE ABS(t.Target-2*s.Target)>1e-6 OR t.MachDate<>s.MachDate"_s),
            QString())
            << steps;
        EXPECT_EQ(
            database().run(u"SELECT Id2,COUNT(*) FROM z9prfi GROUP BY Id2 HAVING COUNT(*)>1 OR Id2 NOT IN "
                           "(SELECT Id FROM z9sche)"_s),
            QString())
            << steps;
        EXPECT_EQ(database().run(u"SELECT Id2 FROM z9tsio WHERE Id2 NOT IN (SELECT Id FROM z9sche)"_s),
                  QString())
            << steps;
    }

    const QTemporaryDir folder;
    std::mt19937 random{seedOr(1)};
    // The form belongs to the base class and is built before this member, so the list can be
    // looked up here.
    const OrderList &list = *form.findChild<OrderList *>();
};

TEST_F(RandomPlanTest, OrdersKeepTheirTimesQuantitiesAndBelongings) {
    QStringList steps;
    for (int i = 0; i < 40 && !HasFailure(); ++i) {
        clockwork::step(60'000 * any(60));
        messages.texts.clear();
        steps << step();
        check("\n" + steps.join(u'\n').toStdString());
    }
}

} // namespace
