/*
 * Calculates the value of a formula given as text. Evaluate prepares the text and Result works it
 * out by splitting it at the loosest operators first: comparisons, then sums, products and powers,
 * down to numbers, brackets and functions, where a bracket starts again from the top. Errors
 * travel in m_error instead of exceptions: fail keeps the first one, and the steps below a sum
 * return early once it is set. A comparison sets the errors of its sides aside.
 */
#include "core/common/Evaluator.h"

#include "core/common/Regional.h"
#include "core/system/ScopeGuard.h"
#include "platform/regional.h"

#include <QHash>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

bool isDigit(QChar c) {
    return c >= u'0' && c <= u'9';
}

bool isSeparator(QChar c) {
    return c == u'.' || c == u',';
}

// 1.5E+3 as 1500.000000: elsewhere "E" begins a function.
QString expandExponents(QString text) {
    for (qsizetype e = text.indexOf(u'E'); e >= 0; e = text.indexOf(u'E', e + 1)) {
        const QChar sign = e + 1 < text.size() ? text[e + 1] : QChar();
        qsizetype end = e + 2;
        while (end < text.size() && isDigit(text[end]))
            ++end;
        // An exponent needs a sign and at least one digit; any other "E" may belong to the name of
        // a function.
        if ((sign != u'+' && sign != u'-') || end == e + 2)
            continue;
        qsizetype start = e;
        while (start > 0 && (isDigit(text[start - 1]) || isSeparator(text[start - 1])))
            --start;
        const double mantissa = Regional::CSafeDbl(text.mid(start, e - start));
        const double exponent = text.mid(e + 1, end - e - 1).toDouble();
        text.replace(start, end - start, localform::fixedText(mantissa * std::pow(10, exponent), 6));
    }
    return text;
}

// .5 as 0.5.
QString padSeparators(QString text) {
    // readOperand takes a text for a number only if it begins with a digit, so "1+.5" has to
    // become "1+0.5".
    const QChar separator = localform::decimalSymbol()[0];
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] == separator && (i == 0 || !isDigit(text[i - 1])))
            text.insert(i++, u'0');
    }
    return text;
}

// Of the comparison with which a piece begins.
qsizetype operatorLength(const QString &piece) {
    const auto isPart = [](QChar c) { return QStringView(u"<=> ").contains(c); };
    return std::find_if_not(piece.begin(), piece.end(), isPart) - piece.begin();
}

} // namespace

// Returns the error code and writes the message only on failure; on success the caller's error
// text stays untouched. The result is 0 after an error.
int Evaluator::Evaluate(const QString &expression, double &result, QString &error) {
    m_isDatesBased = false;
    // Exponents go first, while a mantissa such as ".5" still stands next to its "E".
    m_expression = padSeparators(expandExponents(QString(expression).remove(u'~').trimmed()));
    result = Result();
    if (m_error != NoError)
        error = message();
    return m_error;
}

// Starts without an error and works on the prepared m_expression, so it can be called again
// without Evaluate.
double Evaluator::Result() {
    m_error = NoError;
    const double result = evaluateExpression(m_expression);
    m_assigned = m_error == NoError;
    return m_assigned ? result : 0;
}

// Later errors mostly follow from the first, so they don't replace it. The 0 lets callers return
// the failure as their value.
double Evaluator::fail(ErrorCode code) {
    if (m_error == NoError)
        m_error = code;
    return 0;
}

// Catches overflow and undefined results, such as a root of a negative number.
double Evaluator::checked(double value, ErrorCode code) {
    return std::isfinite(value) ? value : fail(code);
}

QString Evaluator::message() const {
    static const QHash<int, QString> reasons = {{WrongSeparator, u"Wrong decimal separator placement."_s},
                                                {WrongSyntax, u"Wrong syntax."_s},
                                                {DivisionByZero, u"Division by zero."_s},
                                                {WrongSign, u"Wrong sign placement."_s},
                                                {WrongBracket, u"Wrong bracket placement."_s}};
    if (m_error == WrongFunction)
        return u"Wrong function in '"_s + m_expression + u"'."_s;
    return u"Error in '"_s + m_expression + u"': "_s + reasons.value(m_error);
}

