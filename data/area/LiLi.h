// Which areas stand below which (table LiLi). "*" stands above the topmost ones. An area may have several
// parents, and nothing forbids a circle: whoever walks the areas remembers where they were.
#pragma once
#include "core/db/Record.h"

struct LiLi {
    QString Id_Line1; // parent
    QString Id_Line2;

    static constexpr const char *table = "LiLi";
    static constexpr auto columns() {
        return record::columns<LiLi>({{"Id_Line1", &LiLi::Id_Line1}, {"Id_Line2", &LiLi::Id_Line2}});
    }

    // --- As far as the current person may use the areas below.
    static QStringList Load(const QString &line);
    static QStringList LoadParent(const QString &line); // nothing without a relation, whatever the roles are
    // The areas below those, or below all, by upper-case parent.
    static QHash<QString, QStringList> Children(const QStringList &lines);
    static QHash<QString, QStringList> Children();

    // --- All of them: what formulas and moves need.
    static QStringList AllChildren(const QString &line);
    static QStringList AllParents(const QString &line);
    static QHash<QString, QStringList> AllAreas(); // by upper-case parent
    // Does the area stand in itself, however deep?
    static bool IsInItself(const QString &line, QHash<QString, QStringList> areas);

    // Replaces the areas below by those of a comma list. With deleteOne the others stay, and the listed ones
    // leave their earlier parents.
    static bool Update(const QString &line, const QString &areas, bool deleteOne, QString *error = nullptr);
    static bool Create(const QString &parent, const QString &line);
    // Takes an area from its parents; if wanted, also those below from it.
    static bool DeleteByLine(const QString &line, bool deleteAlsoRelationWithChildren,
                             QString *error = nullptr);
};
