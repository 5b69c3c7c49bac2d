/*
 * Provides the time sheet for one machine, plain or with a period being edited.
 */
#include "production/frmTimeSheet.h"
#include "tools/windows/AllWindows.h"

#include <QKeyEvent>

using namespace Qt::StringLiterals;

// The newest period in the entries.
static void editLast(frmTimeSheet &form) {
    form.ShowIt({.machine = u"IM03"_s});
    // Sent and handled before the click below, so the period is selected by then.
    QKeyEvent up(QEvent::KeyPress, Qt::Key_Up, Qt::NoModifier);
    QCoreApplication::sendEvent(&form, &up);
    emit form.find<TarskButton>(u"cmdEditTU"_s)->clicked();
}

static const Windows windows{
    window<frmTimeSheet>("frmTimeSheet", [](frmTimeSheet &form) { form.ShowIt({.machine = u"IM03"_s}); }),
    window<frmTimeSheet>("frmTimeSheet.edit", &editLast),
};
