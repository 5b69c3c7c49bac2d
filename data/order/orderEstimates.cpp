/*
 * Calculates how long orders take and when they end. An order is first turned into a Work, then
 * durationOf adds setup, teardown and the time for the pieces that are left, and Tstu lays these
 * seconds over the time in which the machine is open. EndsFromNow shares closed intervals and
 * rates among its orders, while a single estimate begins without known rates. The OEE factors are
 * kept between calls.
 */
#include "data/order/orderEstimates.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/localstore/VarnecPDB.h"
#include "data/machine/Mach.h"
#include "data/machine/Mtp2.h"
#include "data/machine/Oees.h"
#include "data/machine/Tius.h"
#include "data/machine/modTargetCommon.h"
#include "data/machine/productStandards.h"
#include "data/order/Scst.h"
#include "data/order/sche.h"
#include "data/record/Peri.h"
#include "data/record/Tstu.h"

#include <cmath>

using namespace Qt::StringLiterals;

namespace modScheOperations {
namespace {

// Also taken by GetCycleValues when the state asked for is not one of production.
const QString anyProduction = u"0"_s;

int wholeSeconds(double seconds) {
    return int(std::clamp(std::nearbyint(seconds), 0.0, double(std::numeric_limits<int>::max())));
}

// Pieces a second, by machine, time usage and product.
using Rates = QHash<QStringList, double>;

// The order's own cycle goes first if both of its values are set: 100 pieces in 50 seconds are 2 a
// second. Otherwise the target rate is asked once for each key and kept in known, a rate of 0 too.
double rateOf(const Work &work, Rates &known) {
    if (work.cycleQuantity != 0 && work.cycleTime != 0)
        return double(work.cycleQuantity) / work.cycleTime;
    if (work.machine.isEmpty())
        return 0;
    const QString timeUsage = work.timeUsage.isEmpty() ? anyProduction : work.timeUsage;
    const QStringList key{work.machine, timeUsage, work.product};
    if (const auto rate = known.constFind(key); rate != known.cend())
        return *rate;
    return *known.insert(key, modTargetCommon::GetTargetRate({.machine = work.machine,
                                                              .timeUsage = timeUsage,
                                                              .product = work.product,
                                                              .dateTime = VarnekUtiCommon::GetNowStamp()})
                                  .rate);
}

// The factor scales the rate, so 0.8 makes production last 1.25 times as long. Below 0.1, which
// includes 0 for an unknown factor, full speed is assumed.
double speedOf(const Work &work) {
    constexpr float leastCredible = 0.1F;
    const float factor = work.useOEE ? GetMachineOEEFactor(work.machine) : 1;
    return factor < leastCredible ? 1 : factor;
}

// With a target of 100, 40 done, 2 pieces a second at full speed and 90 seconds of setup and
// teardown, 60 pieces are left and the result is 30 + 90 = 120. Setup and teardown count in full
// even when pieces are done. A finished order that is made once more counts its whole target.
int durationOf(const Work &work, Rates &known) {
    const double other = double(work.setupTime) + work.teardownTime;
    const bool isDone = work.done >= work.target;
    if (work.target <= 0 || (isDone && !work.recount))
        return wholeSeconds(other);
    const double left = work.target - (isDone ? 0 : work.done);
    const double production = modCommon::SafeDivide(left, rateOf(work, known) * speedOf(work));
    return wholeSeconds(other + std::nearbyint(production));
}

} // namespace

QString GetProductiveEndTime(const QString &machine, const QString &start, double seconds) {
    return Tstu::MachGetProductiveDateTime(Tstu::MachGetClosedIntervals(machine, start), start,
                                           wholeSeconds(seconds));
}

float GetMachineOEEFactor(const QString &machine) {
    // The planner asks for each order and machine.
    static VarnecPDB::Kept<QHash<QString, float>> known({u"OEEs"_s, u"Peri"_s});
    const auto factors = known.now();
    if (const auto kept = factors->constFind(machine); kept != factors->constEnd())
        return *kept;
    Oees figures;
    if (!figures.GetRecord(machine))
        return 0;
    QList<int> tried;
    int period = 0;
    float factor = 0;
    // Goes through the periods until one has a factor other than 0 or none is left; tried tells
    // which have been looked at.
    while (factor == 0 && Peri::GetMaxPeriodIdx(tried, period)) {
        float timeBase = 0;
        factor = figures.GetOEE(period, Oees::OEE, timeBase);
        tried << period;
    }
    // A 0 that comes from a failed query must not be kept as the machine's factor.
    if (wasAnswered())
        factors->insert(machine, factor);
    return factor;
}

int EstimateDurationSeconds(const Work &work) {
    Rates none;
    return durationOf(work, none);
}

QString EstimateEndTime(const QString &now, const Work &work, const QString &start, int *seconds) {
    const int duration = EstimateDurationSeconds(work);
    if (seconds)
        *seconds = duration;
    // Stamps are compared as text, so both need the same format; an empty start gives now.
    return GetProductiveEndTime(work.machine, std::max(now, start), duration);
}

// The time usage stays empty, so an order without a cycle of its own gets the rate of any
// production.
static Work workOn(const sche &order) {
    return {.machine = order.Id_Mach(),
            .product = order.Id_Prod,
            .done = order.Qt,
            .target = order.Target,
            .setupTime = int(order.SetupTime),
            .teardownTime = int(order.TeardownTime),
            .cycleTime = order.CycleT,
            .cycleQuantity = order.CycleQ,
            .useOEE = order.EstiMethod != 0,
            .recount = order.Recurring != 0};
}

QString EstimateRest(const sche &order, const QString &now, int *seconds) {
    return EstimateEndTime(now, workOn(order), now, seconds);
}

bool EndsAnew(const sche &order, const QString &now) {
    return order.Status == Scst::Paused || (order.Status < Scst::Paused && order.TakenSince() < now);
}

QHash<QString, QString> EndsFromNow(QList<sche> orders) {
    const QString now = VarnekUtiCommon::GetNowStamp();
    // Orders whose end still holds get no entry in the result. The list is a copy, so the caller's
    // stays whole.
    orders.removeIf([&](const sche &order) { return !EndsAnew(order, now); });
    QStringList machines;
    for (const sche &order : std::as_const(orders))
        machines << order.Id_Mach();
    machines.removeDuplicates();
    // Read once for all machines instead of once for each order; the result is looked up by the
    // machine's id in upper case.
    const auto closed = Tstu::MachGetClosedIntervals(machines, now);
    QHash<QString, QString> ends;
    Rates rates; // of orders without a cycle of their own
    for (const sche &order : std::as_const(orders))
        ends.insert(order.Id, Tstu::MachGetProductiveDateTime(closed.value(order.Id_Mach().toUpper()),
                                                              std::max(now, order.TakenSince()),
                                                              durationOf(workOn(order), rates)));
    return ends;
}

// Leaves out progress and OEE, so the date doesn't shift while the order is being made.
QString PlannedEnd(const sche &order) {
    Work work = workOn(order);
    work.done = 0;
    work.useOEE = false;
    return GetProductiveEndTime(work.machine, order.PlannedDate(), EstimateDurationSeconds(work));
}

// Duration and end may rest on different quantities. Without OEE, a target of 100 with 40 done at
// one piece a second and no setup gives a duration of 100 seconds, but an end that is 60 open
// seconds away. With OEE the duration, too, covers only the rest.
void EstimateAgain(sche &order) {
    if (order.Status > Scst::Paused)
        return;
    const QString now = VarnekUtiCommon::GetNowStamp();
    const Work left = workOn(order);
    Work all = left;
    if (!all.useOEE)
        all.done = 0;
    order.Esti = EstimateDurationSeconds(all);
    order.EstiDateTime =
        EstimateEndTime(now, left, order.Status == Scst::Working ? now : order.PlannedDate());
    if (order.DueDateCalc != 0)
        order.DueDate = PlannedEnd(order);
}

// A move in time on the same machine, whatever the case of its id, keeps the order's cycle.
void PutOnMachine(sche &order, const QString &machine, const QString &start) {
    if (machine.compare(order.Id_Mach(), Qt::CaseInsensitive) != 0) {
        const modMain::Cycle cycle = modMain::CycleOf(machine, order.Id_Prod, start);
        order.CycleT = cycle.time;
        order.CycleQ = cycle.quantity;
    }
    // Machine and start are one text whose last 14 characters are the stamp.
    order.MachDate = machine + start;
}

// Looks for the standard that holds at the given moment, then for the machine's own cycle. If
// neither is found the values stay as the caller set them, and the result is still true. Without a
// machine only the quantity is set.
bool GetCycleValues(const CycleRequest &request, float &cycleTime, float &cycleQuantity) {
    if (request.machine.isEmpty()) {
        cycleQuantity = request.isNew ? 100 : 1;
        return false;
    }
    // A missing time counts as midnight; a date or time that can't be read skips the standard.
    const QString time = request.time.isEmpty() ? u"00:00:00"_s : request.time;
    if (VarnekUtiCommon::IsValidValue(request.date, VarnekUtiCommon::DateValue) &&
        VarnekUtiCommon::IsValidValue(time, VarnekUtiCommon::TimeWithSecondsValue)) {
        const QDateTime moment =
            VarnekUtiCommon::DateWithTimeText(VarnekUtiCommon::ParseDateText(request.date, true), time);
        const bool ownState = request.status >= 1 && Tius::GetType(request.timeUsage) == Tius::Production;
        Mtp2::Rate standard;
        if (Mtp2::GetNPC(request.machine, ownState ? request.timeUsage : anyProduction, request.product,
                         VarnekUtiCommon::DateToStamp(moment), standard)) {
            cycleQuantity = standard.CycleQ;
            cycleTime = standard.CycleT;
            return true;
        }
    }
    Mach machine;
    if (machine.GetRecord(request.machine)) {
        cycleQuantity = machine.CycleQ;
        cycleTime = machine.CycleT;
    }
    return true;
}

} // namespace modScheOperations
