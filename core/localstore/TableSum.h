// Sums up the records of a table, so that two who hold it can tell whether they have the same: in any order,
// equal records have equal sums. Of a table with time stamps there is one sum for each pair of neighbouring
// stamps.
#pragma once
#include "platform/recordstore.h"

class TableSum {
public:
    TableSum(const QString &table, std::vector<RecordFile::Column> columns, QStringList stamps);

    // textOf gives the record's text in a column.
    template <typename TextOf>
    void add(const TextOf &textOf) {
        int *sum = sumFor(m_moment < 0 ? QString() : textOf(m_moment));
        for (int column = 0; sum && column < int(m_columns.size()); ++column)
            *sum = added(*sum, m_columns[size_t(column)], textOf(column));
    }
    QList<int> sums() const;

private:
    int *sumFor(const QString &key);
    static int added(int sum, const RecordFile::Column &column, QString text);

    std::vector<RecordFile::Column> m_columns;
    int m_moment = -1; // the column whose text ends with the record's time
    QStringList m_stamps;
    QList<int> m_sums;
};
