/*
 * Provides the locate form for one machine, once by itself and once with an order id as second
 * argument.
 */
#include "app/frmLocate.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

static const Windows windows{
    window<frmLocate>("frmLocate", [](frmLocate &form) { form.ShowIt({.machine = u"IM03"_s}); }),
    window<frmLocate>("frmLocate.order",
                      [](frmLocate &form) { form.ShowIt({.machine = u"IM03"_s}, u"45033-10"_s); }),
};
