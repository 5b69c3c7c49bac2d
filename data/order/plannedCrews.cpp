/*
 * Keeps the planned comings and leavings of persons in step with the work orders they are planned
 * for. The function of matches records to orders by machine and moment as stored, and the Crew it
 * returns is then given to move, when an order changes place or time, or to stay, when only its
 * end does. The function remove finds its records itself. Each of these three changes single
 * records first and calls CorrectLists last, from the earliest moment concerned.
 */
#include "data/order/plannedCrews.h"

#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "data/people/Tspe.h"

using namespace Qt::StringLiterals;

static Tspe planned() {
    Tspe plan;
    plan.Plan = true;
    return plan;
}

QHash<QString, plannedCrews::Crew> plannedCrews::of(const QStringList &orders, const QStringList &moving) {
    if (orders.isEmpty())
        return {};
    const Answers answers;
    // MachDate is the machine followed by a stamp of 14 characters. For an order stored at M1
    // 20240501060000 (written without the space) and started at 20240501073000, persons who come
    // at 06:00 match, and so do those who come at 07:30, unless some order is planned for exactly
    // that moment.
    const auto coming = answerTo(
        u"SELECT s.Id,t.MachDate,t.Id,t.Id_Pers FROM z9sche s JOIN z9tspf t ON t.`InOut`<>0 AND (t.MachDate="
        "s.MachDate OR (t.MachDate=CONCAT(LEFT(s.MachDate,CHAR_LENGTH(s.MachDate)-14),s.Started) AND NOT "
        "EXISTS (SELECT 1 FROM z9sche o WHERE o.MachDate=t.MachDate))) WHERE s.Id IN (%1) AND (s.Id NOT IN "
        "(%2) OR NOT EXISTS (SELECT 1 FROM z9sche o WHERE o.MachDate=s.MachDate AND o.Id NOT IN (%2))) ORDER "
        "BY s.MachDate,s.Id,t.Id"_s.arg(sqlTextList(orders), sqlTextList(moving)));
    QHash<QString, Crew> crews;
    QMap<std::pair<QString, QString>, QStringList> persons; // by order, and machine and moment
    QSet<QString> taken;
    for (int row = 0; row < coming->rowCount(); ++row) {
        const QString record = coming->text(row, 2);
        // Two orders that begin at the same moment both join the same record. The first in the
        // sorted rows gets it, so nobody is moved twice.
        if (taken.contains(record))
            continue;
        taken.insert(record);
        const QString order = coming->text(row, 0).toUpper();
        crews[order].coming << record;
        persons[{order, coming->text(row, 1)}] << coming->text(row, 3);
    }
    for (const auto &[arrival, ids] : persons.asKeyValueRange()) {
        const QString stamp = VarnekUtiCommon::StampOf(arrival.second);
        Crew &crew = crews[arrival.first];
        // Persons are grouped by moment because each search for the next leaving begins at one
        // arrival.
        crew.leaving +=
            planned().FindNextOut(VarnekUtiCommon::WithoutStamp(arrival.second), stamp, ids.join(u','));
        crew.arrival = std::max(crew.arrival, stamp);
    }
    // Checked after the last read, since a crew with missing records would be moved only in part.
    answers.require();
    return crews;
}

bool plannedCrews::move(const Crew &crew, const sche &before, const sche &order) {
    if (crew.coming.isEmpty())
        return true;
    const Tspe plan = planned();
    const auto comes = [&](const QString &id) {
        return plan.UpdateMachDate(id, order.Id_Mach(), order.PlannedDate());
    };
    // Without an estimated end the stay is as long as before. Who started early may be done before the
    // planned start: nobody leaves before coming.
    const bool isMoved = order.MachDate != before.MachDate;
    // One second after the coming, so that a leaving always sorts behind it. If the order moves,
    // everybody comes at the planned date; otherwise the last known arrival counts.
    const QString earliest = VarnekUtiCommon::StampAfter(isMoved ? order.PlannedDate() : crew.arrival, 1);
    // Moved from 06:00 to 08:00, this is 7200, and without an estimated end a leaving at 14:00
    // becomes 16:00. It is negative when the order moves forward.
    const qint64 later = VarnekUtiCommon::SecondsBetween(before.PlannedDate(), order.PlannedDate());
    const auto leaves = [&](const Tspe &leaving) {
        const QString end =
            order.EstiDateTime.isEmpty()
                ? VarnekUtiCommon::StampAfter(VarnekUtiCommon::StampOf(leaving.MachDate), later)
                : order.EstiDateTime;
        return plan.UpdateMachDate(leaving.Id, order.Id_Mach(), std::max(end, earliest));
    };
    const QList<Tspe> leaving =
        record::load<Tspe>({.table = u"TsPF"_s, .where = u"Id IN (%1)"_s.arg(sqlTextList(crew.leaving))});
    requireAnswer();
    // Others are planned there, too: each record lists everybody.
    const bool stays = order.Id_Mach() == before.Id_Mach();
    // The lists may be out of date from the planned or the real start on, whichever is earlier.
    const QString former = std::min(before.PlannedDate(), before.TakenSince());
    const QString first = stays ? std::min(former, order.PlannedDate()) : former;
    // The order of the steps matters: comings, leavings, and the lists only when the records
    // stand. A change of machine needs both machines corrected, the former one and the new one.
    return (!isMoved || std::ranges::all_of(crew.coming, comes)) && std::ranges::all_of(leaving, leaves) &&
           plan.CorrectLists(before.Id_Mach(), first) &&
           (stays || plan.CorrectLists(order.Id_Mach(), order.PlannedDate()));
}

