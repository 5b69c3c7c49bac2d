#include "console/vision/CycleDetector.h"
#include "console/vision/clockReading.h"

#include <cmath>

namespace console {

void CycleDetector::AutoProcessInit(int width, int height, float cycle, float longestCycle) {
    m_width = width;
    m_height = height;
    m_cycle = cycle / 1000;
    m_longestCycle = longestCycle / 1000;
    m_pixels.assign(size_t(width) * size_t(height), {});
}

// Brightest and darkest moment lie in different halves of the cycle.
bool CycleDetector::hasCompleted(const Pixel &pixel) const {
    if (pixel.highestAt == -1 || pixel.lowestAt == -1 ||
        std::abs(pixel.lowestAt - pixel.highestAt) <= m_cycle / 2)
        return false;
    const float high = elapsed(pixel.highestAt, pixel.start), low = elapsed(pixel.lowestAt, pixel.start);
    const auto separates = [=](float mark) {
        return (high < mark && low > mark) || (high > mark && low < mark);
    };
    return separates(m_cycle / 2) || separates(m_longestCycle / 2);
}

int CycleDetector::AutoProcess(const ui::PictureBox &preview) {
    if (m_isFirst)
        AutoProcessInit(preview.width(), preview.height(), 5000, 7000);
    const QImage picture = preview.image().toImage().convertToFormat(QImage::Format_RGB32);
    const float now = clockReading();
    int completed = 0;
    auto pixel = m_pixels.begin();
    // The first column and line are left out, and those behind the last ones have no colour.
    for (int x = 1; x <= m_width; ++x) {
        for (int y = 1; y <= m_height; ++y, ++pixel) {
            const int color = picture.valid(x, y) ? ui::fromQColor(picture.pixelColor(x, y)) : -1;
            const bool isOver = m_isFirst || elapsed(now, pixel->start) > m_longestCycle;
            if (isOver || hasCompleted(*pixel)) {
                completed += !isOver;
                *pixel = {color, color, now, -1, -1};
                continue;
            }
            if (color > pixel->highest) {
                pixel->highest = color;
                pixel->highestAt = now;
            }
            if (color < pixel->lowest) {
                pixel->lowest = color;
                pixel->lowestAt = now;
            }
        }
    }
    m_isFirst = false;
    return completed;
}

} // namespace console
