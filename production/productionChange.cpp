/*
 * Changes and deletes production records along with what hangs on them: field values, materials,
 * consumption, samples, order quantities and the reports to the ERP system. A change may be
 * prepared with new fields and a new count, then RewriteProduction reports it and stores it in one
 * transaction, which is tried again without the parts that may be left out. DeleteProduction
 * cancels the reports first and then removes all parts in one transaction. After success both
 * correct the linked machines, and after failure the ERP system is told what is really stored.
 * Many functions work on the current field set of modFields, which they keep for their callers.
 */
#include "production/productionChange.h"

#include "comm/trace.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/ServerOptions.h"
#include "core/system/ProgramState.h"
#include "data/consumption/Consumption.h"
#include "data/fields/fieldChanges.h"
#include "data/machine/Mtp2.h"
#include "data/order/orderOfPieces.h"
#include "data/order/productTypes.h"
#include "data/order/quantities.h"
#include "data/quality/LotSamples.h"
#include "data/record/activeProduction.h"
#include "data/record/erpLedger.h"
#include "data/record/machineMessages.h"
#include "data/record/movementChange.h"
#include "data/record/orderQuantities.h"
#include "data/record/periodRows.h"
#include "data/record/productionRegistration_steps.h"
#include "data/record/usedMaterials.h"
#include "data/recordChanges.h"
#include "production/productionEntry.h"

using namespace Qt::StringLiterals;
using modInterfaceClient::Result;

