// Opens what tasks, messages and hints link to: an address, a document or a folder.
#pragma once
#include <QString>

namespace modGUI_Uti {

// With the installation's own shell program when there is one, else as the desktop does. The answer is the
// reason why not; empty when it was opened.
QString OpenLink(const QString &link);

} // namespace modGUI_Uti
