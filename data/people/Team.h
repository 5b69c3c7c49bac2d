// Teams (table Team).
#pragma once
#include "core/db/Record.h"

struct Team {
    QString Id;
    QString Desc;
    QString Id_Resp;  // responsible person
    QString Id_Shift; // the shift that it works in

    static constexpr const char *table = "Team";
    static constexpr auto columns() {
        return record::columns<Team>({{"Id", &Team::Id},
                                      {"Desc", &Team::Desc},
                                      {"Id_Resp", &Team::Id_Resp},
                                      {"Id_Shift", &Team::Id_Shift}});
    }

    // Rows of id, description, responsible person, members and shift, each followed by a tab. Every member is
    // followed by a comma: the last piece of a split is empty.
    static QStringList Load();
};
