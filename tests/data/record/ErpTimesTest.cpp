// How long a machine worked and stood for its orders: what the ERP system has heard agrees with the time
// line, whatever people correct afterwards.
#include "core/db/runInTransaction.h"
#include "core/lang/MessageWindow.h"
#include "core/system/OptionState.h"
#include "data/order/Scst.h"
#include "data/order/orderHistory.h"
#include "data/order/orderOfPieces.h"
#include "data/record/erpLedger.h"
#include "data/record/timeUsageChange.h"
#include "tests/data/record/StopsFixture.h"
#include "tests/support/ErpAccounts.h"
#include "tests/support/Texts.h"
#include "tests/support/seed.h"

#include <random>

using namespace Qt::StringLiterals;

// Compares two accounts of the same minutes. worked() derives them from the time line and the
// order statuses, told() from the reports that the ErpAccounts object holds, and both use the same
// keys, so that a test can compare their texts. tellClosed() plays the central station and must
// have run before the first comparison. The constructor lays out the orders and periods; the tests
// then change them, let erpLedger::sendOpen() deliver what is open, and compare again.
class ErpTimesTest : public StopsFixture {
protected:
    // Orders of a night and a morning. C works beside B for an hour, E is an urgent one, F goes on.
    ErpTimesTest() {
        useTexts();
        // Swallows the notices that changes may raise; the destructor puts the window back to its
        // default state.
        messageWindow().showNotice = [](const QString &, int) {};
        database().run(u"INSERT INTO z9mach (Id) VALUES ('M1');INSERT INTO z9pema VALUES ('A','M1');"
                       "INSERT INTO z9macs (Id) VALUES ('M1');INSERT INTO z9pers (Id) VALUES ('A')"_s);
        // Times are day, hour and minute: 052200 is 22:00 on the 5th. D has two rows because E
        // interrupts it.
        const struct {
            QString order, start, end;
        } works[] = {{u"A"_s, u"052200"_s, u"060130"_s}, {u"B"_s, u"060130"_s, u"060500"_s},
                     {u"C"_s, u"060300"_s, u"060400"_s}, {u"D"_s, u"060500"_s, u"060800"_s},
                     {u"E"_s, u"060800"_s, u"060900"_s}, {u"D"_s, u"060900"_s, u"061000"_s},
                     {u"F"_s, u"061000"_s, {}}};
        for (const auto &work : works) {
            // IGNORE is needed for D, whose second row would insert the same Id again.
            database().run(u"INSERT IGNORE INTO z9sche (Id,OrderId,MachDate,Status) VALUES "
                           "('%1','%1','M1%2',2)"_s.arg(work.order, stamp(work.start)));
            note(work.order, Scst::Working, work.start);
            // At 060800 D is merely paused, as it goes on at 060900; its second end closes it. F
            // has no end and stays at work.
            if (!work.end.isEmpty())
                note(work.order, work.order == u"D" && work.end == u"060800" ? Scst::Paused : Scst::Ended,
                     work.end);
        }
        // The periods are cut where an order begins or ends, but the failure from 06:20 to 06:40
        // lies within the first stretch of D.
        add({u"M1 052200 RUN 060130"_s, u"M1 060130 RUN 060300"_s, u"M1 060300 RUN 060400"_s,
             u"M1 060400 RUN 060500"_s, u"M1 060500 RUN 060620"_s, u"M1 060620 FAI 060640"_s,
             u"M1 060640 RUN 060800"_s, u"M1 060800 RUN 060900"_s, u"M1 060900 RUN 061000"_s,
             u"M1 061000 RUN -"_s});
        program().options->ERPMessages = 0xFF;
        program().link.Integration = 1;
        // Reports go to the fixture's own ErpAccounts object, where told() reads them.
        program().link.IntegrationURL = erp.address();
    }
    ~ErpTimesTest() override { messageWindow() = {}; }
    // Writes one status of an order. Ids count up from S1 in the order of the calls, and
    // SomebodyCorrectsWhenOrdersWorked relies on that: A has S1 and S2, B begins with S3. The
    // remembered answers go, since a new status can close an order at moments that were asked
    // about before.
    void note(const QString &order, int status, const QString &time) {
        m_closed.clear();
        database().run(
            u"INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES ('S%1','%2','M1',%3,'%4')"_s.arg(
                QString::number(++m_notes), order, QString::number(status), stamp(time)));
    }
    static QList<Tstu> periods() { return Tstu::LoadPeriod(u"M1"_s, stamp(u"052200"_s), stamp(u"082359"_s)); }
    // Of an order that is over; else empty.
    QString closedAt(const QString &moment) {
        // worked() asks for every minute of a production, so answers are remembered, the empty
        // ones too. Whoever changes a status without note() has to clear them.
        const auto known = m_closed.constFind(moment);
        if (known != m_closed.constEnd())
            return *known;
        const auto order = orderOfPieces::atWork(u"M1"_s, moment);
        // It takes both an order at work at the moment and a later stop of it. Without an order,
        // or with one that still runs, the answer is empty.
        const bool isClosed = order && Scst::OrderWasStoppedAfter(order->Id, moment);
        return m_closed[moment] = isClosed ? order->OrderId : QString();
    }
    // The central station tells what a closed order has that nobody has told.
    void tellClosed() {
        for (const Tstu &one : periods()) {
            // A period is told whole for the order at work when it began, even if it runs on into
            // the next order.
            const QString order = closedAt(one.StartTime());
            // Leaves out what has an Id_Sync already, what is still open and what belongs to no
            // closed order.
            if (!one.Id_Sync.isEmpty() || one.EndTime.isEmpty() || order.isEmpty())
                continue;
            QString id, error;
            EXPECT_EQ(ModConsData::SendSyncProductionPerformance({.machine = u"M1"_s,
                                                                  .orderId = order,
                                                                  .timeUsage = one.Id,
                                                                  .quantity = double(one.Secs),
                                                                  .unit = u"SEC"_s,
                                                                  .start = one.StartTime(),
                                                                  .end = one.EndTime},
                                                                 true, id, error),
                      modInterfaceClient::Accepted);
            // Keeping the returned id makes the next call skip this period.
            database().run(u"UPDATE z9tstu SET Id_Sync='%1' WHERE Id='%2';"
                           "DELETE FROM z9erpl WHERE Link='TSTU%2'"_s.arg(id, one.Id)); // it keeps no ledger
        }
    }
    static bool isProduction(const Tstu &one) { return one.Id_TU == u"RUN"_s || one.Id_TU == u"SET"_s; }

