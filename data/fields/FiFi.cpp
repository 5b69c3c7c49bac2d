#include "data/fields/FiFi.h"

using namespace Qt::StringLiterals;

void FiFi::LoadToCache(const QString &table) {
    m_cache = record::load<FieldRelation>({.table = table});
}

bool FiFi::Duplicated(const FieldRelation &relation) {
    const bool namesItself = relation.Var == relation.Var_Parent && relation.Val == relation.Val_Parent;
    if (m_cache.contains(relation) || namesItself)
        return true;
    m_cache.append(relation);
    return false;
}

QStringList FiFi::HierarchyVarArray() const {
    QStringList variables;
    for (const FieldRelation &relation : m_cache)
        variables << relation.Var;
    return variables;
}

QStringList FiFi::FilterUponHierarchy(const QString &definitions, const QString &parentVariable,
                                      const std::optional<QString> &parentValue,
                                      const QString &childVariable) {
    QString where = u"Var_Parent="_s + sqlText(parentVariable);
    if (parentValue)
        where += u" AND Val_Parent IN ("_s + sqlTextList({*parentValue, u"%"_s}) + u')';
    QStringList values;
    for (const FieldRelation &relation : record::load<FieldRelation>(
             {.table = definitions == u"ProF" ? u"FiFP"_s : u"FiFA"_s, .where = where})) {
        const bool isAllowed =
            !parentValue || relation.Val_Parent == *parentValue || relation.Val_Parent == u"%";
        if (isAllowed && relation.Var_Parent == parentVariable && relation.Var == childVariable)
            values << relation.Val;
    }
    return values;
}
