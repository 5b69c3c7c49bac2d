// Changes, deletes and divides periods of a machine's time line. The ERP system is asked before anything is
// written, the others are told afterwards; in between the period and its neighbours change together.
#include "core/common/unjustified.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/lang/confirmDeletion.h"
#include "core/system/PlantChanges.h"
#include "core/system/ProgramState.h"
#include "data/machine/Tius.h"
#include "data/order/Scst.h"
#include "data/order/orderOfPieces.h"
#include "data/record/activeProduction.h"
#include "data/record/erpLedger.h"
#include "data/record/machineMessages.h"
#include "data/record/maxTime.h"
#include "data/record/periodNames.h"
#include "data/record/timeUsageAt.h"
#include "data/record/timeUsageChange_steps.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::SecondsBetween;

namespace modMain {

// Without an order at work the id and the number are empty, and callers test just these. Whether
// it is closed is judged from the given stamp on, so the same order can give different answers for
// two moments.
timeLine::WorkOrder timeLine::orderAt(const QString &machine, const QString &stamp) {
    const auto order = orderOfPieces::atWork(machine, stamp);
    return order ? WorkOrder{order->Id, order->OrderId, Scst::OrderWasStoppedAfter(order->Id, stamp)}
                 : WorkOrder();
}

namespace {

using timeLine::orderAt;
using timeLine::WorkOrder;

// What the ERP system has heard of once follows each change, also while the order goes on or worked elsewhen.
bool isTold(const Tstu &period, const TimeUsageChange &change) {
    return change.syncWithErp && erpLedger::lastTold(u"TSTU"_s, period.Id);
}

// An open period counts as 0 seconds, not as the time until now. That matches the 0 that is stored
// for it.
int secondsOf(const Tstu &period) {
    return period.EndTime.isEmpty() ? 0 : SecondsBetween(period.StartTime(), period.EndTime);
}

void tellWindows(const QString &machine, const QString &stamp) {
    emit plantChanges().changed(PlantChanges::TimeUsage, machine, stamp);
}

// Gives the ERP system the new time of a period. `syncId` becomes the one that counts there now; what went
// wrong is behind the link.
QString report(const TimeUsageChange &change, const modInterfaceClient::TimeUsageReport &times,
               QString &syncId) {
    QString answered = syncId;
    QString error;
    const auto result = modInterfaceClient::ReportErpSyncResult(times, answered, error);
    const bool isRefused = timeLine::isRefused(result);
    // There are three outcomes. Accepted: the answered id counts. Refused with an id: the old time
    // still stands there, and the old id stays. Refused with an empty id: the old time is gone, so
    // the id is cleared, or a later change would refer to something that no longer exists.
    if (!isRefused || answered.isEmpty()) // the old time was taken back
        syncId = answered;
    return isRefused && result != modInterfaceClient::NotSent // then it is told later
               ? TellErpRefusal(change.machine, u"TSTU"_s + times.timeUsage, error)
               : QString();
}

// The period could not be changed, but the ERP system has its answer: without the id it refuses what follows.
void keepSyncId(const Tstu &period, const QString &syncId) {
    // Belongs behind the failed transaction; inside it the id would be rolled back together with
    // the rest. Without a new answer the ids are equal and nothing is written.
    if (syncId != period.Id_Sync)
        timeLine::modify(ChangeRecord::update(u"TSTU"_s).setKey(u"Id_Sync"_s, syncId), period.Id);
}

// Comes first in each transaction on an existing period. The caller's copy may have been read long
// before, and times calculated from it must not overwrite what somebody else has entered since.
bool isAsRead(const Tstu &period, QString &error) {
    const bool isUnchanged = period.HoldUnchanged();
    if (!isUnchanged)
        error = VarnekLan::GetMessageText(u"ChangedElsewhere"_s);
    return isUnchanged;
}

// Flags stay set once they are, the changes keep their order, and of several neighbours in the way
// the last one is named. Whether the state is the actual one is not summed up: adjust hands that
// back for each period.
void add(Tstu::Adjusted &sum, const Tstu::Adjusted &more) {
    sum.needAdjustment |= more.needAdjustment;
    sum.notOwner |= more.notOwner;
    if (more.inTheWay)
        sum.inTheWay = more.inTheWay;
    sum.changes += more.changes;
}

// What is cut off a period that was over its maximum time.
struct Excess {
    // Empty as long as nothing was cut off; write takes that as the sign that there is no excess
    // to adjust.
    QString id;
    Tstu::Place place;
};

class Modification {
public:
    // Each of these values uses the ones before it, and they are set in the order in which the
    // members are declared, so that order must stay. The next period is sought behind the later of
    // both starts: when one moves from 08:00 back to 07:00, a neighbour at 07:30 is to be covered
    // and must not count as the next. With an end at 12:00 and one hour allowed from 10:00, m_end
    // is 12:00 and m_limited.end 11:00.
    Modification(const Tstu &period, const TimeUsageChange &change)
        : m_period(period), m_change(change),
          m_following(Tstu::NextStart(
              change.machine, VarnekUtiCommon::StampAfter(std::max(change.start, period.StartTime()), 1),
              period.Id)),
          m_end(change.end.isEmpty() ? m_following : change.end),
          m_limited(GetMachineMaxTimeAndNext(change.machine, change.timeUsage, change.start, m_end)),
          m_place{change.machine, change.start, m_limited.end, change.timeUsage, period.Id_Author} {}

