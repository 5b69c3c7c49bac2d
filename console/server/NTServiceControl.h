// The services of an installation. Computer "" is this one; another's can't be reached from here (1722).
// Each answer is 0 or the system's code, and nobody waits for a service to reach a state.
#pragma once
#include <QString>

namespace console::NTServiceControl {

enum StartType { AutomaticStart = 2, StartOnDemand = 3 };
enum State { StateUnknown = 0, Stopped = 1, Running = 4 }; // others are on their way
inline constexpr int NoRemoteService = 1722;

QString ServiceErrorText(int code); // "" for codes without words

// 0 when it can't be read.
int ServiceState(const QString &computer, const QString &service);
int ServiceAccount(const QString &computer, QString &account, const QString &service);
// An account without a domain gets the own user's, or this computer's: in place, as the service has it.
// checkFirst: a service that starts so already is left alone.
int ServiceSetStartType(const QString &computer, QString &account, const QString &service, int startType,
                        bool checkFirst);
// The command line is a program, in double quotes when its path has blanks, and what it is to be told.
int ServiceInstall(const QString &computer, QString &account, const QString &password, const QString &service,
                   const QString &displayName, const QString &commandLine, int startType);
int ServiceUninstall(const QString &computer, const QString &service); // stops it, too
int ServiceStart(const QString &computer, const QString &service);
int ServiceStop(const QString &computer, const QString &service);
// On this computer. A service that is just starting or stopping counts as neither installed nor running.
bool ServiceCheck(const QString &service, bool &isInstalled, bool &isRunning, QString &message);

QString GetLogonDomain(); // of the own user; "" when there is none

} // namespace console::NTServiceControl
