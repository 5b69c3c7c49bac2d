// Two people record, correct and delete at random while orders come and go, each in a window that knows
// nothing of the other one's. After each step orders, materials and consumption agree with what was recorded,
// and the central station counts the same.
#include "data/order/Scst.h"
#include "data/order/orderStatus.h"
#include "data/order/sche.h"
#include "station/workOrders.h"
#include "tests/production/RecordingTest.h"

#include <random>

class RandomDayTest : public RecordingTest {
protected:
    RandomDayTest() {
        clockwork::freezeAt(clockwork::localNow());
        clockwork::step(2000); // the plant's last record is of this second
        began = VarnekUtiCommon::GetNowStamp();
        rows(u"INSERT INTO z9comd (Id,ConsMin,IO) VALUES ('BOX100-POWER-20240101000000',0.5,0),"
             "('BOX150-POWER-20240101000000',0.25,0);"
             "INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Target,Status,Recurring) VALUES "
             "('A','PK01%1','A','BOX100',1000,1,0),('B','PK01%1','A','BOX100',1000,1,0),"
             "('C','PK01%1','C','BOX150',5,1,1)"_s.arg(began));
        other.load();
        EXPECT_TRUE(other.ShowIt({.machine = u"PK01"_s}));
    }
    // What worked pauses; a recurring order that is complete begins anew.
    static void start(const QString &id) {
        const QString now = VarnekUtiCommon::GetNowStamp();
        for (const sche &working : sche::ProcessHasOrdersInStatus(u"PK01"_s, Scst::Working))
            modScheOperations::SetScheduleStatus(working.Id, Scst::Paused, u"PK01"_s, now, {});
        sche order;
        ASSERT_TRUE(order.GetRecordById(id));
        modScheOperations::UpdateWorkingOrderStatus(
            {.stamp = now,
             .machine = u"PK01"_s,
             .order = id,
             .product = order.Id_Prod,
             .previousStart = order.Started,
             .start = now,
             .resetQuantity = order.Recurring != 0 && order.isComplete()});
    }
    QString faults() const {
        return rows(u"SELECT 'order',o.Id,o.QT,SUM(IF(o.Recurring=0 OR "
                    u"s.Created>=o.Started,s.Qt-s.Qt_Scrap,0)) "
                    "m FROM z9sche o JOIN z9scst s ON s.Id2=o.Id WHERE LENGTH(o.Id)=1 GROUP BY o.Id HAVING "
                    "ABS(o.QT-m)>1e-6"_s) +
               rows(
                   u"SELECT 'number',n.OrderId,n.made,SUM(IF(r.Id_Prod='SCRAP',-r.QT,r.QT)) m FROM "
                   "(SELECT o.OrderId,SUM(s.Qt-s.Qt_Scrap) made,MIN(IF(s.Status=2,s.Created,'9')) since FROM "
                   "z9sche o JOIN z9scst s ON s.Id2=o.Id WHERE LENGTH(o.Id)=1 GROUP BY o.OrderId) n JOIN "
                   "z9tspr r ON r.PN=n.OrderId AND r.MachDate>=CONCAT('PK01',n.since) GROUP BY n.OrderId "
                   "HAVING ABS(n.made-m)>1e-6"_s) +
               rows(u"SELECT 'material',r.Id,r.Id_Prod,r.QT,GROUP_CONCAT(t.Id_Prod,t.QT) FROM z9tspr r LEFT "
                    "JOIN z9tsio t ON t.Id2=r.Id WHERE r.MachDate BETWEEN 'PK01%1' AND 'PK019' AND r.Id_Prod "
                    "LIKE 'BOX%' GROUP BY "
                    "r.Id HAVING COUNT(t.Id)<>1 OR MAX(ABS(t.QT-r.QT))>1e-6 OR "
                    "MAX(t.MachDate)<>MAX(r.MachDate) "
                    "OR MAX(t.Id_Prod)<>REPLACE(r.Id_Prod,'BOX','PUMP')"_s.arg(began)) +
               rows(u"SELECT 'power',r.Id,r.Id_Prod,r.QT,SUM(c.Cons) m FROM z9tspr r JOIN z9tsco c ON "
                    "c.Link=CONCAT('TSPR',r.Id) GROUP BY r.Id HAVING "
                    "ABS(m-r.QT*IF(r.Id_Prod='BOX100',0.5,0.25))>1e-4"_s);
    }

