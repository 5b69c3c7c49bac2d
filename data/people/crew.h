// Who worked on a machine at a moment.
#pragma once
#include <QString>

struct Crew {
    QString team;    // empty when there is none
    QString persons; // comma list
};
Crew crewAt(const QString &machine, const QString &moment);
