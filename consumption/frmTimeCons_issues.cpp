// Issues: why the machine consumed too much.
#include "app/frmSelect.h"
#include "app/recordLinks.h"
#include "consumption/frmTimeCons.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/ui/colors.h"
#include "core/ui/gridBars.h"
#include "core/ui/typedValues.h"
#include "data/consumption/ConsIssueCode.h"

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;
using modCommon::PresentColor;

namespace {

constexpr int buttonRole = 21;

// What stands in records without being in the list of codes.
bool isReserved(const QString &code) {
    return code == u"0" || code == u"FAI";
}

} // namespace

// --- The code

void frmTimeCons::clearIssue() {
    for (ui::TextBox *box : {txtCIssuesId, txtTimeFrom, txtTimeTo})
        box->setText({});
    showCode();
}

QString frmTimeCons::acceptedCode() const {
    const QString typed = txtCIssuesId->text().trimmed().toUpper();
    const ConsIssueCodeRow code = ModConsData::GetConsIssueCode(typed);
    if (!code.Id.isEmpty())
        return code.iType == ConsIssueCodeRow::Title ? QString() : code.Id;
    return isReserved(typed) ? typed : QString();
}

void frmTimeCons::showCode() {
    const ConsIssueCodeRow code = ModConsData::GetConsIssueCode(acceptedCode());
    const bool isKnown = !code.Id.isEmpty();
    const int color = PresentColor(isKnown ? ModConsData::ConsIssueColorRole(code.iType) : buttonRole);
    txtCIssuesId->setBackColor(color);
    modGUI_Uti::SetContrastForeColor(txtCIssuesId);
    cmdCIssues->setCaption(isKnown ? code.Desc : VarnekLan::TranslateText(u"CLICTOSELECT"_s));
    cmdCIssues->setBackColor(color);
    if (isKnown)
        modGUI_Uti::SetContrastForeColor(cmdCIssues);
    else
        cmdCIssues->setForeColor(PresentColor(modCommon::RED));
}

// --- Choosing it

void frmTimeCons::chooseCode(Use use) {
    const auto take = [this, use](const QString &code, int) {
        if (use == FillEntry)
            txtCIssuesId->setText(code);
        else if (use == InsertNow)
            insertIssue(code, GetNowStamp(), {});
        else if (const tstc *issue = chosenIssue()) {
            tstc now = *issue;
            now.Id_ComI = code;
            changeIssue(tstc(*issue), now);
        }
    };
    the<frmSelect>().ClearHistory();
    if (!offerCodes({}, 1)) {
        VarnekLan::ShowMessage(u"NoIssueCodes"_s);
        return;
    }
    the<frmSelect>().ShowIt(
        {.window = this,
         .take = take,
         .openGroup = [this](const QString &id, int level, int) { return offerCodes(id, level); }},
        {.option = use, .machine = StrId_Process, .takeOnlyOne = true});
}

// Those of one level that are for the machine: below the group, or at the top. False: there are none.
bool frmTimeCons::offerCodes(const QString &group, int level) {
    const QList<ConsIssueCodeRow> codes = ModConsData::ConsIssueCodes();
    QSet<QString> applicable;
    for (const ConsIssueCodeRow &code : ModConsData::ConsIssueCodesOf(StrId_Process))
        applicable.insert(code.Id);
    auto code = codes.begin();
    if (!group.isEmpty()) {
        code = std::ranges::find(codes, group, &ConsIssueCodeRow::Id);
        if (code == codes.end())
            return false;
        ++code;
    }
    bool isAny = false;
    for (; code != codes.end() && code->Level >= level; ++code) {
        if (code->Level != level || !applicable.contains(code->Id))
            continue;
        frmSelect::Choice choice{.id = code->Id,
                                 .description = code->Desc,
                                 .colorRole = ModConsData::ConsIssueColorRole(code->iType)};
        if (code->iType == ConsIssueCodeRow::Title) {
            QStringList behind;
            for (auto next = std::next(code); next != codes.end() && next->Level > level; ++next) {
                if (next->Level == level + 1 && applicable.contains(next->Id))
                    behind << next->Desc;
            }
            if (behind.isEmpty()) // it would lead nowhere
                continue;
            choice.colorRole = modCommon::WHITE;
            choice.detail = behind.join(u" · "_s);
        }
        the<frmSelect>().AddToChoices(choice);
        isAny = true;
    }
    if (isAny)
        the<frmSelect>().SaveState(level);
    return isAny;
}

