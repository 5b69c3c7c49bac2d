// The functions that formulas may call, and two utilities.
#include "core/common/Evaluator.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "platform/clock.h"

#include <QHash>
#include <cmath>
#include <numbers>
#include <random>

using namespace Qt::StringLiterals;

namespace {

double sign(double x) {
    return x > 0 ? 1 : x < 0 ? -1 : 0;
}

// A negative x gives its own number, 0 the last one again, a positive x the next.
double randomNumber(double x) {
    // Generator and last number belong to the thread: a repeated rnd(0) is not disturbed by
    // formulas in other threads. Before the first draw of a thread, rnd(0) gives 0.
    thread_local std::mt19937 generator{std::random_device{}()};
    thread_local double last = 0;
    if (x < 0)
        generator.seed(uint(std::hash<double>{}(x)));
    // A negative x runs through both branches: it seeds first and then draws, so the same x gives
    // the same number each time, and later positive arguments continue that sequence.
    if (x != 0)
        last = std::uniform_real_distribution<double>(0, 1)(generator);
    return last;
}

// Of whole numbers; halves count as the even neighbour.
double greatestCommonDivisor(double a, double b) {
    a = std::nearbyint(a);
    b = std::nearbyint(b);
    // Euclid's steps: 12 and 18 become 18 and 12, then 12 and 6, then 6 and 0, which gives 6. With
    // a = 0 the result is b, and it is 0 when both numbers round to 0.
    while (b != 0)
        a = std::exchange(b, std::fmod(a, b));
    return a;
}

// Takes the clock of Regional, so formulas see the time corrected by SetNow and not the raw time
// of the computer.
QDate today() {
    return Regional::SafeNow().date();
}

QTime now() {
    return Regional::SafeNow().time();
}

// Angles in radians. What is not defined gives no finite number.
using Function = double (*)(double);
const QHash<QString, Function> &functions() {
    // Built at the first call and shared from then on. The entries are plain function pointers, so
    // a lambda here can't capture anything. Functions without a parameter, such as pi or year,
    // still take a number and ignore it.
    static const QHash<QString, Function> table = {
        {u"abs"_s, [](double x) { return std::abs(x); }},
        {u"atn"_s, [](double x) { return std::atan(x); }},
        {u"cos"_s, [](double x) { return std::cos(x); }},
        {u"sin"_s, [](double x) { return std::sin(x); }},
        {u"tan"_s, [](double x) { return std::tan(x); }},
        {u"exp"_s, [](double x) { return std::exp(x); }},
        {u"fix"_s, [](double x) { return std::trunc(x); }},
        {u"int"_s, [](double x) { return std::floor(x); }},
        {u"log"_s, [](double x) { return std::log(x); }},
        {u"rnd"_s, randomNumber},
        {u"sgn"_s, sign},
        {u"sqr"_s, [](double x) { return std::sqrt(x); }},
        {u"sec"_s, [](double x) { return 1 / std::cos(x); }},
        {u"cosec"_s, [](double x) { return 1 / std::sin(x); }},
        {u"cotan"_s, [](double x) { return 1 / std::tan(x); }},
        {u"arcsin"_s, [](double x) { return std::asin(x); }},
        {u"arccos"_s, [](double x) { return std::acos(x); }},
        {u"arcsec"_s, [](double x) { return std::acos(1 / x); }},
        {u"arccosec"_s, [](double x) { return std::asin(1 / x); }},
        {u"arccotan"_s, [](double x) { return std::numbers::pi / 2 - std::atan(x); }},
        {u"hsin"_s, [](double x) { return std::sinh(x); }},
        {u"hcos"_s, [](double x) { return std::cosh(x); }},
        {u"htan"_s, [](double x) { return std::tanh(x); }},
        {u"hsec"_s, [](double x) { return 1 / std::cosh(x); }},
        {u"hcosec"_s, [](double x) { return 1 / std::sinh(x); }},
        {u"hcotan"_s, [](double x) { return 1 / std::tanh(x); }},
        {u"harcsin"_s, [](double x) { return std::asinh(x); }},
        {u"harccos"_s, [](double x) { return std::acosh(x); }},
        {u"harctan"_s, [](double x) { return std::atanh(x); }},
        {u"harcsec"_s, [](double x) { return std::log((std::sqrt(1 - x * x) + 1) / x); }},
        {u"harccosec"_s, [](double x) { return std::log((sign(x) * std::sqrt(x * x + 1) + 1) / x); }},
        {u"harccotan"_s, [](double x) { return std::log((x + 1) / (x - 1)) / 2; }},
        {u"timer"_s, [](double) { return clockwork::millisecondsToday() / 1000.0; }},
        {u"year"_s, [](double) { return double(today().year()); }},
        {u"month"_s, [](double) { return double(today().month()); }},
        {u"day"_s, [](double) { return double(today().day()); }},
        {u"weekday"_s, [](double) { return double(today().dayOfWeek() % 7 + 1); }}, // Sunday is 1
        {u"hour"_s, [](double) { return double(now().hour()); }},
        {u"minute"_s, [](double) { return double(now().minute()); }},
        {u"second"_s, [](double) { return double(now().second()); }},
        {u"pi"_s, [](double) { return std::numbers::pi; }},
        {u"e"_s, [](double) { return std::numbers::e; }},
        {u"zero"_s, [](double) { return 0.0; }},
    };
    return table;
}

} // namespace

