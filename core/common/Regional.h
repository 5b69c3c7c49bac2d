// The program's clock, and numbers and dates on their way between typed texts, stored texts and the screen.
#pragma once
#include <QDateTime>
#include <QStringList>
#include <limits>
#include <optional>

namespace Regional {

// Whole seconds of the computer's clock, moved to the time that the central station keeps.
QDateTime SafeNow();
// Does it show a time that it has shown before? Then it was set back, or it is the second one of the hour
// that comes twice in autumn.
bool IsTimeRepeated();
// Moves the program's clock to the time that it should be now. Nothing up to 1 January 2012 is believed.
void SetNow(const QDateTime &nowShouldBe);

QString LocalDecimalSymbol();
// Finds out which of "." and "," is the decimal symbol, removes the other and writes the target instead.
// An empty text becomes "0".
QString ConvertDecimalSymbol(const QString &number, const QString &targetSymbol);
QString ConvertToSQLDecimalSymbol(QString number);

// Typed numbers in any form, "12,5%" too; a text that is no number is 0.
double CSafeDbl(const QString &text);
float CSafeSng(const QString &text);

// Rounds halves to the even neighbour; what is no 32-bit number gives NoLng.
constexpr int NoLng = std::numeric_limits<int>::max();
int CSafeLng(double number);
int CSafeLng(const QString &text);

// Decimal symbol of SafeFormatNumber, which otherwise takes the local one and may group the digits.
void UserDecimalSymbol(const QString &symbol);
struct NumberFormat {
    bool leadingDigit = true;
    bool parenthesesForNegative = false;
    bool groupDigits = false;
};
QString SafeFormatNumber(double number, int decimals, NumberFormat format = {});

// An empty text is an empty list.
QList<float> CSngSplit(const QString &text, const QString &separator);
QString CSngJoin(const QList<float> &numbers, const QString &separator);

// A standard date is dd/mm/yyyy, with a time after a blank or without.
QString CSafeStdDate(QString typedDate); // dots become slashes
struct StdDateParts {
    int year = 0;
    int month = 0;
    int day = 0;
    QString time;
};
std::optional<StdDateParts> StdDateToParts(const QString &stdDate);
// Finds year, month and day by their length and size. What is no date comes back unchanged.
QString StdDateToYYYYMMDDhhmmss(const QString &stdDate);
// A stamp without a time gives the date alone.
QString ToDateStd(const QString &stamp, bool onlyDate = false);

} // namespace Regional
