// The monitors of a company in its database, and what they can be about. All throw when it doesn't answer.
#pragma once
#include "data/machine/Moni.h"

namespace console {

// What a monitor of a machine can be about. Programs and measures are "id-description".
struct MonitorSubjects {
    QStringList indicators{QStringLiteral("Total"), QStringLiteral("Unit")}; // the place is the number
    QStringList consumptionTypes;
    QStringList programs;
    QStringList measures;
};
MonitorSubjects LoadMachineSignalLists(const QString &machine);

QList<Moni> loadMonitors();
// Without what the monitor service keeps in the row. In a transaction: the number of the new row.
int insertMonitor(const Moni &monitor);
// Only what differs: somebody else may have changed the rest.
void updateMonitor(const Moni &former, const Moni &monitor);
// With its camera and the areas that this one watches.
void deleteMonitor(int id);
// Would it read what another one reads already? A new one has no number yet.
bool IsDuplicateMonitor(const Moni &monitor);

} // namespace console
