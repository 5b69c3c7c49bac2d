// Numbers and dates as people at this computer read and type them.
#pragma once
#include <QDateTime>
#include <QString>
#include <optional>

// The decimal symbol follows the computer's settings. Dates have one form in the whole system: dd/mm/yyyy,
// HH:mm and HH:mm:ss, whose lengths (10, 16 and 19 characters with a blank between) tell them apart.
namespace localform {

// "," or ".".
QString decimalSymbol();
// For tests; an empty symbol returns to the computer's own.
void setDecimalSymbol(const QString &symbol);

// A typed number; "," and "." both count as decimal symbol, grouped digits are not understood.
std::optional<double> toNumber(QStringView text);
// The shortest form. 7 significant digits suit values that are kept in single precision.
QString numberText(double value, int significantDigits = 15);
// For charts and dashboards, which are read at a glance: 1235, 56.8, 0.0004.
QString glanceText(double value);

enum class Grouping { None, Thousands };
// Always so many decimals; halves are rounded away from zero, as people do.
QString fixedText(double value, int decimals, Grouping grouping = Grouping::None);

// A typed date, a date with time, or a time alone (on the day of clockwork::emptyDate()).
std::optional<QDateTime> toDate(QStringView text);
// Two typed digits mean a year from 1950 to 2049.
int fullYear(int typedYear);
// The hour of a 24-hour day; the marker is "AM", "PM" in any case, or another text without meaning.
int hourOfDay(int typedHour, QStringView marker);

QString shortDate(const QDateTime &date); // dd/mm/yyyy
QString shortTime(const QDateTime &date); // HH:mm
QString longTime(const QDateTime &date);  // HH:mm:ss
// Date and long time; the date alone at midnight.
QString dateText(const QDateTime &date);

} // namespace localform
