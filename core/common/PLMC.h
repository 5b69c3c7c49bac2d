// Fits a polynomial in time to a series of values, by least squares.
#pragma once
#include <QDateTime>
#include <QList>
#include <functional>
#include <optional>

namespace PLMC {

struct Series {
    QList<QDateTime> dates;
    QList<double> values; // one each
    // Where time begins, and the end; both are widened to the series.
    QDateTime start;
    QDateTime end;
};
struct Fit {
    QList<double> values;       // of the polynomial, one for each date
    QList<double> coefficients; // by seconds, where the start is 1; highest power first, and a 0 behind them
    double error = 0;           // root of the mean square
    std::function<double(const QDateTime &date)> valueAt;
};
// Nothing for too few points (two more than the degree are needed) or when they determine no polynomial.
std::optional<Fit> fit(int degree, Series &series);

struct Estimation {
    int degree = 0; // the one that fits best
    double value = 0;
    Fit fit;
};
// Follows the best polynomial up to a degree to another date.
std::optional<Estimation> Estimate(int highestDegree, Series &series, const QDateTime &date);

} // namespace PLMC
