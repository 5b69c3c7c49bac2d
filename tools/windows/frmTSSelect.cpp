/*
 * Provides the selection form for the machine CNC, with false as second argument.
 */
#include "production/frmTSSelect.h"
#include "data/people/Pers.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

static const Windows windows{
    window<frmTSSelect>("frmTSSelect", [](frmTSSelect &form) { form.ShowIt({.machine = u"CNC"_s}, false); }),
};
