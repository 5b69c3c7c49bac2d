/*
 * Keeps the periods of a machine joined when one of them is placed, changed or taken away. It
 * looks up what precedes and what follows the place, then moves, ends, reopens or deletes those
 * neighbours, or fills the time between with a period of its own. Neighbours that the user may not
 * touch stay as they are, and the result tells the caller so. The search has to come before the
 * changes, because the steps decide from the neighbours it has stored. The changes share one
 * transaction, begun by the first of them and committed at the end; advice on changed records
 * follows after that.
 */
#include "core/common/unjustified.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/system/ProgramState.h"
#include "data/machine/Tius.h"
#include "data/people/rights.h"
#include "data/record/Tstu.h"
#include "data/record/maxTime.h"
#include "data/record/timeUsageChange_steps.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::GetNowStamp;
using VarnekUtiCommon::SecondsBetween;

namespace {

// Records that begin and end in the same second hold no time.
bool holdsTime(const Tstu &period) {
    return period.EndTime != period.StartTime();
}

// Does it end later? An open period ends after all others.
bool endsAfter(const Tstu &period, const QString &moment) {
    return period.EndTime.isEmpty() || period.EndTime > moment;
}

// Holds the caller's record and options by reference, so both must outlive it. It is good for one
// run or one query: the neighbours, covered periods and notes it gathers are not reset.
class Adjuster {
public:
    Adjuster(Tstu &placed, const Tstu::AdjustOptions &options)
        : m_placed(placed), m_options(options), m_machine(placed.Id_Process()), m_start(placed.StartTime()),
          m_isGone(options.deleting || placed.Id.isEmpty()),
          // Planned states leave gaps; only what overlaps has to give way.
          m_mayLeaveGaps(options.dbTable == QLatin1String(Tstu::Planned)) {}

    // False when a change was refused: then none may stay. Throws when the database does.
    bool run() {
        findFollowing();
        findPrevious();
        // Judged before any change, since endPlaced() may rewrite the end that surrounds()
        // compares.
        result.statusIsActual = !m_following && !surrounds();
        // Inside a longer previous period the following one needs no change, because
        // adjustPrevious() puts a remainder in front of it. Otherwise the following side goes
        // first: it may move the end of the placed period.
        const bool done = m_isGone ? fillPlace() : (surrounds() || adjustFollowing()) && adjustPrevious();
        if (!done || !deleteCovered())
            return false;
        if (m_transaction)
            m_transaction->commit();
        return true;
    }

    // Answers in advance what placing the period would delete, without writing. The list is empty
    // when nothing is covered, but also when one of the covered periods or an overlapping
    // neighbour may not be changed.
    QList<Tstu> covered() {
        m_isGone = false; // it may have no id yet
        findFollowing();
        findPrevious();
        m_covered.removeIf([](const Tstu &other) { return !holdsTime(other); });
        const bool reachesBehind =
            m_following && !m_placed.EndTime.isEmpty() && m_following->StartTime() < m_placed.EndTime;
        const bool isRefused =
            std::ranges::any_of(m_covered, [this](const Tstu &other) { return !givesWay(other); }) ||
            (reachesBehind && !mayBeShortened(*m_following)) ||
            (m_previous && m_previous->EndTime > m_start && !mayBeShortened(*m_previous));
        return isRefused ? QList<Tstu>() : m_covered;
    }

    Tstu::Adjusted result;
    QStringList changedIds;

private:
    // --- What stands around the place

    QList<Tstu> load(const QString &condition, const QString &orderBy, int limit = 0) const {
        QString where = condition;
        // A period that is already stored would otherwise be found as its own neighbour.
        if (!m_placed.Id.isEmpty())
            where += u" AND Id<>"_s + sqlText(m_placed.Id);
        const QList<Tstu> periods = record::load<Tstu>(
            {.table = m_options.dbTable, .where = where, .orderBy = orderBy, .limit = limit});
        requireAnswer();
        return periods;
    }

    // A period that is open takes the place of what begins in the same second.
    bool isCovered(const Tstu &other) const {
        if (m_isGone)
            return !holdsTime(other);
        return m_placed.EndTime.isEmpty() || !endsAfter(other, m_placed.EndTime);
    }

    // Periods that begin before this stamp begin inside the place. An open present state reaches
    // beyond every real stamp; a place that is gone, or open but not present, takes in just its
    // first second.
    QString behindPlace() const {
        if (!m_isGone && m_options.isPresent && m_placed.EndTime.isEmpty())
            return u"99999999999999"_s;
        return !m_isGone && m_placed.EndTime > m_start ? m_placed.EndTime
                                                       : VarnekUtiCommon::StampAfter(m_start, 1);
    }

