// The machine monitor: it looks at one machine after the other and keeps what the screens show true.
#pragma once
#include "station/DueInspections.h"
#include "station/Indicators.h"
#include "station/LiveRows.h"
#include "station/Simulation.h"

#include <functional>
#include <map>

class Monitor {
public:
    explicit Monitor(int speed) : m_simulation(speed) {
        m_liveRows.nextWithin = [this](const QString &machine) { return m_indicators.nextWithin(machine); };
    }

    // What was recorded anew, as terminals count it.
    enum Kind { Production, TimeUsage, Orders, Consumption, ConsumptionIssues };
    // The machine's records have changed from the stamp on. Takes effect with the next renew(); the terminal
    // that said so need not hear of it.
    void changed(Kind kind, const QString &machine, const QString &stamp, const QString &sender = {});
    // Renews the live rows of the changed machines at once and tells the terminals.
    void renew();
    void tick();
    // Other machines stand in them: their figures are computed within a minute.
    void areasChanged() { m_indicators.machineChanged(); }

    void holdControlTasks(const QString &machine, bool hold) { m_liveRows.holdControlTasks(machine, hold); }

    std::function<void(const QString &content, const QString &except)> tellTerminals;

private:
    bool beginDueWork(QList<Mach> machines);
    void changePlannedStates(const QList<Mach> &machines);
    void simulate(const QList<Mach> &machines);
    void answerQuickUpdates(const QList<Mach> &machines);
    void deriveNext(const QList<Mach> &machines);

    struct Change {
        QString stamp;
        QString sender;
    };
    std::map<std::pair<QString, int>, Change> m_changes; // by machine and kind
    LiveRows m_liveRows;
    Indicators m_indicators;
    Simulation m_simulation;
    DueInspections m_inspections;
    Interval m_dueWork;
    int m_ticks = 0;
    qsizetype m_next = 0; // machine to look at
};
