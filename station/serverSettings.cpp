/*
 * Reads and writes values in the machine's part of the registry for requests. Those that name a
 * key and a value pass two checks before the registry is touched; those for the web server use a
 * fixed key and carry their values as one text with separators. What is refused or can't be
 * written ends in a RunTimeError, so a write that returns has succeeded.
 */
#include "station/serverSettings.h"

#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "platform/registry.h"

using namespace Qt::StringLiterals;

namespace serverSettings {

using registry::Root;

static const QString products = u"SOFTWARE\\tarsk\\tarskZ9\\"_s;
static const QString separator = u"|-|"_s;

[[noreturn]] static void refuse(const QString &what) {
    throw RunTimeError(RunTimeError::InvalidArgument, what);
}

// The key of the request is only compared, without regard to case. What the callers go on with is
// the key built here from the current company.
static QString supervisorKey(const HttpRequest &request) {
    const QString key = products + u"Supervisor_"_s + program().company.CurrentCompanyId;
    if (request[u"keyPath"_s].compare(key, Qt::CaseInsensitive) != 0)
        refuse(u"key unknown"_s);
    return key;
}

// all_of is true for an empty text, so that is asked for separately. A backslash or a blank in the
// name is refused.
static QString valueName(const HttpRequest &request) {
    const QString name = request[u"subKey"_s];
    if (name.isEmpty() || !std::ranges::all_of(name, [](QChar c) { return c.isLetterOrNumber(); }))
        refuse(u"value unknown"_s);
    return name;
}

static void write(const QString &key, const QString &name, const QString &value) {
    if (!registry::write(Root::Machine, key, name, value))
        throw RunTimeError(RunTimeError::PathAccess, u"The server's settings can't be written"_s);
}

QString readRegistry(const HttpRequest &request) {
    const QString key = supervisorKey(request);
    if (request[u"operation"_s] == "1"_L1)
        return registry::keyExists(Root::Machine, key) ? u"true"_s : u"false"_s;
    const QString value = registry::read(Root::Machine, key, valueName(request));
    // An empty value answers null and 0 answers zero, so the reply is never an empty text.
    return value.isEmpty() ? u"null"_s : value == "0"_L1 ? u"zero"_s : value;
}

QString writeRegistry(const HttpRequest &request) {
    write(supervisorKey(request), valueName(request), request[u"value"_s]);
    return {};
}

static const QString webServer = products + u"WebServer"_s;
static const QString done = u"9"_s; // the colour of its message

QString readWebServer() {
    const QString lifetime = registry::read(Root::Machine, webServer, u"SessionLifetime"_s);
    return QStringList{registry::read(Root::Machine, webServer, u"TimeZone"_s),
                       lifetime.isEmpty() ? u"1440"_s : lifetime, u"* Read from the server's settings"_s,
                       done}
        .join(separator);
}

QString writeWebServer(const HttpRequest &request) {
    // Without a separator there is no second part, and value(1) gives an empty text that is no
    // number. This is settled before the first write, so a bad lifetime leaves the time zone as it
    // was too.
    const QStringList values = request[u"params"_s].split(separator);
    bool isNumber = false;
    const int lifetime = values.value(1).toInt(&isNumber);
    if (!isNumber || lifetime < 0)
        refuse(u"session lifetime unknown"_s);
    write(webServer, u"TimeZone"_s, values[0]);
    write(webServer, u"SessionLifetime"_s, QString::number(lifetime));
    return u"* Written to the server's settings"_s + separator + done;
}

} // namespace serverSettings
