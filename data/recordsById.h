// The records of many ids at once, for whoever shows them side by side.
#pragma once
#include "core/db/Record.h"

namespace record {

// By upper-case id: the database doesn't tell letter cases apart.
template <typename T>
QHash<QString, T> byId(const QList<T> &records) {
    QHash<QString, T> found;
    for (const T &record : records)
        found.insert(record.Id.toUpper(), record);
    return found;
}

template <typename T>
QHash<QString, T> loadByIds(const QStringList &ids) {
    if (ids.isEmpty())
        return {};
    return byId(load<T>(
        {.table = QLatin1String(T::table), .where = QStringLiteral("Id IN (") + sqlTextList(ids) + u')'}));
}

} // namespace record
