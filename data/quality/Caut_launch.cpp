#include "core/common/Pieces.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/localstore/VarnecPDB.h"
#include "data/fields/fieldChanges.h"
#include "data/machine/Mach.h"
#include "data/order/orderFollowUps.h"
#include "data/quality/Caut.h"
#include "data/quality/Ctrl.h"
#include "data/record/modExceptions.h"
#include "data/record/timeUsageAt.h"
#include "data/recordsById.h"

using namespace Qt::StringLiterals;

namespace {

bool hasInspections(const QString &id) {
    Mach machine;
    return machine.GetRecord(id) && !VarnekUtiCommon::IsBitSet(machine.ProcessType, Caut::NotOnMachine);
}

struct Task {
    QString id;
    QString fieldVar;
};

// The active ones of a machine that are for the product.
QList<Task> tasksFor(const Caut::Situation &situation, const QString &condition, const QString &order) {
    const QString statement =
        u"SELECT t.Id,t.FieldVar FROM %1 t WHERE t.Active=1 AND %2 AND %3 AND %4 ORDER BY %5"_s.arg(
            sqlTable(u"CAut"_s), keyBegins(situation.machine + u'-', u"t.Id"_s), condition,
            Caut::IsForProduct(u"t.Id"_s, sqlText(situation.product)), order);
    const auto rows = edb().query(statement);
    requireAnswer();
    QList<Task> tasks;
    for (int row = 0; rows && row < rows->rowCount(); ++row)
        tasks.append({rows->text(row, 0), rows->text(row, 1)});
    return tasks;
}

// Every quantity asks for them: they are kept until one of the tables changes.
QList<Task> TasksForEvent(const Caut::Situation &situation, Caut::Event event) {
    static VarnecPDB::Kept<QHash<QStringList, QList<Task>>> kept({u"CAut"_s, u"CAPr"_s, u"Prod"_s});
    const auto known = kept.now();
    const QStringList key{situation.machine, situation.product, QString::number(event)};
    if (const auto found = known->constFind(key); found != known->constEnd())
        return *found;
    QList<Task> tasks = tasksFor(situation, u"(t.Events & %1)<>0"_s.arg(1 << event), u"t.Id"_s);
    std::sort(tasks.begin(), tasks.end(), [](const Task &a, const Task &b) { return a.id < b.id; });
    known->insert(key, tasks);
    return tasks;
}

// Those that count today, in this state of the machine.
QStringList allowed(const QList<Task> &tasks, const Caut::Situation &situation) {
    if (tasks.isEmpty())
        return {};
    QStringList ids;
    for (const Task &task : tasks)
        ids << task.id;
    return modCommon::AllowedByExceptions(
        u"CAuE"_s, u"Id_Task"_s, ids,
        {situation.machine, VarnekUtiCommon::StampToDate(situation.stamp),
         situation.timeUsage.isEmpty()
             ? modMain::GetMachineTimeUsageAt(situation.machine, situation.stamp, modMain::AnyTimeUsage)
             : situation.timeUsage});
}

QStringList launchedBy(Caut::Event event, const Caut::Situation &situation) {
    const QList<Task> tasks = TasksForEvent(situation, event);
    return tasks.isEmpty() || !hasInspections(situation.machine) ? QStringList() : allowed(tasks, situation);
}

} // namespace

QString Caut::IsForProduct(const QString &task, const QString &product) {
    return u"(EXISTS (SELECT 1 FROM %1 r WHERE r.Id_Caut=%2 AND r.Id_Prod=%3) "
           "OR NOT EXISTS (SELECT 1 FROM %1 r JOIN %4 e ON e.Id=r.Id_Prod WHERE r.Id_Caut=%2))"_s.arg(
               sqlTable(u"CAPr"_s), task, product, sqlTable(u"Prod"_s));
}

QStringList Caut::LaunchWhenProdOrScheChange_Check(const Situation &situation, bool productChanged,
                                                   const QString &order, bool orderChanged) {
    QStringList tasks;
    if (productChanged)
        tasks = launchedBy(ProductChange, situation);
    if (orderChanged && !order.isEmpty())
        tasks += launchedBy(OrderChange, situation);
    tasks.removeDuplicates();
    return tasks;
}

QStringList Caut::LaunchWhenFieldChange_Check(const Situation &situation, const QString &production,
                                              const modFieldsGen::EnteredValues &values) {
    QList<Task> tasks = TasksForEvent(situation, FieldChange);
    if (tasks.isEmpty() || !hasInspections(situation.machine))
        return {};
    tasks.removeIf([&](const Task &task) {
        return task.fieldVar.isEmpty() ||
               !modFields::HaveWatchedValuesChanged(u"PrFi"_s, production, values, task.fieldVar);
    });
    return allowed(tasks, situation);
}

QStringList Caut::LaunchWhenOrderStop_Check(const Situation &situation) {
    return launchedBy(OrderStop, situation);
}

QStringList Caut::LaunchWhenManual_Check(const Situation &situation) {
    return launchedBy(ByHand, situation);
}

QStringList Caut::LaunchWhenStatus_Check(const Situation &situation) {
    if (!hasInspections(situation.machine))
        return {};
    const QString begins = u"EXISTS (SELECT 1 FROM %1 s WHERE s.Id_Caut=t.Id AND s.Id_Tius=%2)"_s.arg(
        sqlTable(u"Catu"_s), sqlText(situation.timeUsage));
    return allowed(tasksFor(situation, begins, u"t.Id"_s), situation);
}

QList<Caut> Caut::PeriodicTasks(const QString &machine, const QString &product) {
    const QString comesRound = u"(t.EvQ>0 OR t.EvM>0 OR t.EvProdM>0)"_s;
    QStringList ids;
    for (const Task &task : tasksFor({.machine = machine, .product = product}, comesRound, u"t.Id"_s))
        ids << task.id;
    return record::loadByIds<Caut>(ids).values();
}

bool Caut::AskValues(const QString &task, const QString &record, const QString &machDate,
                     modFieldsGen::EnteredValues &fields) {
    const modFields::KeepFieldSet others;
    modFieldsGen::NewValuesRequest request;
    request.definitions = u"CAuF"_s;
    request.values = u"CtFi"_s;
    request.owner = task;
    request.kind = modFields::AllKinds;
    request.record = record;
    request.machDate = machDate;
    return modFieldsGen::AskFields(request, fields);
}

bool Caut::LaunchWhenEvent_Do(const QString &record, const QString &id, const QString &stamp,
                              const QString &machine, const QString &orderId,
                              const modFieldsGen::EnteredValues &fields) {
    Caut task;
    return task.GetRecord(id) && Ctrl::TaskGen({.id = record,
                                                .machine = machine,
                                                .task = id,
                                                .due = stamp,
                                                .orderId = orderId,
                                                .lapsePending = !task.isPeriodic()},
                                               fields);
}

void Caut::plugIn() {
    modScheOperations::launchTask = &LaunchWhenEvent_Do;
}
