#include "app/frmViewImgFullScreen.h"
#include "app/frmSplash.h"
#include "tools/windows/AllWindows.h"

static const Windows windows{
    window<frmViewImgFullScreen>("frmViewImgFullScreen",
                                 [](frmViewImgFullScreen &form) {
                                     form.showPicture(frmSplash::background({600, 400}), 600, 400);
                                 }),
};
