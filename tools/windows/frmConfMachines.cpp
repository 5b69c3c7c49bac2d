/*
 * Opens frmConfMachines with a machine chosen, row 2 for the plain state and row 3 for the one
 * with more entries.
 */
#include "config/frmConfMachines.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

static void chooseMachine(frmConfMachines &form, int row) {
    form.ShowIt();
    auto *machines = form.find<ui::FlexGrid>(u"mshMachines"_s);
    machines->setRow(row);
    emit machines->clicked();
}

static const Windows windows{
    window<frmConfMachines>("frmConfMachines", [](frmConfMachines &form) { chooseMachine(form, 2); }),
    window<frmConfMachines>("frmConfMachinesMore",
                            [](frmConfMachines &form) {
                                chooseMachine(form, 3);
                                // Pressed after the machine is chosen, so that what it shows
                                // belongs to that machine.
                                emit form.find<TarskButton>(u"cmdMore1"_s)->clicked();
                            }),
};
