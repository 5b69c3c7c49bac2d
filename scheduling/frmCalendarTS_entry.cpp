// Entering and deleting planned states.
#include "app/frmSelect.h"
#include "app/questions.h"
#include "core/common/Regional.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/lang/confirmDeletion.h"
#include "core/system/ProgramState.h"
#include "data/machine/Mach.h"
#include "data/machine/plannedCalendar.h"
#include "data/order/calendarChange.h"
#include "data/people/Pers.h"
#include "data/people/rights.h"
#include "data/record/Regi.h"
#include "data/record/Tstu.h"
#include "data/record/maxTime.h"
#include "data/record/periodNames.h"
#include "data/recordChanges.h"
#include "platform/regional.h"
#include "production/productionEntry.h"
#include "scheduling/frmCalendarTS.h"

using namespace Qt::StringLiterals;

namespace {

const QString planned = QLatin1StringView(Tstu::Planned);

// A date with its time; empty: the person left.
QString askMoment(const QString &key, const QString &proposal) {
    const QString text = VarnekLan::TranslateText(key);
    constexpr int longest = 19;
    const EntryAnswer answer =
        the<frmEnterNumber>().InputForm({.prompt = text,
                                         .title = text,
                                         .type = VarnekUtiCommon::DateTimeWithSecondsValue,
                                         .maxLength = longest,
                                         .proposal = Regional::ToDateStd(proposal)});
    // A stamp, so that askPeriod can compare two of them as text.
    return answer.cancelled || answer.text.isEmpty() ? QString()
                                                     : Regional::StdDateToYYYYMMDDhhmmss(answer.text);
}

void tellNotStored(const QString &reason) {
    record::tellRefused(VarnekLan::TranslateText(u"ImputTIUS"_s), reason);
}

// What holds for many machines.
void tellOnce(QSet<QString> &told, const QString &key, const QStringList &texts = {}) {
    // The texts belong to what is remembered: a limit of 120 minutes on two machines is told once,
    // one of 90 on a third is told as well.
    const QString message = key + texts.join(u' ');
    if (!told.contains(message))
        VarnekLan::ShowMessage(key, texts.value(0), texts.value(1));
    told << message;
}

} // namespace

// Only planned maintenance, breaks and closed times take their time from the orders.
bool frmCalendarTS::isWorkedIn(const QString &machine, const QString &timeUsage, const Period &period) {
    const auto states =
        Tstu::MachGetStatusIntervals(planned, machine, period.start, period.end, Tstu::Productive);
    return std::ranges::find(states, timeUsage, &Tstu::Interval::timeUsage) != states.end();
}

void frmCalendarTS::chooseState() {
    const ui::WaitCursor wait(this);
    // The choice comes back through take, which runs the whole entry; nothing is stored here.
    the<frmSelect>().ChoicesBuildStatus(
        {.window = this, .take = [this](const QString &timeUsage, int) { InsertFutureStatus(timeUsage); }},
        {.machine = machine(), .all = modMain::UserHasLineRole(Pers::Administrator, line())});
}

// At the times of the selected state, else from now on.
std::optional<frmCalendarTS::Period> frmCalendarTS::askPeriod(const QString &timeUsage) const {
    const bool isSelected = m_selected >= 0;
    const QString start =
        askMoment(u"DateTimeStart"_s, isSelected ? m_selectedPeriod.start : VarnekUtiCommon::GetNowStamp());
    if (start.isEmpty())
        return {};
    QString next;
    // A selected state brings its own end. Otherwise the proposal is the start plus the longest
    // time, 90 minutes becoming 5400 seconds, or empty when longest is not above 0.
    const int longest = isSelected ? 0 : Mach::GetMaxTimeAndNext(machine(), timeUsage, next);
    const QString proposal = isSelected    ? m_selectedPeriod.end
                             : longest > 0 ? VarnekUtiCommon::StampAfter(start, longest * 60LL)
                                           : QString();
    const QString end = askMoment(u"DateTimeEnd"_s, proposal);
    if (end.isEmpty())
        return {};
    if (end > start)
        return Period{start, end};
    VarnekLan::ShowMessage(u"DateCompare"_s);
    return {};
}

void frmCalendarTS::InsertFutureStatus(const QString &timeUsage) {
    // The questions come first, so leaving one of them stores nothing. Period and comment then
    // hold for all the chosen machines.
    const std::optional<Period> period = askPeriod(timeUsage);
    Tius state;
    if (!period || !state.GetRecord(timeUsage))
        return;
    QString comment;
    if (state.ReqCom != 0 && !questions::askComment(comment))
        return;
    const ui::WaitCursor wait(this);
    QSet<QString> told;
    bool ordersGoOn = false;
    for (const QString &one : machines()) {
        // Each machine has its own transaction: after a failure the ones before it stay planned
        // and the rest are not tried.
        if (!plan(one, timeUsage, *period, comment, told))
            break;
        // Asked after plan, so that the intervals can contain the new state. Work is expected in a
        // state of type Production, which needs no message.
        ordersGoOn |= state.TUType != Tius::Production && isWorkedIn(one, timeUsage, *period);
    }
    showMoment(VarnekUtiCommon::StampToDate(period->start));
    if (ordersGoOn)
        VarnekLan::ShowMessage(u"PlannedStateMovesNoOrder"_s, state.DescByLang(program().person.Lang));
}

