/*
 * Reads and changes the relations of persons to areas and the roles held in them. The queries are
 * put together from small parts: relationsOf picks a person or an area, and visible narrows the
 * result for somebody who can't see all resources. Lists of relations are changed through links,
 * while UpdateRoles writes the Roles column itself. OwnRoles answers from a kept copy as long as
 * person and change count stay the same and ForgetOwnRoles hasn't dropped it.
 */
#include "data/area/peli.h"

#include "comm/VarnekCom.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/db/valuesByKey.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/system/sides.h"
#include "data/area/LiLi.h"
#include "data/area/LineSet.h"
#include "data/area/links.h"
#include "data/people/Pers.h"
#include "data/people/rights.h"

using namespace Qt::StringLiterals;

namespace {

const links::Table relations = links::tableOf<peli>();

const EdbQuery everything = {.table = u"PeLi"_s, .fields = u"z9peli.Id_Pers,z9peli.Id_Line,z9peli.Roles"_s};

EdbQuery relationsOf(const QString &column, const QString &id) {
    EdbQuery query = everything;
    query.where = u"z9peli."_s + column + u'=' + sqlText(id);
    return query;
}

// Without a person: of everybody.
EdbQuery ofPerson(const QString &person) {
    return person.isEmpty() ? everything : relationsOf(u"Id_Pers"_s, person);
}

// Leaves the current person's own relations, if they belong to their machine.
EdbQuery onlyOwn(EdbQuery query) {
    query.join1 = u"PeMa"_s;
    query.whereJoin1 = modMain::GetPersonMachineFilter(false, CurrentPerson().Id);
    query.join2 = u"Pers"_s;
    // Ties the person of PeMa to that of PeLi; without it a matching machine row would let through
    // relations of other persons.
    query.whereJoin2 = u"z9pema.Id_Pers=z9pers.Id AND z9peli.Id_Pers=z9pema.Id_Pers"_s;
    return query;
}

EdbQuery visible(const EdbQuery &query) {
    return CurrentPerson().CanSeeAllResources() ? query : onlyOwn(query);
}

// Holds good only while both the person and the change count of PeLi are those of the reading.
struct KnownRoles {
    QString person;
    quint64 changes = 0;
    QHash<QString, qint64> byLine; // upper case
};
std::optional<KnownRoles> &knownRoles() {
    static sides::Own<std::optional<KnownRoles>> known;
    return *known;
}

// The areas below an area and then itself, each once.
void addBranch(const QString &line, const QHash<QString, QStringList> &children, QStringList &branch,
               QSet<QString> &visited) {
    // An area can be reached by several ways, which would list it twice; if it stood below itself,
    // the descent would never end.
    if (visited.contains(line.toUpper()))
        return;
    visited.insert(line.toUpper());
    for (const QString &child : children.value(line.toUpper()))
        addBranch(child, children, branch, visited);
    branch << line;
}

} // namespace

// --- Reading

QHash<QString, QStringList> peli::LinesByPerson(const QString &person) {
    return valuesByKey(ofPerson(person), "Id_Pers", "Id_Line");
}

QHash<QString, QStringList> peli::VisibleLinesByPerson(const QString &person) {
    return valuesByKey(visible(ofPerson(person)), "Id_Pers", "Id_Line");
}

QList<peli> peli::LoadByPers(const QString &person) {
    return record::load<peli>(visible(relationsOf(u"Id_Pers"_s, person)));
}

QList<peli> peli::LoadByLine(const QString &line) {
    return record::load<peli>(relationsOf(u"Id_Line"_s, line));
}

QStringList peli::LoadIdPersByLine(const QString &line) {
    const EdbQuery all = relationsOf(u"Id_Line"_s, line);
    const bool seesAll =
        CurrentPerson().CanSeeAllResources() || modMain::UserHasLineRole(Pers::Administrator, line);
    return columnTexts(seesAll ? all : onlyOwn(all), "Id_Pers");
}

bool peli::LoadLineRolesForPersId(const QString &person, const QString &line) {
    const EdbRows rows({.table = u"PeLi"_s,
                        .fields = u"Roles"_s,
                        .where = u"Id_Pers="_s + sqlText(person) + u" AND Id_Line="_s + sqlText(line)});
    if (!rows)
        return false;
    Roles = rows.bits("Roles");
    return true;
}

qint64 peli::OwnRoles(const QString &line) {
    const QString &person = program().person.Id;
    // Taken before the query: if a change is counted while the rows are read, the copy carries the
    // older number and the next call reads again.
    const quint64 changes = VarnecPDB::ChangesOf(u"PeLi"_s);
    std::optional<KnownRoles> &known = knownRoles();
    if (known && known->person == person && known->changes == changes)
        return known->byLine.value(line.toUpper());

    KnownRoles read = {person, changes, {}};
    EdbRows rows(relationsOf(u"Id_Pers"_s, person));
    // What a transaction sees may be rolled back.
    const bool keep = !rows.failed() && !edb().inTransaction();
    for (; rows; rows.next())
        read.byLine.insert(rows.text("Id_Line").toUpper(), rows.bits("Roles"));
    // An area without a relation gives 0.
    const qint64 roles = read.byLine.value(line.toUpper());
    // A result that may not be kept also drops the older copy, so the next call asks the database
    // again.
    known = keep ? std::optional(std::move(read)) : std::nullopt;
    return roles;
}

void peli::ForgetOwnRoles() {
    knownRoles().reset();
}

// --- Changes

bool peli::UpdateLines(const QString &person, const QString &lines) {
    return runInTransaction([&] {
        const QStringList present = LoadLineByPers(person);
        const QStringList wanted = lines.isEmpty() ? LineSet::LoadIds(false) : links::ids(lines);
        // A failed read looks like an empty list. With wanted empty by mistake, update would
        // remove every area in present, so the answers are checked before anything is written.
        requireAnswer();
        // present lists only what the current person may see, so relations hidden from them are
        // not removed.
        return links::update(relations, person, wanted, present);
    });
}

bool peli::UpdateRoles(const QString &person, const QString &line, qint64 former, qint64 now) {
    if (person.isEmpty() || line.isEmpty())
        return false;
    QStringList branch;
    QSet<QString> visited;
    addBranch(line, LiLi::Children(), branch, visited);
    const qint64 changed = former ^ now;
    return runInTransaction([&] {
        const QList<peli> present = record::load<peli>(relationsOf(u"Id_Pers"_s, person));
        requireAnswer();
        return std::ranges::all_of(present, [&](const peli &relation) {
            // Only bits that differ between former and now are taken from now. With former 5 and
            // now 6, changed is 3; roles of 9 keep 8 and get 2, which makes 10.
            const qint64 roles = (relation.Roles & ~changed) | (now & changed);
            // Relations that come out the same, or lie outside the branch, count as done without a
            // message. Areas of the branch that the person doesn't have get no new relation.
            return roles == relation.Roles || !branch.contains(relation.Id_Line, Qt::CaseInsensitive) ||
                   VarnekCom::SendChange(u"Upd PeLi "_s + person, ChangeRecord::update(u"PeLi"_s)
                                                                      .set(u"Roles"_s, roles)
                                                                      .where(u"Id_Pers"_s, person)
                                                                      .where(u"Id_Line"_s, relation.Id_Line));
        });
    });
}

bool peli::Create(const QString &persons, const QString &lines, QString *error) {
    return links::addMissing(relations, links::ids(persons), links::ids(lines), error);
}

bool peli::Delete(const QString &persons, const QString &lines, QString *error) {
    return links::remove(relations, links::ids(persons), links::ids(lines), error);
}
