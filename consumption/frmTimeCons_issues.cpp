// Issues: why the machine consumed too much.
#include "app/frmSelect.h"
#include "app/recordLinks.h"
#include "consumption/frmTimeCons.h"
#include "core/common/capitals.h"
#include "core/common/modCommon.h"
#include "core/common/unjustified.h"
#include "core/lang/VarnekLan.h"
#include "core/ui/colors.h"
#include "core/ui/gridBars.h"
#include "core/ui/typedValues.h"
#include "data/consumption/ConsIssueCode.h"
#include "data/realTime.h"
#include "data/record/presentStamp.h"
#include "production/recordRights.h"

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;
using modCommon::PresentColor;

namespace {

// What stands in records without being in the list of codes.
bool isReserved(const QString &code) {
    return code == u"0" || code == unjustified;
}

} // namespace

// --- The code

void frmTimeCons::connectIssue() {
    // The start is mandatory, the end is not: an issue with an empty EndTime still goes on. The
    // end is worked out from the start of the issue and its former end, so both are handed to
    // endOfTime.
    m_issue.entries.text(txtCIssuesId, &tstc::Id_ComI, "Code")
        .moment(txtTimeFrom, &tstc::MachDate, "FromHour",
                [this](const QString &time, const tstc &issue) {
                    return StrId_Process + stampOfTime(time, StampOf(issue.MachDate));
                },
                {.mandatory = true})
        .moment(txtTimeTo, &tstc::EndTime, "ToHour", [this](const QString &time, const tstc &issue) {
            return endOfTime(time, StampOf(issue.MachDate), issue.EndTime);
        });
}

void frmTimeCons::clearIssue() {
    m_issue.clear();
    mshCIssues->setRow(0);
}

QString frmTimeCons::acceptedCode() const {
    // Capitals and trimming come first, so that small letters or blanks around a code do no harm.
    // A title is refused because it heads a group and is no cause. For example " 0 " becomes "0",
    // which is not in the list but is reserved, and so is accepted.
    const QString typed = inCapitals(txtCIssuesId->text().trimmed());
    const ConsIssueCodeRow code = ModConsData::GetConsIssueCode(typed);
    if (!code.Id.isEmpty())
        return code.iType == ConsIssueCodeRow::Title ? QString() : code.Id;
    return isReserved(typed) ? typed : QString();
}

