// What the list of orders shows, and the periods of an order.
#include "app/frmCommunicate.h"
#include "scheduling/QueryPage.h"
#include "scheduling/orderStates.h"
#include "tests/scheduling/ViewScheduleTest.h"

// Drives the window with the list of orders as its user would and checks what it then shows, asks
// and stores. Orders go into the database first, because the list is read when the window opens,
// on a search or on a refresh. Then the tests mark orders, press buttons or type, and read the
// outcome from controls, collected messages or the tables z9sche (orders), z9scst (periods) and
// z9tspr (recorded pieces). Questions take their answers in turn from messages.answers, which has
// to be filled before the button is pressed. Paging is tested apart, with neither this window nor
// the database.
TEST_F(ViewScheduleTest, OpensOnTheShiftOfWhoMayNotLookAtOthers) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled}, u"MachDate='IM03%1'"_s.arg(hoursFromNow(0)));
    addOrder(u"B"_s, u"IM04"_s, {Scst::Scheduled}, u"MachDate='IM04%1'"_s.arg(hoursFromNow(0)));
    addOrder(u"C"_s, u"IM03"_s, {Scst::Working, Scst::Ended}, u"MachDate='IM03%1'"_s.arg(hoursFromNow(0)));
    Pers person = CurrentPerson();
    // Roles holds one bit for each right. 1LL makes the mask wide enough for a right numbered
    // above 31, and the other rights stay set.
    person.Roles &= ~(1LL << Pers::WorksOutsideShift);
    SetCurrentPerson(person);
    // The asked month and status give way to the running shift and to pending orders. So A is
    // listed although Working was asked for, B falls out by its machine, and C because it has
    // ended.
    window.ShowIt({.from = u"20260101060000"_s,
                   .to = u"20260131060000"_s,
                   .machine = u"IM03"_s,
                   .status = Scst::Working,
                   .returnTo = &caller});
    EXPECT_FALSE(caller.visible());
    EXPECT_EQ(orders(), u"A"_s);
    // Ten characters are a date such as 01/01/2020, five a time such as 06:00, so the boxes are
    // filled and show no seconds.
    EXPECT_EQ(control<ui::TextBox>(u"txtDateFrom"_s).text().size(), 10);
    EXPECT_EQ(control<ui::TextBox>(u"txtTimeTo"_s).text().size(), 5);
    EXPECT_TRUE(control<ui::ComboBox>(u"cmbMachine"_s).text().startsWith(u"IM03-"_s));
    EXPECT_EQ(control<ui::ComboBox>(u"cmbStatus"_s).text(), u"pending"_s);
    EXPECT_EQ(window.activeControl()->name(), u"txtFilter"_s);
    press(u"cmdClose"_s);
    EXPECT_TRUE(caller.visible());
    EXPECT_FALSE(window.visible());
    EXPECT_EQ(messages.texts.join(u'|'), u""_s);
}

// Who leaves the list open finds what is planned for the next shift.
TEST_F(ViewScheduleTest, GoesOnWithTheNextShift) {
    // The shift from 06:00 ends at 14:00, ten minutes after this moment. The step of 20 minutes
    // below leads to 14:10, in the next shift. A frozen clock makes the result independent of when
    // the test runs.
    clockwork::freezeAt(QDateTime(QDate(2027, 3, 3), QTime(13, 50), Qt::UTC));
    window.ShowIt({.machine = u"IM03"_s, .refresh = true, .returnTo = &caller});
    const auto &from = control<ui::TextBox>(u"txtTimeFrom"_s);
    EXPECT_EQ(from.text(), u"06:00"_s);
    clockwork::step(20 * 60 * 1000);
    emit plantChanges().changed(PlantChanges::Orders, u"IM03"_s, VarnekUtiCommon::GetNowStamp());
    // The refresh moves the start to the new shift because nobody has touched the time since the
    // window opened.
    hand::click(control(u"lblRefresh"_s));
    EXPECT_EQ(from.text(), u"14:00"_s);
    // What somebody has chosen stays.
    control<ui::TextBox>(u"txtTimeFrom"_s).setText(u"10:00"_s);
    // From 14:10 to 22:10, the length of a whole shift. The typed 10:00 is the start of no shift,
    // and the search must leave it alone all the same.
    clockwork::step(8 * 3600 * 1000);
    press(u"cmdSearch"_s);
    EXPECT_EQ(from.text(), u"10:00"_s);
}

