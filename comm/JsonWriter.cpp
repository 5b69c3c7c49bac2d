// Writes documents as JSON texts.
#include "comm/JsonBag.h"
#include "comm/JsonNames.h"
#include "comm/JsonNumber.h"
#include "core/system/RunTimeError.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int DateKind = 7;

// Characters that travel badly: controls, invisible marks and halves of pairs.
bool isWrittenAsCode(char16_t c) {
    // Both ends of a range belong to it. Since halves of pairs are listed, a character outside the
    // basic plane is written as two codes, which the reader joins again.
    static constexpr std::pair<char16_t, char16_t> ranges[] = {
        {0x0000, 0x001F}, {0x007F, 0x009F}, {0x034F, 0x034F}, {0x200B, 0x200F}, {0x2028, 0x202E},
        {0x2060, 0x2060}, {0xD800, 0xDFFF}, {0xFE01, 0xFE0F}, {0xFEFF, 0xFEFF}, {0xFFFD, 0xFFFD}};
    return std::any_of(std::begin(ranges), std::end(ranges),
                       [c](const auto &range) { return c >= range.first && c <= range.second; });
}

bool isPlain(char16_t c) {
    // Decides the ASCII characters without a search through the ranges; 0x7F itself is left to
    // them.
    if (c < 0x7F)
        return c >= u' ' && c != u'"' && c != u'\\';
    return !isWrittenAsCode(c);
}

void appendEscaped(QString &out, char16_t c) {
    static constexpr std::u16string_view special = u"\"\\\b\f\n\r\t";
    static constexpr std::u16string_view letters = u"\"\\bfnrt";
    out += u'\\';
    if (const size_t found = special.find(c); found != special.npos)
        out += QChar(letters[found]);
    else
        out += u'u' + QString::number(c, 16).toUpper().rightJustified(4, u'0');
}

void appendQuoted(QString &out, const QString &text) {
    out += u'"';
    const char16_t *at = QStringView(text).utf16();
    const char16_t *end = at + text.size();
    while (at != end) {
        // Plain characters are appended a whole run at a time; only the one that ends a run is
        // escaped singly.
        const char16_t *stop = std::find_if_not(at, end, isPlain);
        out.append(reinterpret_cast<const QChar *>(at), stop - at);
        at = stop;
        if (at != end)
            appendEscaped(out, *at++);
    }
    out += u'"';
}

} // namespace

// Builds the text in one string by recursion. The layout comes from the settings of the document
// being written, for nested documents too; their own settings are not read.
class JsonWriter {
public:
    explicit JsonWriter(const JsonBag::Settings &settings) : m_settings(settings) {}

    QString write(const JsonBag &document) {
        writeDocument(document, 0);
        // The text is moved out, so a writer serves for one document.
        return std::move(m_out);
    }

private:
    void newLine(int level) {
        if (!m_settings.whitespace)
            return;
        m_out += m_settings.newLine;
        m_out.resize(m_out.size() + level * m_settings.indent, u' ');
    }

    void writeDocument(const JsonBag &document, int level) {
        // Levels start at 0 here and at 1 in the reader, so both allow exactly 1000. The check
        // also ends the recursion when a document contains itself, which is possible because
        // children are held by reference.
        if (level >= JsonBag::MaxLevels) {
            throw RunTimeError(JsonBag::TooDeep,
                               u"Document is nested deeper than %1 levels"_s.arg(JsonBag::MaxLevels));
        }
        m_out += document.m_isArray ? u'[' : u'{';
        for (size_t i = 0; i < document.m_values.size(); ++i) {
            if (i > 0)
                m_out += u',';
            newLine(level + 1);
            // Needs one name for each value, in the same order. An object without items never gets
            // here, so its names may be unset.
            const QString name = document.m_isArray ? QString() : document.m_names->list[i];
            if (!document.m_isArray) {
                appendQuoted(m_out, name);
                m_out += u':';
            }
            writeValue(name, document.m_values[i], level + 1);
        }
        // An empty document stays [] or {} even with whitespace on.
        if (!document.m_values.empty())
            newLine(level);
        m_out += document.m_isArray ? u']' : u'}';
    }

    void writeValue(const QString &name, const JsonValue &value, int level) {
        if (value.isDocument()) {
            writeDocument(*value.toDocument(), level);
        } else if (value.isText()) {
            appendQuoted(m_out, std::get<QString>(value.variant()));
        } else if (value.isNull()) {
            m_out += u"null";
        } else if (std::holds_alternative<QDateTime>(value.variant())) {
            throw RunTimeError(JsonBag::KindNotWritable, u"\"Item %1\" unknown/unsupported type = %2"_s.arg(
                                                             name, QString::number(DateKind)));
        } else {
            const QString text = value.toString();
            // An empty text would leave a gap where the value belongs. jsonNumberText returns one
            // for infinity and NaN, which JSON cannot express.
            if (text.isEmpty()) {
                throw RunTimeError(JsonBag::NumberNotWritable,
                                   u"Item \"%1\" value %2 failed to serialize"_s.arg(
                                       name, QString::number(value.toDouble())));
            }
            m_out += text;
        }
    }

    const JsonBag::Settings &m_settings;
    QString m_out;
};

QString JsonBag::JSON() const {
    // The text grows inside a temporary writer, so an error discards it and the caller never sees
    // half a document.
    return JsonWriter(m_settings).write(*this);
}

QString JsonBag::quoted(const QString &text) {
    QString out;
    out.reserve(text.size() + 2);
    appendQuoted(out, text);
    return out;
}
