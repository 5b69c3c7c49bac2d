/*
 * Answers questions about settings from a map in memory that read() fills from the database, so a
 * change there shows only after the next read(). A value that is missing or empty falls back to a
 * standard from the code. deviceOptions() builds on the same lookups to put together the line for
 * the terminals.
 */
#include "station/Settings.h"

#include "core/db/EDB.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/system/options.h"

using namespace Qt::StringLiterals;

namespace {

// Of the station alone.
constexpr std::pair<const char *, const char *> ownSettings[] = {
    {"AutoCalendarUpdate", "1"},
    {"AutoCalendarUpdateAt", "08:00"},
    {"AutoCalendarUpdateWeekDays", "2"},
    {"CalcMTBFEvery", "60"},
    {"CalcMTBFLimit", "10080"},
    {"CalcOCE", "1"},
    {"CalcOCEEvery", "5"},
    {"CalcOEEEvery", "5"},
    {"EnviPredictionsAreValidFor", "240"},
    {"LogDays", "7"},
    {"MaxPorts", "255"},
    {"MoniAutomaticUpdate", "1"},
    {"NotEmailSMTPPort", "25"},
    {"PortBase", "1001"},
};

// The station's own list goes first and wins over a company option of the same name. A name in
// neither gives a null string, which number() turns into 0 and isOn() into false.
QString standardOf(const QString &name) {
    for (const auto &[own, standard] : ownSettings) {
        if (name == QLatin1StringView(own))
            return QLatin1StringView(standard);
    }
    for (const Option &option : companyOptions()) {
        if (name == QLatin1StringView(option.settingName()))
            return QLatin1StringView(option.standard);
    }
    return {};
}

} // namespace

bool Settings::read() {
    const auto rows = edb().query(u"SELECT Var,Val FROM z9conf WHERE Id_Devi='CENTRAL'"_s);
    if (!rows)
        return false;
    // Only after the query has succeeded, so that a failed one leaves the earlier values in use.
    m_values.clear();
    for (int row = 0; row < rows->rowCount(); ++row)
        m_values.insert(rows->text(row, 0), rows->text(row, 1));
    // Classes that are shared with the terminals look there for records that are not history yet.
    if (const int days = number(u"RealTimeDays"_s); days > 0)
        program().options->RealTimeDays = days;
    return true;
}

QString Settings::text(const QString &name) const {
    const QString value = m_values.value(name);
    return value.isEmpty() ? standardOf(name) : value;
}

// Text that is no number counts like a missing row: for "abc" in LogDays this gives 7, while
// text() gives "abc".
int Settings::number(const QString &name) const {
    bool isNumber = false;
    const int value = m_values.value(name).toInt(&isNumber);
    return isNumber ? value : standardOf(name).toInt();
}

QString Settings::deviceOptions() const {
    QStringList fields(sentOptions);
    for (const Option &option : companyOptions()) {
        if (option.place > 0)
            fields[option.place] = text(QLatin1StringView(option.settingName()));
    }
    fields[ExternalHelpURL].replace(u' ', u"%20"_s).replace(u'#', u"%23"_s);
    fields[RemoteApps] = text(u"RemoteAppsURL"_s).isEmpty() ? u"0"_s : u"1"_s;
    if (!isOn(u"RecoveryActive"_s))
        fields[RecoveryIP] = fields[RecoveryPort] = QString();
    // Last, so that the values set by hand above are filtered too. Emptied fields stay in the
    // list, as a field is known by its place.
    for (QString &field : fields)
        field.removeIf([](QChar character) { return unsendable.contains(character); });
    return fields.join(u'~');
}

Settings &settings() {
    static Settings values;
    return values;
}
