/*
 * Loads consumption types, as a list that the object keeps or singly by id, and finds the types
 * for which owners have limits. The questions about one type each load its record anew and don't
 * touch the kept list. Cost types are taken out of a list of ids according to the role of the
 * current person.
 */
#include "data/consumption/ConsTypeSet.h"

#include "core/db/keyRange.h"
#include "data/people/Pers.h"

using namespace Qt::StringLiterals;

QStringList ConsTypeSet::LoadConsTypes(bool onlyIds) {
    m_types = record::load<ConsType>({.table = u"CoTy"_s});
    QStringList rows;
    for (const ConsType &type : std::as_const(m_types))
        rows << (onlyIds ? type.Id : type.ToString());
    return rows;
}

QStringList ConsTypeSet::LoadConsTypesDesc() {
    QStringList rows;
    // Called for m_types, which it refills; the ids it returns aren't needed.
    LoadConsTypes(true);
    for (const ConsType &type : std::as_const(m_types))
        rows << type.Id + u'-' + type.Desc + u'\t';
    return rows;
}

ConsType ConsTypeSet::LoadById(const QString &id) {
    ConsType type;
    record::loadById(id, type);
    return type;
}

QString ConsTypeSet::UnitFromCoTy(const QString &id) {
    return LoadById(id).Id_Unit;
}

bool ConsTypeSet::IsAuthomatic(const QString &id) {
    return LoadById(id).Auto != 0;
}

bool ConsTypeSet::IsACostType(const QString &id) {
    const ConsType type = LoadById(id);
    // An id that differs from the stored one in letter case gives false.
    return type.Id == id && type.Cost != 0;
}

QStringList ConsTypeSet::RelatedTo(const QList<std::pair<QString, QString>> &owners) {
    QStringList types;
    for (const auto &[table, beginning] : owners) {
        // The type is the last part but one of the key, counted from the end so that a dash in the
        // owner does no harm: IM03-KWH-20240101 gives KWH.
        for (EdbRows rows({.table = table, .fields = u"Id"_s, .where = keyBegins(beginning)}); rows;
             rows.next())
            types << rows.text("Id").section(u'-', -2, -2);
    }
    types.removeDuplicates();
    types.sort();
    LeaveOutCosts(types);
    return types;
}

void ConsTypeSet::LeaveOutCosts(QStringList &types) {
    // An empty list needs no query.
    if (types.isEmpty() || CurrentPerson().HasRole(Pers::SeesAllConsumptionCost))
        return;
    for (const QString &cost : columnTexts({.table = u"CoTy"_s, .fields = u"Id"_s, .where = u"Cost<>0"_s}))
        types.removeAll(cost);
}
