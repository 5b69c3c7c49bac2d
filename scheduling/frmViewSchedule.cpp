/*
 * Builds the window of work orders, connects its controls and opens it for a request. The
 * constructor lays out the controls, hands list, chart and selected order to m_selection and
 * connects the signals last. ShowIt brings the choices up to date, applies the request where
 * needed and searches if the list no longer fits the entries; ShowIn makes such a request from one
 * order's id and then marks its row. While the window is open or covered, notices of plant changes
 * refresh it or set flags that later steps read. On leaving, a running chart load is broken off
 * and the selection is cleared.
 */
#include "scheduling/frmViewSchedule.h"

#include "app/choices.h"
#include "app/linkMenus.h"
#include "app/periodEntries.h"
#include "app/recordLinks.h"
#include "app/screens.h"
#include "controls/button/Balloon.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/formSize.h"
#include "core/ui/gridBars.h"
#include "core/ui/modTooltips.h"
#include "data/people/Pers.h"
#include "data/people/Shif.h"
#include "data/people/responsible.h"
#include "data/realTime.h"
#include "data/recordTexts.h"
#include "scheduling/frmSchedule.h"
#include "scheduling/orderStates.h"

using namespace Qt::StringLiterals;
using namespace layout;

namespace {

// Key of the stored time scale, read when the form loads and written when the scale changes. Its
// spelling belongs to the stored data: with another one the saved scale would no longer be found.
const QString unitOption = u"SchedullingUnitScale"_s;
constexpr double side = 200; // beside the list stands what an order can be told, the most frequent on top

Item tall(Item button) {
    return button.height(stretch);
}

} // namespace

// --- The controls

frmViewSchedule::frmViewSchedule() : Window(u"frmViewSchedule"_s) {
    const Item place = row({
        field(label(lblLine, "lblLine"), combo(cmbLine, "cmbLine")).width(240),
        field(label(lblMach, "lblMach"), combo(cmbMachine, "cmbMachine")).width(296),
        field(label(lblStatus, "lblStatus"), combo(cmbStatus, "cmbStatus")),
        column({space(24), headerIcons(u"viewschedule.html"_s)}).spacing(0),
    });
    const Item work = row({filters(), commands()}).spacing(16);
    build(layers({
        column({place, work, others()}).spacing(12),
        at(776, 250, side, 264, fieldsList(m_fields)),
    }));
    cmdStartWO->setFontSize(17);
    lblRefresh->setFilled(true);
    lblRefresh->setAlignment(ui::TextCentre);
    tmrFlash = new ui::Timer(this, u"tmrFlash"_s, 500, false);
    ui::addBalloon(this);

    // Filled after build, which creates the controls, and before connectControls, which hands
    // m_selection to the list. It points to members of this window and owns none of them.
    m_selection.grid = m_orders.grid();
    m_selection.chart = g2aGantt1;
    m_selection.driver = &m_driver;
    // The written return type matters: without it the lambda would return a copy of the order
    // instead of a reference to the one in the list.
    m_selection.orderOf = [this](int row) -> const sche & { return m_orders.order(row); };
    m_selection.order = &m_order;
    m_selection.links = cmdURL;
    m_selection.fields = &m_fields;
    m_orders.alertColumn = sche::ColFlag;
    // Asked per row and at that time, so it follows the tick and the latest m_shiftEnd. An order
    // planned exactly at the end still belongs to the shift.
    m_orders.isOutOfShift = [this](int row) {
        return chkCurrentShift->isTicked() && m_orders.order(row).PlannedDate() > m_shiftEnd;
    };
    connectControls();
    connectEntries();
    connectCommands();
}

