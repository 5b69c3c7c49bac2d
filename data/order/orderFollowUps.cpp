/*
 * Writes new statuses of orders and does what follows from them. ApplyStatusChanges stores the
 * entered fields, then writes all statuses in one transaction, those of the dependent orders last,
 * and only after that tells the ERP ledger and launches self-inspections. Both lists of orders
 * pass through ApplyStatusToOrder, which reads each order again before it decides.
 * NotifyStatusChange does the follow-ups for a single order whose status is already written.
 */
#include "data/order/orderFollowUps.h"

#include "comm/VarnekCom.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/system/ProgramState.h"
#include "data/fields/fieldChanges.h"
#include "data/machine/Mach.h"
#include "data/order/orderStatus.h"
#include "data/order/sche.h"
#include "data/people/Pers.h"
#include "data/record/Regi.h"
#include "data/record/activeProduction.h"
#include "data/record/erpLedger.h"
#include "data/record/tsio.h"
#include "data/recordsById.h"
#include "data/stationNotices.h"

using namespace Qt::StringLiterals;

namespace modScheOperations {

// While this is empty, LaunchTasks launches nothing and returns false.
TaskLauncher launchTask;

namespace {

// --- Fields that are asked for when production ends

bool storeAnswers(const tsio &movement, const QList<modFieldsGen::FinishAnswer> &answers) {
    // The set of fields is shared beyond this function and is filled below for this movement; the
    // object has to live until the values are saved.
    const modFields::KeepFieldSet keep;
    modFields::PrepareOwnerFields({.owner = movement.Id_Prod,
                                   .record = movement.Id,
                                   .kind = modFields::AllKinds,
                                   .machine = movement.Machine()});
    // An answer must match both the movement and the field, as the list holds the answers for all
    // movements. Values are set by the field's index, not by its id.
    for (int i = 0; i < modFields::fields().size(); ++i) {
        for (const modFieldsGen::FinishAnswer &answer : answers) {
            if (answer.record == movement.Id && answer.field == modFields::fields()[i].Id)
                modFields::SetFieldValues(i, answer.values);
        }
    }
    return modFields::SaveFieldValues(u"PrFi"_s, movement.Machine(), {}, movement.Id);
}

// --- What must be reported before an order ends

enum RequiredReport { Inputs = 0, Outputs = 1, OrderQuantity = 2 }; // bits of Mach.RequireNotify

// Grams of a tonne are something; corrections may leave a rest of rounding.
bool isNothing(double quantity) {
    // One gram is 0.000001 of a tonne and counts; 0.1 + 0.2 - 0.3 leaves about 0.00000000000000006
    // and doesn't.
    constexpr double rest = 1e-8;
    return std::abs(quantity) < rest;
}

// Products of one side whose movements add up to nothing, in the order of their first one.
QStringList KeysWithZeroTotal(const QList<tsio> &movements, int side) {
    // Movements of 5 and -5 name their product, 5 and -4 don't. A product without a movement is
    // never named, so a side without movements gives an empty list.
    QStringList products;
    QHash<QString, double> totals;
    for (const tsio &movement : movements) {
        // Whatever is not an input belongs to the other side.
        if ((movement.IO == tsio::Input) != (side == tsio::Input))
            continue;
        if (!totals.contains(movement.Id_Prod))
            products << movement.Id_Prod;
        totals[movement.Id_Prod] += movement.Qt;
    }
    products.removeIf([&](const QString &product) { return !isNothing(totals[product]); });
    return products;
}

} // namespace

bool LaunchTasks(const LaunchedTasks &tasks, const QString &stamp, const QString &machine) {
    bool any = false;
    // The records and fields belong to the tasks by index; where these lists are shorter, value()
    // gives an empty entry. A task that isn't launched doesn't stop the next.
    for (qsizetype i = 0; i < tasks.tasks.size() && launchTask; ++i)
        any |= launchTask(tasks.records.value(i), tasks.tasks[i], stamp, machine, tasks.order,
                          tasks.fields.value(i));
    return any;
}

bool AskFieldsOnFinish(const QString &machine, const QString &dateTime,
                       const QList<modFieldsGen::FinishAnswer> &answers) {
    // Without an active production the central station gets a message, but the answers are stored
    // all the same, since each names its own movement.
    if (modMain::GetMachineActiveProduction(machine, dateTime).Id.isEmpty()) {
        const QStringList trace{
            u"[T2]"_s, program().person.Id, u"1"_s, u"OnFinishFields"_s,
            u"No active production record found for process %1 at %2"_s.arg(machine, dateTime)};
        VarnekCom::SendMessage(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s, trace.join(u'|'), {});
    }
    QStringList records;
    for (const modFieldsGen::FinishAnswer &answer : answers)
        records << answer.record;
    // The sizes are compared below: two answers for one movement would otherwise count as two
    // records with only one found.
    records.removeDuplicates();
    const QHash<QString, tsio> movements = record::loadByIds<tsio>(records);
    // A movement that is gone makes the result false, yet the answers of the others are still
    // stored, as the loop doesn't stop at a failure.
    bool allStored = movements.size() == records.size();
    for (const tsio &movement : movements)
        allStored &= storeAnswers(movement, answers);
    return allStored;
}

NotifyResult NotifyStatusChange(const StatusNotice &notice, bool &hasLaunched) {
    // The order has its status: the others hear of it in any case.
    const bool hasFields = AskFieldsOnFinish(notice.machine, VarnekUtiCommon::GetNowStamp(), notice.answers);
    Mach machine;
    // Nothing below is done without the machine, and this result hides whether the fields were
    // stored.
    if (!machine.GetRecord(notice.machine))
        return NotifyResult::NoMachine;
    if (Mach::IsLinkedWithErp(notice.machine)) {
        const bool othersGoOn = sche::GetUnfinishedByOrderId(notice.order, notice.orderId);
        erpLedger::tellStatus(notice.order, notice.status, othersGoOn);
    }
    // A true that the caller has from an earlier launch is kept.
    hasLaunched |= LaunchTasks(notice.tasks, notice.stamp, notice.machine);
    stationNotices::recordsChanged(PlantChanges::Orders, notice.machine, notice.stamp, notice.stamp);
    return hasFields ? NotifyResult::Done : NotifyResult::FieldsNotStored;
}

// --- Several orders at once

static ApplyResult applyToDependents(const QList<NewStatus> &dependents, const StatusOptions &options,
                                     QString &error) {
    // Stops at the first failure, which makes the caller's transaction fail as a whole.
    for (const NewStatus &dependent : dependents) {
        if (sche::GetStatusById(dependent.order) == dependent.status)
            continue;
        const ApplyResult result = ApplyStatusToOrder(dependent.order, dependent.status, options, error);
        if (result != ApplyResult::Done)
            return result;
    }
    return ApplyResult::Done;
}

// A dependent order may be one of those that work on the machine.
static QList<NewStatus> withoutThoseOf(const QList<NewStatus> &orders, QList<NewStatus> dependents) {
    // With orders 5 and 8 and dependents 8 and 9, only 9 is left. Order 8 thus gets the status
    // meant for it as an order of the machine, and its tasks are launched once.
    dependents.removeIf([&](const NewStatus &dependent) {
        return std::any_of(orders.begin(), orders.end(),
                           [&](const NewStatus &order) { return order.order == dependent.order; });
    });
    return dependents;
}

// Those that somebody else has ended meanwhile kept their status, and the ERP system knows it. The refusal is
// of the last that it doesn't take.
static void tellErp(const QList<NewStatus> &changed, QString &refusal) {
    for (const NewStatus &one : changed) {
        sche order;
        const bool isKnown = order.GetRecordById(one.order);
        // An order that was read is told only if it has the status meant for it. One that wasn't
        // found is told only if the query had no answer, since otherwise it has been deleted.
        if (isKnown ? order.Status == one.status : !wasAnswered())
            erpLedger::tellStatus(one.order, one.status,
                                  isKnown && sche::GetUnfinishedByOrderId(order.Id, order.OrderId), &refusal);
    }
}

// The answers are stored before the transaction begins, so they aren't part of what it undoes when
// a status is refused. Messages to the ERP system and self-inspections wait until the statuses are
// written, as neither belongs to the transaction.
ApplyResult ApplyStatusChanges(const StatusChanges &changes, bool &hasLaunched, QString &error) {
    if (!AskFieldsOnFinish(changes.machine, VarnekUtiCommon::GetNowStamp(), changes.answers))
        return ApplyResult::FieldsNotStored;
    const QList<NewStatus> dependents = withoutThoseOf(changes.orders, changes.dependents);
    StatusOptions options{.stamp = changes.stamp, .onlyStatus = changes.onlyStatus};
    ApplyResult result = ApplyResult::Done;
    const bool isWritten = runInTransaction(
        [&] {
            // Only the orders of the machine are checked for missing reports, not their
            // dependents. The flag is set inside the function, so that each run of it begins with
            // the check on.
            options.checkZero = true;
            result = ApplyStatusToOrders(changes.orders, options, error);
            options.checkZero = false;
            if (result == ApplyResult::Done)
                result = applyToDependents(dependents, options, error);
            return result == ApplyResult::Done;
        },
        &error);
    // When every step succeeded but the transaction itself didn't, result still says Done and must
    // not be returned.
    if (!isWritten)
        return result == ApplyResult::Done ? ApplyResult::StatusNotWritten : result;

    const QList<NewStatus> changed = changes.orders + dependents;
    QString refusal;
    if (changes.tellErp)
        tellErp(changed, refusal);
    // Done also when the ERP system has refused something, because the statuses hold by then.
    for (const NewStatus &one : changed)
        hasLaunched |= LaunchTasks(one.tasks, changes.stamp, changes.machine);
    if (refusal.isEmpty())
        return ApplyResult::Done;
    error = refusal;
    return ApplyResult::ErpRefused;
}

// Opens no transaction: what was written before a failure stays unless the caller's transaction
// undoes it.
ApplyResult ApplyStatusToOrders(const QList<NewStatus> &orders, const StatusOptions &options,
                                QString &error) {
    for (const NewStatus &one : orders) {
        const ApplyResult result = ApplyStatusToOrder(one.order, one.status, options, error);
        if (result != ApplyResult::Done)
            return result;
    }
    return ApplyResult::Done;
}

ApplyResult ApplyStatusToOrder(const QString &id, int status, const StatusOptions &options, QString &error) {
    sche order;
    // A status can only rise here, and only from Working on, so a repeated call changes nothing
    // and counts as done.
    if (!order.GetRecordById(id) || order.Status < Scst::Working || order.Status >= status)
        return ApplyResult::Done; // somebody has deleted or ended it meanwhile, or it never began
    // Only an end is checked; a pause needs no reports.
    if (status == Scst::Ended && options.checkZero) {
        const QStringList missing = CheckZeroNotified(id);
        if (!missing.isEmpty()) {
            error = missing.join(u", "_s);
            return ApplyResult::NothingReported;
        }
    }
    // This way leaves the quantities alone and sends the notice to the stations itself, once the
    // status is written.
    if (options.onlyStatus) {
        if (!SetScheduleStatus(id, status, order.Id_Mach(), options.stamp, order.DueDate, &error,
                               order.Status))
            return ApplyResult::StatusNotWritten;
        stationNotices::recordsChanged(PlantChanges::Orders, order.Id_Mach(), options.stamp, options.stamp);
        return ApplyResult::Done;
    }
    return ScheUpdateQuantityAndStatus(order.Id_Mach(), id, status, options.stamp, order.DueDate, &error,
                                       order.Status)
               ? ApplyResult::Done
               : ApplyResult::QuantityNotUpdated;
}

// Gathers the order's production records, then adds up the movements that belong to them or to the
// order itself. RequireNotify chooses the checks by bit: 5 has bits 0 and 2 set and asks for
// inputs and the order quantity. An order or machine that can't be read gives an empty list and so
// doesn't hold up the end.
QStringList CheckZeroNotified(const QString &id) {
    sche order;
    Mach machine;
    if (!order.GetRecordById(id) || !machine.GetRecord(order.Id_Mach()))
        return {};
    const auto isRequired = [&](int bit) { return VarnekUtiCommon::IsBitSet(machine.RequireNotify, bit); };
    // Orders that were started together are made as a product that groups theirs.
    const QString isOfOrder =
        u" AND (PN=%1 OR (RIGHT(MachDate,14)>=%2 AND Id_Prod IN (SELECT Id FROM z9prod WHERE `Group`=1)))"_s
            .arg(sqlText(order.OrderId), sqlText(order.Started));
    // Searched on all machines of the order, as its production may be spread over several. Records
    // of grouping products count only from the order's start on.
    QStringList owners =
        columnTexts({.table = u"TSPR"_s,
                     .fields = u"Id"_s,
                     .where = machineRanges(Scst::MachinesOf(id, machine.Id), {}, {}) + isOfOrder});
    QStringList missing;
    // This must come before the order's own id is added to owners, because an empty list means
    // here that there is no production record.
    if (isRequired(OrderQuantity) && (isNothing(order.Qt) || owners.isEmpty()))
        missing << order.Id_Prod;
    if (isRequired(Inputs) || isRequired(Outputs)) {
        // Movements may belong to the order itself instead of to one of its production records.
        owners << id;
        const QList<tsio> movements =
            record::load<tsio>({.table = u"TSIO"_s,
                                .fields = u"IO,Id_Prod,QT"_s,
                                .where = u"Id2 IN (%1)"_s.arg(sqlTextList(owners))});
        if (isRequired(Inputs))
            missing << KeysWithZeroTotal(movements, tsio::Input);
        if (isRequired(Outputs))
            missing << KeysWithZeroTotal(movements, tsio::Output);
    }
    // A product can lack both the order quantity and its output, but the error text should name it
    // once.
    missing.removeDuplicates();
    return missing;
}

void NotifyExternal(const QString &dateTime, const QString &machine, const QString &destination,
                    const QString &subject) {
    const bool isOutside = destination.startsWith(u"EXT_"_s) || destination == u"CENTRAL";
    const QStringList receivers =
        isOutside ? Pers::LoadEmailById(CurrentPerson().LoadId_ByRole(Pers::SchedulesAreas))
                  : QStringList{destination};
    // Each receiver gets a message of their own; if nobody has the role, none is written.
    for (const QString &receiver : receivers) {
        Regi message{.DestinationType = Regi::Person,
                     .Destination = receiver,
                     .DateTime = dateTime,
                     .Level = Regi::Comment,
                     .Id_Mach = machine,
                     .Subject = subject,
                     .PopUp = 1};
        message.Insert();
    }
}

} // namespace modScheOperations
