// The machines of an area as far as a person and a terminal may see them, and what is kept of such lists.
#include "core/common/Pieces.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/requireAnswer.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/area/LiLi.h"
#include "data/listCaches.h"
#include "data/machine/Mach.h"
#include "data/people/Pers.h"

using namespace Qt::StringLiterals;

namespace {

// Everything that an answer depends on.
struct ListKey {
    // An area's id, or "NoArea" for the machines that are in none. An empty line without loadAll
    // gives the allowed machines, and ends in the same query as "NoArea" when there are neither
    // allowed machines nor allowed areas.
    QString line;
    bool inDepth = false;
    bool loadAll = false;
    bool onlyProductive = false;
    QString person;
    qint64 roles = 0;
    QStringList allowed; // areas and machines of the person and of the terminal

    // Compares every member, so one that is added later counts at once. Whatever candidates or
    // buildList depends on must be in the key, or one person could get the list that was kept for
    // another.
    bool operator==(const ListKey &) const = default;
};

struct KnownList {
    ListKey key;
    QStringList ids;
    QStringList described; // id-description
};

// The store is made at the first call and shared by all later ones. Its names match the tables
// that the lists are read from.
VarnecPDB::Kept<QList<KnownList>>::Now knownLists() {
    static VarnecPDB::Kept<QList<KnownList>> known(
        {u"Mach"_s, u"Line"_s, u"LiLi"_s, u"LiMa"_s, u"PeLi"_s, u"PeMa"_s});
    return known.now();
}

QStringList firstColumn(const QString &statement) {
    const auto rows = edb().query(statement);
    requireAnswer();
    return rows->texts(0);
}

QString ofPerson(const QString &alias) {
    return alias + u".Id_Pers="_s + sqlText(program().person.Id);
}

// The areas directly below others, as far as the person sees them.
QStringList areasBelow(const QStringList &areas) {
    // The answer is several lists, joined into one here. An area that is in two of them stays
    // twice, which does no harm inside the IN of machinesIn.
    const auto children = LiLi::Children(areas);
    requireAnswer();
    QStringList below;
    for (const QStringList &lines : children)
        below << lines;
    return below;
}

// The person's machines in those areas, each once, in list order.
QStringList machinesIn(const QStringList &areas) {
    return firstColumn(u"SELECT DISTINCT m.Id FROM z9lima l JOIN z9pema p ON p.Id_Mach=l.Id_Mach AND "_s +
                       ofPerson(u"p"_s) + u" JOIN z9mach m ON m.Id=l.Id_Mach WHERE l.Id_Line IN ("_s +
                       sqlTextList(areas) + u") ORDER BY m.`Order`,m.Id"_s);
}

QStringList machinesOfArea(const QString &line, bool inDepth) {
    // One query settles two things: the join gives a row only if the person has the area, and the
    // row tells its type. An unknown area and one that is not the person's both end in an empty
    // list.
    const QStringList type =
        firstColumn(u"SELECT l.eType FROM z9line l JOIN z9peli p ON p.Id_Line=l.Id AND "_s +
                    ofPerson(u"p"_s) + u" WHERE l.Id="_s + sqlText(line));
    if (type.isEmpty())
        return {};
    if (type.first() != u"1" || !inDepth)
        return machinesIn({line});
    const QStringList children = areasBelow({line});
    // Two levels are searched, without the area itself. If A has the child B, B has C and C has D,
    // asking for A in depth takes the machines of B and C, but not those placed in A or D.
    QStringList machines = machinesIn(children + areasBelow(children));
    // From here on the order is that of the ids, no longer the list order of machinesIn.
    machines.sort();
    return machines;
}

QStringList machinesOfPerson() {
    const QStringList machines = Mach::LoadIds(false);
    requireAnswer();
    return machines;
}

// The person's machines that are in no area that the person sees.
QStringList machinesInNoArea() {
    QStringList machines = machinesOfPerson();
    const QStringList placed =
        firstColumn(u"SELECT DISTINCT l.Id_Mach FROM z9lima l JOIN z9peli p ON p.Id_Line=l.Id_Line AND "_s +
                    ofPerson(u"p"_s));
    const QSet<QString> inArea(placed.begin(), placed.end());
    machines.removeIf([&](const QString &id) { return inArea.contains(id); });
    return machines;
}

QStringList candidates(const ListKey &key) {
    const bool noArea = key.line == u"NoArea";
    const QString line = noArea ? QString() : key.line;
    QString machines;
    QString areas;
    if (!noArea) {
        // For a supervisor the terminal's lists don't count, only the person's own. This is why
        // the roles are part of the key.
        const bool everywhere = VarnekUtiCommon::IsBitSet(key.roles, Pers::Supervisor);
        const PersonState &person = program().person;
        const DeviceState &device = program().device;
        machines = everywhere ? person.Processes : Pieces::IntersectLists(person.Processes, device.Processes);
        areas = everywhere ? person.Lines : Pieces::IntersectLists(person.Lines, device.Lines);
    }
    // Splitting an empty text would give a list with one empty id, not an empty list.
    const QStringList allowed = machines.isEmpty() ? QStringList() : machines.split(u',');
    if (line.isEmpty() || key.loadAll) {
        // Areas without machines still count as a limit, so the answer is then an empty list. The
        // queries below run only if both are empty, which is the case for "NoArea", as nothing was
        // filled in above.
        if (!machines.isEmpty() || !areas.isEmpty())
            return allowed;
        return key.loadAll ? machinesOfPerson() : machinesInNoArea();
    }
    QStringList inLine = machinesOfArea(line, key.inDepth);
    // Here an empty allowed list is no wildcard: it removes every machine of the area.
    inLine.removeIf([&](const QString &id) { return !allowed.contains(id); });
    return inLine;
}

KnownList buildList(const ListKey &key) {
    KnownList list = {key, {}, {}};
    const QStringList ids = candidates(key);
    if (ids.isEmpty())
        return list;
    // The query names no order, so its rows go into a hash and the loop below follows the ids,
    // which keeps the order that candidates chose.
    QHash<QString, Mach> machines;
    for (const Mach &machine : record::load<Mach>({.table = u"Mach"_s,
                               .fields = u"Id,z9mach.Desc,ProcessType"_s,
                               .where = u"Id IN ("_s + sqlTextList(ids) + u')'}))
        machines.insert(machine.Id, machine);
    requireAnswer();
    for (const QString &id : ids) {
        const Mach machine = machines.value(id);
        // Bit 0 marks a machine that is not productive, as in Mach::IsProductive.
        if (key.onlyProductive && VarnekUtiCommon::IsBitSet(machine.ProcessType, 0))
            continue;
        list.ids << id;
        list.described << id + u'-' + machine.Desc;
    }
    return list;
}

} // namespace

