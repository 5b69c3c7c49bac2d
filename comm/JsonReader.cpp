// Reads JSON texts into documents, in one pass over the characters.
#include "comm/JsonBag.h"
#include "comm/JsonNames.h"
#include "comm/JsonNumber.h"
#include "core/system/RunTimeError.h"

using namespace Qt::StringLiterals;

// Recursive descent with one cursor, m_at. Each method that reads a value or a list leaves the
// cursor just past what it took, and errors leave by exception from any depth. Line ends must be
// gone from the text beforehand, since only spaces and tabs count as blanks here.
class JsonReader {
public:
    // The pointers go straight into the caller's text, which must stay alive and unchanged until
    // read returns.
    explicit JsonReader(const QString &text)
        : m_begin(QStringView(text).utf16()), m_at(m_begin), m_end(m_begin + text.size()) {}

    void read(JsonBag &document) {
        skipBlanks();
        if (m_at == m_end || (*m_at != u'{' && *m_at != u'['))
            failAt(JsonBag::Expected, u"Expected { or [");
        // The first bracket alone decides the kind of the root; it is set before any item is
        // stored, because readItems branches on it.
        document.m_isArray = *m_at++ == u'[';
        readItems(document, 1);
    }

private:
    static constexpr qsizetype ShortNumber = 15; // digits that a double holds exactly

    // Positions in messages count from 1.
    qsizetype position() const { return m_at - m_begin + 1; }

    [[noreturn]] static void fail(int number, QStringView what, qsizetype position) {
        throw RunTimeError(number, what.toString() + u" at character "_s + QString::number(position));
    }
    [[noreturn]] void failAt(int number, QStringView what) const { fail(number, what, position()); }

    void skipBlanks() {
        while (m_at != m_end && (*m_at == u' ' || *m_at == u'\t'))
            ++m_at;
    }

    // The next character that is no blank.
    char16_t peek() {
        skipBlanks();
        if (m_at == m_end)
            throw RunTimeError(JsonBag::InvalidArgument, u"JSON text ends inside an array or object"_s);
        return *m_at;
    }

    // The root is level 1. Nested documents come back here through readValue, so this one check
    // bounds the recursion and with it the use of the stack.
    void readItems(JsonBag &document, int level) {
        if (level > JsonBag::MaxLevels)
            failAt(JsonBag::TooDeep, u"Nested deeper than 1000 levels");
        if (document.m_isArray)
            readArray(document, level);
        else
            readObject(document, level);
    }

    // A comma is good after a value only.
    void readComma(bool &valueSeen) {
        // The flag is cleared by each comma and set again by a value, so a comma that leads or
        // follows another comma fails. The message names the character before it: in [1,,2] the
        // second comma is character 4 and 3 is reported.
        if (!std::exchange(valueSeen, false))
            fail(JsonBag::EmptyValue, u"Empty value", position() - 1);
        ++m_at;
    }

    void readArray(JsonBag &document, int level) {
        bool valueSeen = false;
        for (char16_t c = peek(); c != u']'; c = peek()) {
            if (c == u',') {
                readComma(valueSeen);
                continue;
            }
            // Values are stored as soon as they are complete, so an error keeps those before it. A
            // child document that fails halfway never gets here and is lost with the exception.
            document.m_values.push_back(readValue(document, level));
            valueSeen = true;
        }
        ++m_at;
    }

    void readObject(JsonBag &document, int level) {
        if (m_lastNames.size() < static_cast<size_t>(level))
            m_lastNames.resize(level);
        // Records of a list have the same names in the same order: they are compared with those of the record
        // before and shared, and only from the first other name on collected anew.
        const std::shared_ptr<JsonBag::Names> former = m_lastNames[level - 1];
        // former is a copy of the pointer, not a reference into m_lastNames: reading deeper levels
        // may resize that vector and would leave a reference dangling.
        QStringList names;
        bool asBefore = former != nullptr;
        try {
            readMembers(document, level, former.get(), asBefore, names);
        } catch (const RunTimeError &) {
            // The values read so far stay in the document, so they need their names as well before
            // the error goes on; otherwise names and values would no longer match by position.
            setNames(document, level, former, asBefore, names);
            throw;
        }
        setNames(document, level, former, asBefore, names);
    }

