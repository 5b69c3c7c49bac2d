// Spreads the brightness of a picture over the whole range.
#pragma once
#include "console/vision/imaging/PictureWork.h"

#include <array>

namespace console {

class cHistogram : public PictureWork {
public:
    // What is counted of a pixel; of bytes that are pixels themselves it is the byte.
    enum Values { Blue = 0, Green = 1, Red = 2, Average = 3, Largest = 4 };

    // Up to 3 each byte is a pixel.
    int BPP() const { return m_bpp; }
    void setBPP(int value) { m_bpp = value; }

    // Gives up so many percent of the darkest and of the brightest pixels. A factor outside 0 to 1 becomes 1.
    void StretchHisto(ImageBits &picture, int delta, float &stretchFactor, int values);
    // Each brightness gets as much of the range as it has pixels.
    void EqualizeHisto(ImageBits &picture, int values);

private:
    struct Counts {
        std::array<int, 256> bins{};
        int total = 0;
    };
    Counts countOf(const ImageBits &picture, int values) const;

    int m_bpp = 4;
};

} // namespace console
