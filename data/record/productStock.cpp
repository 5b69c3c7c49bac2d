#include "data/record/productStock.h"

#include "data/record/Tspr.h"
#include "data/record/Tsst.h"
#include "data/record/stockFields.h"
#include "data/record/tsio.h"
#include "data/record/tssv.h"

static QString lotOf(const QString &fields) {
    return fields.toCaseFolded();
}

QList<StockRecord::Lot> productStock(const QString &product, const QString &except) {
    QList<StockRecord::Lot> stock = Tsst::LoadByProd(product);
    QHash<QString, QString> counted; // when, by lot
    for (const StockRecord::Lot &count : std::as_const(stock)) {
        QString &last = counted[lotOf(count.fields)];
        last = std::max(last, count.DateTime);
    }
    const QStringList counts = counted.values();
    const auto [first, last] = std::minmax_element(counts.begin(), counts.end());
    const QString firstCount = counts.isEmpty() ? QString() : *first;
    const QString lastCount = counts.isEmpty() ? QString() : *last;

    stock += tssv::LoadByProd(product);
    QHash<QString, double> left;
    for (const StockRecord::Lot &known : std::as_const(stock))
        left[lotOf(known.fields)] = std::numeric_limits<double>::infinity(); // shown even when it is used up

    QList<StockQuantity> moved =
        Tspr::LoadStockByProd(product, firstCount) + tsio::LoadStockByProd(product, firstCount);
    moved.removeIf([&](const StockQuantity &record) { return record.record == except; });
    const QStringList fields = stockFieldTexts(product, moved);
    QList<StockRecord::Lot> since;
    for (qsizetype i = 0; i < moved.size(); ++i) {
        const QString lot = lotOf(fields[i]);
        if (moved[i].stamp <= counted.value(lot, lastCount))
            continue;
        left[lot] += moved[i].quantity;
        since.append({moved[i].record, fields[i], moved[i].quantity, moved[i].stamp});
    }
    constexpr double nothing = 1e-9;
    since.removeIf([&](const StockRecord::Lot &record) { return left[lotOf(record.fields)] < nothing; });
    return stock + since;
}
