// What makes a database that was just written from a template the one of a certain company.
#pragma once
#include "console/company/Company.h"

namespace console {

// Throws when the server refuses something, or a Refusal; what was done so far stays.
void SetUpCompany(const ServerLogin &administrator, const QString &identifier, const NewCompany &company);

} // namespace console
