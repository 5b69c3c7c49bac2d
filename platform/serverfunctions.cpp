/*
 * Gives an SQLite connection the text functions and the sort order of a database server, so that
 * the same statements find the same records. addFunctions() registers the rows of one table;
 * SQLite then enters through call(), which passes over calls with a null and runs the row it was
 * registered with. Comparing and searching rest on weights, one 16-bit number a letter, in which
 * case and most accents are gone. compare() reads them on the fly for the collation and
 * FIND_IN_SET, while LOCATE, INSTR and LIKE work on whole texts of weights.
 */
#include "platform/serverfunctions.h"
#include "platform/plainDigits.h"

#include <QStringList>
#include <algorithm>
#include <sqlite3.h>
#include <string>
#include <vector>

namespace serverfunctions {
namespace {

using Weights = std::vector<char16_t>;

char16_t upper(char16_t letter) {
    const char32_t large = QChar::toUpper(char32_t(letter));
    // The table holds 16 bits a letter, so a larger capital can't be used.
    return large < 0x10000 ? char16_t(large) : letter;
}

char16_t withoutAccent(char16_t letter) {
    constexpr char16_t shortI = 0x0419; // a letter of its own
    // Repeated because a letter can carry two marks: U+01D5 is U+00DC with a macron, and that is U
    // with two dots. Without the exception U+0419 would become U+0418.
    while (letter != shortI && QChar::decompositionTag(letter) == QChar::Canonical)
        letter = QChar::decomposition(letter).at(0).unicode();
    return letter;
}

// Letters with the same number are equal. Characters beyond the first 65536 are all equal.
const Weights &weights() {
    // Made at the first use and kept for the rest of the run.
    static const Weights table = [] {
        Weights numbers(0x10000);
        // Capitals first: withoutAccent() then has to know only the large form of its exception.
        for (size_t letter = 0; letter < numbers.size(); ++letter)
            numbers[letter] = withoutAccent(upper(char16_t(letter)));
        // One S, not two: place() needs exactly one weight for each letter.
        numbers[0x00DF] = u'S'; // sharp s
        return numbers;
    }();
    return table;
}

// Reads a UTF-8 text letter by letter.
class Letters {
public:
    // Keeps pointers only, so the text must outlive this object.
    explicit Letters(QByteArrayView text) : m_at(text.begin()), m_end(text.end()) {}