    void readMembers(JsonBag &document, int level, const JsonBag::Names *former, bool &asBefore,
                     QStringList &names) {
        bool valueSeen = false;
        for (char16_t c = peek(); c != u'}'; c = peek()) {
            if (c == u',') {
                readComma(valueSeen);
                continue;
            }
            if (c != u'"')
                fail(JsonBag::Expected, u"Expected , or }", position() - 1);
            ++m_at;
            // Taken before the value is stored, so it is the position of this member and also the
            // number of names that have matched so far.
            const qsizetype count = static_cast<qsizetype>(document.m_values.size());
            const bool sameName = asBefore && count < former->list.size() && skipName(former->list[count]);
            QString name;
            if (!sameName)
                name = readString();
            skipBlanks();
            if (m_at == m_end || *m_at != u':')
                failAt(JsonBag::Expected, u"Expected \":\"");
            ++m_at;
            document.m_values.push_back(readValue(document, level));
            // With a, b, c before and a, b, d now, the third name differs: names takes over a and
            // b, then d is appended. This waits until the value is stored, so that names and
            // values are equally long even when readValue throws.
            if (asBefore && !sameName) {
                names = former->list.first(count);
                asBefore = false;
            }
            if (!sameName)
                names.append(name);
            valueSeen = true;
        }
        ++m_at;
    }

    // Compares the raw text with the expected name, without building a string, and on success
    // steps past the closing quote just as readString does. The length is checked first so that
    // the quote lies inside the text. A name with a backslash is refused: in the raw text a
    // backslash starts an escape, so equal characters would not mean equal names. On failure the
    // cursor has not moved.
    bool skipName(const QString &name) {
        const qsizetype size = name.size();
        if (m_end - m_at <= size || m_at[size] != u'"' || QStringView(m_at, size) != name ||
            name.contains(u'\\'))
            return false;
        m_at += size + 1;
        return true;
    }

    void setNames(JsonBag &document, int level, const std::shared_ptr<JsonBag::Names> &former, bool asBefore,
                  QStringList &names) {
        const qsizetype count = static_cast<qsizetype>(document.m_values.size());
        // A full match shares the former list. That list has been through dropRepeated already, so
        // it needs no search for repeated names.
        if (asBefore && count == former->list.size()) {
            document.m_names = former;
            return;
        }
        auto own = std::make_shared<JsonBag::Names>();
        // A record that stops early has matched only the beginning of the former list and gets a
        // copy of that part. The shared list itself must not be shortened, as earlier records
        // still use it.
        own->list = asBefore ? former->list.first(count) : std::move(names);
        // The index must be there before dropRepeated, which looks names up in it; for short lists
        // it stays empty and the list is searched instead.
        own->rebuild();
        dropRepeated(*own, document.m_values);
        document.m_names = own;
        m_lastNames[level - 1] = std::move(own);
    }

    // Of a repeated name the last value counts, at its place.
    static void dropRepeated(JsonBag::Names &names, std::vector<JsonValue> &values) {
        const auto isLast = [&names](qsizetype i) {
            return names.index.isEmpty() ? names.list.lastIndexOf(names.list[i]) == i
                                         : names.index.value(names.list[i]) == i;
        };
        std::vector<qsizetype> kept;
        kept.reserve(values.size());
        for (qsizetype i = 0; i < names.list.size(); ++i) {
            if (isLast(i))
                kept.push_back(i);
        }
        if (kept.size() == values.size())
            return;
        // kept[i] is never below i, so a swap cannot move an entry that is still to be kept. With
        // a, b, a the kept positions are 1 and 2; the swaps bring b and the second a to the front,
        // and the resize cuts off the first a.
        for (size_t i = 0; i < kept.size(); ++i) {
            names.list.swapItemsAt(i, kept[i]);
            std::swap(values[i], values[kept[i]]);
        }
        names.list.resize(kept.size());
        values.resize(kept.size());
        // The swaps moved names to other positions, so the old index would point to wrong values.
        names.rebuild();
    }

