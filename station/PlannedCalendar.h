// Plans in which state each machine will be in the next days (table TSTF): it produces in the shifts, without
// the states that come at a fixed time. On a date on which a shift doesn't count the machine is closed. What
// persons have planned stays.
#pragma once
#include "station/Interval.h"

#include <QStringList>

class PlannedCalendar {
public:
    // The plan stays as it is until that stamp, when it is to come.
    explicit PlannedCalendar(QString from = {}) : m_from(std::move(from)) {}

    void ask(const QStringList &machines); // none: all
    // Asks for all on the days and at the time of the settings, or as soon as the station runs again. To be
    // called each second.
    void askWhenDue();
    int percentDone() const;
    // To be called each second. Works for a moment, so that nothing waits for it.
    void tick();

private:
    QString m_from;
    Interval m_look;
    QStringList m_waiting;
    qsizetype m_asked = 0; // since nothing waited
};
