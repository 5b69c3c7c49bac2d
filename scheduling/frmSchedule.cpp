/*
 * Builds the planners' window, connects its controls and governs how it is opened and left. The
 * constructor creates the controls, then fills m_selection with pointers to them, so that list,
 * chart, issues and fields work on one selection. ShowIt is the way in: it settles what waits in
 * m_pending, fills the choices, and reads orders if the request names an order or a filter; ShowIn
 * makes such a request from a stored order. Searching and opening go through ApplyPendingChanges
 * first, and the old list stays when that returns false. leave is the way out and empties the
 * window, because the next planner gets the same one.
 */
#include "scheduling/frmSchedule.h"

#include "app/choices.h"
#include "app/frmEnterNumber.h"
#include "app/linkMenus.h"
#include "app/recordLinks.h"
#include "controls/button/Balloon.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/formSize.h"
#include "core/ui/grids.h"
#include "core/ui/lists.h"
#include "core/ui/modTooltips.h"
#include "data/machine/Mach.h"
#include "data/order/Scst.h"
#include "platform/ui/Dialogs.h"
#include "scheduling/orderStates.h"
#include "scheduling/scheduleCsv.h"

using namespace Qt::StringLiterals;
using namespace layout;

namespace {

// The name is part of the stored settings. Under another one, values saved so far would not be
// found, and the default of 4096 would apply.
const QString unitOption = u"SchedullingUnitScale"_s;

// Lets a button fill the height of its row, such as the 72 of the foot.
Item tall(Item button) {
    return button.height(stretch);
}
// Takes the text key away, so that the button is left with its picture. Where the picture needs
// words, the caller adds a tip.
Item icon(Item button) {
    return button.key({});
}

} // namespace

// --- The controls

frmSchedule::frmSchedule() : Window(u"frmSchedule"_s) {
    const Item top = choices();
    const Item entry = row({
        text(txtLocate, "txtLocate"),
        icon(button(cmdLocate, "cmdLocate", IC_Search_Doc, 44)).tip(u"cmdLocate"_s),
        space(0),
        check(chkMultiselect, "chkMultiselect", 208),
        button(cmdInsert, "cmdInsert", IC_Insert, 132),
        button(cmdModify, "cmdModify", IC_Modify, 136),
        button(cmdDelete, "cmdDelete", IC_Delete, 128),
    });
    const Item left = column({entry, plan()}).spacing(12);
    // The list of fields has a layer of its own at a fixed place. It can cover the plan when it
    // opens, without taking room from it.
    build(layers({
        column({top, row({left, commands()}).spacing(16), foot().height(72)}).spacing(12),
        at(560, 376, 304, 264, fieldsList(m_fields)),
    }));
    modGUI_Uti::UseRoomAsRows(this);
    cmdApply->setDefault(true); // outlined as soon as something waits to be written
    iml1 = new ui::ImageList(this);
    treMain->setImageList(iml1);
    mnuRoot = new ui::Menu(this, u"mnuRoot"_s);
    // The positions, counted from 1, are the values of TreeAction: the separator is the fourth
    // entry, which is why Synchronize is 5 there. An entry put in between shifts all that follow,
    // and the enum has to follow too.
    for (const char *action : {"mnuDelete", "mnuAuthorize", "mnuBaselineCreate", "-", "mnuSynchronization"})
        mnuRoot->addEntry(QString::fromLatin1(action), QString::fromLatin1(action));
    mnuGantt = new ui::Menu(this, u"mnuGantt"_s);
    for (int entry = 0; entry < 5; ++entry)
        mnuGantt->addEntry(u"mnuGanttList"_s + QString::number(entry));
    mnuLink = new ui::Menu(this, u"mnuLink"_s);
    // One entry for each type from 0 up to and including StartToStart, so that the number in an
    // entry's name is the type of the link.
    for (int type = 0; type <= Scsc::StartToStart; ++type)
        mnuLink->addEntry(u"mnuLinkList"_s + QString::number(type));
    cdi1 = new ui::FileDialog(this);
    cdi1->setName(u"cdi1"_s);
    ui::addBalloon(this);

    // This has to come after the layout above. The control pointers are null until then, and
    // m_selection keeps copies of them as they are now.
    m_selection.grid = m_orders.grid();
    m_selection.chart = g2aGantt1;
    m_selection.driver = &m_driver;
    // The return type is written out on purpose: without it the lambda would return a copy instead
    // of the order in the list.
    m_selection.orderOf = [this](int row) -> const sche & { return m_orders.order(row); };
    m_selection.order = &m_order;
    // Looked up again at each call, since what waits for an order changes while the window is
    // open.
    m_selection.typedFields = [this](const QString &order) { return m_pending.belongingsOf(order).fields; };
    m_selection.links = cmdURL;
    m_selection.issues = mshScheIssues;
    m_selection.fields = &m_fields;
    connectControls();
    connectCommands();
    connectChart();
    connectTree();
    connectStructure();
}

