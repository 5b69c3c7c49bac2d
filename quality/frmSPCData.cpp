#include "quality/frmSPCData.h"
#include "app/choices.h"
#include "app/frmCalendar.h"
#include "app/linkMenus.h"
#include "app/recordLinks.h"
#include "app/screens.h"
#include "controls/button/Balloon.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/FieldFormat.h"
#include "core/ui/Visited.h"
#include "core/ui/formSize.h"
#include "core/ui/modTooltips.h"
#include "core/ui/typedValues.h"
#include "data/people/Pers.h"
#include "data/record/activeProduction.h"

#include <QApplication>

using namespace Qt::StringLiterals;

frmSPCData::frmSPCData() : Window(u"frmSPCData"_s) {
    describe();
    connectControls();
    connectEntries();
}

void frmSPCData::plugIn() {
    screens().showMeasures = [](const ShowRequest &request) {
        return the<frmSPCData>().ShowIt(
            {.machine = request.machine, .since = request.from, .returnTo = request.returnTo});
    };
    screens().showAlert = [](const QString &alert, const QString &text) {
        ui::Form *main = ui::findForm(u"frmMain"_s);
        ui::Form *present = activeScreen();
        the<frmSPCData>().ShowIt({.alerts = alert, .text = text, .returnTo = present ? present : main});
    };
    // A sample is named as in an alert, which has its own id in front.
    screens().justifyMeasure = [](const ShowRequest &request, const QString &sample,
                                  const QString &subGroup) {
        the<frmSPCData>().ShowIt({.since = request.from,
                                  .alerts = u'-' + sample,
                                  .sample = subGroup,
                                  .returnTo = request.returnTo});
    };
}

