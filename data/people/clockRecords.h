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

inline QString dateText(const QString &stamp) {
    return localform::dateText(VarnekUtiCommon::StampToDate(stamp));
}

} // namespace clockRecords
