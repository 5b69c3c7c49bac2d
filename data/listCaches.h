// Lists that the program keeps because every screen asks for them.
#pragma once
#include <QString>

namespace modMain {

// Drops what Mach::LoadFiltered keeps for an area, or everything.
void ClearMachineListCache(const QString &line = {});
// The same for LineSet::LoadFiltered.
void ClearAreaListCache(const QString &line = {});

} // namespace modMain
