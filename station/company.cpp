/*
 * Opens the company's database and asks the other database server whether it has taken over.
 * Opening first fills the program's shared account and company state, which reopening and the
 * later check rely on, so it has to come first.
 */
#include "station/company.h"

#include "core/db/EDB.h"
#include "core/db/companyDatabase.h"
#include "core/system/DatabaseSettings.h"
#include "core/system/ProgramState.h"
#include "platform/paths.h"
#include "station/Settings.h"

using namespace Qt::StringLiterals;

namespace company {

QString open(const QString &host, int port, const QString &id) {
    DatabaseAccount &account = program().account;
    // Read before the host and port are chosen, as the account fills in an empty host or a port of
    // 0.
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

// Each change of places makes a later term. A slave admits nobody with this account.
QString laterMaster() {
    const QString server = settings().text(u"RecoveryIP"_s), term = u"RecoveryTerm"_s;
    const int port = settings().number(u"RecoveryPort"_s);
    odbc::Connection other;
    if (!settings().isOn(u"RecoveryActive"_s) ||
        !other.open(databaseTarget(server, port, program().company.CurrentCompanyId)))
        return {};
    const auto its = other.query(u"SELECT Val FROM z9conf WHERE Id_Devi='CENTRAL' AND Var=?"_s, {term});
    // Only a higher term counts: 4 there against 3 here is later, 3 against 3 isn't. A failed
    // query or a missing entry counts as not later.
    const bool isLater = its && its->rowCount() > 0 && its->text(0, 0).toInt() > settings().number(term);
    return isLater ? server + u':' + QString::number(port) : QString();
}

} // namespace company
