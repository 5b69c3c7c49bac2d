/*
 * Provides the full-screen picture form with a drawn background. The size is given twice, to the
 * drawing and to the form, and both must agree.
 */
#include "app/frmViewImgFullScreen.h"
#include "core/ui/splash.h"
#include "tools/windows/AllWindows.h"

static const Windows windows{
    window<frmViewImgFullScreen>("frmViewImgFullScreen",
                                 [](frmViewImgFullScreen &form) {
                                     form.showPicture(splash::background({600, 400}), 600, 400);
                                 }),
};
