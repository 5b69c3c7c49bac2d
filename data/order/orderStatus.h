// Starts, pauses and ends work orders: what the shop floor may do now, and the change itself. Each change is
// one transaction: the order, its history and the message to the central station.
#pragma once
#include "data/order/Scst.h"

namespace modScheOperations {

// What to tell when an order was not found as it was seen: key of the message. Somebody has changed it, or
// there was no answer.
QString KeyOfChange();

// Have both order numbers the same order, whatever the operation?
bool IsSameOrder(const QString &orderId, const QString &otherOrderId);

enum class StatusCheck {
    Allowed = 0,
    LinksForbidStart = 20,
    TooFewOperators = 30,
    StopSinceStart = 40,
    StopNow = 50,
    LinksForbidEnd = 60,
    NotWritten = 70,
    NoMachine = 80,
};
enum class NextAction {
    Start = 0,          // nobody else works there, or those who do go on
    StartAfterStop = 1, // the working orders get their new status first
    Done = 2,
    FinishWorking = 3, // nothing is written yet
};
struct StatusChange {
    int status = Scst::Working;
    QString machine;
    QString order; // id
    QString orderId;
    int currentStatus = 0;
    QString start; // of the order so far
    QString stamp; // of the change
    bool skipStateCheck = false;
    bool requestDump = true;
    QString dueDate;   // stamp
    int startKind = 0; // 1 prefinishes the orders that work, 2 ends them, others pause them
    bool showProgress = false;
};
// An order that changes too.
struct OtherOrder {
    QString id;
    QString orderId;
    QString product;
    int status = 0; // that it is to get
    double target = 0;
};
struct StatusAnswer {
    StatusCheck result = StatusCheck::Allowed;
    NextAction action = NextAction::Start;
    QString start;
    float minimumOperators = 0;
    QString stopStart; // of the unjustified stop
    QList<OtherOrder> working;
    QList<OtherOrder> predecessors;
    QString error;
};
// May the order get that status? One that doesn't work has it afterwards.
StatusAnswer CheckStatusChange(const StatusChange &change);

// The orders that stop when this one starts alone: those that work there, and linked ones.
QList<OtherOrder> StoppedByStart(const QString &machine, const QString &order, const QString &orderId);

// The status that the person saw: when somebody has changed it meanwhile, nothing is written, and the error
// says so.
constexpr int AnyStatus = -1;
// The quantities are counted anew, too.
bool ScheUpdateQuantityAndStatus(const QString &machine, const QString &order, int status,
                                 const QString &stamp, const QString &dueDate, QString *error = nullptr,
                                 int seen = AnyStatus);
bool SetScheduleStatus(const QString &order, int status, const QString &machine, const QString &stamp,
                       const QString &dueDate, QString *error = nullptr, int seen = AnyStatus);

struct OrderStart {
    QString machine;
    QString order;
    QString start; // now
    QString author;
    QString dueDate;            // stamp
    bool resetQuantity = false; // a recurring order begins anew
    bool worksAlone = false;    // no other order goes on at the machine
    int seen = AnyStatus;       // as SetScheduleStatus has it
};
enum class StartResult { Started = 0, NoHistory = 1, NotSent = 2 };
// Another terminal may have started it, or another order there, meanwhile: then nothing changes, and the
// error tells.
StartResult UpdateWorkingOrderStatus(const OrderStart &start, QString *error = nullptr);

} // namespace modScheOperations
