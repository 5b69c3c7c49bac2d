/*
 * Provides the configuration wizard as a window entry, shown with a null argument.
 */
#include "config/frmConfWizard.h"
#include "tools/windows/AllWindows.h"

static const Windows windows{
    window<frmConfWizard>("frmConfWizard", [](frmConfWizard &form) { form.ShowIt(nullptr); }),
};
