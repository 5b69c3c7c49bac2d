// Makes a database server ready for its first company.
#pragma once
#include "console/server/ServerConnection.h"

namespace console {

// The directory of companies, with what the pages for registration need. What is there already stays. Throws
// what the server refuses.
void CreateMultiCompanyDatabase(ServerConnection &server, const ServerAddress &address);
// The accounts of the client programs and of reports.
void GrantPermissions(ServerConnection &server);

} // namespace console
