#include "data/area/PeMa.h"

#include "comm/VarnekCom.h"
#include "core/db/runInTransaction.h"
#include "core/db/valuesByKey.h"
#include "data/machine/Mach.h"

using namespace Qt::StringLiterals;

QHash<QString, QStringList> PeMa::MachinesByPerson(const QString &person) {
    return valuesByKey({.table = u"PeMa"_s,
                        .fields = u"z9pema.Id_Pers,z9pema.Id_Mach"_s,
                        .where = person.isEmpty() ? QString() : u"z9pema.Id_Pers="_s + sqlText(person),
                        .join1 = u"Mach"_s,
                        .whereJoin1 = u"z9pema.Id_Mach=z9mach.Id"_s,
                        .orderBy = u"z9mach.`Order`,z9mach.Id"_s},
                       "Id_Pers", "Id_Mach");
}

bool PeMa::Update(const QString &person, const QString &areas, const QString &machines) {
    // Read before the person's own relations go: they may be the ones that are asked for.
    QStringList wanted = machines.split(u',', Qt::SkipEmptyParts);
    if (wanted.isEmpty() && !areas.isEmpty())
        wanted = Mach::LoadIds(false, areas);
    return runInTransaction([&] {
        return DeleteByPers(person, u"*"_s) &&
               std::all_of(wanted.begin(), wanted.end(), [&](const QString &machine) {
                   return VarnekCom::SendChange(u"New PeMa "_s + machine,
                                                ChangeRecord::insert(u"PeMa"_s).key(person).key(machine));
               });
    });
}

bool PeMa::DeleteByPers(const QString &persons, const QString &machines) {
    for (const QString &person : persons.split(u',', Qt::SkipEmptyParts)) {
        for (const QString &machine : machines.split(u',', Qt::SkipEmptyParts)) {
            ChangeRecord change = ChangeRecord::remove(u"PeMa"_s).where(u"Id_Pers"_s, person);
            if (machine != u"*")
                change.where(u"Id_Mach"_s, machine);
            if (!VarnekCom::SendChange(u"D PeMa"_s, change))
                return false;
        }
    }
    return true;
}
