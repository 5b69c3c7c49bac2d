// The ways of the filters through a picture.
#include "console/vision/imaging/cFilter.h"
#include "console/vision/imaging/mHLS_RGB.h"
#include "console/vision/imaging/mMath.h"
#include "platform/ui/hls.h"

using namespace Qt::StringLiterals;

namespace console {
namespace {

// The smallest or largest of all bytes around.
template <typename At>
int ranked(int half, int rank, At at) {
    int found = rank == cFilter::Maximum ? 0 : 255;
    for (int x = -half; x <= half; ++x) {
        for (int y = -half; y <= half; ++y)
            found = rank == cFilter::Maximum ? std::max(found, at(x, y)) : std::min(found, at(x, y));
    }
    return found;
}

// Adds up in double: one weight of 65535 times a byte of 255 is 16.7 million already, and a kernel
// may hold many large ones. Reads only as far as half, which may be less than the kernel covers.
template <typename At>
double weightedSum(const cFilter::Weights &kernel, int half, At at) {
    double sum = 0;
    for (int x = -half; x <= half; ++x) {
        for (int y = -half; y <= half; ++y)
            sum += double(at(x, y)) * kernel(x, y);
    }
    return sum;
}

} // namespace

void cFilter::Convolve(ImageBits &picture, int kernel, const QList<double> &ownWeights) {
    convolve(picture, kernel, false, ownWeights);
}

void cFilter::DeConvolve(ImageBits &picture, int kernel, const QList<double> &ownWeights) {
    convolve(picture, kernel, true, ownWeights);
}

// Edges and even larger numbers take the kernel that was used before.
void cFilter::convolve(ImageBits &picture, int kernel, bool reverse, const QList<double> &ownWeights) {
    // Other numbers change nothing and send no signals.
    if (kernel < Uniform || kernel > LastEdge)
        return;
    // May reduce the size, so the pass is chosen after it; the judge asks for half() at each call.
    PrepareKernel(kernel, reverse, ownWeights);
    const auto judge = [this](auto at) { return weighted(weightedSum(m_kernel, half(), at)); };
    if (worksOnLuminance())
        passLuminance(picture, judge);
    else
        passBytes(picture, m_bpp <= 3 ? 1 : 3, clockwork::tickCount(), judge);
}

void cFilter::RankFilter(ImageBits &picture, int rank) {
    if (rank == Mean)
        return Convolve(picture, Uniform);
    const auto judge = [this, rank](auto at) { return ranked(half(), rank, at); };
    // On luminance and on single bytes each rank but Maximum counts as Minimum. Pixels of three
    // bytes turn white with an unknown rank.
    if (worksOnLuminance())
        passLuminance(picture, judge);
    else if (m_bpp <= 3)
        passBytes(picture, 1, clockwork::tickCount(), judge);
    else // knows the two ranks only
        passBytes(picture, 3, clockwork::tickCount(),
                  [&judge, rank](auto at) { return rank == Minimum || rank == Maximum ? judge(at) : 255; });
}

void cFilter::EdgeDetection(ImageBits &picture, int edge, int direction, bool onGrey) {
    if (edge < FirstEdge || edge > LastEdge)
        return;
    const qint64 start = clockwork::tickCount();
    prepareEdge(edge, direction);
    // Takes three bytes for a pixel, whatever BPP says. With edge 16, direction 0 and neighbours
    // of 100 on the left and 60 on the right, the sum is 3 * 40 = 120: 248 on grey, 120 on black.
    // The opposite slope gives 8 on grey and is cut off to 0 on black.
    passBytes(picture, 3, start, [this, ground = onGrey ? 128 : 0](auto at) {
        return weighted(weightedSum(m_kernel, half(), at)) + ground;
    });
}

bool cFilter::worksOnLuminance() const {
    return m_bpp > 3 && m_size > 3 && mHLS_RGB::IsColorAdjustLumaAvailable();
}

int cFilter::weighted(double sum) const {
    // The sum is rounded first, then the division cuts towards 0: 107 / 9 gives 11, -17 / 9 gives
    // -1. The divisor is not 0 here, because prepareEdge sets it to 1 and PrepareKernel replaces
    // 0.
    return mMath::ToLong(sum) / m_divisor;
}

// Pixels at the edge, whose neighbours would lie outside, stay.
template <typename Judge>
void cFilter::passBytes(ImageBits &picture, int bytesPerPixel, qint64 start, Judge judge) {
    demandPicture(picture);
    const int h = half(), edge = h * bytesPerPixel, lastByte = picture.lineBytes() - 1;
    if (h < 0)
        throw RunTimeError(RunTimeError::SubscriptOutOfRange, u"Subscript out of range"_s);
    const int width = bytesPerPixel == 1 ? lastByte : lastByte - 3;
    // Results go into a copy, because each pixel is still needed with its old value by its
    // neighbours. A picture too small for the kernel comes back unchanged, with the signals sent
    // all the same.
    ImageBits out = picture;
    run(
        {width - 2 * edge, edge, width - edge, bytesPerPixel, 45},
        [&](int x) {
            for (int y = h; y < picture.height() - h; ++y) {
                for (int byte = x; byte < x + bytesPerPixel; ++byte) {
                    out.line(y)[byte] = mMath::ClampByte(judge([&](int right, int up) -> int {
                        return picture.line(y + up)[byte + right * bytesPerPixel];
                    }));
                }
            }
        },
        [&] { picture = std::move(out); }, start);
}

// Hue and saturation of each pixel stay its own.
template <typename Judge>
void cFilter::passLuminance(ImageBits &picture, Judge judge) {
    demandPicture(picture);
    const qint64 start = clockwork::tickCount();
    const int h = half(), lines = picture.height(), lastColumn = (picture.lineBytes() - 1) / 3;
    // Converts each pixel once, column after column, instead of again for each neighbour that asks
    // for it.
    std::vector<ui::Hls> colors(size_t(lastColumn + 1) * size_t(lines));
    const auto colorAt = [&](int x, int y) -> ui::Hls & {
        return colors[size_t(x) * size_t(lines) + size_t(y)];
    };
    emit ProgressInit(lastColumn);
    for (int x = 0; x <= lastColumn; ++x) {
        for (int y = 0; y < lines; ++y) {
            // Of the last column a part may lie behind the line's end.
            int color = 0;
            for (int i = 0; i < 3 && 3 * x + i < picture.lineBytes(); ++i)
                color |= picture.line(y)[3 * x + i] << 8 * i;
            colorAt(x, y) = ui::toHls(color);
        }
        if (x % 15 == 0)
            emit ProgressChanged(mMath::ToLong(x / 50.0));
    }
    ImageBits out = picture;
    // Only sizes above 3 come here, so h is at least 2: an incomplete last column is read as a
    // neighbour but not written.
    for (int x = h; x <= lastColumn - h; ++x) {
        for (int y = h; y < lines - h; ++y) {
            ui::Hls color = colorAt(x, y);
            color.luminance = judge([&](int right, int up) { return colorAt(x + right, y + up).luminance; });
            // The judged value has not been clamped, and a reversed kernel can take it below 0.
            // One such as 40000 does not fit into 16 bits and throws before the picture is
            // touched.
            if (color.luminance != qint16(color.luminance))
                throw RunTimeError(RunTimeError::Overflow, u"Overflow"_s);
            const int value = ui::fromHls(color);
            for (int i = 0; i < 3; ++i)
                out.pixel(x, y)[i] = uchar(value >> 8 * i);
        }
        if (x % 15 == 0)
            emit ProgressChanged(x);
    }
    picture = std::move(out);
    emit ProgressEnd(int(clockwork::tickCount() - start));
}

} // namespace console
