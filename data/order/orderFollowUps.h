// What follows when the status of work orders changes: fields to fill, the statuses of the other orders, the
// ERP system, self-inspections and notices.
#pragma once
#include "data/fields/newFieldValues.h"

namespace modScheOperations {

// Stores what was entered for the inputs and outputs of the production that ends. False: some value could not
// be stored.
bool AskFieldsOnFinish(const QString &machine, const QString &dateTime,
                       const QList<modFieldsGen::FinishAnswer> &answers);

// Self-inspections that an event launches.
struct LaunchedTasks {
    QStringList tasks;                         // their definitions
    QStringList records;                       // id of the control record for each
    QList<modFieldsGen::EnteredValues> fields; // what was entered for it
    QString order;                             // number
};
// True when at least one was launched.
bool LaunchTasks(const LaunchedTasks &tasks, const QString &stamp, const QString &machine);
// Creates one control record; self-inspection plugs itself in.
using TaskLauncher = std::function<bool(const QString &record, const QString &task, const QString &stamp,
                                        const QString &machine, const QString &orderId,
                                        const modFieldsGen::EnteredValues &fields)>;
extern TaskLauncher launchTask;

enum class NotifyResult { Done = 0, NoMachine = 10, FieldsNotStored = 20 };
struct StatusNotice {
    QString machine;
    QString order; // id
    QString orderId;
    int status = 0;
    QString stamp;
    QList<modFieldsGen::FinishAnswer> answers;
    LaunchedTasks tasks;
};
// After an order has its new status. The flag tells whether there are self-inspections to do now.
NotifyResult NotifyStatusChange(const StatusNotice &notice, bool &hasLaunched);

struct NewStatus {
    QString order; // id
    int status = 0;
    LaunchedTasks tasks;
};
enum class ApplyResult {
    Done = 0,
    NothingReported = 10, // the error names the products
    QuantityNotUpdated = 20,
    StatusNotWritten = 30,
    FieldsNotStored = 1000,
    ErpRefused = 2000, // all statuses are written then
};
struct StatusChanges {
    QString machine;
    QString stamp;
    QList<NewStatus> orders;
    QList<NewStatus> dependents; // predecessors that change with them
    QList<modFieldsGen::FinishAnswer> answers;
    bool onlyStatus = false; // the central station needs not count the quantities
    bool tellErp = false;
};
// Gives the orders that work on a machine their new statuses before another one starts: all or none.
ApplyResult ApplyStatusChanges(const StatusChanges &changes, bool &hasLaunched, QString &error);

struct StatusOptions {
    QString stamp;
    bool checkZero = false; // an order ends only when what the machine asks for was reported
    bool onlyStatus = false;
};
// Stops at the first that fails.
ApplyResult ApplyStatusToOrders(const QList<NewStatus> &orders, const StatusOptions &options, QString &error);
// An order that doesn't exist any more counts as done.
ApplyResult ApplyStatusToOrder(const QString &order, int status, const StatusOptions &options,
                               QString &error);

// What is missing before the order may end; empty when nothing is.
QStringList CheckZeroNotified(const QString &order);

// To a person; to everybody with a role for messages from outside when the destination begins with EXT_ or is
// the central station.
void NotifyExternal(const QString &dateTime, const QString &machine, const QString &destination,
                    const QString &subject);

} // namespace modScheOperations
