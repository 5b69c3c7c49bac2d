/*
 * Converts text to single bytes and back, with a table for 0x80 to 0x9F. toBytes puts a question
 * mark for a character that has no byte. toWire writes such a character as an escape with four hex
 * digits, and fromWire turns that back into the character, even when it arrives in pieces.
 */
#include "platform/codepage.h"

#include <algorithm>
#include <array>

namespace codepage {
namespace {

// Characters of the bytes 0x80 to 0x9F; everywhere else byte and character are the same number.
constexpr std::array<char16_t, 32> upperControls = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

bool isSameInBoth(unsigned code) {
    return code < 0x80 || (code >= 0xA0 && code <= 0xFF);
}

char toByte(char16_t character) {
    if (isSameInBoth(character))
        return char(character);
    const auto found = std::find(upperControls.begin(), upperControls.end(), character);
    // The index counts from 0x80: 0x20AC at index 0 becomes 0x80, 0x201A at index 2 becomes 0x82.
    return found == upperControls.end() ? '?' : char(0x80 + (found - upperControls.begin()));
}

constexpr char escape = '\x81';
constexpr qsizetype escapeDigits = 4;

} // namespace

QByteArray toBytes(QStringView text) {
    QByteArray bytes(text.size(), Qt::Uninitialized);
    std::transform(text.utf16(), text.utf16() + text.size(), bytes.begin(), toByte);
    return bytes;
}

QString toText(QByteArrayView bytes) {
    QString text(bytes.size(), Qt::Uninitialized);
    std::transform(bytes.begin(), bytes.end(), text.begin(), [](char byte) {
        const auto code = static_cast<unsigned char>(byte);
        return QChar(isSameInBoth(code) ? char16_t(code) : upperControls[code - 0x80]);
    });
    return text;
}

QByteArray toWire(QStringView text) {
    QByteArray bytes;
    bytes.reserve(text.size());
    for (const QChar character : text) {
        const char byte = toByte(character.unicode());
        // A '?' from toByte may be a real question mark or stand for a missing byte, so the
        // character decides. The character 0x81 would look like an escape and is written as one,
        // with the digits 0081.
        const bool hasByte = byte == '?' ? character == u'?' : byte != escape;
        if (hasByte)
            bytes += byte;
        else
            bytes += escape + QByteArray::number(character.unicode(), 16).rightJustified(escapeDigits, '0');
    }
    return bytes;
}

QString fromWire(QByteArray &arrived) {
    QString text;
    for (;;) {
        const qsizetype mark = arrived.indexOf(escape);
        const qsizetype plain = mark < 0 ? arrived.size() : mark;
        text += toText(QByteArrayView(arrived).first(plain));
        arrived.remove(0, plain);
        // A whole escape has five bytes. Fewer stay in arrived, and the caller appends the next
        // bytes to them; without an escape nothing is left and the loop ends here, too.
        if (arrived.size() <= escapeDigits)
            return text;
        text += QChar(arrived.mid(1, escapeDigits).toUShort(nullptr, 16));
        arrived.remove(0, 1 + escapeDigits);
    }
}

} // namespace codepage
