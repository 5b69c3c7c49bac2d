// What the tree of the planning screen does with an area and everything in it, or with one machine.
#pragma once
#include "data/area/assignments.h"

namespace plantActions {

struct Scope {
    QStringList areas; // what stands in one goes before it
    QStringList machines;
};
// An empty id: the machines that are in no area.
Scope ofArea(const QString &area);
inline Scope ofMachine(const QString &machine) {
    return {{}, {machine}};
}

// The first machine for which the current person does not answer; empty: all are theirs.
QString notResponsibleFor(const Scope &scope);

struct Persons {
    QStringList some; // of any of them
    QStringList all;  // of every one
};
Persons personsOf(const Scope &scope);

// These tell why not.
// All or nothing: while anybody needs one of them, all stay. The machines go at the central station, soon.
bool remove(const Scope &scope, QString &error);
// Of an area with that scope, or of a machine: then without an area.
bool authorize(const QString &area, const Scope &scope, const modMain::Choice &persons, QString &error);
// Orders and persons that are planned. Each machine whole or not at all.
bool copyToBaseline(const Scope &scope, int baseline, QString &error);

} // namespace plantActions
