// What must always hold for a machine's states: each ends where the next one begins, the last one is open,
// and the live row shows it.
#pragma once
#include "station/LiveRows.h"
#include "tests/support/ScratchDatabase.h"

inline QString stateFaults(ScratchDatabase &database, const QString &machine, const QString &since = {}) {
    LiveRows().derive(Mach::LoadWithStates({machine}));
    const QString gaps =
        QStringLiteral("SELECT * FROM (SELECT MachDate,Id_TU,EndTime,Secs,LEAD(RIGHT(MachDate,14)) OVER "
                       "(ORDER BY MachDate,Id) Next FROM z9tstu WHERE MachDate LIKE '%1%' AND "
                       "EndTime<>RIGHT(MachDate,14)) p WHERE MachDate>'%1%2' AND (EndTime<>COALESCE(Next,'') "
                       "OR (EndTime<>'' AND Secs<>TIMESTAMPDIFF(SECOND,STR_TO_DATE(RIGHT(MachDate,14),"
                       "'%Y%m%d%H%i%s'),STR_TO_DATE(EndTime,'%Y%m%d%H%i%s'))))");
    const QString live =
        QStringLiteral("SELECT m.Id_TU,m.Id_TUSince,t.Id_TU,t.MachDate FROM z9macs m JOIN z9tstu t ON "
                       "t.EndTime='' AND t.MachDate LIKE '%1%' WHERE m.Id='%1' AND "
                       "CONCAT(m.Id,m.Id_TUSince,m.Id_TU)<>CONCAT(t.MachDate,t.Id_TU)");
    return database.run(gaps.arg(machine, since)) + database.run(live.arg(machine));
}
