// Terminals that were off line may have corrected what somebody else has corrected or deleted meanwhile. What
// arrives last holds, and whoever is overruled reads so. Only approvals of inspections add up.
#pragma once
#include "core/common/Change.h"
#include "station/TerminalSession.h"

#include <QHash>
#include <QStringList>

class EntryConflicts {
public:
    // Before the change is carried out.
    void note(const Change &change, const TerminalMessage &message);
    // The persons who have something to read.
    QStringList settle();

private:
    struct Overruled {
        QString person;
        QString link;  // table and id
        QString place; // machine and stamp of the entry; when it is gone, perhaps only that of the correction
    };
    QList<Overruled> m_overruled;
    QHash<QString, QStringList> m_approvals; // by inspection: who had approved it before
};
