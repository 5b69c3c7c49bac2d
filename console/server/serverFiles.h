// Settings that lie on the server outside its database: the values of the supervisor service, and two of the
// web server's PHP. With a session of the server API they are the server's, else this computer's.
#pragma once
#include "console/ServerSession.h"

namespace console {

// Registry. All of them throw when there is no answer or the other side refuses.
bool RegistryKeyExists(ServerSession &session, const QString &key);
QString ReadRegistryValue(ServerSession &session, const QString &name); // "" when there is none
void WriteRegistryValue(ServerSession &session, const QString &name, const QString &value);

// php.ini below the server's folder. Without a line PHP works with these.
struct PhpSettings {
    QString timeZone;
    int sessionLifetime = 1440; // seconds
};
// How it went, in a sentence, and whether it went well.
struct PhpOutcome {
    QString message;
    bool isDone = false;
};
PhpOutcome ReadWebServerSettings(ServerSession &session, const QString &serverFolder, PhpSettings &settings);
PhpOutcome WriteWebServerSettings(ServerSession &session, const QString &serverFolder,
                                  const PhpSettings &settings);

} // namespace console

namespace modCentralWin {

// The file itself. A setting that it lacks stays as given, and joins it when it is written.
console::PhpOutcome ReadPhpIni(const QString &path, console::PhpSettings &settings);
console::PhpOutcome WritePhpIni(const QString &path, const console::PhpSettings &settings);

} // namespace modCentralWin
