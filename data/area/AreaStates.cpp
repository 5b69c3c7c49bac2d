/*
 * Works out one state for an area from its machines, or from the areas below it down to their
 * machines. The constructor reads areas, time usages and, if wanted, the orders being worked on
 * into hashes; of() then walks these and folds the type of each element into the state with merge.
 * Types of time usages are looked up on first need and kept, while states of areas are kept for
 * one call only.
 */
#include "data/area/AreaStates.h"

#include "core/common/unjustified.h"
#include "data/area/LiLi.h"
#include "data/area/LiMa.h"
#include "data/area/links.h"
#include "data/machine/Tius.h"
#include "data/order/Scst.h"
#include "data/order/sche.h"

using namespace Qt::StringLiterals;

namespace {

// The numbers are the types that typeOf delivers and of() returns, so the order of the names is
// fixed.
enum State { Production, Idle, Depending, Failure, Unscheduled };

// Takes the next type into the state. False: it stands whatever follows.
bool merge(int &state, int type, const QString &timeUsage) {
    const auto isOneOf = [&state](std::initializer_list<int> stronger) {
        return std::find(stronger.begin(), stronger.end(), state) != stronger.end();
    };
    // From strong to weak: failure, idle, depending, production, unscheduled. Production,
    // depending, production gives depending. A type outside these five overwrites the state and
    // ends the walk when the time usage is unjustified or empty; otherwise whatever comes next
    // replaces it, even unscheduled.
    switch (type) {
    case Failure:
        state = Failure;
        return false;
    case Idle:
        state = Idle;
        return true;
    case Depending:
        state = isOneOf({Idle}) ? state : type;
        return true;
    case Production:
        state = isOneOf({Idle, Depending}) ? state : type;
        return true;
    case Unscheduled:
        state = isOneOf({Production, Idle, Depending}) ? state : type;
        return true;
    default:
        state = type;
        return timeUsage != unjustified && !timeUsage.isEmpty();
    }
}

QStringList machineIds(const QList<LiMa> &relations) {
    QStringList machines;
    for (const LiMa &relation : relations)
        machines << relation.Id_Mach;
    return machines;
}

} // namespace

AreaStates::AreaStates(bool withOrders) {
    const auto children = LiLi::Children();
    const auto machines = LiMa::Machines();
    // What was archived below an area nobody finds there.
    for (EdbRows rows({.table = u"Line"_s, .fields = u"Id,eType"_s, .where = u"Archived=0"_s}); rows;
         rows.next()) {
        const QString id = rows.text("Id").toUpper();
        const int type = rows.integer("eType");
        m_areas.insert(
            id, {type, type == Line::OfMachines ? machineIds(machines.value(id)) : children.value(id)});
    }
    for (EdbRows rows({.table = u"Macs"_s, .fields = u"Id,Id_TU"_s}); rows; rows.next())
        m_timeUsages.insert(rows.text("Id").toUpper(), rows.text("Id_TU"));
    if (!withOrders)
        return;
    for (const sche &order : record::load<sche>({.table = u"Sche"_s,
                             .fields = u"MachDate,Id_Line"_s,
                             .where = u"Status="_s + QString::number(Scst::Working)})) {
        const QString machine = order.Id_Mach().toUpper();
        // A machine with several orders being worked on counts for the area of the first one read.
        if (!m_orderAreas.contains(machine))
            m_orderAreas.insert(machine, order.Id_Line);
    }
}

int AreaStates::of(const Line &line) {
    // The states depend on the scheduled flag of the area asked for, which goes down to the areas
    // below, so none may survive from an earlier call.
    m_known.clear();
    return stateOf(line.Id.toUpper(), {line.eType, links::ids(line.Elements)}, line.Scheduled != 0);
}

int AreaStates::stateOf(const QString &id, const Area &area, bool scheduled) {
    const auto known = m_known.constFind(id);
    if (known != m_known.cend())
        return *known;
    // Entered before descending, so that a circle ends: if A holds B and B holds A, B finds A as
    // unscheduled.
    m_known.insert(id, Unscheduled);
    int state = Unscheduled;
    if (area.type == Line::OfMachines)
        state = stateOfMachines(id, area, scheduled);
    else if (area.type == Line::OfAreas)
        state = stateOfAreas(area, scheduled);
    m_known.insert(id, state);
    return state;
}

int AreaStates::stateOfMachines(const QString &id, const Area &area, bool scheduled) {
    int state = Unscheduled;
    for (const QString &element : area.elements) {
        const QString machine = element.toUpper();
        const QString timeUsage = m_timeUsages.value(machine);
        if (timeUsage.isEmpty())
            continue;
        // In a scheduled area a machine that works on another area's order, or on none, counts as
        // unscheduled, even in failure.
        const bool worksHere = !scheduled || m_orderAreas.value(machine).toUpper() == id;
        if (!merge(state, worksHere ? typeOf(timeUsage) : int(Unscheduled), timeUsage))
            break;
    }
    return state;
}

// Asked once a look, also when there is no such time usage: many machines may have it.
int AreaStates::typeOf(const QString &timeUsage) {
    const auto known = m_types.constFind(timeUsage);
    return known != m_types.cend() ? *known : *m_types.insert(timeUsage, Tius::GetType(timeUsage));
}

int AreaStates::stateOfAreas(const Area &area, bool scheduled) {
    QStringList members = area.elements;
    // The order matters because an unknown member ends the walk: unknown before failure gives
    // unknown, the other way round failure. Sorting keeps the result independent of the order of
    // reading.
    members.sort();
    int state = Unscheduled;
    for (const QString &member : members) {
        const auto found = m_areas.constFind(member.toUpper());
        if (found != m_areas.cend() && !merge(state, stateOf(found.key(), *found, scheduled), {}))
            break;
    }
    return state;
}
