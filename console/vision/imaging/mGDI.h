// Pixels on their way between picture boxes and operations, and what detection areas find in them.
#pragma once
#include "console/vision/AreaSet.h"
#include "console/vision/imaging/ImageBits.h"

namespace console {

// What the picture objects of all windows work on: who begins with a picture ends with it, before another
// window has its turn.
inline ImageBits SharedImageBits;

namespace mGDI {

constexpr int ScanLineBytes(int width) {
    return (3 * width + 3) & ~3;
}

// False without a picture, and the bits stay.
bool GetImageBits(const ui::PictureBox &box, ImageBits &bits);
// Draws them at the top left corner, pixel for pixel. False when there are none.
bool SetImageBits(ui::PictureBox &box, const ImageBits &bits);
// Red in the lowest byte, also for colours of the system; -1 for what is no colour.
int TranslateColor(int color);

// The reference picture of a window: the shared one's size, and of each pixel the first byte.
void SizeLikeSharedImage(ImageBits &reference);
void CopyFirstChannel(ImageBits &reference, int width, int height);

// Sums up the places of all pixels in the area that are not white. Another pattern, another value.
double AreaValue(const AreaSet &areas, int index, const ImageBits &reference, int width, int height);
// Asks one area after the other: a required one that fails gives false at once, another one that holds gives
// true. When nothing has decided, true if there was a required one.
bool EvaluateAreas(const AreaSet &areas, const ImageBits &reference, int width, int height);

} // namespace mGDI
} // namespace console
