#include "comm/VarnekDev.h"

#include "core/common/Regional.h"
#include "core/localstore/modDatabases.h"
#include "core/system/ProgramState.h"

using namespace Qt::StringLiterals;

namespace VarnekDev {
namespace {

constexpr qsizetype fieldCount = 56;
constexpr int recoveryAddress = 43;

enum Form { AsSent, WholeNumber, Number, WithBlanks };
struct Field {
    int place;
    const char *key;
    Form form = AsSent;
};
// The fields between are reserved.
constexpr Field storedFields[] = {
    {1, "UpdMax", WholeNumber},
    {2, "DivMin", WholeNumber},
    {3, "MonProd", WholeNumber},
    {4, "AutoInsBadProd"},
    {5, "DumpOItoPN"},
    {6, "AllowPause"},
    {7, "Integration"},
    {8, "IntegrationURL"},
    {9, "ForceInOut"},
    {10, "NotifyNeedProducts"},
    {11, "MacroTU"},
    {22, "RealTimeDays"},
    {23, "GenAutoMTP"},
    {24, "ERPBlock"},
    {25, "ERPBlockDateTime"},
    {27, "AllowOnWithFAIs"},
    {28, "RequireOrderOnResults"},
    {29, "RequireProductChangeBeforeInsert"},
    {30, "RequireGoodFromOrder"},
    {31, "RequestTimeForBadResults"},
    {32, "ERPCharReplaceFrom"},
    {33, "ERPCharReplaceTo"},
    {34, "ERPNotifyOnlyLastOper"},
    {35, "SetQtToZero"},
    {36, "AllowInOutByArea"},
    {37, "AllowSSO"},
    {38, "LimitProd"},
    {39, "LimitProdBelow"},
    {40, "LimitProdAbove"},
    {41, "InterfaceMaxCycleT"},
    {42, "ERPMessages"},
    {recoveryAddress, "RecoveryIP"},
    {44, "RecoveryPort", WholeNumber},
    {45, "ReportsCacheUserName"},
    {47, "MonCheckStatusEv", Number},
    {48, "ExternalHelpURL", WithBlanks},
    {49, "Community", Number},
    {51, "RemoteApps"},
    {52, "AllowUsersSelfRegistration"},
    {53, "DumpProdOnStop"},
    {54, "ERPIgnoreErrors"},
    {55, "SchedulingEstimationMethod"},
};

QString formed(const QString &text, Form form) {
    switch (form) {
    case WholeNumber:
        return QString::number(Regional::CSafeLng(Regional::CSafeDbl(text)));
    case Number:
        return QString::number(Regional::CSafeDbl(text), 'g', QLocale::FloatingPointShortest);
    case WithBlanks:
        return QString(text).replace(u"%20"_s, u" "_s);
    default:
        return text;
    }
}

} // namespace

void StoreDeviceOptions(const QString &payload) {
    const QStringList fields = payload.split(u'~');
    if (fields.size() != fieldCount)
        return;
    QList<std::pair<QString, QString>> values;
    for (const Field &field : storedFields) {
        const bool ofRecovery = field.place == recoveryAddress || field.place == recoveryAddress + 1;
        if (!ofRecovery || !fields[recoveryAddress].isEmpty())
            values.append({QLatin1String(field.key), formed(fields[field.place], field.form)});
    }
    modDatabases::StoreOptions(values);
    program().options.ReportsCachePassword = fields[46];
    program().options.Recommendations = Regional::CSafeLng(Regional::CSafeDbl(fields[50]));
}

} // namespace VarnekDev
