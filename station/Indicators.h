// The figures of machines and areas for the current shift and the configured periods: OEE, failures and
// consumption (tables OEEs, OEEL, MTB2 and OCEs).
#pragma once
#include "station/Interval.h"
#include "station/consumptionFigures.h"
#include "station/machineFigures.h"

#include <QHash>
#include <QVariant>
#include <array>

class Indicators {
public:
    // To be called each second. Computes them when they are due, or soon after something was changed; in a
    // large plant some machines at a time, so that terminals need not wait.
    void tick(const QList<Mach> &machines);
    void machineChanged() { m_isOutdated = true; }
    void machineChanged(const QString &machine, const QString &since); // its records from that stamp on
    // Seconds until its next quantity is late; 0 while that isn't known.
    double nextWithin(const QString &machine) const { return m_nextWithin.value(machine); }

    // The current shift, then the periods from the shortest on. Nothing: its past is still being counted.
    static constexpr int slotCount = 6;
    using Slots = std::array<std::optional<machineFigures::Figures>, slotCount>;

private:
    void beginRound(const QList<Mach> &machines);
    struct Moment {
        Moment();
        QDateTime now;
        QDateTime yesterday; // its beginning
        QList<QDateTime> periodStarts;
        QHash<QString, int> types; // of the time usages
    };
    bool compute(const Mach &machine, const Moment &moment); // False: not yet all
    void computeAreas() const;

    struct History {
        QVariantList basis = {};                           // what it depends on beside the records
        QDate firstDay = {};                               // so far
        QList<machineFigures::Sums> days = {};             // up to the day before yesterday
        QHash<QDateTime, machineFigures::Sums> parts = {}; // of days, from the start of a period on
        QVariantList consumedBasis = {};
        consumptionFigures::Sums consumed = {}; // what is history

        QDate end() const { return firstDay.addDays(days.size()); }
        bool reaches(const QDateTime &start) const { return start.date() >= firstDay.addDays(-1); }
        machineFigures::Sums since(const QDateTime &start) const; // until yesterday
    };
    const History &historyOf(const Mach &machine, const Moment &moment, const QList<QDateTime> &starts);
    const consumptionFigures::Sums &formerlyConsumed(const QString &machine, const QList<QDateTime> &starts);

    bool m_isOutdated = true;
    Interval m_round;
    QStringList m_left;       // machines that this round has still to compute, then the areas
    QStringList m_unfinished; // machines whose past goes on behind it
    QHash<QString, Slots> m_figures;
    QHash<QString, double> m_nextWithin;
    QHash<QString, History> m_histories; // by machine
    QHash<QString, QString> m_standards; // sums that tell whether one was changed

    // What machines consumed is counted less often.
    Interval m_consumptionRound;
    bool m_countsConsumption = false; // in this round
    QHash<QString, QStringList> m_limitedTypes;
    QHash<QString, QList<double>> m_efficiencies; // by machine, for each slot
};
