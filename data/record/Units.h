// Units of measure (table Unit). The smallest record class: the others are made like it.
#pragma once
#include "core/db/Record.h"

struct Units {
    QString Id; // the unit's name
    int Order = 0;

    static constexpr const char *table = "Unit";
    static constexpr auto columns() {
        return record::columns<Units>({{"Id", &Units::Id}, {"Order", &Units::Order}});
    }
    // The export names in their own order, joined by tabs.
    static QString Properties() { return QStringLiteral("order\tname"); }

    // All units, or the one with that id, in list order: order (five digits), tab, name, tab.
    static QStringList Load(const QString &id = {});
    // Nothing is sent for a unit that exists: true.
    bool Insert(QString *error = nullptr);
    static bool Delete(const QString &id); // after asking data/usersOf.h
};
