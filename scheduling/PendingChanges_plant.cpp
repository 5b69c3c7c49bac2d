// Writes links between orders, and the machines and areas that were made or moved on the chart.
#include "comm/VarnekCom.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/ui/display.h"
#include "data/area/DeLi.h"
#include "data/area/DeMa.h"
#include "data/area/LiLi.h"
#include "data/area/LiMa.h"
#include "data/area/Line.h"
#include "data/area/PeMa.h"
#include "data/area/links.h"
#include "data/area/peli.h"
#include "data/fields/Calcs.h"
#include "data/machine/Mach.h"
#include "data/machine/Macs.h"
#include "data/machine/Mtp1.h"
#include "data/machine/Mtp2.h"
#include "data/machine/Oees.h"
#include "data/order/Prod.h"
#include "data/people/Pers.h"
#include "data/record/Units.h"
#include "data/recordChanges.h"
#include "data/recordsById.h"
#include "scheduling/PendingChanges.h"

using namespace Qt::StringLiterals;

namespace {

// What a machine makes, counts and is measured in until somebody says more.
const QString advance = u"Advance"_s;

// Runs for every new machine, so the product is inserted only while GetType still finds none. The
// chain stops at the first failure, and that step's text is what reaches the caller in error.
bool ensureAdvance(QString &error) {
    Prod product;
    product.Id = advance;
    const Calcs calculation{.Id = advance, .Vars = advance, .Units = advance, .Alg = advance};
    Units unit{.Id = advance};
    return (Prod::GetType(advance) != Prod::NoType || product.Insert(false, &error)) &&
           calculation.Insert(&error) && unit.Insert(&error);
}

// Whoever sees the machine finds it in its new area.
bool placeMachine(const QString &machine, const QString &line, QString &error) {
    // An empty line is stored as area "0", while line itself stays empty so that no access is
    // granted further down.
    const QString area = line.isEmpty() ? u"0"_s : line;
    const QStringList left = links::firstsOf(links::tableOf<LiMa>(), machine) << area;
    requireAnswer();
    // The member lists are read before the update, because afterwards the areas that the machine
    // left no longer list it. Moving M1 from A, which holds M1 and M2, to B with M3 keeps A: M1,
    // M2 and B: M3. A machine already in the target area gives one entry, as the hash is keyed by
    // area.
    QHash<QString, QStringList> former;
    for (const QString &id : left) {
        former.insert(id, LiMa::LoadByLine(id));
        requireAnswer();
    }
    if (!LiMa::UpdateByProcess(area, machine, false, error) ||
        (!line.isEmpty() && !Line::AccessGrantToProcesses(line, machine, &error)))
        return false;
    for (auto [id, machines] : former.asKeyValueRange())
        Line::AlgAndeTypeUpdateByProcesses(id, machines); // false: there is nothing to compute
    return true;
}

// The length of the bar on the chart becomes the machine's cycle: a bar of two hours gives 7200
// seconds for one piece, and the first order has a target of 1. The caller supplies the
// transaction, so a step that fails here takes the earlier ones back with it.
bool createMachine(const PendingChanges::NewMachine &machine, const QString &persons, QString &error) {
    const auto seconds = float(VarnekUtiCommon::SecondsBetween(machine.start, machine.end));
    Mach::NewRecord(machine.id, seconds, 1, advance);
    // What NewRecord achieved is judged by looking the record up. If it isn't there, the id serves
    // as the error text.
    if (!edb().ExistsRecordById(u"Mach"_s, machine.id)) {
        error = machine.id;
        return false;
    }
    Mtp1 use;
    use.SetKey(machine.id, u"0"_s);
    use.ActPct = 100;
    Mtp2 standard;
    standard.SetKey(machine.id, u"0"_s, advance);
    standard.CycleT = seconds;
    standard.CycleQ = 1;
    standard.ActPct = 100;
    int code = 0;
    // The order matters: the machine is placed in its area before its order is written there, and
    // the advance records are ensured before the standard that is keyed by them. An empty result
    // from NewRecordSche counts as failure.
    return DeMa::AddHere(machine.id, &error) && PeMa::Create(persons, machine.id, &error) &&
           placeMachine(machine.id, machine.line, error) && Macs::Create(machine.id) &&
           Oees::Create(machine.id) && ensureAdvance(error) && use.Create(&error) &&
           standard.Create(&error) &&
           !sche()
                .NewRecordSche({.id = machine.order,
                                .line = machine.line,
                                .machine = machine.id,
                                .start = machine.start,
                                .dueDate = machine.end,
                                .target = 1,
                                .product = advance},
                               code, &error)
                .isEmpty();
}

// The areas that it leaves and its new one have other members to count.
bool placeLine(const QString &line, const QString &parent, QString &error) {
    constexpr bool othersStay = true;
    // The parents are read before the update replaces them. The new parent joins the list even
    // when empty; the loop below skips it then.
    const QStringList left = LiLi::AllParents(line) << parent;
    requireAnswer();
    const QHash<QString, QStringList> former = LiLi::AllAreas();
    requireAnswer();
    // No parent is written as "*", which is also why "*" is passed over when the areas are
    // computed again.
    if (!LiLi::Update(parent.isEmpty() ? u"*"_s : parent, line, othersStay, &error) ||
        (!parent.isEmpty() && !Line::AccessGrantToAreas(parent, line, &error)))
        return false;
    for (const QString &area : left) {
        if (!area.isEmpty() && area != u"*")
            Line::AlgAndeTypeUpdateByLines(area, former.value(area.toUpper())); // false: it is empty now
    }
    return true;
}

// The area's type is fixed here from holdsAreas, which the caller sets when another new area names
// this one as its parent. The record is inserted before placeLine links it and computes its
// parents.
bool createLine(const PendingChanges::NewLine &line, bool holdsAreas, const QString &persons,
                QString &error) {
    Line area;
    area.Id = line.id;
    area.eType = holdsAreas ? Line::OfAreas : Line::OfMachines;
    return peli::Create(persons, line.id, &error) && DeLi::AddHere(line.id, &error) && area.Insert(error) &&
           placeLine(line.id, line.parent, error);
}

// Each one whole; stops at the first that can't be written, which waits with those behind it.
template <typename Change, typename Write, typename Written = decltype([](const Change &) {})>
bool writeEach(QList<Change> &changes, const QString &name, const Write &write, const Written &written = {}) {
    // A change leaves the list only after its own transaction has succeeded. With A, B and C where
    // B is refused, A is gone and B and C remain for the next attempt. The callback written runs
    // outside the transaction.
    while (!changes.isEmpty()) {
        QString error;
        if (!runInTransaction([&] { return write(changes.first(), error); }, &error)) {
            record::tellRefused(VarnekLan::TranslateText(name), error);
            return false;
        }
        written(changes.takeFirst());
    }
    return true;
}

// An id that isn't in the table is kept. Otherwise the ids of all pending changes go along with
// the request, so that the replacement doesn't clash with one that is proposed but not yet
// written.
template <typename New>
QString freeId(const QString &table, const QString &id, const QList<New> &others) {
    if (!edb().ExistsRecordById(table, id))
        return id;
    QStringList mine;
    for (const New &other : others)
        mine << other.id;
    return VarnekUti::GetNextFreeId(table, u"Id"_s, mine);
}

} // namespace

