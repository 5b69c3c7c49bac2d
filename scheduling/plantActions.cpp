/*
 * Gathers the areas and machines below a node of the plant tree, then checks, deletes, authorizes
 * or copies them. ofArea walks the tree once into a Scope, and the other functions work from that
 * Scope. remove relies on the order of its areas and runs in one transaction, while copyToBaseline
 * takes one for each machine.
 */
#include "scheduling/plantActions.h"

#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/area/LiLi.h"
#include "data/area/LiMa.h"
#include "data/area/Line.h"
#include "data/area/PeMa.h"
#include "data/area/peli.h"
#include "data/machine/Mach.h"
#include "data/recordsById.h"
#include "data/usersOf.h"

using namespace Qt::StringLiterals;

namespace {

void addArea(const QString &area, plantActions::Scope &scope) {
    if (scope.areas.contains(area))
        return;
    const qsizetype place = scope.areas.size();
    scope.areas << area; // already here for those that lead back to it
    for (const QString &child : LiLi::AllChildren(area))
        addArea(child, scope);
    // Children land behind their area, so place still points at it after the recursion. With B and
    // C in A the list grows to A, B, C, and the move makes it B, C, A.
    scope.areas.move(place, scope.areas.size() - 1);
    scope.machines << LiMa::LoadByLine(area);
}

} // namespace

plantActions::Scope plantActions::ofArea(const QString &area) {
    Scope scope;
    if (area.isEmpty())
        scope.machines = Mach::LoadFiltered(u"NoArea"_s, {});
    else
        addArea(area, scope);
    // Two areas may hold the same machine, which copyToBaseline would otherwise copy twice.
    scope.machines.removeDuplicates();
    return scope;
}

QString plantActions::notResponsibleFor(const Scope &scope) {
    const QHash<QString, Mach> machines = record::loadByIds<Mach>(scope.machines);
    for (const QString &id : scope.machines) {
        const QStringList responsible = machines.value(id.toUpper()).Resps.split(u',');
        if (!responsible.contains(program().person.Id, Qt::CaseInsensitive))
            return id;
    }
    return {};
}

plantActions::Persons plantActions::personsOf(const Scope &scope) {
    Persons persons;
    // An empty list in all can't mark the start, as it may also mean that nobody is left. Links a,
    // b and then b, c give some = a, b, c and all = b.
    bool isFirst = true;
    const auto add = [&](const QStringList &linked) {
        persons.some << linked;
        if (std::exchange(isFirst, false))
            persons.all = linked;
        else
            persons.all.removeIf([&](const QString &person) { return !linked.contains(person); });
    };
    for (const QString &area : scope.areas)
        add(peli::LoadIdPersByLine(area));
    for (const QString &machine : scope.machines)
        add(PeMa::LoadByProc(machine));
    persons.some.removeDuplicates();
    return persons;
}

bool plantActions::remove(const Scope &scope, QString &error) {
    // The machines' places and standards go with them; orders, routes and persons would lose them.
    const auto isMachineNeeded = [&](const QString &machine) {
        const QString users =
            usersOf::machine(machine, {.ids = scope.machines, .withPlacesAndStandards = true});
        if (!users.isEmpty())
            error = usersOf::refusal(u"AMachine"_s, machine, users);
        return !users.isEmpty();
    };
    // What stands in an area has gone before.
    const auto removeArea = [&](const QString &area) {
        const QString users = usersOf::area(area);
        if (!users.isEmpty())
            error = usersOf::refusal(u"TheLine"_s, area, users);
        return users.isEmpty() && Line::Delete(area, error);
    };
    return runInTransaction(
        [&] {
            // The order matters: no area goes before all machines are checked, and the machines go
            // only after the last area.
            return std::ranges::none_of(scope.machines, isMachineNeeded) &&
                   std::ranges::all_of(scope.areas, removeArea) &&
                   Mach::ProcessesDelete(scope.machines.join(u','));
        },
        &error);
}

bool plantActions::authorize(const QString &area, const Scope &scope, const modMain::Choice &persons,
                             QString &error) {
    using enum modMain::AssignedTo;
    // Without any person nobody could see the areas again: they keep theirs.
    if (!area.isEmpty() && !persons.chosen.isEmpty())
        return modMain::SaveDeviceLines(Persons, persons, area, &error);
    // Reached for a single machine, for the machines in no area, and for an area when nobody is
    // chosen: then only assignments of machines are saved.
    return std::ranges::all_of(scope.machines, [&](const QString &machine) {
        return modMain::SaveMachineAssignments(Persons, persons, machine, &error);
    });
}

bool plantActions::copyToBaseline(const Scope &scope, int baseline, QString &error) {
    // The last 14 characters of MachDate are not part of the machine: of a key with 17, the first
    // 3 are compared.
    const QString machineOfKey = u"Left(MachDate,CHAR_LENGTH(MachDate)-14)"_s;
    // The first failure ends the loop; machines copied before it stay copied.
    return std::all_of(scope.machines.begin(), scope.machines.end(), [&](const QString &machine) {
        return runInTransaction(
            [&] {
                return edb().BaselineCopyTo(u"Sche"_s, machineOfKey, machine, baseline, error) &&
                       edb().BaselineCopyTo(u"TsPF"_s, machineOfKey, machine, baseline, error);
            },
            &error);
    });
}
