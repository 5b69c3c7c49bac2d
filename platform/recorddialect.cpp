/*
 * Rewrites a SELECT from the shared database's dialect into SQLite's and collects the tables that
 * it names. Reader cuts the text into tokens, undoing quotes and escapes and pairing brackets;
 * Writer then walks the tokens once, looks at their neighbours through at(), and puts each out
 * changed, unchanged or not at all. Nothing here checks the grammar: errors in a statement are
 * left for SQLite to report.
 */
#include "platform/recorddialect.h"

#include "platform/serverfunctions.h"

#include <QSet>
#include <vector>

using namespace Qt::StringLiterals;

namespace recorddialect {
namespace {

struct Token {
    enum Kind { Word, Name, Text, Mark };
    Kind kind;
    QString text;     // a text without its quotes
    QString word;     // in upper case, of words only
    int partner = -1; // of a bracket
};

bool isWordCharacter(QChar c) {
    return c.isLetterOrNumber() || c == u'_' || c == u'$';
}

class Reader {
public:
    // Only a reference is kept, so the statement has to outlive the reader.
    explicit Reader(const QString &statement) : m_statement(statement) {}

    // Each branch moves m_position on by at least one character, which is what ends the loop.
    std::vector<Token> read() {
        while (m_position < m_statement.size()) {
            const QChar c = m_statement[m_position];
            if (c.isSpace())
                ++m_position;
            else if (c == u'\'' || c == u'"')
                readText(c);
            else if (c == u'`')
                readName();
            else if (isWordCharacter(c))
                readWord(c.isDigit());
            else
                readMark();
        }
        return std::move(m_tokens);
    }

private:
    void add(Token::Kind kind, const QString &text) {
        m_tokens.push_back({kind, text, kind == Token::Word ? text.toUpper() : QString()});
    }

    void readText(QChar quote) {
        static const QHash<QChar, QChar> escaped{
            {u'n', u'\n'}, {u't', u'\t'}, {u'r', u'\r'}, {u'b', u'\b'}, {u'Z', QChar(26)}};
        QString text;
        // A doubled quote and a backslash with its follower are each taken as a pair: 'it''s'
        // gives it's, and \n gives a line break. An unknown escape stands for its second
        // character. A text without an end quote runs to the end of the statement.
        for (++m_position; m_position < m_statement.size(); ++m_position) {
            const QChar c = m_statement[m_position];
            const QChar next = m_statement.size() > m_position + 1 ? m_statement[m_position + 1] : QChar();
            if (c == quote && next != quote)
                break;
            if (c == u'\\' && (next == u'%' || next == u'_'))
                text += c; // means something to LIKE only
            const bool pair = c == quote || c == u'\\';
            text += pair ? (c == u'\\' ? escaped.value(next, next) : next) : c;
            m_position += pair;
        }
        ++m_position;
        add(Token::Text, text);
    }

    void readName() {
        qsizetype end = m_statement.indexOf(u'`', m_position + 1);
        end = end < 0 ? m_statement.size() : end;
        add(Token::Name, m_statement.mid(m_position + 1, end - m_position - 1));
        m_position = end + 1;
    }

    // A point belongs to the word only when the word starts with a digit: 1.5 is one token, a.b is
    // three.
    void readWord(bool number) {
        const qsizetype begin = m_position;
        while (m_position < m_statement.size() &&
               (isWordCharacter(m_statement[m_position]) || (number && m_statement[m_position] == u'.')))
            ++m_position;
        add(Token::Word, m_statement.mid(begin, m_position - begin));
    }

    void readMark() {
        static const QSet<QString> pairs{u"<="_s, u">="_s, u"<>"_s, u"!="_s, u"<<"_s, u">>"_s};
        const QString pair = m_statement.mid(m_position, 2);
        const QString mark = pairs.contains(pair) ? pair : pair.left(1);
        m_position += mark.size();
        add(Token::Mark, mark);
        // m_open is a stack of the brackets still open, so ")" meets the innermost one. In
        // "(a(b))" token 4 pairs with 2 and token 5 with 0. A bracket without a partner keeps -1.
        const int index = int(m_tokens.size()) - 1;
        if (mark == u"(") {
            m_open.push_back(index);
        } else if (mark == u")" && !m_open.empty()) {
            m_tokens[size_t(index)].partner = m_open.back();
            m_tokens[size_t(m_open.back())].partner = index;
            m_open.pop_back();
        }
    }

