#include "console/serverFiles.h"

#include "core/system/RunTimeError.h"
#include "platform/paths.h"
#include "platform/registry.h"

#include <QFile>

using namespace Qt::StringLiterals;

namespace console {

static const QString registryResource = u"console/RegistryHandler"_s;
static const QString phpResource = u"console/WebServerHandler"_s;

static QString dataOf(const ServerAnswer &answer) {
    if (!answer.isDone())
        throw RunTimeError(answer.status.toInt(), answer.message);
    return answer.data;
}

bool RegistryKeyExists(ServerSession &session, const QString &key) {
    if (!session.usesApi())
        return registry::keyExists(registry::Root::Machine, key);
    const QString data =
        dataOf(session.get(registryResource, {{u"operation"_s, u"1"_s}, {u"keyPath"_s, key}})).toLower();
    bool isNumber = false;
    const double number = data.toDouble(&isNumber);
    if (!isNumber && data != "true"_L1 && data != "false"_L1)
        throw RunTimeError(RunTimeError::TypeMismatch, u"Type mismatch"_s);
    return isNumber ? number != 0 : data == "true"_L1;
}

QString ReadRegistryValue(ServerSession &session, const QString &name) {
    if (!session.usesApi())
        return registry::read(registry::Root::Machine, session.supervisorKey(), name);
    const QString data = dataOf(session.get(
        registryResource,
        {{u"operation"_s, u"0"_s}, {u"subKey"_s, name}, {u"keyPath"_s, session.supervisorKey()}}));
    return data == "null"_L1 ? QString() : data == "zero"_L1 ? u"0"_s : data;
}

void WriteRegistryValue(ServerSession &session, const QString &name, const QString &value) {
    if (session.usesApi()) {
        const ServerAnswer answer =
            session.post(registryResource,
                         {{u"subKey"_s, name}, {u"keyPath"_s, session.supervisorKey()}, {u"value"_s, value}});
        dataOf(answer);
    } else if (!registry::write(registry::Root::Machine, session.supervisorKey(), name, value)) {
        throw RunTimeError(RunTimeError::PathAccess, u"The settings of this computer can't be written"_s);
    }
}

static QString phpIniIn(const QString &serverFolder) {
    return serverFolder + u"\\websrv\\php\\php.ini"_s;
}

// The colour behind the message tells how it went: 9 is black, 7 red.
static PhpOutcome outcomeIn(const QStringList &fields, qsizetype message) {
    return {fields.value(message), fields.value(message + 1) == "9"_L1};
}

PhpOutcome ReadWebServerSettings(ServerSession &session, const QString &serverFolder, PhpSettings &settings) {
    const QString path = phpIniIn(serverFolder);
    if (!session.usesApi())
        return modCentralWin::ReadPhpIni(path, settings);
    const auto failed = [&](const QString &reason) {
        return PhpOutcome{u"* Could not read (%1) from php.ini at %2"_s.arg(reason, path)};
    };
    const ServerAnswer answer = session.get(phpResource, {{u"params"_s, path}});
    const QStringList fields = answer.data.split(u"|-|"_s);
    bool isNumber = false;
    const int lifetime = fields.value(1).toInt(&isNumber);
    if (!answer.isDone())
        return failed(answer.reason());
    if (fields.size() < 4 || !isNumber)
        return failed(u"13-Type mismatch"_s);
    settings = {fields[0], lifetime};
    return outcomeIn(fields, 2);
}

PhpOutcome WriteWebServerSettings(ServerSession &session, const QString &serverFolder,
                                  const PhpSettings &settings) {
    const QString path = phpIniIn(serverFolder);
    if (!session.usesApi())
        return modCentralWin::WritePhpIni(path, settings);
    const QStringList parts{settings.timeZone, QString::number(settings.sessionLifetime), path, {}};
    const ServerAnswer answer = session.post(phpResource, {{u"params"_s, parts.join(u"|-|"_s)}});
    if (!answer.isDone())
        return {u"%1 file %2"_s.arg(answer.reason(), path)};
    return outcomeIn(answer.data.split(u"|-|"_s), 0);
}

} // namespace console

namespace modCentralWin {

using console::PhpOutcome;
using console::PhpSettings;

static constexpr QLatin1StringView timeZoneName{"date.timezone"}, lifetimeName{"session.gc_maxlifetime"};

// Also one that is switched off by a ";", but no remark that only mentions it.
static bool isSetting(const QString &line, QLatin1StringView name) {
    const qsizetype end = line.indexOf(u'=');
    return end > 0 && line.left(end).remove(u';').trimmed().compare(name, Qt::CaseInsensitive) == 0;
}

static QString valueIn(const QString &line) {
    return line.section(u'=', 1).remove(u'"').trimmed();
}

PhpOutcome ReadPhpIni(const QString &path, PhpSettings &settings) {
    const auto failed = [&](const QString &reason) {
        return PhpOutcome{u"* Could not read (%1) from php.ini at %2"_s.arg(reason, path)};
    };
    QFile file(paths::toOpen(path));
    if (!file.exists())
        return failed(u"'File not found'"_s);
    if (!file.open(QIODevice::ReadOnly))
        return failed(u"75-"_s + file.errorString());
    bool hasZone = false, hasLifetime = false;
    PhpSettings found = settings;
    while (!file.atEnd() && !(hasZone && hasLifetime)) {
        const QString line = QString::fromUtf8(file.readLine());
        if (isSetting(line, timeZoneName)) {
            hasZone = true;
            found.timeZone = valueIn(line);
        } else if (isSetting(line, lifetimeName)) {
            found.sessionLifetime = valueIn(line).toInt(&hasLifetime);
            if (!hasLifetime)
                return failed(u"13-Type mismatch"_s);
        }
    }
    if (!hasZone || !hasLifetime)
        return failed(u"'%1 parameter not found'"_s.arg(hasZone ? lifetimeName : timeZoneName));
    settings = found;
    return {u"* Read from "_s + path, true};
}

PhpOutcome WritePhpIni(const QString &path, const PhpSettings &settings) {
    const auto failed = [&](const QString &reason) {
        return PhpOutcome{u"* Could not write (%1) to php.ini at %2"_s.arg(reason, path)};
    };
    QFile file(paths::toOpen(path));
    if (!file.exists())
        return failed(u"'File not found'"_s);
    if (!file.open(QIODevice::ReadOnly))
        return failed(u"75-"_s + file.errorString());
    const QString zone = settings.timeZone.isEmpty() ? u";date.timezone = "_s
                                                     : u"date.timezone = \"%1\""_s.arg(settings.timeZone);
    const QString lifetime = u"session.gc_maxlifetime = %1"_s.arg(settings.sessionLifetime);
    bool hasZone = false, hasLifetime = false;
    QByteArrayList lines = file.readAll().split('\n');
    for (QByteArray &line : lines) {
        const QString text = QString::fromLatin1(line);
        const QByteArray end = line.endsWith('\r') ? "\r" : "";
        if (isSetting(text, timeZoneName)) {
            hasZone = true;
            line = zone.toUtf8() + end;
        } else if (isSetting(text, lifetimeName)) {
            hasLifetime = true;
            line = lifetime.toUtf8() + end;
        }
    }
    file.close();
    if (!hasZone || !hasLifetime)
        return failed(u"'%1 parameter not found'"_s.arg(hasZone ? lifetimeName : timeZoneName));
    if (!paths::write(path, lines.join('\n')))
        return failed(u"75-The file can't be written"_s);
    return {u"* Written to "_s + path, true};
}

} // namespace modCentralWin
