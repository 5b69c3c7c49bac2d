// Places persons on several machines at once: all of it or nothing. Whoever isn't named stays where somebody
// else has put them meanwhile.
#pragma once
#include "data/people/inOut.h"

namespace modMain {

struct CrewChange {
    QString machine;
    QStringList gone;
    Roster placed; // who comes, or gets another share or end
};
struct CrewChanges {
    QList<CrewChange> machines;
    QString stamp;
    bool plan = false;
    QString until;  // who is placed in the plan goes then; empty: as planned before, or never
    QString line;   // these are its machines, which count as one
    QString person; // who may be asked to leave other machines; empty: everybody who comes, placed by who
                    // is logged on
    std::optional<QString> team;      // becomes the machines' (empty: none); nothing: that of who comes
    QHash<QString, QString> ownTeams; // for which people work today, by who comes, once it is known
};
// Asks what must be known before. False when somebody doesn't want to, who knows why, or with an error.
bool ChangeCrews(CrewChanges &changes, QString &error);

} // namespace modMain
