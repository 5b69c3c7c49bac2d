// Finds the pixels of a preview that become brighter and darker once in a machine's cycle.
#pragma once
#include "platform/ui/PictureBox.h"

#include <vector>

namespace console {

class CycleDetector {
public:
    // All pixels begin anew. Cycles are in milliseconds.
    void AutoProcessInit(int width, int height, float cycle, float longestCycle);
    // Looks at the picture now; the first time for cycles of 5 seconds, of 7 at most. How many pixels have
    // completed one.
    int AutoProcess(const ui::PictureBox &preview);

private:
    struct Pixel {
        int highest = 0;
        int lowest = 0;
        float start = 0;
        float highestAt = 0; // -1 as long as there was nothing higher since the start
        float lowestAt = 0;
    };
    bool hasCompleted(const Pixel &pixel) const;

    int m_width = 0;
    int m_height = 0;
    float m_cycle = 0; // seconds
    float m_longestCycle = 0;
    std::vector<Pixel> m_pixels;
    bool m_isFirst = true;
};

} // namespace console
