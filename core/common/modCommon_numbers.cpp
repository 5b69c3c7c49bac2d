// Number texts, the version text, formulas.
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/system/ProgramVersion.h"
#include "platform/plainDigits.h"
#include "platform/regional.h"

#include <QRegularExpression>
#include <cmath>

using namespace Qt::StringLiterals;

namespace modCommon {
namespace {

QString withoutTrailingZeros(QString number) {
    const QString symbol = localform::decimalSymbol();
    if (!number.contains(symbol))
        return number;
    while (number.endsWith(u'0'))
        number.chop(1);
    if (number.endsWith(symbol))
        number.chop(symbol.size());
    return number;
}

// As formulas read it: they know no grouped digits, and six decimals of a number with an exponent.
QString plainValue(const QString &value) {
    static const QRegularExpression grouped(uR"(^[+-]?\d{1,3}([.,]\d{3})+[.,]\d+$)"_s);
    if (!value.contains(u'e', Qt::CaseInsensitive) && !grouped.match(value).hasMatch())
        return value;
    const auto number = localform::toNumber(Regional::ConvertDecimalSymbol(value, u"."_s));
    return number ? QString::fromLatin1(plainDigits(*number)) : value;
}

} // namespace

QString FormatNumberText(double value, bool asPercentage) {
    const double seen = asPercentage ? value * 100 : value;
    // A little is not nothing; less than that is what sums leave over.
    constexpr double leastCounted = 1e-9;
    const bool isLittle = std::nearbyint(seen * 1000) == 0 && std::abs(seen) >= leastCounted;
    const QString text = isLittle ? localform::numberText(QString::number(seen, 'g', 7).toDouble())
                                  : withoutTrailingZeros(localform::fixedText(seen, 3));
    return asPercentage ? text + u'%' : text;
}

double ParseNumberText(const QString &text) {
    return Regional::CSafeDbl(text);
}

QString TrimDecimals(double value, int decimals) {
    const QString text = localform::numberText(value);
    if (!text.contains(localform::decimalSymbol()))
        return text;
    return withoutTrailingZeros(localform::fixedText(value, decimals));
}

QString TruncateDecimals(double value, int decimals) {
    const double factor = std::pow(10, decimals);
    // 2.3 * 100 is 229.99999999999997: cut what people see, the first 15 digits.
    const double seen = Regional::CSafeDbl(localform::numberText(value * factor));
    return TrimDecimals(std::trunc(seen) / factor, decimals);
}

QString PlainNumberText(double value, int digits) {
    const QString text = localform::numberText(value);
    return text.contains(u'E') ? localform::fixedText(value, std::max(digits - 2, 0)) : text;
}

double RoundUp(double value) {
    return std::ceil(value);
}

QString GetBuildText() {
    const QStringView version = programversion::version;
    return u"%1-%2 (Build %3)"_s.arg(version.left(4), version.mid(4)).arg(programversion::build);
}

// A negative value stands in brackets behind another sign, 5-(-2), and where it is raised: (-3)^2.
QString FillQuotedNames(QString formula, const QString &commaListOfNames, const QStringList &values) {
    const QStringList names = commaListOfNames.split(u',');
    for (qsizetype i = 0; i < names.size(); ++i) {
        const QString name = u'"' + names[i] + u'"';
        const QString value = plainValue(values.value(i, u"0"_s));
        for (qsizetype at = formula.indexOf(name); at >= 0; at = formula.indexOf(name, at + value.size())) {
            const QStringView before = QStringView(formula).left(at).trimmed();
            const bool isBehindSign = !before.isEmpty() && QStringView(u"+-*/^").contains(before.last());
            const bool isRaised = QStringView(formula).mid(at + name.size()).trimmed().startsWith(u'^');
            const bool isApart = value.startsWith(u'-') && (isBehindSign || isRaised);
            formula.replace(at, name.size(), isApart ? u'(' + value + u')' : value);
        }
    }
    return formula;
}

DashParts SplitLastDashPart(const QString &code) {
    const qsizetype dash = code.lastIndexOf(u'-');
    return dash < 0 ? DashParts{code, {}} : DashParts{code.left(dash), code.mid(dash + 1)};
}

} // namespace modCommon
