// What planners change is written whole, once, and never over what others have changed.
#include "scheduling/PendingChanges.h"
#include "data/people/Pers.h"
#include "station/workOrders.h"
#include "tests/data/order/OrderPlant.h"

using namespace Qt::StringLiterals;

namespace {

// Checks how edits are collected in memory and then written by one call of apply. A test puts rows
// into the database, hands over each order as the planner saw it together with what it is to
// become, often alters the same rows by plain SQL to play another user, and applies. It then
// compares the tables, the messages to the central station and the texts shown to the planner. The
// fixture provides the order O1, a person who is logged in and an empty set of changes.
class PendingChangesTest : public OrderPlant {
protected:
    PendingChangesTest() {
        // The person has to be in the table before LoadById can find her. Her id turns up again in
        // the message to the station, as ANA in the first test.
        database().run(u"INSERT INTO z9pers (Id,Roles,Lang) VALUES ('ANA',1048575,'en')"_s);
        Pers ana;
        ana.LoadById(u"ANA"_s);
        SetCurrentPerson(ana);
        // O1 has begun already: it is paused and has a start. Tests about moving, timing and
        // history rely on that.
        first = add(u"O1"_s, u"M120240502080000"_s, u"A-10"_s, Scst::Paused, u"20240502080000"_s);
    }
    // MachDate is the machine's id followed by a stamp of 14 digits, so M1020240502080000 is M10
    // at 08:00 on 2 May 2024 and not a time at M1.
    static sche newOrder(const QString &id) {
        sche order;
        order.Id = id;
        order.MachDate = u"M1020240502080000"_s;
        order.OrderId = u"B-10"_s;
        order.Id_Prod = u"P1"_s;
        order.Target = 5;
        // Differs from zero on purpose, so that a test can see that this quantity is not written.
        order.Qt = 3;
        order.Id_Author = u"ANA"_s;
        order.Created = u"20240501080000"_s;
        return order;
    }
    // Starts from the pending state if there is one, so that earlier edits of O1 survive. The
    // state shown stays the same, which is why an empty text brings the order back to where it was
    // and leaves nothing to write.
    void comment(const QString &text) {
        sche changed = pending.order(first.Id) ? *pending.order(first.Id) : first;
        changed.Comment = text;
        pending.changeOrder(first, changed);
    }
    static QString count(const QString &table) {
        return database().run(u"SELECT COUNT(*) FROM "_s + table).trimmed();
    }