Item frmViewSchedule::filters() {
    const Item from = row({text(txtDateFrom, "txtDateFrom", 112), text(txtTimeFrom, "txtTimeFrom", 88)});
    const Item to = row({text(txtDateTo, "txtDateTo", 112), text(txtTimeTo, "txtTimeTo", 64)});
    const Item filter = row({
        field(label(lblSince, "lblSince"), from).width(208),
        field(label(lblTo, "lblTo"), to).width(184),
        field(label(lblFilter, "lblFilter"), text(txtFilter, "txtFilter")),
        column({space(24), button(cmdSearch, "cmdSearch", IC_Search)}).spacing(0).width(128),
    });
    // chkCurrentShift and chkHistogram share one place, and the second starts hidden; only one of
    // them should be visible at a time.
    const Item marks = row({
                               check(chkMultiselect, "chkMultiselect", 188),
                               layers({check(chkCurrentShift, "chkCurrentShift"),
                                       check(chkHistogram, "chkHistogram").hidden()})
                                   .width(172),
                               label(lblRefresh, "lblRefresh").height(44).hidden(),
                               button(cmdInsert, "cmdInsert", IC_Insert, 128).disabled(),
                               button(cmdScheUpdQT, "cmdScheUpdQT", IC_None, 112),
                           })
                           .spacing(4);
    return column({filter, marks, orders()}).spacing(12);
}

Item frmViewSchedule::orders() {
    // List, chart, choice of products and periods lie over each other. All but the list start
    // hidden, and each change of view has to show and hide them together.
    return layers({
        orderList(m_orders, scrVert, scrHoriz),
        layout::control(g2aGantt1, "g2aGantt1").hidden(),
        combo(g2aGantt2, "g2aGantt2").width(240).height(44).hidden(), // g2aGantt1 tells its place
        withBars(grid(mshSchePeriods, "mshSchePeriods").hidden(), scrVert, scrHoriz, 1),
    });
}

Item frmViewSchedule::commands() {
    const Item views = row({
        button(cmdViewType, "cmdViewType", IC_Gantt, stretch).key({}),
        button(cmdGraphExpand, "cmdGraphExpand", IC_Maximize, stretch).key({}),
    });
    const Item changes = column({
        button(cmdStartWO, "cmdStartWO", IC_Forward, 96),
        button(cmdPause, "cmdPause", IC_Pause, 64),
        button(cmdEnd, "cmdEnd", IC_Finish, 64),
        button(cmdPrefinish, "cmdPrefinish", IC_Prefinish),
    });
    // As wide as the pair of buttons that ends the row in others(); both take their width from the
    // same constant.
    return column({
                      column({space(16), views}),
                      changes,
                      button(cmdCancel, "cmdCancel", IC_Delete).key(u"cmdCancelOrder"_s),
                      fieldsPanel(m_fields, ArrowsBelow).height(116),
                  })
        .spacing(12)
        .width(side);
}

Item frmViewSchedule::others() {
    return row({
                   tall(button(cmdClose, "cmdClose", IC_Close, stretch)),
                   tall(button(cmdURL, "cmdURL", IC_Link, 52))
                       .hidden(), // its gap parts Close from the others
                   tall(button(cmdIO, "cmdIO", IC_In_Out, 128)),
                   tall(button(cmdNewLink, "cmdNewLink", IC_Message, 92)),
                   tall(button(cmdEditResults, "cmdEditResults", IC_Results, 88)),
                   tall(button(cmdSchePeriods, "cmdSchePeriods", IC_Sche_Periods, stretch)),
                   tall(button(cmdViewOrder, "cmdViewOrder", IC_Schedule, 100)),
                   tall(button(cmdAssign, "cmdAssign", IC_Routes, 84)),
                   space(0),
                   row({tall(button(cmdCalendarTSShow, "cmdCalendarTSShow", IC_Calendar, stretch)),
                        tall(button(cmdEdit, "cmdEdit", IC_Edit, stretch))})
                       .width(side),
               })
        .height(72);
}

