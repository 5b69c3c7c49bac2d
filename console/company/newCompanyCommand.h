// tarskZ9_Console --new-company NAME: a company for a plant that records by hand, without a window.
#pragma once
#include <QString>

namespace console {

// On the server that database.ini names, where "Create" has been used. What to tell whoever asked for it: the
// company's number, its administrator's password and how its station starts; `isMade` false: why there is
// none. The station serves the company, so no services are needed here: the caller plugs in others.
QString NewCompanyCommand(const QString &name, bool &isMade);

} // namespace console
