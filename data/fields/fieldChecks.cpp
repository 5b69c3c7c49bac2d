/*
 * Converts field values between their typed, stored and shown forms, and decides whether a value
 * is acceptable or still missing. The functions keep no state and mostly go by the type of the
 * field. For dates storedText and shownText are counterparts: one makes a stamp of what was typed,
 * the other makes readable text of the stamp.
 */
#include "data/fields/fieldChecks.h"

#include "core/common/Evaluator.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "data/fields/Comv.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

namespace modFields {

bool CheckValueConditions(const QString &variable, const QString &valueList, const QString &value,
                          QStringList &conditions) {
    // Loaded before the value is looked at, so that the caller gets the conditions for an empty
    // value too.
    conditions = Comv::Load(valueList);
    if (conditions.isEmpty() || value.isEmpty())
        return true;
    Evaluator evaluator;
    // One condition that is met is enough. One that can't be evaluated counts as not met.
    return std::any_of(conditions.begin(), conditions.end(), [&](const QString &condition) {
        double result = 0;
        QString error;
        return evaluator.Evaluate(modCommon::FillQuotedNames(condition, variable, {value}), result, error) ==
                   Evaluator::NoError &&
               result != 0;
    });
}

bool isDateType(int type) {
    return type == DateValue || type == DateTimeValue || type == DateTimeWithSecondsValue ||
           type == DateFromTodayValue || type == DateTimeFromNowValue ||
           type == DateTimeWithSecondsFromNowValue;
}

QString storedText(const QString &typed, int type) {
    if (type == PairListValue)
        return ChangeRecord::percentEncoded(typed);
    if (!isDateType(type))
        return typed;
    const auto date = IsValidValue(typed, type) ? localform::toDate(typed) : std::nullopt;
    // A date that can't be read becomes an empty text.
    return date ? DateToStamp(*date) : QString();
}

// A text that isn't a valid number is returned as it is.
QString resultText(const QString &text, int type) {
    return type == NumberValue && IsValidValue(text, type) ? Regional::ConvertDecimalSymbol(text, u"."_s)
                                                           : text;
}

// Each type in the form in which it may be typed.
static QString dateText(const QDateTime &date, int type) {
    switch (type) {
    case DateTimeValue:
    case DateTimeFromNowValue:
        return localform::shortDate(date) + u' ' + localform::shortTime(date);
    case DateTimeWithSecondsValue:
    case DateTimeWithSecondsFromNowValue:
        return localform::shortDate(date) + u' ' + localform::longTime(date);
    default:
        return localform::shortDate(date);
    }
}

QString shownText(const Field &field, const QString &stored) {
    constexpr int digits = 15; // that a number keeps
    // A MaxLength of 20 gives 15 decimals at most, a negative one gives 0.
    if (field.FType == NumberValue && IsValidValue(stored, NumberValue))
        return modCommon::TrimDecimals(Regional::CSafeDbl(stored),
                                       std::clamp<int>(field.MaxLength, 0, digits));
    const QDateTime date = isDateType(field.FType) ? StampToDate(stored) : QDateTime();
    // Shown as a date only if it converts back to the very same stamp; otherwise nothing is hidden
    // and the stored text appears.
    return date.isValid() && DateToStamp(date) == stored ? dateText(date, field.FType) : stored;
}

bool isMandatoryAt(const Field &field, const Stage &stage) {
    enum Rule { Always = 1, AtStatus1, AtStatus2, AtStatus3, AtStatus2Or3, AtFinalCheck };
    // At the final check even Always doesn't count.
    if (stage.isFinalCheck)
        return field.Mandat == AtFinalCheck;
    switch (field.Mandat) {
    case Always:
        return true;
    case AtStatus1:
    case AtStatus2:
    case AtStatus3:
        // The rules lie one above their status: AtStatus2 is 3, so it applies at status 2.
        return stage.status == field.Mandat - 1;
    case AtStatus2Or3:
        return stage.status == 2 || stage.status == 3;
    default:
        return false;
    }
}

bool isLeftEmpty(const Field &field) {
    // A locked field never counts as left empty, whatever it holds.
    return (!field.hasValue() || field.hasNoNumber()) && field.Locked == 0;
}

} // namespace modFields
