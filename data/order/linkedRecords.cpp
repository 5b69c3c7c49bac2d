/*
 * Deletes work orders with their fields, route, movements, messages, links and planned crews, as
 * one transaction. The steps are chained, so the first that fails skips the rest. The change
 * notices for the orders and their status periods are queued last, inside the same transaction.
 */
#include "data/order/linkedRecords.h"

#include "comm/VarnecPDB_sending.h"
#include "comm/VarnekCom.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "data/order/Scsc.h"
#include "data/order/plannedCrews.h"
#include "data/record/Regi.h"
#include "data/record/tsio.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

static bool deleteOwned(const QString &order) {
    for (const QString &table : {u"PrFi"_s, u"Rost"_s}) {
        if (!VarnekCom::SendChange(u"Del "_s + table, ChangeRecord::remove(table).where(u"Id2"_s, order)))
            return false;
    }
    return tsio::Delete(order) && Regi::DeleteByLink(u"Sche"_s + order);
}

// Else those before and behind them would wait for each other for ever.
static bool deleteLinks(const QStringList &orders) {
    const QString ids = sqlTextList(orders);
    // An order is looked for on both sides of a link, as the one that waits and as the one before
    // it.
    const QList<Scsc> links =
        record::load<Scsc>({.table = u"Scsc"_s, .where = u"Id_Sche IN (%1) OR Id_Pred IN (%1)"_s.arg(ids)});
    // An empty list passes the test below, so a query without an answer must not look like orders
    // without links.
    requireAnswer();
    return std::all_of(links.begin(), links.end(),
                       [](const Scsc &link) { return Scsc::DeleteLink(link.Id_Sche, link.Id_Pred); });
}

bool modMain::DeleteLinkedRecords(const QString &orders, const std::function<bool()> &isAllowed) {
    bool isRefused = false;
    const QStringList ids = orders.split(u',', Qt::SkipEmptyParts);
    const bool deleted = runInTransaction([&] {
        isRefused = isAllowed && !isAllowed();
        return !isRefused && std::all_of(ids.begin(), ids.end(), deleteOwned) && deleteLinks(ids) &&
               plannedCrews::remove(ids) && VarnecPDB::QueueRecordChanges(orders, u"Sche"_s, u"Sche"_s, {}) &&
               VarnecPDB::QueueRecordChanges(orders, u"Scst"_s, u"Scst"_s, u"Id2"_s);
    });
    // Only a failed deletion is told here.
    if (!deleted && !isRefused)
        record::tellRefused(VarnekLan::TranslateText(u"Schedule"_s));
    return deleted;
}
