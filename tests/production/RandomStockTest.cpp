// While two people record and correct, materials are entered, lots chosen and stock counted, the ERP system
// answers, refuses or is away, and the database refuses some changes. After each step materials and stock
// agree with what was recorded, and so do the ERP system's accounts as soon as it has heard of everything.
#include "core/db/runInTransaction.h"
#include "core/system/OptionState.h"
#include "data/order/orderMove.h"
#include "data/record/erpLedger.h"
#include "data/record/movementChange.h"
#include "platform/regional.h"
#include "production/frmIO.h"
#include "production/frmStock.h"
#include "scheduling/Gantt.h"
#include "scheduling/frmViewSchedule.h"
#include "station/History.h"
#include "station/Settings.h"
#include "tests/production/RandomDay.h"
#include "tests/support/ErpAccounts.h"
#include "tests/support/Refusals.h"

namespace {

// Plays sixty random steps on machine PK01 and, after each, compares materials, fields, stock and
// orders with what they should be by independent SQL. A step may count stock, choose lots, enter
// or delete material, change an order, let time pass or record pieces, often while one table
// refuses changes. The set of typed material Ids ties steps and checks together: the steps fill
// it, and materialFaults leaves those amounts out. Refusals must end before history is moved and
// messages are sent. The ERP accounts are compared only when no message is still open.
class RandomStockTest : public RandomDay {
protected:
    // The quote in the name is why each SQL text takes it through sqlText and never between quotes
    // of its own.
    inline static const QString material = u"Gr'Ø-1 高"_s;
    static constexpr double unit = 4; // base units of the material in one of the machine's
    // The first two differ only in case. stockFaults lowers both the expected and the shown names,
    // so it treats them as one lot.
    const QStringList lots{u"Lot-7a"_s, u"LOT-7A"_s, u"ß 高'1"_s, u"L 2"_s};
    // Typed as people would with the comma that the constructor sets as decimal symbol: "0,0004"
    // is 0.0004.
    const QStringList quantities{u"1"_s, u"7"_s, u"20"_s, u"1000"_s, u"2,5"_s, u"0,0004"_s};

