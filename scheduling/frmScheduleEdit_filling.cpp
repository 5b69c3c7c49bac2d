// Fills the order dialog: its choices, and the values of an order or those of a new one.
#include "app/choices.h"
#include "app/productEntries.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/OptionState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/colors.h"
#include "core/ui/lists.h"
#include "data/area/LiMa.h"
#include "data/machine/Mach.h"
#include "data/machine/Tius.h"
#include "data/order/Scst.h"
#include "data/order/rout.h"
#include "data/people/Pers.h"
#include "data/people/rights.h"
#include "platform/regional.h"
#include "scheduling/frmScheduleEdit.h"

using namespace Qt::StringLiterals;
using VarnekLan::TranslateText;

namespace {

const QStringList unitNames{u"s."_s, u"min."_s, u"h."_s, u"d."_s};
enum RouteChoice { AnyRoute, CustomRoute, FirstRoute };

QStringList textsFrom(const QString &key, int count) {
    QStringList texts;
    for (int i = 0; i < count; ++i)
        texts << TranslateText(key + QString::number(i));
    return texts;
}

// Selects an id; one that the person does not see otherwise is added, or accepting would lose it.
void select(ui::ComboBox *combo, QStringList &ids, const QString &id, const QString &table) {
    qsizetype place = ids.indexOf(id);
    if (place < 0) {
        place = ids.size();
        ids << id;
        combo->addItem(id + u'-' + VarnecPDB::LookupFieldValue(table, u"Id="_s + id, u"Desc"_s));
    }
    combo->setListIndex(int(place));
}

QString usageOf(const sche &order) {
    return order.Id_TU == u"0" ? QString() : order.Id_TU;
}

void showStamp(const QString &stamp, ui::TextBox *date, ui::TextBox *time) {
    const QDateTime moment = VarnekUtiCommon::StampToDate(stamp);
    date->setText(stamp.isEmpty() ? QString() : localform::shortDate(moment));
    time->setText(stamp.isEmpty() ? QString() : localform::longTime(moment));
}

} // namespace

// --- Choices

void frmScheduleEdit::fillChoices(const Opening &opening) {
    m_line.clear();
    m_machine.clear();
    m_lastMachine.clear();
    m_machineInLine.clear();
    m_lines = modGUI_Uti::FillLinesCombo(cmbLine, false, false);

    m_timeUsages = {QString(), u"-"_s};
    cmbTimeUsage->clear();
    cmbTimeUsage->addItems({QString(), TranslateText(u"Request"_s)});
    for (const Tius &usage : Tius::Load(true)) {
        m_timeUsages << usage.Id;
        cmbTimeUsage->addItem(usage.Id + u'-' + usage.DescByLang(program().person.Lang));
    }

    cmbTimeUnit->clear();
    cmbTimeUnit->addItems(textsFrom(u"Time_Unit_"_s, int(unitNames.size())));
    const int unit = VarnecPDB::PdbGetValue(u"Opti"_s, u"SchedullingTimeUnit"_s, u"2"_s).toInt();
    cmbTimeUnit->setListIndex(std::clamp(unit, 0, int(unitNames.size()) - 1));
    m_unit = cmbTimeUnit->listIndex();
    for (ui::Label *label : lblSecs)
        label->setCaption(unitNames[m_unit]);
    cmbEstiMethod->clear();
    cmbEstiMethod->addItems(textsFrom(u"Esti_Method_"_s, 2));
    cmbEstiMethod->setListIndex(std::clamp(program().options->SchedulingEstimationMethod, 0, 1));
    cmbPlanning->clear();
    cmbPlanning->addItems(textsFrom(u"Planning_Type_"_s, 2));

    const QString machine = m_mode == New ? opening.machine : m_order.Id_Mach();
    QString line = opening.line.isEmpty() ? m_order.Id_Line : opening.line;
    if (line.isEmpty() || m_mode == New) // the machine was chosen in a hall, or among all of the plant
        line = LiMa::AreaOfOrders(machine, line);
    if (!line.isEmpty())
        select(cmbLine, m_lines, line, u"Line"_s);
    chooseLine();
    if (!machine.isEmpty())
        selectMachine(machine);
    FillStatusCombo();
}

