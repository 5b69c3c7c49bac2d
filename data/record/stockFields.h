// Quantities of a product by its user-defined fields, for all records of stock, productions and movements.
#pragma once
#include "data/fields/FieldSet.h"
#include "data/record/stockTotals.h"

// What the fields that tell stock apart say for each record, joined by tabs.
QStringList stockFieldTexts(const QString &product, const QList<StockQuantity> &records,
                            int kind = modFields::AllKinds);
// A condition for records of the table that may be of a lot of these stock records; empty: any.
QString mayBeOfLots(const QString &table, const QStringList &stockRecords);
// Adds the quantities by these texts.
void addStock(const QString &product, const QList<StockQuantity> &records, StockTotals &totals);
// The quantities that fit the question, by the value of the next field.
StockTotals stockByNextField(const StockQuestion &question, const QList<StockQuantity> &records, int kind);
