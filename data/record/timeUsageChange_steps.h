// What all changes of a machine's states have in common: only for timeUsageChange*.cpp and
// Tstu_adjusting.cpp.
#pragma once
#include "comm/modInterfaceClient.h"
#include "data/record/timeUsageChange.h"

namespace modMain::timeLine {

constexpr int noticeSeconds = 5;

// The order that the machine worked on at a moment.
struct WorkOrder {
    QString id;
    QString number;        // as the ERP system calls it
    bool isClosed = false; // only then the ERP system has heard of the machine's times
};
WorkOrder orderAt(const QString &machine, const QString &stamp);

// Tells the user when the period can't be written.
bool modify(const ChangeRecord &assignments, const QString &id);

// The comment of a change, to those who answer for the machine.
QString tellResponsibles(const TimeUsageChange &change, const QString &period);

quint8 erpClass(const QString &timeUsage);
bool isRefused(modInterfaceClient::Result result);
// After a change, or an attempt: what the ERP system has of the period otherwise stays open (erpLedger).
void settleWithErp(const QString &period, const QString &orderId);
// What the central station has told of the period stands in the ledger from now on, for that order; else for
// the one that worked then.
void noteReported(const Tstu &period, const std::optional<QString> &orderId = {});
// The period is gone. Within its transaction: whatever the ERP system has of it is taken back.
void settleGone(const Tstu &period);
// "Sync" or "Cancel" was refused. It is told in a notice, so that the work goes on.
void tellRefused(const QString &what, modInterfaceClient::Result result, const QString &error);

// A correction may let production grow over the start or end of an order: there it is cut, so that each order
// keeps its own time. The same changes, with the parts in place of what was cut.
QList<Tstu::Adjustment> apartByOrder(const QString &machine, const QList<Tstu::Adjustment> &changes);

// Whoever has to know that neighbours have changed, or could not.
void tellNeighbours(const TimeUsageChange &change, const Tstu::Adjusted &neighbours);
void tellStation(const TimeUsageChange &change, const QString &start);
// Self-inspections that begin with the state; what the machine makes then is given. True when there are some.
bool launchInspections(const TimeUsageChange &change, const QString &product);

} // namespace modMain::timeLine
