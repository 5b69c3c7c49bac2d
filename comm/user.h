// The login names of the central directory and the passwords' digests. The directory never sees a password.
#pragma once
#include <QHash>
#include <QString>

namespace user {

// Writes the person's row, new or changed.
bool InsertUpdate(const QString &server, int port, const QString &companyId, const QString &personId,
                  const QString &login, const QString &passwordDigest, QString &error);
// Changes the password of the person's account, and of those that other companies have for the same login,
// there also in their databases, where the former password was the same: a login may belong to somebody else
// there. The user is told of each company whose database can't be reached.
bool UpdatePassOnlyOnline(const QString &server, int port, const QString &personId, const QString &login,
                          const QString &passwordDigest, const QString &companyId, QString &error,
                          const QString &formerDigest);
// True also when there was no such row.
bool Remove(const QString &server, int port, const QString &companyId, const QString &personId,
            QString &error);
// The person's login name; empty when there is none or the directory can't be asked.
QString GetId_User(const QString &server, int port, const QString &companyId, const QString &personId);
// Those of all the company's persons, by person.
QHash<QString, QString> LoadIds_User(const QString &server, int port, const QString &companyId);

} // namespace user
