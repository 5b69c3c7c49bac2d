#include "data/people/crewChange.h"

#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/system/ProgramState.h"
#include "data/people/Tspe.h"
#include "data/people/Tste.h"
#include "data/people/checkIn.h"
#include "data/people/rights.h"

using namespace Qt::StringLiterals;

namespace modMain {
namespace {

Roster presentAt(const QString &machine, const CrewChanges &changes) {
    Tspe sheet;
    sheet.Plan = changes.plan;
    Roster present;
    sheet.ProcessActPersonsWithInOutPct(machine, changes.stamp, present.persons, present.shares);
    requireAnswer();
    return present;
}

Roster changed(const Roster &present, const CrewChange &change) {
    Roster crew = change.placed;
    for (qsizetype i = 0; i < present.persons.size(); ++i) {
        const QString &person = present.persons[i];
        if (change.gone.contains(person) || change.placed.persons.contains(person))
            continue;
        crew.persons << person;
        crew.shares << present.shares[i];
    }
    return crew;
}

// Everything is asked before anything is written.
bool decideAll(const CrewChanges &changes, QList<PersonsInOut> &decisions, bool &comesAnybody) {
    bool limitConfirmed = false;
    QStringList left;
    for (const CrewChange &change : changes.machines) {
        if (change.gone.contains(changes.person))
            left << change.machine;
    }
    for (const CrewChange &change : changes.machines) {
        const Roster present = presentAt(change.machine, changes);
        modGUI_Uti::InOutDecision decision;
        const bool isDecided =
            modGUI_Uti::MngOperNames_GUI({.machine = change.machine,
                                          .add = false,
                                          .person = changes.person,
                                          .silent = !changes.line.isEmpty() && !decisions.isEmpty(),
                                          .stage = int(decisions.size()) + 1,
                                          .stages = int(changes.machines.size()),
                                          .line = changes.line,
                                          .wanted = changed(present, change),
                                          .stamp = changes.stamp,
                                          .plan = changes.plan,
                                          .left = left},
                                         present, decision, limitConfirmed);
        if (!isDecided)
            return false;
        decision.base = present;
        comesAnybody |= decision.anyAdded;
        decisions << decision;
    }
    return true;
}

// Who was placed goes at the end, or just before another stay that is planned already: each stay moves with
// its order. What an earlier plan has left of a stay doesn't end this one.
bool planEnd(const PersonsInOut &came, const Roster &placed, const QString &from, const QString &until) {
    Tspe plan;
    plan.Plan = true;
    for (const QString &person : placed.persons) {
        const bool keepsEnd = until.isEmpty() && came.base->persons.contains(person);
        if (keepsEnd || !came.wanted.persons.contains(person)) // there were too many
            continue;
        const QList<Tspe> following =
            record::load<Tspe>({.table = u"TsPF"_s,
                                .where = machineRange(came.machine, VarnekUtiCommon::StampAfter(from, 1)) +
                                         u" AND Id_Pers="_s + sqlText(person)});
        requireAnswer();
        const auto next = std::ranges::find_if(following, [](const Tspe &one) { return one.InOut != 0; });
        if (!std::all_of(following.begin(), next,
                         [&](const Tspe &leftOver) { return plan.DeleteResources(leftOver.Id); }))
            return false;
        if (until.isEmpty())
            continue;
        const QString end =
            next == following.end()
                ? until
                : std::min(until, VarnekUtiCommon::StampAfter(VarnekUtiCommon::StampOf(next->MachDate), -1));
        if (!plan.InsertResource(modCommon::MakeUniqueName(program().device.CurrentDeviceId), person,
                                 came.machine, end, 0))
            return false;
    }
    return plan.CorrectLists(came.machine, from);
}

} // namespace

bool ChangeCrews(CrewChanges &changes, QString &error) {
    QList<PersonsInOut> decisions;
    std::optional<QString> team = changes.team;
    try {
        bool comesAnybody = false;
        if (!decideAll(changes, decisions, comesAnybody))
            return false;
        if (!team && comesAnybody && !changes.plan) {
            const QString &person = changes.person.isEmpty() ? program().person.Id : changes.person;
            if (!modGUI_Uti::ChooseTeam(GetTeamIdsOf(person), changes.ownTeam))
                return false;
            if (!changes.ownTeam.isEmpty())
                team = changes.ownTeam;
        }
    } catch (const RunTimeError &failure) {
        error = QString::fromUtf8(failure.what());
        return false;
    }
    const auto setTeams = [&] {
        return !team || changes.plan || std::ranges::all_of(changes.machines, [&](const CrewChange &change) {
            return Tste::MngTeams(change.machine, changes.stamp, *team);
        });
    };
    const auto planEnds = [&] {
        bool isPlanned = true;
        for (qsizetype i = 0; isPlanned && changes.plan && i < decisions.size(); ++i)
            isPlanned = planEnd(decisions[i], changes.machines[i].placed, changes.stamp, changes.until);
        return isPlanned;
    };
    return ApplyPersonsInOut(
        decisions, changes.stamp, [&] { return setTeams() && planEnds(); }, error);
}

} // namespace modMain