    static QString countedAnew() {
        const QString quantities = u"SELECT Id,ROUND(QT,4) FROM z9sche WHERE LENGTH(Id)=1"_s;
        const QString told = rows(quantities);
        for (const char *id : {"A", "B", "C"})
            workOrders::recompute(QString::fromLatin1(id));
        const QString counted = rows(quantities);
        return told == counted ? QString() : told + u" -> "_s + counted;
    }

    QString began;
    frmTimeProduct other;
};

TEST_F(RandomDayTest, AllSumsAgreeAfterEachStep) {
    std::mt19937 random(3);
    const auto below = [&](int limit) { return int(random() % unsigned(limit)); };
    const auto oneOf = [&](const QStringList &texts) { return texts[below(int(texts.size()))]; };
    QStringList done;
    for (int step = 0; step < 60 && !HasFailure(); ++step) {
        clockwork::step((1 + below(200)) * 1000);
        frmTimeProduct &used = below(2) == 0 ? window : other;
        const auto press = [&](const QString &name) {
            emit hand::control<TarskButton>(used, name).clicked();
        };
        const auto write = [&](const QString &name, const QString &text, int index = -1) {
            auto &box = hand::control<ui::TextBox>(used, name, index);
            box.setText(text);
            emit box.lostFocus();
        };
        const bool isEditing = hand::control<TarskButton>(used, u"cmdModify"_s).visible();
        const int kind = below(14) % 12;
        const QString quantity = QString::number(1 + below(20));
        done << QString::number(kind) + u':' + quantity;
        willType({quantity});
        if (kind == 0) {
            start(oneOf({u"A"_s, u"B"_s, u"C"_s, u"C"_s}));
        } else if (kind == 11) { // typed, perhaps for an earlier time and another order
            if (!isEditing)
                press(u"cmdEditProd"_s);
            hand::control<ui::FlexGrid>(used, u"mshProducts"_s).setRow(0);
            write(u"txtProductId"_s, oneOf({u"BOX100"_s, u"BOX150"_s, u"SCRAP"_s}));
            write(u"txtTime"_s, VarnekUtiCommon::StampToTimeText(VarnekUtiCommon::StampAfter(
                                    VarnekUtiCommon::GetNowStamp(), -below(600))));
            write(u"txtPN"_s, oneOf({u"A"_s, u"C"_s, orderId, QString()}));
            write(u"txtQ"_s, quantity, 0);
            press(u"cmdInsert"_s);
        } else if (kind < 5) {
            if (isEditing)
                press(u"cmdEditProd"_s);
            press(kind == 1 ? u"cmdIns1Scra"_s : u"cmdIns1Prod"_s);
            choose(u"Nepodarky"_s);
        } else {
            if (!isEditing)
                press(u"cmdEditProd"_s);
            auto &list = hand::control<ui::FlexGrid>(used, u"mshProducts"_s);
            hand::click(list, list.cellRect(std::max(1, list.rows() - 1 - below(8)), 1).center());
            if (kind == 5)
                write(u"txtTime"_s, VarnekUtiCommon::StampToTimeText(VarnekUtiCommon::StampAfter(
                                        VarnekUtiCommon::GetNowStamp(), -below(600))));
            else if (kind == 6)
                write(u"txtPN"_s, oneOf({u"A"_s, u"C"_s, orderId, QString()}));
            else if (kind == 7)
                write(u"txtProductId"_s, oneOf({u"BOX100"_s, u"BOX150"_s, u"SCRAP"_s}));
            else
                write(u"txtQ"_s, quantity, 0);
            press(kind == 10 ? u"cmdDelete"_s : u"cmdModify"_s);
        }
        watch.stop();
        EXPECT_EQ(faults() + countedAnew(), QString())
            << done.join(u' ').toStdString() << told.join(u'|').toStdString();
    }
    EXPECT_GT(ownRecords().count(u'\n'), 5);
}
