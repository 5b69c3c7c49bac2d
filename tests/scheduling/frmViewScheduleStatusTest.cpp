// Orders start, pause, end, are cancelled and go to other machines.
#include "app/frmSelect.h"
#include "core/system/OptionState.h"
#include "inspections/frmAutoCont.h"
#include "production/onePiece.h"
#include "production/productionChange.h"
#include "tests/scheduling/ViewScheduleTest.h"
#include "tests/support/HttpServer.h"

// A start asks one question, writes the new status to the order and its history, and opens a
// production record for the order. These are checked from the messages, the trace of steps and the
// tables, so a change to the order of work inside the start shows here, too.
TEST_F(ViewScheduleTest, StartsAnOrderOnAnIdleMachine) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled});
    // Copies the key and the machine of the order just added, so it has to run after addOrder. The
    // material row then belongs to order A: 50 of PA66 for the whole target.
    database().run(u"INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,Target) SELECT "
                   "'I',MachDate,Id,1,'PA66',50 FROM z9sche"_s);
    open();
    mark(u"A"_s);
    press(u"cmdStartWO"_s);
    // Joining all texts also proves that there was no second message, which a look at the first
    // one would miss.
    EXPECT_EQ(messages.texts.join(u'|'), u"Do you want to start order NA-10 (HOUS150)?"_s);
    EXPECT_EQ(steps(), u"10;True 20;True 40 45 50;True 60;True 70 80;0 90;0"_s);
    EXPECT_EQ(field(u"A"_s, u"Status,Started<>''"_s), u"2\t1"_s);
    // z9scst keeps one row for each status the order has had, oldest first: 1 is scheduled, 2 is
    // working. The start adds a row and leaves the first as it is.
    EXPECT_EQ(field(u"A"_s, u"Status"_s, u"z9scst"_s), u"1\n2"_s);
    // Quantities take their materials from here: what one piece needs.
    EXPECT_EQ(database()
                  .run(u"SELECT t.Target FROM z9tspr p JOIN z9tsio t ON t.Id2=p.Id WHERE p.PN='NA-10'"_s)
                  .trimmed(),
              u"0.5"_s);
    EXPECT_EQ(orders(), u"A*"_s);
    // Start is missing from the list once the order works, while pausing, ending and cancelling
    // are possible.
    EXPECT_EQ(enabled(), u"Pause Prefinish End Cancel SchePeriods"_s);
}

TEST_F(ViewScheduleTest, AnOrderBringsItsTimeUsage) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled}, u"QT=0,Id_TU='SET'"_s);
    // A bit number, not a mask: the role is cleared below with 1LL << 2, which is the value 4.
    constexpr int opensTimeSheets = 2; // which planners need not
    Pers planner = CurrentPerson();
    planner.Roles &= ~(1LL << opensTimeSheets);
    // The person is set before the form opens, so that the form works with the reduced roles from
    // its beginning.
    SetCurrentPerson(planner);
    open();
    mark(u"A"_s);
    press(u"cmdStartWO"_s);
    // The order's own Id_TU becomes the machine's time usage, although this person lacks the role
    // for time sheets.
    EXPECT_EQ(timeUsage(), u"SET"_s);
    // Nobody has written a comment that others would have to read.
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9regi WHERE Subject=''"_s).trimmed(), u"0"_s);
}

TEST_F(ViewScheduleTest, TellsOfTheStopThatForbidsTheFirstStart) {
    program().options->AllowOnWithFAIs = false;
    // Leaves exactly one stop on the machine, begun two hours ago. MachDate is the machine's id
    // followed by a time stamp, so LIKE 'IM03%' finds all rows of the machine. The arg call
    // replaces %1 alone, as the other percent sign has no digit after it.
    database().run(u"UPDATE z9mach SET Man=0 WHERE Id='IM03'; DELETE FROM z9tstu WHERE MachDate LIKE 'IM03%';"
                   "INSERT INTO z9tstu SET Id='S',MachDate='IM03%1',Id_TU='FAI'"_s.arg(hoursFromNow(-2)));
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled});
    open();
    mark(u"A"_s);
    press(u"cmdStartWO"_s);
    // Text 0 is the question whether to start, so the refusal is the second one. value() gives an
    // empty string where a text is missing, and the comparison then fails without ending the run.
    EXPECT_EQ(messages.texts.value(1),
              u"There are stops without a cause. Please enter their causes first."_s);
    EXPECT_EQ(field(u"A"_s, u"Status"_s), u"1"_s);
}

TEST_F(ViewScheduleTest, SaysWhoCanLetAMachineMakeANewProduct) {
    // The middle part of these ids is left open by the wildcard, so no row for this product on
    // this machine remains, whatever stands between them.
    database().run(u"DELETE FROM z9mtp2 WHERE Id LIKE 'IM03-%-HOUS150-%'"_s);
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled});
    open();
    mark(u"A"_s);
    press(u"cmdStartWO"_s);
    EXPECT_EQ(messages.texts.value(1),
              VarnekLan::GetMessageText(u"ProductHasNoStandard"_s, u"HOUS150"_s, u"IM03"_s));
    // The refusal comes after the person has agreed to start, so it matters that nothing was
    // written by then.
    EXPECT_EQ(field(u"A"_s, u"Status"_s), u"1"_s);
}

TEST_F(ViewScheduleTest, AsksForTheTimeUsageThatAnOrderLeavesOpen) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled}, u"QT=0,Id_TU='-'"_s);
    open();
    mark(u"A"_s);
    // Captions to choose one after the other: a group first, then the time usage within it.
    QStringList path{u"Waiting"_s, u"Short stop (MICR)"_s};
    // press() doesn't return while the selection is open, so a timer has to do the clicking from
    // within. It is declared after path and thus destroyed before it, and no tick can meet a list
    // that is gone.
    QTimer hand;
    QObject::connect(&hand, &QTimer::timeout, [&path] {
        auto &dialog = the<frmSelect>();
        // Visibility and the rest of the path are looked at again after each click, because a
        // click may close the dialog and first() must not be called on an empty list. A tile of
        // the next level at a lower index than the one just clicked is found by the next tick.
        for (int i = 0; i < 20 && dialog.visible() && !path.isEmpty(); ++i) {
            auto &tile = hand::control<ChoiceTile>(dialog, u"cmdSelect"_s, i);
            if (tile.visible() && tile.caption() == path.first()) {
                // Taken off before the click, so that a tick during the click already looks for
                // the next caption.
                path.removeFirst();
                emit hand::control<TarskButton>(dialog, u"cmdSelect"_s, i).clicked();
            }
        }
    });
    hand.start(20);
    press(u"cmdStartWO"_s);
    // Nothing is left of the path, so both levels were really offered and chosen.
    EXPECT_EQ(path, QStringList());
    EXPECT_EQ(timeUsage(), u"MICR"_s);
    EXPECT_TRUE(the<frmAutoCont>().visible()) << "the first piece is to be checked";
    EXPECT_EQ(field(u"A"_s, u"Status"_s), u"2"_s);
}