bool plannedCrews::stay(const Crew &crew, const sche &order) {
    if (crew.leaving.isEmpty())
        return true;
    const Answers answers;
    const Tspe plan = planned();
    // Who started early may be done before the planned start.
    const QString begin = VarnekUtiCommon::StampAfter(crew.arrival, 1);
    // An end that is empty or lies before the last arrival gives way to one second after it.
    const QString end = std::max(order.EstiDateTime, begin);
    const QList<Tspe> leaving =
        record::load<Tspe>({.table = u"TsPF"_s, .where = u"Id IN (%1)"_s.arg(sqlTextList(crew.leaving))});
    const QList<Tspe> coming = record::load<Tspe>(
        {.table = u"TsPF"_s, .where = machineRange(order.Id_Mach(), begin, end) + u" AND `InOut`<>0"_s});
    answers.require();
    const auto leaves = [&](const Tspe &one) {
        // If the order now ends at 16:00 but the person comes for another one there at 15:00, the
        // leaving is set to 15:00, so the two stays don't overlap.
        const auto next = std::ranges::find(coming, one.Id_Pers, &Tspe::Id_Pers);
        return plan.UpdateMachDate(one.Id, order.Id_Mach(),
                                   next == coming.end() ? end : VarnekUtiCommon::StampOf(next->MachDate));
    };
    return std::ranges::all_of(leaving, leaves) &&
           plan.CorrectLists(order.Id_Mach(), std::min(order.PlannedDate(), order.TakenSince()));
}

// The stay that begins with that record. Who was there before leaves as planned then.
static bool deleteStay(const Tspe &plan, const Tspe &coming) {
    // The records of this person at this machine are read in order of time, so that the neighbours
    // of the coming tell where the stay ends.
    const QString machine = VarnekUtiCommon::WithoutStamp(coming.MachDate);
    const QList<Tspe> all = record::load<Tspe>(
        {.table = u"TsPF"_s,
         .where = machineRange(machine) + u" AND Id_Pers="_s + sqlText(coming.Id_Pers),
         .orderBy = u"MachDate,`InOut`<>0,Id"_s}); // one stay may end in the second in which another begins
    requireAnswer();
    const qsizetype place = std::ranges::find(all, coming.Id, &Tspe::Id) - all.begin();
    // With comings at 06:00 and 08:00 and a leaving at 14:00, removing the one at 08:00 keeps the
    // leaving, which still ends the stay from 06:00. Without the earlier coming, the leaving goes
    // too.
    const bool wasThere = place > 0 && all[place - 1].InOut != 0;
    const bool leaves = !wasThere && place + 1 < all.size() && all[place + 1].InOut == 0;
    return plan.DeleteResources(coming.Id) && (!leaves || plan.DeleteResources(all[place + 1].Id));
}

bool plannedCrews::remove(const QStringList &orders) {
    const Tspe plan = planned();
    const QList<Tspe> coming = record::loadFrom<Tspe>(
        u"SELECT * FROM z9tspf WHERE `InOut`<>0 AND MachDate IN (SELECT MachDate FROM z9sche WHERE Id IN "
        u"(%1)) "
        "AND NOT EXISTS (SELECT 1 FROM z9sche o WHERE o.MachDate=z9tspf.MachDate AND o.Id NOT IN (%1)) "
        "ORDER BY MachDate,Id"_s.arg(sqlTextList(orders)));
    requireAnswer();
    // The records are sorted by MachDate, so the first one met for a machine is its earliest, and
    // later ones don't replace it.
    QMap<QString, QString> since; // by machine
    for (const Tspe &one : coming) {
        if (!deleteStay(plan, one))
            return false;
        const QString machine = VarnekUtiCommon::WithoutStamp(one.MachDate);
        if (!since.contains(machine))
            since.insert(machine, VarnekUtiCommon::StampOf(one.MachDate));
    }
    // Runs after all deletions, once for each machine. With nothing to remove it is true at once.
    return std::all_of(since.keyBegin(), since.keyEnd(), [&](const QString &machine) {
        return plan.CorrectLists(machine, since.value(machine));
    });
}
