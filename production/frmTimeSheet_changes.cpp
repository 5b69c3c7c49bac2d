// Changes, inserts, deletes and divides periods: rights and questions. What follows a change of the time line
// stands in data/record/timeUsageChange.h.
#include "app/questions.h"
#include "app/recordLinks.h"
#include "app/screens.h"
#include "comm/trace.h"
#include "core/common/modCommon.h"
#include "core/common/unjustified.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/lang/confirmDeletion.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/gridBars.h"
#include "data/machine/Macs.h"
#include "data/machine/Tius.h"
#include "data/people/Pers.h"
#include "data/people/rights.h"
#include "data/realTime.h"
#include "data/record/periodNames.h"
#include "data/recordChanges.h"
#include "production/CheckIn.h"
#include "production/frmTimeSheet.h"
#include "production/recordRights.h"
#include "scheduling/scheduleFields.h"

#include <QScopeGuard>

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

// Runs one change at a time. Its questions let events run, so a second press could arrive in the
// middle of it; that one gets false and writes nothing.
bool frmTimeSheet::exclusively(const std::function<bool()> &change) {
    if (m_isChanging)
        return false;
    // While the list of causes has the keys, a disabled button gives its own away for good: "Enter" would
    // go on to the next stop.
    const auto end = qScopeGuard([this, keys = QPointer(focusWidget())] {
        enableCommands();
        // The widget was noted before the buttons were disabled. The pointer is null by now if it
        // was destroyed while the change ran.
        if (keys && !isActiveWindow())
            keys->setFocus();
    });
    // Declared after the guard above and therefore undone before it: when the guard calls
    // enableCommands(), m_isChanging is false again. In the other order the buttons would stay
    // disabled.
    const ScopedValue changing(m_isChanging, true);
    enableCommands();
    return change();
}

modMain::TimeUsageChange frmTimeSheet::changeOf(bool showInspections) {
    // Holds what changes have in common; start, end, comment and link are left to the caller. The
    // stamp is that of this call, so whoever asks questions afterwards has to renew it before
    // writing.
    modMain::TimeUsageChange change{.machine = StrId_Process,
                                    .stamp = GetNowStamp(),
                                    .timeUsage = txtTimeUsageId->text(),
                                    .shownAdvice = m_shownAdvice,
                                    .nowInWindow = isCurrentPeriod(),
                                    .syncWithErp = BolErpSync,
                                    .limit = StrDateTimeLimit};
    if (showInspections)
        change.showInspections = [this] { showNewInspections(StrId_Process, this); };
    return change;
}

// --- Questions and rules that changes share

bool frmTimeSheet::mayBecomeProduction(const QString &start, const QString &refusal) {
    bool needsInformer = false;
    // Only a state of type production is examined here; others pass at once. Modifying passes the
    // period's old start, inserting the new one. needsInformer is filled by FilterType() and picks
    // the message below.
    if (BytTUType != Tius::Production || Tius::FilterType(program().person.Roles, {}, false, start,
                                                          m_machine.PrShort, needsInformer) == Tius::All)
        return true;
    if (CurrentPerson().HasRole(Pers::EntersProductionTime))
        VarnekLan::ShowMessage(u"ProductionTimeTooOld"_s, modCommon::SecondsToDurationText(m_machine.PrShort),
                               VarnekLan::TranslateText(u"Processes"_s),
                               VarnekLan::TranslateText(u"lblPrShort"_s));
    else
        VarnekLan::ShowMessage(needsInformer ? u"NotManualProdInformer"_s : refusal);
    return false;
}

// Some states may begin only when the machine's quantities are recorded.
bool frmTimeSheet::needsResults(bool isLatest) {
    const QString &ownMachine = CurrentPerson().Id_Proc;
    // Asked only for the latest state of the current period, and only of people without a machine
    // of their own or with this one. Somebody who belongs to another machine is not held up.
    return BolTUReqRes && isCurrentPeriod() && isLatest &&
           (ownMachine.isEmpty() || ownMachine == StrId_Process) &&
           modGUI_Uti::ScheduleNeedsResults(this, StrId_Process);
}

// What is asked before a state begins.
bool frmTimeSheet::complete(modMain::TimeUsageChange &change, const QString &comment, bool isLatest) {
    // A comment that the caller brings along replaces the question; otherwise the answer is put
    // into change.comment. False ends the change before anything is written.
    change.comment = comment;
    change.notifyResponsibles = BolTUReqCom;
    return (!BolTUReqCom || !comment.isEmpty() || questions::askComment(change.comment)) &&
           !needsResults(isLatest);
}

