#include "station/Monitor.h"

#include "core/common/Regional.h"
#include "station/Settings.h"
#include "station/database.h"
#include "station/dueMeasures.h"
#include "station/machineStates.h"
#include "station/simulatedPieces.h"
#include "station/subscriptions.h"

using namespace Qt::StringLiterals;

constexpr int turns = 10; // seconds until something that nobody has told is seen at every machine

// Terminals that work on copies wait for the monitor's answer, too. It comes behind their request, which may
// be on its way back to them.
static void tellCopies(const QString &machine) {
    const QStringList bits =
        database::query(u"SELECT QuickUpd FROM z9macs WHERE Id=?"_s, {machine})->texts(0);
    if (database::copyHolders().keep && !bits.isEmpty())
        database::copyHolders().keep(ChangeRecord::update(u"Macs"_s)
                                         .set(u"QuickUpd"_s, bits.first().toInt())
                                         .where(u"Id"_s, machine)
                                         .text());
}

void Monitor::changed(Kind kind, const QString &machine, const QString &stamp, const QString &sender) {
    if (kind == Production || kind == TimeUsage)
        m_inspections.changed(machine, stamp);
    const auto [known, isNew] = m_changes.try_emplace({machine, kind}, Change{stamp, sender});
    if (isNew)
        return;
    known->second.stamp = std::min(known->second.stamp, stamp);
    if (known->second.sender != sender)
        known->second.sender.clear();
}

void Monitor::renew() {
    if (m_changes.empty())
        return;
    QStringList machines;
    for (const auto &[what, change] : m_changes)
        machines << what.first;
    machines.removeDuplicates();
    QList<Mach> changedMachines = Mach::LoadWithStates(machines);
    for (Mach &machine : changedMachines) {
        const auto production = m_changes.find({machine.Id, Production});
        // A correction: the machine may make its product since another moment.
        if (production != m_changes.end() && production->second.stamp < machine.State.LastResultWhen)
            machine.State.Id_ProdSince.clear();
    }
    // Where this is refused, the terminals hear of the changes when it has succeeded.
    m_liveRows.derive(changedMachines);
    while (!m_changes.empty()) {
        const auto &[what, change] = *m_changes.begin();
        m_indicators.machineChanged(what.first, change.stamp);
        // Whoever asks for an order's pieces to be counted waits for that.
        const QString except = what.second == Orders ? QString() : change.sender;
        tellTerminals(
            u"[RE]|%1|%2|%3|%4"_s.arg(QString::number(what.second), what.first, change.stamp, change.sender),
            except);
        m_changes.erase(m_changes.begin());
    }
}

void Monitor::tick() {
    const QList<Mach> machines = Mach::LoadWithStates();
    changePlannedStates(machines);
    answerQuickUpdates(machines);
    const bool areKnown = m_ticks > 0; // before, the live rows are those of the last run
    if (areKnown && settings().isOn(u"Simulation"_s))
        simulate(machines);
    renew();
    const QList<Mach> present = Mach::LoadWithStates();
    const bool hasNewWork = areKnown && beginDueWork(present);
    deriveNext(present);
    if (m_ticks++ % turns == 0 || hasNewWork) {
        m_liveRows.deriveAreas(present);
        for (const QString &person : subscriptions::fulfil(present))
            tellTerminals(u"[AL]|"_s + person, {});
    }
    m_indicators.tick(present);
}

// Terminals wait meanwhile: each second some, so that each machine has its turn. At first all, since the rows
// are those of the last run.
void Monitor::deriveNext(const QList<Mach> &machines) {
    constexpr qsizetype fewest = 50;
    const qsizetype all = machines.size();
    const qsizetype count = m_ticks == 0 ? all : std::min(all, std::max(fewest, all / turns + 1));
    QList<Mach> next;
    for (qsizetype i = 0; i < count; ++i)
        next << machines[(m_next + i) % all];
    m_liveRows.derive(next);
    m_next += count;
}

// False: it is not yet time to look.
bool Monitor::beginDueWork(QList<Mach> machines) {
    constexpr int everyMs = 60'000;
    if (!m_dueWork.hasPassed(everyMs))
        return false;
    dueMeasures::renew(machines);
    machines.removeIf([this](const Mach &machine) { return m_liveRows.isHeld(machine.Id); });
    m_inspections.begin(machines);
    return true;
}

// A state with a time limit is followed by another one.
void Monitor::changePlannedStates(const QList<Mach> &machines) {
    const QString now = VarnekUtiCommon::GetNowStamp();
    for (const Mach &machine : machines) {
        const Macs &state = machine.State;
        if (state.Id_TUlimit.isEmpty() || state.Id_TUlimit > now)
            continue;
        database::guarded([&] {
            DbTransaction transaction;
            const qint64 taken = database::execute(
                u"UPDATE z9macs SET Id_TUnext='',Id_TUlimit='' WHERE Id=? AND Id_TUlimit=?"_s,
                {machine.Id, state.Id_TUlimit});
            if (taken == 1 && !state.Id_TUnext.isEmpty())
                machineStates::begin(machine.Id, state.Id_TUlimit, state.Id_TUnext, u"CENTRAL"_s);
            transaction.commit();
            changed(TimeUsage, machine.Id, state.Id_TUlimit);
        });
    }
}

void Monitor::simulate(const QList<Mach> &machines) {
    const QDateTime now = Regional::SafeNow();
    for (const Mach &machine : machines) {
        Simulation::Change change = Simulation::Nothing;
        database::guarded([&] { change = m_simulation.step(machine, now); });
        const QString stamp = VarnekUtiCommon::DateToStamp(now);
        if (change != Simulation::Nothing) {
            changed(Production, machine.Id, stamp);
            changed(Orders, machine.Id, stamp);
        }
        if (change == Simulation::State) {
            changed(TimeUsage, machine.Id, stamp);
            m_indicators.machineChanged(machine.Id,
                                        machine.State.Id_TUSince); // that one may have a cause now
        }
    }
}

// Terminals wait for the answer. Bits are changed one by one: the terminal changes others at the same time.
void Monitor::answerQuickUpdates(const QList<Mach> &machines) {
    constexpr int slotCount = 3;
    const auto setBits = [](const Mach &machine, int bits) {
        database::execute(u"UPDATE z9macs SET QuickUpd=QuickUpd|? WHERE Id=?"_s, {bits, machine.Id});
    };
    // What begins now, such as the next order, comes behind the pieces that were counted for it.
    const QDateTime until = Regional::SafeNow().addSecs(-1);
    for (const Mach &machine : machines) {
        const int request = machine.State.QuickUpd;
        if (request & 1) {
            database::execute(u"UPDATE z9macs SET QuickUpd=QuickUpd&~1 WHERE Id=?"_s, {machine.Id});
            m_liveRows.derive(Mach::LoadWithStates({machine.Id})); // whoever changes records tells it
        }
        for (int slot = 0; slot < slotCount; ++slot) {
            const int wanted = 2 << slot, takenUp = 16 << slot, done = 128 << slot;
            if (!(request & wanted) || (request & done))
                continue;
            setBits(machine, takenUp);
            DbTransaction transaction;
            const bool isSimulated = settings().isOn(u"Simulation"_s);
            if (isSimulated && simulatedPieces::record(machine, slot, until))
                changed(Production, machine.Id, VarnekUtiCommon::DateToStamp(until));
            setBits(machine, done);
            tellCopies(machine.Id);
            transaction.commit();
        }
    }
}
