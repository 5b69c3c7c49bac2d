// Asks what must be known before persons clock in or out on a machine: whether too many would be there,
// whether they leave other machines, and for which team. Nothing is written here.
//
//     if (Pers::CheckIfUserMustBeIn(machine, person.Id, person.Roles)) {
//         checkIn = modGUI_Uti::CheckIfIn_GUI(machine, person.Id);
//         if (!checkIn)
//             return;
//     }
//     ...
//     if (checkIn && !modMain::ApplyPersonsInOut(*checkIn, stamp, error))
#pragma once
#include "data/people/inOut.h"

#include <optional>

namespace modGUI_Uti {

// Nothing when the person doesn't want to, or may not.
std::optional<modMain::PersonsInOut> CheckIfIn_GUI(const QString &machine, const QString &person,
                                                   float share = 1, const QString &line = {});

struct InOutQuestion {
    QString machine;
    bool add = true;     // the person joins those who are there; else `wanted` is taken as it is
    QString person;      // empty: each person of the list may be asked about other machines
    bool silent = false; // no question about other machines
    float share = 1;     // 0: out
    bool keep = true;    // compare with those whom the caller knows to be there
    int stage = 1;       // of an operation on several machines
    int stages = 1;
    QString line; // its machines count as one
    modMain::Roster wanted;
    QString stamp;     // when it is; empty: now
    bool plan = false; // compares with who is planned then
    QStringList left;  // machines that the person leaves in any case
};
struct InOutDecision : modMain::PersonsInOut {
    bool anyAdded = false;
};
// False: it was refused. limitConfirmed goes through all stages of an operation.
bool MakeUserInOut_GUI(const InOutQuestion &question, InOutDecision &decision, bool &limitConfirmed);
// The same for a list that is complete, without a team. `active`: who is there; empty: asks.
bool MngOperNames_GUI(const InOutQuestion &question, const modMain::Roster &active, InOutDecision &decision,
                      bool &limitConfirmed);

// Takes the machines of an area out of the list.
void RemoveLineMachines(const QString &line, QStringList &machines);
// "M1-Press,M2-Saw"; machines that don't exist are left out.
QString MachineListText(const QStringList &machines);

// Which of a person's teams (comma list) it is. Asks when there are several and none is set; false when the
// person leaves.
bool ChooseTeam(const QString &teams, QString &team);

} // namespace modGUI_Uti
