/*
 * Turns stock productions, material movements and time usages into reports for the ERP system, and
 * takes earlier reports back when a record changes or is deleted. Each record is first made into a
 * Performance, which SendSyncProductionPerformance or SendCancellation lays out as keys and values
 * for report() to send. The sync id ties a record to its report: it comes back with the answer and
 * goes along with the cancellation. erpLedger is asked with begin() before a stock report changes
 * and told with noteHeld() once one is accepted. A changed stock production is reported before its
 * old report is cancelled, a changed movement or time usage afterwards.
 */
#include "data/record/erpPerformance.h"

#include "comm/VarnekCom.h"
#include "comm/trace.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/db/VarnekLogWin.h"
#include "core/db/requireAnswer.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/ServerOptions.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/area/LiLi.h"
#include "data/fields/fieldTexts.h"
#include "data/machine/Mtp2.h"
#include "data/record/activeProduction.h"
#include "data/record/erpLedger.h"

using namespace Qt::StringLiterals;

namespace modInterfaceClient {

QString unitOf(const QString &machine, const modFields::FieldsByClass &fields) {
    return fields.unitOfMeasure.isEmpty()
               ? VarnecPDB::LookupFieldValue(u"Mach"_s, u"Id="_s + machine, u"Id_Unit"_s)
               : fields.unitOfMeasure;
}

namespace {

constexpr int noticeSeconds = 5;

// What the product's fields tell the ERP system of a record.
struct Attributes {
    modFields::FieldsByClass fields;
    QString unit;
};
Attributes attributesOf(const QString &machine, const QString &product, const QString &record, int kind,
                        const QString &dateTime) {
    // The product's definitions must come first: they make up the set into which the record's
    // stored values are then read, and only the filled set can be split into unit, lot, locations
    // and the rest.
    FieldSet set = modFields::ownerFieldDefs(u"ProF"_s, product,
                                             Mtp2::GetId(machine, u"0"_s, product, dateTime), kind, machine);
    modFields::ReadFieldValuesInto(set, u"ProF"_s, u"PrFi"_s, record, {.matching = true});
    const modFields::FieldsByClass fields = modFields::SplitFieldsByClass(set);
    return {fields, unitOf(machine, fields)};
}

void describe(Performance &performance, const Attributes &attributes) {
    performance.unit = attributes.unit;
    performance.lot = attributes.fields.lot;
    performance.segmentLocation = attributes.fields.equipment;
    performance.materialLocation = attributes.fields.locations;
    performance.fields = attributes.fields.generic;
}

// Rounds halves away from zero, so 1.23456 becomes 1.235. As quantities are rounded when a
// Performance is built, 2.0004 and 2 give equal reports, which matters where SyncStockProduction
// compares them.
double withThreeDecimals(double quantity) {
    return std::round(quantity * 1000) / 1000;
}

bool isRefusedId(const QString &syncId) {
    return syncId.startsWith(u'*');
}

// SwitchedOff is no failure: nothing had to be sent, so callers go on to their next step. NotSent
// does count as one, although notifyOfRefusal stays silent about it.
bool failed(Result result) {
    return result != Accepted && result != SwitchedOff;
}

// Fills in the error even when quiet, which only holds back the message box. Callers that go on
// after this still leave that text in error.
Result switchedOff(bool quiet, QString &error) {
    error = VarnekLan::GetMessageText(u"ERPMessageTypeDeactivated"_s);
    if (!quiet)
        VarnekLan::ShowMessage(u"ERPMessageTypeDeactivated"_s);
    return SwitchedOff;
}

// Takes no quiet flag, so these notices appear for quiet records as well; quiet only governs the
// message boxes.
template <typename... Texts>
void notify(const QString &key, const Texts &...arguments) {
    showNotice(VarnekLan::GetMessageText(key, arguments...), noticeSeconds);
}

// What could not be sent, and follows later, needs no notice.
template <typename... Texts>
void notifyOfRefusal(Result result, const QString &key, const Texts &...arguments) {
    if (result != NotSent)
        notify(key, arguments...);
}

// The keys that a report and its cancellation share, up to "lot".
Values commonValues(const Performance &performance) {
    // orderId holds order and segment in one: the part after the last dash goes out as the
    // segment, the rest as the order, so 4711-10 is sent as 4711 and 10.
    const modCommon::DashParts step = modCommon::SplitLastDashPart(performance.orderId);
    return {{u"root"_s, ModConsData::FindRootLine(performance.machine)},
            {u"order"_s, step.head},
            {u"segment"_s, step.tail},
            {u"equipment"_s, performance.machine},
            {u"segmentlocation"_s, performance.segmentLocation},
            {u"pr"_s, performance.production},
            {u"io"_s, performance.movement},
            {u"tu"_s, performance.timeUsage}};
}

// Person and device are those of the moment of sending, not of the record. A cancellation
// therefore names who caused the cancellation, even when someone else made the report.
Values closingValues(const Performance &performance, const QString &syncId) {
    return {{u"tuclass"_s, performance.timeUsageClass},
            {u"sync"_s, syncId},
            {u"pers"_s, program().person.Id},
            {u"devi"_s, program().device.CurrentDeviceId}};
}

// The single way out for reports and cancellations. It overwrites error with that of the reply,
// logs a request that got no answer, and shows a box only for NotSent. Refusals are left to the
// callers, which know the fitting notice.
Reply report(const QString &operation, const Values &values, bool quiet, QString &error) {
    const Reply reply = sendUnlessSilent(operation, values, quiet);
    error = reply.error;
    if (!reply.answered)
        VarnekLogWin::WriteLogRecord(VarnekLogWin::Error, operation, reply.error);
    if (reply.result == NotSent && !quiet)
        VarnekLan::ShowMessage(u"79"_s, reply.error);
    return reply;
}

} // namespace

Result SendCancellation(const Performance &held, const QString &syncId, bool quiet, QString &error) {
    if (!isSwitchedOn(StockPerformance))
        return switchedOff(quiet, error);
    // A named object, so that it lasts until the function returns; a temporary would be gone
    // before the request is made.
    const Progress notice(VarnekLan::GetMessageText(u"ERP_Sync"_s));
    const Values values = commonValues(held) + Values{{u"use"_s, held.use},
                                                      {u"product"_s, held.product},
                                                      {u"materiallocation"_s, held.materialLocation},
                                                      {u"lot"_s, held.lot},
                                                      {u"qt"_s, held.quantity},
                                                      {u"unit"_s, held.unit}};
    const Result result =
        report(u"CancelProductionPerformance"_s, values + closingValues(held, syncId), quiet, error).result;
    // Cancelling yields no new id to go on with, so both kinds of refusal become one. cancel()
    // relies on this, as it compares with Refused alone.
    return result == RefusedWithId ? Refused : result;
}

// For a change that is stored next.
static Result cancel(const erpLedger::Asked &asked, bool quiet, QString &error) {
    // Without an id there is no report to take back, so callers may pass records that were never
    // sent and get Accepted.
    if (asked.syncId.isEmpty())
        return Accepted;
    const Result result = SendCancellation(asked.report, asked.syncId, quiet, error);
    // When an earlier cancellation may already have got through, a refusal is what a second one
    // would meet, so it counts as done. Otherwise the entry goes to erpLedger::keep, also when the
    // result is SwitchedOff.
    if (result == Accepted || (result == Refused && asked.mayBeGone))
        return Accepted;
    erpLedger::keep(asked);
    return result;
}

Result SendCancelProductionPerformance(const Performance &performance, bool quiet, const QString &syncId,
                                       QString &error) {
    if (!isSwitchedOn(StockPerformance))
        return switchedOff(quiet, error);
    // No entry from the ledger means that nothing is sent at all: a cancellation it doesn't know
    // of couldn't be followed up.
    const auto asked = erpLedger::begin(erpLedger::linkOf(performance), syncId, [&] { return performance; });
    return asked ? cancel(*asked, quiet, error) : NotSent;
}

Result ReportErpSyncResult(const TimeUsageReport &change, QString &syncId, QString &error) {
    if (!isSwitchedOn(TimeUsagePerformance))
        return switchedOff(change.quiet, error);
    // Begins as the previous report, with the old seconds and class, because the cancellation has
    // to name what was reported. The same object is changed into the new report further down.
    Performance performance{.machine = change.machine,
                            .orderId = change.orderId,
                            .timeUsage = change.timeUsage,
                            .quantity = change.previousSeconds,
                            .unit = u"SEC"_s,
                            .timeUsageClass = change.previousClass};
    bool isCancelled = false; // the id counts no more
    if (change.previousSeconds != 0 && !syncId.isEmpty()) {
        const Result result = SendCancelProductionPerformance(performance, change.quiet, syncId, error);
        // The new time is not reported while the old one still stands, or both would count. Going
        // from 600 to 900 seconds, a failed cancellation leaves the 600 and the id as they are.
        if (failed(result)) {
            notifyOfRefusal(result, u"ERP_Cancel_Discarded"_s, syncId, error);
            return result;
        }
        // SwitchedOff gets this far too, but has cancelled nothing, so the id must not be cleared
        // on its account.
        isCancelled = result == Accepted;
    }
    if (change.newSeconds == 0) {
        if (isCancelled)
            syncId.clear();
        return Accepted;
    }
    performance.quantity = change.newSeconds;
    performance.timeUsageClass = change.newClass;
    performance.start = change.start;
    performance.end = change.end;
    const Result result =
        ModConsData::SendSyncProductionPerformance(performance, change.quiet, syncId, error);
    if (failed(result)) {
        notifyOfRefusal(result, result == RefusedWithId ? u"ERP_Sync_Failed"_s : u"ERP_Sync_Discarded"_s,
                        error);
        // The old report is gone and the new one failed, so neither the old id nor one that came
        // with the refusal may stay with the record.
        if (isCancelled)
            syncId.clear();
    }
    return result;
}

// They were made since the pieces before, as the first report says, too.
static QString beginningOf(const StockProduction &record) {
    if (record.start.isEmpty())
        return {};
    // Looks just before the given stamp, so that a production starting exactly then is not found
    // itself.
    const auto lastBefore = [&](const QString &stamp) {
        return modMain::GetMachineActiveProduction(record.machine, VarnekUtiCommon::StampAfter(stamp, -1));
    };
    modMain::ActiveProduction last = lastBefore(record.start);
    // The record may already be stored as the active production when its time moves on. Then the
    // search goes on before its stored start, or the record would be taken for its own
    // predecessor. With a predecessor that started at 09:30, a record of 10:00 begins at 09:30;
    // without one it keeps 10:00.
    if (last.Id == record.production && !last.Id.isEmpty()) // it gets a later time
        last = lastBefore(last.start);
    return last.start.isEmpty() ? record.start : last.start;
}

static Performance performanceOf(const StockProduction &record, double quantity) {
    Performance performance{.machine = record.machine,
                            .orderId = record.orderId,
                            .production = record.production,
                            .product = record.product,
                            .use = u"Produced"_s,
                            .quantity = withThreeDecimals(quantity),
                            .start = beginningOf(record),
                            .end = record.end};
    // Fields that come with the record take precedence; otherwise the stored ones are read from
    // the database, which gives the old values as long as the change isn't saved.
    describe(performance, record.fields ? Attributes{*record.fields, unitOf(record.machine, *record.fields)}
                                        : attributesOf(record.machine, record.product, record.production,
                                                       modFields::OrderFields, record.start));
    return performance;
}

Performance newPerformance(const StockProduction &record) {
    return performanceOf(record, record.newQuantity);
}

// With the fields that are still stored.
static Performance previousPerformance(StockProduction record) {
    record.fields.reset();
    if (!record.previousProduct.isEmpty())
        record.product = record.previousProduct;
    record.orderId = record.previousOrder.value_or(record.orderId);
    return performanceOf(record, record.previousQuantity);
}

Result SyncStockProduction(const StockProduction &record, QString &syncId, QString &error) {
    if (!isSwitchedOn(StockPerformance))
        return switchedOff(record.quiet, error);
    // A previous quantity of 0 left nothing to take back, so the ledger gets no id. The former
    // report is handed over as a callable, so its database reads happen only if begin() calls it.
    // From here on former->syncId counts for the cancellation, not the parameter.
    const auto former = erpLedger::begin(erpLedger::linkOf({.production = record.production}),
                                         record.previousQuantity == 0 ? QString() : syncId,
                                         [&] { return previousPerformance(record); });
    if (!former) {
        syncId.clear();
        return NotSent;
    }
    const Performance performance = newPerformance(record);
    // An unchanged report is only left alone when it has an id and no cancellation may have
    // reached the ERP system; otherwise it has to be told anew.
    if (former->report == performance && !former->syncId.isEmpty() && !former->mayBeGone) {
        erpLedger::keep(*former); // told again, it would be taken for a repeat, and then cancelled
        return Accepted;
    }
    // Kept apart from syncId, so that the new report goes out without the old id and both can be
    // compared and cancelled separately.
    QString newId;
    if (!isSwitchedOn(ProductionPerformance)) {
        switchedOff(record.quiet, error);
    } else if (record.newQuantity != 0) {
        // The new report goes first, so a refusal leaves the former one standing. Changing 100
        // pieces to 120 sends the 120 and only then cancels the 100.
        const Result result =
            ModConsData::SendSyncProductionPerformance(performance, record.quiet, newId, error);
        if (failed(result)) {
            notifyOfRefusal(result, u"StockProductionDiscarded"_s, error);
            erpLedger::keep(*former);
            syncId.clear();
            return result;
        }
    }
    // Equal ids mean either that there is neither an old nor a new report, or that the ERP system
    // gave the new one the same id. Cancelling would then take back what was just reported. With a
    // new quantity of 0 newId stays empty and the former report is cancelled.
    const Result result = newId == former->syncId ? Accepted : cancel(*former, record.quiet, error);
    // A failed cancellation doesn't undo the new report, so the result is still Accepted and the
    // record gets the new id.
    if (failed(result)) {
        notifyOfRefusal(result, u"StockConsumeCancelError"_s, former->syncId, error);
        erpLedger::noteAsked(former->report); // it holds both for now
    }
    if (!newId.isEmpty())
        syncId = newId;
    return Accepted;
}

static Performance performanceOf(const StockMovement &record, const Attributes &attributes, double quantity) {
    Performance performance{.machine = record.machine,
                            .orderId = record.orderId,
                            .production = record.production,
                            .movement = record.movement,
                            .product = record.product,
                            .quantity = withThreeDecimals(quantity),
                            .start = record.start,
                            .end = record.end};
    describe(performance, attributes);
    // The unit is settled in steps: kg for weighed material, else the movement's own unit, else
    // what describe() set from the product's fields or the machine.
    if (record.isWeighed)
        performance.unit = u"kg"_s;
    else if (!record.unit.isEmpty())
        performance.unit = record.unit;
    // A use given in the fields wins over the direction, so a consumption may go out as something
    // other than Consumed.
    performance.use = attributes.fields.materialUse;
    if (performance.use.isEmpty())
        performance.use = record.isConsumption ? u"Consumed"_s : u"Produced"_s;
    return performance;
}

static Performance previousPerformance(StockMovement record) {
    if (!record.previousProduct.isEmpty())
        record.product = record.previousProduct;
    // Inputs and outputs have separate field definitions, so the direction decides which ones are
    // read.
    const int kind = record.isConsumption ? modFields::InputFields : modFields::OutputFields;
    return performanceOf(record,
                         attributesOf(record.machine, record.product, record.movement, kind, record.start),
                         record.previousQuantity);
}

Performance newPerformance(const StockMovement &record) {
    // Without given fields the stored ones are read through previousPerformance, and only the
    // quantity is replaced, rounded the same way.
    if (!record.fields) {
        Performance performance = previousPerformance(record);
        performance.quantity = withThreeDecimals(record.newQuantity);
        return performance;
    }
    return performanceOf(record, {*record.fields, unitOf(record.machine, *record.fields)},
                         record.newQuantity);
}

Result SyncStockConsumption(const StockMovement &record, QString &syncId, QString &error) {
    if (!isSwitchedOn(StockPerformance))
        return switchedOff(record.quiet, error);
    const auto former = erpLedger::begin(erpLedger::linkOf({.movement = record.movement}), syncId, [&] {
        Performance kept = previousPerformance(record);
        kept.quantity = syncId.isEmpty() ? 0 : kept.quantity; // else the ERP system counts it by itself
        return kept;
    });
    if (!former) {
        error = VarnekLan::GetMessageText(u"DatabaseAway"_s);
        notify(u"StockConsumeDiscarded"_s, error);
        return NotSent;
    }
    // Unlike a stock production, the old quantity is taken back first: from 5 to 8, the 5 is
    // cancelled and then 8 reported. If the cancellation fails, the 8 is not sent, so that 13
    // never count.
    const Result taken = cancel(*former, record.quiet, error);
    if (failed(taken)) {
        notify(u"StockConsumeCancelError"_s, syncId, error);
        return taken;
    }
    // Checked only after the cancellation, so an old report can still be taken back when new ones
    // are switched off.
    if (!isSwitchedOn(ProductionPerformance)) {
        switchedOff(record.quiet, error);
        return Accepted;
    }
    if (record.newQuantity <= 0)
        return Accepted;
    const Result result =
        ModConsData::SendSyncProductionPerformance(newPerformance(record), record.quiet, syncId, error);
    if (failed(result))
        notify(result == RefusedWithId ? u"StockConsumeFailed"_s : u"StockConsumeDiscarded"_s, error);
    return result;
}

// An id that begins with an asterisk marks a refused report, so there is nothing in it to take
// back, just as with an empty one.
static bool wasReported(const QString &syncId) {
    return !syncId.isEmpty() && !isRefusedId(syncId);
}

Result CancelStockProduction(const StockProduction &record, const QString &syncId, QString &error) {
    if (!wasReported(syncId))
        return SwitchedOff;
    return SendCancelProductionPerformance(performanceOf(record, record.previousQuantity), record.quiet,
                                           syncId, error);
}

Result CancelStockConsumption(const StockMovement &record, const QString &syncId, QString &error) {
    if (!wasReported(syncId))
        return SwitchedOff;
    return SendCancelProductionPerformance(previousPerformance(record), record.quiet, syncId, error);
}

bool allowsDeletion(const Performance &performance, const QString &syncId) {
    if (!wasReported(syncId))
        return true;
    // Has to be asked beforehand: SendCancelProductionPerformance would answer SwitchedOff, which
    // the test below treats as an objection to the deletion.
    if (!isSwitchedOn(StockPerformance)) {
        VarnekCom::SendTrace(u"Delete"_s, VarnekLan::GetMessageText(u"ERPMessageTypeDeactivated"_s));
        return true;
    }
    QString error;
    // Quiet, so no box appears for a request that couldn't be sent; a refusal is told by the
    // notice below instead.
    const Result answer = SendCancelProductionPerformance(performance, true, syncId, error);
    if (answer == Accepted || answer == NotSent)
        return true;
    notify(u"StockConsumeCancelError"_s, syncId, error);
    return false;
}

} // namespace modInterfaceClient