namespace {

// --- Changing

bool rewriteRow(const ChangedProduction &change) {
    // The row is found by its Id alone, so time, order and product can be among the new values.
    const Tspr &after = change.after;
    ChangeRecord columns = ChangeRecord::update(u"TSPR"_s)
                               .setKey(u"MachDate"_s, after.MachDate)
                               .setKey(u"PN"_s, after.PN)
                               .setKey(u"Id_Prod"_s, after.Id_Prod)
                               .set(u"QA"_s, after.Qa)
                               .set(u"QB"_s, after.Qb)
                               .set(u"QC"_s, after.Qc)
                               .set(u"QT"_s, after.Qt)
                               .set(u"Id_Mod"_s, after.Id_Mod)
                               .set(u"Modified"_s, after.Modified)
                               .set(u"Paused"_s, after.Paused)
                               .setKey(u"Link"_s, after.Link)
                               .set(u"Id_Sync"_s, after.Id_Sync)
                               .where(u"Id"_s, after.Id);
    const QString subject = u"Upd TSPR "_s + after.Id;
    if (change.before.PN != after.PN) // the station works with the orders: it hears at once
        VarnekCom::SendDirectMessage(after.Modified, u"CENTRAL"_s, subject, columns.text());
    return VarnekCom::SendChange(subject, columns);
}

// The record itself must be changed; the others can be told and left out.
enum Step { Materials = 1, Record = 2, OfConsumption = 4, Orders = 8, OwnFields = 16 };

// Makes one attempt and returns the step that failed, or 0. The steps are bits, so leftOut can
// hold several: 12 leaves out OfConsumption and Orders. It must run inside a transaction, because
// a later failure doesn't take back what earlier steps wrote.
int failingStep(const ChangedProduction &change, int leftOut) {
    const Tspr &before = change.before;
    const Tspr &after = change.after;
    if (!record::holdAsRead(before))
        return Record;
    const LotSamples samples(before);
    // Samples and order quantities are taken from the old record before anything is written, to be
    // compared with the new one below.
    const auto countedBefore = orderQuantities::of(before, change.prodTypeBefore);
    FieldSet formerFields;
    // The former values are needed for the materials, and store() would overwrite them.
    if (change.fields)
        modFields::ReadFieldValuesInto(formerFields, u"ProF"_s, u"PrFi"_s, before.Id);
    // An unanswered read would look like a record without values, and the materials would be
    // corrected by that.
    if (!wasAnswered() || (change.fields && !change.fields->store()))
        return OwnFields;
    if (!modIO::CorrectMaterials(before, after, formerFields))
        return Materials;
    // Consumption depends on the total, the product and the time. Other changes, such as of the
    // order, leave it as it is.
    const bool usesOther =
        before.Qt != after.Qt || before.Id_Prod != after.Id_Prod || before.MachDate != after.MachDate;
    if (!(leftOut & OfConsumption) && usesOther &&
        !Consumption::UpdateByLink(Consumption::causeOf(after), {before.Id_Prod, before.MachDate}))
        return OfConsumption;
    if (!rewriteRow(change) || !samples.follow())
        return Record;
    const auto counted = orderQuantities::of(after, change.prodType);
    // The quantities are noted for later, those of the old and of the new record, since the order
    // may have changed. If not even that works, it counts as a failure of the record, which can't
    // be left out.
    if (leftOut & Orders)
        return orderQuantities::countLater(countedBefore + counted) ? 0 : Record;
    QString complete; // nobody has made more
    return orderQuantities::change(countedBefore, counted, complete) ? 0 : Orders;
}

// Tells the new state together with the former quantity, product and order. With the same record
// for both, as in tellPresent, it describes a state without a change.
modInterfaceClient::StockProduction reportOf(const Tspr &record, const Tspr &before,
                                             const std::optional<ChangedFields> &fields = {}) {
    return {.production = record.Id,
            .machine = record.Machine(),
            .product = record.Id_Prod,
            .orderId = record.PN,
            .start = record.DateTime(),
            .end = record.DateTime(),
            .previousQuantity = before.Qt,
            .newQuantity = record.Qt,
            .quiet = true, // what it doesn't hear now is told later
            .fields = fields ? std::optional(fields->forErp) : std::nullopt,
            .previousProduct = before.Id_Prod,
            .previousOrder = before.PN};
}

// Both sides change together.
void settleReports(const ChangedProduction &change, Result answer) {
    const Tspr &after = change.after;
    erpLedger::settle(newPerformance(reportOf(after, change.before, change.fields)), answer);
    modIO::SettleMovements(after);
    // The bad pieces' movements are settled only when fields have changed.
    for (const Tspr &bad : change.fields ? modIO::BadPiecesOf(after) : QList<Tspr>())
        modIO::SettleMovements(bad);
}

// Repeats the transaction until it succeeds or a step fails that can't be left out. If consumption
// fails, leftOut becomes 4; if the orders fail next, it becomes 12, and the third attempt does
// neither. A step that is left out can't fail again, so the loop ends.
bool store(const ChangedProduction &change, Result answer) {
    static const QHash<int, QString> names = {{Materials, u"TheIO"_s},
                                              {Record, u"ImputProduct"_s},
                                              {OfConsumption, u"TheRelations"_s},
                                              {OwnFields, u"Fields"_s}};
    // An attempt may change the current fields before it fails. The next one, and the caller in
    // the end, must find them as they were entered.
    const modFields::FieldsState entered = modFields::fieldsState();
    for (int leftOut = 0;;) {
        // Stays 0 if the transaction itself fails, before or after the steps. This is told as a
        // failure of the record, and the loop ends.
        int failed = 0;
        QString reason;
        const auto steps = [&] {
            modFields::fieldsState() = entered;
            failed = failingStep(change, leftOut);
            if (failed == 0 && change.isReported)
                settleReports(change, answer);
            return failed == 0;
        };
        if (runInTransaction(steps, &reason))
            return true;
        modFields::fieldsState() = entered;
        if (failed != Orders) // they are right soon
            tellNotSaved(names.value(failed, u"ImputProduct"_s), {}, reason);
        if (!(failed & (OfConsumption | Orders)))
            return false;
        leftOut |= failed;
    }
}

} // namespace

