/*
 * Counts how often each brightness occurs and maps the bytes accordingly. From the 256 bins of
 * countOf, StretchHisto derives a lower end and a scale, EqualizeHisto a table of new values. The
 * same mapping then goes for the bytes of all channels. Only EqualizeHisto sends progress signals.
 */
#include "console/vision/imaging/cHistogram.h"
#include "console/vision/imaging/mMath.h"

#include <cmath>
#include <optional>

namespace console {

cHistogram::Counts cHistogram::countOf(const ImageBits &picture, int values) const {
    demandPicture(picture);
    const std::vector<uchar> &bytes = picture.bytes();
    Counts counts;
    const size_t step = m_bpp < 4 ? 1 : 3;
    const auto valueOf = [step, values](const uchar *pixel) -> int {
        if (step == 1)
            return *pixel;
        switch (values) {
        case Blue:
        case Green:
        case Red:
            return pixel[values];
        case Average:
            // Adding 1 rounds to the nearest: a sum of 5 gives 2, a sum of 4 gives 1.
            return (pixel[0] + pixel[1] + pixel[2] + 1) / 3;
        case Largest:
            return std::max({pixel[0], pixel[1], pixel[2]});
        default:
            return 0;
        }
    };
    // One pixel after the other, across the ends of the lines and the bytes that fill them up.
    counts.total = int(bytes.size() / step);
    for (int i = 0; i < counts.total; ++i)
        ++counts.bins[size_t(valueOf(&bytes[size_t(i) * step]))];
    return counts;
}

void cHistogram::StretchHisto(ImageBits &picture, int delta, float &stretchFactor, int values) {
    // Put this way, the test turns NaN into 1 as well. The caller's variable changes too.
    if (!(stretchFactor >= 0 && stretchFactor <= 1))
        stretchFactor = 1;
    const Counts counts = countOf(picture, values);
    // Black pixels count in the total alone.
    const auto percentile = [&counts](int percent) -> std::optional<int> {
        const auto fraction = float(percent / 100.0);
        int sum = 0;
        // Looks for the first brightness at which the share counted so far exceeds the percentage.
        // If half the picture is black, the sum stays within 50 percent and there is no result for
        // 95.
        for (int value = 1; value <= 255; ++value) {
            sum += counts.bins[size_t(value)];
            if (float(double(sum) / counts.total) > fraction)
                return value;
        }
        return {};
    };
    const auto brightest = [&counts] {
        int value = 255;
        while (value > 0 && counts.bins[size_t(value)] == 0)
            --value;
        return value;
    };
    const int low = percentile(delta).value_or(0);
    const int high = percentile(mMath::ToLong(100.0 - delta)).value_or(brightest());
    const int range = high - low;
    // With low 50, high 150 and a factor of 1 the new range is 155 + 100 = 255 and the scale 2.55:
    // 50 becomes 0, 150 becomes 255. A factor of 0.5 gives a range of 177.
    const int newRange = int(std::floor(double(stretchFactor) * (255 - range))) + range;
    // Where low is not below high, nothing is divided and the bytes just sink by low.
    const double scale = low < high ? float(double(newRange) / range) : 1;
    for (uchar &byte : picture.bytes())
        byte = mMath::ClampByte(mMath::ToLong(scale * (byte - low)));
}

void cHistogram::EqualizeHisto(ImageBits &picture, int values) {
    const qint64 start = clockwork::tickCount();
    const Counts counts = countOf(picture, values);
    std::array<uchar, 256> equalized{};
    qint64 sum = 0;
    for (size_t value = 0; value < equalized.size(); ++value) {
        sum += counts.bins[value];
        // The product needs 64 bits from about 8.4 million pixels on. If a quarter of all pixels
        // lie at or below a value, it becomes 63.75, rounded to 64.
        equalized[value] = mMath::ClampByte(mMath::ToLong(double(sum * 255) / counts.total));
    }
    const int lastByte = picture.lineBytes() - 1;
    run(
        {lastByte, 0, lastByte, 1, 45},
        [&](int x) {
            for (int y = 0; y < picture.height(); ++y)
                picture.line(y)[x] = equalized[picture.line(y)[x]];
        },
        [] {}, start);
}

} // namespace console
