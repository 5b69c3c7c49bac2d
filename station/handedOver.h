// A terminal hands its copies of recorded data over, and the shared database becomes like them. Only what
// others have recorded, corrected or deleted without its knowledge stays: their messages still wait for it,
// or came after it had begun.
#pragma once
#include "station/TerminalSession.h"

class HandedOver {
public:
    // False: the change can be carried out as it is.
    bool settles(const TerminalMessage &message);

private:
    enum Fate { IsThere, IsGone };
    using Records = QHash<QString, Fate>; // by id
    const Records &unknownTo(const TerminalMessage &message, const QString &table);
    QHash<QString, Records> m_unknown; // by table
};
