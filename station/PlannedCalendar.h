// Plans in which state each machine will be in the next days (table TSTF): it produces in the shifts, without
// the states that come at a fixed time. What persons have planned stays.
#pragma once
#include <QStringList>

class PlannedCalendar {
public:
    void ask(const QStringList &machines); // none: all
    int percentDone() const;
    // To be called each second. Works for a moment, so that nothing waits for it.
    void tick();

private:
    QStringList m_waiting;
    qsizetype m_asked = 0; // since nothing waited
};
