// The currencies in which consumption costs something (table Curr).
#pragma once
#include "core/db/Record.h"

struct CurrencyRow {
    QString Id;       // upper case
    qint16 Order = 0; // place in the list, from 0
    float Equiv = 0;  // of one in the base currency, whose own is 1

    static constexpr const char *table = "Curr";
    static constexpr auto columns() {
        return record::columns<CurrencyRow>(
            {{"Id", &CurrencyRow::Id}, {"Order", &CurrencyRow::Order}, {"Equiv", &CurrencyRow::Equiv}});
    }
};
