#include "station/workOrders.h"

#include "core/db/keyRange.h"
#include "data/order/Scst.h"
#include "data/order/sche.h"
#include "station/database.h"

using namespace Qt::StringLiterals;

namespace workOrders {
namespace {

Quantities produced(const QString &orderNumber, const QString &machine, const QString &from,
                    const QString &to) {
    const auto sums = edb().query(
        u"SELECT STRAIGHT_JOIN p.ProdType,SUM(r.QT) FROM z9tspr r JOIN z9prod p ON p.Id=r.Id_Prod WHERE r.PN=? AND "_s +
            machineRange(machine, from, to, u"r.MachDate"_s) + u" GROUP BY p.ProdType"_s,
        {orderNumber});
    if (!sums)
        throw RunTimeError(edb().GetLastError(0), u"The quantities could not be read"_s);
    double quantities[3] = {};
    for (int row = 0; row < sums->rowCount(); ++row) {
        if (const int type = sums->text(row, 0).toInt(); type < 3)
            quantities[type] = sums->text(row, 1).toDouble();
    }
    return {quantities[0], quantities[1], quantities[2]};
}

} // namespace

Quantities recompute(const QString &order) {
    Quantities sum;
    sche record;
    if (!record.GetRecordById(order))
        return sum;
    const QList<Scst> steps = record::load<Scst>(
        {.table = u"Scst"_s, .where = u"Id2="_s + sqlText(order), .orderBy = u"Created,Id"_s});
    for (qsizetype i = 0; i < steps.size(); ++i) {
        const Scst &step = steps[i];
        if (step.Status != Scst::Working)
            continue;
        const QString end = i + 1 < steps.size() ? steps[i + 1].Created : QString();
        const Quantities part = produced(record.OrderId, step.Id_Mach, step.Created, end);
        Scst updated = step;
        updated.Qt = part.good;
        updated.Qt_Scrap = part.scrap;
        updated.Qt_Rework = part.rework;
        database::writeDifference(step, updated, u"Id"_s, step.Id);
        sum = {sum.good + part.good, sum.scrap + part.scrap, sum.rework + part.rework};
    }
    database::execute(u"UPDATE z9sche SET QT=? WHERE Id=?"_s, {sum.good - sum.scrap - sum.rework, order});
    return sum;
}

void askForGoodQuantity(const QString &order) {
    database::execute(
        u"UPDATE z9scst SET NeedGoodQt=1 WHERE Id2=? AND Status=? ORDER BY Created DESC LIMIT 1"_s,
        {order, int(Scst::Working)});
}

} // namespace workOrders
