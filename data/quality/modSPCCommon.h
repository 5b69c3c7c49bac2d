// The rules of control charts and of samples from lots. Values, limits and what is computed of them are of
// single precision: what equals a limit must not fall outside of it.
#pragma once
#include "data/quality/Spcd.h"

#include <optional>

namespace modSPCCommon {

// Published factors, by the number of values in a sample. The control limits of the averages lie so many
// times the mean range away from the mean; those of the ranges are so many times the mean range.
float FactorA2(int sampleSize);
float FactorD3(int sampleSize); // 0 up to 6 values: there is no lower limit
float FactorD4(int sampleSize);

// The average of some values; equal ones have exactly their own value as average.
float averageOf(const float *values, int count);

// The control limits of the averages, from samples that were taken, each with the factor of its size.
struct ControlLimits {
    float upper = 0;
    float lower = 0;
};
ControlLimits controlLimits(const QList<Spcd::Sample> &samples);

// Do the first seven averages show a run of six steps? Without a centre line they rise or fall with their
// index, else they lie above or below it. The one that ends a run begins no other.
enum Run : quint8 { NoRun, UpOrAbove, DownOrBelow };
Run SPCRunTest(const QList<float> &averages, std::optional<float> centreLine = {});

// How many samples a lot needs; small ones are measured piece by piece.
constexpr qint64 smallestSampledLot = 100;
int SPCSampleSize(qint64 lotQuantity);

// Undecided: a second sample of the same size tells.
enum Verdict : quint8 { Accepted, Undecided, Rejected };
struct Judgement {
    Verdict verdict = Accepted;
    int outside = 0; // averages above the upper or below the lower limit
};
Judgement SPCSamplingVerdict(float upper, float lower, int sampleSize, const QList<float> &averages);

} // namespace modSPCCommon
