/*
 * Opens frmCalendarTS with both arguments empty, so nothing is preset.
 */
#include "scheduling/frmCalendarTS.h"
#include "tools/windows/AllWindows.h"

static const Windows windows{
    window<frmCalendarTS>("frmCalendarTS", [](frmCalendarTS &form) { form.ShowIt({}, {}); }),
};
