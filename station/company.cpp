#include "station/company.h"

#include "core/db/EDB.h"
#include "core/db/companyDatabase.h"
#include "core/system/DatabaseSettings.h"
#include "core/system/ProgramState.h"
#include "platform/paths.h"

using namespace Qt::StringLiterals;

namespace company {

QString open(const QString &host, int port, const QString &id) {
    DatabaseAccount &account = program().account;
    readDatabaseSettings(paths::clientFolder() + u"/database.ini"_s, account);
    CompanyState &company = program().company;
    company.CurrentCompanyId = id;
    company.CurrentDBIP = host.isEmpty() ? account.host : host;
    company.CurrentDBPort = port == 0 ? account.port : port;
    return reopen();
}

QString reopen() {
    return openCompanyDatabase(edb());
}

} // namespace company
