#include "console/installation.h"

#include "core/common/modCommon.h"
#include "core/system/RunTimeError.h"
#include "platform/clock.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "platform/registry.h"
#include "platform/ui/Dialogs.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace console {

static QString machineSetting(const QString &name) {
    return registry::read(registry::Root::Machine, u"SOFTWARE\\tarsk\\tarskZ9\\Console"_s, name);
}

QString ServiceNameForCompany(const QString &name, int service, const QString &separator,
                              const QString &company) {
    return service == WebServer ? name : name + separator + company;
}

bool IsHostedServer(const QString &computer) {
    const QStringList names = machineSetting(u"HostedServers"_s).split(u',', Qt::SkipEmptyParts);
    return std::ranges::any_of(names, [&](const QString &name) { return name.trimmed() == computer; });
}

QString InstallationPassword(const QString &key) {
    return machineSetting(key);
}

DatabaseLogin InstallationAccount(const QString &role) {
    const DatabaseLogin login{machineSetting(role + u"User"_s),
                              modCommon::DecryptText(machineSetting(role + u"Password"_s), {})};
    if (login.user.isEmpty() || login.password.isEmpty())
        throw RunTimeError(
            RunTimeError::InvalidArgument,
            u"The settings of this computer have no account \"%1User\" with a \"%1Password\"."_s.arg(role));
    return login;
}

void runDatabaseScript() {
    const QString folder = paths::toOpen(paths::programFolder() + u"/mysql/bin"_s);
    const QString script = folder + u"/conf2.bat"_s;
    if (!QFile::exists(script))
        return;
    const QString former = QDir::currentPath();
    QDir::setCurrent(folder);
    const bool isStarted = process::runAndWait(script, {}).has_value();
    QDir::setCurrent(former);
    if (!isStarted) {
        ui::messageBox(u"The database is not prepared yet: %1 could not be started."_s.arg(script),
                       ui::ExclamationIcon);
        return;
    }
    constexpr int untilItServes = 5000; // milliseconds
    clockwork::sleep(untilItServes);
    if (!QFile::remove(script))
        ui::messageBox(u"The database is prepared. Please delete %1, or it will be done again."_s.arg(script),
                       ui::ExclamationIcon);
}

} // namespace console
