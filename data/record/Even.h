// Event types of the message register (table Even). Those of the system are texts, not rows.
#pragma once
#include "core/db/Record.h"

struct Even {
    static constexpr int FirstOwn = 100; // of the plant; those before are the system's

    quint8 Id = 0;
    QString Desc;
    quint8 AvailableForUsers = 0;

    static constexpr const char *table = "Even";
    static constexpr auto columns() {
        return record::columns<Even>(
            {{"Id", &Even::Id}, {"Desc", &Even::Desc}, {"AvailableForUsers", &Even::AvailableForUsers}});
    }

    // Rows of number (three digits), text and "for users", parted by tabs; stored ones end with a tab.
    static QStringList Load(bool includeSystemEvents, bool onlyAvailableForUsers);
};
