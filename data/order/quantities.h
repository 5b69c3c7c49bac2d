// Comparing quantities that were added up and typed: 100.3 less 30.1 is 70.2, whatever computers make of it.
#pragma once
#include <algorithm>
#include <cmath>

namespace quantities {

constexpr double rounding = 1e-9; // of what is compared

inline bool isSame(double one, double other) {
    return std::abs(one - other) <= rounding * std::max(std::abs(one), std::abs(other));
}
// What is left; a rest of rounding is nothing.
inline double difference(double whole, double part) {
    constexpr double parts = 1e9;
    return isSame(whole, part) ? 0 : std::round((whole - part) * parts) / parts;
}

} // namespace quantities
