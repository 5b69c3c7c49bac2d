// How often and for how long machines stand because of each cause (table MTBF), and which failure is to be
// expected next (table Envi).
#pragma once
#include "station/Interval.h"

#include <QDateTime>

class FailureCauses {
public:
    // To be called each second.
    void tick();
    // What is to be expected of a machine at that moment, without waiting for its turn.
    static void foresee(const QString &machine, const QDateTime &moment);

private:
    Interval m_round;
    QStringList m_left; // machines of this round
};
