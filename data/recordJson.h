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

// The whole record with the column names as keys.
template <typename T>
QString toJson(const T &source) {
    JsonBag bag;
    forEachColumn<T>([&](const auto &column) {
        setJsonItem(bag, QString::fromLatin1(column.name), source.*column.member);
    });
    return bag.JSON();
}

// Stops with an error at the first key that is missing or does not fit; those before it are set.
template <typename T>
void fromJson(const QString &json, T &target) {
    JsonBag bag;
    bag.setJSON(json);
    forEachColumn<T>([&](const auto &column) {
        getJsonItem(bag, QString::fromLatin1(column.name), target.*column.member);
    });
}

} // namespace record