    const QString &m_statement;
    qsizetype m_position = 0;
    std::vector<Token> m_tokens;
    std::vector<int> m_open;
};

class Writer {
public:
    explicit Writer(std::vector<Token> tokens) : m_tokens(std::move(tokens)) {}

    Selection write() {
        for (int i = 0; i < int(m_tokens.size()); ++i) {
            const Token &token = at(i);
            // Doubles single quotes again and drops zero characters, at which SQLite would stop
            // reading the statement.
            if (token.kind == Token::Text)
                put(u'\'' + QString(token.text).remove(QChar(0)).replace(u'\'', u"''"_s) + u'\'');
            else if (token.kind == Token::Name)
                put(u'`' + named(token.text) + u'`');
            else if (token.kind == Token::Word)
                i = writeWord(i);
            else
                writeMark(i);
        }
        m_selection.tables.removeDuplicates();
        return std::move(m_selection);
    }

private:
    // Beyond either end an empty token comes back, so the rules may look at neighbours without
    // checking the range.
    const Token &at(int index) const {
        static const Token none{Token::Mark, {}, {}};
        return index >= 0 && index < int(m_tokens.size()) ? m_tokens[size_t(index)] : none;
    }
    void put(const QString &text) { m_selection.text += text + u' '; }

    // A name that begins with z9 counts as a table, even if it is an alias. Lower case lets Z9Mach
    // and z9mach become one entry once duplicates are removed.
    QString named(const QString &name) {
        if (!name.startsWith(u"z9"_s, Qt::CaseInsensitive))
            return name;
        m_selection.tables << name.toLower();
        return name.toLower();
    }

    // Answers with the last token that it has dealt with.
    int writeWord(int index) {
        static const QSet<QString> hints{u"FORCE"_s, u"USE"_s, u"IGNORE"_s};
        const QString &word = at(index).word;
        const Token &next = at(index + 1);
        if (hints.contains(word) && next.word == u"INDEX")
            return at(index + 2).partner;
        if (word == u"FOR" && next.word == u"UPDATE")
            return index + 1; // nobody else writes to the copies meanwhile
        // Behind SELECT the word is an option and is dropped. Between tables it fixes the order of
        // the join, and SQLite keeps the written order for CROSS JOIN.
        if (word == u"STRAIGHT_JOIN") {
            if (at(index - 1).word != u"SELECT")
                put(u"CROSS JOIN"_s);
        } else if (isTextFunction(index)) {
            put(u'"' + word + u'"'); // LEFT and RIGHT are words of the language
        } else if (at(index - 1).text == u"." && at(index - 1).kind == Token::Mark) {
            put(u'`' + at(index).text + u'`'); // the server takes any word after a point for a column
        } else {
            put(named(at(index).text));
        }
        return index;
    }

    // For ")" the partner leads back to the token before "(", the function's name: LEFT(a,1) comes
    // out as "LEFT" ( a , 1 ) followed by COLLATE and the collation.
    void writeMark(int index) {
        const Token &mark = at(index);
        if (mark.text == u"(" && isPartOfUnion(index))
            put(u"SELECT * FROM"_s);
        put(mark.text);
        // The result of a function would be compared byte by byte.
        if (mark.text == u")" && isTextFunction(mark.partner - 1))
            put(u"COLLATE "_s + QLatin1String(serverfunctions::collation));
    }

    bool isTextFunction(int index) const {
        static const QSet<QString> names{
            u"CONCAT"_s, u"LEFT"_s,  u"RIGHT"_s, u"SUBSTRING"_s, u"SUBSTRING_INDEX"_s,
            u"UPPER"_s,  u"LOWER"_s, u"MIN"_s,   u"MAX"_s};
        return names.contains(at(index).word) && at(index + 1).text == u"(" &&
               at(index + 1).kind == Token::Mark;
    }

    // "(SELECT ...) UNION ALL (SELECT ...)", of which there may be one only: SQLite takes no brackets there.
    bool isPartOfUnion(int index) const {
        // The first bracket is known by its place at the start or by the UNION behind its partner,
        // a later one by UNION or UNION ALL before it. Each becomes SELECT * FROM (SELECT ...),
        // while a subquery behind IN keeps its plain bracket.
        const QString &before = at(index - 1).word;
        return at(index + 1).word == u"SELECT" &&
               (index == 0 || before == u"UNION" || (before == u"ALL" && at(index - 2).word == u"UNION") ||
                at(at(index).partner + 1).word == u"UNION");
    }

    std::vector<Token> m_tokens;
    Selection m_selection;
};

} // namespace

Selection translated(const QString &statement) {
    return Writer(Reader(statement).read()).write();
}

} // namespace recorddialect
