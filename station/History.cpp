#include "station/History.h"

#include "comm/SyncRange.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/keyRange.h"
#include "core/localstore/modDatabases.h"
#include "data/quality/Spca.h"
#include "data/record/erpLedger.h"
#include "station/Settings.h"
#include "station/database.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int atOnce = 500;      // rows
const QString century = u"20"_s; // all stamps begin with it

// Whole days: figures count what was made since that midnight on live records alone.
QString daysBefore(const QDateTime &present, int days) {
    return VarnekUtiCommon::DateToStamp(QDateTime(present.date().addDays(-days), QTime(0, 0), Qt::UTC));
}

QString startOfLive(const QDateTime &present) {
    return daysBefore(present, settings().number(u"RealTimeDays"_s));
}

// Before anything moves: whoever looks for older records looks there, too, also when more days are to be live
// from now on.
void noteBorder(const QString &oldest) {
    if (settings().text(u"HistoryUntil"_s) < oldest)
        database::execute(u"REPLACE INTO z9conf (Id_Devi,Var,Val) VALUES ('CENTRAL','HistoryUntil',?)"_s,
                          {oldest});
}

// As far as the plant's records go: a clock that runs ahead of them makes none older.
QDateTime presentOfPlant() {
    const QString latest =
        database::query(u"SELECT MAX(GREATEST(Id_TUSince,LastResultWhen)) FROM z9macs"_s)->text(0, 0);
    return std::min(Regional::SafeNow(), VarnekUtiCommon::StampToDate(latest));
}

// Of records that nobody changes until the end of the transaction. The question ends with its condition,
// which may no longer hold when somebody has just done so.
QStringList holdIdsOf(const QString &question) {
    const QStringList found = database::query(question + u" LIMIT "_s + QString::number(atOnce))->texts(0);
    if (found.isEmpty())
        return found;
    return database::query(question + u" AND Id IN ("_s + sqlTextList(found) + u") FOR UPDATE"_s)->texts(0);
}

// Gives how many were asked for.
qsizetype moveRows(const QString &table, const QString &column, const QStringList &values) {
    if (values.isEmpty())
        return 0;
    const QString live = sqlTable(table);
    const QString rows = live + u" WHERE "_s + column + u" IN ("_s + sqlTextList(values) + u')';
    database::execute(u"REPLACE INTO %1_h SELECT * FROM %2"_s.arg(live, rows));
    database::execute(u"DELETE FROM "_s + rows);
    return values.size();
}

// Terminals that work on copies let go what is history now, or they would keep all that was ever recorded.
void removeFromCopies(const ChangeRecord &removal) {
    if (database::copyHolders().keep)
        database::copyHolders().keep(removal.text());
}

// They go when they have ended and nobody has touched them since, together with their states.
qsizetype moveOrders(const QString &oldest) {
    const QStringList orders =
        holdIdsOf(u"SELECT Id FROM z9sche WHERE Status>=5 AND RIGHT(MachDate,14)<%1 AND NOT EXISTS "
                  "(SELECT 1 FROM z9scst WHERE Id2=z9sche.Id AND Created>=%1)"_s.arg(sqlText(oldest)));
    for (const QString &order : orders) {
        removeFromCopies(ChangeRecord::remove(u"Scst"_s).where(u"Id2"_s, order));
        removeFromCopies(ChangeRecord::remove(u"Sche"_s).where(u"Id"_s, order));
    }
    moveRows(u"Scst"_s, u"Id2"_s, orders);
    return moveRows(u"Sche"_s, u"Id"_s, orders);
}

// Fields and materials are needed as long as what they belong to: an order may be worked on for years.
QString hasNoOwner(const QString &table) {
    static const QHash<QString, QStringList> owners{
        {u"TSIO"_s, {u"Sche"_s, u"TSPR"_s}},
        {u"PrFi"_s, {u"Sche"_s, u"TSPR"_s, u"TSIO"_s, u"TSST"_s, u"TSSV"_s}},
        {u"ErpL"_s, {u"TSPR"_s, u"TSIO"_s, u"TSTU"_s}}};
    const QString id = (table == u"ErpL" ? u"SUBSTRING(%1.Link,5)"_s : u"%1.Id2"_s).arg(sqlTable(table));
    QString condition;
    for (const QString &owner : owners.value(table))
        condition += u" AND NOT EXISTS (SELECT 1 FROM %1 o WHERE o.Id=%2)"_s.arg(sqlTable(owner), id);
    return condition;
}

// What both sides agree about, of records that nobody corrects any more. An order that gets another number
// takes along what it has told, and may work for months.
qsizetype moveReports(const QDateTime &present) {
    constexpr int year = 365;
    const QString oldest = daysBefore(present, std::max(year, settings().number(u"RealTimeDays"_s)));
    const QStringList reports =
        holdIdsOf(u"SELECT Id FROM z9erpl WHERE State IN (%1,%2) AND Modified<%3"_s.arg(
                      QString::number(ErpL::Held), QString::number(ErpL::TakenBack), sqlText(oldest)) +
                  hasNoOwner(u"ErpL"_s));
    for (const QString &report : reports)
        removeFromCopies(ChangeRecord::remove(u"ErpL"_s).where(u"Id"_s, report));
    return moveRows(u"ErpL"_s, u"Id"_s, reports);
}

// Each sample is asked for. Once it is there, that says nothing more unless somebody had to explain it.
qsizetype deleteRequests(const QString &oldest) {
    return database::execute(
        u"DELETE FROM z9spca WHERE DateTime<? AND Type=? AND Done=1 AND Params='' LIMIT "_s +
            QString::number(atOnce),
        {oldest, int(Spca::ToJustify)});
}

