// What movements tell about the stock of a product.
#include "data/record/stockFields.h"
#include "data/record/tsio.h"

using namespace Qt::StringLiterals;

static QList<StockQuantity> movedQuantities(const QString &condition) {
    QList<StockQuantity> moved;
    for (EdbRows rows({.table = u"TSIO"_s, .fields = u"Id,QT,IO,MachDate"_s, .where = condition}); rows;
         rows.next()) {
        const double quantity = rows.real("QT");
        moved.append({rows.text("Id"), rows.integer("IO") == tsio::Input ? -quantity : quantity,
                      VarnekUtiCommon::StampOf(rows.text("MachDate"))});
    }
    return moved;
}

QList<StockQuantity> tsio::LoadStockByProd(const QString &product, const QString &from,
                                           const QStringList &ofLots) {
    // What is planned for an order moves nothing, and a production that lists its own product as output has
    // made it once.
    return movedQuantities(
        u"Id_Prod=%1 AND QT<>0 AND RIGHT(MachDate,14)>%2 AND NOT EXISTS (SELECT 1 FROM z9sche o WHERE "
        "o.Id=z9tsio.Id2) AND (IO=%3 OR NOT EXISTS (SELECT 1 FROM z9tspr r WHERE r.Id=z9tsio.Id2 AND "
        "r.Id_Prod=z9tsio.Id_Prod))"_s.arg(sqlText(product), sqlText(from), QString::number(Input)) +
        mayBeOfLots(u"z9tsio"_s, ofLots));
}

StockTotals tsio::FilterUponStock(const QString &exceptId, const StockQuestion &question, int side) {
    QList<StockQuantity> moved = movedQuantities(u"Id_Prod="_s + sqlText(question.product));
    moved.removeIf([&](const StockQuantity &movement) { return movement.record == exceptId; });
    return stockByNextField(question, moved, side);
}
