#include "config/modConfWizard.h"
#include "core/db/EDB.h"
#include "core/localstore/VarnecPDB.h"
#include "data/people/Pers.h"

#include <algorithm>

using namespace Qt::StringLiterals;

// Without standards for its states a machine may have each: then those for products are all that it needs.
int modConfWizard::Records(const QString &table) {
    const int found = edb().CheckOne(table);
    return found == 0 && table == "MTP1"_L1 ? edb().CheckOne(u"MTP2"_s) : found;
}

bool modConfWizard::ConfigurationIncomplete() {
    // Costs and consumption can wait.
    static const QStringList needed{u"Devi"_s, u"Pers"_s, u"Shif"_s, u"Team"_s, u"Unit"_s, u"Calc"_s,
                                    u"Mach"_s, u"Line"_s, u"Prod"_s, u"TiUs"_s, u"MTP1"_s, u"Peri"_s};
    return !std::ranges::all_of(needed, [](const QString &table) { return Records(table) > 0; });
}

bool modConfWizard::WizardNeededAtLogin() {
    const QString options = u"Opti"_s;
    const QString skip = u"SkipConfWizard"_s;
    if (VarnecPDB::PdbGetValue(options, skip) != u"0" || !CurrentPerson().IsAdmin())
        return false;
    if (ConfigurationIncomplete())
        return true;
    VarnecPDB::PdbSetValue(options, skip, u"1"_s);
    return false;
}
