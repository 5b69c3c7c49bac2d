// A planner works on the plan of two machines; only what is applied reaches the database.
#include "scheduling/frmSchedule.h"
#include "app/screens.h"
#include "core/system/OptionState.h"
#include "core/system/ScopeGuard.h"
#include "data/fields/fieldChanges.h"
#include "data/fields/newFieldValues.h"
#include "data/people/Pers.h"
#include "platform/clock.h"
#include "platform/ui/clipboard.h"
#include "scheduling/OrderList.h"
#include "scheduling/frmScheduleEdit.h"
#include "scheduling/orderChanges.h"
#include "tests/scheduling/PlanTest.h"

#include <QLineEdit>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <random>

using namespace Qt::StringLiterals;

namespace {

// Setting up the form reads nothing: ShowIt returns false for a plain list and the grid stays
// empty until the first search. ShowIn is the other way in, by the id of one order.
TEST_F(PlanTest, ListsWhatIsAskedFor) {
    EXPECT_FALSE(form.ShowIt({.line = u"L1"_s}));
    EXPECT_EQ(grid().rows(), 0);
    search();
    EXPECT_EQ(column(sche::ColId), u"O1 O2"_s);
    // O3 has ended and is left out by the status chosen at the start. Entry 0 lets every status
    // through, so the next search brings O3 as a third row.
    hand::control<ui::ComboBox>(form, u"cmbStatus"_s).setListIndex(0);
    search();
    EXPECT_EQ(column(sche::ColId), u"O1 O2 O3"_s);
    // ShowIn returns whether it found the order and leaves its row as the current one. For an
    // unknown id such as O9 it returns false with exactly one message.
    EXPECT_TRUE(form.ShowIn(u"O3"_s, nullptr));
    EXPECT_EQ(grid().cellText(grid().row(), sche::ColId), u"O3"_s);
    EXPECT_FALSE(form.ShowIn(u"O9"_s, nullptr));
    EXPECT_EQ(messages.texts, QStringList{u"The linked record was not found."_s});
}

TEST_F(PlanTest, LooksForATextFromTheTopOnceItIsAnother) {
    form.ShowIt({.line = u"L1"_s});
    search();
    const auto found = [&](const QString &text) {
        hand::control<ui::TextBox>(form, u"txtLocate"_s).setText(text);
        press(u"cmdLocate"_s);
        return grid().cellText(grid().row(), sche::ColId);
    };
    // The numbers of the orders are A-10 and B-10, so "b-" is found only if upper and lower case
    // count as the same.
    EXPECT_EQ(found(u"b-"_s), u"O2"_s);
    // O2 is the current row by now and contains "-10" as well. Landing on O1 proves that another
    // text starts from the top, while pressing again with the same text goes on to the next hit,
    // O2.
    EXPECT_EQ(found(u"-10"_s), u"O1"_s);
    press(u"cmdLocate"_s);
    EXPECT_EQ(grid().cellText(grid().row(), sche::ColId), u"O2"_s);
}

TEST_F(PlanTest, MovesBarsUntilTheyAreAppliedOrDropped) {
    // A second table carries the machine and start of the order too, tied to it by Id2. Applying
    // the move has to take this row along, or it would stay at the old start.
    database().run(u"INSERT INTO z9tsio (Id,Id2,MachDate) VALUES ('T1','O1','M120240502080000')"_s);
    form.ShowIt({.line = u"L1"_s, .asChart = true});
    search();
    moveBar(u"O1"_s, {{2024, 5, 6}, {9, 0}});
    EXPECT_TRUE(canApply());
    // The move shows in the list at once, while the database still has the old start. That gap is
    // what cmdApply closes and what a new search may drop.
    EXPECT_EQ(grid().cellText(0, sche::ColPlanned), u"06/05/2024 09:00:00"_s);
    // The values of the orders come joined into one text. MachDate is the machine followed by a
    // stamp of 14 digits, so the first 16 characters are the M1 and the stamp of O1.
    EXPECT_EQ(stored(u"MachDate"_s).left(16), u"M120240502080000"_s);
    // The answer must be ready before the search, which asks about changes not yet applied. No
    // drops them, and the list returns to the stored 08:00 of 2 May.
    messages.answers = {VarnekLan::No}; // at the next search
    search();
    EXPECT_FALSE(canApply());
    EXPECT_EQ(grid().cellText(0, sche::ColPlanned), u"02/05/2024 08:00:00"_s);
    moveBar(u"O1"_s, {{2024, 5, 6}, {9, 0}});
    press(u"cmdApply"_s);
    EXPECT_FALSE(canApply());
    EXPECT_EQ(read(u"O1"_s).MachDate, u"M120240506090000"_s);
    // A moved bar ends four hours after its new start, so 09:00 gives 13:00. The end is stored
    // together with the start.
    EXPECT_EQ(read(u"O1"_s).EstiDateTime, u"20240506130000"_s);
    EXPECT_EQ(database().run(u"SELECT MachDate FROM z9tsio"_s), u"M120240506090000\n"_s);
}

// Where persons belong to the machine, the planned end is the promised one.
TEST_F(PlanTest, TakingAMoveBackBringsTheDueDateBack) {
    // Without a WHERE every person is given to M1, which makes the end of the bar decide the due
    // date of O1.
    database().run(u"UPDATE z9pers SET Id_Proc='M1'"_s);
    form.ShowIt({.line = u"L1"_s, .asChart = true});
    search();
    const int task = chart().findRow(u"O1"_s);
    const int start = chart().columnByKey(u"ColGanttStart"_s);
    ASSERT_TRUE(chart().editCell(task, start));
    // The editor that editCell opens is a child of the chart, so the last line edit found there is
    // the one to type into. The keys go the same way as those of a user, and the chart gets a step
    // it can undo.
    QLineEdit *editor = chart().findChildren<QLineEdit *>().last();
    QTest::keyClicks(editor, u"06/05/2024 09:00"_s);
    QTest::keyClick(editor, Qt::Key_Return);
    // The new start of 09:00 plus the four hours of the bar gives a due date of 13:00. Undoing
    // must restore both, the bar and the 2030 date that was only derived from it, and leave
    // nothing to apply.
    EXPECT_EQ(grid().cellText(0, sche::ColDueDate), u"06/05/2024 13:00:00"_s);
    EXPECT_TRUE(chart().undo());
    EXPECT_EQ(grid().cellText(0, sche::ColDueDate), u"01/01/2030 00:00:00"_s);
    EXPECT_FALSE(canApply());
}

TEST_F(PlanTest, ShowsWhatOthersHaveMadeOfAChange) {
    form.ShowIt({.line = u"L1"_s, .asChart = true});
    search();
    moveBar(u"O1"_s, {{2024, 5, 6}, {9, 0}});
    messages.texts.clear();
    // Looking for O2 while a move of O1 waits makes the form ask first. After Cancel it returns
    // false and must not add that the record was not found, since it never looked.
    messages.answers = {VarnekLan::Cancel};
    EXPECT_FALSE(form.ShowIn(u"O2"_s, nullptr));
    EXPECT_EQ(messages.texts.size(), 1) << "only the question";
    // One order is marked through the list and the other through the chart. Both marks must
    // outlive the reading that follows cmdApply, and both views must agree on them.
    select(0);
    chart().setSelected(chart().findRow(u"O2"_s), true);
    // The other person changes a column that the move does not touch. Applying therefore succeeds,
    // and the row shows their comment beside the new start.
    database().run(u"UPDATE z9sche SET Comment='theirs' WHERE Id='O1'"_s);
    press(u"cmdApply"_s);
    EXPECT_EQ(column(sche::ColComment).trimmed(), u"theirs"_s);
    EXPECT_EQ(form.findChild<OrderList *>()->markedOrders(), QStringList({u"O1"_s, u"O2"_s}));
    EXPECT_EQ(chart().selectedCount(), 2);

    // A part is refused: what others have deleted goes all the same, and what they have started comes back.
    plan(u"O4"_s, u"M120240504080000"_s, u"D-10"_s, Scst::Scheduled, u"4"_s);
    // O4 follows O2. The link matters later: when the deletion of O4 is refused, its row must come
    // back with its predecessor and not just with its own columns.
    database().run(u"INSERT INTO z9scsc (Id_Sche,Id_Pred,Type) VALUES ('O4','O2',1)"_s);
    search();
    // Three changes wait at once: O4 is deleted, O1 and O2 are moved. The statements below then
    // alter each of these orders in the database before the plan is applied, each in another way.
    select(2);
    press(u"cmdDelete"_s);
    moveBar(u"O1"_s, {{2024, 5, 7}, {9, 0}});
    moveBar(u"O2"_s, {{2024, 5, 8}, {9, 0}});
    database().run(u"DELETE FROM z9sche WHERE Id='O1'"_s);
    database().run(u"UPDATE z9sche SET MachDate='M120240509080000' WHERE Id='O2'"_s);
    database().run(u"UPDATE z9sche SET Status=2,Comment='runs' WHERE Id='O4'"_s);
    messages.texts.clear();
    messages.answers = {VarnekLan::Yes, VarnekLan::Yes, VarnekLan::No};
    auto &baseline = hand::control<ui::ComboBox>(form, u"cmbBaseline"_s);
    // A choice made for the next search must neither be lost nor take effect when cmdApply reads
    // the plan again. If it took effect, the list would turn into the baseline.
    baseline.setListIndex(1); // for the next search
    hand::control<ui::TextBox>(form, u"txtLocate"_s).setText(u"B-"_s);
    press(u"cmdApply"_s);
    EXPECT_EQ(baseline.listIndex(), 1);
    EXPECT_EQ(column(sche::ColId), u"O2 O4"_s) << messages.texts.join(u'|').toStdString();
    // O2 shows the 9 May that the others have stored, not the 8 May drawn here. O4 is back with
    // its start and with the comment it got when it was started.
    EXPECT_EQ(column(sche::ColPlanned), u"09/05/2024 08:00:00 04/05/2024 08:00:00"_s);
    EXPECT_EQ(grid().cellText(1, sche::ColComment), u"runs"_s);
    EXPECT_EQ(form.findChild<OrderList *>()->at(1).texts.predecessors, u"O2"_s);
    // Row 0 means that the chart has no such row. O1 is gone there as well, although a move of it
    // was waiting.
    EXPECT_EQ(chart().findRow(u"O1"_s), 0);
    EXPECT_FALSE(canApply());
}

// Two people change the plan at random. What one of them has applied is what the list shows afterwards, and
// everybody comes when and where the order is made.
TEST_F(PlanTest, ListAndCrewsFollowWhatIsStored) {
    const auto *list = form.findChild<OrderList *>();
    // The order is returned by value, so what is kept in "before" does not change when the list
    // does.
    const auto shown = [&](const QString &id) { return list->order(list->rowOf(id)); };
    const QStringList ids{u"R1"_s, u"R2"_s, u"R3"_s, u"R4"_s};
    // The seed is fixed, so a failing round comes back in the next run. The steps printed with a
    // failure name the order and the kind of change.
    std::mt19937 random(7);
    const auto any = [&](int count) { return int(random() % unsigned(count)); };
    // The names differ in length on purpose of the checks below: the machine can only be cut from
    // MachDate by taking off the last 14 characters, not by a fixed width.
    const auto machine = [&] { return any(2) ? u"M1"_s : u"M10"_s; };
    for (const QString &id : ids) {
        // The digit of the id completes the 13 digits to a full stamp and sets the orders apart by
        // a second. R3 on M10 becomes M1020990501080003.
        plan(id, machine() + u"2099050108000"_s + id[1], id + u"-10"_s, any(2), u"1"_s);
        // Each order gets one person with two rows: the one ending in "i" comes at the start of
        // the order, the one ending in "o" goes at its end. The machine for the second is MachDate
        // without its stamp, followed by EstiDateTime.
        database().run(
            u"INSERT INTO z9tspf (Id,MachDate,Id_Pers,`InOut`) SELECT CONCAT(Id,'i'),MachDate,Id,1 FROM "
            "z9sche WHERE Id='%1';INSERT INTO z9tspf (Id,MachDate,Id_Pers,`InOut`) SELECT "
            "CONCAT(Id,'o'),CONCAT(LEFT(MachDate,CHAR_LENGTH(MachDate)-14),EstiDateTime),Id,0 FROM "
            "z9sche WHERE Id='%1'"_s.arg(id));
    }
    form.ShowIt({.line = u"L1"_s, .asChart = true});
    for (int round = 0; round < 40; ++round) {
        // Every round starts from what is stored, since the round before has applied or given up
        // its changes. "before" is then the common state from which both persons set out.
        search();
        QHash<QString, sche> before;
        for (const QString &id : ids)
            before.insert(id, shown(id));
        QStringList steps;
        for (int step = 0; step < 6; ++step) {
            const QString &id = ids[any(4)];
            // 0 and 1 move the bar, 2 replaces the order in the list, 3 and 4 write to the
            // database as somebody else would. One order can be hit several times in a round, from
            // both sides.
            const int what = any(5);
            steps << id + u' ' + QString::number(what);
            // The replacement is built on what the list shows now, including earlier steps of this
            // round. It keeps the planned time and may change the machine, which a move in time
            // alone would not cover.
            PlannedOrder planned{.order = shown(id), .texts = {}};
            planned.order.Comment = u"mine"_s;
            planned.order.MachDate = machine() + planned.order.PlannedDate();
            // The minute is the digit of the id, so bars moved to the same day and hour still
            // start at different times.
            if (what < 2)
                moveBar(id, QDateTime({2099, 5, 1 + any(20)}, {any(20), id.mid(1).toInt()}, Qt::UTC));
            else if (what == 2)
                form.replaceOrder(planned);
            else if (what == 3)
                database().run(
                    u"UPDATE z9sche SET CycleT=%1,Comment='theirs' WHERE Id='%2'"_s.arg(any(9)).arg(id));
            else
                database().run(
                    u"UPDATE z9sche SET Status=3,Started='20240502080000' WHERE Id='%1'"_s.arg(id));
        }
        form.ordersEntered();
        QStringList changed = ids;
        // Only orders that the list now shows differently from the start of the round remain. For
        // the rest nothing was planned, so a change by the other person may still be missing from
        // the list.
        changed.removeIf(
            [&](const QString &id) { return orderChanges::columns(before[id], shown(id), true).isEmpty(); });
        press(u"cmdApply"_s);
        // Whether the change was stored or refused, the list must afterwards equal the database in
        // the compared columns. An empty result of columns() means no difference.
        for (const QString &id : std::as_const(changed))
            EXPECT_EQ(orderChanges::columns(shown(id), read(id), true), QByteArrayList())
                << round << ": " << steps.join(u", "_s).toStdString();
        // The query collects the orders whose persons come at another time or machine, or go at
        // another end, than the order has. The statements of the other person do not touch these
        // columns, so a hit points to the applying. Orders without such rows drop out by the join.
        EXPECT_EQ(database().run(
                      u"SELECT s.Id FROM z9sche s JOIN z9tspf i ON i.Id=CONCAT(s.Id,'i') JOIN z9tspf o ON "
                      "o.Id=CONCAT(s.Id,'o') WHERE i.MachDate<>s.MachDate OR o.MachDate<>CONCAT(LEFT("
                      "s.MachDate,CHAR_LENGTH(s.MachDate)-14),s.EstiDateTime)"_s),
                  QString())
            << round << ": " << steps.join(u", "_s).toStdString();
    }
}

TEST_F(PlanTest, ProtectsOrdersOfOthersAndBaselines) {
    // Without roles, the author decides what may be changed. logOn follows so that the form works
    // with the new rights and not with those read before.
    database().run(u"UPDATE z9pers SET Roles=0;UPDATE z9sche SET Id_Author='BOB' WHERE Id='O2'"_s);
    logOn();
    form.ShowIt({.line = u"L1"_s});
    search();
    // The move of an order that belongs to BOB must leave nothing to apply. The same move of O1
    // counts, which shows that the refusal comes from the order and not from the form.
    moveBar(u"O2"_s, {{2024, 5, 6}, {9, 0}});
    EXPECT_FALSE(canApply());
    moveBar(u"O1"_s, {{2024, 5, 6}, {9, 0}});
    EXPECT_TRUE(canApply());
    messages.answers = {VarnekLan::No};
    // The waiting move of O1 is dropped by the answer No, and the search then shows a baseline,
    // into which no order can be inserted.
    hand::control<ui::ComboBox>(form, u"cmbBaseline"_s).setListIndex(1);
    search();
    EXPECT_FALSE(hand::control<TarskButton>(form, u"cmdInsert"_s).enabled());
}

TEST_F(PlanTest, TakesOrdersFromTheDialogAndDeletesThem) {
    form.ShowIt({.line = u"L1"_s, .machine = u"M1"_s});
    search();
    // With a current row the button would offer a copy of that order. Without one the dialog
    // starts empty.
    grid().setRow(-1);
    press(u"cmdInsert"_s);
    auto &dialog = the<frmScheduleEdit>();
    // Setting a text does not leave the field, so the signal is sent by hand for what the dialog
    // does on leaving, as when somebody tabs through the fields.
    const auto type = [&](const QString &name, const QString &text) {
        hand::control<ui::TextBox>(dialog, name).setText(text);
        emit hand::control<ui::TextBox>(dialog, name).lostFocus();
    };
    type(u"txtOrderId"_s, u"new"_s);
    type(u"txtProduct"_s, u"P2"_s);
    type(u"txtWBS"_s, u"15"_s);
    type(u"txtDueDateDate"_s, u"01/01/2030"_s);
    emit hand::control<TarskButton>(dialog, u"cmdAccept"_s).clicked();
    // The number typed as "new" has become upper case, and priority 15 has put the order between
    // the two others.
    ASSERT_EQ(column(sche::ColOrderId), u"A-10 NEW B-10"_s) << messages.texts.join(u'|').toStdString();
    // The id of the new order is given by the program, so it is taken from its row in the list.
    // The chart must have a bar for it before anything is stored.
    EXPECT_EQ(chart().barType(chart().findRow(grid().cellText(1, sche::ColId))), ui::GanttChart::TaskBar);
    EXPECT_EQ(stored(u"OrderId"_s), u"A-10 B-10 C-10"_s);

    select(2);
    press(u"cmdDelete"_s);
    EXPECT_EQ(column(sche::ColOrderId), u"A-10 NEW"_s);
    press(u"cmdApply"_s);
    // One cmdApply both inserts NEW and deletes B-10. C-10 is on the other machine and was never
    // listed, so it must survive.
    EXPECT_EQ(database().run(u"SELECT OrderId FROM z9sche ORDER BY OrderId"_s), u"A-10\nC-10\nNEW\n"_s);
}

// The list shows few decimals; nobody may calculate with those.
TEST_F(PlanTest, SmallAmountsStayWhole) {
    database().run(u"UPDATE z9sche SET Target=0.0004,CycleQ=0.0004,CycleT=1.2345,"
                   "DueDate='20300101000000' WHERE Id='O1'"_s);
    form.ShowIt({.line = u"L1"_s});
    search();
    EXPECT_EQ(grid().cellText(0, sche::ColTarget), u"0.0004"_s);
    grid().setRow(0);
    press(u"cmdInsert"_s); // a copy
    auto &dialog = the<frmScheduleEdit>();
    hand::control<ui::TextBox>(dialog, u"txtOrderId"_s).setText(u"COPY"_s);
    emit hand::control<TarskButton>(dialog, u"cmdAccept"_s).clicked();
    // O1 is written because it is moved, the copy because it is new. Both ways to the database
    // must carry the full 0.0004 and 1.2345, which is why two equal rows are expected.
    moveBar(u"O1"_s, {{2024, 5, 6}, {9, 0}});
    press(u"cmdApply"_s);
    EXPECT_EQ(
        database().run(u"SELECT Target,CycleQ,CycleT FROM z9sche WHERE Id='O1' OR OrderId LIKE 'COPY%'"_s),
        u"0.0004\t0.0004\t1.2345\n0.0004\t0.0004\t1.2345\n"_s)
        << messages.texts.join(u'|').toStdString();
}

TEST_F(PlanTest, AChangedOrderKeepsItsPlace) {
    // With empty priorities nothing typed holds the rows in order, so a changed order could easily
    // slip to another place. Each order also gets an amount of 5 that the chart shows as its load.
    database().run(
        u"UPDATE z9sche SET WBS='';"
        "INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,Target) SELECT Id,MachDate,Id,1,'P1',5 FROM z9sche"_s);
    form.ShowIt({.line = u"L1"_s});
    search();
    select(1);
    press(u"cmdModify"_s);
    // The amount changes while the dialog is open. After accepting, the load must be 8, so it has
    // to be read again and not carried over from the search.
    database().run(u"UPDATE z9tsio SET Target=8"_s);
    auto &dialog = the<frmScheduleEdit>();
    hand::control<ui::TextBox>(dialog, u"txtComment"_s).setText(u"urgent"_s);
    emit hand::control<TarskButton>(dialog, u"cmdAccept"_s).clicked();
    EXPECT_EQ(column(sche::ColId), u"O1 O2"_s) << messages.texts.join(u'|').toStdString();
    // The empty comment of O1 leaves the leading blank, so the text belongs to the second row and
    // O2 has kept its place.
    EXPECT_EQ(column(sche::ColComment), u" urgent"_s);
    EXPECT_EQ(chart().barValue(chart().findRow(u"O2"_s), ui::GanttChart::BarLoad), 8); // below the chart
}

TEST_F(PlanTest, ChangesPriorities) {
    form.ShowIt({.line = u"L1"_s});
    search();
    select(1);
    // Index 0 of the button moves an order up, index 1 down. The priorities stay with the places:
    // O2 takes the 1 and O1 the 2.
    press(u"cmdUpdateOrder"_s, 0);
    EXPECT_EQ(column(sche::ColId), u"O2 O1"_s);
    EXPECT_EQ(column(sche::ColWBS), u"1 2"_s);
    press(u"cmdUpdateOrder"_s, 0); // it is the first one
    EXPECT_EQ(column(sche::ColId), u"O2 O1"_s);
    press(u"cmdApply"_s);
    // The stored values come in the order of the ids, so "2 1 3" means that O1 and O2 have
    // exchanged theirs and O3, which is not listed, kept its own.
    EXPECT_EQ(stored(u"WBS"_s), u"2 1 3"_s);

    database().run(u"UPDATE z9sche SET WBS=''"_s); // nothing to change places with
    search();
    select(1);
    messages.texts.clear();
    // The first press only numbers the orders as they stand and says so with one message. From
    // then on there are priorities to exchange, and the second press moves O2 up.
    press(u"cmdUpdateOrder"_s, 0);
    EXPECT_EQ(messages.texts.size(), 1);
    EXPECT_EQ(column(sche::ColWBS), u"1 2"_s);
    press(u"cmdUpdateOrder"_s, 0);
    EXPECT_EQ(column(sche::ColId), u"O2 O1"_s);
}

// Also what is released, and as often as somebody likes.
TEST_F(PlanTest, OrdersOfOnePriorityChangePlaces) {
    plan(u"O4"_s, u"M120240504080000"_s, u"D-10"_s, Scst::Scheduled, u"1"_s);
    database().run(u"UPDATE z9sche SET Status=1,WBS='10' WHERE Id<>'O3'"_s);
    form.ShowIt({.line = u"L1"_s});
    search();
    messages.texts.clear();
    // Orders of equal priority have no sequence that could be written down here. The one seen
    // first is kept, and each expectation names places in it: {1, 0, 2} is the second order on top
    // of the first.
    const QStringList before = column(sche::ColId).split(u' ');
    const auto expect = [&](const QList<int> &places) {
        QStringList order;
        for (const int place : places)
            order << before[place];
        EXPECT_EQ(column(sche::ColId), order.join(u' '));
    };
    select(1);
    press(u"cmdUpdateOrder"_s, 0); // up
    expect({1, 0, 2});
    press(u"cmdUpdateOrder"_s, 1);
    expect({0, 1, 2});
    press(u"cmdUpdateOrder"_s, 1);
    expect({0, 2, 1});
    // Equal priorities are not missing ones: they are parted without any message.
    EXPECT_EQ(messages.texts, QStringList());
    press(u"cmdApply"_s);
    // The second search reads from the database, so the sequence must have been stored and not
    // just shown.
    search();
    expect({0, 2, 1});
}

// The buttons mean what is seen to be chosen.
TEST_F(PlanTest, KeysChooseOrdersInTheList) {
    form.ShowIt({.line = u"L1"_s});
    search();
    const auto marked = [this] { return form.findChild<OrderList *>()->markedOrders(); };
    // The keys move the current row, and the marks have to go with it, because the buttons work on
    // the marked orders. Shift extends the marks instead of moving them.
    hand::key(grid(), Qt::Key_Home);
    EXPECT_EQ(marked(), QStringList(u"O1"_s));
    hand::key(grid(), Qt::Key_Down);
    EXPECT_EQ(marked(), QStringList(u"O2"_s));
    EXPECT_EQ(chart().rowData(chart().firstSelected()), u"O2"_s);
    hand::key(grid(), Qt::Key_Up, Qt::ShiftModifier);
    EXPECT_EQ(marked(), QStringList({u"O1"_s, u"O2"_s}));
}

TEST_F(PlanTest, ReleasesOrdersOrAsksWhoMay) {
    form.ShowIt({.line = u"L1"_s});
    search();
    select(0);
    // What will be typed has to be set before the press, since the question comes while the button
    // is still at work.
    willType({Scst::StatusText(Scst::Scheduled)});
    press(u"cmdRelease"_s);
    EXPECT_EQ(column(sche::ColStatus), u"1 1"_s);
    press(u"cmdApply"_s);
    EXPECT_EQ(stored(u"Status"_s), u"1 1 4"_s);

    // One that had ended takes its machine again until its work is done, not until it is due.
    database().run(u"UPDATE z9sche SET EstiDateTime='',MachDate='M1020300102080000' WHERE Id='O3'"_s);
    hand::control<ui::ComboBox>(form, u"cmbStatus"_s).setListIndex(0);
    search();
    select(2);
    willType({Scst::StatusText(Scst::Scheduled)});
    press(u"cmdRelease"_s);
    press(u"cmdApply"_s);
    // The start is 08:00 on 2 January 2030 and the work takes 1000 seconds, that is 16 minutes and
    // 40 seconds. The end must be calculated anew because the stored one is empty.
    EXPECT_EQ(read(u"O3"_s).EstiDateTime, u"20300102081640"_s);

    // The planner loses the right to release, and BOB has a role for this line and wants to be
    // notified. Pressing the button then sends him a request and leaves the plan unchanged.
    database().run(u"UPDATE z9pers SET Roles=0;UPDATE z9sche SET Status=0 WHERE Id='O1';"
                   "INSERT INTO z9pers (Id,Lang,Notify) VALUES ('BOB','en',1);"
                   "INSERT INTO z9peli (Id_Pers,Id_Line,Roles) VALUES ('BOB','L1',65536)"_s);
    logOn();
    search();
    select(0);
    messages.texts.clear();
    willType({Scst::StatusText(Scst::Scheduled)});
    press(u"cmdRelease"_s);
    EXPECT_FALSE(canApply());
    EXPECT_EQ(database().run(u"SELECT Destination,Level FROM z9regi"_s), u"BOB\t23\n"_s);
    EXPECT_EQ(messages.texts.size(), 1);

    database().run(u"UPDATE z9pers SET Notify=0"_s); // nobody hears of it
    willType({Scst::StatusText(Scst::Scheduled)});
    press(u"cmdRelease"_s);
    // The count is still 1, the request from before. With nobody to notify, none is added, and the
    // message names the line instead.
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9regi"_s), u"1\n"_s);
    EXPECT_TRUE(messages.texts.last().contains(u"L1"_s)) << messages.texts.last().toStdString();
}

TEST_F(PlanTest, WhoeverReleasesAllHearsOnceWhatIsRunning) {
    // Two of the three orders are running and cannot go back to scheduled. O3 no longer counts as
    // ended, so it is listed without changing the status filter.
    database().run(u"UPDATE z9sche SET Status=2 WHERE Id<>'O1'"_s);
    form.ShowIt({.line = u"L1"_s});
    search();
    hand::key(grid(), Qt::Key_Home);
    for (int i = 0; i < 2; ++i)
        hand::key(grid(), Qt::Key_Down, Qt::ShiftModifier);
    willType({Scst::StatusText(Scst::Scheduled)});
    press(u"cmdRelease"_s);
    EXPECT_EQ(column(sche::ColStatus), u"1 2 2"_s);
    EXPECT_EQ(messages.texts.size(), 1) << messages.texts.join(u'|').toStdString();
    // The running orders are gathered into one message with both numbers, instead of one message
    // per order.
    EXPECT_EQ(messages.texts.filter(u"B-10, C-10"_s).size(), 1);
}

TEST_F(PlanTest, LeadsFromTheTreeToTheOrdersOfAMachine) {
    form.ShowIt({});
    auto &tree = hand::control<ui::Tree>(form, u"treMain"_s);
    // The nodes are added by hand. The form finds out what they stand for by their tags, not by
    // the texts shown.
    ui::TreeNode *area = tree.add(nullptr, ui::Tree::Last, u"|L1"_s, u"L1-Hall"_s, u"AG"_s);
    area->setTag(u"L1"_s);
    ui::TreeNode *machine = tree.add(area, ui::Tree::Child, u"|L1|M10"_s, u"M10-Oven"_s, u"PG"_s);
    machine->setTag(u"M10"_s);
    hand::control<ui::ComboBox>(form, u"cmbStatus"_s).setListIndex(0);
    // A click on an area only chooses it as the line. Orders are read when a machine is opened, so
    // passing over it with the keys does not start a search.
    emit tree.nodeClicked(area);
    EXPECT_EQ(hand::control<ui::ComboBox>(form, u"cmbLine"_s).text(), u"L1-Hall"_s);
    EXPECT_EQ(grid().rows(), 0);
    emit tree.nodeClicked(machine); // the arrow keys pass it
    EXPECT_EQ(grid().rows(), 0);
    emit tree.nodeOpened(machine);
    EXPECT_EQ(column(sche::ColId), u"O3"_s);
}

TEST_F(PlanTest, BuildsMachinesOnTheChart) {
    form.ShowIt({.line = u"L1"_s, .asChart = true});
    search();
    const auto choose = [&](int entry) { form.find<ui::Menu>(u"mnuGantt"_s)->entries()[entry]->choose(); };
    const int order = chart().findRow(u"O1"_s);
    chart().setSelected(order, true);
    // Each call adds a machine before the row of the order. The new ids are counted up from 1, and
    // the second machine comes below the first.
    choose(2);
    choose(2);
    const int second = chart().previousSibling(order);
    const int first = chart().previousSibling(second);
    const QStringList ids{chart().cellText(first, Gantt::ColId), chart().cellText(second, Gantt::ColId)};
    EXPECT_EQ(ids, QStringList({u"1"_s, u"2"_s}));
    EXPECT_EQ(chart().rowData(chart().parentRow(first)), u"L1"_s);
    chart().unselectAll();
    chart().setSelected(first, true);
    choose(1); // out of the area: nobody would find it there
    EXPECT_EQ(chart().rowData(chart().parentRow(first)), u"L1"_s);
    chart().unselectAll();
    const int area = chart().parentRow(first);
    chart().setSelected(area, true);
    choose(2);
    int last = first;
    // nextSibling returns 0 behind the last row, which ends the loop. The machine added while the
    // area is marked stands at its end.
    while (const int next = chart().nextSibling(last))
        last = next;
    EXPECT_EQ(chart().cellText(last, Gantt::ColId), u"3"_s); // in the area
    chart().unselectAll();
    chart().setSelected(last, true);
    // Machines 3 and 2 are removed again before they were ever stored. The table keeps its two
    // rows until cmdApply and then has three, with only machine 1 added.
    choose(4);
    chart().unselectAll();
    chart().setSelected(second, true);
    choose(4);
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9mach"_s), u"2\n"_s);
    press(u"cmdApply"_s);
    EXPECT_EQ(database().run(u"SELECT Id_Line FROM z9lima WHERE Id_Mach='1'"_s), u"L1\n"_s)
        << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9mach"_s), u"3\n"_s);
    EXPECT_EQ(grid().rows(), 3); // with the machine's first order
    // The first order of the new machine ends exactly when it is due. Its MachDate begins with the
    // id of the machine, which is how it is found here.
    EXPECT_EQ(database().run(u"SELECT EstiDateTime=DueDate FROM z9sche WHERE MachDate LIKE '1%'"_s),
              u"1\n"_s);
}

// The planner comes back from the calendar, while the server is away: each closed message activates the
// window.
TEST_F(PlanTest, ReadsThePlanOnceAfterTheCalendar) {
    database().run(u"UPDATE z9sche SET WBS=''"_s);
    form.ShowIt({.line = u"L1"_s});
    search();
    moveBar(u"O1"_s, {{2024, 5, 6}, {8, 0}});
    press(u"cmdCalendarTSShow"_s);
    // The calendar has altered the end of O2, and the renamed table makes the reading fail. The
    // first activation may complain, but the second must not read again, or every closed message
    // would bring the next one.
    database().run(u"UPDATE z9sche SET EstiDateTime='20240503140000' WHERE Id='O2';"
                   "RENAME TABLE z9sche TO z9away"_s);
    messages.texts.clear();
    emit form.activated();
    const qsizetype told = messages.texts.size();
    emit form.activated();
    EXPECT_EQ(messages.texts.size(), told) << messages.texts.join(u'|').toStdString();
    database().run(u"RENAME TABLE z9away TO z9sche"_s);
    // The failed reading has used up the visit to the calendar, so it is opened once more. Only
    // then does the activation read the plan.
    press(u"cmdCalendarTSShow"_s);
    emit form.activated();
    // Reading after the calendar keeps what waits to be applied: O1 is still on 6 May, while O2
    // gets its new end of 14:00 from the database.
    EXPECT_EQ(column(sche::ColMachDate), u"M120240506080000 M120240503080000"_s);
    EXPECT_TRUE(column(sche::ColEstiDateTime).contains(u"14:00"_s))
        << column(sche::ColEstiDateTime).toStdString();
}

TEST_F(PlanTest, MovesAreasOnTheChart) {
    // TOP consists of A2 and L1. M10 moves to A2 and its only order is deleted, so A2 has a
    // machine but nothing planned on it.
    database().run(u"DELETE FROM z9sche WHERE Id='O3';INSERT INTO z9line (Id,eType,Alg) VALUES "
                   "('TOP',1,'\"A2\"+\"L1\"'),('A2',0,'\"M10\"');"
                   "INSERT INTO z9lili VALUES ('*','TOP'),('TOP','A2'),('TOP','L1');"
                   "UPDATE z9lima SET Id_Line='A2' WHERE Id_Mach='M10';"
                   "INSERT INTO z9peli (Id_Pers,Id_Line) VALUES ('ANA','TOP'),('ANA','A2')"_s);
    form.ShowIt({.line = u"TOP"_s, .asChart = true});
    search();
    const int area = chart().findRow(u"L1"_s);
    chart().setSelected(area, true);
    const auto choose = [&](int entry) { form.find<ui::Menu>(u"mnuGantt"_s)->entries()[entry]->choose(); };
    choose(0); // into the one above, whose machine has no orders
    EXPECT_EQ(chart().rowData(chart().parentRow(area)), u"TOP"_s);
    // L1 was still in TOP after the first entry; this one takes it out. The stored term then loses
    // "L1" together with its plus sign and remains readable.
    choose(1);
    press(u"cmdApply"_s);
    EXPECT_EQ(database().run(u"SELECT Alg FROM z9line WHERE Id='TOP'"_s), u"\"A2\"\n"_s)
        << messages.texts.join(u'|').toStdString();
}

// He has drawn its end. Its due date is calculated.
TEST_F(PlanTest, WhatWaitsEndsLaterWhenSomebodyClosesTheMachineMeanwhile) {
    clockwork::freezeAt({{2024, 5, 2}, {7, 0}, Qt::UTC});
    program().options->RealTimeDays = 60;
    database().run(u"INSERT INTO z9tius (Id,TUType,TUClass) VALUES ('PRO',0,1);"
                   "INSERT INTO z9tstf (Id,MachDate,Id_TU,EndTime,Secs) VALUES "
                   "('1','M120240506060000','PRO','20240506220000',57600);"
                   "UPDATE z9sche SET DueDateCalc=1 WHERE Id='O1'"_s);
    form.ShowIt({.line = u"L1"_s, .asChart = true});
    search();
    moveBar(u"O1"_s, {{2024, 5, 6}, {8, 0}}); // for four hours; 1000 seconds would be enough
    // The machine is now closed from 07:00 to 08:10, in the middle of which the bar was drawn to
    // start. The plan on the screen still counts on one stretch from 06:00 to 22:00.
    database().run(u"UPDATE z9tstf SET MachDate='M120240506081000',Secs=50000;"
                   "INSERT INTO z9tstf (Id,MachDate,Id_TU,EndTime,Secs) VALUES "
                   "('2','M120240506060000','PRO','20240506070000',3600)"_s);
    press(u"cmdApply"_s);
    // Two ends follow from the same delay. The drawn 12:00 moves by the ten minutes lost to 12:10,
    // while the due date counts only the work: 1000 seconds from 08:10 are over at 08:26:40.
    EXPECT_EQ(read(u"O1"_s).EstiDateTime, u"20240506121000"_s) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(read(u"O1"_s).DueDate, u"20240506082640"_s);
    EXPECT_EQ(grid().cellText(0, sche::ColEstiDateTime), u"06/05/2024 12:10:00"_s);
    // The checks above let the test go on after a failure, so the clock is released in any case
    // and does not stand still for the tests that follow.
    clockwork::unfreeze();
}

// It began on Wednesday instead of Friday, and pauses.
// The colour is stored, the lot typed with the route. Each order has its own number.
TEST_F(PlanTest, PartsOfARouteHaveTheFieldsOfTheirOrder) {
    database().run(
        u"INSERT INTO z9prof (Id,Id2,`Order`,Var,`Values`,FType,FClass,MaxLength) VALUES "
        "('F1','P1',1,'LOT','',4,4,50),('F2','P1',2,'COLOUR','black',4,0,50),('F3','P1',3,'NO','#',15,0,50);"
        "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('V2','O1','F2','blue'),('V3','O1','F3','7');"
        "INSERT INTO z9rout (Id,`Desc`,Id_Prod) VALUES ('R1','Standard','P1');"
        "INSERT INTO z9rous (Id,Id2,Step,Id_Mach,CycleT,CycleQ) VALUES ('S1','R1',10,'M1',3,1),"
        "('S2','R1',20,'M10',7,1)"_s);
    form.ShowIt({.line = u"L1"_s});
    search();
    select(0);
    press(u"cmdModify"_s);
    auto &dialog = the<frmScheduleEdit>();
    auto &lot = hand::control<ui::TextBox>(dialog, u"txtF"_s);
    lot.setText(u"L-5"_s);
    emit lot.lostFocus();
    hand::control<ui::ComboBox>(dialog, u"cmbRoute"_s).setListIndex(2);
    emit hand::control<TarskButton>(dialog, u"cmdAccept"_s).clicked();
    // The part for the second step is the one whose fields do not hang on O1. It has the lot just
    // typed and the stored blue, not the default black of the product.
    EXPECT_EQ(
        database().run(u"SELECT Val FROM z9prfi WHERE Id2<>'O1' AND Id_Field<>'F3' ORDER BY Id_Field"_s),
        u"L-5\nblue\n"_s)
        << messages.texts.join(u'|').toStdString();
    EXPECT_NE(database().run(u"SELECT Val FROM z9prfi WHERE Id2<>'O1' AND Id_Field='F3'"_s), u"7\n"_s);
}

TEST_F(PlanTest, AnOrderTakesItsMachineFromItsRealStart) {
    database().run(u"INSERT INTO z9mtp2 (Id,CycleT,CycleQ) VALUES ('M1-0-P1-20240101000000',10,1);"
                   "UPDATE z9sche SET Status=3,Started='20240501060000',EstiDateTime='20240501140000' WHERE "
                   "Id='O2'"_s);
    form.ShowIt({.line = u"L1"_s, .asChart = true});
    search();
    const int task = chart().findRow(u"O2"_s);
    const auto start = [&] { return chart().barValue(task, ui::GanttChart::BarStart).toDateTime(); };
    // The bar starts with Started on 1 May and not with the planned 3 May, because the order
    // occupies the machine from then on.
    EXPECT_EQ(start(), QDateTime({2024, 5, 1}, {6, 0}, Qt::UTC));
    select(0);
    messages.answers = {VarnekLan::No};
    willType({u"01/05/2024 08:00:00"_s, u"50"_s, u"0"_s});
    press(u"cmdReschedule"_s);
    moveBar(u"O2"_s, {{2024, 5, 1}, {12, 0}});
    EXPECT_EQ(start(), QDateTime({2024, 5, 1}, {6, 0}, Qt::UTC));
    press(u"cmdApply"_s);
    // O1 was asked for at 08:00, but O2 really runs until 14:00 that day. Going by the planned
    // start of O2, the time would have looked free.
    EXPECT_EQ(read(u"O1"_s).MachDate, u"M120240501140000"_s) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(read(u"O2"_s).MachDate, u"M120240503080000"_s) << "its materials stay there";
    // Only the end follows the bar: 16:00 is four hours after the 12:00 it was moved to. A start
    // that has happened cannot be planned.
    EXPECT_EQ(read(u"O2"_s).EstiDateTime, u"20240501160000"_s);
}

// Somebody else's order has come to the machine before the plan was saved.
TEST_F(PlanTest, ShowsWhoIsPlannedSinceAnOrderHasBegunLate) {
    // EVA leaves at the very moment when O1 really begins and BEN comes. At the planned start on 2
    // May she would have been the right answer, at the real one he is.
    database().run(u"UPDATE z9sche SET Status=2,Started='20240503060000',EstiDateTime='20240503140000' WHERE "
                   "Id='O1';"
                   "INSERT INTO z9tspf (Id,MachDate,Id_Pers,`InOut`,OperNames) VALUES "
                   "('1','M120240502080000','EVA',1,'EVA'),('2','M120240503060000','EVA',0,''),"
                   "('3','M120240503060000','BEN',1,'BEN')"_s);
    form.ShowIt({.line = u"L1"_s, .asChart = true});
    search();
    EXPECT_EQ(chart().barValue(chart().findRow(u"O1"_s), ui::GanttChart::BarResources), u"BEN"_s);
}

TEST_F(PlanTest, PersonsArePlannedUntilALateOrderEnds) {
    database().run(u"INSERT INTO z9mtp2 (Id,CycleT,CycleQ) VALUES ('M1-0-P1-20240101000000',10,1);"
                   "UPDATE z9sche SET Status=2,Started='20240430060000',EstiDateTime='20240430140000' WHERE "
                   "Id='O1'"_s);
    form.ShowIt({.line = u"L1"_s, .asChart = true});
    search();
    select(0);
    QString until;
    // The screen for assigning persons is replaced by a function that only notes the end of the
    // requested time. It refers to a local variable, so it is taken out again right after the
    // press.
    screens().assignPersons = [&](const ShowRequest &request, const QString &, bool) {
        until = request.to;
        return true;
    };
    press(u"cmdInOut"_s);
    screens() = {};
    const auto end = chart().barValue(chart().findRow(u"O1"_s), ui::GanttChart::BarEnd).toDateTime();
    EXPECT_EQ(until, VarnekUtiCommon::DateToStamp(end));
    // The stored end was 14:00 on 30 April and has passed with the order still running. Stamps of
    // equal length compare as text in the order of time.
    EXPECT_GT(until, u"20240501000000"_s);
}

TEST_F(PlanTest, ImportsOrdersFromAFile) {
    const auto row = [](const QString &orderId, const QString &comment, const QString &key,
                        const QString &predecessors = {}) {
        QStringList fields(34);
        fields[0] = u"L1"_s;
        fields[2] = u"M1"_s;
        fields[4] = orderId;
        fields[6] = u"50"_s;
        fields[7] = u"06/05/2024 08:00:00"_s;
        fields[8] = u"07/05/2024 8:00"_s; // as spreadsheets write it
        // More than a day is allowed here: 30 hours are stored as 108000 seconds.
        fields[9] = u"30:00:00"_s;
        fields[11] = u"0"_s; // the machine has its cycle
        fields[15] = u"P1"_s;
        fields[17] = comment;
        fields[21] = u"-"_s; // the time usage is asked for at the start
        // The key is valid within one file. Predecessors name it, so the orders can be linked
        // before they have ids in the database.
        fields[23] = fields[30] = key;
        fields[25] = u"01/05/2024 08:00:00"_s; // left from an exported list
        fields[31] = predecessors;
        fields[32] = u"9"_s;
        return fields.join(u';');
    };
    const QTemporaryDir folder;
    const auto import = [&](const QStringList &rows) {
        QFile file(folder.filePath(u"orders.csv"_s));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write((QStringList(34).join(u';') + u"\r\n"_s + rows.join(u"\r\n"_s)).toUtf8());
        file.close();
        form.ImportCsvFile(file.fileName());
    };
    form.ShowIt({.line = u"L1"_s});
    search();
    database().run(u"INSERT INTO z9prod (Id) VALUES ('P#1');" // by another system
                   "INSERT INTO z9mtp2 (Id,CycleT,CycleQ) VALUES ('M1-0-P1-20240101000000',10,1)"_s);
    // A-10 is replaced; B-10 is only scheduled, C-10 has ended.
    messages.answers = {VarnekLan::No};
    import({row(u"a-10"_s, u"old"_s, u"1"_s), row(u"a-10"_s, u"new"_s, u"1"_s),
            row(u"D-10-x"_s, u"next"_s, u"2"_s, u"1"_s), row(u"C-10"_s, u"no"_s, {}),
            row(u"E|1"_s, u"no"_s, {}), row({}, u"no"_s, {}),
            row(u"F-10"_s, u"no"_s, {}).replace(u"P1"_s, u"P#1"_s)});
    // Both lines for A-10 go to the same order, and the later comment wins. The faulty lines leave
    // no row behind and do not hold up the others.
    EXPECT_EQ(column(sche::ColComment).simplified(), u"new next"_s);
    ASSERT_EQ(messages.texts.size(), 2) << messages.texts.join(u'|').toStdString();
    for (const char *fault :
         {"5: ", "6: Please check this entry: Order \"E|1\"", "7: Please check this entry: Order",
          "Product \"P#1\". These characters are not allowed"})
        EXPECT_TRUE(messages.texts[1].contains(QLatin1StringView(fault))) << fault;
    EXPECT_EQ(stored(u"OrderId"_s), u"A-10 B-10 C-10"_s);
    press(u"cmdApply"_s);
    EXPECT_EQ(
        database().run(
            u"SELECT OrderId,Comment,CycleT,SetupTime FROM z9sche WHERE Comment<>'' ORDER BY OrderId"_s),
        u"A-10\tnew\t10\t108000\nD-10\tnext\t10\t108000\n"_s);
    EXPECT_EQ(database().run(u"SELECT Type FROM z9scsc"_s), u"1\n"_s);
    EXPECT_EQ(read(u"O1"_s).Comment, u"new"_s); // it is still the same order

    // Stopped in the middle, what was read stays and waits.
    const int before = grid().rows();
    // A timer of 0 fires whenever events are handled, so its function runs in the middle of the
    // import. That is the only way to press a button while the call has not returned.
    QTimer stop;
    QObject::connect(&stop, &QTimer::timeout, &stop, [&] {
        EXPECT_FALSE(hand::control<TarskButton>(form, u"cmdSearch"_s).enabled());
        // During an import the same button stops it. Two of the nine orders have come by then, and
        // both must stay and be ready to apply.
        if (grid().rows() == before + 2)
            press(u"cmdImport"_s);
    });
    stop.start(0);
    QStringList rows;
    for (int i = 0; i < 9; ++i)
        rows << row(u"S%1-10"_s.arg(i), {}, {});
    import(rows);
    stop.stop();
    EXPECT_EQ(grid().rows(), before + 2);
    EXPECT_TRUE(canApply());
    EXPECT_TRUE(hand::control<TarskButton>(form, u"cmdSearch"_s).enabled());

    // What has come before the server was lost keeps its links.
    QTimer loss;
    QObject::connect(&loss, &QTimer::timeout, &loss, [&] {
        // Two rows have been left by the stopped import, so four mean that G-10 and H-10 have just
        // arrived. The table is then taken away before I-10, and the timer stops so that this
        // happens once.
        if (grid().rows() == before + 4) {
            database().run(u"RENAME TABLE z9mach TO z9away"_s);
            loss.stop();
        }
    });
    loss.start(0);
    import({row(u"G-10"_s, {}, u"1"_s), row(u"H-10"_s, {}, u"2"_s, u"1"_s),
            row(u"I-10"_s, {}, {}).replace(u"M1"_s, u"M10"_s)});
    database().run(u"RENAME TABLE z9away TO z9mach"_s);
    press(u"cmdApply"_s);
    // One link is from the first file, the other is H-10 after G-10. It must be made although the
    // import did not reach its end.
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9scsc"_s), u"2\n"_s)
        << messages.texts.join(u'|').toStdString();
}

TEST_F(PlanTest, TakesOrdersFromTheClipboard) {
    // BAD has a cycle on the machine just like P1, so only its product type can keep it from being
    // chosen. The field LOT must be filled, which makes the form ask for it.
    database().run(
        u"INSERT INTO z9prod (Id,ProdType) VALUES ('BAD',1);" // nobody orders scrap
        "INSERT INTO z9mtp2 (Id,CycleT,CycleQ) VALUES ('M1-0-P1-20240101000000',10,1),"
        "('M1-0-BAD-20240101000000',10,1);"
        "INSERT INTO z9macs (Id,Id_TU_Prod) VALUES ('M1','0');"
        "INSERT INTO z9prof (Id,Id2,Var,FType,Mandat,MaxLength) VALUES ('F1','P1','LOT',4,1,50)"_s);
    int asked = 0;
    // The keypad is replaced until the end of the test. It counts how often it is asked and always
    // answers L9.
    const ScopedValue keypad(modFieldsGen::keypad, modFieldsGen::FieldKeypad([&](const auto &) {
                                 ++asked;
                                 return QStringList(u"L9"_s);
                             }));
    const ScopedValue watch(modFields::checkMeasure, modFields::MeasureCheck([](auto &&...) {
                                ADD_FAILURE() << "the machine makes another lot";
                            }));
    form.ShowIt({.line = u"L1"_s});
    search();
    clipboard::setText(u"Flange\r\nGear's hub\r\n"_s);
    hand::key(grid(), Qt::Key_V, Qt::ControlModifier);
    // Each line of the clipboard becomes an order with the line as its comment. The straight
    // apostrophe arrives as a typographic one.
    EXPECT_EQ(column(sche::ColComment).simplified(), u"Flange Gear’s hub"_s)
        << messages.texts.join(u'|').toStdString();
    EXPECT_FALSE(column(sche::ColProd).contains(u"BAD"_s));
    EXPECT_EQ(asked, 1) << "for all";
    EXPECT_TRUE(canApply());
}

} // namespace