TEST_F(ViewScheduleTest, KeepsTheChosenAreaUntilAnotherIsAskedFor) {
    // Cuts the stamp to whole minutes, for example 20260102030405 to 20260102030400, since a time
    // box with five characters can't hold seconds.
    const QString from = hoursFromNow(-10).left(12) + u"00"_s;
    window.ShowIt({.from = from, .to = hoursFromNow(10), .refresh = true, .returnTo = &caller});
    control<ui::ComboBox>(u"cmbLine"_s).setListIndex(2);
    const QString area = control<ui::ComboBox>(u"cmbLine"_s).text();
    const int machines = control<ui::ComboBox>(u"cmbMachine"_s).listCount();
    press(u"cmdClose"_s);
    // Without refresh, the window must come back with the area chosen before it was closed, and
    // with the same number of machines to choose from.
    window.ShowIt({.from = from, .to = hoursFromNow(10), .returnTo = &caller});
    EXPECT_EQ(control<ui::ComboBox>(u"cmbLine"_s).text(), area);
    EXPECT_EQ(control<ui::ComboBox>(u"cmbMachine"_s).listCount(), machines);
    press(u"cmdClose"_s);
    // With refresh, the earlier choice is dropped and the box returns to its first entry.
    window.ShowIt({.from = from, .to = hoursFromNow(10), .refresh = true, .returnTo = &caller});
    EXPECT_EQ(control<ui::ComboBox>(u"cmbLine"_s).listIndex(), 0);
}

TEST_F(ViewScheduleTest, OffersWhatTheSelectedOrderAllows) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled});
    addOrder(u"B"_s, u"IM04"_s, {Scst::Working});
    open();
    // enabled() gives the names of the buttons that can be pressed, without their cmd. Cancel is
    // among them even when no order is marked.
    EXPECT_EQ(enabled(), u"Cancel"_s);
    mark(u"A"_s);
    EXPECT_EQ(enabled(), u"StartWO Prefinish Cancel Assign SchePeriods"_s);
    mark(u"B"_s);
    EXPECT_TRUE(orders().contains(u"B*"_s));
    EXPECT_EQ(enabled(), u"Pause Prefinish End Cancel SchePeriods"_s);
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
    // With multiselect, the mark on B stays when A gets its own. What concerns a single order,
    // such as starting, pausing or its periods, is no longer offered, while Assign is, though B
    // alone didn't allow it.
    mark(u"A"_s);
    EXPECT_EQ(orders().count(u'*'), 2);
    EXPECT_EQ(enabled(), u"Cancel Assign"_s) << "of different machines";
    // Switching multiselect off drops both marks instead of keeping one of them.
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckClear);
    EXPECT_FALSE(orders().contains(u'*'));
}

// The buttons mean what is seen to be chosen, also after Ctrl was held.
TEST_F(ViewScheduleTest, KeysChooseOrders) {
    // WBS rises with the Id and so gives a fixed sequence to orders that are otherwise alike. The
    // expected positions below depend on it.
    for (const char *id : {"A", "B", "C"})
        addOrder(QString::fromLatin1(id), u"IM03"_s, {Scst::Scheduled}, u"WBS='%1'"_s.arg(id[0]));
    open();
    mark(u"A"_s);
    // The Ctrl of this mouse press must not carry over to the keys. Down comes without it, so the
    // mark moves from A to B instead of being added.
    emit list().mousePressed(ui::LeftButton, ui::CtrlKey, 0, 0);
    hand::key(list(), Qt::Key_Down);
    EXPECT_EQ(orders(), u"A B* C"_s);
    hand::key(list(), Qt::Key_End);
    EXPECT_EQ(orders(), u"A B C*"_s);
    hand::key(list(), Qt::Key_Home);
    EXPECT_EQ(orders(), u"A* B C"_s);
    // With Shift, the mark on A stays and is extended to B.
    hand::key(list(), Qt::Key_Down, Qt::ShiftModifier);
    EXPECT_EQ(orders(), u"A* B* C"_s);
}

// Whoever plans the first one comes back to an empty list.
TEST_F(ViewScheduleTest, AnEmptyListIsOutOfDateToo) {
    open();
    ASSERT_EQ(orders(), QString());
    // The notice arrives while the window is hidden, so it has to be remembered until the window
    // is shown. The empty list has no order on IM03 to connect it with the notice and must heed it
    // anyway.
    window.hide();
    emit plantChanges().changed(PlantChanges::Orders, u"IM03"_s, hoursFromNow(0));
    window.showModeless();
    EXPECT_TRUE(control(u"lblRefresh"_s).visible());
}

// Until somebody searches, the orders are those of the machine or the status before.
TEST_F(ViewScheduleTest, SaysThatItShowsOthersThanTheChosenOrders) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Working});
    open(u"IM03"_s);
    for (const QString &name : {u"cmbMachine"_s, u"cmbStatus"_s}) {
        auto &choices = control<ui::ComboBox>(name);
        const int shown = choices.listIndex();
        // Goes to entry 0 and then back to the one that the list was read with: the label appears
        // when choice and list differ and disappears when they agree again. The way back also
        // leaves the first box unchanged while the second is tested.
        for (const int chosen : {0, shown}) {
            choices.setListIndex(chosen);
            EXPECT_EQ(control(u"lblRefresh"_s).visible(), chosen != shown);
        }
    }
}

