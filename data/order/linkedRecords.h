// Work orders go with everything that belongs to them.
#pragma once
#include <QString>
#include <functional>

namespace modMain {

// A comma list of ids. Fields, movements, route, history, messages, the crew planned for them and the orders
// themselves: all or nothing. The user is told when they can't be deleted. isAllowed is asked first, in the
// same transaction: who says no there tells why.
bool DeleteLinkedRecords(const QString &orders, const std::function<bool()> &isAllowed = {});

} // namespace modMain
