/*
 * Opens frmConfProducts and chooses row 3 of its grid, which needs at least four rows; the click
 * after it makes the form's handler run.
 */
#include "config/frmConfProducts.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

static const Windows windows{
    window<frmConfProducts>("frmConfProducts",
                            [](frmConfProducts &form) {
                                form.ShowIt();
                                auto *products = form.find<ui::FlexGrid>(u"mshProducts"_s);
                                products->setRow(3);
                                emit products->clicked();
                            }),
};
