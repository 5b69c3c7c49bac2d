// What movements tell about the stock of a product.
#include "data/record/stockFields.h"
#include "data/record/tsio.h"

using namespace Qt::StringLiterals;

QList<StockQuantity> tsio::LoadStockByProd(const QString &product, const QString &from,
                                           const QStringList &ofLots) {
    // What is planned for an order moves nothing, and a production that lists its own product as output has
    // made it once.
    const auto hasOwner = [](const QString &table, const QString &also = {}) {
        // Refers to the movement as t, so the statement around this condition has to give z9tsio
        // that alias.
        return u"EXISTS (SELECT 1 FROM %1 o WHERE o.Id=t.Id2%2)"_s.arg(table, also);
    };
    const QString sameProduct = u" AND o.Id_Prod=t.Id_Prod"_s;
    // For a production of P, its output P is left out, while an output Q and all its inputs count,
    // even an input P. A movement whose owner is in none of these tables counts too.
    const QString counts = u" AND %1 AND NOT %2 AND NOT %3 AND (IO=%4 OR NOT (%5 OR %6))"_s.arg(
        isUsed, hasOwner(u"z9sche"_s), hasOwner(u"z9sche_h"_s), QString::number(Input),
        hasOwner(u"z9tspr"_s, sameProduct), hasOwner(u"z9tspr_h"_s, sameProduct));
    return movedStock({.table = u"z9tsio"_s,
                       .quantity = u"CASE IO WHEN %1 THEN -QT ELSE QT END"_s.arg(QString::number(Input)),
                       .condition = counts},
                      product, from, ofLots);
}

// Takes the quantities whoever the owner is, so orders are not sorted out as in LoadStockByProd.
// An input of 30 goes in as -30; stockByNextField then does the grouping by field values.
StockTotals tsio::FilterUponStock(const QString &exceptId, const StockQuestion &question, int side) {
    QList<StockQuantity> moved;
    for (EdbRows rows({.table = u"TSIO"_s,
                 .fields = u"Id,QT,IO"_s,
                 .where = u"Id_Prod=%1 AND Id<>%2 AND %3"_s.arg(sqlText(question.product), sqlText(exceptId),
                                                                isUsed)});
         rows; rows.next())
        moved.append({rows.text("Id"), rows.integer("IO") == Input ? -rows.real("QT") : rows.real("QT")});
    return stockByNextField(question, moved, side);
}
