// Follows a value for seven seconds at a time, and finds the polynomial that comes nearest to its course.
#pragma once
#include <vector>

namespace console {

class TrendEstimator {
public:
    // With each sample from the fifth second on, the degree is chosen anew from those before it.
    void TrendSample(int value);
    // From 2 to 10; -1 while there are too few samples.
    int bestDegree() const { return m_bestDegree; }

    // Fits a polynomial of this degree. The sum of what the samples lie beside it; infinite when their times
    // don't determine one.
    float PLMC(int degree);
    // Of the last fit, highest power first.
    const std::vector<float> &coefficients() const { return m_coefficients; }

    // Between highest and lowest value, as a share of the lowest; -1 without samples.
    float TrendSpread() const;

private:
    struct Sample {
        int value = 0;
        float time = 0; // seconds since the window's start
    };

    // Steps of a reduction by reflections: each clears a column below the diagonal.
    void Norm(int column);
    void Fact(int column, int other);
    void Cmod(int column, int other);
    float &cell(int row, int column) { return m_matrix[size_t(row)][size_t(column)]; }
    int rows() const { return int(m_samples.size()); }

    std::vector<Sample> m_samples;
    float m_start = 0;
    int m_bestDegree = -1;
    std::vector<std::vector<float>> m_matrix;
    std::vector<float> m_reflection;
    std::vector<float> m_coefficients;
    float m_norm = 0;
    float m_beta = 0;
    float m_factor = 0;
};

} // namespace console
