// Terminals on copies that nobody starts any more: what waits for them would grow for ever. They get their
// copies anew instead, with the rows that are there on the day on which they come back.
#pragma once
#include "station/Interval.h"

#include <QSet>
#include <QString>
#include <map>

class LongAway {
public:
    LongAway() { m_looked.begin(); }
    // To be called each second. Throws when the database refuses.
    void tick(const QSet<QString> &connected);

private:
    void find(const QSet<QString> &connected);

    Interval m_looked;
    std::map<QString, QString> m_outdated; // by terminal the last message that goes
};