void frmSPCData::describe() {
    using namespace layout;
    const auto beside = [](Item item) { return column({space(), std::move(item)}); };
    const auto tall = [](Item button) { return button.height(stretch); };

    // What is measured: known from the machine, and locked with the first value.
    const Item product =
        row({text(txtProduct, "txtProduct", 112), label(lblProduct, "lblProduct").height(44)});
    const Item what = row({
        field(label(lblMach, "lblMach"), combo(cmbMachine, "cmbMachine")).width(288),
        field(label(lblProd, "lblProd"), product),
        beside(headerIcons(u"qualitywin.html"_s)).width(252),
    });
    const Item when = row({
        field(label(lblProgram, "lblProgram").key(u"Program"_s), combo(cmbProgram, "cmbProgram")),
        field(label(lblMeasure, "lblMeasure"), combo(cmbMeasure, "cmbMeasure")),
        field(label(lblFieldVar, "lblFieldVar").key({}), combo(cmbFieldValues, "cmbFieldValues")).width(176),
        field(label(lblPN, "lblPN"), text(txtPN, "txtPN")).width(112),
        field(label(lblDate, "lblDate").key(u"Date"_s), text(txtDate, "txtDate")).width(112),
        field(label(lblTime, "lblTime"), text(txtTime, "txtTime")).width(88),
    });

    const Item samples =
        row({label(lblNumMeasures, "lblNumMeasures", 112), text(txtNumMeasures, "txtNumMeasures", 56),
             label(lblAlerts, "lblAlerts").key({}).height(44)});
    const Item values =
        withBars(titledGrid(grtCaptureMeasure, "grtCaptureMeasure", grdCaptureMeasure, "grdCaptureMeasure"),
                 scrVert, scrHoriz);
    const Item tools = row({tall(button(cmdCancel, "cmdCancel", IC_Close, 96)), space(8),
                            tall(button(cmdLocate, "cmdLocate", IC_Search, 112)),
                            tall(button(cmdURL, "cmdURL", IC_Link, 112)), space()});
    const Item left = column({
        Item(samples).height(44),
        Item(values).height(stretch),
        field(label(lblComment, "lblComment"), text(txtLog, "txtLog")).height(68),
        Item(tools).height(68),
    });

    // The markers reach out to their labels: control limits to the left, tolerance limits to the right.
    constexpr double side = 76, reach = 8, inset = 16;
    const auto across = [](double left, Item item, double right) {
        return row({space(left), std::move(item), space(right)}).spacing(0);
    };
    const auto marker = [](ui::Shape *&made, const char *name) { return shape(made, name).height(4); };
    const auto limit = [](ui::Label *&made, const char *name) {
        return label(made, name).key({}).width(64).height(24).letters(12, QFont::DemiBold);
    };
    const Item gauge = column({
        limit(lblUAL, "lblUAL").width(usual),
        layers({across(side, shape(shaShowData, "shaShowData"), side),
                across(side + inset, shape(shaShowDataBlue, "shaShowDataBlue"), side + inset),
                across(side, marker(shaEspUp, "shaEspUp"), side - reach),
                across(side, marker(shaEspDown, "shaEspDown"), side - reach),
                across(side - reach, marker(shaControlUp, "shaControlUp"), side),
                across(side - reach, marker(shaControlDown, "shaControlDown"), side),
                row({space(), limit(lblValueUL, "lblValueUL")}),
                row({space(), limit(lblValueLL, "lblValueLL")}),
                row({limit(lblValueUCL, "lblValueUCL"), space()}),
                row({limit(lblValueLCL, "lblValueLCL"), space()})})
            .height(stretch),
        limit(lblLAL, "lblLAL").width(usual),
    });

    const Item typed = column({
        row({label(lblValue, "lblValue").key({}).height(20),
             label(lblUnitData, "lblUnitData", 120).key({}).height(24).letters(12, QFont::DemiBold)})
            .height(24),
        text(txtValue, "txtValue").height(72).letters(27, QFont::DemiBold),
        label(lblOutOfLimits, "lblOutOfLimits").height(20),
    });
    const Item issue = column({
        field(
            label(lblIssueLabel, "lblIssueLabel"),
            row({text(txtIssueId, "txtIssueId", 80), label(lblIssueDesc, "lblIssueDesc").key({}).height(44)}))
            .height(68),
        tall(button(cmdJustify, "cmdJustify", IC_Sche_Issues)),
    });
    // Insert stands where the keypad has its OK: the same spot takes the value over.
    const Item steps = column({
        tall(button(cmdAccept, "cmdAccept", IC_Accept)).height(92),
        tall(button(cmdInsert, "cmdInsert", IC_Insert)),
    });
    const Item entry =
        column({Item(typed).height(132), Item(issue).height(144), Item(steps).height(stretch)}).spacing(12);
    const Item right = column({
        label(lblDescMeas, "lblDescMeas").key({}).height(44).letters(13.5, QFont::DemiBold),
        row({Item(gauge).spacing(0).width(256), Item(entry).width(stretch)}).spacing(16).height(stretch),
    });

    build(column({
                     column({Item(what).height(68), Item(when).height(68)}),
                     row({Item(left).spacing(12).width(432), Item(right).spacing(12).width(stretch)})
                         .spacing(16)
                         .height(stretch),
                 })
              .spacing(12));
    ui::addBalloon(this);
    for (TarskButton *step : {cmdAccept, cmdInsert})
        step->setFontSize(15);
    txtValue->setAlignment(ui::TextCentre);
    for (ui::Label *end : {lblUAL, lblLAL})
        end->setAlignment(ui::TextCentre);
    for (ui::Label *atRight : {lblValueUCL, lblValueLCL, lblUnitData})
        atRight->setAlignment(ui::TextRight);
    lblAlerts->setFilled(true);
    constexpr int longestNumber = 12, longestComment = 1000;
    txtValue->setMaxLength(longestNumber);
    txtLog->setMaxLength(longestComment);
}

