// The list of periods, and the stops in it that nobody has justified yet.
#include "app/gridColors.h"
#include "app/opinions.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/common/unjustified.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/ui/ShownTexts.h"
#include "core/ui/gridBars.h"
#include "core/ui/grids.h"
#include "data/machine/Macs.h"
#include "data/people/Pers.h"
#include "data/people/Shif.h"
#include "data/realTime.h"
#include "data/record/periodRows.h"
#include "data/recordChanges.h"
#include "data/recordValues.h"
#include "production/frmTimeSheet.h"

using namespace Qt::StringLiterals;
using modCommon::PresentColor;

namespace {

// Machines start again while somebody still looks for the cause of the stop.
bool hasOnlyEnded(const Tstu &stored, const Tstu &running) {
    // A period that already had an end in the list doesn't pass, nor does one whose start or state
    // was changed.
    return running.EndTime.isEmpty() && stored.MachDate == running.MachDate && stored.Id_TU == running.Id_TU;
}

} // namespace

// --- Rows as records

int frmTimeSheet::rowOf(const QString &id) const {
    // Searches from the latest period upwards. Row 0 is the header and stands for not found, also
    // when the grid has no rows at all.
    int row = mshTimeUsages->rows() - 1;
    while (row > 0 && listed(row).Id != id)
        --row;
    return std::max(row, 0);
}

// Returns the record as it is stored now if it may still be changed, else nothing, after reloading
// the list. With 10:00 as mayHaveEndedAfter, a running period that meanwhile ended at 10:05
// passes, and one that ended at 09:55 doesn't. An empty stamp allows no such difference.
std::optional<Tstu> frmTimeSheet::unchanged(const Tstu &period, const QString &mayHaveEndedAfter) {
    Tstu stored;
    const auto hasEndedAfter = [&](const QString &stamp) {
        return !stamp.isEmpty() && hasOnlyEnded(stored, period) &&
               (stored.EndTime.isEmpty() || stored.EndTime > stamp);
    };
    if (stored.GetRecord(period.Id) &&
        (record::isSameToPeople(stored, period) || hasEndedAfter(mayHaveEndedAfter)))
        return stored;
    reload();
    if (!BolRefreshPending) // else the database is away, and that was told
        VarnekLan::ShowMessage(u"ChangedElsewhere"_s);
    return {};
}

// --- Reading

void frmTimeSheet::emptyList() {
    // The periods and the chosen one go together with the rows, since listed() and rowOf() count
    // on both having the same order. Flashing stops until CheckPendingFailures starts it again.
    RecordingWindow::emptyList();
    m_periods.clear();
    m_chosen.clear();
    tmrFlash->setEnabled(false);
    m_colours.cancel();
}

// What the machine was in when the shift began is listed, too.
QString frmTimeSheet::listedSince() const {
    // The first period may have begun before the shift, say at 05:20 for a shift from 06:00; then
    // 05:20 is returned. Stamps sort as text.
    return m_periods.isEmpty() ? StrDateTime : std::min(StrDateTime, listed(1).StartTime());
}

void frmTimeSheet::LoadGrid(const Loading &options) {
    const ui::WaitCursor wait(this);
    // Read before the grid is cleared, which would lose the place that the person has scrolled to.
    const int top = mshTimeUsages->topRow();
    const modMain::PeriodRows shown{.machine = StrId_Process,
                                    .from = StrDateTime,
                                    .to = StrDateTimeLimit,
                                    .lookBack = true,
                                    .withHistory = true};
    const QList<ListedPeriod> found = modMain::LoadTimeUsages(u"TSTU"_s, shown, false);
    QStringList rows;
    for (const ListedPeriod &period : found)
        rows << period.cells;
    // Neither the grid nor m_periods has been touched so far, so the old list stays complete if
    // the new one may not be shown.
    if (!mayShow(rows))
        return;
    int firstFailure = 0;
    {
        const ui::RedrawOff quiet(*mshTimeUsages);
        mshTimeUsages->clear();
        for (int col = 0; col < mshTimeUsages->cols(); ++col)
            mshTimeUsages->setCellColors(0, col, -1, -1);
        VarnekUti::FillGridFromRows(rows, mshTimeUsages);
        // Grid row n is m_periods[n - 1]. The list is cut to the rows that the grid really took,
        // so that this holds for the last row, too, and it must be set before listed() is used
        // below.
        m_periods = found.first(std::min<qsizetype>(found.size(), mshTimeUsages->rows() - 1));
        modMain::ColourTimeUsageGrid(
            mshTimeUsages,
            {.timeUsage = StateColumn, .type = TypeColumn, .end = EndColumn, .link = LinkColumn});
        VarnekUti::AutoFitGridColumns(mshTimeUsages, {LinkColumn}, 0);
        const int last = mshTimeUsages->rows() - 1;
        for (int row = 1; options.selectFirstFAI && firstFailure == 0 && row <= last; ++row)
            firstFailure = listed(row).Id_TU == unjustified ? row : 0;
        // Goes back to where the person was, but not beyond the end: row 12 of a list that now has
        // 8 becomes 8. Without an earlier place the end is shown.
        if (last > 0)
            mshTimeUsages->setTopRow(options.scrollToEnd || top < 1 ? last : std::min(top, last));
    }
    // Stands outside the block, so that the grid is drawn again before a row is selected. A first
    // failure is only looked for on request; otherwise the former choice is followed.
    if (firstFailure > 0) {
        selectRow(firstFailure);
        m_chosen.release();
    } else {
        followChosen();
    }
    CheckPendingFailures(options.noStateFlash);
    ShowNextTimeUsage();
}

