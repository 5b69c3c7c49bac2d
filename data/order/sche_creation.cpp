/*
 * Creates orders in two ways: from a request, or by splitting part off an existing order. For a
 * request, the product and the cycle are settled first, then the fields are filled, estimated and
 * inserted as one row. A split reads the source order under a lock, builds the new order in this
 * object and the remainder in a copy, and estimates both. Its writes run as one chain inside
 * runInTransaction, so a failing step ends the chain. The caller's id passes to the new order only
 * after that has succeeded.
 */
#include "data/order/sche.h"

#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "data/machine/Mach.h"
#include "data/machine/productStandards.h"
#include "data/order/Prod.h"
#include "data/order/Scsc.h"
#include "data/order/Scst.h"
#include "data/order/orderEstimates.h"
#include "data/order/orderStatus.h"
#include "data/order/plannedCrews.h"
#include "data/order/quantities.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace {

using modMain::Cycle;

// The planned duration tells the cycle; a machine with a longest one makes the order in several.
Cycle plannedCycle(float seconds, float target, float longest) {
    // The rate stays the same when the time is cut: 1000 seconds for a target of 50 with a longest
    // cycle of 100 gives cycles of 100 seconds making 5 each. A longest of 0 sets no limit. The
    // caller passes seconds above 0, which keeps the division valid.
    if (longest > 0 && longest < seconds)
        return {longest, target / seconds * longest};
    return {seconds, target};
}

int findCycle(const sche::NewOrder &order, Cycle &cycle) {
    // Without a machine the whole period is one cycle for the whole target: 3600 seconds between
    // start and due date with 600 of setup leave 3000. If setup uses up the period, the answer is
    // NoPeriod.
    if (order.machine.isEmpty()) {
        if (order.start.isEmpty() || order.dueDate.isEmpty())
            return sche::NoPeriod;
        const int seconds = VarnekUtiCommon::SecondsBetween(order.start, order.dueDate);
        cycle = {float(seconds) - order.setupTime, float(order.target)};
        return cycle.time > 0 ? sche::NoError : sche::NoPeriod;
    }
    Mach machine;
    if (!machine.GetRecord(order.machine))
        return sche::NoMachine;
    // The duration includes the setup. One that is missing or no longer than the setup gives no
    // time to plan with, so CycleOf supplies the cycle instead.
    const float seconds = order.duration > 0 ? order.duration - order.setupTime : 0;
    cycle = seconds > 0 ? plannedCycle(seconds, float(order.target), machine.MaxCycleT)
                        : modMain::CycleOf(machine.Id, order.product, order.start);
    return sche::NoError;
}

} // namespace

QString sche::NewRecordSche(const NewOrder &order, int &errorCode, QString *error) {
    Prod product;
    Cycle cycle;
    errorCode = product.GetRecord(order.product) ? findCycle(order, cycle) : NoProduct;
    // Leaving here keeps this object as it was, since it is emptied only afterwards.
    if (errorCode != NoError)
        return {};
    *this = {};
    Id = order.id;
    // The machine comes first and the start stamp last; queries cut the stamp off again to get the
    // machine.
    MachDate = order.machine + order.start;
    OrderId = order.orderId;
    Id_Prod = order.product;
    Target = order.target;
    SetupTime = order.setupTime;
    CycleT = cycle.time;
    CycleQ = cycle.quantity;
    DueDate = order.dueDate;
    Status = Scst::Scheduled;
    Comment = order.comment;
    Ref = order.reference;
    Id_Author = program().person.Id;
    Created = VarnekUtiCommon::GetNowStamp();
    Url = order.url;
    Id_TU = order.timeUsage;
    Id_Line = order.line;
    Recurring = product.Recurring;
    EstiMethod = quint8(program().options->SchedulingEstimationMethod);
    // Runs once target, setup, cycle and method are set, and before Insert, so that the stored row
    // includes the estimate.
    modScheOperations::EstimateAgain(*this);
    if (Insert(error))
        return Id;
    errorCode = NotSent;
    return {};
}

bool sche::NewRecord(QString &id, const Part &part, QString *error) {
    QString newId, reason;
    const auto split = [&] {
        sche source;
        // The target is read under the lock, so the comparison holds for what follows. Something
        // must remain: taking 100 from a target of 100 leaves 0 and is refused.
        if (!source.LockRecordById(id) ||
            quantities::difference(source.Target, part.quantity) <= 0) { // somebody was faster
            reason = VarnekLan::GetMessageText(modScheOperations::KeyOfChange());
            return false;
        }
        *this = source;
        // The new id is kept apart because id must still name the source in the writes below.
        Id = newId = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
        modScheOperations::PutOnMachine(*this, part.machine, source.PlannedDate());
        // Pieces already made stay with the source, whose update below doesn't touch its quantity.
        Qt = 0;
        Target = part.quantity;
        iFlag = 0; // its own periods begin now
        iDateTime.clear();
        Started.clear(); // nor has it worked yet
        Ended.clear();
        modScheOperations::EstimateAgain(*this);
        if (!part.line.isEmpty())
            Id_Line = part.line;
        sche rest = source;
        // Taking 30 from 100 leaves 70 here, and the estimate is made anew for those.
        rest.Target = quantities::difference(source.Target, part.quantity);
        modScheOperations::EstimateAgain(rest);
        const auto crew = plannedCrews::of({source.Id}, {}).value(source.Id.toUpper());
        const modIO::NewMovements movements{
            .owner = newId, .machDate = MachDate, .pieces = Target, .arePlanned = true, .clearFields = true};
        Scst period{.Id2 = id,
                    .Id_Mach = source.Id_Mach(),
                    .Status = source.Status,
                    .Id_Author = program().person.Id,
                    .Created = VarnekUtiCommon::GetNowStamp(),
                    .DueDate = rest.DueDate};
        Scst first = period; // of the new order, whose history begins now
        first.Id2 = newId;
        first.Id_Mach = part.machine;
        first.DueDate = DueDate;
        // The first step that fails skips the others and makes split return false.
        return record::sendNew(*this, &reason) &&
               modIO::CreateIORecords(movements, part.inputs, part.outputs) &&
               UpdateFields(id,
                            ChangeRecord::update(u"Sche"_s)
                                .set(u"Target"_s, rest.Target)
                                .set(u"Esti"_s, rest.Esti)
                                .setKey(u"EstiDateTime"_s, rest.EstiDateTime)
                                .set(u"DueDate"_s, rest.DueDate),
                            &reason) &&
               plannedCrews::move(crew, source, rest) && // who is planned for it is free sooner
               tsio::RSchedule(id, source.Target, source.Id_Mach(), rest.Target) &&
               Scsc::CloneLinks(id, newId, &reason) && period.Insert(&reason) && first.Insert(&reason);
    };
    // On failure id still names the source, but this object may already hold values of the new
    // order.
    if (!runInTransaction(split, &reason)) {
        if (error)
            *error = reason;
        return false;
    }
    id = newId;
    return true;
}
