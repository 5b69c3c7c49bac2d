// The figures of machines and areas for the current shift and the configured periods: OEE, failures and
// consumption (tables OEEs, OEEL, MTB2 and OCEs).
#pragma once
#include "station/Interval.h"
#include "station/consumptionFigures.h"
#include "station/machineFigures.h"

#include <QHash>
#include <array>

class Indicators {
public:
    // To be called each second. Computes them when they are due, or soon after something was changed; in a
    // large plant some machines at a time, so that terminals need not wait.
    void tick(const QList<Mach> &machines);
    void machineChanged() { m_isOutdated = true; }
    void machineChanged(const QString &machine, const QString &since);

    // The current shift, then the periods from the shortest on.
    static constexpr int slotCount = 6;
    using Slots = std::array<machineFigures::Figures, slotCount>;

private:
    // Gives the machines that have to wait for the next time.
    QStringList computeMachines(const QList<Mach> &machines);
    void computeAreas() const;
    struct History {
        QString until = {}; // stamp; empty: not read yet
        QList<QDate> since = {};
        std::array<machineFigures::Sums, slotCount> sums = {};
        consumptionFigures::Sums consumed = {};
    };
    History historyOf(const Mach &machine, const QHash<QString, int> &types, const QList<QDateTime> &starts,
                      const QString &until) const;

    bool m_isOutdated = true;
    Interval m_round;
    QStringList m_left; // machines that this round has still to compute
    QHash<QString, Slots> m_figures;
    QHash<QString, History> m_histories; // by machine

    // What machines consumed is counted less often.
    Interval m_consumptionRound;
    bool m_countsConsumption = false; // in this round
    QHash<QString, QStringList> m_limitedTypes;
    QHash<QString, QList<double>> m_efficiencies; // by machine, for each slot
};
