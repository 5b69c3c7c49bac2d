#pragma once
#include <QString>

// In paths::recordFolder(): who works here wants all releases anew, also those that somebody else has applied
// on this computer. The updater takes it away.
inline const QString forcedUpdate = QStringLiteral("Z9Updater.again");