// A recurring order that is complete begins anew, for another date.
TEST_F(ViewScheduleTest, AsksWhenARecurringOrderIsDueNext) {
    // Complete means that QT has reached the target: 100 of 100.
    addOrder(u"A"_s, u"IM03"_s, {Scst::Working, Scst::Paused}, u"QT=100,Recurring=1,Comment='Lids.'"_s);
    open();
    mark(u"A"_s);
    // A list with one null string, not an empty list: it stands for one question that is left
    // without an answer.
    willAnswer(QStringList(QString()));
    press(u"cmdStartWO"_s);
    EXPECT_EQ(titles.join(u'|'), u"Order: NA-10-Lids.Due date:"_s);
    EXPECT_EQ(field(u"A"_s, u"Status"_s), u"3"_s) << "left without a date";
    // The answer is typed as day, month and year, while the table keeps a stamp. Comparing DueDate
    // with this same stamp below checks the way there and back.
    const QString due = hoursFromNow(48);
    willAnswer({VarnekUtiCommon::StampToDate(due).toString(u"dd/MM/yyyy HH:mm:ss"_s)});
    press(u"cmdStartWO"_s);
    // The counted quantity goes from 100 back to 0 with the new date, otherwise the order would be
    // complete again at once.
    EXPECT_EQ(field(u"A"_s, u"Status,QT,DueDate"_s), u"2\t0\t"_s + due)
        << messages.texts.join(u'|').toStdString();
}

TEST_F(ViewScheduleTest, ChangesNothingWhenAnotherTerminalWasFaster) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled});
    open();
    mark(u"A"_s);
    // Changes the order behind the form, which still holds it as scheduled. The history isn't
    // touched, so it keeps its single 1 unless a button wrongly adds to it.
    database().run(u"UPDATE z9sche SET Status=2 WHERE Id='A'"_s);
    for (const char *button : {"cmdStartWO", "cmdCancel"}) {
        // Emptied for each button, as the joined text has to start with the message of this press.
        messages.texts.clear();
        press(QString::fromLatin1(button));
        EXPECT_TRUE(messages.texts.join(u'|').startsWith(u"The order has changed in the meantime."_s));
        EXPECT_EQ(field(u"A"_s, u"Status"_s, u"z9scst"_s), u"1"_s);
    }
    // With the table gone, each statement on orders fails, which stands in for a database that
    // can't be reached.
    database().run(u"RENAME TABLE z9sche TO z9away"_s);
    messages.texts.clear();
    press(u"cmdCancel"_s);
    EXPECT_EQ(messages.texts, QStringList(VarnekLan::GetMessageText(u"DatabaseAway"_s)));
    press(u"cmdSearch"_s); // what was read stays, with the hint that it is old
    EXPECT_EQ(orders(), u"A*"_s);
    EXPECT_TRUE(control(u"lblRefresh"_s).visible());
    // The table needs its name back before the test ends. The checks above are EXPECT and not
    // ASSERT, so this line is reached even when one of them fails.
    database().run(u"RENAME TABLE z9away TO z9sche"_s);
}

TEST_F(ViewScheduleTest, StopsTheOrderThatWorksBeforeTheNextOneStarts) {
    // Divides by pieces, and there are none yet.
    database().run(u"UPDATE z9calc SET Alg=CONCAT('100*\"',Vars,'\"/\"',Vars,'\"')"_s);
    // Half done: 50 of 100. It has to pause for B and may not count as complete.
    addOrder(u"A"_s, u"IM03"_s, {Scst::Working}, u"QT=50"_s);
    addOrder(u"B"_s, u"IM03"_s, {Scst::Scheduled}, u"Id_TU='SET'"_s);
    open();
    mark(u"B"_s);
    press(u"cmdStartWO"_s);
    // The whole path is compared, as the former order has to stop before the new one begins. A
    // step that moves or is left out changes this string.
    EXPECT_EQ(steps(), u"10;True 20;True 40 45 100 110 120 130 140 150 160;0"_s)
        << messages.texts.join(u'|').toStdString();
    // It pauses with 3 and doesn't end with 5, since this person hasn't set ScheduleAtStart to end
    // what works.
    EXPECT_EQ(field(u"A"_s, u"Status"_s), u"3"_s);
    EXPECT_EQ(field(u"B"_s, u"Status"_s), u"2"_s);
    EXPECT_EQ(timeUsage(), u"SET"_s) << "the machine is set up first";
}

// To fetch the label with the lot.
TEST_F(ViewScheduleTest, AnOrderWorksOnWhileQuestionsForTheNextOneAreLeft) {
    database().run(u"INSERT INTO z9prof (Id,Id2,Var,FType,Mandat,FClass,MaxLength) VALUES "
                   "('HOUS150-LOT','HOUS150','LOT',4,1,4,20)"_s);
    addOrder(u"A"_s, u"IM03"_s, {Scst::Working}, u"QT=50"_s);
    addOrder(u"B"_s, u"IM03"_s, {Scst::Scheduled});
    open();
    mark(u"B"_s);
    // One question, left without an answer.
    willAnswer(QStringList(QString()));
    press(u"cmdStartWO"_s);
    EXPECT_EQ(titles.size(), 1);
    // The statuses are written side by side, here and in later tests: A works (2) and B is still
    // scheduled (1).
    EXPECT_EQ(field(u"A"_s, u"Status"_s) + field(u"B"_s, u"Status"_s), u"21"_s);

    // A planner cancels the next one meanwhile: nothing stops for it.
    QTimer::singleShot(0, [] { database().run(u"UPDATE z9sche SET Status=6 WHERE Id='B'"_s); });
    // The timer with 0 ms fires as soon as the event loop runs again, which is while the question
    // for the lot is open. By the time the answer is given, B has been cancelled.
    willAnswer({u"L-500"_s});
    press(u"cmdStartWO"_s);
    // A works on (2) and B stays cancelled (6): the answer doesn't revive it, and A isn't paused
    // for an order that can't start.
    EXPECT_EQ(field(u"A"_s, u"Status"_s) + field(u"B"_s, u"Status"_s), u"26"_s);
    // Makes B startable again. The form is then opened anew, because its list was read before this
    // change.
    database().run(u"UPDATE z9sche SET Status=1 WHERE Id='B'"_s);
    open();
    mark(u"B"_s);
    willAnswer({u"L-500"_s});
    press(u"cmdStartWO"_s);
    // Now A is paused (3) and B works (2), so the lot alone was what held the start back.
    EXPECT_EQ(field(u"A"_s, u"Status"_s) + field(u"B"_s, u"Status"_s), u"32"_s)
        << messages.texts.join(u'|').toStdString();
}

