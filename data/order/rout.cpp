/*
 * Loads routes sorted by description and writes an edited list back. The update runs in one
 * transaction: it deletes routes, reads which ids are left, then inserts or updates the rows. It
 * works on a copy of the rows, which replaces the caller's list only after success.
 */
#include "data/order/rout.h"

#include "core/common/modCommon.h"
#include "core/db/runInTransaction.h"
#include "core/system/ProgramState.h"
#include "data/order/RouteStep.h"
#include "data/recordChanges.h"

#include <QSet>

using namespace Qt::StringLiterals;

namespace {

// The steps go with their route.
bool deleteRoute(const QString &id, QString *error) {
    return record::sendRemoval<rout>(id, error) && Rous::DeleteRoute(id);
}

bool store(rout::Row &row, const QSet<QString> &known, QString *error) {
    if (row.Id.isEmpty())
        row.Id = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
    const rout route{row.Id, row.Desc, row.Id_Prod};
    // A row whose id is not in the table is inserted, whatever hasChanged says; the upper case
    // makes "r1" and "R1" the same id.
    if (!known.contains(row.Id.toUpper()))
        return record::sendNew(route, error);
    return !row.hasChanged || record::sendUpdate<rout>(row.Id, record::assignments(route), error);
}

} // namespace

QList<rout> rout::LoadRoutes() {
    QList<rout> routes = record::load<rout>({.table = u"Rout"_s});
    std::stable_sort(routes.begin(), routes.end(),
                     [](const rout &a, const rout &b) { return a.Desc < b.Desc; });
    return routes;
}

bool rout::Update(const QStringList &deleted, QList<Row> &rows, QString *error) {
    QList<Row> stored;
    const bool isStored = runInTransaction(
        [&] {
            stored = rows;
            for (const QString &id : deleted) {
                if (!id.isEmpty() && !deleteRoute(id, error))
                    return false;
            }
            // Read after the deletions, so a row with an id deleted just now counts as new and is
            // inserted again.
            QSet<QString> known;
            for (const rout &route : LoadRoutes())
                known.insert(route.Id.toUpper());
            return std::all_of(stored.begin(), stored.end(),
                               [&](Row &row) { return store(row, known, error); });
        },
        error);
    if (isStored)
        rows = stored; // an id that was rolled back would count as stored
    return isStored;
}
