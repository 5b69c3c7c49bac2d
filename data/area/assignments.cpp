/*
 * Changes which areas and machines persons and terminals hold, and keeps those areas reachable
 * from the top. The saving functions load the present links into an Assignment, give and take
 * there in memory, and then write only the differences. Giving an area also gives one area above
 * it, and so on upwards, unless the holder already has one. Persons and terminals run through the
 * same code, told apart by AssignedTo. WithWays and WithWaysTo apply the same rule to a plain list
 * of areas and write nothing.
 */
#include "data/area/assignments.h"

#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/MessageWindow.h"
#include "data/area/DeLi.h"
#include "data/area/DeMa.h"
#include "data/area/LiLi.h"
#include "data/area/LiMa.h"
#include "data/area/PeMa.h"
#include "data/area/links.h"
#include "data/area/peli.h"

using namespace Qt::StringLiterals;

namespace modMain {
namespace {

// Stands in LiLi as the parent of the topmost areas. It is not an area itself and must not be
// given to anyone.
const QString top = u"*"_s;

// Ids are compared without regard to case; the rest keeps its order.
QStringList without(QStringList list, const QStringList &others) {
    list.removeIf([&](const QString &id) { return others.contains(id, Qt::CaseInsensitive); });
    return list;
}

bool hasAny(const QStringList &list, const QStringList &wanted) {
    return std::ranges::any_of(wanted,
                               [&](const QString &id) { return list.contains(id, Qt::CaseInsensitive); });
}

// The second ids by the first one in capitals.
QHash<QString, QStringList> related(const char *table, const char *first, const char *second) {
    // Ids may be spelled with different case in different tables, so whoever looks something up
    // here must pass the key through toUpper().
    QHash<QString, QStringList> ids;
    for (EdbRows rows({.table = QLatin1StringView(table)}); rows; rows.next())
        ids[rows.text(first).toUpper()] << rows.text(second);
    return ids;
}

// Id_Line1 is the upper area of a link, so this hash leads from an area to its parents.
QHash<QString, QStringList> areasAbove() {
    return related("LiLi", "Id_Line2", "Id_Line1");
}

// The links of one table as they are, and as they are to be.
class LinkTable {
public:
    explicit LinkTable(links::Table table, const QString &condition = {}) : m_table(std::move(table)) {
        for (EdbRows rows({.table = m_table.code, .where = condition}); rows; rows.next())
            linked(rows.text(m_table.first)) << rows.text(m_table.second);
        // A failed read would look like a table without links, and later changes would be worked
        // out from that.
        requireAnswer();
    }

    QStringList secondsOf(const QString &first) const { return m_links.value(first.toUpper()).seconds; }
    QStringList firstsOf(const QString &second) const {
        QStringList firsts;
        for (const Links &links : m_links) {
            if (links.seconds.contains(second, Qt::CaseInsensitive))
                firsts << links.first;
        }
        return firsts;
    }

    // False: it was there already.
    bool add(const QString &first, const QString &second) {
        // The list in memory changes at once, so later questions already see the new link; m_added
        // only remembers what is still to be written.
        QStringList &seconds = linked(first);
        if (seconds.contains(second, Qt::CaseInsensitive))
            return false;
        seconds << second;
        m_added[first] << second;
        return true;
    }
    // Only links that exist are noted for removal: with A and B present, removing B and C keeps A
    // and notes B.
    void remove(const QString &first, const QStringList &seconds) {
        QStringList &present = linked(first);
        const QStringList kept = without(present, seconds);
        m_removed[first] << without(present, kept);
        present = kept;
    }

    bool write(QString *error) const {
        const auto each = [&](const QHash<QString, QStringList> &changes, const auto &change) {
            return std::all_of(changes.keyValueBegin(), changes.keyValueEnd(), [&](const auto &links) {
                return change(m_table, {links.first}, links.second, error);
            });
        };
        // Additions are written before removals, whatever the order of the calls. So a link must
        // not be removed and then added again between two writes. The first failure ends the
        // writing.
        return each(m_added, links::add) && each(m_removed, links::remove);
    }
    // To be called only after the transaction has succeeded; otherwise the next write would repeat
    // these changes or a failed one would be forgotten.
    void written() {
        m_added.clear();
        m_removed.clear();
    }

private:
    struct Links {
        QString first;
        QStringList seconds;
    };
    // Makes the entry on first use and keeps the first spelling of the id, which firstsOf returns.
    // The reference is into the hash, so don't hold it across another call that may insert.
    QStringList &linked(const QString &first) {
        Links &links = m_links[first.toUpper()];
        if (links.first.isEmpty())
            links.first = first;
        return links.seconds;
    }

