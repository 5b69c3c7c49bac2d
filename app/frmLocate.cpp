/*
 * Searches production and machine states by machine, period, order and field values, and shows
 * them as lists or as a chart. ShowIt() takes over the request, fills the entries and starts the
 * search when one is asked for. The chosen view decides which entries, columns and grids appear,
 * while m_machine decides whether field values can be typed. A change of either one discards the
 * chart and prepares the fields again. Before a search, maySearch() checks the entries and
 * completes the period from the present shift.
 */
#include "app/frmLocate.h"
#include "app/choices.h"
#include "app/frmCalendar.h"
#include "app/frmEnterNumber.h"
#include "app/periodEntries.h"
#include "app/screens.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/ui/FieldFormat.h"
#include "core/ui/checkedRows.h"
#include "core/ui/formSize.h"
#include "core/ui/gridBars.h"
#include "core/ui/grids.h"
#include "core/ui/lists.h"
#include "core/ui/typedValues.h"
#include "data/machine/Mach.h"
#include "data/people/Shif.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;

namespace {

const QString productionColumns = u"1AL,4AL,11NL,3AL,10AL,7NR,10AL,15AL,1AC,7NR,7NR,7NR,3AL,20AL,8AL,12AL,"
                                  "8AL,12AL,0NL,0NL,0NL,0NL,0NL,0NL,0NL"_s;
const QString stateColumns = u"1AL,4AL,11NL,3AL,12AL,1AC,5AL,5AL,8NR,8AL,12AL,8AL,12AL,0NL,0NL,0NL,0NL"_s;
const QString teamColumns = u"4AL,12AL,16AL,16AL,12AL,0NL"_s;
const QString personColumns = u"4AL,12AL,16AL,30NL,16AL,12AL,0NL"_s;

// captions is the key of a translated text that holds the whole header row, not the captions
// themselves. Clearing first also removes the rows of an earlier search.
void setHeader(ui::FlexGrid *grid, const QString &columns, const char *captions) {
    grid->clear();
    VarnekUti::SetupGridHeaderRow(grid, columns, VarnekLan::TranslateText(QString::fromLatin1(captions)));
}

// Where the results stand, between the rows of entries and the commands.
layout::Item resultPlace(layout::Item content) {
    using namespace layout;
    // Two rows above, one below and the spacing of 12 mirror the main column that the constructor
    // builds. A change to one needs the same change in the other, or the grids shift when the view
    // changes.
    return column({space(68), space(68), content.height(stretch), space(68)}).spacing(12);
}

} // namespace

