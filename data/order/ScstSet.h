// Questions about the periods of many work orders.
#pragma once
#include <QStringList>

namespace ScstSet {

// Did the order begin to work on the machine at exactly that moment?
bool checkIfStarting(const QString &order, const QString &machine, const QString &dateTime);
// The machines on which the orders of that number ever had a status, in the order of their first one.
QStringList GetMachs(const QString &orderId);

} // namespace ScstSet
