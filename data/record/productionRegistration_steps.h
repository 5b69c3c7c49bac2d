// What the parts of a registration share, also with later changes of the record.
#pragma once
#include "data/record/erpPerformance.h"
#include "data/record/productionRegistration.h"

namespace modScheOperations {

// The values of a production record; without an entered value a field gets its default.
bool storeFieldValues(const QString &product, const QString &standard, const QString &record,
                      const QString &machDate, const modFieldsGen::EnteredValues &fields);
// The central station, which tells the other terminals, and this one's windows.
void tellResult(const QString &machine, const QString &stamp);
// With the current user-defined fields.
modInterfaceClient::Performance performanceOf(const ReportedProduction &production);

} // namespace modScheOperations
