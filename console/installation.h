// What the console knows of the installation that it belongs to.
#pragma once
#include <QStringList>

#include <array>

namespace console {

// The services of a server. Each company has its own, but for the web server.
struct ManagedService {
    const char *name;
    const char *displayName;
    const char *executable; // as stored
};
enum ServiceNumber { CentralService, MonitorService, WebServer, SupervisorService };
inline constexpr std::array<ManagedService, 4> managedServices{{
    {"tarskZ9_Central", "tarskZ9 Central Service", "tarskZ9_Central.exe"},
    {"tarskZ9_Monitor", "tarskZ9 Monitor Service", "tarskZ9_Monitor.exe"},
    {"tarskZ9_WebServer", "tarskZ9 Web Server", "websrv\\Apache\\bin\\httpd"},
    {"tarskZ9_Supervisor", "tarskZ9 Supervisor Service", "tarskZ9_Supervisor.exe"},
}};

// For one company; the web server serves all of them.
QString ServiceNameForCompany(ServiceNumber service, const QString &company);
QString ServiceDisplayNameForCompany(ServiceNumber service, const QString &company);
// What the others are told: their database server, company and the folder of the installation, as one word.
QString ServiceArgument(const QString &host, int port, const QString &company, const QString &folder);
// Starts it on this computer.
QString ServiceCommandLine(ServiceNumber service, const QString &folder, const QString &argument);

// Is it one of the supplier's servers, which hold many companies? Their names stand in the machine's settings
// ("HostedServers", parted by commas); letter case counts.
bool IsHostedServer(const QString &computer);

// Another of the machine's settings of the console; "" when there is none. Lists are parted by commas. New
// companies ask for these:
//     HostSubstitutes, LocalHostSubstitutes    how servers are called elsewhere (Company::HostResolve)
//     LocalAddresses                           further ones of this computer
//     CommunityMailbox                         gets a copy of what is notified
//     CloudDatabaseAddress, CloudInternalHosts the supplier's data centre
//     RemoteAppsDomain, AdministratorsContainer the domain of the hosted servers
QString InstallationSetting(const QString &key);
QStringList InstallationList(const QString &key);

// The password that a new company begins with: "ReportsCachePassword", "BackupsCompressionPassword". They
// stand in the machine's settings, in the form of the table Conf.
QString InstallationPassword(const QString &key);

// An account of the database servers that the programs of an installation share. The machine's settings have
// the name ("ReportsUser") and the password ("ReportsPassword"), this in the form of the table Conf,
// scrambled. Throws when there is none.
struct DatabaseLogin {
    QString user;
    QString password;
};
DatabaseLogin InstallationAccount(const QString &role);
QStringList InstallationRoles();
// Before the first company: accounts that nobody has chosen get a name and a password. Throws when they can't
// be kept.
void MakeMissingAccounts();
// Letters and digits that nobody can guess.
QString RandomPassword(int length);

// A script that the installation has left behind prepares the database, once. It stays when it can't be
// started: the user is told.
void runDatabaseScript();

} // namespace console
