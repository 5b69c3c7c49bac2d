// Who answers for a machine.
#pragma once
#include <QString>

namespace modMain {

// The responsible person of the team that is on the machine at a moment, else of the shift. Empty when there
// is none.
QString GetMachineResponsible(const QString &machine, const QString &dateTime);

// The period of the machine's present shift. Who may look at others keeps the one that was given. False, and
// both stay as they are, when the database did not answer.
bool GetShiftPeriod(const QString &machine, QString &start, QString &end);

} // namespace modMain
