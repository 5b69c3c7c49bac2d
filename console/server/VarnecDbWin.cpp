/*
 * Manages the accounts of a database server and passes on what others need to reach it. Statements
 * that change accounts run through ChangeAccounts(), which keeps them out of the binary log, and
 * from there through Execute(), which takes passwords out of the error text before it throws.
 * Accounts are made for one host at a time, so HostsWith() and AccountsOf() supply the lists that
 * the other functions loop over. SavePortToFile() is the one that reports failure by its result
 * and a text instead of throwing.
 */
#include "console/server/VarnecDbWin.h"

#include "console/installation.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "core/system/DatabaseSettings.h"
#include "core/system/RunTimeError.h"
#include "platform/paths.h"

#include <QFileInfo>
#include <QScopeGuard>

using namespace Qt::StringLiterals;

namespace VarnecDbWin {

// Reads the file again at each call, so a changed database.ini counts from the next call on.
DatabaseAccount ClientAccount() {
    DatabaseAccount account;
    readDatabaseSettings(paths::clientFolder() + u"/database.ini"_s, account);
    return account;
}

// An error quotes what the server didn't understand, also a part of a password.
static QString withoutPasswords(QString text, const QStringList &passwords) {
    for (const QString &password : passwords) {
        // An empty text is found between all letters, so replacing it would fill the message with
        // asterisks.
        if (password.isEmpty())
            continue;
        text = text.section(u" near '"_s, 0, 0);
        text.replace(password, u"*"_s);
        // The password may look different as a literal in the statement, so that form is replaced
        // as well.
        text.replace(sqlText(password), u"'*'"_s);
    }
    return text;
}

void Execute(odbc::Connection &server, const QString &statement, const QStringList &passwords) {
    if (server.execute(statement) < 0)
        throw RunTimeError(server.lastError().number, withoutPasswords(server.lastError().text, passwords));
}

void ChangeAccounts(odbc::Connection &server, const QString &statement, const QStringList &passwords) {
    // Both have to be 1: the server keeps a binary log and this session writes to it. A session
    // that has already switched it off is left that way.
    const auto log = server.query(u"SELECT @@log_bin=1 AND @@sql_log_bin=1"_s);
    const bool isLogged = log && log->text(0, 0) == "1"_L1;
    if (isLogged)
        Execute(server, u"SET SESSION sql_log_bin=0"_s);
    // Set up after the switch has worked, and run on every way out, also when the statement
    // throws. Without it, later statements on this connection would stay out of the log, and a
    // server that follows it would miss them.
    const auto goOn = qScopeGuard([&] {
        if (isLogged)
            server.execute(u"SET SESSION sql_log_bin=1"_s);
    });
    Execute(server, statement, passwords);
}

// User and host are quoted apart, as the server expects: 'name'@'host'. The result is ready for a
// statement and must not be quoted again.
QString AccountAt(const QString &user, const QString &host) {
    return sqlText(user) + u'@' + sqlText(host);
}

void CreateAccount(odbc::Connection &server, const QString &account, const QString &password) {
    // The account is put in by arg() and the password is added afterwards, so a "%1" in the
    // password isn't taken for a place marker.
    ChangeAccounts(server, u"CREATE USER IF NOT EXISTS %1 IDENTIFIED BY "_s.arg(account) + sqlText(password),
                   {password});
}

// Asks the server for accounts of the same user name whose stored hash differs from the hash of
// the password known here. An account that doesn't exist yet gives no row and so no complaint;
// neither does one that logs in by another plugin.
QString RefusalOfInstallationAccounts(odbc::Connection &server) {
    QStringList others;
    for (const QString &role : console::InstallationRoles()) {
        if (console::InstallationSetting(role + u"User"_s).isEmpty())
            continue; // who needs it says so
        const console::DatabaseLogin login = console::InstallationAccount(role);
        const auto found =
            server.query(u"SELECT 1 FROM mysql.user WHERE User=? AND plugin='mysql_native_password' "
                         "AND authentication_string<>PASSWORD(?)"_s,
                         {login.user, login.password});
        if (!found)
            throw RunTimeError(server.lastError().number, server.lastError().text);
        // One role is listed once, however many hosts its account has with another password.
        if (found->rowCount() > 0)
            others << u'"' + role.toLower() + u'"';
    }
    return others.isEmpty()
               ? QString()
               : u"The server's accounts have other passwords than this computer. Please copy the "
                 "lines with %1 in machine.ini from the computer that has made them."_s.arg(
                     others.join(u", "_s));
}

void DropAccount(odbc::Connection &server, const QString &account) {
    ChangeAccounts(server, u"DROP USER IF EXISTS "_s + account);
}

QStringList HostsWith(const QStringList &others) {
    QStringList hosts{u"localhost"_s, u"127.0.0.1"_s};
    for (const QString &other : others) {
        if (!other.isEmpty() && !hosts.contains(other))
            hosts << other;
    }
    return hosts;
}

void CreateClientDbUser(odbc::Connection &server, const QString &otherHost) {
    const DatabaseAccount account = ClientAccount();
    // Checked before the first statement, so that no account without a name or password is made.
    if (account.user.isEmpty() || account.password.isEmpty())
        throw RunTimeError(RunTimeError::InvalidArgument, noClientAccount);
    for (const QString &host : HostsWith({otherHost})) {
        const QString user = AccountAt(account.user, host);
        CreateAccount(server, user, account.password);
        // The account has to exist before it gets rights. GRANT adds to the rights it has, so a
        // repeated call does no harm.
        ChangeAccounts(
            server, u"GRANT CREATE,DROP,SELECT,LOCK TABLES,INSERT,UPDATE,DELETE,EXECUTE ON *.* TO "_s + user);
    }
}

void CreateReportsDbUser(odbc::Connection &server, const QString &otherHost) {
    const console::DatabaseLogin reports = console::InstallationAccount(u"Reports"_s);
    const QString directory = sqlColumn(program().account.directorySchema.toLower());
    // Reading is allowed in the whole directory, writing only in the three tables named here. The
    // server refuses such rights on a table that doesn't exist, so the directory has to be made
    // first.
    const std::pair<const char *, const char *> rights[] = {{"SELECT", "*"},
                                                            {"SELECT,INSERT,UPDATE", "`comp`"},
                                                            {"SELECT,INSERT,UPDATE,DELETE", "`quot`"},
                                                            {"SELECT,INSERT,UPDATE,DELETE", "`quta`"}};
    for (const QString &host : HostsWith({otherHost})) {
        const QString user = AccountAt(reports.user, host);
        CreateAccount(server, user, reports.password);
        for (const auto &[right, table] : rights)
            ChangeAccounts(server, u"GRANT %1 ON %2.%3 TO "_s.arg(QLatin1StringView(right), directory,
                                                                  QLatin1StringView(table)) +
                                       user);
    }
}

void CheckClientAccount(odbc::Connection &server) {
    const QString user = ClientAccount().user;
    if (user.isEmpty())
        throw RunTimeError(RunTimeError::InvalidArgument, noClientAccount);
    // A user may have several rows, one for each host. The order puts a row with a 1 on top, so
    // looking at the first row answers for all of them; without any row, both checks pass.
    const auto rights =
        server.query(u"SELECT SUBSTRING_INDEX(CURRENT_USER(),'@',1)=User,Grant_priv='Y' FROM mysql.user "
                     "WHERE User=? ORDER BY 1 DESC,2 DESC"_s,
                     {user});
    if (!rights)
        throw RunTimeError(server.lastError().number, server.lastError().text);
    const auto is = [&](int column) { return rights->rowCount() > 0 && rights->text(0, column) == "1"_L1; };
    if (is(0))
        throw RunTimeError(RunTimeError::InvalidArgument,
                           u"All programs work as %1. Please log in as somebody else."_s.arg(user));
    if (is(1))
        throw RunTimeError(RunTimeError::InvalidArgument,
                           u"All programs work as %1, which also administrates this server. Please take "
                           "\"GRANT OPTION\" from it first."_s.arg(user));
}

// The pattern lets through addresses and their wildcards, such as "192.168.1.%" or "%", but not a
// name such as "office-pc".
QStringList AccountsOf(odbc::Connection &server, const QString &user) {
    // Where names aren't resolved, accounts with one don't exist for other statements.
    const auto hosts = server.query(u"SELECT Host FROM mysql.user WHERE User=? AND (@@skip_name_resolve=0 OR "
                                    "Host='localhost' OR Host REGEXP '^[0-9.%_/]*$')"_s,
                                    {user});
    if (!hosts)
        throw RunTimeError(server.lastError().number, server.lastError().text);
    QStringList accounts;
    for (const QString &host : hosts->texts(0))
        accounts << AccountAt(user, host);
    return accounts;
}

void RenewClientPassword(odbc::Connection &server) {
    const DatabaseAccount client = ClientAccount();
    for (const QString &account : AccountsOf(server, client.user))
        ChangeAccounts(server, u"ALTER USER %1 IDENTIFIED BY "_s.arg(account) + sqlText(client.password),
                       {client.password});
}

void RevokeClientDbUser(odbc::Connection &server) {
    // Has to come first: if this connection worked with that account, the loop would take away its
    // own rights and end it.
    CheckClientAccount(server);
    for (const QString &account : AccountsOf(server, ClientAccount().user)) {
        ChangeAccounts(server, u"REVOKE ALL PRIVILEGES, GRANT OPTION FROM "_s + account);
        // Follows the revocation, so that a program which connects again at once finds no rights.
        // The account itself remains.
        Execute(server, u"KILL USER "_s + account);
    }
}

bool SavePortToFile(const QString &folder, const QString &port, QString &error) {
    const QString place = paths::toOpen(folder);
    if (!QFileInfo(place).isDir()) {
        error = u"Directory %1 does not exist."_s.arg(folder);
        return false;
    }
    // The web server runs what stands there.
    const bool isPort = VarnekUtiCommon::IsValidValue(port, VarnekUtiCommon::DigitsValue);
    const QString content = u"<?php\r\ndefine(\"PORT_MULTI\",\"%1\");\r\n?>\r\n"_s.arg(port);
    // The file is written only if the port has passed the check; the message below uses the same
    // flag to tell the two failures apart.
    if (isPort && paths::write(paths::toOpen(folder + u"\\port.php"_s), content.toUtf8()))
        return true;
    error = u"Error in SavePortToFile: "_s +
            (isPort ? u"75-The file can't be written"_s : u"13-The port must be a number"_s);
    return false;
}

QString BuildTableSummary(const QStringList &counts, int base) {
    static constexpr const char *labels[] = {
        "Ver",        "Buss", "Devices", "Processes", "Lines", "Personal", "Teams",    "Shifts", "Products",
        "TimeUsages", "MP",   "MTP",     "Units",     "Calcs", "Periods",  "C. AutoC", "Events", "C. SPC",
        "TSTU",       "TSPR", "Regi",    "Sche",      "AutoC", "SPCD",     "TOTAL"};
    QStringList lines;
    // The number of lines so far is the position of the label: with base 0, "Ver" takes counts[1]
    // and "TOTAL", the 25th, counts[25]. A count beyond the end of the list appears as empty text.
    for (const char *label : labels)
        lines << QLatin1StringView(label) + u": "_s + counts.value(base + 1 + lines.size());
    return lines.join(u"\r\n"_s);
}

} // namespace VarnecDbWin
