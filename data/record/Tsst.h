// The plant's stock (table TSST).
#pragma once
#include "data/record/StockRecord.h"

struct Tsst : StockRecord {
    static constexpr const char *table = "TSST";

    static QString LoadUpdateTimeByProd(const QString &product) { return latestUpdate(table, product); }
    // By the value of the field behind those of the question; nothing when it names none.
    static StockTotals FilterUponStock(const StockQuestion &question) { return byNextField(table, question); }
    static QList<Lot> LoadByProd(const QString &product);
};
