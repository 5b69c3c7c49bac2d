/*
 * Adds, changes and deletes single movements while keeping four things in step: the row in TSIO,
 * its field values, the booked consumption and what the ERP system was told. The ERP system is
 * asked before the transaction, because its answer can stop the work or decide the Id_Sync that is
 * stored; if the transaction then fails, erpLedger corrects what was told. A row to be changed or
 * deleted is locked and compared with what the caller read, so that somebody else's change stops
 * the work. SettleMovements brings the reports of a whole production up to date.
 */
#include "data/record/movementChange.h"

#include "comm/trace.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/ServerOptions.h"
#include "core/system/ProgramState.h"
#include "data/consumption/Consumption.h"
#include "data/fields/fieldChanges.h"
#include "data/machine/productStandards.h"
#include "data/order/productTypes.h"
#include "data/record/Tspr.h"
#include "data/record/erpLedger.h"
#include "data/record/movementCells.h"
#include "data/record/orderQuantities.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;
using modInterfaceClient::Result;

namespace modIO {
namespace {

constexpr int noticeSeconds = 5;

// Shared by adding and changing, so that both book alike. The quantity stays in base units here,
// unlike those of reportOf.
Consumption::Cause causeOf(const tsio &movement) {
    return {.table = u"TSIO"_s,
            .record = movement.Id,
            .product = movement.Id_Prod,
            .quantity = movement.Qt,
            .machDate = movement.MachDate,
            .kind = movement.IO};
}

// Converts base units to what is reported: 2000 with weight 0.5 is told as 1000 when weighed,
// otherwise as 2 with equivalence 1000. The equivalence must not be 0, as it divides.
double told(double quantity, const MovementChange &how) {
    return how.isWeighed ? quantity * how.weight : quantity / how.equivalence;
}

// Takes both quantities in base units. A movement happens at one moment, so start and end are the
// same.
modInterfaceClient::StockMovement reportOf(const tsio &movement, const MovementChange &how, double before,
                                           double after) {
    return {.movement = movement.Id,
            .production = movement.Id2,
            .machine = movement.Machine(),
            .product = movement.Id_Prod,
            .orderId = how.orderId,
            .isConsumption = movement.IO == tsio::Input,
            .previousQuantity = told(before, how),
            .newQuantity = told(after, how),
            .isWeighed = how.isWeighed,
            .start = movement.DateTime(),
            .end = movement.DateTime()};
}

// The result of a step that failed names what could not be stored; empty: somebody else was faster.
void tellNotStored(const QString &key, const QString &reason = {}) {
    if (key.isEmpty())
        VarnekLan::ShowMessage(u"ChangedElsewhere"_s);
    else
        record::tellRefused(VarnekLan::TranslateText(key).toLower() +
                            (reason.isEmpty() ? QString() : u": "_s + reason));
}

// Nobody else changes it until the end of the transaction.
bool isAsRead(const tsio &read, QString &failed) {
    const QList<tsio> stored =
        record::loadFrom<tsio>(u"SELECT * FROM z9tsio WHERE Id=%1 FOR UPDATE"_s.arg(sqlText(read.Id)));
    // A missing or changed row leaves this empty, which tellNotStored reports as changed
    // elsewhere; a query without an answer names a key instead.
    failed = wasAnswered() ? QString() : u"TheRelations"_s;
    return !stored.isEmpty() && record::isSameToPeople(stored.first(), read);
}

// Locks the production too, so that nobody can delete it before the new movement is stored. If it
// is gone, failed stays empty, as in isAsRead.
bool isOwnerThere(const tsio &movement, QString &failed) {
    const auto owner = edb().query(u"SELECT Id FROM z9tspr WHERE Id=? FOR UPDATE"_s, {movement.Id2});
    failed = owner ? QString() : u"TheRelations"_s;
    return owner && owner->rowCount() > 0;
}

// Steps of a transaction that change what came out: the orders that it was made for get the difference.
bool withOrders(const tsio &movement, const MovementChange &how, QString &completeOrder,
                const std::function<bool()> &steps) {
    if (!how.countsForOrder)
        return steps();
    Tspr owner;
    // If the owner doesn't exist, the steps go ahead without orders. If the database didn't
    // answer, they don't run at all.
    if (!record::loadById(movement.Id2, owner))
        return wasAnswered() && steps();
    // Has to be measured before the steps and again after them, as the orders get the difference:
    // 100 before and 80 after take 20 away.
    const auto before = orderQuantities::of(owner, modMain::GoodProduct);
    return steps() &&
           orderQuantities::change(before, orderQuantities::of(owner, modMain::GoodProduct), completeOrder);
}

// RefusedWithId isn't among these: such a movement is still stored, with its id.
bool isRefused(Result result) {
    return result == modInterfaceClient::NotSent || result == modInterfaceClient::Refused;
}

// A refusal with an id counts: the record keeps the id, which marks it.
bool reportNew(const modInterfaceClient::Performance &performance, QString &syncId) {
    QString error;
    const Result result = ModConsData::SendSyncProductionPerformance(performance, true, syncId, error);
    if (isRefused(result))
        showNotice(VarnekLan::GetMessageText(u"StockConsumeDiscarded"_s, error), noticeSeconds);
    else if (result == modInterfaceClient::RefusedWithId)
        showNotice(VarnekLan::GetMessageText(u"StockConsumeFailed"_s, error), noticeSeconds);
    return !isRefused(result);
}

} // namespace

// --- Adding

bool AddMovement(tsio &movement, const MovementChange &how, const NewFields &fields, QString &completeOrder) {
    movement.Id_Sync.clear();
    movement.QTPrev = 0;
    modInterfaceClient::Performance performance;
    const bool isReported = how.isReported && movement.Qt > 0 &&
                            modInterfaceClient::isSwitchedOn(modInterfaceClient::ProductionPerformance);
    if (isReported) {
        modInterfaceClient::StockMovement report = reportOf(movement, how, 0, movement.Qt);
        report.fields = modFields::SplitFieldsByClass(modFields::fields());
        performance = newPerformance(report);
        if (!reportNew(performance, movement.Id_Sync))
            return false;
    }
    movement.Id_Author = program().person.Id;
    movement.Created = VarnekUtiCommon::GetNowStamp();
    QString failed;
    QString reason;
    const auto steps = [&] {
        if (how.isRecorded && !isOwnerThere(movement, failed))
            return false;
        // Set ahead of the step, so that the message names the one that ended the transaction.
        failed = u"Fields"_s;
        if (!modFieldsGen::InsertFieldValues(fields.request, fields.answers))
            return false;
        failed = u"TheRelations"_s;
        return withOrders(movement, how, completeOrder, [&] { return record::sendNew(movement); }) &&
               (!how.isRecorded || Consumption::CreateByLink(causeOf(movement)));
    };
    if (runInTransaction(steps, &reason))
        return true;
    tellNotStored(failed, reason);
    if (isReported)
        erpLedger::takeBack(performance, movement.Id_Sync);
    return false;
}

// --- Changing

// A change or deletion that failed: the ERP system hears what the plant has, and nothing of what it counts by
// itself.
static void restore(const tsio &before, const MovementChange &how) {
    // Read anew, because the row may differ from what the caller holds. With an Id_Sync its Qt is
    // settled, without one 0, and a missing row is settled as gone. If the database didn't answer,
    // nothing new is settled and only sendOpen runs.
    tsio kept;
    if (kept.GetRecord(before.Id))
        erpLedger::settle(newPerformance(reportOf(kept, how, 0, kept.Id_Sync.isEmpty() ? 0 : kept.Qt)));
    else if (wasAnswered())
        erpLedger::settleGone(u"TSIO"_s, before.Id);
    erpLedger::sendOpen();
}

bool ChangeMovement(const tsio &before, tsio &after, const MovementChange &how, QString &completeOrder,
                    const std::optional<NewFields> &newFields) {
    QString failed;
    // Checked again inside the transaction, since the row may change while the ERP system answers.
    if (!isAsRead(before, failed)) { // the ERP system needn't hear of it
        tellNotStored(failed);
        return false;
    }
    after.Id_Sync = before.Id_Sync;
    after.QTPrev = after.Qt;
    QString error;
    Result result = modInterfaceClient::SwitchedOff;
    // Hides the function of the same name for the rest of this method; reportOf still uses that
    // one.
    modInterfaceClient::Performance told;
    if (how.isReported) {
        modInterfaceClient::StockMovement report = reportOf(after, how, before.Qt, after.Qt);
        report.fields = modFields::SplitFieldsByClass(modFields::fields());
        report.previousProduct = before.Id_Prod;
        result = SyncStockConsumption(report, after.Id_Sync, error);
        if (isRefused(result)) {
            restore(before, how);
            return false;
        }
        if (result == modInterfaceClient::Accepted && after.Qt == 0)
            after.Id_Sync.clear(); // it has nothing of the record now
        told = newPerformance(report);
        if (result == modInterfaceClient::RefusedWithId)
            told.quantity = 0;
    }
    after.Id_Mod = program().person.Id;
    after.Modified = VarnekUtiCommon::GetNowStamp();
    // Built after the ERP system's answer, because Id_Sync isn't final before. MachDate and
    // Id_Prod may differ from the old ones, which is why UpdateByLink gets those as well.
    const ChangeRecord columns = ChangeRecord::update(u"TSIO"_s)
                                     .setKey(u"MachDate"_s, after.MachDate)
                                     .setKey(u"Id_Prod"_s, after.Id_Prod)
                                     .set(u"QT"_s, after.Qt)
                                     .set(u"Target"_s, after.Target)
                                     .set(u"Ref"_s, after.Ref)
                                     .set(u"QTPrev"_s, after.QTPrev)
                                     .set(u"Id_Sync"_s, after.Id_Sync)
                                     .set(u"Confirm"_s, after.Confirm)
                                     .set(u"Produce"_s, after.Produce)
                                     .setKey(u"Id_Mod"_s, after.Id_Mod)
                                     .set(u"Modified"_s, after.Modified);
    const modFields::FieldsState entered = modFields::fieldsState();
    const bool isStored = runInTransaction([&] {
        // SaveFieldValues works on this shared set, so the steps begin with the fields as entered,
        // even if they should run more than once.
        modFields::fieldsState() = entered;
        if (!isAsRead(before, failed))
            return false;
        failed = u"Fields"_s;
        if (!(newFields ? modFieldsGen::ReplaceFieldValues(newFields->request, newFields->answers)
                        : modFields::SaveFieldValues(u"PrFi"_s, after.Machine(), {}, after.Id)))
            return false;
        failed = u"TheRelations"_s;
        // SwitchedOff also stands for a change that isn't reported; told is then empty and must
        // not reach the ledger.
        if (result != modInterfaceClient::SwitchedOff)
            erpLedger::settle(told, result);
        return withOrders(after, how, completeOrder,
                          [&] { return record::sendUpdate<tsio>(after.Id, columns); }) &&
               (!how.isRecorded ||
                Consumption::UpdateByLink(causeOf(after), {before.Id_Prod, before.MachDate}));
    });
    if (isStored)
        return true;
    tellNotStored(failed);
    if (how.isReported)
        restore(before, how);
    return false;
}

// --- Deleting

DeletedMovement DeleteMovement(const tsio &movement, const MovementChange &how) {
    // While the ERP system is blocked, a movement with its id can't be withdrawn. Kept differs
    // from Failed in that nothing was tried.
    if (!movement.Id_Sync.isEmpty() && modGUI_Uti::isERPBlocked()) {
        showNotice(VarnekLan::GetMessageText(u"ERP_Cancel_Discarded"_s, movement.Id_Sync), noticeSeconds);
        return DeletedMovement::Kept;
    }
    QString failed;
    if (!isAsRead(movement, failed)) {
        tellNotStored(failed);
        return DeletedMovement::Failed;
    }
    // Without an id, or with a Qt of 0, there is nothing to withdraw.
    const bool isWithdrawn = how.isReported && !movement.Id_Sync.isEmpty() && movement.Qt != 0;
    if (isWithdrawn &&
        !allowsDeletion(newPerformance(reportOf(movement, how, 0, movement.Qt)), movement.Id_Sync))
        return DeletedMovement::Failed;

    // With countsForOrder the row stays and its quantities become 0, and withOrders passes the
    // loss on to the orders; Deleted then means an emptied row. Otherwise the row itself is
    // removed.
    const auto removeRecord = [&] {
        if (!how.countsForOrder)
            return record::sendRemoval(u"TSIO"_s, movement.Id);
        ChangeRecord emptied = ChangeRecord::update(u"TSIO"_s)
                                   .set(u"QT"_s, 0)
                                   .set(u"QTPrev"_s, 0)
                                   .setKey(u"Id_Mod"_s, program().person.Id)
                                   .set(u"Modified"_s, VarnekUtiCommon::GetNowStamp());
        if (isWithdrawn)
            emptied.set(u"Id_Sync"_s, {});
        QString ignored; // they have less now
        return withOrders(movement, how, ignored,
                          [&] { return record::sendUpdate<tsio>(movement.Id, emptied); });
    };
    const bool isDeleted = runInTransaction([&] {
        if (!isAsRead(movement, failed))
            return false;
        failed = u"Fields"_s;
        if (!modFields::DeleteOwnerFieldValues(u"PrFi"_s, movement.Id))
            return false;
        failed = u"TheRelations"_s;
        erpLedger::settleGone(u"TSIO"_s, movement.Id); // what was to be sent, too
        return removeRecord() && Consumption::DeleteByLink(movement.Id, u"TSIO"_s);
    });
    if (isDeleted)
        return DeletedMovement::Deleted;
    tellNotStored(failed);
    if (isWithdrawn)
        restore(movement, how);
    return DeletedMovement::Failed;
}

// Settles a movement if the ERP system was told of it before or the caller names it in also. The
// others are skipped, as are those whose weight and equivalence can't be found.
void SettleMovements(const Tspr &production, const QStringList &also) {
    const EdbQuery ofProduction{.table = u"TSIO"_s, .where = u"Id2="_s + sqlText(production.Id)};
    for (const tsio &movement : record::load<tsio>(ofProduction)) {
        const auto known = erpLedger::lastTold(u"TSIO"_s, movement.Id);
        // Keeps to the unit of the last report, where kg means weighed. A movement never told goes
        // in the machine's units.
        MovementChange how{.orderId = production.PN, .isWeighed = known && known->unit == u"kg"};
        if ((!known && !also.contains(movement.Id)) ||
            !modMain::GetProductWeightAndEquiv(movement.Machine(), movement.Id_Prod, movement.Id, how.weight,
                                               how.equivalence))
            continue;
        // Turns 0 into 1, because told divides by it.
        how.equivalence = movementCells::usedEquivalence(how.equivalence);
        erpLedger::settle(newPerformance(reportOf(movement, how, 0, movement.Qt)));
    }
}

} // namespace modIO
