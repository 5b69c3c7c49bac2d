#include "console/company/databaseRights.h"

#include "console/company/Company.h"
#include "console/installation.h"
#include "console/server/VarnecDbWin.h"
#include "core/system/RunTimeError.h"

using namespace Qt::StringLiterals;

namespace console {

using VarnecDbWin::AccountAt;
using VarnecDbWin::HostsWith;

namespace {

// Besides those for reports and of the client programs.
struct Role {
    const char *name;
    const char *directory; // what it may do there
    const char *company;   // and in the company
    bool hasOtherHosts;    // else only this computer
    const char *server = nullptr;
};
constexpr auto changes = "SELECT,INSERT,UPDATE,DELETE,EXECUTE";
constexpr auto imports = "SELECT,LOCK TABLES,INSERT,UPDATE,DELETE,EXECUTE,CREATE,ALTER";
constexpr Role importer{"Interface", imports, imports, true};
constexpr Role writer{"ReadWrite", changes, changes, true};
// One server follows the other with the first, and is looked after with the second.
constexpr Role replicator{"Replication", changes, changes, true, "RELOAD,SUPER"};
constexpr Role supervisor{"Recovery", changes, changes, true, "RELOAD,SUPER"};
constexpr Role backup{"ReadLock", "SELECT,LOCK TABLES", "SELECT,LOCK TABLES", false};

struct TableRight {
    const char *table;
    const char *privileges;
};
constexpr TableRight reportTables[] = {
    {"z9reca", "SELECT,INSERT,UPDATE,DELETE"},
    {"z9reco", "SELECT,INSERT,UPDATE,DELETE"},
    {"z9pefv", "SELECT,INSERT,UPDATE,DELETE"},
    {"z9refa", "SELECT,INSERT,UPDATE,DELETE"},
    {"z9pers", "SELECT,UPDATE"},
    {"z9reta", "SELECT,INSERT,UPDATE,DELETE"},
    {"z9sess", "SELECT,INSERT,UPDATE,DELETE"},
    {"z9tade", "SELECT,INSERT,UPDATE,DELETE"},
    {"z9xmls", "SELECT,UPDATE"},
    {"z9msgs", "INSERT"},
    {"z9outb", "SELECT,INSERT"},
};

void grant(odbc::Connection &server, const char *privileges, const QString &object, const QString &account) {
    VarnecDbWin::ChangeAccounts(
        server, u"GRANT %1 ON %2 TO %3"_s.arg(QLatin1StringView(privileges), object, account));
}

void admit(odbc::Connection &server, const Role &role, const QString &host, const QString &company,
           bool dropFirst) {
    const DatabaseLogin login = InstallationAccount(QLatin1StringView(role.name));
    const QString account = AccountAt(login.user, host);
    if (dropFirst)
        VarnecDbWin::DropAccount(server, account);
    VarnecDbWin::CreateAccount(server, account, login.password);
    grant(server, role.directory, sqlColumn(directorySchema()) + u".*"_s, account);
    grant(server, role.company, sqlColumn(companySchema(company)) + u".*"_s, account);
    if (role.server)
        grant(server, role.server, u"*.*"_s, account);
}

void admitReports(odbc::Connection &server, const CompanyRights &rights) {
    const QString user = InstallationAccount(u"Reports"_s).user;
    const QStringList hosts = HostsWith({rights.host});
    if (rights.dropFirst) {
        for (const QString &host : hosts)
            VarnecDbWin::DropAccount(server, AccountAt(user, host));
    }
    VarnecDbWin::CreateReportsDbUser(server, rights.host);
    for (const QString &host : hosts)
        GrantReports(server, host, rights.company);
}

void admitClients(odbc::Connection &server, const CompanyRights &rights) {
    if (rights.dropFirst) {
        for (const QString &host : HostsWith({rights.host}))
            VarnecDbWin::DropAccount(server, AccountAt(VarnecDbWin::ClientAccount().user, host));
    }
    VarnecDbWin::CreateClientDbUser(server, rights.host);
    if (!rights.keepClients)
        VarnecDbWin::CreateClientDbUser(server, u"%"_s); // terminals have no fixed address
}

void admitOthers(odbc::Connection &server, const CompanyRights &rights) {
    for (const Role &role : {importer, writer, replicator, supervisor, backup}) {
        for (const QString &host : HostsWith({role.hasOtherHosts ? rights.host : QString()}))
            admit(server, role, host, rights.company, rights.dropFirst);
    }
    // In the supplier's data centre imports come from computers inside.
    if (!rights.host.isEmpty() && rights.host == InstallationSetting(u"CloudDatabaseAddress"_s)) {
        for (const QString &host : InstallationList(u"CloudInternalHosts"_s))
            admit(server, importer, host, rights.company, rights.dropFirst);
    }
    if (!rights.otherHost.isEmpty())
        admit(server, replicator, rights.otherHost, rights.company, true);
}

} // namespace

void GrantReading(odbc::Connection &server, const QString &host, const QString &company) {
    grant(server, "SELECT,EXECUTE", sqlColumn(companySchema(company)) + u".*"_s,
          AccountAt(InstallationAccount(u"Reports"_s).user, host));
}

void GrantReports(odbc::Connection &server, const QString &host, const QString &company) {
    GrantReading(server, host, company);
    const QString account = AccountAt(InstallationAccount(u"Reports"_s).user, host);
    for (const auto &[table, privileges] : reportTables)
        grant(server, privileges,
              sqlColumn(companySchema(company)) + u'.' + sqlColumn(QLatin1StringView(table)), account);
}

bool Company::DatabaseGrantPermissions(odbc::Connection &server, const CompanyRights &rights,
                                       QString &error) {
    m_result.clear();
    const bool isDone = attempt(u"DatabaseGrantPermissions"_s, [&] {
        if (!rights.onlyFlush)
            admitReports(server, rights);
        if (!rights.onlyFlush && !rights.onlyReports) {
            admitClients(server, rights);
            admitOthers(server, rights);
        }
        VarnecDbWin::ChangeAccounts(server, u"FLUSH PRIVILEGES"_s);
    });
    if (!isDone)
        error = m_result;
    return isDone;
}

} // namespace console
