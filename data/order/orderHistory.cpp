/*
 * Checks a correction of an order's working times against the other orders on its machines. The
 * recorded status periods are read before and after the change, and orderOfPieces turns them into
 * spells of work with a start and a stop. If a changed spell newly meets another order's work,
 * correct returns that overlap; otherwise it settles the machine times between the moments that
 * differ.
 */
#include "data/order/orderHistory.h"

#include "core/db/requireAnswer.h"
#include "data/order/orderOfPieces.h"
#include "data/record/Tstu.h"
#include "data/record/timeUsageChange.h"

using namespace Qt::StringLiterals;
using orderOfPieces::Work;

namespace orderHistory {
namespace {

// Spells that only touch don't overlap: 8 to 10 and 10 to 12 pass, 8 to 10 and 9 to 12 don't. An
// empty stop means that the work still goes on, so it ends before nothing.
bool areAtOnce(const Work &one, const Work &other) {
    const auto endsBefore = [](const Work &first, const Work &second) {
        return !first.stopped.isEmpty() && first.stopped <= second.Created;
    };
    return one.Id_Mach.compare(other.Id_Mach, Qt::CaseInsensitive) == 0 && !endsBefore(one, other) &&
           !endsBefore(other, one);
}

// The result points into the list, which has to outlive it.
const Work *atOnceWith(const Work &other, const QList<Work> &all) {
    const auto met = std::ranges::find_if(all, [&](const Work &work) { return areAtOnce(work, other); });
    return met == all.end() ? nullptr : &*met;
}

QList<Scst> read(const QStringList &orders) {
    // Sorted by Created, because corrected inserts by binary search.
    const QList<Scst> periods = record::load<Scst>(
        {.table = u"Scst"_s, .where = u"Id2 IN (%1)"_s.arg(sqlTextList(orders)), .orderBy = u"Created,Id"_s});
    requireAnswer();
    return periods;
}

// From the first to the last moment at which the order began or stopped otherwise.
void settleTimes(const QList<Scst> &before, const QList<Scst> &after) {
    const QString now = VarnekUtiCommon::GetNowStamp();
    QMap<QString, QStringList> changed; // by machine
    for (const Work &work : orderOfPieces::workIn(before) + orderOfPieces::workIn(after)) {
        QStringList &moments = changed[work.Id_Mach];
        for (const QString &moment : {work.Created, work.stopped.isEmpty() ? now : work.stopped}) {
            // Moments found both before and after cancel out. If 8 to 10 becomes 8 to 11, only 10
            // and 11 are left and just that hour is settled; without a change nothing is.
            if (!moments.removeOne(moment))
                moments << moment;
        }
    }
    for (const auto &[machine, moments] : changed.asKeyValueRange()) {
        const auto [first, last] = std::ranges::minmax_element(moments);
        if (first != last)
            modMain::SettleTimesOfOrders(machine, *first, *last);
    }
}

} // namespace

QList<Scst> periodsOf(const QString &order) {
    return read({order});
}

// Makes the correction on a list in memory. A moment moved back also drops the order's periods in
// between: an end moved from 12 to 10 removes a pause at 11. An empty new moment only removes the
// old entry.
QList<Scst> corrected(QList<Scst> periods, const Correction &correction) {
    const auto &[former, order] = correction;
    const auto move = [&](int status, const QString &before, const QString &after) {
        if (before == after)
            return;
        Scst moved{.Id2 = order.Id, .Id_Mach = order.Id_Mach()};
        periods.removeIf([&](const Scst &period) {
            if (period.Id2 != order.Id || before.isEmpty())
                return false;
            if (period.Created == before)
                moved = period;
            return period.Created == before ||
                   (!after.isEmpty() && period.Created > after && period.Created < before);
        });
        if (after.isEmpty())
            return;
        moved.Status = quint8(status);
        moved.Created = after;
        periods.insert(std::ranges::upper_bound(periods, after, {}, &Scst::Created), moved);
    };
    move(Scst::Working, former.Started, order.Started);
    move(order.Status, former.Ended, order.Ended);
    return periods;
}

std::optional<Overlap> otherAtWork(const QList<Scst> &before, const QList<Scst> &after,
                                   const QList<Correction> &waiting) {
    const QList<Work> former = orderOfPieces::workIn(before);
    QList<Work> changed = orderOfPieces::workIn(after);
    // Spells that stay as they were need no check.
    changed.removeIf([&](const Work &work) {
        return std::ranges::any_of(former, [&](const Work &same) {
            return same.Id_Mach == work.Id_Mach && same.Created == work.Created &&
                   same.stopped == work.stopped;
        });
    });
    if (changed.isEmpty())
        return {};
    QStringList others;
    for (const Work &work : std::as_const(changed))
        others << orderOfPieces::workedBetween(work.Id_Mach, work.Created, work.stopped);
    for (const Correction &correction : waiting)
        others << correction.order.Id;
    // An order can't be in its own way; the changed spells are taken to be of one order.
    others.removeAll(changed.first().Id2);
    if (others.isEmpty())
        return {};
    QList<Scst> periods = read(others);
    // Orders that already overlapped are noted before the waiting corrections are applied, so that
    // they aren't reported as new.
    QList<Work> together = orderOfPieces::workIn(periods);
    together.removeIf([&](const Work &other) { return !atOnceWith(other, former); });
    for (const Correction &correction : waiting)
        periods = corrected(periods, correction);
    for (const Work &other : orderOfPieces::workIn(periods)) {
        const Work *met = atOnceWith(other, changed);
        const bool isTogether = std::ranges::any_of(
            together, [&](const Work &work) { return work.Id2 == other.Id2 && areAtOnce(work, other); });
        if (!met || isTogether)
            continue;
        sche order;
        order.GetRecordById(other.Id2);
        // The overlap begins with the later of both starts.
        return Overlap{order.OrderId, std::max(other.Created, met->Created)};
    }
    return {};
}

bool correct(const QString &order, const std::function<bool()> &change, std::optional<Overlap> &other,
             const QList<Correction> &waiting) {
    other.reset();
    sche present;
    present.GetRecordById(order);
    QStringList machines{present.Id_Mach()};
    for (const Scst &period : periodsOf(order))
        machines << period.Id_Mach;
    // A fixed order keeps two corrections from waiting for each other's machines.
    machines.sort();
    machines.removeDuplicates();
    for (const QString &machine : std::as_const(machines))
        Tstu::HoldTimeLine(machine);
    // Read again now that the time lines are held, since the first reading only served to find the
    // machines.
    const QList<Scst> before = periodsOf(order);
    if (!change())
        return false;
    const QList<Scst> after = periodsOf(order);
    other = otherAtWork(before, after, waiting);
    if (!other)
        settleTimes(before, after);
    // When an overlap is found, change has already run; undoing it is left to the caller.
    return !other;
}

} // namespace orderHistory
