// Places persons on several machines at once: all of it or nothing. Whoever isn't named stays where somebody
// else has put them meanwhile.
#pragma once
#include "data/people/inOut.h"

namespace modMain {

struct CrewChange {
    QString machine;
    QStringList gone;
    Roster placed; // who comes, or gets another share
};
struct CrewChanges {
    QList<CrewChange> machines;
    QString stamp;
    bool plan = false;
    QString until;  // who is planned to come goes then; empty: stays
    QString line;   // these are its machines, which count as one
    QString person; // who may be asked to leave other machines; empty: everybody who comes
    std::optional<QString>
        team;        // becomes the machines' (empty: none); nothing: that of who does it, if people come
    QString ownTeam; // for which who does it works today, once it is known
};
// Asks what must be known before. False when somebody doesn't want to, who knows why, or with an error.
bool ChangeCrews(CrewChanges &changes, QString &error);

} // namespace modMain
