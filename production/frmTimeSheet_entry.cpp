// The entries of one period: its state, start and end.
#include "core/common/Regional.h"
#include "core/common/capitals.h"
#include "core/common/modCommon.h"
#include "core/common/unjustified.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/ui/ShownTexts.h"
#include "core/ui/colors.h"
#include "core/ui/gridBars.h"
#include "core/ui/grids.h"
#include "data/machine/Mtp1.h"
#include "data/recordTexts.h"
#include "production/frmTimeSheet.h"

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

// A state can be confirmed in its box or by leaving it, and both ways end in TimeUsageValidate.
// The times are handed to m_chosen.entries with a function that turns the typed text into the
// value of the column.
void frmTimeSheet::connectEntries() {
    using modGUI_Uti::ConnectEntry;
    ConnectEntry(txtTimeUsageId, u"Code"_s,
                 {.operation = CheckTimeUsage, .type = TextValue, .checkUnchanged = true});
    connect(txtTimeUsageId, &ui::Widget::lostFocus, this,
            [this] { TimeUsageValidate(txtTimeUsageId->text()); });
    m_chosen.entries
        .moment(txtStartTime, &Tstu::MachDate, "FromHour",
                [this](const QString &time, const Tstu &period) {
                    // MachDate is the machine followed by the stamp, unlike EndTime, which has the
                    // stamp alone.
                    return StrId_Process + stampOfTime(time, period.StartTime());
                })
        .moment(txtEndTime, &Tstu::EndTime, "ToHour", [this](const QString &time, const Tstu &period) {
            return endOfTime(time, period.StartTime(), period.EndTime);
        });
    m_chosen.entries.reveal = [this](ui::Widget *) { SetEditPanel(true); };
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
    // The accepted state is written to m_accepted, and nothing else counts as an answer. A state
    // is refused if the machine may not have it (unless BolPTPFilter is set), if it isn't found,
    // if its type is Title or above, or if it is production and the filter excludes that.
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

// Capitals are put into the box first, and the state is read back from there, so that the box and
// m_accepted agree and mayUseState needs no second check.
void frmTimeSheet::TimeUsageValidate(const QString &timeUsage) {
    if (timeUsage.isEmpty())
        return ClearTimeUsageEntry(true);
    txtTimeUsageId->setText(inCapitals(timeUsage));
    SelectTU(txtTimeUsageId->text(), filterFor(txtTimeUsageId->text(), EntryStartStamp()));
}

void frmTimeSheet::ClearTimeUsageEntry(bool clearText) {
    // BytTUType and the two BolTUReq flags keep their old values here. They mean something only
    // while m_accepted isn't empty.
    m_accepted.clear();
    if (clearText)
        txtTimeUsageId->setText({});
    txtTimeUsageId->setBackColor(modCommon::PresentColor(modCommon::BUTTON));
    modGUI_Uti::SetContrastForeColor(txtTimeUsageId);
    cmdTimeUsage->setCaption(VarnekLan::TranslateText(u"CLICTOSELECT"_s));
    cmdTimeUsage->setBackColor(modCommon::PresentColor(modCommon::BUTTON));
    cmdTimeUsage->setForeColor(modCommon::PresentColor(modCommon::RED));
}

// A stop without a cause leaves what was entered for the one before.
void frmTimeSheet::showState() {
    // Needs a chosen record; showChosen and followChosen make sure of one.
    if (const QString &state = m_chosen.record()->Id_TU; state != unjustified)
        txtTimeUsageId->setText(state);
    // Also when the text was left as it was, since colours, caption and flags must fit what the
    // box shows.
    SelectTU(txtTimeUsageId->text(), Tius::All);
    // From here on the text counts as shown and not as typed, so followChosen may replace it.
    ShownTexts::remember(txtTimeUsageId);
}

// --- The times

void frmTimeSheet::showChosen() {
    const Tstu *period = m_chosen.record();
    if (!period)
        return ResetEntryFields();
    showState();
    m_chosen.showAgain();
    // A period that began before the shown ones keeps its start.
    txtStartTime->setEnabled(period->StartTime() >= StrDateTime);
}

// The period's start helps to find the day for a time that was typed without one. An empty box
// gives an empty stamp, which filterFor takes as an unknown start.
QString frmTimeSheet::EntryStartStamp() const {
    const Tstu *period = m_chosen.record();
    return txtStartTime->text().trimmed().isEmpty()
               ? QString()
               : stampOfTime(txtStartTime->text(), period ? period->StartTime() : QString());
}

// For something new.
void frmTimeSheet::ResetEntryFields() {
    // Comes first, because EntryStartStamp and others ask m_chosen for the period that the entries
    // belong to.
    m_chosen.clear();
    mshTimeUsages->setRow(0);
    ClearTimeUsageEntry(true);
    ResetEntryTimes();
}

void frmTimeSheet::ResetEntryTimes() {
    txtStartTime->setEnabled(true);
    txtEndTime->setText({});
    const QString end = BolCurrentPeriod ? latestEnd() : QString();
    // In the present shift a new period begins where the last one ended, or now if that one still
    // runs or none is listed. In another shift the box stays empty.
    BolCurrentPeriod &&end.isEmpty() ? showMoment(txtStartTime) : txtStartTime->setText(end);
    // What was filled in here is nobody's typing, so a later refresh may replace it.
    for (ui::TextBox *box : {txtTimeUsageId, txtStartTime, txtEndTime})
        ShownTexts::remember(box);
}

// There a new period begins. Empty: the last one goes on.
QString frmTimeSheet::latestEnd() const {
    // Ends at 08:15 and 09:40 give 09:40. If the second row has no end, the result is empty, as it
    // is for a list without rows.
    QString end;
    for (int row = 1; row < mshTimeUsages->rows(); ++row) {
        end = mshTimeUsages->cellText(row, EndColumn);
        if (end.isEmpty())
            break;
    }
    return end;
}

// --- The check before something is written

bool frmTimeSheet::mayUseState() {
    // A refused state leaves its text in the box and m_accepted empty, so it is looked up again
    // here. That helps when the database was away the first time.
    if (txtTimeUsageId->text() != m_accepted) // the box may still have the focus
        TimeUsageValidate(txtTimeUsageId->text());
    if (!m_accepted.isEmpty())
        return true;
    SetEditPanel(true); // else nobody sees what is wrong
    modGUI_Uti::SafeSetFocus(txtTimeUsageId);
    // With a text in the box, the missing state may be due to an unanswered query. If that was
    // told, a second message about a missing entry would mislead.
    return (!txtTimeUsageId->text().isEmpty() && VarnekUti::TellUnanswered({}))
               ? false
               : refuseMissing(txtTimeUsageId);
}