    RandomStockTest() : RandomDay(7) {
        program().options->GenAutoMTP = 1;
        program().options->RealTimeDays = 1;
        rows(u"REPLACE INTO z9conf VALUES ('CENTRAL','RealTimeDays','1')"_s);
        settings().read();
        localform::setDecimalSymbol(u","_s);
        // The shift binds tighter than the exclusive or, so just this one message is switched off
        // and the others of the low eight bits stay on. For bit 3 it would be 0xFF ^ 8 = 0xF7.
        program().options->ERPMessages = 0xFF ^ 1 << modInterfaceClient::TimeUsagePerformance;
        program().options->ERPIgnoreErrors = true;
        program().link.Integration = 1;
        program().link.IntegrationURL = erp.address();
        rows(u"DELETE FROM z9tsio WHERE MachDate LIKE 'PK01%';"
             "DELETE FROM z9tspr WHERE MachDate LIKE 'PK01%'"_s);
        // The factor 4 of the material stands in z9mapr, in the view factors and in the constant
        // unit, and 0.5 for BOX150 in the first two; they must be changed together. The formula
        // makes 31 of 7 pieces and 2 packs, which is 15.5 for BOX150. The checks repeat the 12 of
        // the formula as well as the weights and colors entered here, so those belong together
        // too.
        rows(
            u"INSERT INTO z9calc (Id,Vars,Alg) VALUES ('MIX','Pieces,Packs','\"Pieces\"+12*\"Packs\"');"
            "UPDATE z9mach SET Id_Calc='MIX' WHERE Id='PK01';"
            "INSERT INTO z9prod (Id,Equiv,Weight) VALUES (%1,1,2);"
            "INSERT INTO z9prof (Id,Id2,`Order`,Var,`Desc`,FType,Mandat,IO,FClass,MaxLength,Inherits,Stock) "
            "VALUES ('G-LOT',%1,1,'LOT','Lot',4,2,4,4,20,1,1);"
            "INSERT INTO z9prof (Id,Id2,Var,`Values`,Mandat,IO,MaxLength,Inherits) VALUES "
            "('W1','BOX100','WEIGHT','2.35',2,0,20,0),('W2','BOX150','WEIGHT','3.1',2,0,20,0),"
            "('C1','BOX100','COLOR','red',2,0,20,1),('C2','BOX150','COLOR','red',2,0,20,1);"
            "INSERT INTO z9prpr (Id_Prod1,IO,Id_Prod2,Qt) VALUES ('BOX100',1,%1,0.0004),('BOX150',1,%1,0.5),"
            "('BOX150',1,'BOX150',0.25);"
            "UPDATE z9sche SET Id_Line='PACK' WHERE LENGTH(OrderId)=1;"
            "REPLACE INTO z9mapr (Id,Equiv) VALUES ('PK01-BOX150',0.5),(CONCAT('PK01-',%1),4);"
            "INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,QT,Target) VALUES ('P1','PK01%2','A',1,%1,3,1.6),"
            "('P2','PK01%2','A',1,'PUMP100',1,1000);"
            "CREATE VIEW factors AS SELECT Id product,IF(Id=%1,4,IF(Id='BOX150',0.5,1)) factor FROM z9prod"_s
                .arg(sqlText(material), began));
        window.RefreshMng(u"PK01"_s, window.StrDateTime);
        EXPECT_TRUE(window.ShowIt({.machine = u"PK01"_s}));
        EXPECT_TRUE(other.ShowIt({.machine = u"PK01"_s}));
        materials.load();
        planned.load();
        caller.showModeless();
        caller.setObjectName(u"frmTimeProduct"_s);
    }
    // The view, the setting and the decimal symbol would outlast this fixture. The settings are
    // read again after the row is gone, so that the value doesn't stay in memory.
    ~RandomStockTest() override {
        database().run(u"DROP VIEW IF EXISTS factors;DELETE FROM z9conf WHERE Var='RealTimeDays'"_s);
        settings().read();
        localform::setDecimalSymbol({});
    }

