/*
 * Reads, changes and copies a tree of JSON values. A document keeps its values in m_values and, if
 * it is an object, their names at the same indexes in m_names; callers count positions from 1, and
 * positionOf turns a key into the index from 0. Nested documents are shared pointers, so handing
 * one out shares it, while the Clone calls copy it level by level. Settings are held per document
 * and are carried down by newChild and changeSettings.
 */
#include "comm/JsonBag.h"
#include "comm/JsonNames.h"
#include "comm/JsonNumber.h"
#include "core/system/RunTimeError.h"

using namespace Qt::StringLiterals;

namespace {

[[noreturn]] void fail(int number, const QString &description) {
    throw RunTimeError(number, description);
}

[[noreturn]] void failIndex() {
    fail(JsonBag::InvalidIndex, u"Subscript out of range"_s);
}

void checkLevel(int level) {
    // clone and changeSettings call themselves for nested documents; the limit also ends the walk
    // through a document that contains itself.
    if (level > JsonBag::MaxLevels)
        fail(JsonBag::TooDeep, u"Document is nested deeper than %1 levels"_s.arg(JsonBag::MaxLevels));
}

} // namespace

QString JsonValue::toString() const {
    if (const auto *text = std::get_if<QString>(&m_value))
        return *text;
    if (const auto *number = std::get_if<qint64>(&m_value))
        return QString::number(*number);
    if (const auto *number = std::get_if<double>(&m_value))
        return jsonNumberText(*number);
    if (const auto *number = std::get_if<float>(&m_value))
        return jsonNumberText(*number);
    // The digits go out as they were stored, with no detour through double that could round them.
    if (const auto *number = std::get_if<JsonDecimal>(&m_value))
        return number->digits;
    if (const auto *flag = std::get_if<bool>(&m_value))
        return *flag ? u"true"_s : u"false"_s;
    if (const JsonBagPtr document = toDocument())
        return document->JSON();
    return {};
}

double JsonValue::toDouble(bool *ok) const {
    bool good = true;
    double result = 0;
    if (const auto *number = std::get_if<double>(&m_value))
        result = *number;
    else if (const auto *number = std::get_if<qint64>(&m_value))
        result = static_cast<double>(*number);
    else if (const auto *number = std::get_if<float>(&m_value))
        result = *number;
    else if (const auto *flag = std::get_if<bool>(&m_value))
        result = *flag;
    else if (const auto *text = std::get_if<QString>(&m_value))
        result = text->toDouble(&good);
    else if (const auto *number = std::get_if<JsonDecimal>(&m_value))
        result = number->digits.toDouble(&good);
    else
        good = false;
    if (ok)
        *ok = good;
    // Qt gives infinity for a text too large for double; as the conversion then counts as failed,
    // that becomes 0 here.
    return good ? result : 0;
}

int JsonValue::toInt(bool *ok) const {
    bool good = false;
    // In the default rounding mode halves go to the even neighbour: 2.5 gives 2, 3.5 gives 4. The
    // range is checked after rounding, as the cast of a value outside int is undefined; NaN fails
    // both comparisons.
    const double rounded = std::nearbyint(toDouble(&good));
    good = good && rounded >= std::numeric_limits<int>::min() && rounded <= std::numeric_limits<int>::max();
    if (ok)
        *ok = good;
    return good ? static_cast<int>(rounded) : 0;
}

bool JsonValue::toBool() const {
    if (const auto *text = std::get_if<QString>(&m_value);
        text && text->compare(u"true"_s, Qt::CaseInsensitive) == 0)
        return true;
    // Text other than "true" must be a number: "2" is true, "yes" can't be converted and is false.
    return toDouble() != 0;
}

JsonBagPtr JsonValue::toDocument() const {
    const auto *document = std::get_if<JsonBagPtr>(&m_value);
    return document ? *document : nullptr;
}

// The position from 0 of an item that must exist.
qint64 JsonBag::positionOf(const JsonKey &key) const {
    if (const QString *name = key.name()) {
        if (m_isArray)
            fail(ArrayReadByName, u"Array values can only be acessed by index"_s);
        const qint64 index = m_names ? m_names->find(*name) : -1;
        if (index < 0)
            fail(NoSuchName, u"Requested Item by key doesn't exist (case mismatch?)"_s);
        return index;
    }
    if (!key.position())
        fail(KeyMissing, u"Key must be provided, a String or an index"_s);
    if (*key.position() < 1 || *key.position() > Count())
        failIndex();
    return *key.position() - 1;
}

JsonValue JsonBag::Item(const JsonKey &key) const {
    // Of 3 items, position 4 reads as an empty value, but position 0 or an unknown name fails.
    if (key.position() && *key.position() > Count())
        return {};
    return m_values[positionOf(key)];
}

void JsonBag::setItem(const JsonKey &key, const JsonValue &value) {
    if (value.isDocument() && !value.toDocument())
        fail(ForeignObject, u"Only JsonBag documents can be stored as objects"_s);
    const QString *name = key.name();
    if (m_isArray) {
        if (name)
            fail(ArrayStoredByName, u"Array values can only be changed by index or added via Null"_s);
        if (key.position() && *key.position() < 1)
            failIndex();
        // Of 3 items, position 2 is replaced; position 9 or a key without a position appends a
        // fourth.
        if (key.position() && *key.position() <= Count())
            m_values[*key.position() - 1] = value;
        else
            m_values.push_back(value);
        return;
    }
    if (!name)
        fail(ObjectStoredByPosition, u"Object values can only be changed or added by key not by index"_s);
    const JsonValue kept = value; // it may be an item of this document
    // Replacing moves the item to the end: after setting a again, the order a, b becomes b, a.
    if (const qint64 index = m_names ? m_names->find(*name) : -1; index >= 0)
        removeAt(index);
    ownNames().append(*name);
    m_values.push_back(kept);
}

