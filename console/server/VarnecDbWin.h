// What an administrator does with a database server besides a company's rows: accounts, and what others must
// know to reach it.
#pragma once
#include "core/system/ProgramState.h"
#include "platform/odbc.h"

namespace VarnecDbWin {

// The account with which the client programs open databases; it stands in this computer's database.ini.
DatabaseAccount ClientAccount();
inline const QString noClientAccount =
    QStringLiteral("This computer has no account of its own in database.ini.");

// Runs a statement that holds these passwords. What is thrown when the server refuses holds none of them.
void Execute(odbc::Connection &server, const QString &statement, const QStringList &passwords = {});

// The same for accounts and their rights. They stay out of the server's log: one that follows it gives its
// accounts other rights, and nobody reads passwords there.
void ChangeAccounts(odbc::Connection &server, const QString &statement, const QStringList &passwords = {});
// Throws when the connection itself, or somebody who may give rights, works with the account of the client
// programs: who changes that one would lose them.
void CheckClientAccount(odbc::Connection &server);

// An account, as statements name it. One that is there already keeps its password and its rights.
QString AccountAt(const QString &user, const QString &host);
void CreateAccount(odbc::Connection &server, const QString &account, const QString &password);
void DropAccount(odbc::Connection &server, const QString &account);
// One for each address or name from which the user may come.
QStringList AccountsOf(odbc::Connection &server, const QString &user);
// One console computer has made the accounts of the installation, with passwords of its own. Why those that
// this one knows are of no use there; empty when all is well. Throws when the server doesn't tell.
QString RefusalOfInstallationAccounts(odbc::Connection &server);
// This computer, by its name and by its address, and the others that are not empty; "%" is every one.
QStringList HostsWith(const QStringList &others);

// Both make an account with its rights on the whole server, for this computer and the other host. They throw
// when the server refuses.
void CreateClientDbUser(odbc::Connection &server, const QString &otherHost);
void CreateReportsDbUser(odbc::Connection &server, const QString &otherHost);
// The accounts of the client programs get the password that this computer knows.
void RenewClientPassword(odbc::Connection &server);
// The client programs can't open anything there any more, and lose what they have open.
void RevokeClientDbUser(odbc::Connection &server);

// Tells the web server the port of the directory of companies, in a file "port.php" of that folder.
bool SavePortToFile(const QString &folder, const QString &port, QString &error);

// The counts of a terminal's local copies, a line each. The first one stands behind `base`.
QString BuildTableSummary(const QStringList &counts, int base = 0);

} // namespace VarnecDbWin