    void findFollowing() {
        // Seldom are many covered: the first few records tell it all.
        for (int limit = 8; !findFollowingAmong(limit); limit *= 8)
            m_covered.clear();
    }
    // False: more records are needed.
    bool findFollowingAmong(int limit) {
        const QString beyond = behindPlace();
        const QList<Tstu> periods = load(machineRange(m_machine, m_start), {}, limit);
        for (const Tstu &other : periods) {
            const bool beginsInside = other.StartTime() < beyond;
            // A period that begins inside but outlasts the place is the following one, to be
            // shortened later. Behind the place, records without time are passed over, as they
            // can't be a neighbour.
            if (beginsInside ? !isCovered(other) : holdsTime(other)) {
                m_following = other;
                return true;
            }
            if (beginsInside)
                m_covered << other;
        }
        // A full batch may have been cut off by the limit, so the search repeats with 64, then 512
        // records. A shorter batch proves that nothing follows.
        return periods.size() < limit;
    }

    // Of several that begin in the same second the longest.
    void findPrevious() {
        constexpr int fewRecords = 8;
        for (const Tstu &other : load(machineRange(m_machine, {}, m_start) + Tstu::HoldsTime(),
                                      u"MachDate DESC,Id DESC"_s, fewRecords)) {
            // The order is descending, so another MachDate means that the candidates for the
            // latest start are through.
            if (m_previous && other.MachDate != m_previous->MachDate)
                return;
            // An open candidate is never replaced, and an open one replaces any that has an end.
            if (!m_previous || (!m_previous->EndTime.isEmpty() && endsAfter(other, m_previous->EndTime)))
                m_previous = other;
        }
    }

    // Where the previous period ended; empty: it is open.
    QString previousEnd() const {
        // An open period that has a successor counts as ending where that one starts: open since
        // 08:00 with the next at 11:00 gives 11:00.
        return m_previous->EndTime.isEmpty() && m_following ? m_following->StartTime() : m_previous->EndTime;
    }

    // Does the previous period go on behind the placed one?
    bool surrounds() const {
        return !m_isGone && m_previous && !m_placed.EndTime.isEmpty() &&
               (previousEnd().isEmpty() || previousEnd() > m_placed.EndTime);
    }

    // --- Changes

    // What the station has planned by itself gives way to what people plan.
    bool givesWay(const Tstu &other) const {
        return modMain::UserCanEdit(other.Id_Author) || (m_mayLeaveGaps && other.Id_Author == u"CENTRAL");
    }
    // A stop that somebody enters, or takes back, moves the ends of production that a colleague began.
    bool surroundsStop(const Tstu &other) const {
        return !m_mayLeaveGaps && other.Id_Author != u"CENTRAL" &&
               Tius::GetType(other.Id_TU) == Tius::Production &&
               Tius::GetType(m_placed.Id_TU) != Tius::Production;
    }
    bool mayBeShortened(const Tstu &neighbour) const {
        return givesWay(neighbour) || surroundsStop(neighbour);
    }
    // Place that becomes free: what the machine has recorded may take it, too.
    bool mayTakeMore(const Tstu &neighbour) const {
        return neighbour.Id_Author == u"CENTRAL" || mayBeShortened(neighbour);
    }

    // Returns true on purpose: the refusal is only noted, and the steps that remain still run and
    // are committed. False is kept for changes that failed.
    bool refuse(bool needsOwner = false) {
        result.needAdjustment = true;
        result.notOwner |= needsOwner;
        return true;
    }
    // Somebody else's period stands in the way, and stays as it is.
    bool refuseOverlap(const Tstu &other) {
        result.inTheWay = other.place();
        return refuse(true);
    }

    // Most neighbours meet already: a transaction begins with the first change.
    void begin() {
        if (!m_transaction)
            m_transaction.emplace();
    }

    bool change(const Tstu &period, ChangeRecord assignments) {
        begin();
        return VarnekCom::SendChange(m_options.dbTable + u" ADJ "_s + period.Id,
                                     assignments.where(u"Id"_s, period.Id));
    }

    // Lists what a period was, and what it is now.
    void note(const QString &id, qint32 secsBefore, const QString &start, const QString &end) {
        if (!m_options.integration)
            return;
        // The pair of entries shows the old duration and the new bounds. Periods inserted here get
        // only the second entry, through noteNew(), and are not added to changedIds.
        result.changes << Tstu::Adjustment{id, secsBefore, Tstu::Adjustment::Before, {}, {}};
        noteNew(id, start, end);
        if (!changedIds.contains(id))
            changedIds << id;
    }
    void noteNew(const QString &id, const QString &start, const QString &end) {
        if (m_options.integration)
            result.changes << Tstu::Adjustment::after(id, start, end);
    }
    // An open period is stored with 0 seconds, so its duration is counted up to now.
    static qint32 secondsOf(const Tstu &period) {
        return SecondsBetween(period.StartTime(), period.EndTime.isEmpty() ? GetNowStamp() : period.EndTime);
    }

