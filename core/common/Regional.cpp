/*
 * Provides the program's clock and converts numbers and dates between typed, regional and stored
 * forms. The clock is the computer's time plus an offset that SetNow sets, and SafeNow records the
 * latest second it handed out so that IsTimeRepeated can notice a step back. Typed numbers are
 * first brought to the local decimal symbol and then read, and typed dates become stamps of year,
 * month, day and time. Input that can't be read mostly gives a fallback value, such as 0, NoLng or
 * the text itself, instead of an exception.
 */
#include "core/common/Regional.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/system/RunTimeError.h"
#include "platform/clock.h"
#include "platform/regional.h"
#include <atomic>
#include <cmath>

using namespace Qt::StringLiterals;

namespace Regional {
namespace {

// Seconds; readers beside the windows ask for the time, too.
std::atomic<qint64> nowOffset = 0;
// Grows only; SetNow doesn't lower it, so a correction backwards makes the time count as repeated
// until the clock has caught up.
std::atomic<qint64> latestShown = 0;
// While empty, formatted numbers keep the local symbol.
QString userSymbol;

QDateTime computerNow() {
    const QDateTime now = clockwork::localNow();
    // Whole seconds, in step with the offset and the stamps.
    return now.addMSecs(-now.time().msec());
}

QChar decimalSymbolOf(QStringView number) {
    const qsizetype dot = number.lastIndexOf(u'.');
    const qsizetype comma = number.lastIndexOf(u',');
    const qsizetype dots = number.count(u'.');
    const qsizetype commas = number.count(u',');
    if (dots > 0 && commas > 0) {
        // Thousands separators repeat but a decimal symbol doesn't: 1,234,567.89 has a decimal
        // point. With one of each, the later one is the decimal symbol, as the comma in 1.234,56.
        if (commas >= 2)
            return u'.';
        return dots >= 2 || comma > dot ? u',' : u'.';
    }
    // Only one of the two occurs: repeated and far from the end it groups thousands.
    const bool isDecimal = std::max(dot, comma) >= number.size() - 3 || dots + commas == 1;
    // In 1.234.567 the dots group thousands, so the comma is returned and the caller removes the
    // dots. A single symbol counts as decimal, so 1.234 is a little more than one.
    return (dots > 0) == isDecimal ? u'.' : u',';
}

// hhnnss of a typed time; digits without colons are taken as they are.
QString timeDigits(QStringView time) {
    if (!time.contains(u':'))
        return VarnekUtiCommon::PadLeft(time.trimmed().toString().section(u' ', 0, 0), 6, u"0"_s);
    // Counts the seconds from the empty date, so 9:05:07 is 32707 and becomes 090507.
    const qint64 seconds = clockwork::emptyDate().secsTo(VarnekUtiCommon::TimeTextToDate(time));
    return u"%1%2%3"_s.arg(seconds / 3600, 2, 10, QChar(u'0'))
        .arg(seconds / 60 % 60, 2, 10, QChar(u'0'))
        .arg(seconds % 60, 2, 10, QChar(u'0'));
}

} // namespace

QDateTime SafeNow() {
    const QDateTime now = computerNow().addSecs(nowOffset);
    latestShown = std::max(latestShown.load(), now.toSecsSinceEpoch());
    return now;
}

bool IsTimeRepeated() {
    // SafeNow raises the latest second itself, so the comparison holds only when the time lies
    // before one already handed out.
    return clockwork::isTimeRepeated() || SafeNow().toSecsSinceEpoch() < latestShown;
}

void SetNow(const QDateTime &nowShouldBe) {
    static const QDateTime earliest(QDate(2012, 1, 1), QTime(0, 0), Qt::UTC);
    // An invalid or too early time is ignored and the former offset stays.
    if (nowShouldBe.isValid() && nowShouldBe > earliest)
        nowOffset = computerNow().secsTo(nowShouldBe);
}

QString LocalDecimalSymbol() {
    return localform::decimalSymbol();
}

QString ConvertDecimalSymbol(const QString &number, const QString &targetSymbol) {
    if (number.isEmpty())
        return u"0"_s;
    if (!number.contains(u'.') && !number.contains(u','))
        return number;
    const QChar decimal = decimalSymbolOf(number);
    QString converted = number;
    // The grouping symbol must go before the decimal symbol is replaced, or a target equal to it
    // would be removed too: 1.234,5 becomes 1234,5 and then 1234.5.
    converted.remove(decimal == u'.' ? u',' : u'.');
    return converted.replace(decimal, targetSymbol);
}

QString ConvertToSQLDecimalSymbol(QString number) {
    // Doesn't remove thousands separators, so the number must come without them.
    return number.replace(u',', u'.');
}

double CSafeDbl(const QString &text) {
    // Everything from the percent sign on is cut off and the value divided by 100: 12.5% gives
    // 0.125.
    const qsizetype percent = text.indexOf(u'%');
    const QString number = percent < 0 ? text : text.left(percent);
    const double value = localform::toNumber(ConvertDecimalSymbol(number, LocalDecimalSymbol())).value_or(0);
    return percent < 0 ? value : value / 100;
}

float CSafeSng(const QString &text) {
    const double value = CSafeDbl(text);
    // A number beyond the range of float becomes 0 and not infinity.
    return std::abs(value) > std::numeric_limits<float>::max() ? 0 : float(value);
}

int CSafeLng(double number) {
    const double whole = std::nearbyint(number);
    // Checked as double, because converting a number outside the range to int is undefined. NaN
    // fails both comparisons and gives NoLng. Halves go to the even neighbour, so 2.5 gives 2.
    const bool inRange = whole >= std::numeric_limits<int>::min() && whole <= std::numeric_limits<int>::max();
    return inRange ? int(whole) : NoLng;
}

int CSafeLng(const QString &text) {
    // Unlike CSafeDbl, this doesn't convert the decimal symbol first and doesn't know percent
    // signs.
    const auto number = localform::toNumber(text);
    return number ? CSafeLng(*number) : NoLng;
}

void UserDecimalSymbol(const QString &symbol) {
    userSymbol = symbol;
}

QString SafeFormatNumber(double number, int decimals, NumberFormat format) {
    // A symbol of the user's own turns grouping off, as it might equal the thousands separator.
    const bool groupDigits = format.groupDigits && userSymbol.isEmpty();
    QString text = localform::fixedText(
        number, decimals, groupDigits ? localform::Grouping::Thousands : localform::Grouping::None);
    const bool isNegative = text.startsWith(u'-');
    // The sign is taken off so that the leading zero stands first, and put back at the end: -0.5
    // without a leading digit and with parentheses gives (.5).
    if (isNegative)
        text.remove(0, 1);
    if (!userSymbol.isEmpty())
        text.replace(LocalDecimalSymbol(), userSymbol);
    // Without decimals the zero stays, since 0 would otherwise become an empty text.
    if (!format.leadingDigit && text.startsWith(u'0') && decimals > 0)
        text.remove(0, 1);
    if (!isNegative)
        return text;
    return format.parenthesesForNegative ? u'(' + text + u')' : u'-' + text;
}

QList<float> CSngSplit(const QString &text, const QString &separator) {
    QList<float> numbers;
    if (text.isEmpty())
        return numbers;
    const QStringList pieces = text.split(separator);
    numbers.reserve(pieces.size());
    // Empty or unreadable pieces count as 0, so the positions are kept: 1;;3 gives 1, 0, 3.
    for (const QString &piece : pieces)
        numbers.append(CSafeSng(piece));
    return numbers;
}

QString CSngJoin(const QList<float> &numbers, const QString &separator) {
    QStringList texts;
    texts.reserve(numbers.size());
    for (const float number : numbers)
        texts.append(localform::numberText(number, 7));
    return texts.join(separator);
}

QString CSafeStdDate(QString typedDate) {
    return typedDate.replace(u'.', u'/');
}

std::optional<StdDateParts> StdDateToParts(const QString &stdDate) {
    const QStringList parts = stdDate.section(u' ', 0, 0).split(u'/');
    if (parts.size() < 3)
        return std::nullopt;
    bool isDay = false;
    bool isMonth = false;
    bool isYear = false;
    // The text runs day, month, year, while the structure begins with the year. The flags are
    // needed because a failed conversion also gives 0. Ranges aren't checked, so a month of 13
    // passes.
    const StdDateParts date{parts[2].toShort(&isYear), parts[1].toShort(&isMonth), parts[0].toShort(&isDay),
                            stdDate.section(u' ', 1)};
    return isDay && isMonth && isYear ? std::optional(date) : std::nullopt;
}

QString StdDateToYYYYMMDDhhmmss(const QString &stdDate) {
    // A date that was pasted may have other separators than the boxes write.
    const QStringList parts = CSafeStdDate(stdDate.section(u' ', 0, 0)).replace(u'-', u'/').split(u'/');
    if (parts.size() < 3)
        return stdDate;
    int yearAt = 2;
    // Looks for the piece with four characters from the back, which accepts a year at the end as
    // well as one in front.
    while (yearAt >= 0 && parts[yearAt].size() != 4)
        --yearAt;
    if (yearAt < 0) {
        try {
            return VarnekUtiCommon::DateToStamp(VarnekUtiCommon::ParseDateText(stdDate, true));
        } catch (const RunTimeError &) {
            return stdDate;
        }
    }
    QString month = parts[1];
    QString day = parts[yearAt == 0 ? 2 : 0];
    // A month above 12 must be the day: 12/31/2024 is read as 31 December, but 03/04/2024 stays 3
    // April.
    if (month.toInt() > 12)
        std::swap(month, day);
    if (!QDate::isValid(parts[yearAt].toInt(), month.toInt(), day.toInt()))
        return stdDate;
    const QString dayStamp =
        parts[yearAt] + VarnekUtiCommon::PadLeft(month, 2, u"0"_s) + VarnekUtiCommon::PadLeft(day, 2, u"0"_s);
    const QString time = stdDate.section(u' ', 1).trimmed();
    // The time is added only if one was typed, so a plain date yields a stamp of the day alone.
    return time.isEmpty() ? dayStamp : dayStamp + timeDigits(time);
}

QString ToDateStd(const QString &stamp, bool onlyDate) {
    if (stamp.isEmpty())
        return {};
    const QString date = stamp.mid(6, 2) + u'/' + stamp.mid(4, 2) + u'/' + stamp.left(4);
    // Turns 20240305 into 05/03/2024. A stamp with fewer than 14 characters has no complete time
    // and shows the date alone.
    return onlyDate || stamp.size() < 14 ? date : date + u' ' + VarnekUtiCommon::StampToTimeText(stamp);
}

} // namespace Regional
