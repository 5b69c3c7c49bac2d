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
    QString limit; // until when standards follow
    QString comment;
    std::function<void()> showInspections; // when some begin; opens their window
};
struct ChangedTimeUsage {
    QString id; // of the new period; empty: it was refused, and the user knows
    QStringList adjusted;
};
// The flag tells whether there are self-inspections to do now; otherwise it stays as it was.
ChangedTimeUsage ChangeMachineTimeUsage(const TimeUsageChange &change, bool &hasLaunched);

// Tells the ERP system of periods that were adjusted. What it refuses is shown to the user.
void SyncTimeUsagesWithERP(const QString &machine, const QString &orderId,
                           const QList<Tstu::Adjustment> &changes);

} // namespace modMain