// The space of 24 above the two button columns stands where the choices have their labels, so that
// the buttons are level with the combos.
Item frmSchedule::choices() {
    return row({
        field(label(lblLine, "lblLine"), combo(cmbLine, "cmbLine")),
        field(label(lblMachine, "lblMachine"), combo(cmbMachine, "cmbMachine")),
        field(label(lblStatus, "lblStatus"), combo(cmbStatus, "cmbStatus")).width(152),
        column({space(24), button(cmdSearch, "cmdSearch", IC_Search)}).spacing(0).width(128),
        column({space(24), headerIcons(u"schedule.html"_s)}).spacing(0),
    });
}

// The views lie on top of each other in the same place. All but the list start hidden, which
// agrees with m_view starting as OrdersView; ShowView changes them later.
Item frmSchedule::plan() {
    return layers({
        orderList(m_orders, scrVert, scrHoriz),
        layout::control(g2aGantt1, "g2aGantt1").hidden(),
        combo(g2aGantt2, "g2aGantt2").width(240).height(44).hidden(), // g2aGantt1 tells its place
        withBars(grid(mshScheIssues, "mshScheIssues").hidden(), scrVert, scrHoriz, 1),
        tree(treMain, "treMain").hidden(),
    });
}

Item frmSchedule::commands() {
    // The index tells what a button does and not where it stands: 1, for list or chart, is on the
    // left of 0, the tree.
    const Item views = column({
        row({icon(button(cmdViewType, 1, "cmdViewType", IC_Gantt, stretch)),
             icon(button(cmdViewType, 0, "cmdViewType", IC_Tree, stretch))}),
        row({icon(button(cmdRequirements, "cmdRequirements", IC_Sche_Issues, stretch))
                 .tip(u"cmdRequirements"_s),
             icon(button(cmdGraphExpand, "cmdGraphExpand", IC_Maximize, stretch))}),
    });
    // cmdStopAutoSche lies over cmdReschedule and starts hidden. Its being visible is also the
    // sign of running planning that leave() goes by, so it must not be shown for another purpose.
    const Item planning = column({
        // In the order of the work.
        button(cmdPrioritize, "cmdPrioritize", IC_Ascending, 64),
        row({icon(button(cmdUpdateOrder, 0, "cmdUpdateOrder", IC_Up, stretch)),
             icon(button(cmdUpdateOrder, 1, "cmdUpdateOrder", IC_Down, stretch))}),
        layers({button(cmdReschedule, "cmdReschedule", IC_Reschedule),
                button(cmdStopAutoSche, "cmdStopAutoSche", IC_Close).key(u"Stop"_s).hidden()})
            .height(64),
        button(cmdRelease, "cmdRelease", IC_Sche_Status_Change, 64),
    });
    const Item people = column({
        button(cmdCalendarTSShow, "cmdCalendarTSShow", IC_Calendar, 64),
        button(cmdInOut, "cmdInOut", IC_Users, 64).key(u"cmdPers"_s),
    });
    return column({views, planning, space(), people}).spacing(16).width(commandsWidth);
}

