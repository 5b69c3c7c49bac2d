/*
 * Converts between what records store (stamps, flags, numbered states) and what screens show or
 * take in. Dates pass through localform for the regional form and through VarnekUtiCommon for the
 * stamp. Most conversions answer unreadable or empty input with an empty text; BoolToX throws
 * instead.
 */
#include "data/recordTexts.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/RunTimeError.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;

QString modMain::InOutText(double inOut) {
    return inOut != 0 ? u"IN"_s : u"OUT"_s;
}

QString modMain::DateWithMidnight(const QString &stamp) {
    if (stamp.trimmed().isEmpty())
        return {};
    const QDateTime date = VarnekUtiCommon::StampToDate(stamp);
    return localform::shortDate(date) + u' ' + localform::longTime(date);
}

QString modMain::NormaliseDateText(const QString &stamp) {
    return stamp.isEmpty() ? QString() : localform::dateText(VarnekUtiCommon::StampToDate(stamp));
}

QString modMain::FormatDateText(const QString &date) {
    const auto typed = localform::toDate(date);
    return typed ? VarnekUtiCommon::DateToStamp(*typed) : QString();
}

QString modMain::DateToTimeKey(const QString &date) {
    const auto typed = localform::toDate(date);
    return typed ? typed->toString(u"HHmmss"_s) : QString();
}

QString modMain::OneToX(const QString &flag) {
    return flag == u"1" ? u"X"_s : QString();
}

QString modMain::BoolToX(const QString &flag) {
    // Numbers are tried first, so "-1" gives a cross and "0" none; only then are the words
    // compared, in any letter case.
    if (const auto number = localform::toNumber(flag))
        return *number != 0 ? u"X"_s : QString();
    const bool isTrue = flag.compare(u"true"_s, Qt::CaseInsensitive) == 0;
    if (!isTrue && flag.compare(u"false"_s, Qt::CaseInsensitive) != 0)
        throw RunTimeError(RunTimeError::TypeMismatch, u"Type mismatch"_s);
    return isTrue ? u"X"_s : QString();
}

quint8 modMain::XToOne(const QString &cross) {
    return cross == u"X" ? 1 : 0;
}

QString modMain::LikePattern(const QString &text) {
    return text.isEmpty() ? QString() : u'*' + text;
}

// Takes off a single star: "*M1" becomes "M1", and a text without one stays as it is.
QString modMain::ExpandStarPrefix(const QString &text) {
    return text.startsWith(u'*') ? text.mid(1) : text;
}

// The number is the place in the list, from 0; one outside it gives an empty text.
static QString numberedText(const QStringList &keys, int number) {
    return number >= 0 && number < keys.size() ? VarnekLan::TranslateText(keys[number]) : QString();
}

QString modMain::GetOrderActiveText(int state) {
    return numberedText({u"cmbOrderActive001"_s, u"cmbOrderActive002"_s, u"cmbOrderActive003"_s}, state);
}

QString modMain::GetSPCItemTypeText(int type) {
    return numberedText({u"SPCiTYPE_NORMAL"_s, u"SPCiTYPE_TITL"_s}, type);
}

QString modMain::TimeOfDayToStamp(const QString &start, const QString &end, const QString &time) {
    const QString digits = DateToTimeKey(time);
    // Equal times count as crossing too, so a period of 24 hours works. From 20240101220000 to
    // 20240102060000, 01:30:00 lies before 220000 and becomes 20240102013000, while 23:00:00 stays
    // on the first day: 20240101230000.
    const bool crossesMidnight = end.right(6) <= start.right(6);
    return (crossesMidnight && digits < start.right(6) ? end : start).left(8) + digits;
}