    // The end before the maximum time is applied. MayReplace needs this one, because the excess
    // takes its place on the time line, too.
    const QString &end() const { return m_end; }

    // The ERP system is asked outside the transaction, as its answer can't be rolled back. False
    // also comes back when nothing differs from the record; then no message is shown.
    bool run(bool &hasLaunched) {
        ChangeRecord assignments = ChangeRecord::update(u"TSTU"_s);
        if (!describe(assignments))
            return false;
        const WorkOrder order = orderAt(m_change.machine, m_change.start);
        // Notes the old times while the record still holds them; after the writing they could not
        // be told any more.
        if (m_change.syncWithErp)
            timeLine::noteReported(m_period);
        if (m_change.syncWithErp && !order.id.isEmpty())
            reportPeriod(order);
        QString error;
        const bool isWritten = runInTransaction([&] { return write(assignments, error); }, &error);
        // Runs whether the writing succeeded or not. The ledger reads the record as it is now, so
        // a report whose change was not stored is put right as well.
        if (m_isReported || isTold(m_period, m_change))
            timeLine::settleWithErp(m_period.Id, order.number);
        if (!isWritten) {
            keepSyncId(m_period, m_syncId);
            tellNotWritten(error);
            return false;
        }
        // Needs the stored record, which it may divide, and has to precede tellOthers, which sends
        // the collected changes.
        if (m_change.syncWithErp)
            noteParts();
        tellOthers();
        const ActiveProduction active = GetMachineActiveProduction(m_change.machine, m_change.start);
        hasLaunched |= timeLine::launchInspections(m_change, active.Id_Prod);
        Tstu::adviseOn(m_period.Id, m_change.shownAdvice);
        return true;
    }

private:
    bool startMoves() const { return m_change.start != m_period.StartTime(); }
    // Compares with the end after the cut. A period can therefore end earlier although nobody
    // touched its end, just because the new state has a shorter maximum time.
    bool endMoves() const { return m_limited.end != m_period.EndTime; }

    // False when everything stays as it is.
    bool describe(ChangeRecord &assignments) const {
        const bool isOther = m_change.timeUsage != m_period.Id_TU;
        if (startMoves())
            assignments.setKey(u"MachDate"_s, m_change.machine + m_change.start);
        if (isOther)
            assignments.setKey(u"Id_TU"_s, m_change.timeUsage);
        if (endMoves())
            assignments.set(u"EndTime"_s, m_limited.end);
        // The seconds depend on both ends, so moving either one renews them.
        if (startMoves() || endMoves())
            assignments.set(u"Secs"_s, m_limited.end.isEmpty() ? 0 : m_limited.secs);
        return startMoves() || endMoves() || isOther;
    }

