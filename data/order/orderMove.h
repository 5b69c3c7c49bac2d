// Moves a work order, or a part of it, to another machine or date.
#pragma once
#include "data/record/modIO.h"

namespace modScheOperations {

struct OrderMove {
    QString order; // id
    QString orderId;
    int status = 0;
    QString product;
    QString currentMachine;
    QString machine;
    QString line;
    QString date;         // stamp of the new start
    QString producedFrom; // from when on a mandatory step must have produced; empty: the new start
    double quantity = 0;  // to move
    double orderQuantity = 0;
    QList<IORecordWithFieldValues> inputs; // of the part that is split off
    QList<IORecordWithFieldValues> outputs;
};
enum MoveResult {
    Moved = 0,
    IsWorking = 10,
    StepNotDone = 20,
    TooMuch = 100,
    Negative = 105,
    Nothing = 110,
    ErpRefused = 200,
    NotMoved = 500, // the error tells why
};
// Also n * 1000: the product can't be made on the machine; n is the code of modMain::CreateProductionRecord.
int SaveWorkingOrder(const OrderMove &move, QString &error);

enum class RouteCheck { Free = 0, IsWorking = 1, StepNotDone = 2 };
RouteCheck CheckMandatoryRouteStep(int status, const QString &from, const QString &order,
                                   const QString &machine, const QString &orderId);
// False: the order has no route. The flag is set when the machine's step is mandatory and has not produced.
bool CheckRouteStepDone(const QString &order, const QString &machine, const QString &orderId,
                        const QString &from, bool &notDone);
bool MachineProducedSince(const QString &machine, const QString &from, const QString &orderId);

} // namespace modScheOperations
