// The plant and an ERP system that keeps accounts, refuses at times and is away at others.
#include "data/record/erpLedger.h"
#include "core/db/runInTransaction.h"
#include "core/lang/MessageWindow.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/OptionState.h"
#include "core/system/ScopeGuard.h"
#include "data/order/Scst.h"
#include "data/order/productTypes.h"
#include "data/order/sche.h"
#include "data/record/movementChange.h"
#include "data/record/productionRegistration.h"
#include "data/recordChanges.h"
#include "production/productionChange.h"
#include "scheduling/periodProduction.h"
#include "tests/production/ProductionTest.h"
#include "tests/support/ErpAccounts.h"
#include "tests/support/Refusals.h"
#include "tests/support/waitUntil.h"

#include <QRandomGenerator>
#include <QScopeGuard>

using namespace Qt::StringLiterals;

namespace {

// Runs production entries, corrections, deletions and order moves against a simulated ERP system
// and checks that both sides end with the same records. A test sets erp.mood to say how the system
// answers, changes records through the plant's own functions, and compares erp.held() with
// plant(). What could not be delivered waits as rows in z9erpl, which open() counts and
// erpLedger::sendOpen() delivers. Time is part of the state: most tests freeze the clock, so
// waiting reports come due through clockwork::step(), and the usual order is Away or Refuses,
// change, Fine, step, sendOpen, compare.
class ErpLedgerTest : public ProductionTest {
protected:
    ErpLedgerTest() {
        program().options->ERPMessages = 0xFF;
        program().options->ERPIgnoreErrors = true;
        program().link.Integration = 1;
        // The member erp is constructed before this body runs, so its address is already known
        // here although it is declared at the end of the class.
        program().link.IntegrationURL = erp.address();
    }
    // Rows by other authors stay out of the comparison. No sort order is asked for here, so the
    // first() and last() of the tests depend on the order in which load returns the rows.
    static QList<Tspr> records() {
        return record::load<Tspr>({.table = u"TSPR"_s, .where = u"Id_Author='SHORVAT'"_s});
    }
    // Builds the lines that erp.held() is compared with: record, order, product and quantity. The
    // order loses its last dash part, so a record of "Ø 7-10" appears under "Ø 7". A quantity of 0
    // gives no line, which makes a correction to 0 equal to a deletion in the comparison.
    static QStringList plant() {
        QStringList all;
        for (const Tspr &made : records()) {
            if (made.Qt != 0)
                all << QStringList{made.Id, modCommon::SplitLastDashPart(made.PN).head, made.Id_Prod,
                                   QString::number(made.Qt)}
                           .join(u' ');
        }
        // The comparison is between ordered lists, so the lines must not depend on the order in
        // which the rows were loaded.
        all.sort();
        return all;
    }
    // Rows of z9erpl in other states do not count, so 0 does not mean that the table is empty.
    static int open() { return rows(u"SELECT COUNT(*) FROM z9erpl WHERE State IN (1,2,4)"_s).toInt(); }
    // Moves the clock on by one second first, so that entries made under a frozen clock still get
    // different stamps. Tests that reckon with time must count this second for each add().
    static modScheOperations::ProductionEntry pieces(const QString &orderId, double quantity) {
        clockwork::step(1000);
        modScheOperations::ProductionEntry entry;
        entry.machine = u"PK01"_s;
        entry.product = u"BOX100"_s;
        entry.record = modCommon::MakeUniqueName(u"T"_s);
        entry.stamp = VarnekUtiCommon::GetNowStamp();
        entry.orderId = orderId;
        entry.quantity = quantity;
        return entry;
    }
    // Expects that the record is stored in the plant, whatever the ERP system answers. That is why
    // it can be used in any mood.
    static void add(const QString &orderId, double quantity) {
        modScheOperations::ProductionEntry entry = pieces(orderId, quantity);
        EXPECT_TRUE(modScheOperations::RegisterProduction(entry).isStored);
    }
    // Changes order and quantity and keeps all else, the time included. The result is not checked,
    // because the random tests also call this when a refusal is a proper outcome.
    static void correct(const Tspr &before, const QString &orderId, double quantity) {
        ChangedProduction change{.before = before, .after = before, .isReported = true};
        change.after.PN = orderId;
        change.after.Qt = quantity;
        RewriteProduction(change);
    }
    // Counts the unseen entries of level 15 in z9regi, which is how the tests tell whether a
    // person is called upon.
    static QString unread() { return rows(u"SELECT COUNT(*) FROM z9regi WHERE Level=15 AND Viewed=''"_s); }
    ErpAccounts erp;
};

} // namespace