    // --- What people do
    // A material of one of the last pieces is changed, or more of it was used.
    QString enterMaterial(const Tspr &owner) {
        materials.ShowIt({.product = owner.Id_Prod,
                          .owner = owner.Id,
                          .orderId = owner.PN,
                          .machDate = owner.MachDate,
                          .edit = true,
                          .returnTo = &caller});
        const auto text = [&](const QString &name) -> ui::TextBox & {
            return hand::control<ui::TextBox>(materials, name);
        };
        // The limit is drawn once, so the key is pressed one to three times.
        for (int row = below(3); row >= 0; --row)
            hand::key(materials, Qt::Key_Down);
        // On an empty line the product has to come first, and leaving its box is signalled by
        // hand. It is read back afterwards because the line may hold another product than the
        // material.
        if (text(u"txtProductId2"_s).text().isEmpty()) {
            text(u"txtProductId2"_s).setText(material);
            emit text(u"txtProductId2"_s).lostFocus();
        }
        const QString product = text(u"txtProductId2"_s).text();
        // One time in three the amount stays as the window shows it.
        if (below(3) > 0)
            text(u"txtQT"_s).setText(oneOf(quantities));
        if (text(u"txtF"_s).visible())
            text(u"txtF"_s).setText(oneOf(lots));
        // Drawn without regard to whether the line was empty, so a modification may meet a new
        // line and an insertion an existing one.
        const QString command = oneOf({u"cmdIns"_s, u"cmdMod"_s});
        emit hand::control<TarskButton>(materials, command).clicked();
        emit hand::control<TarskButton>(materials, u"cmdAccept"_s).clicked();
        return command + product;
    }
    QString chooseLots(const Tspr &owner) {
        // Without such a material value(0) gives a default record, and the window then opens with
        // that record's Id and target.
        const tsio input =
            record::load<tsio>({.table = u"TSIO"_s,
                                .where = u"Id2=%1 AND Id_Prod=%2"_s.arg(sqlText(owner.Id), sqlText(material)),
                                .orderBy = u"Id"_s})
                .value(0);
        frmStock &stock = the<frmStock>();
        // The target is stored in base units but passed in the machine's: 1.6 / 4 = 0.4.
        stock.ShowIt({.movement = input.Id,
                      .product = material,
                      .orderId = owner.PN,
                      .target = input.Target / unit,
                      .owner = owner.Id,
                      .machine = u"PK01"_s,
                      .weight = 2,
                      .equivalence = unit});
        auto &list = hand::control<ui::DrawGrid>(stock, u"grdStock"_s);
        // Goes upwards from at most the third row to the first. An empty list starts at -1 and is
        // skipped.
        for (int row = std::min(list.rows(), 1 + below(3)) - 1; row >= 0; --row) {
            list.setRow(row);
            emit list.clicked();
            hand::control<ui::TextBox>(stock, u"txtCell"_s).setText(oneOf(quantities));
        }
        // Accepting may be barred by the amounts entered. Whatever happens, the window is
        // cancelled if it is still open, so that it isn't in the way of the next step.
        if (auto &accept = hand::control<TarskButton>(stock, u"cmdAccept"_s); accept.enabled())
            emit accept.clicked();
        if (stock.visible())
            emit hand::control<TarskButton>(stock, u"cmdCancel"_s).clicked();
        return u"lots"_s;
    }
    // Now or some minutes ago.
    QString count() {
        const int lot = below(int(lots.size()));
        // The row Ids come from the lot's place in the list, S1 and V1 for LOT-7A, so a new count
        // replaces the former one of the same spelling. The amount is 20 to 28.
        rows(u"REPLACE INTO z9tsst (Id,DateTime,Id_Prod,QT,Alive) VALUES ('S%1','%2',%3,%4,1);"
             "REPLACE INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('V%1','S%1','G-LOT',%5)"_s.arg(
                 QString::number(lot),
                 VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), -below(2) * below(600)),
                 sqlText(material), QString::number(20 + below(9)), sqlText(lots[lot])));
        return u"count "_s + lots[lot];
    }
    QString deleteMaterial() { // that the pieces don't need
        tsio extra;
        // The outer join finds no need for the product, and only amounts that somebody typed are
        // considered. Without a match MIN gives NULL, no record is read and nothing is deleted.
        // typedIds adds an empty text so that the list in IN (...) is never empty.
        if (extra.GetRecord(rows(
                u"SELECT MIN(t.Id) FROM z9tsio t JOIN z9tspr r ON r.Id=t.Id2 LEFT JOIN z9prpr n "
                "ON n.Id_Prod1=r.Id_Prod AND n.Id_Prod2=t.Id_Prod WHERE n.Qt IS NULL AND t.Id IN (%1)"_s.arg(
                    typedIds()))))
            modIO::DeleteMovement(extra, {.isRecorded = true, .isReported = true});
        return u"without "_s + extra.Id_Prod;
    }

    // Also started beside others, moved, split, ended, opened again and given another number.
    QString changeOrder() {
        sche order;
        order.GetRecordById(oneOf(orders()));
        const QString now = VarnekUtiCommon::GetNowStamp();
        // 4 gives a started, non-recurring order the other number. Otherwise a working order is
        // ended by 1 and paused by 2 to 4, while 0 goes on to start. An order that doesn't work is
        // started by 0 and 1 and saved by the rest, whole with 2 and by half with 3 and 4.
        const int kind = below(5);
        QString error;
        if (kind == 4 && order.Recurring == 0 && !order.Started.isEmpty()) {
            const QString other = order.OrderId == u"A" ? u"B"_s : u"A"_s;
            // The order gets its new number only if its records were moved first; the result of
            // both is handed to runInTransaction.
            runInTransaction([&] {
                return sche::MoveRecords(order.Id, order.OrderId, other) &&
                       sche::UpdateFields(order.Id,
                                          ChangeRecord::update(u"Sche"_s).setKey(u"OrderId"_s, other));
            });
            countedAnew(); // the central station was asked to
        } else if (order.Status == Scst::Working && kind > 0) {
            modScheOperations::SetScheduleStatus(order.Id, kind == 1 ? Scst::Ended : Scst::Paused,
                                                 order.Id_Mach(), now, {}, &error);
        } else if (kind < 2) {
            start(order.Id, kind == 1);
        } else {
            // Half is rounded down, so 1001 gives 500 and the quantity stays whole.
            const double part = kind == 2 ? order.Target : std::floor(order.Target / 2);
            const int result = modScheOperations::SaveWorkingOrder({.order = order.Id,
                                                                    .orderId = order.OrderId,
                                                                    .status = order.Status,
                                                                    .product = order.Id_Prod,
                                                                    .currentMachine = order.Id_Mach(),
                                                                    .machine = oneOf({u"PK01"_s, u"PK02"_s}),
                                                                    .date = order.PlannedDate(),
                                                                    .quantity = part,
                                                                    .orderQuantity = order.Target},
                                                                   error);
            // Only goes into the log of steps: a refused change is allowed, and the checks after
            // the step decide whether it left anything wrong.
            error += QString::number(result);
        }
        return u"order %1 %2 %3 %4"_s.arg(order.Id, QString::number(order.Status), QString::number(kind),
                                          error);
    }

    // One of its periods began earlier or later, and the order takes what others have made since.
    QString correctStart() {
        // Needed for this step only; SHORVAT is logged on again at the end.
        logOn(u"ADMIN"_s);
        sche order;
        order.GetRecordById(oneOf(orders()));
        const QString now = VarnekUtiCommon::GetNowStamp();
        // One day to either side of now, with the order's own status, so that the order can be
        // among the rows searched below.
        planned.ShowIt({.from = VarnekUtiCommon::StampAfter(now, -86400),
                        .to = VarnekUtiCommon::StampAfter(now, 86400),
                        .machine = u"PK01"_s,
                        .line = u"PACK"_s,
                        .refresh = true,
                        .status = order.Status,
                        .search = true,
                        .returnTo = &caller});
        auto &list = hand::control<ui::DrawGrid>(planned, u"grdSchedule"_s);
        for (int row = 0; row < list.rows(); ++row) {
            if (list.cellText(row, sche::ColId) == order.Id)
                hand::click(list, list.cellRect(row, sche::ColOrderId).center());
        }
        const auto press = [&](const QString &name) {
            emit hand::control<TarskButton>(planned, name).clicked();
        };
        press(u"cmdSchePeriods"_s);
        QString start;
        // If the list of periods doesn't appear, nothing is corrected and start stays empty in the
        // log.
        if (auto &periods = hand::control<ui::FlexGrid>(planned, u"mshSchePeriods"_s); periods.visible()) {
            // One of the last three rows is chosen.
            hand::click(periods, periods.cellRect(periods.rows() - 1 - below(3), 5).center());
            const QStringList made =
                rows(u"SELECT RIGHT(MachDate,14) FROM z9tspr WHERE MachDate BETWEEN 'PK01%1' AND 'PK01%2' "
                     "ORDER BY MachDate DESC LIMIT 9"_s.arg(began, now))
                    .split(u'\n');
            // The new start falls one second before, exactly on or one second after a recorded
            // piece, where it is decided whether that piece still belongs to the order. Splitting
            // an empty result gives one empty text, so made[0] exists even when nothing was
            // recorded, and the present time is used instead.
            start = VarnekUtiCommon::StampAfter(made[0].isEmpty() ? now : oneOf(made), below(3) - 1);
            hand::control<ui::TextBox>(planned, u"txtDateFrom"_s).setText(Regional::ToDateStd(start, true));
            hand::control<ui::TextBox>(planned, u"txtTimeFrom"_s)
                .setText(VarnekUtiCommon::StampToTimeText(start));
            press(u"cmdScheUpdQT"_s);
            press(u"cmdSchePeriods"_s);
        }
        logOn(u"SHORVAT"_s);
        return u"order %1 since %2"_s.arg(order.Id, start);
    }

    // As far as the plant has recorded.
    static void moveToHistory() {
        rows(u"UPDATE z9macs SET LastResultWhen='%1' WHERE Id='IM01'"_s.arg(VarnekUtiCommon::GetNowStamp()));
        History history;
        for (int tick = 0; tick < 20; ++tick)
            history.tick();
    }

    // --- What must hold
    QString typedIds() const { return sqlTextList(QStringList(typed.values()) << QString()); }
    // Each query returns rows only for what is wrong, so an empty text means agreement. They read
    // the ever_ tables rather than z9, since moveToHistory may have run just before. The second
    // leaves out a material as soon as one of its entries was typed, and expects a sum of zero for
    // products that the piece doesn't need. The third finds needed materials that are absent or
    // whose MachDate differs from that of their piece, as when only one of them was moved.
    QString materialFaults() const {
        // For BOX150, 7 pieces and 2 packs give (7+24)*0.5 = 15.5. These need 15.5*0.5*4 = 31 base
        // units of the material, which the second query expects.
        return rows(u"SELECT 'formula',Id,QA,QB,QT FROM ever_tspr JOIN factors ON product=Id_Prod WHERE "
                    u"MachDate LIKE "
                    "'PK01%' AND ABS((QA+12*QB)*factor-QT)>1e-6"_s) +
               rows(u"SELECT 'material',r.Id,r.Id_Prod,r.QT,t.Id_Prod,SUM(t.QT) FROM ever_tspr r JOIN "
                    u"ever_tsio t "
                    u"ON "
                    "t.Id2=r.Id JOIN factors ON product=t.Id_Prod LEFT JOIN z9prpr n ON n.Id_Prod1=r.Id_Prod "
                    "AND "
                    "n.IO=t.IO AND n.Id_Prod2=t.Id_Prod WHERE r.Id_Prod LIKE 'BOX%' AND r.MachDate LIKE "
                    "'PK01%' GROUP "
                    "BY r.Id,t.Id_Prod HAVING SUM(t.Id IN (%1))=0 AND "
                    "ABS(SUM(t.QT)-MAX(r.QT*COALESCE(n.Qt,0)*factor))>1e-6"_s.arg(typedIds())) +
               rows(
                   u"SELECT 'missing',r.Id,r.Id_Prod,n.Id_Prod2 FROM ever_tspr r JOIN z9prpr n ON "
                   "n.Id_Prod1=r.Id_Prod LEFT JOIN ever_tsio t ON t.Id2=r.Id AND t.Id_Prod=n.Id_Prod2 AND "
                   "t.MachDate=r.MachDate WHERE r.Id_Prod LIKE 'BOX%' AND r.MachDate LIKE 'PK01%' AND t.Id IS NULL"_s);
    }
    // Compares the whole ordered list of fields, so a missing, doubled or foreign field shows up
    // as well as a wrong value. The outer join and COALESCE keep pieces that have no field at all;
    // without them those would drop out unnoticed.
    static QString fieldFaults() {
        return rows(
            u"SELECT 'fields',r.Id,r.Id_Prod,r.QT,GROUP_CONCAT(Id_Field,'=',Val ORDER BY Id_Field) own FROM "
            u"ever_tspr r "
            "LEFT JOIN ever_prfi f ON f.Id2=r.Id WHERE r.MachDate LIKE 'PK01%' AND r.Id_Prod LIKE "
            "'BOX%' GROUP BY r.Id HAVING COALESCE(own,'')<>IF(r.Id_Prod='BOX100','C1=red,W1=2.35','C2=red,W2=3.1')"_s);
    }
    // A lot should hold what was counted less what was used after its latest count: 24 counted and
    // 1.6 used later leave 22.4. Use in the very second of the count is not taken off, and lots
    // that were never counted are left out. The same is then read from the stock window, and the
    // sum of its rows is compared with the plan.
    QString stockFaults() const {
        const QString expected = rows(
            u"SELECT LOWER(lot),SUM(q) FROM (SELECT s.QT q,v.Val lot FROM z9tsst s JOIN ever_prfi v ON "
            u"v.Id2=s.Id WHERE "
            "s.Id_Prod=%1 UNION ALL SELECT -t.QT,v.Val FROM ever_tsio t JOIN ever_tspr r ON r.Id=t.Id2 JOIN "
            "ever_prfi "
            "v ON "
            "v.Id2=t.Id JOIN (SELECT MAX(DateTime) at,w.Val lot FROM z9tsst s JOIN ever_prfi w ON w.Id2=s.Id "
            "GROUP BY "
            "w.Val) c ON c.lot=v.Val WHERE t.Id_Prod=%1 AND RIGHT(t.MachDate,14)>c.at) m GROUP BY LOWER(lot)"_s
                .arg(sqlText(material)));
        frmStock &stock = the<frmStock>();
        // Opened without a movement or an owner, just to read the list, and cancelled again below.
        stock.ShowIt({.product = material, .machine = u"PK01"_s});
        const auto &list = hand::control<ui::DrawGrid>(stock, u"grdStock"_s);
        QHash<QString, double> shown;
        for (int row = 0; row < list.rows(); ++row)
            shown[list.cellText(row, 0).toLower()] = Regional::CSafeDbl(list.cellText(row, list.cols() - 2));
        emit hand::control<TarskButton>(stock, u"cmdCancel"_s).clicked();
        QStringList faults;
        for (const QString &row : expected.split(u'\n', Qt::SkipEmptyParts)) {
            const QString lot = row.section(u'\t', 0, 0);
            // A lot that the window doesn't show counts as 0, so it is a fault only if more than
            // the tolerance is expected.
            if (std::abs(shown.value(lot) - row.section(u'\t', 1).toDouble()) > 0.002)
                faults << row + u" but "_s + QString::number(shown.value(lot));
        }
        const QList<double> all = shown.values();
        if (std::abs(Gantt::StockQt(material) - std::accumulate(all.begin(), all.end(), 0.0)) > 0.01)
            faults << u"on the plan %1"_s.arg(Gantt::StockQt(material));
        return faults.join(u'\n');
    }
    // Of productions, and of materials that it was told of.
    QStringList reportable() const {
        QStringList all;
        // Pieces are taken as recorded, materials are turned back from base units into the
        // machine's, 1.6 / 4 = 0.4. A material without Id_Sync is left out.
        const QString records =
            rows(u"SELECT Id,PN,Id_Prod,QT FROM ever_tspr WHERE MachDate LIKE 'PK01%' UNION ALL SELECT "
                 u"t.Id,r.PN,t.Id_Prod,"
                 "t.QT/factor FROM ever_tsio t JOIN ever_tspr r ON r.Id=t.Id2 JOIN factors ON "
                 "product=t.Id_Prod WHERE "
                 "t.Id_Sync<>''"_s);
        for (const QString &row : records.split(u'\n', Qt::SkipEmptyParts)) {
            const QStringList cells = row.split(u'\t');
            all << ErpAccounts::entry(cells[0], modCommon::SplitLastDashPart(cells[1]).head, cells[2],
                                      cells[3]);
        }
        all.removeAll(QString()); // too little to be told
        // The lists are compared element by element, so the order must not depend on the query.
        all.sort();
        return all;
    }

    frmIO materials;
    frmViewSchedule planned;
    ui::Form caller;
    ErpAccounts erp;
    QSet<QString> typed; // materials with an amount that somebody has entered
};

} // namespace