    links::Table m_table;
    QHash<QString, Links> m_links; // by the first in capitals
    QHash<QString, QStringList> m_added;
    QHash<QString, QStringList> m_removed;
};

// What all persons or all terminals have of the plant; of the machines only these.
class Assignment {
public:
    // Only links to the given machines are loaded. Giving or taking any other machine would be
    // decided without knowing its present links.
    Assignment(AssignedTo kind, const QStringList &machines)
        : m_lines(kind == AssignedTo::Devices ? links::tableOf<DeLi>() : links::tableOf<peli>()),
          m_machines(kind == AssignedTo::Devices ? links::tableOf<DeMa>() : links::tableOf<PeMa>(),
                     u"Id_Mach IN ("_s + sqlTextList(machines) + u')'),
          m_above(areasAbove()) {
        requireAnswer();
    }

    const LinkTable &lines() const { return m_lines; }
    const LinkTable &machines() const { return m_machines; }

    // Calls openWay, which calls this again for the parent. For C in B in A, a holder of nothing
    // gets C, B and A. An area already held ends the climb, and so does a circle.
    void giveLine(const QString &id, const QString &line) {
        if (m_lines.add(id, line))
            openWay(id, line);
    }
    // Any parent already held will do; only when there is none is the first one given. Areas
    // directly below the top need no way.
    void openWay(const QString &id, const QString &line) {
        const QStringList above = m_above.value(line.toUpper());
        if (!above.isEmpty() && !above.contains(top) && !hasAny(m_lines.secondsOf(id), above))
            giveLine(id, above.first());
    }
    // The machine stands in those areas.
    void giveMachine(const QString &id, const QString &machine, const QStringList &areas) {
        // An empty list of areas means that no way is wanted, either because the machine stands
        // nowhere or because the caller has given the areas itself.
        m_machines.add(id, machine);
        if (!areas.isEmpty() && !hasAny(m_lines.secondsOf(id), areas))
            giveLine(id, areas.first());
    }
    // With all areas in which they stand, each before those above it.
    QStringList withAreasAbove(QStringList lines) const {
        // The list grows while it is walked, so parents of parents are found too. Leaving out what
        // is already listed ends the walk even in a circle.
        for (qsizetype i = 0; i < lines.size(); ++i)
            lines << without(m_above.value(lines[i].toUpper()), lines + QStringList{top});
        return lines;
    }
    void takeLines(const QString &id, const QStringList &lines) { m_lines.remove(id, lines); }
    void takeMachines(const QString &id, const QStringList &machines) { m_machines.remove(id, machines); }

    // What leads to an area from elsewhere, or from the top, stays open without these.
    bool isReachedWithout(const QStringList &lines, const QString &id, const QString &line) const {
        // Parents that are about to be taken away don't count, even though the holder still has
        // them at this moment.
        const QStringList others = without(m_above.value(line.toUpper()), lines);
        return others.contains(top) || hasAny(m_lines.secondsOf(id), others);
    }

