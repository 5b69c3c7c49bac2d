// The checks of typed values by field type.
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "platform/clock.h"
#include "platform/regional.h"
#include <array>

using namespace Qt::StringLiterals;

namespace VarnekUtiCommon {
namespace {

bool isDigits(QStringView text) {
    return !text.isEmpty() &&
           std::all_of(text.begin(), text.end(), [](QChar c) { return c >= u'0' && c <= u'9'; });
}

bool isNumber(const QString &text) {
    return localform::toNumber(Regional::ConvertDecimalSymbol(text, localform::decimalSymbol())).has_value();
}

bool isWholeNumberBetween(QStringView text, int lowest, int highest) {
    bool inRange = false;
    const int value = text.toInt(&inRange);
    return isDigits(text) && inRange && value >= lowest && value <= highest;
}

bool isDate(QStringView text) {
    return !text.contains(u':') && localform::toDate(text);
}

bool isDateWithTime(QStringView text, int colons) {
    const auto date = localform::toDate(text);
    return date && CountColons(text) == colons && date->date() != clockwork::emptyDate().date();
}

bool isIpAddress(QStringView text) {
    const QList<QStringView> parts = text.split(u'.');
    return parts.size() == 4 && std::all_of(parts.begin(), parts.end(), [](QStringView part) {
               return isWholeNumberBetween(part, 0, 255);
           });
}

bool isMacAddress(QStringView text) {
    const QList<QStringView> parts = text.split(u':');
    return parts.size() == 6 && std::all_of(parts.begin(), parts.end(), [](QStringView part) {
               return !part.isEmpty() && std::all_of(part.begin(), part.end(), [](QChar digit) {
                   return digit.unicode() < 128 && std::isxdigit(digit.unicode());
               });
           });
}

bool isPercentage(QString &text) {
    text = text.trimmed();
    if (text.endsWith(u'%'))
        text = text.chopped(1).trimmed();
    return !text.isEmpty() && isNumber(text);
}

bool isPairList(QString &text) {
    const QString escaped = modCommon::EscapePairNames(text);
    if (escaped.isEmpty())
        return false;
    text = escaped;
    return true;
}

bool isEMailAddress(const QString &text) {
    return text.section(u'@', 1, 1).contains(u'.');
}

} // namespace

int CountColons(QStringView text) {
    return int(text.count(u':'));
}

bool IsValidTimeText(QStringView text, bool withSeconds) {
    const QList<QStringView> parts = text.split(u':');
    if (parts.size() != (withSeconds ? 3 : 2) || parts[0].size() > 2 ||
        !isWholeNumberBetween(parts[0], 0, 23))
        return false;
    return std::all_of(parts.begin() + 1, parts.end(), [](QStringView part) {
        return part.size() == 2 && isWholeNumberBetween(part, 0, 59);
    });
}

std::optional<ReplyTimes> ParseReplyTimeFields(QStringView line) {
    constexpr int firstField = 19; // behind the head of the message
    constexpr int fieldLength = 30;
    std::array<ReplyTimes::Moment, 3> moments;
    // The times stand at the right of their fields: a line that was cut would give a smaller number.
    if (line.size() < firstField + 3 * fieldLength)
        return std::nullopt;
    for (int i = 0; i < 3; ++i) {
        const QStringView field = line.mid(firstField + i * fieldLength, fieldLength).trimmed();
        bool isNumber = false;
        moments[i] = {field.left(14).toString(), field.mid(14).toInt(&isNumber)};
        if (!isNumber || !isDigits(moments[i].stamp))
            return std::nullopt;
    }
    return ReplyTimes{moments[0], moments[1], moments[2]};
}

bool IsValidValue(QString &text, int type) {
    if (text.isEmpty())
        return type == TextValue;
    switch (type) {
    case NumberValue:
        return isNumber(text);
    case DigitsValue:
    case AutoNumberValue:
        return isDigits(text);
    case PortValue:
        return isWholeNumberBetween(text, 1, 65535);
    case DateValue:
    case DateFromTodayValue:
        return isDate(text);
    case DateTimeValue:
    case DateTimeFromNowValue:
        return isDateWithTime(text, 1);
    case DateTimeWithSecondsValue:
    case DateTimeWithSecondsFromNowValue:
        return isDateWithTime(text, 2);
    case TimeValue:
        return IsValidTimeText(text, false);
    case TimeWithSecondsValue:
        return IsValidTimeText(text, true);
    case IpAddressValue:
        return isIpAddress(text);
    case PairListValue:
        return isPairList(text);
    case MacAddressValue:
        return isMacAddress(text);
    case PercentValue:
        return isPercentage(text);
    case EMailValue:
        return isEMailAddress(text);
    default:
        return true;
    }
}

bool IsValidValue(const QString &text, int type) {
    QString copy = text;
    return IsValidValue(copy, type);
}

} // namespace VarnekUtiCommon
