// Helpers of the windows that need the plant's records.
#pragma once
#include "controls/button/TarskButton.h"

namespace modGUI_Uti {

// Shows what was thought of a record (recommendation, congratulation, improvement), or hides the button. The
// link is the record's table code and id.
void ShowLevelBadge(TarskButton *badge, const QString &link);

// An alert of the quality control needs a word from the operator: asks until there is one and sends it,
// behind the subject, to who answers for it. The link leads to what it is about.
void RegisterAlertComment(const QString &machine, const QString &subject, const QString &prompt, int level,
                          const QString &link);

} // namespace modGUI_Uti
