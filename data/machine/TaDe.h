// Which dashboards a terminal shows, and for which machines (table TaDe).
#pragma once
#include "core/db/Record.h"

struct TaDe {
    qint32 Id_Reta = 0;
    QString Id_Devi;
    QString Id_Mach;

    static constexpr const char *table = "TaDe";
    static constexpr auto columns() {
        return record::columns<TaDe>(
            {{"Id_Reta", &TaDe::Id_Reta}, {"Id_Devi", &TaDe::Id_Devi}, {"Id_Mach", &TaDe::Id_Mach}});
    }

    // Each dashboard once. An empty machine or person: any.
    static QList<int> LoadByDeviAndMach(const QString &device, const QString &machine, const QString &person);
};