frmLocate::frmLocate() : Window(u"frmLocate"_s) {
    using namespace layout;
    const auto tall = [](Item button) { return button.height(stretch); };
    // The 24 on top stand in for the label that field() puts above an entry, so that these
    // controls line up with the boxes. With the status label's 44 that makes a row of 68.
    const auto besideEntries = [](Item control) {
        return column({space(24), std::move(control)}).spacing(0);
    };

    // What to look for; the row of the period ends with the search.
    const Item order = field(label(lblOrder, "lblOrder").key(u"ProductionOrder"_s), text(txtPN, "txtPN"));
    // Shares its place with the order number. viewChanged() shows at most one of the two, since no
    // view has both production and consumption.
    const Item kind = field(label(lblCons, "lblCons").hidden(), combo(cmbConsType, "cmbConsType").hidden());
    const Item what = row({
        field(label(lblMach, "lblMach"), combo(cmbMachine, "cmbMachine")).width(288),
        field(label(lblVisType, "lblVisType"), combo(cmbGrdType, "cmbGrdType")).width(240),
        layers({order, kind}),
        besideEntries(headerIcons()).width(252),
    });
    const Item from = row({text(txtStart, "txtStart"), text(txtStartTime, "txtStartTime", 72)});
    const Item to = row({text(txtEnd, "txtEnd"), text(txtEndTime, "txtEndTime", 72)});
    const Item when = row({
        field(label(lblSince, "lblSince"), from).width(200),
        field(label(lblTo, "lblTo"), to).width(200),
        besideEntries(check(chkOpened, "chkOpened")).width(160),
        besideEntries(label(lblStatus, "lblStatus").height(44).key({})),
        besideEntries(button(cmdSearch, "cmdSearch", IC_Search)).width(200),
    });

    // Two lists, one of them alone in the whole place, or a chart.
    const Item found = layers({
        picture(picPath, "picPath").hidden(),
        column({withBars(grid(mshProducts, "mshProducts"), scrVert, scrHoriz, 0),
                withBars(grid(mshTimeUsages, "mshTimeUsages"), scrVert, scrHoriz, 1)}),
    });
    const Item tools = row({
        tall(button(cmdClose, "cmdClose", IC_Close, 112)),
        space(8),
        tall(button(cmdRegistry, "cmdRegistry", IC_Registry, 104)),
        tall(button(cmdLocateSPC, "cmdLocateSPC", IC_Quality, 104)).key(u"cmdSPCCapture"_s),
        tall(button(cmdEdit, "cmdEdit", IC_Edit, 160)),
        button(graRecommendation, "graRecommendation", IC_None, 68).height(68).hidden(),
        space(),
        fieldsPanel(m_fields).width(304),
    });
    // The list of fields is a layer of its own at a fixed place, as wide as the fields panel, so
    // it takes no room from the results.
    build(layers({
        column({what, when, Item(found).height(stretch), Item(tools).height(68)}).spacing(12),
        at(672, 380, 304, 264, fieldsList(m_fields)),
    }));
    lblStatus->setAlignment(ui::TextRight);
    cmdSearch->setDefault(true);
    // Must follow the layout, which provides picPath.
    m_path.Initialize(picPath);
    connectEntries();

    connect(this, &ui::Form::activated, this, &frmLocate::readEdited);
    connect(picPath, &ui::PictureBox::painted, this, &frmLocate::drawChart);
    connect(cmdSearch, &TarskButton::clicked, this, &frmLocate::search);
    connect(cmdClose, &TarskButton::clicked, this, &frmLocate::closeBoxPressed);
    connect(cmdRegistry, &TarskButton::clicked, this, &frmLocate::showRegister);
    connect(cmdLocateSPC, &TarskButton::clicked, this, &frmLocate::showMeasures);
    connect(cmdEdit, &TarskButton::clicked, this, &frmLocate::editChosen);
    connect(graRecommendation, &TarskButton::clicked, this, &frmLocate::showBadgeMessage);
    // Row 0 is the header; a press there puts the fields away instead of choosing a record.
    connect(mshProducts, &ui::Widget::clicked, this,
            [this] { mshProducts->mouseRow() < 1 ? hideFields() : productionPressed(); });
    connect(mshTimeUsages, &ui::Widget::clicked, this, [this] {
        if (mshTimeUsages->mouseRow() > 0)
            statePressed();
    });
    // Choosing by keys runs the same steps as a click, so both ways have to be kept alike.
    modGUI_Uti::chooseByKeys(mshProducts, [this](int) { productionPressed(); });
    modGUI_Uti::chooseByKeys(mshTimeUsages, [this](int) { statePressed(); });
    for (ui::FlexGrid *records : {mshProducts, mshTimeUsages}) {
        connect(records, &ui::Widget::doubleClicked, this, [this, records] {
            if (records->mouseRow() > 0)
                edit(records);
        });
    }
}

