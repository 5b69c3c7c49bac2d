// Colours as whole numbers of hue, luminance and saturation, each from 0 to 240.
#pragma once

namespace ui {

struct Hls {
    int hue = 0;
    int luminance = 0;
    int saturation = 0;
};

// Of a 32-bit colour, red in the lowest byte.
Hls toHls(int color);
// A luminance outside the range counts as its end.
int fromHls(Hls color);

} // namespace ui
