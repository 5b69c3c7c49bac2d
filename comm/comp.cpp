/*
 * Finds a company's row in the table comp of a directory database and brings its addresses into
 * the program. Both lookups go through find(), where only the error text tells a failed directory
 * from an unknown company; hence both clear it first. useServers() copies a row into the shared
 * CompanyState, also when the recovery server takes over. KeepServers() and KeptServers() write
 * and read such a row in a local record file.
 */
#include "comm/comp.h"

#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/ServerOptions.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"

using namespace Qt::StringLiterals;

namespace comp {
namespace {

// Serves the SELECT and the kept file alike, so a column added to CompanyInfo::columns() must also
// exist in the table comp.
const QStringList columns = record::columnNames<CompanyInfo>();
// The record file in which a terminal keeps its company's row.
const QString keptRow = u"Servers"_s;

// The first company whose column has that value. False, without an error text when there is none.
bool find(const QString &server, int port, const char *column, const QString &value, CompanyInfo &info,
          QString &error) {
    odbc::Connection directory;
    if (!directory.open(databaseTarget(server, port, {}))) {
        error = directory.lastError().text;
        return false;
    }
    // The column name goes into the SQL as it stands, so it must be a constant of the program;
    // only the value is bound.
    const auto rows = directory.query(
        u"SELECT %1 FROM comp WHERE %2=? LIMIT 1"_s.arg(columns.join(u','), QLatin1String(column)), {value});
    if (!rows) {
        error = QString::number(directory.lastError().number) + u'-' + directory.lastError().text;
        return false;
    }
    // The error text stays empty here, by which the callers recognise an unknown company.
    if (rows->rowCount() == 0 || !record::readJoined(*rows, 0, 0, info))
        return false;
    // Paths can then be appended directly. An empty address stays empty, because that means there
    // is no API.
    for (QString *address : {&info.APIHost, &info.APIHostClient}) {
        if (!address->isEmpty() && !address->endsWith(u'/'))
            *address += u'/';
    }
    return true;
}

void readRecoveryAddress() {
    CompanyState &company = program().company;
    company.RecoveryServerIP = VarnecPDB::PdbGetValue(u"Opti"_s, u"RecoveryIP"_s);
    company.RecoveryServerPort = VarnecPDB::PdbGetValue(u"Opti"_s, u"RecoveryPort"_s).toInt();
}

void makeRecoveryServerMain(const QString &companyId) {
    const CompanyState &company = program().company;
    CompanyInfo info;
    QString error;
    // Without a usable row the present servers stay in use and nothing is saved.
    if (!CompanyInfoById(company.RecoveryServerIP, company.RecoveryServerPort, companyId, info, error))
        return;
    modGUI_Uti::SaveServerOptions(companyId);
    useServers(info);
}

} // namespace

QString CompanyNameToCompanyId(const QString &server, int port, const QString &name, CompanyInfo &info,
                               QString &error, bool *isSilent) {
    error.clear();
    if (find(server, port, "Name", name.toUpper(), info, error)) {
        modCommon::CheckServerAvailable(info.Status, error);
        return info.Id;
    }
    // Must be read before the message is put together, since after that the text is filled in
    // either case.
    if (isSilent)
        *isSilent = !error.isEmpty();
    const QString notFound =
        VarnekLan::GetMessageText(u"CompanyNotInServer"_s, server + u':' + QString::number(port));
    error = notFound + (error.isEmpty() ? QString() : u", "_s + error);
    return {};
}

bool CompanyInfoById(const QString &server, int port, const QString &id, CompanyInfo &info, QString &error,
                     bool *isSilent) {
    error.clear();
    // A failed lookup must not leave the values of an earlier company behind.
    info = {};
    if (!find(server, port, "Id", id, info, error)) {
        if (isSilent)
            *isSilent = !error.isEmpty();
        if (error.isEmpty())
            error = VarnekLan::TranslateText(u"CompanyNotFound"_s);
        return false;
    }
    // A known company without a database address, database port or server address also gives
    // false, with an empty error text and isSilent untouched.
    return !info.DBIP.isEmpty() && info.DBPort != 0 && !info.SrvIP.isEmpty();
}

std::future<bool> IsAvailable(const QString &server, int port, const QString &id) {
    // The task holds copies of all it needs, so it doesn't depend on the caller's arguments. The
    // second target has no address yet; the directory's row supplies it.
    const auto ask = [id, directory = databaseTarget(server, port, {}), company = databaseTarget({}, 0, id)] {
        odbc::Connection connection;
        if (!connection.open(directory))
            return false;
        const auto rows =
            connection.query(u"SELECT DBIP,DBPort FROM comp WHERE Id=? AND COALESCE(Status,0)=0"_s, {id});
        if (!rows || rows->rowCount() == 0)
            return false;
        odbc::Target database = company;
        database.server = rows->text(0, 0);
        database.port = rows->text(0, 1).toInt();
        return odbc::Connection().open(database);
    };
    // Without this launch policy the work might be put off until the caller asks for the result,
    // and would then hold up its window.
    return std::async(std::launch::async, ask);
}

void useServers(const CompanyInfo &info) {
    // Empty fields are taken over as well, so these members keep nothing of the former company.
    CompanyState &company = program().company;
    company.CurrentDBIP = info.DBIP;
    company.CurrentDBPort = info.DBPort;
    company.CurrentSrvIP = info.SrvIP;
    company.CurrentSrvPort = info.SrvPort;
    company.CurrentWebPort = info.WebPort;
    company.CurrentSubdomain = info.Subdomain;
    company.WebServerUrl = info.Subdomain;
    company.CurrentDBSlaveIP = info.DBSlaveIP;
    company.CurrentDBSlavePort = info.DBSlavePort;
    company.CurrentAPIHostClient = info.APIHostClient;
}

void KeepServers(const CompanyInfo &info) {
    const QString unfinished = keptRow + u"_new"_s; // the old row must survive a power cut
    RecordFile file;
    // The definition reads "Id String,Name String" and so on: numbers are kept as text too.
    const bool isWritten =
        VarnecPDB::CreatePdbTable(file, unfinished, columns.join(u" String,"_s) + u" String"_s) &&
        file.append(record::texts(info, record::Numbers::Plain));
    file.close();
    // After a failed write the replacement is skipped and the earlier row remains.
    if (!isWritten || !RecordFile::replaceFile(VarnecPDB::PdbPath(unfinished), VarnecPDB::PdbPath(keptRow)))
        qWarning().noquote() << file.path() << file.error();
}

CompanyInfo KeptServers() {
    RecordFile file;
    if (!VarnecPDB::OpenPdbTable(file, keptRow, false, RecordFile::Read) || !file.first())
        return {};
    CompanyInfo info;
    // Fields are found by name, so their order in the file doesn't matter.
    record::forEachColumn<CompanyInfo>([&](const auto &column) {
        record::fromText(file.text(QString::fromLatin1(column.name)).toUtf8(), info.*column.member);
    });
    return info;
}

EDB::RecoveryServices recoveryServices() {
    return {readRecoveryAddress, makeRecoveryServerMain};
}

} // namespace comp
