/*
 * Takes colour numbers apart with red in the lowest byte, and weighs or mixes them.
 */
#include "controls/button/colors.h"
#include "platform/ui/colors.h"

RGBParts SplitRGB(int color) {
    // Widened first, as the smallest int has no positive counterpart in 32 bits; that one is
    // capped at 0x7FFFFFFF.
    const auto number = unsigned(std::min<qint64>(std::abs(qint64(color)), 0x7FFFFFFF));
    return {int(number & 0xFF), int(number >> 8 & 0xFF), int(number >> 16 & 0xFF)};
}

int ColorLuminance(int color) {
    const RGBParts parts = SplitRGB(color);
    return int(std::nearbyint(0.2126 * parts.red + 0.7152 * parts.green + 0.0722 * parts.blue));
}

int BlendColors(int color1, int color2, int alpha) {
    return ui::fromQColor(ui::mix(ui::toQColor(color1), ui::toQColor(color2), alpha / 255.0));
}
