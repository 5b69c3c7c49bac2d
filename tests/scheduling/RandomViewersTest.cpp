// Two people start, stop, cancel, split and move the same orders at random, each in a list that doesn't show
// what the other one has just done, while the ERP system is away at times.
#include "core/system/OptionState.h"
#include "data/record/erpLedger.h"
#include "production/onePiece.h"
#include "station/workOrders.h"
#include "tests/scheduling/ViewScheduleTest.h"
#include "tests/support/HttpServer.h"
#include "tests/support/seed.h"

#include <QUrlQuery>

#include <mutex>
#include <random>

// Both lists, window and other, work on one database. act() reloads a list just now and then, so a
// button is often pressed on rows that the other viewer has changed meanwhile. Whatever the
// program makes of that, the three checks after the step must return an empty text.
class RandomViewersTest : public ViewScheduleTest {
protected:
    RandomViewersTest() {
        clockwork::freezeAt({{2027, 1, 12}, {8, 0}, Qt::UTC});
        database().run(u"DELETE FROM z9tspr;DELETE FROM z9tsio;DELETE FROM z9caut;"
                       "UPDATE z9macs SET LastResultId=''"_s); // no station keeps it up to date
        for (const auto &[id, machine] : {std::pair(u"A"_s, u"IM03"_s), std::pair(u"B"_s, u"IM03"_s),
                                          std::pair(u"C"_s, u"IM03"_s), std::pair(u"D"_s, u"IM04"_s)})
            addOrder(id, machine, {Scst::Scheduled});
        // Gives each order half its target in PA66. The 'material' query in contradictions()
        // expects this ratio after splits and moves as well.
        database().run(
            u"INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,Target) SELECT CONCAT('I',Id),MachDate,"
            "Id,1,'PA66',Target/2 FROM z9sche"_s);
        program().link.Integration = 1;
        program().link.IntegrationURL = erp.address();
        program().options->ERPMessages = 1 << modInterfaceClient::Schedules;
        other.load();
        QObject::connect(&keypad, &QTimer::timeout, &keypad, [this] { answer(); });
        // act() doesn't answer the number entry itself. A timer of 0 ms fires whenever the event
        // loop runs, so answer() gets its turn while the entry is open.
        keypad.start(0);
    }
    int any(int count) { return int(random() % unsigned(count)); }

    // Where to, and how many.
    void answer() {
        auto &entry = the<frmEnterNumber>();
        if (!entry.visible())
            return;
        auto &list = hand::control<ui::ListBox>(entry, u"lstSelect"_s);
        // There is no break, so the last match wins. The dash after the machine keeps IM03 from
        // matching a longer name that begins alike.
        for (int i = 0; list.visible() && i < list.listCount(); ++i) {
            if (list.list(i).startsWith(u"MOULD-"_s) || list.list(i).startsWith(machine + u'-'))
                list.setListIndex(i);
        }
        if (!list.visible() && any(2))
            hand::control<ui::TextBox>(entry, u"txtText"_s)
                .setText(QStringList{u"0.0004"_s, u"30"_s, u"500"_s}[any(3)]);
        const bool isLeft = any(8) == 0;
        emit hand::control<TarskButton>(entry, isLeft ? u"cmdCancel"_s : u"cmdEnter"_s).clicked();
    }
    QString act() {
        // Kept in a member because answer() needs it later to choose the destination.
        machine = any(2) ? u"IM03"_s : u"IM04"_s;
        if (any(4) == 0)
            return recordOnePiece(machine).isStored ? u"makes at "_s + machine : QString();
        frmViewSchedule &used = any(2) ? window : other;
        // A visible list is reloaded in one of three cases. Otherwise it stays as it was, which is
        // how the viewers come to act on outdated rows.
        if (!used.visible() || any(3) == 0)
            used.ShowIt({.from = hoursFromNow(-300),
                         .to = hoursFromNow(300),
                         .refresh = true,
                         .status = any(3) ? int(frmViewSchedule::EveryStatus) : int(Scst::Ended),
                         .search = true,
                         .returnTo = &caller});
        auto &list = hand::control<ui::DrawGrid>(used, u"grdSchedule"_s);
        auto &several = hand::control<ui::CheckBox>(used, u"chkMultiselect"_s);
        several.setValue(any(3) == 0 ? ui::CheckTicked : ui::CheckClear);
        // One click, or three when several rows may be chosen, and a row can be hit twice. An
        // empty list is skipped, as any(0) would divide by zero.
        for (int i = several.isTicked() ? 3 : 1; i > 0 && list.rows() > 0; --i)
            hand::click(list, list.cellRect(any(list.rows()), sche::ColOrderId).center());
        const char *names[] = {"cmdStartWO", "cmdStartWO",   "cmdStartWO", "cmdPause",
                               "cmdEnd",     "cmdPrefinish", "cmdCancel",  "cmdAssign"};
        const QString name = QString::fromLatin1(names[any(std::size(names))]);
        for (int i = 0; i < 3; ++i)
            messages.answers << (any(6) ? VarnekLan::Yes : VarnekLan::No);
        // Emitting the signal would work on a disabled button too, so this is asked first.
        if (auto &button = hand::control<TarskButton>(used, name); button.enabled())
            emit button.clicked();
        messages.answers.clear();
        return name + u' ' + messages.texts.join(u'|');
    }

