// Consumption targets of a machine (table CoPc), a product (CoPd) or a person (CoPe), in percent: 0 is the
// most that is allowed, 100 the least.
#pragma once
#include "core/db/Record.h"

struct ConsAssign {
    QString Id; // owner-consumption type
    float Target1 = 0;
    float Target2 = 0;

    static constexpr const char *table = "CoPc";
    static constexpr auto columns() {
        return record::columns<ConsAssign>(
            {{"Id", &ConsAssign::Id}, {"Target1", &ConsAssign::Target1}, {"Target2", &ConsAssign::Target2}});
    }
};