    void reportPeriod(const WorkOrder &order) {
        const quint8 before = timeLine::erpClass(m_period.Id_TU);
        const quint8 after = timeLine::erpClass(m_change.timeUsage);
        // An open period is reported when it ends. A change between two states of the same class
        // with the same times means nothing to the ERP system and is not sent.
        m_isReported =
            !m_limited.end.isEmpty() && order.isClosed && (before != after || startMoves() || endMoves());
        if (m_isReported)
            m_link = report(m_change,
                            {.machine = m_change.machine,
                             .orderId = order.number,
                             .timeUsage = m_period.Id,
                             .previousClass = before,
                             .newClass = after,
                             .previousSeconds = double(secondsOf(m_period)),
                             .newSeconds = double(m_limited.secs),
                             .start = m_change.start,
                             .end = m_limited.end,
                             .quiet = true},
                            m_syncId);
    }

    // Begins from nothing: excess and neighbours are reset and the assignments are a copy, so a
    // further run doesn't add to the results of one that was rolled back.
    bool write(ChangeRecord assignments, QString &error) {
        m_excess = {};
        m_neighbours = {};
        if (!isAsRead(m_period, error))
            return false;
        if (m_change.notifyResponsibles) {
            const QString link = timeLine::tellResponsibles(m_change, m_period.Id);
            // The message to the responsible persons takes the place of the link to a refusal; if
            // none was sent, that link stays.
            m_link = link.isEmpty() ? m_link : link;
        }
        // Stored in the same update as the new times, so that the id and the times it stands for
        // can't drift apart.
        if (m_syncId != m_period.Id_Sync)
            assignments.setKey(u"Id_Sync"_s, m_syncId);
        if (!m_link.isEmpty())
            assignments.setKey(u"Link"_s, m_link);
        if (!Tstu::Modify(assignments, m_period.Id, &error))
            return false;
        // Fills the old place as if the period had been deleted there. That is needed only when
        // old and new place no longer meet; otherwise the adjustment at the new place is enough.
        // It works on a copy, as the original is still needed for comparison.
        if (hasLeft())
            add(m_neighbours, Tstu(m_period).TimeUsagesAdjust({.deleting = true, .integration = true},
                                                              m_change.shownAdvice));
        // The excess is inserted first and the present state behind it. Both are stored before
        // anything is adjusted, so that the adjustment finds the complete time line.
        if ((m_limited.isCut() && !insertExcess(error)) || (endsPresentState() && !insertPresentState(error)))
            return false;
        adjust(m_period.Id, m_place, m_isActual);
        bool excessIsActual = false; // the station knows it from the records
        if (!m_excess.id.isEmpty()) {
            adjust(m_excess.id, m_excess.place, excessIsActual);
            // The excess is a new record that no neighbour's change mentions, so it is added by
            // hand; otherwise the ERP system would not hear of it.
            m_neighbours.changes << Tstu::Adjustment::after(m_excess.id, m_excess.place.start,
                                                            m_excess.place.end);
        }
        // A neighbour in the way matters only when the place changes; another state on the same
        // place may always be entered. The end before the cut counts: if 10:00 to 12:00 is cut at
        // 11:00, the excess fills the hour up to 12:00 and nothing has moved.
        const bool isMoved = startMoves() || m_end != m_period.EndTime;
        return !isMoved || !m_neighbours.inTheWay;
    }

    void tellNotWritten(const QString &error) const {
        // An error text takes precedence, because then the writing failed for another reason than
        // the neighbour.
        if (error.isEmpty() && m_neighbours.inTheWay)
            VarnekLan::ShowMessage(u"TimeTaken"_s, periodNameWithAuthor(*m_neighbours.inTheWay));
        else
            VarnekLan::ShowMessage(u"3"_s, VarnekLan::TranslateText(u"Update"_s),
                                   VarnekLan::TranslateText(u"ImputTIUS"_s).toLower() + u": "_s + error);
    }

    bool insertExcess(QString &error) {
        const QString &machine = m_change.machine;
        // Reaches from the cut to the end that was wanted, and is open when that end is empty. Its
        // state is the one that follows the maximum time, and its author is the central station,
        // not the person who made the change.
        m_excess.place = {machine, m_limited.end, m_end,
                          GetTimeUsageAfterMax(machine, m_change.start, m_change.timeUsage, m_limited.cut),
                          u"CENTRAL"_s};
        m_excess.id = Tstu::Insert(m_change.stamp, m_excess.place, {.showMessage = false},
                                   m_change.shownAdvice, &error);
        return !m_excess.id.isEmpty();
    }