void frmSPCData::connectControls() {
    const auto command = [this](ui::Widget *control, const std::function<void()> &action) {
        connect(control, &ui::Widget::clicked, this, action);
    };
    command(cmdInsert, [this] { insertValue(); });
    command(cmdAccept, [this] { accept(); });
    command(cmdCancel, [this] { cancel(); });
    command(cmdJustify, [this] { offerIssues({}, 1); });
    command(lblIssueDesc, [this] { offerIssues({}, 1); });
    command(lblProduct, [this] { chooseProduct(); });
    command(cmdLocate, [this] {
        txtValue->setFocus(); // for whoever comes back
        screens().locateMeasures({.machine = machine(), .returnTo = this}, txtProduct->text(),
                                 chosenMeasure() ? programId() + u'-' + chosenMeasure()->Id_Meas()
                                                 : QString());
    });
    command(cmdURL, [this] {
        txtValue->setFocus();
        const QString program = txtProduct->text() + u'-' + programId();
        modMain::ShowRecordLinks(u"PrPg"_s, program, cmdURL, false, {program, machine(), txtProduct->text()});
    });
    command(grdCaptureMeasure, [this] {
        const SampleSheet::Place pressed{grdCaptureMeasure->mouseRow(), grdCaptureMeasure->mouseCol()};
        if (m_sheet.has(pressed))
            goTo(pressed);
    });
    connect(grdCaptureMeasure, &ui::DrawGrid::drawCell, this,
            [this](ui::Surface &surface, int row, int col) { paintCell(surface, row, col); });
    connect(this, &ui::Form::resized, this, [this] {
        fitColumns();
        showGauge();
    });
    connect(this, &ui::Form::activated, this, &frmSPCData::showTips);
    connect(&tmrMeasures, &ui::Timer::ticked, this, &frmSPCData::countMinutes);
    connect(&tmrFlash, &ui::Timer::ticked, this, [this] {
        m_isLit = !m_isLit;
        showCalls();
    });
    setKeyPreview(true);
    connect(this, &ui::Widget::keyPressed, this, [this](int &code) { keyDown(code); });
}

void frmSPCData::connectEntries() {
    const auto chosen = [this](ui::ComboBox *combo, const std::function<void()> &action) {
        connect(combo, &ui::Widget::clicked, this, [=, this] {
            if (m_isLoading)
                return;
            const ui::WaitCursor wait(this);
            if (!answersAlert())
                leaveAlert();
            action();
            if (txtValue->enabled())
                txtValue->setFocus();
        });
    };
    chosen(cmbMachine, [this] { machineChosen(); });
    chosen(cmbProgram, [this] { programChosen(); });
    chosen(cmbMeasure, [this] { measureChosen(); });
    chosen(cmbFieldValues, [this] { lotChosen(); });

    using modGUI_Uti::ConnectEntry;
    ConnectEntry(txtValue, u"Value"_s, {.type = VarnekUtiCommon::NumberValue});
    ConnectEntry(txtIssueId, u"lblIssue"_s, {.operation = SelectSPCIssue});
    connect(txtLog, &ui::Widget::clicked, this, [this] {
        modGUI_Uti::ShowInputKeyboard(
            txtLog,
            {.type = VarnekUtiCommon::FreeTextValue, .fieldName = VarnekLan::TranslateText(u"lblComment"_s)},
            true);
    });
    connect(txtLog, &ui::Widget::gotFocus, this, [this] { VarnekUti::SelectAllText(txtLog); });
    ConnectEntry(txtNumMeasures, u"lblNumMeasures"_s, {.type = VarnekUtiCommon::DigitsValue});
    ConnectEntry(txtPN, u"ProductionOrder"_s, {});
    ConnectEntry(txtProduct, u"Product"_s, {.operation = ProductOfSPC, .replaceERPChars = true});
    ConnectEntry(txtTime, u"lblTime"_s, {.type = VarnekUtiCommon::TimeWithSecondsValue});
    connect(txtDate, &ui::Widget::mouseReleased, this, [this] { modGUI_Uti::PickDateForControl(txtDate); });

    const auto formatted = [this](ui::TextBox *box, int type) {
        connect(box, &ui::TextBox::changed, this, [=, this] {
            FieldFormat::OnChange(*box, type);
            m_hasNewMoment |= !m_isLoading;
        });
        connect(box, &ui::Widget::lostFocus, this, &frmSPCData::momentChanged);
    };
    formatted(txtDate, VarnekUtiCommon::DateValue);
    formatted(txtTime, VarnekUtiCommon::TimeWithSecondsValue);
    connect(txtProduct, &ui::TextBox::changed, this, [this] { modMain::FilterTextChars(*txtProduct); });
    connect(txtProduct, &ui::Widget::lostFocus, this, [this] { keepFocus([this] { productEntered(); }); });
    connect(txtNumMeasures, &ui::Widget::lostFocus, this, &frmSPCData::samplesChanged);
    connect(txtIssueId, &ui::Widget::lostFocus, this, [this] {
        if (!m_isLoading && txtIssueId->visible())
            takeIssue(txtIssueId->text());
    });
    for (ui::TextBox *note : {txtIssueId, txtLog})
        connect(note, &ui::TextBox::changed, this, &frmSPCData::noteCell);
    connect(txtValue, &ui::TextBox::changed, this, [this] {
        if (!m_isLoading)
            showState();
    });
}

