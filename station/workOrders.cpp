#include "station/workOrders.h"

#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "data/order/orderOfPieces.h"
#include "data/record/orderQuantities.h"
#include "station/database.h"

using namespace Qt::StringLiterals;

namespace workOrders {
namespace {

// An order may go on for so long that its first records are old ones.
Quantities produced(const QString &orderNumber, const QString &machine, const QString &from,
                    const QString &to) {
    QStringList records;
    for (const QString &table : {u"z9tspr"_s, u"z9tspr_h"_s})
        records << u"SELECT Id_Prod,QT FROM %1 WHERE PN=? AND %2"_s.arg(table,
                                                                        machineRange(machine, from, to));
    const auto sums = database::query(
        u"SELECT STRAIGHT_JOIN p.ProdType,SUM(r.QT) FROM (%1) r JOIN z9prod p ON p.Id=r.Id_Prod "
        "WHERE p.`Group`=0 GROUP BY p.ProdType"_s.arg(records.join(u" UNION ALL ")),
        {orderNumber, orderNumber});
    double quantities[3] = {};
    for (int row = 0; row < sums->rowCount(); ++row) {
        if (const int type = sums->text(row, 0).toInt(); type < 3)
            quantities[type] = sums->text(row, 1).toDouble();
    }
    return {quantities[0], quantities[1], quantities[2]};
}

QList<Scst> stepsOf(const QString &order) {
    return record::load<Scst>(
        {.table = u"Scst"_s, .where = u"Id2="_s + sqlText(order), .orderBy = u"Created,Id"_s});
}

} // namespace

Quantities recompute(const QString &order) {
    Quantities sum;
    sche record;
    // Terminals add to the order while this adds up what they have recorded.
    if (!record.LockRecordById(order)) {
        requireAnswer();
        return sum;
    }
    for (const orderOfPieces::Work &step : orderOfPieces::workOn(record.OrderId)) {
        // A recurring order counts from its last start on. When that is corrected, the work before it has
        // other pieces, too.
        const bool isFormer = record.Recurring != 0 && step.Created < record.Started;
        if (step.Id2 != record.Id || (isFormer && step.countsUntil < record.Started))
            continue;
        Quantities part = produced(record.OrderId, step.Id_Mach, step.Created, step.countsUntil);
        part.good += orderQuantities::outOfGroups(record, step.Id_Mach, step.Created, step.stopped);
        if (part != Quantities{step.Qt, step.Qt_Scrap, step.Qt_Rework})
            database::write(ChangeRecord::update(u"Scst"_s)
                                .set(u"Qt"_s, part.good)
                                .set(u"Qt_Scrap"_s, part.scrap)
                                .set(u"Qt_Rework"_s, part.rework)
                                .where(u"Id"_s, step.Id));
        if (!isFormer)
            sum = {sum.good + part.good, sum.scrap + part.scrap, sum.rework + part.rework};
    }
    if (sum.stillGood() != record.Qt)
        database::write(ChangeRecord::update(u"Sche"_s).set(u"QT"_s, sum.stillGood()).where(u"Id"_s, order));
    return sum;
}

// The terminal says so just before it writes the new status, but its message may come later.
void askForGoodQuantity(const QString &order, int newStatus, const QString &stamp) {
    QList<Scst> steps = stepsOf(order);
    if (!steps.isEmpty() && steps.last().Status == newStatus) {
        if (steps.last().Created != stamp)
            return; // it had ended before: this is the answer, or its quantity is counted anew
        steps.removeLast();
    }
    if (!steps.isEmpty() && steps.last().Status == Scst::Working)
        database::write(
            ChangeRecord::update(u"Scst"_s).set(u"NeedGoodQt"_s, 1).where(u"Id"_s, steps.last().Id));
}

void Touched::note(const Change &change) {
    static const QHash<QString, QString> concerned{
        {u"TSPR"_s, u"SELECT '',PN,MIN(MachDate),MAX(MachDate) FROM z9tspr WHERE %1 GROUP BY PN,"
                    "LEFT(MachDate,CHAR_LENGTH(MachDate)-14)"_s},
        {u"Scst"_s, u"SELECT Id2,OrderId,CONCAT(Id_Mach,z9scst.Created),CONCAT(Id_Mach,z9scst.Created) FROM "
                    "z9scst JOIN z9sche ON z9sche.Id=Id2 WHERE z9scst.Status=2 AND %1"_s},
        {u"Sche"_s, u"SELECT Id FROM z9sche WHERE %1"_s}};
    const QString selection = concerned.value(change.table);
    if (selection.isEmpty())
        return;
    const bool isTotal = change.table != u"TSPR" && change.values.startsWith(u"Qt"_s, Qt::CaseInsensitive);
    if (change.table == u"Sche" && !isTotal)
        return;
    const QString table = sqlTable(change.table);
    const QString condition =
        change.isInsertion()
            ? modCommon::KeyCondition(*edb().ConWrite(), table, change.values)
            : modCommon::BuildConditionList(*edb().ConWrite(), change.conditions, table, u" AND "_s);
    if (condition.isEmpty())
        return; // a whole table, which only copies lose
    const auto rows = database::query(selection.arg(condition));
    for (int row = 0; row < rows->rowCount(); ++row) {
        if (isTotal) {
            m_orders << rows->text(row, 0);
        } else {
            m_numbers << rows->text(row, 1);
            m_times.insert({rows->text(row, 2), rows->text(row, 3)});
        }
    }
}

// Orders of a number share its pieces, and those that work together what their group makes.
void Touched::recount() const {
    QStringList orders = m_orders.values();
    orders += database::query(u"SELECT Id FROM z9sche WHERE OrderId<>'' AND OrderId IN (%1)"_s.arg(
                                  sqlTextList(m_numbers.values())))
                  ->texts(0);
    for (const auto &[first, last] : m_times)
        orders += orderOfPieces::workedBetween(
            VarnekUtiCommon::WithoutStamp(first),
            VarnekUtiCommon::StampAfter(VarnekUtiCommon::StampOf(first), -1), // it may stop in that second
            VarnekUtiCommon::StampAfter(VarnekUtiCommon::StampOf(last), 1));
    orders.sort(); // they are changed in the same sequence everywhere
    orders.removeDuplicates();
    for (const QString &order : std::as_const(orders))
        recompute(order);
}

} // namespace workOrders