// cmdURL starts hidden and cmdApply disabled, since at first there is neither an order with links
// nor a change to write.
Item frmSchedule::foot() {
    return row({
        tall(button(cmdCancel, "cmdCancel", IC_Close, commandsWidth)),
        space(0),
        tall(button(cmdImport, "cmdImport", IC_Sche_Import, 80)),
        tall(button(cmdExport, "cmdExport", IC_Sche_Export, 80)),
        space(0),
        field(label(lblBaseline, "lblBaseline"), combo(cmbBaseline, "cmbBaseline")).width(144),
        space(),
        tall(button(cmdURL, "cmdURL", IC_Link, 72)).hidden(),
        fieldsPanel(m_fields, ArrowsBehind).width(304).height(68),
        space(0),
        tall(button(cmdApply, "cmdApply", IC_Save, commandsWidth)).disabled(),
    });
}

void frmSchedule::connectControls() {
    // The position of the chart is taken here and not in the constructor, because the layout has
    // to have placed it first. A stored scale that is not a number becomes 0 through toInt(); the
    // default applies when nothing is stored.
    connect(this, &ui::Form::loaded, this, [this] {
        m_selection.chartTop = g2aGantt1->top();
        m_unitScale = VarnecPDB::PdbGetValue(u"Opti"_s, unitOption, u"4096"_s).toInt();
        showCommands();
    });
    connect(this, &ui::Form::activated, this, &frmSchedule::showFirstTips);
    // Runs after showFirstTips, in the order of connection. If something other than orders waits,
    // or the window is just changing its rows, nothing is read now; m_isOutdated stays set, and
    // the next activation tries again.
    connect(this, &ui::Form::activated, this, [this] {
        if (m_isOutdated && m_pending.onlyOrdersWait() && !m_isChanging)
            readOrdersAgain();
        m_driver.followCalendar(g2aGantt1);
    });
    // While the chart is enlarged, its top is not the usual one. Skipping it then keeps in
    // chartTop the place to which the chart returns.
    connect(this, &ui::Form::resized, this, [this] {
        if (!m_isEnlarged)
            m_selection.chartTop = g2aGantt1->top();
    });
    connect(cmbLine, &ui::Widget::clicked, this, &frmSchedule::chooseLine);
    connect(cmbStatus, &ui::Widget::clicked, this, [this] { orderStates::showColour(cmbStatus, cmbLine); });
    // Position 0 holds an empty id, and value() gives an empty one for -1, too. Both mean all
    // machines.
    connect(cmbMachine, &ui::Widget::clicked, this,
            [this] { m_machine = m_machines.value(cmbMachine->listIndex()); });
    connect(chkMultiselect, &ui::Widget::clicked, this, [this] {
        if (!chkMultiselect->isTicked())
            modGUI_Uti::ClearGanttSelection(m_selection, true);
    });

    connect(txtLocate, &ui::Widget::gotFocus, this, [this] { VarnekUti::SelectAllText(txtLocate); });
    connect(txtLocate, &ui::Widget::keyPressed, this, [this](int &code) {
        if (code == ui::KeyEnter)
            LocateNext();
    });
    // Typing only notes that the search starts over. Nothing is looked for until Enter or
    // cmdLocate, and repeating those leaves the flag to LocateNext.
    connect(txtLocate, &ui::TextBox::changed, this, [this] { m_locatesFromTop = true; });
    connect(txtLocate, &ui::Widget::mouseReleased, this, [this](int button) {
        if (button == ui::LeftButton)
            modGUI_Uti::ShowInputKeyboard(txtLocate, {.type = VarnekUtiCommon::FreeTextValue,
                                                      .fieldName = VarnekLan::TranslateText(u"lblLocate"_s)});
    });

    connect(&m_orders, &OrderList::titlePressed, this, &frmSchedule::sortBy);
    // The first function is asked anew each time. It says no while several rows may be ticked,
    // while a press is still being handled, and while the window fills rows itself; otherwise the
    // window's own changes would pass for a choice of the planner.
    m_orders.chooseRows(
        m_selection, [this] { return !chkMultiselect->isTicked() && !m_isSelecting && !m_isChanging; },
        [this] { rowClicked(); });
    connect(m_orders.grid(), &ui::Widget::doubleClicked, this, [this] { openOrder(false); });
    connect(mshScheIssues, &ui::Widget::clicked, this, &frmSchedule::issuePressed);
}