    ChangeRecord update() const { return ChangeRecord::update(m_options.dbTable); }
    // The returned reference points to the temporary that was passed in, so it has to be used up
    // within the same expression.
    static ChangeRecord &setEnd(ChangeRecord &&assignments, const QString &start, const QString &end) {
        return assignments.set(u"EndTime"_s, end)
            .set(u"Secs"_s, end.isEmpty() ? 0 : SecondsBetween(start, end));
    }

    bool reopenPrevious() {
        note(m_previous->Id, secondsOf(*m_previous), m_previous->StartTime(), {});
        return change(*m_previous, setEnd(update(), {}, {}));
    }

    // The previous period ends there. What is over its maximum time becomes a period of its own.
    bool endPrevious(const QString &end) {
        const Tstu &previous = *m_previous;
        const QString start = previous.StartTime();
        // With a maximum of 30 minutes, a period from 08:00 that should end at 09:00 is ended at
        // 08:30. The time from 08:30 to 09:00 then goes to fill() with the time usage that comes
        // after the maximum.
        const modMain::LimitedPeriod period =
            modMain::GetMachineMaxTimeAndNext(m_machine, previous.Id_TU, start, end);
        if (!change(previous, setEnd(update(), start, period.end)
                                  .setKey(u"Id_Mod"_s, program().person.Id)
                                  .set(u"Modified"_s, GetNowStamp())))
            return false;
        note(previous.Id, secondsOf(previous), start, period.end);
        return !period.isCut() ||
               fill(period.end, end,
                    modMain::GetTimeUsageAfterMax(m_machine, start, previous.Id_TU, period.cut));
    }

    // A period of its own: what no neighbour may take, and what goes on behind the placed one.
    bool fill(const QString &start, const QString &end, const QString &timeUsage,
              const QString &author = program().person.Id) {
        begin();
        // Insert() must not close open periods here, since ending the neighbours is the work of
        // this class.
        const QString id =
            Tstu::Insert(GetNowStamp(), {m_machine, start, end, timeUsage, author},
                         {.dbTable = m_options.dbTable, .closeOpen = false, .showMessage = false});
        noteNew(id, start, end);
        return !id.isEmpty();
    }

    // --- Steps

    // The neighbours of a period that is gone meet, and the machine still has a present state.
    bool fillPlace() {
        // Without a previous period the following one simply becomes the first. With neither, an
        // open unjustified period is started below, so that the machine keeps a state.
        if (m_mayLeaveGaps || (m_following && !m_previous))
            return true;
        const QString end = m_following ? m_following->StartTime() : QString();
        if (!m_previous)
            return fill(m_start, end, unjustified);
        const QString &free = m_previous->EndTime;
        if (free == end)
            return true;
        // With 08:00 to 09:00 before the free place and the next period at 10:00, the previous one
        // is extended to 10:00. If nothing follows, it is opened again.
        if (mayTakeMore(*m_previous))
            return end.isEmpty() ? reopenPrevious() : endPrevious(end);
        // The previous period belongs to somebody else. If it reaches over the start of the next
        // one it is reported as in the way; if it ends earlier, the gap is filled as unjustified.
        if (free.isEmpty() || (!end.isEmpty() && free > end))
            return refuseOverlap(*m_previous);
        return refuse(true) && fill(free, end, unjustified);
    }

    bool adjustFollowing() {
        if (m_placed.EndTime.isEmpty())
            return !m_following || endPlaced(m_following->StartTime());
        // Nothing follows a period that has an end: if now lies in the window, it is opened again,
        // otherwise its end stays.
        if (!m_following)
            return !m_options.nowInWindow || endPlaced({});
        const QString start = m_following->StartTime();
        const QString &newStart = m_placed.EndTime;
        if (start == newStart || (m_mayLeaveGaps && start > newStart))
            return true;
        const QString &end = m_following->EndTime;
        // Placing 08:00 to 09:00 before a period that starts at 10:00 makes that one longer, from
        // 09:00 on. Placing 08:00 to 10:30 makes it shorter, which needs the stricter permission.
        const bool becomesLonger = newStart < start;
        if (!becomesLonger && !mayBeShortened(*m_following))
            return refuseOverlap(*m_following);
        if (becomesLonger && !mayTakeMore(*m_following))
            return refuse(true) && fill(newStart, start, unjustified);
        // Lengthening must not push the following period over its maximum time. The gap gets a
        // period of its own instead, and no owner is asked for, because permission was not the
        // reason.
        if (becomesLonger && !end.isEmpty() &&
            modMain::GetMachineMaxTimeAndNext(m_machine, m_following->Id_TU, newStart, end).isCut())
            return refuse() && fill(newStart, start, unjustified);
        // The start is stored only as part of MachDate, behind the machine, so the whole key is
        // written anew.
        ChangeRecord assignments = update().setKey(u"MachDate"_s, m_machine + newStart);
        if (end.isEmpty()) {
            noteNew(m_following->Id, newStart, end);
        } else {
            assignments.set(u"Secs"_s, SecondsBetween(newStart, end));
            note(m_following->Id, secondsOf(*m_following), newStart, end);
        }
        return change(*m_following, assignments);
    }

