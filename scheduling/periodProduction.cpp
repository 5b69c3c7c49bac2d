/*
 * Gives an order the production that its machine recorded for others during a period, and keeps
 * materials, samples and the ERP system in step. madeForOthers finds the records and productFor
 * decides as which product they count; asking, cancelling, booking and reporting all build on
 * these two. The records are read from the database each time, and booked ones carry the order's
 * number and are no longer found. So cancelOthersAtErp has to come before bookToOrder, and
 * tellOthersAgain after a booking reaches only what stayed with others. Two further functions deal
 * with an order whose start is moved.
 */
#include "scheduling/periodProduction.h"

#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/consumption/Consumption.h"
#include "data/fields/Calcs.h"
#include "data/fields/newFieldValues.h"
#include "data/machine/Mach.h"
#include "data/machine/Mtp2.h"
#include "data/order/Prpr.h"
#include "data/order/orderOfPieces.h"
#include "data/order/productTypes.h"
#include "data/quality/LotSamples.h"
#include "data/record/Tspr.h"
#include "data/record/erpLedger.h"
#include "data/record/erpPerformance.h"
#include "data/record/movementChange.h"
#include "data/record/orderQuantities.h"
#include "data/record/productionRegistration_steps.h"
#include "data/record/tsio.h"
#include "data/record/usedMaterials.h"
#include "data/recordValues.h"
#include "production/productionChange.h"
#include "production/productionEntry.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::StampAfter;

namespace {

// A record as it was read. It keeps the former order, product and quantity while the record is
// rewritten, and settleWithErp needs them afterwards.
struct Made {
    QString id;
    QString product;
    QString orderId;
    int prodType = 0;
    double quantity = 0;
    QString syncId;
    QString stamp;
};

// Did an order of that number work on the machine then, too? Its pieces are its own, also the last ones,
// which are recorded in the moment when it stops.
class OthersWork {
public:
    // The work of an order number is loaded once and kept, also when there is none, as many
    // records of a period share a number.
    bool includes(const QString &machine, const Made &made) {
        if (!m_work.contains(made.orderId))
            m_work.insert(made.orderId, orderOfPieces::workOn(made.orderId));
        const QList<orderOfPieces::Work> &work = m_work[made.orderId];
        // Both ends count: with work from 08:00 to 10:00, pieces stamped 10:00:00 stay with that
        // order, those of 10:00:01 don't. Work without an end is still going on.
        return std::any_of(work.begin(), work.end(), [&](const orderOfPieces::Work &one) {
            return one.Id_Mach.compare(machine, Qt::CaseInsensitive) == 0 && one.Created <= made.stamp &&
                   (one.stopped.isEmpty() || made.stamp <= one.stopped);
        });
    }

private:
    QHash<QString, QList<orderOfPieces::Work>> m_work; // by order number
};

// Orders that were started together have no number in common.
bool wasForGroup(const QString &machine, const Made &made) {
    const Tspr production{.Id = made.id, .MachDate = machine + made.stamp, .Id_Prod = made.product};
    return !orderQuantities::of(production, made.prodType).isEmpty();
}

QList<Made> madeForOthers(const OrderPeriod &period) {
    QList<Made> found;
    OthersWork others;
    for (const QString &row : Tspr::LoadByPeriod(period.machine, period.from, period.to, true)) {
        const QStringList cells = row.split(u'\t');
        const Made made{cells.value(0),
                        cells.value(1),
                        cells.value(2),
                        cells.value(3).toInt(),
                        Regional::CSafeDbl(cells.value(4)),
                        cells.value(5),
                        VarnekUtiCommon::StampOf(cells.value(6))};
        // What is recorded at the end belongs to what follows.
        if (made.orderId != period.orderId && made.stamp < period.to &&
            !(made.orderId.isEmpty() ? wasForGroup(period.machine, made)
                                     : others.includes(period.machine, made)))
            found << made;
    }
    return found;
}

// The product as which it counts for the order; empty: it has nothing to do with it.
QString productFor(const OrderPeriod &period, const Made &made) {
    // Good pieces count as the order's product, whatever product they were recorded as.
    if (made.prodType == modMain::GoodProduct)
        return period.product;
    if (made.prodType != modMain::Scrap && made.prodType != modMain::Rework)
        return {};
    if (orderOfPieces::isMadeFor(period.product, made.product))
        return made.product;
    const QStringList ofProduct = Prpr::ProdBadRel(period.product, made.prodType);
    // The kind is what follows the father's name: "A7-X" with father "A7" gives "-X". For an order
    // of "B120" the related "B120-X" matches and "B120-Y" doesn't. Without a match the pieces stay
    // where they are.
    const QString kind = made.product.mid(Prpr::ProdFather(made.product).size()); // of scrap or rework
    for (const QString &related : ofProduct) {
        if (related.mid(period.product.size()) == kind)
            return related;
    }
    return {};
}

// Another product has other fields. Their values are those of its order, else what was entered before.
bool changeFields(const Tspr &made, const OrderPeriod &period, const QString &product) {
    const modFields::KeepFieldSet callers;
    Tspr after = made;
    after.Id_Prod = product;
    modFields::PrepareOwnerFields({.owner = made.Id_Prod, .record = made.Id, .machine = period.machine});
    // Collected before anything is replaced: the record still has the fields of its former product
    // here, and the entered values have to be carried over to the new one.
    const ChangedFields entered = CurrentFieldsFor(after, made);
    const QString stamp = made.DateTime();
    modFieldsGen::NewValuesRequest request;
    request.owner = product;
    // The standard is looked up for the moment of the record, not for today, so that an old record
    // gets the fields of the standard for its own time.
    request.owner2 =
        Mtp2::GetId(period.machine, TimeUsageForStandards(period.machine, stamp), product, stamp);
    request.record = made.Id;
    request.machDate = made.MachDate;
    return entered.store() && modFieldsGen::ReplaceFieldValues(
                                  request, modFieldsGen::ValuesOf({period.order, made.Id}, request));
}

// Nothing if the machine or its calculation can't be read; the caller then must not book the
// record. CountedAs gets the change of the fields as a function, so calling this can rewrite the
// record's field values.
std::optional<double> countedAs(const Tspr &made, const OrderPeriod &period, const QString &product) {
    Mach machine;
    Calcs calculation;
    if (!machine.GetRecord(made.Machine()) || !calculation.GetRecord(machine.Id_Calc))
        return {};
    return CountedAs(made, product, calculation, [&] { return changeFields(made, period, product); });
}

// Another product uses other materials.
bool changeUse(const Tspr &before, const FieldSet &formerFields, const OrderPeriod &period,
               const QString &product, double quantity) {
    // The record itself isn't written here. Both versions are handed over so that the materials
    // can be corrected from the former product and quantity to the new ones.
    Tspr after = before;
    after.PN = period.orderId;
    after.Id_Prod = product;
    after.Qt = quantity;
    return modIO::CorrectMaterials(before, after, formerFields, {period.product, period.order}) &&
           Consumption::UpdateByLink(Consumption::causeOf(after), {before.Id_Prod, before.MachDate}, true);
}

bool isAccepted(modInterfaceClient::Result result) {
    // An interface that is switched off has nothing to refuse, so plants without it get on with
    // the booking.
    return result == modInterfaceClient::Accepted || result == modInterfaceClient::SwitchedOff;
}

} // namespace