// --- Selecting

// The entries show what others have made of the period, and keep what this person has typed.
void frmTimeSheet::followChosen() {
    // Kept before follow() replaces the record, for only the old state shows whether somebody else
    // has changed it.
    const QString state = m_chosen.record() ? m_chosen.record()->Id_TU : QString();
    m_chosen.follow(m_periods);
    const Tstu *period = m_chosen.record();
    const int row = period ? rowOf(period->Id) : 0;
    mshTimeUsages->setRow(row);
    cmdURL->hide();
    graRecommendation->hide();
    // An empty state means that nothing was chosen before, so entries for something new are left
    // alone.
    if (!period)
        return state.isEmpty() ? void() : ResetEntryFields(); // it is gone
    mshTimeUsages->ensureRowVisible(row);
    if (period->Id_TU != state && !ShownTexts::isTyped(txtTimeUsageId))
        showState();
    showAbout(*period);
}

void frmTimeSheet::selectRow(int row) {
    modGUI_Uti::SelectGridRow(mshTimeUsages, row);
    rowPressed(row, LinkColumn, 0);
}

// The one that begins there has no cause yet: the next press is for it.
void frmTimeSheet::chooseHalf(const QString &start) {
    // Finds the period by its exact start, and does nothing if the reloaded list has none there.
    // The added 1 is for the header row.
    const auto half = std::ranges::find(m_periods, start, &ListedPeriod::StartTime);
    if (half == m_periods.end())
        return;
    selectRow(int(half - m_periods.begin()) + 1);
    m_chosen.release();
}

bool frmTimeSheet::selectRecord(const QString &id) {
    const int row = rowOf(id);
    if (row > 0)
        selectRow(row);
    return row > 0;
}

void frmTimeSheet::rowPressed(int row, int, int) {
    if (row > m_periods.size())
        return;
    const ui::WaitCursor wait(this);
    VarnekUti::KeepGridRowInView(mshTimeUsages);
    m_chosen.choose(m_periods[row - 1]);
    showChosen();
    showAbout(*m_chosen.record());
}

void frmTimeSheet::showAbout(const Tstu &period) {
    cmdURL->setVisible(!modMain::GetFieldValueById(period.Id_TU, u"TiUs"_s, u"Id"_s, u"URL"_s).isEmpty());
    showBadge(period.Id);
}

void frmTimeSheet::showBadge(const QString &period) {
    // Remembers which period the badge was last asked for.
    m_advised = period;
    modGUI_Uti::ShowLevelBadge(graRecommendation, u"TSTU"_s + period);
}

// --- Stops without a cause

// The button for them flashes, more urgently when one will soon be out of reach. The one for the next stop
// shows supervisors the colour of the machine's state.
void frmTimeSheet::CheckPendingFailures(bool noStateFlash) {
    constexpr double urgentPartOfDays = 0.875;
    constexpr double urgentPartOfLock = 0.75;
    const Pers &person = CurrentPerson();
    const QDateTime now = Regional::SafeNow();
    // Supervisors have no lock, and 0 takes the second condition out of isUrgent.
    const int lock = person.HasRole(Pers::Supervisor) ? 0 : m_machine.LockRec;
    const auto isUrgent = [&](const QDateTime &start) {
        const qint64 minutes = now.toSecsSinceEpoch() / 60 - start.toSecsSinceEpoch() / 60;
        // With 8 days of RealTimeDays a stop is urgent from the 7th day on, counted by calendar
        // days. With a lock of 120 minutes it is urgent after 90. Either is enough.
        return double(start.date().daysTo(now.date())) >=
                   urgentPartOfDays * program().options->RealTimeDays ||
               (lock != 0 && double(minutes) >= urgentPartOfLock * lock);
    };
    // A negative colour means that the button doesn't flash.
    LngFailureFlashColour = -1;
    for (int row = 1; row < mshTimeUsages->rows(); ++row) {
        if (listed(row).Id_TU != unjustified || realTime::isHistory(listed(row).StartTime()))
            continue;
        const bool urgent = isUrgent(VarnekUtiCommon::StampToDate(listed(row).StartTime()));
        LngFailureFlashColour = PresentColor(urgent ? modCommon::RED : modCommon::YELLOW);
        // One urgent stop decides the colour. Going on could turn red back into yellow at a later,
        // harmless row.
        if (urgent)
            break;
    }

    if (noStateFlash || !person.HasRole(Pers::WorksOutsideShift)) {
        LngStateFlashColour = -1;
    } else {
        // The first function reads the record with its own copy of the machine, the second takes
        // the result. Until then the former colour stays.
        m_colours.ask(
            [machine = StrId_Process] {
                Macs state;
                state.GetRecord_Colours(machine);
                return state;
            },
            [this](const Macs &state) {
                const int role = CurrentPerson().HasRole(Pers::Supervisor) ? state.Ti2_Col : state.Ti1_Col;
                // A role of 0 means that the state has no colour, so nothing flashes.
                LngStateFlashColour = role == 0 ? -1 : PresentColor(role);
            });
    }
    tmrFlash->setEnabled(true);
}