namespace ModConsData {

using namespace modInterfaceClient;

static QString productionTime(const QString &production) {
    return VarnekUtiCommon::StampOf(
        columnTexts({.table = u"TSPR"_s, .fields = u"MachDate"_s, .where = u"Id="_s + sqlText(production)},
                    "MachDate")
            .value(0));
}

// Asks for no switch itself; the callers above check theirs before they come here.
Result SendSyncProductionPerformance(const Performance &performance, bool quiet, QString &syncId,
                                     QString &error) {
    error.clear();
    QString start = performance.start;
    QString end = performance.end;
    // Only stock records borrow the production's time, and only for the end that is missing: with
    // an empty start, an end of 10:00 and a production at 08:00, it sends 08:00 to 10:00. Time
    // usages go out as they are.
    if ((!performance.production.isEmpty() || !performance.movement.isEmpty()) &&
        (start.isEmpty() || end.isEmpty())) {
        const QString time = productionTime(performance.production);
        start = start.isEmpty() ? time : start;
        end = end.isEmpty() ? time : end;
    }
    const Values values =
        commonValues(performance) + Values{{u"product"_s, performance.product},
                                           {u"materiallocation"_s, performance.materialLocation},
                                           {u"lot"_s, performance.lot},
                                           {u"use"_s, performance.use},
                                           {u"qt"_s, performance.quantity},
                                           {u"unit"_s, performance.unit},
                                           {u"stime"_s, start},
                                           {u"etime"_s, end},
                                           {u"fields"_s, performance.fields}};
    const Reply reply =
        report(u"SyncProductionPerformance"_s, values + closingValues(performance, syncId), quiet, error);
    // Taken over whatever the result is, since a refusal can bring an id too. Callers must
    // therefore look at the result before they treat the id as that of a report.
    if (!reply.data.isEmpty())
        syncId = reply.data;
    if (reply.result == Accepted) {
        // The ledger gets the times that were really sent, not the empty ones of the caller.
        Performance held = performance;
        held.start = start;
        held.end = end;
        if (!erpLedger::noteHeld(held, syncId)) { // nobody would find it there again
            // Goes straight to SendCancellation, because the way through the ledger has just
            // failed. The caller sees NotSent and no id, as if nothing had been reported.
            SendCancellation(held, syncId, true, error);
            syncId.clear();
            return NotSent;
        }
        erpLedger::sendOpenSoon();
    }
    return reply.result;
}

// Climbs from the machine's line to the first parent of each area until there is none or it is an
// asterisk. From L1 in Hall in Plant it returns Plant; a machine without a line gives an empty
// text.
static QString rootOf(const QString &machine) {
    QString line =
        columnTexts({.table = u"LiMa"_s, .fields = u"Id_Line"_s, .where = u"Id_Mach="_s + sqlText(machine)},
                    "Id_Line")
            .value(0);
    QStringList passed;
    // Remembering the areas passed ends the climb when they contain each other: with A in B and B
    // in A it stops on meeting A again, instead of running forever. Case is ignored, so a
    // differently written id doesn't slip through.
    while (!line.isEmpty() && !passed.contains(line, Qt::CaseInsensitive)) {
        passed << line;
        const QString parent = LiLi::AllParents(line).value(0);
        if (parent.isEmpty() || parent == u"*")
            break;
        line = parent;
    }
    return line;
}

QString FindRootLine(const QString &machine) {
    static VarnecPDB::Kept<QHash<QString, QString>> known({u"LiMa"_s, u"LiLi"_s}); // each report names it
    const auto roots = known.now();
    if (const auto root = roots->constFind(machine); root != roots->constEnd())
        return *root;
    // Must exist before rootOf runs, so that it covers those queries. A root found while some
    // answer was lacking is returned but not kept, or one failed query would go on giving a wrong
    // root.
    const Answers answers;
    const QString root = rootOf(machine);
    if (answers.areAll())
        roots->insert(machine, root);
    return root;
}

} // namespace ModConsData
