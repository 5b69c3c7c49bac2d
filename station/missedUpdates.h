// While a terminal was off line others may have changed all rows of a kind, such as the pieces of an order
// that got another number. What it has recorded without knowing so follows, whoever is heard first.
#pragma once
#include "core/common/Change.h"
#include "station/TerminalSession.h"

class MissedUpdates {
public:
    // After the change was carried out. True: the row isn't what the sender has made of it.
    bool repeat(const TerminalMessage &message);
    // An on-line terminal has made its change long before this message. Gives what off-line ones had brought
    // since then and follows now: only that, since others may have the former number by now.
    QList<Change> repeatLate(const TerminalMessage &message);

private:
    const QList<Change> &missedBy(const TerminalMessage &message, const QString &table);
    QHash<QString, QList<Change>> m_missed; // by table
};
