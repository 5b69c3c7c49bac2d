// What the clock-in records of persons and teams have in common: the newest one up to a moment is in force,
// when it is not too old.
#pragma once
#include "core/common/VarnekUtiCommon.h"
#include "core/db/Record.h"
#include "data/realTime.h"
#include "platform/regional.h"

namespace clockRecords {

// The one in force.
inline EdbQuery inForce(const QString &table, const QString &machine, const QString &moment) {
    return {.table = table,
            .where = realTime::until(machine, moment),
            .orderBy = QStringLiteral("MachDate DESC,Id DESC"),
            .limit = 1};
}

// The one in force just before the start, then those from the start until before the end; also long ago.
template <typename T>
QList<T> ofPeriod(const QString &table, const QString &machine, const QString &start, const QString &end) {
    QList<T> records = realTime::latestOfEach<T>(table, {machine}, start);
    for (const QString &each : realTime::tablesSince(table, start))
        records += record::load<T>({.table = each, .where = machineRange(machine, start, end)});
    std::ranges::stable_sort(records, {}, &T::MachDate); // some of a day may have gone there before others
    return records;
}

// The same for several machines, with two questions for all of them.
template <typename T>
QHash<QString, QList<T>> ofMachines(const QStringList &machines, const QString &start, const QString &end) {
    const QString code = QLatin1StringView(T::table);
    QList<T> records = realTime::latestOfEach<T>(code, machines, start);
    for (const QString &table : machines.isEmpty() ? QStringList() : realTime::tablesSince(code, start))
        records += record::load<T>({.table = table, .where = machineRanges(machines, start, end)});
    std::ranges::stable_sort(records, {}, &T::MachDate);
    QHash<QString, QList<T>> ofMachine;
    for (const T &record : std::as_const(records))
        ofMachine[VarnekUtiCommon::WithoutStamp(record.MachDate)].append(record);
    return ofMachine;
}

inline QString dateText(const QString &stamp) {
    return localform::dateText(VarnekUtiCommon::StampToDate(stamp));
}

} // namespace clockRecords
