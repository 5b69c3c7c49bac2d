// Stored OEE figures of a machine for six periods (table OEEs): 0 the current shift, 1 to 5 the configured
// periods. The central station computes them.
#pragma once
#include "core/db/Record.h"

struct Oees {
    QString Id; // machine
    // Time base; 0: no data
    float OEE0TT = 0;
    float OEE1TT = 0;
    float OEE2TT = 0;
    float OEE3TT = 0;
    float OEE4TT = 0;
    float OEE5TT = 0;
    // Availability, 1 is 100 %
    float OEE0A = 0;
    float OEE1A = 0;
    float OEE2A = 0;
    float OEE3A = 0;
    float OEE4A = 0;
    float OEE5A = 0;
    // Operative availability
    float OEE0O = 0;
    float OEE1O = 0;
    float OEE2O = 0;
    float OEE3O = 0;
    float OEE4O = 0;
    float OEE5O = 0;
    // Performance
    float OEE0P = 0;
    float OEE1P = 0;
    float OEE2P = 0;
    float OEE3P = 0;
    float OEE4P = 0;
    float OEE5P = 0;
    // Quality
    float OEE0Q = 0;
    float OEE1Q = 0;
    float OEE2Q = 0;
    float OEE3Q = 0;
    float OEE4Q = 0;
    float OEE5Q = 0;
    QString OEELastUpdate;

    static constexpr const char *table = "OEEs";
    static constexpr auto columns() {
        return std::tuple{Column{"Id", &Oees::Id},         Column{"OEE0TT", &Oees::OEE0TT},
                          Column{"OEE1TT", &Oees::OEE1TT}, Column{"OEE2TT", &Oees::OEE2TT},
                          Column{"OEE3TT", &Oees::OEE3TT}, Column{"OEE4TT", &Oees::OEE4TT},
                          Column{"OEE5TT", &Oees::OEE5TT}, Column{"OEE0A", &Oees::OEE0A},
                          Column{"OEE1A", &Oees::OEE1A},   Column{"OEE2A", &Oees::OEE2A},
                          Column{"OEE3A", &Oees::OEE3A},   Column{"OEE4A", &Oees::OEE4A},
                          Column{"OEE5A", &Oees::OEE5A},   Column{"OEE0O", &Oees::OEE0O},
                          Column{"OEE1O", &Oees::OEE1O},   Column{"OEE2O", &Oees::OEE2O},
                          Column{"OEE3O", &Oees::OEE3O},   Column{"OEE4O", &Oees::OEE4O},
                          Column{"OEE5O", &Oees::OEE5O},   Column{"OEE0P", &Oees::OEE0P},
                          Column{"OEE1P", &Oees::OEE1P},   Column{"OEE2P", &Oees::OEE2P},
                          Column{"OEE3P", &Oees::OEE3P},   Column{"OEE4P", &Oees::OEE4P},
                          Column{"OEE5P", &Oees::OEE5P},   Column{"OEE0Q", &Oees::OEE0Q},
                          Column{"OEE1Q", &Oees::OEE1Q},   Column{"OEE2Q", &Oees::OEE2Q},
                          Column{"OEE3Q", &Oees::OEE3Q},   Column{"OEE4Q", &Oees::OEE4Q},
                          Column{"OEE5Q", &Oees::OEE5Q},   Column{"OEELastUpdate", &Oees::OEELastUpdate}};
    }
    static QString Properties();

    bool GetRecord(const QString &machine);
    struct Factors {
        float A = 0;
        float O = 0;
        float P = 0;
        float Q = 0;
    };
    Factors GetOEEByPeriod(int period) const;

    enum Figure { OEE, OperativeOEE, OperativeAvailability, Availability, Performance, Quality };
    // In percent; 0 without a row. The time base and the last update stay as they are without one.
    static float MachineGetOEE(const QString &machine, int period, int figure, float &timeBase,
                               QString &lastUpdate);

    static bool Create(const QString &machine);

    // A missing key or a value that does not fit throws; what came before it is set.
    QString ExportToJSON() const;
    void ImportFromJSON(const QString &json);
};
