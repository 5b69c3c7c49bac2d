// The rows of a shared table, as changes that put them in place where it is copied.
#pragma once
#include "comm/SyncRange.h"
#include "platform/odbc.h"

#include <optional>

class TableRows {
public:
    // Of recorded data those of the period; without a start everything.
    TableRows(const QString &table, const QString &from, const QString &to);

    int count() const;
    QStringList ids() const;
    QStringList all() const;
    bool hasBegun() const { return m_left.has_value(); }
    // The next portion, as its rows are now; none at the end. What is recorded after the first call may be
    // missing. That one takes ids of records that may have left the period.
    QStringList next(const QStringList &moved = {});

    // Everything behind such a message would wait for ever. The log tells of it.
    static bool isTooLong(const QString &message);

    // A sum for each pair of neighbouring stamps, as terminals compute them.
    static QList<int> sums(const QString &table, const QStringList &stamps);

private:
    std::shared_ptr<const odbc::ResultSet> read(const QString &columns) const;
    QStringList changes(const odbc::ResultSet &rows) const;

    QString m_table;
    QString m_from;
    QString m_to;
    SyncRange m_range;
    std::optional<QStringList> m_left; // ids
};
