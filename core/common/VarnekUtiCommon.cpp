#include "core/common/VarnekUtiCommon.h"

#include "core/common/Regional.h"
#include "core/system/RunTimeError.h"
#include "platform/clock.h"
#include "platform/codepage.h"
#include "platform/regional.h"
#include <array>
#include <cmath>
#include <limits>

using namespace Qt::StringLiterals;

namespace VarnekUtiCommon {
namespace {

// The number at the start of a text; 0 when it begins otherwise.
int leadingNumber(QStringView text) {
    int number = 0;
    for (const QChar character : text.trimmed()) {
        if (character < u'0' || character > u'9' || number > 99'999'999)
            break;
        number = number * 10 + character.unicode() - u'0';
    }
    return number;
}

QDateTime dateOf(int year, int month, int day) {
    return QDateTime(QDate(year, 1, 1).addMonths(month - 1).addDays(day - 1), QTime(0, 0), Qt::UTC);
}

int secondsOf(int hours, int minutes, int seconds) {
    return hours * 3600 + minutes * 60 + seconds;
}

// Day, month and year as typed; nothing when one of them is missing or no number.
std::optional<QDateTime> dayFirstDate(QStringView text) {
    const QList<QStringView> parts = text.split(u'/');
    if (parts.size() < 3)
        return std::nullopt;
    std::array<int, 3> numbers{};
    for (int i = 0; i < 3; ++i) {
        bool isNumber = false;
        numbers[i] = parts[i].toInt(&isNumber);
        if (!isNumber)
            return std::nullopt;
    }
    const QDateTime date = dateOf(localform::fullYear(numbers[2]), numbers[1], numbers[0]);
    return date.isValid() ? std::optional(date) : std::nullopt;
}

} // namespace

// Made by the thousand: several times faster than QDateTime::toString.
QString DateToStamp(const QDateTime &date) {
    const QDate day = date.date();
    const QTime time = date.time();
    if (!date.isValid() || day.year() < 1 || day.year() > 9999)
        return date.toString(u"yyyyMMddHHmmss"_s);
    QString stamp(stampLength, Qt::Uninitialized);
    QChar *place = stamp.data() + stampLength;
    for (const auto &[number, digits] :
         {std::pair(time.second(), 2), std::pair(time.minute(), 2), std::pair(time.hour(), 2),
          std::pair(day.day(), 2), std::pair(day.month(), 2), std::pair(day.year(), 4)}) {
        for (int digit = 0, rest = number; digit < digits; ++digit, rest /= 10)
            *--place = QChar(u'0' + rest % 10);
    }
    return stamp;
}

QString DateToDayStamp(const QDateTime &date) {
    return date.toString(u"yyyyMMdd"_s);
}

QDateTime StampToDate(QStringView stamp) {
    const int year = leadingNumber(stamp.left(4));
    if (year == 0)
        return clockwork::emptyDate();
    const QDateTime day = dateOf(year, leadingNumber(stamp.mid(4, 2)), leadingNumber(stamp.mid(6, 2)));
    if (stamp.size() != 14)
        return day;
    return day.addSecs(secondsOf(leadingNumber(stamp.mid(8, 2)), leadingNumber(stamp.mid(10, 2)),
                                 leadingNumber(stamp.mid(12, 2))));
}

QString StampToTimeText(QStringView stamp) {
    return u"%1:%2:%3"_s.arg(stamp.mid(8, 2), stamp.mid(10, 2), stamp.right(2));
}

QString DateToTimeText(const QDateTime &date) {
    return StampToTimeText(DateToStamp(date));
}

int SecondsBetween(QStringView start, QStringView end) {
    constexpr qint64 most = std::numeric_limits<int>::max();
    return int(std::clamp(StampToDate(start).secsTo(StampToDate(end)), -most, most));
}

QString StampAfter(QStringView stamp, qint64 seconds) {
    return DateToStamp(StampToDate(stamp).addSecs(seconds));
}

QString GetNowStamp() {
    return DateToStamp(Regional::SafeNow());
}

QString GetNowStampMs() {
    return GetNowStamp() + QString::number(clockwork::millisecondsToday());
}

QDateTime ParseDateText(QStringView text, bool dayFirst) {
    const QStringView typed = text.trimmed();
    if (typed.isEmpty())
        return clockwork::emptyDate();
    if (const auto date = localform::toDate(typed))
        return *date;
    // What is out of range rolls over.
    const qsizetype blank = typed.indexOf(u' ');
    const bool isTimeAlone = typed.contains(u':') && blank < 0;
    if (dayFirst && !isTimeAlone) {
        if (const auto date = dayFirstDate(blank < 0 ? typed : typed.left(blank)))
            return blank < 0 ? *date : DateWithTimeText(*date, typed.mid(blank));
    }
    throw RunTimeError(RunTimeError::TypeMismatch, u"Type mismatch"_s);
}

QDateTime TimeTextToDate(QStringView text) {
    const QList<QStringView> words = text.split(u' ', Qt::SkipEmptyParts);
    const QList<QStringView> parts = text.split(u':');
    const int hour = localform::hourOfDay(leadingNumber(parts[0]), words.value(1));
    return clockwork::emptyDate().addSecs(
        secondsOf(hour, leadingNumber(parts.value(1)), leadingNumber(parts.value(2))));
}

QDateTime DateWithTimeText(const QDateTime &date, QStringView timeText) {
    const QDateTime day(date.date(), QTime(0, 0), Qt::UTC);
    return day.addSecs(clockwork::emptyDate().secsTo(TimeTextToDate(timeText)));
}

Condition SplitCondition(const QString &text) {
    // Longer operators first: at the same place they win.
    static const QStringList operations = {u"(RG)"_s, u"(RL)"_s, u"(R8)"_s, u"(S1)"_s, u"<="_s,
                                           u">="_s,   u"="_s,    u"<"_s,    u">"_s};
    qsizetype position = text.size();
    QString operation;
    for (const QString &candidate : operations) {
        const qsizetype found = text.indexOf(candidate);
        if (found >= 0 && found < position) {
            position = found;
            operation = candidate;
        }
    }
    if (operation.isEmpty())
        throw RunTimeError(RunTimeError::InvalidArgument, u"Invalid procedure call or argument"_s);
    return {text.left(position), operation, text.mid(position + operation.size())};
}

bool ContainsAllWords(const QString &text, bool asPrefix, const QStringList &words) {
    const QString upperText = text.toUpper();
    return std::all_of(words.begin(), words.end(), [&](const QString &word) {
        return asPrefix ? upperText.startsWith(word.toUpper()) : upperText.contains(word.toUpper());
    });
}

QString NumberToBinaryText(double number) {
    if (number == 0)
        return u"0"_s;
    return number < 1 ? QString() : QString::number(qint64(number), 2);
}

qint64 BinaryTextToNumber(QStringView digits) {
    qint64 number = 0;
    for (const QChar digit : digits) {
        if (number > std::numeric_limits<qint64>::max() / 2)
            throw RunTimeError(RunTimeError::Overflow, u"Overflow"_s);
        number = number * 2 + (digit == u'0' ? 0 : 1);
    }
    return number;
}

bool IsBitSet(qint64 number, int bit) {
    return number > 0 && bit >= 0 && bit < 63 && (number >> bit & 1);
}

qint64 SetBit(qint64 number, int bit) {
    if (bit < 0 || bit >= 63)
        throw RunTimeError(RunTimeError::Overflow, u"Overflow"_s);
    return std::max<qint64>(number, 0) | qint64(1) << bit;
}

qint64 ClearBit(qint64 number, int bit) {
    return IsBitSet(number, bit) ? number & ~(qint64(1) << bit) : number;
}

int ClampToInteger(double number) {
    constexpr double limit = 32767;
    return int(std::nearbyint(std::max(-limit, std::min(limit, number))));
}

int AddWrapped(int first, int second) {
    constexpr qint64 top = std::numeric_limits<int>::max();
    const qint64 sum = qint64(first) + second;
    if (sum < std::numeric_limits<int>::min())
        throw RunTimeError(RunTimeError::Overflow, u"Overflow"_s);
    return int(sum > top ? sum - top : sum);
}

SingleRange SingleMinMax(const QList<float> &values) {
    if (values.isEmpty())
        return {};
    const auto [smallest, largest] = std::minmax_element(values.begin(), values.end());
    return {*largest, *smallest};
}

QString NextLetterCode() {
    static int counter = 0;
    counter = (counter + 1) % (26 * 26 * 26);
    const auto letter = [](int number) { return QChar(u'A' + number % 26); };
    return QString(letter(counter / 676)) + letter(counter / 26) + letter(counter);
}

QString ToBase36(qint64 number) {
    return number < 1 ? QString() : QString::number(number, 36).toUpper();
}

QString PadLeft(const QString &text, int length, const QString &pad) {
    return pad.repeated(std::max<qsizetype>(length - text.size(), 0)) + text;
}

QString RemoveLineBreaks(QString text) {
    return text.remove(u'\r').remove(u'\n');
}

int TextChecksum(QStringView text, int sumSoFar) {
    constexpr qint64 modulus = 0x7FFFFF00;
    qint64 sum = sumSoFar;
    for (const char byte : codepage::toBytes(text))
        sum = (sum + static_cast<unsigned char>(byte)) % modulus;
    return int(sum);
}

QString FieldToText(const QVariant &value) {
    if (value.isNull())
        return {};
    switch (value.typeId()) {
    case QMetaType::Double:
        return localform::numberText(value.toDouble());
    case QMetaType::Float:
        return localform::numberText(value.toDouble(), 7);
    case QMetaType::QDateTime:
        return localform::dateText(value.toDateTime());
    default:
        return value.toString();
    }
}

} // namespace VarnekUtiCommon
