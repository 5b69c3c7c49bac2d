#include "data/order/linkedRecords.h"

#include "comm/VarnecPDB_sending.h"
#include "comm/VarnekCom.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "data/order/Scsc.h"
#include "data/people/Tspe.h"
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
    const QList<Scsc> links =
        record::load<Scsc>({.table = u"Scsc"_s, .where = u"Id_Sche IN (%1) OR Id_Pred IN (%1)"_s.arg(ids)});
    requireAnswer();
    return std::all_of(links.begin(), links.end(),
                       [](const Scsc &link) { return Scsc::DeleteLink(link.Id_Sche, link.Id_Pred); });
}

// The stay that begins with that record. Who was there before leaves as planned then.
static bool deleteStay(const Tspe &plan, const Tspe &coming) {
    const QString machine = VarnekUtiCommon::WithoutStamp(coming.MachDate);
    const QList<Tspe> all = record::load<Tspe>(
        {.table = u"TsPF"_s, .where = machineRange(machine) + u" AND Id_Pers="_s + sqlText(coming.Id_Pers)});
    requireAnswer();
    const qsizetype place = std::ranges::find(all, coming.Id, &Tspe::Id) - all.begin();
    const bool wasThere = place > 0 && all[place - 1].InOut != 0;
    const bool leaves = !wasThere && place + 1 < all.size() && all[place + 1].InOut == 0;
    return plan.DeleteResources(coming.Id) && (!leaves || plan.DeleteResources(all[place + 1].Id));
}

// Who was planned to come for an order, unless another one begins there at the same moment.
static bool deletePlannedCrews(const QStringList &orders) {
    Tspe plan;
    plan.Plan = true;
    const QList<Tspe> coming = record::loadFrom<Tspe>(
        u"SELECT * FROM z9tspf WHERE `InOut`<>0 AND MachDate IN (SELECT MachDate FROM z9sche WHERE Id IN "
        u"(%1)) "
        "AND NOT EXISTS (SELECT 1 FROM z9sche o WHERE o.MachDate=z9tspf.MachDate AND o.Id NOT IN (%1)) "
        "ORDER BY MachDate,Id"_s.arg(sqlTextList(orders)));
    requireAnswer();
    QMap<QString, QString> since; // by machine
    for (const Tspe &one : coming) {
        if (!deleteStay(plan, one))
            return false;
        const QString machine = VarnekUtiCommon::WithoutStamp(one.MachDate);
        if (!since.contains(machine))
            since.insert(machine, VarnekUtiCommon::StampOf(one.MachDate));
    }
    return std::all_of(since.keyBegin(), since.keyEnd(), [&](const QString &machine) {
        return plan.CorrectLists(machine, since.value(machine));
    });
}

bool modMain::DeleteLinkedRecords(const QString &orders, const std::function<bool()> &isAllowed) {
    bool isRefused = false;
    const QStringList ids = orders.split(u',', Qt::SkipEmptyParts);
    const bool deleted = runInTransaction([&] {
        isRefused = isAllowed && !isAllowed();
        return !isRefused && std::all_of(ids.begin(), ids.end(), deleteOwned) && deleteLinks(ids) &&
               deletePlannedCrews(ids) && VarnecPDB::QueueRecordChanges(orders, u"Sche"_s, u"Sche"_s, {}) &&
               VarnecPDB::QueueRecordChanges(orders, u"Scst"_s, u"Scst"_s, u"Id2"_s);
    });
    if (!deleted && !isRefused)
        record::tellRefused(VarnekLan::TranslateText(u"Schedule"_s));
    return deleted;
}
