#include "console/installation.h"

#include "core/common/modCommon.h"
#include "core/system/RunTimeError.h"
#include "platform/clock.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "platform/registry.h"
#include "platform/ui/Dialogs.h"

#include <QDir>
#include <QRandomGenerator>

using namespace Qt::StringLiterals;

namespace console {

static const QString settingsKey = u"SOFTWARE\\tarsk\\tarskZ9\\Console"_s;

QString InstallationSetting(const QString &key) {
    return registry::read(registry::Root::Machine, settingsKey, key);
}

QStringList InstallationList(const QString &key) {
    QStringList entries;
    for (const QString &entry : InstallationSetting(key).split(u',', Qt::SkipEmptyParts))
        entries << entry.trimmed();
    return entries;
}

static QString forCompany(ServiceNumber service, const char *name, const QString &ending) {
    return QLatin1StringView(name) + (service == WebServer ? QString() : ending);
}

QString ServiceNameForCompany(ServiceNumber service, const QString &company) {
    return forCompany(service, managedServices[service].name, u'_' + company);
}

QString ServiceDisplayNameForCompany(ServiceNumber service, const QString &company) {
    return forCompany(service, managedServices[service].displayName, u' ' + company);
}

QString ServiceArgument(const QString &host, int port, const QString &company, const QString &folder) {
    return QStringList{host, QString::number(port), company, folder}.join(u'*');
}

QString ServiceCommandLine(ServiceNumber service, const QString &folder, const QString &argument) {
    return u"\"%1\\%2\" \"%3\""_s.arg(folder, QLatin1StringView(managedServices[service].executable),
                                      argument);
}

bool IsHostedServer(const QString &computer) {
    return InstallationList(u"HostedServers"_s).contains(computer);
}

QString InstallationPassword(const QString &key) {
    return InstallationSetting(key);
}

DatabaseLogin InstallationAccount(const QString &role) {
    const DatabaseLogin login{InstallationSetting(role + u"User"_s),
                              modCommon::DecryptText(InstallationSetting(role + u"Password"_s), {})};
    if (login.user.isEmpty() || login.password.isEmpty())
        throw RunTimeError(
            RunTimeError::InvalidArgument,
            u"The settings of this computer have no account \"%1User\" with a \"%1Password\"."_s.arg(role));
    return login;
}

static void keep(const QString &key, const QString &value) {
    if (!registry::write(registry::Root::Machine, settingsKey, key, value))
        throw RunTimeError(RunTimeError::PathAccess, u"The settings of this computer can't be written."_s);
}

QStringList InstallationRoles() {
    return {u"Reports"_s, u"Interface"_s, u"ReadWrite"_s, u"Replication"_s, u"Recovery"_s, u"ReadLock"_s};
}

void MakeMissingAccounts() {
    constexpr int passwordLength = 20;
    const QStringList roles = InstallationRoles();
    const QString reports = roles.first(), readLock = roles.last(); // have the same password
    for (const QString &role : roles) {
        if (InstallationSetting(role + u"User"_s).isEmpty())
            keep(role + u"User"_s, u"Z9"_s + role);
        if (InstallationSetting(role + u"Password"_s).isEmpty())
            keep(role + u"Password"_s, role == readLock
                                           ? InstallationSetting(reports + u"Password"_s)
                                           : modCommon::EncryptText(RandomPassword(passwordLength), {}));
    }
}

QString RandomPassword(int length) {
    static constexpr auto characters = "ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnopqrstuvwxyz23456789"_L1;
    QString password;
    while (password.size() < length)
        password += characters[QRandomGenerator::system()->bounded(int(characters.size()))];
    return password;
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
