/*
 * Takes a MySQL named lock when the object is made and releases it when the object goes; a
 * terminal working offline counts as holding it without asking a server.
 */
#include "core/db/NamedLock.h"

#include "core/system/ProgramState.h"

#include <QCryptographicHash>

using namespace Qt::StringLiterals;

// Locks belong to the whole server and have short names.
static QString nameOnServer(const QString &name) {
    // Upper case makes "units" and "Units" one lock, and a name of any length becomes 40 hex
    // digits.
    const QString whole =
        program().account.directorySchema + u'_' + program().company.CurrentCompanyId + u' ' + name.toUpper();
    return QString::fromLatin1(QCryptographicHash::hash(whole.toUtf8(), QCryptographicHash::Sha1).toHex());
}

NamedLock::NamedLock(const QString &name, int seconds) : m_name(nameOnServer(name)) {
    if (edb().BolOnlyOffline()) {
        m_isHeld = true;
        return;
    }
    const auto answer = edb().query(u"SELECT GET_LOCK(?,?)"_s, {m_name, seconds});
    m_isHeld = answer && answer->rowCount() > 0 && answer->text(0, 0) == u"1";
}

NamedLock::~NamedLock() {
    if (m_isHeld && !edb().BolOnlyOffline())
        edb().query(u"SELECT RELEASE_LOCK(?)"_s, {m_name});
}
