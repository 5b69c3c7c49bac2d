/*
 * Finds the consumption issues of a machine by time and tells which still need a reason. Periods
 * are selected by their start in MachDate, with EndTime deciding about those that began earlier.
 */
#include "data/record/tstc.h"

#include "core/common/unjustified.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "data/realTime.h"

using namespace Qt::StringLiterals;

QString tstc::reachesInto(const QString &machine, const QString &from, const QString &to) {
    // What ended just at the start stays out: from 08:00 on, 07:50 to 08:00 is not found, but
    // 07:50 to 08:01 is.
    return machineRange(machine, realTime::before(from), to) +
           u" AND (MachDate>=%1 OR EndTime='' OR EndTime>%2)"_s.arg(sqlText(machine + from), sqlText(from));
}

QList<tstc> tstc::LoadByPeriod(const QString &machine, const QString &from, const QString &to,
                               const QString &condition) {
    QList<tstc> issues;
    for (const QString &source : realTime::tablesSince(u"TsTc"_s, from)) {
        issues += record::load<tstc>({.table = source, .where = reachesInto(machine, from, to) + condition});
        // Asked after each table, so that no partial list is returned.
        requireAnswer();
    }
    return issues;
}

bool tstc::isPending() const {
    return Id_ComI == unjustified && !realTime::isHistory(VarnekUtiCommon::StampOf(MachDate));
}

// An issue that began exactly at the stamp doesn't count.
QString tstc::MachFindFirstFAI(const QString &machine, const QString &dateTime) {
    const EdbRows rows({.table = u"TsTc"_s,
                        .fields = u"MachDate"_s,
                        .where = machineUntil(machine, VarnekUtiCommon::GetNowStamp()) + u" AND MachDate>"_s +
                                 sqlText(machine + dateTime) + u" AND Id_ComI="_s + sqlText(unjustified),
                        .limit = 1});
    return rows ? VarnekUtiCommon::StampOf(rows.text("MachDate")) : QString();
}
