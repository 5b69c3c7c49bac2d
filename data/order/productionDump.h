// Before an order changes, the machine monitor records what the machine has counted for it.
#pragma once
#include <QString>

namespace modScheOperations {

// Asks for it and waits until it is done; 20 seconds at most. Windows go on meanwhile, but take no press.
void WaitForProductionDump(const QString &machine, bool showProgress);

} // namespace modScheOperations
