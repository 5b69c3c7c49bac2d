/*
 * Plays the part of the machines: step() looks at one machine's state and decides whether it
 * starts, stops, records pieces or goes on. How long a period lasts comes from planFor(), which
 * draws once for each period and keeps the result; isShift() says whether work is possible at all.
 * Changes are written to the database in transactions, and the machine passed in is not altered,
 * so the caller has to bring a fresh state to the next call. Plans, shift times and the machines
 * already met live only as long as the object.
 */
#include "station/Simulation.h"

#include "core/common/Regional.h"
#include "data/machine/Tius.h"
#include "data/people/Shif.h"
#include "data/record/Tstu.h"
#include "station/Settings.h"
#include "station/database.h"
#include "station/machineStates.h"
#include "station/simulatedMeasures.h"
#include "station/simulatedOrders.h"
#include "station/simulatedPieces.h"

using namespace Qt::StringLiterals;

namespace {

constexpr auto central = "CENTRAL"_L1;
const QString closed = u"UNS"_s;
constexpr double shareOfShortStops = 0.4;
constexpr double shareOfKnownStops = 0.5;

bool isRunning(const Mach &machine) {
    return machine.State.TUTypeCurrent == Tius::Production && !machine.State.Id_TU.isEmpty();
}

// One of the reasons that this machine may have.
QString reasonFor(const QString &machine, QRandomGenerator &chance) {
    // The order is fixed because the result is picked by its index: with the same seed and the
    // same rows, the same reason comes out.
    const auto reasons = database::query(
        u"SELECT z9tius.Id FROM z9tius JOIN z9mtp1 ON z9mtp1.Id=CONCAT(?,'-',z9tius.Id) WHERE z9tius.TUType "
        "BETWEEN 1 AND 3 AND z9tius.Id<>'FAI' ORDER BY z9tius.Id"_s,
        {machine});
    return reasons->rowCount() > 0 ? reasons->text(chance.bounded(reasons->rowCount()), 0) : QString();
}

// A period that can't be found counts as set by a person, so the simulation leaves it alone.
bool isSetByPerson(const Mach &machine) {
    Tstu period;
    return !period.GetStatusByTime(machine.Id, machine.State.Id_TUSince) || period.Id_Author != central;
}

// Only what writes: most machines go on as they are, second after second.
void beginState(const Mach &machine, const QString &stamp, const QString &state) {
    DbTransaction transaction;
    machineStates::begin(machine.Id, stamp, state, central);
    transaction.commit();
}

} // namespace

// At least 1, as planFor() divides by the speed.
Simulation::Simulation(int speed) : m_speed(std::max(1, speed)), m_start(Regional::SafeNow()) {
    simulatedPieces::begin(m_start);
}

// People decide when a machine goes on that they have switched off.
const Simulation::Plan &Simulation::planFor(const Mach &machine) {
    const QString &since = machine.State.Id_TUSince;
    Plan &plan = m_plans[machine.Id];
    // The start of the period identifies it: as long as it stays the same the plan holds, and a
    // new state brings a new draw.
    if (plan.since == since)
        return plan;
    plan = {since, {}, false};
    // Seeded with machine and start, so a restarted station draws the same numbers for the same
    // period. The order of the draws below is part of that: another one in between changes what
    // follows.
    QRandomGenerator chance = chanceOf(machine.Id, since);
    int seconds = chance.bounded(25 * 60, 110 * 60);
    if (!isRunning(machine)) {
        // The plan stays without an end, and step() then waits until somebody changes the state.
        if (isSetByPerson(machine))
            return plan;
        const bool isShort = chance.generateDouble() < shareOfShortStops;
        // The upper bound is exclusive and must lie above 30, hence at least 31 even for a machine
        // with a very small StShort.
        seconds =
            isShort ? chance.bounded(30, std::max(31, machine.StShort)) : chance.bounded(4 * 60, 30 * 60);
        // Replaces the length drawn above: when a shift is there, a closed machine starts within
        // two minutes instead of standing for a whole stop.
        if (machine.State.Id_TU == closed)
            seconds = chance.bounded(5, 120);
        plan.becomesKnown = chance.generateDouble() < shareOfKnownStops;
    }
    const QDateTime begin = VarnekUtiCommon::StampToDate(since);
    if (begin < m_start) // it has a part of its time behind it
        seconds = chance.bounded(1, seconds);
    // The end is counted from the start of this run for older periods, or many would be over at
    // once. At speed 60 a run of 1500 seconds takes 25, and a stop of 30 seconds, which divides to
    // 0, still takes 1.
    plan.end = std::max(begin, m_start).addSecs(std::max(1, seconds / m_speed));
    return plan;
}

bool Simulation::isShift(const QDateTime &now) {
    constexpr int lookEvery = 60;
    const bool hasEnded = m_shiftEnd.isValid() && m_shiftEnd <= now;
    // Answers from memory for up to a minute, since this is asked for each machine every second.
    // The end of the known shift breaks that off, so it is noticed on time.
    if (m_shiftLookedUp.isValid() && m_shiftLookedUp.secsTo(now) < lookEvery && !hasEnded)
        return m_isShift;
    if (hasEnded)
        m_lastShiftEnd = m_shiftEnd;
    m_shiftLookedUp = now;
    const Shif::Period period = Shif::PeriodAt({}, now);
    m_shiftEnd = period.shift.isEmpty() ? QDateTime() : period.end;
    // A plant without any shifts in the table is taken to work around the clock.
    m_isShift = !period.shift.isEmpty() || !edb().TableIsNotEmpty(u"Shif"_s);
    return m_isShift;
}

