// Colours as hue, lightness and saturation.
#pragma once

namespace console::mHLS_RGB {

struct Hls {
    float hue = 0; // in sextants: 0 red, 2 green, 4 blue; from -1 to 5
    float lightness = 0;
    float saturation = 0;
};
struct Rgb {
    int red = 0;
    int green = 0;
    int blue = 0;
};

Hls RGBToHLS(Rgb color);
// Not limited to 0 to 255 when the hue lies outside its range.
Rgb HLSToRGB(Hls color);

float Max3(float a, float b, float c);
float Min3(float a, float b, float c);

// Whether filters may change the luminance alone (platform/ui/hls.h).
constexpr bool IsColorAdjustLumaAvailable() {
    return true;
}

} // namespace console::mHLS_RGB
