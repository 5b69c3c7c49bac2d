/*
 * Opens frmConfLines and clicks row 5 for one state, row 3 for the other; mshLines needs at least
 * six rows.
 */
#include "config/frmConfLines.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

static void chooseArea(frmConfLines &form, int row) {
    form.ShowIt();
    auto *areas = form.find<ui::FlexGrid>(u"mshLines"_s);
    areas->setRow(row);
    emit areas->clicked();
}

static const Windows windows{
    window<frmConfLines>("frmConfLines", [](frmConfLines &form) { chooseArea(form, 5); }),
    window<frmConfLines>("frmConfLinesArea", [](frmConfLines &form) { chooseArea(form, 3); }),
};
