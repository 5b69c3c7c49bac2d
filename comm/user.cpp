#include "comm/user.h"

#include "comm/comp.h"
#include "core/lang/VarnekLan.h"

using namespace Qt::StringLiterals;

namespace user {
namespace {

// A connection whose failures end up in the caller's error text.
class Database {
public:
    Database(const QString &server, int port, const QString &companyId, QString &error) : m_error(error) {
        error.clear();
        m_open = m_connection.open(databaseTarget(server, port, companyId));
        if (!m_open)
            error = m_connection.lastError().text;
    }
    explicit operator bool() const { return m_open; }

    bool execute(const QString &statement, const QVariantList &values) {
        return m_connection.execute(statement, values) >= 0 || fail();
    }
    std::shared_ptr<const odbc::ResultSet> query(const QString &statement, const QVariantList &values) {
        auto rows = m_connection.query(statement, values);
        if (!rows)
            fail();
        return rows;
    }

private:
    bool fail() {
        const odbc::Error &error = m_connection.lastError();
        m_error = QString::number(error.number) + u'-' + error.text;
        return false;
    }

    odbc::Connection m_connection;
    QString &m_error;
    bool m_open = false;
};

struct Account {
    CompanyInfo company;
    QString personId;
};

// Where else the login exists.
QList<Account> otherAccounts(Database &directory, const QString &server, int port, const QString &login,
                             const QString &companyId) {
    QList<Account> accounts;
    const auto rows = directory.query(u"SELECT Id_Comp,Id,Id_User FROM user WHERE Id_User=? AND Id_Comp<>?"_s,
                                      {login, companyId});
    for (int row = 0; rows && row < rows->rowCount(); ++row) {
        Account account{{}, rows->text(row, 1)};
        QString ignored;
        // For the database a login with an accent equals the one without.
        if (rows->text(row, 2).compare(login, Qt::CaseInsensitive) == 0 &&
            comp::CompanyInfoById(server, port, rows->text(row, 0), account.company, ignored))
            accounts << account;
    }
    return accounts;
}

} // namespace

bool InsertUpdate(const QString &server, int port, const QString &companyId, const QString &personId,
                  const QString &login, const QString &passwordDigest, QString &error) {
    Database directory(server, port, {}, error);
    return directory &&
           directory.execute(u"INSERT INTO user (Id_Comp,Id,Id_User,Pass) VALUES (?,?,?,?) "
                             "ON DUPLICATE KEY UPDATE Id_User=VALUES(Id_User),Pass=VALUES(Pass)"_s,
                             {companyId, personId, login, passwordDigest});
}

bool UpdatePassOnlyOnline(const QString &server, int port, const QString &personId, const QString &login,
                          const QString &passwordDigest, const QString &companyId, QString &error,
                          const QString &formerDigest) {
    Database directory(server, port, {}, error);
    if (!directory)
        return false;
    if (login.isEmpty()) // it would match everybody who has none
        return true;
    const auto change = [&](Database &database, const QString &table, const QString &condition,
                            QVariantList values) {
        values.prepend(passwordDigest);
        return database.execute(u"UPDATE "_s + table + u" SET Pass=? WHERE "_s + condition, values);
    };
    if (!change(directory, u"user"_s, u"Id_Comp=? AND Id=?"_s, {companyId, personId}))
        return false;
    const QList<Account> accounts = otherAccounts(directory, server, port, login, companyId);
    if (!error.isEmpty())
        return false;
    for (const Account &account : accounts) {
        const CompanyInfo &company = account.company;
        QString companyError;
        Database database(company.DBIP, company.DBPort, company.Id, companyError);
        if (!database) {
            VarnekLan::ShowMessage(u"CouldNotUpdatePassOnServer"_s, personId,
                                   QString(company.DBIP + u':' + QString::number(company.DBPort)));
            continue;
        }
        if (!change(database, u"z9pers"_s, u"Id=? AND Pass=?"_s, {account.personId, formerDigest})) {
            error = companyError;
            return false;
        }
        if (!change(directory, u"user"_s, u"Id_Comp=? AND Id=? AND Pass=?"_s,
                    {company.Id, account.personId, formerDigest}))
            return false;
    }
    return true;
}

bool Remove(const QString &server, int port, const QString &companyId, const QString &personId,
            QString &error) {
    Database directory(server, port, {}, error);
    return directory &&
           directory.execute(u"DELETE FROM user WHERE Id_Comp=? AND Id=?"_s, {companyId, personId});
}

QString GetId_User(const QString &server, int port, const QString &companyId, const QString &personId) {
    QString ignored;
    Database directory(server, port, {}, ignored);
    if (!directory)
        return {};
    const auto rows =
        directory.query(u"SELECT Id_User FROM user WHERE Id_Comp=? AND Id=?"_s, {companyId, personId});
    return rows && rows->rowCount() > 0 ? rows->text(0, 0) : QString();
}

QHash<QString, QString> LoadIds_User(const QString &server, int port, const QString &companyId) {
    QString ignored;
    QHash<QString, QString> logins;
    Database directory(server, port, {}, ignored);
    if (!directory)
        return logins;
    const auto rows = directory.query(u"SELECT Id,Id_User FROM user WHERE Id_Comp=?"_s, {companyId});
    for (int row = 0; rows && row < rows->rowCount(); ++row)
        logins.insert(rows->text(row, 0), rows->text(row, 1));
    return logins;
}

} // namespace user