void frmScheduleEdit::connectChoices() {
    const auto chosen = [this](ui::ComboBox *combo, const std::function<void()> &action) {
        connect(combo, &ui::Widget::clicked, this, [this, action] {
            action();
            markChanged();
        });
    };
    chosen(cmbLine, [this] { chooseLine(); });
    chosen(cmbMachine, [this] { chooseMachine(); });
    chosen(cmbTimeUsage, [this] { timeUsageChosen(); });
    chosen(cmbPlanning, [] {});
    chosen(cmbEstiMethod, [this] { estimateAgain(true); });
    chosen(cmbStatus, [this] {
        cmbStatus->setBackColor(
            modCommon::PresentColor(modCommon::ScheduleStateColorRole(cmbStatus->listIndex(), false)));
        modGUI_Uti::SetContrastForeColor(cmbStatus);
    });
    chosen(cmbRoute, [this] {
        const int route = cmbRoute->listIndex() - FirstRoute;
        m_hasOtherRoute |= !m_isLoading;
        if (!m_isLoading && route >= 0 && Rous::LoadRouteSteps(m_routes.value(route)).isEmpty())
            VarnekLan::ShowMessage(u"RoutWithNoSteps"_s);
    });
    connect(cmbTimeUnit, &ui::Widget::clicked, this, &frmScheduleEdit::chooseUnit);

    connect(chkDisableNotif, &ui::Widget::clicked, this, &frmScheduleEdit::markChanged);
    connect(chkUpdQT, &ui::Widget::clicked, this, [this] {
        if (chkUpdQT->isTicked() && !m_isLoading)
            VarnekLan::ShowMessage(u"ScheUpdQtAutoWarn"_s);
        txtQT->setEnabled(chkUpdQT->isTicked());
        markChanged();
    });
    // A recurring order always has a calculated due date.
    connect(chkRecurring, &ui::Widget::clicked, this, [this] {
        if (chkRecurring->isTicked())
            chkDueDateCalc->setValue(ui::CheckTicked);
        markChanged();
    });
    connect(chkDueDateCalc, &ui::Widget::clicked, this, [this] {
        if (chkRecurring->isTicked() && !chkDueDateCalc->isTicked())
            chkDueDateCalc->setValue(ui::CheckTicked);
        const bool isCalculated = chkDueDateCalc->isTicked();
        if (isCalculated && !m_isLoading)
            CalcDueDate(true);
        txtDueDateDate->setEnabled(!isCalculated);
        txtDueDateTime->setEnabled(!isCalculated);
        markChanged();
    });
    connect(chkDuration, &ui::Widget::clicked, this, &frmScheduleEdit::enableTimes);
}

// Either the duration is typed, or what it follows from.
void frmScheduleEdit::enableTimes() {
    const bool isTyped = chkDuration->isTicked();
    txtDuration->setEnabled(isTyped);
    lblSecs(3)->setEnabled(isTyped);
    for (ui::Widget *control : std::initializer_list<ui::Widget *>{
             lblSetupTime, txtSetupTime, lblSecs(0), lblCycleT, txtCycleT, lblTeardownTime, txtTeardownTime,
             lblSecs(1), lblCycleQ, txtCycleQ, lblSecs(2), lblCycleQUnit})
        control->setEnabled(!isTyped);
}

void frmScheduleEdit::chooseLine() {
    const QString line = m_lines.value(cmbLine->listIndex());
    if (line == m_line && !m_machines.isEmpty() && !m_isLoading)
        return;
    m_machineInLine[m_line] = m_machine;
    m_line = line;
    m_maySetStatus = modMain::UserHasLineRole(Pers::SchedulesAreas, m_line);
    fillMachines();
    if (!m_isLoading)
        FillStatusCombo();
}

void frmScheduleEdit::fillMachines() {
    m_machines = QStringList{QString()} + Mach::LoadFiltered(m_line, {.inDepth = true});
    cmbMachine->clear();
    cmbMachine->addItem({});
    cmbMachine->addItems(Mach::LoadFiltered(m_line, {.addDescription = true, .inDepth = true}));
    if (!m_machine.isEmpty())
        m_lastMachine = m_machine;
    const bool isThere = m_machines.contains(m_lastMachine);
    m_machine = isThere ? m_lastMachine : QString();
    cmbMachine->setListIndex(int(m_machines.indexOf(isThere ? m_machine : m_machineInLine.value(m_line))));
}