TEST_F(ViewScheduleTest, KeepsMarksAndPlaceWhenItReadsAgain) {
    // O00 is in row 0, so O25 starts in row 25. WBS runs from 100 to 159, three digits throughout,
    // so text and number sort alike.
    for (int i = 0; i < 60; ++i)
        addOrder(u"O%1"_s.arg(i, 2, 10, QChar(u'0')), u"IM03"_s, {Scst::Scheduled},
                 u"WBS='%1'"_s.arg(i + 100));
    open();
    EXPECT_TRUE(orders().startsWith(u"O00 O01 "_s));
    list().setTopRow(20);
    mark(u"O25"_s);
    // O03 stands above O25, so the rows after it move up by one when the list is read again. O25
    // goes from row 25 to 24; a mark kept by row number would end up on O26.
    database().run(u"DELETE FROM z9sche WHERE Id='O03'"_s);
    window.hide(); // behind the plan
    emit plantChanges().changed(PlantChanges::Orders, u"IM03"_s, hoursFromNow(0));
    window.showModeless();
    EXPECT_TRUE(control(u"lblRefresh"_s).visible());
    hand::click(control(u"lblRefresh"_s));
    EXPECT_FALSE(control(u"lblRefresh"_s).visible());
    EXPECT_TRUE(orders().contains(u" O25* "_s));
    EXPECT_EQ(list().cellText(list().topRow(), sche::ColId), u"O25"_s);
    EXPECT_EQ(list().row(), 24);
    window.hide(); // behind its production
    database().run(u"UPDATE z9sche SET QT=7 WHERE Id='O25'"_s);
    // Unlike a change of orders, this one needs no click: the window fetches the new pieces by
    // itself. That happens a little after it is shown, hence the wait, and the mark has to outlast
    // it.
    emit plantChanges().changed(PlantChanges::Production, u"IM03"_s, hoursFromNow(0));
    window.showModeless();
    EXPECT_TRUE(hand::waitUntil([&] { return list().cellText(24, sche::ColQt) == u"7"_s; }));
    EXPECT_TRUE(orders().contains(u" O25* "_s));
    // When its order is gone, the mark must go too and not pass to the order that moves into the
    // row. The buttons fall back to those for no marked order.
    database().run(u"DELETE FROM z9sche WHERE Id='O25'"_s);
    press(u"cmdSearch"_s);
    EXPECT_FALSE(orders().contains(u'*'));
    EXPECT_EQ(enabled(), u"Cancel"_s);
}

TEST_F(ViewScheduleTest, OpensForAnAreaWithItsOrders) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled});
    // B is put into the area PACK, while A keeps the one that addOrder gives it. Opening for MOULD
    // below therefore leaves A alone.
    addOrder(u"B"_s, u"IM03"_s, {Scst::Scheduled}, u"Id_Line='PACK'"_s);
    open();
    EXPECT_EQ(list().rows(), 2);
    // The text for an empty list is already set while two orders are listed, so it is there as
    // soon as the rows go.
    EXPECT_TRUE(list().emptyText().startsWith(u"No released orders until "_s)) << "when both have ended";
    press(u"cmdClose"_s);
    window.ShowIt({.from = hoursFromNow(-10),
                   .to = hoursFromNow(10),
                   .line = u"MOULD"_s,
                   .refresh = true,
                   .returnTo = &caller});
    EXPECT_EQ(orders(), u"A"_s);
}

TEST_F(ViewScheduleTest, SaysThatOtherFiltersHideAnOrder) {
    addOrder(u"A"_s, u"IM03"_s, {1});
    // The order is on IM03 but the window looks at IM04. The searches below therefore find no row,
    // and what is tested is the explanation in the empty list.
    open(u"IM04"_s);
    auto &machines = control<ui::ComboBox>(u"cmbMachine"_s);
    const int own = machines.listIndex();
    machines.setListIndex(0); // all
    EXPECT_EQ(list().emptyText(), VarnekLan::TranslateText(u"PressSearch"_s)) << "nobody has looked there";
    machines.setListIndex(own);
    const auto searchFor = [&](const QString &text) {
        control<ui::TextBox>(u"txtFilter"_s).setText(text);
        press(u"cmdSearch"_s);
        EXPECT_EQ(orders(), QString());
        return list().emptyText();
    };
    // The order has the number NA-10. It is recognised in small letters and also by NA, the part
    // before the hyphen, and the text repeats what was typed. NA-1 further down is neither of
    // these and gets the general answer.
    EXPECT_EQ(searchFor(u"na-10"_s), VarnekLan::GetMessageText(u"OrderHidden"_s, u"na-10"_s));
    EXPECT_EQ(searchFor(u"NA"_s), VarnekLan::GetMessageText(u"OrderHidden"_s, u"NA"_s));
    // The text names the end of the searched time just as the two boxes show it, so the
    // expectation is put together from them and holds at any hour.
    const QString end =
        control<ui::TextBox>(u"txtDateTo"_s).text() + u' ' + control<ui::TextBox>(u"txtTimeTo"_s).text();
    const QString none = searchFor(u"NA-1"_s);
    EXPECT_TRUE(none.startsWith(u"No released orders until "_s + end)) << "no whole number";
    EXPECT_EQ(searchFor({}), none) << "the next one may begin right after the shift";
    // Copies the order to z9sche_h before deleting it from z9sche. SELECT * needs the same columns
    // in the same sequence in both tables. A search for the number now says where the order went,
    // not that a filter hides it.
    database().run(u"INSERT INTO z9sche_h SELECT * FROM z9sche;DELETE FROM z9sche"_s);
    EXPECT_EQ(searchFor(u"NA-10"_s), u"NA-10: Archived"_s);
    // With no end there is no date to name, so the text is the shorter one. The status and the
    // early start chosen below change it again, the last one to a hint at archived orders.
    control<ui::TextBox>(u"txtDateTo"_s).setText({});
    EXPECT_EQ(searchFor({}), VarnekLan::TranslateText(u"NoReleasedOrders"_s));
    auto &states = control<ui::ComboBox>(u"cmbStatus"_s);
    orderStates::choose(&states, Scst::Ended);
    EXPECT_EQ(searchFor({}), VarnekLan::TranslateText(u"NoOrders"_s)) << "released ones weren't asked for";
    control<ui::TextBox>(u"txtDateFrom"_s).setText(u"01/01/2020"_s);
    states.setListIndex(0);
    EXPECT_TRUE(searchFor({}).contains(u"archived"_s)) << searchFor({}).toStdString();
}

