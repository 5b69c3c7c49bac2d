/*
 * Links the console to one server, by its database and by its server API. open() connects the
 * database and then reads the server's role in the recovery, which decides whether changes are
 * refused. openApi() finds the address of the API and logs in; it has to come before get() and
 * post(), which send the session it got with each request. closeApi() ends that session.
 */
#include "console/ServerSession.h"

#include "comm/JsonBag.h"
#include "comm/RestClient.h"
#include "comm/comp.h"
#include "console/confValues.h"
#include "console/server/Recovery.h"
#include "core/system/RunTimeError.h"
#include "platform/identity.h"

#include <QUrl>

using namespace Qt::StringLiterals;

namespace console {

// A reply without a JSON object, or one that can't be read, still gives an answer: its message
// holds the reply itself or the description of the error, and its status stays empty.
static ServerAnswer answerIn(const QString &reply) {
    if (!reply.contains(u'{'))
        return {.message = reply}; // a page of a proxy, for instance
    try {
        JsonBag document;
        document.setJSON(reply);
        return {document.Item("status").toString(), document.Item("data").toString(),
                document.Item("message").toString()};
    } catch (const RunTimeError &error) {
        return {.message = error.description()};
    }
}

ServerSession::ServerSession(int patience) {
    database.setPatience(patience, [] {}); // whoever asked finds no answer, and tells
}

odbc::Error ServerSession::open() {
    const odbc::Error error = Session::open();
    if (!error)
        readRole();
    return error;
}

// False means that the settings could not be read; the role then stays as it was. Without an
// active recovery the role is empty, and with one whatever isn't "1" counts as master.
bool ServerSession::readStoredRole() {
    const auto settings = VarnecConfWin::CentralValues();
    if (!settings)
        return false;
    const bool isActive = settings->value(u"RecoveryActive"_s) == "1"_L1;
    m_role = !isActive ? QString() : settings->value(u"RecoveryRole"_s) == "1"_L1 ? u"slave"_s : u"master"_s;
    return true;
}

void ServerSession::readRole() {
    const Turn turn(*this);
    if (!readStoredRole())
        return;
    if (m_role == "master"_L1) {
        Recovery recovery;
        recovery.Init({}, account.host, account.port, companyId());
        // MendRole() can change what is stored, so the role is read again before the refusal is
        // derived from it.
        if (recovery.MendRole({account.host, account.port, account.user, account.password}))
            readStoredRole();
    }
    // What is written there gets lost, or ends the copying.
    refusal = isSlave()
                  ? u"This server is the slave: it only copies the master, where changes belong. Here only "
                    "the settings of the recovery can be changed."_s
                  : QString();
}

QString ServerSession::title() const {
    const QString place = u"%1:%2_%3"_s.arg(account.host, QString::number(account.port), companyId());
    return m_role.isEmpty() ? place : u"%1 (%2)"_s.arg(place, m_role);
}

QString ServerSession::supervisorKey() const {
    return u"SOFTWARE\\tarsk\\tarskZ9\\Supervisor_"_s + companyId();
}

QString ServerSession::webServer() {
    const Turn turn(*this);
    CompanyInfo info;
    QString error;
    comp::CompanyInfoById(account.host, account.port, companyId(), info, error);
    return info.Subdomain;
}

// Accounts of the database may begin with the company, which the server API puts there itself.
QString ServerSession::apiUser() const {
    // For the company "acme" the account "acme_bob" becomes "bob"; an account without that prefix
    // is taken as it is.
    const QString prefix = companyId() + u'_';
    return account.user.startsWith(prefix) ? account.user.sliced(prefix.size()) : account.user;
}

ServerAnswer ServerSession::openApi() {
    // Forgotten first, so that no old session is left when the search or the log-in fails.
    m_apiSession.clear();
    const Turn turn(*this);
    for (const QString &user : {apiUser(), account.user}) { // either may read the directory
        program().account.user = user;
        CompanyInfo info;
        QString error;
        comp::CompanyInfoById(account.host, account.port, companyId(), info, error);
        if (info.APIHost.isEmpty())
            continue; // or nobody answered: the server that was known stays
        m_apiHost = info.APIHost;
        // The first account that finds a host decides. If the log-in is refused, its answer goes
        // back and the other account isn't tried.
        return logInToApi();
    }
    return {.status = u"0"_s};
}

ServerAnswer ServerSession::logInToApi() {
    ServerAnswer answer = send(Verb::Post, u"sessions"_s,
                               {{u"user"_s, apiUser()},
                                {u"password"_s, account.password},
                                {u"device"_s, u"CENTRAL"_s},
                                {u"company"_s, companyId()}});
    // On success the data is the id of the session; a failed log-in clears the one before.
    m_apiSession = answer.isDone() ? answer.data : QString();
    return answer;
}

void ServerSession::closeApi() {
    if (usesApi())
        send(Verb::Delete, u"sessions/"_s + m_apiSession, {{u"company"_s, companyId()}});
    // Cleared whatever the server answered, so a second call sends nothing.
    m_apiSession.clear();
}

bool ServerSession::apiIsHere() const {
    // Only the host of the address is compared; its port and path don't count.
    return identity::isThisComputer(QUrl(m_apiHost).host());
}

ServerAnswer ServerSession::get(const QString &resource, const ServerValues &values, int seconds) {
    return ask(Verb::Get, resource, values, seconds);
}

ServerAnswer ServerSession::post(const QString &resource, const ServerValues &values, int seconds) {
    return ask(Verb::Post, resource, values, seconds);
}

ServerAnswer ServerSession::ask(Verb verb, const QString &resource, const ServerValues &values, int seconds) {
    // Reads m_apiSession anew at each call, so that a second try carries the session from the
    // log-in between them.
    const auto tryOnce = [&] {
        return send(verb, resource,
                    ServerValues{{u"company"_s, companyId()}, {u"session"_s, m_apiSession}} + values,
                    seconds);
    };
    const ServerAnswer answer = tryOnce();
    // Another document of the same user has ended the session that both had.
    const bool isUnknown = answer.status == "1"_L1 && answer.message == "session unknown"_L1;
    // Repeated once at most. If the log-in fails too, the caller gets the first answer.
    return isUnknown && logInToApi().isDone() ? tryOnce() : answer;
}

ServerAnswer ServerSession::send(Verb verb, const QString &resource, const ServerValues &values,
                                 int seconds) {
    QStringList query;
    for (const auto &[name, value] : values)
        query << name + u'=' + http::encoded(value);
    RestClient client;
    client.setAPIHost(m_apiHost);
    // With 0 or less the client keeps its own limit.
    if (seconds > 0)
        client.setTimeLimit(seconds);
    const QString parameters = query.join(u'&');
    const ServerAnswer answer = answerIn(verb == Verb::Get    ? client.GetRequest(resource, parameters)
                                         : verb == Verb::Post ? client.PostRequest(resource, parameters)
                                                              : client.DeleteRequest(resource, parameters));
    // Tells about the latest request only, log-ins and the closing of a session included.
    m_isSilent = answer.isMissing();
    return answer;
}

} // namespace console