// It was told that an order moves, and then it could not.
TEST_F(ErpLedgerTest, WhereAnOrderStaysIsToldUntilItIsHeard) {
    const QString order = rows(u"SELECT Id FROM z9sche ORDER BY Id LIMIT 1"_s);
    erp.mood = ErpAccounts::Away;
    erpLedger::tellPlace(order);
    erp.mood = ErpAccounts::Fine;
    EXPECT_TRUE(erpLedger::sendOpen());
    EXPECT_TRUE(erp.lastRequest().contains("ScheReschedule")) << erp.lastRequest().toStdString();
    // This count has no filter on State: once the place has been heard, the row has to be gone and
    // not merely settled.
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9erpl"_s), u"0"_s);
}

TEST_F(ErpLedgerTest, ACorrectionCountsOnceWhateverTheErpSystemDoes) {
    clockwork::freezeAt(clockwork::localNow());
    add(u"X1"_s, 100);
    EXPECT_EQ(erp.held(), plant());
    erp.mood = ErpAccounts::Away;
    correct(records().first(), u"X1"_s, 130);
    EXPECT_EQ(open(), 2) << "100 to take back, 130 to send";
    EXPECT_EQ(unread(), u"0"_s) << "nobody needs to do anything";
    // The second correction meets a first one that still waits. The ERP system holds 100 for X1
    // and knows nothing of the 130, so in the end it must have the 140 for X2 and neither of the
    // others.
    correct(records().first(), u"X2"_s, 140);
    erp.mood = ErpAccounts::Fine;
    clockwork::step(1000);
    erpLedger::sendOpen();
    EXPECT_EQ(erp.held(), plant());
    EXPECT_EQ(open(), 0);
    EXPECT_EQ(unread(), u"0"_s);
}

TEST_F(ErpLedgerTest, WhatOurDatabaseRefusesCountsNoMoment) {
    clockwork::freezeAt(clockwork::localNow());
    add(u"X1"_s, 100);
    // The constraint lets the 100 pass and refuses precisely the quantity of the correction below,
    // so the failure comes from the plant's database while the ERP system is willing.
    database().run(u"ALTER TABLE z9tspr ADD CONSTRAINT few CHECK (QT<>131.25)"_s);
    database().run(u"CREATE TRIGGER stays BEFORE DELETE ON z9tspr FOR EACH ROW SIGNAL SQLSTATE '45000'"_s);
    const auto end = qScopeGuard([] { database().run(u"DROP TRIGGER stays"_s); });
    correct(records().first(), u"X2"_s, 131.25);
    EXPECT_EQ(erp.held(), plant());
    EXPECT_EQ(DeleteProduction(records().first(), modMain::GoodProduct, true), DeleteResult::Failed);
    EXPECT_EQ(erp.held(), plant());
    // Two empty lists would be equal as well. The size shows that the refused deletion left the
    // record on both sides.
    EXPECT_EQ(erp.held().size(), 1);
    EXPECT_EQ(open(), 0);
    EXPECT_EQ(unread(), u"0"_s);
}

TEST_F(ErpLedgerTest, AMaterialThatStaysAfterAllIsToldAgain) {
    clockwork::freezeAt(clockwork::localNow());
    database().run(u"INSERT INTO z9mapr (Id,Equiv) VALUES ('PK01-PA179',4)"_s);
    add(u"X1"_s, 100);
    const Tspr made = records().first();
    // The movement belongs to the production through Id2 and shares its MachDate, which is how the
    // deletion of the production further down comes upon it.
    tsio added{
        .Id = u"IO1"_s, .MachDate = made.MachDate, .Id2 = made.Id, .IO = 1, .Id_Prod = u"PA179"_s, .Qt = 7};
    const modIO::MovementChange how{
        .orderId = u"X1"_s, .isRecorded = true, .isReported = true, .equivalence = 4};
    QString ignored;
    EXPECT_TRUE(modIO::AddMovement(added, how, {}, ignored));
    const QStringList held = erp.held();
    // The ERP system gets the quantity divided by the equivalence: 7 / 4 = 1.75.
    EXPECT_EQ(held.value(1), u"IO1 X1 PA179 1.75"_s);
    const auto refuse = [](const QString &operation) {
        // Each call replaces the trigger of the same name. After refuse(UPDATE) deletions are
        // possible again, and one DROP at the end is enough.
        database().run(u"CREATE OR REPLACE TRIGGER stays BEFORE %1 ON z9tsio FOR EACH ROW SIGNAL SQLSTATE "
                       "'45000'"_s.arg(operation));
    };
    const auto end = qScopeGuard([] { database().run(u"DROP TRIGGER stays"_s); });
    refuse(u"DELETE"_s);
    EXPECT_EQ(modIO::DeleteMovement(added, how), modIO::DeletedMovement::Failed);
    EXPECT_EQ(erp.held(), held);
    // The trigger is on z9tsio and not on z9tspr: the production cannot go because its material
    // cannot, and the ERP system must hold both as before.
    EXPECT_EQ(DeleteProduction(made, modMain::GoodProduct, true), DeleteResult::Failed);
    EXPECT_EQ(erp.held(), held);

    // What the ERP system counts by itself, since nobody has entered anything else.
    tsio usual = added;
    usual.Id = u"IO2"_s;
    usual.Id_Sync.clear();
    // Stored directly and without an Id_Sync, so the ERP system has not been told of this
    // movement. The refused change below must not make it appear there.
    ASSERT_TRUE(record::sendNew(usual));
    refuse(u"UPDATE"_s);
    tsio other = usual;
    other.Qt = 9;
    EXPECT_FALSE(modIO::ChangeMovement(usual, other, how, ignored));
    EXPECT_EQ(erp.held(), held);
    EXPECT_EQ(open(), 0);
}