TEST_F(ViewScheduleTest, OpensOnTheOrderOfALink) {
    // MachDate is the machine followed by a stamp, here IM03 and 2026-01-02 03:04:05. A has also
    // ended and has no due date, so ShowIn must find it by its Id, whatever the list would
    // otherwise select.
    addOrder(u"A"_s, u"IM03"_s, {Scst::Working, Scst::Ended}, u"DueDate='',MachDate='IM0320260102030405'"_s);
    addOrder(u"B"_s, u"IM03"_s, {Scst::Scheduled});
    EXPECT_TRUE(window.ShowIn(u"A"_s, &caller));
    EXPECT_EQ(orders(), u"A*"_s);
    press(u"cmdClose"_s);
    EXPECT_TRUE(caller.visible());
    // An unknown Id gives false and one message, and the caller stays on the screen, so a dead
    // link doesn't leave the user without a window.
    EXPECT_FALSE(window.ShowIn(u"NONE"_s, &caller));
    EXPECT_EQ(messages.texts.size(), 1);
    EXPECT_TRUE(caller.visible());
}

TEST_F(ViewScheduleTest, InsertsAPeriodBetweenTwoOthers) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled, Scst::Working, Scst::Prefinished});
    open();
    control<ui::ComboBox>(u"cmbStatus"_s).setListIndex(0);
    press(u"cmdSearch"_s);
    mark(u"A"_s);
    press(u"cmdSchePeriods"_s);
    // Hours count from now, so -0.6 is 36 minutes ago. At -0.8 and -0.2 no period may be inserted;
    // at -0.6 one may, and the status decides. An empty answer means that it was accepted. That
    // case must come last, because the added period would be a new neighbour for the cases after
    // it.
    const struct {
        double hours;
        int status;
        const char *answer;
    } cases[] = {
        {-0.8, Scst::Paused,
         "A period can only be inserted between two periods of an order that has started."},
        {-0.2, Scst::Paused,
         "A period can only be inserted between two periods of an order that has started."},
        {-0.6, Scst::Working, "The new period has the same status as the period before or after it."},
        {-0.6, Scst::Ended, "Choose the status \"Working\" or \"Paused\" for the new period."},
        {-0.6, Scst::Paused, ""},
    };
    for (const auto &[hours, status, answer] : cases) {
        messages.texts.clear();
        const QString stamp = hoursFromNow(hours);
        enterStart(stamp);
        orderStates::choose(&control<ui::ComboBox>(u"cmbStatus"_s), status);
        press(u"cmdInsert"_s);
        EXPECT_EQ(messages.texts.join(u'|').toStdString(), answer) << hours;
    }
    // Four refusals and one success leave a single new period: 3 (Paused) between 2 (Working) and
    // 4 (Prefinished).
    EXPECT_EQ(field(u"A"_s, u"Status"_s, u"z9scst"_s), u"1\n2\n3\n4"_s);
}

