// The entries of one period: its state, start and end.
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/ui/FieldFormat.h"
#include "core/ui/colors.h"
#include "core/ui/gridBars.h"
#include "core/ui/grids.h"
#include "core/ui/typedValues.h"
#include "data/machine/Mtp1.h"
#include "data/recordTexts.h"
#include "production/frmTimeSheet.h"

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

void frmTimeSheet::connectEntries() {
    using modGUI_Uti::ConnectEntry;
    ConnectEntry(txtTimeUsageId, u"Code"_s,
                 {.operation = CheckTimeUsage, .type = TextValue, .checkUnchanged = true});
    connect(txtTimeUsageId, &ui::Widget::lostFocus, this,
            [this] { TimeUsageValidate(txtTimeUsageId->text()); });
    for (ui::TextBox *time : {txtStartTime, txtEndTime}) {
        ConnectEntry(time, time == txtStartTime ? u"FromHour"_s : u"ToHour"_s,
                     {.type = TimeWithSecondsValue});
        connect(time, &ui::TextBox::changed, this,
                [time] { FieldFormat::OnChange(*time, TimeWithSecondsValue); });
    }
    connect(cmdTimeUsage, &TarskButton::clicked, this, [this] {
        const ui::WaitCursor wait(this);
        chooseState(FillEntry, filterFor({}, EntryStartStamp()));
    });
}

void frmTimeSheet::entryTaken(int operation, const QString &text) {
    if (operation == CheckTimeUsage)
        TimeUsageValidate(text);
}

// --- The state

void frmTimeSheet::SelectTU(const QString &timeUsage, int filter) {
    txtTimeUsageId->setText(timeUsage); // also when refused: what stood there must not be taken in its place
    Tius state;
    const bool isUsed = BolPTPFilter || Mtp1::MayHave(StrId_Process, timeUsage);
    if (!isUsed || !state.GetRecord(timeUsage) || state.TUType >= Tius::Title ||
        (filter == Tius::AllButProduction && state.TUType == Tius::Production))
        return ClearTimeUsageEntry(false);
    cmdTimeUsage->setCaption(state.DescByLang(program().person.Lang));
    const int colour = modCommon::PresentColor(modCommon::TimeUseTypeColorRole(state.TUType));
    for (ui::Widget *control : std::initializer_list<ui::Widget *>{txtTimeUsageId, cmdTimeUsage}) {
        control->setBackColor(colour);
        modGUI_Uti::SetContrastForeColor(control);
    }
    m_accepted = timeUsage;
    BytTUType = state.TUType;
    BolTUReqCom = state.ReqCom != 0;
    BolTUReqRes = state.ReqRes != 0;
}

void frmTimeSheet::TimeUsageValidate(const QString &timeUsage) {
    if (timeUsage.isEmpty())
        return ClearTimeUsageEntry(true);
    txtTimeUsageId->setText(timeUsage.toUpper());
    SelectTU(txtTimeUsageId->text(), filterFor(txtTimeUsageId->text(), EntryStartStamp()));
}

void frmTimeSheet::ClearTimeUsageEntry(bool clearText) {
    constexpr int buttonRole = 21;
    m_accepted.clear();
    if (clearText)
        txtTimeUsageId->setText({});
    txtTimeUsageId->setBackColor(modCommon::PresentColor(buttonRole));
    modGUI_Uti::SetContrastForeColor(txtTimeUsageId);
    cmdTimeUsage->setCaption(VarnekLan::TranslateText(u"CLICTOSELECT"_s));
    cmdTimeUsage->setBackColor(modCommon::PresentColor(buttonRole));
    cmdTimeUsage->setForeColor(modCommon::PresentColor(modCommon::RED));
}

// --- The times

void frmTimeSheet::FillEntryFromRow(int row) {
    txtStartTime->setText(mshTimeUsages->cellText(row, StartColumn));
    txtEndTime->setText(mshTimeUsages->cellText(row, EndColumn));
    // A period that began before the shown ones keeps its start.
    txtStartTime->setEnabled(listed(row).StartTime() >= StrDateTime);
}

QString frmTimeSheet::EntryStartStamp() const {
    const int row = mshTimeUsages->row();
    return txtStartTime->text().trimmed().isEmpty()
               ? QString()
               : stampOfTime(txtStartTime->text(), row > 0 ? listed(row).StartTime() : QString());
}

void frmTimeSheet::ResetEntryFields() {
    ClearTimeUsageEntry(true);
    ResetEntryTimes();
}

void frmTimeSheet::ResetEntryTimes() {
    txtStartTime->setEnabled(true);
    txtEndTime->setText({});
    const QString end = BolPeriodIsCurrent ? latestEnd() : QString();
    BolPeriodIsCurrent &&end.isEmpty() ? showMoment(txtStartTime) : txtStartTime->setText(end);
}

// There a new period begins. Empty: the last one goes on.
QString frmTimeSheet::latestEnd() const {
    QString end;
    for (int row = 1; row < mshTimeUsages->rows(); ++row) {
        end = mshTimeUsages->cellText(row, EndColumn);
        if (end.isEmpty())
            break;
    }
    return end;
}

// --- The check before something is written

bool frmTimeSheet::ValidateEntryFields() {
    const auto refuse = [this](ui::TextBox *box) {
        if (!m_isEditing)
            SetEditPanel(true); // else nobody sees what is wrong
        modGUI_Uti::SafeSetFocus(box);
    };
    if (txtTimeUsageId->text() != m_accepted) // the box may still have the focus
        TimeUsageValidate(txtTimeUsageId->text());
    if (m_accepted.isEmpty()) {
        refuse(txtTimeUsageId);
        if (txtTimeUsageId->text().isEmpty() || !VarnekUti::TellUnanswered({}))
            VarnekLan::ShowMessage(u"NOTEMPTY"_s);
        return true;
    }
    const auto isTime = [](const ui::TextBox *box) {
        return IsValidValue(box->text(), TimeWithSecondsValue);
    };
    const bool hasStart = !txtStartTime->text().isEmpty();
    ui::TextBox *wrong = nullptr;
    if (hasStart && !isTime(txtStartTime))
        wrong = txtStartTime;
    else if (!(hasStart && txtEndTime->text().isEmpty()) && !isTime(txtEndTime))
        wrong = txtEndTime;
    if (!wrong)
        return false;
    refuse(wrong);
    modMain::GetValueTypeText(TimeWithSecondsValue);
    return true;
}