void frmSchedule::connectCommands() {
    // Wraps an action so that the wait cursor lasts until it returns, by whichever way. The
    // connection keeps a copy of the action, because the reference ends with this call while the
    // clicks come later.
    const auto command = [this](TarskButton *button, const std::function<void()> &action) {
        connect(button, &TarskButton::clicked, this, [this, action] {
            const ui::WaitCursor wait(this);
            action();
        });
    };
    // If the planner stays with the waiting changes, the list must not be read anew, for that
    // would replace the rows they belong to.
    command(cmdSearch, [this] {
        if (ApplyPendingChanges(DropsDeclined))
            ViewRefresh();
    });
    command(cmdLocate, [this] { LocateNext(); });
    command(cmdInsert, [this] { openOrder(true); });
    command(cmdModify, [this] { openOrder(false); });
    command(cmdDelete, [this] { deleteSelected(); });
    command(cmdViewType(0), [this] { ShowView(TreeView); });
    // Works as a switch: from the chart it leads to the list, and from any other main view to the
    // chart.
    command(cmdViewType(1), [this] { ShowView(m_mainView == ChartView ? OrdersView : ChartView); });
    // A second press leads back to the view from which the issues were opened, which m_mainView
    // has kept.
    command(cmdRequirements, [this] { ShowView(m_view == IssuesView ? m_mainView : IssuesView); });
    command(cmdGraphExpand, [this] { enlarge(!m_isEnlarged); });
    command(cmdPrioritize, [this] { PrioritizeByWbs(); });
    command(cmdUpdateOrder(0), [this] { UpdateOrderByPriority(-1); });
    command(cmdUpdateOrder(1), [this] { UpdateOrderByPriority(1); });
    command(cmdReschedule, [this] { PlanAutomatically(); });
    // Only raises the flag, as leave() does during long work. PlanAutomatically has not returned
    // yet when this click arrives, so ending is left to the work itself.
    connect(cmdStopAutoSche, &ui::Widget::clicked, this, [this] { m_stops = true; });
    command(cmdRelease, [this] { release(); });
    command(cmdApply, [this] { writeChanges(); });
    command(cmdCancel, [this] { leave(); });
    command(cmdURL, [this] {
        const sche &order = m_orders.order(m_orders.singleMarkedRow());
        if (!order.Url.isEmpty())
            modMain::ShowURLs(order.Url, {order.OrderId, order.Id_Mach(), order.Id_Prod}, cmdURL);
    });
    command(cmdCalendarTSShow, [this] {
        // Coming back activates the window, and the handler in connectControls then reads the
        // orders again. An empty list is not marked, so that nothing is read that nobody has
        // searched for.
        m_isOutdated = !m_orders.rows().isEmpty(); // orders end when the machines have worked for them
        screens().showShiftPlan({.machine = m_machine, .refresh = true, .returnTo = this}, m_line);
    });
    command(cmdInOut, [this] {
        const int row = m_orders.grid()->row();
        if (row < 0) {
            VarnekLan::ShowMessage(u"SelectInGrid"_s);
            return;
        }
        // The later of two ends counts. If an order was to end at 14:00 but, reckoned from now,
        // takes until 16:30, persons are assigned until 16:30.
        const auto &[order, texts] = m_orders.at(row);
        screens().assignPersons({.machine = order.Id_Mach(),
                                 .from = order.TakenSince(),
                                 .to = std::max(order.TakenUntil(), texts.endFromNow),
                                 .returnTo = this},
                                order.Id_Line, true);
    });
    connect(cmdImport, &ui::Widget::clicked, this, &frmSchedule::importOrders);
    // Without the preview the form would not see keys pressed in the grid. Ctrl+V imports the
    // clipboard, except in a text box, where it has to paste; Ctrl+Shift+V does not count, as the
    // comparison is exact. If no control has the focus, the cast yields null and the import goes
    // ahead.
    setKeyPreview(true);
    connect(this, &ui::Form::keyPressed, this, [this](int &code, int shift) {
        if (code == 'V' && shift == ui::CtrlKey && !dynamic_cast<ui::TextBox *>(activeControl()) &&
            cmdImport->enabled())
            ImportFromClipboard(false);
    });
    command(cmdExport, [this] {
        cdi1->setFilter(u"CSV UTF-8 (Comma delimited)(*.csv)|*.csv"_s);
        // The name is emptied first, so that an empty one afterwards means the planner cancelled.
        // A name left from the last export would be written again.
        cdi1->setFileName({});
        cdi1->showSave();
        if (cdi1->fileName().isEmpty())
            return;
        cdi1->setInitDir(QFileInfo(cdi1->fileName()).path()); // there it will be imported from
        QStringList rows;
        for (const sche::Row &row : m_orders.rows())
            rows << row.text(sche::All);
        QString error;
        if (!modGUI_Uti::WriteLinesToFile(cdi1->fileName(), modGUI_Uti::ScheduleRowsToCsv(rows), &error))
            VarnekLan::ShowMessage(u"79"_s, error);
    });
}

