// Begins the inspections that come round on machines: every so many minutes, minutes of production or pieces.
#pragma once
#include "data/machine/Mach.h"
#include "data/quality/Caut.h"

#include <QHash>
#include <map>

class DueInspections {
public:
    void begin(const QList<Mach> &machines);
    // The machine's productions or periods have changed from the stamp on.
    void changed(const QString &machine, const QString &stamp);

private:
    enum Amount { Pieces, ProductionSeconds };
    // Of the pieces those count that the task is for.
    static double amountOf(Amount what, const Caut &task, const QString &machine, const QString &from,
                           const QString &to);

    // Stamps; empty: not yet.
    QString dueByTime(const Mach &machine, const Caut &task, const QString &now);
    QString dueByAmount(const Mach &machine, const Caut &task, const QString &now);
    QString begun(const Caut &task, const QString &now) const;
    QString lastOne(const Mach &machine, const Caut &task, const QString &now) const;
    bool hasReached(double wanted, Amount what, const Mach &machine, const Caut &task, const QString &since,
                    const QString &now);
    void readBegun();

    // By task, when the last one was due that has begun: one that was deleted doesn't come back, neither when
    // the station starts again.
    QHash<QString, QString> m_begun;

    // What was counted already. The latest hours are counted each time: records come late, and grow.
    struct Sum {
        QString definition; // when it was changed
        QString since;
        QString until;
        double amount = 0;
    };
    QHash<QString, std::map<std::pair<QString, Amount>, Sum>> m_sums; // by machine, then by task
    qsizetype m_next = 0;                                             // machine to look at
};