bool frmTimeSheet::tellRefusal(const Tstu &period, const Tstu::Edit &edit) const {
    if (RefusesArchived(u"TSTU"_s, period.Id, period.StartTime()))
        return true;
    const PersonState &person = program().person;
    // True from CheckIfOwner() means an objection here, not ownership. The result of tellRefusal()
    // goes the same way: true is a refusal that the person has been told.
    if (!period.CheckIfOwner(edit, m_machine.LockRec, m_machine.Id_StTU, person.Id, person.Roles))
        return false;
    modMain::TellNotOwner(period.Id_Author);
    return true;
}

// Somebody else may have been faster: the list shows what there is now.
bool frmTimeSheet::showRefused() {
    // Reads the list again only if the database answered. The result is false in either case, so
    // that callers can return it as their own.
    if (wasAnswered())
        reload();
    return false;
}

// --- Changing

// Nobody knows yet when the present state ends.
static bool tellToCome(const QString &stamp) {
    if (stamp <= GetNowStamp())
        return false;
    VarnekLan::ShowMessage(u"FuturDateTimeNotAllowed"_s);
    return true;
}

// Times that somebody typed: none is still to come, and the period lasts.
static bool mayLast(const QString &start, const QString &end) {
    // Only equal times are refused here; callers hand both to ValidatePeriod() as well. Testing
    // the later of the two covers both, and with an empty end that is the start.
    if (start != end)
        return !tellToCome(std::max(start, end));
    VarnekLan::ShowMessage(u"GreaterEnd"_s);
    return false;
}

// A start that somebody typed lies within the shown period, and not in hours that are closed to him.
bool frmTimeSheet::mayBegin(const QString &start) {
    // ValidatePeriod() answers true when it objects, hence the false.
    if (modMain::ValidatePeriod({.start = start, .windowStart = StrDateTime, .windowEnd = StrDateTimeLimit},
                                shaSelect))
        return false;
    // A supervisor may begin in locked hours, but the test for history below holds for him too.
    const bool isLocked =
        !CurrentPerson().HasRole(Pers::Supervisor) && Tstu::IsLocked(start, m_machine.LockRec);
    if (!isLocked && !realTime::isHistory(start))
        return true;
    VarnekLan::ShowMessage(u"NotOwnerIns"_s);
    return false;
}

// What the entries make of the period. False: nothing, or what the person may not.
bool frmTimeSheet::takeEntries(const ListedPeriod &period, modMain::TimeUsageChange &change) {
    // The entries go into a copy, so that period keeps its former times for the comparisons below.
    ListedPeriod now = period;
    if (!m_chosen.entries.take(now))
        return false;
    change.start = now.StartTime();
    change.end = now.EndTime;
    const bool startStays = change.start == period.StartTime();
    const bool endStays = change.end == period.EndTime;
    if ((startStays && endStays && change.timeUsage == period.Id_TU) ||
        tellRefusal(period, {txtStartTime->text(), txtEndTime->text(), change.timeUsage}) ||
        !mayBecomeProduction(period.StartTime(), u"NotOwner"_s))
        return false;
    // Only what was altered is tested, because an unaltered start may lie before the window. Take
    // a stop from 05:50 in a window from 06:00: a new state alone skips mayBegin(), mayLast() and
    // MayReplace(), while a new end skips only mayBegin(). The highest stamp as windowEnd leaves
    // the first ValidatePeriod() without an upper limit; the second one limits a new end.
    return (startStays || mayBegin(change.start)) &&
           ((startStays && endStays) || mayLast(change.start, change.end)) &&
           !modMain::ValidatePeriod(
               {.start = change.start, .end = change.end, .windowEnd = u"99999999999999"_s}, shaSelect) &&
           (endStays || !modMain::ValidatePeriod({.end = change.end,
                                                  .windowStart = StrDateTime,
                                                  .windowEnd = latestEndOfStop(),
                                                  .skipStart = true},
                                                 shaSelect)) &&
           ((startStays && endStays) || modMain::MayReplace(change, period));
}