void frmLocate::connectEntries() {
    connect(cmbMachine, &ui::Widget::clicked, this, &frmLocate::machineChanged);
    connect(cmbGrdType, &ui::ComboBox::changed, this, &frmLocate::viewChanged);
    for (ui::TextBox *date : {txtStart, txtEnd}) {
        connect(date, &ui::TextBox::changed, this,
                [date] { FieldFormat::OnChange(*date, VarnekUtiCommon::DateValue); });
        connect(date, &ui::Widget::mouseReleased, this, [date] { modGUI_Uti::PickDateForControl(date); });
    }
    // The handler keeps only the pointer to the name, so name has to be a literal or live as long
    // as the form. It is translated on each press and so follows a change of language.
    const auto offerKeypad = [this](ui::TextBox *box, int type, const char *name) {
        connect(box, &ui::Widget::mouseReleased, this, [=] {
            modGUI_Uti::ShowInputKeyboard(
                box, {.type = type, .fieldName = VarnekLan::TranslateText(QString::fromLatin1(name))});
        });
    };
    offerKeypad(txtStartTime, VarnekUtiCommon::TimeValue, "FromHour");
    offerKeypad(txtEndTime, VarnekUtiCommon::TimeValue, "ToHour");
    offerKeypad(txtPN, VarnekUtiCommon::TextValue, "ProductionOrder");
    for (ui::TextBox *time : {txtStartTime, txtEndTime})
        connect(time, &ui::TextBox::changed, this,
                [time] { FieldFormat::OnChange(*time, VarnekUtiCommon::TimeValue); });
    // With everything selected, the next typed character replaces the old value.
    for (ui::TextBox *box : {txtStart, txtStartTime, txtEnd, txtEndTime, txtPN})
        connect(box, &ui::Widget::gotFocus, this, [box] { VarnekUti::SelectAllText(box); });

    setKeyPreview(true);
    connect(this, &ui::Widget::keyPressed, this, [this](int &code) {
        // Comes first because it gets the code by reference; the tests below see what it has left
        // of the key.
        FieldFormat::OnKeyDown(activeControl(), code);
        if (code == ui::KeyEscape)
            closeBoxPressed();
        else if (code == ui::KeyEnter && !dynamic_cast<TarskButton *>(activeControl()))
            search();
    });
}

// --- Opening and leaving

void frmLocate::ShowIt(const ShowRequest &request, const QString &order) {
    const ui::WaitCursor wait(this);
    setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(u"cmdLocate"_s)));
    m_fields.BindFieldsPanel();
    m_hasEdited = false; // in what was found before

    const QStringList machines = request.machine.split(u',', Qt::SkipEmptyParts);
    m_machineList.clear();
    // A single machine goes to m_machine as it was given. Several go to m_machineList, each cut
    // before its first hyphen, so "12 - Saw,14 - Press" gives "12" and "14", and m_machine stays
    // empty.
    m_machine = machines.size() == 1 ? machines.first() : QString();
    if (machines.size() > 1) {
        for (const QString &machine : machines)
            m_machineList << machine.section(u'-', 0, 0).trimmed();
    }
    showPeriod(request.from, request.to);
    txtPN->setText(order);
    // Comes before the view is set, because viewChanged() prepares fields and consumption types
    // for m_machine.
    fillMachines();
    fillViews();
    const bool searches = request.refresh || !order.isEmpty();
    // Needs fillViews() before it, since first() requires a filled list. A view's place in m_views
    // is also its row in cmbGrdType. A request that searches opens with the results, others with
    // the first view.
    cmbGrdType->setListIndex(int(m_views.indexOf(searches ? Results : m_views.first())));
    openFrom(request.returnTo, request.ignoreHistory);
    if (searches)
        search();
}

void frmLocate::closeBoxPressed() {
    mshProducts->clear();
    mshTimeUsages->clear();
    graRecommendation->hide();
    // What this search has loaded goes before goBack() hands over to the screen before it.
    modFields::ClearFieldSetStack();
    m_path.Reset();
    goBack();
}

// An empty stamp empties both boxes of that end; fillFromShift() completes them when a search
// starts.
void frmLocate::showPeriod(const QString &from, const QString &to) {
    const auto show = [](const QString &stamp, ui::TextBox *date, ui::TextBox *time) {
        const QDateTime moment = VarnekUtiCommon::StampToDate(stamp);
        date->setText(stamp.isEmpty() ? QString() : localform::shortDate(moment));
        time->setText(stamp.isEmpty() ? QString() : localform::shortTime(moment));
    };
    show(from, txtStart, txtStartTime);
    show(to, txtEnd, txtEndTime);
}

// --- Machine and view

