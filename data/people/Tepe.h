// Who belongs to which team (table TePe).
#pragma once
#include "core/db/Record.h"

struct Tepe {
    QString Id_Team;
    QString Id_Pers;

    static constexpr const char *table = "TePe";
    static constexpr auto columns() {
        return record::columns<Tepe>({{"Id_Team", &Tepe::Id_Team}, {"Id_Pers", &Tepe::Id_Pers}});
    }
};
