// The company whose services a program is part of.
#pragma once
#include <QString>

namespace company {

// The account comes from the machine's settings; where the server is, too, unless it is said. The answer
// tells why the database doesn't open; it is empty when it does.
QString open(const QString &host, int port, const QString &id);
QString reopen();

// The other database server, when that one has taken the place of this one and nothing follows it yet: what
// is written here would be lost. Else empty.
QString laterMaster();

} // namespace company