// To be read: the order's dialog changes them.
void frmSchedule::bindFields() {
    // Done at every activation as well as in ShowIt, so that the panel is bound again after the
    // order dialog, which clears the stack of field sets when it closes.
    m_fields.BindFieldsPanel();
    m_fields.SetFieldsPanelEnabled(false, true);
}

void frmSchedule::showFirstTips() {
    // Comes before the test, because the fields are needed with the tips switched off, too.
    bindFields();
    if (modTooltips::TooltipsOff())
        return;
    modTooltips::BindTooltipControls(this);
    for (const char *key :
         {"tINIfrmSchedule", "tINIcmdInsert", "tINIcmdModify", "tINIcmdDelete", "tINIcmdImport",
          "tINIcmdReschedule", "tINIcmdRelease", "tINIcmdPrioritize", "tINIcmdViewType",
          "tINIcmdCalendarTSShow", "tINIcmdColumnsSelect", "tINIgraHelp"})
        modTooltips::FindFormTooltip(this, QString::fromLatin1(key), u"schedule.html"_s);
    modTooltips::ResumeTooltips(this);
}

void frmSchedule::plugIn() {
    // The window is looked up when a plan is asked for, not while the program starts.
    screens().showPlan = [](const Screens::PlanRequest &request) { the<frmSchedule>().ShowIt(request); };
}

// --- Opening

void frmSchedule::fillChoices() {
    constexpr int baselines = 10;
    txtLocate->setPlaceholder(VarnekLan::TranslateText(u"lblLocate"_s));
    modGUI_Uti::FillScheduleStatusCombo(cmbStatus, true);
    cmbBaseline->clear();
    // The live plan comes first, so that the position in the list is the number of the baseline: 0
    // for the live plan, 3 for baseline 3.
    cmbBaseline->addItem(VarnekLan::TranslateText(u"Actual"_s));
    for (int baseline = 1; baseline <= baselines; ++baseline)
        cmbBaseline->addItem(QString::number(baseline));
    cmbBaseline->setListIndex(0);
    VarnekUti::SetupGridColumns(mshScheIssues, u"0AL,10NL,25AL"_s,
                                VarnekLan::TranslateText(u"mshScheIssues"_s));
    mshScheIssues->setEmptyText(VarnekLan::TranslateText(u"NoScheIssues"_s));
    m_lines = modGUI_Uti::FillLinesCombo(cmbLine, false, true);
}

void frmSchedule::chooseLine() {
    m_line = m_lines.value(cmbLine->listIndex());
    // Without a line, the machines of all lines are loaded.
    const Mach::ListOptions options{.inDepth = true, .ignoreLineAndLoadAll = m_line.isEmpty()};
    // Ids and descriptions are loaded by two calls that differ in addDescription alone, since
    // their positions have to match. The empty id in front answers to "All": the second machine is
    // at 2 in both.
    m_machines = QStringList{QString()} + Mach::LoadFiltered(m_line, options);
    Mach::ListOptions described = options;
    described.addDescription = true;
    cmbMachine->clear();
    cmbMachine->addItem(VarnekLan::TranslateText(u"All"_s));
    cmbMachine->addItems(Mach::LoadFiltered(m_line, described));
    // A machine that the new line does not have gives -1, which becomes 0, "All". The next line
    // then takes the empty id over, so that m_machine agrees with what is shown.
    cmbMachine->setListIndex(std::max(0, int(m_machines.indexOf(m_machine))));
    m_machine = m_machines.value(cmbMachine->listIndex());
}

