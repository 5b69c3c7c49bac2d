/*
 * Holds changes in memory until apply() writes them or discard() drops them. An entry in m_orders
 * without shown is a new order; one with shown keeps the base against which its change is
 * measured. A new link is tested against stored, added and removed ones before it is accepted, so
 * that orders don't wait for each other in a circle. Records stored ahead of an order are tracked
 * by their owners, in its belongings or in m_leftovers. Writing takes deletions, orders, links and
 * plant in this order and stops at the first step that fails.
 */
#include "scheduling/PendingChanges.h"

#include "core/lang/VarnekLan.h"
#include "core/system/RunTimeError.h"
#include "data/order/linkedRecords.h"
#include "scheduling/orderChanges.h"

using namespace Qt::StringLiterals;

namespace {

bool joins(const Scsc &link, const QString &successor, const QString &predecessor) {
    return link.Id_Sche == successor && link.Id_Pred == predecessor;
}

// Without an answer nobody can tell what has changed since: the end stays.
std::optional<QList<Tstu::Interval>> presentCalendar(const QString &machine) {
    try {
        return modScheOperations::calendarOf(machine);
    } catch (const RunTimeError &) {
        // Nothing, which is not an empty list: followCalendars passes over an order without a
        // calendar.
        return {};
    }
}

// In place of an earlier move.
void move(QList<QPair<QString, QString>> &moves, const QString &id, const QString &parent) {
    // An id has one entry, with its latest target: M1 to A and then M1 to B leaves just M1 to B.
    moves.removeIf([&](const auto &one) { return one.first == id; });
    moves.append({id, parent});
}

} // namespace

QStringList OrderBelongings::owners() const {
    QStringList ids{materials, route};
    // Either owner may be empty, and the ids are joined into one text for deletion, where an empty
    // one has no place.
    ids.removeAll(QString());
    return ids;
}

bool PendingChanges::onlyOrdersWait() const {
    return m_newLinks.isEmpty() && m_deletedLinks.isEmpty() && !changesPlant();
}

void PendingChanges::discard() {
    // Gathered before the reset below, which empties the lists that these ids come from.
    QStringList stored = m_leftovers;
    for (const Waiting &waiting : std::as_const(m_orders)) {
        // A new order already has records under its own id. One from the list is stored itself, so
        // just the owners of its belongings go.
        if (!waiting.shown)
            stored << waiting.order.Id;
        stored << waiting.belongings.owners();
    }
    *this = {};
    if (!stored.isEmpty())
        modMain::DeleteLinkedRecords(stored.join(u','));
}

// --- Orders

qsizetype PendingChanges::placeOf(const QString &id) const {
    qsizetype place = m_orders.size() - 1; // the latest one is asked for most
    while (place >= 0 && m_orders[place].order.Id != id)
        --place;
    // This is -1 when nothing waits under the id.
    return place;
}

bool PendingChanges::isNew(const QString &id) const {
    const qsizetype place = placeOf(id);
    return place >= 0 && !m_orders[place].shown;
}

// The pointer leads into m_orders and holds only until that list changes.
const sche *PendingChanges::order(const QString &id) const {
    const qsizetype place = placeOf(id);
    return place < 0 ? nullptr : &m_orders[place].order;
}

OrderBelongings PendingChanges::belongingsOf(const QString &id) const {
    const qsizetype place = placeOf(id);
    return place < 0 ? OrderBelongings() : m_orders[place].belongings;
}

QList<sche> PendingChanges::orders() const {
    QList<sche> orders;
    for (const Waiting &waiting : m_orders)
        orders << waiting.order;
    return orders;
}

// A start equal to the number of orders gives an empty list, as when update() asks what follows
// the last one.
QList<orderHistory::Correction> PendingChanges::corrections(qsizetype from) const {
    QList<orderHistory::Correction> waiting;
    for (const Waiting &one : m_orders.sliced(from)) {
        if (one.correctsHistory())
            waiting << orderHistory::Correction{*one.shown, one.order};
    }
    return waiting;
}

void PendingChanges::noteRoom(const QStringList &orders, const QStringList &machines,
                              const QList<sche> &known) {
    // The empty set replaces what was noted for the machine before, so each search for room starts
    // afresh.
    for (const QString &machine : machines)
        m_known.insert(machine.toUpper(), {});
    // Id and MachDate together: an order that has been moved since no longer counts as known.
    for (const sche &order : known)
        m_known[order.Id_Mach().toUpper()].insert(order.Id + order.MachDate);
    for (const QString &id : orders) {
        if (const sche *planned = order(id))
            m_rooms.insert(id, planned->MachDate);
    }
}

