#include "core/localstore/modDatabases.h"

#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "core/system/ScopeGuard.h"
#include "platform/paths.h"

using namespace Qt::StringLiterals;

namespace modDatabases {
namespace {

// Takes a stored text over into the program's state.
using Reader = void (*)(const QString &text);

struct Option {
    const char *key;
    const char *value;       // default
    Reader reader = nullptr; // without one the option is read from the file where it is needed
};

OptionState &stateWith(OptionState *) {
    return program().options;
}
LinkState &stateWith(LinkState *) {
    return program().link;
}
CompanyState &stateWith(CompanyState *) {
    return program().company;
}

template <typename State, typename Value>
void assign(Value State::*member, const QString &text) {
    Value &value = stateWith(static_cast<State *>(nullptr)).*member;
    if constexpr (std::is_same_v<Value, QString>)
        value = text;
    else if constexpr (std::is_same_v<Value, bool>)
        value = Regional::CSafeDbl(text) != 0;
    else if constexpr (std::is_same_v<Value, double>)
        value = Regional::CSafeDbl(text);
    else
        value = Regional::CSafeLng(Regional::CSafeDbl(text));
}

template <auto member>
void into(const QString &text) {
    assign(member, text);
}

// 0 and nothing stand for the default.
template <auto member, int standard>
void orDefault(const QString &text) {
    assign(member, Regional::CSafeDbl(text) == 0 ? QString::number(standard) : text);
}

// 0 is a value of its own here.
void realTimeDays(const QString &text) {
    program().options.RealTimeDays = text.trimmed().isEmpty() ? 90 : Regional::CSafeLng(text);
}

void lastOpened(const QString &stamp) {
    if (!stamp.isEmpty())
        program().link.lastOpened = VarnekUtiCommon::StampToDate(stamp);
}

// A terminal that waited longer would show a lost connection too late.
void connectionTimeOut(const QString &text) {
    constexpr int longest = 30;
    const int seconds = Regional::CSafeLng(text);
    program().options.ConnectionTimeOut = seconds > longest ? 1 : seconds;
}

void exactlyOne(const QString &text) {
    program().options.ERPIgnoreErrors = Regional::CSafeDbl(text) == 1;
}

// The addresses of the servers are written when the program is installed.
constexpr Option installationOptions[] = {
    {"MainDBIP", ""},          {"MainDBPort", "10000"}, {"CompanyId_Last", ""},   {"CompanyName_Last", ""},
    {"LanguageDefault", "en"}, {"SrvToUpdateApp", ""},  {"LanguagesUpdate", "1"}, {"AppBuildPrevious", ""},
};

// ReportsCachePassword stays empty: the central station sends it, and it is kept in memory only.
constexpr Option companyOptions[] = {
    {"DeviceName", "INIT"},
    {"CommType", "2", into<&OptionState::CommType>},
    {"CheckMessagesEvery", "2000", into<&OptionState::CheckMessagesEvery>},
    {"PortCheckTimeOut", "15", into<&OptionState::PortCheckTimeOut>},
    {"MsgBunch", "2048"},
    {"MaxWait", "2", into<&OptionState::MaxWait>},
    {"ConnectionTimeOut", "15", connectionTimeOut},
    {"FreqConn", "0", into<&OptionState::FreqConn>},
    {"UpdMax", "1", into<&OptionState::UpdMax>},
    {"DivMin", "480", into<&OptionState::DivMin>},
    {"MonProd", "900", orDefault<&OptionState::MonProd, 900>},
    {"LocalPassword", ""},
    {"PTPFilter", "0"},
    {"AutoInsBadProd", "0"},
    {"DumpOItoPN", "0"},
    {"AllowPause", "0", into<&OptionState::AllowPause>},
    {"Integration", "0", into<&LinkState::Integration>},
    {"IntegrationURL", "", into<&LinkState::IntegrationURL>},
    {"ERPBlock", "0", into<&LinkState::ERPBlock>},
    {"ERPBlockDateTime", "", into<&LinkState::ERPBlockDateTime>},
    {"ForceInOut", "0", into<&OptionState::ForceInOut>},
    {"NotifyNeedProducts", "0"},
    {"SkipConfWizard", "0"},
    {"MacroTU", "1"},
    {"RealTimeDays", "90", realTimeDays},
    {"GenAutoMTP", "0", into<&OptionState::GenAutoMTP>},
    {"AllowOnWithFAIs", "1", into<&OptionState::AllowOnWithFAIs>},
    {"RequireOrderOnResults", "0", into<&OptionState::RequireOrderOnResults>},
    {"RequireProductChangeBeforeInsert", "1", into<&OptionState::RequireProductChangeBeforeInsert>},
    {"RequireGoodFromOrder", "0", into<&OptionState::RequireGoodFromOrder>},
    {"RequestTimeForBadResults", "0", into<&OptionState::RequestTimeForBadResults>},
    {"AssignPersPOA", "0"},
    {"ERPCharReplaceFrom", "", into<&OptionState::ERPCharReplaceFrom>},
    {"ERPCharReplaceTo", "", into<&OptionState::ERPCharReplaceTo>},
    {"ERPNotifyOnlyLastOper", "0", into<&OptionState::ERPNotifyOnlyLastOper>},
    {"SetQtToZero", "0", into<&OptionState::SetQtToZero>},
    {"ChoicesType", "0"},
    {"ChoicesExpanded", "0"},
    {"AllowInOutByArea", "1", into<&OptionState::AllowInOutByArea>},
    {"AllowSSO", "1", into<&OptionState::AllowSSO>},
    {"LimitProd", "0", into<&OptionState::LimitProd>},
    {"LimitProdBelow", "0", into<&OptionState::LimitProdBelow>},
    {"LimitProdAbove", "0", into<&OptionState::LimitProdAbove>},
    {"InterfaceMaxCycleT", "0"},
    {"ERPMessages", "0", into<&OptionState::ERPMessages>},
    {"RecoveryIP", "", into<&CompanyState::RecoveryServerIP>},
    {"RecoveryPort", "", into<&CompanyState::RecoveryServerPort>},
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
    {"CommPortOpenedLast", "", lastOpened},
    {"DumpProdOnStop", "1"},
    {"ERPIgnoreErrors", "0", exactlyOne},
    {"SchedulingEstimationMethod", "1", into<&OptionState::SchedulingEstimationMethod>},
    {"AllowUsersSelfRegistration", "0"},
};

QHash<QString, QString> storedValues(RecordFile &file) {
    QHash<QString, QString> values;
    for (file.first(); !file.atEnd(); file.next())
        values.insert(file.text(0), file.text(1));
    return values;
}

} // namespace

void CheckOptions(bool ofCompany) {
    const QString table = ofCompany ? u"Opti"_s : u"Opt0"_s;
    const std::span<const Option> options =
        ofCompany ? std::span<const Option>(companyOptions) : std::span<const Option>(installationOptions);
    RecordFile file;
    const bool ready =
        VarnecPDB::OpenPdbTable(file, table, false, RecordFile::ReadWrite) ||
        (file.mayBeReplaced() && VarnecPDB::CreatePdbTable(file, table, u"Id String, Content String"_s));
    if (!ready)
        throw RunTimeError(RunTimeError::PathAccess, file.path() + u": "_s + file.error());
    const QHash<QString, QString> stored = storedValues(file);
    QList<QStringList> missing;
    for (const Option &option : options) {
        const QString key = QLatin1String(option.key);
        if (!stored.contains(key))
            missing.append({key, QLatin1String(option.value)});
    }
    if (missing.isEmpty())
        return;
    bool good = file.begin();
    for (const QStringList &record : missing)
        good = good && file.append(record);
    if (!good || !file.commit())
        qWarning().noquote() << file.path() << file.error();
}

void LoadOptions() {
    RecordFile file;
    const bool opened = VarnecPDB::OpenPdbTable(file, u"Opti"_s, false, RecordFile::Read);
    const QHash<QString, QString> stored = opened ? storedValues(file) : QHash<QString, QString>();
    for (const Option &option : companyOptions) {
        if (option.reader)
            option.reader(opened ? stored.value(QLatin1String(option.key)) : QLatin1String(option.value));
    }
}

void StoreOptions(const QList<std::pair<QString, QString>> &values) {
    RecordFile file;
    if (!VarnecPDB::OpenPdbTable(file, u"Opti"_s, false, RecordFile::ReadWrite) || !file.begin())
        return;
    for (const auto &[key, value] : values) {
        VarnecPDB::PdbStoreValue(file, key, value);
        for (const Option &option : companyOptions) {
            if (option.reader && key == QLatin1String(option.key))
                option.reader(value);
        }
    }
    if (!file.commit())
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
