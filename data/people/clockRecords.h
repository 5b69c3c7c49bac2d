// What the clock-in records of persons and teams have in common: the newest one up to a moment is in force,
// when it is not too old.
#pragma once
#include "core/common/VarnekUtiCommon.h"
#include "core/db/Record.h"
#include "core/db/keyRange.h"
#include "core/system/ProgramState.h"
#include "platform/regional.h"

namespace clockRecords {

inline QString daysBefore(const QString &stamp, int days) {
    return VarnekUtiCommon::DateToStamp(VarnekUtiCommon::StampToDate(stamp).addDays(-days));
}

// Records up to this stamp no longer count at the moment.
inline QString tooOld(const QString &moment) {
    return daysBefore(moment, program().options.RealTimeDays);
}

// The machine's records that count at the moment.
inline QString upTo(const QString &machine, const QString &moment) {
    return machineUntil(machine, moment) + QStringLiteral(" AND MachDate>") +
           sqlText(machine + tooOld(moment));
}

// The one in force.
inline EdbQuery inForce(const QString &table, const QString &machine, const QString &moment) {
    return {.table = table,
            .where = upTo(machine, moment),
            .orderBy = QStringLiteral("MachDate DESC,Id DESC"),
            .limit = 1};
}

// The one in force just before the start, then those from the start until before the end.
template <typename T>
QList<T> ofPeriod(const QString &table, const QString &machine, const QString &start, const QString &end) {
    EdbQuery before = inForce(table, machine, start);
    before.where = machineRange(machine, tooOld(start), start);
    return record::load<T>(before) +
           record::load<T>({.table = table, .where = machineRange(machine, start, end)});
}

inline QString dateText(const QString &stamp) {
    return localform::dateText(VarnekUtiCommon::StampToDate(stamp));
}

} // namespace clockRecords
