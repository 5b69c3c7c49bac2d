#include "console/company/linkedCopy.h"

#include "console/company/Company.h"
#include "console/company/databaseRights.h"
#include "console/installation.h"
#include "console/server/VarnecDbWin.h"
#include "console/server/serverLogins.h"
#include "core/system/RunTimeError.h"

#include <QHostAddress>
#include <QHostInfo>

using namespace Qt::StringLiterals;

namespace console {
namespace {

// A server may be known by its name at one place, and by its address at another.
QString commonName(const QString &host) {
    const QString name = Company::IPto127(host.toLower());
    if (const QHostAddress address(name); !address.isNull())
        return address.toString(); // else its name would be looked for, for ten seconds where nobody answers
    const auto addresses = QHostInfo::fromName(name).addresses();
    return addresses.isEmpty() ? name : addresses.first().toString();
}

// The servers themselves know no links until somebody asks for them.
void allowLinks(ServerConnection &server) {
    const auto engines = server.query(
        u"SELECT 1 FROM INFORMATION_SCHEMA.ENGINES WHERE ENGINE='FEDERATED' AND SUPPORT IN ('YES','DEFAULT')"_s);
    if (engines->rowCount() == 0)
        server.execute(u"INSTALL SONAME 'ha_federatedx'"_s);
}

void drop(ServerConnection &server, const QString &schema) {
    if (server.hasSchema(schema)) {
        const auto ownTables = server.query(
            u"SELECT COUNT(*) FROM INFORMATION_SCHEMA.TABLES WHERE TABLE_SCHEMA=? AND ENGINE<>'FEDERATED'"_s,
            {schema});
        if (ownTables->text(0, 0).toInt() > 0)
            throw Refusal{u"The main server has a database %1 with rows of its own"_s.arg(schema)};
        server.execute(u"DROP DATABASE "_s + sqlColumn(schema));
    }
    server.execute(u"DROP SERVER IF EXISTS "_s + sqlColumn(schema));
}

} // namespace

bool isSameServer(const ServerAddress &one, const ServerAddress &other) {
    return one.port == other.port &&
           (one.host == other.host || commonName(one.host) == commonName(other.host));
}

// The server keeps the password for itself: in the tables' own definitions everybody could read it.
LinkedCopy::LinkedCopy(const ServerAddress &mainServer, const ServerAddress &database, const QString &company)
    : m_server(administratorOf(mainServer)), m_schema(companySchema(company)) {
    const DatabaseLogin reports = InstallationAccount(u"Reports"_s);
    allowLinks(m_server);
    drop(m_server, m_schema);
    VarnecDbWin::Execute(
        m_server.plain(),
        u"CREATE SERVER %1 FOREIGN DATA WRAPPER 'mysql' OPTIONS (HOST %2, PORT %3, DATABASE %4, USER %5, PASSWORD %6)"_s
            .arg(sqlColumn(m_schema), sqlText(database.host), QString::number(database.port),
                 sqlText(m_schema), sqlText(reports.user), sqlText(reports.password)),
        {reports.password});
}

void LinkedCopy::run(const TemplateStatement &statement) {
    const auto has = [&](const QString &words) {
        return statement.text.contains(words, Qt::CaseInsensitive);
    };
    if (has(u"INSERT "_s) && has(u" INTO"_s))
        return;
    QString text = statement.text;
    if (has(u"ENGINE=InnoDB "_s) && !statement.table.isEmpty())
        text.replace(u"ENGINE=InnoDB "_s, u"ENGINE=FEDERATED "_s, Qt::CaseInsensitive)
            .append(u" CONNECTION="_s + sqlText(m_schema + u'/' + statement.table));
    m_server.execute(text);
}

void admitMainServer(ServerConnection &companyServer, const ServerAddress &mainServer,
                     const QString &company) {
    // This computer has another address for others.
    const QString host = commonName(mainServer.host) == "127.0.0.1"_L1
                             ? companyServer.query(u"SELECT SUBSTRING_INDEX(USER(),'@',-1)"_s)->text(0, 0)
                             : mainServer.host;
    VarnecDbWin::CreateReportsDbUser(companyServer.plain(), host);
    GrantReading(companyServer.plain(), host, company);
}

bool dropLinkedCopy(const ServerAddress &mainServer, const QString &company) {
    const auto tell = [&](const QString &reason) {
        qWarning().noquote() << "The copy of company" << company << "stays on the main server:" << reason;
    };
    try {
        ServerConnection server(administratorOf(mainServer), {}, ServerConnection::patienceToDrop);
        drop(server, companySchema(company));
    } catch (const Refusal &refusal) {
        tell(refusal.reason);
    } catch (const RunTimeError &error) {
        tell(error.description());
        return error.number() != odbc::Error::ConnectionLost;
    }
    return true;
}

} // namespace console
