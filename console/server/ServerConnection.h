// A connection for the work on companies. What the server refuses ends the work that it belongs to:
// everything here throws a RunTimeError.
#pragma once
#include "core/db/EDB.h"

namespace console {

struct ServerAddress {
    QString host;
    int port = 0;
    QString text() const { return host + u':' + QString::number(port); }
};

// An administrator of that server.
struct ServerLogin {
    QString host;
    int port = 0;
    QString user;
    QString password;
};

// Why something isn't made, in words that need nothing in front.
struct Refusal {
    QString reason;
};

// Of the central directory, and of a company's database: in small letters on every server.
QString directorySchema();
QString companySchema(const QString &company);

class ServerConnection {
public:
    static constexpr int patience = 60;        // seconds
    static constexpr int patienceToDrop = 600; // a database of many years
    // Without a schema to the server itself.
    explicit ServerConnection(const ServerLogin &login, const QString &schema = {}, int seconds = patience);
    // As the client programs do, with their account.
    ServerConnection(const ServerAddress &server, const QString &schema);

    qint64 execute(const QString &statement, const QVariantList &values = {});
    std::shared_ptr<const odbc::ResultSet> query(const QString &statement, const QVariantList &values = {});
    QString value(const QString &statement, const QVariantList &values = {}); // of the first row; "" without
    bool hasSchema(const QString &name);
    odbc::Connection &plain() { return m_connection; }

private:
    void open(odbc::Target target);

    odbc::Connection m_connection;
};

} // namespace console
