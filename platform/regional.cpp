/*
 * Turns what people type into numbers and dates, and numbers and dates into the text that people
 * read. Numbers go through decimalSymbol(), which prefers the symbol set for tests to the one of
 * the computer. toDate() cuts its text at the first blank, gives the pieces to toDay() and
 * toTime(), and these leave centuries and AM/PM to fullYear() and hourOfDay(). The readers return
 * nullopt for what they can't read, so a caller can tell a wrong text from 0.
 */
#include "platform/regional.h"

#include "platform/clock.h"
#include <QLocale>
#include <QRegularExpression>
#include <cmath>
#include <limits>

using namespace Qt::StringLiterals;

namespace localform {
namespace {

QString symbolOfTests;

QString symbolOfComputer() {
    // Read once a run, so a later change of the settings isn't seen. What isn't a comma counts as
    // a point.
    static const QString symbol = QLocale::system().decimalPoint() == u","_s ? u","_s : u"."_s;
    return symbol;
}

std::optional<QDate> toDay(QStringView text) {
    // \2 wants the same separator twice: 5/3/24 fits, 5/3-24 doesn't.
    static const QRegularExpression form(uR"(^(\d{1,4})([/.-])(\d{1,2})\2(\d{4}|\d{1,2})$)"_s);
    const auto match = form.match(text.toString());
    if (!match.hasMatch())
        return std::nullopt;
    // Four digits in front mean year, month, day, else it is day, month, year. The month is in the
    // middle both ways.
    const bool yearFirst = match.capturedLength(1) == 4;
    if (!yearFirst && match.capturedLength(1) > 2)
        return std::nullopt;
    const int year = match.capturedView(yearFirst ? 1 : 4).toInt();
    const QDate day(fullYear(year), match.capturedView(3).toInt(),
                    match.capturedView(yearFirst ? 4 : 1).toInt());
    return day.isValid() ? std::optional(day) : std::nullopt;
}

std::optional<QTime> toTime(QStringView text) {
    static const QRegularExpression form(uR"(^(\d{1,2}):(\d{1,2})(?::(\d{1,2}))?(?:\s*([AaPp][Mm]))?$)"_s);
    const auto match = form.match(text.toString());
    if (!match.hasMatch())
        return std::nullopt;
    // Missing seconds are an empty match, which toInt() makes 0. A missing marker leaves the hour
    // as it is.
    const QTime time(hourOfDay(match.capturedView(1).toInt(), match.capturedView(4)),
                     match.capturedView(2).toInt(), match.capturedView(3).toInt());
    return time.isValid() ? std::optional(time) : std::nullopt;
}

} // namespace

QString decimalSymbol() {
    return symbolOfTests.isEmpty() ? symbolOfComputer() : symbolOfTests;
}

void setDecimalSymbol(const QString &symbol) {
    symbolOfTests = symbol;
}

std::optional<double> toNumber(QStringView text) {
    // With one symbol for both, "1,5" is 1.5, while "1.234,5" becomes "1.234.5" and is refused.
    const QString number = text.trimmed().toString().replace(u',', u'.');
    const bool hasWords = std::any_of(number.begin(), number.end(), [](QChar character) {
        return character.isLetter() && character != u'e' && character != u'E';
    });
    if (hasWords) // "nan", "inf"
        return std::nullopt;
    bool isNumber = false;
    const double value = number.toDouble(&isNumber);
    return isNumber ? std::optional(value) : std::nullopt;
}

QString numberText(double value, int significantDigits) {
    QString text = QString::number(value, 'g', significantDigits);
    const qsizetype exponentAt = text.indexOf(u'e');
    if (exponentAt >= 0) {
        // Small values are written out as long as all their digits fit.
        const int exponent = QStringView(text).mid(exponentAt + 1).toInt();
        const auto digits =
            std::count_if(text.cbegin(), text.cbegin() + exponentAt, [](QChar c) { return c.isDigit(); });
        // 0.00001234 comes as 1.234e-05: 4 digits - 1 + 5 = 8 decimals, which 15 digits allow.
        if (exponent < 0 && digits - 1 - exponent <= significantDigits)
            text = QString::number(value, 'f', int(digits) - 1 - exponent);
        else if (exponent > 0 && exponent < 15) // 12000000 pieces are read as such
            text = QString::number(value, 'f', 0);
    }
    // Last, because the search for the exponent above needs the small e.
    return text.toUpper().replace(u'.', decimalSymbol());
}

QString glanceText(double value) {
    constexpr double rounding = 1e-9; // what sums leave over
    return numberText(std::abs(value) < rounding ? 0 : value, 3);
}

QString fixedText(double value, int decimals, Grouping grouping) {
    // 1.005 is held as 1.00499999999999989: round the 15 digits that people see, not the ones below them.
    constexpr int digits = 15;
    // The sign is put back at the end, so that rounding and grouping see digits only.
    double seen = QString::number(std::abs(value), 'g', digits).toDouble();
    const int magnitude = seen == 0 ? 0 : int(std::floor(std::log10(seen)));
    // One step up lifts 1.005 over the half, and two decimals give 1.01. For very large values a
    // step would change whole digits.
    if (seen < 1e15)
        seen = std::nextafter(seen, std::numeric_limits<double>::infinity());
    // Nor are those below them shown: 12.3 would end in a 2.
    const int known = std::clamp(digits - 1 - magnitude, 0, decimals);
    QString text = QString::number(seen, 'f', known);
    // The digits that aren't known become zeros: 12.3 with 15 decimals has 13 known ones and gets
    // two. With none known there is no point yet.
    if (known < decimals)
        text += (known == 0 ? u"."_s : QString()) + QString(decimals - known, u'0');
    // Keeps -0.001 with two decimals from reading "-0.00".
    const bool isZero =
        std::all_of(text.cbegin(), text.cend(), [](QChar c) { return c == u'0' || c == u'.'; });
    const QString symbol = decimalSymbol();
    // Found before the point is replaced by the symbol.
    qsizetype wholeDigits = decimals > 0 ? text.indexOf(u'.') : text.size();
    text.replace(u'.', symbol);
    if (grouping == Grouping::Thousands) {
        // From right to left, so the places still to come don't move: 1234567 gets its marks at 4,
        // then at 1.
        for (wholeDigits -= 3; wholeDigits > 0; wholeDigits -= 3)
            text.insert(wholeDigits, symbol == u"," ? u'.' : u',');
    }
    return value < 0 && !isZero ? u'-' + text : text;
}

std::optional<QDateTime> toDate(QStringView text) {
    const QStringView typed = text.trimmed();
    const qsizetype blank = typed.indexOf(u' ');
    const auto day = toDay(blank < 0 ? typed : typed.left(blank));
    if (day && blank < 0)
        return QDateTime(*day, QTime(0, 0), Qt::UTC);
    // In "2:30 PM" the part before the blank is no day, so the whole text is tried as a time.
    const auto time = toTime(day ? typed.mid(blank).trimmed() : typed);
    if (!time)
        return std::nullopt;
    return QDateTime(day.value_or(clockwork::emptyDate().date()), *time, Qt::UTC);
}

int fullYear(int typedYear) {
    if (typedYear >= 100)
        return typedYear;
    return typedYear + (typedYear < 50 ? 2000 : 1900);
}

int hourOfDay(int typedHour, QStringView marker) {
    // 12 PM stays 12 and 12 AM is 0. The range isn't checked here; toTime() does that with
    // isValid().
    if (marker.compare(u"PM", Qt::CaseInsensitive) == 0 && typedHour < 12)
        return typedHour + 12;
    if (marker.compare(u"AM", Qt::CaseInsensitive) == 0 && typedHour == 12)
        return 0;
    return typedHour;
}

QString shortDate(const QDateTime &date) {
    return date.toString(u"dd/MM/yyyy"_s);
}
QString shortTime(const QDateTime &date) {
    return date.toString(u"HH:mm"_s);
}
QString longTime(const QDateTime &date) {
    return date.toString(u"HH:mm:ss"_s);
}

QString dateText(const QDateTime &date) {
    // The whole first second counts, as longTime() would show it as 00:00:00.
    const bool isMidnight = date.time().msecsSinceStartOfDay() < 1000;
    return isMidnight ? shortDate(date) : shortDate(date) + u' ' + longTime(date);
}

} // namespace localform
