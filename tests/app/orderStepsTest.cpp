// What operators are asked when orders start and stop.
#include "app/orderSteps.h"
#include "app/goodFromOrder.h"
#include "app/programLife.h"
#include "app/screens.h"
#include "core/system/OptionState.h"
#include "data/machine/machineProducts.h"
#include "platform/clock.h"
#include "tests/data/order/OrderPlant.h"

using namespace Qt::StringLiterals;
using namespace modGUI_Uti;
using Ready = Screens::ReadyQuantity;

namespace {

// Plays the operator and the screens: answers are handed out one by one, and what is asked, shown
// and recorded is kept for the checks. The screen handlers here book nothing in the database, so
// the counted quantities stay the same from call to call.
class OrderStepsTest : public OrderPlant {
protected:
    OrderStepsTest() {
        clockwork::freezeAt(QDateTime(QDate(2024, 1, 5), QTime(12, 0), Qt::UTC));
        add(u"O1"_s, u"M120240105080000"_s, u"A-10"_s, Scst::Working, started);
        add(u"O2"_s, u"M120240106080000"_s, u"B-10"_s, Scst::Scheduled);
        // Each order has counted 50, of which 3 are scrap and 2 rework, so 50 - 3 - 2 = 45 remain
        // as good. The good quantities typed in the tests are compared with this 45.
        database().run(u"UPDATE z9scst SET Qt=50,Qt_Scrap=3,Qt_Rework=2;UPDATE z9mach SET Id_Unit='pcs'"_s);
        screens().showProduction = [this](const ShowRequest &request, const std::optional<Ready> &quantity) {
            shown << request.machine;
            if (quantity)
                recorded = *quantity;
            return true;
        };
        screens().readyQuantity = [this] { return state; };
        screens().showTimeSheet = [this](const ShowRequest &request) {
            shown << request.from + u'-' + request.to;
            return true;
        };
        modFieldsGen::keypad = [this](const modFieldsGen::FieldQuestion &question) {
            asked << question.prompt;
            // When the answers have run out, the question gets none, as if the operator had closed
            // the keypad.
            return answers.isEmpty() ? std::nullopt : std::optional(QStringList(answers.takeFirst()));
        };
        program().options->RequireGoodFromOrder = true;
    }
    ~OrderStepsTest() override {
        // The hooks hold a pointer to this fixture and would outlive it.
        screens() = {};
        modFieldsGen::keypad = {};
        clockwork::unfreeze();
    }

    // Resets the answers, the recorded quantity and cancelled. asked and shown grow from call to
    // call, so a test that counts them clears them itself. True means that the caller may go on.
    bool settle(const QStringList &typed) {
        answers = typed;
        recorded = {};
        cancelled = false;
        QString periodEnd;
        return modMain::RequireGoodFromOrderAndInsertBadProduction(
            {.stamp = now, .order = u"O1"_s, .machine = u"M1"_s, .product = u"P1"_s, .orderId = u"A-10"_s},
            periodEnd, cancelled);
    }

    static inline const QString started = u"20240105080000"_s;
    static inline const QString now = u"20240105120000"_s;
    ShownMessages messages;
    QStringList answers, asked, shown;
    Ready recorded;
    Screens::EntryState state = Screens::EntryState::Entered;
    bool cancelled = false;
};

} // namespace

