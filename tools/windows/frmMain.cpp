#include "app/frmMain.h"
#include "tools/windows/AllWindows.h"

static const Windows windows{
    window<frmMain>("frmMain", [](frmMain &form) { form.ShowInit(nullptr, false, false); }),
};
