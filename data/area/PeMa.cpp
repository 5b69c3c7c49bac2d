/*
 * Reads and changes the links between persons and machines. The queries join a second table, so
 * that a link counts only if its machine exists or its person's account is still valid. The
 * changes go through the links helpers, which learn the table and its two columns from the shared
 * relations value; the person is the first column, the machine the second.
 */
#include "data/area/PeMa.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/db/valuesByKey.h"
#include "data/area/links.h"
#include "data/machine/Mach.h"

using namespace Qt::StringLiterals;

namespace {

const links::Table relations = links::tableOf<PeMa>();

} // namespace

// An empty person leaves the condition out and so gives the links of all persons.
QHash<QString, QStringList> PeMa::MachinesByPerson(const QString &person) {
    return valuesByKey({.table = u"PeMa"_s,
                        .fields = u"z9pema.Id_Pers,z9pema.Id_Mach"_s,
                        .where = person.isEmpty() ? QString() : u"z9pema.Id_Pers="_s + sqlText(person),
                        .join1 = u"Mach"_s,
                        .whereJoin1 = u"z9pema.Id_Mach=z9mach.Id"_s,
                        .orderBy = u"z9mach.`Order`,z9mach.Id"_s},
                       "Id_Pers", "Id_Mach");
}

// Stamps are compared as text. An empty Expire means no end, and an account that ends exactly now
// is already left out.
QStringList PeMa::LoadByProc(const QString &machine) {
    return columnTexts({.table = u"PeMa"_s,
                        .fields = u"z9pema.Id_Pers"_s,
                        .where = u"z9pema.Id_Mach="_s + sqlText(machine),
                        .join1 = u"Pers"_s,
                        .whereJoin1 = u"z9pema.Id_Pers=z9pers.Id AND (z9pers.Expire='' OR z9pers.Expire>"_s +
                                      sqlText(VarnekUtiCommon::GetNowStamp()) + u')'},
                       "Id_Pers");
}

bool PeMa::RelationExists(const QString &person, const QString &machine) {
    return bool(EdbRows(
        {.table = u"PeMa"_s,
         .fields = u"z9pema.Id_Mach"_s,
         .where = u"z9pema.Id_Pers="_s + sqlText(person) + u" AND z9pema.Id_Mach="_s + sqlText(machine),
         .join1 = u"Mach"_s,
         .whereJoin1 = u"z9pema.Id_Mach=z9mach.Id"_s,
         .limit = 1}));
}

bool PeMa::Update(const QString &person, const QString &areas, const QString &machines) {
    return runInTransaction([&] {
        // Read before the person's own relations go: they may be the ones that are asked for.
        QStringList wanted = links::ids(machines);
        // The areas count only when no machines are named. If both lists are empty, wanted stays
        // empty and the person is left without machines. A failed read would look just the same,
        // so requireAnswer stops the change before anything is replaced.
        if (wanted.isEmpty() && !areas.isEmpty()) {
            wanted = Mach::LoadIds(false, areas);
            requireAnswer();
        }
        return links::replace(relations, person, wanted);
    });
}

bool PeMa::Create(const QString &persons, const QString &machines, QString *error) {
    return links::addMissing(relations, links::ids(persons), links::ids(machines), error);
}

bool PeMa::DeleteByPers(const QString &persons, const QString &machines) {
    return links::remove(relations, links::ids(persons), links::ids(machines));
}

bool PeMa::DeleteByMach(const QString &machine) {
    return links::removeSecond(relations, machine);
}
