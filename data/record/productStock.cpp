/*
 * Joins a product's counted lots with the movements after them. The counts first give each lot's
 * last stamp and the latest of all; movedSince then loads the movements, and productStock drops
 * those that a count already covers. Lots are matched by their field texts, and the sums in left
 * decide which uncounted lots remain.
 */
#include "data/record/productStock.h"

#include "data/record/Tspr.h"
#include "data/record/Tsst.h"
#include "data/record/stockFields.h"
#include "data/record/tsio.h"
#include "data/record/tssv.h"

namespace {

// Lots whose fields differ only in case are one lot, so every key of counted and left is made
// here.
QString lotOf(const QString &fields) {
    return fields.toCaseFolded();
}

// Made or used since the last count of all, and before it for lots that were counted earlier.
QList<StockQuantity> movedSince(const QString &product, const QList<StockRecord::Lot> &counts,
                                const QHash<QString, QString> &counted, const QString &lastCount) {
    const auto load = [&](const QString &from, const QStringList &ofLots) {
        return Tspr::LoadStockByProd(product, from, ofLots) + tsio::LoadStockByProd(product, from, ofLots);
    };
    QStringList earlier;
    QString firstCount = lastCount;
    bool isNamed = true;
    for (const StockRecord::Lot &count : counts) {
        const QString at = counted.value(lotOf(count.fields));
        if (at == lastCount)
            continue;
        earlier << count.id;
        firstCount = std::min(firstCount, at);
        isNamed &= !QString(count.fields).remove(u'\t').isEmpty();
    }
    QList<StockQuantity> moved = load(lastCount, {});
    if (earlier.isEmpty())
        return moved;
    // Newer records came with the first load, so only those up to lastCount are added. If one of
    // the earlier lots has no field text, the load isn't limited to lots, and productStock sorts
    // out the rest.
    for (const StockQuantity &record : load(firstCount, isNamed ? earlier : QStringList())) {
        if (record.stamp <= lastCount)
            moved << record;
    }
    return moved;
}

} // namespace

QList<StockRecord::Lot> productStock(const QString &product, const QString &except) {
    QList<StockRecord::Lot> stock = Tsst::LoadByProd(product);
    QHash<QString, QString> counted; // when, by lot
    QString lastCount;
    for (const StockRecord::Lot &count : std::as_const(stock)) {
        QString &last = counted[lotOf(count.fields)];
        last = std::max(last, count.DateTime);
        lastCount = std::max(lastCount, last);
    }
    QList<StockQuantity> moved = movedSince(product, stock, counted, lastCount);
    moved.removeIf([&](const StockQuantity &record) { return record.record == except; });

    stock += tssv::LoadByProd(product);
    QHash<QString, double> left;
    // Adding to infinity leaves it infinite, so no movement can bring a known lot below the limit.
    for (const StockRecord::Lot &known : std::as_const(stock))
        left[lotOf(known.fields)] = std::numeric_limits<double>::infinity(); // shown even when it is used up

    const QStringList fields = stockFieldTexts(product, moved);
    QList<StockRecord::Lot> since;
    for (qsizetype i = 0; i < moved.size(); ++i) {
        const QString lot = lotOf(fields[i]);
        // If lot A was counted on day 5 and the last count of all was on day 10, A's movement of
        // day 7 stays, while one of a never counted lot is skipped. Without any count lastCount is
        // empty, and every stamp is later.
        if (moved[i].stamp <= counted.value(lot, lastCount))
            continue;
        left[lot] += moved[i].quantity;
        since.append({moved[i].record, fields[i], moved[i].quantity, moved[i].stamp, moved[i].isOld});
    }
    constexpr double nothing = 1e-9;
    // Needs the complete sums, so it follows the loop: +10 and -10 of an uncounted lot make 0, and
    // both entries go.
    since.removeIf([&](const StockRecord::Lot &record) { return left[lotOf(record.fields)] < nothing; });
    return stock + since;
}
