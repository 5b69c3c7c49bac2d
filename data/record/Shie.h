// On which dates a shift applies and on which not (table Shie),;
// modExceptions tells what follows from them.
#pragma once
#include "core/db/Record.h"

struct Shie {
    QString Id_Shift;
    QString DateMach; // yyyymmdd, zeros for any year, month or day; then a machine, or nothing for all
    quint8 Include = 0;
    QString Id_TU;          // empty: in any time usage
    quint8 OrderActive = 0; // 0 always, 1 while an order works, 2 while none does

    static constexpr const char *table = "Shie";
    static constexpr auto columns() {
        return record::columns<Shie>({{"Id_Shift", &Shie::Id_Shift},
                                      {"DateMach", &Shie::DateMach},
                                      {"Include", &Shie::Include},
                                      {"Id_TU", &Shie::Id_TU},
                                      {"OrderActive", &Shie::OrderActive}});
    }
};
