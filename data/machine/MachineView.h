// What a view shows of machines: their colours and labels for a period and an indicator. Everything beside
// the machines' own records is read in a few queries, for as many of them as wanted, and good for one look.
#pragma once
#include "data/machine/Mach.h"
#include "data/machine/Mapr.h"
#include "data/machine/Mtb2.h"
#include "data/machine/Oces.h"
#include "data/machine/Tius.h"
#include "data/order/Prod.h"
#include "data/order/sche.h"

class MachineView {
public:
    // Both as Mach::MachineColorForPeriod has them.
    MachineView(std::span<const Mach> machines, int periodIndex, int typeIndex);
    // Sets VisColor, VisLabel and VisToolTip of one of those machines.
    void showIn(Mach &machine) const;
    // Of a machine that is in that state now, wherever it is shown.
    static int stateColor(const Macs &state, quint8 timeUsageType);
    // The order that is shown at a machine whose state names that number.
    static sche orderAt(const Mach &machine, const QString &number);

private:
    enum class Figure { CurrentState, Oee, Oce, Opce, Mtbf, None };
    static Figure figureOf(int periodIndex, int typeIndex);
    void readOrders(std::span<const Mach> machines);
    void readFigures(std::span<const Mach> machines);

    Macs stateOf(const Mach &machine) const { return m_states.value(machine.Id.toUpper()); }
    Targets targetsFor(const Mach &machine) const;
    int currentState(const Macs &state, QString &line) const;
    int colorOf(const Mach &machine, QString &line) const;

    Figure m_figure;
    int m_period; // of the stored figures
    int m_type;
    // By upper-case ids.
    QHash<QString, Macs> m_states;
    QHash<QString, Prod> m_products;
    QHash<QString, QList<sche>> m_orders; // of machines; what works comes first, then what began last
    QHash<QString, Tius> m_timeUsages;
    QHash<QString, Mapr> m_limits;
    QHash<QString, Oees> m_oee;
    QHash<QString, Oces> m_oce;
    QHash<QString, Mtb2> m_mtbf;
};
