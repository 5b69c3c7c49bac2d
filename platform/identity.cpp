#include "platform/identity.h"

#include <QDir>
#include <QFile>
#include <QHostAddress>
#include <QHostInfo>
#include <QNetworkInterface>
#include <QSysInfo>
#include <QtEndian>
#include <pwd.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace identity {
namespace {

// The default route's gateway of each interface.
QHash<QString, QString> gateways() {
    QHash<QString, QString> result;
    QFile routes(u"/proc/net/route"_s);
    if (!routes.open(QIODevice::ReadOnly))
        return result;
    const QList<QByteArray> lines = routes.readAll().split('\n');
    for (const QByteArray &line : lines) {
        const QList<QByteArray> fields = line.split('\t'); // interface, destination, gateway, ...
        if (fields.size() > 2 && fields[1] == "00000000")
            result.insert(QString::fromUtf8(fields[0]),
                          QHostAddress(qbswap(fields[2].toUInt(nullptr, 16))).toString());
    }
    return result;
}

QString firstAddress(const QNetworkInterface &card) {
    const QList<QNetworkAddressEntry> entries = card.addressEntries();
    for (const QNetworkAddressEntry &entry : entries) {
        if (entry.ip().protocol() == QAbstractSocket::IPv4Protocol)
            return entry.ip().toString();
    }
    return {};
}

} // namespace

QString computerName() {
    return QSysInfo::machineHostName().section(u'.', 0, 0);
}

QString domainName() {
    return QHostInfo::localDomainName();
}

QString userName() {
    const passwd *account = getpwuid(geteuid());
    return account ? QString::fromLocal8Bit(account->pw_name) : QString();
}

int loggedOnUsers() {
    return int(QDir(u"/run/systemd/users"_s).entryList(QDir::Files).size()); // a file each
}

QString accountId(const QByteArray &machineId, qint64 userId) {
    if (machineId.isEmpty() || userId < 0)
        return {};
    return QString::fromLatin1(machineId) + u'-' + QString::number(userId);
}

QString accountId() {
    return accountId(QSysInfo::machineUniqueId(), getuid());
}

bool isAdministrator() {
    return geteuid() == 0;
}

QList<Adapter> adapters() {
    QList<Adapter> result;
    const QHash<QString, QString> routes = gateways();
    const QList<QNetworkInterface> cards = QNetworkInterface::allInterfaces();
    for (const QNetworkInterface &card : cards) {
        if (card.flags().testFlag(QNetworkInterface::IsLoopBack))
            continue;
        result.append({.name = card.name(),
                       .index = card.index(),
                       .address = firstAddress(card),
                       .description = card.humanReadableName(),
                       .gateway = routes.value(card.name()),
                       .hardwareAddress = card.hardwareAddress()});
    }
    return result;
}

static bool isLocalAddress(const QString &address) {
    const QList<Adapter> own = adapters();
    return address == "127.0.0.1"_L1 ||
           std::ranges::any_of(own, [&](const Adapter &adapter) { // some have none
               return !address.isEmpty() && adapter.address == address;
           });
}

bool isThisComputer(const QString &nameOrAddress) {
    return nameOrAddress == "."_L1 || nameOrAddress.compare("localhost"_L1, Qt::CaseInsensitive) == 0 ||
           nameOrAddress.compare(computerName(), Qt::CaseInsensitive) == 0 || isLocalAddress(nameOrAddress);
}

} // namespace identity