// Compares what was listed with what is stored now, and leaves the stored record to the caller. If
// it can't be read, tellGone decides between a record that is gone and an answer that is missing.
Present readPresent(const ListedProduction &listed, Tspr &stored) {
    if (!stored.GetRecord(listed.Id))
        return tellGone() ? Present::Changed : Present::Unknown;
    if (record::isSameToPeople<Tspr>(stored, listed))
        return Present::AsListed;
    VarnekLan::ShowMessage(u"ChangedElsewhere"_s);
    return Present::Changed;
}

// Nothing is stored here. The result carries a function that does it later, inside the caller's
// transaction, and is empty if the person gave no values.
std::optional<ChangedFields> EnterFieldsAnew(const modFieldsGen::NewValuesRequest &request) {
    const modFields::KeepFieldSet callers;
    modFieldsGen::EnteredValues entered;
    if (!modFieldsGen::AskFields(request, entered))
        return {};
    // Holds copies, because it runs after this function has returned, and more than once:
    // CalculateWith undoes what it stored, and store() may need several attempts.
    const auto replace = [request, entered] {
        const modFields::KeepFieldSet others;
        return modFieldsGen::ReplaceFieldValues(request, entered);
    };
    // The values for the ERP system are taken now, while the entered fields are still the current
    // ones.
    return ChangedFields{replace, modFields::SplitFieldsByClass(modFields::fields())};
}

QString OrderAsCorrected(const Tspr &before, const QString &product, const QString &stamp) {
    // Bad pieces without an order were counted for none, which can't lose them.
    const bool isBad = modMain::GetProdType(product) != modMain::GoodProduct;
    // An order that is already there is kept, also for another product. Only good pieces without
    // an order can get one through the correction.
    if (!before.PN.isEmpty() || product.isEmpty() || product == before.Id_Prod || isBad)
        return before.PN;
    const auto working = orderOfPieces::workingAt(before.Machine(), stamp);
    // If none of the orders at work then takes this product, the pieces stay without an order.
    if (orderOfPieces::thatGet(product, working).isEmpty())
        return {};
    constexpr bool needsOrder = false; // several may work: the one that pieces are entered for
    return orderOfPieces::find({before.Machine(), needsOrder, product, stamp}, working, before).OrderId;
}

static FieldSet definitionsFor(const Tspr &record) {
    const QString machine = record.Machine(), stamp = record.DateTime();
    // The standard is that of the record's own time, not of today, so the fields are those that
    // the product had then.
    const QString standard =
        Mtp2::GetId(machine, TimeUsageForStandards(machine, stamp), record.Id_Prod, stamp);
    return modFields::ownerFieldDefs(u"ProF"_s, record.Id_Prod, standard, modFields::OrderFields, machine);
}

// What the record has values for, also as another product: it may have been scrap in between.
static FieldSet fieldsWithValues(const Tspr &record) {
    FieldSet fields;
    for (const ProF &definition :
         record::load<ProF>({.table = u"ProF"_s,
         .where = u"Id IN (SELECT Id_Field FROM z9prfi WHERE Id2=%1)"_s.arg(sqlText(record.Id))})) {
        fields.append(Field());
        // Copies only the definition, which is the ProF part of a Field. The values are read for
        // the whole set below.
        static_cast<ProF &>(fields.last()) = definition;
    }
    modFields::ReadFieldValuesInto(fields, u"ProF"_s, u"PrFi"_s, record.Id, {.matching = true});
    return fields;
}