bool frmTimeSheet::ModifyTimeUsage(const Modification &options, bool &hasLaunched) {
    const auto period = m_chosen.needed();
    if (!period)
        return false;
    if (!mayUseState())
        return false;
    modMain::TimeUsageChange change = changeOf(options.showInspections);
    return takeEntries(*period, change) && exclusively([&] {
               CheckIn checkIn;
               // The check-in is asked for first but applied only after all questions, so that a
               // cancelled one leaves nothing behind. listed() counts from 1, so the size of the
               // list names its last period: with five periods, listed(5) reads index 4.
               if (!checkIn.ask(StrId_Process) ||
                   !complete(change, options.comment, period->Id == listed(int(m_periods.size())).Id))
                   return false;
               const ui::WaitCursor wait(this);
               const bool keepsEnd = change.end == period->EndTime;
               const auto stored =
                   checkIn.apply() ? unchanged(*period, keepsEnd ? change.start : QString()) : std::nullopt;
               // A running period may have ended while the questions were open. Its stored end is
               // taken over, or the empty one read earlier would make it run again.
               if (stored && keepsEnd)
                   change.end = stored->EndTime;
               change.stamp = GetNowStamp();
               if (!stored)
                   return false;
               if (!modMain::ModifyPeriod(*stored, change, hasLaunched))
                   return showRefused();
               showStored([&] { LoadGrid({.selectFirstFAI = options.goToFirstFAI, .noStateFlash = true}); });
               showChosen(); // as it was stored
               m_chosen.release();
               showBadge(period->Id); // of what was changed, though the next stop may be selected
               return true;
           });
}

// --- Inserting

// Without a start the state follows the present one, at the time that is given as its end.
bool frmTimeSheet::insertNext() {
    const bool hasEnd = !txtEndTime->text().isEmpty();
    // Without a start both an end and the current period are needed. If the end is there but the
    // period is past, it is the start that is missing.
    if (!hasEnd || !isCurrentPeriod()) {
        return refuseMissing(hasEnd ? txtStartTime : txtEndTime);
    }
    constexpr int secondsOfDay = 24 * 3600;
    const QString now = GetNowStamp();
    // For a window from 22:00, a typed 01:00 that is read as the same day lies before the window.
    // Adding 86400 seconds makes it 01:00 of the next day.
    QString limit = endOfTime(txtEndTime->text(), now);
    if (limit < StrDateTime) // behind the next midnight
        limit = StampAfter(limit, secondsOfDay);
    if (limit <= now) { // the past would change at once
        modGUI_Uti::SafeSetFocus(txtEndTime);
        VarnekLan::ShowMessage(u"GreaterEnd"_s);
        return false;
    }
    if (!Macs::TimeUsageNextUpdate(StrId_Process, txtTimeUsageId->text(), limit)) {
        record::tellRefused(VarnekLan::TranslateText(u"ImputTIUS"_s).toLower() + u" 5"_s);
        return false;
    }
    ShowNextTimeUsage();
    return true;
}

bool frmTimeSheet::mayInsertTyped(const modMain::TimeUsageChange &change) {
    // Both times are new here, so no test is left out as in takeEntries(). MayReplace() comes
    // last, when the times themselves are in order.
    return mayBegin(change.start) && mayLast(change.start, change.end) &&
           !modMain::ValidatePeriod({.start = change.start,
                                     .end = change.end,
                                     .windowStart = StrDateTime,
                                     .windowEnd = latestEndOfStop()},
                                    shaSelect) &&
           modMain::MayReplace(change);
}

bool frmTimeSheet::isLatest(const QString &start) const {
    // The search begins one second after start, so the period that begins there doesn't count as
    // its own successor: for 12:00:00 it looks from 12:00:01. One row is enough to know.
    const EdbRows following({.table = u"TSTU"_s,
                             .fields = u"Id"_s,
                             .where = machineRange(StrId_Process, StampAfter(start, 1)),
                             .limit = 1});
    return !following;
}

