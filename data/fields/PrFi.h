// One value of a user-defined field; the tables PrFi and CtFi are alike.
#pragma once
#include "core/db/Record.h"

struct PrFi {
    QString Id;
    QString MachDate; // machine and stamp of the record that it belongs to
    QString Id2;      // that record; empty: the last number of a counter
    QString Id_Field; // its definition
    QString Val;      // dates as stamps
    QString Id_Author;
    QString Created;
    QString Id_Mod;
    QString Modified;

    static constexpr const char *table = "PrFi";
    static constexpr auto columns() {
        return record::columns<PrFi>({{"Id", &PrFi::Id},
                                      {"MachDate", &PrFi::MachDate},
                                      {"Id2", &PrFi::Id2},
                                      {"Id_Field", &PrFi::Id_Field},
                                      {"Val", &PrFi::Val},
                                      {"Id_Author", &PrFi::Id_Author},
                                      {"Created", &PrFi::Created},
                                      {"Id_Mod", &PrFi::Id_Mod},
                                      {"Modified", &PrFi::Modified}});
    }
};