void PendingChanges::addOrder(const sche &order, bool withQuantity, std::optional<double> materialsFor) {
    // entered keeps the order as it was given, even if Qt is cleared below; insert() compares with
    // it to see what must follow a later change.
    Waiting waiting{.order = order,
                    .shown = {},
                    .withQuantity = withQuantity,
                    .belongings = {.fields = {}, .materialsFor = materialsFor.value_or(order.Target)},
                    .entered = order,
                    .calendar = presentCalendar(order.Id_Mach())};
    if (!withQuantity)
        waiting.order.Qt = 0;
    m_orders << waiting;
}

void PendingChanges::changeOrder(const sche &shown, const sche &order, bool withQuantity,
                                 const std::optional<OrderBelongings> &belongings) {
    qsizetype place = placeOf(order.Id);
    // The first change starts from shown, so that the comparisons below have a base. Later changes
    // keep that base and ignore the argument.
    if (place < 0) {
        place = m_orders.size();
        m_orders << Waiting{.order = shown, .shown = shown};
    }
    Waiting &waiting = m_orders[place];
    // A quantity that was typed before still counts.
    const double quantity = withQuantity ? order.Qt : waiting.order.Qt;
    // A calendar belongs to the end that was found with it, so it is read again only when the end
    // changes.
    if (order.EstiDateTime != waiting.order.EstiDateTime)
        waiting.calendar = presentCalendar(order.Id_Mach());
    waiting.order = order;
    waiting.order.Qt = quantity;
    waiting.withQuantity |= withQuantity;
    if (belongings) {
        // With former owners A and B and latest ones A and C, B becomes a leftover and A stays in
        // use.
        const QStringList latest = belongings->owners();
        for (const QString &former : waiting.belongings.owners()) {
            if (!latest.contains(former))
                m_leftovers << former;
        }
        waiting.belongings = *belongings;
    }
    // An order changed back to what was shown needs no writing unless belongings wait. The
    // reference waiting is no longer valid after the removal.
    if (waiting.shown && waiting.belongings.isEmpty() &&
        orderChanges::columns(*waiting.shown, waiting.order, waiting.withQuantity).isEmpty())
        m_orders.removeAt(place);
}

void PendingChanges::deleteOrder(const QString &id, bool hasBegun) {
    if (const qsizetype place = placeOf(id); place >= 0) {
        if (!m_orders[place].shown)
            m_leftovers << id;
        m_leftovers << m_orders[place].belongings.owners();
        m_orders.removeAt(place);
    }
    const auto isLinked = [&](const Scsc &link) { return link.Id_Sche == id || link.Id_Pred == id; };
    m_newLinks.removeIf(isLinked);
    // A second call keeps what the first one noted about the beginning.
    if (!m_deletedOrders.contains(id))
        m_deletedOrders.insert(id, hasBegun);
}

// --- Links

bool PendingChanges::waitsFor(const QString &order, const QString &other) const {
    // Walks from the order to its predecessors, level by level. If A waits for B and B for C, the
    // first round finds B and the second C, so waitsFor(A, C) is true and C can't be made to wait
    // for A.
    QMultiHash<QString, QString> added;
    for (const Scsc &link : m_newLinks)
        added.insert(link.Id_Sche, link.Id_Pred);
    QSet<QString> newOrders, seen{order};
    for (const Waiting &waiting : m_orders) {
        if (!waiting.shown)
            newOrders.insert(waiting.order.Id);
    }
    for (QStringList next{order}; !next.isEmpty();) {
        QStringList stored, predecessors;
        for (const QString &id : std::as_const(next)) {
            predecessors << added.values(id);
            if (!newOrders.contains(id)) // nothing is stored about those
                stored << id;
        }
        for (const QList<Scsc> &links : Scsc::PredecessorsOf(stored)) {
            for (const Scsc &link : links) {
                // A stored link that the planner has removed no longer leads anywhere.
                const auto isSame = [&](const Scsc &gone) { return joins(gone, link.Id_Sche, link.Id_Pred); };
                if (std::none_of(m_deletedLinks.begin(), m_deletedLinks.end(), isSame))
                    predecessors << link.Id_Pred;
            }
        }
        next.clear();
        for (const QString &id : std::as_const(predecessors)) {
            if (id == other)
                return true;
            // Marking what was seen ends the walk even if the stored links form a circle.
            if (!m_deletedOrders.contains(id) && !seen.contains(id)) {
                seen.insert(id);
                next << id;
            }
        }
    }
    return false;
}

