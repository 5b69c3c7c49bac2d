// Sends changes and messages to the central station and to other terminals.
#pragma once
#include "core/common/ChangeRecord.h"

#include <QString>

namespace VarnekCom {

// Takes one message: stores it in a packet for its destinations and, where it concerns this terminal too,
// carries it out at once. True: it is safe, or it leaves with the commit of the transaction that is open.
// destinations: "1" everybody (a change of shared data), "CENTRAL", a terminal's name, or a comma list.
bool SendMessage(const QString &id, const QString &destinations, const QString &content,
                 const QString &change, QString *error = nullptr);

// The usual case: a change of shared data, stamped now, for everybody. A record that is not valid is
// refused with its own error text.
bool SendChange(const QString &subject, const ChangeRecord &change, QString *error = nullptr);

} // namespace VarnekCom