// The machine counts on for the order that works while somebody fetches the label for the next one.
TEST_F(ViewScheduleTest, WhatIsCountedDuringQuestionsIsOfTheFormerOrder) {
    // The first is a mask and the second a bit number. With bits = 2 a count is asked for and 2 >>
    // 7 is 0, so it is still open. Once bit 7 is set, the value is 130 and 130 >> 7 is 1, so the
    // same request isn't counted twice.
    constexpr int request = 2, done = 7; // of Macs::QuickUpd
    // From here time moves by clockwork::step alone, so the minute that the question takes is the
    // only one that passes.
    clockwork::freezeAt(clockwork::localNow());
    database().run(
        u"UPDATE z9mach SET Man=9 WHERE Id='IM03'; UPDATE z9macs SET TUTypeCurrent=0 WHERE Id='IM03'; "
        "INSERT INTO z9prof (Id,Id2,Var,FType,Mandat,FClass,MaxLength) VALUES "
        "('HOUS150-LOT','HOUS150','LOT',4,1,4,20)"_s);
    addOrder(u"A"_s, u"IM03"_s, {Scst::Working}, u"QT=50"_s);
    addOrder(u"B"_s, u"IM03"_s, {Scst::Scheduled});
    open();
    mark(u"B"_s);
    QStringList counted; // with the order's status then
    bool isAsked = false;
    // Plays both the station that counts and the person who fetches the label, since press()
    // blocks until the start is through.
    QTimer others;
    QObject::connect(&others, &QTimer::timeout, &others, [&] {
        if (const int bits = Macs::QuickUpdGet(u"IM03"_s); (bits & request) != 0 && bits >> done == 0) {
            // Noted before the request is marked as done, because the start may go on as soon as
            // it sees that mark.
            counted << field(u"A"_s, u"Status"_s);
            Macs::QuickUpdSet(u"IM03"_s, done, true);
        }
        // exchange returns the former value, so this branch runs once. It is evaluated only when
        // the dialog is visible, so isAsked isn't used up before the question appears.
        if (the<frmEnterNumber>().visible() && !std::exchange(isAsked, true)) {
            // A minute passes with the question open, and what is made in it belongs to A.
            clockwork::step(60'000);
            willAnswer({u"L-500"_s});
        }
    });
    others.start(10);
    press(u"cmdStartWO"_s);
    // Two counts were asked for, and order A had status 2 at both of them. A 3 here would mean
    // that A had stopped before its last pieces were counted.
    EXPECT_EQ(counted, QStringList({u"2"_s, u"2"_s})) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(field(u"A"_s, u"Status"_s) + field(u"B"_s, u"Status"_s), u"32"_s);
}

// They bear the number of the order that has stopped.
TEST_F(ViewScheduleTest, ShowsTheInspectionsThatAStopHasBrought) {
    // The former inspections are removed first, so that the rows in the grid can come from IM03-A
    // alone.
    database().run(u"DELETE FROM z9caut;DELETE FROM z9cauf;DELETE FROM z9ctrl;"
                   "INSERT INTO z9caut (Id,Active,Events,EvM,AToler) VALUES ('IM03-A',1,8,60,100)"_s);
    frmAutoCont::plugIn();
    addOrder(u"A"_s, u"IM03"_s, {Scst::Working}, u"QT=50"_s);
    addOrder(u"B"_s, u"IM03"_s, {Scst::Scheduled}, u"Id_TU='SET'"_s);
    open();
    mark(u"B"_s);
    press(u"cmdStartWO"_s);
    auto &inspections = the<frmAutoCont>();
    EXPECT_TRUE(inspections.visible());
    EXPECT_EQ(hand::control<ui::FlexGrid>(inspections, u"mshAuto"_s).rows(), 2);
}

// It hears of all of them later, and that a part of an order doesn't end it.
TEST_F(ViewScheduleTest, AnOrderStartsInsteadOfOthersWhileTheErpSystemIsAway) {
    program().link.Integration = 1;
    // Loopback, with a port where no service is expected, so that each message to the ERP system
    // fails quickly and has to be kept.
    program().link.IntegrationURL = u"http://127.0.0.1:1/"_s;
    program().options->ERPMessages = 2;
    addOrder(u"A"_s, u"IM03"_s, {Scst::Working}, u"QT=1"_s);
    addOrder(u"B"_s, u"IM03"_s, {Scst::Working}, u"QT=1"_s);
    // Bears the order number of A, so A is one part of NA-10 and C goes on with the same order.
    addOrder(u"C"_s, u"IM03"_s, {Scst::Scheduled}, u"OrderId='NA-10'"_s);
    Pers person = CurrentPerson();
    // With 2 the orders at work get status 5 when another starts, where the tests above expect 3.
    person.ScheduleAtStart = 2; // ends what works
    SetCurrentPerson(person);
    open();
    mark(u"C"_s);
    press(u"cmdStartWO"_s);
    EXPECT_EQ(field(u"A"_s, u"Status"_s) + field(u"B"_s, u"Status"_s) + field(u"C"_s, u"Status"_s), u"552"_s)
        << messages.texts.join(u'|').toStdString();
    // What couldn't be sent waits in z9erpl. ScheA is kept with "onlytimes" because C continues
    // its order, while B is finished and has no such mark.
    EXPECT_EQ(database().run(u"SELECT Link,Report FROM z9erpl WHERE Link LIKE 'Sche%' ORDER BY Link"_s),
              u"ScheA\tonlytimes\nScheB\t\nScheC\t\n"_s);
}

// Who hears why can start the order all the same; the ERP system is told again of those that stopped.
TEST_F(ViewScheduleTest, TellsWhatTheErpSystemRefusesBeforeAnOrderStarts) {
    const HttpServer erp([](const QByteArray &request) {
        // The ampersand belongs to the search, so that an id that merely begins with A doesn't
        // match.
        const bool isOfA = request.contains("id=A&");
        // The HTTP status is 200 for both answers. Refused or accepted is said in the body: a
        // number in brackets other than 0, followed by the reason.
        return HttpServer::answer(200, "OK", isOfA ? "[1]The month is closed" : "[0]");
    });
    program().link.Integration = 1;
    program().link.IntegrationURL = erp.address();
    program().options->ERPMessages = 2;
    for (const char *id : {"A", "B"})
        addOrder(QString::fromLatin1(id), u"IM03"_s, {Scst::Working}, u"QT=1"_s);
    addOrder(u"C"_s, u"IM03"_s, {Scst::Scheduled});
    open();
    mark(u"C"_s);
    press(u"cmdStartWO"_s);
    EXPECT_EQ(messages.texts.last(),
              u"Order NC-10 has not started, and these have stopped: NA-10, NB-10. The month is closed"_s);
    // A and B have paused, C is still scheduled: the stops aren't taken back when the start is
    // given up.
    EXPECT_EQ(field(u"A"_s, u"Status"_s) + field(u"B"_s, u"Status"_s) + field(u"C"_s, u"Status"_s), u"331"_s);
    // The last request is for B and none for C follows it. A was refused, so what is to be told of
    // it waits in the table instead.
    EXPECT_TRUE(erp.requests().last().contains("id=B&"));
    EXPECT_EQ(database().run(u"SELECT Link FROM z9erpl"_s), u"ScheA\n"_s);
    // The same button once more, with nothing else changed: the refusal no longer holds C back.
    press(u"cmdStartWO"_s);
    EXPECT_EQ(field(u"C"_s, u"Status"_s), u"2"_s) << messages.texts.join(u'|').toStdString();
}

TEST_F(ViewScheduleTest, NamesTheOrderThatCanNotEndForTheNextOne) {
    constexpr int orderQuantity = 4;
    // Written to all machines, as there is no condition on the id.
    database().run(u"UPDATE z9mach SET RequireNotify=%1"_s.arg(orderQuantity));
    addOrder(u"R"_s, u"IM03"_s, {Scst::Working}, u"QT=1"_s);
    // A piece of order R from half an hour ago, so that R has something recorded while A has
    // nothing.
    database().run(
        u"INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QT) VALUES ('R','IM03%1','NR-10','HOUS150',1)"_s.arg(
            hoursFromNow(-0.5)));
    addOrder(u"A"_s, u"IM03"_s, {Scst::Working});
    addOrder(u"B"_s, u"IM03"_s, {Scst::Scheduled});
    Pers person = CurrentPerson();
    person.ScheduleAtStart = 2; // ends what works
    SetCurrentPerson(person);
    open();
    mark(u"B"_s);
    // Answers are used up in the order of the questions, so another question in between would
    // shift the later ones.
    messages.answers = {VarnekLan::No, VarnekLan::Yes, VarnekLan::No};
    press(u"cmdStartWO"_s);
    EXPECT_TRUE(messages.texts.last().startsWith(u"Order NA-10 cannot be ended"_s))
        << messages.texts.join(u'|').toStdString();
    // A still works and B still waits: an order that can't end keeps the next one from starting.
    EXPECT_EQ(field(u"A"_s, u"Status"_s) + field(u"B"_s, u"Status"_s), u"21"_s);
}

// Parts of an order have one number, and another terminal starts an order while the question is open.
TEST_F(ViewScheduleTest, AsksAboutEachOrderThatAStartStops) {
    // Two parts of one order number with different targets, 60 and 40. The question has to give
    // the quantities, as the numbers alone wouldn't tell them apart.
    addOrder(u"A"_s, u"IM03"_s, {Scst::Working}, u"QT=50,Target=60"_s);
    addOrder(u"B"_s, u"IM03"_s, {Scst::Scheduled}, u"OrderId='NA-10',Target=40"_s);
    addOrder(u"C"_s, u"IM03"_s, {Scst::Scheduled}, u"QT=1"_s);
    open();
    mark(u"B"_s);
    QStringList asked;
    // Replaces the message box to act while a question is open, which a prepared list of answers
    // can't do.
    VarnekLan::messageBox = [&](const QString &text, int) {
        asked << text;
        // During the first question C begins to work, in the order and in its history, as another
        // terminal would write it. The start then has to notice an order that it hasn't asked
        // about.
        if (asked.size() == 1)
            database().run(
                u"UPDATE z9sche SET Status=2 WHERE Id='C';UPDATE z9scst SET Status=2 WHERE Id2='C'"_s);
        // The first two questions get Yes. From the third on it is No, so a start that kept asking
        // would come to an end and fail the size check below.
        return int(asked.size() < 3 ? VarnekLan::Yes : VarnekLan::No);
    };
    press(u"cmdStartWO"_s);
    // ASSERT, because the lines below read both elements and would run past the end of a shorter
    // list.
    ASSERT_EQ(asked.size(), 2) << asked.join(u'|').toStdString();
    EXPECT_EQ(asked[0],
              u"Starting order NA-10 (HOUS150: 40) stops these: NA-10 (60). Do you want to start it?"_s);
    EXPECT_TRUE(asked[1].contains(u"NC-10"_s)) << asked[1].toStdString();
    // A and C are paused and B works, so the order that joined during the question was stopped as
    // well.
    EXPECT_EQ(field(u"A"_s, u"Status"_s) + field(u"B"_s, u"Status"_s) + field(u"C"_s, u"Status"_s), u"323"_s);
}

TEST_F(ViewScheduleTest, StartsOrdersTogetherAsTheProductThatGroupsThem) {
    for (const char *id : {"A", "B"})
        addOrder(QString::fromLatin1(id), u"IM04"_s, {Scst::Scheduled});
    open();
    // Without it the second mark isn't meant to add to the first.
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
    mark(u"A"_s);
    mark(u"B"_s);
    press(u"cmdStartWO"_s);
    // The product that groups them isn't a group yet, so the same two orders are refused here and
    // accepted after the next statement.
    EXPECT_TRUE(messages.texts.value(0).startsWith(u"Several orders can only be started together"_s));
    EXPECT_EQ(field(u"A"_s, u"Status"_s), u"1"_s);

    // Group is a reserved word in SQL, hence the backticks.
    database().run(u"UPDATE z9prod SET `Group`=1 WHERE Id='HOUS100'"_s);
    press(u"cmdStartWO"_s);
    EXPECT_EQ(field(u"A"_s, u"Status"_s) + field(u"B"_s, u"Status"_s), u"22"_s)
        << messages.texts.join(u'|').toStdString();
    // HOUS100 is the product that was found for both orders. Only the end of the trace is
    // compared, as what comes before depends on the machine.
    EXPECT_TRUE(steps().endsWith(u"90;0 200;HOUS100 210;True"_s)) << steps().toStdString();
    EXPECT_EQ(database()
                  .run(u"SELECT Id_Prod FROM z9tspr WHERE MachDate LIKE 'IM04%' ORDER BY Id DESC LIMIT 1"_s)
                  .trimmed(),
              u"HOUS100"_s);

    // Each gets its share of what is made then, until it ends.
    database().run(u"UPDATE z9macs SET LastResultId='' WHERE Id='IM04'"_s); // no station keeps it up to date
    // The quantities of both orders in one string, A first.
    const auto made = [&] { return field(u"A"_s, u"QT"_s) + u' ' + field(u"B"_s, u"QT"_s); };
    // Records one piece and reads it back as the newest row with a quantity of 1. The checks
    // inside are EXPECT, since ASSERT can't be used in a function that returns a value.
    const auto recorded = [&] {
        Tspr piece;
        EXPECT_TRUE(recordOnePiece(u"IM04"_s).isStored) << messages.texts.join(u'|').toStdString();
        EXPECT_TRUE(piece.GetRecord(
            database()
                .run(u"SELECT Id FROM z9tspr WHERE QT=1 AND MachDate LIKE 'IM04%' ORDER BY Id DESC LIMIT 1"_s)
                .trimmed()));
        return piece;
    };
    ChangedProduction change{.before = recorded()};
    // One piece for two orders with equal targets: 1 * 100 / 200 = 0.5 for each.
    EXPECT_EQ(made(), u"0.5 0.5"_s);
    // before has to stay as it was read, since the change is the difference between the two: here
    // from 1 piece to 40.
    change.after = change.before;
    change.after.Qt = 40;
    EXPECT_EQ(RewriteProduction(change), ChangeResult::Changed);
    EXPECT_EQ(made(), u"20 20"_s);
    // The shares are also kept as rows under the production record, one for each order, and their
    // sum is its quantity: 20 + 20 = 40.
    EXPECT_EQ(
        database()
            .run(u"SELECT GROUP_CONCAT(QT) FROM z9tsio WHERE IO=2 AND Id2="_s + sqlText(change.after.Id))
            .trimmed(),
        u"20,20"_s);
    // A second mark takes the first one back, so the end below concerns A alone.
    mark(u"B"_s); // no more
    press(u"cmdEnd"_s);
    EXPECT_EQ(field(u"A"_s, u"Status"_s), u"5"_s) << messages.texts.join(u'|').toStdString();
    // Stamps count whole seconds, so the next piece needs a later one to fall clearly after the
    // end of A.
    clockwork::freezeAt(Regional::SafeNow().addSecs(2));
    recorded();
    // The whole piece goes to B, as A has ended: 20 + 0 and 20 + 1.
    EXPECT_EQ(made(), u"20 21"_s);
    EXPECT_EQ(DeleteProduction(change.after, modMain::GoodProduct, false), DeleteResult::Deleted);
    // Deleting the 40 takes 20 from each, also from the order that has ended: 20 - 20 = 0 and 21 -
    // 20 = 1. The later piece of B remains.
    EXPECT_EQ(made(), u"0 1"_s);
}

TEST_F(ViewScheduleTest, OrdersThatStartTogetherKeepTheirLots) {
    // A has its lot planned (PA-7) and B has none, so that one of the two has to be asked for.
    database().run(u"UPDATE z9prod SET `Group`=1 WHERE Id='HOUS100'; INSERT INTO z9prof "
                   "(Id,Id2,Var,FType,Mandat,IO,FClass,MaxLength,Inherits) VALUES "
                   "('HOUS150-LOT','HOUS150','LOT',4,1,4,4,20,1); "
                   "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('VA','A','HOUS150-LOT','PA-7')"_s);
    for (const char *id : {"A", "B"})
        addOrder(QString::fromLatin1(id), u"IM04"_s, {Scst::Scheduled});
    addOrder(u"C"_s, u"IM04"_s, {Scst::Working}, u"QT=50"_s);
    // The lot of C stands at its last production record and not at the order, so it has to be
    // taken from there when C joins the group.
    database().run(
        u"INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QT) VALUES ('R','IM04%1','NC-10','HOUS150',50); "
        "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('VR','R','HOUS150-LOT','PA-6')"_s.arg(
            hoursFromNow(-0.8)));
    open();
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
    mark(u"A"_s);
    mark(u"B"_s);
    willAnswer({u"PA-8"_s}); // nobody has planned it
    press(u"cmdStartWO"_s);
    EXPECT_TRUE(messages.texts.value(0).contains(u"NC-10"_s)) << "which goes on beside them";
    // One title means one question, for B. The lot of A was planned and that of C is already in
    // use.
    EXPECT_EQ(titles.size(), 1) << titles.join(u'|').toStdString();
    // Follows production to its rows for each order and on to their lots. Sorted by value this
    // gives C, A and B, each with its own lot and none twice.
    EXPECT_EQ(database()
                  .run(u"SELECT v.Val FROM z9tspr p JOIN z9tsio t ON t.Id2=p.Id JOIN z9prfi v ON v.Id2=t.Id "
                       "WHERE p.Id_Prod='HOUS100' AND t.IO=2 AND p.MachDate LIKE 'IM04%' ORDER BY v.Val"_s)
                  .trimmed(),
              u"PA-6\nPA-7\nPA-8"_s)
        << messages.texts.join(u'|').toStdString();
}

// Somebody has typed another lot since the order was planned.
TEST_F(ViewScheduleTest, APausedOrderGoesOnWithItsLastLot) {
    addOrder(u"A"_s, u"IM04"_s, {Scst::Working, Scst::Paused});
    // Two lots compete: PA-7 planned at the order, and PA-8 at the piece recorded 48 minutes ago.
    database().run(
        u"INSERT INTO z9prof (Id,Id2,Var,FType,Mandat,IO,FClass,MaxLength,Inherits) VALUES "
        "('HOUS150-LOT','HOUS150','LOT',4,1,4,4,20,1),('PA66-LOT','PA66','LOT',4,2,4,4,20,1);"
        "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('VA','A','HOUS150-LOT','PA-7'),"
        "('VR','R','HOUS150-LOT','PA-8');"
        "INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QT) VALUES ('R','IM04%1','NA-10','HOUS150',5)"_s.arg(
            hoursFromNow(-0.8)));
    // The lot of the machine's newest production record. It depends on distinct stamps, which is
    // why the clock is moved between the starts below.
    const auto lot = [] {
        return database()
            .run(
                u"SELECT v.Val FROM z9tspr p JOIN z9prfi v ON v.Id2=p.Id WHERE p.MachDate LIKE 'IM04%' ORDER "
                "BY p.MachDate DESC LIMIT 1"_s)
            .trimmed();
    };
    open();
    mark(u"A"_s);
    press(u"cmdStartWO"_s);
    EXPECT_EQ(lot(), u"PA-8"_s) << messages.texts.join(u'|').toStdString();

    // A planner knows better.
    clockwork::step(2000);
    open();
    mark(u"A"_s);
    press(u"cmdPause"_s);
    // Modified is what makes the plan newer than the lot last used. With a new value alone nothing
    // would say which of the two was entered later.
    database().run(u"UPDATE z9prfi SET Val='PA-9',Modified='%1' WHERE Id='VA'"_s.arg(hoursFromNow(0)));
    clockwork::step(2000);
    open();
    mark(u"A"_s);
    press(u"cmdStartWO"_s);
    EXPECT_EQ(lot(), u"PA-9"_s) << messages.texts.join(u'|').toStdString();

    QStringList proposed;
    // Keeps the former keypad to put it back later. The proposal is noted before the size is
    // looked at, so the first question is answered with what it proposes and each later one with
    // PA-10.
    const auto keypad = std::exchange(modFieldsGen::keypad, [&](const modFieldsGen::FieldQuestion &question) {
        proposed << question.proposal;
        return QStringList(proposed.size() == 1 ? question.proposal : u"PA-10"_s);
    });
    // Pauses A, lets order NB-10 use material of another lot, and starts A again. It returns the
    // lot that A goes on with.
    const auto goOnAfterOther = [&](const QString &otherLot) {
        clockwork::step(60'000);
        open();
        mark(u"A"_s);
        press(u"cmdPause"_s);
        clockwork::step(60'000);
        // The stamp is part of the ids, so each call needs its own time. Both values are given to
        // one arg call, which fills all places of %1 and %2 at once.
        database().run(
            u"INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QT) VALUES ('X%1','IM04%1','NB-10','HOUS100',5);"
            "INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,QT,Target) VALUES "
            "('XI%1','IM04%1','X%1',1,'PA66',2,2);"
            "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('VX%1','XI%1','PA66-LOT','%2')"_s.arg(
                hoursFromNow(0), otherLot));
        clockwork::step(60'000);
        open();
        mark(u"A"_s);
        press(u"cmdStartWO"_s);
        return lot();
    };
    // An urgent order has emptied the container: the next one is proposed.
    EXPECT_EQ(goOnAfterOther(u"PA-10"_s), u"PA-10"_s) << messages.texts.join(u'|').toStdString();
    // Each has its own: who has said so isn't asked again, and nobody where they were planned.
    EXPECT_EQ(goOnAfterOther(u"PA-11"_s), u"PA-10"_s);
    // The same other lot a second time: the person has already kept PA-10 against it, so no
    // question comes.
    EXPECT_EQ(goOnAfterOther(u"PA-11"_s), u"PA-10"_s);
    // From here both orders have lots of their own in the plan, A with PA-10 and B with PA-12.
    addOrder(u"B"_s, u"IM04"_s, {Scst::Working}, u"Id_Prod='HOUS100',QT=5"_s);
    database().run(u"UPDATE z9prfi SET Val='PA-10' WHERE Id='VA';"
                   "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('VB','B','HOUS100-LOT','PA-12')"_s);
    EXPECT_EQ(goOnAfterOther(u"PA-12"_s), u"PA-10"_s);
    // The replacement refers to local variables, so it may not outlive this test.
    modFieldsGen::keypad = keypad;
    // Four starts but two questions: PA-10, which was accepted, and PA-11, which was turned down
    // once.
    EXPECT_EQ(proposed.join(u' '), u"PA-10 PA-11"_s);
}

TEST_F(ViewScheduleTest, AsksOnceForAMachineWhetherThePersonChecksIn) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled, Scst::Working});
    addOrder(u"B"_s, u"IM03"_s, {Scst::Scheduled, Scst::Working});
    addOrder(u"C"_s, u"IM03"_s, {Scst::Scheduled});
    Pers person = CurrentPerson();
    // A supervisor might be treated differently, so the test gives up that role.
    person.Roles &= ~(1LL << Pers::Supervisor);
    SetCurrentPerson(person);
    program().options->ForceInOut = 1;
    open();
    // filter() finds the text anywhere in a message, so this counts how often the question came
    // since the form was opened or the messages were last emptied.
    const auto questions = [&] {
        return messages.texts.filter(VarnekLan::GetMessageText(u"ForceInOut"_s)).size();
    };
    mark(u"C"_s);
    press(u"cmdCancel"_s); // nobody works for that
    EXPECT_EQ(field(u"C"_s, u"Status"_s), u"6"_s);
    EXPECT_EQ(questions(), 0);
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
    mark(u"A"_s);
    mark(u"B"_s);
    press(u"cmdPause"_s);
    EXPECT_EQ(field(u"A"_s, u"Status"_s) + field(u"B"_s, u"Status"_s), u"33"_s);
    // Two orders were paused, but they share machine IM03, and the question is for the machine.
    EXPECT_EQ(questions(), 1) << messages.texts.join(u'|').toStdString();
}

// Whether the machine stops, too, is the only question.
TEST_F(ViewScheduleTest, APauseThatWasNotMeantLeavesTheOrderAtWork) {
    database().run(u"UPDATE z9mach SET Man=0 WHERE Id='IM03'"_s);
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled, Scst::Working});
    open();
    mark(u"A"_s);
    // Cancel takes the pause back, while No refuses only to stop the machine and lets the order
    // pause.
    messages.answers = {VarnekLan::Cancel, VarnekLan::No};
    press(u"cmdPause"_s);
    EXPECT_EQ(field(u"A"_s, u"Status"_s), u"2"_s);
    press(u"cmdPause"_s);
    EXPECT_EQ(field(u"A"_s, u"Status"_s), u"3"_s);
    // One message for each press: there is no separate question whether to pause.
    EXPECT_EQ(messages.texts.size(), 2) << messages.texts.join(u'|').toStdString();
}