// A new machine brings its first order.
bool PendingChanges::isUnwritten(const QString &order) const {
    return isNew(order) || std::ranges::find(m_newMachines, order, &NewMachine::order) != m_newMachines.end();
}

// Another planner may have deleted one of the orders, or linked them the other way round.
bool PendingChanges::mayStillLink(const Scsc &link) const {
    // Both orders are locked smaller id first, whichever way the link points. Two planners linking
    // A to B and B to A both start with A, so neither holds the lock that the other waits for.
    for (const QString &id : {std::min(link.Id_Sche, link.Id_Pred), std::max(link.Id_Sche, link.Id_Pred)}) {
        if (sche().LockRecordById(id))
            continue;
        // A lock that fails may mean a deleted order or a server that didn't answer; only the
        // first may count as a refusal of the link.
        requireAnswer();
        return false;
    }
    // Asked only once both locks are held, so the answer can't go stale through a change to those
    // orders.
    return mayLink(link.Id_Sche, link.Id_Pred);
}

// The flag is set even when no message can be shown because an order is gone. The loaded orders
// are keyed by upper-case id, hence toUpper in the lookup.
void PendingChanges::dropLink(const Scsc &link) {
    m_isOverruled = true;
    const QHash<QString, sche> orders = record::loadByIds<sche>({link.Id_Sche, link.Id_Pred});
    if (orders.size() == 2) // else it has gone with one of them
        VarnekLan::showFilledMessage(u"OrderLinkDropped"_s, {orders[link.Id_Sche.toUpper()].OrderId,
                                                             orders[link.Id_Pred.toUpper()].OrderId});
}

