// Tables that link two records by their ids: persons and areas, terminals and machines. The record class of
// such a table names it; its first two columns are the ids.
//
// A link that exists already may be added again: it stays as it is.
#pragma once
#include "core/db/Record.h"

namespace links {

struct Table {
    QString code;
    QString first; // columns
    QString second;
};
template <typename Link>
Table tableOf() {
    constexpr auto columns = Link::columns();
    return {QLatin1String(Link::table), QLatin1String(columns.list[0].name()),
            QLatin1String(columns.list[1].name())};
}

// The ids of a comma list; an empty text has none.
QStringList ids(const QString &commaList);

// The present ids with what was changed from one comma list to another: what somebody else has added or taken
// away meanwhile stays so.
QStringList withChanges(QStringList present, const QString &former, const QString &now);

// What is linked to a record, in the table's order.
QStringList secondsOf(const Table &table, const QString &first);
QStringList firstsOf(const Table &table, const QString &second);

// The changes leave together or not at all; the error tells why not.
// Links each record of one list with each of the other.
bool add(const Table &table, const QStringList &firsts, const QStringList &seconds, QString *error = nullptr);
// The same without messages about links that are there already.
bool addMissing(const Table &table, const QStringList &firsts, const QStringList &seconds,
                QString *error = nullptr);
// The same in reverse. "*" stands for all records of its side: not for areas above areas, where it is an id.
bool remove(const Table &table, const QStringList &firsts, const QStringList &seconds,
            QString *error = nullptr);
// All links of one record.
bool removeFirst(const Table &table, const QString &first, QString *error = nullptr);
bool removeSecond(const Table &table, const QString &second, QString *error = nullptr);
// Leaves the first record linked to these and to no other.
bool replace(const Table &table, const QString &first, const QStringList &seconds, QString *error = nullptr);
// The same, but links that stay are never missing in between. Of the present ones only those listed may go.
bool update(const Table &table, const QString &first, const QStringList &seconds, QStringList present,
            QString *error = nullptr);
// The same for a list that a person has changed: what others have added or removed meanwhile stays so.
bool change(const Table &table, const QString &first, const QStringList &former, const QStringList &now,
            QString *error = nullptr);
// Takes the second records over: nothing but the first one stays linked to them.
bool takeOver(const Table &table, const QString &first, const QStringList &seconds, QString *error = nullptr);

} // namespace links
