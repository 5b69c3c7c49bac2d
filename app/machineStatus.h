// What the main window tells of the machine that it shows; read beside the window.
#pragma once
#include "app/choices.h"
#include "data/machine/Mach.h"

// The period that the window shows.
struct ShownPeriod {
    enum Choice { Present = 0, Shift = 1 }; // behind them the periods of the plant
    int choice = Present;
    QString id; // of the period
    int indicator = 0;
    QString demoTime; // stamp; empty: now

    struct Stamps {
        QString from;
        QString to;
    };
    // Who may not work outside the shift sees that one, whatever is chosen.
    Stamps stamps(const QString &machine) const;
};

// A stop that is to be expected.
struct FailureForecast {
    QString id; // empty: none
    QDateTime time;
    float probability = 0; // 1 = 100 %
    QString timeUsage;
    QString description;
};

struct MachineStatus {
    Mach machine; // without an id: unknown. With its state and the colour for the period
    bool isGone = false;
    ShownPeriod::Stamps period;

    QList<modGUI_Uti::DashboardTab> dashboards; // of the web server, for this terminal and person

    // Empty without a live state.
    bool hasState = false;
    QString product;
    QString productName;
    Mach::OrderInfo order;
    quint8 timeUsageType = 0;
    QString timeUsageName;
    QString operators; // comma list
    QString team;
    float standardOperationTime = 0; // of the product
    FailureForecast forecast;

    bool isPresent(const QString &person) const;
};
MachineStatus readMachineStatus(const QString &machine, const ShownPeriod &period);
