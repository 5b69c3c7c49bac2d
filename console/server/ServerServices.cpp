/*
 * Installs, removes, starts, stops and examines the Windows services of one company. Where the
 * session uses the server API, a request goes to one resource there and the answer is turned into
 * a ServiceAnswer; otherwise NTServiceControl works directly on the computer in m_access.
 * Installing and removing may also take the direct way after the API has refused, but only when
 * that API runs on this computer. The session is held by reference, so it has to outlive this
 * object.
 */
#include "console/server/ServerServices.h"

#include "console/server/NTServiceControl.h"
#include "platform/paths.h"

using namespace Qt::StringLiterals;

namespace console {
namespace {

const QString resource = u"console/ServiceHandler"_s;

// Keeps the code at 0, so callers have to ask isKnown() before they read the code as success.
ServiceAnswer refused(const ServerAnswer &answer) {
    return {.refusal = answer.reason(), .isMissing = answer.isMissing()};
}

// For requests whose answer carries a code as text: "1060" becomes the code 1060 with no refusal,
// while "" or "abc" becomes a refusal. Without the check of isNumber, toInt() would give 0 for
// these, which reads as success.
ServiceAnswer codeIn(const ServerAnswer &answer) {
    if (!answer.isDone())
        return refused(answer);
    bool isNumber = false;
    const int code = answer.data.toInt(&isNumber);
    return isNumber ? ServiceAnswer{code} : ServiceAnswer{.refusal = u"13-Type mismatch"_s};
}

// Tells the service which database server and which company it works for, as the company isn't
// part of the path of its program.
QString argumentOf(const ServerSession &session) {
    return ServiceArgument(session.account.host, session.account.port, session.companyId(),
                           paths::programFolder());
}

// As servers have it on which the installation has its usual place.
QString commandLineThere(ServiceNumber service, const ServerSession &session) {
    // The service number is the index into managedServices, so the order of that table has to
    // match the enum.
    const QString program = QString::fromLatin1(managedServices[service].executable);
    // The quotation marks keep a path with spaces together as one program name. All values go into
    // one arg() call, which doesn't look for place markers in a text it has just put in, so a
    // folder with "%1" in its name stays whole.
    return service == WebServer
               ? u"\"C:\\Program Files\\tarsk\\tarskZ9\\Server\\%1\" -k runservice"_s.arg(program)
               : u"\"%1\\%2\" %3"_s.arg(paths::programFolder(), program, argumentOf(session));
}

// The web server gets a define here instead of the company's argument; the other services get the
// same argument as in commandLineThere().
QString commandLineHere(ServiceNumber service, const ServerSession &session) {
    return ServiceCommandLine(service, paths::programFolder(),
                              service == WebServer ? u"-DFOREGROUND"_s : argumentOf(session));
}

} // namespace

QString ServerServices::nameOf(ServiceNumber service) const {
    return ServiceNameForCompany(service, m_session.companyId());
}

QString ServerServices::displayNameOf(ServiceNumber service) const {
    return ServiceDisplayNameForCompany(service, m_session.companyId());
}

// The action numbers of this GET request are not those of the POST requests below: here "0" asks
// for the configuration and "1" for the state, while there "0" installs and "1" starts.
ServiceAnswer ServerServices::check(ServiceNumber service, const QString &action) const {
    return codeIn(m_session.get(resource, {{u"account"_s, m_access.user},
                                           {u"password"_s, m_access.password},
                                           {u"host"_s, m_access.computer},
                                           {u"serviceName"_s, nameOf(service)},
                                           {u"action"_s, action}}));
}

ServiceAnswer ServerServices::configuration(ServiceNumber service) const {
    if (m_session.usesApi())
        return check(service, u"0"_s);
    // The call gets a copy, so m_access keeps what the administrator has entered.
    QString account = m_access.user;
    return {NTServiceControl::ServiceAccount(m_access.computer, account, nameOf(service))};
}

ServiceAnswer ServerServices::state(ServiceNumber service) const {
    if (m_session.usesApi())
        return check(service, u"1"_s);
    return {NTServiceControl::ServiceState(m_access.computer, nameOf(service))};
}

// A server of its own is not this computer: what it refuses must not happen to a service of the same name
// here.
ServiceAnswer ServerServices::install(ServiceNumber service, bool startsWithSystem) const {
    const int startType =
        startsWithSystem ? NTServiceControl::AutomaticStart : NTServiceControl::StartOnDemand;
    // Stays empty, and thus known, when the API isn't used; the last line relies on that.
    ServiceAnswer refusal;
    if (m_session.usesApi()) {
        const ServerAnswer answer =
            m_session.post(resource, {{u"action"_s, u"0"_s},
                                      {u"serviceName"_s, nameOf(service)},
                                      {u"serviceDisplayName"_s, displayNameOf(service)},
                                      {u"directory"_s, commandLineThere(service, m_session)},
                                      {u"host"_s, {}},
                                      {u"account"_s, u"LocalSystem"_s},
                                      {u"password"_s, {}},
                                      {u"startType"_s, QString::number(startType)}});
        // An answer that is done counts as code 0 here; its data isn't read, unlike in start() and
        // stop().
        if (answer.isDone())
            return {};
        refusal = refused(answer);
        if (!m_session.apiIsHere())
            return refusal;
    }
    QString account = m_access.user;
    const int code = NTServiceControl::ServiceInstall(m_access.computer, account, m_access.password,
                                                      nameOf(service), displayNameOf(service),
                                                      commandLineHere(service, m_session), startType);
    // When both ways fail, the refusal of the API is returned instead of the code. If the API
    // refused but the direct way gave 0, the answer is plain success. Without the API, a code such
    // as 5 is returned as it is.
    return code != 0 && !refusal.isKnown() ? refusal : ServiceAnswer{code}; // the server knows more
}

ServiceAnswer ServerServices::uninstall(ServiceNumber service) const {
    if (m_session.usesApi()) {
        const ServerAnswer answer =
            m_session.post(resource, {{u"action"_s, u"3"_s},
                                      {u"serviceName"_s, nameOf(service)},
                                      {u"serviceDisplayName"_s, displayNameOf(service)},
                                      {u"directory"_s, {}},
                                      {u"host"_s, m_access.computer},
                                      {u"account"_s, m_access.user},
                                      {u"password"_s, m_access.password},
                                      {u"startType"_s, u"0"_s}});
        if (answer.isDone())
            return {};
        // An API on another computer has the last word. One on this computer is followed by a
        // direct attempt, whose code replaces the refusal, whether it is 0 or not.
        if (!m_session.apiIsHere())
            return refused(answer);
    }
    return {NTServiceControl::ServiceUninstall(m_access.computer, nameOf(service))};
}

ServiceAnswer ServerServices::start(ServiceNumber service) const {
    if (!m_session.usesApi())
        return {NTServiceControl::ServiceStart(m_access.computer, nameOf(service))};
    // With the API there is no second, direct attempt here, and the user and password sent are
    // those of the session, not those of m_access.
    return codeIn(m_session.post(resource, {{u"action"_s, u"1"_s},
                                            {u"serviceName"_s, nameOf(service)},
                                            {u"host"_s, m_access.computer},
                                            {u"account"_s, m_session.account.user},
                                            {u"password"_s, m_session.account.password}}));
}

ServiceAnswer ServerServices::stop(ServiceNumber service) const {
    if (!m_session.usesApi())
        return {NTServiceControl::ServiceStop(m_access.computer, nameOf(service))};
    // Sends the same credentials as start(), with the fields that matter to an installation left
    // empty.
    return codeIn(m_session.post(resource, {{u"action"_s, u"2"_s},
                                            {u"serviceName"_s, nameOf(service)},
                                            {u"serviceDisplayName"_s, {}},
                                            {u"directory"_s, {}},
                                            {u"host"_s, m_access.computer},
                                            {u"account"_s, m_session.account.user},
                                            {u"password"_s, m_session.account.password},
                                            {u"startType"_s, {}}}));
}

} // namespace console