// The checks build on each other: a new machine has no start to plan from, and a gap must be
// closed before the old state is planned any further. After writing a state it returns at once,
// because what it holds of the machine is then out of date.
Simulation::Change Simulation::step(const Mach &machine, const QDateTime &now) {
    const bool isProductive = !VarnekUtiCommon::IsBitSet(machine.ProcessType, 0);
    if (!isProductive)
        return Nothing;
    if (machine.State.Id_TUSince.isEmpty()) { // a new one
        beginState(machine, VarnekUtiCommon::DateToStamp(now),
                   isShift(now) ? machineStates::unjustified : closed);
        return State;
    }
    if (closeGap(machine, now))
        return State;
    const QString stamp = VarnekUtiCommon::DateToStamp(now);
    const Plan plan = planFor(machine);
    if (!isRunning(machine)) {
        // A stop that is over outside a shift goes on until the next one begins.
        if (!plan.end.isValid() || now < plan.end || !isShift(now))
            return Nothing;
        // The reason for the stop, the work found and the new state are stored together or not at
        // all.
        DbTransaction transaction;
        endStop(machine, plan, now);
        transaction.commit();
        return State;
    }
    // isShift() has to be called before m_lastShiftEnd is used below, since it is what sets it.
    const bool ends = !isShift(now) || (plan.end.isValid() && now >= plan.end);
    // The later of the two, compared as text, which relies on stamps sorting in order of time.
    const QDateTime last =
        VarnekUtiCommon::StampToDate(std::max(machine.State.Id_TUSince, machine.State.LastResultWhen));
    // What was made until the end of a shift belongs to it.
    if (const QDateTime end = m_lastShiftEnd.addSecs(-1); end.isValid() && last < end && record(machine, end))
        return Production;
    if (ends) {
        beginState(machine, stamp, isShift(now) ? machineStates::unjustified : closed);
        return State;
    }
    measure(machine, now);
    // MonProd is the least number of seconds between two records, counted from the last result or,
    // if later, from the start of the period.
    const bool isDue = last.secsTo(now) >= settings().number(u"MonProd"_s);
    return isDue && record(machine, now) ? Production : Nothing;
}

// False: there are no pieces.
bool Simulation::record(const Mach &machine, const QDateTime &until) {
    if (!simulatedPieces::areCounted(machine))
        return false;
    DbTransaction transaction;
    const bool hasMade = simulatedPieces::recordAll(machine, until);
    transaction.commit();
    return hasMade;
}

// Also what people record for.
void Simulation::measure(const Mach &machine, const QDateTime &now) {
    constexpr int lookEvery = 60;
    // A reference into the map: a machine not met before gets an invalid time there and is
    // measured right away.
    QDateTime &lookedAt = m_measuredAt[machine.Id];
    if (lookedAt.isValid() && lookedAt.secsTo(now) < lookEvery)
        return;
    lookedAt = now;
    simulatedMeasures::take(machine, now);
}

// While the station did not run the plant was closed.
bool Simulation::closeGap(const Mach &machine, const QDateTime &now) {
    constexpr int shortestGap = 3600;
    if (m_begun.contains(machine.Id))
        return false;
    const Macs &state = machine.State;
    const QString last = std::max(state.Id_TUSince, state.LastResultWhen);
    const bool isOpen = state.TUTypeCurrent != Tius::Unscheduled;
    const bool wasClosed =
        isOpen && VarnekUtiCommon::StampToDate(last).secsTo(now) >= shortestGap && !isSetByPerson(machine);
    if (wasClosed)
        beginState(machine, last, closed);
    // After the writing, so that a machine whose change threw an error is looked at again.
    m_begun.insert(machine.Id);
    return wasClosed;
}

void Simulation::endStop(const Mach &machine, const Plan &plan, const QDateTime &now) {
    const Macs &state = machine.State;
    if (state.Id_TU == machineStates::unjustified) {
        // Another seed than in planFor(), with the state added, so these draws don't repeat those
        // of the plan.
        QRandomGenerator chance = chanceOf(machine.Id, state.Id_TUSince + state.Id_TU);
        const bool isShort = machine.isShortStop(VarnekUtiCommon::StampToDate(state.Id_TUSince).secsTo(now));
        QString reason;
        if (isShort)
            reason = machine.Id_StTU;
        else if (plan.becomesKnown)
            reason = reasonFor(machine.Id, chance);
        // Without a reason the stop stays unjustified, for people to explain.
        if (!reason.isEmpty()) {
            Tstu::HoldTimeLine(machine.Id);
            // The condition on the old state leaves the row alone if somebody has given a reason
            // in the meantime.
            database::write(ChangeRecord::update(u"TSTU"_s)
                                .setKey(u"Id_TU"_s, reason)
                                .where(u"MachDate"_s, machine.Id + state.Id_TUSince)
                                .where(u"Id_TU"_s, state.Id_TU));
        }
    }
    // Before the next state is begun, as the machine comes back from a time without planned work.
    if (state.TUTypeCurrent == Tius::Unscheduled)
        simulatedOrders::findWork(machine, now);
    const QString next =
        state.Id_TU_Prod.isEmpty() ? machineStates::production(machine.Id) : state.Id_TU_Prod;
    // Begins the state directly instead of through beginState(), because step() has already opened
    // the transaction.
    machineStates::begin(machine.Id, VarnekUtiCommon::DateToStamp(now), next, central);
}
