#include "core/system/SystemInfo.h"
#include "platform/identity.h"

#include <QSysInfo>
#include <cerrno>

QString SystemInfo::known(const QString &name) {
    m_errorCode = name.isEmpty() ? ENOENT : 0;
    return name;
}

QString SystemInfo::ComputerName() {
    return known(identity::computerName());
}

QString SystemInfo::DomainName() {
    return known(identity::domainName());
}

QString SystemInfo::CurrentUser() {
    return known(identity::userName());
}

bool SystemInfo::WindowsDomainNameAndInfo(Workstation &workstation) const {
    const QString name = identity::computerName();
    if (name.isEmpty())
        return false;
    const QStringList version = QSysInfo::kernelVersion().split(u'.');
    workstation = {.computerName = name,
                   .lanGroup = identity::domainName(),
                   .loggedOnUsers = QString::number(identity::loggedOnUsers()),
                   .platformId = QSysInfo::kernelType(),
                   .versionMajor = version.value(0),
                   .versionMinor = version.value(1)};
    return true;
}

int SystemInfo::OSVersion() {
    m_errorCode = 0;
    return 0;
}

int SystemInfo::GetNBMacAddresses(QStringList &addresses, const QString &delimiter) const {
    const QList<identity::Adapter> adapters = identity::adapters();
    if (adapters.isEmpty())
        return 0;
    addresses.clear();
    for (const identity::Adapter &adapter : adapters)
        addresses.append(QString(adapter.hardwareAddress).replace(u':', delimiter));
    return int(adapters.size());
}

QString SystemInfo::GetCurrentUserSid() const {
    return identity::accountId();
}

SystemInfo &systemInfo() {
    static SystemInfo info;
    return info;
}