JsonValue JsonBag::CloneItem(const JsonKey &key) const {
    const JsonValue &value = m_values[positionOf(key)];
    const JsonBagPtr document = value.toDocument();
    return document ? JsonValue(document->Clone()) : value;
}

void JsonBag::setCloneItem(const JsonKey &key, const JsonValue &value) {
    const JsonBagPtr document = value.toDocument();
    setItem(key, document ? JsonValue(document->Clone()) : value);
}

bool JsonBag::ItemIsJSON(const JsonKey &key) const {
    return m_values[positionOf(key)].isDocument();
}

QString JsonBag::ItemJSON(const JsonKey &key) const {
    const JsonBagPtr document = m_values[positionOf(key)].toDocument();
    if (!document)
        fail(NotADocument, u"Simple Item cannot be retrieved as JSON text"_s);
    return document->JSON();
}

void JsonBag::setItemJSON(const JsonKey &key, const QString &text) {
    const JsonBagPtr child = newChild(false);
    // Filled before it is stored, so this document stays as it was if setJSON throws.
    child->setJSON(text);
    setItem(key, child);
}

JsonBagPtr JsonBag::newChild(bool isArray) const {
    auto child = std::make_shared<JsonBag>();
    child->m_isArray = isArray;
    // The child gets a copy of its own, so later changes here reach it through changeSettings.
    child->m_settings = m_settings;
    return child;
}

JsonBagPtr JsonBag::AddNewArray(const JsonKey &key) {
    JsonBagPtr child = newChild(true);
    // The tree and the caller share the child, so what is added to it later shows up here.
    setItem(key, child);
    return child;
}

JsonBagPtr JsonBag::AddNewObject(const JsonKey &key) {
    JsonBagPtr child = newChild(false);
    setItem(key, child);
    return child;
}

bool JsonBag::Exists(const JsonKey &key) const {
    if (const QString *name = key.name())
        return m_names && m_names->find(*name) >= 0;
    return key.position() && *key.position() >= 1 && *key.position() <= Count();
}

void JsonBag::Remove(const JsonKey &key) {
    if (key.name() && m_isArray)
        fail(ArrayRemovedByName, u"Must remove by index for arrays"_s);
    // Exists comes first because positionOf throws for what is missing, while removing that is no
    // error.
    if (Exists(key))
        removeAt(positionOf(key));
}

void JsonBag::removeAt(qint64 index) {
    m_values.erase(m_values.begin() + index);
    // Names and values must shrink together, or later names would point at the wrong values.
    if (!m_isArray)
        ownNames().removeAt(index);
}

// To be called before names are changed. clone shares the list between documents, so a list with a
// second owner is copied first; otherwise the change would show in the other document too.
JsonBag::Names &JsonBag::ownNames() {
    if (!m_names)
        m_names = std::make_shared<Names>();
    else if (m_names.use_count() > 1)
        m_names = std::make_shared<Names>(*m_names);
    return *m_names;
}

void JsonBag::Clear() {
    m_values.clear();
    // Lets go of the list instead of emptying it, since a clone may still use it.
    m_names.reset();
    m_isArray = false;
}

JsonValue JsonBag::Name(int position) const {
    if (m_isArray)
        return position;
    if (position < 1 || position > Count())
        failIndex();
    return m_names->list[position - 1];
}

JsonBagPtr JsonBag::clone(int level) const {
    checkLevel(level);
    JsonBagPtr copy = newChild(m_isArray);
    copy->m_names = m_names;
    copy->m_values.reserve(m_values.size());
    for (const JsonValue &value : m_values) {
        const JsonBagPtr document = value.toDocument();
        // Nested documents are cloned and not shared, so a change deep in the copy leaves the
        // source alone.
        copy->m_values.push_back(document ? JsonValue(document->clone(level + 1)) : value);
    }
    return copy;
}

void JsonBag::setIsArray(bool isArray) {
    // Items fix the kind, as an object needs a name for each value and an array has none. Even
    // setting the present kind fails then.
    if (Count() > 0)
        fail(KindIsFixed, u"Cannot change IsArray setting after items have been added"_s);
    m_isArray = isArray;
    m_names.reset();
}

template <typename Change>
void JsonBag::changeSettings(const Change &change, int level) {
    checkLevel(level);
    change(m_settings);
    for (const JsonValue &value : m_values) {
        // Nested documents hold settings of their own, so each is visited; one that is also held
        // elsewhere changes there too.
        if (const JsonBagPtr document = value.toDocument())
            document->changeSettings(change, level + 1);
    }
}

void JsonBag::setDecimalMode(bool on) {
    changeSettings([on](Settings &settings) { settings.decimalMode = on; });
}

void JsonBag::setWhitespace(bool on) {
    changeSettings([on](Settings &settings) { settings.whitespace = on; });
}

void JsonBag::setWhitespaceIndent(int spaces) {
    if (spaces < 1 || spaces > 32)
        fail(InvalidProperty, u"Invalid property value"_s);
    changeSettings([spaces](Settings &settings) { settings.indent = spaces; });
}

void JsonBag::setWhitespaceNewLine(const QString &text) {
    if (text.isEmpty())
        fail(InvalidProperty, u"Invalid property value"_s);
    changeSettings([&text](Settings &settings) { settings.newLine = text; });
}
