// The plant as the server's web API sends it: areas and machines with their present state, in the order in
// which a tree is built.
#pragma once
#include "data/area/Line.h"
#include "data/machine/Mach.h"

namespace modGUI_Uti {

constexpr auto NoArea = "<NoArea>"; // stands above the machines that belong to no area

struct AreaTree {
    struct Child {
        QString parentPath; // "|" before each id on the way down; empty at the top
        QString id;
        QString description;
        quint8 type = 0;
        bool isMachine() const { return type != 0; }
    };
    QList<Child> children; // a parent before its children
    QHash<QString, Line> areas;
    QHash<QString, Mach> machines;
};

struct AreaTreeQuestion {
    QString area; // empty: the whole plant
    int period = 0;
    int type = 0; // of indicator
    bool recursive = true;
};
// False with an error text. A session that has expired is renewed on the way.
bool RequestAreaTree(const AreaTreeQuestion &question, AreaTree &tree, QString &error);
bool ParseAreaTree(const QString &data, AreaTree &tree, QString &error);
// The same from the tables themselves, for a person at a terminal. The person is the current one.
AreaTree ReadAreaTree(const AreaTreeQuestion &question, const QString &person, const QString &device);
// Directly below the area.
QList<Mach> ProcessesOfArea(const QString &area, const AreaTree &tree);

} // namespace modGUI_Uti
