// Characters that no typed text may hold, because messages to the central station are made of them.
#pragma once
#include <QString>

namespace modGUI_Uti {

// False after telling the user which ones.
bool CheckForbiddenChars(const QString &text);

} // namespace modGUI_Uti
