// States that are chosen from the list, here or for other windows, and what is done with them.
#include "app/frmSelect.h"
#include "app/questions.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/recordTexts.h"
#include "production/frmTimeSheet.h"
#include "production/recordRights.h"

using namespace Qt::StringLiterals;

// An empty stamp means that no start is known, and the filter is told so by its third argument
// besides getting the stamp itself.
int frmTimeSheet::filterFor(const QString &timeUsage, const QString &stamp) const {
    bool needsInformer = false;
    return Tius::FilterType(program().person.Roles, timeUsage, stamp.isEmpty(), stamp, m_machine.PrShort,
                            needsInformer);
}

// "Next stop" may lead to one that is days old.
static QString startText(const Tstu &period) {
    // Stamps begin with the eight digits of the day, so equal beginnings mean today, where the
    // time alone is enough.
    const QString start = period.StartTime();
    const bool isToday = start.left(8) == VarnekUtiCommon::GetNowStamp().left(8);
    return isToday ? VarnekUtiCommon::StampToTimeText(start) : modMain::DateWithMidnight(start);
}

// The answer comes through the two functions of the chooser: take goes on with the chosen state,
// leave drops what was waiting for it. Both hold the action by value, so they don't depend on this
// call's variables.
void frmTimeSheet::chooseState(Action action, int filter) {
    const auto take = [this, action](const QString &timeUsage, int) {
        // Cleared before anything else, so that leaveChoice can't take this choice for a stop that
        // is still waiting.
        BytCreateStatus = NoNewState;
        bool hasLaunched = false;
        if (action == FillEntry)
            SelectTU(timeUsage, Tius::All);
        else
            SelectTUAndProceed(timeUsage, action, {}, hasLaunched);
    };
    const Chooser chooser{
        .window = this, .take = take, .leave = [this, action](int) { return leaveChoice(action); }};
    const Tstu *explained = action == ChangeSelected ? m_chosen.record() : nullptr;
    const bool hasChoices = the<frmSelect>().ChoicesBuildStatus(
        chooser, {.machine = StrId_Process,
                  .option = action,
                  .all = BolPTPFilter,
                  .allowConf = m_machine.AllowConf,
                  .filter = filter,
                  .explains = action == ChangeSelected,
                  .since = explained ? startText(*explained) : QString()});
    if (!hasChoices && action != FillEntry)
        BolEntryWasCancelled = true; // whoever waits for it
}

// False: the choice stays open.
bool frmTimeSheet::leaveChoice(Action action) {
    if (action == FillEntry)
        return true;
    // If this can't be sent, nothing is cleared yet, and the person can choose or leave once more.
    if (BytCreateStatus == MachineStops &&
        !Tstu::SendSwitched(StrId_Process, false, VarnekUtiCommon::GetNowStamp()))
        return false;
    BytCreateStatus = NoNewState;
    StrDateTimeToInsert.clear();
    BolEntryWasCancelled = true;
    return true;
}

bool frmTimeSheet::SelectTUAndProceed(const QString &timeUsage, Action action, const Proceeding &options,
                                      bool &hasLaunched) {
    // Taken and cleared in one go: a start that was meant for this choice can't get into the next
    // one, even if a step below fails.
    const QString stamp = std::exchange(StrDateTimeToInsert, {});
    SelectTU(timeUsage, Tius::All);
    QString comment;
    const auto proceed = [&] {
        // SelectTU has just set both m_accepted and BolTUReqCom. After a refused state the flag is
        // still that of an earlier one, so m_accepted is asked first.
        if (!options.keepsState && !m_accepted.isEmpty() && BolTUReqCom && !questions::askComment(comment))
            return false;
        if (action == ChangeSelected) {
            m_chosen.showAgain(); // times that somebody typed and left are none of the state's
            return ModifyTimeUsage(
                {.goToFirstFAI = true, .showInspections = options.showInspections, .comment = comment},
                hasLaunched);
        }
        if (action == FillEntry)
            return !m_accepted.isEmpty();
        const QString start = stamp.isEmpty() ? VarnekUtiCommon::GetNowStamp() : stamp;
        return insert({.start = start,
                       .startsNow = action == StartNow,
                       .showInspections = options.showInspections,
                       .skipCheckIn = options.skipCheckIn,
                       .keepsState = options.keepsState,
                       .comment = comment},
                      hasLaunched);
    };
    // Whoever waits reads these two flags, which are opposites after each attempt.
    BolEntryWasEntered = proceed();
    BolEntryWasCancelled = !BolEntryWasEntered;
    return BolEntryWasEntered;
}

// --- The two large buttons

void frmTimeSheet::justify() {
    const auto period = m_chosen.needed();
    if (!period || RefusesArchived(u"TSTU"_s, period->Id, period->StartTime()))
        return;
    // While a refresh is pending, the listed period may be outdated and is compared with the
    // stored one. Its own start as the limit still admits a stop that has ended meanwhile.
    if (!BolRefreshPending || unchanged(*period, period->StartTime()))
        chooseState(ChangeSelected, filterFor(period->Id_TU, {}));
}

void frmTimeSheet::startNew() {
    if (!clockIsTrusted())
        return;
    if (!showPresent())
        return;
    // After showPresent, so that the pending changes are read for the present shift and before
    // somebody chooses.
    if (BolRefreshPending)
        reload();
    chooseState(StartNow, filterFor({}, VarnekUtiCommon::GetNowStamp()));
}