// What a machine has recorded last tells how things are now, and stays however old it is.
qsizetype moveRecords(const QString &table, const QString &machine, const QString &oldest) {
    const auto last =
        database::query(u"SELECT MachDate FROM %1 WHERE %2 ORDER BY MachDate DESC LIMIT 1"_s.arg(
            sqlTable(table), machineRange(machine)));
    if (last->rowCount() == 0)
        return 0;
    const QString end = std::min(oldest, VarnekUtiCommon::StampOf(last->text(0, 0)));
    const bool hasEnd = modDatabases::LocalSchema(table).contains(u" EndTime "_s);
    const QString isOver = hasEnd ? u" AND EndTime<>'' AND EndTime<"_s + sqlText(oldest) : QString();
    return moveRows(table, u"Id"_s,
                    holdIdsOf(u"SELECT Id FROM %1 WHERE %2"_s.arg(
                        sqlTable(table), machineRange(machine, {}, end) + isOver + hasNoOwner(table))));
}

qsizetype deleteLog() {
    const int days = std::max(1, settings().number(u"LogDays"_s));
    return database::execute(u"DELETE FROM z9logs WHERE DateTime<? LIMIT "_s + QString::number(atOnce),
                             {daysBefore(Regional::SafeNow(), days)});
}

} // namespace

History::History() : m_clockLead(clockwork::clockLead()) {}

QList<History::Step> History::allSteps() {
    QList<Step> steps{{u"Logs"_s, {}}, {u"Sche"_s, {}}, {u"Regi"_s, {}},
                      {u"SPCD"_s, {}}, {u"SPCa"_s, {}}, {u"ErpL"_s, {}}};
    for (EdbRows machines({.table = u"Mach"_s, .fields = u"Id"_s}); machines; machines.next()) {
        for (const char *table : {"TSTU", "TSTF", "TSPR", "TsPe", "TsPF", "TsTe", "Envi", "TSIO", "PrFi",
                                  "CtFi", "TsCo", "TsTc", "Ctrl"})
            steps.append({QString::fromLatin1(table), machines.text("Id")});
    }
    return steps;
}

qsizetype History::work(const Step &step, const QDateTime &present) {
    const QString oldest = startOfLive(present);
    if (!step.machine.isEmpty())
        return moveRecords(step.table, step.machine, oldest);
    if (step.table == u"Logs")
        return deleteLog();
    if (step.table == u"Sche")
        return moveOrders(oldest);
    if (step.table == u"SPCa")
        return deleteRequests(oldest);
    if (step.table == u"ErpL")
        return moveReports(present);
    // What somebody has written about an old record still waits for its reader.
    const QString condition = step.table == u"SPCD" ? u"RIGHT(Id2,14)<%1"_s : u"DateTime<%1 AND Created<%1"_s;
    return moveRows(
        step.table, u"Id"_s,
        holdIdsOf(u"SELECT Id FROM %1 WHERE %2"_s.arg(sqlTable(step.table), condition.arg(sqlText(oldest)))));
}

// All that is older is history now.
void History::clearCopies(const Step &step, const QString &oldest) {
    if (step.table == u"Regi")
        return removeFromCopies(ChangeRecord::remove(step.table)
                                    .where(u"DateTime"_s, oldest, u"<"_s)
                                    .where(u"Created"_s, oldest, u"<"_s));
    if (step.table == u"SPCD")
        return removeFromCopies(SyncRange(step.table, century, oldest).clearing(false));
    if (step.table == u"SPCa")
        return removeFromCopies(ChangeRecord::remove(step.table)
                                    .where(u"DateTime"_s, oldest, u"<"_s)
                                    .where(u"Type"_s, int(Spca::ToJustify))
                                    .where(u"Done"_s, 1)
                                    .where(u"Params"_s, QString()));
    if (step.machine.isEmpty())
        return;
    const QString begin = step.machine + century;
    const auto first = database::query(u"SELECT MachDate FROM %1 WHERE %2 ORDER BY MachDate LIMIT 1"_s.arg(
        sqlTable(step.table), machineRange(step.machine)));
    const auto alike = database::query(u"SELECT 1 FROM z9mach WHERE "_s + keyBegins(begin));
    if (first->rowCount() > 0 && alike->rowCount() == 0) // records of M120 lie among those of M1
        removeFromCopies(ChangeRecord::remove(step.table)
                             .where(u"MachDate"_s, begin, u">="_s)
                             .where(u"MachDate"_s, first->text(0, 0), u"<"_s));
}

bool History::wasClockSet() {
    constexpr qint64 most = 60'000;
    const qint64 lead = clockwork::clockLead();
    return std::abs(lead - std::exchange(m_clockLead, lead)) > most;
}

void History::tick() {
    constexpr int roundMs = 3'600'000;
    if (wasClockSet()) { // what was recorded since may have its time
        m_left.clear();
        m_round.begin();
    }
    if (settings().number(u"RealTimeDays"_s) <= 0)
        return;
    if (m_left.isEmpty() && m_round.hasPassed(roundMs)) {
        m_present = presentOfPlant();
        noteBorder(startOfLive(m_present));
        m_left = allSteps();
    }
    constexpr qint64 longest = 100; // everybody waits meanwhile, and there may be a year to move
    const qint64 start = clockwork::tickCount();
    while (!m_left.isEmpty() && clockwork::tickCount() - start < longest) {
        const Step first = m_left.takeFirst(); // when it is refused, the others don't wait for it
        DbTransaction transaction;
        const qsizetype moved = work(first, m_present);
        if (moved > 0)
            clearCopies(first, startOfLive(m_present));
        transaction.commit();
        if (moved >= atOnce)
            m_left.prepend(first);
    }
}
