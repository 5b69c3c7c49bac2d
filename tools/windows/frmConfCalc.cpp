/*
 * Opens frmConfCalc with the calculation of row 1 chosen. The row is set before the click, which
 * doesn't carry a row itself.
 */
#include "config/frmConfCalc.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

static const Windows windows{
    window<frmConfCalc>("frmConfCalc",
                        [](frmConfCalc &form) {
                            form.ShowIt();
                            auto *calculations = form.find<ui::FlexGrid>(u"mshCalcs"_s);
                            calculations->setRow(1);
                            emit calculations->clicked();
                        }),
};
