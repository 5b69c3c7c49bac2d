/*
 * Keeps the planned ends of work orders in step with their machine's calendar, and tells the work
 * and the end of an order that is moved. changeCalendar reads orders and closed times, runs the
 * change, reads the closed times again and sends new ends where the open time differs. The measure
 * is open seconds: a span less the closed intervals in it.
 */
#include "data/order/calendarChange.h"

#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "data/order/Scst.h"
#include "data/order/orderEstimates.h"
#include "data/order/plannedCrews.h"
#include "data/record/Tstu.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::SecondsBetween;
using VarnekUtiCommon::StampAfter;

namespace {

// The present gap begins now, which is later afterwards.
QString soon() {
    constexpr int moment = 60;
    return StampAfter(VarnekUtiCommon::GetNowStamp(), moment);
}

int openSeconds(const QList<Tstu::Interval> &closed, const QString &from, const QString &to) {
    int seconds = SecondsBetween(from, to);
    // Each gap is cut to the span, and one outside it counts 0. From 08:00 to 16:00, a gap of
    // 15:00 to 18:00 takes 3600 from 28800 seconds. Gaps that overlap would be taken off twice.
    for (const Tstu::Interval &one : closed)
        seconds -= std::max(0, SecondsBetween(std::max(from, one.start), std::min(to, one.finish)));
    return seconds;
}

} // namespace

QList<Tstu::Interval> modScheOperations::calendarOf(const QString &machine) {
    const auto closed = Tstu::MachGetClosedIntervals(machine, VarnekUtiCommon::GetNowStamp());
    requireAnswer();
    return closed;
}

bool modScheOperations::followCalendar(sche &order, const QList<Tstu::Interval> &before,
                                       const QList<Tstu::Interval> &now) {
    const QString start = std::max(soon(), order.TakenSince());
    const auto follow = [&](QString &end) {
        // The work that fitted before must fit again: 08:00 to 16:00 without a gap is 8 hours, so
        // a new gap of 12:00 to 13:00 moves the end to 17:00.
        const int work = openSeconds(before, start, end);
        if (start >= end || work == openSeconds(now, start, end))
            return false;
        end = Tstu::MachGetProductiveDateTime(now, start, work);
        return true;
    };
    // Worked out beforehand, so that the || below cannot skip it.
    const bool isDueLater = order.DueDateCalc != 0 && follow(order.DueDate);
    return follow(order.EstiDateTime) || isDueLater;
}

int modScheOperations::WorkWhenMoved(const sche &order) {
    const QString since = order.TakenSince();
    int seconds = 0;
    if (!order.Started.isEmpty() || since < VarnekUtiCommon::GetNowStamp() || order.EstiDateTime <= since) {
        EstimateRest(order, since, &seconds);
        return seconds;
    }
    const int all = SecondsBetween(since, order.EstiDateTime);
    const int open =
        openSeconds(Tstu::MachGetClosedIntervals(order.Id_Mach(), since), since, order.EstiDateTime);
    // With 28800 seconds in all and 25200 open, an Esti of 27000 stays and one of 20000 becomes
    // 25200.
    return std::clamp(order.Esti, open, all); // overtime stands in no calendar
}

QString modScheOperations::EndWhenMoved(const sche &order, const QString &start) {
    if (order.Status > Scst::Paused)
        return order.EstiDateTime;
    return GetProductiveEndTime(order.Id_Mach(), std::max(VarnekUtiCommon::GetNowStamp(), start),
                                WorkWhenMoved(order));
}

bool modScheOperations::changeCalendar(const QString &machine, const std::function<bool()> &change,
                                       QString *error) {
    const QList<sche> orders = record::load<sche>(
        {.table = u"Sche"_s,
         .where = machineRange(machine) + u" AND Status<=3 AND EstiDateTime>"_s + sqlText(soon())});
    requireAnswer();
    if (orders.isEmpty())
        return change();
    // Must be read before the change runs, as it alone tells how much work fitted until then.
    const QList<Tstu::Interval> before = calendarOf(machine);
    if (!change())
        return false;
    const QList<Tstu::Interval> now = calendarOf(machine);
    QList<sche> moved;
    QStringList ids;
    for (sche order : orders) {
        if (!followCalendar(order, before, now))
            continue;
        moved << order;
        ids << order.Id;
    }
    // Read while the database still has the old ends: the loop above altered only copies.
    const auto crews = plannedCrews::of(ids, {});
    return std::ranges::all_of(moved, [&](const sche &order) {
        ChangeRecord end = ChangeRecord::update(u"Sche"_s).setKey(u"EstiDateTime"_s, order.EstiDateTime);
        if (order.DueDateCalc != 0)
            end.set(u"DueDate"_s, order.DueDate);
        return record::sendUpdate<sche>(order.Id, end, error) &&
               plannedCrews::stay(crews.value(order.Id.toUpper()), order);
    });
}
