#include "console/counterDifference.h"

#include <cmath>

// To 9 decimals; larger numbers have fewer anyway.
static double rounded(double number) {
    constexpr double scale = 1e9, precise = 9e6;
    return std::abs(number) < precise ? std::round(number * scale) / scale : number;
}

double modCentralWin::CounterDifference(double current, double previous, double modulus, bool zeroOnAnomaly) {
    current = rounded(current);
    previous = rounded(previous);
    if (current >= previous)
        return current - previous;
    if (modulus >= previous)
        return modulus - previous + current;
    return zeroOnAnomaly ? 0 : current;
}
