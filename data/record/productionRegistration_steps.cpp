// Steps of a registration: linked machines, the ERP system, the time usage of product starts.
#include "data/record/productionRegistration_steps.h"

#include "comm/VarnekCom.h"
#include "core/common/modCommon.h"
#include "core/db/VarnekLogWin.h"
#include "core/db/runInTransaction.h"
#include "core/system/PlantChanges.h"
#include "core/system/ProgramState.h"
#include "data/fields/fieldTexts.h"
#include "data/machine/Mach.h"
#include "data/machine/Mtp2.h"
#include "data/machine/Tius.h"
#include "data/order/orderOfPieces.h"
#include "data/record/Tspr.h"
#include "data/record/Tstu.h"
#include "data/record/activeProduction.h"
#include "data/record/erpLedger.h"
#include "data/record/machineMessages.h"
#include "data/record/timeUsageAt.h"
#include "data/stationNotices.h"

using namespace Qt::StringLiterals;

namespace modScheOperations {

bool storeFieldValues(const QString &product, const QString &standard, const QString &record,
                      const QString &machDate, const modFieldsGen::EnteredValues &fields) {
    modFieldsGen::NewValuesRequest request;
    request.owner = product;
    request.owner2 = standard;
    request.record = record;
    request.machDate = machDate;
    return modFieldsGen::InsertFieldValues(request, fields);
}

// The notice goes out at once, while the signal to the windows is handed to AfterTransaction. The
// lambda copies both strings, so it doesn't depend on the caller's references when it runs.
void tellResult(const QString &machine, const QString &stamp) {
    stationNotices::recordsChanged(PlantChanges::Production, machine, stamp);
    VarnekCom::AfterTransaction(
        [=] { emit plantChanges().changed(PlantChanges::Production, machine, stamp); });
}

// --- Linked machines

void CollectLinkedMachines(const QString &machine, QStringList &machines) {
    // Links are kept in both directions, because a machine names only those that follow it. If A
    // has MachNext "B,C", next[A] is B and C, and previous[B] and previous[C] are both A.
    QHash<QString, QStringList> next;
    QHash<QString, QStringList> previous;
    for (EdbRows rows(Mach::OfPerson({.table = u"Mach"_s, .fields = u"Id,MachNext"_s})); rows; rows.next()) {
        const QString id = rows.text("Id");
        for (const QString &following : rows.text("MachNext").split(u',', Qt::SkipEmptyParts)) {
            next[id] << following;
            previous[following] << id;
        }
    }
    // A std::function, because the lambda has to call itself by name. The check against machines
    // is what ends the recursion when links form a circle.
    const std::function<void(const QString &)> collect = [&](const QString &from) {
        for (const QString &neighbour : next.value(from) + previous.value(from)) {
            if (machines.contains(neighbour))
                continue;
            machines << neighbour;
            collect(neighbour);
        }
    };
    // The beginning machine isn't marked as visited, so a neighbour leads back to it: from A with
    // "B,C" the list becomes B, A, C. Callers have to take it out themselves.
    collect(machine);
}

// Expects to run inside the caller's transaction: field values and materials are written under the
// new Id before the record itself, so any result but Propagated must undo them.
static PropagateResult startOnMachine(const QString &machine, const PropagatedProduct &source,
                                      const EnteredProduction &entered) {
    const modMain::ActiveProduction active = modMain::GetMachineActiveProduction(machine, source.stamp);
    const QString timeUsage = modMain::GetMachineTimeUsageAt(machine, source.stamp, Tius::Production);
    const QString standard = Mtp2::GetId(machine, timeUsage, source.product, source.stamp);
    Tspr started;
    started.Id = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
    // The Id is made first, since the field values and the materials both refer to it as their
    // owner.
    started.MachDate = machine + source.stamp;
    // An order given by the source applies to the linked machine too; only without one is an order
    // looked up for this machine and product.
    started.PN = source.orderId.isEmpty()
                     ? orderOfPieces::find(
                           {machine, Mach::GetLimProdToSche(machine) != 0, source.product, source.stamp})
                           .OrderId
                     : source.orderId;
    started.Id_Prod = source.product;
    started.Id_Author = program().person.Id;
    started.Created = source.stamp;
    started.Id_Paused = active.Id_Paused;
    if (!storeFieldValues(source.product, standard, started.Id, started.MachDate, entered.fields))
        return LinkedFieldsNotStored;
    if (!modIO::CreateIORecords({.owner = started.Id, .machDate = started.MachDate}, entered.inputs,
                                entered.outputs))
        return LinkedMaterialsNotStored;
    if (!started.InsertRecord(modMain::GoodProduct, false))
        return LinkedNotSent;
    // Told only once the record is inserted; each earlier failure returns before this.
    tellResult(machine, source.stamp);
    return Propagated;
}

// Every linked machine gets a runInTransaction call of its own. The first failure ends the loop
// with its result, and the machines behind it are not tried.
PropagateResult PropagateProduction(const PropagatedProduct &source, const LinkedProductions &entered) {
    const modFields::KeepFieldSet callers;
    QStringList machines;
    CollectLinkedMachines(source.machine, machines);
    machines.removeAll(source.machine);
    for (const QString &machine : std::as_const(machines)) {
        PropagateResult result = Propagated;
        const bool isStored = runInTransaction([&] {
            // Returning true with result still at Propagated skips this machine without an error,
            // and the loop goes on with the next one.
            if (!Tstu::HoldToRecord(machine, nullptr) || // gone
                orderOfPieces::isTakenByOthers(machine, source.product, source.stamp))
                return true;
            result = startOnMachine(machine, source, entered.value(machine));
            return result == Propagated;
        });
        // The lambda returns false only with a result other than Propagated. If nothing was stored
        // although result is still Propagated, the transaction itself failed, which is reported as
        // LinkedNotSent.
        if (!isStored)
            return result == Propagated ? LinkedNotSent : result;
    }
    return Propagated;
}

// --- The time usage of product starts

bool SetStatusOnProductStart(const QString &machine, const QString &stamp, bool tellCentral) {
    // Without a time usage for product starts nothing is sent or set, and the answer is false.
    const QString timeUsage = Tius::GetTUIdOnPStart();
    if (timeUsage.isEmpty())
        return false;
    // Where the central station needn't be told, this counts as told and no message goes out. For
    // machine M1 the text is "[UL]|M1|" and the stamp.
    const bool isTold =
        !tellCentral || VarnekCom::SendMessage(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s,
                                               QStringList{u"[UL]"_s, machine, stamp}.join(u'|'), {});
    // Done even if the message failed; the return value speaks of the message alone.
    Tstu::SendOnOffSet(machine, stamp, timeUsage, true);
    return isTold;
}

// --- The ERP system

modInterfaceClient::Performance performanceOf(const ReportedProduction &production) {
    // Reads the shared current field set, so the fields of this production must be in place before
    // the call.
    const modFields::FieldsByClass fields = modFields::SplitFieldsByClass(modFields::fields());
    // A production without a start of its own begins and ends at its stamp. Designated
    // initializers must stay in the order in which Performance declares its members.
    return {.machine = production.machine,
            .orderId = production.orderId,
            .production = production.record,
            .product = production.product,
            .segmentLocation = fields.equipment,
            .materialLocation = fields.locations,
            .lot = fields.lot,
            .use = u"Produced"_s,
            .quantity = production.quantity,
            .unit = modInterfaceClient::unitOf(production.machine, fields),
            .start = production.start.isEmpty() ? production.stamp : production.start,
            .end = production.stamp,
            .fields = fields.generic};
}

// For a machine without an ERP link the answer comes back as constructed, and nothing is sent.
ErpAnswer SendProductionPerformance(const ReportedProduction &production) {
    ErpAnswer answer;
    if (!Mach::IsLinkedWithErp(production.machine))
        return answer;
    try {
        const modInterfaceClient::Result result = ModConsData::SendSyncProductionPerformance(
            performanceOf(production), true, answer.syncId, answer.error);
        answer.result = result;
        // Every result but Refused counts as accepted, also when the data could not be sent yet;
        // callers that need the difference look at answer.result.
        answer.isAccepted = result != modInterfaceClient::Refused;
        if (answer.isAccepted) // what could not be sent is told later
            answer.error.clear();
        else
            answer.message =
                modMain::TellErpRefusal(production.machine, u"TSPR"_s + production.record, answer.error);
    } catch (const RunTimeError &error) {
        // A RunTimeError ends here: it is logged and turned into an answer that is not accepted,
        // with the error's text but no message from TellErpRefusal.
        VarnekLogWin::WriteLogRecord(VarnekLogWin::Error, u"ProductionPerformance"_s,
                                     error.description() + u'-' + QString::number(error.number()));
        answer.isAccepted = false;
        answer.error = error.description();
    }
    return answer;
}

} // namespace modScheOperations
