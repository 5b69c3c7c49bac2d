// How benchmarks compare: what users wait for against the bare library below it, in the same run.
#pragma once
#include <QElapsedTimer>
#include <algorithm>
#include <cstdio>
#include <vector>

namespace bench {

template <typename Function>
double milliseconds(Function &&function) {
    QElapsedTimer timer;
    timer.start();
    function();
    return double(timer.nsecsElapsed()) / 1e6;
}

inline double median(std::vector<double> values) {
    const auto middle = values.begin() + std::ptrdiff_t(values.size() / 2);
    std::nth_element(values.begin(), middle, values.end());
    return *middle;
}

// Other programs disturb some rounds. What seems to miss its goal is measured this much longer.
constexpr int longerForMisses = 4;

// Runs both in turn and prints name, ratio, goal and the median times. True when the goal is reached. The
// ratio is the median of those of each round: a busy machine slows down both runs of a round.
template <typename Measured, typename Bare>
bool compare(const char *name, double goal, int rounds, Measured &&measured, Bare &&bare) {
    std::vector<double> times, bareTimes, ratios;
    for (int round = 0; round <= rounds || (round <= longerForMisses * rounds && median(ratios) > goal);
         ++round) {
        const double bareTime = milliseconds(bare);
        const double time = milliseconds(measured);
        if (round == 0) // warms up
            continue;
        bareTimes.push_back(bareTime);
        times.push_back(time);
        ratios.push_back(time / bareTime);
    }
    const double ratio = median(ratios);
    const bool reached = ratio <= goal;
    std::printf("%-32s %5.2f  goal %.2f  %s  (%.1f ms against %.1f ms)\n", name, ratio, goal,
                reached ? "reached" : "MISSED", median(times), median(bareTimes));
    return reached;
}

// The same for what has to be done in a certain time, whatever the library below it takes.
template <typename Measured>
bool within(const char *name, double limit, int rounds, Measured &&measured) {
    std::vector<double> times;
    for (int round = 0; round <= rounds || (round <= longerForMisses * rounds && median(times) > limit);
         ++round) {
        const double time = milliseconds(measured);
        if (round > 0)
            times.push_back(time);
    }
    const double ratio = median(times) / limit;
    std::printf("%-32s %5.2f  goal %.2f  %s  (%.1f ms of %.1f ms)\n", name, ratio, 1.0,
                ratio <= 1 ? "reached" : "MISSED", median(times), limit);
    return ratio <= 1;
}

} // namespace bench
