// Dates on which a time usage is or is not set (table TiEx).
#pragma once
#include "core/db/Record.h"

struct Tiex {
    QString Id_TU;
    QString DateMach; // yyyymmdd, then a machine or nothing
    quint8 Include = 0;
    QString Id_TU2;
    quint8 OrderActive = 0;

    static constexpr const char *table = "TiEx";
    static constexpr auto columns() {
        return record::columns<Tiex>({{"Id_TU", &Tiex::Id_TU},
                                      {"DateMach", &Tiex::DateMach},
                                      {"Include", &Tiex::Include},
                                      {"Id_TU2", &Tiex::Id_TU2},
                                      {"OrderActive", &Tiex::OrderActive}});
    }

    // Rows of day, month, year, second time usage, machine, order active, include and a key, each with a tab.
    // The key has blanks for missing parts when asked for.
    static QStringList Load(const QString &timeUsage, bool blankToSpace);
};