// --- Expressions

double Evaluator::evaluateExpression(const QString &text) {
    const QStringList compared = SplitToMonomialsN(text, {u"<"_s, u"="_s, u">"_s});
    if (compared.size() > 1) {
        // A chain holds if each neighbouring pair does: "1<2<3" is split into "1", "<2" and "<3"
        // and gives 1, while "1<3<2" gives 0.
        for (qsizetype i = 1; i < compared.size(); ++i) {
            if (!comparisonHolds(compared[i - 1], compared[i]))
                return 0;
        }
        return 1;
    }
    return evaluateSum(text);
}

double Evaluator::evaluateSum(QString text) {
    double sum = 0;
    // The sign stays with its term, so adding is enough: "10-4*2+1" becomes 10, -8 and 1, which
    // makes 3. "+-" is shortened before, as it would otherwise leave a term of a lone "+".
    for (const QString &term : splitToTerms(text.replace(u"+-"_s, u"-"_s), u'+', u'-'))
        sum += evaluateTerm(term);
    return checked(sum);
}

// Each piece may begin with the operator that parts it from the one before.
bool Evaluator::comparisonHolds(const QString &left, const QString &right) {
    // The operator stands at the head of the right piece. One that isn't listed below, such as
    // "<>", doesn't hold for any values.
    const QString operation = right.left(operatorLength(right)).remove(u' ');
    const double a = comparedValue(left);
    const double b = comparedValue(right);
    return (operation == u"<" && a < b) || (operation == u"<=" && a <= b) || (operation == u"=" && a == b) ||
           (operation == u">=" && a >= b) || (operation == u">" && a > b);
}

// A side that can't be evaluated counts as 0.
double Evaluator::comparedValue(const QString &side) {
    // Gives this side an error state of its own, so that a failure in it doesn't end the whole
    // formula. The return value is worked out while that state is still in place.
    const ScopedValue error(m_error, int(NoError));
    const double value = evaluateSum(side.mid(operatorLength(side)).trimmed());
    return m_error == NoError ? value : 0;
}

QStringList Evaluator::SplitToMonomialsN(const QString &text, const QStringList &signs) {
    QStringList pieces;
    qsizetype start = 0;
    qsizetype split = -1; // pending until a digit follows
    bool afterDigit = true;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] == u' ')
            continue;
        if (!isDigit(text[i])) {
            // A sign counts only after a digit, blanks aside, so the "=" of "<=" doesn't split a
            // second time.
            if (split < 0 && afterDigit && i > start && signs.contains(QString(text[i])))
                split = i;
            afterDigit = false;
            continue;
        }
        afterDigit = true;
        // The piece is cut before the sign, not before the digit. A sign that no digit follows
        // doesn't split: "1<" stays whole and fails later with WrongSign.
        if (split >= 0) {
            pieces << text.mid(start, split - start);
            start = split;
            split = -1;
        }
    }
    return pieces << text.mid(start);
}

// Each piece but the first begins with its sign.
QStringList Evaluator::splitToTerms(const QString &text, QChar sign1, QChar sign2) {
    QStringList pieces;
    qsizetype start = 0;
    int depth = 0;
    for (qsizetype i = 0; i < text.size(); ++i) {
        const QChar c = text[i];
        if (c == u'(') {
            ++depth;
        } else if (c == u')' && --depth < 0) {
            // A bracket closes that was never opened.
            fail(WrongBracket);
            break;
        } else if (depth == 0 && i > start && (c == sign1 || c == sign2)) {
            pieces << text.mid(start, i - start);
            start = i;
        }
    }
    return pieces << text.mid(start);
}

