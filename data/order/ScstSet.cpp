/*
 * Answers by joining the periods to their work orders, since the order number stands only in Sche
 * and one number can cover several orders.
 */
#include "data/order/ScstSet.h"

#include "data/order/Scst.h"

using namespace Qt::StringLiterals;

bool ScstSet::checkIfStarting(const QString &orderId, const QString &machine, const QString &dateTime) {
    return bool(EdbRows(
        {.table = u"Scst"_s,
         .fields = u"z9scst.Id"_s,
         .where = u"z9sche.OrderId=%1 AND z9scst.Id_Mach=%2 AND z9scst.Status=%3 AND z9scst.Created=%4"_s.arg(
             sqlText(orderId), sqlText(machine), QString::number(Scst::Working), sqlText(dateTime)),
         .join1 = u"Sche"_s,
         .whereJoin1 = u"z9scst.Id2=z9sche.Id"_s,
         .limit = 1}));
}

QStringList ScstSet::GetMachs(const QString &orderId) {
    QStringList machines =
        columnTexts({.table = u"Scst"_s,
                     .fields = u"Id_Mach"_s,
                     .where = u"z9scst.Id_Mach<>'' AND z9sche.OrderId="_s + sqlText(orderId),
                     .join1 = u"Sche"_s,
                     .whereJoin1 = u"z9scst.Id2=z9sche.Id"_s,
                     .orderBy = u"z9sche.MachDate,z9sche.Id,z9scst.Created,z9scst.Id"_s},
                    "Id_Mach");
    // The rows come by the orders' MachDate, then by period, and removeDuplicates keeps the first
    // of equal texts: A, B, A becomes A, B.
    machines.removeDuplicates();
    return machines;
}
