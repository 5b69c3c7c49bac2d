// Numeric routines of the operations on pictures.
#pragma once
#include <QtGlobal>
#include <algorithm>
#include <complex>
#include <vector>

namespace console::mMath {

constexpr double pi = 3.14159265358979;

constexpr uchar ClampByte(int value) {
    return uchar(std::clamp(value, 0, 255));
}
// Halves go to the even neighbour. Throws when it is no 32-bit number.
int ToLong(double value);
// Throws when it is no byte.
uchar ToByte(int value);
// From -pi/2 to 3/2 pi.
double PolarAngle(double y, double x);
// The Bessel function of the first kind, order 1.
float BesselJ1(float x);

// Fast Fourier transforms. Forwards the sign of the exponent is positive and nothing is scaled; the inverse
// one divides by the number of samples.

using Complex = std::complex<double>;
// Line after line.
struct ComplexGrid {
    ComplexGrid(int columns, int lines)
        : columns(columns), lines(lines), values(size_t(columns) * size_t(lines)) {}
    Complex &operator()(int x, int y) { return values[size_t(y) * size_t(columns) + size_t(x)]; }

    int columns;
    int lines;
    std::vector<Complex> values;
};

int PowerOfTwo(int exponent);  // 31 gives the sign bit
bool IsPowerOfTwo(int number); // from 2 on
// The lowest bit that is set; 0 without one.
int NumberOfBitsNeeded(int number);
int ReverseBits(int index, int bits);
// False when the number of samples is no power of two: the output stays as it is.
bool Fourier(int samples, const std::vector<Complex> &input, std::vector<Complex> &output, bool inverse);
// In place. False as above: the data is 0 then.
bool FFT1D(int samples, std::vector<Complex> &data, bool inverse);
bool FFT2D(int width, int height, ComplexGrid &data, bool inverse);

} // namespace console::mMath
