// The planned states of a machine change, and with them the time in which orders are made.
#pragma once
#include <QString>
#include <functional>

namespace modScheOperations {

// Orders that are to come or run take as long as before, without the time in which the machine is closed now,
// and their crews leave when they end. Within a transaction. False: something was refused.
bool changeCalendar(const QString &machine, const std::function<bool()> &change, QString *error = nullptr);

} // namespace modScheOperations
