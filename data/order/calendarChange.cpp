#include "data/order/calendarChange.h"

#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "data/order/Scst.h"
#include "data/order/orderEstimates.h"
#include "data/order/plannedCrews.h"
#include "data/realTime.h"
#include "data/record/Tstu.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::SecondsBetween;
using VarnekUtiCommon::StampAfter;

using modScheOperations::Gap;

namespace {

// The present gap begins now, which is later afterwards.
QString soon() {
    constexpr int moment = 60;
    return StampAfter(VarnekUtiCommon::GetNowStamp(), moment);
}

int openSeconds(const QList<Gap> &gaps, const QString &from, const QString &to) {
    int seconds = SecondsBetween(from, to);
    for (const Gap &gap : gaps)
        seconds -= std::max(0, SecondsBetween(std::max(from, gap.start), std::min(to, gap.end)));
    return seconds;
}

QString afterOpenSeconds(const QList<Gap> &gaps, const QString &from, int seconds) {
    QString end = StampAfter(from, seconds);
    for (const Gap &gap : gaps) {
        if (gap.end > from && gap.start < end)
            end = StampAfter(end, SecondsBetween(std::max(from, gap.start), gap.end));
    }
    return end;
}

QList<Gap> closedSince(const QString &machine, const QString &moment) {
    QList<Gap> gaps;
    QString closed = moment;
    for (const Tstu::Interval &open : Tstu::MachGetStatusIntervals(
             QLatin1String(Tstu::Planned), machine, moment, realTime::after(moment), Tstu::Productive)) {
        if (closed < open.start)
            gaps << Gap{closed, open.start};
        closed = std::max(closed, open.finish);
    }
    return gaps;
}

} // namespace

QList<Gap> modScheOperations::calendarOf(const QString &machine) {
    const QList<Gap> gaps = closedSince(machine, VarnekUtiCommon::GetNowStamp());
    requireAnswer();
    return gaps;
}

bool modScheOperations::followCalendar(sche &order, const QList<Gap> &before, const QList<Gap> &now) {
    const QString start = std::max(soon(), order.TakenSince());
    const auto follow = [&](QString &end) {
        const int work = openSeconds(before, start, end);
        if (start >= end || work == openSeconds(now, start, end))
            return false;
        end = afterOpenSeconds(now, start, work);
        return true;
    };
    const bool isDueLater = order.DueDateCalc != 0 && follow(order.DueDate);
    return follow(order.EstiDateTime) || isDueLater;
}

QString modScheOperations::EndWhenMoved(const sche &order, const QString &start) {
    const QString now = VarnekUtiCommon::GetNowStamp(), since = order.TakenSince();
    if (!order.Started.isEmpty() || since < now || order.EstiDateTime <= since) {
        sche moved = order;
        moved.setPlannedDate(start);
        EstimateAgain(moved);
        return moved.EstiDateTime;
    }
    const QString machine = order.Id_Mach();
    const int all = SecondsBetween(since, order.EstiDateTime);
    const int open = openSeconds(closedSince(machine, since), since, order.EstiDateTime);
    // Overtime stands in no calendar.
    return GetProductiveEndTime(now, machine, std::max(now, start), std::clamp(order.Esti, open, all));
}

bool modScheOperations::changeCalendar(const QString &machine, const std::function<bool()> &change,
                                       QString *error) {
    const QList<sche> orders = record::load<sche>(
        {.table = u"Sche"_s,
         .where = machineRange(machine) + u" AND Status<=3 AND EstiDateTime>"_s + sqlText(soon())});
    requireAnswer();
    if (orders.isEmpty())
        return change();
    const QList<Gap> before = calendarOf(machine);
    if (!change())
        return false;
    const QList<Gap> now = calendarOf(machine);
    QList<sche> moved;
    QStringList ids;
    for (sche order : orders) {
        if (!followCalendar(order, before, now))
            continue;
        moved << order;
        ids << order.Id;
    }
    const auto crews = plannedCrews::of(ids, {});
    return std::ranges::all_of(moved, [&](const sche &order) {
        ChangeRecord end = ChangeRecord::update(u"Sche"_s).setKey(u"EstiDateTime"_s, order.EstiDateTime);
        if (order.DueDateCalc != 0)
            end.set(u"DueDate"_s, order.DueDate);
        return record::sendUpdate<sche>(order.Id, end, error) &&
               plannedCrews::stay(crews.value(order.Id.toUpper()), order);
    });
}
