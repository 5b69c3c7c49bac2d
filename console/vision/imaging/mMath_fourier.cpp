/*
 * Transforms complex samples between places and frequencies, for a line or a whole grid. Fourier
 * does the work from one vector into another; FFT1D wraps it to work in place, and FFT2D sends all
 * lines and then all columns through FFT1D. The lengths must be powers of two from 2 on.
 */
#include "console/vision/imaging/mMath.h"
#include "platform/RunTimeError.h"

#include <bit>
#include <cmath>

using namespace Qt::StringLiterals;

namespace console::mMath {

int PowerOfTwo(int exponent) {
    if (exponent < 0 || exponent > 31)
        throw RunTimeError(RunTimeError::SubscriptOutOfRange, u"Subscript out of range"_s);
    return int(1U << exponent);
}

bool IsPowerOfTwo(int number) {
    // number - 1 flips the lowest set bit and those below it, so nothing is left in common when
    // that bit was the only one.
    return number >= 2 && (number & (number - 1)) == 0;
}

int NumberOfBitsNeeded(int number) {
    // For a power of two this is the exponent: 8 gives 3.
    return number == 0 ? 0 : std::countr_zero(unsigned(number));
}

int ReverseBits(int index, int bits) {
    if (bits < 1)
        throw RunTimeError(RunTimeError::Overflow, u"Overflow"_s);
    int reversed = 0;
    for (int i = 0; i < bits; ++i) {
        // Takes bits from the low end and pushes them in at the low end of the result: with 3
        // bits, 6 (110) becomes 3 (011).
        reversed = reversed * 2 | (index & 1);
        index /= 2;
    }
    return reversed;
}

bool Fourier(int samples, const std::vector<Complex> &input, std::vector<Complex> &output, bool inverse) {
    if (!IsPowerOfTwo(samples))
        return false;
    const auto count = size_t(samples);
    if (input.size() < count || output.size() < count)
        throw RunTimeError(RunTimeError::SubscriptOutOfRange, u"Subscript out of range"_s);
    const double angle = inverse ? -2 * pi : 2 * pi;
    const int bits = NumberOfBitsNeeded(samples);
    // Sorting by reversed index lets the passes below work within the output. Input and output
    // must be different vectors, or samples would be overwritten before they are read.
    for (int i = 0; i < samples; ++i)
        output[size_t(ReverseBits(i, bits))] = input[size_t(i)];
    // Each pass joins neighbouring transforms of length half into one of length block, until one
    // block spans all samples.
    for (size_t half = 1; half < count; half *= 2) {
        const size_t block = 2 * half;
        const double step = angle / double(block);
        // The turn goes on by itself: no sine for each sample.
        const double alpha = 2 * std::pow(std::sin(step * 0.5), 2), beta = std::sin(step);
        for (size_t first = 0; first < count; first += block) {
            double real = 1, imaginary = 0;
            for (size_t i = first; i < first + half; ++i) {
                Complex &lower = output[i], &upper = output[i + half];
                const Complex turned(real * upper.real() - imaginary * upper.imag(),
                                     real * upper.imag() + imaginary * upper.real());
                // upper needs the old value of lower, so it is set first.
                upper = lower - turned;
                lower += turned;
                // Computed before imaginary changes, because both parts must turn from the same
                // old pair.
                const double change = alpha * real + beta * imaginary;
                imaginary -= alpha * imaginary - beta * real;
                real -= change;
            }
        }
    }
    if (inverse) {
        for (size_t i = 0; i < count; ++i)
            output[i] /= samples;
    }
    return true;
}

bool FFT1D(int samples, std::vector<Complex> &data, bool inverse) {
    // The fresh vector holds zeros, and it replaces the data even when Fourier refuses.
    std::vector<Complex> transformed(data.size());
    const bool isDone = Fourier(samples, data, transformed, inverse);
    data = std::move(transformed);
    return isDone;
}

bool FFT2D(int width, int height, ComplexGrid &data, bool inverse) {
    if (width > data.columns || height > data.lines)
        throw RunTimeError(RunTimeError::SubscriptOutOfRange, u"Subscript out of range"_s);
    bool isDone = true;
    std::vector<Complex> line(size_t(std::max(width, 0)));
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x)
            line[size_t(x)] = data(x, y);
        // The call stands before && so that it runs for every line, also after a failure.
        isDone = FFT1D(width, line, inverse) && isDone;
        for (int x = 0; x < width; ++x)
            data(x, y) = line[size_t(x)];
    }
    line.resize(size_t(std::max(height, 0)));
    for (int x = 0; x < width; ++x) {
        for (int y = 0; y < height; ++y)
            line[size_t(y)] = data(x, y);
        isDone = FFT1D(height, line, inverse) && isDone;
        for (int y = 0; y < height; ++y)
            data(x, y) = line[size_t(y)];
    }
    return isDone;
}

} // namespace console::mMath
