/*
 * Turns a picture into frequencies, multiplies the real part of each by a weight and turns the
 * result back into bytes. PerformFFT picks the way by the mode: filterLine takes all samples as
 * one row, filterGrid works across and up. Both lay the samples in the middle of a larger frame
 * whose sides are powers of two, transform it, weaken the frequencies in mirrored places and
 * transform it back. The bytes are written only in the last step, so an exception before it leaves
 * the picture as it was.
 */
#include "console/vision/imaging/cFFT.h"
#include "platform/RunTimeError.h"
#include "platform/clock.h"

#include <cmath>

using namespace Qt::StringLiterals;
using console::mMath::Complex;
using console::mMath::ComplexGrid;

namespace console {
namespace {

// Gives the smallest power of two that is strictly larger: 7 gives 8, but 8 gives 16. Numbers from
// 2 to the 30th on throw.
int powerAbove(qint64 number) {
    for (int exponent = 0; exponent <= 30; ++exponent) {
        if (mMath::PowerOfTwo(exponent) > number)
            return mMath::PowerOfTwo(exponent);
    }
    throw RunTimeError(RunTimeError::Overflow, u"Overflow"_s);
}

// The picture lies in the middle of its larger frame.
int margin(int whole, int part) {
    return mMath::ToLong(whole / 2.0 - part / 2.0);
}

float shareOf(float weight, float whole) {
    // An unknown transfer function weighs 0 everywhere, so it ends here with Overflow instead of a
    // division by zero.
    if (whole == 0)
        throw RunTimeError(RunTimeError::Overflow, u"Overflow"_s);
    return weight / whole;
}

// Leaves the phase alone.
void weaken(Complex &value, float weight) {
    value.real(value.real() * double(weight));
}

} // namespace

float cFFT::transfer(int function, double distance) const {
    const auto reach = float(double(m_radius) * mMath::pi * distance);
    // At distance 0 the quotient below would be 0 / 0. For small t BesselJ1(2 * t) is close to t,
    // so the wave starts near 1, Airy near 2 and AirySquared near 4.
    const float t = reach == 0 ? 0.0001F : reach;
    const auto wave = [t] { return double(mMath::BesselJ1(2 * t)) / double(t); };
    switch (function) {
    case Airy:
        return float(2 * wave());
    case AirySquared:
        return float(4 * wave() * wave());
    case Inverse:
        // The lowest frequency gets 10000 instead of infinity. Once divided by that, a frequency a
        // quarter of the way up keeps only 4 / 10000.
        return float(1 / (distance == 0 ? 0.0001 : distance));
    default:
        return 0;
    }
}

void cFFT::tell(const QString &title) {
    if (channels() == 3)
        emit ProgressInit(title, 0);
}

template <typename Transform, typename Channel>
void cFFT::transformAll(const QString &title, std::vector<Channel> &data, Transform transform) {
    static const QStringList names = {u"Red"_s, u"Green"_s, u"Blue"_s};
    for (size_t i = 0; i < data.size(); ++i) {
        tell(u"Processing %1 - %2 chanel..."_s.arg(title, names[qsizetype(i)]));
        // A transform tells by false that it failed; the channels after it are not tried.
        if (!transform(data[i]))
            throw RunTimeError(RunTimeError::InvalidArgument, u"Invalid procedure call or argument"_s);
    }
}

void cFFT::PerformFFT(ImageBits &picture, int transferFunction, bool reverse) {
    const qint64 start = clockwork::tickCount();
    emit ProgressInit(u"Prepare to FFT - scanning image..."_s, 0);
    if (picture.isEmpty())
        throw RunTimeError(RunTimeError::SubscriptOutOfRange, u"Subscript out of range"_s);
    if (m_mode == OneLine)
        filterLine(picture, transferFunction, reverse);
    else
        filterGrid(picture, transferFunction, reverse);
    emit ProgressEnd(int(clockwork::tickCount() - start));
}

void cFFT::filterLine(ImageBits &picture, int function, bool reverse) {
    const auto step = size_t(channels());
    std::vector<uchar> &bytes = picture.bytes();
    const int last = (picture.lineBytes() - 1) / channels();
    const int length = powerAbove(qint64(last + 1) * picture.height()), half = length / 2;
    const auto samples = bytes.size() / step;
    const auto offset = size_t(margin(length, int(samples)));

    const float whole = std::max(transfer(function, 0), transfer(function, 1));
    // One weight for each frequency from 0 to the middle one. Reversed, the list is filled from
    // its end, so the lowest frequency gets the weight meant for the highest.
    std::vector<float> weights(size_t(half) + 1);
    for (int i = 0; i <= half; ++i)
        weights[size_t(reverse ? half - i : i)] = shareOf(transfer(function, float(i) / float(half)), whole);

    // One element more: the last one's mirror image is the one behind the end.
    std::vector data(step, std::vector<Complex>(size_t(length) + 1));
    // The bytes are dealt out in turn: with three channels byte 7 becomes sample 2 of channel 1.
    // The same index fetches the result at the end.
    for (size_t i = 0; i < samples * step; ++i)
        data[i % step][i / step + offset] = bytes[i];
    transformAll(u"FFT_1D"_s, data, [length](auto &line) { return mMath::FFT1D(length, line, false); });
    tell(u"Filtering..."_s);
    for (std::vector<Complex> &line : data) {
        // Frequency i and its mirror image length - i get the same weight. With a length of 8, 1
        // goes with 7 and 2 with 6, while 0 meets the spare element 8.
        for (size_t i = 0; i < weights.size(); ++i) {
            weaken(line[i], weights[i]);
            weaken(line[size_t(length) - i], weights[i]); // the middle one twice
        }
    }
    transformAll(u"Inverse FFT_1D"_s, data,
                 [length](auto &line) { return mMath::FFT1D(length, line, true); });
    tell(u"Preparing result image..."_s);
    for (size_t i = 0; i < samples * step; ++i)
        bytes[i] = mMath::ClampByte(mMath::ToLong(data[i % step][i / step + offset].real()));
}

void cFFT::filterGrid(ImageBits &picture, int function, bool reverse) {
    const int step = channels(), lastColumn = (picture.lineBytes() - 1) / step,
              lastLine = picture.height() - 1;
    // Being above the last index, each side has room for all columns or lines. A last column of 10
    // gives a width of 16 and a left margin of 3: columns 3 to 13 are filled.
    const int width = powerAbove(lastColumn), height = powerAbove(lastLine);
    const int halfWidth = width / 2, halfHeight = height / 2;
    const int left = margin(width, lastColumn), bottom = margin(height, lastLine);

    const float whole = transfer(function, 0);
    std::vector<float> weights(size_t(halfWidth + 1) * size_t(halfHeight + 1));
    const auto weightAt = [&](int x, int y) -> float & {
        return weights[size_t(y) * size_t(halfWidth + 1) + size_t(x)];
    };
    for (int x = 0; x <= halfWidth; ++x) {
        for (int y = 0; y <= halfHeight; ++y) {
            // For a picture of one line halfHeight is 0, and the test of y avoids 0 / 0.
            const float across = float(x) / float(halfWidth), up = y > 0 ? float(y) / float(halfHeight) : 0;
            const float weight = transfer(function, std::sqrt(across * across + up * up));
            weightAt(reverse ? halfWidth - x : x, reverse ? halfHeight - y : y) = shareOf(weight, whole);
        }
    }

    std::vector data(size_t(step), ComplexGrid(width + 1, height + 1));
    const auto eachSample = [&](auto action) {
        for (int y = 0; y <= lastLine; ++y) {
            for (int i = 0; i < picture.lineBytes() / step * step; ++i)
                action(picture.line(y)[i], data[size_t(i % step)](i / step + left, y + bottom));
        }
    };
    eachSample([](uchar byte, Complex &value) { value = byte; });
    transformAll(u"FFT_2D"_s, data,
                 [=](ComplexGrid &grid) { return mMath::FFT2D(width, height, grid, false); });
    tell(u"Filterring..."_s);
    for (ComplexGrid &grid : data) {
        // Each weight goes to four mirrored places. For x = 0 or y = 0 some of them lie in the
        // spare column or line. In the middle column or line they coincide, so a value there is
        // weakened twice, and four times where both cross.
        for (int x = 0; x <= halfWidth; ++x) {
            for (int y = 0; y <= halfHeight; ++y) {
                for (Complex *value :
                     {&grid(x, y), &grid(width - x, y), &grid(width - x, height - y), &grid(x, height - y)})
                    weaken(*value, weightAt(x, y));
            }
        }
    }
    transformAll(u"inverse FFT_2D"_s, data,
                 [=](ComplexGrid &grid) { return mMath::FFT2D(width, height, grid, true); });
    tell(u"Preparing result image..."_s);
    eachSample(
        [](uchar &byte, const Complex &value) { byte = mMath::ClampByte(mMath::ToLong(value.real())); });
}

} // namespace console
