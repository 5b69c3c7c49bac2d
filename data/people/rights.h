// What a person may see and do, and the teams that the person is in.
#pragma once
#include <QStringList>

namespace modMain {

// Does the current person hold the role, generally or in that area?
bool UserHasLineRole(int role, const QString &line);
// May the current person change a record of that author? Only their own, or all as a supervisor.
bool UserCanEdit(const QString &author);
// Tells that a record can't be changed: it belongs to somebody else, or is one's own and locked.
void TellNotOwner(const QString &author);
bool UserCanEditRecord(const QString &table, const QString &id); // false for a record that is not there
// Limits a selection of persons, joined with PeMa, to those whose machine is one of that person's.
QString GetPersonMachineFilter(bool seesAll, const QString &person);
// The teams that a person is in: rows of Team::Load, and the members of each.
void GetTeamsOfPerson(const QString &person, QStringList &teams, QStringList &members);
QString GetTeamIdsOf(const QString &person); // comma list

} // namespace modMain
