/*
 * Provides the teams form with its second grid row open. The click is emitted by hand, after the
 * row is set.
 */
#include "config/frmConfTeams.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

static const Windows windows{window<frmConfTeams>("frmConfTeams", [](frmConfTeams &form) {
    form.ShowIt();
    auto *teams = form.find<ui::ListGrid>(u"grdTeams"_s);
    teams->setRow(1);
    emit teams->clicked();
})};
