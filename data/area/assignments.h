// Who sees and serves what: persons by PeLi and PeMa, terminals by DeLi and DeMa. The plant is entered from
// the top: whoever gets an area or a machine also gets the areas on the way to it.
#pragma once
#include <QStringList>

namespace modMain {

enum class AssignedTo { Persons, Devices };

// A list in which somebody has chosen. Who was not offered, or whose tick is as before, keeps what he has.
struct Choice {
    QStringList offered;
    QStringList before; // ticked when the list opened
    QStringList chosen;

    QStringList added() const;
    QStringList removed() const;
};

// Those that were added get the area with all below it and the machines there. Who was removed loses as much
// of that as no other area of theirs holds. False: not all is stored, but each person or terminal whole.
bool SaveDeviceLines(AssignedTo kind, const Choice &holders, const QString &line, QString *error = nullptr);
bool SaveMachineAssignments(AssignedTo kind, const Choice &holders, const QString &machine,
                            QString *error = nullptr);

// Machines or areas that stand in an area from now on. Whoever has the area gets them with all that is in
// them; whoever has one of them gets the area, and nothing else in it.
bool ShareMachines(const QString &line, const QStringList &machines, QString *error = nullptr);
bool ShareAreas(const QString &line, const QStringList &areas, QString *error = nullptr);
// Whoever has one of these areas gets a way to it: after several areas have moved at once.
bool OpenWays(const QStringList &lines, QString *error = nullptr);

// What a person or terminal needs who is to have these areas: the ways to them, and all below each unless
// some of that is named.
QStringList WithWays(QStringList lines);
// These areas with what leads to the machines, where nothing does yet.
QStringList WithWaysTo(const QStringList &machines, QStringList lines);

} // namespace modMain
