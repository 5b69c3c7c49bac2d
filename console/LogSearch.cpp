/*
 * Walks through z9logs in the order of DateTime and Id. For each piece next() first lets
 * endOfPiece() find the last row to look at, then fetches the rows up to there that meet the
 * conditions collected by the constructor, and moves m_after to that place. Callers go on until
 * isAtEnd(), as a piece without rows doesn't mean the end.
 */
#include "console/LogSearch.h"

#include "core/db/EDB.h"
#include "core/db/requireAnswer.h"

using namespace Qt::StringLiterals;

namespace console {

namespace {

constexpr int pieceLength = 5000; // rows that are looked at in some hundredths of a second

std::shared_ptr<const odbc::ResultSet> ask(const QString &question, const QVariantList &values) {
    auto rows = edb().query(question, values);
    if (!rows && edb().ConRead())
        throw RunTimeError(edb().GetLastError(0), edb().ConRead()->lastError().text);
    requireAnswer();
    return rows;
}

// A backslash is meant as it stands.
QString pattern(const QString &text) {
    return u'%' + QString(text).replace(u'\\', u"\\\\"_s) + u'%';
}

} // namespace

LogSearch::LogSearch(const LogFilter &filter) : m_until(filter.until) {
    m_after.stamp = filter.from;
    const auto add = [this](const QString &condition, const QVariant &value) {
        m_conditions += u" AND "_s + condition;
        m_values << value;
    };
    if (!filter.device.isEmpty())
        add(u"Id_Devi=?"_s, filter.device);
    // Level 0 asks for types from 2 on, 1 for those from 1 on and -1 for those from 3 on; 2 adds
    // no condition, and a higher level asks for exactly that type.
    constexpr int everything = 2;
    if (filter.level < everything)
        add(u"Type>=?"_s, filter.level < 0 ? 3 : everything - filter.level);
    else if (filter.level > everything)
        add(u"Type=?"_s, filter.level);
    if (!filter.procedure.isEmpty())
        add(u"Proc LIKE ?"_s, pattern(filter.procedure));
    if (!filter.text.isEmpty())
        add(u"Text LIKE ?"_s, pattern(filter.text));
}

// Of the rows of all kinds: how far a question goes must not depend on how rare the wanted ones are.
std::optional<LogSearch::Place> LogSearch::endOfPiece() const {
    // Rows can share a stamp, so the Id decides among them: after Id 7 come Id 8 and up of the
    // same stamp, then later stamps.
    QVariantList values{m_after.stamp, m_after.stamp, m_after.id};
    QString question = u"SELECT DateTime,Id FROM z9logs WHERE DateTime>=? AND (DateTime>? OR Id>?)"_s;
    if (!m_until.isEmpty()) {
        question += u" AND DateTime<?"_s;
        values << m_until;
    }
    // OFFSET 4999 leads to the 5000th row. With fewer rows left there is none, and the piece is
    // the last.
    const auto rows =
        ask(question + u" ORDER BY DateTime,Id LIMIT 1 OFFSET "_s + QString::number(pieceLength - 1), values);
    if (rows->rowCount() == 0)
        return {};
    return Place{rows->text(0, 0), rows->text(0, 1).toLongLong()};
}

// An equal text that is already in the set is returned instead, so that repeated names share one
// string.
QString LogSearch::shared(const QString &text) {
    return *m_names.insert(text);
}

std::vector<LogRow> LogSearch::next() {
    const std::optional<Place> end = endOfPiece();
    QString question = u"SELECT Id,Host,PID,Id_Devi,Proc,DateTime,Type,Text FROM z9logs "
                       "WHERE DateTime>=? AND (DateTime>? OR Id>?)"_s;
    QVariantList values{m_after.stamp, m_after.stamp, m_after.id};
    // The end was found under the limit of m_until, so this condition needs no second one.
    if (end) {
        question += u" AND DateTime<=? AND (DateTime<? OR Id<=?)"_s;
        values << end->stamp << end->stamp << end->id;
    } else if (!m_until.isEmpty()) {
        question += u" AND DateTime<?"_s;
        values << m_until;
    }
    const auto found = ask(question + m_conditions + u" ORDER BY DateTime,Id"_s, values + m_values);
    std::vector<LogRow> rows;
    rows.reserve(size_t(found->rowCount()));
    for (int row = 0; row < found->rowCount(); ++row)
        rows.push_back({.id = found->text(row, 0).toLongLong(),
                        .host = shared(found->text(row, 1)),
                        .pid = found->text(row, 2).toInt(),
                        .device = shared(found->text(row, 3)),
                        .procedure = shared(found->text(row, 4)),
                        .stamp = found->text(row, 5),
                        .type = found->text(row, 6).toInt(),
                        .text = found->text(row, 7)});
    // Set only after both questions were answered: when one throws, the next call reads the same
    // piece again.
    m_isAtEnd = !end;
    if (end)
        m_after = *end;
    return rows;
}

} // namespace console
