#include "console/server/serverFiles.h"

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

// The lines that have the setting: those that PHP reads, else those that are switched off by a ";", else
// remarks that only mention it.
static QList<qsizetype> linesWith(QLatin1StringView name, const QStringList &lines) {
    QList<qsizetype> active, switchedOff, remarks;
    for (qsizetype number = 0; number < lines.size(); ++number) {
        const QString &line = lines[number];
        const QString key = line.section(u'=', 0, 0).trimmed();
        const bool isSet = line.contains(u'=');
        if (isSet && key.compare(name, Qt::CaseInsensitive) == 0)
            active << number;
        else if (isSet && QString(key).remove(u';').trimmed().compare(name, Qt::CaseInsensitive) == 0)
            switchedOff << number;
        else if (line.contains(name, Qt::CaseInsensitive))
            remarks << number;
    }
    return !active.isEmpty() ? active : !switchedOff.isEmpty() ? switchedOff : remarks;
}

// Why there is nothing to read; empty when there is.
static QString readLines(const QString &path, QStringList &lines) {
    QFile file(paths::toOpen(path));
    if (!file.exists())
        return u"'File not found'"_s;
    if (!file.open(QIODevice::ReadOnly))
        return u"75-"_s + file.errorString();
    lines = QString::fromLatin1(file.readAll()).split(u'\n'); // remarks keep their bytes
    return {};
}

PhpOutcome ReadPhpIni(const QString &path, PhpSettings &settings) {
    const auto failed = [&](const QString &reason) {
        return PhpOutcome{u"* Could not read (%1) from php.ini at %2"_s.arg(reason, path)};
    };
    QStringList lines;
    if (const QString reason = readLines(path, lines); !reason.isEmpty())
        return failed(reason);
    const auto valueOf = [&](QLatin1StringView name, const QString &standard) {
        const QList<qsizetype> places = linesWith(name, lines);
        const QString line = places.isEmpty() ? QString() : lines[places.last()]; // as for PHP
        return line.contains(u'=') ? line.section(u'=', 1).remove(u'"').trimmed() : standard;
    };
    bool isNumber = false;
    const int lifetime = valueOf(lifetimeName, QString::number(settings.sessionLifetime)).toInt(&isNumber);
    if (!isNumber)
        return failed(u"13-Type mismatch"_s);
    settings = {valueOf(timeZoneName, settings.timeZone), lifetime};
    return {u"* Read from "_s + path, true};
}

PhpOutcome WritePhpIni(const QString &path, const PhpSettings &settings) {
    const auto failed = [&](const QString &reason) {
        return PhpOutcome{u"* Could not write (%1) to php.ini at %2"_s.arg(reason, path)};
    };
    QStringList lines;
    if (const QString reason = readLines(path, lines); !reason.isEmpty())
        return failed(reason);
    QString zone = settings.timeZone;
    zone.removeIf([](QChar c) { return c == u'"' || c < u' '; }); // they would begin another setting
    const std::pair<QLatin1StringView, QString> wanted[] = {
        {lifetimeName, u"session.gc_maxlifetime = %1"_s.arg(settings.sessionLifetime)},
        {timeZoneName, zone.isEmpty() ? u";date.timezone = "_s : u"date.timezone = \"%1\""_s.arg(zone)}};
    for (const auto &[name, line] : wanted) {
        QList<qsizetype> places = linesWith(name, lines);
        if (places.isEmpty()) { // before all sections, it holds everywhere
            lines.prepend(lines.first().endsWith(u'\r') ? u"\r"_s : QString());
            places << 0;
        }
        for (const qsizetype place : places)
            lines[place] = line + (lines[place].endsWith(u'\r') ? u"\r"_s : QString());
    }
    if (!paths::write(path, lines.join(u'\n').toLatin1()))
        return failed(u"75-The file can't be written file "_s + path);
    return {u"* Written to "_s + path, true};
}

} // namespace modCentralWin