TEST_F(ViewScheduleTest, RepairsAPeriodThatBeganEarlier) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled, Scst::Working});
    const QString start = hoursFromNow(-0.8);
    // IFlag marks the order and its period A1, and IDateTime holds the earlier start. P at -0.75
    // lies after that start of -0.8, Q at -0.85 before it. So the repair gives P to NA-10 and
    // leaves Q with OTHER.
    database().run(
        u"DELETE FROM z9tspr; UPDATE z9sche SET IFlag=1 WHERE Id='A';"
        "UPDATE z9scst SET IFlag=1,IDateTime='%1' WHERE Id='A1';"
        "INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QA,QT) VALUES ('P','IM03%2','OTHER','HOUS150',5,5),"
        "('Q','IM03%3','OTHER','HOUS150',5,5)"_s.arg(start, hoursFromNow(-0.75), hoursFromNow(-0.85)));
    open();
    mark(u"A"_s);
    EXPECT_TRUE(control<ui::Timer>(u"tmrFlash"_s).enabled());
    press(u"cmdSchePeriods"_s);
    auto &periods = control<ui::FlexGrid>(u"mshSchePeriods"_s);
    // Row 0 is the heading and row 1 the period A0, so End arrives at A1, the one to repair.
    // Reaching it by key must not start the repair; the click below does.
    hand::key(periods, Qt::Key_End);
    EXPECT_EQ(periods.row(), 2);
    EXPECT_EQ(messages.texts, QStringList()) << "who only passes by with keys";
    hand::click(periods, periods.cellRect(2, 5).center());
    EXPECT_EQ(messages.texts.size(), 1) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(database().run(u"SELECT Created FROM z9scst WHERE Id='A1'"_s).trimmed(), start);
    EXPECT_EQ(database().run(u"SELECT PN FROM z9tspr ORDER BY Id"_s).trimmed(), u"NA-10\nOTHER"_s);
    EXPECT_TRUE(list().visible()) << "the periods close";
}

TEST_F(ViewScheduleTest, GivesTheListMoreRoomAndTakesItBack) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled});
    open();
    const QRect place = list().geometry(), search = control(u"cmdSearch"_s).geometry();
    press(u"cmdGraphExpand"_s);
    // Lets pending events run first; the geometry read afterwards could otherwise still be the old
    // one.
    QCoreApplication::processEvents();
    EXPECT_LT(list().geometry().top(), place.top());
    // The list grows upwards, and its lower edge may differ by one pixel. After the way back the
    // places must match exactly, or repeated switching would shift the controls.
    EXPECT_NEAR(list().geometry().bottom(), place.bottom(), 1);
    EXPECT_FALSE(control(u"txtFilter"_s).visible());
    press(u"cmdGraphExpand"_s);
    QCoreApplication::processEvents();
    EXPECT_EQ(list().geometry(), place);
    EXPECT_EQ(control(u"cmdSearch"_s).geometry(), search);
}

TEST_F(ViewScheduleTest, KeysStayWhereTheyAreWhileTheChartIsFilled) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled});
    open();
    press(u"cmdViewType"_s);
    // Filling the chart must not take the focus, or what is typed next would go somewhere other
    // than the filter.
    EXPECT_EQ(window.activeControl()->name(), u"txtFilter"_s);
}

TEST_F(ViewScheduleTest, SaysThatItIsOutOfDateWhenItOpensWhileTheChartIsFilled) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled});
    addOrder(u"B"_s, u"IM04"_s, {Scst::Scheduled});
    open();
    // The timer fires as soon as events are handled, which happens within the press below while
    // the chart is being filled. So the window is opened again in the middle of that work, and the
    // label has to say that the result may be out of date.
    QTimer::singleShot(0, &window, [this] { open(); });
    press(u"cmdViewType"_s);
    EXPECT_TRUE(control(u"lblRefresh"_s).visible());
    hand::click(control(u"lblRefresh"_s));
    const auto &chart = control<ui::GanttChart>(u"g2aGantt1"_s);
    // One row for the area and one each for A and B make three. Rows left from the interrupted
    // filling would give more.
    EXPECT_EQ(chart.rowCount(), 3) << "an area and its orders";
}

TEST(QueryPageTest, ShowsOnePageAtATime) {
    ui::Form form(u"frmTest"_s);
    auto *grid = new ui::ListGrid(&form);
    grid->setCols(1);
    // Room for five rows gives pages of three. Seven entries then need 7 / 3, rounded up, so 3
    // pages, the last with g alone.
    grid->setHeight(5 * grid->rowHeight(0));
    QueryPage pages;
    // LoadGrid writes the current page and the total into these two, so they have to be set before
    // it is called.
    pages.txtQueryPageActual = new ui::TextBox(&form);
    pages.lblQueryPageTotal = new ui::Label(&form);
    pages.StoreGridData({u"a"_s, u"b"_s, u"c"_s, u"d"_s, u"e"_s, u"f"_s, u"g"_s});
    pages.LoadGrid(grid, true);
    EXPECT_EQ(grid->rows(), 3);
    EXPECT_EQ(pages.lblQueryPageTotal->caption(), u"/3"_s);
    // Page 9 lies behind the last one, so LoadGrid goes back to page 3 and shows that number in
    // the box.
    pages.LngPageAct = 9;
    pages.LoadGrid(grid, false);
    EXPECT_EQ(grid->cellText(0, 0), u"g"_s);
    EXPECT_EQ(pages.txtQueryPageActual->text(), u"3"_s);
    // A height of 1 has no room for even one row. The page must still hold one, as a page size of
    // zero couldn't divide the entries into pages.
    grid->setHeight(1);
    pages.LoadGrid(grid, true);
    EXPECT_EQ(grid->rows(), 1);
}

