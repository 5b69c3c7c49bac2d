#include "data/recordTexts.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/lang/VarnekLan.h"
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
    const QString digits = QString(time).remove(u':');
    const bool crossesMidnight = end.right(6) <= start.right(6);
    return (crossesMidnight && digits < start.right(6) ? end : start).left(8) + digits;
}