bool PendingChanges::applyLinks() {
    const QString name = u"ColGanttPred"_s;
    QList<Scsc> later;                                           // of new orders that still wait
    // Waiting links are put back only after the loop: appended to m_newLinks at once, they would
    // be met again and the loop would never end.
    const auto keep = qScopeGuard([&] { m_newLinks += later; }); // also when the server doesn't answer
    // Set while a link is being written and read right afterwards for the same link, so they
    // always describe the link just handled.
    bool isEarly = false, isRefused = false;
    // Deletions go first, so a link that is being replaced is gone before the new one is checked.
    return writeEach(m_deletedLinks, name,
                     [](const Scsc &link, QString &error) {
                         return Scsc::DeleteLink(link.Id_Sche, link.Id_Pred, &error);
                     }) &&
           writeEach(
               m_newLinks, name,
               [&](const Scsc &link, QString &error) {
                   // Orders that are still unwritten are not locked or checked, since there is no
                   // record to find yet.
                   isEarly = isUnwritten(link.Id_Sche) || isUnwritten(link.Id_Pred);
                   isRefused = !isEarly && !mayStillLink(link);
                   // A link that waits or is dropped also reports success; false would stop the
                   // loop and hold up the links behind it.
                   return isEarly || isRefused ||
                          Scsc::InsertNewLink(link.Id_Sche, link.Id_Pred, link.Type, &error);
               },
               [&](const Scsc &link) {
                   if (isEarly)
                       later << link;
                   else if (isRefused)
                       dropLink(link);
               });
}

// Another planner may have made machines and areas with the ids that the chart proposed.
void PendingChanges::takeFreeIds() {
    // Ids are replaced in place, so the next machine's search already sees those chosen before it.
    for (NewMachine &machine : m_newMachines)
        machine.id = freeId(u"Mach"_s, machine.id, m_newMachines);
    for (NewLine &line : m_newLines) {
        // Everything that names the area by its former id must follow, or new areas, new machines
        // and moves would end up in the other planner's area. If L4 is taken and L5 is also
        // pending, L4 may become L6, and each reference to L4 with it.
        const QString former = std::exchange(line.id, freeId(u"Line"_s, line.id, m_newLines));
        const auto follow = [&](QString &area) {
            if (area == former)
                area = line.id;
        };
        for (NewLine &inside : m_newLines)
            follow(inside.parent);
        for (NewMachine &machine : m_newMachines)
            follow(machine.line);
        for (auto *moves : {&m_movedMachines, &m_movedLines}) {
            for (auto &move : *moves)
                follow(move.second);
        }
    }
}

bool PendingChanges::applyPlant() {
    if (!changesPlant())
        return true;
    const QString persons = CurrentPerson().LoadId().join(u',');
    const QString machines = u"Processes"_s;
    const QString areas = u"Areas"_s;
    // Must come before parents is filled, which is compared with the final ids.
    takeFreeIds();
    QSet<QString> parents;
    for (const NewLine &line : std::as_const(m_newLines))
        parents << line.parent;
    // Comparing sizes later shows whether at least one machine was written, even if a following
    // one was refused: three before and two left still sends the message.
    const qsizetype newMachines = m_newMachines.size();
    // A new area first: who creates it takes all its machines out.
    const bool areCreated =
        writeEach(m_newLines, areas,
                  [&](const NewLine &line, QString &error) {
                      return createLine(line, parents.contains(line.id), persons, error);
                  }) &&
        writeEach(m_newMachines, machines, [&](const NewMachine &machine, QString &error) {
            return createMachine(machine, persons, error);
        });
    if (m_newMachines.size() < newMachines) // the station prepares how their signals are read
        VarnekCom::SendMessage(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s, u"[PC]"_s, {});
    // Moves come last because they may lead into an area that was only just created. Placing a
    // machine and letting its orders follow share one transaction, so neither is kept without the
    // other.
    return areCreated &&
           writeEach(m_movedMachines, machines,
                     [](const auto &moved, QString &error) {
                         return placeMachine(moved.first, moved.second, error) &&
                                sche::FollowMachine(moved.first, moved.second, &error);
                     }) &&
           writeEach(m_movedLines, areas, [](const auto &moved, QString &error) {
               return placeLine(moved.first, moved.second, error);
           });
}
