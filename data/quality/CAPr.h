// For which products a self-inspection task is (table CAPr). None: for every product.
#pragma once
#include "core/db/Record.h"

struct CAPr {
    QString Id_Caut;
    QString Id_Prod;

    static constexpr const char *table = "CAPr";
    static constexpr auto columns() {
        return record::columns<CAPr>({{"Id_Caut", &CAPr::Id_Caut}, {"Id_Prod", &CAPr::Id_Prod}});
    }
};