// A colleague goes on recording while the question stands there.
TEST_F(ViewScheduleTest, AnOrderWorksUntilItsPauseIsAnswered) {
    database().run(u"UPDATE z9mach SET Man=0 WHERE Id='IM03'"_s);
    addOrder(u"A"_s, u"IM03"_s, {Scst::Working});
    open();
    mark(u"A"_s);
    // Without this the time between the answer and its check could cross a second, and the stamps
    // would differ.
    clockwork::freezeAt(clockwork::localNow());
    QString answered;
    VarnekLan::messageBox = [&](const QString &, int) {
        // The person takes a minute to answer. Ended has to bear the stamp from after it, as what
        // is recorded until then still belongs to the order.
        clockwork::step(60'000);
        answered = VarnekUtiCommon::GetNowStamp();
        return int(VarnekLan::No);
    };
    press(u"cmdPause"_s);
    EXPECT_EQ(field(u"A"_s, u"Status,Ended"_s), u"3\t"_s + answered);
}

// Also where a monitor stands ready for it, as each machine has it after any of them was changed.
TEST_F(ViewScheduleTest, AsksWhetherAMachineThatPeopleCountForIsSwitchedOff) {
    // Values of Man and whether the question is expected. 72 is 64 + 8 and has to act like 8
    // alone. Only the first element names its type, from which the type of the others follows.
    for (const auto &[flags, isAsked] :
         {std::pair(0, true), {8, true}, {72, true}, {1, false}, {128, false}}) {
        // A new id for each round, such as A72, since the orders of former rounds stay in the
        // table as ended.
        const QString id = u'A' + QString::number(flags);
        database().run(u"UPDATE z9mach SET Man=%1"_s.arg(flags));
        addOrder(id, u"IM03"_s, {Scst::Working}, u"QT=100"_s);
        open();
        mark(id);
        messages.texts.clear();
        // Set anew in each round, so that an answer that wasn't used doesn't reach the next one.
        messages.answers = {VarnekLan::Yes, VarnekLan::No};
        press(u"cmdEnd"_s);
        EXPECT_EQ(field(id, u"Status"_s), u"5"_s) << messages.texts.join(u'|').toStdString();
        // The part of the message before the machine's id, so that the search doesn't depend on
        // what follows it.
        const QString question =
            VarnekLan::GetMessageText(u"MachineSwithOff"_s, u"IM03"_s).section(u"IM03"_s, 0, 0);
        EXPECT_EQ(!messages.texts.filter(question).isEmpty(), isAsked)
            << flags << messages.texts.join(u'|').toStdString();
    }
}

// Which stop begins is said in the time sheet.
TEST_F(ViewScheduleTest, AsksForNoStopWhoHasNoTimeSheet) {
    database().run(u"UPDATE z9mach SET Man=0"_s);
    program().options->AllowOnWithFAIs = false;
    Pers planner = CurrentPerson();
    planner.Roles &= ~(qint64(1) << Pers::RecordsTimeUsages);
    SetCurrentPerson(planner);
    addOrder(u"A"_s, u"IM03"_s, {Scst::Working}, u"QT=100"_s);
    open();
    mark(u"A"_s);
    // One answer for each press: the pause is refused, then confirmed, and the end is confirmed.
    messages.answers = {VarnekLan::No, VarnekLan::Yes, VarnekLan::Yes};
    press(u"cmdPause"_s);
    EXPECT_EQ(field(u"A"_s, u"Status"_s), u"2"_s) << "it wasn't meant";
    press(u"cmdPause"_s);
    EXPECT_EQ(field(u"A"_s, u"Status"_s), u"3"_s);
    press(u"cmdEnd"_s);
    EXPECT_EQ(field(u"A"_s, u"Status"_s), u"5"_s);
    // Three presses and three messages, so no question for a stop was added to any of them.
    EXPECT_EQ(messages.texts.size(), 3) << messages.texts.join(u'|').toStdString();
}

TEST_F(ViewScheduleTest, CancelsAnOrder) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled});
    addOrder(u"B"_s, u"IM03"_s, {Scst::Scheduled});
    open();
    mark(u"A"_s);
    messages.answers = {VarnekLan::No, VarnekLan::Yes};
    press(u"cmdCancel"_s);
    EXPECT_EQ(field(u"A"_s, u"Status"_s), u"1"_s);
    press(u"cmdCancel"_s);
    // The press that was answered with No left no trace, so this one step is from the second.
    EXPECT_EQ(steps(), u"30;True"_s);
    // A cancelled order loses its estimate, and its end is the moment of the change itself.
    EXPECT_EQ(field(u"A"_s, u"Status,Esti,EstiDateTime,Ended=Modified"_s), u"6\t0\t\t1"_s);
    // The row for the cancellation also keeps a due date, which the one for the planning doesn't
    // have.
    EXPECT_EQ(field(u"A"_s, u"Status,DueDate<>''"_s, u"z9scst"_s), u"1\t0\n6\t1"_s);
    EXPECT_EQ(orders(), u"B"_s);
    const QString told = messagesToCentral().join(u' '); // other terminals show the machine, too
    EXPECT_TRUE(told.contains(u"[SR]|2|IM03|"_s)) << told.toStdString();
}

