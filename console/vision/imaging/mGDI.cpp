/*
 * Moves pixels between picture boxes and ImageBits buffers and turns detection areas into a yes or
 * no. A reference picture comes from SharedImageBits in two steps: SizeLikeSharedImage gives the
 * buffer its size, then CopyFirstChannel fills it. EvaluateAreas takes one number for each area
 * from AreaValue and compares it with the area's threshold. The loops run over the width and
 * height of the caller, not of the buffer, so demandInside compares the two before a pixel is
 * touched.
 */
#include "console/vision/imaging/mGDI.h"
#include "console/vision/imaging/mMath.h"
#include "platform/RunTimeError.h"

using namespace Qt::StringLiterals;

namespace console::mGDI {
namespace {

// Bytes from pixel to pixel; the narrowest pictures have lines of 4 bytes a pixel.
int pixelStep(int width) {
    if (width < 1)
        throw RunTimeError(RunTimeError::DivisionByZero, u"Division by zero"_s);
    // Width 3 has lines of 12 bytes, so the step is 4; width 5 has 16 bytes, and 3.2 rounds to 3.
    return mMath::ToLong(double(ScanLineBytes(width)) / width);
}

// lastByte is the offset of the first byte of the last pixel, the furthest one that the loops
// touch in a line.
void demandInside(const ImageBits &bits, int lastByte, int firstLine, int lastLine) {
    if (lastByte >= bits.lineBytes() || firstLine < 0 || lastLine >= bits.height())
        throw RunTimeError(RunTimeError::SubscriptOutOfRange, u"Subscript out of range"_s);
}

} // namespace

bool GetImageBits(const ui::PictureBox &box, ImageBits &bits) {
    const QPixmap picture = box.picture();
    if (picture.isNull())
        return false;
    bits = ImageBits(picture.toImage());
    return true;
}

bool SetImageBits(ui::PictureBox &box, const ImageBits &bits) {
    if (bits.isEmpty())
        return false;
    box.drawPicture(QPixmap::fromImage(bits.toImage()), {}, QRectF(0, 0, bits.width(), bits.height()));
    return true;
}

int TranslateColor(int color) {
    constexpr int colorsOfSystem = 0x1F;
    // System colours are negative as int. The comparison is strict, so the colour for 0x1F itself
    // already gives -1.
    const bool isOfSystem = color < 0 && color < ui::systemColor(colorsOfSystem);
    return isOfSystem || (color >= 0 && color <= 0xFFFFFF) ? ui::fromQColor(ui::toQColor(color)) : -1;
}

void SizeLikeSharedImage(ImageBits &reference) {
    reference = ImageBits(SharedImageBits.width(), SharedImageBits.height());
}

void CopyFirstChannel(ImageBits &reference, int width, int height) {
    const int step = pixelStep(width);
    // Both buffers are checked before the first write, so a wrong size leaves the reference as it
    // was.
    demandInside(SharedImageBits, step * (width - 1), 0, height - 1);
    demandInside(reference, step * (width - 1), 0, height - 1);
    for (int y = 0; y < height; ++y) {
        const uchar *from = SharedImageBits.line(y);
        uchar *to = reference.line(y);
        for (int x = 0; x < step * width; x += step)
            to[x] = from[x];
    }
}

double AreaValue(const AreaSet &areas, int index, const ImageBits &reference, int width, int height) {
    if (index < 0 || index >= areas.size())
        throw RunTimeError(RunTimeError::SubscriptOutOfRange, u"Subscript out of range"_s);
    const DetectionArea &area = areas[index];
    // All four edges belong to the area: at width 100, x1 = 0.25 and x2 = 0.75 give columns 25 to
    // 74.
    const int left = mMath::ToLong(width * area.x1), right = mMath::ToLong(width * area.x2 - 1);
    const int top = mMath::ToLong(height * area.y1), bottom = mMath::ToLong(height * area.y2 - 1);
    // An empty area counts 0 and has to leave before pixelStep, which throws for width 0.
    if (right < left || bottom < top)
        return 0;
    const int step = pixelStep(width);
    if (left < 0 || top < 0 || right >= width || bottom >= height)
        throw RunTimeError(RunTimeError::SubscriptOutOfRange, u"Subscript out of range"_s);
    demandInside(reference, step * right, height - 1 - bottom, height - 1 - top);
    qint64 sum = 0;
    for (int y = top; y <= bottom; ++y) {
        // The sum counts y from the opposite end of the buffer: y = 0 reads line height - 1.
        const uchar *line = reference.line(height - 1 - y);
        for (int x = left; x <= right; ++x) {
            // Each place has a number of its own: at height 10, x = 3 and y = 4 add 34. The sum
            // needs 64 bits, as large areas exceed an int.
            if (line[step * x] != 255)
                sum += qint64(x) * height + y;
        }
    }
    return double(sum);
}

// Thresholds in use rely on it: at the threshold a required area fails and another one holds.
bool EvaluateAreas(const AreaSet &areas, const ImageBits &reference, int width, int height) {
    bool result = false;
    // The order of the areas matters: an optional area that holds gives true before a later
    // required one is asked. Without areas the result is false.
    for (int i = 0; i < areas.size(); ++i) {
        const DetectionArea &area = areas[i];
        const double value = AreaValue(areas, i, reference, width, height);
        if (area.AndOr) {
            if (area.LowGreat ? value >= area.Threshold : value <= area.Threshold)
                return false;
            result = true;
        } else if (area.LowGreat ? value <= area.Threshold : value >= area.Threshold) {
            return true;
        }
    }
    return result;
}

} // namespace console::mGDI