void frmSPCData::entryTaken(int operation, const QString &text) {
    if (operation == SelectSPCIssue)
        takeIssue(text);
    else if (operation == ProductOfSPC)
        productEntered();
}

void frmSPCData::showTips() {
    if (modTooltips::TooltipsOff())
        return;
    modTooltips::BindTooltipControls(this);
    for (const char *key : {"tINIcmbProgram", "tINItxtValue"})
        modTooltips::FindFormTooltip(this, QString::fromLatin1(key), u"qualitywin.html"_s);
    modTooltips::ResumeTooltips(this);
}

// --- Opening and leaving

bool frmSPCData::ShowIt(const Opening &opening) {
    if (!CurrentPerson().HasRole(Pers::SeesMeasures)) {
        VarnekLan::ShowMessage(u"NeedRole"_s);
        return false;
    }
    enum Part { AlertId, Machine, Product, Program, Measure, Moment, Parts };
    const QStringList alert = opening.alerts.section(u';', 0, 0).split(u'-');
    if (!opening.alerts.isEmpty() && alert.size() != Parts)
        return false;
    const bool isInUse = visible() || visited().leadsTo(this); // a message may have taken its place
    if (isInUse && !mayLeave())
        return false;
    const ui::WaitCursor wait(this);
    Spca served;
    if (!opening.alerts.isEmpty() && !alert[AlertId].isEmpty() && !record::loadById(alert[AlertId], served) &&
        !wasAnswered()) {
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return false;
    }
    prepare();
    const int use = ++m_use;
    m_since = opening.since;
    m_alerts = opening.alerts;
    m_sample = opening.sample;
    m_pending = {};
    m_lacksSamples = served.Type == Spca::SamplesMissing;
    m_lot = m_lacksSamples                     ? served.lotWithMissing()
            : served.Type == Spca::LotRejected ? served.Params
                                               : QString();
    Choice choice;
    QString machine = opening.machine;
    if (!m_alerts.isEmpty()) {
        machine = alert[Machine];
        choice = {alert[Product], alert[Program], alert[Measure]};
        showMoment(alert[Moment]); // what held then judges the sample
    }
    select(cmbMachine, std::max(0, int(m_machines.indexOf(machine))));
    if (m_alerts.isEmpty() && !machine.isEmpty()) {
        const QString product = modMain::GetMachineActiveProduction(machine, stamp()).Id_Prod;
        findPending(product);
        choice = {product, m_pending.Id_Prog, m_pending.Id_Meas};
    }
    openFrom(opening.returnTo);
    machineChosen(choice);
    if (use != m_use)
        return true;
    if (!opening.text.isEmpty())
        lblAlerts->setCaption(opening.text);
    showState();
    txtValue->setFocus();
    return true;
}