// Scrap and rework are of pieces with a lot and a colour. Machines that count by themselves don't tell which:
// those that they made then.
static FieldAnswers valuesOfPieces(const Tspr &bad, const QString &product) {
    const modFields::KeepFieldSet callers;
    modFieldsGen::NewValuesRequest request;
    request.owner = product;
    request.machine = bad.Machine();
    // If the pieces are known, their own values are used. Otherwise those of the machine's active
    // production at that time stand in for them.
    const QStringList pieces =
        columnTexts({.table = u"TSIO"_s,
                     .fields = u"Id"_s,
                     .where = u"IO=1 AND Id2="_s + sqlText(bad.Id),
                     .orderBy = u"Target DESC,Id"_s}); // what somebody added comes last
    if (!pieces.isEmpty())
        return modFieldsGen::ValuesOf(pieces, request);
    const QString last = modMain::GetMachineActiveProduction(bad.Machine(), bad.DateTime()).Id;
    FieldAnswers values = modFieldsGen::ValuesOf({last}, request);
    // From that production only inherited fields are taken. The others say something about its own
    // pieces and not about these.
    values.removeIf([](const FieldAnswer &value) {
        const auto field = std::ranges::find(modFields::fields(), value.field, &Field::Id);
        return field == modFields::fields().end() || field->Inherits == 0;
    });
    return values;
}

// The machine's next pieces go on with these fields.
static void becomeFieldsOf(const Tspr &after, const Tspr &before) {
    // Turns the current fields, as shown and perhaps changed by the person, into those of the new
    // product.
    const Answers answers;
    const FieldSet own = definitionsFor(after), stored = fieldsWithValues(before);
    const FieldSet former = definitionsFor(before) + stored;
    const FieldAnswers ofPieces = modMain::GetProdType(before.Id_Prod) == modMain::GoodProduct
                                      ? FieldAnswers()
                                      : valuesOfPieces(before, after.Id_Prod);
    // Comes after all reads and before the current set is touched, so that a missing answer isn't
    // taken for a product without fields.
    answers.require();
    modFields::ClearFieldSetStack(); // it has the former definitions
    FieldSet &fields = modFields::fields();
    // Stored fields come before the product's own, so that a field in both keeps its stored
    // values. What is already in the current set wins over either.
    for (const Field &field : stored + own) {
        if (std::ranges::find(fields, field.Var, &Field::Var) == fields.end())
            fields.append(field);
    }
    for (Field &field : fields) {
        const auto was = std::ranges::find(former, field.Var, &Field::Var);
        const auto is = std::ranges::find(own, field.Var, &Field::Var);
        // The new product doesn't have this field, so it keeps its values and its former
        // definition.
        if (is == own.end())
            continue;
        const auto given = modFields::answerFor(*is, ofPieces);
        // A value that equals the former product's default was probably never chosen. If that was
        // "A" and the new default is "B", a field with "A" gets "B", while one with "C" stays
        // unless the pieces have a value.
        const bool isDefault =
            !field.hasValue() || (was != former.end() && modFields::comparable(field.ValueTexts) ==
                                                             modFields::comparable({was->Values}));
        // What the person changed comes first, then the value of the pieces, then the new default.
        if (!field.isChanged() && (given || isDefault))
            field.ValueTexts = given.value_or(QStringList(is->Values));
        // The values are stored under these ids, so they must be those of the new product's
        // definition.
        field.Id = is->Id;
        field.Id2 = is->Id2;
    }
}

ChangedFields CurrentFieldsFor(const Tspr &after, const Tspr &before, const QString &standard) {
    const modFields::KeepFieldSet shown;
    if (after.Id_Prod != before.Id_Prod)
        becomeFieldsOf(after, before);
    // The field state is copied after the change of product, because the function runs later, when
    // other fields may be the current ones.
    const auto save = [state = modFields::fieldsState(), machine = after.Machine(), standard, id = after.Id] {
        const modFields::KeepFieldSet callers;
        modFields::fieldsState() = state;
        return modFields::SaveFieldValues(u"PrFi"_s, machine, standard, id);
    };
    return {save, modFields::SplitFieldsByClass(modFields::fields())};
}

