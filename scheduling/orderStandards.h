// Orders bring the standard that their product lacks on the machine.
#pragma once
#include <QString>

namespace orderStandards {

// Makes one, with those of scrap and rework, unless one is in force (EnsureMachineProductStandard).
bool ensure(const QString &machine, const QString &timeUsage, const QString &product, const QString &stamp,
            QString &error);

} // namespace orderStandards
