/*
 * Opens a connection to a database server and turns a failure that it reports into a RunTimeError
 * with its number and text, so callers needn't look at results for errors. Both constructors fill
 * a target and hand it to open(), which adds the driver; value() and hasSchema() build on query().
 * Work done through plain() goes round this and has to check its own results.
 */
#include "console/server/ServerConnection.h"

#include "console/server/VarnecDbWin.h"
#include "core/system/RunTimeError.h"

using namespace Qt::StringLiterals;

namespace console {

QString directorySchema() {
    return program().account.directorySchema.toLower();
}

// A directory schema "Main" and a company "ACME" give "main_acme".
QString companySchema(const QString &company) {
    return directorySchema() + u'_' + company.toLower();
}

ServerConnection::ServerConnection(const ServerLogin &login, const QString &schema, int seconds) {
    open({.server = login.host,
          .port = login.port,
          .database = schema,
          .user = login.user,
          .password = login.password,
          .replyTimeout = seconds});
}

ServerConnection::ServerConnection(const ServerAddress &server, const QString &schema) {
    const DatabaseAccount client = VarnecDbWin::ClientAccount();
    open({.server = server.host,
          .port = server.port,
          .database = schema,
          .user = client.user,
          .password = client.password,
          .replyTimeout = patience});
}

void ServerConnection::open(odbc::Target target) {
    // The constructors leave the driver out, so it has to be set before the connection opens.
    target.driver = program().account.driver;
    if (!m_connection.open(target))
        throw RunTimeError(m_connection.lastError().number, m_connection.lastError().text);
}

qint64 ServerConnection::execute(const QString &statement, const QVariantList &values) {
    const qint64 changed = m_connection.execute(statement, values);
    // A negative count is the failure; 0 means that the statement ran and changed nothing.
    if (changed < 0)
        throw RunTimeError(m_connection.lastError().number, m_connection.lastError().text);
    return changed;
}

std::shared_ptr<const odbc::ResultSet> ServerConnection::query(const QString &statement,
                                                               const QVariantList &values) {
    auto rows = m_connection.query(statement, values);
    if (!rows)
        throw RunTimeError(m_connection.lastError().number, m_connection.lastError().text);
    return rows;
}

QString ServerConnection::value(const QString &statement, const QVariantList &values) {
    const auto rows = query(statement, values);
    // query() throws rather than return null, so what may still be lacking here is the row.
    return rows->rowCount() > 0 ? rows->text(0, 0) : QString();
}

bool ServerConnection::hasSchema(const QString &name) {
    return query(u"SELECT 1 FROM INFORMATION_SCHEMA.SCHEMATA WHERE SCHEMA_NAME=?"_s, {name})->rowCount() > 0;
}

} // namespace console
