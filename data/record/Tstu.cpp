#include "data/record/Tstu.h"

#include "core/db/keyRange.h"
#include "data/record/timeUsageAt.h"

using namespace Qt::StringLiterals;

namespace {

// The last row in the order of their starts for which the condition holds.
bool readLast(const QString &condition, Tstu &target) {
    const EdbRows rows(
        {.table = u"TSTU"_s, .where = condition, .orderBy = u"MachDate DESC,Id DESC"_s, .limit = 1});
    return rows && record::read(rows.number(), target);
}

} // namespace

bool Tstu::GetStatusByTime(const QString &machine, const QString &dateTime, int type) {
    QString condition = machineUntil(machine, dateTime);
    if (type != AnyType) {
        // Looked up row by row from the end: a join would read all periods of the machine first.
        condition +=
            u" AND (SELECT TUType FROM z9tius WHERE z9tius.Id=z9tstu.Id_TU)="_s + QString::number(type);
    }
    return readLast(condition, *this);
}

bool Tstu::GetStatusByEndTime(const QString &machine, const QString &dateTime) {
    return readLast(machineUntil(machine, dateTime) + u" AND EndTime<="_s + sqlText(dateTime), *this);
}

QString Tstu::ActTU(const QString &dateTime, const QString &limit, const QString &start,
                    const QString &machine) {
    QString moment = dateTime;
    if (moment.isEmpty() && !limit.isEmpty()) {
        const QString timeOfDay = limit.right(6);
        QDateTime day = VarnekUtiCommon::StampToDate(start);
        if (timeOfDay < start.right(6))
            day = day.addDays(1);
        moment = VarnekUtiCommon::DateToDayStamp(day) + timeOfDay;
    }
    const QString timeUsage = modMain::GetMachineTimeUsageAt(machine, moment, 0);
    return timeUsage.isEmpty() ? u"0"_s : timeUsage;
}

QList<Tstu> Tstu::LoadPeriod(const QString &machine, const QString &from, const QString &to) {
    // The period that holds at the beginning started before it.
    return record::loadFrom<Tstu>(
        u"SELECT * FROM ((SELECT * FROM z9tstu WHERE "_s + machineRange(machine, {}, from) +
        u" ORDER BY MachDate DESC,Id DESC LIMIT 1) UNION ALL (SELECT * FROM z9tstu WHERE "_s +
        machineRange(machine, from, to) + u")) p WHERE EndTime='' OR EndTime>"_s + sqlText(from) +
        u" ORDER BY MachDate,Id"_s);
}
