// What people type into the order dialog, and the times that follow from it.
#include "app/frmCalendar.h"
#include "core/common/Regional.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/FieldFormat.h"
#include "core/ui/colors.h"
#include "core/ui/lists.h"
#include "core/ui/typedValues.h"
#include "data/machine/Mach.h"
#include "data/machine/Mtp2.h"
#include "data/machine/Tius.h"
#include "data/order/Scst.h"
#include "data/order/orderEstimates.h"
#include "platform/regional.h"
#include "scheduling/frmScheduleEdit.h"
#include "scheduling/scheduleFields.h"

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

// --- Numbers

void frmScheduleEdit::Measure::show(double newValue, double unit, int decimals) {
    value = newValue;
    shown = decimals == AllDecimals ? localform::numberText(value / unit)
                                    : localform::fixedText(value / unit, decimals);
    box->setText(shown);
}

double frmScheduleEdit::Measure::in(double unit) const {
    return box->text() == shown || !isNumber() ? value : Regional::CSafeDbl(box->text()) * unit;
}

bool frmScheduleEdit::Measure::isNumber() const {
    return IsValidValue(box->text(), NumberValue);
}

double frmScheduleEdit::unitSeconds() const {
    constexpr std::array seconds{1, 60, 3600, 86400};
    return seconds[size_t(m_unit)];
}

// --- Entries

void frmScheduleEdit::connectEntries() {
    // As much as is stored; order and operation share a column with the dash between them.
    const std::pair<ui::TextBox *, int> lengths[] = {{txtOrderId, 39}, {txtOperation, 10}, {txtComment, 2048},
                                                     {txtRef, 255},    {txtWBS, 255},      {txtURL, 1024}};
    for (const auto &[box, longest] : lengths)
        box->setMaxLength(longest);
    connectEntry(txtOrderId, u"lblCode"_s);
    connect(txtOrderId, &ui::Widget::lostFocus, this, &frmScheduleEdit::takeNumber);
    connectEntry(txtOperation, u"Operation"_s);
    connectEntry(txtComment, u"lblDescription"_s, FreeTextValue);
    connectEntry(txtRef, u"lblRef"_s);
    connectEntry(txtWBS, u"lblWBS"_s);
    connectEntry(txtProduct, u"Product"_s);
    connect(txtProduct, &ui::Widget::lostFocus, this, &frmScheduleEdit::txtProduct_LostFocus);
    connectEntry(txtQT, u"Qt"_s, NumberValue, OnEstimate | InPercent);
    connectEntry(txtTarget, u"Target"_s, NumberValue, OnEstimate | OnDuration | InPercent);
    connectEntry(txtCycleQ, u"lblCycleQ"_s, NumberValue, OnEstimate | OnDuration);
    connectEntry(txtCycleT, u"lblCycleT"_s, NumberValue, OnEstimate | OnDuration);
    connectEntry(txtSetupTime, u"lblSetupTime"_s, NumberValue, OnEstimate | OnDuration);
    connectEntry(txtTeardownTime, u"lblTeardownTime"_s, NumberValue, OnEstimate | OnDuration);
    connectEntry(txtURL, u"lblURL"_s, PairListValue);
    connect(txtURL, &ui::TextBox::changed, this,
            [this] { cmdURL->setEnabled(txtURL->text().contains(u'=')); });
    connectTimes();
    connect(txtDuration, &ui::Widget::gotFocus, this, [this] { VarnekUti::SelectAllText(txtDuration); });
    connect(txtDuration, &ui::Widget::lostFocus, this, &frmScheduleEdit::ApplyTypedDuration);
    setKeyPreview(true);
    connect(this, &ui::Form::keyPressed, this, &frmScheduleEdit::keyDown);
}

void frmScheduleEdit::keyDown(int &code) {
    const bool isFieldsKey = code == ui::KeyEnter && m_fields.leadsOn(activeControl());
    if (isFieldsKey || dynamic_cast<ui::ListBox *>(activeControl())) // they know these keys themselves
        return;
    if (code == ui::KeyEscape)
        cancel();
    else if (code == ui::KeyEnter && cmdAccept->enabled() && !dynamic_cast<TarskButton *>(activeControl()))
        accept();
    else
        return;
    code = 0;
}

