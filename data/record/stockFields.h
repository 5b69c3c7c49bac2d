// Quantities of a product by its user-defined fields, for all records of stock, productions and movements.
#pragma once
#include "data/fields/FieldSet.h"
#include "data/record/stockTotals.h"

// What the fields that tell stock apart say for each record, joined by tabs.
QStringList stockFieldTexts(const QString &product, const QList<StockQuantity> &records,
                            int kind = modFields::AllKinds);
// The definitions of a variable, for a condition: by their ids the server knows whether few records have
// values, and begins with these.
QString fieldsCalled(const QString &variable);
// Records of a table t that add to the stock or take from it.
struct StockMoves {
    QString table;
    QString quantity = QStringLiteral("QT");
    QString condition = {}; // begins with AND
};
// Those of the product after the stamp, also where they are history by now; without one the live records.
// ofLots: stock records; those of other lots may be left out.
QList<StockQuantity> movedStock(const StockMoves &moves, const QString &product, const QString &from,
                                const QStringList &ofLots);
// The quantities that fit the question, by the value of the next field.
StockTotals stockByNextField(const StockQuestion &question, const QList<StockQuantity> &records, int kind);
