// The computer and the user who runs the program.
#pragma once
#include <QStringList>

// What the system does not tell is an empty text, never an error.
class SystemInfo {
public:
    QString ComputerName();
    QString DomainName();
    QString CurrentUser();
    // Why the last of the three above was empty; 0 when it was not.
    int SystemErrorCode() const { return m_errorCode; }

    // This computer in its network; numbers as texts. False when it has no name.
    struct Workstation {
        QString computerName;
        QString lanGroup;      // domain
        QString loggedOnUsers; // their number
        QString platformId;    // "linux"
        QString versionMajor;
        QString versionMinor;
    };
    bool WindowsDomainNameAndInfo(Workstation &workstation) const;

    // Families of Windows have numbers; all others are 0.
    int OSVersion();
    // Data belongs into the user's folder, and the updater asks for an administrator's rights.
    bool IsLaterThanWindowsXP() const { return true; }

    // The adapters' hardware addresses, six pairs of digits each. Returns their number; with none the list
    // stays as it was.
    int GetNBMacAddresses(QStringList &addresses, const QString &delimiter) const;
    // Names the user on this computer, for single sign-on. An empty one matches nobody.
    QString GetCurrentUserSid() const;

private:
    QString known(const QString &name);
    int m_errorCode = 0;
};

SystemInfo &systemInfo();