TEST_F(ErpLedgerTest, WhatIsDeletedWhileTheErpSystemIsAwayIsTakenBackLater) {
    clockwork::freezeAt(clockwork::localNow());
    const modIO::MovementChange how{
        .orderId = u"X1"_s, .isRecorded = true, .isReported = true, .equivalence = 4};
    QList<tsio> materials;
    // Two productions of 100 with one material each, 7 and 0.4, give the ERP system four entries.
    for (const double quantity : {7.0, 0.4}) {
        add(u"X1"_s, 100);
        const Tspr made = records().last();
        materials << tsio{.Id = u"IO"_s + QString::number(quantity),
                          .MachDate = made.MachDate,
                          .Id2 = made.Id,
                          .IO = 1,
                          .Id_Prod = u"PA179"_s,
                          .Qt = quantity};
        QString ignored;
        ASSERT_TRUE(modIO::AddMovement(materials.last(), how, {}, ignored));
    }
    erp.mood = ErpAccounts::Refuses;
    // A refusal is an answer, so the plant keeps its record. Below, the same deletion succeeds
    // while the system is away, because then the taking back can wait.
    EXPECT_EQ(DeleteProduction(records().first(), modMain::GoodProduct, true), DeleteResult::Failed);
    EXPECT_EQ(modIO::DeleteMovement(materials.last(), how), modIO::DeletedMovement::Failed);
    erp.mood = ErpAccounts::Away;
    told.clear();
    QStringList notices;
    // Replaces the notice handler until the end of the test, so that notices as well as messages
    // are caught. The deletions must cause neither.
    const ScopedValue<std::function<void(const QString &, int)>> listening(
        messageWindow().showNotice, [&](const QString &text, int) { notices << text; });
    EXPECT_EQ(DeleteProduction(records().first(), modMain::GoodProduct, true), DeleteResult::Deleted);
    EXPECT_EQ(modIO::DeleteMovement(materials.last(), how), modIO::DeletedMovement::Deleted);
    EXPECT_EQ(told + notices, QStringList());
    // Nothing has been heard yet, so the four entries are still there although the plant has
    // deleted its records.
    EXPECT_EQ(erp.held().size(), 4);
    erp.mood = ErpAccounts::Fine;
    clockwork::step(1000);
    erpLedger::sendOpen();
    EXPECT_EQ(erp.held(), plant());
    // Of the four entries, the first production goes with its material, and so does the material
    // of the second. The second production remains.
    EXPECT_EQ(erp.held().size(), 1);
    EXPECT_EQ(open(), 0);
}

// Nobody needs to hear there of orders whose machine reports nothing.
TEST_F(ErpLedgerTest, OrdersOfOtherMachinesLeaveNothingOpen) {
    const QString order = rows(u"SELECT Id FROM z9sche WHERE MachDate LIKE 'PK01%' LIMIT 1"_s);
    clockwork::freezeAt(clockwork::localNow());
    erp.mood = ErpAccounts::Away;
    EXPECT_FALSE(erpLedger::tellStatus(order, Scst::Paused, true));
    // Taken after the one attempt that may reach out. The comparison at the end of the test thus
    // covers everything that follows, sendOpen() included.
    const qsizetype asked = erp.asked();
    database().run(u"UPDATE z9mach SET InterIgn=1 WHERE Id='PK01'"_s);
    EXPECT_TRUE(erpLedger::tellStatus(order, Scst::Paused, true));
    EXPECT_EQ(open(), 1) << "from before";
    clockwork::step(1000);
    // The mood is still Away. The row from before is settled without a request, because the
    // machine is ignored by now.
    erpLedger::sendOpen();
    EXPECT_EQ(open(), 0);
    program().link.Integration = 0;
    // MachDate is otherwise a machine followed by a time. With the time alone the order belongs to
    // no machine, and there is nobody to tell.
    database().run(u"UPDATE z9sche SET MachDate='20240101080000' WHERE Id='%1'"_s.arg(order));
    EXPECT_TRUE(erpLedger::tellStatus(order, Scst::Paused, true));
    EXPECT_EQ(erp.asked(), asked);
    EXPECT_EQ(unread(), u"0"_s);
}

