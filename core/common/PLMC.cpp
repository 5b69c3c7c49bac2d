/*
 * Fits polynomials to dated values by turning the least squares problem into a triangular one with
 * reflections. A fit first maps the dates to the range from -1 to 1, solves there, and then
 * converts the coefficients to seconds for the caller. Estimate repeats this for rising degrees
 * and keeps the fit with the smallest error. The series is passed along by reference, and a fit
 * that succeeds widens its start and end, so later fits count from the widened start.
 */
#include "core/common/PLMC.h"

#include <cmath>

namespace {

using Column = QList<double>;

// Skips the rows before `from`; b must be at least as long as a.
double product(const Column &a, const Column &b, qsizetype from) {
    double sum = 0;
    for (qsizetype i = from; i < a.size(); ++i)
        sum += a[i] * b[i];
    return sum;
}

// Turns the columns from k on so that column k has nothing left below row k.
void reflect(QList<Column> &columns, qsizetype k) {
    Column normal = columns[k];
    // The length takes the sign of the leading element, so the addition below can't cancel digits.
    // For the column 3, 4 it is 5, half is 40 and the normal becomes 8, 4; the column then turns
    // into -5, 0.
    const double length = std::copysign(std::sqrt(product(normal, normal, k)), normal[k]);
    const double half = length * (length + normal[k]);
    // The column is already zero from row k on, and dividing by half would fail.
    if (half == 0)
        return;
    normal[k] += length;
    for (qsizetype j = k; j < columns.size(); ++j) {
        const double factor = product(columns[j], normal, k) / half;
        for (qsizetype i = k; i < normal.size(); ++i)
            columns[j][i] -= factor * normal[i];
    }
}

// Coefficients by rising powers. Nothing when the points determine none.
std::optional<QList<double>> leastSquares(const QList<double> &x, const QList<double> &y, int degree) {
    QList<Column> columns{Column(x.size(), 1)};
    for (int power = 1; power <= degree; ++power) {
        columns << columns.last();
        for (qsizetype i = 0; i < x.size(); ++i)
            columns.last()[i] *= x[i];
    }
    // The values go last, so that each reflection turns them together with the powers.
    columns << y;
    QList<double> coefficients(degree + 1);
    for (int k = 0; k <= degree; ++k) {
        const double before = std::sqrt(product(columns[k], columns[k], 0));
        reflect(columns, k);
        constexpr double nothing = 1e-12;
        // Reflections keep a column's length, so a tiny diagonal means that the column depends on
        // the earlier ones, as when all dates are equal. The negated comparison also rejects NaN.
        if (!(std::abs(columns[k][k]) > before * nothing))
            return {};
    }
    // Solves from the highest power down, as each row needs the coefficients of the higher powers.
    for (int k = degree; k >= 0; --k) {
        double value = columns.last()[k];
        for (int l = k + 1; l <= degree; ++l)
            value -= columns[l][k] * coefficients[l];
        coefficients[k] = value / columns[k][k];
    }
    return coefficients;
}

double valueAt(const QList<double> &coefficients, double x) {
    double value = 0;
    for (auto coefficient = coefficients.rbegin(); coefficient != coefficients.rend(); ++coefficient)
        value = value * x + *coefficient;
    return value;
}

// Those of p(x * factor + shift).
QList<double> substituted(const QList<double> &coefficients, double factor, double shift) {
    QList<double> result(coefficients.size(), 0);
    for (auto coefficient = coefficients.rbegin(); coefficient != coefficients.rend(); ++coefficient) {
        // Runs downwards because each step needs the old value of the next lower power. For 1 + 2x
        // with factor 3 and shift 4, the result goes from 2 to 9 + 6x.
        for (qsizetype power = result.size() - 1; power > 0; --power)
            result[power] = result[power] * shift + result[power - 1] * factor;
        result[0] = result[0] * shift + *coefficient;
    }
    return result;
}

} // namespace

std::optional<PLMC::Fit> PLMC::fit(int degree, Series &series) {
    const qsizetype count = series.dates.size();
    // The series stays unchanged when the fit gives nothing.
    if (count < degree + 2 || series.values.size() < count)
        return {};
    const auto [first, last] = std::minmax_element(series.dates.begin(), series.dates.end());
    const QDateTime start = series.start.isValid() ? std::min(series.start, *first) : *first;
    const QDateTime end = std::max(series.end, *last);
    // Seconds since a far start differ in their last digits only: the middle of the series is the better
    // origin.
    const double span = std::max<double>(1, double(first->secsTo(*last))) / 2;
    // Puts the first date at -1 and the last at 1. The span is at least half a second, so equal
    // dates don't divide by zero.
    const double middle = double(start.secsTo(*first)) + 1 + span;
    const auto place = [=](const QDateTime &date) {
        return (double(start.secsTo(date)) + 1 - middle) / span;
    };

    QList<double> x;
    for (const QDateTime &date : std::as_const(series.dates))
        x << place(date);
    const auto coefficients = leastSquares(x, series.values.first(count), degree);
    if (!coefficients)
        return {};
    series.start = start;
    series.end = end;
    Fit fit;
    // Copies all it needs, so it can be called after this function has returned and the series has
    // changed.
    fit.valueAt = [=](const QDateTime &date) { return valueAt(*coefficients, place(date)); };
    double squares = 0;
    for (qsizetype i = 0; i < count; ++i) {
        fit.values << valueAt(*coefficients, x[i]);
        squares += std::pow(series.values[i] - fit.values[i], 2);
    }
    fit.error = std::sqrt(squares / double(count));
    // The scaled place of a time t is t / span - middle / span, which is undone here before the
    // order is reversed.
    fit.coefficients = substituted(*coefficients, 1 / span, -middle / span);
    std::reverse(fit.coefficients.begin(), fit.coefficients.end());
    fit.coefficients << 0;
    return fit;
}

std::optional<PLMC::Estimation> PLMC::Estimate(int highestDegree, Series &series, const QDateTime &date) {
    std::optional<Estimation> best;
    for (int degree = std::min(1, highestDegree); degree <= highestDegree; ++degree) {
        const std::optional<Fit> next = fit(degree, series);
        // One degree that can't be fitted ends the search with nothing, even if a lower one
        // succeeded. The series thus needs two points more than the highest degree.
        if (!next)
            return {};
        // On equal errors the lower degree stays.
        if (!best || next->error < best->fit.error)
            best = {degree, next->valueAt(date), *next};
    }
    return best;
}