// A colleague starts one while this person is asked, and leaves it.
TEST_F(ViewScheduleTest, TellsWhatOthersChangeWhileItAsks) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled});
    open();
    mark(u"A"_s);
    // Makes sure that the hint isn't there from the start, or the last check would prove nothing.
    EXPECT_FALSE(control(u"lblRefresh"_s).visible());
    // The change arrives while the form is busy with its question. It may not be lost, even though
    // the answer leads to no action that would read the list again.
    VarnekLan::messageBox = [](const QString &, int) {
        emit plantChanges().changed(PlantChanges::Orders, u"IM03"_s, VarnekUtiCommon::GetNowStamp());
        return int(VarnekLan::No);
    };
    press(u"cmdCancel"_s);
    EXPECT_TRUE(control(u"lblRefresh"_s).visible());
}

TEST_F(ViewScheduleTest, HasQuantitiesCountedAnew) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled});
    open();
    mark(u"A"_s);
    press(u"cmdScheUpdQT"_s);
    // The form sends the request on instead of counting by itself. What follows this beginning is
    // left open.
    EXPECT_TRUE(messagesToCentral().last().startsWith(u"[SU]|IM03|A||ADMIN|1|"_s));
    // The new quantities come later, so the list is marked as old until it is read again.
    EXPECT_TRUE(control(u"lblRefresh"_s).visible());
}