void frmSPCData::prepare() {
    const ScopedValue loading(m_isLoading, true);
    setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(u"CaptureMeasure"_s)));
    m_machines = modGUI_Uti::FillMachineSelector(cmbMachine);
    showMoment({});
    clearFrom(ProductLevel);
    m_isDirty = false;
    lblAlerts->setBackColor(modCommon::PresentColor(modCommon::YELLOW));
    lockChoices(false);
}

// The first measure of the product that is still to be taken.
void frmSPCData::findPending(const QString &product) {
    const bool mayWait = !CurrentPerson().HasRole(Pers::QualitySupervisor);
    m_pending = Spca::MeasuresNotDone(machine(), mayWait ? m_since : QString(), product).value(0);
    showMoment({});
}

bool frmSPCData::answersAlert() const {
    const Meas *measure = chosenMeasure();
    const QStringList chosen{machine(), txtProduct->text(), programId(),
                             measure ? measure->Id_Meas() : QString()};
    return m_alerts.section(u';', 0, 0).section(u'-', 1, 4) == chosen.join(u'-');
}

// Whoever chooses something else takes a sample of their own, now.
void frmSPCData::leaveAlert() {
    if (m_alerts.isEmpty())
        return;
    m_alerts.clear();
    m_lacksSamples = false;
    m_lot.clear();
    showMoment({});
}

bool frmSPCData::mayLeave() const {
    return !m_isDirty || VarnekLan::ShowMessage(u"6"_s) == VarnekLan::Yes;
}

void frmSPCData::cancel() {
    if (mayLeave())
        close();
    else
        expectValue();
}

void frmSPCData::close() {
    const ui::WaitCursor wait(this);
    ++m_use;
    clearSheet();
    m_alerts.clear();
    m_pending = {};
    modTooltips::HideTooltip();
    tmrFlash.setEnabled(false);
    goBack();
}

// A sample belongs to one moment: whoever has left it lying measures anew. What lies over the window leads
// back to it first.
void frmSPCData::countMinutes() {
    constexpr int longest = 5;
    const QWidget *active = QApplication::activeWindow();
    if (++m_minutes <= longest || !visible() || (active && active != this))
        return;
    tmrMeasures.setEnabled(false);
    VarnekLan::ShowMessage(u"MaxSPCTime"_s);
    close();
}

void frmSPCData::keyDown(int &code) {
    const int column = grdCaptureMeasure->leftCol();
    ui::Control *active = activeControl();
    switch (VarnekUti::KeyCodeToCommand(code)) {
    case VarnekUti::CommandLeft:
        grdCaptureMeasure->setLeftCol(std::max(0, column - 1));
        break;
    case VarnekUti::CommandRight:
        grdCaptureMeasure->setLeftCol(column + 1);
        break;
    case VarnekUti::CommandUp:
    case VarnekUti::CommandDown:
        if (!dynamic_cast<ui::ComboBox *>(active))
            moveRow(code == ui::KeyUp ? -1 : 1);
        break;
    case VarnekUti::CommandF1:
        modMain::ShowHelp(find<TarskButton>(u"graHelp"_s)->tag());
        break;
    case VarnekUti::CommandEnter:
        if (dynamic_cast<TarskButton *>(active) || dynamic_cast<ui::ComboBox *>(active))
            return;
        if (active == txtIssueId)
            takeIssue(txtIssueId->text());
        if (active == txtProduct)
            productEntered();
        else if (active == txtNumMeasures)
            txtValue->setFocus();
        else if (active == txtDate || active == txtTime) {
            if (momentChanged() && txtValue->enabled())
                txtValue->setFocus();
        } else if (cmdInsert->enabled())
            insertValue();
        else if (cmdAccept->enabled())
            accept();
        code = 0;
        break;
    default:
        break;
    }
    FieldFormat::OnKeyDown(active, code);
}