TEST_F(OrderStepsTest, WhatIsMissingBecomesScrapOrRework) {
    EXPECT_TRUE(settle({u"45"_s}));
    EXPECT_EQ(asked, QStringList(u"Good quantity (pcs) of order A-10:"_s));
    // 45 - 40 = 5 are missing, but M1 has no product to book them on, so the operator is told and
    // the step still goes on.
    EXPECT_TRUE(settle({u"40"_s})); // there is nothing to record it as
    EXPECT_TRUE(messages.texts.last().startsWith(u"Machine M1 has no scrap or rework product for P1."_s));
    EXPECT_TRUE(shown.isEmpty());

    // S1 is scrap and R1 is rework, both linked to P1, but only S1 is entered for M1 in z9mtp2. So
    // the missing 5 become scrap without a further question.
    database().run(u"INSERT INTO z9prod (Id,ProdType) VALUES ('S1',1),('R1',2);"
                   "INSERT INTO z9prpr (Id_Prod1,IO,Id_Prod2) VALUES ('S1',1,'P1'),('R1',1,'P1');"
                   "INSERT INTO z9mtp2 (Id) VALUES ('M1-PRO-S1-20240101000000');"
                   "REPLACE INTO z9tius (Id,TUType) VALUES ('PRO',0),('FAI',3);"
                   "INSERT INTO z9tstu (Id,MachDate,Id_TU,EndTime) VALUES " // it stands already
                   "('T1','M120240105080000','PRO','20240105115000'),('T2','M120240105115000','FAI','')"_s);
    // The products were written straight into the tables, so the cache has to be emptied before
    // they are seen.
    modGUI_Uti::ClearMachineProductsCache();
    EXPECT_TRUE(settle({u"40"_s}));
    EXPECT_EQ(recorded.kind, Ready::Scrap);
    EXPECT_EQ(recorded.quantity, 5);
    EXPECT_EQ(recorded.stamp, now);
    EXPECT_FALSE(recorded.explanation.isEmpty());
    database().run(u"DELETE FROM z9prpr"_s); // scrap that belongs to no product is that of all
    EXPECT_TRUE(settle({u"40"_s}));
    EXPECT_EQ(recorded.kind, Ready::Scrap);
    database().run(u"INSERT INTO z9prpr (Id_Prod1,IO,Id_Prod2) VALUES ('S1',1,'P1'),('R1',1,'P1')"_s);

    // Now M1 has both kinds, and the keypad also asks which one is meant; the second answer is for
    // that question.
    database().run(u"INSERT INTO z9mtp2 (Id) VALUES ('M1-0-R1-20240101000000')"_s);
    modGUI_Uti::ClearMachineProductsCache();
    EXPECT_TRUE(settle({u"40"_s, u"Rework"_s}));
    EXPECT_EQ(recorded.kind, Ready::Rework);
    EXPECT_FALSE(settle({u"40"_s})); // leaves the choice
    EXPECT_TRUE(cancelled);
    state = Screens::EntryState::Cancelled;
    EXPECT_FALSE(settle({u"40"_s, u"Scrap"_s}));

    // Who has left the terminal learns what has become of it.
    modMain::watchActivity();
    // The entry stays open, and each poll moves the frozen clock on, so the wait runs out without
    // any real waiting.
    screens().readyQuantity = [] {
        clockwork::step(15'000);
        return Screens::EntryState::Open;
    };
    EXPECT_FALSE(settle({u"40"_s, u"Scrap"_s}));
    EXPECT_EQ(messages.texts.last(), VarnekLan::GetMessageText(u"GoodNotRecorded"_s, u"A-10"_s));
}

// Two terminals ask the same: only the first answer is booked, at the end of the order's work.
TEST_F(OrderStepsTest, OnlyTheFirstAnswerCounts) {
    database().run(u"INSERT INTO z9prod (Id,ProdType) VALUES ('S1',1);"
                   "INSERT INTO z9prpr (Id_Prod1,IO,Id_Prod2) VALUES ('S1',1,'P1');"
                   "INSERT INTO z9mtp2 (Id) VALUES ('M1-0-S1-20240101000000');"
                   "INSERT INTO z9shif (Id,TimeStart,TimeEnd) VALUES ('1','06:00','14:00');"
                   "UPDATE z9scst SET NeedGoodQt=1 WHERE Status=2"_s);
    // The order ended at 11:30:00, so the missing quantity is booked one second earlier, at
    // 11:29:59, which still lies within its work. The stamp passed in below is its start and is
    // not used for the booking.
    enter(u"O1"_s, u"M1"_s, Scst::Ended, u"20240105113000"_s);
    modGUI_Uti::ClearMachineProductsCache();
    const auto answer = [&](const QString &meanwhile) {
        // Runs the statement while the question is open, as another terminal would. The handler
        // stays installed after this call returns, so it keeps its own copy of the text.
        modFieldsGen::keypad = [meanwhile](const modFieldsGen::FieldQuestion &) {
            if (!meanwhile.isEmpty())
                database().run(meanwhile);
            return std::optional(QStringList{u"40"_s});
        };
        QString periodEnd;
        return modMain::RequireGoodFromOrderAndInsertBadProduction({.stamp = started,
                                                                    .order = u"O1"_s,
                                                                    .machine = u"M1"_s,
                                                                    .product = u"P1"_s,
                                                                    .orderId = u"A-10"_s,
                                                                    .atShiftEnd = true},
                                                                   periodEnd, cancelled);
    };
    EXPECT_FALSE(answer(u"UPDATE z9scst SET NeedGoodQt=0"_s));
    EXPECT_EQ(messages.texts.last(), VarnekLan::GetMessageText(u"GoodAnsweredElsewhere"_s, u"A-10"_s));
    EXPECT_TRUE(shown.isEmpty());
    database().run(u"UPDATE z9scst SET NeedGoodQt=1 WHERE Status=2"_s);
    EXPECT_TRUE(answer({}));
    EXPECT_EQ(recorded.quantity, 5);
    EXPECT_EQ(recorded.stamp, u"20240105112959"_s);
}

TEST_F(OrderStepsTest, MoreThanCountedIsOnlyRecordedByHand) {
    // 48.5 - 45 = 3.5 more than counted, which is recorded as good.
    EXPECT_TRUE(settle({u"48.5"_s}));
    EXPECT_EQ(recorded.kind, Ready::Good);
    EXPECT_EQ(recorded.quantity, 3.5);
    state = Screens::EntryState::Cancelled;
    EXPECT_FALSE(settle({u"48"_s}));
    // With Man at 1 a quantity above 45 is refused with a message. shown is emptied here, so the
    // check at the end also proves that no screen was opened for it.
    database().run(u"UPDATE z9mach SET Man=1"_s);
    shown.clear();
    EXPECT_FALSE(settle({u"48"_s}));
    EXPECT_EQ(messages.texts.last(),
              u"The good quantity 48 must not be greater than the quantity of the order, 45."_s);
    EXPECT_FALSE(settle({}));
    EXPECT_TRUE(cancelled);

    asked.clear();
    // 5 - 3 - 2 = 0: with no good quantity left there is no question, so the step goes on although
    // no answer is ready.
    database().run(u"UPDATE z9scst SET Qt=5"_s);
    EXPECT_TRUE(settle({})); // nothing is left
    database().run(u"UPDATE z9mach SET Man=0;UPDATE z9sche SET Target=0"_s);
    EXPECT_TRUE(settle({}));
    EXPECT_TRUE(shown.isEmpty() && asked.isEmpty());
}

// What people know as 35 % is asked for and typed as that.
TEST_F(OrderStepsTest, PercentagesStayPercentages) {
    // The quantity is stored as a fraction: 0.35 is proposed as 35, and both ways of typing 40
    // mean 0.40, which leaves 0.05 to record. EXPECT_NEAR allows for the rounding of binary
    // fractions.
    database().run(
        u"UPDATE z9prod SET InPct=1 WHERE Id='P1';UPDATE z9scst SET Qt=0.35,Qt_Scrap=0,Qt_Rework=0"_s);
    QString proposal;
    for (const QString &typed : {u"40"_s, u"40 %"_s}) {
        modFieldsGen::keypad = [&](const modFieldsGen::FieldQuestion &question) {
            proposal = question.proposal;
            return std::optional(QStringList(typed));
        };
        EXPECT_TRUE(settle({}));
        EXPECT_EQ(proposal, u"35"_s);
        EXPECT_NEAR(recorded.quantity, 0.05, 1e-9);
    }
}

TEST_F(OrderStepsTest, APressWhileItWaitsIsLost) {
    bool second = true;
    state = Screens::EntryState::Open;
    screens().readyQuantity = [&] {
        // Asks a second time from within the wait of the first call. The inner call is turned away
        // without opening a screen, and the first one then finishes with its own entry.
        if (state == Screens::EntryState::Open)
            second = settle({u"48"_s});
        return state = Screens::EntryState::Entered;
    };
    EXPECT_TRUE(settle({u"48"_s}));
    EXPECT_FALSE(second);
    EXPECT_EQ(shown.size(), 1);
}

TEST_F(OrderStepsTest, AsksForResultsBeforeAnotherOrderStarts) {
    database().run(u"UPDATE z9sche SET QT=5"_s);
    EXPECT_TRUE(ConfirmOrderStart(nullptr, u"M1"_s, false, false));
    EXPECT_TRUE(messages.texts.isEmpty());
    database().run(u"UPDATE z9sche SET QT=0"_s);
    struct Case {
        int answer;
        bool goesOn;
        int opened;
    };
    // Yes opens the production screen and holds the start back, No starts without it, and Cancel
    // does neither.
    for (const Case &each :
         {Case{VarnekLan::Yes, false, 1}, {VarnekLan::No, true, 0}, {VarnekLan::Cancel, false, 0}}) {
        shown.clear();
        messages.answers = {each.answer};
        EXPECT_EQ(ConfirmOrderStart(nullptr, u"M1"_s, false, true), each.goesOn);
        EXPECT_EQ(shown.size(), each.opened);
    }
    // With Target at 0 a different question is asked, and there No holds the start back.
    database().run(u"UPDATE z9sche SET Target=0"_s);
    messages.answers = {VarnekLan::No};
    EXPECT_FALSE(ConfirmOrderStart(nullptr, u"M1"_s, false, true)); // "start the order?"
}

TEST_F(OrderStepsTest, StopsNeedCauses) {
    // MachDate joins machine and start: M1 has been in FAI since 09:00:00 on 5 January. A time of
    // 09:00:01 lies after that start and passes; 08:00:00 lies before it and does not. The time
    // sheet then opens for the shift from 06:00 to 14:00.
    database().run(
        u"INSERT INTO z9shif (Id,TimeStart,TimeEnd) VALUES ('1','06:00','14:00'),('2','14:00','22:00'),"
        "('3','22:00','06:00');INSERT INTO z9tstu (Id,MachDate,Id_TU) VALUES ('T','M120240105090000','FAI')"_s);
    EXPECT_TRUE(CheckFaiJustified(nullptr, {}, u"M1"_s));
    EXPECT_TRUE(CheckFaiJustified(nullptr, u"20240105090001"_s, u"M1"_s));
    EXPECT_FALSE(CheckFaiJustified(nullptr, started, u"M1"_s));
    EXPECT_EQ(shown, QStringList(u"20240105060000-20240105140000"_s));
    // At 15:00 the next shift has begun. The stop dates from the one before, so no time sheet
    // opens and the message names the supervisor instead.
    clockwork::freezeAt(QDateTime(QDate(2024, 1, 5), QTime(15, 0), Qt::UTC));
    EXPECT_FALSE(CheckFaiJustified(nullptr, started, u"M1"_s));
    EXPECT_EQ(shown.size(), 1);
    EXPECT_TRUE(messages.texts.last().contains(u"supervisor"_s));
}

TEST_F(OrderStepsTest, EachOrderStopsOnceWithItsInspections) {
    database().run(u"INSERT INTO z9caut (Id,Events,Active) VALUES ('M1-1',8,1)"_s);
    const StoppingOrder first{u"O1"_s, Scst::Paused, u"P1"_s, u"A-10"_s};
    const StoppingOrder other{u"O2"_s, Scst::Paused, u"P1"_s, u"B-10"_s};
    // O1 stands in both lists, yet it is asked about once and left out of the others in the
    // result.
    StopQuestion question{.stamp = now, .machine = u"M1"_s, .orders = {first}, .others = {first, other}};
    StopAnswers stop;
    answers = {u"45"_s};
    EXPECT_TRUE(StopOrdersWithAutocontrols(question, stop));
    EXPECT_EQ(asked.size(), 1);
    ASSERT_EQ(stop.orders.size(), 1);
    ASSERT_EQ(stop.others.size(), 1);
    EXPECT_EQ(stop.others[0].order, u"O2"_s);
    EXPECT_EQ(stop.others[0].tasks.tasks, QStringList(u"M1-1"_s));
    EXPECT_EQ(stop.others[0].tasks.order, u"B-10"_s);

    answers.clear();
    EXPECT_FALSE(StopOrdersWithAutocontrols(question, stop));
    EXPECT_TRUE(stop.cancelled);
    question.orders.clear(); // linked ones stop whether another order works here or not
    answers = {u"45"_s, u"45"_s};
    EXPECT_TRUE(StopOrdersWithAutocontrols(question, stop));
    EXPECT_EQ(stop.others.size(), 2);
    // An order that does not exist makes the whole step fail, with the only message of this test.
    question.orders = {{u"GONE"_s, Scst::Ended}};
    EXPECT_FALSE(StopOrdersWithAutocontrols(question, stop));
    EXPECT_EQ(messages.texts.size(), 1);
}