void frmLocate::fillMachines() {
    const QStringList rows = Mach::LoadIdDesc(true);
    m_machineIds.clear();
    // The ID is the part before the first tab. These IDs run parallel to the list, but one row
    // behind it, because "All" takes row 0.
    for (const QString &row : rows)
        m_machineIds << row.section(u'\t', 0, 0);
    // Keeps machineChanged() from running while the list is rebuilt; it would overwrite the
    // m_machine that ShowIt() has just set. followMachine() is therefore called directly at the
    // end.
    const QSignalBlocker quiet(cmbMachine);
    cmbMachine->clear();
    cmbMachine->addItem(VarnekLan::TranslateText(u"All"_s));
    VarnekUti::FillListFromRows(rows, cmbMachine);
    // One that the person has no list entry for is searched all the same.
    const auto place = int(m_machineIds.indexOf(m_machine));
    // With the IDs "A" and "B", machine "B" is at place 1 and gets row 2. No machine gives row 0,
    // and an unknown one gives -1, so no row is chosen while m_machine keeps its value.
    cmbMachine->setListIndex(m_machine.isEmpty() ? 0 : place < 0 ? -1 : place + 1);
    followMachine();
}

void frmLocate::machineChanged() {
    // Row 0, "All", asks for index -1, for which value() returns an empty string.
    m_machine = m_machineIds.value(cmbMachine->listIndex() - 1);
    // Choosing one machine replaces the several that ShowIt() was given; with "All" they remain.
    if (!m_machine.isEmpty())
        m_machineList.clear();
    followMachine();
}

void frmLocate::followMachine() {
    prepareFields();
    fillConsumptionTypes();
    // The chart was drawn for the former machine.
    m_path.Reset();
    picPath->clear();
}

void frmLocate::fillConsumptionTypes() {
    // Other views skip this because their combo is hidden. viewChanged() calls it again, so the
    // types are there once a consumption view appears.
    if (view() == Consumption || view() == ConsumptionCost)
        modGUI_Uti::FillConsumptionTypesCombo(false, cmbConsType, m_machine);
}

void frmLocate::fillViews() {
    // This order is the order on screen, and its first view is the one that opens when nothing is
    // searched.
    static const QList<std::pair<View, const char *>> all{
        {ProductionPath, "Grd_Type_Path"}, {Speed, "Grd_Type_Speed"},
        {Consumption, "Consumption"},      {ConsumptionCost, "Grd_Type_ValueLane_Consumption"},
        {Data, "Grd_Type_Data"},           {InOut, "cmdInOut"},
        {Results, "Grd_Type_Results"},     {States, "Grd_Type_Statuses"}};
    // With the same language the list is left alone, and with it the chosen row.
    if (m_language == program().language.CurrentLanguage)
        return;
    m_language = program().language.CurrentLanguage; // the next person may read another one
    m_views.clear();
    cmbGrdType->clear();
    for (const auto &[view, name] : all) {
        // Filled in the same loop as the combo, so that both keep the same order.
        m_views << view;
        cmbGrdType->addItem(VarnekLan::TranslateText(QString::fromLatin1(name)));
    }
}

void frmLocate::viewChanged() {
    const ui::WaitCursor wait(this);
    const bool hasProduction = view() == Data || view() == Results;
    const bool hasConsumption = view() == Consumption || view() == ConsumptionCost;
    lblStatus->setCaption({});
    graRecommendation->hide();
    txtPN->setVisible(hasProduction);
    lblOrder->setVisible(hasProduction);
    lblCons->setVisible(hasConsumption);
    cmbConsType->setVisible(hasConsumption);
    chkOpened->setVisible(view() == Data || view() == States);
    // A chart has no row that could be edited.
    cmdEdit->setVisible(!isChart());
    // Both grids serve all the list views. For InOut the upper one holds teams and the lower one
    // persons, otherwise productions and states.
    if (view() == InOut) {
        setHeader(mshProducts, teamColumns, "grtInOutTeam");
        setHeader(mshTimeUsages, personColumns, "grtInOut");
    } else {
        setHeader(mshProducts, productionColumns, "grtProducts4");
        setHeader(mshTimeUsages, stateColumns, "grtTimeUsages4");
    }
    // Comes after the headers, so that the grids already have their new columns when they are
    // shown.
    placeResults();
    prepareFields();
    fillConsumptionTypes();
}