// --- Changes

void frmTimeCons::justify() {
    if (chosenIssue())
        chooseCode(ChangeSelected);
    else
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
}

void frmTimeCons::startIssue() {
    showPresent();
    if (hasType())
        chooseCode(InsertNow);
}

void frmTimeCons::insertIssue(const QString &code, const QString &start, const QString &end) {
    const ui::WaitCursor wait(this);
    const bool isStored =
        tell(consumptionChange::insert(
                 {.MachDate = StrId_Process + start, .Id_CoTy = m_type.Id, .Id_ComI = code, .EndTime = end}),
             u"ImputCons"_s);
    reload();
    if (isStored)
        clearIssue();
}

void frmTimeCons::changeIssue(const tstc &issue, tstc now) {
    const ui::WaitCursor wait(this);
    if (record::isSame(issue, now))
        return;
    tell(consumptionChange::change(issue, std::move(now)), u"ImputTSTC"_s);
    reload();
    if (chosenIssue())
        reasonPressed(mshCIssues->row()); // the entries show what it has become
}

// The issue comes as it is stored, or empty.
bool frmTimeCons::takeIssueEntries(tstc &issue) {
    const QString code = acceptedCode();
    if (code.isEmpty()) {
        modGUI_Uti::SafeSetFocus(txtCIssuesId);
        VarnekLan::ShowMessage(u"NOTEMPTY"_s);
        return false;
    }
    for (ui::TextBox *time : {txtTimeFrom, txtTimeTo}) {
        const bool mayBeEmpty = time == txtTimeTo;
        if ((mayBeEmpty && time->text().trimmed().isEmpty()) ||
            IsValidValue(time->text().trimmed(), TimeWithSecondsValue))
            continue;
        modGUI_Uti::SafeSetFocus(time);
        modMain::GetValueTypeText(TimeWithSecondsValue);
        return false;
    }
    const QString storedStart = StampOf(issue.MachDate);
    const QString start = stampIn(txtTimeFrom, storedStart);
    const QString typedEnd = stampIn(txtTimeTo, issue.EndTime);
    const QString end =
        typedEnd == issue.EndTime ? typedEnd : endOfTime(txtTimeTo->text(), start, issue.EndTime);
    // What stays as it was may lie outside the period.
    const bool startStays = start == storedStart;
    const bool endStays = end == issue.EndTime;
    if ((!startStays && !isPossible(start)) || (!endStays && !end.isEmpty() && !isPossible(end)))
        return false;
    if (!end.isEmpty() && start > end) {
        modGUI_Uti::SafeSetFocus(txtTimeTo);
        VarnekLan::ShowMessage(u"GreaterEnd"_s);
        return false;
    }
    issue.MachDate = StrId_Process + start;
    issue.EndTime = end;
    issue.Id_ComI = code;
    return true;
}

void frmTimeCons::insertTypedIssue() {
    tstc issue;
    if (hasType() && takeIssueEntries(issue))
        insertIssue(issue.Id_ComI, StampOf(issue.MachDate), issue.EndTime);
}

void frmTimeCons::modifyIssue() {
    const tstc *chosen = chosenIssue();
    if (!chosen) {
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
        return;
    }
    const tstc issue = *chosen;
    tstc now = issue;
    if (takeIssueEntries(now))
        changeIssue(issue, now);
}

void frmTimeCons::deleteIssue() {
    const tstc *issue = chosenIssue();
    if (!issue) {
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
        return;
    }
    if (tell(consumptionChange::remove(*issue, std::min(StrDateTime, StampOf(issue->MachDate))),
             u"ImputTSTC"_s))
        clearIssue();
    reload();
}

void frmTimeCons::divideIssue() {
    const tstc *chosen = chosenIssue();
    if (!chosen) {
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
        return;
    }
    const tstc issue = *chosen;
    cmdDivide->setEnabled(false);
    const std::optional<QString> at = askDivision(StampOf(issue.MachDate), issue.EndTime, shaSelect);
    cmdDivide->setEnabled(true);
    if (!at)
        return;
    tell(consumptionChange::divide(issue, *at), u"ImputTSTC"_s);
    reload();
}
