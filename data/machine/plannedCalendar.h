// The planned states of machines follow from shifts, fixed times and their exceptions: the central station
// works them out.
#pragma once
#include <QStringList>

namespace plannedCalendar {

// In the transaction that changes any of these, for those machines or for all; the person sees how far it is.
bool renew(QString *error = nullptr, const QStringList &machines = {});

} // namespace plannedCalendar
