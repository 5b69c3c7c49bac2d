/*
 * Provides the schedule of one line as a chart or a list, and goes on from there to the
 * requirements and the enlarged chart. Each window runs the same search in open before it presses
 * a further button.
 */
#include "scheduling/frmSchedule.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

// All orders, as after a search.
static void open(frmSchedule &form, bool asChart) {
    form.ShowIt({.line = u"MOULD"_s, .asChart = asChart});
    // The status filter is set before the search, which is started by hand.
    form.find<ui::ComboBox>(u"cmbStatus"_s)->setListIndex(0);
    emit form.find<TarskButton>(u"cmdSearch"_s)->clicked();
}

static const Windows windows{
    window<frmSchedule>("frmSchedule", [](frmSchedule &form) { open(form, true); }),
    window<frmSchedule>("frmSchedule.list", [](frmSchedule &form) { open(form, false); }),
    window<frmSchedule>("frmSchedule.issues",
                        [](frmSchedule &form) {
                            // The requirements are opened from the list, while the enlarged window
                            // below starts from the chart.
                            open(form, false);
                            emit form.find<TarskButton>(u"cmdRequirements"_s)->clicked();
                        }),
    window<frmSchedule>("frmSchedule.enlarged",
                        [](frmSchedule &form) {
                            open(form, true);
                            emit form.find<TarskButton>(u"cmdGraphExpand"_s)->clicked();
                        }),
};
