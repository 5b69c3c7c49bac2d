/*
 * Leads the orders of a simulated machine from scheduled over working to ended. goOn() ends a
 * complete order, plans a copy of it and begins the next; findWork() only begins one and plan()
 * only plans one. Each new status is written to the order and also as a step with the same stamp.
 * No transaction is opened here; one that is to span these writes is the caller's.
 */
#include "station/simulatedOrders.h"

#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "data/order/Scst.h"
#include "data/order/orderEstimates.h"
#include "data/order/sche.h"
#include "station/database.h"

using namespace Qt::StringLiterals;

namespace {

constexpr auto central = "CENTRAL"_L1;

void writeStep(const sche &order, const QString &machine, int status, const QString &stamp) {
    Scst step;
    step.Id = modCommon::MakeUniqueName(central);
    step.Id2 = order.Id;
    step.Id_Mach = machine;
    step.Status = quint8(status);
    step.Id_Author = central;
    step.Created = stamp;
    step.DueDate = order.DueDate;
    step.Target = order.Target;
    database::write(record::insertion(step));
}

// Each status but Ended is taken as a beginning: it sets Started and estimates the rest from the
// stamp. Ended leaves no rest and no estimated end.
void enterStatus(const sche &order, const QString &machine, int status, const QString &stamp) {
    ChangeRecord change = ChangeRecord::update(u"Sche"_s);
    change.set(u"Status"_s, status).where(u"Id"_s, order.Id);
    if (status == Scst::Ended)
        change.set(u"Ended"_s, stamp).set(u"Esti"_s, 0).setKey(u"EstiDateTime"_s, {});
    else
        change.set(u"Started"_s, stamp)
            .setKey(u"EstiDateTime"_s, modScheOperations::EstimateRest(order, stamp));
    database::write(change);
    writeStep(order, machine, status, stamp);
}

// A record without a quantity tells which product the machine makes from now on.
void changeProduct(const sche &order, const QString &machine, const QString &stamp) {
    // The values go in without column names, so their order counts: Id, machine with stamp, order,
    // product, four quantities, author, stamp.
    ChangeRecord change = ChangeRecord::insert(u"TSPR"_s);
    change.key(modCommon::MakeUniqueName(central))
        .key(machine + stamp)
        .value(order.OrderId)
        .key(order.Id_Prod);
    for (int quantity = 0; quantity < 4; ++quantity)
        change.value(0);
    database::write(change.key(central).value(stamp));
}

QString nextOrderNumber() {
    // The cast reads the digits at the beginning, so 120-10 counts as 120 and the next number is
    // 121-10. Compared as texts, 99-10 would be the greatest.
    const auto last = database::query(u"SELECT MAX(CAST(OrderId AS UNSIGNED)) FROM z9sche"_s);
    return QString::number(last->text(0, 0).toLongLong() + 1) + u"-10"_s;
}

// With time for the usual stops.
qint64 secondsFor(const sche &order) {
    constexpr double reserve = 1.4;
    // With a setup of 600 seconds, a target of 100 and 2 pieces in 60 seconds, this is 1.4 * (600
    // + 100 * 30) = 5040 seconds.
    return qint64(reserve *
                  (order.SetupTime + order.Target * modCommon::SafeDivide(order.CycleT, order.CycleQ)));
}

QList<sche> plannedOn(const QString &machine) {
    return record::load<sche>({.table = u"Sche"_s, .where = machineRange(machine) + u" AND Status=1"_s});
}

// An order like that one, behind all that are planned.
void planBehind(const QList<sche> &planned, const sche &order, const QString &machine, const QDateTime &now) {
    // The planned orders are taken to run one after the other from now: two of 5040 and 2000
    // seconds put the start 7040 seconds ahead.
    QDateTime start = now;
    for (const sche &one : planned)
        start = start.addSecs(secondsFor(one));
    const QString stamp = VarnekUtiCommon::DateToStamp(now);
    // What isn't set below comes from the pattern, such as product, target and cycle. Whatever
    // tells of the pattern's own run has to be reset here, or the new order would begin with its
    // quantity and stamps.
    sche next = order;
    next.Id = modCommon::MakeUniqueName(central);
    next.MachDate = machine + VarnekUtiCommon::DateToStamp(start);
    next.OrderId = nextOrderNumber();
    next.Qt = 0;
    next.Status = 1;
    next.Started = next.Ended = next.Id_Mod = next.Modified = QString();
    next.Esti = qint32(secondsFor(order));
    next.EstiDateTime = VarnekUtiCommon::DateToStamp(start.addSecs(next.Esti));
    // Due after twice its estimate, so it may take double the time before it is late.
    next.DueDate = VarnekUtiCommon::DateToStamp(start.addSecs(2 * qint64(next.Esti)));
    next.Id_Author = central;
    next.Created = stamp;
    database::write(record::insertion(next));
    writeStep(next, machine, Scst::Scheduled, stamp);
}

// The order that has ended comes again.
void planAgain(const sche &order, const Mach &machine, const QDateTime &now) {
    constexpr qsizetype enough = 3;
    const QList<sche> planned = plannedOn(machine.Id);
    // With two planned one is added, with three none. The order that is about to begin is still
    // among them, as goOn() plans before it begins.
    if (planned.size() < enough)
        planBehind(planned, order, machine.Id, now);
}

void beginNext(const Mach &machine, const QString &stamp) {
    sche next;
    if (!next.ProcessHasOrderInStatus(machine.Id, Scst::Scheduled))
        return;
    enterStatus(next, machine.Id, Scst::Working, stamp);
    changeProduct(next, machine.Id, stamp);
}

} // namespace

void simulatedOrders::goOn(const Mach &machine, const QDateTime &now) {
    sche order;
    if (!order.ProcessHasOrderInStatus(machine.Id, Scst::Working) || !order.isComplete())
        return;
    const QString stamp = VarnekUtiCommon::DateToStamp(now);
    enterStatus(order, machine.Id, Scst::Ended, stamp);
    // Planning has to come before beginning: on a machine with nothing else planned, the copy made
    // here is the order that begins next.
    planAgain(order, machine, now);
    beginNext(machine, stamp);
}

void simulatedOrders::findWork(const Mach &machine, const QDateTime &now) {
    sche order;
    if (!order.ProcessHasOrderInStatus(machine.Id, Scst::Working))
        beginNext(machine, VarnekUtiCommon::DateToStamp(now));
}

bool simulatedOrders::plan(const QString &machine, const QDateTime &now) {
    // The status isn't asked for, so the order with the latest MachDate serves as the pattern even
    // if it has ended.
    const QList<sche> known = record::load<sche>(
        {.table = u"Sche"_s, .where = machineRange(machine), .orderBy = u"MachDate DESC,Id"_s, .limit = 1});
    if (!known.isEmpty())
        planBehind(plannedOn(machine), known.first(), machine, now);
    return !known.isEmpty();
}