TEST_F(RandomStockTest, MaterialsStockAndErpSystemAgreeAfterEachStep) {
    start(u"A"_s);
    QStringList done;
    Refusals refusals(database(), {u"tspr"_s, u"tsio"_s, u"prfi"_s, u"tsco"_s, u"sche"_s, u"scst"_s});
    for (int step = 0; step < 60 && !HasFailure(); ++step) {
        clockwork::step((1 + below(200)) * 1000);
        // One text for each material with Id and amount, so that a row which isn't among the
        // former ones is either new or has another amount.
        const auto stored = [] { return rows(u"SELECT Id,QT FROM z9tsio"_s).split(u'\n'); };
        const QStringList before = stored();
        // 0 counts, 1 chooses lots, 2 deletes, 3 to 5 enter material, 6 to 8 change the ERP
        // system's mood, 9 to 17 record, 18 to 21 change an order, 22 and 23 correct a start. As
        // long as no box was made, 1 to 5 fall through to the ERP branch.
        const int kind = below(24);
        const QString day = VarnekUtiCommon::GetNowStamp().left(8);
        // One of the four latest. With fewer records value() may give a default one, whose empty
        // Id is tested below.
        const Tspr owner = record::load<Tspr>({.table = u"TSPR"_s,
                                               .where = u"MachDate LIKE 'PK01%' AND Id_Prod LIKE 'BOX%'"_s,
                                               .orderBy = u"MachDate DESC,Id"_s,
                                               .limit = 4})
                               .value(below(4));
        // One step in three meets a refusal, except for counts, which are written straight to the
        // tables.
        const QString refused = kind > 0 && below(3) == 0 ? oneOf(refusals.names) : QString();
        refusals.begin(refused);
        if (kind == 0) {
            done << count();
        } else if (kind < 6 && !owner.Id.isEmpty()) {
            done << (kind == 1 ? chooseLots(owner) : kind == 2 ? deleteMaterial() : enterMaterial(owner));
            for (const QString &row : stored()) {
                if (!before.contains(row))
                    typed.insert(row.section(u'\t', 0, 0));
            }
        } else if (kind < 9) {
            // Of the four numbers drawn two become 0, so mood 0 comes up half the time and 1 and 2
            // a quarter each.
            erp.mood = ErpAccounts::Mood(std::max(0, below(4) - 1));
            done << u"ERP %1"_s.arg(int(erp.mood));
            // One hour, or 36 in one case of five, which is certain to pass midnight.
            clockwork::step((below(5) == 0 ? 36 : 1) * 3'600'000);
        } else if (kind > 21) {
            done << correctStart();
        } else if (kind > 17) {
            done << changeOrder();
        } else {
            done << work({oneOf(quantities), QString::number(below(3))});
            // Pieces that are entered again keep what somebody has entered for them.
            for (const QString &row : stored()) {
                // The new rows may have other Ids, so they are recognised by their amount alone.
                const bool isTyped = std::ranges::any_of(before, [&](const QString &former) {
                    return former.section(u'\t', 1) == row.section(u'\t', 1) &&
                           typed.contains(former.section(u'\t', 0, 0));
                });
                if (isTyped)
                    typed.insert(row.section(u'\t', 0, 0));
            }
        }
        // Must come before everything below, which writes to the database itself and would
        // otherwise be refused too.
        refusals.end();
        if (VarnekUtiCommon::GetNowStamp().left(8) != day) {
            moveToHistory();
            window.ShowIt({.machine = u"PK01"_s, .refresh = true}); // the other one stays open
            program().link.lastOpened = Regional::SafeNow();
        }
        // Relies on each branch above having added its entry to the log; a new branch has to do so
        // as well.
        if (!refused.isEmpty())
            done.last() += u" without "_s + refused;
        // What this call finds is dropped, because a refused or corrected step may leave counts to
        // be put right. The second call, in the comparison below, must find nothing.
        if (!refused.isEmpty() || kind > 21)
            countedAnew(); // the central station was asked to
        // Two rounds a second apart, and only while the ERP system answers. In another mood the
        // messages stay open for later steps.
        for (int minute = 0; minute < 2 && erp.mood == ErpAccounts::Fine; ++minute) {
            clockwork::step(1000);
            erpLedger::sendOpen(1000);
        }
        const std::string series = (done.join(u", "_s) + u"\n"_s + told.join(u'|').right(500)).toStdString();
        EXPECT_EQ(orderFaults() + materialFaults() + fieldFaults() + countedAnew(), QString()) << series;
        EXPECT_EQ(stockFaults(), QString()) << series;
        // Rows in these states hold the comparison off, since the accounts can't agree before they
        // have been dealt with.
        if (rows(u"SELECT COUNT(*) FROM z9erpl WHERE State IN (1,2,4)"_s) == u"0") {
            EXPECT_EQ(erp.held(), reportable()) << series;
        }
    }
}
