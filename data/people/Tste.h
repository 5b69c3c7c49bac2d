// When teams clock in and out on machines (table TsTe). A machine has one active team at most.
#pragma once
#include "core/db/Record.h"

struct Tste {
    QString Id;
    QString MachDate; // machine and stamp
    QString Id_Team;
    quint8 InOut = 0; // 1 in, 0 out
    QString Id_Author;
    QString Created;

    static constexpr const char *table = "TsTe";
    static constexpr auto columns() {
        return record::columns<Tste>({{"Id", &Tste::Id},
                                      {"MachDate", &Tste::MachDate},
                                      {"Id_Team", &Tste::Id_Team},
                                      {"InOut", &Tste::InOut},
                                      {"Id_Author", &Tste::Id_Author},
                                      {"Created", &Tste::Created}});
    }

    // Adds the record in force at the start and those of the period, without its end: IN or OUT, when, team
    // and its description, author, created. False when there is none.
    static bool Load(const QString &machine, const QString &start, const QString &end, QStringList &rows);
    static QString MachineActTeam(const QString &machine, const QString &moment); // empty when there is none
    // The same if it is on all of them.
    static QString TeamOfMachines(const QStringList &machines, const QString &moment);
    // The team of a person who clocked in becomes the machine's.
    static bool AutoInsertTeamUponUser(const QString &machine, const QString &team);
    // Clocks the active team out and the other in; with an empty one the machine stays without.
    static bool MngTeams(const QString &machine, const QString &moment, const QString &team);
    // From now on it works nowhere. Throws when nobody knows where it does.
    static bool ClockOutEverywhere(const QString &team);
};
