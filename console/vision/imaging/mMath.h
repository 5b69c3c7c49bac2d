// Numeric routines of the operations on pictures.
#pragma once
#include <QtGlobal>
#include <algorithm>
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

} // namespace console::mMath