    bool atEnd() const { return m_at == m_end; }
    // Moves on by one letter; not to be called at the end.
    char16_t nextWeight() {
        const auto first = uchar(*m_at++);
        // Must give the same as the table would, or a letter's weight would depend on the path
        // taken.
        if (first < 0x80) // most texts need no table, which takes a moment to make
            return first >= 'a' && first <= 'z' ? first - 'a' + 'A' : first;
        static const char16_t *const table = weights().data();
        const int following = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : 1;
        // Drops the length bits of the first byte. For C3 A9, C3 leaves 3, and 3 << 6 | 0x29 is
        // E9, whose weight is E.
        char32_t letter = first & (0x3F >> following);
        // A text that is cut off within a letter ends the loop early instead of being read past
        // its end.
        for (int i = 0; i < following && m_at != m_end; ++i)
            letter = letter << 6 | (uchar(*m_at++) & 0x3F);
        // Three following bytes can give numbers beyond the end of the table.
        return letter < 0x10000 ? table[letter] : u'\xFFFD';
    }

private:
    const char *m_at;
    const char *m_end;
};

// The place of a weight in the result is the place of its letter in the text.
std::u16string weightsOf(QByteArrayView text) {
    std::u16string result;
    for (Letters letters(text); !letters.atEnd();)
        result += letters.nextWeight();
    return result;
}

// --- Values of SQLite

QByteArray textOf(sqlite3_value *value) {
    if (sqlite3_value_type(value) == SQLITE_FLOAT)
        return plainDigits(sqlite3_value_double(value));
    // The text is asked for before its size, because the conversion to text can change the size.
    const auto *bytes = reinterpret_cast<const char *>(sqlite3_value_text(value));
    return QByteArray(bytes, sqlite3_value_bytes(value));
}

void answer(sqlite3_context *context, const QByteArray &text) {
    // SQLITE_TRANSIENT lets SQLite make its own copy; the caller's bytes are often gone right
    // after the call.
    sqlite3_result_text(context, text.constData(), int(text.size()), SQLITE_TRANSIENT);
}

void answer(sqlite3_context *context, const QString &text) {
    answer(context, text.toUtf8());
}

void answer(sqlite3_context *context, qint64 number) {
    sqlite3_result_int64(context, number);
}

// The arguments of a call, none of which is null.
class Arguments {
public:
    explicit Arguments(int count, sqlite3_value **values) : m_count(count), m_values(values) {}
    int count() const { return m_count; }
    QByteArray utf8(int index) const { return textOf(m_values[index]); }
    QString text(int index) const { return QString::fromUtf8(utf8(index)); }
    // Counted in characters, as the server does: one beyond the first 65536 is one, not two.
    QList<uint> letters(int index) const { return text(index).toUcs4(); }
    // SQLite converts: 2.7 gives 2, and a text that doesn't begin with a number gives 0.
    qint64 number(int index) const { return sqlite3_value_int64(m_values[index]); }

private:
    int m_count;
    sqlite3_value **m_values;
};

QString part(const QList<uint> &letters, qint64 from, qint64 count) {
    // Begin is limited first, so that what is left after it can't be negative. A start before the
    // text moves to its first letter without shortening the count.
    const qint64 begin = std::clamp<qint64>(from, 0, letters.size());
    const qint64 length = std::clamp<qint64>(count, 0, letters.size() - begin);
    return QString::fromUcs4(reinterpret_cast<const char32_t *>(letters.constData()) + begin, length);
}

// How many bytes the first letters of a UTF-8 text take. Bytes of the form 10xxxxxx belong to the
// letter before them; beyond the end the count stops at the size of the text.
qsizetype bytesOf(const QByteArray &text, size_t letters) {
    qsizetype bytes = 0;
    for (; letters > 0 && bytes < text.size(); --letters) {
        do
            ++bytes;
        while (bytes < text.size() && (uchar(text[bytes]) & 0xC0) == 0x80);
    }
    return bytes;
}

// Where one text stands in another, from 1; 0: nowhere. The server compares as many bytes as the wanted text
// has: an accent finds only letters with one.
qint64 place(const QByteArray &wanted, const QByteArray &text, qint64 from) {
    // Searching for é in "eé" compares E with EE. The first hit has one byte instead of two and is
    // passed over, the second fits: 2. An empty wanted text is found at from itself, as long as
    // that is at most one past the end.
    const std::u16string letters = weightsOf(text), pattern = weightsOf(wanted);
    size_t found = from < 1 ? std::u16string::npos : letters.find(pattern, size_t(from) - 1);
    while (found != std::u16string::npos &&
           bytesOf(text, found + pattern.size()) - bytesOf(text, found) != wanted.size())
        found = letters.find(pattern, found + 1);
    return found == std::u16string::npos ? 0 : qint64(found) + 1;
}

// "%" stands for any text, "_" for one letter.
bool isLike(std::u16string_view text, std::u16string_view pattern, char16_t escape) {
    for (; !pattern.empty(); pattern.remove_prefix(1), text.remove_prefix(1)) {
        if (pattern.front() == u'%') {
            pattern.remove_prefix(1);
            // Tries the rest of the pattern at each place that is left. For "a%c" and "abcc" the c
            // fails at "bcc" and at "cc", where a letter remains, and fits at the last one.
            while (!isLike(text, pattern, escape)) {
                if (text.empty())
                    return false;
                text.remove_prefix(1);
            }
            return true;
        }
        // Taken before the escape is skipped, so that an escaped "_" means the character itself.
        // An escape at the very end of the pattern also stands for itself.
        const bool any = pattern.front() == u'_';
        if (pattern.front() == escape && pattern.size() > 1)
            pattern.remove_prefix(1);
        if (text.empty() || (!any && text.front() != pattern.front()))
            return false;
    }
    return text.empty();
}

// SQLite keeps the address of a row as user data, so the rows must live as long as the connection.
struct Function {
    const char *name;
    int arguments; // -1: any number
    void (*run)(sqlite3_context *context, const Arguments &given);
};

constexpr Function functions[] = {
    {"CONCAT", -1,
     [](sqlite3_context *context, const Arguments &given) {
         QByteArray whole;
         for (int i = 0; i < given.count(); ++i)
             whole += given.utf8(i);
         answer(context, whole);
     }},
    {"LEFT", 2,
     [](sqlite3_context *context, const Arguments &given) {
         // A negative count gives an empty text, through the limits in part().
         answer(context, part(given.letters(0), 0, given.number(1)));
     }},
    {"RIGHT", 2,
     [](sqlite3_context *context, const Arguments &given) {
         // RIGHT of "abcd" and 2 starts at 4 - 2 = 2. The length passed on may be too long, as
         // part() cuts it; a count above 4 gives the whole text.
         const QList<uint> letters = given.letters(0);
         answer(context,
                part(letters, letters.size() - std::max<qint64>(given.number(1), 0), letters.size()));
     }},
    {"SUBSTRING", -1,
     [](sqlite3_context *context, const Arguments &given) {
         const QList<uint> letters = given.letters(0);
         const qint64 from = given.number(1);
         // Places count from 1, negative ones from the end: -3 in "abcd" begins at 1, the b.
         const qint64 begin = from > 0 ? from - 1 : from + letters.size();
         // Needed because part() would move such a start to the first letter instead of giving
         // nothing.
         const bool outside = from == 0 || begin < 0;
         answer(context, part(letters, begin,
                              outside             ? 0
                              : given.count() > 2 ? given.number(2)
                                                  : letters.size()));
     }},
    {"SUBSTRING_INDEX", 3,
     [](sqlite3_context *context, const Arguments &given) {
         const QStringList parts = given.text(0).split(given.text(1));
         const qint64 count = given.number(2);
         // "a.b.c" cut at "." gives "a.b" for 2 and "b.c" for -2. A count beyond the number of
         // parts gives the whole text. Here, unlike in LOCATE, letter case counts.
         const QStringList chosen =
             count >= 0 ? parts.mid(0, count) : parts.mid(std::max<qint64>(0, parts.size() + count));
         answer(context, given.text(1).isEmpty() ? QString() : chosen.join(given.text(1)));
     }},
    {"LOCATE", -1,
     [](sqlite3_context *context, const Arguments &given) {
         answer(context, place(given.utf8(0), given.utf8(1), given.count() > 2 ? given.number(2) : 1));
     }},
    {"INSTR", 2,
     [](sqlite3_context *context, const Arguments &given) {
         // Same search as LOCATE, but here the text comes first and the wanted one second.
         answer(context, place(given.utf8(1), given.utf8(0), 1));
     }},
    {"CHAR_LENGTH", 1,
     [](sqlite3_context *context, const Arguments &given) {
         // é counts as 1 here and as 2 in LENGTH, which counts bytes.
         answer(context, qint64(given.letters(0).size()));
     }},
    {"LENGTH", 1,
     [](sqlite3_context *context, const Arguments &given) { answer(context, qint64(given.utf8(0).size())); }},
    {"UPPER", 1,
     [](sqlite3_context *context, const Arguments &given) { answer(context, given.text(0).toUpper()); }},
    {"LOWER", 1,
     [](sqlite3_context *context, const Arguments &given) { answer(context, given.text(0).toLower()); }},
    {"FIND_IN_SET", 2,
     [](sqlite3_context *context, const Arguments &given) {
         // Splitting bytes is enough: a comma never occurs inside a longer UTF-8 letter. "B" is
         // found in "a,b,c" at 2.
         const QList<QByteArray> elements = given.utf8(1).split(',');
         const auto found = std::find_if(elements.begin(), elements.end(), [&](const QByteArray &element) {
             return compare(element, given.utf8(0)) == 0;
         });
         answer(context, found == elements.end() ? 0 : qint64(found - elements.begin()) + 1);
     }},
    // The operator LIKE calls it with the pattern first.
    {"LIKE", -1,
     [](sqlite3_context *context, const Arguments &given) {
         // The escape becomes a weight like the pattern it is looked for in; a small x would
         // otherwise never be met there.
         const std::u16string escape = given.count() > 2 ? weightsOf(given.utf8(2)) : u"\\";
         answer(context, qint64(isLike(weightsOf(given.utf8(1)), weightsOf(given.utf8(0)),
                                       escape.empty() ? u'\0' : escape.front())));
     }},
};

void call(sqlite3_context *context, int count, sqlite3_value **values) {
    // With a null among the arguments no answer is set, and SQLite takes that as null.
    const bool incomplete = std::any_of(values, values + count, [](sqlite3_value *value) {
        return sqlite3_value_type(value) == SQLITE_NULL;
    });
    if (!incomplete)
        static_cast<const Function *>(sqlite3_user_data(context))->run(context, Arguments(count, values));
}

} // namespace

// Blanks at the end don't count.
int compare(QByteArrayView left, QByteArrayView right) {
    Letters one(left);
    Letters other(right);
    while (!one.atEnd() || !other.atEnd()) {
        // The shorter text goes on as if with blanks: "ab" equals "ab  ", but comes after "ab"
        // with a tab, since 9 is less than 32.
        const char16_t first = one.atEnd() ? u' ' : one.nextWeight();
        const char16_t second = other.atEnd() ? u' ' : other.nextWeight();
        if (first != second)
            return first < second ? -1 : 1;
    }
    return 0;
}

// Indexes that use this collation are stored in its order. If the weights or compare() change,
// such indexes in existing files no longer fit and must be built anew.
bool addCollation(sqlite3 *database) {
    const auto compareTexts = [](void *, int leftSize, const void *left, int rightSize, const void *right) {
        return compare(QByteArrayView(static_cast<const char *>(left), leftSize),
                       QByteArrayView(static_cast<const char *>(right), rightSize));
    };
    return sqlite3_create_collation(database, collation, SQLITE_UTF8, nullptr, compareTexts) == SQLITE_OK;
}

bool addFunctions(sqlite3 *database) {
    // Stops at the first failure; the functions registered before it stay.
    return std::all_of(std::begin(functions), std::end(functions), [&](const Function &function) {
        // Deterministic lets SQLite reuse a result for equal arguments, so a new row may depend on
        // nothing but its arguments.
        return sqlite3_create_function(database, function.name, function.arguments,
                                       SQLITE_UTF8 | SQLITE_DETERMINISTIC, const_cast<Function *>(&function),
                                       call, nullptr, nullptr) == SQLITE_OK;
    });
}

} // namespace serverfunctions