void frmScheduleEdit::chooseMachine() {
    const QString machine = m_machines.value(cmbMachine->listIndex());
    if (machine == m_machine)
        return;
    if (machine.isEmpty()) {
        m_machine.clear();
        m_lastMachine.clear();
        return;
    }
    if (!Mach().GetRecord(machine)) {
        cmbMachine->setListIndex(int(m_machines.indexOf(m_machine)));
        return;
    }
    m_machine = machine;
    showUnit();
    if (m_isLoading)
        return;
    select(cmbLine, m_lines, LiMa::AreaOfOrders(m_machine, m_line), u"Line"_s);
    showTimesOfChoice();
    const Pers &person = CurrentPerson();
    if (m_machine == m_order.Id_Mach())
        selectTimeUsage(usageOf(m_order));
    else if (const QString usage = person.Id_TU_Default_Based_On_Pers_Id_Proc(m_machine, person.Id_Proc);
             !usage.isEmpty())
        selectTimeUsage(usage);
    estimateAgain(true);
}

void frmScheduleEdit::selectMachine(const QString &machine) {
    select(cmbMachine, m_machines, machine, u"Mach"_s);
    if (m_machine != machine) { // the person does not see it, but it stays
        m_machine = machine;
        cmbMachine->setListIndex(int(m_machines.indexOf(machine)));
    }
}

void frmScheduleEdit::selectTimeUsage(const QString &timeUsage) {
    cmbTimeUsage->setListIndex(int(m_timeUsages.indexOf(timeUsage)));
}

void frmScheduleEdit::chooseUnit() {
    const int unit = cmbTimeUnit->listIndex();
    if (m_isLoading || unit == m_unit)
        return;
    const ScopedValue loading(m_isLoading, true);
    const double former = unitSeconds();
    m_unit = unit;
    for (Measure *time : {&m_cycleTime, &m_setupTime, &m_teardownTime})
        time->show(time->in(former), unitSeconds(), Three);
    RecalcDuration();
    for (ui::Label *label : lblSecs)
        label->setCaption(unitNames[unit]);
    VarnecPDB::PdbSetValue(u"Opti"_s, u"SchedullingTimeUnit"_s, QString::number(unit));
}

bool frmScheduleEdit::mayChangeStatus() const {
    const bool isRunning = m_mode == Change && m_order.Status == Scst::Working;
    return m_maySetStatus ? !isRunning : isNewOrder();
}

// Who may not set the status sees the one that the order has, and gives new ones none.
void frmScheduleEdit::FillStatusCombo() {
    constexpr int statuses = 8;
    const bool isStored = m_mode == Change || m_mode == View;
    const int former = mayChangeStatus() ? cmbStatus->listIndex() : m_order.Status;
    cmbStatus->clear();
    for (int status = 0; status < statuses; ++status) {
        const QString text = Scst::StatusText(status);
        if (text.isEmpty() || (status > 0 && !m_maySetStatus && !isStored))
            break;
        cmbStatus->addItem(text);
    }
    cmbStatus->setListIndex(former >= 0 && former < cmbStatus->listCount() ? former : 0);
    if (!m_isLoading)
        cmbStatus->setEnabled(mayChangeStatus());
}

void frmScheduleEdit::FillRouteCombo() {
    m_routes.clear();
    cmbRoute->clear();
    cmbRoute->addItems({TranslateText(u"Any"_s), TranslateText(u"Custom"_s)});
    const QString product = txtProduct->text();
    for (const rout &route : rout::LoadRoutes()) {
        if (!product.isEmpty() && !route.Id_Prod.isEmpty() && route.Id_Prod != product)
            continue;
        m_routes << route.Id;
        cmbRoute->addItem(route.Desc);
    }
    cmbRoute->setListIndex(AnyRoute);
}

