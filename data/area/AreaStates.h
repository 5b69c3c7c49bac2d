// What the areas of the plant are doing, from the states of their machines: read in a few queries for as many
// areas as wanted, and good for one look.
#pragma once
#include "data/area/Line.h"

class AreaStates {
public:
    // withOrders: for areas that work on orders as a whole.
    explicit AreaStates(bool withOrders);

    // The type of time usage that stands for the area: 0 production, 1 idle, 2 depending, 3 failure,
    // 4 unscheduled, 255 unknown.
    int of(const Line &line);

private:
    struct Area {
        int type = 0;
        QStringList elements;
    };
    int stateOf(const QString &id, const Area &area, bool scheduled);
    int stateOfMachines(const QString &id, const Area &area, bool scheduled);
    int typeOf(const QString &timeUsage);
    int stateOfAreas(const Area &area, bool scheduled);

    QHash<QString, Area> m_areas;         // keys of areas and machines are upper-case ids
    QHash<QString, QString> m_timeUsages; // of machines
    QHash<QString, int> m_types;          // of time usages
    QHash<QString, QString> m_orderAreas; // of the order on which a machine works
    QHash<QString, int> m_known;          // of the areas already asked for; in a circle what was known then
};
