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

} // namespace codepage
