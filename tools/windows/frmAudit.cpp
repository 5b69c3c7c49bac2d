/*
 * Opens frmAudit with Caut_a as what to show.
 */
#include "app/frmAudit.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

static const Windows windows{
    window<frmAudit>("frmAudit", [](frmAudit &form) { form.ShowIt(nullptr, u"Caut_a"_s); }),
};