// A list that is alone takes the whole place.
void frmLocate::placeResults() {
    using namespace layout;
    const auto whole = [](ui::Widget *grid) { return placed(grid).height(stretch); };
    m_path.Reset();
    picPath->clear();
    picPath->setVisible(isChart());
    // Data and InOut show both grids, Results only the upper one and States only the lower one.
    mshProducts->setVisible(!isChart() && view() != States);
    mshTimeUsages->setVisible(!isChart() && view() != Results);
    // For a chart nothing is arranged, as both grids are hidden then.
    if (view() == States)
        arrange(resultPlace(whole(mshTimeUsages)));
    else if (view() == Results)
        arrange(resultPlace(whole(mshProducts)));
    else if (!isChart())
        arrange(resultPlace(column({whole(mshProducts), whole(mshTimeUsages)})));
}

// Values that are typed there narrow the search down.
void frmLocate::prepareFields() {
    // Field values need one definite machine, so "All" and a list of several hide them, as do
    // views without productions.
    if (m_machine.isEmpty() || (view() != Data && view() != Results))
        return hideFields();
    m_fields.ResetFieldSet();
    // The definitions must be loaded before empty values can be prepared for them.
    modFields::LoadAllFieldDefs(u"ProF"_s, modFields::OrderFields, false);
    m_fields.SetFieldsPanelEnabled(true, true);
    m_fields.PrepareEmptyFieldValues(m_machine);
}

void frmLocate::hideFields() {
    m_fields.ClearFieldsPanel();
    m_fields.SetFieldsPanelEnabled(false, false);
    m_fields.ShowFieldsPanel(false);
}

// --- Are the entries right?

bool frmLocate::mayStandIn(ui::TextBox *box, int type) {
    // An empty box passes, because the period is completed later. Otherwise the first wrong box
    // gets the focus.
    if (box->text().isEmpty() || VarnekUtiCommon::IsValidValue(box->text(), type))
        return true;
    box->setFocus();
    modMain::GetValueTypeText(type);
    return false;
}

void frmLocate::fillFromShift() {
    const Shif::Period present = Shif::PresentPeriod(m_machine);
    const auto fill = [](ui::TextBox *date, ui::TextBox *time, const QDateTime &moment) {
        // A date that was typed leaves its time alone, even an empty one. Without a date, a typed
        // "06:00" stays and only the date comes from the shift. Each end is treated by itself, so
        // a typed start can go with the end of the present shift.
        if (!date->text().isEmpty())
            return;
        date->setText(localform::shortDate(moment));
        if (time->text().isEmpty())
            time->setText(localform::shortTime(moment));
    };
    fill(txtStart, txtStartTime, present.start);
    fill(txtEnd, txtEndTime, present.end);
}

bool frmLocate::maySearch() {
    // The tests stop at the first wrong box, so only one of them reports and takes the focus.
    if (!mayStandIn(txtStart, VarnekUtiCommon::DateValue) ||
        !mayStandIn(txtEnd, VarnekUtiCommon::DateValue) ||
        !mayStandIn(txtStartTime, VarnekUtiCommon::TimeValue) ||
        !mayStandIn(txtEndTime, VarnekUtiCommon::TimeValue))
        return false;
    // Has to stand between the two checks: the texts must be valid before it, and period() below
    // needs both ends.
    fillFromShift();
    const auto refuse = [](ui::Widget *entry, const QString &message) {
        entry->setFocus();
        VarnekLan::ShowMessage(message);
        return false;
    };
    // Equal ends are accepted; only an end before the start is refused.
    if (const Period asked = period(); asked.to < asked.from)
        return refuse(txtStart, u"DatesGreater"_s);
    // Charts and InOut work on a single machine. Several machines from ShowIt() are refused as
    // well, since m_machine is empty then.
    if ((isChart() || view() == InOut) && m_machine.isEmpty())
        return refuse(cmbMachine, u"SubsSelectProcessError"_s);
    return true;
}

frmLocate::Period frmLocate::period() const {
    Period asked;
    // The boxes go in as both dates and then both times, not as pairs of date and time. The call
    // writes its result into asked.from and asked.to.
    modMain::SetPeriodDayBounds(false, {txtStart, txtEnd, txtStartTime, txtEndTime}, asked.from, asked.to);
    return asked;
}