TEST_F(ViewScheduleTest, EndsAnOrderAndTellsOfTooLargeQuantities) {
    database().run(u"UPDATE z9mach SET NotifyRatios=16,ExcessOrDefect=10"_s);
    // The target is 100 and 10 percent more are allowed, so 110 is the last quantity without a
    // message and 111 the first with one.
    for (const int quantity : {110, 111}) {
        const QString id = u"Q%1"_s.arg(quantity);
        addOrder(id, u"IM03"_s, {Scst::Working}, u"QT=%1"_s.arg(quantity));
        open();
        mark(id);
        press(u"cmdEnd"_s);
        EXPECT_EQ(field(id, u"Status"_s), u"5"_s) << messages.texts.join(u'|').toStdString();
        EXPECT_EQ(field(id, u"Status"_s, u"z9scst"_s), u"2\n5"_s);
    }
    // Both orders take the same steps, so the notice doesn't change how an order ends.
    EXPECT_EQ(steps(), u"40 45 170;3 180 190 40 45 170;3 180 190"_s);
    // The comparison is with the full result, so a message for order NQ110-10 would fail it, too.
    EXPECT_EQ(database()
                  .run(u"SELECT Subject FROM z9regi WHERE Destination='MRUIZ' AND Subject LIKE '%above%'"_s)
                  .trimmed(),
              u"Machine IM03: the quantity of order NQ111-10 is above its target."_s);
}

