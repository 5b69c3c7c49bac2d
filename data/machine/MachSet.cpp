#include "data/machine/MachSet.h"

#include "data/machine/MacsSet.h"

using namespace Qt::StringLiterals;

namespace {

QString withIds(const QStringList &ids) {
    return u"Id IN ("_s + sqlTextList(ids) + u')';
}

template <typename Row>
QHash<QString, Row> byMachine(const QList<Row> &rows) {
    QHash<QString, Row> found;
    for (const Row &row : rows)
        found.insert(row.Id.toUpper(), row);
    return found;
}

} // namespace

QList<Mach> MachSet::LoadByIds(const QStringList &ids, bool loadOee, bool loadState) {
    QList<Mach> machines = record::load<Mach>({.table = u"Mach"_s, .where = withIds(ids)});
    const auto figures =
        byMachine(loadOee ? record::load<Oees>({.table = u"OEEs"_s, .where = withIds(ids)}) : QList<Oees>());
    const auto states = byMachine(loadState ? MacsSet::LoadByIds(ids) : QList<Macs>());
    for (Mach &machine : machines) {
        machine.OEE = figures.value(machine.Id.toUpper());
        machine.State = states.value(machine.Id.toUpper());
    }
    return machines;
}

MachSet::Assignment MachSet::LoadForAssignment(const QString &line, bool withOrders) {
    Assignment list;
    for (const QString &machine : Mach::LoadFiltered(line, {.addDescription = true})) {
        list.ids << machine.section(u'-', 0, 0);
        list.descriptions << machine.section(u'-', 1);
    }
    const auto states = byMachine(withOrders ? MacsSet::LoadByIds(list.ids) : QList<Macs>());
    for (const QString &id : list.ids)
        list.orders << states.value(id.toUpper()).PN;
    return list;
}
