#include "core/ui/modMain_entries.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"

using namespace Qt::StringLiterals;

namespace modMain {

void FilterTextChars(ui::TextBox &box) {
    const OptionState &options = program().options;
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

static QString typeName(int type) {
    using namespace VarnekUtiCommon;
    switch (type) {
    case NumberValue:
        return VarnekLan::TranslateText(u"RealNumber"_s);
    case DigitsValue:
        return VarnekLan::TranslateText(u"IntNumber"_s);
    case DateValue:
    case DateFromTodayValue:
        return VarnekLan::TranslateText(u"Date"_s);
    case TimeValue:
    case TimeFromNowValue:
        return VarnekLan::TranslateText(u"Time"_s);
    case TimeWithSecondsValue:
    case TimeWithSecondsFromNowValue:
        return VarnekLan::TranslateText(u"FormatDateSecs"_s);
    case PairListValue:
        return u"URL"_s;
    case DateTimeValue:
    case DateTimeFromNowValue:
        return VarnekLan::TranslateText(u"DateTime"_s);
    case DateTimeWithSecondsValue:
    case DateTimeWithSecondsFromNowValue:
        return VarnekLan::TranslateText(u"DateTimeSecs"_s);
    default:
        return VarnekLan::TranslateText(u"VAL_TYPE%1"_s.arg(type, 3, 10, QChar(u'0')));
    }
}

void ShowValueTypeMessage(int type) {
    VarnekLan::ShowMessage(u"VALTYPE"_s, typeName(type));
}

} // namespace modMain
