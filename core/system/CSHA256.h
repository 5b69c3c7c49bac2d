// Digests of passwords and accounts, as they are stored.
#pragma once
#include <QString>

namespace CSHA256 {

// SHA-256 of the text's Windows-1252 bytes, as 64 lower-case hexadecimal digits; other characters count, too.
QString SHA256(const QString &text);

} // namespace CSHA256
