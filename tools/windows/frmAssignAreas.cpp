/*
 * Shows frmAssignAreas for machine IM02 with the area MOULD already assigned.
 */
#include "app/frmAssignAreas.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

static const Windows windows{
    window<frmAssignAreas>(
        "frmAssignAreas",
        [](frmAssignAreas &form) { form.ShowIt(nullptr, {.machine = u"IM02"_s, .assigned = {u"MOULD"_s}}); }),
};