void frmViewSchedule::connectControls() {
    connect(this, &ui::Form::loaded, this, [this] {
        m_selection.chartTop = g2aGantt1->top();
        // Read before Initialize, which needs it. The handler of timeUnitChanged compares with it
        // too, so a chart that reports this same unit causes no writing.
        m_unitScale = VarnecPDB::PdbGetValue(u"Opti"_s, unitOption, u"4096"_s).toInt();
        m_driver.Initialize(this, g2aGantt1, g2aGantt2, false, m_unitScale);
    });
    // Qt calls the three slots in the order of connection: first fields and tips, then the chart's
    // calendar, then the quantities that changed meanwhile.
    connect(this, &ui::Form::activated, this, &frmViewSchedule::showFirstTips);
    connect(this, &ui::Form::activated, this, [this] { m_driver.followCalendar(g2aGantt1); });
    connect(this, &ui::Form::activated, this, &frmViewSchedule::readNewQuantities);
    // The enlarged list hides the fields of an order, and their place tells.
    connect(this, &ui::Form::resized, this, [this] {
        if (!m_isEnlarged)
            m_selection.chartTop = g2aGantt1->top();
    });
    connect(&plantChanges(), &PlantChanges::changed, this,
            [this](PlantChanges::Kind kind, const QString &machine, const QString &stamp) {
                // The way back from another window doesn't read the list again.
                if (kind == PlantChanges::Orders)
                    RefreshMng(machine, stamp);
                // While the window is hidden, a change of quantities is only noted, and only if
                // there are rows that it could concern. An empty m_machine stands for all
                // machines, so then every notice counts; |= keeps what an earlier one has set.
                const bool isQuantity = kind == PlantChanges::Production || kind == PlantChanges::Own;
                if (isQuantity && m_orders.grid()->rows() > 0 && !visible())
                    m_hasOtherQuantities |= m_machine.isEmpty() || m_machine == machine;
                const bool isCounted = kind == PlantChanges::Orders || kind == PlantChanges::Own;
                // Open periods follow at once, but only for the machine of their order and while
                // the window is visible. m_periods must be tested before its order is read.
                if (isCounted && m_periods && visible() && m_periods->order.Id_Mach() == machine)
                    followQuantities();
            });
    // What was missed isn't known, so it is treated as a change on the shown machine from the
    // start of the shown period on.
    connect(&plantChanges(), &PlantChanges::missed, this,
            [this] { RefreshMng(m_machine, WindowStartStamp()); });

    connect(&m_orders, &OrderList::titlePressed, this, &frmViewSchedule::sortBy);
    // Both lambdas are asked when a row is pressed, so they see the tick and m_isSelecting as they
    // are then.
    m_orders.chooseRows(
        m_selection, [this] { return !chkMultiselect->isTicked() && !m_isSelecting; },
        [this] { rowClicked(); });
    connect(m_orders.grid(), &ui::Widget::doubleClicked, this, &frmViewSchedule::viewOrder);
    connect(g2aGantt1, &ui::GanttChart::selectionChanged, this, &frmViewSchedule::chartSelected);
    connect(g2aGantt1, &ui::Widget::doubleClicked, this, [this] {
        const QPointF at = g2aGantt1->pressedAt();
        // Only a double click on the bar of a task opens an order; other kinds of rows do nothing.
        if (g2aGantt1->barType(g2aGantt1->rowAtPoint(at.x(), at.y())) == ui::GanttChart::TaskBar)
            viewOrder();
    });
    connect(g2aGantt1, &ui::GanttChart::timeUnitChanged, this, [this] {
        const int unit = g2aGantt1->timeUnit();
        // exchange stores the new unit and returns the old one, so the option is written only when
        // the unit has really changed.
        if (std::exchange(m_unitScale, unit) != unit)
            VarnecPDB::PdbSetValue(u"Opti"_s, unitOption, QString::number(unit));
    });
    connect(cmdViewType, &ui::Widget::clicked, this, [this] { showInstead(!m_showsChart); });
    connect(cmdGraphExpand, &ui::Widget::clicked, this, [this] { enlarge(!m_isEnlarged); });
    connect(chkHistogram, &ui::Widget::clicked, this, [this] {
        m_isChartOld = true;
        fillChart();
        showControls();
    });
    // The entry begins with the product's id: of "P100-Cover" the chart gets "P100".
    connect(g2aGantt2, &ui::Widget::clicked, this,
            [this] { m_driver.ShowNeed(g2aGantt1, g2aGantt2->text().section(u'-', 0, 0)); });
    connect(cmdViewOrder, &ui::Widget::clicked, this, &frmViewSchedule::viewOrder);
    connect(cmdURL, &ui::Widget::clicked, this, [this] {
        const sche &order = m_orders.order(m_orders.singleMarkedRow());
        if (!order.Url.isEmpty())
            modMain::ShowURLs(order.Url, {order.Id, order.Id_Mach(), order.Id_Prod}, cmdURL);
    });
    connect(cmdClose, &ui::Widget::clicked, this, &frmViewSchedule::leave);
    connect(tmrFlash, &ui::Timer::ticked, this, [this] {
        // The colour is asked at each tick, so the blinking follows a change of colours. Whatever
        // isn't the quiet colour becomes quiet again, so a tick can start from either state.
        const int quiet = modCommon::PresentColor(modCommon::BUTTON);
        cmdSchePeriods->setBackColor(
            cmdSchePeriods->backColor() == quiet ? modCommon::PresentColor(modCommon::RED) : quiet);
    });
}