    JsonValue readValue(const JsonBag &parent, int level) {
        const char16_t c = peek();
        if (c == u'"') {
            ++m_at;
            return readString();
        }
        if (c == u'-' || isDigit(c))
            return readNumber(parent.m_settings.decimalMode);
        if (c == u'[' || c == u'{') {
            ++m_at;
            const JsonBagPtr child = parent.newChild(c == u'[');
            readItems(*child, level + 1);
            return child;
        }
        if (c == u':')
            failAt(JsonBag::UnexpectedColon, u"Unexpected \":\"");
        if (skipWord(u"null"))
            return {};
        if (skipWord(u"true"))
            return true;
        if (skipWord(u"false"))
            return false;
        failAt(JsonBag::BadValue, u"Bad value");
    }

    // Upper and lower case are the same here, so NULL and True are read too. The length is
    // compared first, as the view must not reach past the end of the text.
    bool skipWord(QStringView word) {
        if (m_end - m_at < word.size() ||
            QStringView(m_at, word.size()).compare(word, Qt::CaseInsensitive) != 0)
            return false;
        m_at += word.size();
        return true;
    }

    QString readString() {
        // Starts after the opening quote. A string without escapes is found in one scan and copied
        // once; the step past the closing quote happens while its length is computed.
        const char16_t *start = m_at;
        while (m_at != m_end && *m_at != u'"' && *m_at != u'\\' && *m_at >= u' ')
            ++m_at;
        if (m_at != m_end && *m_at == u'"')
            return QString(reinterpret_cast<const QChar *>(start), m_at++ - start);

        // An escape, a control character or the end of the text stopped the scan. What was passed
        // is kept, and the rest goes character by character.
        QString text(reinterpret_cast<const QChar *>(start), m_at - start);
        for (;; ++m_at) {
            if (m_at == m_end)
                failAt(JsonBag::Expected, u"Expected \"");
            if (*m_at == u'"')
                break;
            if (*m_at < u' ') {
                throw RunTimeError(JsonBag::BadCharacter,
                                   u"Invalid string character (hex %1) at %2"_s
                                       .arg(QString::number(*m_at, 16).toUpper(), 4, u'0')
                                       .arg(position()));
            }
            text += QChar(*m_at == u'\\' ? readEscape() : *m_at);
        }
        ++m_at;
        return text;
    }

    // From the backslash; stops on the last character of the escape.
    char16_t readEscape() {
        ++m_at;
        // The two lists belong together by position: the letter found at an index means the
        // character at the same index, so both must change together.
        static constexpr std::u16string_view letters = u"\"\\/bBfFnNrRtT";
        static constexpr std::u16string_view meanings = u"\"\\/\b\b\f\f\n\n\r\r\t\t";
        if (m_at != m_end) {
            if (const size_t found = letters.find(*m_at); found != letters.npos)
                return meanings[found];
            if (*m_at == u'u' || *m_at == u'U') {
                ++m_at;
                return readHexUnit();
            }
        }
        failAt(JsonBag::BadEscape, u"Bad string character escape");
    }

    // Reads exactly four digits as one UTF-16 unit: 0041 gives 65, the letter A. A character
    // outside the basic plane comes as two escapes, whose units join as a pair in the string.
    char16_t readHexUnit() {
        int unit = 0;
        for (int i = 0; i < 4; ++i) {
            const int digit = m_end - m_at < 4 ? -1 : hexDigit(m_at[i]);
            if (digit < 0)
                failAt(JsonBag::BadEscape, u"Bad string character escape");
            unit = unit * 16 + digit;
        }
        // Only three steps, because the loop in readString makes the fourth.
        m_at += 3;
        return static_cast<char16_t>(unit);
    }

    static bool isDigit(char16_t c) { return c >= u'0' && c <= u'9'; }
    static int hexDigit(char16_t c) {
        if (isDigit(c))
            return c - u'0';
        // Setting this bit turns A to F into a to f: F is 0x46, becomes 0x66 and counts as 15.
        const char16_t lower = c | 0x20;
        return lower >= u'a' && lower <= u'f' ? lower - u'a' + 10 : -1;
    }

