/*
 * Works out how many pieces a simulated machine has made since they were last counted, and records
 * them. record() finds the moment up to which a slot is counted, derives the number from the time
 * passed and the cycle, writes the piece record with its field values and materials, and has the
 * orders concerned computed anew. The moment comes from the machine's state, from the records and
 * from marks that all machines share in memory. begin() sets these up and has to run before the
 * first count.
 */
#include "station/simulatedPieces.h"

#include "comm/VarnekCom.h"
#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "data/fields/newFieldValues.h"
#include "data/machine/Tius.h"
#include "data/machine/monitors.h"
#include "data/order/Prpr.h"
#include "data/order/orderOfPieces.h"
#include "data/realTime.h"
#include "data/record/Tspr.h"
#include "data/record/usedMaterials.h"
#include "station/Settings.h"
#include "station/database.h"
#include "station/simulatedOrders.h"
#include "station/workOrders.h"

using namespace Qt::StringLiterals;

namespace {

constexpr auto central = "CENTRAL"_L1;

// When the product has no related one for the slot, slot 1 is booked on SCRAP and any other on
// REWORK.
QString badProduct(const QString &product, int slot) {
    return Prpr::ProdBadRel(product, slot).value(0, slot == 1 ? u"SCRAP"_s : u"REWORK"_s);
}

// Lives as long as the process. After a restart only `earliest` and the records tell what has been
// counted.
struct Counted {
    QString earliest;
    QHash<std::pair<QString, int>, QString> until; // by machine and slot
};
Counted &counted() {
    static Counted counted;
    return counted;
}

// The records alone don't tell it: people delete, move and relabel them.
QDateTime countedTo(const Mach &machine, int slot, const QString &product, const QString &stamp) {
    // The latest moment wins; stamps compare as texts. If the state has lasted since 10:00 and the
    // mark says 9:50, counting begins at 10:00.
    QString since = std::max(machine.State.Id_TUSince, counted().earliest);
    // A mark later than the moment asked for, as after the clock was set back, is passed over.
    // With it no time would have passed, and nothing would be counted until the clock had caught
    // up.
    if (const QString until = counted().until.value({machine.Id, slot}); until <= stamp)
        since = std::max(since, until);
    // Only a record of CENTRAL moves the moment on; those that people write have another author.
    // Without one, `since` stays.
    const QStringList last =
        database::query(u"SELECT RIGHT(MachDate,14) FROM z9tspr WHERE "_s +
                            machineRange(machine.Id, since, VarnekUtiCommon::StampAfter(stamp, 1)) +
                            u" AND Id_Prod=? AND Id_Author=? ORDER BY MachDate DESC LIMIT 1"_s,
                        {product, QString(central)})
            ->texts(0);
    return VarnekUtiCommon::StampToDate(last.value(0, since));
}

int countedPieces(const Mach &machine, int slot, const QString &product, const QDateTime &now) {
    const QDateTime from = countedTo(machine, slot, product, VarnekUtiCommon::DateToStamp(now));
    // The seed is the moment from which is counted. While too little has been made to record, each
    // call draws the same luck, and the number grows with time instead of jumping.
    const double luck = chanceOf(machine.Id, VarnekUtiCommon::DateToStamp(from)).generateDouble();
    const double share[] = {0.85 + 0.15 * luck, 0.03 * luck, 0};
    // In 600 seconds with 2 pieces in 30 there are 40; with a luck of 0.4 the shares are 0.91 and
    // 0.012, which gives 36 good and, from 0.48, no scrap. Without a record the scrap's time runs
    // on, so it comes up later. Slot 2 has no share.
    return int(double(from.secsTo(now)) * machine.State.CycleQ / machine.State.CycleT * share[slot]);
}

// What people would enter with the pieces, and what went into them.
void recordDetails(const Tspr &made, const sche &order) {
    const database::WritesOfData writes;
    const modFields::KeepFieldSet others;
    // The latest other record of the same product on this machine, up to the moment of this one.
    const auto before = record::load<Tspr>(
        {.table = u"TSPR"_s,
         .where = realTime::until(made.Machine(), made.DateTime()) +
                  u" AND Id_Prod=%1 AND Id<>%2"_s.arg(sqlText(made.Id_Prod), sqlText(made.Id)),
         .orderBy = u"MachDate DESC,Id DESC"_s,
         .limit = 1});
    // An order begins with its own values; people may have entered others since.
    QStringList sources{order.Id, before.value(0).Id};
    // Within one order the previous record goes first; when the order has changed, its own values
    // do. Without a previous record its Id is empty.
    if (before.value(0).PN == made.PN)
        sources.swapItemsAt(0, 1);
    modFieldsGen::NewValuesRequest fields;
    fields.owner = made.Id_Prod;
    fields.record = made.Id;
    fields.machDate = made.MachDate;
    const bool hasFields = modFieldsGen::InsertFieldValues(fields, modFieldsGen::ValuesOf(sources, fields));
    auto materials = modIO::MaterialsOf({.machine = made.Machine(),
                                         .product = made.Id_Prod,
                                         .stamp = made.DateTime(),
                                         .orderId = made.PN,
                                         .except = made.Id});
    if (materials) {
        for (IORecordWithFieldValues &input : materials->inputs)
            input.FieldValues = modIO::TakenFromPieces(made.Id, input.IORecord);
    }
    // The order of the terms counts: `materials` may be looked into only once it is known to be
    // there. The exception leaves record() before it arranges for its mark, so the pieces remain
    // to be counted.
    if (!hasFields || !materials ||
        !modIO::CreateIORecords({.owner = made.Id,
                                 .machDate = made.MachDate,
                                 .pieces = made.Qt,
                                 .alsoConsumes = {Consumption::causeOf(made)}},
                                materials->inputs, materials->outputs))
        throw RunTimeError(edb().GetLastError(0), u"What simulated pieces used could not be recorded"_s);
}

} // namespace

