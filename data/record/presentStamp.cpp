/*
 * Picks the moment to record for machines: normally the clock's time, but a second after their
 * newest record when that lies ahead of the clock. The database is asked only in the repeated hour
 * or until the clock has passed latest, which all machines and threads share.
 */
#include "data/record/presentStamp.h"

#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "core/db/keyRange.h"

#include <atomic>

using namespace Qt::StringLiterals;

QString modMain::PresentStamp(const QString &machine) {
    return PresentStamp(QStringList{machine});
}

QString modMain::PresentStamp(const QStringList &machines) {
    static std::atomic<qint64> latest = 0; // of those that went ahead of the clock: it reaches them later
    const QString now = VarnekUtiCommon::GetNowStamp();
    if (machines.join(QString()).isEmpty() || (!Regional::IsTimeRepeated() && now.toLongLong() > latest))
        return now;
    const QString end = VarnekUtiCommon::StampAfter(now, longestSetback);
    // Reaches a day back, because a row that began long before now may still have an Ended after
    // it.
    const QString day = machineRanges(machines, VarnekUtiCommon::StampAfter(now, -24 * 3600), end);
    QString records =
        u"SELECT MAX(Created) FROM z9scst WHERE Id_Mach IN (%1) AND Created>=%2 AND Created<%3 UNION ALL "
        "SELECT MAX(RIGHT(Id2,14)) FROM z9spcd WHERE Id>=%2 AND LEFT(Id2,LOCATE('-',Id2)-1) IN (%1)"_s.arg(
            sqlTextList(machines), sqlText(now), sqlText(end));
    for (const char *column : {"Started", "Ended"})
        records += u" UNION ALL SELECT MAX(%1) FROM z9ctrl WHERE %1<%2 AND %3"_s.arg(
            QLatin1StringView(column), sqlText(end), day);
    for (const char *table : {"tstu", "tspr", "tspe", "tste", "tsco", "tstc"})
        records +=
            u" UNION ALL SELECT MAX(RIGHT(MachDate,14)) FROM z9%1 WHERE "_s.arg(QLatin1StringView(table)) +
            machineRanges(machines, now, end);
    QString stamp = now;
    const auto last = edb().query(records);
    for (int row = 0; last && row < last->rowCount(); ++row) {
        const QString record = last->text(row, 0);
        // With now at 10:00:00 and a record at 10:20:00 the stamp becomes 10:20:01. A record two
        // hours ahead or more is ignored, and without an answer now stands.
        if (record > now && record < end)
            stamp = std::max(stamp, VarnekUtiCommon::StampAfter(record, 1));
    }
    // Makes later calls ask again until the clock is past this stamp.
    if (stamp > now)
        latest = std::max(latest.load(), stamp.toLongLong());
    return stamp;
}
