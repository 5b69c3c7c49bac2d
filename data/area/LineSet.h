// Sets of areas, read in a few queries however many they are.
#pragma once
#include "data/area/Line.h"

namespace LineSet {

// --- LineSet.cpp
// In ascending order: all, or those that the current person is assigned to.
QStringList LoadIds(bool superAdmin);
// Line::ToStr of each, in ascending order; with a person only those that he or she is assigned to.
QStringList Load(const QString &person, bool onlyNotArchived, bool onlyAreasOfProcesses);
// Only an area that the current person is assigned to, whatever the roles are. Figures, state and graphic
// stay as they were.
bool LoadById(const QString &id, Line &line);
// By id, not in the order of the list.
QList<Line> LoadByIds(const QStringList &ids, bool loadOee, bool loadState);

// --- What a screen may offer (LineSet_filtered.cpp)
// Comma lists that narrow the areas: those of the person and of the terminal. An empty list narrows nothing.
struct Allowed {
    QString userLines;
    QString userProcesses;
    QString deviceLines;
    QString deviceProcesses;

    bool operator==(const Allowed &) const = default;
};
// The lists of who is logged on and of this terminal.
Allowed CurrentlyAllowed();

// The areas of the current person.
QList<Line> ViewLoadLines(const Allowed &allowed = CurrentlyAllowed());
// Those below an area, or the topmost ones. They are kept until modMain::ClearAreaListCache or a refresh. On
// an error the list is empty and the message tells why.
QList<Line> LoadFiltered(const QString &line, bool refresh, QString &message,
                         const Allowed &allowed = CurrentlyAllowed());

// --- For the members above: areas of a query with their elements and representatives. Throws when the
// database doesn't answer; the members above then find nothing.
QList<Line> Read(const EdbQuery &query);
// Limits a query to the areas that a person is assigned to.
EdbQuery OfPerson(EdbQuery query, const QString &person);

} // namespace LineSet
