// The windows that keep short lists.
#include "config/frmConfComb.h"
#include "config/frmConfDevices.h"
#include "config/frmConfEvents.h"
#include "config/frmConfExcep.h"
#include "config/frmConfMaPr.h"
#include "config/frmConfPeri.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

// Sets the row first and then sends the click, so the form's handler finds the chosen record. The
// grid is looked up by its base class, which lets one helper serve the grd and the msh grids
// alike.
static void choose(const ui::Form &form, const QString &grid, int row) {
    auto *records = form.find<ui::GridBase>(grid);
    // A row past the end becomes the last one: row 2 of a grid with 2 rows turns into row 1.
    records->setRow(std::min(row, records->rows() - 1));
    emit records->clicked();
}

// Each entry calls ShowIt before it chooses a record, because the limit in choose() is taken from
// the rows the grid has at that moment.
static const Windows windows{
    window<frmConfPeri>("frmConfPeri",
                        [](frmConfPeri &form) {
                            form.ShowIt();
                            choose(form, u"grdPeriods"_s, 1);
                        }),
    window<frmConfEvents>("frmConfEvents",
                          [](frmConfEvents &form) {
                              form.ShowIt();
                              choose(form, u"mshEvents"_s, 2);
                          }),
    window<frmConfExcep>("frmConfExcep",
                         [](frmConfExcep &form) {
                             // The kind is left out, so the default of Opening applies, unlike in
                             // the task's state below.
                             form.ShowIt(nullptr, {.owners = {u"M"_s}, .name = u"M-Early shift"_s});
                             choose(form, u"grdExcep"_s, 0);
                         }),
    window<frmConfExcep>("frmConfExcep.task",
                         [](frmConfExcep &form) {
                             // For a task the opening also names its machine. No record is chosen,
                             // so the window stays as ShowIt leaves it.
                             form.ShowIt(nullptr, {.kind = frmConfExcep::Opening::Task,
                                                   .owners = {u"IM01-WEIGH"_s},
                                                   .name = u"WEIGH"_s,
                                                   .machines = u"IM01"_s});
                         }),
    window<frmConfComb>("frmConfComb",
                        [](frmConfComb &form) {
                            // Only the list COLOURS is opened; row 2 is then a row of its grid.
                            form.ShowIt(nullptr, {.list = u"COLOURS"_s});
                            choose(form, u"mshComv"_s, 2);
                        }),
    window<frmConfMaPr>("frmConfMaPr",
                        [](frmConfMaPr &form) {
                            form.ShowIt();
                            auto *machines = form.find<ui::ComboBox>(u"cmbMachine"_s);
                            // The machine is found by its code, so its place in the list doesn't
                            // matter. It is chosen before the product row, so that a new filling
                            // of the grid can't undo that row.
                            VarnekUti::SelectCodeItem(u"PK01"_s, machines, false);
                            choose(form, u"mshProducts"_s, 1);
                        }),
    window<frmConfDevices>("frmConfDevices",
                           [](frmConfDevices &form) {
                               form.ShowIt();
                               choose(form, u"mshDevices"_s, 1);
                           }),
    window<frmConfDevices>("frmConfDevices.more",
                           [](frmConfDevices &form) {
                               form.ShowIt();
                               // The same device as in the state above, so the two differ only in
                               // the press of cmdMoreTU that follows.
                               choose(form, u"mshDevices"_s, 1);
                               emit form.find<TarskButton>(u"cmdMoreTU"_s)->clicked();
                           }),
};
