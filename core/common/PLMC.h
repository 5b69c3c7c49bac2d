// Fits a polynomial in time to a series of values, by least squares.
#pragma once
#include <QDateTime>
#include <QList>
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
    QList<double> coefficients; // highest power first; one more, always 0, behind them
    double error = 0;           // root of the mean square
};
// Time counts in these units, the first one as 1: "s" seconds, "n" minutes, "h" hours, "d" days.
// Nothing for too few points (degree + 2 are needed) and for points that determine no polynomial.
std::optional<Fit> fit(const QString &interval, int degree, Series &series);

struct Estimation {
    int degree = 0; // that fits best
    double value = 0;
    Fit fit;
};
// Tries the degrees from 1 on and follows the best one to another date.
std::optional<Estimation> Estimate(const QString &interval, int highestDegree, Series &series,
                                   const QDateTime &date);

} // namespace PLMC
