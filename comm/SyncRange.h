// Which records of a table belong to a period, when tables are handed to others.
#pragma once
#include "core/common/ChangeRecord.h"

#include <functional>

class SyncRange {
public:
    // Stamps or day stamps; without a start the period holds everything.
    SyncRange(const QString &table, const QString &from, const QString &to);

    // Configuration, and states without a time stamp: always sent whole.
    bool isWholeTable() const { return m_key.isEmpty(); }
    // The column that holds the time; it ends with a stamp.
    QString key() const { return m_key; }
    bool contains(const QString &key) const;

    // Makes room at the receiver for what is going to be sent, and for no more.
    ChangeRecord clearing(bool clearWhole) const;
    // Puts a record in place there, also when the receiver has it already.
    ChangeRecord record(const QStringList &columns, const std::function<QString(int column)> &textOf) const;
    // The same for messages: the long texts of a record that is too long for one follow it.
    QList<ChangeRecord> messages(const QStringList &columns,
                                 const std::function<QString(int column)> &textOf) const;

private:
    bool isPlainStamp() const { return m_key == QStringLiteral("DateTime"); }
    QString lastIncluded() const;

    QString m_table;
    QString m_key;
    QString m_from;
    QString m_to;
};
