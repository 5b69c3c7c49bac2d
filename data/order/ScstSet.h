// Questions about the periods of many work orders.
#pragma once
#include <QStringList>

namespace ScstSet {

// Did an order of that number begin to work on the machine at exactly that moment? Its parts share the
// number.
bool checkIfStarting(const QString &orderId, const QString &machine, const QString &dateTime);
// The machines on which the orders of that number ever had a status, in the order of their first one.
QStringList GetMachs(const QString &orderId);

} // namespace ScstSet