// Who wants to change an order's fields opens the order.
void frmViewSchedule::bindFields() {
    m_fields.BindFieldsPanel();
    m_fields.SetFieldsPanelEnabled(false, !m_periods);
}

void frmViewSchedule::showFirstTips() {
    // Stands before the question about tips, because the fields must be bound at each activation
    // even when tips are off.
    bindFields();
    if (modTooltips::TooltipsOff())
        return;
    modTooltips::BindTooltipControls(this);
    for (const char *key :
         {"tINIfrmViewSchedule", "tINIcmdEdit", "tINIcmdViewOrder", "tINIcmdResched", "tINIcmdStartWO",
          "tINIcmdPause", "tINIcmdPrefinish", "tINIcmdEnd", "tINIcmdCancel", "tINIcmdEditResults",
          "tINIcmdCalendarTSShow", "tINIcmdViewType", "tINIcmdColumnsSelect", "tINIcmdGraphExpand",
          "tINIcmdScheUpdQT", "tINIcmdNewLink", "tINIgraHelp"})
        modTooltips::FindFormTooltip(this, QString::fromLatin1(key), u"viewschedule.html"_s);
    modTooltips::ResumeTooltips(this);
}

void frmViewSchedule::plugIn() {
    screens().showOrders = [](const ShowRequest &request, const QString &area) {
        // A request with a machine always reads the list again; for a whole area ShowIt decides by
        // what is listed. As no status is given, SameStatus applies and the chosen state stays.
        the<frmViewSchedule>().ShowIt({.from = request.from,
                                       .to = request.to,
                                       .machine = request.machine,
                                       .line = area,
                                       .refresh = true,
                                       .search = !request.machine.isEmpty(),
                                       .returnTo = request.returnTo});
        return true;
    };
    screens().openRecord[u"SCHE"_s] = {
        Pers::SeesOrders, [](const QString &id, ui::Form *owner, int caller) -> ui::Form * {
            constexpr int planning = 23;
            // Gives the window itself when the order could be shown, otherwise null. It is generic
            // because the two windows are of different classes.
            const auto openIn = [&](auto &window) { return window.ShowIn(id, owner) ? &window : nullptr; };
            if (caller == planning)
                return openIn(the<frmSchedule>());
            return openIn(the<frmViewSchedule>());
        }};
}

// --- Opening

