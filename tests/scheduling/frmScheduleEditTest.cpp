// What planners type into the order dialog is checked, and handed over as it was meant.
#include "core/ui/lists.h"
#include "data/people/Pers.h"
#include "tests/scheduling/OrderDialogTest.h"

namespace {

// The dialog itself stores nothing: the order lands in screen.added, and z9sche stays empty.
// MachDate is the machine M1 followed by the start as a 14-digit stamp.
TEST_F(OrderDialogTest, HandsOverANewOrder) {
    fillNew();
    EXPECT_TRUE(mayAccept());
    accept();
    ASSERT_EQ(screen.added.size(), 1) << messages.texts.join(u'|').toStdString();
    const sche &order = screen.added[0].order;
    EXPECT_EQ(order.OrderId, u"ORD7-20"_s);
    EXPECT_EQ(order.MachDate, u"M120240502080000"_s);
    EXPECT_EQ(order.DueDate, u"20240503000000"_s);
    EXPECT_EQ(order.Id_Prod, u"P1"_s);
    EXPECT_EQ(order.CycleT, 10); // of the machine
    EXPECT_EQ(order.Target, 100);
    EXPECT_EQ(screen.entered, 1);
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9sche"_s), u"0\n"_s);
}

// The unreadable due date stops the first accept(), so there is a second one that could ask again.
// No keeps 1.234 as a decimal number; the question is recognised by the 1234 it offers.
TEST_F(OrderDialogTest, AsksOnceWhetherThreeDecimalsAreThousands) {
    fillNew();
    type(u"txtTarget"_s, u"1.234"_s);
    box(u"txtDueDateDate"_s).setText(u"soon"_s);
    messages.answers = {VarnekLan::No};
    accept();
    EXPECT_EQ(messages.texts.size(), 2);
    box(u"txtDueDateDate"_s).setText(u"03/05/2024"_s);
    accept();
    EXPECT_EQ(messages.texts.filter(u"1234"_s).size(), 1) << messages.texts.join(u'|').toStdString();
    ASSERT_EQ(screen.added.size(), 1);
    EXPECT_EQ(screen.added[0].order.Target, 1.234);
}

// Who plans its area would not find it in the hall.
TEST_F(OrderDialogTest, AnOrderOfAHallGoesToTheAreaOfItsMachine) {
    database().run(u"INSERT INTO z9line (Id,`Desc`,eType) VALUES ('HALL','Hall 1',1);"
                   "INSERT INTO z9lili (Id_Line1,Id_Line2) VALUES ('HALL','L1');"
                   "INSERT INTO z9peli (Id_Pers,Id_Line) VALUES ('ANA','HALL')"_s);
    // In the first round the dialog opens at the hall and goes to L1 when M1 is chosen; in the
    // second M10 has brought it to L1 already, and all three entries must still be offered. Texts
    // read Id-description, so the part before the dash is the Id.
    for (const QString &opened : {QString(), u"M10"_s}) { // chosen in the dialog, or in the plan before
        form.ShowIt({.mode = frmScheduleEdit::New, .line = u"HALL"_s, .machine = opened, .planner = &screen});
        EXPECT_EQ(combo(u"cmbLine"_s).text().section(u'-', 0, 0), opened.isEmpty() ? u"HALL"_s : u"L1"_s);
        EXPECT_EQ(combo(u"cmbMachine"_s).listCount(), 3);
        combo(u"cmbMachine"_s).setListIndex(1);
        EXPECT_EQ(combo(u"cmbLine"_s).text().section(u'-', 0, 0), u"L1"_s);
        EXPECT_EQ(combo(u"cmbMachine"_s).text().section(u'-', 0, 0), u"M1"_s);
    }
}

TEST_F(OrderDialogTest, TheEndIsThatOfTheChosenProduct) {
    // The product is typed last, so choosing it has to renew the end by itself, here to ten
    // seconds after the start.
    open(frmScheduleEdit::New);
    type(u"txtDate"_s, u"02/05/2040"_s);
    type(u"txtTime"_s, u"08:00:00"_s);
    type(u"txtProduct"_s, u"P1"_s);
    EXPECT_EQ(hand::control<ui::Label>(form, u"lblEstimatedFinishDate"_s).caption(),
              u"02/05/2040 08:00:10"_s);
}

TEST_F(OrderDialogTest, IsFilledAndAcceptedByKeys) {
    fillNew();
    ui::TextBox &date = box(u"txtDueDateDate"_s);
    date.setText({});
    // The second digit brings the separator along, and the first Backspace takes away just that.
    // After the next one 0 remains, and 4052024 completes it to 04/05/2024, read with the day
    // first. Return then accepts the dialog and closes it.
    hand::type(date, u"03"_s);
    EXPECT_EQ(date.text(), u"03/"_s);
    hand::key(date, Qt::Key_Backspace);
    EXPECT_EQ(date.text(), u"03"_s) << "the separator alone";
    hand::key(date, Qt::Key_Backspace);
    EXPECT_EQ(date.text(), u"0"_s);
    hand::type(date, u"4052024"_s);
    hand::key(date, Qt::Key_Return);
    ASSERT_EQ(screen.added.size(), 1) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(screen.added[0].order.DueDate, u"20240504000000"_s);
    EXPECT_FALSE(form.visible());
}

TEST_F(OrderDialogTest, ShowsPercentAndKeepsHiddenDigits) {
    sche order = add(u"O1"_s, u"M120240502080000"_s, u"WO-7-10"_s, Scst::Draft);
    // This product is entered in percent: 0.5 shows as 50.000 and 2 as 200. The cycle of 1.5
    // seconds is 0.0004 hours and shows as 0.000, so leaving the box untouched must not store what
    // it shows. The duration is 2 / 0.5 = 4 cycles of 1.5 seconds, 6 in all.
    order.Id_Prod = u"PCT"_s;
    order.CycleQ = 0.5;
    order.Target = 2;
    order.CycleT = 1.5;
    order.DueDate = u"20240503080000"_s;
    open(frmScheduleEdit::Change, order);
    EXPECT_EQ(box(u"txtOrderId"_s).text(), u"WO-7"_s);
    EXPECT_EQ(box(u"txtOperation"_s).text(), u"10"_s);
    EXPECT_EQ(box(u"txtCycleQ"_s).text(), u"50.000"_s);
    EXPECT_EQ(box(u"txtTarget"_s).text(), u"200"_s);
    EXPECT_EQ(box(u"txtCycleT"_s).text(), u"0.000"_s); // hours
    EXPECT_FALSE(mayAccept());
    emit box(u"txtCycleT"_s).lostFocus(); // nobody has typed
    combo(u"cmbTimeUnit"_s).setListIndex(0);
    EXPECT_EQ(box(u"txtCycleT"_s).text(), u"1.500"_s);
    EXPECT_EQ(box(u"txtDuration"_s).text(), u"6.000"_s);
    type(u"txtComment"_s, u"urgent"_s);
    accept();
    ASSERT_EQ(screen.replaced.size(), 1) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(screen.replaced[0].order.CycleT, 1.5F);
    EXPECT_EQ(screen.replaced[0].order.Target, 2);
    EXPECT_EQ(screen.replaced[0].order.Comment, u"urgent"_s);
}

// The program may have planned it so late. Whoever changes a date plans it anew.
TEST_F(OrderDialogTest, AnOrderThatBeginsAfterItsDueDateCanBeEdited) {
    // The start, 4 May, lies a day after the due date. A new comment leaves the dates alone and
    // passes. A new due time has them compared, and as 09:00 on 3 May is still too early, nothing
    // is handed over: replaced stays at 1.
    sche order = add(u"O1"_s, u"M120240504080001"_s, u"WO-7-10"_s, Scst::Draft);
    order.DueDate = u"20240503080000"_s;
    order.CycleT = order.CycleQ = 1;
    open(frmScheduleEdit::Change, order);
    type(u"txtComment"_s, u"urgent"_s);
    accept();
    ASSERT_EQ(screen.replaced.size(), 1) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(screen.replaced[0].order.DueDate, order.DueDate);
    open(frmScheduleEdit::Change, order);
    type(u"txtDueDateTime"_s, u"09:00:00"_s);
    accept();
    EXPECT_EQ(screen.replaced.size(), 1);
    EXPECT_EQ(messages.texts, QStringList(VarnekLan::GetMessageText(u"DateCompare"_s)));
}

TEST_F(OrderDialogTest, ANumberMayBeTypedWithItsOperation) {
    const struct {
        QString former, typed, stored;
    } cases[] = {{u"B-101"_s, u"B-102"_s, u"B-102"_s},
                 {u"2024-001-10"_s, u"2024-002"_s, u"2024-002-10"_s},
                 {u"B"_s, u"C-1"_s, u"C-1"_s}};
    // B-102 takes the place of both parts of B-101. 2024-002 has a dash like the former number
    // 2024-001, so it is taken as a number alone and keeps operation 10. B had no operation, and
    // C-1 brings one.
    for (const auto &[former, typed, stored] : cases) {
        sche order = add(u"O"_s + former, u"M120240502080000"_s, former, Scst::Draft);
        order.DueDate = u"20240503080000"_s;
        order.CycleT = order.CycleQ = 1;
        open(frmScheduleEdit::Copy, order);
        type(u"txtOrderId"_s, typed);
        accept();
        ASSERT_FALSE(screen.added.isEmpty()) << messages.texts.join(u'|').toStdString();
        EXPECT_EQ(screen.added.last().order.OrderId, stored);
    }
    // What is stored can be seen before, and whoever types the same operation means it.
    sche order = add(u"OP"_s, u"M120240502080000"_s, u"45104-10"_s, Scst::Draft);
    order.DueDate = u"20240503080000"_s;
    order.CycleT = order.CycleQ = 1;
    // 45104 has no dash, so B-101 is taken to bring its own operation, and the box for it is
    // emptied. The 10 that is typed afterwards is then added to the whole: B-101-10.
    open(frmScheduleEdit::Copy, order);
    type(u"txtOrderId"_s, u"B-101"_s);
    EXPECT_EQ(box(u"txtOperation"_s).text(), QString());
    type(u"txtOperation"_s, u"10"_s);
    accept();
    EXPECT_EQ(screen.added.last().order.OrderId, u"B-101-10"_s);
}

TEST_F(OrderDialogTest, AnOrderKeepsItsTimeUsageUntilAnotherOneIsChosen) {
    database().run(u"INSERT INTO z9tius (Id,`Order`,TUType,Desc_en) VALUES ('T',1,5,'Title'),"
                   "('SETU',2,2,'Set-up'),('TRIA',3,0,'Trial')"_s);
    // TRIA has to survive an edit that does not touch it, and SETU has to replace it when chosen.
    // The two results are replaced[0] and replaced[1]; the new order between them goes to added.
    sche order = add(u"O1"_s, u"M120240502080000"_s, u"WO-7-10"_s, Scst::Draft);
    order.Id_TU = u"TRIA"_s;
    order.DueDate = u"20240503080000"_s;
    order.CycleT = order.CycleQ = 1;
    open(frmScheduleEdit::Change, order);
    EXPECT_EQ(combo(u"cmbTimeUsage"_s).text(), u"TRIA-Trial"_s);
    type(u"txtComment"_s, u"urgent"_s);
    accept();
    // A standard for every production counts for this one, too.
    database().run(u"INSERT INTO z9mtp2 (Id,CycleT,CycleQ) VALUES ('M1-0-P1-20240101000000',30,2)"_s);
    fillNew();
    ASSERT_TRUE(VarnekUti::SelectListItem(u"TRIA-Trial"_s, &combo(u"cmbTimeUsage"_s), true));
    // P2 in between makes P1 a change with TRIA already chosen, so the cycle is looked up under
    // that time usage: 30 seconds from the standard, not the 10 of the machine.
    for (const QString &product : {u"P2"_s, u"P1"_s})
        type(u"txtProduct"_s, product);
    accept();
    ASSERT_EQ(screen.added.size(), 1) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(screen.added[0].order.CycleT, 30);
    open(frmScheduleEdit::Change, order);
    ASSERT_TRUE(VarnekUti::SelectListItem(u"SETU-Set-up"_s, &combo(u"cmbTimeUsage"_s), true));
    accept();
    ASSERT_EQ(screen.replaced.size(), 2) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(screen.replaced[0].order.Id_TU, u"TRIA"_s);
    EXPECT_EQ(screen.replaced[1].order.Id_TU, u"SETU"_s);
}

TEST_F(OrderDialogTest, FitsTheCycleToATypedDuration) {
    fillNew();
    combo(u"cmbTimeUnit"_s).setListIndex(1);
    // 10 and 5 minutes of the 70 are set-up and teardown, which leaves 55 for the 100 pieces, made
    // in one cycle.
    type(u"txtSetupTime"_s, u"10"_s);
    type(u"txtTeardownTime"_s, u"5"_s);
    type(u"txtDuration"_s, u"70.000"_s);
    EXPECT_EQ(box(u"txtCycleT"_s).text(), u"55.000"_s);
    EXPECT_EQ(box(u"txtCycleQ"_s).text(), u"100.000"_s);
    // A cycle may now last 1800 seconds, which are 30 minutes, so the pieces shrink in proportion:
    // 100 * 30 / 55 = 54.545.
    database().run(u"UPDATE z9mach SET MaxCycleT=1800"_s);
    type(u"txtDuration"_s, u"70"_s);
    EXPECT_EQ(box(u"txtCycleT"_s).text(), u"30.000"_s);
    EXPECT_EQ(box(u"txtCycleQ"_s).text(), u"54.545"_s);
    // It is meant as it was typed, however the machine has worked lately.
    database().run(u"INSERT INTO z9peri (Id,Min) VALUES ('DAY',1440);REPLACE INTO z9oees "
                   "(Id,OEE1TT,OEE1A,OEE1P,OEE1Q) VALUES ('M1',1,1,1,0.5)"_s);
    combo(u"cmbEstiMethod"_s).setListIndex(1);
    type(u"txtDate"_s, u"02/05/2040"_s);
    const auto end = [this] { return hand::control<ui::Label>(form, u"lblEstimatedFinishDate"_s).caption(); };
    // 75 typed minutes from 08:00 end at 09:15, although the machine is entered with a quality of
    // 0.5. Changing the unit must leave that end alone.
    type(u"txtDuration"_s, u"75"_s);
    EXPECT_EQ(end(), u"02/05/2040 09:15:00"_s);
    combo(u"cmbTimeUnit"_s).setListIndex(2);
    type(u"txtTime"_s, u"08:00:00"_s);
    EXPECT_EQ(end(), u"02/05/2040 09:15:00"_s) << "seen in hours";
    combo(u"cmbTimeUnit"_s).setListIndex(1);
    // Without a typed duration the end is calculated: 60 minutes of work at a factor of 0.5 take
    // 120, and with 15 for set-up and teardown that makes 135 minutes.
    hand::control<ui::CheckBox>(form, u"chkDuration"_s).setValue(ui::CheckClear);
    type(u"txtTarget"_s, u"100"_s);
    EXPECT_EQ(end(), u"02/05/2040 10:15:00"_s) << "60 of the 75 minutes take twice as long";
}

TEST_F(OrderDialogTest, RefusesWithTheFirstReason) {
    const struct {
        const char *box, *text, *message;
    } cases[] = {
        {"txtOrderId", "", "Order. This field must not be empty."},
        {"txtOrderId", "A|B", "These characters are not allowed"},
        {"txtRef", "R]", "These characters are not allowed"},
        {"txtDueDateDate", "01/05/2024", "Please check the dates."},
        {"txtStartedDate", "02/05/2024", "start date and the status"},
        {"txtEndedDate", "02/05/2024", "needs a status after"},
        {"txtURL", "nothing", "URL: nothing"},
        {"txtProduct", "P9", "Product. \"P9\" cannot be chosen here."},
        {"txtTarget", "many", "This is not a valid value."},
    };
    // fillNew() starts each case from a valid order, so the one typed value is the reason. The
    // texts are cleared after typing, so value(0) is the first message of accept(). value() also
    // gives an empty text when there is none, where an index would fail.
    for (const auto &one : cases) {
        fillNew();
        type(QLatin1StringView(one.box), QLatin1StringView(one.text));
        messages.texts.clear();
        accept();
        EXPECT_TRUE(messages.texts.value(0).contains(QLatin1StringView(one.message)))
            << one.box << ": " << messages.texts.join(u'|').toStdString();
        EXPECT_TRUE(form.visible());
    }
    EXPECT_TRUE(screen.added.isEmpty());
}

TEST_F(OrderDialogTest, LeavesTheStatusToThoseWhoPlanTheArea) {
    sche order = add(u"O1"_s, u"M120240502080000"_s, u"A-10"_s, Scst::Paused, u"20240502080000"_s);
    order.Ended = u"20240502090000"_s;
    order.DueDate = u"20240503080000"_s;
    order.CycleT = order.CycleQ = 1;
    // Without roles he may still edit the order, but the status stays as it is. logOn() follows
    // the UPDATE so that the session has the new roles. A copy offers a single status and carries
    // neither start nor end over.
    database().run(u"UPDATE z9pers SET Roles=0"_s);
    logOn();
    open(frmScheduleEdit::Change, order);
    EXPECT_FALSE(combo(u"cmbStatus"_s).enabled());
    EXPECT_EQ(combo(u"cmbStatus"_s).listIndex(), Scst::Paused);
    type(u"txtComment"_s, u"x"_s);
    accept();
    ASSERT_EQ(screen.replaced.size(), 1) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(screen.replaced[0].order.Status, Scst::Paused);
    open(frmScheduleEdit::Copy, order);
    EXPECT_EQ(combo(u"cmbStatus"_s).listCount(), 1);
    EXPECT_EQ(box(u"txtStartedDate"_s).text() + box(u"txtEndedDate"_s).text(), QString());
}

// He plans the first area, and not the second.
TEST_F(OrderDialogTest, AnotherAreaBringsTheOwnStatusBack) {
    // The role is one bit in z9peli, set for L1 alone, while the general roles in z9pers are taken
    // away. M1 belongs to both areas and can stay chosen when the area changes. The Draft chosen
    // in L1 is then given up for the stored Scheduled, as he may not plan in L2.
    database().run(
        u"INSERT INTO z9line (Id,`Desc`) VALUES ('L2','Yard');INSERT INTO z9lima (Id_Line,Id_Mach) VALUES "
        "('L2','M1');INSERT INTO z9peli (Id_Pers,Id_Line) VALUES ('ANA','L2');"
        "UPDATE z9pers SET Roles=0;UPDATE z9peli SET Roles=%1 WHERE Id_Line='L1'"_s.arg(
            1LL << Pers::SchedulesAreas));
    logOn();
    sche order = add(u"O1"_s, u"M120240502080000"_s, u"A-10"_s, Scst::Scheduled);
    order.DueDate = u"20240503080000"_s;
    order.CycleT = order.CycleQ = 1;
    open(frmScheduleEdit::Change, order);
    combo(u"cmbStatus"_s).setListIndex(Scst::Draft);
    combo(u"cmbLine"_s).setListIndex(1);
    EXPECT_FALSE(combo(u"cmbStatus"_s).enabled());
    accept();
    ASSERT_EQ(screen.replaced.size(), 1) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(screen.replaced[0].order.Status, Scst::Scheduled);
    EXPECT_EQ(screen.replaced[0].order.Id_Line, u"L2"_s);
}

// The cycle was typed for it, its materials and route were entered by hand.
TEST_F(OrderDialogTest, WhoeverLooksAroundFindsTheOrderAsItWas) {
    database().run(
        u"INSERT INTO z9line (Id,`Desc`) VALUES ('L2','Yard');"
        "INSERT INTO z9peli (Id_Pers,Id_Line) VALUES ('ANA','L2');"
        "UPDATE z9lima SET Id_Line='L2' WHERE Id_Mach='M10';"
        "INSERT INTO z9rost (Id,Id2,Step,Id_Mach) VALUES ('S1','O1',10,'M10');"
        "INSERT INTO z9prof (Id,Id2,`Order`,Var,FType,MaxLength) VALUES ('F1','P1',1,'LOT',4,50)"_s);
    sche order = add(u"O1"_s, u"M120240502080000"_s, u"A-10"_s, Scst::Scheduled);
    order.DueDate = u"20240503080000"_s;
    order.CycleT = 7;
    order.CycleQ = 1;
    open(frmScheduleEdit::Change, order);
    const int own = combo(u"cmbLine"_s).listIndex(), route = combo(u"cmbRoute"_s).listIndex();
    EXPECT_GT(route, 0);
    // 1 - own is the other one of the two areas. The first round looks at it, the second also
    // chooses a machine there; MachDate below proves that the former machine and date are back.
    for (const bool choosesMachine : {false, true}) {
        combo(u"cmbLine"_s).setListIndex(1 - own);
        EXPECT_EQ(combo(u"cmbMachine"_s).text(), QString());
        if (choosesMachine)
            combo(u"cmbMachine"_s).setListIndex(1);
        combo(u"cmbLine"_s).setListIndex(own);
    }
    // Typed before the product goes to PCT and back, so the value has to outlast a product for
    // which the field was not entered above.
    type(u"txtF"_s, u"L-77"_s);
    const QString target = box(u"txtTarget"_s).text();
    for (const auto &[name, other, former] :
         {std::tuple(u"txtProduct"_s, u"PCT"_s, order.Id_Prod), {u"txtTarget"_s, u"77"_s, target}}) {
        type(name, other);
        type(name, former);
    }
    EXPECT_EQ(combo(u"cmbRoute"_s).listIndex(), route);
    accept();
    EXPECT_EQ(messages.texts, QStringList());
    ASSERT_EQ(screen.replaced.size(), 1);
    EXPECT_EQ(screen.replaced[0].order.MachDate, order.MachDate);
    EXPECT_EQ(screen.replaced[0].order.CycleT, 7);
    EXPECT_EQ(screen.replaced[0].belongings.fields.value(u"LOT"_s), QStringList(u"L-77"_s));
    EXPECT_EQ(Rost::LoadRouteSteps(u"O1"_s).size(), 1);

    // Whoever goes back to the dialog is asked about its materials again.
    open(frmScheduleEdit::Change, order);
    type(u"txtTarget"_s, u"77"_s);
    // One answer for each accept(): both must ask, since the first Cancel returned to the dialog.
    // replaced keeps the 1 from before.
    messages.answers = {VarnekLan::Cancel, VarnekLan::Cancel};
    accept();
    accept();
    EXPECT_EQ(screen.replaced.size(), 1);
}

// It has kept its start and end.
TEST_F(OrderDialogTest, APausedOrderThatIsPlannedAgainCanBeEdited) {
    sche order = add(u"O1"_s, u"M120240502080000"_s, u"A-10"_s, Scst::Scheduled, u"20240502080000"_s);
    order.Ended = u"20240502090000"_s;
    order.DueDate = u"20240503080000"_s;
    order.CycleT = order.CycleQ = 1;
    open(frmScheduleEdit::Change, order);
    type(u"txtRef"_s, u"R-5"_s);
    accept();
    EXPECT_EQ(messages.texts, QStringList()) << "its materials have nothing to do with it";
    ASSERT_EQ(screen.replaced.size(), 1);
    EXPECT_EQ(screen.replaced[0].order.Ended, order.Ended);
    open(frmScheduleEdit::Change, order);
    // 60 pieces of one second each give 60, although Ended is set.
    type(u"txtTarget"_s, u"60"_s);
    accept();
    EXPECT_EQ(screen.replaced.last().order.Esti, 60) << "there is work left";
}

TEST_F(OrderDialogTest, ARunningOrderStaysAtItsMachine) {
    sche order = add(u"O1"_s, u"M120240502080000"_s, u"A-10"_s, Scst::Working, u"20240502080000"_s);
    order.DueDate = u"20240503080000"_s;
    order.CycleT = order.CycleQ = 1;
    open(frmScheduleEdit::Change, order);
    // The refusal leaves the dialog open, so the former machine can be put back and the same order
    // accepted.
    const int own = combo(u"cmbMachine"_s).listIndex();
    combo(u"cmbMachine"_s).setListIndex(combo(u"cmbMachine"_s).listCount() - 1);
    accept();
    EXPECT_TRUE(screen.replaced.isEmpty());
    EXPECT_TRUE(messages.texts.join(u'|').contains(u"cannot be moved"_s))
        << messages.texts.join(u'|').toStdString();
    combo(u"cmbMachine"_s).setListIndex(own);
    accept();
    EXPECT_EQ(screen.replaced.size(), 1) << messages.texts.join(u'|').toStdString();
}

TEST_F(OrderDialogTest, EntriesThatTakeNothingLookSo) {
    // The order is not stored; the dialog works from what it is given. The unit stays free in
    // View, because it changes the display and not the order.
    const sche order{
        .Id = u"O"_s, .MachDate = u"M120240502080000"_s, .OrderId = u"ORD7-20"_s, .Id_Prod = u"P1"_s};
    for (const auto &[mode, mayEnter] :
         {std::pair(frmScheduleEdit::View, false), {frmScheduleEdit::Change, true}}) {
        open(mode, order);
        for (const QString &name :
             {u"txtOrderId"_s, u"txtDate"_s, u"txtTarget"_s, u"txtRef"_s, u"txtCycleT"_s})
            EXPECT_EQ(box(name).enabled(), mayEnter) << name.toStdString();
        EXPECT_TRUE(box(u"txtComment"_s).enabled()) << "nobody could read a long one";
        EXPECT_TRUE(combo(u"cmbTimeUnit"_s).enabled());
    }
}

TEST_F(OrderDialogTest, KeepsTheEstimateOfAnOrderThatHasEnded) {
    // Fills and cancels a new order first, as the same form is used again and must not carry its
    // estimate over. EstiDateTime is 09:30 and Ended 09:00, so a mix-up of the two would show.
    fillNew();
    emit hand::control<TarskButton>(form, u"cmdCancel"_s).clicked();
    sche order = add(u"O1"_s, u"M120240502080000"_s, u"A-10"_s, Scst::Ended, u"20240502080000"_s);
    order.Ended = u"20240502090000"_s;
    order.DueDate = u"20240503080000"_s;
    order.EstiDateTime = u"20240502093000"_s;
    order.CycleT = order.CycleQ = 1;
    open(frmScheduleEdit::Change, order);
    type(u"txtComment"_s, u"x"_s);
    accept();
    ASSERT_EQ(screen.replaced.size(), 1) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(screen.replaced[0].order.EstiDateTime, order.EstiDateTime);
}

TEST_F(OrderDialogTest, AsksBeforeAStartOrTypedValuesAreLost) {
    sche order = add(u"O1"_s, u"M120240502080000"_s, u"A-10"_s, Scst::Paused, u"20240502080000"_s);
    open(frmScheduleEdit::Change, order);
    type(u"txtStartedTime"_s, u"07:00:00"_s);
    // Used in this order: No to the new start, which puts 08:00:00 back; No to leaving, which
    // keeps the form open; Yes to leaving.
    messages.answers = {VarnekLan::No, VarnekLan::No, VarnekLan::Yes};
    accept();
    EXPECT_EQ(box(u"txtStartedTime"_s).text(), u"08:00:00"_s);
    emit hand::control<TarskButton>(form, u"cmdCancel"_s).clicked();
    EXPECT_TRUE(form.visible());
    emit hand::control<TarskButton>(form, u"cmdCancel"_s).clicked();
    EXPECT_FALSE(form.visible());
    EXPECT_TRUE(sche::ExistsById(u"O1"_s));
}

// Another order worked at the machine until five minutes to eight, and from ten past ten on.
TEST_F(OrderDialogTest, ACorrectedTimeLeavesOtherOrdersTheirsAndNamesLostPieces) {
    sche order = add(u"O1"_s, u"M120240502080000"_s, u"A-10"_s, Scst::Working, u"20240502080000"_s);
    enter(u"O1"_s, u"M1"_s, Scst::Paused, u"20240502100000"_s);
    order.Status = Scst::Paused;
    order.Ended = u"20240502100000"_s;
    database().run(u"UPDATE z9sche SET Ended='20240502100000'"_s);
    order.DueDate = u"20240503080000"_s;
    order.CycleT = order.CycleQ = 1;
    add(u"O2"_s, u"M120240502070000"_s, u"B-10"_s, Scst::Working, u"20240502070000"_s);
    enter(u"O2"_s, u"M1"_s, Scst::Paused, u"20240502075500"_s);
    enter(u"O2"_s, u"M1"_s, Scst::Working, u"20240502101000"_s);
    database().run(u"INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QT) VALUES "
                   "('1','M120240502081000','A-10','P1',5)"_s);
    // 06:00 reaches into the work of O2 before 07:55, and 10:30 into that from 10:10. 08:30 leaves
    // out the 5 pieces counted at 08:10.
    const struct {
        QString box, time, told;
    } cases[] = {{u"txtStartedTime"_s, u"06:00:00"_s, u"B-10"_s},
                 {u"txtEndedTime"_s, u"10:30:00"_s, u"B-10"_s},
                 {u"txtStartedTime"_s, u"08:30:00"_s, u"no longer count: 5."_s}};
    for (const auto &[name, time, told] : cases) {
        open(frmScheduleEdit::Change, order);
        type(name, time);
        messages.texts.clear();
        // Says Yes to other questions and No to the expected one, which has to come last. The No
        // keeps the order from being handed over, so replaced stays empty.
        VarnekLan::messageBox = [&](const QString &text, int) {
            messages.texts << text;
            return int(text.contains(told) ? VarnekLan::No : VarnekLan::Yes);
        };
        accept();
        EXPECT_TRUE(messages.texts.value(messages.texts.size() - 1).contains(told))
            << messages.texts.join(u'|').toStdString();
        EXPECT_EQ(screen.replaced.size(), 0) << time.toStdString();
        emit hand::control<TarskButton>(form, u"cmdCancel"_s).clicked();
        order.Started = u"20240502080100"_s; // a correction that still waits
    }
    // The other one's end is corrected, too.
    sche other = read(u"O2"_s);
    // The correction has O2 begin at 07:30, not at 07:00. Its work still ends at 07:55, so 07:45
    // overlaps and 07:55 just touches it, which is allowed.
    screen.corrections = {{other, other}};
    screen.corrections[0].order.Started = u"20240502073000"_s;
    for (const bool fits : {false, true}) {
        open(frmScheduleEdit::Change, order);
        type(u"txtStartedTime"_s, fits ? u"07:55:00"_s : u"07:45:00"_s);
        accept();
        EXPECT_EQ(screen.replaced.size(), int(fits));
    }
}

// The machine would go on with the former one.
TEST_F(OrderDialogTest, AnOrderThatWorksGetsOnlyTheProductThatTheMachineMakes) {
    sche order = add(u"O1"_s, u"M120240502080000"_s, u"A-10"_s, Scst::Working, u"20240502080000"_s);
    order.DueDate = u"20240503080000"_s;
    order.CycleT = order.CycleQ = 1;
    // The only count at M1, a minute old, names the product it makes. With P1 the change to P2 is
    // refused, with P2 it passes, so replaced has 0 entries after the first round and 1 after the
    // second.
    for (const QString &made : {u"P1"_s, u"P2"_s}) {
        const QString recently = VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), -60);
        database().run(u"DELETE FROM z9tspr;INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES "
                       "('R','M1%1','%2',1)"_s.arg(recently, made));
        open(frmScheduleEdit::Change, order);
        type(u"txtProduct"_s, u"P2"_s);
        messages.texts.clear();
        accept();
        EXPECT_EQ(screen.replaced.size(), int(made == u"P2"_s)) << messages.texts.join(u'|').toStdString();
        emit hand::control<TarskButton>(form, u"cmdCancel"_s).clicked();
    }
}

