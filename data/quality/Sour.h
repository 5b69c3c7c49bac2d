// Where measured values come from (table Sour): gauges, with the unit and the resolution of what they give.
#pragma once
#include "core/db/Record.h"

struct Sour {
    QString Id;
    QString Desc;
    QString Id_Unit;
    float Res = 0;

    static constexpr const char *table = "Sour";
    static constexpr auto columns() {
        return record::columns<Sour>(
            {{"Id", &Sour::Id}, {"Desc", &Sour::Desc}, {"Id_Unit", &Sour::Id_Unit}, {"Res", &Sour::Res}});
    }

    static QString GetIdUnit(const QString &id); // empty when there is no such source
    static float GetResolution(const QString &id);
};
