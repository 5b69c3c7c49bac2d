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
        return record::columns<Oces>({{"Id", &Oces::Id},
                                      {"OCE0", &Oces::OCE0},
                                      {"OCE1", &Oces::OCE1},
                                      {"OCE2", &Oces::OCE2},
                                      {"OCE3", &Oces::OCE3},
                                      {"OCE4", &Oces::OCE4},
                                      {"OCE5", &Oces::OCE5},
                                      {"OPCE0", &Oces::OPCE0},
                                      {"OPCE1", &Oces::OPCE1},
                                      {"OPCE2", &Oces::OPCE2},
                                      {"OPCE3", &Oces::OPCE3},
                                      {"OPCE4", &Oces::OPCE4},
                                      {"OPCE5", &Oces::OPCE5},
                                      {"OCELastUpdate", &Oces::OCELastUpdate}});
    }

    bool GetRecord(const QString &machine);
    // In percent; 0 for an unknown period.
    float MachineGetOCE(int period) const;
    int MachineGetColor(const Targets &targets, int period, QString &label) const;
};