QStringList Mach::LoadFiltered(const QString &line, const ListOptions &options) {
    const PersonState &person = program().person;
    const DeviceState &device = program().device;
    // Filled by position, so the order must be that of the members of ListKey. The four texts in
    // the last member are also compared one by one in this order.
    const ListKey key = {line,
                         options.inDepth,
                         options.ignoreLineAndLoadAll,
                         options.onlyProductive,
                         person.Id,
                         person.Roles,
                         {person.Lines, person.Processes, device.Lines, device.Processes}};
    const auto known = knownLists();
    auto list =
        std::find_if(known->begin(), known->end(), [&](const KnownList &entry) { return entry.key == key; });
    if (list == known->end()) {
        try {
            // buildList has to finish before anything is inserted. If it throws, no entry is kept
            // and the next call asks again, while an empty list that came without an error is kept
            // like any other.
            list = known->insert(known->end(), buildList(key));
        } catch (const RunTimeError &) {
            return {};
        }
    }
    return options.addDescription ? list->described : list->ids;
}

void modMain::ClearMachineListCache(const QString &line) {
    const auto known = knownLists();
    // An empty line matches every entry. Otherwise the line must be the one the list was asked
    // with, so "NoArea" clears the lists kept under that word.
    known->removeIf([&](const KnownList &entry) { return line.isEmpty() || entry.key.line == line; });
}
