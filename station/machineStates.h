// The periods that a machine spends in its states (table TSTU), as the station writes them.
#pragma once
#include <QHash>

namespace machineStates {

// The state counts from the stamp up to the next period that is recorded. Saying it twice changes nothing.
// forceNew: a new period also when the machine is in that state already. Whoever asks, the state before ends
// by the rules of the time sheet, and with the pieces that were made in it. Without a time usage, as long as
// the plant has none, nothing begins.
void begin(const QString &machine, const QString &stamp, const QString &timeUsage, const QString &author,
           bool forceNew = false);

// On or off, as a button says it: a machine that stands keeps the cause of its stop, one that produces the
// state in which it does.
void turn(const QString &machine, bool on, const QString &stamp, const QString &author, bool forceNew);

// Somebody has entered the state that holds at that moment: what the machine made before it is recorded,
// unless later pieces are already.
void entered(const QString &machine, const QString &stamp);

// The type of each time usage.
QHash<QString, int> types();

// In which the machine produces when nobody says in which.
QString production(const QString &machine);
// A stop that nobody has justified yet.
inline const QString unjustified = QStringLiteral("FAI");

} // namespace machineStates
