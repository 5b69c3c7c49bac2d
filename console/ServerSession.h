// What an administrator logged in to: a company's database, and the server API when the server is another
// computer. Each document has its own, and nothing of it counts for another one.
#pragma once
#include "core/db/Session.h"

namespace console {

// Of the server API.
struct ServerAnswer {
    QString status = {}; // "0": done; noAnswer; else the server's or the system's own code
    QString data = {};
    QString message = {}; // why not
    bool isDone() const { return status == QLatin1StringView("0"); }
    bool isMissing() const { return status == noAnswer; }
    QString reason() const { return status.isEmpty() ? message : status + QLatin1Char('-') + message; }

    static constexpr QLatin1StringView noAnswer{"9999"};
};
using ServerValues = QList<std::pair<QString, QString>>;

class ServerSession : public Session {
public:
    // A server that keeps silent for 15 seconds counts as lost. Who gives it a longer task takes a session of
    // his own, with more patience.
    explicit ServerSession(int patience = 15);

    // Like that of each session. A server that only follows another one shows all, and refuses changes.
    odbc::Error open();
    // Which role the server has; to be called when it may have changed. Of a server that nobody follows "".
    void readRole();
    bool isSlave() const { return m_role == QLatin1StringView("slave"); }
    // For the captions of its windows: server, port and company, and the role.
    QString title() const;
    QString companyId() const { return company.CurrentCompanyId; }
    // The key in the registry under which the company's supervisor service has its settings.
    QString supervisorKey() const;

    // False: this computer is the server, and its services, files and settings are meant.
    bool usesApi() const { return !m_apiSession.isEmpty(); }
    // Has the company a server API at all? Without a session there is one only once it lets us in.
    bool hasApi() const { return !m_apiHost.isEmpty(); }
    // As the directory has it for the company. Empty: it couldn't be asked.
    QString webServer();
    // Looks the company's address up in the directory and logs in there. Without an address in the directory
    // there is no session, and no reason to tell.
    ServerAnswer openApi();
    // Sends "console/ServiceHandler" and the like. Company and session come with every request, values are
    // encoded here. Blocks for 15 seconds at most, unless the caller knows that the answer takes longer.
    ServerAnswer get(const QString &resource, const ServerValues &values, int seconds = 0);
    ServerAnswer post(const QString &resource, const ServerValues &values, int seconds = 0);
    void closeApi();
    bool apiIsHere() const; // on this computer
    // Nobody has answered the latest request: another one would take as long.
    bool isSilent() const { return usesApi() && m_isSilent; }

private:
    enum class Verb { Get, Post, Delete };
    ServerAnswer send(Verb verb, const QString &resource, const ServerValues &values, int seconds = 0);
    ServerAnswer ask(Verb verb, const QString &resource, const ServerValues &values, int seconds);
    bool readStoredRole(); // false without an answer
    QString apiUser() const;
    ServerAnswer logInToApi();

    QString m_role;
    QString m_apiHost; // ends with "/"
    QString m_apiSession;
    bool m_isSilent = false;
};

} // namespace console
