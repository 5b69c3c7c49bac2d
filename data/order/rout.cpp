#include "data/order/rout.h"

#include "core/common/modCommon.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/order/RouteStep.h"
#include "data/recordChanges.h"

#include <QSet>

using namespace Qt::StringLiterals;

namespace {

// The steps go with their route.
bool deleteRoute(const QString &id) {
    if (runInTransaction([&] { return record::sendRemoval<rout>(id) && Rous::DeleteRoute(id); }))
        return true;
    record::tellRefused(VarnekLan::TranslateText(u"TheRoutes"_s));
    return false;
}

bool store(rout::Row &row, const QSet<QString> &known) {
    if (row.Id.isEmpty())
        row.Id = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
    const rout route{row.Id, row.Desc, row.Id_Prod};
    if (!known.contains(row.Id.toUpper()))
        return record::sendNew(route);
    return !row.hasChanged || record::sendUpdate<rout>(row.Id, record::assignments(route));
}

} // namespace

QList<rout> rout::LoadRoutes() {
    QList<rout> routes = record::load<rout>({.table = u"Rout"_s});
    std::stable_sort(routes.begin(), routes.end(),
                     [](const rout &a, const rout &b) { return a.Desc < b.Desc; });
    return routes;
}

bool rout::Update(const QStringList &deleted, QList<Row> &rows) {
    for (const QString &id : deleted) {
        if (!id.isEmpty() && !deleteRoute(id))
            return false;
    }
    QSet<QString> known;
    for (const rout &route : LoadRoutes())
        known.insert(route.Id.toUpper());
    return std::all_of(rows.begin(), rows.end(), [&](Row &row) { return store(row, known); });
}
