// Scrambled texts and hexadecimal codes.
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "platform/codepage.h"

using namespace Qt::StringLiterals;

namespace modCommon {
namespace {

// Works on bytes: five of them have no character and would not survive a way through text.
QByteArray mixed(QByteArray bytes, const QString &key) {
    const int keyValue = VarnekUtiCommon::TextChecksum(key) % 128;
    for (qsizetype i = 0; i < bytes.size(); ++i)
        bytes[i] = char(bytes[i] ^ ((i + 1) % 128) ^ keyValue);
    return bytes;
}

QString hexCode(int code, int digits) {
    return u"%1"_s.arg(code, digits, 16, QChar(u'0')).toUpper();
}

} // namespace

QString EncryptChars(const QString &text, const QString &key) {
    return codepage::toText(mixed(codepage::toBytes(text), key));
}

QString EncryptText(const QString &text, const QString &key) {
    // A password must come back whole, also a Chinese one.
    QByteArray bytes = mixed(codepage::toWire(text), key);
    std::reverse(bytes.begin(), bytes.end());
    return QString::fromLatin1(bytes.toHex().toUpper());
}

QString DecryptText(const QString &codes, const QString &key) {
    QByteArray bytes;
    bytes.reserve(codes.size() / 2 + 1);
    for (qsizetype i = 0; i < codes.size(); i += 2)
        bytes.append(char(QStringView(codes).mid(i, 2).toInt(nullptr, 16)));
    std::reverse(bytes.begin(), bytes.end());
    QByteArray text = mixed(bytes, key);
    return codepage::fromWire(text);
}

QString TextToHexCodes(const QString &text) {
    const QByteArray bytes = codepage::toBytes(text);
    QString codes = u"x="_s;
    for (qsizetype i = 0; i < text.size(); ++i) {
        const bool hasByte = bytes[i] != '?' || text[i] == u'?';
        codes += hasByte ? hexCode(static_cast<unsigned char>(bytes[i]), 2) : hexCode(text[i].unicode(), 4);
    }
    return codes;
}

} // namespace modCommon