    // Minutes by order: production is of what the machine worked on, a stop of what it began in.
    QMap<QString, int> worked() {
        // Walks through each closed period minute by minute; an open one adds nothing. Comparing
        // stamps as text works because they all have the same length.
        QMap<QString, int> minutes;
        for (const Tstu &one : periods()) {
            for (QString at = one.StartTime(); !one.EndTime.isEmpty() && at < one.EndTime;
                 at = VarnekUtiCommon::StampAfter(at, 60)) {
                // A run that passes a change of orders is divided there, since each minute asks
                // for its own order. A stop asks for its beginning alone: one from 01:20 to 01:50
                // would give A thirty minutes and B none, though A ends at 01:30.
                const QString order = closedAt(isProduction(one) ? at : one.StartTime());
                if (!order.isEmpty())
                    ++minutes[order + (isProduction(one) ? u" made"_s : u" stood"_s)];
            }
        }
        return minutes;
    }
    QMap<QString, int> told() {
        QMap<QString, int> minutes;
        const QList<Tstu> all = periods();
        // Sorts each report by its period. One whose period has disappeared counts as gone, and
        // one for an order that is not closed counts as wrong if its seconds differ from the
        // period's. worked() has no such keys, so either makes the comparison fail. The others add
        // their whole minutes to the order named in the report.
        for (const QString &report : erp.held()) {
            const QStringList parts = report.split(u' '); // id, order, product, seconds
            const auto one = std::ranges::find(all, parts[0], &Tstu::Id);
            if (one == all.end())
                ++minutes[u"gone "_s + report];
            else if (!closedAt(one->StartTime()).isEmpty())
                minutes[parts[1] + (isProduction(*one) ? u" made"_s : u" stood"_s)] += parts[3].toInt() / 60;
            else if (parts[3].toInt() != one->Secs)
                ++minutes[u"wrong "_s + report];
        }
        return minutes;
    }
    // QMap is sorted by key, so equal maps give equal texts, and a failure shows both in words.
    static std::string text(const QMap<QString, int> &minutes) {
        QStringList all;
        for (const auto &[of, count] : minutes.asKeyValueRange())
            all << of + u' ' + QString::number(count);
        return all.join(u", "_s).toStdString();
    }

    ErpAccounts erp;
    // Answers of closedAt() by moment, valid until a status changes.
    QHash<QString, QString> m_closed;

private:
    int m_notes = 0;
};

