// The accounts with which the programs of an installation work on its companies, and what each may do.
#pragma once
#include "platform/odbc.h"

namespace console {

// The account for reports sees the whole company from that host. Throws when the server refuses.
void GrantReading(odbc::Connection &server, const QString &host, const QString &company);
// And writes what reports write: its tables must be there.
void GrantReports(odbc::Connection &server, const QString &host, const QString &company);

} // namespace console
