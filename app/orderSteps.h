// What operators are asked when they start, pause or end work orders, before anything is written. Each step
// answers true to go on. What they prepare goes to modScheOperations::ApplyStatusChanges or
// NotifyStatusChange.
#pragma once
#include "core/ui/Window.h"
#include "data/order/orderFollowUps.h"

namespace modGUI_Uti {

// Orders that work without any result: the operator may record it first, and the start is over then. The
// question names the order, and those that stop for it (modScheOperations::StoppedByStart).
bool ConfirmOrderStart(ui::Form *returnTo, const QString &machine, bool checkNotify, bool askStart,
                       const QString &order = {}, const QStringList &stopping = {});

// Stops since the order started have causes? Else the time sheet opens, for whoever may still enter them.
bool CheckFaiJustified(ui::Form *returnTo, const QString &since, const QString &machine);

struct StoppingOrder {
    QString id;
    int status = 0; // that it is to get
    QString product;
    QString orderId;
};
struct StopQuestion {
    ui::Form *returnTo = nullptr;
    QString stamp;
    QString machine;
    QString finishProduct;       // fields of this product alone; empty: all
    bool checkFaults = false;    // stops must have causes (CheckFaiJustified), unless the plant allows them
    QString timeUsage;           // of the machine
    QList<StoppingOrder> orders; // that work on the machine
    QList<StoppingOrder> others; // that change with them
};
struct StopAnswers {
    QString stamp; // after the questions
    QList<modFieldsGen::FinishAnswer> fields;
    QList<modScheOperations::NewStatus> orders; // with their self-inspections
    QList<modScheOperations::NewStatus> others;
    bool cancelled = false;
};
bool StopOrdersWithAutocontrols(const StopQuestion &question, StopAnswers &answers);

// Single steps of it. The stamp becomes the time after the questions.
bool SetNotWorkingStatusForOrders(const StopQuestion &question, QString &stamp, bool &cancelled);
bool SetNotWorkingStatusAfterFields(const StopQuestion &question, const StoppingOrder &order,
                                    StopAnswers &answers);
bool ScheSetNotWorkingStatusForSingleOrder_GUI(const StopQuestion &question, const StoppingOrder &order,
                                               QString &stamp, bool &cancelled);

// The self-inspections that begin when an order pauses, prefinishes or ends, with what the operator enters
// for them. False: the operator left one. When the order has stopped already, the others begin all the same.
enum class LeftTask { EndsAll, IsSkipped };
bool AskStopTasks(const StopQuestion &question, const StoppingOrder &order,
                  modScheOperations::LaunchedTasks &tasks, LeftTask left = LeftTask::EndsAll);

} // namespace modGUI_Uti
