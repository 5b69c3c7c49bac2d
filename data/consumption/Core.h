// How much of a consumption type belongs to a product, a machine or a person, from a date on. Several tables
// have these columns: CoMd, CoMp, CoMe and the like.
#pragma once
#include "core/db/Record.h"

struct Core {
    QString Id; // ends with the stamp since when it holds
    float ConsMin = 0;
    float ConsMax = 0;
    float CostMin = 0;
    float Co2 = 0;
    QString Id_Unit; // empty: that of the consumption type
    float Seconds = 0;
    quint8 Daily = 0;
    quint8 IO = 0;

    static constexpr auto columns() {
        return record::columns<Core>({{"Id", &Core::Id},
                                      {"ConsMin", &Core::ConsMin},
                                      {"ConsMax", &Core::ConsMax},
                                      {"CostMin", &Core::CostMin},
                                      {"CO2", &Core::Co2},
                                      {"Id_Unit", &Core::Id_Unit},
                                      {"Seconds", &Core::Seconds},
                                      {"Daily", &Core::Daily},
                                      {"IO", &Core::IO}});
    }

    // The current row of a selection.
    bool ReadRecord(int db);
    // The version in force at the stamp with which the id ends; without one everything stays as it was.
    void Load(const QString &id, const QString &table);
};
