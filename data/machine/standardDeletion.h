// Deletes standards of a machine, and tells the user when something is in the way.
#pragma once
#include <QString>

namespace modGUI_Uti {

bool DeleteProcessTimeUsage(const QString &machine, const QString &timeUsage);
bool DeleteProcessProduct(const QString &machine, const QString &timeUsage, const QString &product,
                          const QString &dateTime);

} // namespace modGUI_Uti