// The first route whose steps are those of the order.
void frmScheduleEdit::selectRoute() {
    const auto textsOf = [](const auto &steps) {
        QStringList texts;
        for (const auto &step : steps)
            texts << step.checkText();
        return texts;
    };
    const QStringList own = textsOf(Rost::LoadRouteSteps(m_route));
    if (own.isEmpty())
        return;
    QHash<QString, QList<Rous>> routes;
    for (const Rous &step :
         record::load<Rous>({.table = u"Rous"_s, .where = u"Id2 IN ("_s + sqlTextList(m_routes) + u')'}))
        routes[step.Id2] << step;
    for (qsizetype i = 0; i < m_routes.size(); ++i) {
        QList<Rous> &steps = routes[m_routes[i]];
        std::stable_sort(steps.begin(), steps.end(),
                         [](const Rous &a, const Rous &b) { return a.Step < b.Step; });
        if (textsOf(steps) == own) {
            cmbRoute->setListIndex(int(i) + FirstRoute);
            return;
        }
    }
    cmbRoute->setListIndex(CustomRoute);
}

// --- Values

void frmScheduleEdit::ClearForNew() {
    for (ui::TextBox *box :
         {txtDueDateDate, txtDueDateTime, txtStartedDate, txtStartedTime, txtEndedDate, txtEndedTime,
          txtProduct, txtOrderId, txtOperation, txtComment, txtRef, txtURL, txtWBS})
        box->setText({});
    m_shownComment.clear();
    m_product.clear();
    m_isProductKnown = false;
    modMain::SetSelectPrompt({txtProduct, lblProduct});
    for (ui::CheckBox *box : {chkUpdQT, chkDisableNotif, chkDueDateCalc, chkRecurring})
        box->setValue(ui::CheckClear);
    chkDueDateCalc->setValue(ui::CheckClear); // the recurring order had held it
    m_quantity.show(0, 1, AllDecimals);
    m_target.show(1, 1, AllDecimals);
    m_cycleQuantity.show(1, 1, Three);
    showStamp(VarnekUtiCommon::GetNowStamp(), txtDate, txtTime);
    ShowTimes(unitSeconds(), 0, 0, true);
    cmbStatus->setListIndex(0);
    cmbPlanning->setListIndex(0);
    m_fields.ShowFieldsPanel(false);
    const Pers &person = CurrentPerson();
    selectTimeUsage(m_machine.isEmpty()
                        ? QString()
                        : person.Id_TU_Default_Based_On_Pers_Id_Proc(m_machine, person.Id_Proc));
    timeUsageChosen();
    FillRouteCombo();
    showUnit();
    chkDuration->setValue(ui::CheckTicked);
}

void frmScheduleEdit::fillFrom(const sche &order) {
    txtProduct->setText(order.Id_Prod);
    lookUpProduct();
    FillRouteCombo();
    chkRecurring->setValue(ui::CheckClear);
    chkDueDateCalc->setValue(order.DueDateCalc != 0 ? ui::CheckTicked : ui::CheckClear);
    chkRecurring->setValue(order.Recurring != 0 ? ui::CheckTicked : ui::CheckClear);
    m_quantity.show(order.Qt, share(), AllDecimals);
    m_target.show(order.Target, share(), AllDecimals);
    showTimesOf(order);
    showStamp(order.PlannedDate(), txtDate, txtTime);
    showStamp(order.DueDate, txtDueDateDate, txtDueDateTime);
    showStamp(order.Started, txtStartedDate, txtStartedTime);
    showStamp(order.Ended, txtEndedDate, txtEndedTime);
    txtOrderId->setText(m_number = order.Order());
    txtOperation->setText(order.Operation());
    txtComment->setText(order.Comment);
    m_shownComment = txtComment->text();
    txtRef->setText(order.Ref);
    cmbStatus->setListIndex(std::min<int>(order.Status, cmbStatus->listCount() - 1));
    txtURL->setText(order.Url);
    chkUpdQT->setValue(ui::CheckClear); // whoever corrects the quantity says so each time
    chkDisableNotif->setValue(order.DisableNotif != 0 ? ui::CheckTicked : ui::CheckClear);
    selectTimeUsage(usageOf(order));
    timeUsageChosen();
    txtWBS->setText(order.WBS);
    cmbPlanning->setListIndex(std::min<int>(order.Planning, 1));
    cmbEstiMethod->setListIndex(std::min<int>(order.EstiMethod, 1));
    selectRoute();
    showUnit();
    chkDuration->setValue(ui::CheckClear);
}