// The functions with several arguments get the raw text split at semicolons and evaluate the parts
// themselves. The others take one number, so their whole bracket is evaluated as a single
// expression before the call.
double Evaluator::evaluateFunction(const QString &name, const QString &arguments) {
    const QString lowerName = name.toLower();
    if (lowerName == u"min" || lowerName == u"max")
        return extreme(arguments.split(u';'), lowerName == u"max");
    if (lowerName == u"datediffmin")
        return dateDifference(arguments.split(u';'), 60);
    if (lowerName == u"datediffsec")
        return dateDifference(arguments.split(u';'), 1);

    // An unknown name yields a null pointer here, which is reported as a syntax error before the
    // argument is looked at.
    const Function function = functions().value(name);
    if (!function)
        return fail(WrongSyntax);
    const double argument = evaluateExpression(arguments);
    // After an error in the argument the function isn't called, so rnd, for example, draws no
    // number then. The result passes through checked because functions such as log of a negative
    // number answer with NaN instead of failing.
    return m_error == NoError ? checked(function(argument)) : 0;
}

double Evaluator::extreme(const QStringList &arguments, bool largest) {
    QList<double> values;
    for (const QString &argument : arguments)
        values << evaluateExpression(argument);
    // The iterators may be dereferenced because splitting a text yields at least one piece, even
    // for an empty bracket. Who calls this with another list must keep it non-empty.
    const auto [least, most] = std::minmax_element(values.begin(), values.end());
    return largest ? *most : *least;
}

double Evaluator::dateDifference(const QStringList &arguments, int seconds) {
    if (arguments.size() < 2)
        return fail(WrongFunction);
    // A date that isn't filled in makes the difference 0 without an error, and the formula then
    // doesn't count as based on dates.
    if (arguments[0].isEmpty() || arguments[1].isEmpty())
        return 0;
    m_isDatesBased = true;
    // Counts the boundaries of minutes or seconds between both.
    const auto count = [&](const QString &stamp) {
        // From 10:00:59 to 10:01:01 datediffmin gives 1, since one full minute begins in between,
        // while datediffsec gives 2. Rounding the difference instead of each date would give 0
        // minutes.
        return std::floor(double(VarnekUtiCommon::StampToDate(stamp).toSecsSinceEpoch()) / seconds);
    };
    // Positive when the second date is the later one.
    return count(arguments[1]) - count(arguments[0]);
}

double Evaluator::LCM(const QList<double> &values, QList<double> &factors) {
    double multiple = 0;
    for (const double value : values) {
        if (value == 0)
            continue;
        const double divisor = greatestCommonDivisor(multiple, value);
        // For 4 and 6 the multiple starts as 4, the divisor is 2, and 4 / 2 * 6 gives 12, with the
        // factors 3 and 2. A divisor of 0 arises when both numbers round to 0; the value then
        // replaces the multiple, which avoids a division by zero.
        multiple = multiple == 0 || divisor == 0 ? value : multiple / divisor * value;
    }
    // A value of 0 gets the factor 0, so the factors stay in step with the values. They are
    // appended to what the list already holds.
    for (const double value : values)
        factors << (value == 0 ? 0 : multiple / value);
    return multiple;
}

QString Evaluator::ReplaceText(QString source, const QString &searched, const QString &inserted) {
    // QString::replace would insert the new text around every character if the searched text were
    // empty.
    return searched.isEmpty() ? source : source.replace(searched, inserted);
}