TEST_F(ErpLedgerTest, BothSidesAgreeAfterAnyChanges) {
    clockwork::freezeAt(clockwork::localNow());
    // The fixed seed repeats the same course in each run, so a step named in a failure can be
    // found again. One more or one less draw changes all the steps after it.
    QRandomGenerator chance(7);
    for (int step = 0; step < 60; ++step) {
        // Of the draws 0 to 5, the four from 0 to 3 become mood 0, while 4 gives mood 1 and 5
        // gives mood 2.
        erp.mood = ErpAccounts::Mood(std::max(0, chance.bounded(6) - 3));
        const QList<Tspr> all = records();
        const QString orderId = u'X' + QString::number(chance.bounded(3));
        // 0 adds, 3 deletes, 1 and 2 correct. Without records there is nothing to correct or
        // delete, so the step has to add.
        const int what = all.isEmpty() ? 0 : chance.bounded(4);
        if (what == 0)
            add(orderId, chance.bounded(1, 50));
        else if (what == 3)
            DeleteProduction(all[chance.bounded(all.size())], modMain::GoodProduct, true);
        else
            correct(all[chance.bounded(all.size())], orderId, chance.bounded(0, 50));
        // While something is open the two sides may differ, so they are compared just in the steps
        // that leave nothing waiting.
        if (open() == 0) {
            ASSERT_EQ(erp.held(), plant()) << "step " << step;
        }
    }
    erp.mood = ErpAccounts::Fine;
    // Reports that have failed are put off, so one call is not enough: hours pass between the
    // rounds to let them come due.
    for (int hour = 0; hour < 3; ++hour) {
        clockwork::step(3'600'000);
        erpLedger::sendOpen(1000);
    }
    // What was refused waits for a person: entering it again is enough.
    for (const Tspr &made : records()) {
        // A quantity without an Id_Sync has not been accepted. Correcting the record to its own
        // values sends it once more.
        if (made.Qt != 0 && made.Id_Sync.isEmpty())
            correct(made, made.PN, made.Qt);
    }
    EXPECT_EQ(erp.held(), plant());
    EXPECT_EQ(open(), 0);
}

// A second one begins while the ERP system answers the first.
TEST_F(ErpLedgerTest, BothSidesAgreeAfterTwoPeopleMeetAtARecord) {
    clockwork::freezeAt(clockwork::localNow());
    QRandomGenerator chance(3);
    const auto change = [&](const Tspr &made) {
        if (chance.bounded(2) == 0)
            DeleteProduction(made, modMain::GoodProduct, true);
        else
            correct(made, u"X1"_s, chance.bounded(0, 9));
    };
    for (int round = 0; round < 25; ++round) {
        add(u"X1"_s, 10);
        const Tspr made = records().last();
        bool isSecondDone = false;
        // Fires after 0 to 2 milliseconds with the same copy of the record, so the second change
        // may find it already altered or deleted by the first.
        QTimer::singleShot(chance.bounded(3), [&] {
            change(made);
            isSecondDone = true;
        });
        change(made);
        // The timer's function refers to variables of this round. The round must not end before it
        // has run.
        EXPECT_TRUE(waitUntil([&] { return isSecondDone; }));
        clockwork::step(3'600'000);
        while (erpLedger::sendOpen()) {
        }
        ASSERT_EQ(erp.held(), plant()) << round;
    }
}

// An order is renumbered and back while the ERP system is away or refuses: it may know again what it holds.
TEST_F(ErpLedgerTest, BothSidesAgreeAfterOrdersGotTheirNumberBack) {
    clockwork::freezeAt(clockwork::localNow());
    erp.knowsRepeats = true;
    const QString id = rows(u"SELECT o.Id FROM z9sche o JOIN z9macs m ON m.PN=o.OrderId WHERE m.Id='PK01'"_s);
    const QStringList numbers{rows(u"SELECT OrderId FROM z9sche WHERE Id='%1'"_s.arg(id)), u"N1-10"_s};
    QRandomGenerator chance(9);
    for (int step = 0; step < 80; ++step) {
        // Here the draws 0, 1 and 2 become mood 0, so three steps in five find that mood.
        erp.mood = ErpAccounts::Mood(std::max(0, chance.bounded(5) - 2));
        const QList<Tspr> all = records();
        const QString present = rows(u"SELECT OrderId FROM z9sche WHERE Id='%1'"_s.arg(id));
        // 0 adds, 1 deletes, 2 and 3 renumber the order, 4 delivers some of what waits, 5 corrects
        // a quantity.
        const int what = all.isEmpty() ? 0 : chance.bounded(6);
        if (what == 0) {
            add(present, chance.bounded(1, 5));
        } else if (what == 1) {
            DeleteProduction(all[chance.bounded(all.size())], modMain::GoodProduct, true);
        } else if (what < 4) {
            const QString &other = numbers[present == numbers[0] ? 1 : 0];
            // The records and the order's own number change together or not at all. If one of the
            // two fails, records would otherwise stand under a number that the order does not
            // have.
            EXPECT_TRUE(runInTransaction([&] {
                return sche::MoveRecords(id, present, other) &&
                       sche::UpdateFields(id, ChangeRecord::update(u"Sche"_s).set(u"OrderId"_s, other));
            }));
        } else if (what == 4) {
            clockwork::step(1000);
            erpLedger::sendOpen(chance.bounded(1, 10));
        } else {
            const Tspr &one = all[chance.bounded(all.size())];
            correct(one, one.PN, chance.bounded(0, 5));
        }
        if (open() == 0 && erp.mood == ErpAccounts::Fine) {
            ASSERT_EQ(erp.held(), plant()) << "step " << step << " does " << what;
        }
    }
    erp.mood = ErpAccounts::Fine;
    for (int hour = 0; hour < 3; ++hour) {
        clockwork::step(3'600'000);
        erpLedger::sendOpen(1000);
    }
    for (const Tspr &made : records()) { // what was refused waits for a person
        if (made.Qt != 0 && made.Id_Sync.isEmpty())
            correct(made, made.PN, made.Qt);
    }
    EXPECT_EQ(erp.held(), plant());
    EXPECT_EQ(open(), 0);
}