    JsonValue readNumber(bool decimal) {
        const qsizetype start = position();
        if (const auto whole = readShortNumber(); whole && !decimal)
            return *whole;
        // The short attempt leaves the cursor wherever it stopped, and in decimal mode its result
        // is discarded, so reading starts over from the first character. start counts from 1.
        m_at = m_begin + start - 1;

        const QByteArray text = readNumberText();
        // A number always stands inside an array or object, so something must follow it.
        if (m_at == m_end)
            throw RunTimeError(JsonBag::EndInNumber, u"Ran off end of JSON text while parsing a number"_s);
        if (decimal) {
            if (auto digits = jsonDecimal(text))
                return JsonDecimal{*std::move(digits)};
        } else if (const auto number = jsonDouble(text)) {
            return *number;
        }
        fail(JsonBag::BadNumber, u"Number overflow or parse error", start);
    }

    // Most numbers are short and have no exponent: digits and a power of ten are exact, and so is their
    // quotient.
    std::optional<double> readShortNumber() {
        static constexpr double powers[] = {1e0, 1e1, 1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                            1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15};
        const bool negative = *m_at == u'-';
        if (negative)
            ++m_at;
        const char16_t *first = m_at;
        const char16_t *point = nullptr;
        qint64 digits = 0;
        for (; m_at != m_end; ++m_at) {
            // The bound lets at most 16 digits in, which keeps the sum far inside 64 bits; the
            // count below then refuses the sixteenth.
            if (isDigit(*m_at) && m_at - first <= ShortNumber)
                digits = digits * 10 + (*m_at - u'0');
            else if (*m_at == u'.' && !point && m_at != first)
                point = m_at;
            else
                break;
        }
        // Any other follower, such as an exponent, a tab or a second point, is left to the general
        // path, which also raises the fitting error.
        const bool ended =
            m_at != m_end && (*m_at == u',' || *m_at == u'}' || *m_at == u']' || *m_at == u' ');
        const qsizetype count = m_at - first - (point ? 1 : 0);
        if (!ended || count < 1 || count > ShortNumber)
            return {};
        // For 12.25 the digits are 1225 and two of them follow the point, so 1225 / 100 gives
        // 12.25.
        const double number = static_cast<double>(digits) / powers[point ? m_at - point - 1 : 0];
        return negative ? -number : number;
    }

    QByteArray readNumberText() {
        // The first character is taken unseen: readValue has made sure that it is a minus or a
        // digit.
        QByteArray text(1, static_cast<char>(*m_at++));
        bool point = false;
        for (; m_at != m_end && (isDigit(*m_at) || *m_at == u'.'); ++m_at) {
            if (*m_at == u'.') {
                if (std::exchange(point, true))
                    failAt(JsonBag::SecondPoint, u"Second decimal point");
                if (text.endsWith('-'))
                    failAt(JsonBag::DigitExpected, u"Digit expected");
            }
            text += static_cast<char>(*m_at);
        }
        if (m_at == m_end || (*m_at != u'e' && *m_at != u'E'))
            return text;
        // Written in lower case whatever the text had, because jsonDouble and jsonDecimal look for
        // this letter. An exponent without digits, or with a sign in the middle, passes here and
        // is refused by jsonDouble.
        text += 'e';
        bool sign = false;
        for (++m_at; m_at != m_end && (isDigit(*m_at) || *m_at == u'+' || *m_at == u'-'); ++m_at) {
            if (!isDigit(*m_at) && std::exchange(sign, true))
                failAt(JsonBag::SecondExponentSign, u"Second exponent sign");
            text += static_cast<char>(*m_at);
        }
        return text;
    }

    const char16_t *m_begin;
    const char16_t *m_at;
    const char16_t *m_end;
    std::vector<std::shared_ptr<JsonBag::Names>> m_lastNames; // by level
};

void JsonBag::setJSON(const QString &text) {
    Clear();
    QString line = text;
    // Line ends vanish everywhere, inside strings too, and the positions in error messages count
    // without them.
    if (line.contains(u'\r') || line.contains(u'\n'))
        line.removeIf([](QChar c) { return c == u'\r' || c == u'\n'; });
    JsonReader(line).read(*this);
}
