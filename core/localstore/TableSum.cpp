/*
 * Adds up characters of record texts into one running number for each span of time. The
 * constructor looks for the column that holds the time; add() then asks sumFor() for the span of a
 * record and puts its columns through added(). sums() gives the results without changing the
 * running numbers.
 */
#include "core/localstore/TableSum.h"

#include "core/common/VarnekUtiCommon.h"

using namespace Qt::StringLiterals;

TableSum::TableSum(const QString &table, std::vector<RecordFile::Column> columns, QStringList stamps)
    : m_columns(std::move(columns)), m_stamps(std::move(stamps)), m_sums(m_stamps.size() - 1, 0) {
    // Measured values keep the machine and the stamp in their second key.
    const bool isMeasured = table.compare("SPCD"_L1, Qt::CaseInsensitive) == 0;
    // The first name is looked for in all columns before the second gets its turn.
    for (const QString &name : {isMeasured ? u"Id2"_s : u"MachDate"_s, u"DateTime"_s}) {
        for (int column = 0; m_moment < 0 && column < int(m_columns.size()); ++column) {
            if (m_columns[size_t(column)].name.compare(name, Qt::CaseInsensitive) == 0)
                m_moment = column;
        }
    }
}

int *TableSum::sumFor(const QString &key) {
    if (m_moment < 0)
        return &m_sums.first();
    // The stamps must ascend. With stamps 10, 20 and 30, a record of 10 goes to sum 0 and one of
    // 20 to sum 1; those before 10 or from 30 on are left out.
    const auto end = std::upper_bound(m_stamps.begin(), m_stamps.end(), VarnekUtiCommon::StampOf(key));
    return end == m_stamps.begin() || end == m_stamps.end() ? nullptr : &m_sums[end - m_stamps.begin() - 1];
}

int TableSum::added(int sum, const RecordFile::Column &column, QString text) {
    if (column.type == u"Single" || column.type == u"Double") {
        // Numbers get one spelling before they are summed: 0.5 becomes ".50" and -0.5 becomes
        // "-.50".
        text = QString::number(text.toDouble(), 'f', 2);
        if (text.startsWith(u"0.") || text.startsWith(u"-0."))
            text.remove(text.indexOf(u'0'), 1);
    }
    // Every sixth character counts, from the first on: of 13 characters those at 0, 6 and 12.
    for (qsizetype place = 0; place < text.size(); place += 6)
        sum = VarnekUtiCommon::AddWrapped(sum, text[place].unicode());
    return sum;
}

QList<int> TableSum::sums() const {
    QList<int> sums = m_sums;
    // Without a time column all records went into the first sum, which is now given for each span.
    if (m_moment < 0)
        sums.fill(sums.first());
    for (int &sum : sums)
        sum = std::abs(sum);
    return sums;
}
