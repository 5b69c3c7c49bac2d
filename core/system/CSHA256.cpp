#include "core/system/CSHA256.h"

#include "platform/codepage.h"
#include <QCryptographicHash>

QString CSHA256::SHA256(const QString &text) {
    // Characters without a byte stay apart, or every Chinese password of that length would do.
    const QByteArray digest = QCryptographicHash::hash(codepage::toWire(text), QCryptographicHash::Sha256);
    return QString::fromLatin1(digest.toHex());
}