double Evaluator::evaluateTerm(const QString &term) {
    // The first factor has no operator and is added to this 0; the others multiply or divide from
    // left to right, so "6/3*2" gives 4. A divisor of 0 is reported here, before it could give
    // infinity.
    double product = 0;
    for (const QString &factor : splitToTerms(term, u'*', u'/')) {
        if (m_error != NoError)
            return 0;
        QChar operation = u'+';
        const double value = evaluateFactor(factor, operation);
        if (operation == u'*')
            product *= value;
        else if (operation == u'/')
            product = value == 0 ? fail(DivisionByZero) : product / value;
        else
            product += value;
    }
    return checked(product);
}

// Sets operation only if the factor begins with one; otherwise the caller's "+" stands. The minus
// is applied after the power, so "-2^2" is -4.
double Evaluator::evaluateFactor(const QString &factor, QChar &operation) {
    const bool isNegated = factor.startsWith(u'-');
    const bool hasOperation = !factor.isEmpty() && QStringView(u"+*/").contains(factor[0]);
    if (hasOperation)
        operation = factor[0];

    const Operand base = readOperand(factor.mid(isNegated || hasOperation ? 1 : 0));
    double value = base.value;
    if (!base.rest.isEmpty()) {
        // Nothing but a power may follow an operand: "2(3)" fails, as a multiplication needs its
        // "*".
        if (base.rest[0] != u'^')
            return fail(WrongSign);
        // A negative exponent needs brackets, "2^(-1)", because evaluateSum has already split at a
        // bare minus.
        const Operand exponent = readOperand(base.rest.mid(1));
        // Chained powers such as "2^3^2" are refused; brackets have to say which comes first.
        if (!exponent.rest.isEmpty())
            return fail(WrongSyntax);
        value = checked(std::pow(value, exponent.value));
    }
    return isNegated ? -value : value;
}

// --- Operands

Evaluator::Operand Evaluator::readOperand(const QString &text) {
    if (m_error != NoError)
        return {};
    if (!text.isEmpty() && isDigit(text[0]))
        return readNumber(text);
    // What begins without a digit must be a bracket or a function with one. The text before the
    // bracket is the function's name.
    const qsizetype open = text.indexOf(u'(');
    if (open < 0) {
        fail(WrongSyntax);
        return {};
    }
    // Formulas nest a few levels; thousands would exhaust the stack.
    constexpr int deepest = 200;
    // Counts the brackets around this one, not those beside it, so a long formula isn't refused
    // for its length.
    const ScopedValue level(m_level, m_level + 1);
    if (m_level > deepest) {
        fail(WrongBracket);
        return {};
    }
    const Call call = extractBracket(text.mid(open));
    if (m_error != NoError)
        return {};
    // The rest goes back to evaluateFactor: "(1+2)^2" gives 3 with "^2" left over.
    return {open == 0 ? evaluateExpression(call.arguments)
                      : evaluateFunction(text.left(open), call.arguments),
            call.rest};
}

// Takes point and comma alike as the decimal separator and writes the regional one for the
// conversion. A second separator is an error, so "1.000,5" with a thousands mark is refused.
Evaluator::Operand Evaluator::readNumber(const QString &text) {
    QString number;
    bool hasSeparator = false;
    qsizetype end = 0;
    for (; end < text.size() && (isDigit(text[end]) || isSeparator(text[end])); ++end) {
        if (isSeparator(text[end])) {
            if (hasSeparator) {
                fail(WrongSeparator);
                break;
            }
            hasSeparator = true;
            number += localform::decimalSymbol();
        } else {
            number += text[end];
        }
    }
    return {Regional::CSafeDbl(number), text.mid(end)};
}

// The text must begin with the opening bracket. Counting the depth finds its partner: "(1+(2))^2"
// gives "1+(2)" as arguments and "^2" as the rest.
Evaluator::Call Evaluator::extractBracket(const QString &text) {
    int depth = 0;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] == u'(')
            ++depth;
        else if (text[i] == u')' && --depth == 0)
            return {text.mid(1, i - 1), text.mid(i + 1)};
    }
    fail(WrongBracket);
    return {};
}
