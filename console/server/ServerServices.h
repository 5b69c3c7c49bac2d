// The services of a company's server: through the server API with a session, else on the computer that the
// administrator names.
#pragma once
#include "console/ServerSession.h"
#include "console/installation.h"

namespace console {

// A code of the system, which is 0 when all went well, or why there is none.
struct ServiceAnswer {
    int code = 0;
    QString refusal = {};   // of the server API
    bool isMissing = false; // nobody answered: asking for more takes as long again
    bool isKnown() const { return refusal.isEmpty(); }
};

// What the administrator has entered. An empty computer is this one.
struct ServiceAccess {
    QString computer;
    QString user;
    QString password;
};

class ServerServices {
public:
    ServerServices(ServerSession &session, const ServiceAccess &access)
        : m_session(session), m_access(access) {}

    ServiceAnswer configuration(ServiceNumber service) const; // 1060: not installed
    ServiceAnswer state(ServiceNumber service) const;         // 1 stopped, 4 running, else on its way
    ServiceAnswer install(ServiceNumber service, bool startsWithSystem) const;
    ServiceAnswer uninstall(ServiceNumber service) const;
    ServiceAnswer start(ServiceNumber service) const;
    ServiceAnswer stop(ServiceNumber service) const;

private:
    QString nameOf(ServiceNumber service) const;
    QString displayNameOf(ServiceNumber service) const;
    ServiceAnswer check(ServiceNumber service, const QString &action) const;

    ServerSession &m_session;
    ServiceAccess m_access;
};

} // namespace console
