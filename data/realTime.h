// Live records are searched a limited number of days back from a moment, and forth: the option RealTimeDays.
#pragma once
#include "core/common/VarnekUtiCommon.h"
#include "core/db/Record.h"
#include "core/db/keyRange.h"

#include <QMap>

#include <tuple>

namespace realTime {

// Records up to this stamp no longer count at the moment.
QString before(const QString &stamp);
QString after(const QString &stamp);

// What is older has gone to history, and stays there when somebody wants more days of live records.
QString historyUntil();

// Its records may have gone to history. What touches its neighbours has none there any more.
bool isHistory(const QString &stamp);

// Records may be history up to then.
QString startOfLiveRecords();

// The tables of records since then, the older one first.
inline QStringList tablesSince(const QString &table, const QString &stamp) {
    return stamp < startOfLiveRecords() ? QStringList{table + QStringLiteral("_h"), table}
                                        : QStringList{table};
}

// Where a record is by now.
inline QString tableWith(const QString &table, const QString &id) {
    const QString history = table + QStringLiteral("_h");
    return edb().ExistsRecordById(history, id) ? history : table;
}

// Only for what is that old the database is asked.
inline bool isArchived(const QString &table, const QString &id, const QString &stamp) {
    return stamp < startOfLiveRecords() && tableWith(table, id) != table;
}

// The statement for the last record that fulfils the condition, with all its columns, as long as it counts at
// the moment. It may have gone to history.
QString latest(const QString &table, const QString &condition, const QString &moment);
// The same in one table.
QString lastOf(const QString &table, const QString &condition);

// Of each machine the last record before the moment, with few questions for all of them. The further
// condition begins with AND.
template <typename T>
QList<T> latestOfEach(const QString &table, const QStringList &machines, const QString &moment,
                      const QString &condition = {}) {
    constexpr qsizetype atOnce = 100; // that one statement takes
    QMap<QString, T> latest;          // by machine
    for (const QString &source : tablesSince(table, before(moment))) {
        for (qsizetype first = 0; first < machines.size(); first += atOnce) {
            QStringList each;
            for (const QString &machine : machines.mid(first, atOnce))
                each << QStringLiteral("SELECT * FROM (%1) r")
                            .arg(lastOf(source, machineRange(machine, before(moment), moment) + condition));
            for (const T &record : record::loadFrom<T>(each.join(QStringLiteral(" UNION ALL ")))) {
                T &known = latest[VarnekUtiCommon::WithoutStamp(record.MachDate)];
                if (std::tie(known.MachDate, known.Id) < std::tie(record.MachDate, record.Id))
                    known = record;
            }
            if (edb().GetLastError(0) != EDB::Success)
                return {}; // a part would pass for all
        }
    }
    return latest.values();
}

// The machine's records that count at the moment; the last one is in force.
inline QString until(const QString &machine, const QString &moment) {
    return machineUntil(machine, moment) + QStringLiteral(" AND MachDate>") +
           sqlText(machine + before(moment));
}

} // namespace realTime
