#include "data/order/ScstSet.h"

#include "data/order/Scst.h"

using namespace Qt::StringLiterals;

bool ScstSet::checkIfStarting(const QString &order, const QString &machine, const QString &dateTime) {
    return bool(
        EdbRows({.table = u"Scst"_s,
                 .fields = u"Id"_s,
                 .where = u"Id2=%1 AND Id_Mach=%2 AND Status=%3 AND Created=%4"_s.arg(
                     sqlText(order), sqlText(machine), QString::number(Scst::Working), sqlText(dateTime)),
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
    machines.removeDuplicates();
    return machines;
}
