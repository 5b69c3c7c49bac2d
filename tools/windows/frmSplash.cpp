/*
 * Provides the splash form in its two uses, at the start and as the about window.
 */
#include "app/frmSplash.h"
#include "tools/windows/AllWindows.h"

static const Windows windows{
    window<frmSplash>("frmSplash", [](frmSplash &form) { form.ShowSplash(); }),
    window<frmSplash>("frmSplash.about", [](frmSplash &form) { form.ShowAbout(); }),
};
