/*
 * Registers a production in a fixed order: it settles the stamp, reports to the ERP system, and
 * then stores fields, materials, record and order in one transaction. Only after that do linked
 * machines, scrap and rework follow, each related product in a transaction of its own, and at the
 * end the machine's status and the tasks. Registration carries the code, texts and ids from step
 * to step. The field set in modFields::fields() is shared state, which reporting fills and the
 * ledger calls need again.
 */
#include "data/record/productionRegistration.h"

#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "data/consumption/Consumption.h"
#include "data/machine/Macs.h"
#include "data/machine/Mtp2.h"
#include "data/machine/productStandards.h"
#include "data/order/productTypes.h"
#include "data/record/Tspr.h"
#include "data/record/Tstu.h"
#include "data/record/activeProduction.h"
#include "data/record/erpLedger.h"
#include "data/record/orderQuantities.h"
#include "data/record/presentStamp.h"
#include "data/record/productionRegistration_steps.h"

using namespace Qt::StringLiterals;

namespace modScheOperations {

ProductionReview reviewProduction;

namespace {

QString machDate(const ProductionEntry &entry) {
    // The stamp stands last with its 14 characters, so that PresentStamp can cut it off again with
    // RIGHT(MachDate,14).
    return entry.machine + entry.stamp;
}

// Is the central station told of the record here? Where a change of product must come first, the screen tells
// it of quantities.
bool notifies(const ProductionEntry &entry) {
    // With needsProductChange, a good quantity of 5 gives false but a quantity of 0 gives true;
    // scrap and rework always give false.
    return entry.prodType == modMain::GoodProduct && (entry.quantity == 0 || !entry.needsProductChange);
}

ReportedProduction reported(const ProductionEntry &entry) {
    return {.machine = entry.machine,
            .product = entry.product,
            .record = entry.record,
            .orderId = entry.orderId,
            .quantity = entry.quantity,
            .start = entry.activeSince,
            .stamp = entry.stamp};
}

// --- The production itself

// With the values as they will be stored.
ErpAnswer reportToErp(const ProductionEntry &entry) {
    // Loads the definitions into the shared field set, which SendProductionPerformance reads. The
    // loop must therefore fill in the entered answers before the call; a field without an answer
    // falls back on its own Values.
    modFields::LoadOwnerFieldDefs(u"ProF"_s, entry.product, entry.standard, modFields::OrderFields,
                                  entry.machine);
    for (Field &field : modFields::fields())
        field.ValueTexts = modFields::answerFor(field, entry.fields).value_or(QStringList(field.Values));
    return SendProductionPerformance(reported(entry));
}

// Takes the message link and sync id from the ERP answer, so reporting has to come first. MachDate
// holds the entry's stamp, while Created holds the clock's time, and the two can differ.
Tspr productionOf(const ProductionEntry &entry, const Registration &result) {
    Tspr made;
    made.Id = entry.record;
    made.MachDate = machDate(entry);
    made.PN = entry.orderId;
    made.Id_Prod = entry.product;
    made.Qa = entry.rawQuantities[0];
    made.Qb = entry.rawQuantities[1];
    made.Qc = entry.rawQuantities[2];
    made.Qt = entry.quantity;
    made.Id_Author = program().person.Id;
    made.Created = VarnekUtiCommon::GetNowStamp();
    made.Link = result.message;
    made.Paused = entry.kind;
    made.Id_Paused = entry.pausedRecord;
    made.Id_Sync = result.syncId;
    return made;
}

// Runs inside the transaction of store: any code but Stored makes that one roll back everything
// done here.
int storeSteps(const ProductionEntry &entry, bool withOrder, Registration &result) {
    if (!storeFieldValues(entry.product, entry.standard, entry.record, machDate(entry), entry.fields))
        return Registration::FieldsNotStored;
    modIO::NewMovements movements{.owner = entry.record,
                                  .machDate = machDate(entry),
                                  .pieces = entry.quantity,
                                  .areKept = entry.deleted && !entry.deleted->materials.isEmpty()};
    // This may be the second attempt for the same entry, so the flag of the first must not remain.
    result.isConsumptionMissing = false;
    movements.isConsumptionMissing = &result.isConsumptionMissing;
    // Built before the movements, because they need the record as a cause of consumption, and
    // CorrectReplacement needs it to take over from the deleted production.
    const Tspr made = productionOf(entry, result);
    movements.alsoConsumes << Consumption::causeOf(made);
    if (!modIO::CreateIORecords(movements, entry.inputs, entry.outputs, &result.text) ||
        (entry.deleted && !modIO::CorrectReplacement(*entry.deleted, made)))
        return Registration::MaterialsNotStored;
    if (!made.InsertRecord(entry.prodType, notifies(entry), &result.text))
        return Registration::NotInserted;
    // An entry that doesn't advance its order passes empty quantities on, so the calls below need
    // no case of their own.
    const auto forOrders =
        entry.advancesOrder ? orderQuantities::of(made, entry.prodType) : orderQuantities::Quantities();
    if (withOrder && !orderQuantities::add(forOrders, result.completeOrder))
        return Registration::OrderNotUpdated;
    // On the second attempt the order isn't touched; its quantities are noted for later counting,
    // and if even that fails nothing is stored.
    if (!withOrder && !orderQuantities::countLater(forOrders))
        return Registration::NotInserted;
    if (!entry.isNewProduct) // else more records follow
        tellResult(entry.machine, entry.stamp);
    return Registration::Stored;
}

// Makes one attempt, with the order or without. The returned code names the step that failed, and
// isStored tells whether the transaction went through.
int store(const ProductionEntry &entry, bool withOrder, Registration &result) {
    int code = Registration::Stored;
    result.text.clear();
    result.isStored = runInTransaction(
        [&] {
            code = Registration::Stored;
            // Comes before every write, so that a machine renamed or deleted meanwhile ends the
            // attempt with MachineGone.
            if (!Tstu::HoldToRecord(entry.machine, &result.text)) {
                code = Registration::MachineGone;
                return false;
            }
            if (entry.startOrder) {
                // Set ahead of the call, so that a refusal leaves with this code; starting the
                // order in here lets it roll back together with the production.
                code = Registration::OrderNotStarted;
                if (!entry.startOrder(entry.stamp, result.text))
                    return false;
            }
            code = Registration::Stored;
            code = storeSteps(entry, withOrder, result);
            return code == Registration::Stored;
        },
        &result.text);
    // If all steps succeeded but the transaction still failed, code is Stored although nothing is.
    // NotInserted is returned then.
    return result.isStored || code != Registration::Stored ? code : int(Registration::NotInserted);
}

// --- What comes with a new product

void propagate(const ProductionEntry &entry, const QString &standard, const QString &product,
               const LinkedProductions &linked, Registration &result) {
    // Does nothing when the standard isn't found or its Propagate is 0.
    Mtp2 settings;
    if (!settings.GetRecordById(standard) || settings.Propagate == 0)
        return;
    const PropagateResult answer =
        PropagateProduction({.machine = entry.machine, .stamp = entry.stamp, .product = product}, linked);
    // The sum keeps both facts: LinkedMaterialsNotStored, which is 2, becomes 102. The production
    // itself stays stored.
    if (answer != Propagated)
        result.code = int(Registration::NotPropagated) + int(answer);
}

int storeRelated(const ProductionEntry &entry, const RelatedProduction &related, const QString &standard,
                 QString &error) {
    if (!modIO::CreateIORecords({.owner = related.record, .machDate = machDate(entry)}, related.inputs,
                                related.outputs, &error))
        return Registration::RelatedNotInserted;
    if (!storeFieldValues(related.product, standard, related.record, machDate(entry), related.fields))
        return Registration::RelatedFieldsNotStored;
    // Starts from the main entry for order, author and pause, but with an empty Registration, so
    // the ERP link and sync id don't appear on the related record too.
    Tspr made = productionOf(entry, {});
    made.Id = related.record;
    made.Id_Prod = related.product;
    made.Qt = 0;
    // Passes false for telling the central station; RegisterProduction calls tellResult once for
    // the whole group.
    return made.InsertRecord(related.prodType, false, &error) ? Registration::Stored
                                                              : Registration::RelatedNotInserted;
}

void addRelated(const ProductionEntry &entry, RelatedProduction &related, Registration &result) {
    // The product needs a standard on this machine before anything of it can be stored. This
    // happens outside the transaction below, and a failure ends only this product: the caller's
    // loop goes on with the next.
    const modMain::StandardResult setUp =
        modMain::CreateProductionRecord({.machine = entry.machine,
                                         .product = related.product,
                                         .dateTime = entry.stamp,
                                         .allowCreate = true,
                                         .allowFromStandard = entry.allowsNewStandards});
    if (!setUp) {
        result.code = Registration::RelatedWithoutStandard;
        result.text = related.product + u'\t' + entry.machine + u' ' +
                      VarnekUtiCommon::FieldToText(VarnekUtiCommon::StampToDate(entry.stamp)) + u" (4)"_s;
        return;
    }
    Mtp2 standard;
    if (!standard.GetRecordById(setUp.recordId))
        return;
    int code = Registration::Stored;
    related.isStored = runInTransaction(
        [&] {
            code = storeRelated(entry, related, standard.Id, result.text);
            return code == Registration::Stored;
        },
        &result.text);
    // Linked machines follow only once the related record is stored, with the standard and entries
    // of the related product instead of the main one.
    if (related.isStored)
        propagate(entry, standard.Id, related.product, related.linked, result);
    else
        result.code = code == Registration::Stored ? int(Registration::RelatedNotInserted) : code;
}

// --- Who is told

void startTasks(ProductionEntry &entry, Registration &result) {
    const auto launch = [&](LaunchedTasks &tasks) {
        tasks.order = entry.orderId;
        // Collected with |=, so that a later launch without tasks doesn't clear what an earlier
        // one found.
        result.hasLaunched |= LaunchTasks(tasks, entry.stamp, entry.machine);
    };
    if (entry.isNewProduct) {
        launch(entry.changeTasks);
        // The review is plugged in from elsewhere and may be absent; it gets notifiedLevels by
        // reference and can extend it.
        if (reviewProduction)
            reviewProduction(entry.record, machDate(entry), entry.product, entry.notifiedLevels);
    }
    // A good quantity of 20 without a change of product launches the quantity and field tasks; a
    // new product with quantity 0 launches the change and field tasks.
    if (entry.quantity != 0 && entry.prodType == modMain::GoodProduct)
        launch(entry.quantityTasks);
    launch(entry.fieldTasks);
}

} // namespace

Registration RegisterProduction(ProductionEntry &entry) {
    // Holds the caller's field set for the whole call, since reporting loads another one into the
    // shared place.
    const modFields::KeepFieldSet callers;
    Registration result;
    // An entry for now gets a fresh stamp unless it is of kind 0 and the machine has gone on
    // since. It must be final before reporting and storing, as both use it; the caller finds it in
    // entry and in the result.
    if (entry.isNow && (entry.kind != 0 || !modMain::HasGoneOn(entry.machine, entry.stamp)))
        entry.stamp = modMain::PresentStamp(entry.machine);
    result.stamp = entry.stamp;

    FieldSet reportedFields;
    // Stays so for an entry that isn't reported, and the ledger then has nothing to settle.
    quint8 answered = modInterfaceClient::SwitchedOff;
    if (entry.isReported) {
        const ErpAnswer answer = reportToErp(entry);
        // Copied because the ledger calls further down must describe the same field values as the
        // report.
        reportedFields = modFields::fields();
        answered = answer.result;
        result.syncId = answer.syncId;
        result.message = answer.message;
        result.wasRefused = !answer.isAccepted;
        result.erpError = answer.error;
        // A refusal ends the registration before anything is stored, unless ERPIgnoreErrors is
        // set. Then the production is stored with the message link, and wasRefused still tells of
        // it.
        if (result.wasRefused && !program().options->ERPIgnoreErrors) {
            result.code = Registration::ErpRefused;
            result.text = answer.error;
            VarnekLan::ShowMessage(u"79"_s, answer.error);
            return result;
        }
    }

    result.code = store(entry, true, result);
    // The first attempt was rolled back as a whole, so this one stores fields, materials and
    // record again. If it succeeds, the code is Stored.
    if (result.code == Registration::OrderNotUpdated) // what was made counts all the same
        result.code = store(entry, false, result);
    modFieldsGen::ResetGenericFields();
    if (!result.isStored) {
        modFields::fields() = reportedFields;
        // The report went out before the transaction, so a failed one has to be taken back in the
        // ledger under its sync id.
        erpLedger::takeBack(performanceOf(reported(entry)), result.syncId);
        return result;
    }
    // Waits until the production is stored, so that the ledger settles no report whose production
    // was rolled back. Accepted and switched-off reports need no settling.
    if (answered != modInterfaceClient::Accepted && answered != modInterfaceClient::SwitchedOff) {
        const modFields::KeepFieldSet present;
        modFields::fields() = reportedFields;
        erpLedger::settle(performanceOf(reported(entry)), modInterfaceClient::Result(answered));
    }

    // From here on the production is committed: a failure only sets result.code while isStored
    // stays true, so callers must look at both.
    if (entry.isNewProduct && modMain::GetProdType(entry.product) == modMain::GoodProduct) {
        propagate(entry, entry.standard, entry.product, entry.linked, result);
        for (RelatedProduction &related : entry.related)
            addRelated(entry, related, result);
    }
    // Put off until now, so that scrap, rework and linked machines are already recorded when the
    // result is told.
    if (entry.isNewProduct)
        tellResult(entry.machine, entry.stamp);
    if (entry.isNewProduct && entry.wantsQuickUpdate)
        Macs::QuickUpdSet(entry.machine, 0, true);
    // Comes after storing, and tells the central station by the same rule as the insert.
    if (entry.startsTimeUsage)
        SetStatusOnProductStart(entry.machine, entry.stamp, notifies(entry));
    startTasks(entry, result);
    return result;
}

} // namespace modScheOperations
