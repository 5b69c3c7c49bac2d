#include "console/company/newServer.h"

#include "console/company/databaseTemplate.h"
#include "console/installation.h"
#include "console/server/VarnecDbWin.h"
#include "core/system/RunTimeError.h"
#include "platform/identity.h"

using namespace Qt::StringLiterals;

namespace console {

void CreateMultiCompanyDatabase(ServerConnection &server, const ServerAddress &address) {
    const QString tables = readTemplate(u"server/directory"_s);
    if (tables.isEmpty())
        throw RunTimeError(RunTimeError::PathAccess, u"The template of the directory is missing"_s);
    const QString schema = sqlColumn(directorySchema());
    server.execute(u"CREATE DATABASE IF NOT EXISTS %1 DEFAULT CHARACTER SET utf8mb4"_s.arg(schema));
    server.execute(u"USE "_s + schema);
    server.execute(u"DROP TABLE IF EXISTS tari"_s); // it begins empty with every preparation
    forEachStatement(tables, {}, [&](const TemplateStatement &statement) { server.execute(statement.text); });
    server.execute(u"ALTER TABLE tari AUTO_INCREMENT=71"_s);
    server.execute(u"REPLACE INTO dico (Id) VALUES ('TEST')"_s);
    server.execute(u"REPLACE INTO quot (Id,Id_part) VALUES (1,'TEST')"_s);
    server.execute(u"ALTER TABLE quot AUTO_INCREMENT=6"_s); // no smaller than the next one
    const QString page = u"http://"_s + identity::computerName();
    server.execute(
        u"INSERT INTO serv (Prior,DBIP,DBPort,SrvIP,SrvPort,WebIP,WebPort,Name,Subdomain,DBSlaveIP,"
        "DBSlavePort,APIHost,Status,MaxCompanies) VALUES (0,?,?,?,1001,?,80,'Local Server',?,"
        "'127.0.0.1',80,?,0,9999) ON DUPLICATE KEY UPDATE DBIP=DBIP"_s,
        {address.host, address.port, address.host, address.host, page, page + u":8080"_s});
}

void GrantPermissions(ServerConnection &server) {
    MakeMissingAccounts();
    if (const QString refusal = VarnecDbWin::RefusalOfInstallationAccounts(server.plain());
        !refusal.isEmpty())
        throw RunTimeError(RunTimeError::InvalidArgument, refusal);
    VarnecDbWin::CreateClientDbUser(server.plain(), {});
    VarnecDbWin::CreateReportsDbUser(server.plain(), {});
    VarnecDbWin::Execute(server.plain(), u"FLUSH PRIVILEGES"_s);
}

} // namespace console
