#include "data/order/calendarChange.h"

#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "data/order/Scst.h"
#include "data/order/plannedCrews.h"
#include "data/realTime.h"
#include "data/record/Tstu.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::SecondsBetween;
using VarnekUtiCommon::StampAfter;

namespace {

struct Gap {
    QString start;
    QString end;
};

// Behind the last planned production every hour counts, as for estimates.
QList<Gap> gapsOf(const QString &machine) {
    QList<Gap> gaps;
    const QString now = VarnekUtiCommon::GetNowStamp();
    QString closed = now;
    for (const Tstu::Interval &open : Tstu::MachGetStatusIntervals(QLatin1String(Tstu::Planned), machine, now,
                                                                   realTime::after(now), Tstu::Productive)) {
        if (closed < open.start)
            gaps << Gap{closed, open.start};
        closed = std::max(closed, open.finish);
    }
    requireAnswer();
    return gaps;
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

} // namespace

bool modScheOperations::changeCalendar(const QString &machine, const std::function<bool()> &change,
                                       QString *error) {
    constexpr int moment = 60; // the present gap begins now, which is later afterwards
    const QString now = StampAfter(VarnekUtiCommon::GetNowStamp(), moment);
    const QList<sche> orders = record::load<sche>(
        {.table = u"Sche"_s,
         .where = machineRange(machine) + u" AND Status<=3 AND EstiDateTime>"_s + sqlText(now)});
    requireAnswer();
    if (orders.isEmpty())
        return change();
    const QList<Gap> before = gapsOf(machine);
    if (!change())
        return false;
    const QList<Gap> gaps = gapsOf(machine);
    QList<sche> moved;
    QStringList ids;
    for (sche order : orders) {
        const QString start = order.Status == Scst::Working ? now : std::max(now, order.PlannedDate());
        const int work = openSeconds(before, start, order.EstiDateTime);
        if (start >= order.EstiDateTime || work == openSeconds(gaps, start, order.EstiDateTime))
            continue;
        order.EstiDateTime = afterOpenSeconds(gaps, start, work);
        moved << order;
        ids << order.Id;
    }
    const auto crews = plannedCrews::of(ids, {});
    return std::ranges::all_of(moved, [&](const sche &order) {
        const ChangeRecord end =
            ChangeRecord::update(u"Sche"_s).setKey(u"EstiDateTime"_s, order.EstiDateTime);
        return record::sendUpdate<sche>(order.Id, end, error) &&
               plannedCrews::stay(crews.value(order.Id.toUpper()), order);
    });
}
