// An installation whose companies have their databases on several servers sees all of them on its main one:
// there each has a copy without rows of its own, whose tables lead to the real ones.
#pragma once
#include "console/company/databaseTemplate.h"
#include "console/server/ServerConnection.h"

namespace console {

// As another program sees them: names of this computer are all the same.
bool isSameServer(const ServerAddress &one, const ServerAddress &other);

class LinkedCopy {
public:
    // Removes the former copy. Throws when the main server can't be reached, or has such a database that is
    // no copy.
    LinkedCopy(const ServerAddress &mainServer, const ServerAddress &database, const QString &company);
    // Rows stay where they are.
    void run(const TemplateStatement &statement);
    ServerConnection &server() { return m_server; }

private:
    ServerConnection m_server;
    QString m_schema;
};

// The main server reads the company's database with the account for reports: it must be let in before the
// first table is linked.
void admitMainServer(ServerConnection &companyServer, const ServerAddress &mainServer,
                     const QString &company);

// False: that server is away now. Why a copy stays the log tells.
bool dropLinkedCopy(const ServerAddress &mainServer, const QString &company);

} // namespace console