void frmScheduleEdit::connectEntry(ui::TextBox *box, const QString &name, int type, int effects) {
    connect(box, &ui::Widget::gotFocus, this, [box] { VarnekUti::SelectAllText(box); });
    connect(box, &ui::TextBox::changed, this, [this] { markChanged(); });
    connect(box, &ui::Widget::lostFocus, this, [=, this] { entryLeft(effects); });
    connect(box, &ui::Widget::mouseReleased, this, [=, this](int button) {
        if (button != ui::LeftButton)
            return;
        const bool isPercent = m_inPercent && (effects & InPercent) != 0;
        modGUI_Uti::ShowInputKeyboard(
            box, {.operation = box == txtProduct ? ProductOfOrder : WriteValue,
                  .type = type,
                  .fieldName = VarnekLan::TranslateText(name) + (isPercent ? u" (%)"_s : QString()),
                  .maxNumber = isPercent ? 100.0 : 0});
    });
}

void frmScheduleEdit::connectTimes() {
    const std::pair<ui::TextBox *, ui::TextBox *> moments[] = {{txtDate, txtTime},
                                                               {txtDueDateDate, txtDueDateTime},
                                                               {txtStartedDate, txtStartedTime},
                                                               {txtEndedDate, txtEndedTime}};
    const std::array names{u"ScheFromHour"_s, u"DueDateTime"_s, u"FromHour"_s, u"ToHour"_s};
    for (size_t i = 0; i < names.size(); ++i) {
        const auto [date, time] = moments[i];
        for (ui::TextBox *box : {date, time}) {
            connect(box, &ui::Widget::gotFocus, this, [box] { VarnekUti::SelectAllText(box); });
            const int type = box == date ? int(DateValue) : int(TimeWithSecondsValue);
            connect(box, &ui::TextBox::changed, this, [=, this] {
                markChanged();
                if (!m_isLoading)
                    FieldFormat::OnChange(*box, type);
            });
            connect(box, &ui::Widget::keyPressed, this,
                    [box](int &code) { FieldFormat::OnKeyDown(box, code); });
        }
        connect(date, &ui::Widget::mouseReleased, this, [date = date](int button) {
            if (button == ui::LeftButton)
                modGUI_Uti::PickDateForControl(date);
        });
        connect(time, &ui::Widget::mouseReleased, this, [time = time, name = names[i]](int button) {
            if (button == ui::LeftButton)
                modGUI_Uti::ShowInputKeyboard(
                    time, {.type = TimeWithSecondsValue, .fieldName = VarnekLan::TranslateText(name)});
        });
    }
    connect(txtDate, &ui::TextBox::changed, this, [this] {
        if (!m_isLoading && IsValidValue(txtDate->text(), DateValue))
            estimateAgain(true);
    });
    connect(txtTime, &ui::Widget::lostFocus, this, [this] { entryLeft(OnEstimate); });
}

void frmScheduleEdit::entryLeft(int effects) {
    if (m_isLoading || m_mode == View)
        return;
    if (effects & OnEstimate)
        estimateAgain(true);
    if (effects & OnDuration)
        RecalcDuration();
}

// A number with more parts than the former one has its own operation.
void frmScheduleEdit::takeNumber() {
    const QString former = std::exchange(m_number, txtOrderId->text());
    if (m_number.count(u'-') > former.count(u'-') && txtOperation->text() == m_order.Operation())
        txtOperation->setText({});
}

// A key may accept the dialog while somebody still is in an entry.
void frmScheduleEdit::settleEntries() {
    txtProduct_LostFocus();
    takeNumber();
    for (Measure *quantity : {&m_target, &m_quantity})
        confirmThousands(*quantity);
    ApplyTypedDuration();
    entryLeft(OnEstimate | OnDuration);
}

// Whoever types 1.600 may mean pieces or kilograms.
void frmScheduleEdit::confirmThousands(Measure &quantity) const {
    const QString typed = quantity.box->text(), thousands = modMain::asThousands(typed);
    if (m_mode == View || m_inPercent || typed == quantity.shown || thousands.isEmpty())
        return;
    const bool isMeant = !localform::toNumber(typed) ||
                         VarnekLan::ShowMessage(u"ThousandsMeant"_s, typed, thousands) == VarnekLan::Yes;
    quantity.show(Regional::CSafeDbl(isMeant ? thousands : typed), 1, AllDecimals);
}

void frmScheduleEdit::entryTaken(int operation, const QString &) {
    if (operation == ProductOfOrder)
        txtProduct_LostFocus();
}

QString frmScheduleEdit::plannedStart() const {
    const auto moment = localform::toDate((txtDate->text() + u' ' + txtTime->text()).trimmed());
    return moment ? DateToStamp(*moment) : QString();
}

QStringList frmScheduleEdit::startAndEnd() const {
    return {txtStartedDate->text(), txtStartedTime->text(), txtEndedDate->text(), txtEndedTime->text()};
}

// --- Estimates

