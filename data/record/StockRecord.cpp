/*
 * Answers what stock a product has, as lots, a total, a latest stamp or totals by field value.
 * Each of these reads its records through ofProduct, so its Alive=1 condition holds for them all.
 * Tsst and tssv pass their own table name to the shared methods.
 */
#include "data/record/StockRecord.h"

#include "data/record/Tsst.h"
#include "data/record/stockFields.h"
#include "data/record/tssv.h"

using namespace Qt::StringLiterals;

QList<StockRecord> StockRecord::ofProduct(const char *table, const QString &product) {
    return record::load<StockRecord>(
        {.table = QLatin1StringView(table), .where = u"Alive=1 AND Id_Prod="_s + sqlText(product)});
}

static QList<StockQuantity> quantitiesOf(const QList<StockRecord> &stock) {
    QList<StockQuantity> quantities;
    for (const StockRecord &record : stock)
        quantities.append({record.Id, record.QT});
    return quantities;
}

// Compares the stamps as text, which finds the latest while they are equally long and begin with
// the year. Without stock the result stays empty.
QString StockRecord::latestUpdate(const char *table, const QString &product) {
    QString latest;
    for (const StockRecord &record : ofProduct(table, product))
        latest = std::max(latest, record.DateTime);
    return latest;
}

StockTotals StockRecord::byNextField(const char *table, const StockQuestion &question) {
    return stockByNextField(question, quantitiesOf(ofProduct(table, question.product)),
                            modFields::InputFields);
}

QList<StockRecord::Lot> StockRecord::lots(const char *table, const QString &product) {
    const QList<StockRecord> stock = ofProduct(table, product);
    // The loop below pairs texts[i] with stock[i], so the order must stay that of the loaded
    // records: sorting or filtering just one of the lists would give lots the fields of others.
    const QStringList texts = stockFieldTexts(product, quantitiesOf(stock), modFields::AllKinds);
    QList<Lot> lots;
    for (qsizetype i = 0; i < stock.size(); ++i)
        lots.append({stock[i].Id, texts[i], stock[i].QT, stock[i].DateTime});
    return lots;
}

QList<StockRecord::Lot> Tsst::LoadByProd(const QString &product) {
    return lots(table, product);
}

double tssv::LoadQtByProduct(const QString &product) {
    double quantity = 0;
    for (const StockRecord &record : ofProduct(table, product))
        quantity += record.QT;
    return quantity;
}

QList<StockRecord::Lot> tssv::LoadByProd(const QString &product) {
    return lots(table, product);
}