// It counts them by itself, also when it has refused to hear of a correction.
TEST_F(ErpLedgerTest, MaterialsThatItWasNotToldStayUntold) {
    clockwork::freezeAt(clockwork::localNow());
    add(u"X1"_s, 5);
    const Tspr made = records().first();
    tsio material{.Id = u"IO-1"_s,
                  .MachDate = made.MachDate,
                  .Id2 = made.Id,
                  .IO = tsio::Input,
                  .Id_Prod = u"PA179"_s,
                  .Qt = 3};
    // Goes to the database without modIO, so the ERP system hears nothing of this material.
    EXPECT_TRUE(record::sendNew(material));
    tsio more = material;
    more.Qt = 4;
    QString ignored;
    erp.mood = ErpAccounts::Refuses;
    EXPECT_FALSE(modIO::ChangeMovement(
        material, more, {.orderId = u"X1"_s, .isRecorded = true, .isReported = true}, ignored));
    erp.mood = ErpAccounts::Fine;
    correct(made, u"X1"_s, 7);
    clockwork::step(3'600'000);
    erpLedger::sendOpen();
    // The lines of plant() are productions, so equality also means that IO-1 was not sent along
    // with the corrected pieces.
    EXPECT_EQ(erp.held(), plant());
}

TEST_F(ErpLedgerTest, PiecesThatGetALaterTimeWereMadeSinceThoseBefore) {
    clockwork::freezeAt(clockwork::localNow());
    add(u"X1"_s, 5);
    const QString before = records().first().DateTime();
    clockwork::step(600'000);
    add(u"X1"_s, 6);
    // Leaves room for the later time: if the first record is at t, the second is at t + 601 s and
    // moves to t + 901 s, while the clock already shows t + 1201 s.
    clockwork::step(600'000);
    const Tspr made = record::load<Tspr>({.table = u"TSPR"_s, .where = u"PN='X1' AND QT=6"_s}).value(0);
    ChangedProduction change{.before = made, .after = made, .isReported = true};
    change.after.MachDate = made.Machine() + VarnekUtiCommon::StampAfter(made.DateTime(), 300);
    EXPECT_EQ(RewriteProduction(change), ChangeResult::Changed);
    // The start reaches back to the record before, at t, and does not move along with the new
    // time.
    EXPECT_EQ(erpLedger::lastTold(u"TSPR"_s, made.Id)->start, before);
}

// Also what it has not heard of yet, and how long the machine stood for the order.
TEST_F(ErpLedgerTest, AnOrderWithAnotherNumberTakesItsRecordsAlong) {
    clockwork::freezeAt(clockwork::localNow());
    // The columns come separated by tabs: order[0] is the Id of the order, order[1] its number.
    const QStringList order =
        rows(u"SELECT o.Id,o.OrderId FROM z9sche o JOIN z9macs m ON m.PN=o.OrderId WHERE m.Id='PK01'"_s)
            .split(u'\t');
    add(order.value(1), 100);
    add(u"X1"_s, 7);
    const QString period = rows(u"SELECT MAX(Id) FROM z9tstu WHERE MachDate LIKE 'PK01%'"_s);
    QString syncId, error;
    EXPECT_EQ(modInterfaceClient::ReportErpSyncResult({.machine = u"PK01"_s,
                                                       .orderId = order.value(1),
                                                       .timeUsage = period,
                                                       .newSeconds = 60,
                                                       .quiet = true},
                                                      syncId, error),
              modInterfaceClient::Accepted);
    erp.mood = ErpAccounts::Away;
    // Waits unheard under the old number when the order is renumbered, beside the 100 and the 60
    // seconds that have already been accepted.
    add(order.value(1), 0.5);
    EXPECT_TRUE(runInTransaction([&] { return sche::MoveRecords(order[0], order.value(1), u"Ø 7-10"_s); }));
    erp.mood = ErpAccounts::Fine;
    clockwork::step(1000);
    erpLedger::sendOpen();
    EXPECT_EQ(erp.held(), QStringList(ErpAccounts::entry(period, u"Ø 7"_s, {}, u"60"_s)) + plant());
    EXPECT_EQ(open(), 0);
    EXPECT_EQ(unread(), u"0"_s);
}

// It keeps no ledger, and neither did former versions.
TEST_F(ErpLedgerTest, AndWhatTheCentralStationHasTold) {
    clockwork::freezeAt(clockwork::localNow());
    const QStringList order =
        rows(u"SELECT o.Id,o.OrderId FROM z9sche o JOIN z9macs m ON m.PN=o.OrderId WHERE m.Id='PK01'"_s)
            .split(u'\t');
    add(order.value(1), 100);
    add(u"X1"_s, 7);
    QString syncId, error;
    EXPECT_EQ(modInterfaceClient::ReportErpSyncResult(
                  {.machine = u"PK01"_s, .orderId = order.value(1), .timeUsage = u"T"_s, .newSeconds = 60},
                  syncId, error),
              modInterfaceClient::Accepted);
    // With z9erpl emptied, the Id_Sync in the records is the trace that remains of what was told.
    // The period is entered with the syncId just received, so that it can be moved like the
    // pieces.
    rows(
        u"INSERT INTO z9tstu (Id,MachDate,Id_TU,EndTime,Secs,Id_Sync) VALUES "
        "('T','PK01%1','FAI','%1',60,'%2');DELETE FROM z9erpl"_s.arg(VarnekUtiCommon::GetNowStamp(), syncId));
    EXPECT_TRUE(runInTransaction([&] { return sche::MoveRecords(order[0], order.value(1), u"Ø 7-10"_s); }));
    clockwork::step(1000);
    erpLedger::sendOpen();
    EXPECT_EQ(erp.held(), plant() + QStringList(ErpAccounts::entry(u"T"_s, u"Ø 7"_s, {}, u"60"_s)));
    EXPECT_EQ(open(), 0);
}

// People may record pieces for it all the same.
TEST_F(ErpLedgerTest, SoDoesAnOrderThatHasNotBegun) {
    clockwork::freezeAt(clockwork::localNow());
    rows(u"INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Status,Created) VALUES "
         "('N','PK02%1','N-10','BOX100',1,'%1')"_s.arg(VarnekUtiCommon::GetNowStamp()));
    // The order is planned on PK02, but pieces() enters them on PK01, so they cannot be found
    // through the order's machine.
    add(u"N-10"_s, 32);
    EXPECT_TRUE(runInTransaction([] { return sche::MoveRecords(u"N"_s, u"N-10"_s, u"Ø 7-10"_s); }));
    clockwork::step(1000);
    erpLedger::sendOpen();
    EXPECT_EQ(erp.held(), plant());
    EXPECT_TRUE(erp.held().value(0).contains(u"Ø 7"_s));
}

// Whoever repairs an order's periods gives it what was recorded for another one.
TEST_F(ErpLedgerTest, WhatWaitsFollowsToTheOrderThatHasWorked) {
    clockwork::freezeAt(clockwork::localNow());
    // Taken once before the loop, so the period of the second round also covers the records that
    // the first one has booked to X2.
    const QString start = VarnekUtiCommon::GetNowStamp();
    for (const QString &orderId : {u"X2"_s, u"X3"_s}) {
        add(u"X1"_s, 10);
        erp.mood = ErpAccounts::Away;
        add(u"X1"_s, 20);
        clockwork::step(1000);
        const OrderPeriod period{u"PK01"_s, start, VarnekUtiCommon::GetNowStamp(), orderId, u"BOX100"_s};
        QString error;
        EXPECT_FALSE(cancelOthersAtErp(period, error));
        erp.mood = ErpAccounts::Fine;
        // X2 stops at the failed attempt, while for X3 a second one succeeds. So tellOthersAgain()
        // has to restore the entries after a failed and after a completed cancellation.
        EXPECT_TRUE(orderId == u"X2" || cancelOthersAtErp(period, error)) << error.toStdString();
        tellOthersAgain(period); // the first attempt has failed
        clockwork::step(1000);
        erpLedger::sendOpen();
        EXPECT_EQ(erp.held(), plant());
        // The entries are taken back at the ERP system first, then the plant books the records to
        // the order in a transaction. Both sides agree again after the next sendOpen().
        EXPECT_TRUE(cancelOthersAtErp(period, error)) << error.toStdString();
        EXPECT_TRUE(runInTransaction([&] { return bookToOrder(period, error); })) << error.toStdString();
        clockwork::step(1000);
        erpLedger::sendOpen();
        EXPECT_EQ(erp.held(), plant());
        EXPECT_EQ(open(), 0);
    }
}

// What only waits needs nobody, but each one that is refused waits for a person.
TEST_F(ErpLedgerTest, RefusedRecordsOfAnotherNumberAreAllTold) {
    clockwork::freezeAt(clockwork::localNow());
    const QStringList order =
        rows(u"SELECT o.Id,o.OrderId FROM z9sche o JOIN z9macs m ON m.PN=o.OrderId WHERE m.Id='PK01'"_s)
            .split(u'\t');
    add(order.value(1), 100);
    add(order.value(1), 7);
    EXPECT_TRUE(runInTransaction([&] { return sche::MoveRecords(order[0], order.value(1), u"N-10"_s); }));
    EXPECT_EQ(unread(), u"0"_s);
    erp.mood = ErpAccounts::Refuses;
    clockwork::step(1000);
    erpLedger::sendOpen(10);
    // Two records were moved and each gets a notice of its own, one for both would not do.
    EXPECT_EQ(unread(), u"2"_s);
}

// A day's reports wait: whoever brings the next one neither waits for them nor loses one.
TEST_F(ErpLedgerTest, WhatIsOpenFollowsOneByOne) {
    clockwork::freezeAt(clockwork::localNow());
    erp.mood = ErpAccounts::Away;
    for (int i = 0; i < 6; ++i)
        add(u"X1"_s, 10 + i);
    erp.mood = ErpAccounts::Fine;
    // Nothing calls sendOpen() in this test: the first report that gets through has to set the six
    // waiting ones going.
    add(u"X1"_s, 30);
    qsizetype before = erp.asked(), mostAtOnce = 0;
    EXPECT_TRUE(waitUntil([&] {
        const qsizetype now = erp.asked();
        // Counts the requests since the last look. At most two at a time shows that the reports
        // follow each other and do not go out in one burst.
        mostAtOnce = std::max(mostAtOnce, now - std::exchange(before, now));
        return open() == 0;
    }));
    EXPECT_EQ(erp.held(), plant());
    EXPECT_LE(mostAtOnce, 2);
}

// The first answer may have been lost: an interface can know it again.
TEST_F(ErpLedgerTest, WhatIsSentAgainIsTheSame) {
    clockwork::freezeAt(clockwork::localNow());
    erp.mood = ErpAccounts::Away;
    add(u"X1"_s, 10);
    // Takes the request line alone and splits it into its parameters. The seq parameter may differ
    // between the two attempts, so it is removed from both before the comparison.
    const auto sent = [&] { return erp.lastRequest().split('\r').first().split('&').toList(); };
    QByteArrayList first = sent();
    clockwork::step(1000);
    erp.mood = ErpAccounts::Fine;
    erpLedger::sendOpen();
    QByteArrayList again = sent();
    for (QByteArrayList *one : {&first, &again})
        one->removeIf([](const QByteArray &value) { return value.startsWith("seq="); });
    EXPECT_EQ(again.join('&'), first.join('&'));
}

TEST_F(ErpLedgerTest, NobodyWaitsAgainForASilentSystem) {
    clockwork::freezeAt(clockwork::localNow());
    erp.mood = ErpAccounts::Away;
    erp.secondsToWait = 20;
    add(u"X1"_s, 10);
    const qsizetype asked = erp.asked();
    add(u"X1"_s, 20);
    // Reads the moment back from where it was stored, so the pause has to outlast a restart of the
    // program.
    program().link.erpSilentUntil =
        VarnekUtiCommon::StampToDate(VarnecPDB::PdbGetValue(u"Opti"_s, u"ERPSilentUntil"_s)); // a new start
    add(u"X1"_s, 30);
    EXPECT_FALSE(erpLedger::tellStatus(rows(u"SELECT MIN(Id) FROM z9sche"_s), Scst::Paused, false));
    EXPECT_EQ(erp.asked(), asked);
    // Three productions and one status.
    EXPECT_EQ(open(), 4);
    // The numbers are totals since the start of the pause and not per minute: one request in the
    // first minute, none in the second, another in the third.
    for (const int more : {1, 1, 2}) { // minute by minute: they ask less and less
        clockwork::step(60'000);
        add(u"X1"_s, 40);
        EXPECT_EQ(erp.asked(), asked + more);
    }
    erp.mood = ErpAccounts::Fine;
    clockwork::step(240'000);
    erpLedger::sendOpen();
    EXPECT_EQ(erp.held(), plant());
}

TEST_F(ErpLedgerTest, CorrectionsWaitUntilTheirMessagesAreSwitchedOn) {
    clockwork::freezeAt(clockwork::localNow());
    add(u"X1"_s, 100);
    // ERPMessages has one bit for each kind of message. This leaves a single one on and keeps the
    // former mask for later.
    const int all =
        std::exchange(program().options->ERPMessages, 1 << modInterfaceClient::ProductionPerformance);
    correct(records().first(), u"X1"_s, 130);
    clockwork::step(1000);
    erpLedger::sendOpen();
    EXPECT_EQ(erp.held().size(), 1) << "130 would count beside the 100";
    program().options->ERPMessages = all;
    erpLedger::sendOpen();
    EXPECT_EQ(erp.held(), plant());
    EXPECT_EQ(open(), 0);
}

TEST_F(ErpLedgerTest, WhatIsToldInAnyCaseIsToldLater) {
    clockwork::freezeAt(clockwork::localNow());
    program().options->ERPMessages = 0;
    erp.mood = ErpAccounts::Away;
    add(u"X1"_s, 100);
    // No bit is set in ERPMessages, and still the production is reported and waits.
    EXPECT_EQ(open(), 1);
    EXPECT_EQ(unread(), u"0"_s) << "nobody has to do anything";
    erp.mood = ErpAccounts::Fine;
    clockwork::step(1000);
    erpLedger::sendOpen();
    EXPECT_EQ(erp.held(), plant());
}

TEST_F(ErpLedgerTest, VerySmallQuantitiesLeaveNothingOpen) {
    clockwork::freezeAt(clockwork::localNow());
    add(u"X1"_s, 0.0004);
    correct(records().first(), u"X2"_s, 0.0004);
    EXPECT_EQ(open(), 0);
    EXPECT_EQ(unread(), u"0"_s);
}

TEST_F(ErpLedgerTest, ARefusedStatusKeepsNobodyWaitingAndEndsNoOtherPart) {
    clockwork::freezeAt(clockwork::localNow());
    const QString order = rows(u"SELECT MIN(Id) FROM z9sche"_s);
    erp.mood = ErpAccounts::Away;
    EXPECT_FALSE(erpLedger::tellStatus(order, 5, true));
    clockwork::step(1000);
    add(u"X1"_s, 10);
    erp.mood = ErpAccounts::Refuses;
    clockwork::step(1000);
    const qsizetype asked = erp.asked();
    erpLedger::sendOpen();
    // One request for the status that is refused and one for the production: a refusal must not
    // hold up what stands behind it.
    EXPECT_EQ(erp.asked(), asked + 2) << "the report behind it, too";
    erp.mood = ErpAccounts::Fine;
    clockwork::step(3'600'000);
    erpLedger::sendOpen();
    EXPECT_TRUE(erp.lastRequest().contains("&onlytimes=1")) << erp.lastRequest().data();
    // It was the last part that ended, but another one goes on again.
    erp.mood = ErpAccounts::Away;
    EXPECT_FALSE(erpLedger::tellStatus(order, 5, false));
    // The other part appears while the status already waits, so whether it is onlytimes must be
    // decided on sending and not when the status was laid down.
    database().run(
        u"INSERT INTO z9sche (Id,OrderId,Status) SELECT 'PART',OrderId,2 FROM z9sche WHERE Id='%1'"_s.arg(
            order));
    erp.mood = ErpAccounts::Fine;
    clockwork::step(1000);
    erpLedger::sendOpen();
    EXPECT_TRUE(erp.lastRequest().contains("&onlytimes=1")) << erp.lastRequest().data();
}

// A database of an earlier version has no ledger yet.
TEST_F(ErpLedgerTest, APlantWithoutErpSystemNeedsNoLedger) {
    // With the table gone, any statement on z9erpl would fail, so the entry, the correction and
    // the deletion below have to do without it.
    database().run(u"RENAME TABLE z9erpl TO gone"_s);
    const auto end = qScopeGuard([] { database().run(u"RENAME TABLE gone TO z9erpl"_s); });
    program().link.Integration = 0;
    program().options->ERPMessages = 0;
    add(u"X1"_s, 10);
    correct(records().first(), u"X1"_s, 20);
    EXPECT_EQ(records().first().Qt, 20);
    EXPECT_EQ(DeleteProduction(records().first(), modMain::GoodProduct, false), DeleteResult::Deleted);
    EXPECT_TRUE(records().isEmpty());

    // Nor when something is refused: the server may be away, and people wait for each question.
    Refusals refusals(database(), {u"tspr"_s});
    refusals.begin(u"tsprINSERT"_s);
    modScheOperations::ProductionEntry entry = pieces(u"X1"_s, 10);
    const Answers answers;
    EXPECT_FALSE(modScheOperations::RegisterProduction(entry).isStored);
    EXPECT_TRUE(answers.areAll());
}
