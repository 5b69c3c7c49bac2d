// Work orders go with everything that belongs to them.
#pragma once
#include <QString>

namespace modMain {

// A comma list of ids. Fields, movements, route, history, messages and the orders themselves: all or nothing.
// The user is told when they can't be deleted.
bool DeleteLinkedRecords(const QString &orders);

} // namespace modMain
