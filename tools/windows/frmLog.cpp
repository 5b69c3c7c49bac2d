/*
 * Provides the log for the last two days, which is 172800 seconds back from now.
 */
#include "messages/frmLog.h"
#include "core/common/VarnekUtiCommon.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

static const Windows windows{
    window<frmLog>("frmLog",
                   [](frmLog &form) {
                       const QString now = VarnekUtiCommon::GetNowStamp();
                       form.ShowIt({.from = VarnekUtiCommon::StampAfter(now, -2 * 24 * 3600), .to = now});
                       // The filter is set after ShowIt, so the grid is refreshed once more to
                       // apply it.
                       form.find<ui::ComboBox>(u"cmbPersonnel"_s)->setListIndex(0);
                       form.RefreshGrid();
                   }),
};
