#include "core/ui/typedValues.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace modMain {

void FilterTextChars(ui::TextBox &box) {
    const OptionState &options = *program().options;
    const QString typed = box.value();
    QString text = typed;
    for (QChar &character : text) {
        const qsizetype place = options.ERPCharReplaceFrom.indexOf(character);
        if (place >= 0 && place < options.ERPCharReplaceTo.size())
            character = options.ERPCharReplaceTo[place];
    }
    if (text == typed)
        return;
    const int caret = box.selStart();
    box.setValue(text);
    box.setSelStart(caret);
}

QString valueTypeName(int type) {
    using namespace VarnekUtiCommon;
    static const QHash<int, QString> keys{{NumberValue, u"RealNumber"_s},
                                          {DigitsValue, u"IntNumber"_s},
                                          {DateValue, u"Date"_s},
                                          {DateFromTodayValue, u"Date"_s},
                                          {TimeValue, u"Time"_s},
                                          {TimeFromNowValue, u"Time"_s},
                                          {TimeWithSecondsValue, u"FormatDateSecs"_s},
                                          {TimeWithSecondsFromNowValue, u"FormatDateSecs"_s},
                                          {DateTimeValue, u"DateTime"_s},
                                          {DateTimeFromNowValue, u"DateTime"_s},
                                          {DateTimeWithSecondsValue, u"DateTimeSecs"_s},
                                          {DateTimeWithSecondsFromNowValue, u"DateTimeSecs"_s},
                                          {PairListValue, u"FormatLink"_s}};
    return VarnekLan::TranslateText(keys.value(type, u"VAL_TYPE%1"_s.arg(type, 3, 10, QChar(u'0'))));
}

void GetValueTypeText(int type) {
    VarnekLan::ShowMessage(u"VALTYPE"_s, valueTypeName(type));
}

QString asThousands(const QString &number) {
    static const QRegularExpression groups(uR"(^[1-9]\d{0,2}([.,])\d{3}(\1\d{3})*((?!\1)[.,]\d+)?$)"_s);
    const auto grouped = groups.match(number.trimmed());
    return grouped.captured().remove(grouped.captured(1));
}

} // namespace modMain