QString quantityText(const QString &product, double quantity) {
    const bool inPercent = modMain::GetFieldValueById(product, u"Prod"_s, u"Id"_s, u"InPct"_s).toInt() != 0;
    return modCommon::FormatNumberText(quantity, inPercent);
}

// Asks before the working period at index moved begins later and pieces made before the new start
// drop out. If it began at 08:00, is moved to 09:00 and 120 good pieces lie between, the person is
// asked about 120, and only Yes lets it pass.
bool mayLosePieces(const sche &order, const QList<Scst> &periods, qsizetype moved, const QString &start) {
    const Scst &period = periods[moved];
    // A recurring order looks back only to the start of its present round; work of earlier rounds
    // doesn't count as having worked.
    const bool hasWorked = std::any_of(periods.begin(), periods.begin() + moved, [&](const Scst &before) {
        return before.Status == Scst::Working && before.Id_Mach == period.Id_Mach &&
               (order.Recurring == 0 || before.Created >= order.Started);
    });
    if (period.Status != Scst::Working || hasWorked || start <= period.Created)
        return true;
    double lost = 0;
    for (const QString &table : {u"TSPR"_s, u"TSPR_h"_s}) { // periods of months ago can be corrected, too
        EdbRows made({.table = table,
                      .fields = u"QT"_s,
                      .where = machineRange(period.Id_Mach, period.Created, start) + u" AND PN="_s +
                               sqlText(order.OrderId) + u" AND "_s +
                               modMain::IsOfProdType(table, modMain::GoodProduct)});
        // Without an answer the loop would find no rows, and pieces that do exist would look like
        // none.
        requireAnswer();
        for (; made; made.next())
            lost += made.real("QT");
    }
    return lost == 0 || VarnekLan::ShowMessage(u"OrderBeginsLater"_s, order.OrderId,
                                               quantityText(order.Id_Prod, lost)) == VarnekLan::Yes;
}