void simulatedPieces::begin(const QDateTime &now) {
    // The old marks go as well. With MonProd at 60, a start at 8:00 counts from 7:59 at the
    // earliest.
    counted() = {VarnekUtiCommon::DateToStamp(now.addSecs(-settings().number(u"MonProd"_s))), {}};
}

bool simulatedPieces::areCounted(const Mach &machine) {
    const Macs &state = machine.State;
    // CycleT is a divisor in countedPieces(), so it must be above 0 here.
    return machine.countsAny() && (machine.Man & modCentralWin::SendsGood) != 0 && state.CycleT > 0 &&
           !state.Id_Prod.isEmpty() && state.TUTypeCurrent == Tius::Production && !state.Id_TU.isEmpty();
}

bool simulatedPieces::areCountedUntil(const QString &machine, const QString &stamp) {
    const auto counts = database::query(u"SELECT 1 FROM z9tspr WHERE Id_Author=? AND "_s +
                                            machineRange(machine, stamp) + u" LIMIT 1"_s,
                                        {QString(central)});
    // The mark answers for the good pieces while the station runs; after a restart a record of
    // CENTRAL from that moment on does. The mark may be ahead of the records, as people can delete
    // these.
    return counted().until.value({machine, 0}) >= stamp || counts->rowCount() > 0;
}

bool simulatedPieces::record(const Mach &machine, int slot, const QDateTime &now) {
    if (!areCounted(machine))
        return false;
    const QString &good = machine.State.Id_Prod;
    const QString product = slot == 0 ? good : badProduct(good, slot);
    const int count = countedPieces(machine, slot, product, now);
    if (count <= 0)
        return false;
    const QString stamp = VarnekUtiCommon::DateToStamp(now);
    const sche order = orderOfPieces::find({machine.Id, machine.LimProdToSche != 0, product, stamp});
    const Tspr made{.Id = modCommon::MakeUniqueName(central),
                    .MachDate = machine.Id + stamp,
                    .PN = order.OrderId,
                    .Id_Prod = product,
                    .Qa = double(count),
                    .Qt = double(count),
                    .Id_Author = central,
                    .Created = stamp};
    ChangeRecord insertion = ChangeRecord::insert(u"TSPR"_s);
    record::addValues(insertion, made);
    database::write(insertion);
    recordDetails(made, order);
    // Set only after the transaction: were it set now and the transaction failed, these pieces
    // would be neither stored nor counted again. The lambda holds copies, since it may run when
    // the locals are gone.
    VarnekCom::AfterTransaction([id = machine.Id, slot, stamp] { counted().until[{id, slot}] = stamp; });
    QSet<QString> orders{order.Id}; // what groups others is made for all that work
    for (const orderOfPieces::Found &working : orderOfPieces::workingAt(machine.Id, stamp))
        orders << working.Id;
    // As a set, an order that is found in both ways is computed once. The Id is empty when no
    // order was found for the pieces.
    for (const QString &counted : std::as_const(orders)) {
        if (!counted.isEmpty())
            workOrders::recompute(counted);
    }
    return true;
}

bool simulatedPieces::recordAll(const Mach &machine, const QDateTime &now) {
    const bool hasGood = record(machine, 0, now);
    // record() stands on the left so that it runs in any case; behind `hasGood ||` scrap would be
    // left out whenever there are good pieces. Slot 2 isn't asked for, as its share is 0.
    const bool hasMade = record(machine, 1, now) || hasGood;
    // Comes after both slots, so that what they recorded is there when the order is tested for
    // being complete.
    if (hasMade)
        simulatedOrders::goOn(machine, now);
    return hasMade;
}
