// Who clocks in and out on a machine: the change that is decided (checkIn.h), and its records.
#pragma once
#include <QStringList>
#include <functional>
#include <optional>

namespace modMain {

// Persons with their shares of presence (1 = 100 %), side by side.
struct Roster {
    QStringList persons;
    QList<float> shares;
};

// Who is on the machine at a moment. With update, the chosen ones become those who are to be there: the
// person with the share (0: without the person), and all who are there already.
void ProcessActivePersons(const QString &machine, bool update, const QString &stamp, const QString &person,
                          float share, Roster &active, Roster &chosen);

// What is to be written. modGUI_Uti::CheckIfIn_GUI and MakeUserInOut_GUI prepare it.
struct PersonsInOut {
    QString machine;
    QString person;             // who does it
    QString team;               // becomes the machine's with whoever comes in; empty: stays
    QString mover;              // leaves other machines for this one, without the right to work on several;
                                // empty: everybody who comes
    QString line;               // nobody leaves its machines for this one
    bool plan = false;          // the planned records
    bool onlyPerson = false;    // nobody else comes or goes
    std::optional<Roster> base; // who was there when it was decided; nothing: who is there now
    Roster wanted;              // who is to be there
    float most = 0;             // nobody comes when more are there by then; 0: any number
    QStringList removed;
    Roster added;
};
// All or nothing. Lists may hold "id-name" in place of ids. Removed and added are then those who went and
// came.
bool ApplyPersonsInOut(PersonsInOut &change, const QString &stamp, QString &error);
// Several machines together, with what else belongs to it.
bool ApplyPersonsInOut(QList<PersonsInOut> &changes, const QString &stamp, const std::function<bool()> &also,
                       QString &error);

// May the current person record on the machine? Outside the present shift only who works outside it.
bool CanEditMachineNow(const QString &machine, const QString &stamp);

} // namespace modMain
