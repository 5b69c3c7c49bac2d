/*
 * Works with parent-child relations between field values in two separate ways. An object holds an
 * editable list, which LoadToCache replaces, Duplicated extends and HierarchyVarArray reads. The
 * static FilterUponHierarchy ignores that list and takes its relations from relationsOf, which
 * keeps what it has read of both tables between calls.
 */
#include "data/fields/FiFi.h"

#include "core/db/requireAnswer.h"
#include "core/localstore/VarnecPDB.h"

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

// Both tables are configuration: windows ask for every pair of their fields.
static QList<FieldRelation> relationsOf(const QString &definitions) {
    static VarnecPDB::Kept<std::optional<QList<FieldRelation>>> products({u"FiFP"_s}), controls({u"FiFA"_s});
    const bool isProducts = definitions == u"ProF";
    const auto kept = (isProducts ? products : controls).now();
    // The optional tells a table that was read and is empty from one that wasn't read. A read
    // without an answer isn't kept, so the next call asks again.
    if (*kept)
        return **kept;
    const auto relations = record::load<FieldRelation>({.table = isProducts ? u"FiFP"_s : u"FiFA"_s});
    if (wasAnswered())
        *kept = relations;
    return relations;
}

QStringList FiFi::FilterUponHierarchy(const QString &definitions, const QString &parentVariable,
                                      const std::optional<QString> &parentValue,
                                      const QString &childVariable) {
    QStringList values;
    for (const FieldRelation &relation : relationsOf(definitions)) {
        // Without a parent value each relation of the two variables passes, so a child value
        // allowed under two parent values comes twice.
        const bool isAllowed =
            !parentValue || relation.Val_Parent == *parentValue || relation.Val_Parent == u"%";
        if (isAllowed && relation.Var_Parent == parentVariable && relation.Var == childVariable)
            values << relation.Val;
    }
    return values;
}