TEST_F(ViewScheduleTest, CorrectsThePeriodsOfAnOrder) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled, Scst::Working, Scst::Paused, Scst::Ended});
    open();
    // The window doesn't open with ended orders in its list. Entry 0 lifts the restriction by
    // status so that A is found.
    control<ui::ComboBox>(u"cmbStatus"_s).setListIndex(0);
    press(u"cmdSearch"_s);
    mark(u"A"_s);
    press(u"cmdSchePeriods"_s);
    auto &periods = control<ui::FlexGrid>(u"mshSchePeriods"_s);
    // Four periods and the heading. A period counted from 0, as in its Id, is therefore in the row
    // one higher: A1 in row 2.
    EXPECT_EQ(periods.rows(), 5);
    EXPECT_FALSE(list().visible());
    EXPECT_FALSE(control(u"cmdStartWO"_s).enabled());

    // The first work began later.
    hand::click(periods, periods.cellRect(2, 5).center());
    // While the periods are open, this box shows the status of the clicked period and no longer
    // the filter of the list.
    EXPECT_EQ(control<ui::ComboBox>(u"cmbStatus"_s).text(), u"Working"_s);
    const QString start = hoursFromNow(-0.6);
    enterStart(start);
    messages.answers = {VarnekLan::Yes}; // it worked then
    press(u"cmdScheUpdQT"_s);
    // Started of the order has to follow the start of its first work, so both tables are checked
    // for the same stamp.
    EXPECT_EQ(field(u"A"_s, u"Started"_s), start) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(database().run(u"SELECT Created FROM z9scst WHERE Id='A1'"_s).trimmed(), start);

    // Not behind the next one.
    messages.texts.clear();
    enterStart(hoursFromNow(-0.1));
    press(u"cmdScheUpdQT"_s);
    EXPECT_EQ(messages.texts.join(u'|'), u"The start must be before the start of the next period."_s);

    press(u"cmdSchePeriods"_s);
    EXPECT_TRUE(list().visible());
    // Closing the periods gives the box its role as filter back, with the entry chosen before and
    // not the status of the last period.
    EXPECT_EQ(control<ui::ComboBox>(u"cmbStatus"_s).listIndex(), 0);
    EXPECT_EQ(orders(), u"A*"_s);
}

// What follows the start of a period, and what must not happen by it.
TEST_F(ViewScheduleTest, CorrectsStartsWithTheirOrder) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Draft, Scst::Working, Scst::Paused, Scst::Working, Scst::Paused},
             u"Recurring=1"_s);
    // section counts from 0, so 3 is the start of A3, the second work, and 4 that of A4, the pause
    // after it.
    const QString began = field(u"A"_s, u"Created"_s, u"z9scst"_s).section(u'\n', 3, 3);
    const QString ended = field(u"A"_s, u"Created"_s, u"z9scst"_s).section(u'\n', 4, 4);
    // It began anew with its second work. A part was split off since it paused.
    database().run(u"UPDATE z9sche SET Started='%1',Ended='%2' WHERE Id='A';"
                   "INSERT INTO z9scst SET Id='A5',Id2='A',Id_Mach='IM03',Status=3,Created='%3';"
                   "DELETE FROM z9tspr;INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QT) VALUES "
                   "('P','IM03%1','NA-10','HOUS150',5)"_s.arg(began, ended, hoursFromNow(-0.02)));
    addOrder(u"B"_s, u"IM03"_s, {Scst::Scheduled, Scst::Working, Scst::Ended},
             u"MachDate='IM0320260102030405'"_s);
    // B works on the same machine from 3 minutes ago (-0.05) until 36 seconds ago (-0.01). Its
    // MachDate lies far back, so the check must go by its periods and not by where it is planned.
    const QString otherBegan = hoursFromNow(-0.05);
    database().run(u"UPDATE z9scst SET Created='%1' WHERE Id='B1';UPDATE z9scst SET Created='%2' WHERE "
                   "Id='B2'"_s.arg(otherBegan, hoursFromNow(-0.01)));
    open();
    mark(u"A"_s);
    press(u"cmdSchePeriods"_s);
    auto &periods = control<ui::FlexGrid>(u"mshSchePeriods"_s);
    // The click loads the period into the boxes, so the new start has to be entered after it.
    // Texts are cleared just before the press, so the returned ones belong to this move alone.
    const auto move = [&](int period, const QString &start, const QList<int> &answers) {
        hand::click(periods, periods.cellRect(period + 1, 5).center());
        enterStart(start);
        messages.texts.clear();
        messages.answers = answers;
        press(u"cmdScheUpdQT"_s);
        return messages.texts.join(u'|');
    };
    constexpr int yes = VarnekLan::Yes, no = VarnekLan::No;
    const QString later = hoursFromNow(-0.25);
    // The 5 pieces of P are recorded at the old start. With the start at -0.25 they would lie
    // before the order's work, which the second question points out. No to that question leaves
    // everything as it was.
    EXPECT_TRUE(
        move(3, later, {yes, no}).endsWith(u"would no longer count: 5. Move the start all the same?"_s))
        << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(field(u"A"_s, u"Started"_s), began);
    // Yes to both questions carries the move through, and the No after them doesn't undo it.
    move(3, later, {yes, yes, no});
    EXPECT_EQ(field(u"A"_s, u"Started"_s), later) << messages.texts.join(u'|').toStdString();
    // The pause can't begin so late that another order works meanwhile.
    EXPECT_TRUE(move(4, hoursFromNow(-0.03), {no}).contains(u"was working on order NB-10"_s))
        << messages.texts.join(u'|').toStdString();
    // At -0.03 the pause would begin while B works, between -0.05 and -0.01, so it was refused.
    // The next try at -0.06 ends before B begins and is accepted.
    EXPECT_EQ(field(u"A"_s, u"Ended"_s), ended);
    const QString end = hoursFromNow(-0.06);
    move(4, end, {no});
    // Ended follows A4 although A5 begins later, at -0.02, because A5 is the pause of the part
    // that was split off.
    EXPECT_EQ(field(u"A"_s, u"Ended"_s), end) << messages.texts.join(u'|').toStdString();
    // Another number, by a planner.
    database().run(u"UPDATE z9sche SET OrderId='NEW' WHERE Id='A'"_s);
    // The window still knows the order by its old number, so it writes nothing and asks for a
    // refresh. It puts the new number into the filter, so that the search finds the order again.
    EXPECT_EQ(move(4, hoursFromNow(-0.07), {}), VarnekLan::GetMessageText(u"UpdateTableRequired"_s));
    EXPECT_EQ(control<ui::TextBox>(u"txtFilter"_s).text(), u"NEW"_s);
}

