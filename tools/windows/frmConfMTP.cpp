/*
 * Opens frmConfMTP, chooses a machine and then one row in each of its two grids.
 */
#include "config/frmConfMTP.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

static const Windows windows{
    window<frmConfMTP>("frmConfMTP",
                       [](frmConfMTP &form) {
                           form.ShowIt();
                           auto *machines = form.find<ui::ComboBox>(u"cmbMachine"_s);
                           machines->setListIndex(1);
                           // The click is sent before the grids are touched, so what the form does
                           // for a new machine comes before their rows are chosen.
                           emit machines->clicked();
                           for (const QString &name : {u"mshTimeUsages"_s, u"mshProducts"_s}) {
                               auto *grid = form.find<ui::FlexGrid>(name);
                               // Both grids need at least two rows.
                               grid->setRow(1);
                               emit grid->clicked();
                           }
                       }),
};
