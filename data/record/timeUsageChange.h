// What follows when somebody records the state of a machine: messages to those who answer for it, its
// neighbours, the ERP system, standards and self-inspections.
#pragma once
#include "data/record/Tstu.h"

namespace modMain {

struct TimeUsageChange {
    QString machine;
    QString stamp; // of the change: now
    QString start;
    QString end; // empty: open
    QString timeUsage;
    Tstu::ShownAdvice shownAdvice;
    bool notifyResponsibles = false;
    bool nowInWindow = false; // see Tstu::AdjustOptions
    bool syncWithErp = false;
    bool followsLatest = false; // nobody typed the start: it begins now when the latest record began later
    QString limit;              // until when standards follow
    QString comment;
    QString link;                          // of a message that was sent about this state before
    std::function<void()> showInspections; // when some begin; opens their window
};
struct ChangedTimeUsage {
    QString id; // of the new period; empty: it was refused, and the user knows
    QStringList adjusted;
};
// Times that a neighbour of somebody else does not make room for are refused: they would count twice.
// The flag tells whether there are self-inspections to do now; otherwise it stays as it was.
ChangedTimeUsage ChangeMachineTimeUsage(const TimeUsageChange &change, bool &hasLaunched);

// Where the new period, or the modified one, would take the whole place of stops that somebody has explained
// or written about: does the person want that? To be asked before the change.
bool MayReplace(const TimeUsageChange &change, const Tstu &modified = {});

// --- Periods that are there already. What was refused was told, and nothing is changed then. `period` is the
// record as it was.

// Its state, start and end become those of the change. What is over the maximum time of the state becomes a
// period of its own.
bool ModifyPeriod(const Tstu &period, const TimeUsageChange &change, bool &hasLaunched);
// Its neighbours fill its place. Of the change only what doesn't describe a period counts.
bool DeletePeriod(const Tstu &period, const TimeUsageChange &change);
// It ends at that stamp; what remains is a stop that nobody has justified yet.
bool DividePeriod(const Tstu &period, const QString &at, const TimeUsageChange &change);

// Tells the ERP system of periods that were adjusted, each for the order in which it began. What it refuses
// is shown to the user.
void SyncTimeUsagesWithERP(const QString &machine, const QList<Tstu::Adjustment> &changes);
// Nobody knows what it has of the period: the ledger compares it with what the plant has.
void SettleTimeUsage(const QString &id);
// Somebody has corrected which order worked there in that time: so has the ERP system. One step of a
// transaction.
void SettleTimesOfOrders(const QString &machine, const QString &from, const QString &to);

} // namespace modMain
