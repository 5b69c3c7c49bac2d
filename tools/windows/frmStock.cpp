/*
 * Provides the stock form for a material needed by an order, with 40 typed into the cell field
 * once the form is shown.
 */
#include "production/frmStock.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

static const Windows windows{window<frmStock>("frmStock", [](frmStock &form) {
    form.ShowIt({.product = u"PA66"_s,
                 .orderId = u"45012-10"_s,
                 .target = 52.5,
                 .machine = u"IM01"_s,
                 .unit = u"kg"_s});
    form.find<ui::TextBox>(u"txtCell"_s)->setText(u"40"_s);
})};
