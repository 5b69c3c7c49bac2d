/*
 * Rewrites an SQL text in one pass from left to right. run chooses a copier by the next character,
 * and the copier adds its piece to the result and moves the position past it. The word or mark
 * copied last is remembered, because ORDER or DESC can be told apart from a column of that name
 * only by what stands around it.
 */
#include "core/db/SqlNames.h"

#include <QSet>

using namespace Qt::StringLiterals;

namespace sqlnames {

namespace {

bool isNameCharacter(QChar c) {
    return c.isLetterOrNumber() || c == u'_' || c == u'$';
}

// Walks a text name by name.
class Preparation {
public:
    Preparation(const QString &text, const QHash<QString, QString> &qualifiers)
        : m_text(text), m_qualifiers(qualifiers) {}

    QString run() {
        while (m_position < m_text.size()) {
            const QChar c = m_text[m_position];
            if (c == u'\'' || c == u'"')
                copyLiteral(c);
            else if (c == u'`')
                copyQuotedName();
            else if (isNameCharacter(c))
                copyName();
            else
                copyMark(c);
        }
        return m_result;
    }

private:
    // A backslash takes the next character with it, so the inner quote of 'it\'s' doesn't end the
    // literal. A doubled quote ends one literal and begins another, which copies the same
    // characters. Without a closing quote the end may lie past the text; mid then takes what there
    // is, and run stops.
    void copyLiteral(QChar quote) {
        qsizetype end = m_position + 1;
        while (end < m_text.size() && m_text[end] != quote)
            end += m_text[end] == u'\\' ? 2 : 1;
        append(m_text.mid(m_position, end + 1 - m_position), end + 1);
    }

    void copyQuotedName() {
        qsizetype end = m_text.indexOf(u'`', m_position + 1);
        if (end < 0)
            end = m_text.size();
        const QString name = m_text.mid(m_position + 1, end - m_position - 1);
        // The dot of a qualifier stands after the closing backquote, hence end + 1.
        append(u'`' + (isTable(name) ? tableName(name, end + 1) : name) + u'`', end + 1);
    }

    // Numbers come this way too and count as the word before, so DESC after "ORDER BY 1" stays a
    // direction. After a dot, as in d.Order, the word can't be a keyword and needs no backquotes.
    void copyName() {
        qsizetype end = m_position;
        while (end < m_text.size() && isNameCharacter(m_text[end]))
            ++end;
        const QString name = m_text.mid(m_position, end - m_position);
        if (isTable(name))
            append(tableName(name, end), end);
        else if (m_lastMark != u'.' && isColumnNamedLikeSql(name.toUpper(), end))
            append(u'`' + name + u'`', end);
        else
            append(name, end);
    }

    // Blanks leave the memory as it is: in "Id   DESC" the word before DESC is still ID.
    void copyMark(QChar mark) {
        m_result += mark;
        ++m_position;
        if (!mark.isSpace()) {
            m_lastMark = mark;
            m_lastName.clear();
        }
    }

    // Literals and backquoted names are remembered with their quotes, so a column `And` isn't
    // taken for the keyword AND.
    void append(const QString &word, qsizetype end) {
        m_result += word;
        m_position = end;
        m_lastMark = QChar();
        m_lastName = word.toUpper();
    }

    static bool isTable(const QString &name) { return name.startsWith(u"z9"_s, Qt::CaseInsensitive); }

    QString tableName(const QString &name, qsizetype end) const {
        // With z9mach mapped to m, "Z9Mach.Id" becomes "m.Id". A qualifier that isn't in the map
        // stays, in lower case.
        const QString lower = name.toLower();
        const bool qualifies = end < m_text.size() && m_text[end] == u'.';
        return qualifies ? m_qualifiers.value(lower, lower) : lower;
    }

    QStringView rest(qsizetype from) const { return QStringView(m_text).mid(from).trimmed(); }

    // The names of our columns that are words of the language, each told apart from the word.
    bool isColumnNamedLikeSql(const QString &name, qsizetype end) const {
        if (name == u"CONDITION" || name == u"INOUT" || name == u"TO")
            return true;
        const QStringView next = rest(end);
        // BY has to end there: in "ORDER BYTES" the first word is a column.
        if (name == u"ORDER" || name == u"GROUP")
            return !(next.startsWith(u"BY", Qt::CaseInsensitive) &&
                     (next.size() == 2 || !isNameCharacter(next[2])));
        if (name == u"LIMIT")
            return next.isEmpty() || !(next[0].isDigit() || next[0] == u'?');
        if (name == u"VALUES")
            return !next.startsWith(u'(');
        // In "SELECT Id,Desc" the comma has emptied the last word, so Desc is a column; in
        // "MAX(Id) DESC" the bracket has ended a value.
        return name == u"DESC" && !followsValue();
    }

    // "Id DESC" is a direction, "AND Desc" a column.
    bool followsValue() const {
        // After these words a value is still to come.
        static const QSet<QString> openWords = {
            u"AND"_s,     u"OR"_s,       u"XOR"_s,    u"NOT"_s,  u"AS"_s,     u"BY"_s,
            u"SELECT"_s,  u"DISTINCT"_s, u"WHERE"_s,  u"ON"_s,   u"HAVING"_s, u"LIKE"_s,
            u"IN"_s,      u"REGEXP"_s,   u"CASE"_s,   u"WHEN"_s, u"THEN"_s,   u"ELSE"_s,
            u"BETWEEN"_s, u"SET"_s,      u"BINARY"_s, u"ALL"_s,  u"MOD"_s,    u"DIV"_s};
        return m_lastMark == u')' || (!m_lastName.isEmpty() && !openWords.contains(m_lastName));
    }

    // Both are references: text and map must outlive the walk.
    const QString &m_text;
    const QHash<QString, QString> &m_qualifiers;
    QString m_result;
    qsizetype m_position = 0;
    QChar m_lastMark;   // the mark just before, blanks aside; none after a word
    QString m_lastName; // the word just before, in upper case; empty after a mark
};

} // namespace

QString prepared(const QString &text, const QHash<QString, QString> &qualifiers) {
    return Preparation(text, qualifiers).run();
}

} // namespace sqlnames
