/*
 * Converts colours between bytes for red, green and blue and the hue, lightness and saturation of
 * Hls. The two directions mirror each other: 255, 0, 51 becomes hue -0.2, lightness 0.5 and
 * saturation 1, and HLSToRGB turns that back into the same bytes.
 */
#include "console/vision/imaging/mHLS_RGB.h"
#include "console/vision/imaging/mMath.h"

namespace console::mHLS_RGB {

Hls RGBToHLS(Rgb color) {
    const auto red = float(color.red / 255.0), green = float(color.green / 255.0),
               blue = float(color.blue / 255.0);
    const double highest = Max3(red, green, blue), lowest = Min3(red, green, blue);
    Hls result{.lightness = float((highest + lowest) / 2)};
    const double range = highest - lowest;
    // A grey has no range to divide by, so hue and saturation stay 0.
    if (range == 0)
        return result;
    result.saturation =
        float(result.lightness <= 0.5F ? range / (highest + lowest) : range / (2 - highest - lowest));
    // Red is asked first, so a tie of red and blue gives hue -1 and not 5.
    if (red == highest)
        result.hue = float((double(green) - blue) / range);
    else if (green == highest)
        result.hue = float(2 + (double(blue) - red) / range);
    else
        result.hue = float(4 + (double(red) - green) / range);
    return result;
}

Rgb HLSToRGB(Hls color) {
    const auto [hue, lightness, saturation] = color;
    float red = lightness, green = lightness, blue = lightness;
    if (saturation != 0) {
        const float low =
            lightness <= 0.5F ? (1 - saturation) * lightness : lightness - (1 - lightness) * saturation;
        // high and low lie equally far from the lightness, so their mean gives it back.
        const float high = 2 * lightness - low;
        const float range = high - low;
        red = green = blue = low;
        // The nearest of 0, 2 and 4 names the strongest channel. The distance to it raises the
        // middle one, and its sign tells which of the other two that is.
        if (hue < 1) {
            red = high;
            (hue < 0 ? blue : green) += range * std::abs(hue);
        } else if (hue < 3) {
            green = high;
            (hue < 2 ? red : blue) += range * std::abs(hue - 2);
        } else {
            blue = high;
            (hue < 4 ? green : red) += range * std::abs(hue - 4);
        }
    }
    return {mMath::ToLong(double(red) * 255), mMath::ToLong(double(green) * 255),
            mMath::ToLong(double(blue) * 255)};
}

float Max3(float a, float b, float c) {
    return std::max({a, b, c});
}

float Min3(float a, float b, float c) {
    return std::min({a, b, c});
}

} // namespace console::mHLS_RGB
