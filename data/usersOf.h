// What still needs a record: it can't be deleted or get another id. Whoever deletes one asks here first, and
// again when the deletion is stored. The answers are what the message "DELREFERENCE" names; empty: nothing.
// They throw when the database doesn't answer, and off-line where former months count: copies don't hold
// them.
#pragma once
#include <QStringList>

namespace usersOf {

// What goes in the same step needs nothing any more.
struct MachinesLeaving {
    QStringList ids = {};
    bool withPlacesAndStandards = false; // the machine's own ones go, too
};
QString machine(const QString &id, const MachinesLeaving &leaving = {});
// It keeps its code then. States that the central station has noted by itself don't count.
bool isRecorded(const QString &machine);
QString area(const QString &id);
// The part of it that stays when what stands in the area has gone elsewhere, with its orders.
QString routesThrough(const QString &area);
QString product(const QString &id, const QStringList &leaving = {});
bool isProduced(const QString &product); // quantities are recorded: it stays good, scrap or rework
QString person(const QString &id);
QString planOf(const QString &person); // machines of the coming days; the plan follows another id
QString timeUsage(const QString &id);
bool isRecordedState(const QString &timeUsage); // machines were in it
QString calculation(const QString &id);
QString valueList(const QString &id); // fields that offer it
// What names a user-defined field by its variable: the conditions of its value list, and others. Of ProF or
// CAuF.
QString variable(const QString &definitions, const QString &name, const QString &itsValueList);
QString measureSource(const QString &id);
QString measureIssue(const QString &code);
QString consumptionType(const QString &id);
QString consumptionIssue(const QString &code);
QString eventType(const QString &id);
QString unit(const QString &id);
QString currency(const QString &id);

// The other way round: what a record names must be in its table still. Empty ids name nothing.
bool areThere(const QString &table, QStringList ids, QString &reason);

// The reason for a refusal. The kind is a text key ("AMachine").
QString refusal(const QString &kind, const QString &id, const QString &users);

} // namespace usersOf
