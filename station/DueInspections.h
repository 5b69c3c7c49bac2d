// Begins the inspections that come round on machines: every so many minutes, minutes of production or pieces.
#pragma once
#include "data/machine/Mach.h"
#include "data/quality/Caut.h"

#include <QHash>

class DueInspections {
public:
    void begin(const QList<Mach> &machines);

private:
    // Stamps; empty: not yet.
    QString dueByTime(const Mach &machine, const Caut &task, const QString &now) const;
    QString dueByAmount(const Mach &machine, const Caut &task, const QString &now) const;
    QString lastOne(const Mach &machine, const Caut &task, const QString &now) const;
    void readBegun();

    // By task, when the last one was due that has begun: one that was deleted doesn't come back, neither when
    // the station starts again.
    QHash<QString, QString> m_begun;
    bool m_isRead = false;
};
