/*
 * Moves a work order, or splits a part of it off, in two phases: checks and preparation first,
 * then one transaction. SaveWorkingOrder tests route, existence and quantity, has the product's
 * standards prepared for the new machine and, where the link asks for it, gets the ERP system's
 * consent. writeMove then locks the order, compares it with what the caller saw, and goes on to
 * moveWhole or splitOff. The route functions below also serve as the first of these checks.
 * Refusals come back as numbers in separate ranges, so that a caller can tell them apart without
 * the error text.
 */
#include "data/order/orderMove.h"

#include "comm/modInterfaceClient.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/keyRange.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "data/area/LiMa.h"
#include "data/fields/fieldChanges.h"
#include "data/machine/Mach.h"
#include "data/machine/productStandards.h"
#include "data/order/RouteStep.h"
#include "data/order/Scst.h"
#include "data/order/orderEstimates.h"
#include "data/order/orderStatus.h"
#include "data/order/plannedCrews.h"
#include "data/order/quantities.h"
#include "data/order/sche.h"
#include "data/record/Tstu.h"
#include "data/record/erpLedger.h"

using namespace Qt::StringLiterals;

namespace modScheOperations {
namespace {

// Of an order of 100, moving 120 gives TooMuch, -5 gives Negative and 0 gives Nothing. Moving 0 of
// an order of 0 passes, and writeMove then takes it as a whole move.
int checkQuantity(const OrderMove &move) {
    // The tolerance of isSame keeps a rounding difference from refusing a move of the full
    // quantity.
    if (move.orderQuantity < move.quantity && !quantities::isSame(move.orderQuantity, move.quantity))
        return TooMuch;
    if (move.quantity < 0)
        return Negative;
    return move.quantity == 0 && move.orderQuantity > 0 ? Nothing : Moved;
}

// The bit, an address and a machine that isn't excluded are all needed. SaveWorkingOrder asks this
// for the target machine, not for the one that the order leaves.
bool isToldToErp(const QString &machine) {
    constexpr int reschedules = 9;
    const LinkState &link = program().link;
    return VarnekUtiCommon::IsBitSet(link.Integration, reschedules) && !link.IntegrationURL.isEmpty() &&
           !Mach::InterfIgn(machine);
}

// The field values of the order go along, under the definitions of the product's standard there.
bool copyFields(const OrderMove &move, const QString &newOrder, const modMain::StandardResult &standards) {
    // Lives until the return, so it spans both preparations and the save.
    const modFields::KeepFieldSet keep;
    // The calls pass nothing to each other and work on a shared field set, so their order counts:
    // the target's fields are prepared and pushed before those of the source order are prepared.
    modFields::PrepareOwnerFields(
        {.owner = move.product, .owner2 = standards.recordId, .record = newOrder, .machine = move.machine});
    modFields::PushFieldSet();
    modFields::PrepareOwnerFields({.owner = move.product,
                                   .owner2 = standards.otherRecordId,
                                   .record = move.order,
                                   .machine = move.currentMachine});
    return modFields::SaveFieldValues(u"PrFi"_s, move.machine, standards.recordId, newOrder);
}

QString notSaved(const QString &key) {
    return VarnekLan::GetMessageText(u"3"_s, VarnekLan::TranslateText(u"Update"_s),
                                     VarnekLan::TranslateText(key));
}

// The source order's id goes in, and the id of the new record is expected back in newOrder. The
// fields can therefore be copied only after NewRecord.
bool splitOff(const OrderMove &move, const modMain::StandardResult &standards, QString &error) {
    QString newOrder = move.order;
    const sche::Part part{.line = move.line,
                          .machine = move.machine,
                          .quantity = move.quantity,
                          .inputs = move.inputs,
                          .outputs = move.outputs};
    if (!sche().NewRecord(newOrder, part)) {
        error = notSaved(u"Schedule"_s);
        return false;
    }
    if (copyFields(move, newOrder, standards))
        return true;
    error = notSaved(u"Fields"_s);
    return false;
}

bool moveWhole(const OrderMove &move, const sche &order, const modMain::StandardResult &standards,
               QString &error) {
    // The order keeps its id in a whole move, so source and target record are the same here;
    // machine and standard differ.
    if (!copyFields(move, move.order, standards)) {
        error = notSaved(u"Fields"_s);
        return false;
    }
    // The locked state stays untouched in order, because the crew's move below needs both the old
    // and the new place.
    sche moved = order;
    // The new place is set before the estimate is made again, and the change record then takes its
    // values from the result.
    PutOnMachine(moved, move.machine, move.date);
    EstimateAgain(moved);
    const ChangeRecord change = ChangeRecord::update(u"Sche"_s)
                                    .setKey(u"MachDate"_s, moved.MachDate)
                                    .set(u"CycleT"_s, moved.CycleT)
                                    .set(u"CycleQ"_s, moved.CycleQ)
                                    .set(u"Esti"_s, moved.Esti)
                                    .setKey(u"EstiDateTime"_s, moved.EstiDateTime)
                                    .set(u"DueDate"_s, moved.DueDate)
                                    .setKey(u"Id_Line"_s, move.line);
    // The crew is read while the order still stands at its old place. The result is keyed by the
    // upper-case id.
    const auto crew = plannedCrews::of({order.Id}, {order.Id}).value(order.Id.toUpper());
    if (!sche::UpdateFields(move.order, change) || !plannedCrews::move(crew, order, moved)) {
        error = notSaved(u"Schedule"_s);
        return false;
    }
    // The status goes on unchanged, but a new period starts now at the new machine. Without it the
    // order's history would still end at the old one.
    Scst period{.Id2 = move.order,
                .Id_Mach = move.machine,
                .Status = order.Status,
                .Id_Author = program().person.Id,
                .Created = VarnekUtiCommon::GetNowStamp(),
                .DueDate = moved.DueDate};
    if (period.Insert() && tsio::RSchedule(move.order, order.Target, move.machine, order.Target))
        return true;
    error = notSaved(u"TheIO"_s);
    return false;
}

bool writeMove(const OrderMove &move, const modMain::StandardResult &standards, QString &error) {
    // The machine is held first, then the order is locked, and the comparison follows under that
    // lock. Order, fields, crew and period are written inside the same transaction, so a failing
    // step makes the whole move fail.
    return runInTransaction(
        [&] {
            if (!Tstu::HoldToRecord(move.machine, &error))
                return false;
            sche order;
            // Somebody else may have moved a part of it meanwhile, or all.
            if (!order.LockRecordById(move.order) || order.Status != move.status ||
                !quantities::isSame(order.Target, move.orderQuantity) ||
                order.Id_Mach().compare(move.currentMachine, Qt::CaseInsensitive) != 0) {
                error = VarnekLan::GetMessageText(KeyOfChange());
                return false;
            }
            // 100 of 100 changes the order itself; 40 of 100 makes a new order for the 40.
            return quantities::isSame(move.quantity, move.orderQuantity)
                       ? moveWhole(move, order, standards, error)
                       : splitOff(move, standards, error);
        },
        &error);
}

} // namespace

// Cheap refusals come before anything is created or sent. Those of the route and of the quantity
// leave the error empty, as their number says enough.
int SaveWorkingOrder(const OrderMove &move, QString &error) {
    error.clear();
    const QString from = move.producedFrom.isEmpty() ? move.date : move.producedFrom;
    const RouteCheck route =
        CheckMandatoryRouteStep(move.status, from, move.order, move.currentMachine, move.orderId);
    // RouteCheck times ten gives the MoveResult: 1 becomes IsWorking (10), 2 becomes StepNotDone
    // (20). New values must keep to this.
    if (route != RouteCheck::Free)
        return int(route) * 10;
    if (!sche::ExistsById(move.order)) {
        error = VarnekLan::GetMessageText(KeyOfChange());
        return NotMoved;
    }
    if (const int refusal = checkQuantity(move); refusal != Moved)
        return refusal;
    // This runs ahead of writeMove's transaction, since both ways of moving need the record ids
    // that it returns.
    const modMain::StandardResult standards =
        modMain::CreateProductionRecord({.machine = move.machine,
                                         .product = move.product,
                                         .dateTime = move.date,
                                         .otherMachine = move.currentMachine,
                                         .allowCreate = true,
                                         .allowFromStandard = program().options->GenAutoMTP != 0});
    if (!standards) {
        error = standards.error;
        // A code of 3 is returned as 3000, above all values of MoveResult.
        return standards.code * 1000;
    }
    // The ERP system may take long to answer: it is asked first, and told when nothing came of it.
    const bool isTold = isToldToErp(move.machine);
    if (isTold &&
        !modInterfaceClient::SendScheduleReschedule(move.order, move.machine, move.quantity, &error))
        return ErpRefused;
    if (writeMove(move, standards, error))
        return Moved;
    // Reached when the write failed after the ERP system had agreed to the new place.
    if (isTold)
        erpLedger::tellPlace(move.order);
    return NotMoved;
}

RouteCheck CheckMandatoryRouteStep(int status, const QString &from, const QString &order,
                                   const QString &machine, const QString &orderId) {
    // A working order is refused whatever its route says, without reading the route.
    if (status == Scst::Working)
        return RouteCheck::IsWorking;
    bool notDone = false;
    // The call has to stay left of the &&: it sets the flag that the right side reads. An order
    // without a route is free.
    return CheckRouteStepDone(order, machine, orderId, from, notDone) && notDone ? RouteCheck::StepNotDone
                                                                                 : RouteCheck::Free;
}

bool CheckRouteStepDone(const QString &order, const QString &machine, const QString &orderId,
                        const QString &from, bool &notDone) {
    const QList<Rost> steps = Rost::LoadRouteSteps(order);
    // The first step that matches decides. A step without a line matches by its own machine, one
    // with a line by any machine of that line.
    const auto step = std::find_if(steps.begin(), steps.end(), [&](const Rost &one) {
        return one.Id_Line.isEmpty() ? one.Id_Mach.compare(machine, Qt::CaseInsensitive) == 0
                                     : LiMa::LoadByLine(one.Id_Line).contains(machine, Qt::CaseInsensitive);
    });
    // The flag is set but never cleared here, so the caller has to start with false. A machine
    // that is in no step leaves it as it was.
    if (step != steps.end() && step->Mandat != 0 && !MachineProducedSince(machine, from, orderId))
        notDone = true;
    return !steps.isEmpty();
}

// Every record must say what went in or came out, and none of that may be nothing.
bool MachineProducedSince(const QString &machine, const QString &from, const QString &orderId) {
    // MachDate is the machine's id followed by the stamp, so a comparison of texts gives a range
    // of time within one machine. The start itself is included.
    const QStringList records = columnTexts(
        {.table = u"TSPR"_s,
         .fields = u"Id"_s,
         .where = machineUntil(machine, VarnekUtiCommon::GetNowStamp()) +
                  u" AND MachDate>=%1 AND PN=%2"_s.arg(sqlText(machine + from), sqlText(orderId))});
    // Nothing recorded means nothing produced; it also keeps the list of the next query from being
    // empty.
    if (records.isEmpty())
        return false;
    bool lastHasMovements = false;
    for (EdbRows movements({.table = u"TSIO"_s,
                 .fields = u"Id2,QT"_s,
                 .where = u"Id2 IN (%1)"_s.arg(sqlTextList(records))});
         movements; movements.next()) {
        // One movement of zero decides: quantities of 5, 0 and 8 give false.
        if (movements.real("QT") == 0)
            return false;
        lastHasMovements |= movements.text("Id2").compare(records.last(), Qt::CaseInsensitive) == 0;
    }
    return lastHasMovements;
}

} // namespace modScheOperations
