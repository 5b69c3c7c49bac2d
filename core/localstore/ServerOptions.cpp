/*
 * Keeps the main server's address in the installation's options, with the account settings of the
 * program standing in for what is missing. InitServerOptions fills those options at the start,
 * mainServer reads them back, and SaveServerOptions exchanges them with the recovery address. The
 * exchange touches two option files and the state in memory, so its order matters.
 */
#include "core/localstore/ServerOptions.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"

using namespace Qt::StringLiterals;

namespace modGUI_Uti {

MainServer mainServer() {
    const DatabaseAccount &account = program().account;
    const QString host = VarnecPDB::PdbGetValue(u"Opt0"_s, u"MainDBIP"_s);
    const int port = VarnecPDB::PdbGetValue(u"Opt0"_s, u"MainDBPort"_s).toInt();
    // A stored port counts only together with a stored host. With a host but port 0, which is also
    // what unreadable text gives, the account's port joins the stored host.
    return {host.isEmpty() ? account.host : host, host.isEmpty() || port == 0 ? account.port : port};
}

QString ConnectionCaption() {
    return VarnekLan::GetMessageText(u"ConnectedTo"_s, mainServer().text());
}

bool isERPBlocked() {
    const LinkState &link = program().link;
    // Stamps are compared as text. A block with a later stamp doesn't count yet, and one without a
    // stamp never does.
    return link.ERPBlock && !link.ERPBlockDateTime.isEmpty() &&
           link.ERPBlockDateTime <= VarnekUtiCommon::GetNowStamp();
}

// What somebody has chosen at the log-in counts until the file says something new.
void InitServerOptions() {
    const QString inFile = MainServer{program().account.host, program().account.port}.text();
    const QString former = VarnecPDB::PdbGetValue(u"Opt0"_s, u"AddressInFile"_s);
    // Stored only after the former address was read, and on every call, so that the next start
    // compares with this one.
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"AddressInFile"_s, inFile);
    // If the address was "a:1" and is now "b:1", it replaces the stored server. Without a former
    // address nothing counts as new, and a stored host stays.
    const bool isNew = !former.isEmpty() && former != inFile;
    if (!isNew && !VarnecPDB::PdbGetValue(u"Opt0"_s, u"MainDBIP"_s).isEmpty())
        return;
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"MainDBIP"_s, program().account.host);
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"MainDBPort"_s, QString::number(program().account.port));
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"SrvToUpdateApp"_s, defaultUpdateServer());
    if (VarnecPDB::PdbGetValue(u"Opt0"_s, u"CompanyName_Last"_s).isEmpty())
        VarnecPDB::PdbSetValue(u"Opt0"_s, u"CompanyName_Last"_s, program().account.company);
}

QString defaultUpdateServer() {
    const DatabaseAccount &account = program().account;
    return account.updateServer.isEmpty() ? account.host : account.updateServer;
}

// A power cut must not part host and port.
static void storeAddress(RecordFile &options, const QString &hostKey, const QString &portKey,
                         const MainServer &server) {
    // Host and port are written inside one transaction, so they become valid together at the
    // commit.
    if (options.begin()) {
        VarnecPDB::PdbStoreValue(options, hostKey, server.host);
        VarnecPDB::PdbStoreValue(options, portKey, QString::number(server.port));
    }
    if (!options.commit())
        qWarning().noquote() << options.path() << options.error();
}

void SaveServerOptions(const QString &companyFolder) {
    CompanyState &company = program().company;
    // Has to come first: the path of "Opti" below is made from this folder. It stays set even when
    // a file can't be opened.
    company.LocalFolder = companyFolder;
    RecordFile installation, ofCompany;
    if (!VarnecPDB::OpenPdbTable(installation, u"Opt0"_s, false, RecordFile::ReadWrite) ||
        !VarnecPDB::OpenPdbTable(ofCompany, u"Opti"_s, false, RecordFile::ReadWrite))
        return;
    // Read before the installation's options are overwritten, since mainServer() takes its answer
    // from them.
    const MainServer former = mainServer();
    // The central station sends the recovery server's address again, but nobody the main one's.
    storeAddress(ofCompany, u"RecoveryIP"_s, u"RecoveryPort"_s, former);
    storeAddress(installation, u"MainDBIP"_s, u"MainDBPort"_s,
                 {company.RecoveryServerIP, company.RecoveryServerPort});
    company.RecoveryServerIP = former.host;
    company.RecoveryServerPort = former.port;
}

} // namespace modGUI_Uti