void frmTimeCons::showCode() {
    // An empty box, a title, an unknown code and a reserved one all end up without a row here. The
    // button then asks for a choice in red instead of showing a description.
    const ConsIssueCodeRow code = ModConsData::GetConsIssueCode(acceptedCode());
    const bool isKnown = !code.Id.isEmpty();
    const int color = PresentColor(isKnown ? ModConsData::ConsIssueColorRole(code.iType) : modCommon::BUTTON);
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
    // Runs when a code was chosen. FillEntry only writes it into the box and stores nothing;
    // InsertNow starts an issue at the present moment with no end; ChangeSelected does nothing if
    // m_issue holds no record by then.
    const auto take = [this, use](const QString &code, int) {
        if (use == FillEntry)
            txtCIssuesId->setText(code);
        else if (use == InsertNow)
            insertIssue({.MachDate = StrId_Process + modMain::PresentStamp(StrId_Process), .Id_ComI = code});
        else if (m_issue.record()) {
            tstc now = *m_issue.record();
            now.Id_ComI = code;
            changeIssue(*m_issue.record(), now);
        }
    };
    // Must come before offerCodes, which saves the state of the first level.
    the<frmSelect>().ClearHistory();
    // The top level is gathered before the window opens, so that it does not open empty.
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

// Those of one level that are for the machine, or lead to one that is: below the group, or at the top. False:
// there are none.
bool frmTimeCons::offerCodes(const QString &group, int level) {
    // The codes are a tree written as a flat list: what belongs to a title follows it with a
    // higher Level, up to the next row of the same or a lower one.
    const QList<ConsIssueCodeRow> codes = ModConsData::ConsIssueCodes();
    QSet<QString> applicable;
    for (const ConsIssueCodeRow &code : ModConsData::ConsIssueCodesOf(StrId_Process))
        applicable.insert(code.Id);
    // A title counts if some code below it, at whatever depth, is for the machine. With the levels
    // 1, 2, 3, 1 and a title in the first row, the second and third rows are searched and the
    // fourth ends it. The iterator is a copy, so the loops that call this keep their place.
    const auto isUseful = [&](QList<ConsIssueCodeRow>::const_iterator code) {
        const int codeLevel = code->Level;
        if (code->iType != ConsIssueCodeRow::Title)
            return applicable.contains(code->Id);
        while (++code != codes.end() && code->Level > codeLevel) {
            if (code->iType != ConsIssueCodeRow::Title && applicable.contains(code->Id))
                return true;
        }
        return false;
    };
    auto code = codes.begin();
    if (!group.isEmpty()) {
        code = std::ranges::find(codes, group, &ConsIssueCodeRow::Id);
        if (code == codes.end())
            return false;
        ++code;
    }
    bool isAny = false;
    // Ends at the first row that lies higher than the level asked for; deeper rows are passed
    // over. Below a group of level 1, the rows 2, 3, 3, 2, 1 give the first and the fourth, and
    // the last one stops the loop.
    for (; code != codes.end() && code->Level >= level; ++code) {
        if (code->Level != level || !isUseful(code))
            continue;
        frmSelect::Choice choice{.id = code->Id,
                                 .description = code->Desc,
                                 .colorRole = ModConsData::ConsIssueColorRole(code->iType)};
        if (code->iType == ConsIssueCodeRow::Title) {
            // Names what a press on the title would lead to, one level down, leaving out what is
            // not for the machine.
            QStringList behind;
            for (auto next = std::next(code); next != codes.end() && next->Level > level; ++next) {
                if (next->Level == level + 1 && isUseful(next))
                    behind << next->Desc;
            }
            choice.colorRole = modCommon::WHITE;
            choice.detail = behind.join(u" · "_s);
        }
        the<frmSelect>().AddToChoices(choice);
        isAny = true;
    }
    // A level without choices is not saved, so that it leaves no empty step behind.
    if (isAny)
        the<frmSelect>().SaveState(level);
    return isAny;
}

// --- Changes

// Nothing, and the person was told, where none is chosen or it has gone to history.
std::optional<tstc> frmTimeCons::issueToChange() const {
    const auto issue = m_issue.needed();
    return issue && RefusesArchived(u"TsTc"_s, issue->Id, StampOf(issue->MachDate)) ? std::nullopt : issue;
}

void frmTimeCons::justify() {
    // Asked before the codes are offered, so that nobody chooses one for an issue that may not be
    // changed.
    if (issueToChange())
        chooseCode(ChangeSelected);
}

void frmTimeCons::startIssue() {
    if (showPresent() && !m_type.Id.isEmpty())
        chooseCode(InsertNow);
}

void frmTimeCons::insertIssue(tstc issue) {
    const ui::WaitCursor wait(this);
    issue.Id_CoTy = m_type.Id;
    // After a refusal the lists are read again, but clearIssue is not reached.
    if (!tell(consumptionChange::insert(issue), u"ImputCons"_s))
        return reload();
    showStored([this] { reload(); });
    clearIssue();
}

void frmTimeCons::changeIssue(tstc issue, tstc now) {
    const ui::WaitCursor wait(this);
    // Nothing was changed, so there is nothing to store or to read again.
    if (record::isSame(issue, now))
        return;
    tell(consumptionChange::change(issue, std::move(now)), u"ImputTSTC"_s);
    reload();
    // After reload, which marks the row by the id that m_issue still holds.
    m_issue.release();
}

// The issue comes as it is stored, or empty.
bool frmTimeCons::takeIssue(tstc &issue) {
    const QString code = acceptedCode();
    if (code.isEmpty()) {
        return refuseMissing(txtCIssuesId);
    }
    // Kept because take writes into the issue itself, and the checks below must know what has
    // changed. For a new issue it is empty, so a typed start always counts as changed.
    const tstc stored = issue;
    if (!m_issue.entries.take(issue))
        return false;
    // Replaces the text as typed by the accepted form of the code.
    issue.Id_ComI = code;
    // What stays as it was may lie outside the period.
    const QString start = StampOf(issue.MachDate);
    const QString &end = issue.EndTime;
    if ((issue.MachDate != stored.MachDate && !mayStandAt(start)) ||
        (end != stored.EndTime && !end.isEmpty() && !mayStandAt(end, true)))
        return false;
    if (issue.MachDate != stored.MachDate && realTime::isHistory(start)) {
        VarnekLan::ShowMessage(u"NotOwnerIns"_s);
        return false;
    }
    // Start and end may be the same moment; only an end before the start is refused.
    if (end.isEmpty() || start <= end)
        return true;
    modGUI_Uti::SafeSetFocus(txtTimeTo);
    VarnekLan::ShowMessage(u"GreaterEnd"_s);
    return false;
}

void frmTimeCons::insertTypedIssue() {
    tstc issue;
    if (m_issue.entries.check() && (!m_issue.isLeftBy(txtTimeFrom) || followTyped(txtTimeFrom)) &&
        takeIssue(issue))
        insertIssue(issue);
}

void frmTimeCons::modifyIssue() {
    const auto issue = issueToChange();
    if (!issue)
        return;
    // The copy goes in with the stored values, which takeIssue compares with the typed ones.
    tstc now = *issue;
    if (takeIssue(now))
        changeIssue(*issue, now);
}

void frmTimeCons::deleteIssue() {
    const auto issue = issueToChange();
    if (!issue)
        return;
    // Passes the earlier of the two moments. An issue from 05:30 in a period that begins at 06:00
    // gives 05:30, one from 07:00 gives 06:00.
    tell(consumptionChange::remove(*issue, std::min(StrDateTime, StampOf(issue->MachDate))), u"ImputTSTC"_s);
    reload();
}

void frmTimeCons::divideIssue() {
    const auto issue = issueToChange();
    if (!issue)
        return;
    // Off while the moment is asked for, so that a second press cannot divide the same issue
    // again. Without an answer nothing is changed.
    cmdDivide->setEnabled(false);
    const std::optional<QString> at = askDivision(StampOf(issue->MachDate), issue->EndTime, shaSelect);
    cmdDivide->setEnabled(true);
    if (!at)
        return;
    tell(consumptionChange::divide(*issue, *at), u"ImputTSTC"_s);
    reload();
}
