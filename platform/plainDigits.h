// Numbers as stored texts hold them.
#pragma once
#include <QByteArray>
#include <charconv>

// Digits with a point and without an exponent: as few as tell the number from all others.
template <typename Number>
QByteArray plainDigits(Number number) {
    char digits[400];
    const auto end = std::to_chars(digits, digits + sizeof digits, number, std::chars_format::fixed).ptr;
    return QByteArray(digits, end - digits);
}
