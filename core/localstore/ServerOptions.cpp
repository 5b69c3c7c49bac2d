#include "core/localstore/ServerOptions.h"

#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"

using namespace Qt::StringLiterals;

void modGUI_Uti::SaveServerOptions(const QString &companyFolder) {
    CompanyState &company = program().company;
    const QString host = VarnecPDB::PdbGetValue(u"Opt0"_s, u"MainDBIP"_s);
    const QString port = VarnecPDB::PdbGetValue(u"Opt0"_s, u"MainDBPort"_s);
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"MainDBIP"_s, company.RecoveryServerIP);
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"MainDBPort"_s, QString::number(company.RecoveryServerPort));
    company.LocalFolder = companyFolder;
    VarnecPDB::PdbSetValue(u"Opti"_s, u"RecoveryIP"_s, host);
    VarnecPDB::PdbSetValue(u"Opti"_s, u"RecoveryPort"_s, port);
    company.RecoveryServerIP = host;
    company.RecoveryServerPort = port.toInt();
}
