// Machines that live: they produce, stop and start again. What they do is random, but the same for the same
// machine and moment.
#pragma once
#include "data/machine/Mach.h"

#include <QHash>

class Simulation {
public:
    // speed: how many times shorter the periods are.
    explicit Simulation(int speed);

    // What has changed, for the monitor to tell.
    enum Change { Nothing, Production, State };
    // To be called for each machine every second.
    Change step(const Mach &machine, const QDateTime &now);

private:
    struct Plan {
        QString since;             // of the period that it is for
        QDateTime end;             // none: a person decides
        bool becomesKnown = false; // somebody finds out why the machine stood
    };
    const Plan &planFor(const Mach &machine);
    bool isShift(const QDateTime &now);
    bool closeGap(const Mach &machine, const QDateTime &now);
    void endStop(const Mach &machine, const Plan &plan, const QDateTime &now);
    bool record(const Mach &machine, const QDateTime &until);
    void measure(const Mach &machine, const QDateTime &now);

    int m_speed;
    QDateTime m_start;
    QSet<QString> m_begun;                  // machines that this run knows
    QHash<QString, Plan> m_plans;           // by machine
    QHash<QString, QDateTime> m_measuredAt; // by machine: when it was looked whether a sample is due
    QDateTime m_shiftLookedUp;
    bool m_isShift = true;
    QDateTime m_shiftEnd;     // of the present one
    QDateTime m_lastShiftEnd; // since the start of this run
};
