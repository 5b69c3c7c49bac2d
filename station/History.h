// Moves what is older than terminals look back into the tables of old records (TSPR_h and so on), and deletes
// old entries of the log. A little at a time: nobody has to wait for it.
#pragma once
#include "station/Interval.h"

#include <QStringList>

class History {
public:
    // To be called each second.
    void tick();

private:
    struct Step {
        QString table;
        QString machine; // empty: all
    };
    static QList<Step> allSteps();
    // Gives how many rows it was about.
    static qsizetype work(const Step &step, const QString &oldest);

    Interval m_round;
    QList<Step> m_left; // of this round
};
