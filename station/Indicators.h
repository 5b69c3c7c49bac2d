// The figures of machines and areas for the current shift and the configured periods: OEE, failures and
// consumption (tables OEEs, OEEL, MTB2 and OCEs).
#pragma once
#include "data/machine/Mach.h"

class Indicators {
public:
    // Computes them when they are due, or soon after something was changed.
    void tick(const QList<Mach> &machines);
    void machineChanged() { m_isOutdated = true; }

private:
    void compute(const QList<Mach> &machines);

    bool m_isOutdated = true;
    qint64 m_lastTime = 0; // tick count
};