// Makes up to forty random changes, as people and terminals might, and compares after each of
// them.
TEST_F(ErpTimesTest, ItAgreesWithTheTimeLine) {
    tellClosed();
    EXPECT_EQ(text(told()), text(worked()));
    // Taking the raw numbers of the engine modulo the limit gives the same walk with every
    // standard library for a given seed; the distributions of the library do not promise that. The
    // limit must be above zero.
    std::mt19937 random(seedOr(5));
    const auto below = [&](int limit) { return int(random() % unsigned(limit)); };
    // The steps so far, printed on failure so that the walk can be followed.
    QStringList done;
    char16_t order = u'F'; // at work
    // Stops at the first failure, because later steps would build on a state that is already
    // wrong.
    for (int step = 0; step < 40 && !HasFailure(); ++step) {
        if (below(6) == 0) { // the next order
            clockwork::step(3600'000 * (1 + below(2)));
            const QString now = VarnekUtiCommon::GetNowStamp();
            const QString time = now.mid(6, 6);
            // Cuts the time line at the change of orders, with the machine going on as it was.
            Tstu::Insert(now, {u"M1"_s, now, {}, periods().last().Id_TU, u"A"_s}, {});
            // The end has to be noted before tellClosed(), which passes over orders that are still
            // at work.
            note(QString(order), Scst::Ended, time);
            tellClosed();
            // Half of the time 1 to 90 minutes pass before the next order, so that a stretch
            // without any order arises.
            if (below(2) == 0) { // later
                clockwork::step(60'000 * (1 + below(90)));
                const QString start = VarnekUtiCommon::GetNowStamp();
                Tstu::Insert(start, {u"M1"_s, start, {}, u"RUN"_s, u"A"_s}, {});
            }
            ++order;
            database().run(
                u"INSERT INTO z9sche (Id,OrderId,MachDate,Status) VALUES ('%1','%1','M1%2',2)"_s.arg(
                    QString(order), VarnekUtiCommon::GetNowStamp()));
            note(QString(order), Scst::Working, VarnekUtiCommon::GetNowStamp().mid(6, 6));
            done << u"next "_s + order + u' ' + time + u' ' + VarnekUtiCommon::GetNowStamp().mid(6, 6);
            // Gives the new order ten minutes of its own before something is corrected.
            clockwork::step(600'000);
        }
        const QList<Tstu> all = periods();
        // One of the last eight periods; with fewer of them the index is held at the first.
        const Tstu chosen = all[std::max(0, int(all.size()) - 1 - below(8))];
        // Moves a moment by -40 to +39 minutes.
        const auto around = [&](const QString &moment) {
            return VarnekUtiCommon::StampAfter(moment, 60 * (below(80) - 40));
        };
        // Begins as a copy of the chosen period, so that each kind below replaces just what it is
        // about.
        modMain::TimeUsageChange change{.machine = u"M1"_s,
                                        .stamp = VarnekUtiCommon::GetNowStamp(),
                                        .start = chosen.StartTime(),
                                        .end = chosen.EndTime,
                                        .timeUsage = chosen.Id_TU,
                                        .nowInWindow = true,
                                        .syncWithErp = true};
        // 0 enters a new period, 1 moves the start and 2 the end, 3 deletes, 4 divides and 5
        // changes the usage. A period of at most 120 seconds is not divided but modified.
        const int kind = below(6);
        if (kind == 0 || kind > 3)
            change.timeUsage = QStringList{u"FAI"_s, u"RUN"_s, u"IDL"_s, u"HOL"_s}[below(4)];
        // The start stays at least a minute behind the present. The end, cut off at the present,
        // is then still at least a minute after it.
        const QString latest = VarnekUtiCommon::StampAfter(change.stamp, -60);
        if (kind == 0 || kind == 1)
            change.start = std::clamp(around(chosen.StartTime()), stamp(u"052200"_s), latest);
        if (kind == 0 || (kind < 3 && !chosen.EndTime.isEmpty()))
            change.end =
                std::min(VarnekUtiCommon::StampAfter(change.start, 60 * (1 + below(90))), change.stamp);
        done << QString::number(kind) + u' ' + chosen.Id + u' ' + change.timeUsage + u' ' +
                    change.start.mid(6, 6) + u'-' + change.end.mid(6, 6);
        // In about a third of the steps the ERP system cannot be reached during the change. A
        // deletion may then be refused; with the system there it has to succeed.
        erp.mood = below(3) == 0 ? ErpAccounts::Away : ErpAccounts::Fine;
        bool launched = false;
        // Where a period is divided, the cut falls inside it: 180 seconds allow below(2), which is
        // a cut after one or two minutes.
        if (kind == 0)
            EXPECT_FALSE(ChangeMachineTimeUsage(change, launched).id.isEmpty());
        else if (kind == 3)
            EXPECT_TRUE(DeletePeriod(chosen, change) || erp.mood == ErpAccounts::Away);
        else if (kind == 4 && chosen.Secs > 120)
            EXPECT_TRUE(DividePeriod(
                chosen, VarnekUtiCommon::StampAfter(change.start, 60 * (1 + below(chosen.Secs / 60 - 1))),
                change));
        else
            ModifyPeriod(chosen, change, launched);
        erp.mood = ErpAccounts::Fine;
        // Sets up to two of the newest held entries back to the state in which a change was broken
        // off. The sending below has to settle them too.
        if (below(4) == 0) // a terminal has lost its current during a change
            database().run(u"UPDATE z9erpl SET State=%1 WHERE State=%2 ORDER BY Id DESC LIMIT 2"_s.arg(
                QString::number(ErpL::BeingChanged), QString::number(ErpL::Held)));
        clockwork::step(60'000);
        // Repeats until nothing is left to send, since the accounts need to agree only then.
        while (erpLedger::sendOpen(1000)) {
        }
        EXPECT_EQ(text(told()), text(worked())) << done.join(u'\n').toStdString() << '\n'
                                                << periodsOf(u"M1"_s).toStdString();
    }
}

// The machine went on over the change of orders, and the first one got all the time.
TEST_F(ErpTimesTest, AStopDividesWhatWasMadeForSeveralOrders) {
    // P1 now runs from 22:00 to 03:00, which is 18000 seconds, over the end of A at 01:30.
    database().run(
        u"DELETE FROM z9tstu WHERE Id='P2';UPDATE z9tstu SET EndTime='%1',Secs=18000 WHERE Id='P1'"_s.arg(
            stamp(u"060300"_s)));
    // Tells all 300 minutes for A, the order at the start. The accounts disagree at this point, so
    // nothing is compared before the stop.
    tellClosed();
    modMain::TimeUsageChange stop{.machine = u"M1"_s,
                                  .stamp = stamp(u"1200"_s),
                                  .start = stamp(u"052330"_s),
                                  .end = stamp(u"052340"_s),
                                  .timeUsage = u"FAI"_s,
                                  .syncWithErp = true};
    bool launched = false;
    // Ten minutes of stop within the time of A: of this stretch 200 minutes made and 10 stood must
    // remain for A, and the 90 after 01:30 must go over to B.
    ChangeMachineTimeUsage(stop, launched);
    clockwork::step(1000);
    erpLedger::sendOpen();
    EXPECT_EQ(text(told()), text(worked()));
}

TEST_F(ErpTimesTest, SomebodyCorrectsWhenOrdersWorked) {
    tellClosed();
    // The periods are the Ids that note() gave out. Their order matters: B moves away before A is
    // prolonged, and E is shortened before D resumes earlier, so at no step are the two at work
    // together. In between, 01:30 to 02:20 belongs to nobody.
    const struct {
        QString order, period, start;
    } corrections[] = {{u"B"_s, u"S3"_s, u"060220"_s},  // begins later,
                       {u"A"_s, u"S2"_s, u"060220"_s},  // and the one before has gone on until then
                       {u"E"_s, u"S10"_s, u"060830"_s}, // ends earlier
                       {u"D"_s, u"S11"_s, u"060830"_s},
                       {u"F"_s, u"S13"_s, u"061030"_s}}; // still works
    for (const auto &[order, period, start] : corrections) {
        std::optional<orderHistory::Overlap> other;
        // The update is handed over as a function, so that correct() decides when it runs, within
        // one transaction.
        EXPECT_TRUE(runInTransaction([&] {
            return orderHistory::correct(
                order,
                [&] {
                    return Scst::Update(period,
                                        ChangeRecord::update(u"Scst"_s).set(u"Created"_s, stamp(start)));
                },
                other);
        }));
        // The status was changed without note(), so the remembered answers have to be dropped
        // here.
        m_closed.clear();
        clockwork::step(1000);
        while (erpLedger::sendOpen()) {
        }
        EXPECT_EQ(text(told()), text(worked())) << order.toStdString();
    }
}