    // Collects the texts that are shown and gives the prepared answers to questions, one after the
    // other.
    ShownMessages messages;
    PendingChanges pending;
    // O1 as the planner last saw it. Differences are taken against this, so it is read again after
    // a write when a test needs the current state as its base.
    sche first;
};

TEST_F(PendingChangesTest, WritesAllAndTellsTheStationInOrder) {
    add(u"O3"_s, u"M120240503080000"_s, u"C-10"_s, Scst::Scheduled, u"20240503080000"_s);
    comment(u"urgent"_s);
    pending.addOrder(newOrder(u"O2"_s));
    // O3 is stored, so this one has to reach the database, unlike the removal of an order that was
    // only pending.
    pending.deleteOrder(u"O3"_s);
    ASSERT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
    EXPECT_TRUE(pending.isEmpty());
    EXPECT_EQ(read(u"O1"_s).Comment, u"urgent"_s);
    EXPECT_EQ(read(u"O2"_s).Qt, 0); // nobody asked for the quantity
    EXPECT_EQ(history(u"O2"_s), u"0"_s);
    // The history goes with the deleted order.
    EXPECT_EQ(history(u"O3"_s), QString());
    EXPECT_FALSE(sche::ExistsById(u"O3"_s));
    // The status of the changed order comes first, then one message for each place in the plan:
    // that of the deleted order, of the changed one and of the new one. The last message names
    // each machine once, although M1 was touched twice.
    const QStringList sent = messagesToCentral();
    ASSERT_EQ(sent.size(), 5) << sent.join(u'|').toStdString();
    EXPECT_TRUE(sent[0].startsWith(u"[SU]|M1|O1|3|ANA|1|2"_s)) << sent[0].toStdString();
    EXPECT_EQ(sent.mid(1), QStringList({u"[SR]|2|M1|20240503080000"_s, u"[SR]|2|M1|20240502080000"_s,
                                        u"[SR]|2|M10|20240502080000"_s, u"[AC]||M1,M10"_s}));
    ASSERT_TRUE(pending.apply()); // nothing is written twice
    // The messages pile up over the test, so an unchanged count means that the second call sent
    // none.
    EXPECT_EQ(messagesToCentral().size(), 5);
}

TEST_F(PendingChangesTest, ForgetsWhatWasTakenBack) {
    comment(u"x"_s);
    comment({});
    // An order that equals the shown one again is dropped and not kept as an empty change.
    EXPECT_TRUE(pending.isEmpty());
    pending.addOrder(newOrder(u"O2"_s));
    // Field values are stored as soon as they are entered, before their order is. Whoever takes
    // the order back has to remove them, or they would be left without an owner.
    database().run(u"INSERT INTO z9prfi (Id,Id2) VALUES ('F1','O2')"_s); // entered with the order
    pending.addOrder(newOrder(u"O3"_s));
    database().run(u"INSERT INTO z9prfi (Id,Id2) VALUES ('F2','O3')"_s);
    pending.deleteOrder(u"O3"_s);
    // O1 is stored, so its deletion is only noted here and discard can still revoke it. That is
    // why one order is left in the end.
    pending.deleteOrder(u"O1"_s);
    pending.discard();
    EXPECT_TRUE(pending.isEmpty());
    EXPECT_EQ(count(u"z9prfi"_s), u"0"_s);
    ASSERT_TRUE(pending.apply());
    EXPECT_EQ(count(u"z9sche"_s), u"1"_s);
}

// One of them had the order's lot, the other one of its own.
TEST_F(PendingChangesTest, MaterialsFollowTheLotOfTheirOrder) {
    database().run(
        u"INSERT INTO z9prof (Id,Id2,Var,FType,MaxLength,IO,Inherits) VALUES ('F0','P1','LOT',4,50,4,1),"
        "('F1','INK','LOT',4,50,4,1),('F2','CAP','LOT',4,50,4,1);"
        "INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,Target) VALUES "
        "('T1','M120240502080000','O1',1,'INK',2),('T2','M120240502080000','O1',1,'CAP',2);"
        "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('0','O1','F0','L1'),('1','T1','F1','L1'),"
        "('2','T2','F2','C7')"_s);
    // The order itself is the same on both sides; only the lot differs. T1 had L1 like the order
    // and goes to L2 with it, while T2 keeps its own C7.
    pending.changeOrder(first, first, false, OrderBelongings{.fields = {{u"LOT"_s, {u"L2"_s}}}});
    ASSERT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(database().run(u"SELECT Val FROM z9prfi ORDER BY Id"_s), u"L2\nL2\nC7\n"_s);
}

TEST_F(PendingChangesTest, LeavesWhatOthersHaveChanged) {
    comment(u"mine"_s);
    // The planner touched the comment only. Writing the whole order back would reset the target
    // and the quantity to what was shown.
    database().run(u"UPDATE z9sche SET Target=70,QT=12 WHERE Id='O1'"_s);
    ASSERT_TRUE(pending.apply());
    EXPECT_EQ(read(u"O1"_s).Target, 70);
    EXPECT_EQ(read(u"O1"_s).Qt, 12);

    // The same column: the planner decides.
    first = read(u"O1"_s);
    comment(u"again mine"_s);
    database().run(u"UPDATE z9sche SET Comment='theirs',Ref='R' WHERE Id='O1'"_s);
    // The first answer leaves the other user's comment in place and gives up the planner's; the
    // second, for the next apply, lets the planner's win.
    messages.answers = {VarnekLan::No, VarnekLan::Yes};
    EXPECT_TRUE(pending.apply());
    EXPECT_TRUE(pending.takeOverruled());
    EXPECT_TRUE(pending.isEmpty()) << "nobody is asked again";
    EXPECT_EQ(read(u"O1"_s).Comment, u"theirs"_s);
    // The base still holds the comment from before the other user's edit, so the same conflict
    // arises a second time.
    comment(u"again mine"_s);
    EXPECT_TRUE(pending.apply());
    EXPECT_EQ(read(u"O1"_s).Comment, u"again mine"_s);
    // Winning one column does not touch the others: the reference entered by the other user stays.
    EXPECT_EQ(read(u"O1"_s).Ref, u"R"_s);

    // An order that runs meanwhile is neither moved, deleted nor made as another product, one that is gone
    // does not come back.
    sche moved = first = read(u"O1"_s);
    moved.Id_Prod = u"P2"_s;
    moved.CycleT = 5; // of that product
    // T1 belongs to O1 as it is stored. T2 waits under the provisional owner NEW until the change
    // of product is written.
    database().run(u"INSERT INTO z9tsio (Id,Id2) VALUES ('T1','O1'),('T2','NEW')"_s);
    pending.changeOrder(first, moved, false, OrderBelongings{.fields = {}, .materials = u"NEW"_s});
    moved.MachDate = u"M1020240505080000"_s;
    moved.Comment = u"soon"_s;
    // Made without belongings, so it keeps the materials of the call before and adds the machine
    // and the comment to the same pending change.
    pending.changeOrder(first, moved);
    database().run(u"UPDATE z9sche SET Status=2 WHERE Id='O1'"_s);
    // The refusal tells the planner since when the order has been running, and this history entry
    // provides the time: 4 May, 09:30.
    enter(u"O1"_s, u"M1"_s, Scst::Working, u"20240504093000"_s);
    messages.texts.clear();
    EXPECT_TRUE(pending.apply());
    EXPECT_TRUE(pending.takeOverruled());
    // The change is taken apart: place and product are refused, the comment is still written.
    EXPECT_EQ(read(u"O1"_s).MachDate + read(u"O1"_s).Comment, first.MachDate + u"soon"_s);
    EXPECT_EQ(read(u"O1"_s).Id_Prod, u"P1"_s);
    // The cycle time was meant for the other product, so it has to be dropped together with it.
    EXPECT_EQ(read(u"O1"_s).CycleT, first.CycleT);
    // The materials prepared for P2 are removed, and those of P1 stay in use.
    EXPECT_EQ(database().run(u"SELECT Id FROM z9tsio"_s), u"T1\n"_s);
    pending.deleteOrder(u"O1"_s);
    EXPECT_TRUE(pending.apply());
    EXPECT_EQ(count(u"z9sche"_s), u"1"_s);
    ASSERT_EQ(messages.texts.size(), 2) << messages.texts.join(u'|').toStdString();
    EXPECT_TRUE(messages.texts[1].contains(u"04/05/2024 09:30"_s)) << messages.texts[1].toStdString();
    pending.changeOrder(first, moved);
    database().run(u"DELETE FROM z9sche"_s);
    // Counts as done, not as a failure: there is nothing left to write to, so the change is given
    // up with a message and the row is not inserted again.
    EXPECT_TRUE(pending.apply());
    EXPECT_TRUE(messages.texts.last().contains(u"no longer exists"_s));
    EXPECT_EQ(count(u"z9sche"_s), u"0"_s);
}

// The machine that had it collects no more pieces for it.
TEST_F(PendingChangesTest, AnOrderThatHasBegunGoesOnElsewhere) {
    sche moved = first;
    moved.MachDate = u"M1020240502080000"_s;
    // O1 has a history at M1, so the move has to add an entry with the same status at M10. O2
    // below has not begun, and its move must leave no entry.
    pending.changeOrder(first, moved);
    const sche waiting = add(u"O2"_s, u"M120240503080000"_s, u"B-10"_s, Scst::Scheduled);
    moved = waiting;
    moved.MachDate = u"M1020240503080000"_s;
    pending.changeOrder(waiting, moved);
    ASSERT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(database().run(u"SELECT Id2,Id_Mach,Status FROM z9scst ORDER BY Created,Id"_s),
              u"O1\tM1\t3\nO1\tM10\t3\n"_s);
}

// 60 pieces are made already when one of them gets twice the target.
TEST_F(PendingChangesTest, OrdersThatWorkTogetherAreCompleteTogether) {
    for (const QString &id : {u"W1"_s, u"W2"_s})
        add(id, u"M120240503080000"_s, id, Scst::Working, u"20240503080000"_s);
    // R1 is a run of the group product G at the machine and time that W1 and W2 share, and its
    // output row holds the 60 pieces.
    database().run(u"INSERT INTO z9prod (Id,`Group`) VALUES ('G',1);"
                   "INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES ('R1','M120240503090000','G',60);"
                   "INSERT INTO z9tsio (Id,Id2,MachDate,IO,Id_Prod,QT) VALUES "
                   "('1','R1','M120240503090000',2,'P1',60)"_s);
    const sche shown = read(u"W1"_s);
    sche more = shown;
    more.Target = 200;
    pending.changeOrder(shown, more);
    ASSERT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
    // Plays the station. The third part of a status message is the order's id, as in [SU]|M1|W1,
    // and the quantity of that order is worked out anew.
    for (const QString &message : messagesToCentral().filter(u"[SU]"_s))
        workOrders::recompute(message.section(u'|', 2, 2));
    // The targets are now 200 and 100, so the 60 pieces are split two to one.
    EXPECT_EQ(database().run(u"SELECT QT FROM z9sche WHERE Status=2 ORDER BY Id"_s), u"40\n20\n"_s);
}

// The planner drafts it again and wants more, while others have made a part of it at half the speed.
TEST_F(PendingChangesTest, WhatHasBegunMeanwhileIsNotSetBack) {
    add(u"O2"_s, u"M120990502080000"_s, u"B-10"_s, Scst::Scheduled);
    // 100 pieces at 10 each make the 1000; the planner's 2000 below is for 200 pieces at that same
    // speed.
    database().run(u"UPDATE z9sche SET CycleT=10,CycleQ=1,Esti=1000 WHERE Id='O2'"_s);
    const sche shown = read(u"O2"_s);
    sche more = shown;
    more.Status = Scst::Draft;
    more.Target = 200;
    more.Esti = 2000;
    pending.changeOrder(shown, more);
    database().run(
        u"UPDATE z9sche SET Status=3,Started='20240502080000',QT=30,CycleT=20,Comment='x' WHERE Id='O2'"_s);
    messages.answers = {VarnekLan::Yes};
    ASSERT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
    // Status, start and quantity come from the shop floor, the target from the planner. The
    // duration is neither one's figure: 200 pieces at the new cycle of 20 give 4000.
    EXPECT_EQ(database().run(u"SELECT Status,Started,QT,Target,Esti FROM z9sche WHERE Id='O2'"_s),
              u"3\t20240502080000\t30\t200\t4000\n"_s);
    // The return to draft was not carried out, which the caller learns here and not from the
    // result of apply.
    EXPECT_TRUE(pending.takeOverruled());
    const sche scheduled = add(u"O3"_s, u"M120990502080000"_s, u"C-10"_s, Scst::Scheduled);
    sche other = scheduled;
    other.Id_Prod = u"P2"_s;
    pending.changeOrder(scheduled, other);
    database().run(u"UPDATE z9sche SET Status=2,Started='20240503080000' WHERE Id='O3'"_s);
    ASSERT_TRUE(pending.apply());
    EXPECT_EQ(read(u"O3"_s).Id_Prod, u"P1"_s) << "the machine makes that";
    EXPECT_TRUE(pending.takeOverruled());
    comment(u"alone"_s);
    ASSERT_TRUE(pending.apply());
    // Nobody interfered with this comment, so the result of the applies before must not linger.
    EXPECT_FALSE(pending.takeOverruled());

    // More is wanted of one that has begun long before its planned start: it ends sooner than was planned.
    add(u"O4"_s, u"M1020990502080000"_s, u"D-10"_s, Scst::Scheduled);
    const sche planned = read(u"O4"_s);
    sche longer = planned;
    longer.Target = 200;
    // 2000 seconds after the planned start in 2099. It only holds if the order begins then, which
    // the update below makes untrue.
    longer.EstiDateTime = u"20990502083320"_s;
    pending.changeOrder(planned, longer);
    database().run(
        u"UPDATE z9sche SET Status=2,Started='%1' WHERE Id='O4'"_s.arg(VarnekUtiCommon::GetNowStamp()));
    ASSERT_TRUE(pending.apply());
    EXPECT_EQ(read(u"O4"_s).Target, 200);
    // Stamps begin with the year, so comparing them as text compares times. The end has to be
    // reckoned from the start that really happened.
    EXPECT_LT(read(u"O4"_s).EstiDateTime, u"2099"_s);

    // Its start was to be another, too: that of the machine counts. The end belongs to what is wanted now.
    add(u"O5"_s, u"M120990502080000"_s, u"E-10"_s, Scst::Scheduled);
    const sche waiting = read(u"O5"_s);
    sche later = waiting;
    later.Target = 200;
    later.setPlannedDate(u"20990503080000"_s);
    pending.changeOrder(waiting, later);
    const QString now = VarnekUtiCommon::GetNowStamp();
    // The end written here is as outdated as the planner's. Neither may survive, since 200 pieces
    // at a cycle of 1 from now on are done long before 2099.
    database().run(u"UPDATE z9sche SET Status=2,Started='%1',MachDate='M1%1',CycleT=1,CycleQ=1,"
                   "EstiDateTime='20990101000000' WHERE Id='O5'"_s.arg(now));
    ASSERT_TRUE(pending.apply());
    EXPECT_EQ(read(u"O5"_s).MachDate, u"M1"_s + now);
    EXPECT_LT(read(u"O5"_s).EstiDateTime, u"2099"_s);
}

// It was made elsewhere than the planner wants it now.
TEST_F(PendingChangesTest, WhatHasEndedMeanwhileStaysAtItsMachine) {
    for (const int status : {int(Scst::Paused), int(Scst::Ended)}) {
        const QString id = u"E%1"_s.arg(status);
        const sche shown = add(id, u"M120990502080000"_s, id, Scst::Draft);
        sche released = shown;
        released.Status = Scst::Scheduled;
        // The planner only wants to release a draft, but before that is written the order has been
        // started and stopped. Its status must not fall back to scheduled.
        pending.changeOrder(shown, released);
        database().run(
            u"UPDATE z9sche SET Status=%1,Started='20240502080000' WHERE Id='%2'"_s.arg(status).arg(id));
        enter(id, u"M1"_s, status, u"20240502090000"_s);
        EXPECT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
        EXPECT_EQ(read(id).Status, status);

        sche moved = shown;
        moved.MachDate = u"M1020990503080000"_s;
        // Still based on the draft seen at first, so apply has to go by the stored status. A
        // paused order can go on at M10; an ended one stays where it was made.
        pending.changeOrder(shown, moved);
        EXPECT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
        EXPECT_EQ(read(id).MachDate, status == Scst::Paused ? moved.MachDate : shown.MachDate);
    }
}

// One takes over from the other at ten.
TEST_F(PendingChangesTest, OrdersWhoseTimesAreCorrectedLeaveEachOtherTheMachine) {
    const auto at = [](const QString &time) { return u"20240502"_s + time; };
    enter(u"O1"_s, u"M1"_s, Scst::Paused, at(u"100000"_s));
    // The fixture entered O1 as paused at 08:00. The history has to say that it worked from 08:00
    // to 10:00, or there would be no working time to correct.
    database().run(u"UPDATE z9scst SET Status=2 WHERE Created='20240502080000'"_s);
    database().run(u"UPDATE z9sche SET Ended='20240502100000' WHERE Id='O1'"_s);
    first = read(u"O1"_s);
    const sche second = add(u"O2"_s, u"M120240502100000"_s, u"B-10"_s, Scst::Working, at(u"100000"_s));
    // Both corrections go into one apply. Each of them alone could collide with the stored time of
    // the other order.
    const auto correct = [&](const QString &end, const QString &start) {
        sche ended = read(u"O1"_s), started = read(u"O2"_s);
        ended.Ended = at(end);
        pending.changeOrder(read(u"O1"_s), ended);
        started.Started = at(start);
        pending.changeOrder(read(u"O2"_s), started);
        return pending.apply();
    };
    // O1 now ends an hour after the stored start of O2, which is possible only because O2 moves as
    // well. The next line is the mirror image: O2 starts before the stored end of O1.
    EXPECT_TRUE(correct(u"110000"_s, u"110000"_s)) << messages.texts.join(u'|').toStdString();
    EXPECT_TRUE(correct(u"090000"_s, u"090000"_s)) << messages.texts.join(u'|').toStdString();
    // From 08:45 to 09:30 both would occupy M1, so neither is written. The stored end stays at
    // 09:00, and the wanted one is kept for another try.
    EXPECT_FALSE(correct(u"093000"_s, u"084500"_s));
    EXPECT_EQ(messages.texts.value(0), u"The change could not be saved. A-10: At that time the machine was "
                                       "working on order B-10."_s);
    EXPECT_EQ(read(u"O1"_s).Ended, at(u"090000"_s));
    ASSERT_TRUE(pending.order(u"O1"_s));
    EXPECT_EQ(pending.order(u"O1"_s)->Ended, at(u"093000"_s)) << "it waits";
}

TEST_F(PendingChangesTest, CorrectsTheHistoryOfMovedTimes) {
    const auto statuses = [] {
        return database().run(u"SELECT Status,Created FROM z9scst WHERE Id2='O1' ORDER BY Created,Id"_s);
    };
    // As in the test before, the first entry is turned into work, so that O1 runs from 08:00 and
    // pauses at 10:00.
    database().run(u"UPDATE z9scst SET Status=2"_s);
    enter(u"O1"_s, u"M1"_s, Scst::Paused, u"20240502100000"_s);
    enter(u"O9"_s, u"M10"_s, Scst::Working, u"20240502100000"_s); // of another order
    database().run(u"UPDATE z9sche SET Ended='20240502100000'"_s);
    first = read(u"O1"_s);
    sche later = first;
    later.Started = u"20240502083000"_s;
    pending.changeOrder(first, later);
    later.Ended = u"20240502110000"_s; // edited twice
    // Both sides are equal here, so this call shows no difference of its own. The new start and
    // the new end come out only if the state of the first call is kept as the base.
    pending.changeOrder(later, later);
    ASSERT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(statuses(), u"2\t20240502083000\n3\t20240502110000\n"_s);

    first = read(u"O1"_s);
    sche running = first;
    running.Status = Scst::Working;
    running.Ended.clear();
    pending.changeOrder(first, running);
    ASSERT_TRUE(pending.apply());
    // An order at work has no end, so the entry of the pause is removed and not just moved.
    EXPECT_EQ(statuses(), u"2\t20240502083000\n"_s);
    // O9 has an entry at the very time of the pause that was moved and removed. Corrections must
    // be limited to the order's own entries.
    EXPECT_EQ(history(u"O9"_s), u"2"_s);

    // Without a time: from now on.
    sche cancelled = first = read(u"O1"_s);
    cancelled.Status = Scst::Cancelled;
    pending.changeOrder(first, cancelled);
    ASSERT_TRUE(pending.apply());
    EXPECT_EQ(history(u"O1"_s), u"2,6"_s);
}

TEST_F(PendingChangesTest, TakesThePlannedPersonsAlong) {
    // Ben is at M1 from 9, Cho at M10 from the morning on.
    database().run(u"INSERT INTO z9tspf (Id,MachDate,Id_Pers,`InOut`,OperNames) VALUES "
                   "('1','M120240502080000','ANA',1,'ANA'),('2','M120240502100000','ANA',0,'BEN'),"
                   "('3','M120240502090000','BEN',1,'ANA,BEN'),('4','M1020240503060000','CHO',1,'CHO')"_s);
    const auto times = [] {
        return database().run(u"SELECT MachDate FROM z9tspf WHERE Id_Pers='ANA' ORDER BY Id"_s).simplified();
    };
    sche longer = first;
    longer.EstiDateTime = u"20240502120000"_s;
    pending.changeOrder(first, longer);
    ASSERT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
    // Ana comes at the start of the order and leaves at its end, so only her leaving moves with
    // the new end.
    EXPECT_EQ(times(), u"M120240502080000 M120240502120000"_s);
    sche moved = first = read(u"O1"_s);
    moved.MachDate = u"M1020240503080000"_s;
    moved.EstiDateTime = u"20240503120000"_s;
    pending.changeOrder(first, moved);
    ASSERT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(times(), u"M1020240503080000 M1020240503120000"_s);
    // In the order of the ids: Ana joins Cho at M10, Cho is alone there after noon, Ben is left
    // alone at M1, and Cho's own row on the morning before Ana comes is unchanged.
    EXPECT_EQ(database().run(u"SELECT OperNames FROM z9tspf ORDER BY Id"_s).simplified(),
              u"ANA,CHO CHO BEN CHO"_s);
    // Also the terminal at the former machine hears of it.
    EXPECT_TRUE(messagesToCentral().contains(u"[SR]|2|M1|20240502080000"_s));
    EXPECT_EQ(messagesToCentral().last(), u"[AC]||M10,M1"_s);
}

// Ben has been planned for it since it began late.
TEST_F(PendingChangesTest, WhoIsPlannedForAnOrderAtWorkLeavesAtItsNewEnd) {
    database().run(u"UPDATE z9sche SET Status=2,Started='20240502093000' WHERE Id='O1';"
                   "INSERT INTO z9tspf (Id,MachDate,Id_Pers,`InOut`) VALUES "
                   "('1','M120240502080000','ANA',1),('2','M120240502100000','ANA',0),"
                   "('3','M120240502093000','BEN',1),('4','M120240502100000','BEN',0)"_s);
    sche longer = first = read(u"O1"_s);
    longer.EstiDateTime = u"20240502120000"_s;
    pending.changeOrder(first, longer);
    ASSERT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
    // Ana came at the planned start of 08:00 and Ben at the real one of 09:30. Both belong to the
    // order, so both leave at noon, and neither arrival is moved.
    EXPECT_EQ(database().run(u"SELECT MachDate FROM z9tspf ORDER BY Id"_s).simplified(),
              u"M120240502080000 M120240502120000 M120240502093000 M120240502120000"_s);

    // One that began early may be done before its planned start.
    database().run(u"DELETE FROM z9tspf WHERE Id<3;"
                   "UPDATE z9sche SET Started='20240502060000',EstiDateTime='20240502070000' WHERE Id='O1';"
                   "UPDATE z9tspf SET MachDate=IF(Id=3,'M120240502060000','M120240502070000')"_s);
    // The order is planned for 08:00 but ran from 06:00 and was to end at 07:00. A search from the
    // planned start to the end would find nobody, so the real start has to count.
    longer = first = read(u"O1"_s);
    longer.EstiDateTime = u"20240502073000"_s;
    pending.changeOrder(first, longer);
    ASSERT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(database().run(u"SELECT MachDate FROM z9tspf ORDER BY Id"_s).simplified(),
              u"M120240502060000 M120240502073000"_s);
}

TEST_F(PendingChangesTest, CrewsStayWithTheirOrders) {
    const sche second = add(u"O2"_s, u"M1020240502080000"_s, u"B-10"_s, Scst::Scheduled);
    database().run(u"INSERT INTO z9tspf (Id,MachDate,Id_Pers,`InOut`) VALUES "
                   "('1','M120240502080000','ANA',1),('2','M120240502120000','ANA',0),"
                   "('3','M1020240502080000','BEN',1),('4','M1020240502120000','BEN',0)"_s);
    // Changes the machine and lets the order end at 13:00; the start remains 08:00 at either
    // machine.
    const auto move = [&](const sche &order, const QString &machine) {
        sche moved = order;
        moved.MachDate = machine + u"20240502080000"_s;
        moved.EstiDateTime = u"20240502130000"_s;
        pending.changeOrder(order, moved);
    };
    const auto places = [] {
        return database().run(u"SELECT MachDate FROM z9tspf ORDER BY Id"_s).simplified();
    };
    // Were the crews moved one after the other by place and time alone, Ana would stand at M10 at
    // 08:00 when the crew of O2 is looked up, and would be sent back along with Ben.
    move(first, u"M10"_s); // they change places
    move(second, u"M1"_s);
    ASSERT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
    const QString swapped = u"M1020240502080000 M1020240502130000 M120240502080000 M120240502130000"_s;
    EXPECT_EQ(places(), swapped);
    add(u"O3"_s, u"M120240502080000"_s, u"C-10"_s, Scst::Scheduled); // needs Ben, too, and stays
    move(read(u"O2"_s), u"M10"_s);
    ASSERT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
    // Ben stays at M1 because O3 is planned there at the same time, and a person is not taken from
    // an order that remains.
    EXPECT_EQ(places(), swapped);
}

TEST_F(PendingChangesTest, ADeletedOrderNeedsNobody) {
    // Two orders at the same machine and time, so that deleting one of them leaves the other with
    // its crew.
    for (const char *id : {"O2", "O3"})
        add(QString::fromLatin1(id), u"M1020240502080000"_s, u"B-10"_s, Scst::Scheduled);
    // Cho is there before, and has another share for the order; Ana comes back for something else.
    database().run(
        u"INSERT INTO z9tspf (Id,MachDate,Id_Pers,`InOut`,OperNames) VALUES "
        "('1','M120240502060000','CHO',1,'CHO'),('2','M120240502080000','ANA',1,'ANA,CHO'),"
        "('3','M120240502080000','CHO',0.5,'ANA,CHO'),('4','M120240502090000','BEN',1,'ANA,BEN,CHO'),"
        "('5','M120240502100000','ANA',0,'BEN,CHO'),('6','M120240502120000','CHO',0,'BEN'),"
        "('7','M120240502140000','ANA',1,'ANA,BEN'),('8','M1020240502080000','DAN',1,'DAN')"_s);
    pending.deleteOrder(u"O1"_s);
    pending.deleteOrder(u"O2"_s); // the other one needs Dan
    ASSERT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
    // Rows 2, 3 and 5 go: Ana's coming and leaving and Cho's half share for the order. Cho has
    // been there since 06:00 and stays till noon, Ben stays, and Ana's return at 14:00 is for
    // something else. The names in the remaining rows are made up anew.
    EXPECT_EQ(database().run(u"SELECT Id,OperNames FROM z9tspf ORDER BY Id"_s).simplified(),
              u"1 CHO 4 BEN,CHO 6 BEN 7 ANA,BEN 8 DAN"_s);

    // Two orders without a pause between them: Eva leaves the first when she comes for the second.
    add(u"O4"_s, u"M120240503080000"_s, u"C-10"_s, Scst::Scheduled);
    add(u"O5"_s, u"M120240503100000"_s, u"D-10"_s, Scst::Scheduled);
    database().run(
        u"INSERT INTO z9tspf (Id,MachDate,Id_Pers,`InOut`) VALUES ('91','M120240503080000','EVA',1),"
        "('92','M120240503100000','EVA',1),('93','M120240503100000','EVA',0),"
        "('94','M120240503120000','EVA',0)"_s);
    // At 10:00 Eva has two rows. The coming (92) belongs to O5 and goes with it; the leaving (93)
    // ends O4 and has to stay, or she would never leave the machine.
    pending.deleteOrder(u"O5"_s);
    ASSERT_TRUE(pending.apply());
    EXPECT_EQ(database().run(u"SELECT Id FROM z9tspf WHERE Id_Pers='EVA' ORDER BY Id"_s).simplified(),
              u"91 93"_s);
    pending.deleteOrder(u"O4"_s);
    ASSERT_TRUE(pending.apply());
    EXPECT_EQ(database().run(u"SELECT Id FROM z9tspf WHERE Id_Pers='EVA'"_s), QString());
}

TEST_F(PendingChangesTest, BringsInputsAndFieldsWithTheChange) {
    database().run(u"INSERT INTO z9prof (Id,Id2,`Desc`,Var) VALUES ('F1','P1','Mould','MOULD');"
                   "INSERT INTO z9tsio (Id,Id2,IO,Id_Prod) VALUES ('old','O1',1,'P1')"_s);
    // Gives each material with its owner, then the field values: oldO1 means that the row old
    // belongs to O1, and no value follows while none is stored.
    const auto stored = [] {
        return database()
            .run(u"SELECT GROUP_CONCAT(Id,Id2) FROM z9tsio UNION ALL SELECT Val FROM z9prfi"_s)
            .simplified();
    };
    // The new material is stored under a provisional owner first, and the change names that owner.
    // The order is the same on both sides, so the belongings alone have to keep the change
    // pending.
    const auto change = [&](const QString &materials) {
        database().run(u"INSERT INTO z9tsio (Id,Id2,IO,Id_Prod) VALUES ('new','%1',1,'P2')"_s.arg(materials));
        pending.changeOrder(first, first, false, OrderBelongings{{{u"MOULD"_s, {u"F-204"_s}}}, materials});
        EXPECT_FALSE(pending.isEmpty());
    };
    change(u"later"_s);
    comment(u"x"_s); // on the list: the rest stays
    comment({});
    EXPECT_FALSE(pending.isEmpty());
    // Empty belongings are not the same as none: they take back the fields and materials, whereas
    // the edits of the comment above left them as they were.
    pending.changeOrder(first, first, false, OrderBelongings()); // typed back
    EXPECT_TRUE(pending.isEmpty());
    pending.discard();
    change(u"later"_s);
    pending.discard();
    // The row entered under the provisional owner has to vanish as well, not only the pending
    // change.
    EXPECT_EQ(stored(), u"oldO1"_s);
    change(u"later"_s);
    ASSERT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
    // The new materials replace the old ones and pass from the provisional owner to O1.
    EXPECT_EQ(stored(), u"newO1 F-204"_s);
}

// However often the planner changes the quantity, and whatever an operator has made of it meanwhile.
TEST_F(PendingChangesTest, OnePieceTakesWhatItTookBefore) {
    database().run(u"INSERT INTO z9tsio (Id,Id2,IO,Id_Prod,Target) VALUES ('a','O1',1,'P1',0.04),"
                   "('b','later',1,'P1',0.08),('c','O2',1,'P1',0.02)"_s);
    const auto materials = [] {
        return database()
            .run(u"SELECT GROUP_CONCAT(Id,ROUND(Target,6)+0e0 ORDER BY Id) FROM z9tsio"_s)
            .trimmed();
    };
    sche changed = first;
    // Each change starts from the stored target of 100. Only the last one may count: 0.04 for 100
    // pieces becomes 0.06 for 150, without a detour over 300.
    for (const double target : {300.0, 150.0}) {
        changed.Target = target;
        pending.changeOrder(first, changed);
    }
    // The last argument is the quantity that the materials were entered for. The order wants 5
    // pieces and not 50, so 0.02 becomes 0.002.
    pending.addOrder(newOrder(u"O2"_s), false, 50);
    ASSERT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(materials(), u"a0.06,b0.08,c0.002"_s);

    first = read(u"O1"_s);
    changed = first;
    changed.Comment = u"x"_s;
    // These materials were reckoned for 200 pieces. What counts when they are written is the
    // stored target, by then 100, so 0.08 becomes 0.04, while the row of O1 that they replace
    // disappears.
    pending.changeOrder(first, changed, false, OrderBelongings{.materials = u"later"_s, .materialsFor = 200});
    database().run(u"UPDATE z9sche SET Target=100 WHERE Id='O1'"_s); // a part has gone elsewhere
    ASSERT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(materials(), u"b0.04,c0.002"_s);
}

// Nothing of it is stored, but its inputs are.
TEST_F(PendingChangesTest, ANewOrderMayChangeBeforeItIsWritten) {
    database().run(u"INSERT INTO z9prof (Id,Id2,`Desc`,Var) VALUES ('F1','P1','Mould','MOULD');"
                   "INSERT INTO z9tsio (Id,Id2,MachDate,IO,Id_Prod) VALUES "
                   "('a','O2','M1020240502080000',1,'P1'),('b','O3','M1020240502080000',1,'P1'),"
                   "('c','later','M1020240502080000',1,'P2')"_s);
    // The inputs of both orders are stored with the old machine and time, so moving a pending
    // order has to carry them along, although the order has no row yet.
    for (const char *id : {"O2", "O3"}) {
        const sche added = newOrder(QString::fromLatin1(id));
        pending.addOrder(added);
        sche moved = added;
        moved.MachDate = u"M120240503080000"_s;
        pending.changeOrder(added, moved);
    }
    const sche last = *pending.order(u"O3"_s);
    // Based on the order as it is pending now, after its move. The row b gives way to c, which has
    // to take on the new place as well as the new owner.
    pending.changeOrder(last, last, false, OrderBelongings{{{u"MOULD"_s, {u"F-204"_s}}}, u"later"_s});
    ASSERT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(database().run(u"SELECT Id,Id2,MachDate FROM z9tsio ORDER BY Id"_s),
              u"a\tO2\tM120240503080000\nc\tO3\tM120240503080000\n"_s);
    EXPECT_EQ(database().run(u"SELECT Id2,Val FROM z9prfi"_s), u"O3\tF-204\n"_s);
}

TEST_F(PendingChangesTest, KeepsWhatCouldNotBeWritten) {
    add(u"O2"_s, u"M120240503080000"_s, u"B-10"_s, Scst::Draft);
    pending.addOrder(newOrder(u"O2"_s)); // that id exists
    comment(u"behind it"_s);
    // The comment on O1 is in order, but it is held back together with the addition that failed.
    EXPECT_FALSE(pending.apply());
    EXPECT_EQ(messages.texts.size(), 1);
    EXPECT_EQ(read(u"O1"_s).Comment, QString());
    // Takes back the pending addition that was in the way, so that the rest can be written.
    pending.deleteOrder(u"O2"_s);
    EXPECT_TRUE(pending.apply());
    EXPECT_EQ(read(u"O1"_s).Comment, u"behind it"_s);
}

// Nobody would see an order there any more.
TEST_F(PendingChangesTest, NoOrderGoesToAMachineOrAreaThatIsGone) {
    pending.addOrder(newOrder(u"O2"_s));
    sche moved = first;
    moved.MachDate = u"M1020240503080000"_s;
    pending.changeOrder(first, moved);
    const sche other = add(u"O3"_s, u"M120240503080000"_s, u"C-10"_s, Scst::Scheduled);
    sche later = other;
    later.MachDate = u"M120240504080000"_s;
    pending.changeOrder(other, later);
    // The link needs O2 to exist, so it has to wait as long as that order cannot be written.
    ASSERT_TRUE(pending.addLink({.Id_Sche = u"O2"_s, .Id_Pred = u"O3"_s}));
    // Renamed by somebody else after the planner had chosen it: O2 and O1 now point to a machine
    // that does not exist.
    database().run(u"UPDATE z9mach SET Id='M11' WHERE Id='M10'"_s);
    EXPECT_FALSE(pending.apply());
    // Only the move within M1 went through. Unlike an id that is taken, a missing machine holds
    // back just the orders meant for it.
    EXPECT_EQ(database().run(u"SELECT Id,MachDate FROM z9sche ORDER BY Id"_s),
              u"O1\tM120240502080000\nO3\tM120240504080000\n"_s);
    EXPECT_EQ(messages.texts.filter(u"M10"_s).size(), 2) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(pending.orders().size(), 2);
    database().run(u"INSERT INTO z9mach (Id) VALUES ('M10')"_s);
    // What was kept is tried again without being entered anew, and the link follows its order.
    EXPECT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(database().run(u"SELECT Id_Sche,Id_Pred FROM z9scsc"_s), u"O2\tO3\n"_s);

    sche inHall = newOrder(u"O4"_s);
    // M10 exists again, so the area is the only thing that can stop this order.
    inHall.Id_Line = u"L1"_s;
    pending.addOrder(inHall);
    database().run(u"UPDATE z9line SET Id='L2'"_s);
    EXPECT_FALSE(pending.apply());
    EXPECT_TRUE(messages.texts.last().contains(u"L1"_s)) << messages.texts.last().toStdString();
}

TEST_F(PendingChangesTest, RefusesOrdersThatWaitForEachOther) {
    const auto link = [](const QString &successor, const QString &predecessor) {
        return Scsc{.Id_Sche = successor, .Id_Pred = predecessor, .Type = Scsc::FinishToStart};
    };
    add(u"O2"_s, u"M120240503080000"_s, u"B-10"_s, Scst::Draft);
    // This link is stored and those below are pending; a circle has to be found across both kinds.
    ASSERT_TRUE(Scsc::InsertNewLink(u"O2"_s, u"O1"_s, Scsc::FinishToStart));
    EXPECT_FALSE(pending.addLink(link(u"O1"_s, u"O1"_s)));
    EXPECT_FALSE(pending.addLink(link(u"O1"_s, u"O2"_s)));
    EXPECT_TRUE(pending.addLink(link(u"O3"_s, u"O2"_s)));
    // O1 would wait for O3, O3 for O2 and O2 for O1. The first step is the one asked for, the
    // second is pending and the third is stored.
    EXPECT_FALSE(pending.addLink(link(u"O1"_s, u"O3"_s)));
    pending.removeLink(u"O3"_s, u"O2"_s); // never stored
    EXPECT_TRUE(pending.isEmpty());
    pending.removeLink(u"O2"_s, u"O1"_s);
    // The opposite direction is free once the stored link is marked for removal, even before that
    // is written.
    EXPECT_TRUE(pending.addLink(link(u"O1"_s, u"O2"_s)));
    ASSERT_TRUE(pending.apply());
    pending.addLink({.Id_Sche = u"O1"_s, .Id_Pred = u"O2"_s, .Type = Scsc::StartToStart});
    ASSERT_TRUE(pending.apply());
    // One row with the new type: a second link between the same two orders replaces the first.
    EXPECT_EQ(database().run(u"SELECT Id_Sche,Id_Pred,Type FROM z9scsc"_s), u"O1\tO2\t3\n"_s);
}

TEST_F(PendingChangesTest, TwoPlannersCannotLinkInACircle) {
    for (const char *id : {"O2", "O3"})
        add(QString::fromLatin1(id), u"M120240503080000"_s, u"B-10"_s, Scst::Draft);
    EXPECT_TRUE(pending.addLink({.Id_Sche = u"O2"_s, .Id_Pred = u"O1"_s, .Type = Scsc::FinishToStart}));
    EXPECT_TRUE(pending.addLink({.Id_Sche = u"O2"_s, .Id_Pred = u"O3"_s, .Type = Scsc::FinishToStart}));
    // Nothing was wrong when the planner drew the links, so the check has to be repeated against
    // the database when they are written.
    ASSERT_TRUE(Scsc::InsertNewLink(u"O1"_s, u"O2"_s, Scsc::FinishToStart)); // by somebody else
    // A link that has become impossible is given up with a message naming the order; it does not
    // hold back the other link.
    EXPECT_TRUE(pending.apply());
    EXPECT_EQ(database().run(u"SELECT Id_Sche,Id_Pred FROM z9scsc ORDER BY Id_Sche"_s),
              u"O1\tO2\nO2\tO3\n"_s);
    ASSERT_EQ(messages.texts.size(), 1) << messages.texts.join(u'|').toStdString();
    EXPECT_TRUE(messages.texts[0].contains(u"A-10"_s)) << messages.texts[0].toStdString();
    EXPECT_TRUE(pending.takeOverruled());
}

TEST_F(PendingChangesTest, WhatIsDeletedHoldsNothingTogether) {
    for (const char *id : {"O2", "O3"})
        add(QString::fromLatin1(id), u"M120240503080000"_s, u"B-10"_s, Scst::Draft);
    ASSERT_TRUE(Scsc::InsertNewLink(u"O2"_s, u"O1"_s, Scsc::FinishToStart));
    ASSERT_TRUE(Scsc::InsertNewLink(u"O3"_s, u"O2"_s, Scsc::FinishToStart));
    // O3 waits for O2 and O2 for O1, so O1 cannot wait for O3.
    EXPECT_FALSE(pending.mayLink(u"O1"_s, u"O3"_s));
    pending.deleteOrder(u"O2"_s);
    EXPECT_TRUE(pending.mayLink(u"O1"_s, u"O3"_s));
    ASSERT_TRUE(pending.apply());
    // A new set knows nothing of the deletion, so the answer now depends on the database alone.
    pending = {};
    EXPECT_TRUE(pending.mayLink(u"O1"_s, u"O3"_s));
}

TEST_F(PendingChangesTest, BuildsMachinesAndAreas) {
    pending.addLine({.id = u"L2"_s, .parent = {}});
    pending.addMachine({.id = u"M3"_s,
                        .line = u"L1"_s,
                        .order = u"N1"_s,
                        .start = u"20240502080000"_s,
                        .end = u"20240502090000"_s});
    pending.addMachine({.id = u"M4"_s, .line = {}, .order = u"N2"_s, .start = {}, .end = {}});
    pending.forgetMachine(u"M4"_s);
    // The machine is not stored yet, so its pending entry has to change; in the end it must stand
    // in L2 only.
    pending.moveMachine(u"M3"_s, u"L2"_s);
    pending.addLink({.Id_Sche = u"O1"_s, .Id_Pred = u"N1"_s, .Type = Scsc::FinishToStart});
    // What was to go into an area that is none after all stays where it is. Machines may be called like
    // areas.
    pending.addLine({.id = u"M3"_s, .parent = u"L2"_s});
    pending.moveMachine(u"M1"_s, u"M3"_s);
    // Takes the area back together with the move of M1 into it, but must leave the new machine M3
    // alone, which has the same id.
    pending.forgetLine(u"M3"_s);
    // A query that failed earlier must not be taken for a failure of the writing that follows.
    EXPECT_FALSE(edb().query(u"SELECT 1 FROM z9away"_s, {})); // another question had no answer
    ASSERT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(database().run(u"SELECT Id_Line,Id_Mach FROM z9lima"_s), u"L2\tM3\n"_s);
    EXPECT_EQ(read(u"N1"_s).MachDate, u"M320240502080000"_s);
    // An area without a parent is stored under an asterisk.
    EXPECT_EQ(database().run(u"SELECT * FROM z9lili"_s).trimmed(), u"*\tL2"_s);
    EXPECT_EQ(database().run(u"SELECT Id_Sche,Id_Pred FROM z9scsc"_s), u"O1\tN1\n"_s);
    // M1, M10 and the new M3; the forgotten M4 was not written.
    EXPECT_EQ(count(u"z9mach"_s), u"3"_s);
    EXPECT_EQ(messagesToCentral().last(), u"[PC]"_s);
    pending.moveMachine(u"M1"_s, u"L2"_s);
    ASSERT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(read(u"O1"_s).Id_Line, u"L2"_s); // its orders are seen where it stands

    // Another planner was faster with the same ids.
    database().run(u"INSERT INTO z9line (Id) VALUES ('1')"_s);
    pending.addLine({.id = u"1"_s, .parent = {}});
    pending.addMachine({.id = u"M3"_s,
                        .line = u"1"_s,
                        .order = u"N3"_s,
                        .start = u"20240502080000"_s,
                        .end = u"20240502090000"_s});
    ASSERT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
    // Both ids were taken, so the area became 2 and the machine 1. The machine must follow its
    // area to the new id, or it would end up in the other planner's area.
    EXPECT_EQ(database().run(u"SELECT Id_Line,Id_Mach FROM z9lima WHERE Id_Line<>'L2'"_s), u"2\t1\n"_s);
}

} // namespace
