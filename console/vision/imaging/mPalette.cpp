/*
 * Keeps the shared PaletteTable and finds the nearest entry in it for a colour. InitPalette has to
 * run before a search; on the black table each search gives 1.
 */
#include "console/vision/imaging/mPalette.h"

#include <cstdlib>

namespace console::mPalette {

void InitPalette() {
    static bool isFilled = false;
    if (!isFilled)
        BuildDefaultPalette();
    isFilled = true;
}

void BuildDefaultPalette() {
    // Red changes fastest, so 125 entries are written and pure red is the fifth.
    constexpr std::array levels{0, 64, 128, 192, 255};
    auto entry = PaletteTable.begin();
    for (const int blue : levels) {
        for (const int green : levels) {
            for (const int red : levels)
                *entry++ = {red, green, blue};
        }
    }
}

int NearestPaletteIndex(int red, int green, int blue) {
    // No two colours of bytes differ by more than 765. The strict comparison below keeps the first
    // of equals.
    int best = 1, bestDistance = 3 * 255;
    for (int i = 0; i < int(PaletteTable.size()) && bestDistance > 0; ++i) {
        const mHLS_RGB::Rgb &entry = PaletteTable[size_t(i)];
        const int distance =
            std::abs(red - entry.red) + std::abs(green - entry.green) + std::abs(blue - entry.blue);
        if (distance < bestDistance) {
            bestDistance = distance;
            best = i + 1;
        }
    }
    return best;
}

} // namespace console::mPalette
