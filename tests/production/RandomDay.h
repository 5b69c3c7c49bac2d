// Two people record, correct and delete at random while orders come and go, each in a window that knows
// nothing of the other one's.
#pragma once
#include "data/order/Scst.h"
#include "data/order/orderStatus.h"
#include "data/order/sche.h"
#include "station/Monitor.h"
#include "station/workOrders.h"
#include "tests/production/RecordingTest.h"
#include "tests/support/WaitingMessages.h"
#include "tests/support/seed.h"

#include <random>

// Plays a random day on machine PK01 and checks the books against each other. work() does one
// random thing in one of two windows and returns a short text for the log; orderFaults(),
// liveRowFaults() and countedAnew() then return an empty text where all agrees, or else what
// differs. They share the orders A, B and C set up by the constructor, which are found by their
// one-letter numbers. The constructor freezes the clock and nothing here moves it, so a test steps
// it itself if things are to happen at different times.
class RandomDay : public RecordingTest {
protected:
    // The clock is frozen before began is taken, as the orders are stamped with it. A and B share
    // the number A, so quantities must also agree per number; C is recurring with a target of only
    // 5.
    explicit RandomDay(unsigned seed) : random(seedOr(seed)) {
        clockwork::freezeAt(clockwork::localNow());
        began = VarnekUtiCommon::GetNowStamp();
        // With what is history.
        for (const QString &table : {u"tspr"_s, u"tsio"_s, u"prfi"_s, u"sche"_s, u"scst"_s})
            rows(u"CREATE VIEW ever_%1 AS SELECT * FROM z9%1 UNION ALL SELECT * FROM z9%1_h"_s.arg(table));
        rows(u"INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Target,Status,Recurring) VALUES "
             "('A','PK01%1','A','BOX100',1000,1,0),('B','PK01%1','A','BOX100',1000,1,0),"
             "('C','PK01%1','C','BOX150',5,1,1)"_s.arg(began));
        other.load();
        // There are no terminals to tell, so the station's messages to them are dropped.
        monitor.tellTerminals = [](const QString &, const QString &) {};
        monitor.changed(Monitor::Production, u"PK01"_s, {});
        EXPECT_TRUE(other.ShowIt({.machine = u"PK01"_s}));
    }
    // CREATE VIEW fails where a view of that name exists, so they must be gone before the next day
    // on the same database.
    ~RandomDay() override { rows(u"DROP VIEW ever_tspr,ever_tsio,ever_prfi,ever_sche,ever_scst"_s); }
    // Gives 0 to limit-1; the limit must be above 0. The plain remainder repeats the same day for
    // a seed on every platform, which the standard distributions do not promise.
    int below(int limit) { return int(random() % unsigned(limit)); }
    QString oneOf(const QStringList &texts) { return texts[below(int(texts.size()))]; }