TEST_F(ViewScheduleTest, WhoLeavesOneInspectionStillGetsTheOthers) {
    // Two inspections for the same event. The first has a mandatory field and asks, the second has
    // none and can be stored without a question.
    database().run(u"DELETE FROM z9caut;DELETE FROM z9cauf;DELETE FROM z9ctrl;"
                   "INSERT INTO z9caut (Id,Active,Events) VALUES ('IM03-A',1,8),('IM03-B',1,8);"
                   "INSERT INTO z9cauf (Id,Id2,Var,FType,Mandat,MaxLength,IO) VALUES "
                   "('F','IM03-A','WHY',4,1,50,4)"_s);
    addOrder(u"A"_s, u"IM03"_s, {Scst::Working});
    open();
    mark(u"A"_s);
    willAnswer({QString()});
    press(u"cmdEnd"_s);
    EXPECT_EQ(titles.size(), 1);
    EXPECT_EQ(field(u"A"_s, u"Status"_s), u"5"_s) << messages.texts.join(u'|').toStdString();
    // Only the second was stored: the blank answer drops its own inspection and doesn't break off
    // the loop over the rest.
    EXPECT_EQ(database().run(u"SELECT Id_Task FROM z9ctrl"_s).trimmed(), u"IM03-B"_s);
}

