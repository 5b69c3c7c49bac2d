// The planned states of machines follow from shifts, fixed times and their exceptions: the central station
// works them out.
#pragma once
#include <QString>

namespace plannedCalendar {

// In the transaction that changes any of these; the person sees how far it is.
bool renew(QString *error = nullptr);

} // namespace plannedCalendar