// Others' pieces change only in the time that the order gains, and who agrees has read whose they are.
TEST_F(ViewScheduleTest, AnEarlierStartTakesWhatWasMadeSince) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled, Scst::Working, Scst::Paused});
    const QString began = field(u"A"_s, u"Started"_s);
    const auto record = [](int id, const QString &stamp, const QString &order, const QString &product,
                           double pieces) {
        // The number fills %1, the three strings together %2 to %4, and the pieces %5, which
        // stands for both QA and QT.
        database().run(
            u"INSERT INTO z9tspr SET Id='%1',MachDate='IM03%2',PN='%3',Id_Prod='%4',QA=%5,QT=%5"_s.arg(id)
                .arg(stamp, order, product)
                .arg(pieces));
    };
    const auto records = [] {
        return database()
            .run(u"SELECT CONCAT(Id,PN,'=',Id_Prod) FROM z9tspr ORDER BY Id"_s)
            .trimmed()
            .replace(u'\n', u' ');
    };
    database().run(u"DELETE FROM z9tspr"_s);
    // Moving the start to -0.8 gains the time from there to the old start, which lies between
    // records 3 and 5. Records 2 and 3 fall into it; 1 is earlier, and 5 already belongs to the
    // old period.
    record(1, hoursFromNow(-0.85), u"X-1"_s, u"HOUS150"_s, 7);
    record(2, hoursFromNow(-0.75), u"X-1"_s, u"HOUS150"_s, 5);
    record(3, hoursFromNow(-0.72), u""_s, u"IMP060"_s, 0.0004);
    record(4, began, u"NA-10"_s, u"HOUS150"_s, 0); // of its start
    record(5, hoursFromNow(-0.6), u"X-1"_s, u"HOUS150"_s, 3);
    open();
    mark(u"A"_s);
    press(u"cmdSchePeriods"_s);
    auto &periods = control<ui::FlexGrid>(u"mshSchePeriods"_s);
    const auto startAt = [&](const QString &stamp, int answer) {
        hand::click(periods, periods.cellRect(2, 5).center());
        enterStart(stamp);
        messages.texts.clear();
        messages.styles.clear();
        messages.answers = {answer};
        press(u"cmdScheUpdQT"_s);
        return messages.texts.join(u'|');
    };
    const QString earlier = hoursFromNow(-0.8);
    const auto startRecord = [] {
        return database().run(u"SELECT RIGHT(MachDate,14) FROM z9tspr WHERE Id='4'"_s).trimmed();
    };
    // The question lists the pieces by order and product, with record 3 under "no order" as it
    // names none. Records 1 and 5 are missing because they lie outside the gained time.
    const QString asked = startAt(earlier, VarnekLan::No);
    EXPECT_TRUE(asked.contains(u":\nno order: 0.0004 IMP060\nX-1: 5 HOUS150\n"_s)) << asked.toStdString();
    EXPECT_EQ(messages.styles, QList<int>{292}) << "No is preselected";
    EXPECT_EQ(records(), u"1X-1=HOUS150 2X-1=HOUS150 3=IMP060 4NA-10=HOUS150 5X-1=HOUS150"_s);
    // No refuses the pieces but not the new start. Record 4, which marks the start, can't go back
    // past record 3 with its other product IMP060, so it stops one second after it.
    EXPECT_EQ(startRecord(), VarnekUtiCommon::StampAfter(database()
                                                             .run(u"SELECT RIGHT(MachDate,14) FROM z9tspr "
                                                                  "WHERE Id='3'"_s)
                                                             .trimmed(),
                                                         1))
        << "the machine doesn't go back to the other product";

    EXPECT_FALSE(startAt(began, VarnekLan::Yes).contains(u"Recalculate"_s)) << "nothing is gained";
    // The same move with Yes gives records 2 and 3 to NA-10 and its product HOUS150. Nothing is in
    // the way any more, so the start record goes right back to the new start.
    startAt(earlier, VarnekLan::Yes);
    EXPECT_EQ(records(), u"1X-1=HOUS150 2NA-10=HOUS150 3NA-10=HOUS150 4NA-10=HOUS150 5X-1=HOUS150"_s)
        << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(startRecord(), earlier);
    // Entering the unchanged start again looks at the whole period, not just at gained time. Now
    // record 5 is offered and taken too, while record 1 lies before -0.8 and stays with X-1.
    EXPECT_TRUE(startAt(earlier, VarnekLan::Yes).contains(u"X-1: 3 HOUS150"_s)) << "the whole period";
    EXPECT_EQ(records(), u"1X-1=HOUS150 2NA-10=HOUS150 3NA-10=HOUS150 4NA-10=HOUS150 5NA-10=HOUS150"_s);

    // The central station has counted.
    database().run(u"UPDATE z9scst SET Qt=8 WHERE Id='A1'"_s);
    // The notice alone must make the open periods show the new count, without closing them or
    // losing the chosen row. The reading comes later, hence the wait.
    emit plantChanges().changed(PlantChanges::Own, u"IM03"_s, earlier);
    EXPECT_TRUE(hand::waitUntil([&] { return periods.cellText(2, 6) == u"8"_s; }));
    EXPECT_EQ(periods.row(), 2);
}