bool frmSchedule::ShowIt(const Screens::PlanRequest &request) {
    constexpr int pending = 8;
    const ui::WaitCursor wait(this);
    if (!ApplyPendingChanges(DropsDeclined)) // it is open already, and the planner goes on there
        return false;
    setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(u"Schedule"_s)));
    fillChoices();
    m_orders.showColumns();
    txtLocate->setText(request.filter.trimmed());
    // An unknown line gives -1 and so falls back to the first entry, which stands for all.
    cmbLine->setListIndex(std::max(0, int(m_lines.indexOf(request.line))));
    // Set before chooseLine, which looks the machine up in the list of the line and keeps it if it
    // is there.
    m_machine = request.machine;
    chooseLine();
    // From 8 up the states share one choice: 8 and 9 both become Pending, while 7 is chosen as it
    // is.
    orderStates::choose(cmbStatus, request.status >= pending ? int(orderStates::Pending) : request.status);
    cmbBaseline->setListIndex(0);
    if (request.returnTo)
        openFrom(request.returnTo);
    bindFields();
    m_driver.Initialize(this, g2aGantt1, g2aGantt2, true, m_unitScale);
    ShowView(request.asChart ? ChartView : OrdersView);
    // Nothing is read yet, to spare a search that nobody narrowed down. The result is false
    // because no order was shown; ShowIn does not come by here, as it passes both an order and a
    // filter.
    if (request.order.isEmpty() && request.filter.isEmpty()) {
        m_orders.grid()->setEmptyText(VarnekLan::TranslateText(u"PressSearch"_s));
        m_fields.ShowFieldsPanel(false);
        showPending();
        return false; // the planner chooses first, and then searches
    }
    // The row can be looked up only after reading. It is -1 if the choices made above leave the
    // order out.
    ViewRefresh();
    const int row = m_orders.rowOf(request.order);
    if (row >= 0)
        selectOrder(row);
    return row >= 0;
}

bool frmSchedule::ShowIn(const QString &id, ui::Form *returnTo) {
    sche order;
    const bool isThere = order.GetRecordById(id);
    // Asked here as well as in ShowIt, so that a planner who stays is not told that the link leads
    // nowhere.
    if (isThere && !ApplyPendingChanges(DropsDeclined)) // the planner goes on there
        return false;
    // Line, machine and state come from the order itself, so that the list is narrowed to where it
    // is. The filter takes its number, the row is then found by its id.
    const bool isShown = isThere && ShowIt({.line = order.Id_Line,
                                            .machine = order.Id_Mach(),
                                            .order = id,
                                            .filter = order.OrderId,
                                            .status = order.Status,
                                            .returnTo = returnTo});
    if (!isShown)
        modMain::TellLinkNotFound();
    return isShown;
}

// Empties what shows orders but leaves m_pending alone; leave() has made sure before that nothing
// waits there.
void frmSchedule::emptyPlan() {
    m_orders.fill({}, {.withDrafts = true});
    g2aGantt1->removeAllColumns();
    fillIssues({});
    m_fields.ShowFieldsPanel(false);
    cmdURL->hide();
    showPending();
}

void frmSchedule::leave() {
    // While an import or the planning runs, closing only tells it to stop, because it still works
    // on the list that would be emptied below. The planner closes the window again afterwards.
    if (m_isImporting || cmdStopAutoSche->visible()) {
        m_stops = true;
        return;
    }
    if (!m_pending.isEmpty()) {
        if (VarnekLan::ShowMessage(u"6"_s) != VarnekLan::Yes)
            return;
        // The new ids go along with the changes, since the machines and areas they name were not
        // written.
        m_pending.discard();
        m_newIds.clear();
    }
    modTooltips::HideTooltip();
    // Tells a chart that is still loading to stop. If none is loading, the flag must become false,
    // or the next load would be taken for aborted.
    m_driver.LoadAbort = m_driver.Loading();
    // The next planner begins anew.
    emptyPlan();
    treMain->clear();
    m_openNodes.clear();
    m_machine.clear();
    m_isOutdated = false;
    goBack();
}
