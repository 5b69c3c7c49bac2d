/*
 * Computes control limits, runs and lot verdicts from the numbers it is given, without queries or
 * changing state. The sample size picks a row from one of two constant tables, factors for the
 * limits and plans for the verdicts. Averages are then compared with the limits or the centre line
 * that the caller hands in.
 */
#include "data/quality/modSPCCommon.h"

#include <algorithm>
#include <iterator>
#include <numeric>

namespace modSPCCommon {
namespace {

struct Factors {
    float a2;
    float d3;
    float d4;
};
// From samples of two values on; the last row is for all that are larger.
constexpr Factors factors[] = {
    {1.88F, 0, 3.267F},       {1.023F, 0, 2.575F},      {0.729F, 0, 2.282F},      {0.577F, 0, 2.114F},
    {0.483F, 0, 2.004F},      {0.419F, 0.076F, 1.924F}, {0.373F, 0.136F, 1.864F}, {0.337F, 0.184F, 1.816F},
    {0.308F, 0.223F, 1.777F}, {0.285F, 0.256F, 1.744F}, {0.266F, 0.283F, 1.717F}, {0.249F, 0.307F, 1.693F},
    {0.235F, 0.328F, 1.672F}, {0.223F, 0.347F, 1.653F}, {0.212F, 0.363F, 1.637F}, {0.203F, 0.378F, 1.622F},
    {0.194F, 0.391F, 1.609F}, {0.187F, 0.404F, 1.596F}, {0.18F, 0.415F, 1.585F},  {0.173F, 0.425F, 1.575F},
    {0.167F, 0.435F, 1.565F}, {0.162F, 0.443F, 1.557F}, {0.157F, 0.452F, 1.548F}, {0.153F, 0.459F, 1.541F}};

const Factors &factorsFor(int sampleSize) {
    constexpr int last = int(std::size(factors)) - 1;
    // Size 2 takes row 0, size 5 row 3, and from 25 on it is the last. Size 1 shares row 0, as its
    // range is the distance between two values; 0 or less gets the last row.
    return factors[sampleSize < 1 ? last : std::clamp(sampleSize - 2, 0, last)];
}

// How many samples may lie outside the limits, and how many reject the lot. Twice 30, 50 or 80 is what two
// samples have together.
struct Plan {
    int sampleSize;
    int accepted;
    int rejected;
};
constexpr Plan plans[] = {{50, 2, 5}, {60, 4, 5}, {80, 3, 7}, {100, 6, 7}, {160, 8, 9}};
constexpr Plan otherPlan{0, 1, 3};

const Plan &planFor(int sampleSize) {
    const auto *found = std::ranges::find(plans, sampleSize, &Plan::sampleSize);
    return found == std::end(plans) ? otherPlan : *found;
}

} // namespace

float FactorA2(int sampleSize) {
    return factorsFor(sampleSize).a2;
}
float FactorD3(int sampleSize) {
    return factorsFor(sampleSize).d3;
}
float FactorD4(int sampleSize) {
    return factorsFor(sampleSize).d4;
}

float averageOf(const float *values, int count) {
    // The 0.0 makes the sum a double, rounded to float only at the end. A count of 0 gives NaN, so
    // there must be at least one value.
    return float(std::accumulate(values, values + count, 0.0) / count);
}

ControlLimits controlLimits(const QList<Spcd::Sample> &samples) {
    QList<float> averages, distances;
    for (const Spcd::Sample &sample : samples) {
        averages << sample.average;
        // Two samples of five with averages 10 and 12 and ranges 1 and 3 have the distances 0.577
        // and 1.731, on average 1.154: the limits are 12.154 and 9.846.
        distances << sample.range * FactorA2(sample.size);
    }
    const float mean = averageOf(averages.constData(), int(averages.size()));
    const float distance = averageOf(distances.constData(), int(distances.size()));
    return {mean + distance, mean - distance};
}

Run SPCRunTest(const QList<float> &averages, std::optional<float> centreLine) {
    constexpr int examined = 7;
    constexpr int steps = 6;
    if (averages.size() < examined)
        return NoRun;
    float reference = centreLine.value_or(averages[0]);
    Run run = NoRun;
    int count = 0;
    for (int i = centreLine ? 0 : 1; i < examined; ++i) {
        const float value = averages[i];
        const Run side = value > reference ? UpOrAbove : value < reference ? DownOrBelow : NoRun;
        if (run == NoRun || side == run) {
            run = side;
            count += side != NoRun;
        } else if (side != NoRun || centreLine) {
            run = NoRun;
            count = 0;
        }
        if (count == steps)
            return run;
        if (!centreLine)
            reference = value;
    }
    return NoRun;
}

int SPCSampleSize(qint64 lotQuantity) {
    // A lot of 99 is measured whole, one of 100 takes 30 samples.
    if (lotQuantity < smallestSampledLot)
        return int(lotQuantity);
    return lotQuantity <= 500 ? 30 : lotQuantity <= 3200 ? 50 : 80;
}

Judgement SPCSamplingVerdict(float upper, float lower, int sampleSize, const QList<float> &averages) {
    const Plan &plan = planFor(sampleSize);
    const auto outside =
        int(std::ranges::count_if(averages, [&](float value) { return value > upper || value < lower; }));
    // With 50 samples, 2 outside are accepted, 3 or 4 undecided and 5 rejected. For 60, 100 and
    // 160 the two numbers of the plan are neighbours, so a second sample leaves nothing undecided.
    return {outside >= plan.rejected ? Rejected : outside > plan.accepted ? Undecided : Accepted, outside};
}

} // namespace modSPCCommon
