// How often and for how long machines stand because of each cause (table MTBF), and which failure is to be
// expected next (table Envi).
#pragma once
#include "station/Interval.h"

#include <QStringList>

class FailureCauses {
public:
    // To be called each second.
    void tick();

private:
    Interval m_round;
    QStringList m_left; // machines of this round
};
