/*
 * Rounds, narrows and computes for the operations on pictures, and raises an Overflow error where
 * a result does not fit.
 */
#include "console/vision/imaging/mMath.h"
#include "platform/RunTimeError.h"

#include <cmath>

using namespace Qt::StringLiterals;

namespace console::mMath {

int ToLong(double value) {
    const double whole = std::nearbyint(value);
    // Written as a negation so that NaN, which fails both comparisons, throws too.
    if (!(whole >= std::numeric_limits<int>::min() && whole <= std::numeric_limits<int>::max()))
        throw RunTimeError(RunTimeError::Overflow, u"Overflow"_s);
    return int(whole);
}

uchar ToByte(int value) {
    if (value < 0 || value > 255)
        throw RunTimeError(RunTimeError::Overflow, u"Overflow"_s);
    return uchar(value);
}

double PolarAngle(double y, double x) {
    if (x == 0 && y == 0)
        return 0;
    // atan covers the right half only, so pi is added on the left: -1, -1 gives 5/4 pi.
    return std::atan(y / (x == 0 ? 0.0001 : x)) + (x < 0 ? pi : 0);
}

float BesselJ1(float x) {
    constexpr double smallest = 1e-8;
    const double square = std::pow(double(x) / 2, 2);
    double sum = 0, power = 1, factorial = 1, nextFactorial = 1, term = 1;
    for (int k = 1; std::abs(term) > smallest; ++k) {
        power *= -square;
        factorial *= k;
        nextFactorial *= k + 1;
        term = power / factorial / nextFactorial;
        if (!std::isfinite(term))
            throw RunTimeError(RunTimeError::Overflow, u"Overflow"_s);
        // The term for k = 0 is 1 and is added at the end. For x = 2 the sum begins with -1/2 +
        // 1/12.
        sum += term;
    }
    return float(double(x) / 2 * (1 + sum));
}

} // namespace console::mMath
