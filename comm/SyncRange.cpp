/*
 * Decides which records of a table are handed over for a period, and builds the change records
 * that do it at the receiver. The constructor picks the time column by the table's name; without
 * one the table goes whole. clearing() removes what the period covers, then record() or messages()
 * puts the rows there, both taking a row as column names and a function that gives the text of
 * each.
 */
#include "comm/SyncRange.h"

#include "comm/longestText.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/localstore/modDatabases.h"

using namespace Qt::StringLiterals;

SyncRange::SyncRange(const QString &table, const QString &from, const QString &to)
    : m_table(table), m_from(from), m_to(to) {
    static const QStringList byMachine{u"TSTU"_s, u"TSPR"_s, u"TSIO"_s, u"Ctrl"_s,
                                       u"CtFi"_s, u"PrFi"_s, u"Sche"_s};
    if (byMachine.contains(table))
        m_key = u"MachDate"_s;
    else if (table == u"SPCD")
        m_key = u"Id2"_s;
    else if (table == u"Regi" || table == u"SPCa")
        m_key = u"DateTime"_s;
}

bool SyncRange::contains(const QString &key) const {
    if (isWholeTable() || m_from.isEmpty())
        return true;
    const QString moment = VarnekUtiCommon::StampOf(key);
    // The start belongs to the period, the end doesn't: with 08:00:00 to 09:00:00, a key of
    // 09:00:00 falls into the next one, so adjoining periods share no record.
    return moment >= m_from && moment < m_to;
}

ChangeRecord SyncRange::clearing(bool clearWhole) const {
    if (isWholeTable() || (clearWhole && m_from.isEmpty()))
        return ChangeRecord::clearCopies(m_table);
    ChangeRecord removal = ChangeRecord::remove(m_table);
    // DateTime is compared directly as a stamp; the other keys merely end with one.
    if (isPlainStamp())
        removal.where(m_key, m_from, u">="_s).where(m_key, m_to, u"<"_s);
    else
        removal.where(m_key, m_from, u"(RG)"_s).where(m_key, lastIncluded(), u"(RL)"_s);
    return removal;
}

// "(RL)" includes its stamp, the period excludes its end. A day stamp sorts before all stamps of its day.
QString SyncRange::lastIncluded() const {
    if (m_to.size() != VarnekUtiCommon::stampLength)
        return m_to;
    // An end of 09:00:00 becomes 08:59:59.
    return VarnekUtiCommon::DateToStamp(VarnekUtiCommon::StampToDate(m_to).addSecs(-1));
}

ChangeRecord SyncRange::record(const QStringList &columns,
                               const std::function<QString(int column)> &textOf) const {
    const QStringList keys = modDatabases::LocalKeys(m_table);
    ChangeRecord change = ChangeRecord::insertOrReplace(m_table);
    for (int column = 0; column < int(columns.size()); ++column) {
        if (keys.contains(columns[column], Qt::CaseInsensitive))
            change.key(textOf(column));
        else
            change.value(textOf(column));
    }
    const qsizetype id = columns.indexOf(u"Id"_s);
    if (id < 0)
        return change;
    ChangeRecord named = change;
    named.where(u"Id"_s, textOf(int(id)));
    // The longest records leave no room for it, and say by their keys which they are.
    return named.text().size() > longestText ? change : named;
}

QList<ChangeRecord> SyncRange::messages(const QStringList &columns,
                                        const std::function<QString(int column)> &textOf) const {
    const ChangeRecord whole = record(columns, textOf);
    const qsizetype id = columns.indexOf(u"Id"_s);
    if (whole.text().size() <= longestText || id < 0)
        return {whole};
    constexpr int longer = 50;
    ChangeRecord rest = ChangeRecord::update(m_table);
    rest.where(u"Id"_s, textOf(int(id)));
    // A text of 50 characters stays, one of 51 is left empty here and set by the updates that
    // follow. Id stays whatever its length, because they find the row by it; so this record must
    // go first.
    const ChangeRecord first = record(columns, [&](int column) {
        const QString text = textOf(column);
        if (column == id || text.size() <= longer)
            return text;
        rest.set(columns[column], text);
        return QString();
    });
    return QList{first} + rest.parts(longestText);
}