// The calculation can read field values by the record's Id, so new ones have to be stored before
// it. This is done in a transaction that is then undone, and a calculation without new fields
// needs none.
bool CalculateWith(const std::optional<ChangedFields> &fields, const std::function<bool()> &calculate) {
    bool hasFields = !fields; // nothing is stored when no transaction begins
    bool isCalculated = false;
    const auto steps = [&] {
        const modFields::KeepFieldSet entered;
        hasFields = fields->store();
        isCalculated = hasFields && calculate();
        // False undoes the stored values; they are stored for good with the change itself.
        return false;
    };
    fields ? void(runInTransaction(steps)) : void(isCalculated = calculate());
    // Messages wait until the transaction is over, so that it isn't held open while somebody
    // reads.
    if (!hasFields)
        tellNotSaved(u"Fields"_s);
    else if (!isCalculated)
        VarnekLan::ShowMessage(u"NeedCalc"_s);
    return isCalculated;
}

// By today's formula and factors.
static bool calculate(const Tspr &record, const Calcs &calculation, double &total) {
    const QString machine = record.Machine(), stamp = record.DateTime();
    QStringList counted;
    for (const double quantity : {record.Qa, record.Qb, record.Qc})
        counted << VarnekUtiCommon::FieldToText(quantity);
    // The record's Id leads to its stored field values, so the result depends on which are stored
    // at this moment.
    return Tspr::CalcProduction(
        machine, record.Id_Prod,
        Mtp2::GetId(machine, TimeUsageForStandards(machine, stamp), record.Id_Prod, stamp), record.Id,
        {calculation.Alg, calculation.Vars, counted}, total);
}

static double asFarAsItDiffers(double total, double before, double now) {
    // Scales a total by the ratio of two calculations: 90 with 100 before and 120 now gives 108. A
    // former result of 0 has no ratio, and the total stays.
    return before == 0 || before == now ? total : total * now / before;
}

static bool hasOtherQuantities(const ChangedProduction &change, const Calcs &calculation) {
    const auto counted = [](const Tspr &record) { return std::array{record.Qa, record.Qb, record.Qc}; };
    const auto before = counted(change.before), after = counted(change.after);
    // Only the quantities that the formula has variables for are compared: two names separated by
    // a comma mean Qa and Qb. An empty list still counts as one, and more than three are cut to
    // three.
    const qsizetype inUse = std::clamp<qsizetype>(calculation.Vars.split(u',').size(), 1, before.size());
    return !std::equal(before.begin(), before.begin() + inUse, after.begin(), &quantities::isSame);
}

// Sets the quantities of change.after, or returns false if they can't be calculated. Product and
// fields must be in the change already, because they decide whether a new count is needed.
bool CountAnew(ChangedProduction &change, const Calcs &calculation, bool hasOtherFields) {
    const Tspr &before = change.before;
    Tspr &after = change.after;
    const bool isTyped = hasOtherQuantities(change, calculation);
    if (!isTyped) {
        // Differences that don't count as other quantities are dropped, so the stored numbers stay
        // exact.
        std::tie(after.Qa, after.Qb, after.Qc, after.Qt) =
            std::tie(before.Qa, before.Qb, before.Qc, before.Qt);
        if (after.Id_Prod == before.Id_Prod && !hasOtherFields)
            return true;
    }
    double asBefore = 0, now = 0;
    // Calculated before CalculateWith stores the new fields for a moment, since this must be the
    // result with the former ones.
    const bool isKnown = calculate(before, calculation, asBefore);
    // Without typed quantities the new total is a ratio to the former result, so that one has to
    // be known.
    if (!CalculateWith(change.fields,
                       [&] { return (isKnown || isTyped) && calculate(after, calculation, now); }))
        return false;
    // A stored total that differs from its formula was corrected by somebody, or the formula has
    // changed. That share is kept: 90 stored where 100 was calculated, and 200 now, gives 180. If
    // both agree, or one is 0, typed quantities give the new result as it is.
    const bool hasNoShare = before.Qt == 0 || asBefore == 0 || quantities::isSame(asBefore, before.Qt);
    after.Qt = isTyped && hasNoShare ? now : asFarAsItDiffers(before.Qt, asBefore, now);
    return true;
}