modGUI_Uti::ScheduleInputs frmScheduleEdit::typedInputs() const {
    return {.date = txtDate->text(),
            .time = txtTime->text(),
            .startedDate = txtStartedDate->text(),
            .startedTime = txtStartedTime->text(),
            .checksQuantity = chkUpdQT->isTicked(),
            .quantity = txtQT->text(),
            .target = txtTarget->text(),
            .setupTime = txtSetupTime->text(),
            .teardownTime = txtTeardownTime->text(),
            .cycleTime = txtCycleT->text(),
            .cycleQuantity = txtCycleQ->text()};
}

// Until a start is typed, it begins now.
std::optional<sche> frmScheduleEdit::orderToEstimate(bool check) const {
    modGUI_Uti::ScheduleInputs inputs = typedInputs();
    if (check && modGUI_Uti::ValidateScheduleInputs(inputs))
        return {};
    sche order = enteredOrder().order;
    if (plannedStart().isEmpty())
        order.MachDate = m_machine + VarnekUtiCommon::GetNowStamp();
    return order;
}

void frmScheduleEdit::showEstimate(const QString &end, int seconds) {
    m_plannedSeconds = seconds;
    m_estimatedEnd = end;
    const QDateTime moment = StampToDate(end);
    lblEstimatedFinishDate->setCaption(
        end.isEmpty() ? QString() : localform::shortDate(moment) + u' ' + localform::longTime(moment));
}

void frmScheduleEdit::RefreshEstimate(bool check) {
    const ui::WaitCursor wait(this);
    auto order = orderToEstimate(check);
    if (!order)
        return;
    modGUI_Uti::ComputeScheduleTimes(*order, m_isDurationTyped && chkDuration->isTicked());
    showEstimate(order->EstiDateTime, order->Esti);
}

void frmScheduleEdit::CalcDueDate(bool check) {
    const auto order = orderToEstimate(check);
    if (!order || order->Status > Scst::Paused)
        return;
    const QDateTime due = StampToDate(modScheOperations::PlannedEnd(*order));
    const ScopedValue loading(m_isLoading, true);
    txtDueDateDate->setText(localform::shortDate(due));
    txtDueDateTime->setText(localform::longTime(due));
}

void frmScheduleEdit::estimateAgain(bool check) {
    RefreshEstimate(check);
    if (!m_isLoading && chkDueDateCalc->isTicked())
        CalcDueDate(check);
}

// --- Times

void frmScheduleEdit::ShowTimes(double cycle, double setup, double teardown, bool recalculate) {
    m_isDurationTyped = false;
    m_cycleTime.show(cycle, unitSeconds(), Three);
    m_setupTime.show(setup, unitSeconds(), Three);
    m_teardownTime.show(teardown, unitSeconds(), Three);
    if (recalculate)
        RecalcDuration();
}

void frmScheduleEdit::showTimesOf(const sche &order) {
    m_cycleQuantity.show(order.CycleQ, share(), Three);
    ShowTimes(order.CycleT, order.SetupTime, order.TeardownTime, true);
}

// Whoever comes back from another machine or product finds the order as it was.
void frmScheduleEdit::showTimesOfChoice() {
    if (m_mode != New && m_machine == m_order.Id_Mach() && txtProduct->text() == m_order.Id_Prod)
        showTimesOf(m_order);
    else
        ApplyTimeUsageStandard();
}

void frmScheduleEdit::RecalcDuration() {
    double seconds = 0;
    const double perCycle = m_cycleQuantity.in(share());
    const auto isNumber = [](const Measure *measure) { return measure->isNumber(); };
    const std::array all{&m_cycleTime, &m_cycleQuantity, &m_setupTime, &m_teardownTime, &m_target};
    if (std::all_of(all.begin(), all.end(), isNumber) && perCycle > 0)
        seconds = m_setupTime.in(unitSeconds()) +
                  m_cycleTime.in(unitSeconds()) * m_target.in(share()) / perCycle +
                  m_teardownTime.in(unitSeconds());
    m_shownDuration = localform::fixedText(seconds / unitSeconds(), 3);
    txtDuration->setText(m_shownDuration);
}

// Set-up and tear-down stay; the cycle becomes as long as the machine allows, and makes what is left to do.
void frmScheduleEdit::ApplyTypedDuration() {
    if (txtDuration->text() == m_shownDuration || !txtDuration->enabled() ||
        !IsValidValue(txtDuration->text(), NumberValue) || !m_setupTime.isNumber() ||
        !m_teardownTime.isNumber() || !m_target.isNumber())
        return;
    m_shownDuration = txtDuration->text();
    const double work = Regional::CSafeDbl(m_shownDuration) * unitSeconds() - m_setupTime.in(unitSeconds()) -
                        m_teardownTime.in(unitSeconds());
    if (work > 0) {
        Mach machine;
        const bool isLimited = !m_machine.isEmpty() && machine.GetRecord(m_machine) && machine.MaxCycleT > 0;
        const double cycle = isLimited ? std::min<double>(work, machine.MaxCycleT) : work;
        m_cycleTime.show(cycle, unitSeconds(), Three);
        m_cycleQuantity.show(m_target.in(share()) * cycle / work, share(), Three);
        m_isDurationTyped = true;
        RefreshEstimate(true);
    }
    if (chkDueDateCalc->isTicked())
        CalcDueDate(true);
}

