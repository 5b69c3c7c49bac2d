// The JSON document: an object (items by name) or an array (items by position, from 1).
#pragma once
#include <QDateTime>
#include <QString>
#include <QStringList>
#include <memory>
#include <variant>
#include <vector>

class JsonBag;
using JsonBagPtr = std::shared_ptr<JsonBag>;

// A number kept digit by digit, as documents in DecimalMode read them: plain digits, at most 28 after the
// point.
struct JsonDecimal {
    QString digits;
};

// What an item holds. Conversions never fail: what has no such form is 0, "" or false.
class JsonValue {
public:
    using Variant = std::variant<std::monostate, bool, qint64, float, double, JsonDecimal, QString,
                                 JsonBagPtr, QDateTime>;

    JsonValue() = default; // null
    JsonValue(std::nullptr_t) {}
    JsonValue(bool value) : m_value(value) {}
    template <std::integral T>
    JsonValue(T value) : m_value(static_cast<qint64>(value)) {}
    JsonValue(float value) : m_value(value) {}
    JsonValue(double value) : m_value(value) {}
    JsonValue(JsonDecimal value) : m_value(std::move(value)) {}
    JsonValue(QString value) : m_value(std::move(value)) {}
    JsonValue(const char *value) : m_value(QString::fromUtf8(value)) {}
    JsonValue(JsonBagPtr value) : m_value(std::move(value)) {}
    JsonValue(QDateTime value) : m_value(std::move(value)) {}

    bool isNull() const { return std::holds_alternative<std::monostate>(m_value); }
    bool isText() const { return std::holds_alternative<QString>(m_value); }
    bool isDocument() const { return std::holds_alternative<JsonBagPtr>(m_value); }

    // Numbers in plain digits with a point, true and false as words, a document as its JSON text.
    QString toString() const;
    // A text counts when it is a number written with a point.
    double toDouble(bool *ok = nullptr) const;
    float toFloat() const { return static_cast<float>(toDouble()); }
    // Halves go to the even neighbour; what does not fit is 0 and not ok.
    int toInt(bool *ok = nullptr) const;
    bool toBool() const;
    // None when the item holds a simple value.
    JsonBagPtr toDocument() const;

    const Variant &variant() const { return m_value; }

private:
    Variant m_value;
};

// A name, a position from 1, or nothing.
class JsonKey {
public:
    JsonKey(std::nullptr_t = nullptr) {}
    JsonKey(const QString &name) : m_key(name) {}
    JsonKey(const char *name) : m_key(QString::fromUtf8(name)) {}
    template <std::integral T>
    JsonKey(T position) : m_key(static_cast<qint64>(position)) {}

    const QString *name() const { return std::get_if<QString>(&m_key); }
    const qint64 *position() const { return std::get_if<qint64>(&m_key); }

private:
    std::variant<std::monostate, qint64, QString> m_key;
};

// Failures are RunTimeErrors with the numbers of JsonBag::Error.
// Child documents are held by reference: a document stored twice is one document.
class JsonBag {
public:
    enum Error : int {
        InvalidArgument = 5, // also: the text ends too early
        InvalidIndex = 9,
        InvalidProperty = 380,
        KindIsFixed = int(0x80049900),
        KeyMissing = int(0x80049904),
        ArrayReadByName = int(0x80049908),
        NotADocument = int(0x8004990A),
        NoSuchName = int(0x8004990C),
        ForeignObject = int(0x8004990D),
        ArrayStoredByName = int(0x8004990E),
        ObjectStoredByPosition = int(0x80049910),
        ArrayRemovedByName = int(0x8004991C),
        EmptyValue = int(0x80049920),
        SecondPoint = int(0x80049924),
        DigitExpected = int(0x80049928),
        SecondExponentSign = int(0x8004992C),
        EndInNumber = int(0x80049930),
        BadNumber = int(0x80049934),
        BadCharacter = int(0x80049938),
        BadValue = int(0x8004993C),
        NumberNotWritable = int(0x80049940),
        KindNotWritable = int(0x80049944),
        TooDeep = int(0x80049948),
        Expected = int(0x800499A0),
        BadEscape = int(0x800499B0),
        UnexpectedColon = int(0x800499C0),
    };
    // Documents nested deeper are neither read, written nor copied.
    static constexpr int MaxLevels = 1000;

    JsonBag() = default;
    JsonBag(const JsonBag &) = delete;
    JsonBag &operator=(const JsonBag &) = delete;

    QString JSON() const;
    // Replaces the whole content. After an error the items read until then stay.
    void setJSON(const QString &text);

    int Count() const { return static_cast<int>(m_values.size()); }
    JsonValue Item(const JsonKey &key) const;
    // A name that exists already moves to the end; in an array no key, or one above Count, appends.
    void setItem(const JsonKey &key, const JsonValue &value);
    JsonValue CloneItem(const JsonKey &key) const;
    void setCloneItem(const JsonKey &key, const JsonValue &value);
    bool ItemIsJSON(const JsonKey &key) const;
    QString ItemJSON(const JsonKey &key) const;
    void setItemJSON(const JsonKey &key, const QString &text);
    JsonBagPtr AddNewArray(const JsonKey &key = {});
    JsonBagPtr AddNewObject(const JsonKey &key = {});
    bool Exists(const JsonKey &key) const;
    void Remove(const JsonKey &key);
    void Clear();
    // The name at a position; in an array the position itself.
    JsonValue Name(int position) const;
    JsonBagPtr Clone() const { return clone(1); }

    bool IsArray() const { return m_isArray; }
    void setIsArray(bool isArray); // only while there are no items

    // Settings reach every document below this one.
    bool DecimalMode() const { return m_settings.decimalMode; }
    void setDecimalMode(bool on);
    bool Whitespace() const { return m_settings.whitespace; }
    void setWhitespace(bool on);
    int WhitespaceIndent() const { return m_settings.indent; }
    void setWhitespaceIndent(int spaces); // 1 to 32
    QString WhitespaceNewLine() const { return m_settings.newLine; }
    void setWhitespaceNewLine(const QString &text); // not empty
    static QStringList Version() { return {QStringLiteral("2"), QStringLiteral("5")}; }

    // A text as JSON string with its quotes.
    static QString quoted(const QString &text);

private:
    friend class JsonReader;
    friend class JsonWriter;

    struct Settings {
        bool decimalMode = false;
        bool whitespace = false;
        int indent = 4;
        QString newLine = QStringLiteral("\r\n");
    };
    // The names of an object in order. Records of a list that was read share one.
    struct Names;

    qint64 positionOf(const JsonKey &key) const; // throws when there is no such item
    void removeAt(qint64 index);
    Names &ownNames();
    JsonBagPtr newChild(bool isArray) const;
    JsonBagPtr clone(int level) const;
    template <typename Change>
    void changeSettings(const Change &change, int level = 1);

    bool m_isArray = false;
    Settings m_settings;
    std::vector<JsonValue> m_values;
    std::shared_ptr<Names> m_names;
};
