// Filters that judge each pixel by its neighbours: a weight for each of them, the smallest or largest one, or
// the change from side to side.
#pragma once
#include "console/vision/imaging/PictureWork.h"

#include <QList>

namespace console {

class cFilter : public PictureWork {
public:
    // Weights of the neighbours from -half to half, across and up.
    class Weights {
    public:
        Weights() = default;
        explicit Weights(int half);
        int half() const { return m_half; } // -1 before the first kernel
        int &operator()(int x, int y) { return m_weights[place(x, y)]; }
        int operator()(int x, int y) const { return m_weights[place(x, y)]; }

    private:
        size_t place(int x, int y) const { return size_t((x + m_half) * (2 * m_half + 1) + y + m_half); }
        int m_half = -1;
        std::vector<int> m_weights;
    };

    enum Kernels {
        Uniform = 1,
        Disk = 2,
        Gaussian = 3,
        Cone = 4,
        Pyramid = 5,
        Airy = 6,
        Sinc = 7,
        InverseSquare = 8,
        NarrowGaussian = 9,
        SincAgain = 10,
        Exponential = 11,
        OwnWeights = 12
    };
    enum Edges { FirstEdge = 13, LastEdge = 16 };
    enum Ranks { Mean = 1, Minimum = 2, Maximum = 3 };

    // Up to 3 each byte is a pixel.
    int BPP() const { return m_bpp; }
    void setBPP(int value) { m_bpp = value; }
    int FilterPower() const { return m_power; }
    void setFilterPower(int power) { m_power = power == 0 ? 1 : power; }
    // Of the square, in pixels. Even ones grow by one.
    int KernelSize() const { return m_size; }
    void setKernelSize(int size) { m_size = size % 2 == 0 ? size + 1 : size; }
    float Gaussian_SD() const { return m_spread; }
    void setGaussian_SD(float spread) { m_spread = spread == 0 ? 0.7F : spread; }

    // Reversed it sharpens. Own weights run from column to column, upwards in each; where one is missing, the
    // last one counts on. Kernels that would not fit get smaller, and the size stays so.
    void PrepareKernel(int kernel, bool reverse, const QList<double> &ownWeights = {});
    // Grows with the size; no operation uses it.
    void PrepareWideGaussian(bool reverse);
    const Weights &kernel() const { return m_kernel; }
    int Divisor() const { return m_divisor; }

    void Convolve(ImageBits &picture, int kernel, const QList<double> &ownWeights = {});
    void DeConvolve(ImageBits &picture, int kernel, const QList<double> &ownWeights = {});
    void RankFilter(ImageBits &picture, int rank);
    // In one of eight directions; on mid-grey or on black. The kernel's size is 3 afterwards.
    void EdgeDetection(ImageBits &picture, int edge, int direction, bool onGrey);

private:
    int half() const { return m_size / 2; }
    template <typename Weight>
    void build(bool reverse, Weight weight);
    template <typename Scale>
    double fittingScale(Scale scale);
    void prepareEdge(int edge, int direction);

    void convolve(ImageBits &picture, int kernel, bool reverse, const QList<double> &ownWeights);
    bool worksOnLuminance() const;
    void demandKernel() const;
    int weighted(double sum) const;
    template <typename Judge>
    void passBytes(ImageBits &picture, int bytesPerPixel, qint64 start, Judge judge);
    template <typename Judge>
    void passLuminance(ImageBits &picture, Judge judge);

    int m_size = 3;
    float m_spread = 0.7F;
    int m_power = 1;
    int m_bpp = 4;
    Weights m_kernel;
    int m_divisor = 0;
};

} // namespace console
