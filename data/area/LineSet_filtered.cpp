// The areas that a screen offers to a person at a terminal, and what is kept of such lists.
#include "core/common/Pieces.h"
#include "core/db/requireAnswer.h"
#include "core/db/valuesByKey.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/area/LiLi.h"
#include "data/area/LineSet.h"
#include "data/area/links.h"
#include "data/area/peli.h"
#include "data/listCaches.h"
#include "data/people/Pers.h"

using namespace Qt::StringLiterals;

namespace {

// Everything that an answer depends on.
struct ListKey {
    // The roles belong to the key because narrowing depends on them: after a change of roles the
    // old entry no longer matches.
    QString line;
    QString person;
    qint64 roles = 0;
    LineSet::Allowed allowed;

    bool operator==(const ListKey &) const = default;
};

struct KnownList {
    ListKey key;
    QList<Line> lines;
};

// One static store serves all calls, so lists for different persons, terminals and parent areas
// lie side by side and are told apart by their key alone. The tables named are those that the
// store depends on; a table that newly influences an answer belongs here too.
VarnecPDB::Kept<QList<KnownList>>::Now knownLists() {
    static VarnecPDB::Kept<QList<KnownList>> known(
        {u"Line"_s, u"LiLi"_s, u"LiMa"_s, u"PeLi"_s, u"PeMa"_s, u"Mach"_s});
    return known.now();
}

struct Narrowing {
    QStringList areas;
    QStringList machines;

    // Compares ids exactly, upper and lower case included. Elements of an area of areas are ids of
    // areas, so machines of the areas below it aren't looked for.
    bool holdsMachineOf(const Line &line) const {
        const QStringList elements = links::ids(line.Elements);
        return std::any_of(machines.begin(), machines.end(),
                           [&](const QString &machine) { return elements.contains(machine); });
    }
};

Narrowing common(const LineSet::Allowed &allowed) {
    return {links::ids(Pieces::IntersectLists(allowed.userLines, allowed.deviceLines)),
            links::ids(Pieces::IntersectLists(allowed.userProcesses, allowed.deviceProcesses))};
}

// A person who works in the whole plant isn't bound to the terminal.
Narrowing narrowing(const LineSet::Allowed &allowed) {
    // The order of the tests counts: who has both roles gets the empty narrowing, which lets every
    // area pass. A supervisor is held to the personal lists, and everybody else to what the
    // person's and the terminal's lists have in common.
    const Pers &person = CurrentPerson();
    if (person.HasRole(Pers::SuperAdministrator))
        return {};
    if (person.HasRole(Pers::Supervisor))
        return {links::ids(allowed.userLines), links::ids(allowed.userProcesses)};
    return common(allowed);
}

// The person's areas that stand below no other of them.
QStringList topmostOwn() {
    const QStringList own = peli::LoadLineByPers(program().person.Id);
    requireAnswer();
    if (own.isEmpty())
        return {};
    const auto parents = valuesByKey(
        {.table = u"LiLi"_s, .where = u"Id_Line2 IN ("_s + sqlTextList(own) + u')'}, "Id_Line2", "Id_Line1");
    requireAnswer();
    QStringList topmost;
    for (const QString &line : own) {
        const QStringList above = parents.value(line);
        if (above.isEmpty() || std::any_of(above.begin(), above.end(),
                                           [&](const QString &parent) { return !own.contains(parent); }))
            topmost << line;
    }
    return topmost;
}

QStringList candidates(const QString &line) {
    // An area with nothing below it gives an empty list. Only the request for the topmost areas
    // falls back on the person's own ones. The answer is checked first, otherwise a failed query
    // would start that fallback.
    const QStringList below = LiLi::Load(line.isEmpty() ? u"*"_s : line);
    requireAnswer();
    return below.isEmpty() && line.isEmpty() ? topmostOwn() : below;
}

QList<Line> read(const ListKey &key) {
    QList<Line> lines =
        LineSet::Read({.table = u"Line"_s, .where = u"Id IN ("_s + sqlTextList(candidates(key.line)) + u')'});
    const Narrowing allowed = narrowing(key.allowed);
    // With a list of areas, an area stays when it is named there or holds one of the listed
    // machines. With areas "A" and machine "M7", area B stays too if M7 is among its elements.
    lines.removeIf([&](const Line &line) {
        return !allowed.areas.isEmpty() && !allowed.areas.contains(line.Id) && !allowed.holdsMachineOf(line);
    });
    return lines;
}

} // namespace

LineSet::Allowed LineSet::CurrentlyAllowed() {
    const PersonState &person = program().person;
    const DeviceState &device = program().device;
    return {person.Lines, person.Processes, device.Lines, device.Processes};
}

QList<Line> LineSet::ViewLoadLines(const Allowed &allowed) {
    // For a supervisor just the personal list of areas counts here; the lists of machines and
    // those of the terminal are left out.
    const bool everywhere = CurrentPerson().HasRole(Pers::Supervisor);
    const Narrowing narrowing = everywhere ? Narrowing{links::ids(allowed.userLines), {}} : common(allowed);
    QList<Line> lines;
    try {
        lines = Read(OfPerson({.table = u"Line"_s, .fields = u"z9line.*"_s}, program().person.Id));
    } catch (const RunTimeError &) {
        return {};
    }
    lines.removeIf([&](const Line &line) {
        // Without any list the person's areas all stay. Otherwise one match is enough, by area or
        // by machine.
        const bool free = narrowing.areas.isEmpty() && narrowing.machines.isEmpty();
        return !free && !narrowing.areas.contains(line.Id) && !narrowing.holdsMachineOf(line);
    });
    return lines;
}

QList<Line> LineSet::LoadFiltered(const QString &line, bool refresh, QString &message,
                                  const Allowed &allowed) {
    const PersonState &person = program().person;
    const ListKey key = {line, person.Id, person.Roles, allowed};
    const auto isWanted = [&](const KnownList &entry) { return entry.key == key; };
    const auto known = knownLists();
    // Drops just the entry for this key, so lists of other areas or persons survive a refresh.
    if (refresh)
        known->removeIf(isWanted);
    const auto kept = std::find_if(known->cbegin(), known->cend(), isWanted);
    if (kept != known->cend())
        return kept->lines;
    try {
        // read may throw, and then nothing is appended: a failure isn't kept, and the next call
        // asks the database again. The message is set only in that case, so the caller should pass
        // it in empty.
        known->append({key, read(key)});
        return known->last().lines;
    } catch (const RunTimeError &failure) {
        message = u"Error in LoadFiltered_Internal: "_s + QString::fromUtf8(failure.what());
        return {};
    }
}

// Removes the lists below this area for all persons and terminals. An empty id clears everything,
// not just the lists of topmost areas, whose key also has an empty line.
void modMain::ClearAreaListCache(const QString &line) {
    const auto known = knownLists();
    known->removeIf([&](const KnownList &entry) { return line.isEmpty() || entry.key.line == line; });
}