std::optional<double> CountedAs(const Tspr &record, const QString &product, const Calcs &calculation,
                                const std::function<bool()> &storeFields) {
    Tspr other = record;
    other.Id_Prod = product;
    double before = 0, now = 0;
    // The order matters: both calculations use the same record Id, so the first must read the
    // former fields and the second the stored new ones.
    if (!calculate(record, calculation, before) || !storeFields() || !calculate(other, calculation, now))
        return {};
    return asFarAsItDiffers(record.Qt, before, now);
}

// When a product was started by mistake, linked machines may have got the same start. An empty
// stamp removes those records, any other moves them to that time.
void CorrectLinkedMachines(const Tspr &mistaken, const QString &stamp) {
    constexpr quint8 newProduct = 2; // Tspr.Paused
    if (mistaken.Paused != newProduct)
        return;
    const modFields::KeepFieldSet callers;
    QStringList machines;
    modScheOperations::CollectLinkedMachines(mistaken.Machine(), machines);
    // The machine itself may be among those collected, and its record has been dealt with by the
    // caller.
    machines.removeAll(mistaken.Machine());
    for (const QString &machine : std::as_const(machines)) {
        // Two records are read: the one that may be corrected and the one before it, which limits
        // how far it can move.
        const QList<Tspr> latest = record::load<Tspr>({.table = u"TSPR"_s,
                                                       .where = machineRange(machine),
                                                       .orderBy = u"MachDate DESC,Id DESC"_s,
                                                       .limit = 2});
        const Tspr last = latest.value(0);
        // A record is touched only if it is the latest, has the same time and product, and counts
        // nothing yet. Anything else is the machine's own work.
        if (last.DateTime() != mistaken.DateTime() || last.Id_Prod != mistaken.Id_Prod || last.Qt != 0)
            continue;
        bool isCorrected = false;
        if (stamp.isEmpty()) {
            // This and RewriteProduction below come back here for machines linked further on.
            // Records already moved or deleted no longer match, so the chain doesn't return to
            // them.
            isCorrected = DeleteProduction(last, modMain::GoodProduct, false) == DeleteResult::Deleted;
        } else if (stamp > latest.value(1).DateTime()) {
            ChangedProduction moved{.before = last, .after = last};
            moved.after.MachDate = machine + stamp;
            isCorrected = RewriteProduction(moved) == ChangeResult::Changed;
        }
        // Told from the earlier of the two times on: a start moved from 10:00 to 09:30 counts from
        // 09:30, and one moved to 10:20 still from 10:00.
        if (isCorrected)
            modScheOperations::tellResult(machine, stamp.isEmpty() ? last.DateTime()
                                                                   : std::min(stamp, last.DateTime()));
    }
}

// A change or deletion that failed: the ERP system has heard of what is not so. While the database is away,
// the ledger waits for it.
static void tellPresent(const Tspr &record, Result answer) {
    // Read anew, since the stored record is what counts, not what the caller wanted to make of it.
    Tspr present;
    if (present.GetRecord(record.Id)) {
        erpLedger::settle(newPerformance(reportOf(present, present)), answer);
        modIO::SettleMovements(present);
    } else if (wasAnswered()) { // somebody else was faster
        erpLedger::settleGone(u"TSPR"_s, record.Id);
    }
    erpLedger::sendOpen();
}

