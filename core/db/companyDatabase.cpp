#include "core/db/companyDatabase.h"

#include "core/db/EDB.h"
#include "core/system/ProgramState.h"

QString openCompanyDatabase(EDB &database) {
    const CompanyState company = program().company; // a recovery server may take the place of this one
    QString version, error;
    int build = 0;
    bool forceUpdate = false;
    database.InitializeWin(company.CurrentDBIP, company.CurrentDBPort, company.CurrentCompanyId, version,
                           build, forceUpdate, error);
    return error;
}
