// Gives areas, with all below them and their machines, to terminals and persons.
#pragma once
#include <QStringList>

namespace modMain {

enum class AssignedTo { Persons, Devices };
// Those who are selected get the area; those who were there before and are not selected lose it. False: some
// link could not be changed, and no machine was.
bool SaveDeviceLines(AssignedTo kind, const QStringList &previous, const QStringList &selected,
                     const QString &line);
// With replace the removed persons, or all terminals, lose the machine first.
bool SaveMachineAssignments(AssignedTo kind, const QStringList &selected, const QStringList &removed,
                            const QString &machine, bool replace);

} // namespace modMain
