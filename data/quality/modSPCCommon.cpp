#include "data/quality/modSPCCommon.h"

#include <algorithm>
#include <iterator>

namespace {

struct Factors {
    float d3;
    float d4;
};
// From samples of two values on; the last row is for all that are larger.
constexpr Factors factors[] = {{0, 3.267F},      {0, 2.575F},      {0, 2.282F},      {0, 2.114F},
                               {0, 2.004F},      {0.076F, 1.924F}, {0.136F, 1.864F}, {0.184F, 1.816F},
                               {0.223F, 1.777F}, {0.256F, 1.744F}, {0.283F, 1.717F}, {0.307F, 1.693F},
                               {0.328F, 1.672F}, {0.347F, 1.653F}, {0.363F, 1.637F}, {0.378F, 1.622F},
                               {0.391F, 1.609F}, {0.404F, 1.596F}, {0.415F, 1.585F}, {0.425F, 1.575F},
                               {0.435F, 1.565F}, {0.443F, 1.557F}, {0.452F, 1.548F}, {0.459F, 1.541F}};

const Factors &factorsFor(int sampleSize) {
    constexpr int last = int(std::size(factors)) - 1;
    return factors[sampleSize < 1 ? last : std::clamp(sampleSize - 2, 0, last)];
}

} // namespace

float modSPCCommon::FactorD3(int sampleSize) {
    return factorsFor(sampleSize).d3;
}
float modSPCCommon::FactorD4(int sampleSize) {
    return factorsFor(sampleSize).d4;
}