void frmTimeSheet::flash() {
    constexpr int ticksOfReading = 4;
    if (!visible())
        return;
    showRunningTime();
    // Four ticks only flash; the fifth starts the count again and looks anew, because stops become
    // urgent with time even if no record changes.
    if (++BytFlashTick > ticksOfReading) {
        BytFlashTick = 0;
        CheckPendingFailures(false);
    }
    const int usual = PresentColor(modCommon::BUTTON);
    const auto toggle = [usual](TarskButton *button, int colour) {
        // The usual colour is put back at once, also on a hidden button, so that none stays
        // coloured when its reason is gone.
        if (colour < 0)
            button->setBackColor(usual);
        else if (button->visible() && button->enabled())
            button->setBackColor(button->backColor() == usual ? colour : usual);
    };
    toggle(cmdTUJust, LngFailureFlashColour);
    // Has the state's colour only while no stop waits for a cause, so the two buttons never flash
    // together.
    toggle(cmdNextFAI, LngFailureFlashColour < 0 ? LngStateFlashColour : -1);
}

// The present state becomes longer while somebody looks at it.
void frmTimeSheet::showRunningTime() {
    const int last = mshTimeUsages->rows() - 1;
    // Only the last period can be the present one, and with an end it has its final duration.
    if (last < 1 || !listed(last).EndTime.isEmpty())
        return;
    const QString duration = modCommon::SecondsToMinSecText(modMain::secondsSoFar(listed(last)));
    const bool isLonger = duration.size() > mshTimeUsages->cellText(last, DurationColumn).size();
    mshTimeUsages->setCellText(last, DurationColumn, duration);
    // Fitting the columns at each tick would be wasted work, so it is done only when the text has
    // more characters.
    if (isLonger)
        VarnekUti::AutoFitGridColumns(mshTimeUsages, {LinkColumn}, 0);
}

void frmTimeSheet::showNextFailure() {
    if (BolRefreshPending)
        reload();
    // Begins below the selected row, so repeated presses go from stop to stop. Without a selection
    // that is row 1.
    for (int row = mshTimeUsages->row() + 1; row < mshTimeUsages->rows(); ++row) {
        if (listed(row).Id_TU == unjustified)
            return selectRow(row);
    }
    const bool seesOtherShifts = CurrentPerson().HasRole(Pers::WorksOutsideShift);
    if (!seesOtherShifts && !isCurrentPeriod()) { // the shift has ended since the window was opened
        // Showing the present shift may already have chosen a period; then that is the answer, and
        // no message follows.
        if (!showPresent() || m_chosen.record())
            return;
    }
    const QString first = seesOtherShifts ? firstFailure() : QString();
    if (first.isEmpty()) {
        // Nothing found may also mean that the database didn't answer. Then that is told, and not
        // that there are no more stops.
        if (!VarnekUti::TellUnanswered({}))
            VarnekLan::ShowMessage(u"NoMoreFAIs"_s);
        return;
    }
    const Shif::Period shift = Shif::PeriodAt(StrId_Process, VarnekUtiCommon::StampToDate(first));
    // The stop may lie in another shift, so the window moves to the whole shift around its start.
    ShowIt({.machine = StrId_Process,
            .from = shift.from(),
            .to = shift.to(),
            .refresh = true,
            .ignoreHistory = true});
}

// Of those that the person may still justify.
QString frmTimeSheet::firstFailure() const {
    const QString now = VarnekUtiCommon::GetNowStamp();
    const bool mayAll = CurrentPerson().HasRole(Pers::Supervisor) || m_machine.LockRec == 0;
    // For those with a lock the search reaches back as far as the lock does: 90 minutes are 5400
    // seconds before now.
    const QString since =
        mayAll ? u"00000000000000"_s : VarnekUtiCommon::StampAfter(now, -60 * qint64(m_machine.LockRec));
    return Tstu::MachFindFirstFAI(StrId_Process, since, now);
}
