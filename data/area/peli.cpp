#include "data/area/peli.h"

#include "comm/VarnekCom.h"
#include "core/db/runInTransaction.h"
#include "core/db/valuesByKey.h"
#include "data/modMain.h"
#include "data/people/Pers.h"

using namespace Qt::StringLiterals;

namespace {

EdbQuery linesOf(const QString &person) {
    return {.table = u"PeLi"_s,
            .fields = u"z9peli.Id_Pers,z9peli.Id_Line"_s,
            .where = person.isEmpty() ? QString() : u"z9peli.Id_Pers="_s + sqlText(person)};
}

} // namespace

QHash<QString, QStringList> peli::LinesByPerson(const QString &person) {
    return valuesByKey(linesOf(person), "Id_Pers", "Id_Line");
}

QHash<QString, QStringList> peli::VisibleLinesByPerson(const QString &person) {
    const Pers &viewer = CurrentPerson();
    if (viewer.CanSeeAllResources())
        return LinesByPerson(person);
    EdbQuery query = linesOf(person);
    query.join1 = u"PeMa"_s;
    query.whereJoin1 = modMain::GetPersonMachineFilter(false, viewer.Id);
    query.join2 = u"Pers"_s;
    query.whereJoin2 = u"z9pema.Id_Pers=z9pers.Id AND z9peli.Id_Pers=z9pema.Id_Pers"_s;
    return valuesByKey(query, "Id_Pers", "Id_Line");
}

QList<peli> peli::LoadByLine(const QString &line) {
    return record::load<peli>({.table = u"PeLi"_s, .where = u"Id_Line="_s + sqlText(line)});
}

bool peli::UpdateLines(const QString &person, const QString &lines) {
    const QString &viewer = CurrentPerson().Id;
    const QStringList wanted =
        lines.isEmpty() ? LinesByPerson(viewer).value(viewer) : lines.split(u',', Qt::SkipEmptyParts);
    QStringList left = LoadLineByPers(person);
    return runInTransaction([&] {
        for (const QString &line : wanted) {
            left.removeAll(line);
            // Inserting a pair that exists changes nothing: its roles stay.
            if (!VarnekCom::SendChange(u"New PeLi "_s + line,
                                       ChangeRecord::insert(u"PeLi"_s).key(person).key(line)))
                return false;
        }
        return left.isEmpty() || Delete(person, left.join(u','));
    });
}

bool peli::Delete(const QString &persons, const QString &lines) {
    const QString all = u"*"_s;
    for (const QString &person : persons.split(u',', Qt::SkipEmptyParts)) {
        for (const QString &line : lines.split(u',', Qt::SkipEmptyParts)) {
            ChangeRecord change = ChangeRecord::remove(u"PeLi"_s);
            if (person != all)
                change.where(u"Id_Pers"_s, person);
            if (line != all)
                change.where(u"Id_Line"_s, line);
            if (person == all && line == all)
                change.wholeTable();
            if (!VarnekCom::SendChange(u"D PeLi"_s, change))
                return false;
        }
    }
    return true;
}