// The calendar may stand at other hours of another week.
void frmCalendarTS::showMoment(const QDateTime &moment) {
    const int hour = moment.time().hour();
    // With the bar at 6 and 8 hours, 14 is still in view and 15 moves the bar to it.
    if (hour < scrVert->value() || hour > scrVert->value() + m_shiftHours)
        scrVert->setValue(hour);
    txtDateFrom->setText(localform::shortDate(moment));
    refresh();
}

// False when it could not be stored: nobody wants to hear that once for each machine.
bool frmCalendarTS::plan(const QString &machine, const QString &timeUsage, const Period &period,
                         const QString &comment, QSet<QString> &told) {
    const modMain::LimitedPeriod limited =
        modMain::GetMachineMaxTimeAndNext(machine, timeUsage, period.start, period.end);
    // The period is too long for this machine: it is told and skipped, and true lets the others go
    // on. 7200 seconds are told as 120 minutes.
    if (limited.isCut()) {
        tellOnce(told, u"MaxTime"_s, {timeUsage, QString::number(limited.secs / 60)});
        return true;
    }
    const Tstu::Place place{.machine = machine,
                            .start = period.start,
                            .end = period.end,
                            .timeUsage = timeUsage,
                            .author = program().person.Id};
    QString id;
    QString reason;
    // Set only for a conflict, to tell it apart from a failure to store: a conflict does not end
    // the loop over the machines.
    std::optional<Tstu::Place> inTheWay; // planned by another person
    // The state is inserted first, as TimeUsagesAdjust works on its record. A state in the way
    // then makes the step fail as a whole, although an id was given.
    const auto insert = [&] {
        // showMessage is off because the reason is told after the transaction, by tellNotStored.
        id = Tstu::Insert(VarnekUtiCommon::GetNowStamp(), place, {.dbTable = planned, .showMessage = false},
                          {}, &reason);
        if (id.isEmpty())
            return false;
        Tstu state;
        state.FillRecord(id, place);
        inTheWay = state.TimeUsagesAdjust({.dbTable = planned}).inTheWay;
        return !inTheWay;
    };
    const bool isStored = runInTransaction(
        [&] {
            // Both steps share one transaction, so the state is not kept without the renewed plan
            // of its machine.
            return modScheOperations::changeCalendar(machine, insert, &reason) &&
                   plannedCalendar::renew(&reason, {machine}); // all other time would count as closed
        },
        &reason);
    // Asked first, because isStored is false in this case as well.
    if (inTheWay)
        tellOnce(told, u"TimeTaken"_s, {modMain::periodNameWithAuthor(*inTheWay)});
    else if (!isStored)
        tellNotStored(reason);
    else if (!comment.isEmpty())
        tellComment(machine, comment, id);
    return isStored || inTheWay;
}

void frmCalendarTS::tellComment(const QString &machine, const QString &comment, const QString &id) const {
    QStringList persons;
    Pers::ResponsiblesActive(machine, line(), program().person.Id, Pers::SchedulesAreas, persons);
    // Without a responsible person one entry is still written, with an empty Destination.
    if (persons.isEmpty())
        persons << QString();
    for (const QString &person : std::as_const(persons)) {
        Regi entry;
        entry.DateTime = VarnekUtiCommon::GetNowStamp();
        entry.Level = Regi::Comment;
        entry.Id_Mach = machine;
        entry.Subject = comment;
        entry.Destination = person;
        // Table name and id together point to the planned state.
        entry.Link = planned + id;
        entry.Id_Author = program().person.Id;
        // A failure is told and the next person's entry still tried; the state itself is stored
        // already.
        if (QString reason; !entry.Insert(nullptr, &reason))
            tellNotStored(reason);
    }
}

// Of all its machines, after one question.
void frmCalendarTS::deleteSelected() {
    if (m_selected < 0)
        return;
    // A copy, as each refresh replaces m_states, to which m_selected is the index.
    const weekOfStates::State chosen = m_states[m_selected];
    Tstu first;
    // The first id gives the usage and the times for the question; the deletion below reads each
    // state for itself.
    if (!first.GetRecord(chosen.ids.first(), planned)) {
        tellGone();
        return refresh();
    }
    // Another machine may be chosen above the calendar already.
    const QString name =
        u"%1 (%2)"_s.arg(first.Id_TU, VarnekLan::FirstNames(chosen.machines).replace(u'\n', u", "_s));
    if (VarnekLan::ShowMessage(u"AskConfirmDelByDate"_s, name, Regional::ToDateStd(first.StartTime()),
                               Regional::ToDateStd(first.EndTime)) != VarnekLan::Yes)
        return;
    QString reason;
    QStringList byPersons;
    const bool isDeleted = runInTransaction(
        [&] {
            byPersons.clear();
            const auto remove = [&](const QString &id) {
                Tstu state;
                // One that is already gone counts as deleted, so the others still go.
                if (!state.GetRecord(id, planned))
                    return true;
                // Machines where only states of CENTRAL are deleted are not planned again.
                if (state.Id_Author != u"CENTRAL")
                    byPersons << state.Id_Process();
                return modScheOperations::changeCalendar(
                    state.Id_Process(), [&] { return state.Delete(planned, &reason); }, &reason);
            };
            // all_of stops at the first failure, and then no plan is renewed; the false fails the
            // transaction for all the machines together.
            return std::ranges::all_of(chosen.ids, remove) &&
                   (byPersons.isEmpty() || plannedCalendar::renew(&reason, byPersons));
        },
        &reason);
    if (!isDeleted)
        tellNotStored(reason);
    // Also after a failure: the calendar shows what is stored, and the selection ends.
    refresh();
}
