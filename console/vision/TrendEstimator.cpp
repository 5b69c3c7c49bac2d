#include "console/vision/TrendEstimator.h"
#include "console/vision/clockReading.h"
#include "platform/RunTimeError.h"

#include <cmath>
#include <limits>

namespace console {

void TrendEstimator::TrendSample(int value) {
    constexpr float choosesFrom = 5, endsAt = 7;
    constexpr int mostSamples = std::numeric_limits<qint16>::max();
    const float time = elapsed(clockReading(), m_start);
    if (time >= choosesFrom && !m_samples.empty()) {
        if (rows() > mostSamples)
            throw RunTimeError(RunTimeError::Overflow, QStringLiteral("Overflow"));
        m_bestDegree = -1;
        float smallestError = 4294967296;
        for (int degree = 2; degree <= 10 && rows() >= degree + 2; ++degree) {
            if (const float error = PLMC(degree); error < smallestError) {
                smallestError = error;
                m_bestDegree = degree;
            }
        }
    }
    m_samples.push_back({value, time});
    if (time >= endsAt) {
        m_samples.clear();
        m_start = clockReading();
    }
}

float TrendEstimator::PLMC(int degree) {
    const int columns = degree + 2;
    if (degree < 0 || rows() < columns)
        throw RunTimeError(RunTimeError::SubscriptOutOfRange, QStringLiteral("Subscript out of range"));
    const auto power = [degree](float time, int column) { return std::pow(double(time), degree - column); };
    m_matrix.assign(m_samples.size(), std::vector<float>(size_t(columns)));
    m_reflection.assign(m_samples.size(), 0);
    for (int row = 0; row < rows(); ++row) {
        const Sample &sample = m_samples[size_t(row)];
        for (int column = 0; column <= degree; ++column)
            cell(row, column) = float(power(sample.time, column));
        cell(row, columns - 1) = float(sample.value);
    }
    for (int column = 0; column < columns; ++column) {
        Norm(column);
        for (int other = column; m_norm != 0 && other < columns; ++other) {
            Fact(column, other);
            Cmod(column, other);
        }
    }
    m_coefficients.assign(size_t(columns), 0);
    for (int row = degree; row >= 0; --row) {
        float known = 0;
        for (int column = row + 1; column <= degree; ++column)
            known += cell(row, column) * m_coefficients[size_t(column)];
        if (cell(row, row) == 0)
            return std::numeric_limits<float>::infinity();
        m_coefficients[size_t(row)] = (cell(row, columns - 1) - known) / cell(row, row);
    }
    float error = 0;
    for (const Sample &sample : m_samples) {
        float fitted = 0;
        for (int column = 0; column <= degree; ++column)
            fitted += float(power(sample.time, column) * double(m_coefficients[size_t(column)]));
        error += std::abs(float(sample.value) - fitted);
    }
    return error;
}

void TrendEstimator::Norm(int column) {
    float squares = 0;
    for (int row = column; row < rows(); ++row)
        squares += cell(row, column) * cell(row, column);
    const float diagonal = cell(column, column);
    m_norm = diagonal < 0 ? -std::sqrt(squares) : std::sqrt(squares);
    m_beta = (diagonal + m_norm) * m_norm;
    for (int row = column; row < rows(); ++row)
        m_reflection[size_t(row)] = cell(row, column);
    m_reflection[size_t(column)] += m_norm;
}

void TrendEstimator::Fact(int column, int other) {
    float sum = 0;
    for (int row = column; row < rows(); ++row)
        sum += cell(row, other) * m_reflection[size_t(row)];
    m_factor = sum / m_beta;
}

void TrendEstimator::Cmod(int column, int other) {
    for (int row = column; row < rows(); ++row)
        cell(row, other) -= m_reflection[size_t(row)] * m_factor;
}

float TrendEstimator::TrendSpread() const {
    int highest = 0, lowest = std::numeric_limits<int>::max();
    for (const Sample &sample : m_samples) {
        highest = std::max(highest, sample.value);
        lowest = std::min(lowest, sample.value);
    }
    return highest == lowest ? 0 : float((double(highest) - lowest) / lowest);
}

} // namespace console
