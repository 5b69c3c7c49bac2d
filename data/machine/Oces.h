// Stored OCE and OPCE figures of a machine for the periods of Oees (table OCEs).
#pragma once
#include "core/db/Record.h"
#include "data/machine/Targets.h"

struct Oces {
    QString Id; // machine
    float OCE0 = 0;
    float OCE1 = 0;
    float OCE2 = 0;
    float OCE3 = 0;
    float OCE4 = 0;
    float OCE5 = 0;
    float OPCE0 = 0;
    float OPCE1 = 0;
    float OPCE2 = 0;
    float OPCE3 = 0;
    float OPCE4 = 0;
    float OPCE5 = 0;
    QString OCELastUpdate;

    static constexpr const char *table = "OCEs";
    static constexpr auto columns() {
        return std::tuple{Column{"Id", &Oces::Id},       Column{"OCE0", &Oces::OCE0},
                          Column{"OCE1", &Oces::OCE1},   Column{"OCE2", &Oces::OCE2},
                          Column{"OCE3", &Oces::OCE3},   Column{"OCE4", &Oces::OCE4},
                          Column{"OCE5", &Oces::OCE5},   Column{"OPCE0", &Oces::OPCE0},
                          Column{"OPCE1", &Oces::OPCE1}, Column{"OPCE2", &Oces::OPCE2},
                          Column{"OPCE3", &Oces::OPCE3}, Column{"OPCE4", &Oces::OPCE4},
                          Column{"OPCE5", &Oces::OPCE5}, Column{"OCELastUpdate", &Oces::OCELastUpdate}};
    }

    bool GetRecord(const QString &machine);
    // In percent; 0 for an unknown period.
    float MachineGetOCE(int period) const;
    int MachineGetColor(const Targets &targets, int period, QString &label) const;
};
