// Helpers of the windows that need the plant's records.
#pragma once
#include "controls/button/TarskButton.h"

namespace modGUI_Uti {

// Shows what was thought of a record (recommendation, congratulation, improvement), or hides the button. The
// link is the record's table code and id.
void ShowLevelBadge(TarskButton *badge, const QString &link);

} // namespace modGUI_Uti
