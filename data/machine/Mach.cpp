#include "data/machine/Mach.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/system/ProgramState.h"
#include "data/people/Pers.h"

using namespace Qt::StringLiterals;

namespace {

const QString allColumns = u"z9mach.*"_s;

QString orderText(const Mach &machine) {
    return QString::number(machine.Order).rightJustified(5, u'0');
}

// Lists begin with the order, and the address of the image stands behind its name.
QStringList asListed(QStringList columns, const QString &imageAddress) {
    columns.move(1, 0);
    columns.insert(columns.size() - 1, imageAddress);
    return columns;
}

} // namespace

EdbQuery Mach::OfPerson(EdbQuery query) {
    query.join1 = u"PeMa"_s;
    query.whereJoin1 = u"Id_Pers="_s + sqlText(program().person.Id) + u" AND Id_Mach=Id"_s;
    return query;
}

QString Mach::Properties(bool extended) {
    QStringList names = asListed(record::properties<Mach>().split(u'\t'), u"imgurl"_s);
    if (extended)
        names << u"color"_s << u"label"_s << u"tooltip"_s << u"oee"_s << u"state"_s;
    return names.join(u'\t');
}

bool Mach::GetRecord(const QString &id) {
    const EdbRows rows(
        OfPerson({.table = u"Mach"_s, .fields = allColumns, .where = u"Id="_s + sqlText(id), .limit = 1}));
    return rows && record::read(rows.number(), *this);
}

QStringList Mach::Load(bool filtered, bool filteredByUser, const QString &id) {
    const QStringList shown =
        filtered ? LoadFiltered({}, {.inDepth = true, .ignoreLineAndLoadAll = true}) : QStringList();
    const EdbQuery all = {
        .table = u"Mach"_s, .fields = allColumns, .where = id.isEmpty() ? QString() : u"Id="_s + sqlText(id)};
    QStringList rows;
    for (const Mach &machine : record::load<Mach>(filteredByUser ? OfPerson(all) : all)) {
        if (filtered && !shown.contains(machine.Id))
            continue;
        QStringList fields = record::texts(machine, record::Numbers::Regional);
        fields[1] = orderText(machine);
        rows << asListed(fields, machine.ImgURL()).join(u'\t');
    }
    return rows;
}

QStringList Mach::LoadIdDesc(bool userIsNotSuperAdmin) {
    const EdbQuery all = {.table = u"Mach"_s, .fields = u"Id,z9mach.Desc,z9mach.Order"_s};
    QStringList rows;
    for (const Mach &machine : record::load<Mach>(userIsNotSuperAdmin ? OfPerson(all) : all))
        rows << machine.Id + u'\t' + machine.Desc + u'\t' + orderText(machine) + u'\t';
    return rows;
}

QStringList Mach::LoadIds(bool superAdmin, const QString &filterAreas, int baseline) {
    EdbQuery query = {.table = u"Mach"_s, .fields = u"Id"_s, .baseline = baseline};
    if (!filterAreas.isEmpty()) {
        query.where = u"Id IN (SELECT z9lima.Id_Mach FROM z9lima WHERE z9lima.Id_Line IN ("_s +
                      sqlTextList(filterAreas.split(u',')) + u"))"_s;
        if (!VarnekUtiCommon::IsBitSet(program().person.Roles, Pers::SuperAdministrator))
            superAdmin = false;
    }
    QStringList ids = columnTexts(superAdmin ? query : OfPerson(query));
    ids.sort();
    return ids;
}

QList<Mach> Mach::LoadWithStates(const QStringList &ids) {
    const QString chosen = ids.isEmpty() ? QString() : u" WHERE m.Id IN ("_s + sqlTextList(ids) + u')';
    const auto rows = edb().query(u"SELECT m.*,s.* FROM z9mach m LEFT JOIN z9macs s ON s.Id=m.Id"_s + chosen +
                                  u" ORDER BY m.`Order`,m.Id"_s);
    QList<Mach> machines;
    for (int row = 0; rows && row < rows->rowCount(); ++row) {
        Mach next;
        // A machine without a state row keeps an empty state.
        if (record::readJoined(*rows, row, 0, next)) {
            record::readJoined(*rows, row, int(record::columnCount<Mach>), next.State);
            machines.append(next);
        }
    }
    return machines;
}
