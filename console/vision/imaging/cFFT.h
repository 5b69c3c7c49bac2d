// Weakens frequencies of a picture by their distance from the lowest one (or, reversed, from the highest).
#pragma once
#include "console/vision/imaging/ImageBits.h"
#include "console/vision/imaging/mMath.h"

#include <QObject>

namespace console {

class cFFT : public QObject {
    Q_OBJECT
public:
    enum Modes { OneLine = 0, Grid = 1 };
    enum TransferFunctions { Airy = 1, AirySquared = 2, Inverse = 3 };

    // Kept for callers; no step reads it.
    int FilterPower() const { return m_power; }
    void setFilterPower(int power) { m_power = power == 0 ? 1 : power; }
    // The whole picture as one line of samples, or as a grid.
    int FFT_Mode() const { return m_mode; }
    void setFFT_Mode(int mode) { m_mode = mode; }
    // Below 4 each byte is a sample.
    int BPP() const { return m_bpp; }
    void setBPP(int value) { m_bpp = value; }
    float Radius() const { return m_radius; }
    void setRadius(float radius) { m_radius = radius; }

    void PerformFFT(ImageBits &picture, int transferFunction, bool reverse);

signals:
    void ProgressInit(const QString &sTitle, int nMax);
    void ProgressEnd(int nTime); // milliseconds

private:
    float transfer(int function, double distance) const;
    int channels() const { return m_bpp > 3 ? 3 : 1; }
    void tell(const QString &title);
    template <typename Transform, typename Channel>
    void transformAll(const QString &title, std::vector<Channel> &data, Transform transform);
    void filterLine(ImageBits &picture, int function, bool reverse);
    void filterGrid(ImageBits &picture, int function, bool reverse);

    int m_power = 0;
    int m_mode = OneLine;
    int m_bpp = 4;
    float m_radius = 3;
};

} // namespace console
