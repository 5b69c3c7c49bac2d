// How often and for how long machines stand because of each cause (table MTBF), and which failure is to be
// expected next (table Envi).
#pragma once
#include <QStringList>

class FailureCauses {
public:
    // To be called each second.
    void tick();

private:
    QStringList m_left;     // machines of this round
    qint64 m_lastRound = 0; // tick count
};