// The ERP system is asked before anything is stored, so that its refusal can still stop the
// change. On success change.after is the record as stored, with its new Id_Sync, Id_Mod and
// Modified.
ChangeResult RewriteProduction(ChangedProduction &change) {
    Tspr &after = change.after;
    QString error;
    Result answer = modInterfaceClient::SwitchedOff;
    if (change.isReported) {
        answer = modInterfaceClient::SyncStockProduction(reportOf(after, change.before, change.fields),
                                                         after.Id_Sync, error);
        if (answer == modInterfaceClient::Refused || answer == modInterfaceClient::RefusedWithId)
            after.Link = modMain::TellErpRefusal(after.Machine(), u"TSPR"_s + after.Id, error);
        // A refusal that came with an id doesn't stop the change, nor does a plain one if
        // evenIfRefused is set. Otherwise nothing is stored, and the former Id_Sync is put back.
        if (answer == modInterfaceClient::Refused && !change.evenIfRefused) {
            after.Id_Sync = change.before.Id_Sync;
            return ChangeResult::RefusedByErp;
        }
    }
    after.Id_Mod = program().person.Id;
    after.Modified = VarnekUtiCommon::GetNowStamp();
    const bool isStored = store(change, answer);
    const bool isOtherProduct = after.Id_Prod != change.before.Id_Prod;
    // Another product makes the linked starts wrong, so the empty stamp removes them, even if the
    // time has changed as well. If only the time has changed, they move along.
    if (isStored && (isOtherProduct || after.MachDate != change.before.MachDate))
        CorrectLinkedMachines(change.before, isOtherProduct ? QString() : after.DateTime());
    if (isStored)
        return ChangeResult::Changed;
    if (change.isReported)
        tellPresent(change.before, answer);
    return ChangeResult::NotChanged;
}

// --- Deleting

namespace {

// Nothing to cancel counts as done.
bool cancelReport(const modInterfaceClient::Performance &performance, const QString &syncId) {
    return performance.quantity == 0 || allowsDeletion(performance, syncId);
}

modInterfaceClient::Performance performanceOf(const Tspr &record, const QString &product, double quantity) {
    return modScheOperations::performanceOf({.machine = record.Machine(),
                                             .product = product,
                                             .record = record.Id,
                                             .orderId = record.PN,
                                             .quantity = quantity,
                                             .start = record.DateTime(),
                                             .stamp = record.DateTime()});
}

bool cancelMovement(const Tspr &record, const tsio &movement) {
    // Without an id of the ERP system the movement has no report that could be cancelled.
    if (movement.Id_Sync.isEmpty() || movement.Qt == 0)
        return true;
    const bool isInput = movement.IO == tsio::Input;
    // Replaces the current fields with those of the movement. DeleteProduction keeps its caller's
    // fields for this reason.
    modFields::PrepareOwnerFields({.owner = movement.Id_Prod,
                                   .record = movement.Id,
                                   .kind = isInput ? modFields::InputFields : modFields::OutputFields,
                                   .machine = record.Machine()});
    modInterfaceClient::Performance performance = performanceOf(record, movement.Id_Prod, movement.Qt);
    performance.movement = movement.Id;
    performance.use = isInput ? u"Consumed"_s : u"Produced"_s;
    return cancelReport(performance, movement.Id_Sync);
}

// The text names what could not be removed; empty: the order alone.
bool removeAll(const Tspr &record, const QList<tsio> &movements, int prodType, bool withOrder,
               QString &failed) {
    // Set anew before each group of steps, so that after a failure it names the group.
    failed = u"ImputProduct"_s;
    if (!record::holdAsRead(record))
        return false;
    const LotSamples samples(record);
    // Counted from the record while it is still there; the orders are corrected at the end.
    const auto counted = orderQuantities::of(record, prodType);
    // Values and consumption hang on the movements' ids, so they go before the movements
    // themselves.
    for (const tsio &movement : movements) {
        failed = u"Fields"_s;
        if (!modFields::DeleteOwnerFieldValues(u"PrFi"_s, movement.Id))
            return false;
        failed = u"TheRelations"_s;
        if (!Consumption::DeleteByLink(movement.Id, u"TSIO"_s))
            return false;
    }
    failed = u"TheRelations"_s;
    if (!movements.isEmpty() &&
        !VarnekCom::SendChange(u"Del TSIO"_s, ChangeRecord::remove(u"TSIO"_s).where(u"Id2"_s, record.Id)))
        return false;
    if (!tsio::Delete(tsio::Former(record.Id)))
        return false;
    if (!Consumption::DeleteByLink(record.Id, u"TSPR"_s))
        return false;
    failed = u"Fields"_s;
    if (!modFields::DeleteOwnerFieldValues(u"PrFi"_s, record.Id))
        return false;
    failed = u"ImputProduct"_s;
    for (const tsio &movement : movements)
        erpLedger::settleGone(u"TSIO"_s, movement.Id);
    erpLedger::settleGone(u"TSPR"_s, record.Id);
    if (!Tspr::Delete(record.Id) || !samples.follow())
        return false;
    // The second attempt comes this way: the order gets its correction later, and the deletion
    // doesn't wait for it.
    if (!withOrder)
        return orderQuantities::countLater(counted);
    // Empty is the sign for DeleteProduction that all but the order worked and that a second
    // attempt makes sense.
    failed.clear();
    if (!orderQuantities::takeAway(counted))
        return false;
    // Set again in case the transaction fails at its end, which must not look like a failure of
    // the order.
    failed = u"ImputProduct"_s;
    return true;
}

} // namespace