    bool endPlaced(const QString &end) {
        // If the user may not edit the placed period itself, it is reported as the one in the way.
        if (!modMain::UserCanEditRecord(m_options.dbTable, m_placed.Id))
            return end.isEmpty() ? refuse(true) : refuseOverlap(m_placed);
        note(m_placed.Id, m_placed.Secs, m_start, end);
        if (!change(m_placed, setEnd(update(), m_start, end)))
            return false;
        // This is the caller's record: adjustPrevious() and the caller go on with the new end.
        m_placed.EndTime = end;
        return true;
    }

    bool adjustPrevious() {
        if (!m_previous || m_previous->EndTime == m_start ||
            (m_mayLeaveGaps && !endsAfter(*m_previous, m_start)))
            return true;
        const bool becomesLonger = !endsAfter(*m_previous, m_start);
        if (!becomesLonger && !mayBeShortened(*m_previous))
            return refuseOverlap(*m_previous);
        if (becomesLonger && !mayTakeMore(*m_previous))
            return refuse(true) && fill(m_previous->EndTime, m_start, unjustified);
        // A previous period from 08:00 to 12:00 around a placed one from 09:00 to 10:00 is ended
        // at 09:00, and 10:00 to 12:00 is inserted with its time usage and author. If it was open
        // and nothing follows, the remainder is open too.
        const bool hasRemainder = surrounds();
        const QString remainderEnd = previousEnd();
        return endPrevious(m_start) && (!hasRemainder || fill(m_placed.EndTime, remainderEnd,
                                                              m_previous->Id_TU, m_previous->Id_Author));
    }

    bool deleteCovered() {
        for (const Tstu &covered : std::as_const(m_covered)) {
            // Somebody else's record stays; it is reported only if it holds time, since an empty
            // one overlaps nothing.
            if (!givesWay(covered)) {
                if (holdsTime(covered))
                    refuseOverlap(covered);
                continue;
            }
            begin();
            if (!covered.Delete(m_options.dbTable))
                return false;
            if (m_options.integration && !m_mayLeaveGaps)
                modMain::timeLine::settleGone(covered);
        }
        return true;
    }

    Tstu &m_placed;
    const Tstu::AdjustOptions &m_options;
    QString m_machine;
    QString m_start;
    bool m_isGone;
    bool m_mayLeaveGaps;
    std::optional<Tstu> m_following;
    std::optional<Tstu> m_previous;
    QList<Tstu> m_covered;
    std::optional<DbTransaction> m_transaction;
};

} // namespace

Tstu::Adjusted Tstu::TimeUsagesAdjust(const AdjustOptions &options, const ShownAdvice &shown) {
    // endPlaced() may change EndTime before a later step fails, so the old value is kept to
    // restore the record in memory.
    const QString end = EndTime;
    Adjuster adjuster(*this, options);
    bool done = false;
    try {
        done = adjuster.run();
    } catch (const RunTimeError &failure) {
        qWarning().noquote() << failure.what();
    }
    if (!done) {
        qWarning().noquote() << "The periods around" << MachDate << "stay as they were";
        EndTime = end;
        // The notes gathered so far describe changes that don't hold, so a new result is returned
        // with only the status taken over.
        return {.needAdjustment = true, .statusIsActual = adjuster.result.statusIsActual};
    }
    // The ids are copied, because the adjuster no longer exists when this may run.
    VarnekCom::AfterTransaction([ids = adjuster.changedIds, shown] {
        for (const QString &id : ids)
            adviseOn(id, shown);
    });
    return adjuster.result;
}

QList<Tstu> Tstu::Covered(const AdjustOptions &options) const {
    // The adjuster needs a record it may change, so this const method hands it a copy.
    Tstu placed = *this;
    return Adjuster(placed, options).covered();
}
