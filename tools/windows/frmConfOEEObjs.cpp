/*
 * Opens frmConfOEEObjs with the same pair of targets, 80 and 90, in all the places set here.
 */
#include "config/frmConfOEEObjs.h"
#include "tools/windows/AllWindows.h"

static const Windows windows{
    window<frmConfOEEObjs>("frmConfOEEObjs",
                           [](frmConfOEEObjs &form) {
                               Targets targets;
                               targets.Y0 = targets.y1 = targets.y2 = targets.Y3 = targets.Y7 = 80;
                               targets.G0 = targets.G1 = targets.G2 = targets.G3 = targets.G7 = 90;
                               // The function for the changed targets does nothing, as no window
                               // waits for them.
                               form.ShowIt(nullptr, targets, [](const Targets &) {});
                           }),
};
