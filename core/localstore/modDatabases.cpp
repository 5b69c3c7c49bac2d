#include "core/localstore/modDatabases.h"

#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "platform/paths.h"

using namespace Qt::StringLiterals;

namespace modDatabases {
namespace {

struct Option {
    const char *key;
    const char *value;
};

// The addresses of the servers are written when the program is installed.
constexpr Option installationOptions[] = {
    {"MainDBIP", ""},          {"MainDBPort", "10000"}, {"CompanyId_Last", ""},   {"CompanyName_Last", ""},
    {"LanguageDefault", "en"}, {"SrvToUpdateApp", ""},  {"LanguagesUpdate", "1"}, {"AppBuildPrevious", ""},
};

// ReportsCachePassword stays empty: the central station sends it, and it is kept in memory only.
constexpr Option companyOptions[] = {
    {"DeviceName", "INIT"},
    {"CommType", "2"},
    {"CheckMessagesEvery", "2000"},
    {"PortCheckTimeOut", "15"},
    {"MsgBunch", "2048"},
    {"MaxWait", "2"},
    {"ConnectionTimeOut", "15"},
    {"FreqConn", "0"},
    {"UpdMax", "1"},
    {"DivMin", "480"},
    {"MonProd", "900"},
    {"LocalPassword", ""},
    {"PTPFilter", "0"},
    {"AutoInsBadProd", "0"},
    {"DumpOItoPN", "0"},
    {"AllowPause", "0"},
    {"Integration", "0"},
    {"IntegrationURL", ""},
    {"ERPBlock", "0"},
    {"ERPBlockDateTime", ""},
    {"ForceInOut", "0"},
    {"NotifyNeedProducts", "0"},
    {"SkipConfWizard", "0"},
    {"MacroTU", "1"},
    {"RealTimeDays", "90"},
    {"GenAutoMTP", "0"},
    {"AllowOnWithFAIs", "1"},
    {"RequireOrderOnResults", "0"},
    {"RequireProductChangeBeforeInsert", "1"},
    {"RequireGoodFromOrder", "0"},
    {"RequestTimeForBadResults", "0"},
    {"AssignPersPOA", "0"},
    {"ERPCharReplaceFrom", ""},
    {"ERPCharReplaceTo", ""},
    {"ERPNotifyOnlyLastOper", "0"},
    {"SetQtToZero", "0"},
    {"ChoicesType", "0"},
    {"ChoicesExpanded", "0"},
    {"AllowInOutByArea", "1"},
    {"AllowSSO", "1"},
    {"LimitProd", "0"},
    {"LimitProdBelow", "0"},
    {"LimitProdAbove", "0"},
    {"InterfaceMaxCycleT", "0"},
    {"ERPMessages", "0"},
    {"RecoveryIP", ""},
    {"RecoveryPort", ""},
    {"AutocontrolInForm", "0"},
    {"ReportsCacheUserName", "ZREPORTS_CACHE"},
    {"ReportsCachePassword", ""},
    {"MonCheckStatusEv", "10000"},
    {"ExternalHelpURL", ""},
    {"Community", "1"},
    {"RemoteApps", "0"},
    {"PeriodShownInMain", ""},
    {"Pas_Last", ""},
    {"Resize", ""},
    {"SchedullingTimeUnit", "2"},
    {"SchedullingUnitScale", "4096"},
    {"Theme", ""},
    {"CommPortOpenedLast", ""},
    {"DumpProdOnStop", "1"},
    {"ERPIgnoreErrors", "0"},
    {"SchedulingEstimationMethod", "1"},
    {"AllowUsersSelfRegistration", "0"},
};

} // namespace

void CheckOptions(bool ofCompany) {
    const QString table = ofCompany ? u"Opti"_s : u"Opt0"_s;
    const std::span<const Option> options =
        ofCompany ? std::span<const Option>(companyOptions) : std::span<const Option>(installationOptions);
    RecordFile file;
    // A file that another program holds just now is neither missing nor damaged: it stays.
    const bool ready = VarnecPDB::OpenPdbTable(file, table, false, RecordFile::ReadWrite) ||
                       ((file.isDamaged() || !QFile::exists(paths::toOpen(file.path()))) &&
                        VarnecPDB::CreatePdbTable(file, table, u"Id String, Content String"_s));
    bool good = ready && file.begin();
    for (const Option &option : options) {
        const QString key = QLatin1String(option.key);
        if (good && !file.find(0, key))
            good = file.append({key, QLatin1String(option.value)});
    }
    if (!good || !file.commit())
        qWarning().noquote() << file.path() << file.error();
}

bool CreateLocalDirectory(const QString &companyId, QString &error) {
    const ScopedValue<QString> common(program().company.LocalFolder, QString());
    const QString source = VarnecPDB::PdbFolder();
    const QString folder = source + u'/' + companyId;
    if (!paths::isSafeName(companyId) || !paths::makePrivateFolder(folder)) {
        error = u"Could not create local directory "_s + folder;
        return false;
    }
    VarnekLan::CopyLanguageFiles(source, folder);
    return true;
}

} // namespace modDatabases
