#include "data/machine/MachSet.h"

#include "data/machine/MacsSet.h"
#include "data/recordsById.h"

using namespace Qt::StringLiterals;

QList<Mach> MachSet::LoadByIds(const QStringList &ids, bool loadOee, bool loadState) {
    QList<Mach> machines =
        record::load<Mach>({.table = u"Mach"_s, .where = u"Id IN ("_s + sqlTextList(ids) + u')'});
    const auto figures = record::loadByIds<Oees>(loadOee ? ids : QStringList());
    const auto states = record::byId(loadState ? MacsSet::LoadByIds(ids) : QList<Macs>());
    for (Mach &machine : machines) {
        machine.OEE = figures.value(machine.Id.toUpper());
        machine.State = states.value(machine.Id.toUpper());
    }
    return machines;
}

MachSet::Assignment MachSet::LoadForAssignment(const QString &line, bool withOrders) {
    Assignment list{.ids = Mach::LoadFiltered(line, {})};
    const QStringList described = Mach::LoadFiltered(line, {.addDescription = true});
    for (qsizetype i = 0; i < list.ids.size(); ++i)
        list.descriptions << described.value(i).mid(list.ids[i].size() + 1); // an id may hold a "-"
    const auto states = record::byId(withOrders ? MacsSet::LoadByIds(list.ids) : QList<Macs>());
    for (const QString &id : list.ids)
        list.orders << states.value(id.toUpper()).PN;
    return list;
}
