/*
 * Builds the list of areas and machines that a person sees at a terminal, entirely in the
 * constructor. It first reads the rights and the plant's links into sets and hashes, then walks
 * down from the wanted area and appends entries. A parent is appended before what it contains, and
 * paths grow by a bar and an id at each step. The order of the steps in the constructor matters,
 * since the walk relies on the rights being narrowed already.
 */
#include "data/area/VisiblePlant.h"

#include "core/db/valuesByKey.h"
#include "data/people/Pers.h"

using namespace Qt::StringLiterals;

namespace {

QSet<QString> values(const char *table, const char *column, const QString &wanted, const char *value) {
    const QStringList found = columnTexts(
        {.table = QLatin1String(table), .where = QLatin1String(column) + u'=' + sqlText(wanted)}, value);
    return {found.begin(), found.end()};
}

} // namespace

VisiblePlant::VisiblePlant(const QString &area, bool isRecursive, const QString &person,
                           const QString &device)
    : m_isRecursive(isRecursive), m_areas(values("PeLi", "Id_Pers", person, "Id_Line")),
      m_machines(values("PeMa", "Id_Pers", person, "Id_Mach")),
      m_below(valuesByKey({.table = u"LiLi"_s}, "Id_Line1", "Id_Line2")),
      m_machinesOf(valuesByKey({.table = u"LiMa"_s,
                                .fields = u"z9lima.Id_Line,z9lima.Id_Mach"_s,
                                .join1 = u"Mach"_s,
                                .whereJoin1 = u"z9lima.Id_Mach=z9mach.Id"_s,
                                .orderBy = u"z9mach.Order,z9mach.Id"_s},
                               "Id_Line", "Id_Mach")) {
    // Must be noted before the terminal's rights and the archive narrow the set: a person whose
    // areas all drop out still counts as one who was given areas.
    m_hasAreas = !m_areas.isEmpty();
    // Supervisors keep all their own rights, whatever the terminal is assigned to.
    if (!CurrentPerson().HasRole(Pers::Supervisor)) {
        m_areas.intersect(values("DeLi", "Id_Devi", device, "Id_Line"));
        m_machines.intersect(values("DeMa", "Id_Devi", device, "Id_Mach"));
    }
    // An archived area also closes the way to what stands below it, unless another way leads
    // there.
    m_areas -= values("Line", "Archived", u"1"_s, "Id");
    if (area.isEmpty())
        addTop();
    else if (area == noArea())
        addMachines(machinesWithoutArea(), u'|' + noArea());
    else if (m_areas.contains(area))
        addBelow(area, pathTo(area));
}

void VisiblePlant::addTop() {
    addBelow(u"*"_s, {});
    const QStringList others = machinesWithoutArea();
    if (others.isEmpty())
        return;
    // With no areas to show, the machines stand directly at the top instead of below a single
    // extra node.
    if (m_entries.isEmpty())
        return addMachines(others, {});
    m_entries.append({{}, noArea(), Area});
    if (m_isRecursive)
        addMachines(others, u'|' + noArea());
}

void VisiblePlant::addBelow(const QString &area, const QString &path) {
    for (const QString &inner : m_below.value(area)) {
        // Links between areas may form a circle. With path |A|B, an inner A is skipped, which ends
        // the recursion.
        const bool isCircle = path.split(u'|').contains(inner);
        if (!m_areas.contains(inner) || isCircle || leadsToNothing(inner))
            continue;
        m_entries.append({path, inner, Area});
        if (m_isRecursive)
            addBelow(inner, path + u'|' + inner);
    }
    addMachines(m_machinesOf.value(area), path);
}

// There are machines, but none that may be seen. Who administrates the plant finds all areas.
bool VisiblePlant::leadsToNothing(const QString &area) const {
    // An area without any machines, even further down, stays visible.
    const QSet<QString> machines = machinesIn(area);
    return !machines.isEmpty() && !machines.intersects(m_machines) && !CurrentPerson().IsAdmin();
}

// The set around is passed by value, so it holds only the areas on the present way down. That
// stops circles, while an area with two parents is still counted below both.
QSet<QString> VisiblePlant::machinesIn(const QString &area, QSet<QString> around) const {
    const QStringList own = m_machinesOf.value(area);
    QSet<QString> machines(own.begin(), own.end());
    around.insert(area);
    for (const QString &inner : m_below.value(area)) {
        if (!around.contains(inner))
            machines.unite(machinesIn(inner, around));
    }
    return machines;
}

void VisiblePlant::addMachines(const QStringList &machines, const QString &path) {
    for (const QString &machine : machines) {
        if (m_machines.contains(machine))
            m_entries.append({path, machine, Machine});
    }
}

QStringList VisiblePlant::machinesWithoutArea() const {
    QSet<QString> inAreas;
    for (const QStringList &machines : m_machinesOf) {
        if (m_hasAreas) // who was given machines alone finds them at the top
            inAreas.unite({machines.begin(), machines.end()});
    }
    QStringList machines = columnTexts({.table = u"Mach"_s, .orderBy = u"`Order`,Id"_s}, "Id");
    // Machines keep the order of the query; only those not permitted or already found in an area
    // drop out.
    machines.removeIf(
        [&](const QString &machine) { return !m_machines.contains(machine) || inAreas.contains(machine); });
    return machines;
}

// One way that leads there from the top.
QString VisiblePlant::pathTo(const QString &area) const {
    // Climbs from the area by putting one parent at a time in front, until only the top is left
    // above. For C in B in A the result is |A|B|C. Parents already on the way are passed over, so
    // a circle can't keep it climbing.
    QStringList way{area};
    const auto parentOfFirst = [&] {
        for (auto parent = m_below.begin(); parent != m_below.end(); ++parent) {
            if (parent.key() != u"*" && parent->contains(way.first()) && !way.contains(parent.key()))
                return parent.key();
        }
        return QString();
    };
    for (QString parent = parentOfFirst(); !parent.isEmpty(); parent = parentOfFirst())
        way.prepend(parent);
    return u'|' + way.join(u'|');
}
