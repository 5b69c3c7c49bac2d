// The date rules of shifts (table Shie), time usages (TiEx) and self-inspection tasks (CAuE): on which dates
// they count.
#pragma once
#include <QDateTime>
#include <QStringList>
#include <optional>

namespace modExceptions {

struct DateRule {
    QString DateMach; // yyyymmdd, zeros for any year, month or day; then a machine, or nothing for all
    bool Include = false;
    QString Id_TU; // empty: in any time usage
    enum OrderCondition { Always = 0, WhileOrderWorks = 1, WhileNoOrderWorks = 2 };
    int OrderActive = Always;
};

// Of shifts or tasks, by upper-case key. Nothing when the database couldn't be asked.
std::optional<QHash<QString, QList<DateRule>>> LoadRules(const QString &table, const QString &keyColumn,
                                                         const QStringList &keys);

struct Moment {
    QString machine;
    QDateTime date;
    QString timeUsage;         // empty: rules of every time usage apply
    bool ordersActive = false; // an order is known to work; else the history of orders is asked
    QDate day = date.date();   // for which the dates of the rules count
};

// Are there dates that the shift or task is limited to?
bool BuildIncludeFilter(const QList<DateRule> &rules);
// Does any rule that includes, or excludes, apply at that moment?
bool BuildDateExceptionFilter(const QList<DateRule> &rules, const Moment &moment, bool include);
// Does a shift, time usage or task with these rules count then?
bool AllowMoment(const QList<DateRule> &rules, const Moment &moment);

} // namespace modExceptions

namespace modCommon {

// Whether a shift, time usage or task counts at a moment. It doesn't when the database can't tell.
bool CheckActionExceptions(const QString &table, const QString &keyColumn, const QString &key,
                           const modExceptions::Moment &moment);
// Those of them that count.
QStringList AllowedByExceptions(const QString &table, const QString &keyColumn, QStringList keys,
                                const modExceptions::Moment &moment);

} // namespace modCommon
