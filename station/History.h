// Moves what is older than terminals look back into the tables of old records (TSPR_h and so on), and deletes
// old entries of the log and requests for samples. A little at a time: nobody has to wait for it. Nothing
// brings them back, so a clock that is wrong for a moment must not count.
#pragma once
#include "station/Interval.h"

#include <QDateTime>
#include <QStringList>

class History {
public:
    History();
    // To be called each second.
    void tick();

private:
    bool wasClockSet();
    struct Step {
        QString table;
        QString machine; // empty: all
    };
    static QList<Step> allSteps();
    // Gives how many rows it was about.
    static qsizetype work(const Step &step, const QDateTime &present);
    static void clearCopies(const Step &step, const QString &oldest);

    qint64 m_clockLead;
    Interval m_round;
    QDateTime m_present; // of this round
    QList<Step> m_left;  // of this round
};
