/*
 * Empties the change queues of terminals that are gone or were away too long. Once an hour find
 * notes them in m_outdated, each with the last Id to delete, and each tick deletes one portion for
 * the first of them. Terminals that still exist have their tables renewed before their queue goes.
 */
#include "station/LongAway.h"

#include "core/common/VarnekUtiCommon.h"
#include "station/Settings.h"
#include "station/TableFeed.h"
#include "station/database.h"

using namespace Qt::StringLiterals;

void LongAway::tick(const QSet<QString> &connected) {
    constexpr int everyMs = 3'600'000;
    if (m_looked.hasPassed(everyMs))
        find(connected);
    if (m_outdated.empty())
        return;
    // The latest first: who comes back meanwhile begins with changes that belong together.
    const auto &[terminal, last] = *m_outdated.begin();
    // Only a delete that finds nothing ends a terminal: 12,000 rows go as 5000, 5000 and 2000, and
    // the fourth tick removes the entry.
    if (database::execute(u"DELETE FROM z9sybu WHERE `To`=? AND Id<=? ORDER BY Id DESC LIMIT 5000"_s,
                          {terminal, last}) == 0)
        m_outdated.erase(m_outdated.begin());
}

// After a weekend, or holidays in which little happens, the changes are less than the copies.
void LongAway::find(const QSet<QString> &connected) {
    // Another terminal may get a name that is gone.
    const auto gone = database::query(
        u"SELECT `To`,MAX(Id) FROM z9sybu WHERE `To` NOT IN (SELECT Id FROM z9devi) GROUP BY `To`"_s);
    for (int row = 0; row < gone->rowCount(); ++row)
        m_outdated[gone->text(row, 0)] = gone->text(row, 1);
    constexpr int week = 7, many = 100'000;
    constexpr qint64 day = 86400;
    const int days = std::max(week, settings().number(u"UpdWhen"_s));
    const auto queues = database::query(
        u"SELECT q.`To`,q.Latest FROM (SELECT `To`,MIN(Id) First,MAX(Id) Latest FROM z9sybu GROUP BY `To`) q "
        "JOIN z9sybu s ON s.Id=q.First JOIN z9devi d ON d.Id=q.`To` WHERE d.KI<>0 AND s.Id_Msg<? AND "
        "(SELECT COUNT(*) FROM z9sybu WHERE `To`=q.`To`)>?"_s,
        {VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), -days * day), many});
    std::map<QString, QString> found;
    QStringList terminals;
    for (int row = 0; row < queues->rowCount(); ++row) {
        const QString terminal = queues->text(row, 0);
        if (connected.contains(terminal) || m_outdated.contains(terminal))
            continue;
        found[terminal] = queues->text(row, 1);
        terminals << terminal;
    }
    if (terminals.isEmpty())
        return;
    // The old changes may go only after the commit, so an exception before it keeps these
    // terminals out of m_outdated. Latest was read earlier, so rows queued from here on with
    // higher Ids stay.
    DbTransaction transaction;
    TableFeed::renew(terminals);
    transaction.commit();
    m_outdated.merge(found);
}