// Goes from the outside to the inside: the reports are cancelled first, because a refusal there
// must stop the deletion, and the database follows.
DeleteResult DeleteProduction(const Tspr &record, int prodType, bool isReported) {
    const modFields::KeepFieldSet callers;
    // A record that the ERP system knows is not removed while that system is blocked. It takes the
    // way that ends with Kept.
    const bool isKept = modGUI_Uti::isERPBlocked() && !record.Id_Sync.isEmpty();
    const QList<tsio> movements =
        record::load<tsio>({.table = u"TSIO"_s, .where = u"Id2="_s + sqlText(record.Id)});
    if (!wasAnswered()) { // they would stay without their production
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return DeleteResult::Failed;
    }
    // Some reports may be cancelled already when a later step fails, so the ERP system is told the
    // present state again.
    const auto keepAll = [&] {
        if (isReported)
            tellPresent(record, modInterfaceClient::NotSent);
        return DeleteResult::Failed;
    };
    if (isReported) {
        const auto cancel = [&](const tsio &movement) { return cancelMovement(record, movement); };
        // Stops at the first movement that can't be cancelled. The production follows after its
        // movements.
        if (!isKept && !std::all_of(movements.begin(), movements.end(), cancel))
            return keepAll();
        modFields::PrepareOwnerFields(
            {.owner = record.Id_Prod, .record = record.Id, .machine = record.Machine()});
        if (!cancelReport(performanceOf(record, record.Id_Prod, record.Qt), record.Id_Sync))
            return keepAll();
    }
    if (isKept) {
        if (record::sendUpdate<Tspr>(record.Id,
                                     ChangeRecord::update(u"TSPR"_s).set(u"Id_Sync"_s, record.Id_Sync))) {
            erpLedger::stayWithdrawn(u"TSPR"_s + record.Id);
            return DeleteResult::Kept;
        }
        tellNotSaved(u"ImputProduct"_s);
        return DeleteResult::Failed;
    }
    QString failed, reason;
    const auto remove = [&](bool withOrder) {
        failed = u"ImputProduct"_s; // if not even a transaction begins
        return runInTransaction([&] { return removeAll(record, movements, prodType, withOrder, failed); },
                                &reason);
    };
    // The second attempt is only for a failure of the order alone. Each is a transaction of its
    // own, so it starts again with all parts in place.
    if (remove(true) || (failed.isEmpty() && remove(false))) {
        // Only after the deletion has succeeded, as linked starts must not go while this one
        // stays.
        CorrectLinkedMachines(record, {});
        return DeleteResult::Deleted;
    }
    tellNotSaved(failed, {}, reason);
    return keepAll();
}