// A part of the same order counts until the next one begins, and those that work together share their pieces.
TEST_F(ViewScheduleTest, WhatACorrectionGivesToOthersIsCountedForThem) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled, Scst::Working, Scst::Paused});
    addOrder(u"B"_s, u"IM03"_s, {Scst::Scheduled, Scst::Working});
    // C has the number of A and so is a part of the same order, on another machine. D works on
    // that machine too, but under its own number.
    addOrder(u"C"_s, u"IM04"_s, {Scst::Working, Scst::Ended}, u"OrderId='NA-10'"_s);
    addOrder(u"D"_s, u"IM04"_s, {Scst::Working});
    open();
    mark(u"A"_s);
    press(u"cmdSchePeriods"_s);
    auto &periods = control<ui::FlexGrid>(u"mshSchePeriods"_s);
    hand::click(periods, periods.cellRect(2, 5).center());
    enterStart(hoursFromNow(-0.6));
    messages.answers = {VarnekLan::Yes, VarnekLan::No};
    press(u"cmdScheUpdQT"_s);
    QStringList counted;
    for (const QString &message : messagesToCentral()) {
        // Fields are separated by | and counted from 0, so in [SU]|x|A the Id is field 2. An order
        // may be reported more than once and in any sequence, hence the removal of duplicates and
        // the sorting.
        if (message.startsWith(u"[SU]"_s))
            counted << message.section(u'|', 2, 2);
    }
    counted.removeDuplicates();
    counted.sort();
    // A was corrected, B shares its machine and C its number. D has neither in common with A and
    // must not be counted anew.
    EXPECT_EQ(counted.join(u' '), u"A B C"_s) << messages.texts.join(u'|').toStdString();
}

// Only who sees the machine can read it.
TEST_F(ViewScheduleTest, ACommentNamesTheMachineOfItsOrder) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled});
    open();
    mark(u"A"_s);
    press(u"cmdNewLink"_s);
    auto &comment = the<frmCommunicate>();
    hand::control<ui::TextBox>(comment, u"txtMessage"_s).setText(u"wait for the mould"_s);
    emit hand::control<TarskButton>(comment, u"cmdSave"_s).clicked();
    // The comment finds its order by a link made of Sche and the Id, here ScheA. The machine is
    // never typed in; it has to come from the marked order.
    EXPECT_EQ(database().run(u"SELECT Id_Mach FROM z9regi WHERE Link='ScheA'"_s), u"IM03\n"_s);
}