// The ERP system gets the machine's times by order. The central station has last seen a stop.
TEST_F(ViewScheduleTest, TheStateOfTheMachineIsPartedWhereAnOrderEnds) {
    program().link.Integration = 1;
    program().link.IntegrationURL = u"http://127.0.0.1:1/"_s;
    program().options->ERPMessages = 1;
    // The two tables disagree on purpose: z9macs says FAI, while the time sheet has PRO running
    // for two hours.
    database().run(
        u"DELETE FROM z9tstu WHERE MachDate LIKE 'IM03%';UPDATE z9macs SET Id_TU='FAI',Id_TUSince='' WHERE "
        "Id='IM03';INSERT INTO z9tstu SET Id='S',MachDate='IM03%1',Id_TU='PRO'"_s.arg(hoursFromNow(-2)));
    addOrder(u"A"_s, u"IM03"_s, {Scst::Working});
    open();
    mark(u"A"_s);
    press(u"cmdEnd"_s);
    EXPECT_EQ(field(u"A"_s, u"Status"_s), u"5"_s) << messages.texts.join(u'|').toStdString();
    // The running row is closed and a new one with the same usage is opened, so the time before
    // and after the end can be told apart. PRO in both shows that the time sheet counted and not
    // z9macs.
    EXPECT_EQ(database()
                  .run(u"SELECT Id_TU,EndTime='' FROM z9tstu WHERE MachDate LIKE 'IM03%' ORDER BY MachDate"_s)
                  .trimmed(),
              u"PRO\t0\nPRO\t1"_s);
}

TEST_F(ViewScheduleTest, MovesAnOrderToAnotherMachine) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled}, u"QT=20"_s);
    addOrder(u"B"_s, u"IM03"_s, {Scst::Scheduled});
    open(u"IM03"_s);
    mark(u"A"_s);
    // The rest of the order, as it is proposed, becomes one of its own.
    willAnswer({u"MOULD-Injection moulding"_s, u"IM04-Injection moulder 250 t"_s, u"80"_s});
    press(u"cmdAssign"_s);
    EXPECT_EQ(messages.texts.join(u'|'), u""_s) << titles.join(u'|').toStdString();
    // The target of A shrinks to the 20 already made, and the new part has the other 80, so the
    // sum stays 100. B isn't touched.
    EXPECT_EQ(database().run(u"SELECT LEFT(MachDate,4),Target FROM z9sche ORDER BY MachDate,Id"_s).trimmed(),
              u"IM03\t20\nIM03\t100\nIM04\t80"_s);
    EXPECT_TRUE(control<ui::ComboBox>(u"cmbMachine"_s).text().startsWith(u"IM04-"_s));
    EXPECT_EQ(list().rows(), 1);
    // Both machines have to be told of, since one lost a part of the order and the other gained
    // it.
    const QString told = messagesToCentral().join(u' ');
    EXPECT_TRUE(told.contains(u"[SR]|2|IM03|"_s) && told.contains(u"[SR]|2|IM04|"_s)) << told.toStdString();

    // Only the materials of a part are new ones: who leaves the question for them leaves the order where it
    // is.
    database().run(
        u"INSERT INTO z9prof (Id,Id2,Var,FType,Mandat,MaxLength,IO) VALUES "
        "('L','PA66','LOT',4,1,50,1);INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,Target) VALUES "
        "('T','IM0320260102030405','B',1,'PA66',5)"_s);
    // The answers that both rounds share: where to and which machine.
    const QStringList target{u"MOULD-Injection moulding"_s, u"IM04-Injection moulder 250 t"_s};
    // First a part of 50 with the lot left blank, which has to change nothing, then the whole 100,
    // which needs no lot. The order matters, as the second round expects B on IM03 still.
    for (const auto &[answers, machine] : {std::pair(QStringList{u"50"_s, QString()}, u"IM03"_s),
                                           std::pair(QStringList{u"100"_s}, u"IM04"_s)}) {
        open(u"IM03"_s);
        mark(u"B"_s);
        willAnswer(target + answers);
        press(u"cmdAssign"_s);
        EXPECT_EQ(messages.texts.join(u'|'), u""_s);
        // The order and its material row are compared together, as both bear the machine in
        // MachDate and have to move or stay as one.
        EXPECT_EQ(field(u"B"_s, u"LEFT(MachDate,4)"_s) + field(u"T"_s, u"LEFT(MachDate,4)"_s, u"z9tsio"_s),
                  machine + machine);
    }
}

TEST_F(ViewScheduleTest, MovesOnlyWhatTheListShows) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled, Scst::Working, Scst::Paused}, u"QT=20"_s);
    open(u"IM03"_s);
    mark(u"A"_s);
    // The list was read while the order was paused. Ending it behind the form makes the two
    // disagree.
    database().run(u"UPDATE z9sche SET Status=5 WHERE Id='A'"_s);
    willAnswer({u"MOULD-Injection moulding"_s, u"IM04-Injection moulder 250 t"_s});
    press(u"cmdAssign"_s);
    EXPECT_EQ(messages.texts, QStringList(VarnekLan::GetMessageText(u"UpdateTableRequired"_s)));
    // A single row with the full target shows that no part was split off and that A kept its
    // quantity.
    EXPECT_EQ(database().run(u"SELECT Target FROM z9sche"_s).trimmed(), u"100"_s);
}
