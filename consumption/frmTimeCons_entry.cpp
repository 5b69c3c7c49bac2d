// Entries: how much the machine consumed until a moment.
#include "app/frmEnterNumber.h"
#include "app/recordLinks.h"
#include "consumption/frmTimeCons.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/ui/gridBars.h"
#include "core/ui/typedValues.h"
#include "data/realTime.h"
#include "data/record/presentStamp.h"
#include "data/recordChanges.h"
#include "data/recordTexts.h"
#include "production/CheckIn.h"
#include "production/recordRights.h"

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

// Ties the two text boxes to the fields of Consumption, so that insertEntry and modifyEntry can
// check and read them through m_entry.entries. MachDate is the machine followed by the stamp in
// one text, hence StrId_Process in front of the time typed.
void frmTimeCons::connectEntry() {
    m_entry.entries
        .moment(txtStartTime, &Consumption::MachDate, "FromHour",
                [this](const QString &time, const Consumption &entry) {
                    return StrId_Process + stampOfTime(time, entry.GetDate());
                },
                {.mandatory = true})
        .number(txtQtCons, &Consumption::Cons, "Qt", {.mandatory = true});
}

// Row 0 holds the titles, so setting it leaves no record marked.
void frmTimeCons::clearEntry() {
    m_entry.clear();
    mshCons->setRow(0);
}

// False after telling the person how it ended, other than well.
bool frmTimeCons::tell(const consumptionChange::Outcome &outcome, const QString &what) {
    // A change made elsewhere is told instead of the general refusal. The two notes below do not
    // depend on this: they may also follow a change that was stored, so true does not mean that
    // nothing was told.
    if (outcome.isChangedElsewhere)
        VarnekLan::ShowMessage(u"ChangedElsewhere"_s);
    else if (!outcome.isStored)
        record::tellRefused(VarnekLan::TranslateText(what).toLower(), outcome.reason);
    if (outcome.hasForeignNeighbour)
        VarnekLan::ShowMessage(u"AdjNotOwner"_s);
    if (outcome.hasUnmatched)
        showNotice(VarnekLan::GetMessageText(u"TUUnmatched"_s), 3);
    return outcome.isStored;
}

bool frmTimeCons::mayBeQuantity(const Consumption &entry) {
    // Zero passes; a negative quantity is refused, with the focus put back in its box.
    if (entry.Cons >= 0)
        return true;
    modGUI_Uti::SafeSetFocus(txtQtCons);
    VarnekLan::ShowMessage(u"NumberGreatherThan0"_s);
    return false;
}

// Within the shown period, and not still to come: nobody would see it there.
bool frmTimeCons::mayStandAt(const QString &stamp, bool isEnd) {
    // A start must lie between StrDateTime and StrDateTimeLimit. An end is measured against
    // latestEndOfStop() instead, and its missing start is skipped.
    const modMain::PeriodCheck start{
        .start = stamp, .windowStart = StrDateTime, .windowEnd = StrDateTimeLimit};
    const modMain::PeriodCheck end{
        .end = stamp, .windowStart = StrDateTime, .windowEnd = latestEndOfStop(), .skipStart = true};
    // ValidatePeriod answers true when something is wrong.
    if (modMain::ValidatePeriod(isEnd ? end : start, shaSelect))
        return false;
    if (stamp <= modMain::PresentStamp(StrId_Process))
        return true;
    VarnekLan::ShowMessage(u"FuturDateTimeNotAllowed"_s);
    return false;
}

// The shift may have ended since the window was opened.
bool frmTimeCons::followTyped(const ui::TextBox *time) {
    // The panel is copied now, before followShift can lead to another one being shown.
    const auto prepare = [this, panel = m_panel] {
        clearIssue(); // one without a cause may have been chosen
        showPanel(panel);
    };
    // Keeps the present type while the other shift is opened, and is emptied straight afterwards
    // so that a later opening is not bound to it.
    m_wantedType = m_type.Id;
    const bool follows =
        followShift(time->text(), {{txtCIssuesId, txtTimeFrom, txtTimeTo, txtStartTime, txtQtCons}}, prepare);
    m_wantedType.clear();
    return follows;
}

void frmTimeCons::insertEntry() {
    modCons::JudgedConsumption entry;
    // The order counts: the boxes are checked first, then the window may move to another shift,
    // and the values are read last. The first step that fails ends it, and nothing is stored.
    if (m_entry.entries.check() && (!m_entry.isLeftBy(txtStartTime) || followTyped(txtStartTime)) &&
        m_entry.entries.take(entry))
        insert(entry);
}

void frmTimeCons::insert(Consumption entry) {
    if (!mayBeQuantity(entry) || !mayStandAt(entry.GetDate()))
        return;
    if (realTime::isHistory(entry.GetDate()))
        return void(VarnekLan::ShowMessage(u"NotOwnerIns"_s));
    // Type and person come from the window, whichever way the entry was made: typed, or through
    // insertNow.
    entry.Id_CoTy = m_type.Id;
    entry.Id_Pers = chosenPerson();
    // After a refusal the lists are read again, but clearEntry is not reached.
    if (!tell(consumptionChange::insert(entry, StrDateTime), u"ImputCons"_s))
        return reload();
    showStored([this] { reload(); });
    clearEntry();
}

// Only the quantity is asked for.
void frmTimeCons::insertNow() {
    if (!showPresent() || m_type.Id.isEmpty())
        return;
    // Off while the number is asked for, so that a second press cannot start another entry.
    cmdIns1Cons->setEnabled(false);
    QString prompt = VarnekLan::TranslateText(u"Qt"_s);
    if (!m_type.Id_Unit.isEmpty())
        prompt += u" ("_s + m_type.Id_Unit + u')';
    const EntryAnswer answer = the<frmEnterNumber>().InputForm(
        {.prompt = prompt + u':', .title = prompt, .type = NumberValue, .proposal = u"0"_s});
    if (!answer.cancelled)
        insert({.MachDate = StrId_Process + modMain::PresentStamp(StrId_Process),
                .Cons = float(Regional::CSafeDbl(answer.text))});
    cmdIns1Cons->setEnabled(true);
}

void frmTimeCons::modifyEntry() {
    const auto former = m_entry.needed();
    if (!former || RefusesArchived(u"TsCo"_s, former->Id, former->GetDate()))
        return;
    // Starts as a copy, so that fields without a text box keep their stored values.
    modCons::JudgedConsumption now = *former;
    if (!m_entry.entries.take(now) || !mayBeQuantity(now))
        return;
    // A previous entry is tested at its stored moment even if nothing was moved. Another one is
    // tested only when its moment changed, so its quantity can be corrected without that.
    if (former->IsPrevious ? !mayStandAt(former->GetDate())
                           : now.MachDate != former->MachDate && !mayStandAt(now.GetDate()))
        return;
    // Asked after all the checks, so that nobody checks in for a change that is then refused.
    CheckIn checkIn;
    if (!checkIn.ask(StrId_Process) || !checkIn.apply())
        return;
    tell(consumptionChange::change(*former, now, StrDateTime), u"ImputCons"_s);
    reload();
    // Comes after reload, which still needs the id in m_entry to mark the row again.
    m_entry.release();
}

void frmTimeCons::deleteEntry() {
    const auto entry = m_entry.needed();
    if (!entry || RefusesArchived(u"TsCo"_s, entry->Id, entry->GetDate()) ||
        (entry->IsPrevious && !mayStandAt(entry->GetDate())))
        return;
    tell(consumptionChange::remove(*entry, StrDateTime), u"ImputCons"_s);
    reload();
}
