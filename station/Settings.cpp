#include "station/Settings.h"

#include "core/db/EDB.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

struct Setting {
    const char *name;
    const char *standard = "";
    int place = 0; // among the options of terminals; 0: they don't get it
};
constexpr Setting allSettings[] = {
    {"UpdMax", "1", 1},
    {"DivMin", "480", 2},
    {"MonProd", "900", 3},
    {"AutoInsBadProd", "0", 4},
    {"DumpOItoPN", "0", 5},
    {"AllowPause", "0", 6},
    {"ERPInterfaceActive", "0", 7},
    {"ERPInterfaceURLForClients", "", 8},
    {"ForceInOut", "0", 9},
    {"NotifyNeedProducts", "0", 10},
    {"MacroTU", "1", 11},
    {"RealTimeDays", "90", 22},
    {"GenAutoMTP", "0", 23},
    {"ERPBlock", "0", 24},
    {"ERPBlockDateTime", "", 25},
    {"AllowOnWithFAIs", "1", 27},
    {"RequireOrderOnResults", "0", 28},
    {"RequireProductChangeBeforeInsert", "1", 29},
    {"RequireGoodFromOrder", "0", 30},
    {"RequestTimeForBadResults", "0", 31},
    {"ERPCharReplaceFrom", "", 32},
    {"ERPCharReplaceTo", "", 33},
    {"ERPNotifyOnlyLastOper", "0", 34},
    {"SetQtToZero", "0", 35},
    {"AllowInOutByArea", "1", 36},
    {"AllowSSO", "1", 37},
    {"LimitProd", "0", 38},
    {"LimitProdBelow", "0", 39},
    {"LimitProdAbove", "0", 40},
    {"InterfaceMaxCycleT", "0", 41},
    {"ERPMessages", "0", 42},
    {"ReportsCacheUserName", "ZREPORTS_CACHE", 45},
    {"ReportsCachePassword", "", 46},
    {"MonCheckStatusEv", "10000", 47},
    {"ExternalHelpURL", "", 48},
    {"Community", "1", 49},
    {"RecommendationsOptions", "7", 50},
    {"AllowUsersSelfRegistration", "0", 52},
    {"DumpProdOnStop", "1", 53},
    {"ERPIgnoreErrors", "0", 54},
    {"SchedulingEstimationMethod", "1", 55},
    {"CalcMTBFEvery", "60"},
    {"CalcMTBFLimit", "10080"},
    {"CalcOEEEvery", "5"},
    {"EnviPredictionsAreValidFor", "240"},
    {"LogDays", "7"},
    {"MaxPorts", "255"},
    {"PortBase", "1001"},
    {"PortCheckTimeOut", "15"},
};
constexpr int placeCount = 56; // some are reserved
constexpr int externalHelp = 48;

QString standardOf(const QString &name) {
    const auto known = std::find_if(std::begin(allSettings), std::end(allSettings),
                                    [&](const Setting &one) { return name == QLatin1StringView(one.name); });
    return known == std::end(allSettings) ? QString() : QLatin1StringView(known->standard);
}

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

QString Settings::text(const QString &name) const {
    const QString value = m_values.value(name);
    return value.isEmpty() ? standardOf(name) : value;
}

int Settings::number(const QString &name) const {
    bool isNumber = false;
    const int value = m_values.value(name).toInt(&isNumber);
    return isNumber ? value : standardOf(name).toInt();
}

QString Settings::deviceOptions() const {
    QStringList fields(placeCount);
    for (const Setting &setting : allSettings) {
        if (setting.place > 0)
            fields[setting.place] = text(QLatin1StringView(setting.name));
    }
    fields[externalHelp].replace(u' ', u"%20"_s);
    fields[51] = text(u"RemoteAppsURL"_s).isEmpty() ? u"0"_s : u"1"_s;
    if (isOn(u"RecoveryActive"_s)) {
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