    static QString contradictions() {
        // An order's status is that of its newest period. LEFT(MachDate,4) is the machine, IM03 or
        // IM04, where at most one order works. However often an order is split, its parts are
        // above 0 and add up to 100, say 70 and 30. An estimate exists exactly while the status is
        // below 4. The LEFT JOIN turns missing material into 0, so that is reported as well.
        return database().run(u"SELECT 'status',Id FROM z9sche o WHERE Status<>(SELECT Status FROM z9scst "
                              u"WHERE Id2=o.Id "
                              "ORDER BY Created DESC,Id DESC LIMIT 1)"_s) +
               database().run(u"SELECT 'together',GROUP_CONCAT(Id) FROM z9sche WHERE Status=2 GROUP BY "
                              "LEFT(MachDate,4) HAVING COUNT(*)>1"_s) +
               database().run(
                   u"SELECT 'target',OrderId FROM z9sche GROUP BY OrderId HAVING MIN(Target)<=0 OR "
                   "ABS(SUM(Target)-100)>1e-6"_s) +
               database().run(u"SELECT 'estimate',Id FROM z9sche WHERE (Status<4)<>(EstiDateTime<>'')"_s) +
               database().run(u"SELECT 'material',o.Id FROM z9sche o LEFT JOIN z9tsio t ON t.Id2=o.Id AND "
                              "t.MachDate=o.MachDate WHERE ABS(COALESCE(t.Target,0)*2-o.Target)>1e-6"_s);
    }
    static QString wronglyCounted() {
        const QString quantities = u"SELECT Id,ROUND(QT,4) FROM z9sche ORDER BY Id"_s;
        const QString told = database().run(quantities);
        // The orders are read from the table because splitting adds some that aren't known
        // beforehand.
        for (const sche &order : record::load<sche>({.table = u"Sche"_s}))
            workOrders::recompute(order.Id);
        const QString counted = database().run(quantities);
        return told == counted ? QString() : told + u" -> "_s + counted;
    }
    // It doesn't know the parts that were split off.
    QString wrongAtErp() {
        isAway = false;
        erpLedger::sendOpen();
        QString wrong;
        // Locked after sending and not before, because the server's handler needs the same mutex
        // to reply.
        const std::scoped_lock lock(mutex);
        for (const auto &[id, status] : heard.asKeyValueRange()) {
            if (sche::GetStatusById(id) != status)
                wrong += id + u' ' + QString::number(status);
        }
        return wrong;
    }

    std::mt19937 random{seedOr(4)};
    QString machine;
    std::mutex mutex;
    QHash<QString, int> heard; // statuses by order
    std::atomic<bool> isAway = false;
    HttpServer erp{[this](const QByteArray &request) {
        // The second word of a request such as GET /?id=A&status=2 HTTP/1.1 is the address with
        // its query. From it A is noted with status 2, and a later message for A replaces that.
        const QUrlQuery query(QUrl(QString::fromLatin1(request.split(' ').value(1))));
        const std::scoped_lock lock(mutex);
        if (isAway)
            return QByteArray();
        heard[query.queryItemValue(u"id"_s, QUrl::FullyDecoded)] = query.queryItemValue(u"status"_s).toInt();
        return HttpServer::answer(200, "OK", "[0]");
    }};
    QTimer keypad;
    frmViewSchedule other;
};

TEST_F(RandomViewersTest, OrdersStayWhole) {
    QStringList steps;
    for (int i = 0; i < 80 && !HasFailure(); ++i) {
        clockwork::step(1000 * (1 + any(1200)));
        messages.texts.clear();
        isAway = any(4) == 0;
        steps << act();
        EXPECT_EQ(contradictions() + wronglyCounted() + wrongAtErp(), QString())
            << steps.join(u'\n').toStdString();
    }
    // wrongAtErp() compares just the orders that were heard of, so without a single message it
    // would find nothing wrong.
    EXPECT_GT(heard.size(), 0);
}