    // Its neighbours take a place that it no longer touches.
    bool hasLeft() const {
        // Touching counts as having left: 08:00 to 09:00 moved to 09:00 to 10:00 has left its old
        // place, moved to 08:30 to 10:00 it has not. An open old period can't be left towards
        // later, nor can an open new one lie wholly before the old.
        return (!m_period.EndTime.isEmpty() && m_change.start >= m_period.EndTime) ||
               (!m_end.isEmpty() && m_end <= m_period.StartTime());
    }

    // The machine always is in some state: behind an end that somebody gave the present one it is to be
    // explained.
    bool endsPresentState() const {
        // With nothing following, an end can come only from the person. A period that has left its
        // place is excluded, since its neighbours are adjusted as after a deletion.
        return m_period.EndTime.isEmpty() && !m_end.isEmpty() && m_following.isEmpty() && !hasLeft();
    }
    bool insertPresentState(QString &error) const {
        // Starts at m_end, not at the cut, because an excess already fills the time between them.
        // It must not close the open period, whose end was set by the update before.
        return !Tstu::Insert(m_change.stamp, {m_change.machine, m_end, {}, unjustified, program().person.Id},
                             {.closeOpen = false, .showMessage = false}, m_change.shownAdvice, &error)
                    .isEmpty();
    }

    void adjust(const QString &id, const Tstu::Place &place, bool &isActual) {
        Tstu placed;
        placed.FillRecord(id, place, program().person.Id);
        // The period is in the database already, so isPresent is set, unlike for a new one in
        // ChangeMachineTimeUsage.
        const Tstu::Adjusted adjusted = placed.TimeUsagesAdjust(
            {.nowInWindow = m_change.nowInWindow, .isPresent = true, .integration = true},
            m_change.shownAdvice);
        isActual = adjusted.statusIsActual;
        add(m_neighbours, adjusted);
    }

    // The period may have grown over the start of another order.
    void noteParts() {
        const auto parts = timeLine::apartByOrder(
            m_change.machine, {Tstu::Adjustment::after(m_period.Id, m_change.start, m_limited.end)});
        // A single part means that nothing was divided, and the period itself is settled in run
        // already. With several, the first part is shorter than what was reported, so all of them
        // are sent.
        if (parts.size() > 1)
            m_neighbours.changes += parts;
    }

    void tellOthers() const {
        timeLine::tellNeighbours(m_change, m_neighbours);
        if (m_isActual)
            Tstu::SendOnOffSet(m_change.machine, m_change.stamp, m_change.timeUsage, false);
        Tstu::SendPropSameTU(m_period.Id, m_place, m_period.Id_TU, m_change.stamp);
        // Both the old and the new place have changed. If a period moves from 08:00 to 09:00, the
        // others have to look again from 08:00.
        const QString first = std::min(m_change.start, m_period.StartTime());
        timeLine::tellStation(m_change, first);
        tellWindows(m_change.machine, first);
        if (m_change.timeUsage != m_period.Id_TU) {
            Tstu placed;
            placed.FillRecord(m_period.Id, m_place);
            placed.PropagateMTP2AndFields(m_period.Id_TU, m_change.limit, nullptr, false);
        }
    }