    // What worked there pauses, unless both go on together; a recurring order that is complete begins anew.
    static void start(const QString &id, bool alone = true) {
        const QString now = VarnekUtiCommon::GetNowStamp();
        sche order;
        if (!order.GetRecordById(id)) // it is history
            return;
        // The order itself may be among those at work; it is then paused and started again with
        // the same stamp.
        for (const sche &working : sche::ProcessHasOrdersInStatus(order.Id_Mach(), Scst::Working)) {
            if (alone)
                modScheOperations::SetScheduleStatus(working.Id, Scst::Paused, order.Id_Mach(), now, {});
        }
        // After such a reset, orderFaults() counts for a recurring order only what was created
        // since it started.
        modScheOperations::UpdateWorkingOrderStatus(
            {.machine = order.Id_Mach(),
             .order = id,
             .start = now,
             .resetQuantity = order.Recurring != 0 && order.isComplete()});
    }
    // One thing that one of them does, and how to call it. The quantities are those of the formula's
    // variables.
    QString work(const QStringList &quantities) {
        // With a fixed user no number is drawn here, so the same seed leads to another day.
        frmTimeProduct &used = user ? *user : below(2) == 0 ? window : other;
        const auto press = [&](const QString &name) {
            emit hand::control<TarskButton>(used, name).clicked();
        };
        // The signal is sent by hand, as setting the text moves no focus. The index is for boxes
        // that come in a row, such as txtQ.
        const auto write = [&](const QString &name, const QString &text, int index = -1) {
            auto &box = hand::control<ui::TextBox>(used, name, index);
            box.setText(text);
            emit box.lostFocus();
        };
        // Read before anything is pressed: cmdEditProd switches editing both on and off, so it may
        // be pressed only when the mode is the wrong one.
        const bool isEditing = hand::control<TarskButton>(used, u"cmdModify"_s).visible();
        // 13 and 14 fall back on 0 and 1, so starting an order and recording scrap come up twice
        // as often as the other kinds.
        const int kind = below(15) % 13;
        willType(quantities);
        if (kind == 0) {
            start(oneOf({u"A"_s, u"B"_s, u"C"_s, u"C"_s}));
        } else if (kind == 12) { // typed, perhaps for an earlier time and another order
            if (!isEditing)
                press(u"cmdEditProd"_s);
            hand::control<ui::FlexGrid>(used, u"mshProducts"_s).setRow(0);
            write(u"txtProductId"_s, oneOf({u"BOX100"_s, u"BOX150"_s, u"SCRAP"_s}));
            // Goes back by 0 to 599, never into the future.
            write(u"txtTime"_s, VarnekUtiCommon::StampToTimeText(VarnekUtiCommon::StampAfter(
                                    VarnekUtiCommon::GetNowStamp(), -below(600))));
            write(u"txtPN"_s, oneOf({u"A"_s, u"C"_s, orderId, QString()}));
            for (qsizetype i = 0; i < quantities.size(); ++i)
                write(u"txtQ"_s, quantities[i], int(i));
            press(u"cmdInsert"_s);
        } else if (kind < 5) {
            if (isEditing)
                press(u"cmdEditProd"_s);
            press(kind == 1 ? u"cmdIns1Scra"_s : u"cmdIns1Prod"_s);
            // Does nothing if no selection is open.
            choose(u"Nepodarky"_s);
        } else {
            if (!isEditing)
                press(u"cmdEditProd"_s);
            auto &several = hand::control<ui::CheckBox>(used, u"chkMultiselect"_s);
            // Set before the clicks, since it decides whether the second one adds a row or
            // replaces the first.
            several.setValue(kind == 11 ? ui::CheckTicked : ui::CheckClear);
            auto &list = hand::control<ui::FlexGrid>(used, u"mshProducts"_s);
            // One of the last eight rows: of 12 rows, one from 4 to 11. In a short list this can
            // fall below 1 and is raised to 1 for the click, as row 0 is no record.
            const int last = list.rows() - 1 - below(8);
            for (const int row : kind == 11 ? QList{last, last - 1} : QList{last})
                hand::click(list, list.cellRect(std::max(1, row), 1).center());
            if (kind == 5)
                write(u"txtTime"_s, VarnekUtiCommon::StampToTimeText(VarnekUtiCommon::StampAfter(
                                        VarnekUtiCommon::GetNowStamp(), -below(600))));
            else if (kind == 6 || kind == 11)
                write(u"txtPN"_s, oneOf({u"A"_s, u"C"_s, orderId, QString()}));
            else if (kind == 7)
                write(u"txtProductId"_s, oneOf({u"BOX100"_s, u"BOX150"_s, u"SCRAP"_s}));
            // Kinds 8 to 10 write quantities, so a record is also deleted while its entries are
            // already changed.
            for (qsizetype i = 0; i < quantities.size() && kind > 7 && kind < 11; ++i)
                write(u"txtQ"_s, quantities[i], int(i));
            press(kind == 10 ? u"cmdDelete"_s : u"cmdModify"_s);
            if (kind == 10 && below(2) == 0) { // to enter it again
                for (qsizetype i = 0; i < quantities.size(); ++i)
                    write(u"txtQ"_s, quantities[i], int(i));
                press(u"cmdInsert"_s);
            }
            several.setValue(ui::CheckClear);
        }
        // Stopped first, so that the keypad is no longer answered while the remaining events run.
        watch.stop();
        QCoreApplication::processEvents(); // what follows from it comes before anybody presses again
        // Kind 8 with 5 and 2 gives 8:5+2.
        return QString::number(kind) + u':' + quantities.join(u'+');
    }
    // Empty when all agrees. The views include history, so an order or record that was moved there
    // still counts.
    QString orderFaults() const {
        // First each order against its own rows, good less scrap: 30 and 12 with 2 scrap must give
        // 40. Then each number against the records entered for it since its first work on PK01,
        // with SCRAP negative. If it never worked there, since is '9', which sorts after every
        // stamp, so no record matches and the number is left out.
        return rows(u"SELECT 'order',o.Id,o.QT,SUM(IF(o.Recurring=0 OR "
                    u"s.Created>=o.Started,s.Qt-s.Qt_Scrap,0)) "
                    "m FROM ever_sche o JOIN ever_scst s ON s.Id2=o.Id WHERE LENGTH(o.OrderId)=1 GROUP BY "
                    "o.Id "
                    "HAVING "
                    "ABS(o.QT-m)>1e-6"_s) +
               rows(u"SELECT 'number',n.OrderId,n.made,SUM(IF(r.Id_Prod='SCRAP',-r.QT,r.QT)) m FROM "
                    "(SELECT o.OrderId,SUM(s.Qt-s.Qt_Scrap) made,MIN(IF(s.Status=2 AND "
                    "s.Id_Mach='PK01',s.Created,'9')) since FROM "
                    "ever_sche o JOIN ever_scst s ON s.Id2=o.Id WHERE %1 GROUP BY "
                    "o.OrderId) n "
                    "JOIN "
                    "ever_tspr r ON r.PN=n.OrderId AND r.MachDate>=CONCAT('PK01',n.since) GROUP BY n.OrderId "
                    "HAVING ABS(n.made-m)>1e-6"_s.arg(isCounted));
    }
    // The central station hears what has changed, and must not need more to know what the machine makes.
    QString liveRowFaults() {
        const QStringList sent = messagesToCentral();
        // Only what is new since the last call; messages of other kinds are skipped but still
        // count as heard.
        for (const QString &message : sent.mid(heard)) {
            const QStringList parts = message.split(u'|');
            if (parts[0] == u"[IC]" || (parts[0] == u"[SR]" && parts[1] == u"0"))
                monitor.changed(Monitor::Production, parts[2], parts[3]);
        }
        heard = sent.size();
        monitor.renew();
        const QString known = rows(u"SELECT LastResultId,Id_Prod,Id_ProdSince FROM z9macs WHERE Id='PK01'"_s);
        // Newest first, and the higher Id first within one second, so that row 0 is the last good
        // record.
        const QStringList good =
            rows(u"SELECT r.Id,Id_Prod,RIGHT(MachDate,14) FROM z9tspr r JOIN z9prod p ON "
                 "p.Id=Id_Prod AND ProdType=0 WHERE MachDate LIKE 'PK01%' ORDER BY "
                 "MachDate DESC,r.Id DESC"_s)
                .split(u'\n');
        const auto cell = [&](qsizetype row, int column) { return good[row].section(u'\t', column, column); };
        // Walks back to where the present product began: for BOX150, BOX150, BOX100, BOX150 it
        // stops at row 1, as the older BOX150 was another run.
        qsizetype first = 0;
        while (first + 1 < good.size() && cell(first + 1, 1) == cell(0, 1))
            ++first;
        const QString is = QStringList{cell(0, 0), cell(0, 1), cell(first, 2)}.join(u'\t');
        return known == is ? QString() : u"live "_s + known + u" but "_s + is;
    }
    static QStringList orders() {
        return rows(u"SELECT Id FROM z9sche WHERE LENGTH(OrderId)=1 ORDER BY Id"_s).split(u'\n');
    }
    // What the central station changes when it counts the orders.
    static QString countedAnew() {
        // Rounded, so that tiny differences of floating point do not pass for a change.
        const QString quantities = u"SELECT Id,ROUND(QT,4) FROM z9sche WHERE "_s + isCounted;
        const QString told = rows(quantities);
        for (const QString &id : orders())
            workOrders::recompute(id);
        const QString counted = rows(quantities);
        return told == counted ? QString() : told + u" -> "_s + counted;
    }

    // Nobody counts what is entered for a number once one of its orders is history.
    inline static const QString isCounted =
        u"LENGTH(OrderId)=1 AND OrderId NOT IN (SELECT OrderId FROM z9sche_h)"_s;
    std::mt19937 random;
    QString began;
    frmTimeProduct other;
    // When set, work() uses this window alone.
    frmTimeProduct *user = nullptr; // nobody else works
    Monitor monitor{1};
    // How many messages to the central station liveRowFaults() has already passed on.
    qsizetype heard = 0;
};
