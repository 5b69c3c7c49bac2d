#include "core/system/CSHA256.h"

#include "platform/codepage.h"
#include <QCryptographicHash>

QString CSHA256::SHA256(const QString &text) {
    const QByteArray digest = QCryptographicHash::hash(codepage::toBytes(text), QCryptographicHash::Sha256);
    return QString::fromLatin1(digest.toHex());
}
