// The company whose services a program is part of.
#pragma once
#include <QString>

namespace company {

// The account comes from the machine's settings; where the server is, too, unless it is said. The answer
// tells why the database doesn't open; it is empty when it does.
QString open(const QString &host, int port, const QString &id);
QString reopen();

} // namespace company
