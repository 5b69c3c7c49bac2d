/*
 * Tells live records from those that may lie in a history table (_h), and builds the statements
 * for last records accordingly. The limit comes from two sources, the option RealTimeDays and the
 * stamp noted in Conf. Stamps are texts of 14 digits, so comparing the texts compares the moments.
 */
#include "data/realTime.h"

#include "core/db/requireAnswer.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/OptionState.h"

using namespace Qt::StringLiterals;

static QString shifted(const QString &stamp, int days) {
    return VarnekUtiCommon::DateToStamp(VarnekUtiCommon::StampToDate(stamp).addDays(days));
}

QString realTime::before(const QString &stamp) {
    return shifted(stamp, -program().options->RealTimeDays);
}

QString realTime::after(const QString &stamp) {
    return shifted(stamp, program().options->RealTimeDays);
}

bool realTime::isHistory(const QString &stamp) {
    // With 0 days the option sets no limit, and the noted stamp alone decides.
    return (program().options->RealTimeDays > 0 && stamp <= before(VarnekUtiCommon::GetNowStamp())) ||
           stamp < historyUntil();
}

// The central station notes it, empty in a young plant. Without an answer it is asked for again.
QString realTime::historyUntil() {
    static VarnecPDB::Kept<std::optional<QString>> known({u"Conf"_s});
    const auto stamp = known.now();
    // An empty text is an answer, too; only an unset optional leads to the question.
    if (*stamp)
        return **stamp;
    const QString read =
        columnTexts(
            {.table = u"Conf"_s, .fields = u"Val"_s, .where = u"Id_Devi='CENTRAL' AND Var='HistoryUntil'"_s},
            "Val")
            .value(0);
    if (wasAnswered())
        *stamp = read;
    return read;
}

// Whole days go there. How far that has come, terminals may learn a minute late.
QString realTime::startOfLiveRecords() {
    const bool mayBeOld = program().options->RealTimeDays > 0;
    // With 3 days, 20240510143000 gives 20240507000000.
    const QString firstDay =
        mayBeOld ? before(VarnekUtiCommon::GetNowStamp()).left(8) + u"000000"_s : QString();
    // An empty text is less than any stamp, so a missing limit gives way to the other.
    return std::max(firstDay, historyUntil());
}

QString realTime::lastOf(const QString &table, const QString &condition) {
    return u"SELECT * FROM %1 WHERE %2 ORDER BY MachDate DESC,Id DESC LIMIT 1"_s.arg(sqlTable(table),
                                                                                     condition);
}

QString realTime::latest(const QString &table, const QString &condition, const QString &moment) {
    QStringList each;
    for (const QString &source : tablesSince(table, before(moment)))
        each << lastOf(source, condition);
    // There are one or two tables, so first and last cover them. Each part yields at most one row,
    // and the outer order picks the later.
    return each.size() == 1
               ? each.first()
               : u"SELECT * FROM (SELECT * FROM (%1) h UNION ALL SELECT * FROM (%2) n) r ORDER BY "
                 "MachDate DESC,Id DESC LIMIT 1"_s.arg(each.first(), each.last());
}
