// Records as JSON objects, made from their column tables.
#pragma once
#include "comm/JsonBag.h"
#include "core/db/Record.h"

namespace record {

template <typename Value>
void setJsonItem(JsonBag &bag, const QString &key, const Value &value) {
    bag.setItem(key, value);
}

// Throws when the key is missing or the value does not fit; the member then stays as it was.
template <typename Value>
void getJsonItem(const JsonBag &bag, const QString &key, Value &value) {
    const JsonValue item = bag.Item(key);
    if constexpr (std::is_same_v<Value, QString>) {
        if (item.isNull())
            throw RunTimeError(RunTimeError::TypeMismatch, key);
        value = item.toString();
    } else {
        bool good = false;
        const double number = item.toDouble(&good);
        if (!good)
            throw RunTimeError(RunTimeError::TypeMismatch, key);
        if (!fits<Value>(number))
            throw RunTimeError(RunTimeError::Overflow, key);
        value = std::is_integral_v<Value> ? Value(std::nearbyint(number)) : Value(number);
    }
}

// The same, but what can't be read stays as it was and stops nothing.
template <typename Value>
void tryJsonItem(const JsonBag &bag, const QString &key, Value &value) {
    try {
        getJsonItem(bag, key, value);
    } catch (const RunTimeError &) {
    }
}

// For a part of a record that travels as a text within its JSON text.
template <typename Part>
void tryJsonPart(const JsonBag &bag, const QString &key, Part &part) {
    try {
        part.ImportFromJSON(bag.Item(key).toString());
    } catch (const RunTimeError &) {
    }
}

// The column's own name, unless it has another one for exports.
template <typename AnyColumn>
QString jsonName(const AnyColumn &column) {
    return QString::fromLatin1(column.exportName ? column.exportName : column.name);
}

template <typename T>
QStringList jsonNames() {
    QStringList names;
    forEachColumn<T>([&](const auto &column) { names << jsonName(column); });
    return names;
}

template <typename T>
QString toJson(const T &source) {
    JsonBag bag;
    forEachColumn<T>([&](const auto &column) { setJsonItem(bag, jsonName(column), source.*column.member); });
    return bag.JSON();
}

// Stops with an error at the first key that is missing or does not fit; those before it are set.
template <typename T>
void fromJson(const QString &json, T &target) {
    JsonBag bag;
    bag.setJSON(json);
    forEachColumn<T>([&](const auto &column) { getJsonItem(bag, jsonName(column), target.*column.member); });
}

} // namespace record
