/*
 * Opens frmConfShifts and chooses the shift in row 1 by setting the row and sending the click.
 */
#include "config/frmConfShifts.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

static const Windows windows{window<frmConfShifts>("frmConfShifts", [](frmConfShifts &form) {
    form.ShowIt();
    auto *shifts = form.find<ui::FlexGrid>(u"mshShifts"_s);
    shifts->setRow(1);
    emit shifts->clicked();
})};