    // Both are references: the period and the change have to outlive the object. The period stays
    // as it was read, since each comparison of old with new rests on it.
    const Tstu &m_period;
    const TimeUsageChange &m_change;
    QString m_following; // start of the next one
    QString m_end;       // an emptied one reaches up to there
    LimitedPeriod m_limited;
    Tstu::Place m_place;
    Excess m_excess;
    // Starts as the stored id and changes only through a report; a difference between the two
    // means that an answer has still to be saved.
    QString m_syncId = m_period.Id_Sync;
    QString m_link; // to what is to be read about the period
    Tstu::Adjusted m_neighbours;
    bool m_isReported = false;
    bool m_isActual = false; // nothing follows: the machine's present state
};

} // namespace

bool ModifyPeriod(const Tstu &period, const TimeUsageChange &change, bool &hasLaunched) {
    return Modification(period, change).run(hasLaunched);
}

// Those with a cause, and those that somebody has written about, by their names.
static QStringList explainedAmong(const QList<Tstu> &periods) {
    const auto comments = commentsOn(periods);
    QStringList names;
    for (const Tstu &period : periods) {
        const QString comment = comments.value(period.Id);
        // Production and unjustified stops name no cause, so they count only when somebody has
        // written a comment about them.
        const bool hasCause = period.Id_TU != unjustified && Tius::GetType(period.Id_TU) != Tius::Production;
        if (hasCause || !comment.isEmpty())
            names << periodName(period.place(), comment);
    }
    return names;
}

bool MayReplace(const TimeUsageChange &change, const Tstu &modified) {
    const bool isNew = modified.Id.isEmpty();
    Tstu placed;
    // For a period that is there already the end is worked out as for the change itself, so an
    // empty end reaches up to the next period. For a new one an empty end stays open.
    placed.FillRecord(modified.Id, {.machine = change.machine,
                                    .start = change.start,
                                    .end = isNew ? change.end : Modification(modified, change).end(),
                                    .timeUsage = change.timeUsage,
                                    .author = program().person.Id});
    // Others may enter a stop while the question is open: that one is named, too.
    for (QStringList agreed;;) {
        // Read anew on each turn. After a yes to one stop the next turn finds the same list and
        // returns true; if a second stop has appeared meanwhile, the lists differ and the question
        // comes again with both.
        const QStringList lost = explainedAmong(placed.Covered({.isPresent = !isNew}));
        if (lost.isEmpty() || lost == agreed)
            return true;
        if (VarnekLan::ShowMessage(u"TimeUsagesReplaced"_s, VarnekLan::FirstNames(lost)) != VarnekLan::Yes)
            return false;
        agreed = lost;
    }
}

// --- Deleting

// The period has no id there any more. False, and the person was told, when the ERP system insists on its
// report.
static bool withdraw(Tstu &period, const WorkOrder &order) {
    using namespace modInterfaceClient;
    QString error;
    const Result result =
        SendCancelProductionPerformance({.machine = period.Id_Process(),
                                         .orderId = order.number,
                                         .timeUsage = period.Id,
                                         .quantity = double(secondsOf(period)),
                                         .unit = u"SEC"_s,
                                         .timeUsageClass = timeLine::erpClass(period.Id_TU)},
                                        true, period.Id_Sync, error);
    // Only an accepted withdrawal clears the id. With the interface switched off the deletion goes
    // on, too, but the id stays.
    if (result == Accepted)
        period.Id_Sync.clear();
    // NotSent is a refusal here as well: the period is not deleted as long as the withdrawal has
    // not reached the ERP system.
    if (!timeLine::isRefused(result))
        return true;
    showNotice(VarnekLan::GetMessageText(result == RefusedWithId ? u"ERP_Cancel_Failed"_s
                                                                 : u"ERP_Cancel_Discarded"_s,
                                         period.Id_Sync, error),
               timeLine::noticeSeconds);
    return false;
}

// Withdraws the report first, as a refusal has to stop the deletion. That happens just for a
// period with an id whose order is closed; without syncWithErp no order is looked up.
bool DeletePeriod(const Tstu &period, const TimeUsageChange &change) {
    const QString machine = period.Id_Process();
    const QString start = period.StartTime();
    const WorkOrder order = change.syncWithErp ? orderAt(machine, start) : WorkOrder();
    // A copy that withdraw may change. Comparing its id with that of the original tells later
    // whether the ERP system has given the time back.
    Tstu reported = period;
    if (!period.Id_Sync.isEmpty() && order.isClosed && !withdraw(reported, order))
        return false;

    Tstu place;
    Tstu::Adjusted neighbours;
    QString error;
    const bool isDeleted = runInTransaction(
        [&] {
            // Set inside the transaction, so that each run adjusts from the record as it was. The
            // copy is needed because the row is gone when the neighbours fill its place.
            place = period;
            if (!isAsRead(period, error) || !period.Delete(QLatin1String(Tstu::Recorded), &error))
                return false;
            neighbours = place.TimeUsagesAdjust(
                {.deleting = true, .nowInWindow = change.nowInWindow, .integration = true},
                change.shownAdvice);
            // Gets the copy from the withdrawal, so that a report that was taken back isn't noted
            // as still standing. As part of the transaction it disappears again if the deletion
            // fails.
            timeLine::settleGone(reported);
            return true;
        },
        &error);
    if (!isDeleted) {
        if (reported.Id_Sync != period.Id_Sync) { // else the ERP system refuses each further attempt
            timeLine::modify(ChangeRecord::update(u"TSTU"_s).setKey(u"Id_Sync"_s, {}), period.Id);
            // The period still exists but its time is no longer in the ERP system; the ledger
            // compares the two again.
            timeLine::settleWithErp(period.Id, order.number);
        }
        VarnekLan::ShowMessage(u"3"_s, VarnekLan::TranslateText(u"Update"_s),
                               VarnekLan::TranslateText(u"ImputTIUS"_s).toLower() + u" 4: "_s + error);
        return false;
    }
    timeLine::tellNeighbours(change, neighbours);
    // Asked after the deletion, so it finds the state that now covers the present moment, and the
    // machine is set to that one.
    if (Tstu latest; neighbours.statusIsActual && latest.GetStatusByTime(machine, change.stamp))
        Tstu::SendOnOffSet(machine, change.stamp, latest.Id_TU, false);
    place.PropagateMTP2AndFields(period.Id_TU, change.limit);
    timeLine::tellStation(change, start);
    tellWindows(machine, start);
    return true;
}

// --- Dividing

bool DividePeriod(const Tstu &period, const QString &at, const TimeUsageChange &change) {
    const QString machine = period.Id_Process();
    const QString start = period.StartTime();
    ChangeRecord extra = ChangeRecord::update(u"TSTU"_s);
    QString syncId = period.Id_Sync;
    const WorkOrder order = change.syncWithErp ? orderAt(machine, start) : WorkOrder();
    // Only the first part is reported here, and only for a closed order; the rest follows after
    // the division, when it has an id.
    const bool isReported =
        order.isClosed && modInterfaceClient::isSwitchedOn(modInterfaceClient::StockPerformance);
    if (isReported) {
        const quint8 erpClass = timeLine::erpClass(period.Id_TU);
        // The class stays the same and the time gets shorter: 08:00 to 10:00 divided at 09:00 goes
        // from 7200 to 3600 seconds.
        const QString link = report(change,
                                    {.machine = machine,
                                     .orderId = order.number,
                                     .timeUsage = period.Id,
                                     .previousClass = erpClass,
                                     .newClass = erpClass,
                                     .previousSeconds = double(period.Secs),
                                     .newSeconds = double(SecondsBetween(start, at)),
                                     .start = start,
                                     .end = at,
                                     .quiet = true},
                                    syncId);
        // Handed to DivideByTwo with the division, so that id and link are stored together with
        // the shorter time or not at all.
        if (syncId != period.Id_Sync)
            extra.setKey(u"Id_Sync"_s, syncId);
        if (!link.isEmpty())
            extra.setKey(u"Link"_s, link);
    }
    QString error;
    const bool isDivided = runInTransaction(
        [&] {
            // The rest begins exactly where the first part ends, so no gap arises; an open period
            // leaves an open rest. The stamp has to lie between start and end.
            return isAsRead(period, error) &&
                   Tstu::DivideByTwo(period.Id, machine, {{start, at}, {at, period.EndTime}},
                                     program().person.Id, extra, change.shownAdvice, &error);
        },
        &error);
    const bool isKnown = isReported || isTold(period, change);
    // Settles after a failed division, too, since the ERP system may already count the shorter
    // time for a period that is still whole.
    if (isKnown)
        timeLine::settleWithErp(period.Id, order.number);
    if (!isDivided) {
        keepSyncId(period, syncId);
        VarnekLan::ShowMessage(u"3"_s, VarnekLan::TranslateText(u"Update"_s),
                               VarnekLan::TranslateText(u"ImputTIUS"_s).toLower() + u" 3: "_s + error);
        return false;
    }
    // The rest can belong to another order than the start, so the order is looked up again at the
    // point of division.
    const bool isRestKnown = isKnown || (change.syncWithErp && orderAt(machine, at).isClosed);
    // The division doesn't hand back the id of the rest, so it is found by its start. An open rest
    // is left out, as it is reported when it ends.
    if (Tstu rest; isRestKnown && !period.EndTime.isEmpty() && rest.GetStatusByTime(machine, at))
        SyncTimeUsagesWithERP(machine, {Tstu::Adjustment::after(rest.Id, at, period.EndTime)});
    timeLine::tellStation(change, start);
    tellWindows(machine, start);
    return true;
}

} // namespace modMain
