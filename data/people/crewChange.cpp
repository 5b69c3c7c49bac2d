/*
 * Changes the crews of one or more machines as one operation, for the present, the past or a plan.
 * ChangeCrews first lets decideAll put the questions for each machine and chooses a team if
 * somebody comes and none is given. Only then does it hand the decisions to ApplyPersonsInOut,
 * with a step that sets the teams and after them the ends of the stays. Decisions and
 * changes.machines share their index, which the ends rely on.
 */
#include "data/people/crewChange.h"

#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/system/ProgramState.h"
#include "data/people/Shif.h"
#include "data/people/Tspe.h"
#include "data/people/Tste.h"
#include "data/people/checkIn.h"
#include "data/people/rights.h"
#include "data/record/presentStamp.h"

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

// Those placed come first with their new shares, followed by those who stay with their old ones.
// With A, B and C present, B gone and D placed, the crew is D, A, C. Somebody both gone and placed
// stays in.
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
bool decideAll(const CrewChanges &changes, QList<PersonsInOut> &decisions, QStringList &coming) {
    bool limitConfirmed = false;
    // Collected for all machines before the first question, so that the user isn't asked about a
    // machine that a later step of the same operation clears.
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
        // The list that changed() started from remains the base, even if it was empty and the
        // decision read one of its own.
        decision.base = present;
        if (decision.anyAdded)
            coming += decision.added.persons;
        decisions << decision;
    }
    return true;
}

// Asks when they have several.
bool chooseTeam(QStringList coming, CrewChanges &changes, std::optional<QString> &team) {
    // Somebody placed on two machines comes twice, and the joined names serve as a key below.
    coming.removeDuplicates();
    QStringList teams;
    for (const QString &person : std::as_const(coming))
        teams += GetTeamIdsOf(person).split(u',', Qt::SkipEmptyParts);
    teams.removeDuplicates();
    // A reference into changes, so the choice is kept under this group of persons. When the caller
    // tries again with the same group, the team already set there is used without asking.
    QString &own = changes.ownTeams[coming.join(u',')];
    if (!modGUI_Uti::ChooseTeam(teams.join(u','), own))
        return false;
    // Persons without a team leave the value unset, and then no team is written at all.
    if (!own.isEmpty())
        team = own;
    return true;
}