bool mayBook(const QList<OrderPeriod> &periods, const QString &orderId) {
    // Records are added up, so 30 and 20 pieces of one order and product appear as one line of 50.
    // Pieces that don't count for the order aren't mentioned.
    QMap<std::pair<QString, QString>, double> lost; // by order and product
    for (const OrderPeriod &period : periods) {
        for (const Made &made : madeForOthers(period)) {
            if (!productFor(period, made).isEmpty())
                lost[{made.orderId, made.product}] += made.quantity;
        }
    }
    // Must stand before the look at the map, as an unanswered query leaves it empty, too.
    requireAnswer();
    // The map is sorted and an empty order number comes first. If even the last key has none, no
    // order loses anything and the simple question is enough.
    if (lost.isEmpty() || lost.lastKey().first.isEmpty()) // nobody's
        return VarnekLan::ShowMessage(u"scst_integrity_02"_s, orderId) == VarnekLan::Yes;
    QStringList pieces;
    for (const auto &[from, quantity] : lost.asKeyValueRange()) {
        const auto &[order, product] = from;
        pieces << u"%1: %2 %3"_s.arg(order.isEmpty() ? VarnekLan::TranslateText(u"NoOrder"_s) : order,
                                     quantityText(product, quantity), product);
    }
    return VarnekLan::ShowMessage(u"OrderTakesPieces"_s, orderId, pieces.join(u'\n')) == VarnekLan::Yes;
}

// Also what the ERP system is still to hear.
static void settleWithErp(const OrderPeriod &period, const Made &made, const QString &orderId,
                          const QString &product, double quantity) {
    // Only a record that the ERP system has heard of is settled: first the former values are noted
    // with their id, then the same record follows with the new ones. The movements are settled in
    // either case.
    if (!made.syncId.isEmpty() || erpLedger::lastTold(u"TSPR"_s, made.id)) {
        modInterfaceClient::StockProduction report{.production = made.id,
                                                   .machine = period.machine,
                                                   .product = made.product,
                                                   .orderId = made.orderId,
                                                   .start = made.stamp,
                                                   .end = made.stamp,
                                                   .newQuantity = made.quantity};
        erpLedger::noteReported(newPerformance(report), made.syncId);
        report.product = product;
        report.orderId = orderId;
        report.newQuantity = quantity;
        erpLedger::settle(newPerformance(report));
    }
    modIO::SettleMovements({.Id = made.id, .PN = orderId});
}

void tellOthersAgain(const OrderPeriod &period) {
    // Passes each record's own values, so the order, product and quantity it has now are settled.
    for (const Made &made : madeForOthers(period))
        settleWithErp(period, made, made.orderId, made.product, made.quantity);
}

bool cancelOthersAtErp(const OrderPeriod &period, QString &error) {
    using namespace modInterfaceClient;
    // Stops at the first refusal. What was cancelled before it stays cancelled, so after false the
    // caller still has the others' records to settle.
    for (const Made &made : madeForOthers(period)) {
        const StockProduction production{.production = made.id,
                                         .machine = period.machine,
                                         .product = made.product,
                                         .orderId = made.orderId,
                                         .start = made.stamp,
                                         .end = made.stamp,
                                         .previousQuantity = made.quantity,
                                         .quiet = true};
        if (!isAccepted(CancelStockProduction(production, made.syncId, error)))
            return false;
        // The materials moved for the production are cancelled one by one, each with its own
        // product, quantity and id. Cancelling the production doesn't include them here.
        for (const tsio &movement : record::load<tsio>(
                 {.table = u"TSIO"_s, .where = u"Id2="_s + sqlText(made.id), .orderBy = u"IO"_s})) {
            const StockMovement moved{.movement = movement.Id,
                                      .production = made.id,
                                      .machine = period.machine,
                                      .product = movement.Id_Prod,
                                      .orderId = made.orderId,
                                      .isConsumption = movement.IO == tsio::Input,
                                      .previousQuantity = movement.Qt,
                                      .start = made.stamp,
                                      .end = made.stamp,
                                      .quiet = true};
            if (!isAccepted(CancelStockConsumption(moved, movement.Id_Sync, error)))
                return false;
        }
    }
    return true;
}

