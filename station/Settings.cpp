#include "station/Settings.h"

#include "core/db/EDB.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

struct DeviceOption {
    int field;
    const char *name;
    const char *standard = "";
};
constexpr int fieldCount = 56;
// The fields between are reserved.
constexpr DeviceOption deviceOptionList[] = {
    {1, "UpdMax", "1"},
    {2, "DivMin", "480"},
    {3, "MonProd", "900"},
    {4, "AutoInsBadProd", "0"},
    {5, "DumpOItoPN", "0"},
    {6, "AllowPause", "0"},
    {7, "ERPInterfaceActive", "0"},
    {8, "ERPInterfaceURLForClients"},
    {9, "ForceInOut", "0"},
    {10, "NotifyNeedProducts", "0"},
    {11, "MacroTU", "1"},
    {22, "RealTimeDays", "90"},
    {23, "GenAutoMTP", "0"},
    {24, "ERPBlock", "0"},
    {25, "ERPBlockDateTime"},
    {27, "AllowOnWithFAIs", "1"},
    {28, "RequireOrderOnResults", "0"},
    {29, "RequireProductChangeBeforeInsert", "1"},
    {30, "RequireGoodFromOrder", "0"},
    {31, "RequestTimeForBadResults", "0"},
    {32, "ERPCharReplaceFrom"},
    {33, "ERPCharReplaceTo"},
    {34, "ERPNotifyOnlyLastOper", "0"},
    {35, "SetQtToZero", "0"},
    {36, "AllowInOutByArea", "1"},
    {37, "AllowSSO", "1"},
    {38, "LimitProd", "0"},
    {39, "LimitProdBelow", "0"},
    {40, "LimitProdAbove", "0"},
    {41, "InterfaceMaxCycleT", "0"},
    {42, "ERPMessages", "0"},
    {45, "ReportsCacheUserName", "ZREPORTS_CACHE"},
    {46, "ReportsCachePassword"},
    {47, "MonCheckStatusEv", "10000"},
    {48, "ExternalHelpURL"},
    {49, "Community", "1"},
    {50, "RecommendationsOptions", "7"},
    {52, "AllowUsersSelfRegistration", "0"},
    {53, "DumpProdOnStop", "1"},
    {54, "ERPIgnoreErrors", "0"},
    {55, "SchedulingEstimationMethod", "1"},
};
constexpr int externalHelp = 48;

} // namespace

bool Settings::read() {
    const auto rows = edb().query(u"SELECT Var,Val FROM z9conf WHERE Id_Devi='CENTRAL'"_s);
    if (!rows)
        return false;
    m_values.clear();
    for (int row = 0; row < rows->rowCount(); ++row)
        m_values.insert(rows->text(row, 0), rows->text(row, 1));
    return true;
}

QString Settings::text(const QString &name, const QString &standard) const {
    const QString value = m_values.value(name);
    return value.isEmpty() ? standard : value;
}

int Settings::number(const QString &name, int standard) const {
    bool isNumber = false;
    const int value = m_values.value(name).toInt(&isNumber);
    return isNumber ? value : standard;
}

QString Settings::deviceOptions() const {
    QStringList fields(fieldCount);
    for (const DeviceOption &option : deviceOptionList)
        fields[option.field] = text(QLatin1String(option.name), QLatin1String(option.standard));
    fields[externalHelp].replace(u' ', u"%20"_s);
    fields[51] = text(u"RemoteAppsURL"_s).isEmpty() ? u"0"_s : u"1"_s;
    if (isOn(u"RecoveryActive"_s, false)) {
        fields[43] = text(u"RecoveryIP"_s);
        fields[44] = text(u"RecoveryPort"_s);
    }
    static const QRegularExpression frameMarks(u"[~#\\]]"_s);
    for (QString &field : fields)
        field.remove(frameMarks);
    return fields.join(u'~');
}

Settings &settings() {
    static Settings values;
    return values;
}
