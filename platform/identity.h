// Who and where we are: computer, user, network adapters.
#pragma once
#include <QList>
#include <QString>

namespace identity {

// The name that columns called Host hold, without its domain. Empty when the system does not tell.
QString computerName();
QString domainName();
QString userName();
int loggedOnUsers(); // 0 too when the system keeps no list of them
// The computer and the user on it; the same text on every call, another one on every terminal.
// Empty when either is unknown: an empty id must never match a stored one.
QString accountId();
QString accountId(const QByteArray &machineId, qint64 userId);
bool isAdministrator();

struct Adapter {
    QString name;
    int index = 0;
    QString address; // the first IPv4 address
    QString description;
    QString gateway;
    QString hardwareAddress; // six upper-case pairs joined by ":"
};
// Without the loopback.
QList<Adapter> adapters();
// Its name, one of its addresses, "localhost" and "." all mean this computer.
bool isThisComputer(const QString &nameOrAddress);

} // namespace identity
