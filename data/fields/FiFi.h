// Which values of one user-defined field allow which values of another (tables FiFP and FiFA).
#pragma once
#include "core/db/Record.h"

#include <optional>

struct FieldRelation {
    QString Var_Parent; // "*" at the top level
    QString Val_Parent; // "*" at the top level, "%" any value
    QString Var;
    QString Val; // one value that the child may take

    bool operator==(const FieldRelation &) const = default;
    static constexpr auto columns() {
        return record::columns<FieldRelation>({{"Var_Parent", &FieldRelation::Var_Parent},
                                               {"Val_Parent", &FieldRelation::Val_Parent},
                                               {"Var", &FieldRelation::Var},
                                               {"Val", &FieldRelation::Val}});
    }
};

class FiFi {
public:
    void LoadToCache(const QString &table);
    void ClearCache() { m_cache.clear(); }
    const QList<FieldRelation> &cache() const { return m_cache; }
    // Adds a relation. True, and nothing is added, when it is there already or names itself as its parent.
    bool Duplicated(const FieldRelation &relation);
    QStringList HierarchyVarArray() const; // the child field of each

    // The values that the child may take; without a parent value those for any.
    static QStringList FilterUponHierarchy(const QString &definitions, const QString &parentVariable,
                                           const std::optional<QString> &parentValue,
                                           const QString &childVariable);

private:
    QList<FieldRelation> m_cache;
};
