// The database of a new company.
#include "console/company/Company.h"

#include "console/company/companySetup.h"
#include "console/company/databaseTemplate.h"
#include "console/company/linkedCopy.h"
#include "console/server/VarnecDbWin.h"
#include "console/server/serverLogins.h"
#include "core/system/RunTimeError.h"

#include <optional>

using namespace Qt::StringLiterals;

namespace console {
namespace {

// Runs a template's statements where they belong.
class TableWork {
public:
    TableWork(const ServerLogin &administrator, const QString &company)
        : m_administrator(administrator), m_schema(companySchema(company)) {
        m_server.emplace(administrator);
        if (m_server->hasSchema(m_schema))
            throw Refusal{u"There is a database %1 already"_s.arg(m_schema)};
    }

    void run(const TemplateStatement &statement) {
        try {
            m_server->execute(statement.text);
        } catch (const RunTimeError &error) {
            constexpr int shown = 200; // some are very long
            throw Refusal{
                u"Could not execute query: %1 (%2)"_s.arg(statement.text.left(shown), error.description())};
        }
        if (statement.createsDatabase)
            openDatabase();
    }
    ServerConnection &server() { return *m_server; }

private:
    void openDatabase() {
        try {
            m_server.emplace(m_administrator, m_schema);
        } catch (const RunTimeError &error) {
            throw Refusal{u"Could not connect to write through tarskZ9Connector.DB: "_s +
                          error.description()};
        }
    }

    ServerLogin m_administrator;
    QString m_schema;
    std::optional<ServerConnection> m_server;
};

} // namespace

bool Company::DatabaseCreate(const QString &identifier, const NewCompany &wanted, bool onlyCopy) {
    m_result.clear();
    return attempt(u"DatabaseCreate"_s, [&] { makeDatabase(identifier, wanted, onlyCopy); });
}

void Company::makeDatabase(const QString &identifier, const NewCompany &wanted, bool onlyCopy) {
    const QString templateName = wanted.templateName.toUpper();
    const QString sql = readTemplate(templateName);
    if (sql.isEmpty())
        throw Refusal{u"Template %1 not found in this server"_s.arg(templateName)};
    const bool needsCopy = !isSameServer(wanted.mainDatabase, wanted.database);
    if (onlyCopy && !needsCopy)
        throw Refusal{u"Update of federated has been requested but apparently no federated is needed "
                      "because Main DB IP equals DB IP and Main DB Port equals DB Port."_s};
    const ServerLogin administrator = administratorOf({IPto127(wanted.database.host), wanted.database.port});
    std::optional<TableWork> tables;
    std::optional<LinkedCopy> copy;
    if (!onlyCopy)
        tables.emplace(administrator, identifier);
    if (needsCopy) {
        ServerConnection server(administrator);
        admitMainServer(server, wanted.mainDatabase, identifier);
        copy.emplace(wanted.mainDatabase, wanted.database, identifier);
        m_hasCopy = true;
    }
    m_hasDatabase = !onlyCopy;
    const bool namesDatabase =
        forEachStatement(sql, companySchema(identifier), [&](const TemplateStatement &statement) {
            if (tables)
                tables->run(statement);
            if (copy)
                copy->run(statement);
        });
    if (!namesDatabase)
        throw Refusal{u"Could not find company id in template: "_s + templateName};
    const QString &host = wanted.database.host;
    if (tables) {
        grantOrRefuse(tables->server(), {.company = identifier, .host = host},
                      u"Could not grant permissions to database due to (1): "_s);
        try {
            SetUpCompany(administrator, identifier, wanted);
        } catch (const Refusal &refusal) {
            throw Refusal{u"Could not grant permissions to database due to (2): "_s + refusal.reason};
        }
    }
    if (copy)
        grantOrRefuse(copy->server(), {.company = identifier, .host = host, .onlyReports = true},
                      u"Could not grant permissions to federated database due to: "_s);
}

void Company::grantOrRefuse(ServerConnection &server, const CompanyRights &rights, const QString &text) {
    QString error = VarnecDbWin::RefusalOfInstallationAccounts(server.plain());
    if (!error.isEmpty() || !DatabaseGrantPermissions(server.plain(), rights, error))
        throw Refusal{text + error};
}

} // namespace console