// Rewrites each record that counts for the order, then has the orders that lose pieces counted
// again. A failure ends the loop while the records before it are already rewritten.
bool bookToOrder(const OrderPeriod &period, QString &error) {
    QStringList former; // orders that have less now
    const bool isReported = Mach::IsLinkedWithErp(period.machine);
    for (const Made &made : madeForOthers(period)) {
        double now = made.quantity;
        const QString product = productFor(period, made);
        if (product.isEmpty())
            continue;
        std::optional<LotSamples> samples; // stay with what they were taken of
        ChangeRecord change = ChangeRecord::update(u"TSPR"_s);
        change.setKey(u"PN"_s, period.orderId).setKey(u"Id_Prod"_s, product);
        if (product != made.product) {
            Tspr before;
            FieldSet formerFields;
            std::optional<double> quantity;
            if (before.GetRecord(made.id)) {
                // Samples and field values are taken while the record is still the former one,
                // because countedAs can replace the fields. The samples follow only after the
                // record is updated.
                samples.emplace(before);
                modFields::ReadFieldValuesInto(formerFields, u"ProF"_s, u"PrFi"_s, made.id);
                quantity = countedAs(before, period, product);
            }
            if (!quantity) {
                error = made.product + u" -> "_s + product;
                return false;
            }
            // The new quantity also goes into now, so that the ERP system hears the same number as
            // the record.
            change.set(u"QT"_s, now = *quantity);
            if (!changeUse(before, formerFields, period, product, now)) {
                error = VarnekLan::TranslateText(u"TheIO"_s);
                return false;
            }
        } else if (made.prodType != modMain::GoodProduct) { // of this order's pieces now
            // Product and quantity stay, yet the materials are corrected, because they now follow
            // from this order and its product.
            if (Tspr bad; !bad.GetRecord(made.id) ||
                          !modIO::CorrectMaterials(bad, bad, {}, {period.product, period.order})) {
                error = VarnekLan::TranslateText(u"TheIO"_s);
                return false;
            }
        }
        if (!Tspr::Update(made.id, change.setKey(u"Id_Sync"_s, {}), &error) || // to be reported anew
            (samples && !samples->follow()))
            return false;
        // Only after the update succeeded. made still holds the former values, which settleWithErp
        // needs beside the new ones.
        if (isReported)
            settleWithErp(period, made, period.orderId, product, now);
        former << made.orderId;
    }
    if (former.isEmpty())
        return true;
    modScheOperations::tellResult(period.machine, period.from);
    // An order that lost several records is counted once.
    former.removeDuplicates();
    return std::all_of(former.begin(), former.end(), &sche::CountLater);
}

// Takes the record of quantity 0 with which the order began on the machine along to a new start.
// Without such a record nothing happens.
void moveStartRecord(const OrderPeriod &former, const QString &start) {
    const auto find = [&](const QString &condition, const QString &order) {
        return record::load<Tspr>({.table = u"TSPR"_s, .where = condition, .orderBy = order, .limit = 1})
            .value(0);
    };
    // The earliest one of the former period; later records of quantity 0 stay where they are.
    const Tspr first = find(machineRange(former.machine, former.from, former.to) + u" AND QT=0 AND PN="_s +
                                sqlText(former.orderId),
                            u"MachDate,Id"_s);
    if (first.Id.isEmpty())
        return;
    // The last good record of another product between the new start and the present one is the
    // limit. With a new start of 08:00 and such a record at 08:10, ours goes just behind 08:10,
    // else to 08:00. Placed before it, the other product would seem to follow the change.
    const Tspr other =
        find(machineRange(former.machine, start, first.DateTime()) + u" AND Id_Prod<>"_s +
                 sqlText(first.Id_Prod) + u" AND "_s + modMain::IsOfProdType(u"TSPR"_s, modMain::GoodProduct),
             u"MachDate DESC"_s);
    ChangedProduction change{.before = first, .after = first};
    change.after.MachDate = former.machine + (other.Id.isEmpty() ? start : StampAfter(other.DateTime(), 1));
    // An unanswered search looks like no other product and would move the record too far back. An
    // unchanged key needs no rewriting. Results are told from the earlier of both moments, which
    // covers the old place and the new one.
    if (wasAnswered() && change.after.MachDate != first.MachDate &&
        RewriteProduction(change) == ChangeResult::Changed)
        modScheOperations::tellResult(former.machine, std::min(first.DateTime(), change.after.DateTime()));
}
