// Which time usages launch a self-inspection task when they begin (table Catu).
#pragma once
#include "core/db/Record.h"

struct Catu {
    QString Id_Caut;
    QString Id_Tius;

    static constexpr const char *table = "Catu";
    static constexpr auto columns() {
        return record::columns<Catu>({{"Id_Caut", &Catu::Id_Caut}, {"Id_Tius", &Catu::Id_Tius}});
    }
};