bool PendingChanges::mayLink(const QString &successor, const QString &predecessor) const {
    if (successor == predecessor)
        return false;
    // For a new order that nobody waits for yet there is nothing to look up.
    const auto isAwaited = [&](const Scsc &link) { return link.Id_Pred == successor; };
    // A circle needs somebody who waits for the successor; without one the stored links need not
    // be read.
    const bool isFree = isNew(successor) && std::none_of(m_newLinks.begin(), m_newLinks.end(), isAwaited);
    return isFree || !waitsFor(predecessor, successor);
}

bool PendingChanges::addLink(const Scsc &link) {
    if (!mayLink(link.Id_Sche, link.Id_Pred))
        return false;
    // The same pair is replaced, so the latest link counts.
    m_newLinks.removeIf([&](const Scsc &one) { return joins(one, link.Id_Sche, link.Id_Pred); });
    m_newLinks << link;
    return true;
}

void PendingChanges::removeLink(const QString &successor, const QString &predecessor) {
    const auto isSame = [&](const Scsc &link) { return joins(link, successor, predecessor); };
    // A link that was only waiting is simply dropped; otherwise the removal of a stored one is
    // noted once.
    if (m_newLinks.removeIf(isSame) == 0 &&
        std::none_of(m_deletedLinks.begin(), m_deletedLinks.end(), isSame))
        m_deletedLinks << Scsc{.Id_Sche = successor, .Id_Pred = predecessor};
}

// --- The plant

bool PendingChanges::changesPlant() const {
    return !m_newMachines.isEmpty() || !m_newLines.isEmpty() || !m_movedMachines.isEmpty() ||
           !m_movedLines.isEmpty();
}

void PendingChanges::addMachine(const NewMachine &machine) {
    m_newMachines << machine;
}

void PendingChanges::addLine(const NewLine &line) {
    m_newLines << line;
}

void PendingChanges::moveMachine(const QString &machine, const QString &line) {
    // A new machine takes the line in its own entry, so it needs no separate move.
    for (NewMachine &one : m_newMachines) {
        if (one.id == machine) {
            one.line = line;
            return;
        }
    }
    move(m_movedMachines, machine, line);
}

void PendingChanges::moveLine(const QString &line, const QString &parent) {
    for (NewLine &one : m_newLines) {
        if (one.id == line) {
            one.parent = parent;
            return;
        }
    }
    move(m_movedLines, line, parent);
}

bool PendingChanges::forgetMachine(const QString &id) {
    return m_newMachines.removeIf([&](const NewMachine &one) { return one.id == id; }) > 0;
}

bool PendingChanges::forgetLine(const QString &id) {
    if (m_newLines.removeIf([&](const NewLine &one) { return one.id == id; }) == 0)
        return false;
    // Machines and areas that were to move into it lose that move; an earlier target of theirs was
    // replaced and doesn't come back.
    for (auto *moves : {&m_movedMachines, &m_movedLines})
        moves->removeIf([&](const auto &moved) { return moved.second == id; });
    return true;
}

// --- Writing

bool PendingChanges::apply(const std::function<void(double done)> &showProgress) {
    bool isDone = false;
    QString error;
    try {
        isDone = applyDeletions() && applyOrders(showProgress) && applyLinks();
    } catch (const RunTimeError &failure) {
        error = QString::fromUtf8(failure.what());
    }
    // Stands between the two attempts, so the station hears of what was written even when a later
    // step failed.
    tellStation();
    try {
        // Refused orders don't make applyOrders fail, but they still wait, and isEmpty() then
        // makes the result false.
        isDone = isDone && applyPlant() && applyLinks() && isEmpty();
    } catch (const RunTimeError &failure) {
        isDone = false;
        error = QString::fromUtf8(failure.what());
    }
    if (!error.isEmpty())
        VarnekLan::ShowMessage(u"79"_s, error);
    return isDone;
}
