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

// Runs both in turn and prints name, ratio of the medians, goal and the times. True when the goal is reached.
template <typename Measured, typename Bare>
bool compare(const char *name, double goal, int rounds, Measured &&measured, Bare &&bare) {
    std::vector<double> times, bareTimes;
    for (int round = 0; round <= rounds; ++round) {
        const double bareTime = milliseconds(bare);
        const double time = milliseconds(measured);
        if (round == 0) // warms up
            continue;
        bareTimes.push_back(bareTime);
        times.push_back(time);
    }
    const auto median = [](std::vector<double> &values) {
        std::nth_element(values.begin(), values.begin() + qptrdiff(values.size() / 2), values.end());
        return values[values.size() / 2];
    };
    const double time = median(times);
    const double bareTime = median(bareTimes);
    const bool reached = time / bareTime <= goal;
    std::printf("%-32s %5.2f  goal %.2f  %s  (%.1f ms against %.1f ms)\n", name, time / bareTime, goal,
                reached ? "reached" : "MISSED", time, bareTime);
    return reached;
}

} // namespace bench
