/*
 * Finds the periods of a machine by moment, range or type, and loads those that touch a time. The
 * single lookups build a condition and leave it to readFirst or readLast, which fill the object
 * only when a row was found. Stamps are compared as text, and an empty EndTime marks an open
 * period, which sorts before every stamp. Several lookups add HoldsTime, so that periods without
 * duration don't hide the one that really holds.
 */
#include "data/record/Tstu.h"

#include "core/common/unjustified.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "data/record/timeUsageAt.h"

using namespace Qt::StringLiterals;

namespace {

// Id decides between periods that start in the same second, so that the answer is the same each
// time.
const QString latestFirst = u"MachDate DESC,Id DESC"_s;

bool readFirst(const QString &dbTable, const QString &condition, const QString &order, Tstu &target) {
    const EdbRows rows({.table = dbTable, .where = condition, .orderBy = order, .limit = 1});
    return rows && record::read(rows.number(), target);
}

// The last row in the order of their starts for which the condition holds.
bool readLast(const QString &condition, Tstu &target) {
    return readFirst(u"TSTU"_s, condition, latestFirst, target);
}

} // namespace

QString Tstu::Properties() {
    return u"id\tmachdate\tid_tu\tendtime\tsecs\tid_author\tcreated\tid_mod\tmodified\tlink\tnotified\t"
           "tu_desc\ttu_type"_s;
}

void Tstu::FillRecord(const QString &id, const Place &place, const QString &modifier) {
    Id = id;
    Id_TU = place.timeUsage;
    MachDate = place.machine + place.start;
    EndTime = place.end;
    Id_Author = place.author;
    Id_Mod = modifier;
}

bool Tstu::GetRecord(const QString &id, const QString &dbTable) {
    return readFirst(dbTable, u"Id="_s + sqlText(id), {}, *this);
}

// An open period passes the end condition as well, since its empty EndTime is less than any stamp.
bool Tstu::GetRecordWithin(const QString &machine, const QString &from, const QString &to,
                           const QString &dbTable) {
    return readFirst(dbTable, machineRange(machine, from) + u" AND EndTime<="_s + sqlText(to), {}, *this);
}

QString Tstu::BegunUntil(const QString &machine, const QString &moment, const QString &key) {
    return machineUntil(machine, moment, key) + HoldsTime();
}

bool Tstu::GetStatusByTime(const QString &machine, const QString &dateTime, int type) {
    QString condition = BegunUntil(machine, dateTime);
    // With a type, the period found may have ended long before the moment, as later ones of other
    // types are passed over.
    if (type != AnyType) {
        // Looked up row by row from the end: a join would read all periods of the machine first.
        condition +=
            u" AND (SELECT TUType FROM z9tius WHERE z9tius.Id=z9tstu.Id_TU)="_s + QString::number(type);
    }
    return readLast(condition, *this);
}

// The open period is found too: its empty EndTime passes the comparison.
bool Tstu::GetStatusByEndTime(const QString &machine, const QString &dateTime) {
    return readLast(machineUntil(machine, dateTime) + u" AND EndTime<="_s + sqlText(dateTime), *this);
}

// HoldsTime is left out here, so a period without duration counts as well.
bool Tstu::DateTimeBefore(const QString &machine, const QString &dateTime) {
    return readLast(machineRange(machine, {}, dateTime), *this);
}

QString Tstu::MachFindFirstFAI(const QString &machine, const QString &from, const QString &now) {
    Tstu stop;
    return readFirst(u"TSTU"_s,
                     machineRange(machine, from, now) + u" AND Id_TU="_s + sqlText(unjustified) + HoldsTime(),
                     u"MachDate,Id"_s, stop)
               ? stop.StartTime()
               : QString();
}

// Searches with a separate object, so this one stays untouched when the answer is false and gets
// only MachDate when it is true.
bool Tstu::LastTUIsFAI(const QString &machine) {
    Tstu last;
    if (!last.GetStatusByTime(machine, VarnekUtiCommon::GetNowStamp()) || !last.EndTime.isEmpty() ||
        last.Id_TU != unjustified)
        return false;
    MachDate = last.MachDate;
    return true;
}

QString Tstu::ActTU(const QString &dateTime, const QString &limit, const QString &start,
                    const QString &machine) {
    QString moment = dateTime;
    if (moment.isEmpty() && !limit.isEmpty()) {
        const QString timeOfDay = limit.right(6);
        QDateTime day = VarnekUtiCommon::StampToDate(start);
        // Six digits each, so text order is time order. A start at 22:00:00 with a limit of
        // 06:00:00 means the next day; an equal time of day stays on the day of the start.
        if (timeOfDay < start.right(6))
            day = day.addDays(1);
        moment = VarnekUtiCommon::DateToDayStamp(day) + timeOfDay;
    }
    const QString timeUsage = modMain::GetMachineTimeUsageAt(machine, moment, 0);
    return timeUsage.isEmpty() ? u"0"_s : timeUsage;
}

QString Tstu::NextStart(const QString &machine, const QString &from, const QString &otherThan) {
    QString condition = machineRange(machine, from) + HoldsTime();
    if (!otherThan.isEmpty())
        condition += u" AND Id<>"_s + sqlText(otherThan);
    const EdbRows next({.table = u"TSTU"_s,
                        .fields = u"MachDate"_s,
                        .where = condition,
                        .orderBy = u"MachDate"_s,
                        .limit = 1});
    // Must come before the result is used: otherwise a failed query would look as if no period
    // followed.
    requireAnswer();
    return next ? VarnekUtiCommon::StampOf(next.text("MachDate")) : QString();
}

// Joins the last period begun before "from" with those that start from there up to "to". The two
// ranges don't overlap, so UNION ALL gives no period twice. The outer condition then drops what
// was over by "from": for 8:00 a period from 6:00 to 8:00 goes, one from 7:00 to 9:00 stays, and
// so does an open one.
QList<Tstu> Tstu::LoadPeriod(const QString &machine, const QString &from, const QString &to,
                             const QString &table) {
    // The period that holds at the beginning started before it.
    return record::loadFrom<Tstu>(
        u"SELECT * FROM ((SELECT * FROM %1 WHERE %2 ORDER BY MachDate DESC,Id DESC LIMIT 1) UNION ALL "
        "(SELECT * FROM %1 WHERE %3)) p WHERE EndTime='' OR EndTime>%4 ORDER BY MachDate,Id"_s.arg(
            sqlTable(table), machineRange(machine, {}, from) + HoldsTime(), machineRange(machine, from, to),
            sqlText(from)));
}