bool frmTimeSheet::insert(const Insertion &options, bool &hasLaunched) {
    // An empty start stands for the typed entries. Callers that bring a stamp skip the checks of
    // the entries.
    const bool isTyped = options.start.isEmpty();
    const auto prepare = [this] {
        ResetEntryFields(); // a stop without a cause may have been chosen
        SetEditPanel(true);
    };
    if (isTyped && !m_chosen.entries.check())
        return false;
    if (isTyped && m_chosen.isLeftBy(txtStartTime) &&
        !followShift(txtStartTime->text().trimmed(), {{txtTimeUsageId, txtStartTime, txtEndTime}}, prepare))
        return false;
    if (!mayUseState())
        return false;
    // Its time would count twice where the present one belongs to somebody else.
    if (isTyped && m_chosen.record() && !m_chosen.entries.differsFrom(*m_chosen.record()))
        return ModifyTimeUsage({.showInspections = options.showInspections, .comment = options.comment},
                               hasLaunched);
    // The way over to ModifyTimeUsage() has to stay outside: that method calls exclusively()
    // itself and would get false in here.
    return exclusively([&] {
        CheckIn checkIn;
        if (!options.skipCheckIn && !checkIn.ask(StrId_Process)) {
            VarnekCom::SendTrace(u"MyInsert"_s, u"CheckIfIn_GUI = false"_s);
            return false;
        }
        if (isTyped && txtStartTime->text().isEmpty())
            return insertNext();

        modMain::TimeUsageChange change = changeOf(options.showInspections);
        // With startsNow the start is fixed before the questions, so the state begins when it was
        // requested and not when the last answer came.
        change.start = options.startsNow ? GetNowStamp() : isTyped ? EntryStartStamp() : options.start;
        if (isTyped)
            change.end = endOfTime(txtEndTime->text(), change.start);
        change.followsLatest = !isTyped;
        Tstu present; // goes on where an order begins
        // A typed period always counts as a change; a given start only where no state is found or
        // another one. If "A" runs and "A" is given again, the production test is skipped, and
        // with keepsState the link is carried over and complete() is skipped too.
        const bool changes = isTyped || !present.GetStatusByTime(StrId_Process, change.start) ||
                             present.Id_TU != change.timeUsage;
        const bool isKept = options.keepsState && !changes;
        if (isKept)
            change.link = present.Link;
        if ((isTyped && !mayInsertTyped(change)) ||
            (changes && !mayBecomeProduction(change.start, u"NotOwnerIns"_s)) ||
            (!isKept && !complete(change, options.comment, isLatest(change.start))))
            return false;
        const ui::WaitCursor wait(this);
        if (!checkIn.apply())
            return false;
        change.stamp = GetNowStamp();
        // An empty id means that nothing was stored.
        if (modMain::ChangeMachineTimeUsage(change, hasLaunched).id.isEmpty())
            return showRefused();
        // Released before loading, because LoadGrid() keeps what is chosen and the new period
        // should come into view instead.
        m_chosen.clear();
        showStored([this] { LoadGrid({.scrollToEnd = true}); });
        ResetEntryFields();
        return true;
    });
}

// --- Deleting and dividing

bool frmTimeSheet::deleteSelected() {
    const auto period = m_chosen.needed();
    if (!period)
        return false;
    if (tellRefusal(*period, {.newTimeUsage = period->Id_TU, .deletes = true}))
        return false;
    return exclusively([&] {
        CheckIn checkIn;
        const QString comment = modMain::commentsOn({*period}).value(period->Id);
        if (!checkIn.ask(StrId_Process) ||
            !VarnekLan::ConfirmsDeletion({modMain::periodName(period->place(), comment)}))
            return false;
        const ui::WaitCursor wait(this);
        // Without a second argument even an end that was added meanwhile counts as a change, so a
        // running period that has just ended is not deleted unseen.
        const auto stored = checkIn.apply() ? unchanged(*period) : std::nullopt;
        if (!stored)
            return false;
        if (!modMain::DeletePeriod(*stored, changeOf(false)))
            return showRefused();
        reload();
        return true;
    });
}

bool frmTimeSheet::divide() {
    const auto period = m_chosen.needed();
    if (!period)
        return false;
    // The period's own times and state are passed, as dividing alters neither. A running period
    // keeps an empty end.
    const QString end = period->EndTime.isEmpty() ? QString() : StampToTimeText(period->EndTime);
    if (tellRefusal(*period, {StampToTimeText(period->StartTime()), end, period->Id_TU}))
        return false;
    return exclusively([&] {
        CheckIn checkIn;
        if (!checkIn.ask(StrId_Process))
            return false;
        const std::optional<QString> at = askDivision(period->StartTime(), period->EndTime, shaSelect);
        if (!at)
            return false;
        const ui::WaitCursor wait(this);
        const auto stored = checkIn.apply() ? unchanged(*period) : std::nullopt;
        // changeOf() is called only after the question, so its stamp is fresh. Without a stored
        // record nothing is divided.
        const bool isDivided = stored && modMain::DividePeriod(*stored, *at, changeOf(false));
        // Needed also when dividing failed. Where the record had changed, unchanged() has already
        // read the list again.
        if (stored)
            reload();
        // A period from 08:00 to 10:00 divided at 09:00 passes 09:00 on. After a stop without a
        // cause the selection is left to the reload.
        if (isDivided && period->Id_TU != unjustified)
            chooseHalf(*at);
        return isDivided;
    });
}
