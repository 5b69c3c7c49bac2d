// Single-byte texts: digests, scrambled passwords, hexadecimal links, frames, CSV and marker files.
#pragma once
#include <QByteArrayView>
#include <QString>

// Windows-1252, one byte a character. The five byte values that have no character there pass through
// unchanged, so that any bytes survive the way to text and back.
namespace codepage {

// A character without a byte becomes "?".
QByteArray toBytes(QStringView text);
QString toText(QByteArrayView bytes);

// On a connection no character may get lost: one without a byte travels as the byte 0x81, which stands for
// none, and four hexadecimal digits.
QByteArray toWire(QStringView text);
// What has arrived, as text. A character whose end is still on its way stays in the bytes.
QString fromWire(QByteArray &arrived);

} // namespace codepage
