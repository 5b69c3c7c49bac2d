// Further stock (table TSSV).
#pragma once
#include "data/record/StockRecord.h"

struct tssv : StockRecord {
    static constexpr const char *table = "TSSV";

    static double LoadQtByProduct(const QString &product);
    static QString LoadUpdateTimeByProd(const QString &product) { return latestUpdate(table, product); }
    // By the value of the field behind those of the question; nothing when it names none.
    static StockTotals FilterUponStock(const StockQuestion &question) { return byNextField(table, question); }
    static QList<Lot> LoadByProd(const QString &product);
};
