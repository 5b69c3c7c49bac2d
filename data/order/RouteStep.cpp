/*
 * Stores route steps of products and of work orders with one template, whose owner argument picks
 * the table. Update is the way in for a step that may be new or known; the other methods insert,
 * remove or compare. stepsOfRoutes works backwards and finds which orders were made from a route
 * step.
 */
#include "data/order/RouteStep.h"

#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/order/sche.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

template <RouteOf owner>
QList<RouteStep<owner>> RouteStep<owner>::LoadRouteSteps(const QString &ownerId) {
    // Alternatives share a step number, and the id keeps them in a steady order.
    return record::load<RouteStep>(
        {.table = QLatin1String(table), .where = u"Id2="_s + sqlText(ownerId), .orderBy = u"Step,Id"_s});
}

template <RouteOf owner>
bool RouteStep<owner>::Update() {
    // The new id stays in the object, so a second Update finds the stored row and changes it
    // instead of inserting another.
    if (Id.isEmpty())
        Id = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
    const bool isKnown = edb().ExistsRecordById(QLatin1String(table), Id);
    const bool stored =
        isKnown ? record::sendUpdate<RouteStep>(Id, record::assignments(*this)) : RecordInsert();
    if (!stored)
        record::tellRefused(VarnekLan::TranslateText(u"TheRoutes"_s));
    return stored;
}

template <RouteOf owner>
bool RouteStep<owner>::RecordInsert(QString *error) const {
    return record::sendNew(*this, error);
}

template <RouteOf owner>
void RouteStep<owner>::Delete(const QStringList &ids) {
    // A refused removal is told, and the remaining ids are still tried.
    for (const QString &id : ids) {
        if (!record::sendRemoval<RouteStep>(id))
            record::tellRefused(QLatin1String(table));
    }
}

template <RouteOf owner>
bool RouteStep<owner>::DeleteRoute(const QString &ownerId) {
    const QString code = QLatin1String(table);
    return VarnekCom::SendChange(u"Del "_s + code, ChangeRecord::remove(code).where(u"Id2"_s, ownerId));
}

template <RouteOf owner>
QString RouteStep<owner>::checkText() const {
    QStringList cells{QString::number(Step), Id_Mach, Desc, VarnekUtiCommon::FieldToText(Workload),
                      QString::number(Mandat)};
    for (const float number : {SetupTime, CycleT, CycleQ, TeardownTime})
        cells << VarnekUtiCommon::FieldToText(number);
    // The tab keeps neighbours apart: step 1 on machine 23 differs from step 12 on machine 3.
    return cells.join(u'\t');
}

// The header declares these two as extern, and the bodies are only here, so each owner needs its
// instantiation.
template struct RouteStep<RouteOf::Product>;
template struct RouteStep<RouteOf::WorkOrder>;

QHash<QString, int> stepsOfRoutes(const QList<sche> &orders) {
    QHash<QString, QString> numbers;
    for (const sche &order : orders)
        numbers.insert(order.Id, order.OrderId);
    QSet<QString> made;
    for (const Rost &step : record::load<Rost>(
             {.table = u"Rost"_s, .where = u"Id2 IN (%1)"_s.arg(sqlTextList(numbers.keys()))})) {
        // Order "100-20" counts if its route has a step 20. The hyphen belongs to the comparison,
        // otherwise step 2 would also fit "100-12".
        if (const QString number = numbers.value(step.Id2);
            number.endsWith(u'-' + QString::number(step.Step)))
            made.insert(number);
    }
    // A failed read must not pass for orders that no route has made.
    requireAnswer();
    QHash<QString, int> steps;
    for (const sche &order : orders) {
        if (made.contains(order.OrderId))
            steps.insert(order.Id, order.Operation().toInt());
    }
    return steps;
}
