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

// The one in force just before the start, then those from the start until before the end.
template <typename T>
QList<T> ofPeriod(const QString &table, const QString &machine, const QString &start, const QString &end) {
    EdbQuery before = inForce(table, machine, start);
    before.where = machineRange(machine, realTime::before(start), start);
    return record::load<T>(before) +
           record::load<T>({.table = table, .where = machineRange(machine, start, end)});
}

// The same for several machines, with two questions for all of them.
template <typename T>
QHash<QString, QList<T>> ofMachines(const QStringList &machines, const QString &start, const QString &end) {
    const QString code = QLatin1StringView(T::table);
    QList<T> records;
    constexpr qsizetype machinesAtOnce = 100; // that one statement takes
    for (qsizetype first = 0; first < machines.size(); first += machinesAtOnce) {
        QStringList before;
        for (const QString &machine : machines.mid(first, machinesAtOnce))
            before
                << QStringLiteral(
                       "SELECT * FROM (SELECT * FROM %1 WHERE %2 ORDER BY MachDate DESC,Id DESC LIMIT 1) r")
                       .arg(sqlTable(code), machineRange(machine, realTime::before(start), start));
        records += record::loadFrom<T>(before.join(QStringLiteral(" UNION ALL ")));
    }
    if (!machines.isEmpty())
        records += record::load<T>({.table = code, .where = machineRanges(machines, start, end)});
    QHash<QString, QList<T>> ofMachine;
    for (const T &record : std::as_const(records))
        ofMachine[VarnekUtiCommon::WithoutStamp(record.MachDate)].append(record);
    return ofMachine;
}

inline QString dateText(const QString &stamp) {
    return localform::dateText(VarnekUtiCommon::StampToDate(stamp));
}

} // namespace clockRecords
