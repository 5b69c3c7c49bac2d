/*
 * Computes the whole-number weights and the divisor with which neighbours are added up.
 * PrepareKernel picks a formula and hands it to build, which fills m_kernel and m_divisor for the
 * current size; prepareEdge copies a fixed mask instead. The size is shared state: fittingScale
 * and prepareEdge may change it, and later calls find it changed. As weights are rounded, formulas
 * that fall off quickly are scaled up first.
 */
#include "console/vision/imaging/cFilter.h"
#include "console/vision/imaging/mMath.h"

#include <array>
#include <cmath>

using namespace Qt::StringLiterals;

namespace console {
namespace {

[[noreturn]] void subscriptOutOfRange() {
    throw RunTimeError(RunTimeError::SubscriptOutOfRange, u"Subscript out of range"_s);
}

double squareOf(int x, int y) {
    return double(x) * x + double(y) * y;
}

// What waves leave below zero counts as nothing.
float aboveZero(double value) {
    return value < 0 ? 0 : float(value);
}

} // namespace

// A half of 1 gives 9 weights, all 0 at first. Sizes of -3 and less have a negative half and
// throw.
cFilter::Weights::Weights(int half) : m_half(half) {
    if (half < 0)
        subscriptOutOfRange();
    m_weights.resize(size_t(2 * half + 1) * size_t(2 * half + 1));
}

// The divisor is rounded after each weight: rounding their sum gives other kernels.
template <typename Weight>
void cFilter::build(bool reverse, Weight weight) {
    const int h = half();
    m_kernel = Weights(h);
    m_divisor = 0;
    // The order matters: OwnWeights takes its next entry at each call.
    for (int x = -h; x <= h; ++x) {
        for (int y = -h; y <= h; ++y) {
            const double value = weight(x, y);
            m_divisor = mMath::ToLong(m_divisor + value);
            m_kernel(x, y) = mMath::ToLong(reverse ? -value : value);
        }
    }
    // Makes the weights add up to the divisor again, so that even areas keep their brightness.
    // Uniform weights of 1 at size 3 turn into -1, the divisor is 9 and the centre becomes -1 + 18
    // = 17; 17 - 8 is 9.
    if (reverse)
        m_kernel(0, 0) = mMath::ToLong(m_kernel(0, 0) + 2.0 * m_divisor);
}

// Makes the weight at the edge 1; the kernel shrinks until those in its middle fit.
template <typename Scale>
double cFilter::fittingScale(Scale scale) {
    constexpr double largest = 65535;
    // With a spread of 0.7 a Gaussian of size 9 would need a scale of about 12 million. It shrinks
    // to size 7, where about 9740 is enough.
    while (scale(half()) > largest) {
        if (half() == 0)
            subscriptOutOfRange();
        setKernelSize(m_size - 2);
    }
    return scale(half());
}

void cFilter::PrepareKernel(int kernel, bool reverse, const QList<double> &ownWeights) {
    const double power = m_power;
    const auto wave = [this](double square) {
        // The edge of the kernel lies at pi, its corners at 1.41 pi. In the centre a tiny angle
        // stands in for 0, because the formulas divide by it.
        const auto angle = float(std::sqrt(square) * mMath::pi / half());
        return double(angle == 0 ? 0.00001F : angle);
    };
    switch (kernel) {
    case Uniform:
        build(reverse, [=](int, int) { return float(power); });
        break;
    case Disk:
        build(reverse, [=, edge = double(half()) * half()](int x, int y) {
            const double square = squareOf(x, y);
            return square < edge ? 2 * power : square == edge ? power : 0;
        });
        break;
    case Gaussian: {
        const double width = float(2 * double(m_spread) * double(m_spread));
        // Must come before build, which reads the size that may have shrunk here. At size 3 and
        // spread 0.7 the scale is 2.77: the centre rounds to 3, the sides are 1, the corners 0 and
        // the divisor is 7.
        const double scale = fittingScale([=](double h) { return 1 / std::exp(-h * h / width); });
        build(reverse, [=](int x, int y) { return std::exp(-squareOf(x, y) / width) * scale; });
        break;
    }
    case Cone:
        build(reverse, [=, this, h = double(half())](int x, int y) {
            const double distance = std::sqrt(squareOf(x, y));
            return distance < h ? float((1 - distance / h) * power * m_size) : 0;
        });
        break;
    case Pyramid:
        build(reverse, [=, this, h = half()](int x, int y) {
            const int weight =
                mMath::ToLong((h - std::abs(x)) * double(mMath::ToLong(power * m_size)) * (h - std::abs(y)));
            return float(weight / (double(h) * h));
        });
        break;
    case Airy: {
        constexpr double first = 2.6389378290154237; // 0.84 pi
        const double scale = 1 / std::abs(2 * double(mMath::BesselJ1(float(first))) / first);
        build(reverse, [=](int x, int y) {
            const double angle = wave(squareOf(x, y));
            return aboveZero(double(mMath::BesselJ1(float(angle))) * (2 * power) / angle) * scale;
        });
        break;
    }
    case Sinc:
    case SincAgain:
        build(reverse, [=, this](int x, int y) {
            const double angle = wave(squareOf(x, y));
            return double(aboveZero(2 * power * std::sin(angle) / angle)) * (2 * m_size);
        });
        break;
    case InverseSquare:
        build(reverse, [=, weight = mMath::ToLong(m_size * 2 * power)](int x, int y) {
            // The centre would divide by 0. At size 3 and power 1 it gets 6 / 0.001 = 6000,
            // against 6 at the sides and 3 at the corners.
            const double square = squareOf(x, y);
            return float(weight / (square == 0 ? 0.001 : square));
        });
        break;
    case NarrowGaussian: {
        const double scale = fittingScale([](double h) { return 1 / std::exp(-h * h); });
        build(reverse, [=, this](int x, int y) { return std::exp(-squareOf(x, y) * half()) * scale; });
        break;
    }
    case Exponential: {
        const double spread = m_spread;
        // The factor spread / 2 cancels out: a weight is exp(spread * (half - distance)), which is
        // 1 at the edge.
        const double scale = fittingScale([=](double h) { return 1 / (spread * std::exp(-spread * h) / 2); });
        build(reverse, [=](int x, int y) {
            return spread * std::exp(-spread * std::sqrt(squareOf(x, y))) / 2 * scale;
        });
        break;
    }
    case OwnWeights: {
        qsizetype next = 0;
        int weight = 0;
        build(reverse, [&](int, int) {
            // A missing entry becomes NAN, which fails the comparison below just as numbers too
            // large for int do, so the weight before it counts again. The list 1, 2 at size 3
            // gives 1 once, 2 eight times and the divisor 17.
            const double entry = next < ownWeights.size() ? std::nearbyint(ownWeights[next]) : NAN;
            ++next;
            if (std::abs(entry) <= std::numeric_limits<int>::max())
                weight = int(entry);
            return weight;
        });
        break;
    }
    default:
        // Nothing is built here and reverse has no effect: the kernel at hand must cover the
        // current size.
        demandKernel();
    }
    // Own weights may cancel each other out, and weighted divides by this number.
    if (m_divisor == 0)
        m_divisor = 1;
}

void cFilter::PrepareWideGaussian(bool reverse) {
    // Makes the weight 1 at a distance of half the size. The centre weighs exp(pi / 4), about
    // 2.19, whatever the size.
    const double scale = 1 / std::exp(-mMath::pi / 4);
    build(reverse, [scale, size = double(m_size) * m_size](int x, int y) {
        return std::exp(-mMath::pi * squareOf(x, y) / size) * scale;
    });
}

void cFilter::prepareEdge(int edge, int direction) {
    enum { Sharp = 13, Doubled = 15 };
    // Each from the lower left, line by line.
    static constexpr std::array<std::array<int, 9>, 8> masks{{
        {1, 0, -1, 1, 0, -1, 1, 0, -1},
        {0, -1, -1, 1, 0, -1, 1, 1, 0},
        {-1, -1, -1, 0, 0, 0, 1, 1, 1},
        {-1, -1, 0, -1, 0, 1, 0, 1, 1},
        {-1, 0, 1, -1, 0, 1, -1, 0, 1},
        {0, 1, 1, -1, 0, 1, -1, -1, 0},
        {1, 1, 1, 0, 0, 0, -1, -1, -1},
        {1, 1, 0, 1, 0, -1, 0, -1, -1},
    }};
    if (edge >= Doubled && direction == 1)
        direction = 6;
    setKernelSize(3);
    m_kernel = Weights(1);
    // Each mask adds up to 0, also after the changes below, so even areas give 0 and there is
    // nothing to divide by.
    m_divisor = 1;
    if (direction < 0 || direction >= int(masks.size()))
        subscriptOutOfRange();
    for (int i = 0; i < 9; ++i) {
        const int weight = masks[size_t(direction)][size_t(i)];
        m_kernel(i % 3 - 1, i / 3 - 1) = edge == Sharp && weight == 0 ? 1 : weight;
    }
    if (edge == Sharp) {
        m_kernel(0, 0) = -2;
    } else if (edge == Doubled) {
        const bool isUpright = direction == 0;
        m_kernel(isUpright ? 0 : -1, isUpright ? -1 : 0) = -2;
        m_kernel(isUpright ? 0 : 1, isUpright ? 1 : 0) = 2;
    }
}

void cFilter::demandKernel() const {
    // Before the first kernel its half is -1, so all sizes from 1 on throw. A kernel larger than
    // needed is accepted.
    if (m_kernel.half() < half())
        subscriptOutOfRange();
}

} // namespace console