TEST_F(OrderDialogTest, LooksForAProductAgainWhenTheServerIsBack) {
    fillNew();
    // While the table is missing, the search for P2 fails as it is typed. accept() has to search
    // again, or the order would go without its product.
    database().run(u"RENAME TABLE z9prod TO z9away"_s);
    type(u"txtProduct"_s, u"P2"_s);
    database().run(u"RENAME TABLE z9away TO z9prod"_s);
    accept();
    ASSERT_EQ(screen.added.size(), 1) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(screen.added[0].order.Id_Prod, u"P2"_s);
}

// The last Enter accepts the order.
TEST_F(OrderDialogTest, EnterLeadsFromFieldToField) {
    database().run(u"INSERT INTO z9prof (Id,Id2,`Order`,Var,FType,MaxLength) VALUES ('F1','P1',1,'LOT',4,50),"
                   "('F2','P1',2,'NOTE',4,50)"_s);
    sche order = add(u"O1"_s, u"M120240502080000"_s, u"A-10"_s, Scst::Draft);
    order.DueDate = u"20240503080000"_s;
    open(frmScheduleEdit::Change, order);
    ui::TextBox &field = box(u"txtF"_s);
    field.setFocus();
    // One box serves both fields in turn: Enter takes L7 for LOT and goes on to NOTE, and after
    // the last field it accepts the order. The check at the top makes sure that the first Enter
    // has not accepted already.
    for (const QString &text : {u"L7"_s, u"dry"_s}) {
        EXPECT_TRUE(screen.replaced.isEmpty());
        hand::type(field, text);
        hand::key(field, Qt::Key_Return);
    }
    ASSERT_EQ(screen.replaced.size(), 1) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(screen.replaced[0].belongings.fields.value(u"LOT"_s), QStringList(u"L7"_s));
    EXPECT_EQ(screen.replaced[0].belongings.fields.value(u"NOTE"_s), QStringList(u"dry"_s));
}

TEST_F(OrderDialogTest, SaysThatAMachineCannotMakeTheProductYet) {
    // A missing standard is told but does not stop the order: both rounds together give two added
    // ones. With the standard in z9mtp2, no message comes.
    fillNew();
    accept();
    EXPECT_TRUE(
        messages.texts.contains(VarnekLan::GetMessageText(u"ProductHasNoStandard"_s, u"P1"_s, u"M1"_s)));
    messages.texts.clear();
    database().run(u"INSERT INTO z9mtp2 (Id,CycleT,CycleQ) VALUES ('M1-0-P1-20240101000000',5,1)"_s);
    fillNew();
    accept();
    EXPECT_EQ(screen.added.size(), 2);
    EXPECT_EQ(messages.texts, QStringList());
}

} // namespace