// Who was placed goes at the end, or just before another stay that is planned already: each stay moves with
// its order. What an earlier plan has left of a stay doesn't end this one.
bool planEnd(const PersonsInOut &came, const Roster &placed, const QString &from, const QString &until) {
    Tspe plan;
    plan.Plan = true;
    for (const QString &person : placed.persons) {
        // Without a given end, somebody who was there already keeps the end that is planned.
        const bool keepsEnd = until.isEmpty() && came.base->persons.contains(person);
        if (keepsEnd || !came.wanted.persons.contains(person)) // there were too many
            continue;
        const QList<Tspe> following =
            record::load<Tspe>({.table = u"TsPF"_s,
                                .where = machineRange(came.machine, VarnekUtiCommon::StampAfter(from, 1)) +
                                         u" AND Id_Pers="_s + sqlText(person)});
        requireAnswer();
        // Records before the next arrival are departures left over from an earlier plan. In the
        // sequence out, out, in, out, the first two are deleted and the arrival with its own end
        // remains.
        const auto next = std::ranges::find_if(following, [](const Tspe &one) { return one.InOut != 0; });
        if (!std::all_of(following.begin(), next,
                         [&](const Tspe &leftOver) { return plan.DeleteResources(leftOver.Id); }))
            return false;
        if (until.isEmpty())
            continue;
        // The stay ends at until, or one step before the next arrival if that is earlier, so that
        // the two don't overlap.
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

// The end of the shift at the stamp; empty while it goes on.
QString endOfPast(const QString &machine, const QString &stamp) {
    const QString end = Shif::PeriodAt(machine, VarnekUtiCommon::StampToDate(stamp)).to();
    requireAnswer();
    // A shift that ends exactly now counts as past.
    return end <= PresentStamp(machine) ? end : QString();
}

// Nobody who is entered afterwards leaves by himself: he goes when the one left whose place he takes, else at
// the end of the shift. What he did there himself until then counts more.
bool endPast(const PersonsInOut &came, const QString &from) {
    const QString shiftEnd = endOfPast(came.machine, from);
    // The shift still goes on, so the departures will be recorded as they happen.
    if (shiftEnd.isEmpty())
        return true;
    const auto without = [](QStringList persons, const QStringList &others) {
        persons.removeIf([&](const QString &person) { return others.contains(person); });
        return persons;
    };
    const auto nextOf = [&](const QString &person) {
        const QList<Tspe> next =
            record::load<Tspe>({.table = u"TsPe"_s,
                                .where = machineRange(came.machine, VarnekUtiCommon::StampAfter(from, 1)) +
                                         u" AND Id_Pers="_s + sqlText(person),
                                .limit = 1});
        requireAnswer();
        return next.isEmpty() ? std::nullopt : std::optional(next.first());
    };
    // Newcomers and those replaced are paired by position: with C and D coming for A, C takes the
    // place of A and D has no counterpart.
    const QStringList coming = without(came.wanted.persons, came.base->persons);
    const QStringList replaced = without(came.base->persons, came.wanted.persons);
    for (qsizetype i = 0; i < coming.size(); ++i) {
        const auto departure = nextOf(replaced.value(i));
        // The next record of the one replaced sets the end only if it is a departure.
        const QString end =
            departure && departure->InOut == 0 ? VarnekUtiCommon::StampOf(departure->MachDate) : shiftEnd;
        const auto own = nextOf(coming[i]);
        // With the end at 14:00, a record of the person's own at 12:00 prevails and nothing is
        // added, while one at 15:00 leaves the departure at 14:00 to be entered.
        const bool isKnown = own && VarnekUtiCommon::StampOf(own->MachDate) <= end;
        if (!isKnown && !Tspe().InsertResource(modCommon::MakeUniqueName(program().device.CurrentDeviceId),
                                               coming[i], came.machine, end, 0))
            return false;
    }
    return true;
}

// What was right at the end of a past shift stays so.
bool setTeam(const QString &machine, const QString &stamp, const QString &team) {
    const QString end = endOfPast(machine, stamp);
    // Must be read before the new team is written at the earlier stamp, which would otherwise be
    // found here too. It is then written again at the end of the shift, so that the change covers
    // only the time in between.
    const QString later = end.isEmpty() ? QString() : Tste::MachineActTeam(machine, end);
    requireAnswer();
    return Tste::MngTeams(machine, stamp, team) && (end.isEmpty() || Tste::MngTeams(machine, end, later));
}

} // namespace

// False with error untouched means that the user refused; a failure while asking puts its text
// into error. The team choice is stored in changes, which is why it isn't const.
bool ChangeCrews(CrewChanges &changes, QString &error) {
    QList<PersonsInOut> decisions;
    // A team given by the caller, even an empty one, spares the question.
    std::optional<QString> team = changes.team;
    try {
        QStringList coming;
        if (!decideAll(changes, decisions, coming) ||
            (!team && !coming.isEmpty() && !changes.plan && !chooseTeam(coming, changes, team)))
            return false;
    } catch (const RunTimeError &failure) {
        error = QString::fromUtf8(failure.what());
        return false;
    }
    const auto setTeams = [&] {
        // Plans carry no team, and an unset one means that nothing about teams is to change.
        return !team || changes.plan || std::ranges::all_of(changes.machines, [&](const CrewChange &change) {
            return setTeam(change.machine, changes.stamp, *team);
        });
    };
    const auto setEnds = [&] {
        bool isSet = true;
        for (qsizetype i = 0; isSet && i < decisions.size(); ++i)
            isSet = changes.plan
                        ? planEnd(decisions[i], changes.machines[i].placed, changes.stamp, changes.until)
                        : endPast(decisions[i], changes.stamp);
        return isSet;
    };
    // The ends are set only after the teams have succeeded, and a false from either is the result
    // of the whole step.
    return ApplyPersonsInOut(
        decisions, changes.stamp, [&] { return setTeams() && setEnds(); }, error);
}

} // namespace modMain
