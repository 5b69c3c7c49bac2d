/*
 * Converts 32-bit colours to hue, luminance and saturation and back in whole numbers. Each step
 * rounds, so a colour may come back slightly changed.
 */
#include "platform/ui/hls.h"

#include <algorithm>

namespace ui {
namespace {

constexpr int range = 240; // a full turn of the hue, too
constexpr int sextant = range / 6;
constexpr int white = 255;
constexpr int hueOfGrey = range * 2 / 3;

// Halves go up.
constexpr int divided(int value, int by) {
    // Holds for values from zero up, as division cuts towards zero.
    return (value + by / 2) / by;
}

int channelOf(int hue, int low, int high) {
    hue = (hue + range) % range;
    // Over the hue, a channel climbs from 0 to 40, stays full up to 120, falls until 160 and then
    // rests at its lowest.
    const int rising = hue < sextant ? hue : hue < 3 * sextant ? sextant : std::max(4 * sextant - hue, 0);
    return divided((low + divided((high - low) * rising, sextant)) * white, range);
}

} // namespace

Hls toHls(int color) {
    const int red = color & 0xFF, green = color >> 8 & 0xFF, blue = color >> 16 & 0xFF;
    const int highest = std::max({red, green, blue}), lowest = std::min({red, green, blue});
    const int sum = highest + lowest, difference = highest - lowest;
    const int luminance = divided(sum * range, 2 * white);
    if (difference == 0)
        return {hueOfGrey, luminance, 0};
    // Neither divisor can be zero here: black and white have no difference and have returned
    // above.
    const int saturation = divided(difference * range, luminance <= range / 2 ? sum : 2 * white - sum);
    const auto distance = [=](int channel) { return divided((highest - channel) * sextant, difference); };
    int hue = 0;
    // For magenta, red and blue are both highest and red decides: 0 - 40 gives -40, which the last
    // line turns into 200.
    if (red == highest)
        hue = distance(blue) - distance(green);
    else if (green == highest)
        hue = range / 3 + distance(red) - distance(blue);
    else
        hue = 2 * range / 3 + distance(green) - distance(red);
    return {hue < 0 ? hue + range : hue, luminance, saturation};
}

int fromHls(Hls color) {
    const int luminance = std::clamp(color.luminance, 0, range);
    if (color.saturation == 0)
        return luminance * white / range * 0x010101;
    const int high = luminance <= range / 2
                         ? divided(luminance * (range + color.saturation), range)
                         : luminance + color.saturation - divided(luminance * color.saturation, range);
    const int low = 2 * luminance - high;
    // Red and blue read the same curve a third of a turn ahead and behind; channelOf() wraps the
    // hues that leave the range.
    return channelOf(color.hue + range / 3, low, high) | channelOf(color.hue, low, high) << 8 |
           channelOf(color.hue - range / 3, low, high) << 16;
}

} // namespace ui