void frmViewSchedule::ShowIt(const Request &request) {
    int step = 40; // they tell in a failure report how far it came
    try {
        // The periods belong to an order of the former list, so they are closed before anything
        // else changes.
        if (m_periods)
            closePeriods();
        setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(u"ViewSchedule"_s)));
        // Another person starts with an empty list. Clearing the states as well makes fillChoices
        // begin with the pending ones instead of the predecessor's choice.
        if (const QString former = std::exchange(m_person, program().person.Id); former != m_person) {
            m_orders.fill({}); // others may see other areas
            cmbStatus->clear();
        }
        fillChoices();
        step = 110;
        m_orders.showColumns();
        step = 140;
        m_linked = request.linked;
        Request wanted = request;
        // Works on a copy, as the request is constant and the stamps may be filled in here. On
        // failure the window is left before the entries change.
        if (!modMain::GetShiftPeriod(request.machine, wanted.from, wanted.to)) {
            VarnekLan::ShowMessage(u"DatabaseAway"_s);
            return;
        }
        // Taken before upcoming moves the end, so that orders after the shift can still be told
        // from those within it.
        m_shiftEnd = wanted.to;
        if (request.upcoming)
            wanted.to = realTime::after(wanted.to);
        step = 210;
        bindFields();
        step = 220;
        // When the request fits what is shown, the entries stay as the person left them. A new
        // reading is forced by refresh, by changed orders, by another machine or by another start.
        if (request.refresh || m_isOutOfDate || m_machine != request.machine ||
            WindowStartStamp() != wanted.from)
            applyRequest(wanted);
        showControls();
        ApplySelection();
        if (!request.returnTo)
            return;
        step = 390;
        m_orders.grid()->setLeftCol(0); // whoever was here before may have looked at other columns
        openFrom(request.returnTo);
        txtFilter->setText(request.filter);
        step = 430;
        // Comes after the filter's text is set, since filter() reads the entries. An empty list
        // never counts as up to date.
        const bool isAsChosen = m_orders.grid()->rows() > 0 && filter() == m_listed;
        // Searching is skipped when the list fits, no search is asked for and no old chart is
        // shown. The focus moves only if Search ran and returned true.
        if ((!isAsChosen || (m_showsChart && m_isChartOld) || request.search) && Search())
            modGUI_Uti::SafeSetFocus(txtFilter);
    } catch (const RunTimeError &failure) {
        tellFailure(failure, "ShowIt", step);
    }
}

// The texts, and what the person may see, may be others than at the last opening. The choices stay.
void frmViewSchedule::fillChoices() {
    // Lasts until the function ends, however it ends, so that handlers can tell the program's
    // changes from the person's.
    const ScopedValue filling(m_isFilling, true);
    // Has to be read before the filling replaces the entries. An empty choice means a first
    // opening or another person.
    const int state = cmbStatus->listCount() > 0 ? orderStates::chosen(cmbStatus) : orderStates::Pending;
    modGUI_Uti::FillScheduleStatusCombo(cmbStatus, false);
    orderStates::choose(cmbStatus, state);
    orderStates::showColour(cmbStatus, cmbLine);
    m_lines = modGUI_Uti::FillLinesCombo(cmbLine, false, true);
    // The area is found again by its id, as positions may have changed. One that is gone gives -1
    // and so position 0, which stands for all.
    cmbLine->setListIndex(std::max(0, int(m_lines.indexOf(m_line))));
    lineChosen();
}

void frmViewSchedule::applyRequest(const Request &request) {
    const ScopedValue filling(m_isFilling, true);
    // Set before lineChosen is called, so that whatever this prepares starts from the new machine.
    m_machine = request.machine;
    cmbLine->setListIndex(std::max(0, int(m_lines.indexOf(request.line))));
    lineChosen();
    // Status 2 chooses the pending orders, 5 chooses just that status, 7 chooses all, and 8 passes
    // both tests and leaves the choice as it is.
    if (request.status < EveryStatus)
        orderStates::choose(cmbStatus,
                            request.status <= Scst::Paused ? int(orderStates::Pending) : request.status);
    else if (request.status == EveryStatus)
        orderStates::choose(cmbStatus, orderStates::All);
    orderStates::showColour(cmbStatus, cmbLine);
    showPeriod(request.from, request.to);
    // Remembered only if the period ends with the present shift; a longer one, as with upcoming,
    // leaves it empty and followShift then does nothing. It must come after showPeriod because it
    // is read from the entries.
    m_shift = request.to == Shif::PresentPeriod(m_machine).to() ? shownPeriod() : QString();
}

