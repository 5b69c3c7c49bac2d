// The colours that pictures with few of them are made of.
#pragma once
#include "console/vision/imaging/mHLS_RGB.h"

#include <array>

namespace console::mPalette {

// Black until the first reduction.
inline std::array<mHLS_RGB::Rgb, 256> PaletteTable;

// Fills the table once: no display has a palette of its own any more.
void InitPalette();
// Five steps of each channel; the rest of the table stays black.
void BuildDefaultPalette();
// From 1, of the first one among equals.
int NearestPaletteIndex(int red, int green, int blue);

} // namespace console::mPalette
