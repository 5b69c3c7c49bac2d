// What each machine and area is doing now, as the screens trust it (tables Macs and LinS).
#pragma once
#include "data/machine/Mach.h"
#include "station/Interval.h"

#include <QHash>
#include <functional>

class LiveRows {
public:
    // Seconds that a machine's next quantity may take; people count less often than machines.
    std::function<double(const QString &machine)> nextWithin = [](const QString &) { return 0.0; };

    // Derives the rows of these machines from their records and writes what has changed.
    void derive(const QList<Mach> &machines);
    // Areas show the worst signal of their machines.
    void deriveAreas(const QList<Mach> &machines);

    // Control tasks are being launched on the machine: its mark stays as it is meanwhile.
    void holdControlTasks(const QString &machine, bool hold);
    bool isHeld(const QString &machine) const;

private:
    void takeStandard(const Mach &machine, Macs &row);

    QHash<QString, qint64> m_held; // by machine, tick counts
    QHash<QString, Interval> m_standards;
};