    // Areas and machines are written together or not at all, and the noted changes are dropped
    // only after success. This lets one Assignment be written several times, once per holder.
    bool write(QString *error) {
        if (!runInTransaction([&] { return m_lines.write(error) && m_machines.write(error); }, error))
            return false;
        m_lines.written();
        m_machines.written();
        return true;
    }

private:
    LinkTable m_lines;
    LinkTable m_machines;
    QHash<QString, QStringList> m_above; // areas by the one below them
};

// The area and all below it, each once.
QStringList withAreasBelow(const QString &line) {
    const auto children = LiLi::Children();
    // The area itself comes first; lostWith relies on that position.
    QStringList lines{line};
    for (qsizetype i = 0; i < lines.size(); ++i)
        lines << without(children.value(lines[i].toUpper()), lines);
    return lines;
}

QStringList machinesIn(const QStringList &lines, const QHash<QString, QStringList> &machinesOf) {
    QStringList machines;
    for (const QString &line : lines)
        machines << machinesOf.value(line.toUpper());
    // A machine may stand in several of these areas.
    machines.removeDuplicates();
    return machines;
}

void giveBranch(Assignment &assignment, const QString &id, const QStringList &branch,
                const QStringList &machines) {
    for (const QString &area : branch)
        assignment.giveLine(id, area);
    // No areas are passed, since the branch that contains these machines has just been given.
    for (const QString &machine : machines)
        assignment.giveMachine(id, machine, {});
}

// Of an area and those below it, the ones that go with it.
QStringList lostWith(const QStringList &branch, const QString &id, const Assignment &assignment) {
    // Starts from the assumption that the whole branch is lost, then saves what has another way.
    // Take A with B inside, C inside B, and B also in a held area X: B is saved through X, then C
    // through B, and only A is lost. Index 0 is never tested, because that area is the one being
    // taken.
    QStringList lost = branch;
    for (qsizetype i = 1; i < lost.size();) {
        if (!assignment.isReachedWithout(lost, id, lost[i])) {
            ++i;
            continue;
        }
        lost.removeAt(i);
        // Starting over is needed because an area tested earlier may stand in the one just saved.
        // It ends, since the list gets shorter each time.
        i = 1; // what stands in it stays, too
    }
    return lost;
}

// Throws when the database doesn't answer.
template <typename Share>
bool shareWithBoth(const Share &share, QString *error) {
    // The outer transaction joins both kinds, so that persons don't keep a change that failed for
    // terminals.
    return runInTransaction([&] { return share(AssignedTo::Persons) && share(AssignedTo::Devices); }, error);
}

bool saveLines(AssignedTo kind, const Choice &holders, const QString &line, QString *error) {
    const QStringList added = holders.added();
    const QStringList removed = holders.removed();
    if (added.isEmpty() && removed.isEmpty())
        return true;
    const QStringList branch = withAreasBelow(line);
    // Without an answer the branch would hold only the area itself, and everything below it would
    // be missed.
    requireAnswer();
    const auto machinesOf = related("LiMa", "Id_Line", "Id_Mach");
    requireAnswer();
    const QStringList machines = machinesIn(branch, machinesOf);
    Assignment assignment(kind, machines);

    Progress progress;
    double done = 0;
    const auto written = [&] {
        // Counts one step per holder, shown before its write: with three added and one removed,
        // the first step shows 0.25. Holders are written one by one, and a failure skips those
        // that follow.
        progress.show(++done / double(added.size() + removed.size()));
        return assignment.write(error);
    };
    for (const QString &id : added) {
        giveBranch(assignment, id, branch, machines);
        if (!written())
            return false;
    }
    for (const QString &id : removed) {
        // The areas must go first, because the next line asks which ones the holder still has. A
        // machine that also stands in one of those is kept; the other machines of the branch are
        // taken.
        assignment.takeLines(id, lostWith(branch, id, assignment));
        const QStringList kept = machinesIn(assignment.lines().secondsOf(id), machinesOf);
        assignment.takeMachines(id, without(machines, kept));
        if (!written())
            return false;
    }
    return true;
}

} // namespace

QStringList Choice::added() const {
    return without(chosen, before);
}

QStringList Choice::removed() const {
    // Only what was offered can be deselected. With A, B and C before, A, B and D offered, and A
    // and D chosen, D is added and B removed; C stays, since it was not among the choices.
    return without(without(before, chosen), without(before, offered));
}

bool SaveDeviceLines(AssignedTo kind, const Choice &holders, const QString &line, QString *error) {
    try {
        return saveLines(kind, holders, line, error);
    } catch (const RunTimeError &failure) { // no answer
        if (error)
            *error = QString::fromUtf8(failure.what());
        return false;
    }
}

bool SaveMachineAssignments(AssignedTo kind, const Choice &holders, const QString &machine, QString *error) {
    return runInTransaction(
        [&] {
            Assignment assignment(kind, {machine});
            // A new holder who has none of these areas gets the first one and the way up to it.
            // Taking the machine away leaves the holder's areas as they are.
            const QStringList areas = links::firstsOf(links::tableOf<LiMa>(), machine);
            requireAnswer();
            for (const QString &id : holders.added())
                assignment.giveMachine(id, machine, areas);
            for (const QString &id : holders.removed())
                assignment.takeMachines(id, {machine});
            return assignment.write(error);
        },
        error);
}

bool ShareMachines(const QString &line, const QStringList &machines, QString *error) {
    const auto share = [&](AssignedTo kind) {
        Assignment assignment(kind, machines);
        // Read before anything is given. Otherwise a person who gets the area only because of one
        // machine would count as its holder and receive the other machines as well.
        const QStringList ofLine = assignment.lines().firstsOf(line);
        for (const QString &machine : machines) {
            for (const QString &id : assignment.machines().firstsOf(machine))
                assignment.giveLine(id, line);
            for (const QString &id : ofLine)
                assignment.giveMachine(id, machine, {});
        }
        return assignment.write(error);
    };
    return machines.isEmpty() || shareWithBoth(share, error);
}

// Whoever has chosen among what is in the moved area keeps that choice.
bool ShareAreas(const QString &line, const QStringList &areas, QString *error) {
    const auto share = [&](AssignedTo kind) {
        // Read anew for persons and for terminals, as this runs once for each kind.
        const auto machinesOf = related("LiMa", "Id_Line", "Id_Mach");
        QStringList contents;
        for (const QString &area : areas)
            contents << withAreasBelow(area);
        Assignment assignment(kind, machinesIn(contents, machinesOf));
        // As in ShareMachines, only those who held the area before the change receive what is
        // moved into it.
        const QStringList ofLine = assignment.lines().firstsOf(line);
        for (const QString &area : areas) {
            const QStringList holders = assignment.lines().firstsOf(area);
            for (const QString &id : holders)
                assignment.giveLine(id, line);
            const QStringList branch = withAreasBelow(area);
            // Holders of the upper area who lack the moved one get its whole branch with the
            // machines. Those who had it already are left out, so nothing they lack below it is
            // forced on them.
            for (const QString &id : without(ofLine, holders))
                giveBranch(assignment, id, branch, machinesIn(branch, machinesOf));
        }
        return assignment.write(error);
    };
    return areas.isEmpty() || shareWithBoth(share, error);
}

bool OpenWays(const QStringList &lines, QString *error) {
    const auto open = [&](AssignedTo kind) {
        Assignment assignment(kind, {});
        // Areas further up are included, since their holders may also have lost the way. openWay
        // is called directly because giveLine would do nothing for an area that is already held.
        for (const QString &line : assignment.withAreasAbove(lines)) {
            for (const QString &id : assignment.lines().firstsOf(line))
                assignment.openWay(id, line);
        }
        return assignment.write(error);
    };
    return lines.isEmpty() || shareWithBoth(open, error);
}

// What stands in those areas is reached by any of them, or from the top.
static void addWay(QStringList &lines, const QStringList &areas) {
    // The same rule as Assignment::openWay, for a plain list: nothing is added if one of the areas
    // is at the top or already listed.
    if (!areas.isEmpty() && !areas.contains(top) && !hasAny(lines, areas))
        lines << areas.first();
}

static void openWays(QStringList &lines, qsizetype first, const QHash<QString, QStringList> &above) {
    // Added areas land at the end of the list and are reached by the same loop, which so climbs to
    // the top. Those before first are not looked at.
    for (qsizetype i = first; i < lines.size(); ++i)
        addWay(lines, above.value(lines[i].toUpper()));
}

QStringList WithWays(QStringList lines) {
    const auto below = LiLi::AllAreas();
    const auto above = areasAbove();
    // Walks a copy, because the list grows inside the loop.
    for (const QString &line : QStringList(lines)) {
        QStringList contents{line};
        for (qsizetype i = 0; i < contents.size(); ++i)
            contents << without(below.value(contents[i].toUpper()), contents);
        // The area itself must go, or the test below would always find it. If A contains B and C,
        // a list of A alone becomes A, B, C, while A and B stay as they are: a choice made inside
        // an area is respected.
        contents.removeFirst();
        if (!hasAny(lines, contents))
            lines += contents;
    }
    openWays(lines, 0, above);
    lines.sort();
    return lines;
}

QStringList WithWaysTo(const QStringList &machines, QStringList lines) {
    const auto areasOf = related("LiMa", "Id_Mach", "Id_Line");
    const qsizetype former = lines.size();
    for (const QString &machine : machines)
        addWay(lines, areasOf.value(machine.toUpper()));
    // Nothing was added, so the list goes back in its own order, unsorted, and the links between
    // areas need not be read.
    if (lines.size() == former)
        return lines;
    // Only the areas just added need a way; the former ones are taken as they are.
    openWays(lines, former, areasAbove());
    lines.sort();
    return lines;
}

} // namespace modMain