void frmViewSchedule::showPeriod(const QString &from, const QString &to) {
    modMain::SetDateControlValue(modMain::DateWithMidnight(from), txtDateFrom, txtTimeFrom, false);
    // The entries hold whole minutes: what is asked for must lie between them.
    const int seconds = QStringView(to).last(2).toInt();
    const QString end = seconds == 0 ? to : VarnekUtiCommon::StampAfter(to, 60 - seconds);
    modMain::SetDateControlValue(modMain::DateWithMidnight(end), txtDateTo, txtTimeTo, false);
}

QString frmViewSchedule::shownPeriod() const {
    return WindowStartStamp() + WindowEndStamp();
}

// The list stays open when the next shift comes.
void frmViewSchedule::followShift() {
    // Nothing moves if the entries never showed the present shift, if it hasn't ended, or if the
    // person has changed the period since.
    if (m_shift.isEmpty() || VarnekUtiCommon::GetNowStamp() < m_shiftEnd || shownPeriod() != m_shift)
        return;
    const Shif::Period present = Shif::PresentPeriod(m_machine);
    m_shiftEnd = present.to();
    showPeriod(present.from(), m_shiftEnd);
    // Read back from the entries instead of joined from the stamps: showPeriod may have rounded
    // the end, and the comparison at the next change of shift would then fail.
    m_shift = shownPeriod();
}

bool frmViewSchedule::ShowIn(const QString &id, ui::Form *returnTo) {
    sche order;
    if (!order.GetRecordById(id)) {
        modMain::TellLinkNotFound();
        return false;
    }
    // The period is cut to this one order. The later of the two stamps is the end, so an order due
    // before its planned start doesn't give a period that ends before it begins.
    ShowIt({.from = order.PlannedDate(),
            .to = std::max(order.PlannedDate(), order.DueDate),
            .machine = order.Id_Mach(),
            .line = order.Id_Line,
            .refresh = true,
            .status = order.Status,
            .search = true,
            .linked = order.Id,
            .returnTo = returnTo});
    // The order exists, but it may still be absent from the list, for instance when the search
    // didn't succeed.
    const int row = m_orders.rowOf(id);
    if (row < 0) {
        modMain::TellLinkNotFound();
        return false;
    }
    // The row is set by the program, so rowClicked is called as well to do what a press on it
    // would do.
    m_orders.grid()->setRow(row);
    rowClicked();
    return true;
}

void frmViewSchedule::tellFailure(const RunTimeError &failure, const char *procedure, int step) {
    // All three texts go into one call of arg, which replaces the places at once; in chained calls
    // a "%2" within the failure's text would be taken for a place. The last number is the step
    // that the caller counted.
    VarnekLan::ShowMessage(u"79"_s, u"%1 (procedure frmViewSchedule.%2 in line: %3)"_s.arg(
                                        QString::fromUtf8(failure.what()), QString::fromLatin1(procedure),
                                        QString::number(step)));
}

// --- Views and the way out

void frmViewSchedule::showInstead(bool chart) {
    const ui::WaitCursor wait(this);
    m_showsChart = chart;
    // Shows the chosen view before the chart is filled, which may take a while. The list needs no
    // more than this.
    showControls();
    if (!chart)
        return;
    try {
        fillChart();
        // Called again because what the chart holds has changed since the first call.
        showControls();
        m_driver.CalendarUpdate(g2aGantt1);
    } catch (const RunTimeError &failure) {
        tellFailure(failure, "cmdViewType", 10);
    }
}

void frmViewSchedule::viewOrder() {
    const int row = singleRowOrTell();
    if (row >= 0)
        screens().viewOrder(m_orders.order(row).Id, this);
}

void frmViewSchedule::leave() {
    const ui::WaitCursor wait(this);
    modTooltips::HideTooltip();
    if (m_periods)
        closePeriods();
    // Breaks off a load that is still running, and resets the flag when none is, so that it
    // doesn't stay set from before.
    m_driver.LoadAbort = m_driver.Loading();
    m_isChartOld |= m_driver.LoadAbort; // it has a part of the orders only
    modGUI_Uti::ClearGanttSelection(m_selection, true);
    // The row is taken away before SelectionCeased, which thus finds no order marked, and the next
    // opening starts without a selection.
    m_orders.grid()->setRow(-1);
    SelectionCeased();
    goBack();
}
