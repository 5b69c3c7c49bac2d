/*
 * Provides the windows of the updater and the restarter. The names carry the namespace as a
 * prefix, which keeps updater.frmSplash apart from the frmSplash of the application.
 */
#include "restarter/frmAbout.h"
#include "restarter/frmToolTip.h"
#include "tools/windows/AllWindows.h"
#include "updater/frmSplash.h"

using namespace Qt::StringLiterals;

static const Windows windows{
    window<updater::frmSplash>("updater.frmSplash",
                               [](updater::frmSplash &form) {
                                   // The value is set before the progress is shown, and the status
                                   // text comes last.
                                   form.setProgressValue(290);
                                   form.ShowProgress();
                                   form.showStatus(u"Downloading file tarskZ9..."_s);
                               }),
    window<updater::frmSplashExec>("updater.frmSplashExec",
                                   [](updater::frmSplashExec &form) {
                                       form.showStatus(
                                           u"Updating the Updater itself. Please wait 12 seconds..."_s);
                                   }),
    window<restarter::frmAbout>("restarter.frmAbout", [](restarter::frmAbout &) {}),
    window<restarter::frmToolTip>("restarter.frmToolTip",
                                  [](restarter::frmToolTip &form) { form.showFace(true, {}); }),
    window<restarter::frmToolTip>("restarter.frmToolTip.alerts",
                                  [](restarter::frmToolTip &form) {
                                      // Six values, one for each place; only the second and third
                                      // are set, the others stay zero.
                                      form.showFace(false, {0, 0x00FFFF, 0x0000FF, 0, 0, 0});
                                  }),
};
