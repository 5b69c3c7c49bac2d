// Relations of many records in one read.
#pragma once
#include "core/db/EDB.h"

#include <QHash>

// The values of one column by those of another, in the selection's order.
inline QHash<QString, QStringList> valuesByKey(const EdbQuery &query, const char *key, const char *value) {
    QHash<QString, QStringList> values;
    for (EdbRows rows(query); rows; rows.next())
        values[rows.text(key)] << rows.text(value);
    return values;
}