void frmScheduleEdit::ApplyTimeUsageStandard() {
    if (txtTime->text().isEmpty())
        txtTime->setText(u"00:00:00"_s);
    float time = float(unitSeconds());
    float quantity = 1;
    const bool isKnown = modScheOperations::GetCycleValues({.machine = m_machine,
                                                            .product = txtProduct->text(),
                                                            .status = cmbTimeUsage->listIndex(),
                                                            .timeUsage = GetTimeUsageId(false),
                                                            .date = txtDate->text(),
                                                            .time = txtTime->text()},
                                                           time, quantity);
    m_cycleQuantity.show(quantity, share(), Three);
    if (isKnown)
        ShowTimes(time, m_setupTime.in(unitSeconds()), m_teardownTime.in(unitSeconds()), true);
    else
        ShowTimes(unitSeconds(), 0, 0, true);
}

// --- Time usage and the fields that depend on it

QString frmScheduleEdit::GetTimeUsageId(bool orNone) const {
    const QString id = m_timeUsages.value(cmbTimeUsage->listIndex());
    return id.isEmpty() && orNone ? u"0"_s : id;
}

void frmScheduleEdit::timeUsageChosen() {
    constexpr int firstUsage = 2;
    const int type =
        cmbTimeUsage->listIndex() < firstUsage ? int(Tius::NoType) : Tius::GetType(GetTimeUsageId(false));
    if (type == Tius::NoType) {
        cmbTimeUsage->setBackColor(cmbRoute->backColor());
        cmbTimeUsage->setForeColor(cmbRoute->foreColor());
    } else {
        cmbTimeUsage->setBackColor(modCommon::PresentColor(modCommon::TimeUseTypeColorRole(type)));
        modGUI_Uti::SetContrastForeColor(cmbTimeUsage);
    }
    modGUI_Uti::ScheduleInputs inputs = typedInputs();
    if (!m_isLoading && m_mode != New && !m_machine.isEmpty() && !modGUI_Uti::ValidateScheduleInputs(inputs))
        MyFieldsRefresh();
}

// What was typed and not stored yet, by variable. For a new order people are asked instead.
QHash<QString, QStringList> frmScheduleEdit::typedFields() const {
    if (isNewOrder())
        return {};
    if (m_loadedFields.isEmpty() || !m_fields.IsFieldsPanelVisible())
        return m_belongings.fields;
    QHash<QString, QStringList> typed;
    for (qsizetype i = 0; i < std::min(m_loadedFields.size(), modFields::fields().size()); ++i) {
        const Field &field = modFields::fields()[i];
        if (field.ValueTexts != m_loadedFields[i].ValueTexts)
            typed.insert(field.Var, field.ValueTexts);
    }
    return typed;
}

QHash<QString, QStringList> frmScheduleEdit::copiedFields() const {
    return m_mode == Copy ? modGUI_Uti::FieldsToCopy(m_order, txtProduct->text(), m_belongings.fields)
                          : QHash<QString, QStringList>();
}

// What was typed stays in the fields that the new choice has, too. The others wait until theirs comes back.
void frmScheduleEdit::MyFieldsRefresh() {
    if (!m_loadedFields.isEmpty())
        m_fields.ValidateFieldValue();
    if (!isNewOrder()) {
        const auto typed = typedFields();
        for (const Field &field : std::as_const(m_loadedFields))
            m_belongings.fields.remove(field.Var);
        m_belongings.fields.insert(typed);
    }
    const auto values = isNewOrder() ? copiedFields() : m_belongings.fields;
    m_fields.BindFieldsPanel();
    const QString product = txtProduct->text();
    modFields::PrepareOwnerFields(
        {.owner = product,
         .owner2 = Mtp2::GetId(m_machine, GetTimeUsageId(true), product, plannedStart()),
         .record = m_id,
         .machine = m_machine});
    m_loadedFields = modFields::fields();
    modGUI_Uti::TakeTypedFields(values);
    const ScopedValue loading(m_isLoading, true);
    m_fields.RefreshFieldsPanel(m_machine);
    m_fields.SetFieldsPanelEnabled(m_mode == Change, true); // those of a new one are asked for
    modFields::PushFieldSet(this);
}
