// Arithmetic on the 32-bit colours of the controls.
#pragma once

struct RGBParts {
    int red, green, blue;
};

// Of the colour's number without its sign.
RGBParts SplitRGB(int color);
// 0 (black) to 255 (white), as the eye weighs the parts.
int ColorLuminance(int color);
// alpha 255 gives the first colour, 0 the second; colours of the system become plain ones.
int BlendColors(int color1, int color2, int alpha);
