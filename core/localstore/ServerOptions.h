// Which servers this terminal turns to at its next start.
#pragma once
#include <QString>

namespace modGUI_Uti {

// The main and the recovery server change places, in the options and in the state of the program. The
// company's folder of record files becomes the current one.
void SaveServerOptions(const QString &companyFolder);

} // namespace modGUI_Uti
