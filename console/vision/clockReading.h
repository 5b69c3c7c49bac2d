// Seconds since midnight, as estimates of times in a picture use them.
#pragma once
#include "console/counterDifference.h"
#include "platform/clock.h"

namespace console {

inline float clockReading() {
    return float(clockwork::millisecondsToday() / 1000.0);
}

// Across midnight longer than any limit: what was measured begins anew.
inline float elapsed(float later, float earlier) {
    constexpr double wrap = 4294967296;
    return later >= earlier ? later - earlier
                            : float(modCentralWin::CounterDifference(later, earlier, wrap, false));
}

} // namespace console
