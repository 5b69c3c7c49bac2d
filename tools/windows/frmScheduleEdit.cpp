/*
 * Provides the order form for changing, reading and adding an order. Apart from the new one, the
 * windows take their order from the database, so what they show depends on its content.
 */
#include "scheduling/frmScheduleEdit.h"
#include "core/db/Record.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

// An order that waits, in the way somebody opens it.
static void open(frmScheduleEdit &form, frmScheduleEdit::Mode mode) {
    // No sort order is given, so the database decides which of the matching orders comes first. If
    // there is none, ShowIt is not called.
    const QList<sche> orders = record::load<sche>({.table = u"Sche"_s, .where = u"Status<>2"_s, .limit = 1});
    if (!orders.isEmpty())
        form.ShowIt({.mode = mode, .order = orders.first(), .line = orders.first().Id_Line});
}

static const Windows windows{
    window<frmScheduleEdit>("frmScheduleEdit",
                            [](frmScheduleEdit &form) { open(form, frmScheduleEdit::Change); }),
    window<frmScheduleEdit>("frmScheduleEdit.times",
                            [](frmScheduleEdit &form) {
                                open(form, frmScheduleEdit::Change);
                                // Pressed after open, since the further fields belong to the order
                                // already shown.
                                emit form.find<TarskButton>(u"cmdMore"_s)->clicked();
                            }),
    window<frmScheduleEdit>("frmScheduleEdit.new", [](frmScheduleEdit &form) { form.ShowIt({}); }),
    window<frmScheduleEdit>("frmScheduleEdit.read",
                            [](frmScheduleEdit &form) { open(form, frmScheduleEdit::View); }),
};
