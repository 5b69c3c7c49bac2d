/*
 * Reads areas in two stages: first their rows, then in Read the members, fetched together for all
 * areas of machines and together for all areas of areas. A missing answer is thrown in between, so
 * that a failed query can't pass for an area without members; the loaders that go through
 * readOrNothing turn it into an empty result. OfPerson adds the limit to a person's areas, and
 * queries that don't pass through it have no such limit here.
 */
#include "data/area/LineSet.h"

#include "core/db/requireAnswer.h"
#include "core/system/ProgramState.h"
#include "data/area/LiLi.h"
#include "data/area/LiMa.h"
#include "data/area/LinsSet.h"
#include "data/recordsById.h"

using namespace Qt::StringLiterals;

namespace {

QStringList idsOf(const QList<Line> &lines, bool ofMachines) {
    QStringList ids;
    for (const Line &line : lines) {
        if ((line.eType == Line::OfMachines) == ofMachines)
            ids << line.Id;
    }
    return ids;
}

// Elements keeps the order of the relations. Should several of them represent, the last one wins;
// with none, Represent isn't touched.
void setMachines(Line &line, const QList<LiMa> &relations) {
    QStringList machines;
    for (const LiMa &relation : relations) {
        machines << relation.Id_Mach;
        if (relation.IsRepresent == 1)
            line.Represent = relation.Id_Mach;
    }
    line.Elements = machines.join(u',');
}

void readMembers(QList<Line> &lines) {
    QHash<QString, QList<LiMa>> machines;
    if (const QStringList ids = idsOf(lines, true); !ids.isEmpty())
        machines = LiMa::Machines(ids);
    requireAnswer();
    QHash<QString, QStringList> children;
    if (const QStringList ids = idsOf(lines, false); !ids.isEmpty())
        children = LiLi::Children(ids);
    requireAnswer();
    // Both hashes have upper-case keys: the members of "Hall1" are found under "HALL1". An area
    // without relations gets an empty list.
    for (Line &line : lines) {
        if (line.eType == Line::OfMachines)
            setMachines(line, machines.value(line.Id.toUpper()));
        else
            line.Elements = children.value(line.Id.toUpper()).join(u',');
    }
}

QList<Line> readOrNothing(const EdbQuery &query) {
    try {
        return LineSet::Read(query);
    } catch (const RunTimeError &) {
        return {};
    }
}

} // namespace

// Takes over the first join of the query, so the one passed in must not use it; its other
// conditions stay. With PeLi joined, columns that both tables have need the prefix z9line.
EdbQuery LineSet::OfPerson(EdbQuery query, const QString &person) {
    query.join1 = u"PeLi"_s;
    query.whereJoin1 = u"z9peli.Id_Pers="_s + sqlText(person) + u" AND z9peli.Id_Line=z9line.Id"_s;
    return query;
}

QList<Line> LineSet::Read(const EdbQuery &query) {
    QList<Line> lines = record::load<Line>(query);
    requireAnswer();
    readMembers(lines);
    return lines;
}

QStringList LineSet::LoadIds(bool superAdmin) {
    const EdbQuery all = {.table = u"Line"_s, .fields = u"z9line.Id"_s};
    QStringList ids = columnTexts(superAdmin ? all : OfPerson(all, program().person.Id));
    ids.sort();
    return ids;
}

QStringList LineSet::Load(const QString &person, bool onlyNotArchived, bool onlyAreasOfProcesses) {
    QStringList conditions;
    if (onlyNotArchived)
        conditions << u"Archived=0"_s;
    if (onlyAreasOfProcesses)
        conditions << u"eType=0"_s;
    const EdbQuery all = {.table = u"Line"_s, .fields = u"z9line.*"_s, .where = conditions.join(u" AND "_s)};
    QStringList texts;
    for (const Line &line : readOrNothing(person.isEmpty() ? all : OfPerson(all, person)))
        texts << line.ToStr();
    // Sorts the finished texts. As each begins with the id, that is the order of ids, and it is
    // case-sensitive.
    texts.sort();
    return texts;
}

bool LineSet::LoadById(const QString &id, Line &line) {
    const QList<Line> found = readOrNothing(OfPerson(
        {.table = u"Line"_s, .fields = u"z9line.*"_s, .where = u"z9line.Id="_s + sqlText(id), .limit = 1},
        program().person.Id));
    if (found.isEmpty())
        return false;
    Line read = found.first();
    // The assignment below replaces the whole object, so what Read doesn't fill is carried over
    // first. Elements and Represent are missing here on purpose: they come fresh from the
    // database. Another member that is filled elsewhere has to be added to this list.
    read.VisColor = line.VisColor;
    read.VisLabel = line.VisLabel;
    read.OEE = line.OEE;
    read.State = line.State;
    read.Graphic = line.Graphic;
    line = read;
    return true;
}

QList<Line> LineSet::LoadByIds(const QStringList &ids, bool loadOee, bool loadState) {
    QList<Line> lines = readOrNothing({.table = u"Line"_s, .where = u"Id IN ("_s + sqlTextList(ids) + u')'});
    // Without loadOee an empty list of ids is passed, and each area then gets default figures,
    // just like one that has no row of its own. The states below work the same way.
    const auto figures = record::loadByIds<OeeL>(loadOee ? ids : QStringList());
    QHash<QString, Lins> states;
    if (loadState) {
        for (const Lins &row : LinsSet::LoadByIds(ids))
            states.insert(row.Id_Line.toUpper(), row);
    }
    for (Line &line : lines) {
        line.OEE = figures.value(line.Id.toUpper());
        line.State = states.value(line.Id.toUpper());
    }
    return lines;
}
